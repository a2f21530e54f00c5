/*
 * Finds the video track on which one item could stand in for the whole selection, and tells
 * whether its sound could stay on the track where it is. QueryCompify first reduces the selection
 * to the sequence's own items, then judges video and audio separately. For video, the span of the
 * selected tracks is narrowed around the foreign clips, and tracks above it are tried when the
 * span offers none.
 */
#include "EditingItems.h"
#include <Sequence/Track/ClipTrackItem.h>
#include <algorithm>
#include <set>

// Where one item can take the place of a whole selection. A clip is foreign if it lies in the selection's time and is
// not selected.
namespace CV {

namespace {
// The video tracks on which the new item would keep every foreign clip above or below it, as that is now.
struct Band {
    SInt32 mLowest, mHighest;
    std::set<SInt32> mOccupied = {}; // by a foreign clip
};
}

static ClipTrackItemList GetForeignClips(const ClipTrack& inTrack, const TrackItemGroup& inSelection)
{
    // The range runs from the first start to the last end, so a foreign clip in a gap between
    // selected items counts too: the new item would cover that gap.
    ClipTrackItemList clips = inTrack.GetClipItems(inSelection.GetStart(), inSelection.GetEnd());
    std::erase_if(clips, [&](const ClipTrackItemRef& inClip) { return bool(inSelection.Find(*inClip.Get())); });
    return clips;
}

// A foreign clip that hides a selected item must stay above the band, one that a selected item hides below it.
static void NarrowBand(const ClipTrackItem& inForeign, const TrackItemGroup& inSelection, Band& ioBand)
{
    const auto track = static_cast<SInt32>(inForeign.GetTrackIndex());
    for (const TrackItemRef& selected : inSelection.GetTrackItems()) {
        // Leaving here is right only while the selection lists its items by start time; otherwise
        // a later overlap would be missed.
        if (selected->GetStart() >= inForeign.GetEnd()) return;
        if (selected->GetEnd() <= inForeign.GetStart() || selected->GetMediaType() != kMediaType_Video) continue;
        const auto selectedTrack = static_cast<SInt32>(selected->GetTrackIndex());
        if (track > selectedTrack && track <= ioBand.mHighest) {
            ioBand.mHighest = track - 1;
            return;
        }
        if (track < selectedTrack && track >= ioBand.mLowest) {
            ioBand.mLowest = track + 1;
            return;
        }
    }
}

static SInt32 FindVideoTrack(const Sequence& inSequence, const TrackItemGroup& inSelection)
{
    const auto lowest = static_cast<SInt32>(inSelection.GetMinTrackIndex(kMediaType_Video));
    const auto highest = static_cast<SInt32>(inSelection.GetMaxTrackIndex(kMediaType_Video));
    const auto trackAt = [&](SInt32 inIndex) { return inSequence.GetClipTrack(kMediaType_Video, inIndex); };

    // With items on tracks 1 and 3 and one foreign clip, on track 1, the band goes from 1..3 to
    // 2..3, and track 2 is the answer if it is unlocked.
    Band band{lowest, highest};
    for (SInt32 index = lowest; index <= highest; ++index) {
        for (const ClipTrackItemRef& foreign : GetForeignClips(*trackAt(index).Get(), inSelection)) {
            if (index == band.mLowest) {
                ++band.mLowest;
                break;
            }
            if (index == band.mHighest) --band.mHighest;
            band.mOccupied.insert(index);
            NarrowBand(*foreign.Get(), inSelection, band);
        }
    }
    for (SInt32 index = band.mLowest; index <= band.mHighest; ++index)
        if (!band.mOccupied.contains(index) && !trackAt(index)->IsLocked()) return index;

    // The band offered nothing, so the search goes up from the highest selected track. Selected
    // clips are obstacles here as well. If no track is free, the answer is the track count, one
    // past the last index.
    const auto trackCount = static_cast<SInt32>(inSequence.GetTrackGroup(kMediaType_Video)->GetClipTrackCount());
    const TickTime start = inSelection.GetStart(), end = inSelection.GetEnd();
    for (SInt32 index = highest; index < trackCount; ++index)
        if (!trackAt(index)->IsLocked() && trackAt(index)->IsEmptyRange(kTrackItemType_Clip, start, end)) return index;
    return trackCount;
}

static bool CanReplaceAudioInPlace(const Sequence& inSequence, const TrackItemGroup& inSelection)
{
    if (!inSelection.ContainsMediaType(kMediaType_Audio)) return false;
    const UInt32 index = inSelection.GetMinTrackIndex(kMediaType_Audio);
    // Only if the lowest and the highest index agree does all the selected sound lie on one track.
    if (index != inSelection.GetMaxTrackIndex(kMediaType_Audio)) return false;
    const ClipTrackRef track = inSequence.GetClipTrack(kMediaType_Audio, index);
    return !track->IsLocked() && GetForeignClips(*track.Get(), inSelection).empty();
}

SInt32 SequenceEditor::QueryCompify(const ITrackItemSelectionRef& inSelection, bool& outAudioInPlace)
{
    const TrackItemSelectionRef selection = CopyOwnItems(mSequence, inSelection);
    // This value also comes back for a selection without video, but then outAudioInPlace has been
    // set.
    if (selection->GetItemCount() == 0) return kNoCompifyTrack;
    const bool hasVideo = selection->ContainsMediaType(kMediaType_Video);
    const SInt32 videoTrack = hasVideo ? FindVideoTrack(mSequence, *selection.Get()) : kNoCompifyTrack;
    outAudioInPlace = CanReplaceAudioInPlace(mSequence, *selection.Get());
    return videoTrack;
}

}
