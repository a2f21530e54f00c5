/*
 * Saves a list of preview ranges to a document, loads it in two ways and checks that the ranges
 * return to the video preview cache. The list holds serializers, each with a media, a range ID and
 * two times. Loading only rebuilds these objects, and the ranges reach the cache in a later pass,
 * which the fixture runs with a host and a context that throw on nearly every question. A second
 * test sends damaged ranges through the same pass.
 */
#include "TestMedia.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <Sequence/PreviewMediaSerializer.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <stdexcept>

using namespace CV;

namespace {

// Both saved items share this ID, so one query of the cache returns them together.
constexpr Guid kRange{"11111111-0000-0000-0000-000000000000"};

class Previews : public ISerializeable { // the list that a video track group keeps in a document
    ULVO_OBJECT(Previews, ISerializeable, Previews)
public:
    static constexpr Guid kInterfaceID{"5D0D9B9C-0A5B-4B57-9B0E-2F3A8C1D6E11"};
    // The class ID in here is registered by the fixture, which lets a loader create the list when
    // it meets one in a document.
    static constexpr StoredClass kStored{"Previews", Guid("5D0D9B9C-0A5B-4B57-9B0E-2F3A8C1D6E12"), 22};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // The same call serves saving and loading, so the names have to stay equal for both.
    void Serialize(StoredPart& ioPart) override { ioPart.Objects("PreviewItems", "PreviewItem", mItems); }
    void Add(const IMediaRef& inMedia, int inStart, int inEnd)
    {
        mItems.push_back(MakeObject<PreviewMediaSerializer>());
        mItems.back()->Set(inMedia, kRange, TickTime(double(inStart)), TickTime(double(inEnd)));
    }
    std::vector<InterfaceRef<PreviewMediaSerializer>> mItems;
};
using PreviewsRef = InterfaceRef<Previews>;

// A host that must not be asked for anything.
class LoadSupport : public IProjectLoadSupport {
    ULVO_OBJECT(LoadSupport, IProjectLoadSupport)
public:
    // This and the pixel aspect answer are the only ones given. Everything else throws with the
    // name of the function, so an unexpected question shows up in the failed test by name.
    SInt32 GetLoadType() override { return kProjectLoadType_Open; }
    IProjectLoadStatusRef GetLoadStatus() override { throw std::logic_error(__func__); }
    IProjectRef GetProject() override { throw std::logic_error(__func__); }
    bool CorrectsPixelAspectRatios() override { return false; }
    InterfaceRef<Deprecated::ISourceFactory> GetSourceFactory() override { throw std::logic_error(__func__); }
    IVideoFilterRef FindVideoFilter(const ImmutableString&) override { throw std::logic_error(__func__); }
    InterfaceRef<SN::IAudioFilter> FindAudioFilter(const ImmutableString&, ZB::AudioChannelType,
                                                   const FrameRate&) override
    {
        throw std::logic_error(__func__);
    }
    ITransitionRef FindTransition(const ImmutableString&) override { throw std::logic_error(__func__); }
    IMasterClipRef FindMasterClip(const IClipRef&) override { throw std::logic_error(__func__); }
    IDVDMenuInfoRef CreateDVDMenuInfo(const UTF16String&) override { throw std::logic_error(__func__); }
    IDVDMenuItemInfoRef CreateDVDMenuItemInfo(UInt32, UInt32) override { throw std::logic_error(__func__); }
};

class LoadContext : public PostProcessContext {
public:
    // The loaded ranges are entered for this project, and the test removes them by the same key.
    ConstString GetProjectKey() override { return u"A"; }
    FieldType GetDefaultVideoTrackGroupFieldType() override { throw std::logic_error(__func__); }
    void AddSequence(const ISequenceRef&) override {}
    ISequenceRef FindSequence(UInt32) override { throw std::logic_error(__func__); }
    UTF16String GetNamedLogTitle() override { return {}; }
    void RegisterClipID(const IClipRef&) override {}
    IClipRef FindClipByClipID(const Guid&) override { throw std::logic_error(__func__); }
};

class PreviewMediaSerializerTest : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        Initialize();
        // Has to happen before the first load, as the documents refer to both classes by their
        // IDs.
        Ulvo::ClassFactory::RegisterUlvoClass<TestMedia>(TestMedia::kStored.mClassID, "TestMedia");
        Ulvo::ClassFactory::RegisterUlvoClass<Previews>(Previews::kStored.mClassID, "Previews");
    }
    static void TearDownTestSuite() { Shutdown(); }

    void CompleteLoad(const PreviewsRef& inPreviews)
    {
        LoadContext context;
        // Two items get four calls, yet the test expects two ranges. A serializer must therefore
        // ignore its second call.
        for (int i = 0; i < 2; ++i) // each one once, however often it is reached
            for (const auto& item : inPreviews->mItems) item->PostProcessLoad(MakeObject<LoadSupport>(), context);
    }
    TestFolder mFolder;
    // The serializers are never handed this cache. They find it themselves, so the test relies on
    // getting the same instance here.
    const IVideoPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID)};
};

TEST_F(PreviewMediaSerializerTest, GivesRangesBackAfterEitherWayOfLoading)
{
    const auto saved = MakeObject<Previews>();
    const auto media = MakeObject<TestMedia>(u"/previews/a.mpeg");
    // One media in two items, with a gap from 10 to 20 between them, so that the ranges can't be
    // taken for one.
    saved->Add(media, 0, 10);
    saved->Add(media, 20, 30);
    const UTF16String path = mFolder.GetPath("Film.vqproj");
    ASSERT_TRUE(ResultSucceeded(Serializer::SaveObject(saved, ImmutableString::CreateStatic("Project"), path, {}, 0)));
    using Load = Result (*)(const UTF16String&, UlvoUnknownRef&);
    // Both functions take the same path and root name or options, so the loop can hold each loader
    // to identical expectations.
    const Load loads[] = {
        [](const UTF16String& inPath, UlvoUnknownRef& outObject) {
            return Serializer::LoadObject(inPath, ImmutableString::CreateStatic("Project"), {}, outObject);
        },
        [](const UTF16String& inPath, UlvoUnknownRef& outObject) {
            return ProjectLoader::LoadProject(inPath, {}, outObject);
        },
    };
    for (const Load load : loads) {
        UlvoUnknownRef object;
        ASSERT_TRUE(ResultSucceeded(load(path, object)));
        const PreviewsRef loaded(object);
        ASSERT_EQ(loaded->mItems.size(), 2u);
        const TestMediaRef loadedMedia(loaded->mItems[0]->GetMedia());
        EXPECT_EQ(loadedMedia->mFilePath, media->mFilePath);
        // Compares the objects and not their paths: the second item must refer to the media that
        // the first one loaded, not to a copy.
        EXPECT_EQ(loaded->mItems[1]->GetMedia(), loadedMedia); // stored once
        PostProcessObjectSet objects;
        for (const auto& item : loaded->mItems) item->CountPostProcessLoadObjects(objects);
        // Two serializers and the media they share make 3. Counting the media once per item would
        // give 4.
        EXPECT_EQ(objects.GetCount(), 3u);

        CompleteLoad(loaded);
        // The media must be marked as a preview before its own load is completed, since it may act
        // on the mark there.
        EXPECT_TRUE(loadedMedia->mWasPreviewMediaAtLoad);
        std::vector<PreviewRange> ranges;
        mCache->GetPreviewRanges(kRange, true, ranges);
        ASSERT_EQ(ranges.size(), 2u);
        EXPECT_EQ(ranges[0].mEnd, TickTime(10.0));
        EXPECT_EQ(ranges[1].mStart, TickTime(20.0));
        EXPECT_EQ(ranges[1].mMedia, loadedMedia);
        // Also empties the cache for the next round. Without this the second loader would seem to
        // give four ranges.
        mCache->RemoveProject(u"A");
        EXPECT_EQ(mCache->GetPreviewCount(), 0);
    }
}

TEST_F(PreviewMediaSerializerTest, ADamagedRangeIsLeftOut)
{
    const auto previews = MakeObject<Previews>();
    // One item has no media, the other starts and ends at 10. Adding such ranges to the cache
    // directly breaks its contract and throws, so the serializer has to leave them out beforehand.
    previews->Add({}, 0, 10);
    previews->Add(MakeObject<TestMedia>(u"/previews/a.mpeg"), 10, 10);
    PostProcessObjectSet objects;
    // The counting pass also has to cope with the item that has no media.
    for (const auto& item : previews->mItems) item->CountPostProcessLoadObjects(objects);
    CompleteLoad(previews);
    EXPECT_EQ(mCache->GetPreviewCount(), 0);
}

}
