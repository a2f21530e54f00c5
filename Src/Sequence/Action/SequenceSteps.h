#pragma once
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Action/TrackItemActions.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>

/// What several edits of a sequence have in common.
namespace CV {
/// A copy, so that the group may change meanwhile.
ClipTrackItemList GetClipsOf(const TrackItemGroup& inGroup);
/// The clip that covers the time; empty in a gap.
ClipTrackItemRef FindClip(const ClipTrack& inTrack, const TickTime& inTime);
/// The clip that reaches beyond both ends of the range, which a lift or a razor would split; empty without one.
ClipTrackItemRef FindClipAround(const ClipTrack& inTrack, const TickTime& inStart, const TickTime& inEnd);
/// Names the clip that will start at this time on the item's track.
TrackItemInfo GetPieceInfo(const TrackItem& inItem, const TickTime& inStart);

/// The clip tracks that an edit of a whole track group changes.
std::vector<ClipTrackRef> GetUnlockedTracks(const TrackGroup& inGroup);

/// The nearest frame: that of the video for a cut that may go through video, whatever the host asks.
TickTime AlignCut(const Sequence& inSequence, const RequiredPosition& inPosition, bool inCutsVideo,
                  const Guid& inAlignToMediaType = kMediaType_Any);
/// With video in the sequence an offset forward grows to whole frames, and one backward is cut to them.
TickTime AlignRippleOffset(const Sequence& inSequence, const TickTime& inOffset);
/// Ripples every track group. The offset is taken as it is.
void RippleSequence(const SequenceRef& inSequence, const TrackItemInfoSet& inHeads, const TickTime& inPosition,
                    const TickTime& inOffset, const ITransactionRef& inTransaction);

void ShiftItem(const TrackItemRef& inItem, const TickTime& inOffset, const ITransactionRef& inTransaction);
/// Gives a transition its edges and its cut.
void PlaceTransition(const TransitionTrackItemRef& inTransition, const TickTime& inStart, const TickTime& inCut,
                     const TickTime& inEnd, const ITransactionRef& inTransaction);
TickTime GetCut(const TransitionTrackItem& inTransition);
/// Moves the edges of a clip by less than a frame, and its points along with them, so that it shows and plays at each
/// time what it did, unless there is too little before its in point.
void ShiftEdges(const ClipTrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd,
                const ITransactionRef& inTransaction);
/// Moves the edges of a clip and changes its speed, so that the same media fill the new length.
void StretchClip(const ClipTrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd,
                 const ITransactionRef& inTransaction);

/// Runs the work, with every track that has no item of the selection locked if inLockOthers says so.
void CommitLockingOthers(bool inLockOthers, const SequenceRef& inSequence, const TrackItemSelectionRef& inSelection,
                         const EditWork& inWork);
}
