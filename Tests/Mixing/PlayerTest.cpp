/*
 * Checks that a player which reads the mix gives way in time to whatever replaces what it reads:
 * edits, changed media files, other players, a closing project. The player takes the data lock and
 * reads; a change calls its LockLost, which holds the caller up until the reading is over. Some
 * tests lock on their own thread and look at mHasLostLock afterwards, others loop on a second
 * thread through Lock, reading and Unlock while the main thread sends messages and pumps. The last
 * two tests use a real project instead of the fixture.
 */
#include "TestMixFixture.h"
#include <CV/Component/IComponentChain.h>
#include <CV/Media/IMediaInfo.h>
#include <Clip/MasterClip.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <Project/TestProject.h>
#include <Track/TestTransition.h>
#include <atomic>
#include <chrono>
#include <functional>
#include <mutex>
#include <thread>

using namespace CV;

namespace {

/// Reads the model only while it has the data lock.
class Player : public IDataLockClient, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Player, IDataLockClient, Ulvo::IWeakReferenceCapable)
public:
    // Runs the hook before it waits, so that a reader can be told to stop early. Once the flag is
    // set, a reader that held mReading has finished, and one that takes it later sees the flag and
    // reads nothing.
    void LockLost() override
    {
        if (mOnLoss) mOnLoss();
        const std::lock_guard reading(mReading);
        mHasLostLock = true;
    }
    std::function<void()> mOnLoss;
    std::mutex mReading;
    // Atomic because tests poll it without mReading. It has to be reset before the next Lock, not
    // after it, or a loss that comes at once would be wiped out.
    std::atomic<bool> mHasLostLock{false};
};

/// A track that plays a file that is there.
class PlayerTest : public MixTest {
protected:
    PlayerTest()
    {
        mRoot->AddChild(mMedia);
        mRoot->AddChild(mMasterClip);
        Do(mTrack->CreateAddItemAction(mItem));
    }

    // The order of these members matters: the media needs the file, the master clip the media and
    // the item the master clip.
    const AudioClipTrackRef mTrack = AddTrack();
    const TestMediaInfo::Ref mFile = TestMediaInfo::CreateAudio(48000);
    const MediaRef mMedia = Media::CreateFromMediaInfo(mFile, {}, {}, {});
    const IMasterClipRef mMasterClip =
        MasterClipFactory::CreateMasterClip({mMedia}, qelmediatypes::kTimeDisplay_25Timecode);
    const AudioClipTrackItemRef mItem = AudioClipTrackItem::Create(mMasterClip->CreateAudioChildClip(0, kRate),
                                                                   kTime_Zero, TickTime(1.0), 0, mFactory, kStereo);
    const InterfaceRef<Player> mPlayer = MakeObject<Player>();
};

TEST_F(PlayerTest, StopsBeforeAnythingThatItReadsIsReplaced)
{
    const TransitionTrackItemRef fade = AddTransition(mTrack, 0, 0.5, {}, mItem);
    const IComponentRef fader = mTrack->GetComponentChain()->GetComponents().front();
    const IContentRef content = mItem->GetClip()->GetContent();
    const IMediaRef proxy(Media::CreateFromMediaInfo(TestMediaInfo::CreateAudio(48000), {}, {}, {}));
    // The cases run in this order on the same objects: "no proxy" deletes the proxy that the case
    // before it has set.
    const struct {
        const char* mName;
        std::function<void()> mReplace;
    } cases[] = {
        {"record enabled", [&] { mTrack->SetRecordEnabled(true); }},
        {"record channel", [&] { mTrack->SetRecordChannelIndex(0); }},
        {"panner", [&] { mItem->ResetPanner(); }},
        {"channels", [&] { IAudioClipRef(mItem->GetClip())->SetAudioChannelType(kMono); }},
        {"in point", [&] { Do(mItem->GetClip()->CreateSetInPointAction(TickTime(0.1))); }},
        {"transition", [&] { fade->SetTransition(MakeObject<TestTransition>(kMediaType_Audio)); }},
        {"parameters", [&] { fader->SetParams(fader->GetParams()); }},
        {"matching parameters", [&] { fader->CopyMatchingParams(fader->Clone()); }},
        {"effects", [&] { mMasterClip->SetComponentChain(mItem->GetComponentChain()->Clone(), kMediaType_Audio); }},
        {"proxy", [&] { content->SetProxyMedia(proxy); }},
        {"no proxy", [&] { content->DeleteProxy(); }},
        {"master clip", [&] { mItem->GetChildClip()->SwitchMasterClip(mMasterClip, {}); }},
        {"other media",
         [&] {
             mMasterClip->UpdateClipsFromMedia({mMedia}, qelmediatypes::kTimeDisplay_25Timecode, kRate, kRate, false);
         }},
        {"changed file",
         [&] {
             // The message is only sent here and takes effect later on the main thread, so this
             // case pumps until the loss has come. Otherwise the check after replace() would be
             // too early.
             mFile->Send(MediaInfoChangedMessage());
             qelcore::threads::PumpMainThreadUntil([&] { return mPlayer->mHasLostLock.load(); });
         }},
        {"file", [&] { mMedia->ReplaceMedia(u"/films/Other.wav", u"Other", {}, true, true, false, {}); }},
        {"streams", [&] { mMedia->RemoveStreams(true, false); }},
    };
    // The importer may take its time: nobody waits for it, or for a lock.
    mFile->mOnCreateSource = [](const FrameRate&, const UTF16String&) {
        EXPECT_FALSE(GetCorvelLock().IsHeldByThisThread() || qelcore::threads::IsMainThread());
    };
    mTrack->SetInUse(true);
    // The player is another project's, which has the same parts.
    const auto other = MakeObject<TestRoot>();
    other->AddChild(mGroup);
    // While an edit announces itself, a graph is refused to whoever lacks the model lock and still
    // given to whoever holds it.
    mPlayer->mOnLoss = [&] {
        // LockLost waits for a reader. If its caller held the model lock meanwhile, a reader that
        // needs that lock could not finish.
        EXPECT_FALSE(GetCorvelLock().IsHeldByThisThread());
        SN::IAudioGeneratorRef graph;
        EXPECT_EQ(mGroup->CreateRenderer(MakeContext(), graph), SN::kResult_Aborted);
        const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // as while files are rendered, which must be whole
        EXPECT_EQ(mGroup->CreateRenderer(MakeContext(), graph), kResult_Success);
    };
    for (const auto& [name, replace] : cases) {
        SCOPED_TRACE(name);
        mPlayer->mHasLostLock = false;
        UInt32 lockID = 0;
        EXPECT_TRUE(other->GetDataLock()->Lock(mPlayer, lockID));
        // No Unlock follows: the loss ends the lock, and the Lock of the next case has to succeed
        // again.
        replace();
        EXPECT_TRUE(mPlayer->mHasLostLock);
    }
}

TEST_F(PlayerTest, BuildsItsGraphBesideAFileThatChangesAlsoWhenTheSceneWasDeleted)
{
    std::atomic<int> graphs{0};
    const auto changes = std::make_shared<std::atomic<int>>(0); // the last look-up may end after the test
    mFile->mOnCreateSource = [changes, file = mFile.Get()](const FrameRate&, const UTF16String&) {
        file->mAudio = {MakeObject<TestAudioSource>(48000)}; // the former one goes with the last that reads it
        ++*changes;
    };
    const IDataLockRef dataLock = mRoot->GetDataLock();
    // Declared after the counter and the data lock that it uses, so that its destructor stops and
    // joins the thread before those go.
    const std::jthread thread([&](const std::stop_token& inStop) {
        for (UInt32 lockID = 0; !inStop.stop_requested(); std::this_thread::yield()) {
            mPlayer->mHasLostLock = false;
            if (!dataLock->Lock(mPlayer, lockID)) continue;
            // The guard lives as long as the if statement. LockLost sets the flag under the same
            // mutex, so either the flag is seen here or LockLost waits until the graph is built.
            if (const std::lock_guard reading(mPlayer->mReading); !mPlayer->mHasLostLock) {
                SN::IAudioGeneratorRef graph;
                mGroup->CreateRenderer(MakeContext(), graph);
                ++graphs;
            }
            dataLock->Unlock(lockID);
        }
    });
    const auto changeFile = [&] {
        // Both sides must get on from where they are now: the first call waits for 100 changes and
        // 20 graphs, and a second one that starts at 130 and 25 waits for 230 and 45.
        const int lastChange = *changes + 100, lastGraph = graphs + 20;
        while (*changes < lastChange || graphs < lastGraph) {
            mFile->Send(MediaInfoChangedMessage());
            qelcore::threads::PumpMainThread();
        }
    };
    changeFile();
    mRoot->RemoveChild(mGroup);
    mRoot->RemoveChild(mMasterClip);
    mRoot->RemoveChild(mMedia);
    changeFile();
}

TEST_F(PlayerTest, StopsForAFileOfADeletedSceneAlsoWhenThatCameIntoAnotherProject)
{
    const IDataLockRef dataLock = mRoot->GetDataLock();
    const auto other = MakeObject<TestRoot>();
    mRoot->RemoveChild(mGroup);
    mRoot->RemoveChild(mMasterClip);
    mRoot->RemoveChild(mMedia);
    // In the first round the media belongs to no root, in the second to another one, while the
    // player still uses the lock of the first root.
    for (const bool isInOther : {false, true}) {
        if (isInOther) other->AddChild(mMedia);
        mPlayer->mHasLostLock = false;
        UInt32 lockID = 0;
        dataLock->Lock(mPlayer, lockID);
        mFile->Send(MediaInfoChangedMessage());
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return mPlayer->mHasLostLock.load(); }));
    }
}

TEST_F(PlayerTest, CompletesItsGraphForAnotherPlayerButNotForAnEdit)
{
    SN::IAudioGeneratorRef graph;
    Result result = kResult_Success;
    mPlayer->mOnLoss = [&] { result = mGroup->CreateRenderer(MakeContext(), graph); };
    const auto other = MakeObject<Player>();
    UInt32 lockID = 0;
    mRoot->GetDataLock()->Lock(mPlayer, lockID);
    // The second player takes the lock from the first, whose hook then gets a complete graph. The
    // edit further down calls the same hook, and there the graph is aborted.
    mRoot->GetDataLock()->Lock(other, lockID);
    EXPECT_TRUE(graph);
    mRoot->GetDataLock()->Lock(mPlayer, lockID);
    mTrack->SetRecordEnabled(true);
    EXPECT_EQ(result, SN::kResult_Aborted);
}

TEST_F(PlayerTest, TakesTurnsWithFilesThatAreFound)
{
    constexpr int kStepsOfAGraph = 150; // of a millisecond: longer than the turn of the files
    const auto changes = std::make_shared<std::atomic<int>>(0);
    mFile->mOnCreateSource = [=](const FrameRate&, const UTF16String&) { ++*changes; };
    // Set by the hook before LockLost waits for mReading, which lets the loop below break off
    // instead of keeping the files waiting for the whole graph.
    std::atomic<bool> isWanted{false};
    mPlayer->mOnLoss = [&] { isWanted = true; };
    std::atomic<int> graphs{0};
    const IDataLockRef dataLock = mRoot->GetDataLock();
    const std::jthread thread([&](const std::stop_token& inStop) {
        for (UInt32 lockID = 0; !inStop.stop_requested(); std::this_thread::yield()) {
            isWanted = false;
            if (!dataLock->Lock(mPlayer, lockID)) continue;
            int step = 0;
            for (const std::lock_guard reading(mPlayer->mReading); step < kStepsOfAGraph && !isWanted; ++step)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            // Counts a graph only if all 150 steps ran, which takes at least 150 milliseconds
            // without a loss.
            graphs += step == kStepsOfAGraph;
            dataLock->Unlock(lockID);
        }
    });
    // Ends only when both sides had their turns, so a side that is starved shows as a test that
    // does not end.
    while (*changes < 10 || graphs < 2) {
        mFile->Send(MediaInfoChangedMessage());
        qelcore::threads::PumpMainThread();
    }
}

TEST(Renderer, AsksForItsProjectWhileThatCloses)
{
    const StartedLibrary library;
    for (int round = 0; round < 20; ++round) {
        IProjectRef project = MakeProject();
        const IProjectItemRef bin = MakeBin("Scenes");
        Add(project, project->GetRootProjectItem(), {bin});
        std::atomic<bool> asks{false};
        const std::jthread renderer([&](const std::stop_token& inStop) {
            // The flag is set after a full pass, so the project is cleared while the thread is
            // surely in its loop. The node holds the bin, not the project reference.
            for (const NodeRef node(bin); !inStop.stop_requested(); asks = true) {
                node->GetProjectKey();
                node->GetDataLock();
            }
        });
        while (!asks) std::this_thread::yield();
        project.Clear();
    }
}

TEST(Renderer, LeavesTheClosingOfItsProjectToTheMainThread)
{
    const StartedLibrary library;
    IProjectRef project = MakeProject();
    INodePrivateRef held = NodeRef(project->GetRootProjectItem())->HoldRoot();
    const Ulvo::WeakReference closing(held);
    project.Clear();
    while (qelcore::threads::PumpMainThread() != 0) continue;
    // The queue is empty and this is the last reference the test holds. Dropping it on another
    // thread must leave the root alive until the main thread pumps again, which the weak reference
    // shows.
    std::thread([&] { held.Clear(); }).join();
    EXPECT_TRUE(closing.Get());
    while (qelcore::threads::PumpMainThread() != 0) continue;
    EXPECT_FALSE(closing.Get());
}

}
