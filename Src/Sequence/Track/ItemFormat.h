#pragma once
#include <CV/Core/IAction.h>
#include <Sequence/Track/ClipTrackItem.h>

namespace CV {

/// Has the item take over all that the track decides, for an edit that puts it there or gives it another clip. Undo
/// brings back what it had.
void CommitFormatOf(const ClipTrackRef& inTrack, const ClipTrackItemRef& inItem, const ITransactionRef& inTransaction);

/// Has the video effects of a clip, or a video transition, work for the sequence that the track is in. Whatever joins a
/// sequence goes through here.
void CommitSequenceOf(const ClipTrackRef& inTrack, const TrackItemRef& inItem, const ITransactionRef& inTransaction);
/// The same for all that is on the track.
void CommitSequenceOf(const ClipTrackRef& inTrack, const ITransactionRef& inTransaction);

}
