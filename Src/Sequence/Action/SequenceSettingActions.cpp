#include "EdgeAligner.h"
#include "SequenceSteps.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <CV/Video/IVideoSegments.h>
#include <DVD/SequenceAddDVDLayoutTreeAction.h>
#include <Sequence/Track/ItemFormat.h>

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

/// Every video clip takes the new size. Undo gives each its own again.
struct SequenceSetVideoFrameRectAction {
    RequiredSequence mSequence;
    ParamRect mFrameRect;

    void Commit(const ITransactionRef& inTransaction) const
    {
        SetInVideoClips(*mSequence.Get(), &IVideoClipTrackItem::CreateSetFrameRectAction, mFrameRect, inTransaction);
        CommitSetting<&Sequence::GetVideoFrameRect, &Sequence::SetVideoFrameRect>(mSequence, kMediaType_Video,
                                                                                  mFrameRect, inTransaction);
    }
};

/// Every video clip takes the new ratio. Undo gives each its own again.
struct SequenceSetVideoPixelAspectRatioAction {
    RequiredSequence mSequence;
    PixelAspectRatio mPixelAspectRatio;

    void Commit(const ITransactionRef& inTransaction) const
    {
        SetInVideoClips(*mSequence.Get(), &IVideoClipTrackItem::CreateSetPixelAspectRatioAction, mPixelAspectRatio,
                        inTransaction);
        CommitSetting<&Sequence::GetVideoPixelAspectRatio, &Sequence::SetVideoPixelAspectRatio>(
            mSequence, kMediaType_Video, mPixelAspectRatio, inTransaction);
    }
};

struct SequenceSetFieldTypeAction {
    RequiredSequence mSequence;
    FieldType mFieldType;

    void Commit(const ITransactionRef& inTransaction) const
    {
        CommitSetting<&Sequence::GetFieldType, &Sequence::SetFieldType>(mSequence, kMediaType_Video, mFieldType,
                                                                        inTransaction);
    }
};

struct SequenceSetAudioFrameRateAction {
    RequiredSequence mSequence;
    FrameRate mFrameRate;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The tracks hand the rate to every clip, also when it is undone. A clip with another one than its track gets
        // that first, by a step whose undo comes last.
        if (const TrackGroupRef group{mSequence->GetTrackGroup(kMediaType_Audio)})
            for (const ClipTrackRef& track : group->GetClipTrackList())
                for (const ClipTrackItemRef& clip : track->GetClipItems()) CommitFormatOf(track, clip, inTransaction);
        CommitSetting<&Sequence::GetAudioFrameRate, &Sequence::SetAudioFrameRate>(mSequence, kMediaType_Audio,
                                                                                  mFrameRate, inTransaction);
    }
};

/// A sequence that gets a frame rate moves its clips onto those frames itself. The edit has given them their places
/// before, with steps.
struct SetSequenceVideoFrameRate {
    struct Place {
        ClipTrackItemRef mClip;
        TickTime mStart, mEnd;
    };
    SequenceRef mSequence;
    FrameRate mNewRate, mOldRate;
    std::vector<Place> mPlaces;

    void Do() { Store(mNewRate); }
    void Undo() { Store(mOldRate); }
    void Store(const FrameRate& inRate)
    {
        mSequence->SetVideoFrameRate(inRate);
        for (const Place& place : mPlaces) place.mClip->SetSpan(place.mStart, place.mEnd);
    }
};

/// Cutting every edge to its frame keeps the order of all edges, so nothing comes to overlap.
void AlignTrack(const ClipTrackRef& inTrack, const FrameRate& inFrameRate, const ITransactionRef& inTransaction)
{
    const auto cut = [](const TickTime& inTime, const FrameRate& inGrid) { return inTime.AlignToFrame(inGrid); };
    const auto removeVanishing = [&](const auto& inItems) {
        for (const auto& item : inItems)
            if (!EdgeAligner(inFrameRate, cut).HasLengthOnFrames(*item.Get()))
                ClipTrackRemoveItemAction{inTrack, item}.Commit(inTransaction);
    };
    removeVanishing(inTrack->GetTransitionItems());
    removeVanishing(inTrack->GetClipItems());

    const EdgeAligner aligner(inFrameRate, cut, inTrack->GetClipItems());
    const auto align = [&](const auto& inItem, const TickTime& inEdge) { return aligner.Align(*inItem.Get(), inEdge); };
    for (const ClipTrackItemRef& item : inTrack->GetClipItems())
        ShiftEdges(item, align(item, item->GetStart()), align(item, item->GetEnd()), inTransaction);
    for (const TransitionTrackItemRef& transition : inTrack->GetTransitionItems())
        PlaceTransition(transition, align(transition, transition->GetStart()),
                        align(transition, GetCut(*transition.Get())), align(transition, transition->GetEnd()),
                        inTransaction);
}

/// The edges of all items, audio too, go back to the new frames, and an item that has no length left is removed. Sound
/// that has nothing before its first sample stays, or it would lose its sync.
/// Undo gives every item its exact times again.
struct SequenceSetVideoFrameRateAction {
    RequiredSequence mSequence;
    FrameRate mFrameRate;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const bool hasOldRate = mSequence->GetTrackGroup(kMediaType_Video) != NULL;
        SetSequenceVideoFrameRate step{
            mSequence, mFrameRate, hasOldRate ? mSequence->GetVideoFrameRate() : mFrameRate, {}};
        CommitEdit(mSequence, inTransaction, [&] {
            for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
                for (const ClipTrackRef& track : group->GetClipTrackList()) {
                    AlignTrack(track, mFrameRate, inTransaction);
                    for (const ClipTrackItemRef& clip : track->GetClipItems())
                        step.mPlaces.push_back({clip, clip->GetStart(), clip->GetEnd()});
                }
            }
            AddStep(inTransaction, std::move(step));
        });
        const RequiredRange allTimes(kTime_Zero, kTime_Max);
        SequenceChangedAction{mSequence, allTimes, /*mVideoChanged=*/true, /*mAudioChanged=*/true}.Commit(
            inTransaction);
    }
};

/// Also gives the sequence to every video effect and video transition in it.
struct SetSequenceIDAction {
    RequiredSequence mSequence;
    UInt32 mSequenceID;

    void Commit(const ITransactionRef& inTransaction) const
    {
        SetValueAction<&Sequence::GetSequenceID, &Sequence::SetSequenceID>(mSequence, mSequenceID)
            .Commit(inTransaction);
        for (const auto& [mediaType, trackGroup] : mSequence->GetTrackGroups())
            for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) CommitSequenceOf(track, inTransaction);
    }
};

}

IActionRef Sequence::CreateSetNameAction(const UTF16String& inName)
{
    return CreateAction(SetValueAction<&Sequence::GetName, &Sequence::SetName>(this, inName));
}

IActionRef Sequence::CreateSetVideoFrameRateAction(const FrameRate& inFrameRate)
{
    return CreateAction(SequenceSetVideoFrameRateAction{this, inFrameRate});
}

IActionRef Sequence::CreateSetVideoFrameRectAction(const ParamRect& inFrameRect)
{
    return CreateAction(SequenceSetVideoFrameRectAction{this, inFrameRect});
}

IActionRef Sequence::CreateSetVideoPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio)
{
    return CreateAction(SequenceSetVideoPixelAspectRatioAction{this, inPixelAspectRatio});
}

IActionRef Sequence::CreateSetFieldTypeAction(FieldType inFieldType)
{
    return CreateAction(SequenceSetFieldTypeAction{this, inFieldType});
}

IActionRef Sequence::CreateSetAudioFrameRateAction(const FrameRate& inFrameRate)
{
    return CreateAction(SequenceSetAudioFrameRateAction{this, inFrameRate});
}

IActionRef Sequence::CreateSetSequenceIDAction(UInt32 inSequenceID)
{
    return CreateAction(SetSequenceIDAction{this, inSequenceID});
}

IActionRef Sequence::CreateSetInUseAction(bool inInUse)
{
    return CreateAction(SetValueAction<&Sequence::IsInUse, &Sequence::SetInUse>(this, inInUse));
}

IActionRef SequenceEditor::CreateAddDVDLayoutTreeAction(const IDVDLayoutTreeRef& inDVDLayoutTree)
{
    return CreateAction(SequenceAddDVDLayoutTreeAction(&mSequence, inDVDLayoutTree));
}

void DeleteChildClipsAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const auto& [mediaType, trackGroup] : mSequence->GetTrackGroups()) {
        if (mMediaType != kMediaType_Any && mMediaType != mediaType) continue;
        TrackItemList items;
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) {
            for (const ClipTrackItemRef& item : track->GetClipItems()) {
                if (mMasterClips.contains(item->GetChildClip()->GetMasterClip())) items.push_back(item);
            }
        }
        if (items.empty()) continue;
        const TrackItemSelectionRef selection = TrackItemSelection::Create();
        selection->AddItems(items);
        mSequence->CreateRemoveItemsAction(selection, mRipple, mediaType, /*inKeepLockedItems=*/true)
            ->Commit(inTransaction);
    }
}

IActionRef Sequence::CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                                  bool inRipple)
{
    QELCORE_REQUIRE(inMasterClip != NULL);
    return CreateAction(DeleteChildClipsAction{this, {inMasterClip}, inMediaType, inRipple});
}

void SequenceChangedAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
        const bool isVideo = mediaType == kMediaType_Video;
        if (!(isVideo ? mVideoChanged : mAudioChanged)) continue;
        AddMessageStep(inTransaction, group, TrackGroupChangedMessage(group, mRange.mStart, mRange.mEnd));
        if (isVideo)
            AddMessageStep(inTransaction, group,
                           SegmentsChangedMessage(IVideoSegmentsRef(group), mRange.mStart, mRange.mEnd));
    }
}

}
