/*
 * Adds message steps to the track groups and edits no item.
 */
#include "SequenceSteps.h"
#include <CV/Sequence/IVideoTrackGroup.h>
#include <CV/Video/IVideoSegments.h>

namespace CV {

void SequenceChangedAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
        const bool isVideo = mediaType == kMediaType_Video;
        // Each group that is not video follows mAudioChanged.
        if (!(isVideo ? mVideoChanged : mAudioChanged)) continue;
        AddMessageStep(inTransaction, group, TrackGroupChangedMessage(group, mRange.mStart, mRange.mEnd));
        // Video sends a second message over the same range, for those that watch its segments.
        if (isVideo)
            AddMessageStep(inTransaction, group,
                           SegmentsChangedMessage(IVideoSegmentsRef(group), mRange.mStart, mRange.mEnd));
    }
}

}
