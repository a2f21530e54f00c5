/*
 * Checks how media get linked to their files in the background: a request queues a media, a worker
 * asks the provider for the file, and the result waits until the main thread is pumped and hands
 * it to the model. Several tests drive a MediaRelinker of their own through a TestExecutor, so
 * that each stage can be looked at alone. The library's own relinker is shared state: the fixture
 * shuts it down, and those of its tests that need it start it and shut it down again. Others let
 * one allocation after another fail, or set edits, importers and shutdown against running
 * look-ups.
 */
#include <CV/Clip/IClip.h>
#include <CV/Media/IMedia.h>
#include <Core/MessagePool.h>
#include <Media/AudioStream.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <Media/TestExecutor.h>
#include <Media/TestMedia.h>
#include <Media/VideoStream.h>
#include <Project/TestLoadSupport.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/RegistryKey.h>
#include <UlvoFoundation/TestFolder.h>
#include <gmock/gmock.h>
#include <optional>
#include <qelcore/FailingAllocation.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <semaphore>
#include <stdexcept>
#include <thread>

using namespace CV;
using namespace std::chrono_literals;
using qelcore::threads::PumpMainThread;
using testing::ElementsAre;

namespace {

// Notes each report as "path count/total" and throws on the first, after that has been noted. A
// second entry in mReports therefore proves that reporting went on after a handler's exception.
class StatusHandler : public IMediaInfoStatusHandler {
    ULVO_OBJECT(StatusHandler, IMediaInfoStatusHandler, StatusHandler)
public:
    static constexpr Guid kInterfaceID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7A11"};
    void ReportMediaInfoStatus(const UTF16String& inFilePath, UInt32 inRelinkedCount, UInt32 inTotalCount) override
    {
        mReports.push_back(Ulvo::MakeStdString(inFilePath) + " " + std::to_string(inRelinkedCount) + "/" +
                           std::to_string(inTotalCount));
        if (mReports.size() == 1) throw std::runtime_error("no window to show it in");
    }
    std::vector<std::string> mReports;
};

// Media are looked up by the test's own worker alone.
class MediaRelinking : public testing::Test {
protected:
    // The members exist before this body runs, so the library has started when its relinker is
    // shut down. The destructor's body likewise runs before they go and leaves the shared relinker
    // running for whatever test comes next.
    MediaRelinking() { ShutdownMediaRelinking(); }
    ~MediaRelinking() override { InitializeMediaRelinking(); }
    // Turns the main thread until a turn has handled nothing, since handling one message can post
    // another. Tests that wait for a look-up by a real worker thread use PumpMainThreadUntil()
    // instead, as an idle turn doesn't mean that such a worker is done.
    static void Pump()
    {
        while (PumpMainThread(20) > 0) continue;
    }
    void RunAll() // the worker, then the main thread
    {
        mExecutor->Run();
        Pump();
    }
    const StartedLibrary mLibrary;
    const std::shared_ptr<TestExecutor> mExecutor = std::make_shared<TestExecutor>();
    MediaRelinker mRelinker{mExecutor};
};

class RudeVideoSource : public TestVideoSource {
public:
    RudeVideoSource() : TestVideoSource(25) {}
    // Throws an int, which a catch of std::exception doesn't match, so the relinker has to cope
    // with exceptions of unknown type as well.
    FrameRate GetFrameRate() const override { throw 5; }
};

// Each film is one frame longer than the one before: 25 frames for /film0.mov, 26 for /film1.mov,
// 84 for /film59.mov.
TestMediaInfoProvider::Files MakeFiles(int inCount)
{
    TestMediaInfoProvider::Files files;
    for (int i = 0; i < inCount; ++i)
        files[u"/film" + Ulvo::MakeString(std::to_string(i)) + u".mov"] = TestMediaInfo::CreateFilm(25 + i);
    return files;
}

}

// Separates the two halves of a look-up. After Run() the file has been found, yet the media still
// says that it is pending and has no stream; the model changes only once the main thread is
// pumped.
TEST_F(MediaRelinking, TakesWhatWasFoundOnTheMainThread)
{
    const auto info = TestMediaInfo::CreateFilm(300);
    info->mTitle = u"Film";
    info->mStart = TickTime(10);
    info->mTapeName = u"Tape 1";
    TestMediaProject project({{u"/film.mov", info}});
    const MediaRef media = project.AddMedia(u"/film.mov");
    EXPECT_TRUE(media->IsOffline());
    EXPECT_EQ(media->GetMediaInfoStatus(false), kMediaInfo_Pending);

    mRelinker.Request(media, kRelink_Background);
    mExecutor->Run();
    EXPECT_EQ(media->GetMediaInfoStatus(false), kMediaInfo_Pending);
    EXPECT_FALSE(media->HasStream(kMediaType_Any));
    Pump();
    EXPECT_EQ(media->GetMediaInfoStatus(false), kMediaInfo_Online);
    EXPECT_EQ(media->GetMediaInfo(), info);
    EXPECT_EQ(media->GetTitle(), u"Film");
    EXPECT_EQ(media->GetStart(), TickTime(10));
    EXPECT_EQ(media->GetTapeName(), u"Tape 1");
    EXPECT_EQ(media->GetStreamCount(kMediaType_Any), 2u);
    // 300 frames at 25 a second make 12 seconds.
    EXPECT_EQ(media->GetDuration(), TickTime(12));
    EXPECT_EQ(project.Count<MediaOnlineMessage>(), 1u);
    // Linking also gives the media its file key, which has to be the one that the file cache holds
    // for the same path.
    EXPECT_FALSE(media->GetFileKey().empty());
    EXPECT_EQ(project.mCorvel->GetFileCache()->GetFileKey(u"/film.mov"), media->GetFileKey());
}

// The file changes between the look-up and the moment when the main thread takes the result, and
// no message tells of it, as the media doesn't listen to that info yet. The media must end with
// the new length, 500 frames or 20 seconds, and not with the 250 frames that the worker saw.
TEST_F(MediaRelinking, TakesTheFileAsItIsThen)
{
    InitializeMediaRelinking(); // media ask the library's own
    const auto info = TestMediaInfo::CreateFilm(250);
    TestMediaProject project({{u"/film.mov", info}});
    const MediaRef media = project.AddMedia(u"/film.mov");
    mRelinker.Request(media, kRelink_Background);
    mExecutor->Run();
    info->mVideo = {MakeObject<TestVideoSource>(500)}; // and nobody listens yet
    info->mModificationState = BinaryData("longer", 6);
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(
        [&] { return !media->IsOffline() && media->GetDuration() == TickTime(20); }));
    // Undoes the InitializeMediaRelinking() above while the project still exists, so that the
    // fixture's destructor finds the relinker shut down, as its constructor left it.
    ShutdownMediaRelinking();
}

// A result that was found before an edit must not replace what the edit has set. Both media are
// looked up, then one gets another info and the other is taken offline by the user; pumping
// afterwards delivers the late results, which have to be dropped.
TEST_F(MediaRelinking, WhatWasSetMeanwhileIsNotOverwritten)
{
    TestMediaProject project({{u"/film.mov", TestMediaInfo::CreateVideo(300)}});
    const MediaRef media = project.AddMedia(u"/film.mov"), offline = project.AddMedia(u"/film.mov");
    for (const MediaRef& each : {media, offline}) mRelinker.Request(each, kRelink_Background);
    mExecutor->Run();
    const IMediaInfoRef other = TestMediaInfo::CreateVideo(25);
    project.Execute(media->CreateSetMediaInfoAction(other, FrameRate()));
    project.Execute(offline->CreateSetOfflineAction(kMediaOffline_UserRequest));
    Pump();
    EXPECT_EQ(media->GetMediaInfo(), other);
    EXPECT_EQ(offline->GetOfflineReason(), kMediaOffline_UserRequest);

    // Other settings ask for another look: the first one went by the old ones.
    const MediaRef changed = project.AddMedia(u"/film.mov");
    mRelinker.Request(changed, kRelink_Background);
    mExecutor->Run();
    project.Execute(changed->CreateSetMediaOpaqueDataAction(BinaryData("new", 3)));
    Pump();
    EXPECT_EQ(changed->GetMediaInfoStatus(false), kMediaInfo_Pending);
    std::vector<BinaryData> asked;
    // Set only now, so that the first look-up isn't recorded. The single entry expected below
    // shows that the second request led to exactly one look-up, and that this one used the new
    // settings.
    project.mProvider->mOnFind = [&](MediaDescription& inDescription) { asked.push_back(inDescription.mOpaqueData); };
    mRelinker.Request(changed, kRelink_Background);
    RunAll();
    EXPECT_EQ(changed->GetMediaInfoStatus(false), kMediaInfo_Online);
    EXPECT_EQ(asked, std::vector<BinaryData>{BinaryData("new", 3)});
}

// Eight requests for five media lead to five look-ups. Urgent ones go to the front, the latest
// first: /e was asked for before /b, but /b is looked up before it. Foreground requests keep their
// order, /d before /c, and come before the background one, /a. The later background request for /c
// doesn't lower the priority that it already had.
TEST_F(MediaRelinking, LooksUpOnceInTheOrderOfPriority)
{
    TestMediaProject project;
    std::vector<UTF16String> asked;
    project.mProvider->mOnFind = [&](MediaDescription& inDescription) { asked.push_back(inDescription.mFilePath); };
    std::map<UTF16String, MediaRef> media;
    const auto request = [&](const UTF16String& inPath, RelinkPriority inPriority) {
        // A path that was asked for before gets the same media again, so a repeated request
        // concerns the same object and not a second one for the same file.
        if (!media[inPath]) media[inPath] = project.AddMedia(inPath);
        mRelinker.Request(media[inPath], inPriority);
    };
    request(u"/a", kRelink_Background);
    request(u"/b", kRelink_Background);
    request(u"/c", kRelink_Background);
    request(u"/d", kRelink_Foreground);
    request(u"/c", kRelink_Foreground);
    request(u"/c", kRelink_Background);
    request(u"/e", kRelink_Urgent);
    request(u"/b", kRelink_Urgent);
    RunAll();
    EXPECT_THAT(asked, ElementsAre(u"/b", u"/e", u"/d", u"/c", u"/a"));

    // What was forgotten is looked up when it is asked for again.
    media.clear();
    request(u"/f", kRelink_Background);
    // The pause keeps /f waiting, and Flush() then drops it, so the number of look-ups stays at
    // five both times. A new request is served although nothing resumes the relinker in between,
    // so the pause is over by then.
    mRelinker.Pause();
    RunAll();
    EXPECT_EQ(asked.size(), 5u);
    mRelinker.Flush();
    RunAll();
    EXPECT_EQ(asked.size(), 5u);
    request(u"/f", kRelink_Background);
    RunAll();
    EXPECT_EQ(asked.back(), u"/f");
}

TEST_F(MediaRelinking, SaysWhyAFileIsOffline)
{
    TestReports reports;
    // Pairs what the provider does with the reason that the media must give afterwards. A case can
    // return a result code, hand out an info, or throw.
    struct Case {
        std::function<Result(IMediaInfoRef&)> mFind;
        UInt32 mReason;
    };
    const auto fails = [](UInt32 inResult) {
        return [inResult](IMediaInfoRef&) { return static_cast<Result>(inResult); };
    };
    const auto finds = [](const IMediaInfoRef& inMediaInfo) {
        return [inMediaInfo](IMediaInfoRef& outMediaInfo) {
            outMediaInfo = inMediaInfo;
            return 0;
        };
    };
    // The info itself can be had, but creating a source from it throws, so the failure comes later
    // than the one of a provider that finds nothing.
    const auto rude = TestMediaInfo::CreateVideo(25);
    rude->mOnCreateSource = [](const FrameRate&, const UTF16String&) { throw std::runtime_error("no source"); };
    const std::vector<Case> cases{
        {fails(0xA00C012C), 2},
        {fails(0xA00C012D), 1},
        {fails(0xA00C0130), 1},
        {fails(0xA00C012E), 3},
        {fails(0xA00C0131), 9},
        {fails(0xA00F0001), 3},
        {fails(0xA00F0007), 0}, // as before
        {finds({}), 3},
        {finds(TestMediaInfo::Create({}, {}, {})), 3},
        {finds(TestMediaInfo::CreateAudio(48000)), kMediaOffline_StreamMissing},
        {finds(rude), 3},
        {finds(TestMediaInfo::Create({}, {MakeObject<RudeVideoSource>()}, {})), 3},
        {[](IMediaInfoRef&) -> Result { throw std::runtime_error("no file"); }, 3},
        {[](IMediaInfoRef&) -> Result { throw 5; }, 3},
    };
    // Takes the file path as an index into the cases: a media with the path "12" gets the case
    // with index 12. It keeps a reference to the list, which therefore has to outlive the
    // look-ups.
    class Provider : public IMediaInfoProvider {
        ULVO_OBJECT(Provider, IMediaInfoProvider)
    public:
        explicit Provider(const std::vector<Case>& inCases) : mCases(inCases) {}
        Result FindMediaInfo(MediaDescription& ioDescription, IMediaInfoRef& outMediaInfo) override
        {
            return mCases[std::stoi(Ulvo::MakeStdString(ioDescription.mFilePath))].mFind(outMediaInfo);
        }

    private:
        const std::vector<Case>& mCases;
    };
    TestMediaProject project;
    // Takes the place of the project's own provider, so the look-ups below go to the cases.
    SetMediaInfoProvider(MakeObject<Provider>(cases));
    std::vector<MediaRef> media;
    for (std::size_t i = 0; i < cases.size(); ++i) {
        media.push_back(project.AddMedia(Ulvo::MakeString(std::to_string(i))));
        // Each media has a picture stream before it is looked up. That is what makes the file with
        // nothing but sound end as kMediaOffline_StreamMissing, while an info without any stream
        // gives reason 3.
        media.back()->AttachVideoStream(IMediaStreamRef(VideoStream::Create()));
        mRelinker.Request(media.back(), kRelink_Background);
    }
    RunAll();
    for (std::size_t i = 0; i < cases.size(); ++i) {
        EXPECT_EQ(media[i]->GetMediaInfoStatus(false), kMediaInfo_Offline) << i;
        EXPECT_EQ(media[i]->GetOfflineReason(), cases[i].mReason) << i;
    }
    EXPECT_EQ(project.Count<MediaOfflineMessage>(), cases.size());
    EXPECT_EQ(project.Count<MediaOnlineMessage>(), 0u);
    // The number is the signed reading of the code 0xA00F0001: 2685337601 - 4294967296 =
    // -1609629695. This code still takes its media offline with reason 3, but it is reported, too.
    EXPECT_THAT(reports.Take(),
                testing::Contains(testing::HasSubstr(
                    "An unrecognized return code was returned from FindMediaInfo(), result = -1609629695")));
}

// One look-up blocks inside the provider for as long as the test likes. With a limit of 20 ms the
// relinker has to go on to the next file meanwhile, still take the late answer when it comes, and
// be able to end while another such call hangs.
TEST(MediaRelinker, AHostThatNeverAnswersCostsItsFileAlone)
{
    TestMediaProject project(
        {{u"/lost.mov", TestMediaInfo::CreateVideo(25)}, {u"/film.mov", TestMediaInfo::CreateVideo(25)}});
    std::counting_semaphore<> asked(0), answer(0), ended(0);
    // Releases the semaphore from the destructor of a thread_local object, so it signals the end
    // of the thread and not just the end of the call. The test needs that, because the blocked
    // threads use its local semaphores.
    struct ThreadEnd {
        std::counting_semaphore<>& mEnded;
        ~ThreadEnd() { mEnded.release(); }
    };
    project.mProvider->mOnFind = [&](MediaDescription& inDescription) {
        if (inDescription.mFilePath != u"/lost.mov") return;
        // Made when a thread first gets here, after the check of the path, so threads that were
        // never asked for /lost.mov don't count.
        thread_local const ThreadEnd threadEnd{ended};
        asked.release();
        answer.acquire();
    };
    const MediaRef lost = project.AddMedia(u"/lost.mov"), media = project.AddMedia(u"/film.mov");
    {
        MediaRelinker relinker(qelcore::threads::CreateSubExecutor(qelcore::threads::CreateIOBoundExecutor()), 20ms);
        relinker.Request(lost, kRelink_Urgent);
        relinker.Request(media, kRelink_Background);
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(
            [&] { return media->GetMediaInfoStatus(false) == kMediaInfo_Online; }));
        // The second file is online while the first is still being waited for: one blocked call
        // has not held up the queue.
        EXPECT_EQ(lost->GetMediaInfoStatus(false), kMediaInfo_Pending);
        // Takes the signal of the first look-up. Were it left, the acquire() after the second
        // request would return at once, perhaps before the provider has been entered again.
        asked.acquire();
        answer.release();
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(
            [&] { return lost->GetMediaInfoStatus(false) == kMediaInfo_Online; }));

        // The media is online by now, so it is marked as stale to give the next request something
        // to look up.
        lost->MarkMediaInfoStale();
        relinker.Request(lost, kRelink_Urgent);
        asked.acquire();
    } // ends all the same
    answer.release();
    // Waits for two threads, one for each blocked look-up, before the semaphores and the
    // provider's callback go out of scope. The answer that came after the relinker's end must not
    // reach the media, which stays pending.
    for (int thread = 0; thread < 2; ++thread) ended.acquire();
    PumpMainThread();
    EXPECT_EQ(lost->GetMediaInfoStatus(false), kMediaInfo_Pending);
}

// Lets one allocation fail per round, the one with the given number, and ends with the first round
// in which that number wasn't reached. If the way took seven allocations, 0 to 6 would fail in
// turn and round 7 would run through. After each round the media must still be able to get online.
TEST_F(MediaRelinking, LooksAgainForWhatAShortageOfMemoryHasKeptFromIt)
{
    const TestReports reports;
    TestMediaProject project(MakeFiles(1));
    for (const bool failsOnWorker : {false, true}) {
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; ++number) {
            SCOPED_TRACE(number);
            const MediaRef media = project.AddMedia(u"/film0.mov");
            std::optional<FailingAllocation> shortage;
            // For the second pass the count starts inside the provider's call, so it covers what
            // the worker does from there on, and not the request.
            project.mProvider->mOnFind = [&](MediaDescription&) {
                if (failsOnWorker) shortage.emplace(number);
            };
            if (!failsOnWorker) shortage.emplace(number);
            try {
                mRelinker.Request(media, kRelink_Background);
                mExecutor->Run();
            } catch (const std::bad_alloc&) {
            }
            // Pumped while the shortage lasts, so that delivering the result on the main thread
            // can run out of memory as well.
            Pump();
            // The shortage is empty if the provider wasn't asked, which ends the loop, too. Its
            // answer has to be read before reset() destroys it.
            hasFailed = shortage && shortage->HasFailed();
            shortage.reset();

            project.mProvider->mOnFind = {};
            // A media that is left pending must accept a new request. One that believed itself to
            // be still in the works would refuse, and the check below would fail.
            if (media->GetMediaInfoStatus(false) == kMediaInfo_Pending) mRelinker.Request(media, kRelink_Background);
            RunAll();
            EXPECT_EQ(media->GetMediaInfoStatus(false), kMediaInfo_Online);
        }
    }
}

// Here memory runs out only while the worker runs, and nobody asks a second time: the relinker
// itself has to see to it that the request is served. No exception may leave Run(), since nothing
// here catches one.
TEST_F(MediaRelinking, StartsItsWorkerAgainWhenThatHasFoundNoMemory)
{
    TestMediaProject project(MakeFiles(1));
    bool hasFailed = true;
    for (std::size_t number = 0; hasFailed; ++number) {
        const MediaRef media = project.AddMedia(u"/film0.mov");
        mRelinker.Request(media, kRelink_Background);
        {
            const FailingAllocation shortage(number);
            mExecutor->Run();
            hasFailed = shortage.HasFailed();
        }
        // The test's executor needs a call of Run() for each piece of work, so the condition makes
        // that call itself; a worker that was started again would otherwise not get its turn.
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] {
            mExecutor->Run();
            return media->GetMediaInfoStatus(false) == kMediaInfo_Online;
        })) << number;
    }
}

TEST_F(MediaRelinking, FollowsAChangedFileThoughMemoryRunsOut)
{
    const TestReports reports;
    InitializeMediaRelinking(); // media ask the library's own
    const auto info = TestMediaInfo::CreateVideo(250);
    TestMediaProject project({{u"/film.mov", info}});
    const MediaRef media = project.AddMedia(info);
    SInt64 frames = 250;
    for (const bool failsOnWorker : {false, true}) {
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; ++number) {
            SCOPED_TRACE(number);
            // One more frame in each round, 251 in the first, so a length left from the round
            // before can't pass for the new one. At 25 frames a second 251 frames last 10.04
            // seconds.
            info->mVideo = {MakeObject<TestVideoSource>(++frames)};
            std::optional<FailingAllocation> shortage;
            info->mOnCreateSource = [&](const FrameRate&, const UTF16String&) {
                // Sources can be created more than once in a round. Without the second condition
                // each one would start the count anew, and HasFailed() would speak for the last
                // one alone.
                if (failsOnWorker && !shortage) shortage.emplace(number);
            };
            const auto isFollowed = [&] {
                // Asks with a request to relink, so that a media whose look-up was lost to the
                // shortage gets another one while the test waits.
                return media->GetMediaInfoStatus(/*inRequestRelink=*/true) == kMediaInfo_Online &&
                       media->GetDuration() == TickTime(frames, FrameRate(25));
            };
            if (!failsOnWorker) shortage.emplace(number);
            try {
                // Calls the media's listener directly instead of sending through the info, so a
                // std::bad_alloc from its handling arrives here, and the count begins with that
                // handling.
                static_cast<Ulvo::Listener&>(*media.Get()).OnMessage(MediaInfoChangedMessage());
                for (int turn = 0; turn < 20; ++turn) PumpMainThread(1);
            } catch (const std::bad_alloc&) {
            }
            // On the main thread the shortage ends before the wait, which gives the media memory
            // to recover with. On the worker it is set during the wait and so can be asked only
            // after it.
            if (!failsOnWorker) {
                hasFailed = shortage->HasFailed();
                shortage.reset();
            }
            EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(isFollowed, 1000));
            if (failsOnWorker) hasFailed = shortage && shortage->HasFailed();
        }
    }
    ShutdownMediaRelinking();
}

// The first change message finds a file without pictures. While its sound is being opened the
// pictures arrive, together with a second message. The media must look again, reach 500 frames or
// 20 seconds, and never have told anyone that it went offline.
TEST_F(MediaRelinking, AFileThatIsReadBeforeItIsWholeStaysOnline)
{
    InitializeMediaRelinking(); // media ask the library's own
    const auto info = TestMediaInfo::CreateFilm(250);
    TestMediaProject project({{u"/film.mov", info}});
    const MediaRef media = project.AddMedia(info);
    info->mVideo.clear();
    info->mOnCreateSource = [&](const FrameRate&, const UTF16String&) {
        // The callback also runs for the second look-up; from then on it must neither replace the
        // source nor send again, or the messages would go on without end.
        if (!info->mVideo.empty()) return;
        info->mVideo = {MakeObject<TestVideoSource>(500)};
        info->Send(MediaInfoChangedMessage());
    };
    info->Send(MediaInfoChangedMessage());
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return media->GetDuration() == TickTime(20); }));
    EXPECT_EQ(project.Count<MediaOfflineMessage>(), 0u);
    ShutdownMediaRelinking();
}

// Sixty results wait for the main thread, which may hand them over only when no other thread holds
// the Corvel lock and no action runs on its own thread. It must not block on the lock either,
// because it is the one that goes on to release the other thread.
TEST_F(MediaRelinking, LeavesTheModelAloneWhileItIsBusy)
{
    TestMediaProject project(MakeFiles(60));
    std::vector<MediaRef> media;
    for (int i = 0; i < 60; ++i) {
        media.push_back(project.AddMedia(u"/film" + Ulvo::MakeString(std::to_string(i)) + u".mov"));
        mRelinker.Request(media.back(), kRelink_Background);
    }
    const auto countOnline = [&] {
        return std::count_if(media.begin(), media.end(), [](const MediaRef& inMedia) { return !inMedia->IsOffline(); });
    };
    mExecutor->Run();
    std::binary_semaphore locked(0), goOn(0);
    std::thread other([&] {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        locked.release();
        goOn.acquire();
    });
    // Waits until the other thread really has the lock; otherwise the pumping could come first and
    // find it free.
    locked.acquire();
    PumpMainThread(1000);
    EXPECT_EQ(countOnline(), 0);
    goOn.release();
    other.join();
    {
        MessagePool action; // one runs on this thread
        PumpMainThread(1000);
        EXPECT_EQ(countOnline(), 0);
    }
    PumpMainThread(100);          // a lock that was taken for a moment costs no long sleep
    // A turn takes at most 25 media, so the sixty arrive as 25, 25 and 10.
    EXPECT_EQ(countOnline(), 25); // then the host has its turn
    PumpMainThread(1000);
    EXPECT_EQ(countOnline(), 50);
    PumpMainThread(1000);
    EXPECT_EQ(countOnline(), 60);
}

// Follows messages from an importer through its info to the media and on to the project. Count()
// and TakeMessages() also take away what they find, so each check sees only what came since the
// one before.
TEST_F(MediaRelinking, HandsOnWhatAnImporterSays)
{
    InitializeMediaRelinking(); // media ask the library's own
    const auto info = TestMediaInfo::CreateFilm(250);
    TestMediaProject project({{u"/film.mov", info}});
    const MediaRef media = project.AddMedia(info);
    // Sends from another thread, as an importer may, and joins it before pumping, so the message
    // has surely been sent when the main thread looks for it.
    const auto send = [&](const Message& inMessage) {
        std::thread([&] { info->Send(inMessage); }).join();
        Pump();
    };

    info->mLogComment = u"Good";
    // Not pumped yet, so it is still waiting when the next message is sent. The project gets both
    // as MediaMetaDataChangedMessage, the first with 0 and the second with the 7 it was given.
    info->Send(MediaMetaDataLoggingInfoChangedMessage());
    send(MediaMetaDataChangedMessage({}, 7));
    const auto changes = project.mRoot->TakeMessages<MediaMetaDataChangedMessage>();
    ASSERT_EQ(changes.size(), 2u); // never merged
    EXPECT_EQ(changes[0].mParam2, 0u);
    EXPECT_EQ(changes[1].mParam2, 7u);
    EXPECT_EQ(media->GetLogComment(), u"Good");
    send(MediaMetaDataWriteCompleteMessage(7, u"/film.mov", 0));
    EXPECT_EQ(project.Count<MediaMetaDataWriteCompleteMessage>(), 1u);
    send(SN::AudioWaveformChangedMessage(1));
    EXPECT_EQ(project.Count<MediaPropertiesChangedMessage>(), 0u);
    send(SN::AudioWaveformChangedMessage(0));
    EXPECT_EQ(project.Count<MediaPropertiesChangedMessage>(), 1u);

    send(MediaStreamChangedMessage(media->GetStream(kMediaType_Video)));
    EXPECT_EQ(project.Count<MediaChangedMessage>(), 1u);
    info->mVideo[0]->mDuration = TickTime(20);
    info->mAudio.clear();
    // The change arrives during a pause and is then followed by a flush. A flush drops requests,
    // but a media that dropped this one would keep the old length and its sound.
    PauseMediaInfoRelinking();
    send(MediaInfoChangedMessage());
    FlushMediaInfoRelinking(); // forgets no changed file
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return !media->HasStream(kMediaType_Audio); }));
    EXPECT_EQ(media->GetDuration(), TickTime(20));
    EXPECT_EQ(project.Count<MediaChangedMessage>(), 1u);

    info->Send(MediaInfoDeletedMessage()); // too late: the media has another file by then
    project.Execute(media->CreateSetMediaInfoAction(TestMediaInfo::CreateVideo(25), FrameRate()));
    Pump();
    EXPECT_FALSE(media->IsOffline());
    project.Undo();

    send(MediaInfoDeletedMessage());
    EXPECT_EQ(media->GetOfflineReason(), kMediaOffline_FileNotFound);
    EXPECT_EQ(project.Count<MediaOfflineMessage>(), 1u);
    // Called to empty the count, so that the zero below speaks only of the message sent after the
    // media went offline.
    project.Count<MediaChangedMessage>();
    send(MediaInfoChangedMessage());
    EXPECT_EQ(project.Count<MediaChangedMessage>(), 0u); // it has left that station
    ShutdownMediaRelinking();
}

TEST(MediaLoad, LooksFilesUpInTheBackgroundAndReportsEach)
{
    const StartedLibrary library;
    class LoadStatus : public IProjectLoadStatus {
        ULVO_OBJECT(LoadStatus, IProjectLoadStatus)
    public:
        explicit LoadStatus(std::vector<UTF16String>& outMissing) : mMissing(outMissing) {}
        // Keeps the path instead of the item, so the list holds no media alive and can be compared
        // after they are gone.
        void AddMissingItem(const UlvoUnknownRef& inItem) override
        {
            mMissing.push_back(IMediaRef(inItem)->GetFilePath());
        }
        void AddLogEntry(const UTF16String&, const ProjectLoadLogEntry&) override {}
        void SetPixelAspectRatiosCorrected() override {}

    private:
        std::vector<UTF16String>& mMissing;
    };
    class LoadSupport : public TestLoadSupport {
    public:
        LoadSupport(ProjectLoadType inLoadType, std::vector<UTF16String>& outMissing)
            : TestLoadSupport(inLoadType), mMissing(outMissing)
        {
        }
        IProjectLoadStatusRef GetLoadStatus() override { return MakeObject<LoadStatus>(mMissing); }

    private:
        std::vector<UTF16String>& mMissing;
    };
    std::vector<UTF16String> missing;
    TestMediaProject project({{u"/film.mov", TestMediaInfo::CreateVideo(25)}, {u"7", TestMediaInfo::CreateVideo(25)}});
    // Does to one media what loading a project does: path and offline state are set first, the
    // media joins the project, and then PostProcessLoad() decides whether its file is looked up at
    // once, later or not at all.
    const auto load = [&](const UTF16String& inPath, UInt32 inReason = 0,
                          ProjectLoadType inLoadType = kProjectLoadType_Open) {
        const MediaRef media = Media::Create();
        media->SetFilePath(inPath);
        if (inReason) media->SetOffline(inReason);
        project.mRoot->AddChild(media);
        ProjectLoadPostProcessContext context({}, {});
        media->PostProcessLoad(MakeObject<LoadSupport>(inLoadType, missing), context);
        return media;
    };
    TestReports reports; // the handler fails at first
    const auto handler = MakeObject<StatusHandler>();
    SetMediaInfoStatusHandler(handler);
    ResetMediaInfoRelinkingCount();
    // Holds the look-ups back until ResumeMediaInfoRelinking(), so the states right after loading
    // can be checked without a race against the worker.
    PauseMediaInfoRelinking();

    const MediaRef film = load(u"/film.mov"), service = load(u"QVXRL://film");
    MediaRef closed = load(u"/closed.mov");
    const MediaRef generated = load(u"7"), copied = load(u"/film.mov", 0, kProjectLoadType_NewTrackIDs);
    const MediaRef kept = load(u"/film.mov", kMediaOffline_UserRequest), nameless = load({});
    // The address, the generated media and the nameless one don't appear here, though the address
    // is pending like the two files.
    EXPECT_THAT(missing, ElementsAre(u"/film.mov", u"/closed.mov", u"/film.mov"));
    for (const MediaRef& each : {film, service, closed}) EXPECT_EQ(each->GetMediaInfoStatus(false), kMediaInfo_Pending);
    for (const MediaRef& each : {generated, copied}) EXPECT_EQ(each->GetMediaInfoStatus(false), kMediaInfo_Online);
    EXPECT_EQ(kept->GetOfflineReason(), kMediaOffline_UserRequest);
    EXPECT_EQ(nameless->GetOfflineReason(), kMediaOffline_FileNotFound);
    EXPECT_EQ(project.Count<MediaOnlineMessage>(), 0u); // whoever waits for the load needs no message

    // The media goes while its look-up is still queued, and with every allocation failing, so
    // letting go of it must not need memory. Its file is reported all the same, and so is the one
    // that is set offline below; otherwise the count would not end at 3/3.
    project.mRoot->RemoveChild(closed);
    {
        const FailingAllocation none(0, Shortage::kLasting);
        closed.Clear();
    }
    service->SetOffline(kMediaOffline_UserRequest);
    ResumeMediaInfoRelinking();
    EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return handler->mReports.size() == 3; }));
    EXPECT_THAT(handler->mReports,
                testing::UnorderedElementsAre(testing::StartsWith("/film.mov "), testing::StartsWith("/closed.mov "),
                                              testing::StartsWith("QVXRL://film ")));
    EXPECT_THAT(handler->mReports.back(), testing::EndsWith(" 3/3"));

    const TestFolder folder;
    // Points the settings at a temporary folder, so the value written here doesn't get into those
    // of the user who runs the test.
    setenv("XDG_CONFIG_HOME", folder.GetNative().c_str(), 1);
    Ulvo::RegistryKey key;
    key.Create(Ulvo::GetRegistryBaseKey());
    key.SetUInt32Value(u"DisableNewMediaRelinking", 1);
    std::this_thread::sleep_for(60ms);
    // With new relinking disabled, the file is looked up during the load itself: the media is
    // online with no pumping in between.
    EXPECT_EQ(load(u"/film.mov")->GetMediaInfoStatus(false), kMediaInfo_Online);
    unsetenv("XDG_CONFIG_HOME");
    SetMediaInfoStatusHandler({});
}

// Edits, closed projects, importers' messages and the end of the library, all while files are looked up. The thread
// sanitizer watches.
TEST(MediaRelinker, WorksWhileEverythingElseDoes)
{
    const StartedLibrary library;
    constexpr int kFiles = 40, kRounds = 12;
    const TestMediaInfoProvider::Files files = MakeFiles(kFiles);
    // Of each three rounds one waits for the look-ups, one flushes before it waits, and one shuts
    // the relinker down with work still queued.
    for (int round = 0; round < kRounds; ++round) {
        InitializeMediaRelinking();
        TestMediaProject project(files);
        std::vector<MediaRef> media;
        for (const auto& [path, info] : files) media.push_back(project.AddMedia(path));
        std::atomic<bool> ends{false};
        std::thread importer([&] {
            while (!ends)
                for (const auto& [path, info] : files) {
                    info->Send(MediaInfoChangedMessage());
                    std::this_thread::sleep_for(100us);
                }
        });
        // Copies the list of media, so the thread keeps its own references and can go on reading
        // after the main thread has cleared its list.
        std::thread player([&, media] {
            while (!ends)
                for (const MediaRef& each : media)
                    if (each->GetMediaInfoStatus(true) == kMediaInfo_Online) each->GetMediaInfo();
        });
        {
            // These media are asked for, removed and released at once, so their look-ups meet
            // media that no longer belong to the project.
            std::vector<MediaRef> closed;
            for (const auto& [path, info] : files) closed.push_back(project.AddMedia(path));
            for (const MediaRef& each : closed) each->RequestMediaInfoRelink(false);
            for (const MediaRef& each : closed) project.mRoot->RemoveChild(each);
        }
        for (const MediaRef& each : media) each->RequestMediaInfoRelink(false);
        // Spreads the edits over three kinds: of the 40 media 14 are taken offline, 13 get other
        // settings and 13 another start. Pumping after each lets results arrive between them.
        for (int i = 0; i < kFiles; ++i) {
            const IActionRef action = i % 3 == 0   ? media[i]->CreateSetOfflineAction(kMediaOffline_UserRequest)
                                      : i % 3 == 1 ? media[i]->CreateSetMediaOpaqueDataAction(BinaryData("x", 1))
                                                   : media[i]->CreateSetMediaStartAction(TickTime(i));
            project.Execute(action);
            PumpMainThread();
        }
        // Takes back the last 20 actions, those of media 20 to 39, while look-ups that began
        // before or after them may still be on their way.
        for (int i = 0; i < kFiles; i += 2) project.Undo();
        if (round % 3 == 1) FlushMediaInfoRelinking();
        // After a shutdown nothing looks the rest up, so waiting for them makes sense only in the
        // other rounds.
        if (round % 3 == 2) ShutdownMediaRelinking();
        else
            EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] {
                return std::none_of(media.begin(), media.end(), [](const MediaRef& inMedia) {
                    return inMedia->GetMediaInfoStatus(true) == kMediaInfo_Pending;
                });
            }));
        for (int i = 0; i < kFiles; i += 2) project.mRoot->RemoveChild(media[i]);
        media.clear();
        ends = true;
        importer.join();
        player.join();
        // In each third round this is the second shutdown in a row, which has to do no harm. The
        // next round starts the relinker again.
        ShutdownMediaRelinking();
    }
    InitializeMediaRelinking();
}
