/*
 * Checks what a single media does with its file: linking and relinking, streams, copies,
 * replacement, going offline, conforming of sound, and the factory that makes media. Most steps
 * follow one pattern: a TestMediaInfo stands for the file, the test changes it or runs an action,
 * and then asks the media what it makes of that. Undo and redo recur because links to the info,
 * the streams and the file cache have to follow them. Where a file is read again in the
 * background, the main thread is pumped until the result shows.
 */
#include <CV/Media/MediaFactory.h>
#include <Media/AudioStream.h>
#include <Media/MediaLookUp.h>
#include <Media/TestMedia.h>
#include <Media/VideoStream.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/Debug.h>
#include <qelcore/TestReports.h>
#include <utility>

using namespace CV;
using namespace qelmediatypes;

// BeginRelink() hands out a number for a look-up, and 0 when there is nothing to do or one is
// already running. EndRelink() accepts a result only under the number that is still current, and
// only once. Marking the info as stale or setting another one during a look-up makes its number
// invalid.
TEST(MediaInfoOwner, DropsALookUpThatWasOvertaken)
{
    MediaInfoOwner owner;
    EXPECT_EQ(owner.BeginRelink(), 0u); // linked, to nothing
    const IMediaInfoRef first = TestMediaInfo::CreateVideo(1), second = TestMediaInfo::CreateVideo(2);
    owner.MarkMediaInfoStale();
    const UInt32 number = owner.BeginRelink();
    EXPECT_NE(number, 0u);
    EXPECT_EQ(owner.BeginRelink(), 0u); // somebody is at it
    owner.MarkMediaInfoStale();
    const UInt32 next = owner.BeginRelink();
    EXPECT_FALSE(owner.EndRelink(number, first));
    // The refused result must not end the newer look-up, which is still running.
    EXPECT_EQ(owner.GetMediaInfoState(), MediaInfoOwner::kRelinking);
    EXPECT_TRUE(owner.EndRelink(next, second));
    EXPECT_FALSE(owner.EndRelink(next, first));
    owner.MarkMediaInfoStale();
    const UInt32 last = owner.BeginRelink();
    owner.SetMediaInfo(first);
    EXPECT_FALSE(owner.EndRelink(last, second));
    EXPECT_EQ(owner.GetMediaInfo(), first);
}

TEST(MediaLookUp, ConformsSoundToARateOfItsOwn)
{
    // Pairs a file's rate with the one its sound is conformed to. In this table a rate with a
    // simple relative goes there: 12000 x 4 = 48000, 16000 x 2 = 32000, 176400 / 2 = 88200.
    // Without one it goes up, as 9000 does to 11025 and 40000 to 44100. Zero, a negative rate and
    // half a sample a second all end at 8000, so no unusable rate gets through.
    const std::pair<double, double> rates[] = {
        {44100, 44100}, {12000, 48000},  {16000, 32000},  {6000, 48000}, {5000, 8000}, {7000, 8000},  {9000, 11025},
        {40000, 44100}, {176400, 88200}, {192000, 96000}, {0.5, 8000},   {0, 8000},    {-48000, 8000}};
    for (const auto& [rate, native] : rates) {
        MediaLookUp lookUp;
        lookUp.Read(TestMediaInfo::Create({}, {}, {MakeObject<TestAudioSource>(10, FrameRate(rate))}));
        EXPECT_EQ(lookUp.mConformedAudioRate, FrameRate(native)) << rate;
    }
}

TEST(Media, AnswersForItsFile)
{
    const TestFolder folder;
    TestMediaProject project;
    const auto info = TestMediaInfo::CreateFilm(250);
    // A real file, because some of the answers below depend on whether it exists on disk.
    info->mFilePath = folder.Write("film.mov", "…");
    const MediaRef media = project.AddMedia(info);
    EXPECT_TRUE(media->IsFileAvailable() && media->IsMediaFileOnDisk() && media->IsFileMedia() &&
                media->IsVideoFileMedia() && media->IsStandardRateVideoFile());
    EXPECT_TRUE(media->ForwardMetaDataQuery());
    media->SetIsPreviewMedia(true);
    EXPECT_FALSE(media->ForwardMetaDataQuery());
    // The same 250 frames, played at 50 a second, last 5 seconds instead of 10.
    EXPECT_EQ(media->GetVidDurationAtArbFrameRate(FrameRate(50)), TickTime(5));
    info->mVideo[0]->mHasPulldown = true;
    EXPECT_FALSE(media->IsStandardRateVideoFile());

    info->mModificationState = BinaryData("new", 3);
    // The media passes on what its info says now; nothing had to be attached again for it. The
    // alternate start below is different: it is tested after attaching the info once more.
    EXPECT_EQ(media->GetModificationState(), BinaryData("new", 3));
    info->mAlternateStart = TickTime(2);
    info->mUseAlternateStart = true;
    media->AttachMediaInfo(info);
    EXPECT_EQ(media->GetStart(), TickTime(2));
    EXPECT_TRUE(IVideoStreamRef(media->GetStream(kMediaType_Video))->IsPulldownRemoved());

    media->SetOffline(kMediaOffline_UserRequest);
    // The file is still on disk, but an offline media doesn't count it as available. What kind of
    // media it is, and the last modification state, can still be asked for.
    EXPECT_FALSE(media->IsFileAvailable() || media->IsMediaFileOnDisk() || media->IsVideoFileMedia() ||
                 media->IsStandardRateVideoFile());
    EXPECT_TRUE(media->IsFileBased() && media->IsFileMedia());
    EXPECT_EQ(media->GetModificationState(), BinaryData("new", 3));
}

// A media takes one stream of each kind, and a stream of the wrong kind or a second one breaks a
// contract: the call throws and leaves a report. The reports are compared in the order of the
// three calls that fail. The stream attached before must survive those calls.
TEST(Media, OwnsOneStreamOfEachKind)
{
    TestReports reports;
    const MediaRef media = Media::Create();
    const IMediaStreamRef video(VideoStream::Create()), audio(AudioStream::Create());
    EXPECT_THROW(media->AttachAudioStream(video), std::exception);
    media->AttachVideoStream(video);
    media->AttachAudioStream(audio);
    EXPECT_THROW(media->AttachAudioStream(audio), std::exception);
    EXPECT_EQ(media->GetStreamCount(kMediaType_Any), 2u);
    EXPECT_EQ(media->GetStream(kMediaType_Audio), audio);
    EXPECT_THROW(media->GetStream(kMediaType_Any), std::exception);
    EXPECT_EQ(reports.Take(),
              (std::vector<std::string>{"contract inAudioStream->GetMediaType() == kMediaType_Audio: ",
                                        "contract mAudioStream == NULL: ", "contract inType != kMediaType_Any: "}));
    media->RemoveStreams(true, false);
    EXPECT_TRUE(media->HasStream(kMediaType_Video));
    EXPECT_FALSE(media->HasStream(kMediaType_Audio));
}

TEST(Media, CopiesAllThatIsItsOwn)
{
    TestMediaProject project;
    // The two sounds last 480000 / 48000 = 10 and 96000 / 48000 = 2 seconds, so a duration tells
    // which one a media uses.
    const auto info = TestMediaInfo::Create(u"/film.mov", {MakeObject<TestVideoSource>(250)},
                                            {MakeObject<TestAudioSource>(480000), MakeObject<TestAudioSource>(96000)});
    info->mTapeName = u"Tape";
    info->mLogComment = u"Good";
    info->mModificationState = BinaryData("state", 5);
    const MediaRef media = project.AddMedia(info);
    media->SetStart(TickTime(9));
    // A copy has the same values but an info and streams of its own, so changing or closing one
    // media doesn't reach into the other.
    const IMediaRef copy = media->Clone();
    EXPECT_EQ(copy->GetTapeName(), u"Tape");
    EXPECT_EQ(copy->GetLogComment(), u"Good");
    EXPECT_EQ(copy->GetStart(), TickTime(9));
    EXPECT_EQ(copy->GetModificationState(), BinaryData("state", 5));
    EXPECT_EQ(copy->GetDuration(), TickTime(10));
    EXPECT_FALSE(copy->GetMediaInfo() == info);
    EXPECT_FALSE(copy->GetStream(kMediaType_Video) == media->GetStream(kMediaType_Video));

    // Stream number 1 stands for the second sound and comes without the picture, hence the 2
    // seconds.
    const IMediaRef second = Media::CreateStreamMedia(media, 1);
    EXPECT_EQ(second->GetStreamNumber(), 1u);
    EXPECT_FALSE(second->HasStream(kMediaType_Video));
    EXPECT_EQ(second->GetDuration(), TickTime(2));

    // The copy is made from a media whose sound was removed and whose file has grown unnoticed. It
    // must get the new 500 frames, yet not bring back the sound that the file still has.
    media->RemoveStreams(/*inKeepVideo=*/true, /*inKeepAudio=*/false);
    info->mVideo = {MakeObject<TestVideoSource>(500)};
    info->mModificationState = BinaryData("longer", 6); // and its importer hasn't noticed yet
    const IMediaRef later = media->Clone();
    EXPECT_FALSE(later->HasStream(kMediaType_Audio));
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return later->GetDuration() == TickTime(20); }));
}

// Replacing a media can't be undone and happens once: the second call changes nothing. The undo
// that follows takes back the action executed before the replacement, and must restore neither the
// old path nor the settings from before it.
TEST(Media, IsReplacedOnceAndForGood)
{
    TestMediaProject project;
    const auto info = TestMediaInfo::CreateFilm(250);
    info->mFilePath = u"/film.mov";
    info->mAudio[0]->mConformedPath = u"/film.mov";
    const MediaRef media = project.AddMedia(info);
    project.Execute(media->CreateSetMediaOpaqueDataAction(BinaryData("a", 1)));
    Hears<MediaChangedMessage> changes(media);
    // Drops the messages that came before the replacement, so that the one counted next belongs to
    // it.
    changes.Take();
    media->ReplaceMedia(u"/trimmed.mov", u"Trimmed", BinaryData("b", 1), false, true, true, BinaryData("state", 5));
    EXPECT_EQ(changes.Take().size(), 1u); // hashes of its sound name the file
    media->ReplaceMedia(u"/other.mov", {}, {}, false, false, false, {});
    project.Undo();
    EXPECT_EQ(media->GetFilePath(), u"/trimmed.mov");
    EXPECT_EQ(media->GetMediaOpaqueData(), BinaryData("b", 1));
    EXPECT_FALSE(media->GetMediaInfo() || media->IsOffline() || media->HasStream(kMediaType_Video));
    // The old info isn't lost: it stays available as the replaced one, while the media itself has
    // none and yet doesn't count as offline.
    EXPECT_EQ(media->GetReplacedMediaInfo().mMediaInfo, info);
    EXPECT_TRUE(media->GetReplacedMediaInfo().mIsCacheable);
    // Or the film would count as a conformed file.
    EXPECT_EQ(IMediaFileRef(media->GetStream(kMediaType_Audio))->GetFilePath(), u"");
}

// Follows the conforming of sound through the life of a media. It must run while the media is in
// use and stop when that is removed, taken offline or destroyed; undoing the offline action starts
// it again.
TEST(Media, ConformsItsSoundWhileAProjectHasIt)
{
    TestMediaProject project;
    const auto info = TestMediaInfo::CreateFilm(250);
    info->mFilePath = u"/film.mov";
    const auto audio = info->mAudio[0];
    audio->mIsConformed = false;
    MediaRef media = project.AddMedia(info);
    EXPECT_FALSE(audio->mIsConforming);
    media->StartAudioConform();
    EXPECT_TRUE(audio->mIsConforming);
    media->OnRemoveFromProject();
    EXPECT_FALSE(audio->mIsConforming);
    // Nothing is left to conform when it is asked for, so nothing starts. The media has to
    // remember the wish, because the file then changes and the refresh alone must set the work
    // going.
    audio->mIsConformed = true; // by another media, until the file changes
    media->StartAudioConform();
    audio->mIsConformed = false;
    bool failed = false;
    project.mCorvel->GetFileCache()->RefreshFile(u"/film.mov", failed);
    EXPECT_TRUE(audio->mIsConforming);
    // Setting the same info again lets go of it and takes it up anew; the sound has to be
    // conforming afterwards as before.
    project.Execute(media->CreateSetMediaInfoAction(info, FrameRate()));
    EXPECT_TRUE(audio->mIsConforming);
    project.Execute(media->CreateSetOfflineAction(kMediaOffline_UserRequest));
    EXPECT_FALSE(audio->mIsConforming);
    project.Undo();
    EXPECT_TRUE(audio->mIsConforming);
    // The actions that can be undone, the project and the messages hold references to the media.
    // They have to go first, or Clear() would not release the last one and the destructor's work
    // could not be seen.
    project.GetExecutor()->Clear();
    project.mRoot->RemoveChild(media);
    project.mRoot->TakeMessages<MediaChangedMessage>(); // these three hold it, too
    project.mRoot->TakeMessages<MediaOnlineMessage>();
    project.mRoot->TakeMessages<MediaOfflineMessage>();
    media.Clear();
    EXPECT_FALSE(audio->mIsConforming);
}

// Changes a file in one way per case and has the cache refresh it. An unreadable file or one
// without pictures takes the media offline later, with the refresh itself reported as successful.
// A file that isn't found makes the refresh fail but leaves the media online. Losing the sound is
// no reason to go offline.
TEST(Media, GoesOfflineWhenItsFileCantBeReadAgain)
{
    const StartedLibrary library;
    TestMediaProject project;
    const IFileCacheRef fileCache = project.mCorvel->GetFileCache();
    const struct {
        std::function<void(TestMediaInfo&)> mChange;
        bool mFails;
        UInt32 mReason;
    } cases[] = {
        {[](TestMediaInfo&) {}, false, 0},
        {[](TestMediaInfo& ioInfo) { ioInfo.mRefreshResult = kResult_FileUnreadable; }, false, 3},
        {[](TestMediaInfo& ioInfo) { ioInfo.mRefreshResult = kResult_MediaFileNotFound; }, true, 0},
        {[](TestMediaInfo& ioInfo) { ioInfo.mVideo.clear(); }, false, 6},
        {[](TestMediaInfo& ioInfo) { ioInfo.mAudio.clear(); }, false, 0}, // a silent film
    };
    for (const auto& [change, fails, reason] : cases) {
        const auto info = TestMediaInfo::CreateFilm(250);
        info->mFilePath = u"/film.mov";
        const MediaRef media = project.AddMedia(info);
        change(*info.Get());
        bool failed = false;
        fileCache->RefreshFile(u"/film.mov", failed);
        // The rounds use one path, so the cache is emptied for the next; a media from an earlier
        // round would otherwise still answer for it.
        fileCache->Clear();
        EXPECT_EQ(failed, fails);
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] {
            // The reason alone would not do for the last case, where it is 0 from the start: the
            // wait has to last until the sound stream is gone.
            return media->GetOfflineReason() == reason && media->HasStream(kMediaType_Audio) == !info->mAudio.empty();
        })) << media->GetOfflineReason();
    }
}

// The cache has to know a media under the file that it has at present. Setting another info moves
// it from one path to the other, and undo and redo move it back and forth.
TEST(Media, AnswersForTheFileThatItHasNowAndForNoOther)
{
    const TestFolder folder;
    TestMediaProject project;
    const IFileCacheRef fileCache = project.mCorvel->GetFileCache();
    const auto film = TestMediaInfo::CreateFilm(250), other = TestMediaInfo::CreateFilm(250);
    film->mFilePath = folder.Write("film.mov", "…");
    other->mFilePath = folder.Write("other.mov", "…");
    const MediaRef media = project.AddMedia(film);
    // Quiets one path and returns how often each info was told to, the film first. Counts(0, 1)
    // means that the call reached the other file alone, and once.
    const auto countQuieted = [&](const TestMediaInfo::Ref& inInfo) {
        film->mQuieted.clear();
        other->mQuieted.clear();
        fileCache->QuietFile(inInfo->mFilePath, 0);
        return std::pair(film->mQuieted.size(), other->mQuieted.size());
    };
    using Counts = std::pair<std::size_t, std::size_t>;
    project.Execute(media->CreateSetMediaInfoAction(other, FrameRate()));
    // Runs twice, since an entry that is left behind or doubled by an undo or redo may show only
    // in the next round. Ending with Redo() leaves the media with the other file.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(countQuieted(other), Counts(0, 1));
        EXPECT_EQ(countQuieted(film), Counts(0, 0));
        project.Undo();
        EXPECT_EQ(countQuieted(other), Counts(0, 0));
        EXPECT_EQ(countQuieted(film), Counts(1, 0));
        project.Redo();
    }
    // The film can't be read any more, but the media no longer has it, so refreshing the files
    // mustn't take it offline.
    film->mRefreshResult = kResult_FileUnreadable;
    std::vector<UTF16String> failed;
    fileCache->RefreshFiles(failed, {});
    EXPECT_FALSE(media->IsOffline());

    EXPECT_TRUE(ResultSucceeded(fileCache->DeleteFile(film->mFilePath)));
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(film->mFilePath));
    // The media may not delete a path that isn't its own, and its own file has to stay on disk.
    EXPECT_FALSE(ResultSucceeded(media->DeleteFile(film->mFilePath)));
    EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(other->mFilePath));
    fileCache->Clear();
}

// Two media share one path. After the file was deleted both register again, and each does so
// twice. The cache must then reach each of them exactly once: neither may push the other out, and
// a repeated registration mustn't count double.
TEST(Media, EachAnswersForItsFileAgainAfterThatWasDeleted)
{
    const TestFolder folder;
    TestMediaProject project;
    const IFileCacheRef fileCache = project.mCorvel->GetFileCache();
    const auto first = TestMediaInfo::CreateFilm(250), second = TestMediaInfo::CreateFilm(250);
    first->mFilePath = second->mFilePath = folder.Write("film.mov", "…");
    const std::vector<MediaRef> media{project.AddMedia(first), project.AddMedia(second)};
    EXPECT_TRUE(ResultSucceeded(fileCache->DeleteFile(first->mFilePath)));
    for (int time = 0; time < 2; ++time)
        for (const MediaRef& each : media) each->RegisterFilePath(first->mFilePath);
    first->mQuieted.clear();
    second->mQuieted.clear();
    fileCache->QuietFile(first->mFilePath, 0);
    EXPECT_EQ(first->mQuieted.size(), 1u);
    EXPECT_EQ(second->mQuieted.size(), 1u);
    fileCache->Clear();
}

TEST(Media, GetsItsSoundBackWithWhatTheUserHasSet)
{
    TestMediaProject project;
    const auto info = TestMediaInfo::CreateFilm(250);
    info->mFilePath = u"/film.mov";
    const MediaRef media = project.AddMedia(info);
    const IMediaStreamRef sound = media->GetStream(kMediaType_Audio);
    // Empties the sound of the file and keeps it at hand, so that exactly the same sources can be
    // put back later.
    const auto audio = std::exchange(info->mAudio, {});
    media->SetMediaOpaqueData(BinaryData("silent", 6)); // has the file read again
    EXPECT_FALSE(media->IsOffline() || media->HasStream(kMediaType_Audio));
    // The stream object outlives the loss of its sound: it is detached from the media and has no
    // source, but it isn't replaced.
    EXPECT_FALSE(sound->GetSource());

    info->mAudio = audio;
    project.Execute(media->CreateSetMediaOpaqueDataAction(BinaryData("loud", 4)));
    // It must be the same stream object and not a new one like it, because what the user has set
    // is kept on the stream. Undo and redo have to take that very object away and bring it back.
    EXPECT_EQ(media->GetStream(kMediaType_Audio), sound);
    EXPECT_TRUE(sound->GetSource());
    project.Undo();
    EXPECT_FALSE(media->HasStream(kMediaType_Audio));
    project.Redo();
    EXPECT_EQ(media->GetStream(kMediaType_Audio), sound);
}

TEST(Media, PictureAndSoundStayTogetherWhenTheFileGetsAnotherRate)
{
    TestMediaProject project;
    const auto info = TestMediaInfo::CreateFilm(250);
    info->mFilePath = u"/film.mov";
    const MediaRef media = project.AddMedia(info);
    InterfaceRef<VideoStream>(media->GetStream(kMediaType_Video))->SetFrameRateOverride({true, FrameRate(50)});
    // The file lasts 10 seconds at its own rate, but the picture is played at 50 frames a second.
    // At 25 there are 250 frames, 250 / 50 = 5 seconds; at 100 there are 1000, hence 20. That is
    // rate / 5 each time, and the sound has to be stretched or shortened to the same length.
    for (const double rate : {25.0, 50.0, 100.0}) {
        info->mVideo = {MakeObject<TestVideoSource>(static_cast<SInt64>(10 * rate), FrameRate(rate))};
        // The rate's own bytes serve as settings. They differ in each round, so the media has a
        // reason to read the file again.
        media->SetMediaOpaqueData(BinaryData(&rate, sizeof rate));
        EXPECT_EQ(media->GetStream(kMediaType_Video)->GetDuration(), TickTime(rate / 5)) << rate;
        EXPECT_EQ(media->GetStream(kMediaType_Audio)->GetDuration(), TickTime(rate / 5)) << rate;
    }
}

// Tries the limits on both sides. A picture must match to the frame. The sound of a film may be up
// to 10 samples shorter than 480000, so 479990 passes and 479989 doesn't, and it may not be longer
// by even one. Without a picture, 5 samples too few are already refused. Asked for kMediaType_Any,
// sound and picture of different lengths pass.
TEST(Media, KnowsWhichProxyMayStandInForIt)
{
    TestMediaProject project;
    const auto isEquivalent = [&](const TestMediaInfo::Ref& inMedia, const TestMediaInfo::Ref& inProxy,
                                  const Guid& inMediaType) {
        return project.AddMedia(inMedia)->IsMediaEquivalentForProxy(project.AddMedia(inProxy), inMediaType);
    };
    const auto makeSound = [](SInt64 inSamples) { return TestMediaInfo::CreateAudio(inSamples); };
    EXPECT_TRUE(isEquivalent(TestMediaInfo::CreateFilm(250), TestMediaInfo::CreateVideo(250), kMediaType_Video));
    EXPECT_FALSE(isEquivalent(TestMediaInfo::CreateFilm(250), TestMediaInfo::CreateVideo(249), kMediaType_Video));
    EXPECT_TRUE(isEquivalent(TestMediaInfo::CreateFilm(250), makeSound(480000), kMediaType_Audio));
    EXPECT_TRUE(isEquivalent(TestMediaInfo::CreateFilm(250), makeSound(479990), kMediaType_Audio));
    EXPECT_FALSE(isEquivalent(TestMediaInfo::CreateFilm(250), makeSound(479989), kMediaType_Audio));
    EXPECT_FALSE(isEquivalent(TestMediaInfo::CreateFilm(250), makeSound(480001), kMediaType_Audio));
    EXPECT_FALSE(isEquivalent(makeSound(480000), makeSound(479995), kMediaType_Audio));
    EXPECT_TRUE(isEquivalent(makeSound(1), TestMediaInfo::CreateVideo(1), kMediaType_Any));
}

// The importer's dialog can fail, in which case its result is passed on, or change the settings
// and ask for a new info. The media then gets that info from the provider, together with the new
// settings, and tells the project once.
TEST(Media, TakesSettingsFromItsImporter)
{
    TestMediaProject project;
    const auto info = TestMediaInfo::CreateFilm(250), other = TestMediaInfo::CreateFilm(50);
    info->mFilePath = u"/film.mov";
    const MediaRef media = project.AddMedia(info);
    const auto provider = TestMediaInfoProvider::Create({{u"/film.mov", other}});
    info->mOnOpenPreferences = [](BinaryData&, bool&) { return -5; };
    EXPECT_EQ(media->OpenPreferences(provider), -5);
    info->mOnOpenPreferences = [](BinaryData& ioData, bool& outNeedsNew) {
        ioData = BinaryData("new", 3);
        outNeedsNew = true;
        return 0;
    };
    // Opening a file can take long or call back into the host, so the Corvel lock must not be held
    // by the thread that does it.
    other->mOnCreateSource = [](const FrameRate&, const UTF16String&) {
        EXPECT_FALSE(GetCorvelLock().IsHeldByThisThread());
    };
    // The old sound is already conforming. When the info is exchanged that work has to stop, and
    // the new sound has to take over.
    info->mAudio[0]->mIsConformed = other->mAudio[0]->mIsConformed = false;
    info->mAudio[0]->StartConforming();
    project.Count<MediaChangedMessage>();
    EXPECT_EQ(media->OpenPreferences(provider), 0);
    EXPECT_EQ(media->GetMediaInfo(), other);
    EXPECT_TRUE(other->mAudio[0]->mIsConforming && !info->mAudio[0]->mIsConforming);
    EXPECT_EQ(media->GetMediaOpaqueData(), BinaryData("new", 3));
    EXPECT_EQ(project.Count<MediaChangedMessage>(), 1u);
}

TEST(MediaFactory, MakesPlaceholders)
{
    using MediaFactory::OfflineMediaInfo;
    TestReports reports;
    IMediaRef media;
    OfflineMediaInfo info;
    info.mFilePath = u"/film.mov";
    info.mTitle = u"Film";
    info.mStart = TickTime(5);
    info.mInfinite = true;
    info.mOpaqueData = BinaryData("prefs", 5);
    info.mTapeName = u"Tape";
    // A placeholder without any stream is refused. The same reason, 1, is accepted further down
    // once there is a picture, so it isn't the reason that makes this call throw.
    EXPECT_THROW(MediaFactory::CreateOfflineMedia(info, 1, media), std::exception);
    info.mVideoStreams.resize(1);
    info.mVideoStreams[0].mFrameRate = kFrameRate_VideoPAL;
    info.mVideoStreams[0].mDuration = TickTime(10);
    info.mVideoStreams[0].mIsFrameRateOverridden = true;
    info.mVideoStreams[0].mOverriddenFrameRate = FrameRate(50);
    // Not every reason may be given to a placeholder: 3 throws, and the output must stay empty
    // after both failures.
    EXPECT_THROW(MediaFactory::CreateOfflineMedia(info, 3, media), std::exception);
    EXPECT_FALSE(media);

    ASSERT_EQ(MediaFactory::CreateOfflineMedia(info, kMediaOffline_UserRequest, media), 0);
    EXPECT_TRUE(media->IsOffline() && media->IsInfinite() && !media->HasStream(kMediaType_Audio));
    EXPECT_EQ(media->GetOfflineReason(), kMediaOffline_UserRequest);
    EXPECT_EQ(media->GetStart(), TickTime(5));
    EXPECT_EQ(media->GetTapeName(), u"Tape");
    EXPECT_EQ(media->GetMediaOpaqueData(), BinaryData("prefs", 5));
    // The 10 seconds are meant at 25 frames a second, so they are 250 frames; at the overridden
    // rate of 50 these last 5 seconds.
    EXPECT_EQ(media->GetDuration(), TickTime(5));
    info.mVideoStreams[0].mIsNumberedStills = true;
    MediaFactory::CreateOfflineMedia(info, 1, media);
    // Numbered stills have an end, and that outweighs the mInfinite that is still set in the
    // description.
    EXPECT_FALSE(media->IsInfinite());
}

TEST(MediaFactory, ReportsAStreamWithoutTheSourceThatItNeeds)
{
    // Claims to have one picture stream but hands out a sound source for it. The factory must
    // notice that the source is of the wrong kind and report the call that gave it.
    struct SoundForPictures : TestMediaInfo {
        UInt32 GetStreamCount(const Guid& inMediaType) const override { return inMediaType == kMediaType_Video; }
        ZB::ISourceRef GetStreamSource(const Guid&, SInt32) const override { return MakeObject<TestAudioSource>(1); }
    };
    const ICorvelRef corvel = GetCorvel();
    TestReports reports;
    IMediaRef media;
    MediaFactory::CreateFileMedia(MakeObject<SoundForPictures>(), {}, {}, FrameRate(), false, false, -1, 0, media);
    EXPECT_THAT(reports.Take(), testing::ElementsAre(testing::HasSubstr("IMediaInfo::GetStreamSource")));
}

TEST(MediaFactory, MakesFilesAndGenerators)
{
    const ICorvelRef corvel = GetCorvel();
    const auto create = [](const TestMediaInfo::Ref& inInfo, bool inIgnoreVideo, bool inIgnoreAudio,
                           IMediaRef& outMedia, UInt32 inStreamNumber = 0) {
        return MediaFactory::CreateFileMedia(inInfo, {}, {}, FrameRate(), inIgnoreVideo, inIgnoreAudio, -1,
                                             inStreamNumber, outMedia);
    };
    constexpr Result kNothingToPlay = static_cast<Result>(0xA00C01F4u);
    IMediaRef media;
    // Five ways to end with no stream at all: the one kind present is ignored, both kinds are, the
    // stream number is too high, or the file is empty. A number above 0 doesn't fall back on the
    // picture: the film has one, and yet number 1 finds nothing. None of these calls may fill in
    // the output.
    EXPECT_EQ(create(TestMediaInfo::CreateAudio(48000), false, true, media), kNothingToPlay);
    EXPECT_EQ(create(TestMediaInfo::CreateVideo(25), true, false, media), kNothingToPlay);
    EXPECT_EQ(create(TestMediaInfo::CreateFilm(25), true, true, media), kNothingToPlay);
    EXPECT_EQ(create(TestMediaInfo::CreateFilm(25), false, false, media, 1), kNothingToPlay);
    EXPECT_EQ(create(TestMediaInfo::Create(u"/empty.mov", {}, {}), false, false, media), kNothingToPlay);
    EXPECT_FALSE(media);
    EXPECT_EQ(create(TestMediaInfo::CreateAudio(48000), true, false, media), 0);
    EXPECT_EQ(media->GetStreamCount(kMediaType_Any), 1u);
    EXPECT_EQ(create(TestMediaInfo::CreateFilm(25), true, false, media), 0);
    EXPECT_FALSE(media->HasStream(kMediaType_Video));

    // Is a picture source and a media info in one object. GetStreamSource() makes a new source for
    // each call, so the test can tell whether the media plays the generator itself or something
    // obtained from it.
    class Generator : public TestVideoSource, public IMediaInfo { // pictures that no file holds
        ULVO_DERIVED_OBJECT(Generator, TestVideoSource, IMediaInfo)
    public:
        Generator() : TestVideoSource(250) {}
        UInt32 GetStreamCount(const Guid& inMediaType) const override { return inMediaType == kMediaType_Video; }
        ZB::ISourceRef GetStreamSource(const Guid&, SInt32) const override { return MakeObject<TestVideoSource>(250); }
        Guid GetImplementationID() const override { return {}; }
        UTF16String GetFilePath() const override { return mPath; }
        UTF16String GetTitle(UInt32) const override { return u"Bars"; }
        BinaryData GetModificationState() const override { return {}; }
        Result Clone(const BinaryData&, IMediaInfoRef&) const override { return -1; }
        UTF16String mPath = u"7";
    };
    const auto generator = MakeObject<Generator>();
    ASSERT_EQ(MediaFactory::CreateGeneratedMedia(u"any", generator, media), 0);
    // Path and title come from the generator's own info; the name handed to the factory, u"any",
    // shows up in neither.
    EXPECT_EQ(media->GetFilePath(), u"7");
    EXPECT_EQ(media->GetTitle(), u"Bars");
    EXPECT_TRUE(media->GetFileKey().empty() && !media->IsInfinite() && !media->IsOffline() && !media->IsFileMedia() &&
                !media->HasStream(kMediaType_Audio));
    EXPECT_EQ(media->GetStream(kMediaType_Video)->GetSource(), generator);
    TestReports reports;
    const TestFolder folder;
    // The path now leads to a real file, while the info still doesn't present itself as one. The
    // media is made nevertheless, and the contradiction is reported once.
    generator->mPath = folder.Write("film.mov", "…"); // it should say that it is a file
    EXPECT_EQ(MediaFactory::CreateFileMedia(generator, {}, {}, FrameRate(), false, false, -1, 0, media), 0);
    EXPECT_EQ(reports.Take().size(), 1u);
    // A bare source carries no media info, so the factory has nothing to take a path or title from
    // and throws.
    EXPECT_THROW(MediaFactory::CreateGeneratedMedia({}, MakeObject<TestVideoSource>(1), media),
                 Ulvo::NullInterfaceException);
}
