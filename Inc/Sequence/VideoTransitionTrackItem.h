#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <Core/Action.h>
#include <Core/PostProcessContext.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TransitionTrackItem.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <Utils/MakeCopy.h>
#include <utility>

namespace CV {
// One of the effect's settings: GetName, SetNameInternal, SetNameAction, CreateSetNameAction
#define CV_TRANSITION_VALUE(Type, Name)                                                                                \
public:                                                                                                                \
    Type Get##Name() const override { return mData.m##Name; }                                                          \
    void Set##Name##Internal(const Type& in##Name)                                                                     \
    {                                                                                                                  \
        mData.m##Name = in##Name;                                                                                      \
        NotifyChanged();                                                                                               \
    }                                                                                                                  \
    using Set##Name##Action =                                                                                          \
        SetValueAction<&VideoTransitionTrackItem::Get##Name, &VideoTransitionTrackItem::Set##Name##Internal>;          \
    IActionRef CreateSet##Name##Action(Type in##Name) override                                                         \
    {                                                                                                                  \
        return CreateAction(Set##Name##Action(this, std::move(in##Name)), kNeedsNoDataLock);                           \
    }

class VideoTransitionTrackItem : public TransitionTrackItem, public IVideoTransitionTrackItem, public ISerializeable {
    ULVO_OBJECT(VideoTransitionTrackItem, TransitionTrackItem, IVideoTransitionTrackItem, ISerializeable,
                VideoTransitionTrackItem)
public:
    static constexpr Guid kInterfaceID{"187494CA-38A6-4976-B039-A612824F0337"};
    VideoTransitionTrackItem() : TransitionTrackItem(kMediaType_Video) {}
    void CopyInit(const VideoTransitionTrackItem& inSource);
    ITrackItemRef CreateCopy(TrackItemCopyMode) const override { return MakeCopy(*this); }
    static constexpr StoredClass kStored{"VideoTransitionTrackItem", kVideoTransitionTrackItemClassID, 5};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    CV_TRANSITION_VALUE(TransitionPoint, StartPosition)
    CV_TRANSITION_VALUE(TransitionPoint, EndPosition)
    CV_TRANSITION_VALUE(TransitionPoint, CenterPosition)
    CV_TRANSITION_VALUE(float, BorderWidth)
    CV_TRANSITION_VALUE(ParamColor, BorderColor)
    CV_TRANSITION_VALUE(bool, SwitchSources)
    CV_TRANSITION_VALUE(bool, Reverse)
    CV_TRANSITION_VALUE(TransitionDirection, Direction)
    CV_TRANSITION_VALUE(SInt32, AntiAliasQuality)
    CV_TRANSITION_VALUE(BinaryData, PrivateData)
    void SetTransition(const ITransitionRef& inTransition) override; // its direction comes along
    void SetStartPercentInternal(const float& inStartPercent);       // contracts: 0 to 1, in their order; both notify
    void SetEndPercentInternal(const float& inEndPercent);
    void
    SetTransitionSequenceInternal(const ISequenceRef& inSequence); // kept weakly, and handed to the effect; no message
    void SetOfflineVideoTransitionData(const TrackItemFactory::OfflineVideoTransitionData&
                                           inData); // all at once. Empty private data: the effect's stays
    TrackItemFactory::OfflineVideoTransitionData GetOfflineVideoTransitionData() const override { return mData; }

private:
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    TrackItemFactory::OfflineVideoTransitionData mData;
    Ulvo::WeakReference mSequence;
    UInt32 mSequenceID = 0; // read from a document, until the sequence is found
public:
    float GetStartPercent() const override;
    IActionRef CreateSetStartPercentAction(float inStartPercent) override;
    float GetEndPercent() const override;
    IActionRef CreateSetEndPercentAction(float inEndPercent) override;
    ISequenceRef GetTransitionSequence() const override;
    IActionRef CreateSetTransitionSequenceAction(const ISequenceRef& inSequence) override;
};
using VideoTransitionTrackItemRef = InterfaceRef<VideoTransitionTrackItem>;
}
