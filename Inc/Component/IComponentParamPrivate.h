#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/ParamValue.h>
#include <set>

namespace CV {
class IComponentParamPrivate;
using IComponentParamPrivateRef = InterfaceRef<IComponentParamPrivate>;
class IAudioComponentParamPrivate;
using IAudioComponentParamPrivateRef = InterfaceRef<IAudioComponentParamPrivate>;
}
namespace CV {
using ParamState = ObjectPtr<const void>; // all that edits change, as it was at some moment

class IComponentParamPrivate : public UlvoUnknown { // changes at once, without undo
public:
    static constexpr Guid kInterfaceID{"79C305B3-2625-44CA-99AB-43AAAC8FFAC3"};
    // A locked parameter ignores these, but for SetLocked, SetDiscontinuousInterpolate, OffsetKeyframes and ChangeState.
    virtual ZB::KeyframeVectorPtr GetKeyframeVector(const TickTime& inStart, const TickTime& inEnd) const = 0;
    virtual void ReplaceKeyframes(const ZB::KeyframeVectorBase& inKeyframes) = 0;
    virtual void SetTimeVarying(bool inTimeVarying, bool inNotify) = 0; // false removes all keyframes
    virtual void SetLocked(bool inLocked) = 0;
    virtual void SetDiscontinuousInterpolate(bool inDiscontinuous) = 0; // values jump at keyframes
    virtual void SetStartValue(const ZB::KeyframeBase& inValue) = 0;    // its value alone
    virtual void AddKeyframe(const ZB::KeyframeBase& inKeyframe,
                             bool inNotify) = 0; // takes the place of one that is there
    virtual void AddKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) = 0; // those that are there stay
    virtual void
    AddKeyframeRange(const ZB::KeyframeRangeBase& inRange) = 0; // the start value too, when the range begins before it
    virtual void RemoveKeyframe(const TickTime& inTime) = 0;
    virtual void RemoveKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) = 0;
    virtual void RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime) = 0;
    virtual void UpdateKeyframe(const ZB::KeyframeBase& inKeyframe) = 0; // exactly at its time
    virtual void MoveKeyframe(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime) = 0;
    virtual void OffsetKeyframes(const TickTime& inOffset) = 0;
    virtual void RefreshKeyframes(const TickTime& inTime, SInt32 inBefore,
                                  SInt32 inAfter) = 0; // the automatic ones of so many on each side; -1: all
    virtual ParamState GetState() const = 0;
    virtual void
    ChangeState(const ParamState& inFrom,
                const ParamState& inTo) = 0; // what differs between the two becomes as in inTo; all else stays

    // What a parameter's owner says about it
    virtual void SetParameterControlType(SInt32 inControlType) = 0;
    virtual void SetParameterGroupControlType(SInt32 inGroupControlType) = 0;
    virtual void SetUnitsString(const ImmutableString& inUnits) = 0; // with a message, when it differs
    virtual void LockRange() = 0;
    virtual void
    SetUpperBound(const ZB::ParamValueBase& inUpperBound) = 0; // not below the lower one; stored values stay
    virtual void SetLowerBound(const ZB::ParamValueBase& inLowerBound) = 0;
    virtual void
    ReplaceControl(ZB::ParamValuePtr inParamValue,
                   bool inKeepValue) = 0; // audio: the object that holds the value of the user's control; shared
    virtual ZB::ParamValuePtr GetControl() const = 0; // empty but for audio
    virtual IComponentParamRef GetSnapshot() = 0;
    virtual void SetArbitraryData(const IVideoFilterArbDataRef& inArbitraryData) = 0;
    virtual void CollectIndexReferences(
        std::set<SInt32>& ioIndices) const = 0; // video: the track that a value of control type 13 names
    virtual void SetInverted(bool inInverted) = 0;
    virtual SInt32 GetParameterID() const = 0;
    virtual void SetParameterID(SInt32 inID) = 0;
    virtual void SetName(const ImmutableString& inName, bool inNotify) = 0;
};

enum AutomationMode : SInt32 {
    kAutomationMode_Off = 0,
    kAutomationMode_Read = 1,
    kAutomationMode_Latch = 2,
    kAutomationMode_Touch = 3,
    kAutomationMode_Write = 4,
};
class IAudioComponentParamPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"7FA87842-E64F-4514-B711-2C60354F7023"};
    virtual void SetAutomationMode(SInt32 inMode) = 0; // from the next render pass on
    virtual SInt32 GetAutomationMode() const = 0;
    virtual void ProcessAutomationBlock(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache) = 0;
    virtual void AppendHashData(AudioHashAccumulator& ioData, bool inForce) const = 0; // inForce changes nothing
};
}
