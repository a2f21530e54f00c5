#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <vector>

namespace CV {
using TransitionPoint = Ulvo::ParamPoint<float>; // a point of 0.5, 0.5 is the centre
using TransitionDirection = std::vector<UInt8>;  // codes of the effect; documents keep them as the bits of one byte

namespace TrackItemFactory {
struct OfflineVideoTransitionData { // everything an effect is drawn with
    TransitionPoint mStartPosition{0.5f, 0.5f}, mEndPosition{0.5f, 0.5f}, mCenterPosition{0.5f, 0.5f};
    float mStartPercent = 0.0f, mEndPercent = 1.0f;
    float mBorderWidth = 0.0f;
    Ulvo::ParamColor mBorderColor;
    bool mSwitchSources = false, mReverse = false;
    TransitionDirection mDirection;
    SInt32 mAntiAliasQuality = 1;
    ZB::BinaryData mPrivateData;
};
}

class IVideoTransitionTrackItem : public UlvoUnknown { // the settings are the effect's; the model keeps any value
public:
    static constexpr Guid kInterfaceID{"3F0170DF-AA1A-42A9-98F7-45277C4C7FD3"};
    virtual TransitionPoint GetStartPosition() const = 0;
    virtual IActionRef CreateSetStartPositionAction(TransitionPoint inStartPosition) = 0;
    virtual TransitionPoint GetEndPosition() const = 0;
    virtual IActionRef CreateSetEndPositionAction(TransitionPoint inEndPosition) = 0;
    virtual TransitionPoint GetCenterPosition() const = 0;
    virtual IActionRef CreateSetCenterPositionAction(TransitionPoint inCenterPosition) = 0;
    virtual float
    GetStartPercent() const = 0; // 0 to 1, and never above the end percent: setting one moves the other along
    virtual IActionRef CreateSetStartPercentAction(float inStartPercent) = 0;
    virtual float GetEndPercent() const = 0;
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
    virtual ISequenceRef GetTransitionSequence() const = 0; // empty: none, or it is gone
    virtual IActionRef CreateSetTransitionSequenceAction(const ISequenceRef& inSequence) = 0;
    virtual TrackItemFactory::OfflineVideoTransitionData GetOfflineVideoTransitionData() const = 0;
};
}
