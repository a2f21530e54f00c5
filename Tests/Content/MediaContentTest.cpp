/*
 * Tests the content that stands for one stream, video or audio, of a media: its durations and
 * boundaries, what it passes on, how it is saved, hashed and rendered, and the proxies it can use.
 * The fixture starts the library and makes a project whose media are built in memory. The tests
 * often change a media and then send its message by hand, because the content learns of changes
 * that way, and count what arrives at the root. The later tests follow a proxy through ProxyPool,
 * which offers it to the other contents of the same film, across relinking, undo, save and load.
 * AudioHashCache is tested on its own, without the fixture.
 */
#include <Audio/AudioHashCache.h>
#include <CV/Clip/IClip.h>
#include <CV/Content/IContent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Video/IVideoSegments.h>
#include <Content/Content.h>
#include <Content/IContentPrivate.h>
#include <Content/ProxyPool.h>
#include <Core/PostProcessContext.h>
#include <Core/Serializer.h>
#include <Core/TestMemory.h>
#include <Media/AudioStream.h>
#include <Media/TestMedia.h>
#include <Media/VideoStream.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>
#include <Serialization/TestText.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/TestFolder.h>
#include <Zephyrbase/Cutlist.h>
#include <Zephyrbase/TestEmptyCutlists.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <random>

using namespace CV;
using namespace qelmediatypes;

namespace {

// Each test gets a freshly started library and a project of its own. Contents made with AddContent
// hang under the root, where Count finds their messages, and are remembered in mContents for the
// teardown.
class MediaContentTest : public testing::Test {
protected:
    MediaContentTest()
    {
        // Must come before the project is made. That is why mProject is a pointer: a plain member
        // would be built before this line runs.
        Initialize();
        mProject = std::make_unique<TestMediaProject>();
    }
    ~MediaContentTest() override
    {
        // Takes things down in the reverse order: the contents leave the root, the references go,
        // then the project, and the library last. Members are destroyed only after this body, so
        // without clear and reset they would outlast Shutdown.
        for (const IContentRef& content : mContents) mProject->mRoot->RemoveChild(INodePrivateRef(content));
        mContents.clear();
        mProject.reset();
        Shutdown();
    }
    // With the default of 250 frames the film lasts TickTime(10), with 500 it lasts TickTime(20).
    // Films made with the same path also have the same modification state "1", and so count as the
    // same film for proxies.
    MediaRef AddFilm(const UTF16String& inFilePath, SInt64 inFrames = 250)
    {
        const auto info = TestMediaInfo::CreateFilm(inFrames);
        info->mFilePath = inFilePath;
        info->mTitle = u"Film";
        info->mModificationState = BinaryData("1", 1);
        return mProject->AddMedia(info);
    }
    IContentRef AddContent(const Guid& inMediaType, const MediaRef& inMedia)
    {
        const IContentRef content = CreateMediaContent(inMediaType, inMedia);
        mProject->mRoot->AddChild(INodePrivateRef(content));
        mContents.push_back(content);
        return content;
    }
    void ChangeDuration(const MediaRef& inMedia, const TickTime& inDuration)
    {
        // Sets the length on each stream the media has and skips a kind that it lacks.
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
            if (const InterfaceRef<MediaStreamOld> stream(inMedia->GetStream(mediaType)); stream)
                stream->SetOriginalDuration(inDuration);
        // The contents take up the new length with this message.
        inMedia->Notify(MediaChangedMessage(inMedia));
    }
    std::string Save(const IContentRef& inContent)
    {
        std::string text;
        EXPECT_EQ(Serializer::SaveObject(inContent, mKey, {}, 1, text), kResult_DocumentDone);
        return text;
    }
    // Gives two entries: first what the serializer read from the string, then what the project
    // loader read from a file. A refused text leaves its entry empty. The result codes are in
    // mResults in the same order, until the next call.
    std::vector<IContentRef> LoadOnBothRoads(const std::string& inText)
    {
        std::vector<IContentRef> contents(2);
        mResults[0] = Serializer::LoadObject(inText, mKey, {}, contents[0]);
        UlvoUnknownRef object;
        mResults[1] = ProjectLoader::LoadProject(mFolder.Write("Film.vqproj", inText), {}, object);
        contents[1] = IContentRef(object);
        return contents;
    }
    template <class T> std::size_t Count() { return mProject->Count<T>(); }
    Ulvo::HashValue GetHash(const IContentRef& inContent)
    {
        AudioHashAccumulator hash;
        IAudioRenderableRef(inContent)->AccumulateHash(hash, false);
        return hash.GetHash();
    }

    const ImmutableString mKey = ImmutableString::CreateStatic("Project");
    const TestFolder mFolder;
    std::unique_ptr<TestMediaProject> mProject;
    std::vector<IContentRef> mContents;
    Result mResults[2]{};
};

}

TEST_F(MediaContentTest, TheLongestDurationStays)
{
    const MediaRef media = AddFilm(u"/film.mov");
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        // The media starts each round at 10 again, since the round before left it at 8.
        ChangeDuration(media, TickTime(10));
        const IContentRef content = AddContent(mediaType, media);
        EXPECT_EQ(content->GetDuration(), TickTime(10));
        // Counting takes the messages away, so a bare call clears what has come so far.
        Count<ContentChangedMessage>();
        ChangeDuration(media, TickTime(12));
        // One message from each content of the film: 1 in the first round, 2 in the second, as the
        // video content is still there.
        EXPECT_EQ(Count<ContentChangedMessage>(), mContents.size());
        EXPECT_EQ(content->GetDuration(), TickTime(12));
        ChangeDuration(media, TickTime(8));
        // GetDuration keeps the longest length seen, 12, while GetCurrentDuration follows the
        // media down to 8.
        EXPECT_EQ(content->GetDuration(), TickTime(12));
        EXPECT_EQ(content->GetCurrentDuration(), TickTime(8));
        EXPECT_EQ(content->GetContentType(), kContentType_Media);
        EXPECT_EQ(content->GetName(), u"Film");
    }
}

TEST_F(MediaContentTest, BoundariesAreBothOrNone)
{
    const MediaRef media = AddFilm(u"/film.mov");
    // A start other than zero keeps the two time scales apart. The boundaries count from the start
    // of the media, so the source starts at 3600 + 2 = 3602 and the duration is 5 - 2 = 3, while
    // the offset stays at 3600.
    media->SetStart(TickTime(3600));
    const IContentRef content = AddContent(kMediaType_Video, media);
    const IContentPrivateRef contentPrivate(content);
    Count<ContentChangedMessage>();
    mProject->Execute(contentPrivate->CreateSetBoundariesAction(TickTime(2), TickTime(5)));
    EXPECT_EQ(Count<ContentChangedMessage>(), 1u);
    EXPECT_EQ(content->GetDuration(), TickTime(3));
    EXPECT_EQ(content->GetCurrentDuration(), TickTime(3));
    EXPECT_EQ(IMediaContentRef(content)->GetSourceStart(), TickTime(3602));
    EXPECT_EQ(content->GetOffset(), TickTime(3600));
    const IContentRef copy = content->Clone(false);
    EXPECT_EQ(Save(copy), Save(content));

    TestReports reports;
    // One valid and one invalid time are refused, through an action as well as directly. Each
    // attempt leaves one report, and the boundaries stay as they were.
    EXPECT_ANY_THROW(mProject->Execute(contentPrivate->CreateSetBoundariesAction(TickTime(2), kTime_Invalid)));
    EXPECT_ANY_THROW(contentPrivate->SetBoundaries(kTime_Invalid, TickTime(2), true));
    EXPECT_EQ(reports.Take().size(), 2u);
    EXPECT_EQ(content->GetDuration(), TickTime(3));
    // The end becomes the lowest 64-bit number while the start is still 2. Both loaders must then
    // drop the pair and not keep half of it, so the duration is that of the whole film, 10.
    const std::string damaged = ReplaceFirst(Save(content), "<EndBoundary>" + std::to_string(TickTime(5).GetTicks()),
                                             "<EndBoundary>-9223372036854775808");
    for (const IContentRef& loaded : LoadOnBothRoads(damaged)) {
        ASSERT_TRUE(loaded);
        EXPECT_FALSE(loaded->HasBoundaries());
        EXPECT_EQ(loaded->GetDuration(), TickTime(10));
    }

    // The refused calls have left no step in the history, so a single undo takes back the
    // boundaries that were set first.
    mProject->Undo();
    EXPECT_EQ(Count<ContentChangedMessage>(), 1u);
    EXPECT_FALSE(content->HasBoundaries());
    EXPECT_EQ(content->GetDuration(), TickTime(10));
}

TEST_F(MediaContentTest, TheStreamIsTheOneThatTheMediaHas)
{
    const MediaRef film = AddFilm(u"/film.mov"), other = AddFilm(u"/other.mov", 500);
    const IContentRef video = AddContent(kMediaType_Video, film), audio = AddContent(kMediaType_Audio, film);
    // The streams go while the contents are in place. The video content must then answer from the
    // stream that is attached afterwards, with 640 by 360 and a length of 11, and not from the one
    // it started with.
    film->RemoveStreams(false, true);
    VideoStreamInfo info;
    info.mFrameRect = {0, 0, 640, 360};
    info.mDuration = TickTime(11);
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    stream->SetStreamInfo(info);
    film->AttachVideoStream(stream);
    EXPECT_EQ(IVideoSegmentsRef(video)->GetFrameRect(), info.mFrameRect);
    EXPECT_EQ(video->GetCurrentDuration(), TickTime(11));

    const Ulvo::HashValue hash = GetHash(audio);
    IContentPrivateRef(audio)->SetTarget(UlvoUnknownRef(other));
    EXPECT_NE(GetHash(audio), hash); // what was rendered belongs to the other sound
    // The current duration is that of the new media, 500 frames or 20; GetDuration still gives the
    // 10 from before.
    EXPECT_EQ(audio->GetCurrentDuration(), TickTime(20));
    EXPECT_EQ(audio->GetDuration(), TickTime(10));

    const MediaRef sound = mProject->AddMedia(TestMediaInfo::CreateAudio(48000));
    TestReports reports;
    // A media that has only sound cannot be the target of a video content. The call throws with
    // one report, and the content keeps the film it had.
    EXPECT_ANY_THROW(IContentPrivateRef(video)->SetTarget(UlvoUnknownRef(sound)));
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"contract mStream != NULL: "});
    EXPECT_TRUE(IMediaContentRef(video)->GetMedia() == film);

    film->RemoveStreams(false, false); // lost for good
    film->Notify(MediaChangedMessage(film));
    // With its stream gone the content has no length at all; the longest one seen does not hold
    // here.
    EXPECT_EQ(video->GetDuration(), kTime_Zero);
    IContentPrivateRef(audio)->ReleaseReferences();
    // Without references the audio content still has to answer: with the duration of 10 that it
    // kept, a rate ratio of 1 and one channel.
    EXPECT_EQ(audio->GetCurrentDuration(), TickTime(10));
    EXPECT_EQ(audio->GetRateRatio(kFrameRate_Audio44100), 1.0);
    EXPECT_EQ(IAudioRenderableRef(audio)->GetNumAudioChannels(), 1u);
    // The value does not matter. The call only has to return without a report, which the next line
    // checks.
    GetHash(audio);
    EXPECT_TRUE(reports.Take().empty());
}

TEST_F(MediaContentTest, PassesOnWhatItsMediaSays)
{
    const MediaRef film = AddFilm(u"/film.mov"), other = AddFilm(u"/other.mov");
    const IContentRef content = AddContent(kMediaType_Video, film);
    film->Notify(MediaPropertiesChangedMessage(film));
    EXPECT_EQ(Count<ContentInfoChangedMessage>(), 1u);
    film->Notify(MediaOnlineMessage(film));
    EXPECT_EQ(Count<ContentMediaOnlineMessage>(), 1u);
    film->Notify(MediaMetaDataChangedMessage(film, 7));
    const auto changed = mProject->mRoot->TakeMessages<ContentMetadataChangedMessage>();
    ASSERT_EQ(changed.size(), 1u);
    // The number that the media sent, 7, must arrive unchanged with the message of the content.
    EXPECT_EQ(changed[0].mParam2, 7u);
    film->Notify(MediaMetaDataWriteCompleteMessage(7, u"/film.mov", 0));
    // The second message differs from the first in its number and its path, and only one of the
    // two may be passed on.
    film->Notify(MediaMetaDataWriteCompleteMessage(8, u"/other.mov", 0));
    EXPECT_EQ(Count<ContentMetadataWriteCompleteMessage>(), 1u);
}

TEST_F(MediaContentTest, ComesBackOnBothRoads)
{
    const MediaRef film = AddFilm(u"/film.mov"), proxy = AddFilm(u"/proxy.mov");
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        const IContentRef content = AddContent(mediaType, film);
        content->SetProxyMedia(proxy);
        IContentPrivateRef(content)->SetBoundaries(TickTime(1), TickTime(4), false);
        // Neither 9 nor the boundaries follow from the media, which lasts 10. If a loader worked
        // them out afresh instead of reading them, the texts would differ.
        IContentPrivateRef(content)->SetOriginalDuration(TickTime(9));
        const std::string text = Save(content);
        for (const IContentRef& loaded : LoadOnBothRoads(text)) {
            ASSERT_TRUE(loaded);
            EXPECT_EQ(Save(loaded), text);
            EXPECT_EQ(loaded->GetProxyMedia()->GetFilePath(), u"/proxy.mov");
            EXPECT_EQ(IMediaContentRef(loaded)->GetMedia()->GetFilePath(), u"/film.mov");
        }
        // The number still fits into 64 bits, so it can be read, but it is longer than a content
        // may be.
        const std::string tooLong = ReplaceFirst(text, "<OriginalDuration>" + std::to_string(TickTime(9).GetTicks()),
                                                 "<OriginalDuration>9000000000000000000");
        for (const IContentRef& loaded : LoadOnBothRoads(tooLong)) {
            ASSERT_TRUE(loaded);
            // The boundaries must go first, or the duration would be 4 - 1 = 3 and the limit would
            // not show.
            IContentPrivateRef(loaded)->SetBoundaries(kTime_Invalid, kTime_Invalid, false);
            EXPECT_EQ(loaded->GetDuration(), kStillMediaDuration);
        }
    }
}

TEST_F(MediaContentTest, AContentWithoutItsMediaAnswers)
{
    const IContentRef content = AddContent(kMediaType_Audio, AddFilm(u"/film.mov"));
    // Under another name the element is no longer found, so the content loads without its media.
    const std::string lost = ReplaceFirst(Save(content), "<Media ObjectURef", "<Lost ObjectURef");
    TestReports reports;
    // The second text hides the original duration as well. With it the content still knows its
    // length of 10; without it the length is zero.
    for (const std::string& text :
         {lost, ReplaceFirst(ReplaceFirst(lost, "<OriginalDuration>", "<Other>"), "</OriginalDuration>", "</Other>")}) {
        const std::vector<IContentRef> contents = LoadOnBothRoads(text);
        // One report from each road. Taking them here lets the next round start with none.
        EXPECT_EQ(reports.Take(), std::vector<std::string>(2, "assertion mMedia.Get() != NULL: "));
        for (const IContentRef& loaded : contents) {
            ASSERT_TRUE(loaded);
            EXPECT_FALSE(IMediaContentRef(loaded)->GetMedia());
            EXPECT_EQ(loaded->GetCurrentDuration(), text == lost ? TickTime(10) : kTime_Zero);
            EXPECT_FALSE(loaded->IsInfinite());
            // Must not report anything, which is checked after the loop.
            GetHash(loaded);
        }
    }
    EXPECT_TRUE(reports.Take().empty());
}

TEST_F(MediaContentTest, PicturesComeFromTheCutlistFactory)
{
    const IContentRef content = AddContent(kMediaType_Video, AddFilm(u"/film.mov"));
    const ZB::IRenderableCutlistProviderRef provider(content);
    ZB::IRenderableCutlistRef cutlist;
    // No factory has been set yet, and the caller is told so by the result.
    EXPECT_EQ(provider->GetRenderableCutlist(cutlist, true), ZB::kResult_NoCutlistFactory);
    const auto factory = MakeObject<TestEmptyCutlists>();
    ZB::SetCutlistFactory(factory);
    EXPECT_EQ(provider->GetRenderableCutlistWithAlphaCorrectPreviewFiles(cutlist, true), 0);
    EXPECT_TRUE(cutlist);
    EXPECT_TRUE(factory->mSource == content);
    // The factory is known to the whole library and holds on to the content it was asked for. Both
    // are let go here, so that neither reaches into the teardown or the next test.
    factory->mSource.Clear();
    ZB::SetCutlistFactory({});
}

TEST_F(MediaContentTest, AStreamThatADocumentLacksIsMadeUp)
{
    const MediaRef film = AddFilm(u"/film.mov");
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        const bool isVideo = mediaType == kMediaType_Video;
        // Hides the reference to the stream from the loaders while the one to the media stays.
        const std::string text =
            ReplaceFirst(Save(AddContent(mediaType, film)),
                         isVideo ? "<VideoStream ObjectRef" : "<AudioStream ObjectRef", "<Nothing ObjectRef");
        TestReports reports;
        for (const IContentRef& loaded : LoadOnBothRoads(text)) {
            ASSERT_TRUE(loaded);
            // The stream that is made up has no length and falls back to a frame of 720 by 480, or
            // to a rate of 48000 for sound.
            EXPECT_EQ(loaded->GetDuration(), kTime_Zero);
            if (isVideo) EXPECT_EQ(IVideoSegmentsRef(loaded)->GetFrameRect(), (ParamRect{0, 0, 720, 480}));
            else EXPECT_EQ(IAudioRenderableRef(loaded)->GetAudioFrameRate(), kFrameRate_Audio48000);
        }
        // One report for each of the two loads.
        EXPECT_EQ(reports.Take().size(), 2u);
        // With the setting off, the same text is refused on both roads: no content, and a negative
        // result.
        qelcore::debug::DebugDatabase::Set("ProjectLoadAllowAddMissingStream", "false");
        for (const IContentRef& loaded : LoadOnBothRoads(text)) EXPECT_FALSE(loaded);
        EXPECT_LT(mResults[0], 0);
        EXPECT_LT(mResults[1], 0);
        // The setting holds for the whole process, so it is turned back on for the next round and
        // for other tests.
        qelcore::debug::DebugDatabase::Set("ProjectLoadAllowAddMissingStream", "true");
    }
}

TEST_F(MediaContentTest, AHashIsKeptUntilItsMediaSpeaks)
{
    // The two paths differ in their last letter alone, and that must be enough for another hash.
    const MediaRef film = AddFilm(u"/film.mov"), other = AddFilm(u"/film.mow");
    const IContentRef content = AddContent(kMediaType_Audio, film);
    const Ulvo::HashValue online = GetHash(content);
    EXPECT_NE(GetHash(AddContent(kMediaType_Audio, other)), online);
    // No message goes out with this, so the content still answers with the hash it kept. Only the
    // message below makes it compute a new one.
    film->MarkMediaInfoStale(); // as after a load
    EXPECT_EQ(GetHash(content), online);
    film->Notify(MediaChangedMessage(film));
    EXPECT_NE(GetHash(content), online);
    // This info has neither the path nor the state that AddFilm sets, so the hash taken next is a
    // new starting point and is not compared with the first.
    film->SetMediaInfo(TestMediaInfo::CreateFilm(250));
    film->Notify(MediaOnlineMessage(film));
    const Ulvo::HashValue again = GetHash(content);
    IContentPrivateRef(content)->SetBoundaries(TickTime(1), TickTime(2), false);
    EXPECT_NE(GetHash(content), again);
    // From 0 to 10 is the whole film, so the hash must be the one of a content without boundaries.
    IContentPrivateRef(content)->SetBoundaries(TickTime(0), TickTime(10), false);
    EXPECT_EQ(GetHash(content), again);
}

TEST(AudioHashCache, AChangeWhileItIsComputedCounts)
{
    AudioHashCache cache;
    int collected = 0;
    // Asks the cache for a hash and counts in collected how often it had to compute. The value 0
    // adds nothing to the hash, and inChange marks the cache as stale in the middle of the
    // computation.
    const auto getHash = [&](UInt8 inValue, bool inForce, bool inChange) {
        AudioHashAccumulator hash;
        cache.Add(hash, inForce, [&](AudioHashAccumulator& ioHash) {
            ++collected;
            if (inValue != 0) ioHash.AddValue(inValue);
            if (inChange) cache.MarkStale();
        });
        return hash;
    };
    // The change comes while this hash is computed. The caller gets the result, but it must not be
    // kept: the call with 2 computes again, and the call with 3 then gets what was kept for 2.
    // Forcing computes once more, which makes 3 in all.
    const AudioHashAccumulator first = getHash(1, false, true);
    // Twelve bytes are three 32-bit words, the form that AudioHashToString writes at the end.
    EXPECT_EQ(first.size(), 12u);
    const AudioHashAccumulator second = getHash(2, false, false);
    EXPECT_NE(second, first);
    EXPECT_EQ(getHash(3, false, false), second);
    EXPECT_NE(getHash(3, true, false), second);
    EXPECT_EQ(collected, 3);
    // An empty result has to be kept like any other. If it were taken for a missing one, the next
    // call would collect the 4 and not be empty.
    EXPECT_TRUE(getHash(0, true, false).empty());
    EXPECT_TRUE(getHash(4, false, false).empty()); // nothing is a hash as well
    EXPECT_EQ(AudioHashToString({{0x3a9edf2d, 0xad59c28a, 0x46b04b09}}), u"3a9edf2d:ad59c28a:46b04b09");
}

TEST_F(MediaContentTest, RendersAtTheSpeedOfItsStream)
{
    const MediaRef film = AddFilm(u"/film.mov");
    const IContentRef content = AddContent(kMediaType_Audio, film);
    InterfaceRef<AudioStream>(film->GetStream(kMediaType_Audio))->SetSpeed(2);
    IContentPrivateRef(content)->SetBoundaries(TickTime(1), TickTime(3), false);
    // At double speed each second uses twice the samples: 2 * 48000 / 44100, about 2.18.
    EXPECT_EQ(content->GetRateRatio(kFrameRate_Audio44100), 2 * (48000.0 / 44100));
    const SN::IAudioRenderContextRef context = SN::SonariumFactory::CreateAudioRenderContext({});
    SN::IAudioGeneratorRef renderer;
    ASSERT_EQ(IAudioContentRef(content)->CreateClipRenderer(context, kFrameRate_Audio44100, renderer), 0);
    // Whatever was entered in the context while the renderer was made has been left again.
    EXPECT_EQ(context->GetDepth(), 0);
    const auto* node = SN::GetNode<SN::AudioContentNode>(renderer);
    ASSERT_TRUE(node);
    // The node counts in the time of the stream, which runs at speed 2, so the boundaries 1 and 3
    // become 2 and 6.
    EXPECT_EQ(node->mStart, TickTime(2));
    EXPECT_EQ(node->mEnd, TickTime(6));
    const auto* const source = SN::GetNode<SN::AudioStreamNode>(node->mGenerator);
    ASSERT_TRUE(source);
    EXPECT_EQ(source->mSpeed, 2.0);

    // A media that is offline still gives a renderer, but with silence as its source.
    film->SetOffline(kMediaOffline_FileNotFound);
    ASSERT_EQ(IAudioRenderableRef(content)->CreateRenderer(context, renderer), 0);
    node = SN::GetNode<SN::AudioContentNode>(renderer);
    ASSERT_TRUE(node);
    EXPECT_TRUE(SN::GetNode<SN::SilentNode>(node->mGenerator));
}

TEST_F(MediaContentTest, AProxyServesAllContentsOfItsFile)
{
    // The first two are separate media for one and the same file; this is how a proxy can serve
    // both.
    const MediaRef film = AddFilm(u"/film.mov"), sameFilm = AddFilm(u"/film.mov"), other = AddFilm(u"/other.mov"),
                   proxy = AddFilm(u"/proxy.mov");
    const IContentRef first = AddContent(kMediaType_Video, film), second = AddContent(kMediaType_Video, sameFilm);
    const IContentRef elsewhere = AddContent(kMediaType_Video, other), sound = AddContent(kMediaType_Audio, film);
    // Gives the proxy a smaller frame by hand. Once it serves as a proxy this no longer holds, and
    // its width is 1920 again.
    InterfaceRef<VideoStream>(proxy->GetStream(kMediaType_Video))->SetOverriddenFrameRect(true, {0, 0, 480, 270});
    first->SetProxyMedia(proxy);
    EXPECT_TRUE(proxy->IsProxy());
    EXPECT_TRUE(first->IsProxyEnabled());
    EXPECT_EQ(IVideoSegmentsRef(proxy->GetStream(kMediaType_Video))->GetFrameRect().right, 1920);
    // The other video content of the file finds the proxy but does not switch it on by itself. A
    // different file does not get it, and neither does the sound of the same film.
    EXPECT_TRUE(second->IsProxyAvailable());
    EXPECT_FALSE(second->IsProxyEnabled());
    EXPECT_FALSE(elsewhere->IsProxyAvailable());
    EXPECT_FALSE(sound->IsProxyAvailable());

    // The proxy is already on, so the action changes nothing, and its undo must leave it on.
    mProject->Execute(first->CreateSetProxyEnabledAction(true));
    mProject->Undo();
    EXPECT_TRUE(first->IsProxyEnabled()); // as it was, not the opposite
    sameFilm->Notify(MediaChangedMessage(sameFilm));
    sameFilm->Notify(MediaOnlineMessage(sameFilm));
    EXPECT_TRUE(second->IsProxyAvailable()); // the one it has taken over fits as well

    // Shares the proxy as well, then gets a film of 500 frames as its target. It loses the proxy,
    // which must stay in the pool for the contents of the first film.
    const IContentRef moved = AddContent(kMediaType_Video, sameFilm);
    moved->SetProxyMedia(proxy);
    const MediaRef longer = AddFilm(u"/longer.mov", 500);
    IContentPrivateRef(moved)->SetTarget(UlvoUnknownRef(longer));
    longer->Notify(MediaChangedMessage(longer));
    EXPECT_FALSE(moved->GetProxyMedia());
    EXPECT_TRUE(first->IsProxyAvailable()); // still wanted for the film

    TestReports reports; // the player of sound has stopped before the model lock was taken
    // The film has 25 frames a second, 250 in 10, and the proxy was made for that. At 50 it no
    // longer fits. The second content has a media of its own whose rate was not touched, so it
    // keeps the proxy.
    mProject->Execute(film->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(true, FrameRate(50)));
    EXPECT_FALSE(first->IsProxyAvailable()); // it runs at another speed
    EXPECT_TRUE(second->IsProxyAvailable());
    mProject->Undo();
    EXPECT_TRUE(first->IsProxyEnabled());

    const InterfaceRef<TestMediaInfo> file(film->GetMediaInfo());
    // A new modification state says that the file has other content now, and what the proxy shows
    // is out of date.
    file->mModificationState = BinaryData("2", 1);
    file->Send(MediaInfoChangedMessage());
    // The message is dealt with later on the main thread, so the test has to keep that thread
    // going until the proxy is gone or the time is up.
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return !first->GetProxyMedia(); }, 2000));
    EXPECT_EQ(reports.Take(), std::vector<std::string>());
    // Its own media has sent nothing, yet it loses the proxy too, because the file is the same.
    // The pool has forgotten it as well.
    EXPECT_FALSE(second->GetProxyMedia());
    EXPECT_FALSE(ProxyPool::GetInstance()->FindProxyMedia(first));
}

TEST_F(MediaContentTest, AMediaThatIsLinkedToAnotherFileLeavesTheProxyToTheOthers)
{
    // A real file on disk, so that the test can see whether relinking deletes it.
    const UTF16String path = mFolder.Write("proxy.mov", "pictures");
    const MediaRef film = AddFilm(u"/film.mov"), sameFilm = AddFilm(u"/film.mov"), proxy = AddFilm(path);
    const IContentRef first = AddContent(kMediaType_Video, film), second = AddContent(kMediaType_Video, sameFilm);
    first->SetProxyMedia(proxy);
    ASSERT_TRUE(second->IsProxyAvailable());
    // Another path, state and length, so this cannot pass for the film the proxy was made from.
    const auto other = TestMediaInfo::CreateFilm(500);
    other->mFilePath = u"/other.mov";
    other->mModificationState = BinaryData("2", 1);
    const auto link = [&](const MediaRef& inMedia) { mProject->Execute(inMedia->CreateSetMediaInfoAction(other, {})); };
    // Only the second content moves to the other file. The first still needs the proxy, so the
    // proxy and its file stay.
    link(sameFilm);
    EXPECT_FALSE(second->GetProxyMedia());
    EXPECT_TRUE(first->IsProxyAvailable());
    EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(path));
    mProject->Undo();
    EXPECT_TRUE(second->IsProxyAvailable());

    for (const MediaRef& media : {film, sameFilm}) link(media); // now only the history knows the proxy
    EXPECT_FALSE(first->GetProxyMedia());
    EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(path));
    // Each link was a step of its own, so two undos bring both films back, and the proxy with
    // them.
    for (int time = 0; time < 2; ++time) mProject->Undo();
    EXPECT_TRUE(first->IsProxyEnabled());
    EXPECT_TRUE(second->IsProxyAvailable());
    // The text joins the path of the film with its use of the proxy, so a change of one without
    // the other shows up.
    ExpectWholeOrNotAtAll(
        mProject->GetExecutor(), [&] { return film->CreateSetMediaInfoAction(other, {}); },
        [&] { return Ulvo::MakeStdString(film->GetFilePath()) + (first->IsProxyEnabled() ? " with its proxy" : ""); });
}

// Some of the films have a proxy. The first was also moved.
TEST_F(MediaContentTest, AnUndoBringsBackWhetherTheProxyIsUsedHoweverItsStepsAreGrouped)
{
    std::vector<TestMediaInfo::Ref> files;
    // The first two files share the state "1" under different paths, which is how a moved film
    // looks. The others are films of their own.
    for (const auto& [path, state] : {std::pair(u"/film.mov", "1"),
                                      {u"/moved/film.mov", "1"},
                                      {u"/a.mov", "2"},
                                      {u"/b.mov", "3"},
                                      {u"/c.mov", "4"}}) {
        files.push_back(TestMediaInfo::CreateFilm(250));
        files.back()->mFilePath = path;
        files.back()->mModificationState = BinaryData(state, 1);
    }
    const MediaRef film = mProject->AddMedia(files[0]);
    const IContentRef content = AddContent(kMediaType_Video, film);
    // Gives b, a and the first film a proxy each and ends on the first film with its proxy on. The
    // last film, c, has none.
    for (const auto& file : {files[3], files[2], files[0]}) {
        mProject->Execute(film->CreateSetMediaInfoAction(file, {}));
        content->SetProxyMedia(AddFilm(u"/proxies" + file->mFilePath));
    }
    const auto describe = [&] {
        const IMediaRef proxy = content->GetProxyMedia();
        return Ulvo::MakeStdString(film->GetFilePath()) + " " +
               (proxy ? Ulvo::MakeStdString(proxy->GetFilePath()) : "") + (content->IsProxyEnabled() ? " on" : "");
    };
    // Fixed seeds make each run repeat the same edits. The loop stops at the first failure, so the
    // message names the seed that shows it.
    for (unsigned seed = 0; seed < 100 && !HasFailure(); ++seed) {
        std::mt19937 dice(seed);
        // Gives a number from 0 to inCount - 1.
        const auto pick = [&](std::size_t inCount) { return static_cast<UInt32>(dice() % inCount); };
        // Each seed starts with an empty history, on the film and proxy that the last one left
        // behind.
        mProject->GetExecutor()->Clear();
        // states[n] is what the test saw after n edits, so after six edits there are seven
        // entries, and place 6 is the end of the history.
        std::vector<std::string> states{describe()};
        for (int edit = 0; edit < 6; ++edit) {
            // Two edits in three link the film to one of the files; the third turns the proxy on
            // or off.
            mProject->Execute(pick(3) ? film->CreateSetMediaInfoAction(files[pick(files.size())], {})
                                      : content->CreateSetProxyEnabledAction(pick(2)));
            states.push_back(describe());
        }
        // Jumps to places in the history at random, several steps in one call: from 6 to 2 is
        // Undo(4), from 2 back to 5 is Redo(3). If the place is the same, nothing is done.
        for (UInt32 time = 0, place = 6; time < 20 && !HasFailure(); ++time) {
            const UInt32 next = pick(states.size());
            if (next < place) mProject->GetExecutor()->Undo(place - next);
            if (next > place) mProject->GetExecutor()->Redo(next - place);
            EXPECT_EQ(describe(), states[next]) << "seed " << seed << ", from " << place << " to " << next;
            place = next;
        }
    }
}

TEST_F(MediaContentTest, AFilmThatWasMovedKeepsItsProxyThroughAnEditOfItsSpeed)
{
    const MediaRef film = AddFilm(u"/film.mov"), proxy = AddFilm(u"/proxy.mov");
    const IContentRef content = AddContent(kMediaType_Video, film);
    content->SetProxyMedia(proxy);
    const auto moved = TestMediaInfo::CreateFilm(250);
    // Another path but the same state "1" as the film: the file was moved and not changed, so its
    // proxy still fits.
    moved->mFilePath = u"/elsewhere/film.mov";
    moved->mModificationState = BinaryData("1", 1);
    mProject->Execute(film->CreateSetMediaInfoAction(moved, {}));
    EXPECT_TRUE(content->IsProxyEnabled());
    mProject->Execute(film->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(true, FrameRate(50)));
    EXPECT_FALSE(content->IsProxyAvailable());
    // The first undo takes back the rate, which makes the proxy fit again, and the second takes
    // back the move. It must be on after both.
    for (int time = 0; time < 2; ++time) {
        mProject->Undo();
        EXPECT_TRUE(content->IsProxyEnabled()) << time;
    }
}

TEST_F(MediaContentTest, AProxyIsDeletedWithItsOwnFileAlone)
{
    const UTF16String otherPath = mFolder.Write("a.mov", "pictures"), path = mFolder.Write("b.mov", "pictures");
    const MediaRef film = AddFilm(u"/film.mov"), proxy = AddFilm(path);
    // With the media info failing to delete, the file goes only if the file cache takes care of
    // it.
    InterfaceRef<TestMediaInfo>(proxy->GetMediaInfo())->mDeleteResult = -1; // the file cache does it
    UTF16String fileKey;
    // A copy of the project has it from its document.
    GetCorvel()->GetFileCache()->RegisterFile(otherPath, proxy->GetFileKey(), fileKey);
    // Not made with AddContent, so it has no parent in the project and is not in mContents.
    const IContentRef content = CreateMediaContent(kMediaType_Video, film); // in no project
    content->SetProxyMedia(proxy);
    EXPECT_TRUE(content->IsProxyEnabled());
    content->DeleteProxy();
    EXPECT_FALSE(content->GetProxyMedia());
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(path));
    // This path was registered under the file key of the proxy, but it is not the proxy's file and
    // must be left on disk.
    EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(otherPath));
}

TEST_F(MediaContentTest, AGeneratorThatSendsNothingHasProxiesToo)
{
    struct Generator : TestMediaInfo {
        // Without a station ID there is nowhere to hear from this media. Its contents must share a
        // proxy all the same.
        ImmutableString GetStationID() const override { return {}; }
    };
    const auto info = MakeObject<Generator>();
    info->mVideo = {MakeObject<TestVideoSource>(250)};
    const MediaRef media = mProject->AddMedia(TestMediaInfo::Ref(info));
    const IContentRef first = AddContent(kMediaType_Video, media), second = AddContent(kMediaType_Video, media);
    first->SetProxyMedia(AddFilm(u"/proxy.mov"));
    EXPECT_TRUE(second->IsProxyAvailable());
}

TEST_F(MediaContentTest, ADeadProxyMakesRoomForTheNextOne)
{
    const MediaRef film = AddFilm(u"/film.mov"), late = AddFilm(u"/late.mov");
    const auto pool = ProxyPool::GetInstance();
    {
        // The content and its proxy live only within this block, while the pool and the two films
        // go on.
        const IContentRef content = CreateMediaContent(kMediaType_Video, film);
        const MediaRef proxy = Media::CreateFromMediaInfo(TestMediaInfo::CreateVideo(250), {}, {}, {});
        pool->AddProxyMedia(proxy, content);
        // The place is taken as long as the first proxy lives, so the later one is not used.
        pool->AddProxyMedia(late, content);
        EXPECT_TRUE(pool->FindProxyMedia(content) == proxy);
    }
    const IContentRef content = AddContent(kMediaType_Video, film);
    // The pool did not keep the first proxy alive. Its entry is empty now, and the late one can be
    // added for the same film.
    EXPECT_FALSE(pool->FindProxyMedia(content));
    pool->AddProxyMedia(late, content);
    EXPECT_TRUE(pool->FindProxyMedia(content) == late);
    // For a film that is offline no proxy is found, though one was added and still exists.
    film->SetOffline(kMediaOffline_FileNotFound);
    EXPECT_FALSE(pool->FindProxyMedia(content));
}

TEST_F(MediaContentTest, ASaveKeepsTheProxyFileAndALoadTheProxyThatFits)
{
    const UTF16String path = mFolder.Write("proxy.mov", "pictures");
    const MediaRef film = AddFilm(u"/film.mov"), proxy = AddFilm(path);
    const IContentRef content = AddContent(kMediaType_Video, film);
    content->SetProxyMedia(proxy);
    const IFileCacheRef fileCache = GetCorvel()->GetFileCache();
    const UInt32 tag = fileCache->GetDeletionTag();
    // Follows the order of a project save: the content takes part in the pass with the current
    // deletion tag, then the tag is committed and the cache purges what may go. The proxy file has
    // to come through that unharmed.
    PreProcessContext saving(u"TestRoot", static_cast<SInt32>(tag), u"/Film.vqproj");
    IProjectPassesRef(content)->PreProcessSave(saving);
    fileCache->CommitTag(u"TestRoot", tag);
    fileCache->PurgeDeletableFiles(u"TestRoot");
    EXPECT_EQ(mFolder.Read("proxy.mov"), "pictures");

    const std::string text = Save(content);
    // Renames both the start and the end tag, so the document stays well formed but no longer
    // tells which state of the film the proxy was made from.
    const std::string outdated =
        ReplaceFirst(ReplaceFirst(text, "<ProxyModificationState", "<Other"), "</ProxyModificationState", "</Other");
    for (const bool fits : {true, false}) {
        for (const IContentRef& loaded : LoadOnBothRoads(fits ? text : outdated)) {
            ASSERT_TRUE(loaded);
            ProjectLoadPostProcessContext loading({}, {});
            // The proxy is looked at only after this pass, in which a load can still drop one that
            // does not fit. ComesBackOnBothRoads shows that a content already has its proxy before
            // it.
            IProjectPassesRef(loaded)->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_NewTrackIDs),
                                                       loading);
            EXPECT_EQ(bool(loaded->GetProxyMedia()), fits);
        }
    }
}
