#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <vector>

namespace CV {

/// A place in the picture; 0.5, 0.5 is the centre.
using TransitionPoint = Ulvo::ParamPoint<float>;
/// Codes of the effect. Documents keep them as the bits of one byte, so they come back as single bits, ascending.
using TransitionDirection = std::vector<UInt8>;

namespace TrackItemFactory {
/// All that a video transition is drawn with.
struct OfflineVideoTransitionData {
    TransitionPoint mStartPosition{0.5f, 0.5f};
    TransitionPoint mEndPosition{0.5f, 0.5f};
    TransitionPoint mCenterPosition{0.5f, 0.5f};
    float mStartPercent = 0.0f;
    float mEndPercent = 1.0f;
    float mBorderWidth = 0.0f;
    Ulvo::ParamColor mBorderColor;
    bool mSwitchSources = false;
    bool mReverse = false;
    TransitionDirection mDirection;
    SInt32 mAntiAliasQuality = 1;
    ZB::BinaryData mPrivateData;

    bool operator==(const OfflineVideoTransitionData&) const = default;
};
}

/// The settings of a transition item on a video track, which also answers ITransitionTrackItem and ITrackItem.
/// What they mean is up to the effect. Each change but that of the sequence sends TrackItemChangedMessage.
class IVideoTransitionTrackItem : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"3F0170DF-AA1A-42A9-98F7-45277C4C7FD3"};

    virtual TransitionPoint GetStartPosition() const = 0;
    virtual IActionRef CreateSetStartPositionAction(TransitionPoint inStartPosition) = 0;
    virtual TransitionPoint GetEndPosition() const = 0;
    virtual IActionRef CreateSetEndPositionAction(TransitionPoint inEndPosition) = 0;
    virtual TransitionPoint GetCenterPosition() const = 0;
    virtual IActionRef CreateSetCenterPositionAction(TransitionPoint inCenterPosition) = 0;

    virtual float GetStartPercent() const = 0; // 0 to 1
    /// Raises the end percent too where it is lower. A value outside 0 to 1 breaks a contract when the action runs.
    virtual IActionRef CreateSetStartPercentAction(float inStartPercent) = 0;
    virtual float GetEndPercent() const = 0; // 0 to 1
    /// Lowers the start percent too where it is higher. A value outside 0 to 1 breaks a contract when the action runs.
    virtual IActionRef CreateSetEndPercentAction(float inEndPercent) = 0;

    virtual float GetBorderWidth() const = 0;
    virtual IActionRef CreateSetBorderWidthAction(float inBorderWidth) = 0;
    virtual Ulvo::ParamColor GetBorderColor() const = 0;
    virtual IActionRef CreateSetBorderColorAction(Ulvo::ParamColor inBorderColor) = 0;
    virtual bool GetSwitchSources() const = 0;
    virtual IActionRef CreateSetSwitchSourcesAction(bool inSwitchSources) = 0;
    virtual bool GetReverse() const = 0;
    virtual IActionRef CreateSetReverseAction(bool inReverse) = 0;
    virtual TransitionDirection GetDirection() const = 0;
    virtual IActionRef CreateSetDirectionAction(TransitionDirection inDirection) = 0;
    virtual SInt32 GetAntiAliasQuality() const = 0;
    virtual IActionRef CreateSetAntiAliasQualityAction(SInt32 inAntiAliasQuality) = 0;
    virtual ZB::BinaryData GetPrivateData() const = 0;
    virtual IActionRef CreateSetPrivateDataAction(ZB::BinaryData inPrivateData) = 0;

    /// The sequence that the item lies in. Empty when there is none, or when it is gone.
    virtual ISequenceRef GetTransitionSequence() const = 0;
    virtual IActionRef CreateSetTransitionSequenceAction(const ISequenceRef& inSequence) = 0;

    /// All settings but the sequence, from which TrackItemFactory can make an equal item.
    virtual TrackItemFactory::OfflineVideoTransitionData GetOfflineVideoTransitionData() const = 0;
};

}
