/*
 * A worker thread drops the last reference to a sequence while the main thread sends a change
 * message for a media of the same project. The effect put on the scene's audio track reports when
 * it is destroyed, and holds a worker there until the message is out.
 */
#include "TestWholeProject.h"
#include <atomic>
#include <thread>

namespace CV {
namespace {

std::atomic<bool> sIsTrackGoing{false}, sHasFilmChanged{false};

/// An effect of a track, which has its clips still when it lets go of this.
struct SlowEffect : TestAudioFilter {
    SlowEffect() : TestAudioFilter(WholeHost::kAudioEffect, {0.5f}, WholeHost::kAudioEffectDelay) {}
    ~SlowEffect() override
    {
        // The main thread must not wait here, as it is the one that sets sHasFilmChanged.
        sIsTrackGoing = true;
        while (!qelcore::threads::IsMainThread() && !sHasFilmChanged) std::this_thread::yield();
    }
};

TEST(Players, MayBeTheLastToHoldASceneWhoseClipsHearOfTheirFilm)
{
    sIsTrackGoing = sHasFilmChanged = false;
    const StartedLibrary library;
    const WholeHost host;
    const IProjectRef project = WholeProject::Build(host, {});
    ISequenceRef scene = project->FindSequence(1);
    IExecutorRef(project)->Execute(IAudioTrackRef(scene->GetTrackGroup(kMediaType_Audio)->GetClipTrack(0))
                                       ->CreateAddFilterAction(0, MakeObject<SlowEffect>(), /*inPreFader=*/true));
    IMediaRef film;
    for (const IProjectItemRef& item : GetItems(project->GetRootProjectItem())) {
        if (item->GetName() == scene->GetName()) Delete(project, {item});
        else film = MasterClipUtils::GetMedia(IClipProjectItemRef(item)->GetMasterClip());
    }
    // Actions kept for undo could still hold the scene, and the player would not be the last to
    // let go.
    IExecutorRef(project)->Clear();

    std::atomic<bool> isLetGo{false};
    std::thread player([&] {
        scene.Clear();
        isLetGo = true;
    });
    while (!isLetGo && !sIsTrackGoing) std::this_thread::yield();
    NodeRef(film)->Notify(MediaChangedMessage(film));
    sHasFilmChanged = true;
    player.join();
    // The player has ended, yet the effect lives on until the main thread is pumped.
    EXPECT_FALSE(sIsTrackGoing);
    qelcore::threads::PumpMainThread();
    EXPECT_TRUE(sIsTrackGoing);
}

}
}
