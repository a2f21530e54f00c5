#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/ParamValue.h>
#include <Zephyrbase/PointKeyframe.h>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace CV {
inline constexpr TickTime kMinKeyframeDistance =
    TickTime::TicksToTime(2646000); // 1/96000 s: times this close mean the same keyframe
inline constexpr SInt32 kInvalidParameterID = -1;

struct BinaryKeyframeInfo { // values of an effect that is not installed, as bytes
    TickTime mStartPosition;
    ZB::BinaryData mStartData;
    std::map<TickTime, ZB::BinaryData> mKeyframes;
};

class IComponentParam : public UlvoUnknown { // a parameter of any kind, for reading; on any thread
public:
    static constexpr Guid kInterfaceID{"EFD7C118-774B-4B42-BB40-DA7A0D016A1F"};
    virtual UTF16String GetName() const = 0;
    virtual void SetName(const ImmutableString& inName) = 0; // at once, with a message
    virtual ZB::ParamType GetType() const = 0;
    virtual bool IsTimeVarying() const = 0; // false: the start value holds at all times
    virtual bool IsLocked() const = 0;
    virtual bool IsInverted() const = 0; // audio alone
    virtual bool IsArbitraryDataType() const = 0;
    virtual bool IsEmpty() const = 0; // no keyframes
    virtual bool KeyframeExists(const TickTime& inTime) const = 0;
    virtual bool FindNearestKeyframe(const TickTime& inTime, const TickTime& inMaxDistance,
                                     TickTime& outTime) const = 0; // equally near: the later one
    virtual void FindPreviousKeyframe(TickTime& ioTime) const = 0; // both: kTime_Invalid when there is none
    virtual void FindNextKeyframe(TickTime& ioTime) const = 0;
    virtual void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                                 std::vector<TickTime>& outTimes) const = 0; // both: ends included
    virtual void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                                 ZB::KeyframeRangeBase& outList) const = 0;
    virtual ZB::KeyframePtr
    GetKeyframe(const TickTime& inTime) const = 0; // both: a copy; without one there a default one, which is reported
    virtual void GetKeyframe(const TickTime& inTime, ZB::KeyframeBase& outKeyframe) const = 0;
    virtual ZB::KeyframePtr GetStartValue() const = 0;
    virtual void GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                          ZB::KeyframeBase* outKeyframe) const = 0; // the cache may be null
    virtual double GetVelocity(const TickTime& inTime) const = 0;   // value units per second
    virtual SInt32 GetParameterControlType() const = 0;             // codes are the host's
    virtual SInt32 GetParameterGroupControlType() const = 0;
    virtual bool SupportsInterpolationMode(UInt32 inMode) const = 0;
    virtual InterfaceRef<IComponentParam> Clone() const = 0; // another parameter with the same content
    virtual InterfaceRef<IComponentParam> GetSnapshot() = 0; // for reading: stays as it is while this one is edited
    virtual void SetVolatile(bool inVolatile) = 0;           // its snapshot is the parameter itself
    virtual std::string AsUTF8String() const = 0;            // equal texts: equal keyframes and start value
    virtual void SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo) = 0; // of data and audio; at once
};

struct ParamChangedMessage : SimpleMessage<ParamChangedMessage, IComponentParamRef> {
    using SimpleMessage::SimpleMessage;
};

class IComponentParamEditor : public UlvoUnknown { // the undoable way
public:
    static constexpr Guid kInterfaceID{"9A90493D-8728-45A5-8992-7076B68B6698"};
    virtual IActionRef CreateSetTimeVaryingAction(bool inTimeVarying) = 0; // false removes all keyframes
    virtual IActionRef CreateSetLockedAction(bool inLocked) = 0;
    virtual IActionRef CreateSetValueAction(const ZB::KeyframeBase& inKeyframe) = 0; // the start value
    virtual IActionRef CreateAddKeyframeAction(
        const ZB::KeyframePtr& inKeyframe) = 0; // in place of one that is there. Not time varying: the start value
    virtual IActionRef
    CreateAddKeyframeAction(const ZB::KeyframeBase& inKeyframe) = 0; // the same with a copy, made now
    virtual IActionRef
    CreateAddKeyframeVectorAction(const ZB::KeyframeVectorBase& inKeyframes) = 0; // those that are there stay
    virtual IActionRef CreateRemoveKeyframeAction(const TickTime& inTime) = 0;
    virtual IActionRef CreateRemoveKeyframeRangeAction(const TickTime& inStart,
                                                       const TickTime& inEnd) = 0; // both ends included
    virtual IActionRef
    CreateUpdateKeyframeAction(const ZB::KeyframePtr& inKeyframe) = 0; // gets the very time of the one that is there
    virtual IActionRef CreateUpdateKeyframeAction(const ZB::KeyframeBase& inKeyframe) = 0;
    virtual IActionRef CreateMoveKeyframeAction(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime,
                                                double inValueDelta) = 0;
    virtual IActionRef CreateMoveSegmentAction(const TickTime& inTime,
                                               double inValueDelta) = 0; // the values on both sides of a time
    virtual IActionRef
    CreateRippleAction(const TickTime& inPosition,
                       const TickTime& inOffset) = 0; // time is put in at a position, or taken out before it
    virtual IActionRef CreateRestoreKeyframeAction(const TickTime& inTime) = 0; // what there is at a time now
    virtual IActionRef CreateRemapKeyframeTimesAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                                      const ZB::ITimeTransformRef& inToTimeTransform) = 0;
    virtual IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) = 0;
    virtual void SetStartValue(const ZB::ParamValueBase& inValue) = 0; // these three at once, without undo
    virtual void SetUpperUIBound(const ZB::ParamValueBase& inUpperBound) = 0;
    virtual void SetLowerUIBound(const ZB::ParamValueBase& inLowerBound) = 0;
    virtual void WriteAutomation(const ICompoundActionRef& ioActions, const TickTime& inStart,
                                 const TickTime& inEnd) = 0; // adds what was recorded, as actions
    virtual void FlushAutomation(const TickTime& inStart,
                                 const TickTime& inEnd) = 0; // shows what was recorded; recording goes on
};

class IAudioComponentParamEditor : public UlvoUnknown { // how automation is written; at once
public:
    static constexpr Guid kInterfaceID{"7953AAEF-FE29-4D68-9F6F-A9701F71A68F"};
    virtual void SetWriteLeadKeyframes(bool inLeadIn, bool inLeadOut) = 0;
    virtual void SetRemoveFromWriteStart(bool inRemove) = 0; // for the next pass alone
};

class ITimeComponentParam : public UlvoUnknown { // the speed curve of a clip: its values are seconds of the content
public:
    static constexpr Guid kInterfaceID{"1955E7F4-603E-4329-951F-E76122C768C0"};
    virtual TickTime CalculateDuration(const ZB::KeyframeVectorBase& inKeyframes,
                                       const TickTime& inDistance) const = 0;        // in which so much content plays
    virtual TickTime CalculateCurrentDuration(const TickTime& inDistance) const = 0; // with its own keyframes
    virtual void CalculateNewClipRange(
        const ZB::KeyframeVectorBase& inKeyframes, const TickTime& inStart, TickTime& ioEnd, TickTime& ioInPoint,
        TickTime& outDifference) const = 0; // that shows the same content when the keyframes are others
};

template <class T> struct ParamKeyframeType {
    using Type = ZB::Keyframe<T>;
};
template <> struct ParamKeyframeType<Ulvo::ParamPoint<double>> {
    using Type = ZB::PointKeyframe;
};
template <class T> using ParamKeyframe = typename ParamKeyframeType<T>::Type; // the keyframes of a parameter of T

template <class T> T GetParamValue(const IComponentParamRef& inParam, const TickTime& inTime) // T: the parameter's type
{
    ParamKeyframe<T> keyframe;
    inParam->GetValue(inTime, nullptr, &keyframe);
    return std::move(keyframe.mValue);
}
}
