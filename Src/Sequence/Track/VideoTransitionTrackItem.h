#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>

/// The settings that take any value. Each has GetName, SetNameInternal and CreateSetNameAction.
#define CV_VIDEO_TRANSITION_VALUES(VALUE)                                                                              \
    VALUE(TransitionPoint, StartPosition)                                                                              \
    VALUE(TransitionPoint, EndPosition)                                                                                \
    VALUE(TransitionPoint, CenterPosition)                                                                             \
    VALUE(float, BorderWidth)                                                                                          \
    VALUE(ParamColor, BorderColor)                                                                                     \
    VALUE(bool, SwitchSources)                                                                                         \
    VALUE(bool, Reverse)                                                                                               \
    VALUE(TransitionDirection, Direction)                                                                              \
    VALUE(SInt32, AntiAliasQuality)                                                                                    \
    VALUE(BinaryData, PrivateData)

namespace CV {

/// A transition item with the settings that its effect is drawn with. The setters are for the steps of edits, and
/// those of single settings send TrackItemChangedMessage.
class VideoTransitionTrackItem : public TransitionTrackItem, public IVideoTransitionTrackItem, public ISerializeable {
    ULVO_OBJECT(VideoTransitionTrackItem, TransitionTrackItem, IVideoTransitionTrackItem, ISerializeable,
                VideoTransitionTrackItem)
public:
    static constexpr Guid kInterfaceID{"187494CA-38A6-4976-B039-A612824F0337"};
    static constexpr StoredClass kStored{"VideoTransitionTrackItem", kVideoTransitionTrackItemClassID, 5};

    VideoTransitionTrackItem() : TransitionTrackItem(kMediaType_Video) {}
    void CopyInit(const VideoTransitionTrackItem& inSource);

#define CV_DECLARE(Type, Name)                                                                                         \
    Type Get##Name() const override { return mData.m##Name; }                                                          \
    void Set##Name##Internal(const Type& in##Name);                                                                    \
    IActionRef CreateSet##Name##Action(Type in##Name) override;
    CV_VIDEO_TRANSITION_VALUES(CV_DECLARE)
#undef CV_DECLARE

    /// From 0 up to the end percent.
    void SetStartPercentInternal(const float& inStartPercent);
    /// From the start percent up to 1.
    void SetEndPercentInternal(const float& inEndPercent);
    /// Keeps the sequence weakly and hands it to the effect. Sends no message.
    void SetTransitionSequenceInternal(const ISequenceRef& inSequence);
    /// Sets all settings at once. When inData has no private data, the item keeps its own.
    void SetOfflineVideoTransitionData(const TrackItemFactory::OfflineVideoTransitionData& inData);

    float GetStartPercent() const override { return mData.mStartPercent; }
    IActionRef CreateSetStartPercentAction(float inStartPercent) override;
    float GetEndPercent() const override { return mData.mEndPercent; }
    IActionRef CreateSetEndPercentAction(float inEndPercent) override;
    ISequenceRef GetTransitionSequence() const override;
    IActionRef CreateSetTransitionSequenceAction(const ISequenceRef& inSequence) override;
    TrackItemFactory::OfflineVideoTransitionData GetOfflineVideoTransitionData() const override { return mData; }
    /// The item takes over the direction of the effect.
    void SetTransition(const ITransitionRef& inTransition) override;
    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    struct SetPercent;
    struct SetStartPercentAction;
    struct SetEndPercentAction;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    TrackItemFactory::OfflineVideoTransitionData mData;
    Ulvo::WeakReference mSequence;
    /// As it was read, until the pass after the load has looked the sequence up.
    UInt32 mSequenceID = 0; // 0: none
};
using VideoTransitionTrackItemRef = InterfaceRef<VideoTransitionTrackItem>;

}
