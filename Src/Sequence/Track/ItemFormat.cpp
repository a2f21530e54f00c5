/*
 * Brings items into line with the track and the sequence that they join, by committing actions to
 * the caller's transaction. CommitFormatOf compares what the track asks for with what the item has
 * and commits only a difference. CommitSequenceOf finds the sequence through the track's parent
 * group, then hands it to the component chain of a clip or to a video transition.
 */
#include <CV/Audio/IAudioTrack.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <Component/ComponentChain.h>
#include <Core/Action.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ItemFormat.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/Track/VideoClipTrack.h>

namespace CV {

static ISequenceRef FindSequenceOf(const ClipTrackRef& inTrack)
{
    // A track without a group, or with a group that is in no sequence, gives an empty reference,
    // and CommitSequenceOf then commits nothing.
    for (const NodeRef& parent : inTrack->GetParents())
        if (const TrackGroupRef group(parent); group && group->GetSequence())
            return ISequenceRef(SequenceRef(group->GetSequence()));
    return {};
}

static void CommitVideoFormat(const VideoClipTrackRef& inTrack, const VideoClipTrackItemRef& inItem,
                              const ITransactionRef& inTransaction)
{
    using SetFormatAction = SetValueAction<&VideoClipTrackItem::GetFormat, &VideoClipTrackItem::SetFormat>;
    VideoFormat format = inTrack->GetFormat();
    // A track that was never in a group has no rate to give.
    if (format.mFrameRate == qelmediatypes::kFrameRate_Zero) format.mFrameRate = inItem->GetFormat().mFrameRate;
    // A difference in either the format or the item's own frame rate is enough; if both agree, the
    // transaction gets no step.
    if (format != inItem->GetFormat() || format.mFrameRate != inItem->GetFrameRate())
        SetFormatAction(inItem, format).Commit(inTransaction);
}

void CommitSequenceOf(const ClipTrackRef& inTrack, const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    // Audio items have to leave here, since the last branch below takes whatever is no clip for a
    // video transition.
    if (inItem->GetMediaType() != kMediaType_Video) return;
    const ISequenceRef sequence = FindSequenceOf(inTrack);
    if (!sequence) return;
    if (const ClipTrackItemRef clip{inItem})
        IComponentChainPrivateRef(clip->GetComponentChain())->CreateSetSequenceAction(sequence)->Commit(inTransaction);
    else IVideoTransitionTrackItemRef(inItem)->CreateSetTransitionSequenceAction(sequence)->Commit(inTransaction);
}

void CommitSequenceOf(const ClipTrackRef& inTrack, const ITransactionRef& inTransaction)
{
    for (const ClipTrackItemRef& clip : inTrack->GetClipItems()) CommitSequenceOf(inTrack, clip, inTransaction);
    for (const TransitionTrackItemRef& transition : inTrack->GetTransitionItems())
        CommitSequenceOf(inTrack, transition, inTransaction);
}

void CommitFormatOf(const ClipTrackRef& inTrack, const ClipTrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    if (const VideoClipTrackItemRef video(inItem); video)
        return CommitVideoFormat(VideoClipTrackRef(inTrack), video, inTransaction);
    using SetFormatAction = SetValueAction<&AudioClipTrackItem::GetFormat, &AudioClipTrackItem::SetFormat>;
    const AudioClipTrackItemRef audio(inItem);
    const SoundFormat format = audio->MakeFormatFor(IAudioTrackRef(inTrack));
    if (format != audio->GetFormat()) SetFormatAction(audio, format).Commit(inTransaction);
}

}
