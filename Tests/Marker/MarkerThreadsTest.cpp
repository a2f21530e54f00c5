/*
 * Stress tests for marker edits that travel from a project to a media file while other threads are
 * at work. In each, the main thread executes add-marker actions on a clip and pumps its queue,
 * then looks at the records that have reached the file object. A second thread either plays the
 * host that ends pending writes or copies the marker list. These threads capture locals by
 * reference, so they are declared after what they use and are joined before it goes.
 */
#include "TestMarkers.h"
#include <CV/Corvel/Corvel.h>
#include <Marker/MarkerExecutorManager.h>
#include <Project/TestHost.h>
#include <cstdlib>
#include <optional>
#include <thread>

namespace CV {
namespace {

// The first and third tests each make this many edits.
constexpr int kEdits = 30;

// A real worker, and a host that ends its writes on a thread of its own, while the user edits and then closes.
TEST(MarkerThreads, NoEditIsLostWhenTheProjectIsClosedAndTheLibraryStops)
{
    const StartedLibrary library;
    for (const bool writesLater : {false, true}) {
        const auto file = MakeObject<TestMarkerFile>(u"/films/beach.mov", TestMarkerFile::Records{MakeRecord("f", 99)});
        file->mWritesLater = writesLater;
        std::jthread host([&](std::stop_token inStop) {
            // A stop request alone doesn't end this loop: writes already begun are ended first, or
            // the last edits could be missing. With writesLater false it exits at once.
            for (int ended = 0; writesLater && (!inStop.stop_requested() || ended < file->mWriteCount);) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                // Catches up on writes begun during the sleep: if the count went from 3 to 5,
                // EndWrite runs twice.
                for (; ended < file->mWriteCount; ++ended) file->EndWrite();
            }
        });
        {
            // Declared before the project, so it is destroyed after it: the project closes first,
            // with edits still pending.
            const MarkerExecutorManager manager;
            const IProjectRef project = MakeProject();
            const IProjectItemRef item = MakeClipItem(MakeMedia(file->mFilePath, file));
            Add(project, project->GetRootProjectItem(), {item});
            for (int edit = 0; edit < kEdits; ++edit) {
                const IClipRef clip = IClipProjectItemRef(item)->GetMasterClip()->GetClip(
                    edit % 2 ? kMediaType_Video : kMediaType_Audio, 0);
                IExecutorRef(project)->Execute(GetMarkers(clip)->CreateAddMarkerAction(MakeMarker("v", edit)));
                // Edits 28 and 29 get no pump, so they are still fresh when the scope closes.
                if (edit < kEdits - 2) qelcore::threads::PumpMainThread(/*inMaxWait=*/2);
            }
        }
        host.request_stop();
        host.join();
        // Checked before the pump below, so all 30 edits and the initial record must have arrived
        // without further turns of the main thread.
        EXPECT_EQ(file->GetRecords().size(), kEdits + 1u) << "writes later: " << writesLater;
        qelcore::threads::PumpMainThread();
    }
}

// The library may stop at once too, and the host may still be writing then.
TEST(MarkerThreads, AnEditReachesTheFileThoughTheProjectIsClosedWithinMilliseconds)
{
    const StartedLibrary library;
    const char* const rounds = std::getenv("CORVEL_ROUNDS");
    for (int round = 0; round < (rounds ? std::stoi(rounds) : 50); ++round) {
        const auto file = MakeObject<TestMarkerFile>(Ulvo::MakeString("/films/" + std::to_string(round)));
        file->mWritesLater = round % 2;
        const std::jthread host([&](std::stop_token inStop) {
            for (; !inStop.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(300)))
                if (file->mWritesLater && file->IsWriting()) file->EndWrite();
        });
        std::optional<MarkerExecutorManager> manager;
        // With the line that sets mWritesLater, this gives four combinations over four rounds.
        // Round 7 writes later, has a manager, pumps with a wait of 1 before the edit, then twice
        // after it with waits of 2 and 1.
        if (round / 2 % 2) manager.emplace();
        {
            const IProjectRef project = MakeProject();
            const IProjectItemRef item = MakeClipItem(MakeMedia(file->mFilePath, file));
            Add(project, project->GetRootProjectItem(), {item});
            const IClipRef clip = IClipProjectItemRef(item)->GetMasterClip()->GetClip(kMediaType_Video, 0);
            qelcore::threads::PumpMainThread(/*inMaxWait=*/round % 3);
            IExecutorRef(project)->Execute(GetMarkers(clip)->CreateAddMarkerAction(MakeMarker("v", 1)));
            for (int turn = round % 5; turn > 0; --turn) qelcore::threads::PumpMainThread(/*inMaxWait=*/turn % 3);
        }
        manager.reset();
        // Pumping is allowed here, unlike in the first test. The host must still be running, since
        // it leaves on a stop request without ending open writes.
        ASSERT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return file->GetRecords().size() == 1; }))
            << "round " << round;
    }
}

// For the thread sanitizer: a copy takes along what its list knows of the file, which the end of each write changes.
TEST(MarkerThreads, AListMayBeCopiedOnAnotherThreadWhileItIsWritten)
{
    const StartedLibrary library;
    const auto file = MakeObject<TestMarkerFile>();
    const IProjectRef project = MakeProject();
    const IProjectItemRef item = MakeClipItem(MakeMedia(file->mFilePath, file));
    Add(project, project->GetRootProjectItem(), {item});
    const IMarkersRef markers = GetMarkers(IClipProjectItemRef(item)->GetMasterClip()->GetClip(kMediaType_Video, 0));
    const std::jthread renderer([&](std::stop_token inStop) {
        for (; !inStop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            // Held across both counts, so that no edit made under this lock can fall between the
            // copy and the comparison.
            const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "MarkerThreadsTest");
            EXPECT_EQ(markers->Clone()->GetMarkerCount(), markers->GetMarkerCount());
        }
    });
    for (std::size_t count = 1; count <= kEdits; ++count) {
        IExecutorRef(project)->Execute(markers->CreateAddMarkerAction(MakeMarker("v", 1)));
        // Waits for each record before the next edit, so every round has a write of its own for
        // the copying to overlap.
        ASSERT_TRUE(qelcore::threads::PumpMainThreadUntil([&] { return file->GetRecords().size() == count; }));
    }
}

}
}
