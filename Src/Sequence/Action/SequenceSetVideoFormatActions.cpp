#include "SequenceSteps.h"

namespace CV {

/// The sequence hands its value to every clip, also when it is undone. So each clip takes it first by a step of its
/// own, whose undo comes last.
template <class Value>
static void SetInVideoClips(const Sequence& inSequence, IActionRef (IVideoClipTrackItem::*inCreateAction)(const Value&),
                            const Value& inValue, const ITransactionRef& inTransaction)
{
    const TrackGroupRef group(inSequence.GetTrackGroup(kMediaType_Video));
    for (const ClipTrackRef& track : group->GetClipTrackList())
        for (const ClipTrackItemRef& clip : track->GetClipItems())
            (IVideoClipTrackItemRef(clip).Get()->*inCreateAction)(inValue)->Commit(inTransaction);
}

void SequenceSetVideoFrameRectAction::Commit(const ITransactionRef& inTransaction) const
{
    using SetSequenceFrameRect = SetValueAction<&Sequence::GetVideoFrameRect, &Sequence::SetVideoFrameRect>;
    SetInVideoClips(*mSequence.Get(), &IVideoClipTrackItem::CreateSetFrameRectAction, mFrameRect, inTransaction);
    SetSequenceFrameRect(mSequence, mFrameRect).Commit(inTransaction);
}

void SequenceSetVideoPixelAspectRatioAction::Commit(const ITransactionRef& inTransaction) const
{
    using SetSequenceRatio = SetValueAction<&Sequence::GetVideoPixelAspectRatio, &Sequence::SetVideoPixelAspectRatio>;
    SetInVideoClips(*mSequence.Get(), &IVideoClipTrackItem::CreateSetPixelAspectRatioAction, mPixelAspectRatio,
                    inTransaction);
    SetSequenceRatio(mSequence, mPixelAspectRatio).Commit(inTransaction);
}

}
