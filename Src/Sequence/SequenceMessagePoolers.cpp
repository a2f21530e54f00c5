/*
 * Combines two change messages of one sequence by widening the first until its times cover both.
 * Both poolers go through MergeChanges, which keeps audio and video apart. The result is a single
 * span per medium: audio changes at 0 to 10 and 50 to 60 become 0 to 60, untouched gap included.
 */
#include <Sequence/SequenceMessagePoolers.h>
#include <algorithm>

namespace CV {

void SequencePooler::MergeChanges(SequenceChange& ioOneChange, const SequenceChange& inAnotherChange)
{
    QELCORE_ASSERT(ioOneChange.mSequence == inAnotherChange.mSequence);
    ioOneChange.mAudioStart = std::min(ioOneChange.mAudioStart, inAnotherChange.mAudioStart);
    ioOneChange.mAudioEnd = std::max(ioOneChange.mAudioEnd, inAnotherChange.mAudioEnd);
    ioOneChange.mVideoStart = std::min(ioOneChange.mVideoStart, inAnotherChange.mVideoStart);
    ioOneChange.mVideoEnd = std::max(ioOneChange.mVideoEnd, inAnotherChange.mVideoEnd);
}

void SequenceChangedMessagePooler::Merge(SequenceChangedMessage& ioOneMessage,
                                         const SequenceChangedMessage& inAnotherMessage) const
{
    SequencePooler::MergeChanges(ioOneMessage, inAnotherMessage);
}

void SequenceInfoChangedMessagePooler::Merge(SequenceInfoChangedMessage& ioOneMessage,
                                             const SequenceInfoChangedMessage& inAnotherMessage) const
{
    SequencePooler::MergeChanges(ioOneMessage, inAnotherMessage);
}

}
