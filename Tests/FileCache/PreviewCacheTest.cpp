/*
 * Checks how a cache of preview files stores, hands over and deletes its entries, with sounds that
 * only record what is done to them. Each entry goes in under two keys and a project, and a lookup
 * can move its file to the project that asks. The tests then close projects or delete files and
 * look at the count, at further lookups, at the sounds' flags and at the disk. One test closes a
 * project from inside a sound's own path query, so it needs no second thread.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <FileCache/OwnFiles.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/TestFolder.h>
#include <UlvoMessaging/Station.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class Sound : public TestAudioSource, public IFileOwner {
    ULVO_DERIVED_OBJECT(Sound, TestAudioSource, IFileOwner)
public:
    explicit Sound(bool inIsValid) : TestAudioSource(48000) { mIsConformed = inIsValid; }
    void QuietFile(const UTF16String&, SInt32) override {}
    Result RefreshFile(const UTF16String&, std::set<SInt32>&) override { return 0; }
    // Only an empty path counts as the expected call. The result is a failure, and the cache has
    // to drop its entry all the same.
    Result DeleteFile(const UTF16String& inFilePath) override
    {
        mIsDeleted = inFilePath.empty(); // it knows its path
        return -1;
    }
    UTF16String GetFilePath() const override
    {
        // The exchange empties the hook before it runs, so a path query made from inside the hook
        // can't start it again.
        if (mOnGetFilePath) std::exchange(mOnGetFilePath, {})();
        return mConformedPath;
    }
    bool mIsDeleted = false;
    mutable std::function<void()> mOnGetFilePath; // called once, as another thread may do meanwhile
};

class PreviewCacheTest : public testing::Test {
protected:
    static void SetUpTestSuite() { Initialize(); }
    static void TearDownTestSuite() { Shutdown(); }
    bool Has(const UTF16String& inKey1, const UTF16String& inKey2)
    {
        // A lookup without a project leaves the file with the project that has it, so this check
        // doesn't disturb a test.
        return mCache->FindPreviewFile(inKey1, inKey2, IPreviewCache::kNoProjectContext) != NULL;
    }

    const IPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kPreviewCacheClassID)};
    const InterfaceRef<Sound> mSound = MakeObject<Sound>(true), mUnfinished = MakeObject<Sound>(false);
};

TEST_F(PreviewCacheTest, FindsFilesByBothKeys)
{
    mCache->AddPreviewFile(u"track", u"1", u"A", mSound);
    mCache->AddPreviewFile(u"track", u"2", u"A", mUnfinished);
    mCache->AddPreviewFile(u"mix", u"1", u"A", mCache); // any object
    // Three entries went in, and the sound made with false isn't counted, which gives 2. The
    // lookup below still returns it.
    EXPECT_EQ(mCache->GetPreviewFileCount(), 2);        // the unfinished one is of no use
    EXPECT_EQ(mCache->FindPreviewFile(u"track", u"2", u"B"), mUnfinished);
    EXPECT_FALSE(Has(u"track", u"3"));
    // The entry exists, but an empty project name finds nothing. That is different from
    // kNoProjectContext, which does find it.
    EXPECT_FALSE(mCache->FindPreviewFile(u"track", u"1", {}));
    TestReports reports;
    // These keys are taken. The cache reports an assertion and keeps the first file instead of
    // replacing it.
    mCache->AddPreviewFile(u"track", u"1", u"A", mUnfinished);
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion success: "});
    EXPECT_EQ(mCache->FindPreviewFile(u"track", u"1", u"A"), mSound);
    mCache->RemovePreviewFiles(u"track");
    EXPECT_FALSE(Has(u"track", u"1"));
    EXPECT_TRUE(Has(u"mix", u"1"));
    mCache->RemovePreviewFiles(u"mix"); // it held the cache
}

TEST_F(PreviewCacheTest, AFileStaysWithTheLastThatHasFoundIt)
{
    mCache->AddPreviewFile(u"track", u"1", u"A", mSound);
    mCache->AddPreviewFile(u"track", u"2", u"B", mSound);
    // This moves the file of the first entry from A to B. Closing A below therefore removes
    // nothing, and closing B removes both entries.
    EXPECT_TRUE(mCache->FindPreviewFile(u"track", u"1", u"B"));
    EXPECT_TRUE(mCache->FindPreviewFile(u"track", u"1", IPreviewCache::kNoProjectContext));
    mCache->RemoveContext(u"A");
    EXPECT_EQ(mCache->GetPreviewFileCount(), 2);
    mCache->RemoveContext(u"B");
    EXPECT_EQ(mCache->GetPreviewFileCount(), 0);
    EXPECT_FALSE(mCache->HasPreviewFiles(u"track"));
}

TEST_F(PreviewCacheTest, AFileThatIsFoundWhileItsProjectClosesIsStillThere)
{
    const IFileCacheRef files = GetCorvel()->GetFileCache();
    const IFileOwnerRef owner(Media::Create());
    const TestFolder folder;
    // The entries of the project go first, then the files that are registered for it.
    const auto close = [&](const ConstString& inProject) {
        mCache->RemoveContext(inProject);
        files->PurgeDeletableFiles(inProject);
    };
    mSound->mConformedPath = folder.Write("track.wav", "sound");
    files->RegisterDeletableFile(u"A", mSound->mConformedPath, owner);
    mCache->AddPreviewFile(u"track", u"1", u"A", mSound);
    // Set only after the file is added, so that a path query made while adding can't use up the
    // hook.
    mSound->mOnGetFilePath = [&] { close(u"A"); };
    EXPECT_TRUE(mCache->FindPreviewFile(u"track", u"1", u"B"));
    // If the lookup never asked for the path, the close of A happens here at the latest. Otherwise
    // the hook is already empty and this does nothing. Either way it is gone before the local
    // function it refers to.
    mSound->GetFilePath();
    EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(mSound->mConformedPath));
    close(u"B");
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(mSound->mConformedPath));
}

TEST_F(PreviewCacheTest, TellsThatAllFilesAreDeleted)
{
    struct Listener : Ulvo::Listener {
        void OnMessage(const Message& inMessage) override
        {
            // The cast gives null for other messages, so these add 0.
            mHeard += Ulvo::MessageCast<AllPreviewFilesDeletedMessage>(inMessage) != nullptr;
        }
        int mHeard = 0;
    } listener;
    Ulvo::StationUtils::AddListener(mCache->GetStationID(), listener);
    mCache->AddPreviewFile(u"track", u"1", u"A", mSound);
    mCache->AddPreviewFile(u"mix", u"1", u"B", mUnfinished);
    mSound->mConformedPath = u"/rendered/track.wav";
    mUnfinished->mConformedPath = u"/rendered/mix.wav";
    // Only accepted paths may be deleted. The third sound's path is not accepted, and its flag
    // must stay false.
    for (const auto& sound : {mSound, mUnfinished}) OwnFiles::Accept(sound->mConformedPath);
    const auto foreign = MakeObject<Sound>(true);
    foreign->mConformedPath = u"/music/named by a document.wav";
    mCache->AddPreviewFile(u"track", u"2", u"A", foreign);
    mCache->DeleteAllPreviewFiles();
    EXPECT_TRUE(mSound->mIsDeleted);
    EXPECT_TRUE(mUnfinished->mIsDeleted);
    EXPECT_FALSE(foreign->mIsDeleted);
    EXPECT_FALSE(Has(u"track", u"1"));
    // The message is sent for this second call too, which makes 2.
    mCache->DeleteAllPreviewFiles();
    EXPECT_EQ(listener.mHeard, 2);
}

}
