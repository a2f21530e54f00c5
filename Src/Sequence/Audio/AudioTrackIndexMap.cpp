/*
 * Works out a destination track index for the audio clips and transitions of a selection, shifted
 * by a vertical offset. Links are looked at first, so that the chooser knows which tracks to
 * avoid. It is then asked once for each channel type among the clips, and the tracks that one
 * request takes count against the next. Clips enter the result together with their transitions;
 * the remaining transitions follow a neighbouring clip or get a track from a last request without
 * a type. Indexes at or beyond the group's track count stand for tracks that do not exist yet.
 */
#include <CV/Clip/IAudioClip.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <algorithm>
#include <map>
#include <optional>
#include <set>

// On which audio tracks the clips of a selection land when they are pasted or moved.
namespace CV {
namespace {

using TrackNumbers = std::set<UInt32>;

ZB::AudioChannelType GetClipChannelType(const ClipTrackItemRef& inItem)
{
    return IAudioClipRef(inItem->GetClip())->GetAudioChannelType();
}

/// What a track has to fit. A transition without a clip fits any.
using ChannelType = std::optional<ZB::AudioChannelType>;

/// Gives the clips of each channel type on each source track one track of the group to go to.
class TrackChooser {
public:
    explicit TrackChooser(const TrackGroup& inGroup) : mTracks(inGroup.GetClipTrackList()) {}

    /// Keeps the clips of a source track off the tracks on which a clip that inItem is linked to stays behind.
    void AvoidLinkedClips(const ClipTrackItemRef& inItem, const ITrackItemGroupRef& inSelection,
                          const PersistentGroupContainerRef& inLinks)
    {
        if (!inItem->IsAttached()) return;
        const LinkRef link = inLinks->FindLink(inItem, /*inSearchGroups=*/true);
        if (!link) return;
        // The whole source track is barred, not just this clip: one linked clip left behind on
        // track 3 keeps everything from this source off track 3. Takes reads these sets, so they
        // must be complete before the first Choose.
        for (const TrackItemRef& other : link->GetTrackItems())
            if (other->GetMediaType() == kMediaType_Audio && !inSelection->FindItem(other))
                mAvoided[inItem->GetTrackIndex()].insert(other->GetTrackIndex());
    }

    /// From each source track to its destination. The tracks keep their order.
    std::map<UInt32, UInt32> Choose(ChannelType inType, const TrackNumbers& inSources, SInt32 inOffset)
    {
        // The set runs in ascending order, and each search starts behind the previous destination.
        // With 4 tracks that all fit, sources 1, 2 and 3 at offset 2 go to 3, 4 and 5. Source 0 at
        // offset -1 stays on 0.
        std::map<UInt32, UInt32> destinations;
        // Wishes beyond the end are counted off from here, so that gaps close: with 3 fitting
        // tracks, sources 1 and 9 at offset 0 go to 1 and 3.
        SInt64 nextNewTrack = std::ssize(mTracks);
        SInt64 lowest = 0;
        for (const UInt32 source : inSources) {
            // In 64 signed bits 0 - 1 stays -1 and is raised to the lowest free index below; in
            // UInt32 it would wrap to a huge one.
            const SInt64 wanted = SInt64(source) + inOffset;
            auto index = static_cast<UInt32>(std::max(wanted < nextNewTrack ? wanted : nextNewTrack++, lowest));
            while (!Takes(index, inType, source)) ++index;
            mSourceOfTrack.try_emplace(index, source);
            destinations[source] = index;
            lowest = SInt64(index) + 1;
        }
        return destinations;
    }

private:
    bool Takes(UInt32 inIndex, ChannelType inType, UInt32 inSource)
    {
        const auto taken = mSourceOfTrack.find(inIndex);
        // Where channel types mix, clips of two types from one source may meet again on one track.
        // Otherwise each type takes tracks of its own, and only a request without a type may join
        // them.
        const bool canShare = mMixesChannelTypes || !inType;
        if (taken != mSourceOfTrack.end() && !(canShare && taken->second == inSource)) return false;
        // A track that is yet to be made has no lock, no clips and no channel type to clash with.
        if (inIndex >= mTracks.size()) return true;
        const ClipTrackRef& track = mTracks[inIndex];
        if (track->IsLocked() || mAvoided[inSource].contains(inIndex)) return false;
        return !inType || Fits(*inType, IAudioTrackRef(track)->GetChannelType());
    }

    bool Fits(ZB::AudioChannelType inClip, ZB::AudioChannelType inTrack) const
    {
        const auto isMonoOrStereo = [](ZB::AudioChannelType inType) {
            return inType == ZB::kAudioChannelType_Mono || inType == ZB::kAudioChannelType_Stereo;
        };
        if (inClip == inTrack) return true;
        if (isMonoOrStereo(inClip) && inTrack == ZB::kAudioChannelType_16Channel) return true;
        if (!mMixesChannelTypes) return false;
        // The last test compares enum values: clip types that come after 16Channel go on a track
        // of any type, but only where types mix.
        return (isMonoOrStereo(inClip) && isMonoOrStereo(inTrack)) || inClip > ZB::kAudioChannelType_16Channel;
    }

    const std::vector<ClipTrackRef>& mTracks;
    const bool mMixesChannelTypes = Plinth::GetApplicationType() == Plinth::kApplicationType_MixesChannelTypes;
    std::map<UInt32, UInt32> mSourceOfTrack; // of the destinations that are taken
    std::map<UInt32, TrackNumbers> mAvoided; // by source track
};

}

void AudioTrackGroup::BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                                         const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                                         TrackIndexMap& outIndexMap) const
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(outIndexMap.empty());
    const ITrackItemGroupRef selection(inSelection);
    TrackItemList items;
    selection->GetItems(kTrackItemType_Clip, kMediaType_Audio, items);
    const ClipTrackItemList clips(items.begin(), items.end());

    TrackChooser chooser(*this);
    std::map<ZB::AudioChannelType, TrackNumbers> sources;
    for (const ClipTrackItemRef& clip : clips) {
        sources[GetClipChannelType(clip)].insert(clip->GetTrackIndex());
        if (inVerticalOffset != 0 && inGroupContainer) chooser.AvoidLinkedClips(clip, selection, inGroupContainer);
    }
    std::map<ZB::AudioChannelType, std::map<UInt32, UInt32>> destinations;
    // The map is sorted by channel type, so lower enum values get the first pick of the tracks.
    for (const auto& [type, indexes] : sources) destinations[type] = chooser.Choose(type, indexes, inVerticalOffset);

    for (const ClipTrackItemRef& clip : clips) {
        // Both lookups find an entry, because each clip put its type and track into the sources
        // above. A missing one would silently become track 0.
        const UInt32 index = destinations[GetClipChannelType(clip)][clip->GetTrackIndex()];
        const ITrackItemRef head(clip->GetHeadTransition());
        const ITrackItemRef tail(clip->GetTailTransition());
        // A clip may lack either transition. If two clips name the same one, the first clip
        // decides.
        for (const ITrackItemRef& item : {ITrackItemRef(clip), head, tail})
            if (item) outIndexMap.try_emplace(TrackItemInfo(item), index);
    }

    // The copy of a clip still names the transitions of its original, which may lie elsewhere by now.
    selection->GetItems(kTrackItemType_Transition, kMediaType_Audio, items);
    TrackNumbers sourcesOfOthers;
    for (const ITrackItemRef& transition : items) {
        if (outIndexMap.contains(TrackItemInfo(transition))) continue;
        const TrackItemGroupRef group(inSelection);
        ClipTrackItemRef clip = group->FindTransitionOutgoingClipItem(*TrackItemRef(transition).Get());
        if (!clip) clip = group->FindTransitionIncomingClipItem(*TrackItemRef(transition).Get());
        // at() throws for a clip without an entry, so the group may answer only with audio clips
        // of this selection.
        if (clip) outIndexMap.emplace(TrackItemInfo(transition), outIndexMap.at(TrackItemInfo(clip)));
        else sourcesOfOthers.insert(transition->GetTrackIndex());
    }
    // Without a type the channel test is skipped, and a track taken for the same source can be
    // shared: if clips went from 2 to 3 at offset 1, a lone transition from 2 goes to 3 as well.
    const std::map<UInt32, UInt32> others = chooser.Choose({}, sourcesOfOthers, inVerticalOffset);
    for (const ITrackItemRef& transition : items)
        if (const auto destination = others.find(transition->GetTrackIndex()); destination != others.end())
            outIndexMap.try_emplace(TrackItemInfo(transition), destination->second);
}

}
