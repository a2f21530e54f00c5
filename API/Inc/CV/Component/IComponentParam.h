#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/ParamValue.h>
#include <Zephyrbase/PointKeyframe.h>
#include <Zephyrbase/TimeTransform.h>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace CV {

/// 1/96000 of a second. A time that is no further than this from a keyframe means that keyframe.
inline constexpr TickTime kMinKeyframeDistance = TickTime::TicksToTime(2646000);

/// The ID of a parameter that its effect does not number.
inline constexpr SInt32 kInvalidParameterID = -1;

/// The values of a parameter whose effect is not installed, as bytes.
struct BinaryKeyframeInfo {
    TickTime mStartPosition;
    ZB::BinaryData mStartData;
    std::map<TickTime, ZB::BinaryData> mKeyframes;
};

/// The codes of the host's controls that mean something to parameters. Others are stored as they come.
enum ParamControlType : SInt32 {
    kParamControlType_Slider = 2,
    kParamControlType_Switch = 4,
    kParamControlType_TrackPicker = 13,
    kParamControlType_Unspecified = 17,
    kParamControlType_SpeedCurve = 21,
};

/// What the control of an audio parameter does while sound plays.
enum AutomationMode : SInt32 {
    kAutomationMode_Off = 0,   // it stays where the user puts it
    kAutomationMode_Read = 1,  // it follows the keyframes
    kAutomationMode_Latch = 2, // it follows them until the user moves it, and is recorded from then on
    kAutomationMode_Touch = 3, // it is recorded while the user holds it, then glides back to the keyframes
    kAutomationMode_Write = 4, // it is recorded from the start
};

/// One setting of an effect, a fader or a panner, or the speed curve of a clip: a value that keyframes may change
/// over time. While it is not time varying, or has no keyframes, its start value holds at all times.
///
/// Any thread may read. A call never waits for an edit and never sees half of one; to have several calls agree with
/// each other, make them on a snapshot. Keyframes, ranges and caches that a caller passes must be of the parameter's
/// type, else it is an input contract violation. To edit, ask the parameter for IComponentParamEditor.
class IComponentParam : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"EFD7C118-774B-4B42-BB40-DA7A0D016A1F"};

    virtual UTF16String GetName() const = 0;

    /// Renames the parameter at once, without undo, and announces a new name.
    virtual void SetName(const ImmutableString& inName) = 0;

    virtual ZB::ParamType GetType() const = 0;
    virtual bool IsTimeVarying() const = 0;

    /// A locked parameter ignores edits of its keyframes and of its start value.
    virtual bool IsLocked() const = 0;

    /// Whether a control shows the range the other way round. Only audio parameters can be inverted.
    virtual bool IsInverted() const = 0;

    /// Whether its values are bytes that only its effect understands.
    virtual bool IsArbitraryDataType() const = 0;

    /// Whether there are no keyframes. An audio parameter is never empty during a render pass, which may record some.
    virtual bool IsEmpty() const = 0;

    virtual bool KeyframeExists(const TickTime& inTime) const = 0;

    /// Of two keyframes that are equally near, finds the later one. A miss leaves outTime alone.
    virtual bool FindNearestKeyframe(const TickTime& inTime, const TickTime& inMaxDistance,
                                     TickTime& outTime) const = 0;

    /// Moves ioTime to the keyframe before it, passing over one at ioTime itself. Without one it gets kTime_Invalid.
    virtual void FindPreviousKeyframe(TickTime& ioTime) const = 0;

    /// Moves ioTime to the keyframe after it, passing over one at ioTime itself. Without one it gets kTime_Invalid.
    virtual void FindNextKeyframe(TickTime& ioTime) const = 0;

    /// Lists the times of the keyframes in a span, its ends included.
    virtual void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                                 std::vector<TickTime>& outTimes) const = 0;

    /// Copies the keyframes of a span, its ends included, and the values at its ends. At the start value's own
    /// position, and at an end of kTime_Max, that value is the start value.
    virtual void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                                 ZB::KeyframeRangeBase& outList) const = 0;

    /// A copy of the keyframe at a time. A miss is reported, and gives a default keyframe.
    virtual ZB::KeyframePtr GetKeyframe(const TickTime& inTime) const = 0;
    virtual void GetKeyframe(const TickTime& inTime, ZB::KeyframeBase& outKeyframe) const = 0;

    /// A copy of the keyframe that holds the start value.
    virtual ZB::KeyframePtr GetStartValue() const = 0;

    /// Gives the value at a time, as a keyframe at that time with the mode and flags of the stretch it lies in.
    /// What comes from keyframes is limited to the bounds. Audio parameters fill in position and value alone.
    /// ioCache may be null; one that is given gets the keyframes on both sides, anew with each call.
    virtual void GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                          ZB::KeyframeBase* outKeyframe) const = 0;

    /// How fast the value changes, in its units per second; for a point, along its path. 0 outside the keyframes.
    virtual double GetVelocity(const TickTime& inTime) const = 0;

    /// The host's code for the control that shows this parameter.
    virtual SInt32 GetParameterControlType() const = 0;
    /// For a parameter that stands for a group of controls, the host's code for the kind of group.
    virtual SInt32 GetParameterGroupControlType() const = 0;

    /// Whether the user should be offered a ZB::KeyframeInterpolationMode for this parameter.
    virtual bool SupportsInterpolationMode(UInt32 inMode) const = 0;

    /// Another parameter with the same content. It shares the keyframes until one of the two is edited.
    virtual InterfaceRef<IComponentParam> Clone() const = 0;

    /// The parameter as it is now, for reading: later edits don't reach it. It costs the same however many keyframes
    /// there are, and may answer no other interface. A speed curve and a volatile parameter give themselves.
    virtual InterfaceRef<IComponentParam> GetSnapshot() = 0;

    /// Makes a video parameter its own snapshot, so that those who hold one see its edits.
    virtual void SetVolatile(bool inVolatile) = 0;

    /// Equal texts mean equal keyframes and an equal start value. Audio parameters have none.
    virtual std::string AsUTF8String() const = 0;

    /// Adds keyframes at once, without undo. A data parameter takes times and bytes, an audio parameter the times.
    virtual void SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo) = 0;
};

/// A parameter sends this when its keyframes, start value, lock, name or units have changed, and a time remapping
/// passes on that of its speed curve. mParam1 is the parameter.
struct ParamChangedMessage : SimpleMessage<ParamChangedMessage, IComponentParamRef> {
    using SimpleMessage::SimpleMessage;
};

/// Builds the undoable edits of a parameter, on the main thread. Each action is one step, whose undo brings back what
/// it replaced. After keyframes have changed, those around them whose eases or tangents are automatic are fitted to
/// their new neighbours, and their values limited to the bounds. On a locked parameter the actions change nothing,
/// but for those that unlock it and offset its keyframes.
class IComponentParamEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"9A90493D-8728-45A5-8992-7076B68B6698"};

    /// Switching it off removes all keyframes.
    virtual IActionRef CreateSetTimeVaryingAction(bool inTimeVarying) = 0;

    virtual IActionRef CreateSetLockedAction(bool inLocked) = 0;

    /// Makes the keyframe's value the start value.
    virtual IActionRef CreateSetValueAction(const ZB::KeyframeBase& inKeyframe) = 0;

    /// Adds a keyframe, in place of one at its time. On a parameter that is not time varying it sets the start value.
    /// The action keeps this very object, and reads it when it runs.
    virtual IActionRef CreateAddKeyframeAction(const ZB::KeyframePtr& inKeyframe) = 0;

    /// Adds a copy of the keyframe as it is now.
    virtual IActionRef CreateAddKeyframeAction(const ZB::KeyframeBase& inKeyframe) = 0;

    /// Adds many keyframes. Where there is one at exactly the same time, that one stays.
    virtual IActionRef CreateAddKeyframeVectorAction(const ZB::KeyframeVectorBase& inKeyframes) = 0;

    virtual IActionRef CreateRemoveKeyframeAction(const TickTime& inTime) = 0;

    /// Removes the keyframes of a span, its ends included. inEnd must lie after inStart.
    virtual IActionRef CreateRemoveKeyframeRangeAction(const TickTime& inStart, const TickTime& inEnd) = 0;

    /// Replaces the keyframe at this one's time, or adds it. The action keeps this very object, which gets the exact
    /// time of the keyframe that it will replace.
    virtual IActionRef CreateUpdateKeyframeAction(const ZB::KeyframePtr& inKeyframe) = 0;

    /// Updates with a copy of the keyframe as it is now.
    virtual IActionRef CreateUpdateKeyframeAction(const ZB::KeyframeBase& inKeyframe) = 0;

    /// Moves a keyframe to another time, in place of one that is there, and adds inValueDelta to its value.
    /// Only SInt32, float, double and bool values take a delta.
    virtual IActionRef CreateMoveKeyframeAction(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime,
                                                double inValueDelta) = 0;

    /// Adds inValueDelta to the keyframes on both sides of a time. The start value stands for a missing earlier one.
    virtual IActionRef CreateMoveSegmentAction(const TickTime& inTime, double inValueDelta) = 0;

    /// Puts time in at a position, or with a negative offset takes out the time before it with its keyframes.
    /// The later keyframes follow. The position must not be negative.
    virtual IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset) = 0;

    /// An action that, run later, brings back what is at a time now: a keyframe, no keyframe, or the start value.
    virtual IActionRef CreateRestoreKeyframeAction(const TickTime& inTime) = 0;

    /// Maps the times of the keyframes, as they are now, back through one transform and forward through the other.
    /// The parameter must be time varying.
    virtual IActionRef CreateRemapKeyframeTimesAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                                      const ZB::ITimeTransformRef& inToTimeTransform) = 0;

    /// Moves all keyframes by the same time.
    virtual IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) = 0;

    /// Sets the start value at once, without undo.
    virtual void SetStartValue(const ZB::ParamValueBase& inValue) = 0;

    /// Sets an end of the range that a control offers, at once. It limits no value, and is not stored.
    virtual void SetUpperUIBound(const ZB::ParamValueBase& inUpperBound) = 0;
    virtual void SetLowerUIBound(const ZB::ParamValueBase& inLowerBound) = 0;

    /// Ends a recording of automation; call it before the render pass ends. What was recorded in the span, flushed or
    /// not, is added to ioActions, and the parameter is as before the recording until they run. For audio parameters.
    virtual void WriteAutomation(const ICompoundActionRef& ioActions, const TickTime& inStart,
                                 const TickTime& inEnd) = 0;

    /// Makes what was recorded in the span so far visible and audible, while recording goes on. For audio parameters.
    virtual void FlushAutomation(const TickTime& inStart, const TickTime& inEnd) = 0;
};

/// Says how an audio parameter turns a recording into keyframes. The settings act at once, and are not stored.
class IAudioComponentParamEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"7953AAEF-FE29-4D68-9F6F-A9701F71A68F"};

    /// Whether a keyframe just before, and one just after, a recorded stretch keeps the automation outside it.
    virtual void SetWriteLeadKeyframes(bool inLeadIn, bool inLeadOut) = 0;

    /// Has the next recorded stretch remove the keyframes from the start of the written span on, not only its own.
    virtual void SetRemoveFromWriteStart(bool inRemove) = 0;
};

/// The speed curve of a clip, whose values are seconds of the content. A distance is an amount of content.
/// These calculations take the curve as straight between keyframes, and at normal speed after the last one.
class ITimeComponentParam : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"1955E7F4-603E-4329-951F-E76122C768C0"};

    /// The time in which the given keyframes play a distance, from their beginning.
    virtual TickTime CalculateDuration(const ZB::KeyframeVectorBase& inKeyframes, const TickTime& inDistance) const = 0;

    /// The time in which the parameter's own keyframes play a distance.
    virtual TickTime CalculateCurrentDuration(const TickTime& inDistance) const = 0;

    /// Finds the end and the in point with which a clip would show the same content if inKeyframes replaced the
    /// parameter's. outDifference is the new duration less the distance that it plays.
    virtual void CalculateNewClipRange(const ZB::KeyframeVectorBase& inKeyframes, const TickTime& inStart,
                                       TickTime& ioEnd, TickTime& ioInPoint, TickTime& outDifference) const = 0;
};

template <class T> struct ParamKeyframeType {
    using Type = ZB::Keyframe<T>;
};
template <> struct ParamKeyframeType<Ulvo::ParamPoint<double>> {
    using Type = ZB::PointKeyframe;
};

/// The class of the keyframes of a parameter whose values are T.
template <class T> using ParamKeyframe = typename ParamKeyframeType<T>::Type;

/// The value of a parameter at a time. T must be the parameter's type.
template <class T> T GetParamValue(const IComponentParamRef& inParam, const TickTime& inTime)
{
    ParamKeyframe<T> keyframe;
    inParam->GetValue(inTime, nullptr, &keyframe);
    return std::move(keyframe.mValue);
}

}
