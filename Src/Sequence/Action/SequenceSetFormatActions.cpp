#include "SequenceSteps.h"

namespace CV {
namespace {

template <auto Set, class Value> struct SetSequenceSetting {
    SequenceRef mSequence;
    Value mNewValue, mOldValue;
    void Do() { (mSequence.Get()->*Set)(mNewValue); }
    void Undo() { (mSequence.Get()->*Set)(mOldValue); }
};

/// The track group of the media type keeps the setting. Without it there is no old value, and the setter only reports.
template <auto Get, auto Set, class Value>
void CommitSetting(const SequenceRef& inSequence, const Guid& inMediaType, const Value& inValue,
                   const ITransactionRef& inTransaction)
{
    const Value oldValue = inSequence->GetTrackGroup(inMediaType) ? (inSequence.Get()->*Get)() : inValue;
    AddStep(inTransaction, SetSequenceSetting<Set, Value>{inSequence, inValue, oldValue});

    // Players have to hear of it, and the sequences in which this one is nested.
    const bool isVideo = inMediaType == kMediaType_Video;
    SequenceChangedAction{inSequence, {kTime_Zero, kTime_Max}, isVideo, !isVideo}.Commit(inTransaction);
}

/// The sequence hands its value to every clip, also when it is undone. So each clip takes it first by a step of its
/// own, whose undo comes last.
template <class Value>
void SetInVideoClips(const Sequence& inSequence, IActionRef (IVideoClipTrackItem::*inCreateAction)(const Value&),
                     const Value& inValue, const ITransactionRef& inTransaction)
{
    const TrackGroupRef group(inSequence.GetTrackGroup(kMediaType_Video));
    if (!group) return;
    for (const ClipTrackRef& track : group->GetClipTrackList())
        for (const ClipTrackItemRef& clip : track->GetClipItems())
            (IVideoClipTrackItemRef(clip).Get()->*inCreateAction)(inValue)->Commit(inTransaction);
}

}

void SequenceSetVideoFrameRectAction::Commit(const ITransactionRef& inTransaction) const
{
    SetInVideoClips(*mSequence.Get(), &IVideoClipTrackItem::CreateSetFrameRectAction, mFrameRect, inTransaction);
    CommitSetting<&Sequence::GetVideoFrameRect, &Sequence::SetVideoFrameRect>(mSequence, kMediaType_Video, mFrameRect,
                                                                              inTransaction);
}

void SequenceSetVideoPixelAspectRatioAction::Commit(const ITransactionRef& inTransaction) const
{
    SetInVideoClips(*mSequence.Get(), &IVideoClipTrackItem::CreateSetPixelAspectRatioAction, mPixelAspectRatio,
                    inTransaction);
    CommitSetting<&Sequence::GetVideoPixelAspectRatio, &Sequence::SetVideoPixelAspectRatio>(
        mSequence, kMediaType_Video, mPixelAspectRatio, inTransaction);
}

void SequenceSetFieldTypeAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitSetting<&Sequence::GetFieldType, &Sequence::SetFieldType>(mSequence, kMediaType_Video, mFieldType,
                                                                    inTransaction);
}

void SequenceSetAudioFrameRateAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitSetting<&Sequence::GetAudioFrameRate, &Sequence::SetAudioFrameRate>(mSequence, kMediaType_Audio, mFrameRate,
                                                                              inTransaction);
}

}
