// One video track with 100, 10,000 and 100,000 clips of a second, and a second's gap after each.
#include "ForgetfulRoot.h"
#include "Sizes.h"
#include <CV/Clip/IMasterClip.h>
#include <Clip/ChildClip.h>
#include <Clip/TestContent.h>
#include <Clip/VideoClip.h>
#include <Core/MessagePool.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <benchmark/benchmark.h>
#include <random>
#include <vector>

namespace {
using namespace CV;

constexpr TickTime kSecond(1.0);

struct FilledTrack {
    explicit FilledTrack(const benchmark::State& inState)
    {
        const FrameRate rate = qelmediatypes::kFrameRate_VideoPAL;
        const auto group =
            VideoTrackGroup::Create(rate, {0, 0, 1920, 1080}, {1, 1}, qelmediatypes::kFieldType_Progressive);
        group->AppendClipTrack(mTrack);
        const IContentRef content = TestContent::Create(kSecond);
        for (SInt64 index = 0; index < inState.range(0); ++index) {
            const IChildClipRef childClip =
                ChildClip::Create(VideoClip::Create(content->Clone(false), rate), u"Clip", {});
            mItems.push_back(
                VideoClipTrackItem::Create(childClip, kSecond * (2 * index), kSecond * (2 * index + 1), 0));
            mTrack->AddItem(mItems.back());
        }
        mRoot->AddChild(group);
    }
    SInt64 PickIndex() { return static_cast<SInt64>(mRandom() % mItems.size()); }

    const InterfaceRef<ForgetfulRoot> mRoot = MakeObject<ForgetfulRoot>();
    const VideoClipTrackRef mTrack = MakeObject<VideoClipTrack>();
    std::vector<TrackItemRef> mItems;
    std::minstd_rand mRandom;
};

constexpr auto kTrackSizes = Sizes<100, 10000, 100000>;

void FindItemAtTime(benchmark::State& ioState)
{
    FilledTrack filled(ioState);
    const IClipTrackRef track = filled.mTrack;
    for (auto _ : ioState)
        benchmark::DoNotOptimize(track->GetTrackItem(kTrackItemType_Clip, kSecond * (2 * filled.PickIndex())));
}
BENCHMARK(FindItemAtTime)->Apply(kTrackSizes);

// With the messages of the track and of its group, and with the item's nodes leaving the project and coming back.
void RemoveAndAddItem(benchmark::State& ioState)
{
    FilledTrack filled(ioState);
    for (auto _ : ioState) {
        const TrackItemRef& item = filled.mItems[filled.PickIndex()];
        MessagePool pool;
        filled.mTrack->RemoveItem(item);
        filled.mTrack->AddItem(item);
        pool.BroadcastMessages();
    }
}
BENCHMARK(RemoveAndAddItem)->Apply(kTrackSizes);

// Into any gap of the track, and back.
void MoveOneItemTwice(benchmark::State& ioState)
{
    FilledTrack filled(ioState);
    for (auto _ : ioState) {
        const TrackItemRef& item = filled.mItems[filled.PickIndex()];
        const TickTime start = item->GetStart(), gap = kSecond * (2 * filled.PickIndex() + 1);
        item->SetSpan(gap, gap + kSecond);
        item->SetSpan(start, start + kSecond);
    }
}
BENCHMARK(MoveOneItemTwice)->Apply(kTrackSizes);

// What an insert in the middle asks of a track: the later half is listed and moved, with its messages.
void RippleHalfOfTrack(benchmark::State& ioState)
{
    FilledTrack filled(ioState);
    const TrackItemRef middle = filled.mItems[filled.mItems.size() / 2];
    for (auto _ : ioState) {
        MessagePool pool;
        const ClipTrackItemList clips = filled.mTrack->GetClipItems(middle->GetStart());
        filled.mTrack->MoveItems({clips.begin(), clips.end()}, kSecond);
        pool.BroadcastMessages();
    }
}
BENCHMARK(RippleHalfOfTrack)->Apply(kTrackSizes)->Unit(benchmark::kMicrosecond);

}
