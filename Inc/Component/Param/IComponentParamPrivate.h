#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/ParamValue.h>
#include <functional>
#include <set>

namespace CV {

class IComponentParamPrivate;
using IComponentParamPrivateRef = InterfaceRef<IComponentParamPrivate>;

/// Any direct changes of the parameter that it is given.
using ParamEdit = std::function<void(const IComponentParamPrivateRef& ioParam)>;

/// Changes a parameter at once, without undo: for actions, owners and loaders, on the main thread. Edits of keyframes
/// and of the start value send ParamChangedMessage, and a locked parameter ignores them. What a kind of parameter
/// does not have, such as the bounds of a point, is refused with an assertion.
class IComponentParamPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"79C305B3-2625-44CA-99AB-43AAAC8FFAC3"};

    /// Copies the keyframes of a span, its ends included.
    virtual ZB::KeyframeVectorPtr GetKeyframeVector(const TickTime& inStart, const TickTime& inEnd) const = 0;

    /// Removes all keyframes and adds these. Each half sends its message.
    virtual void ReplaceKeyframes(const ZB::KeyframeVectorBase& inKeyframes) = 0;

    /// Switching it off removes all keyframes.
    virtual void SetTimeVarying(bool inTimeVarying, bool inNotify) = 0;

    virtual void SetLocked(bool inLocked) = 0;

    /// Makes values jump at keyframes, whatever their modes. Quiet, and a lock does not prevent it.
    virtual void SetDiscontinuousInterpolate(bool inDiscontinuous) = 0;

    /// Takes the keyframe's value alone, limited to the bounds. The control of an audio parameter gets it too.
    virtual void SetStartValue(const ZB::KeyframeBase& inValue) = 0;

    /// Adds a keyframe in place of one within kMinKeyframeDistance, whatever the bounds.
    /// On a parameter that is not time varying it sets the start value.
    virtual void AddKeyframe(const ZB::KeyframeBase& inKeyframe, bool inNotify) = 0;

    /// Where there is a keyframe at exactly the same time, that one stays.
    virtual void AddKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) = 0;

    /// Adds the range's keyframes, and takes its start value too when the range begins before the parameter's.
    virtual void AddKeyframeRange(const ZB::KeyframeRangeBase& inRange) = 0;

    /// Removes the keyframe within kMinKeyframeDistance. A miss is reported.
    virtual void RemoveKeyframe(const TickTime& inTime) = 0;

    /// Removes the keyframes at exactly the times of these.
    virtual void RemoveKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) = 0;

    /// Removes the keyframes of a span, its ends included. inEndTime must lie after inStartTime.
    virtual void RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime) = 0;

    /// Replaces or adds the keyframe at exactly this one's time, limited to the bounds.
    virtual void UpdateKeyframe(const ZB::KeyframeBase& inKeyframe) = 0;

    /// Takes away the keyframe at exactly this one's time, and puts this one at the new time.
    virtual void MoveKeyframe(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime) = 0;

    /// Moves the keyframes at and after a time. Each takes the place of an earlier one that it lands on.
    virtual void ShiftKeyframes(const TickTime& inFromTime, const TickTime& inOffset) = 0;

    /// Moves all keyframes, also those of a locked parameter. An audio parameter without any sends no message for it.
    virtual void OffsetKeyframes(const TickTime& inOffset) = 0;

    /// Fits the automatic tangents and eases of the keyframes in a span, and of those around it that depend on them.
    virtual void RefreshKeyframes(const TickTime& inStart, const TickTime& inEnd) = 0;

    /// Runs inEdit on a draft: a copy that sends nothing and moves no control. The step that it returns makes the same
    /// changes here, all at one moment, and takes them back. Changes that were made directly in between stay. Of units,
    /// the ID, UI bounds and the like it takes over nothing.
    virtual IUndoableRef PrepareEdit(const ParamEdit& inEdit) = 0;

    virtual void SetParameterControlType(SInt32 inControlType) = 0;
    virtual void SetParameterGroupControlType(SInt32 inGroupControlType) = 0;

    /// Sends a message when the units are new.
    virtual void SetUnitsString(const ImmutableString& inUnits) = 0;

    /// Marks the bounds as final for hosts. The mark is stored; it prevents nothing here.
    virtual void LockRange() = 0;

    /// Sets a bound, but not beyond the other one. Stored values stay as they are.
    virtual void SetUpperBound(const ZB::ParamValueBase& inUpperBound) = 0;
    virtual void SetLowerBound(const ZB::ParamValueBase& inLowerBound) = 0;

    /// Gives an audio parameter the object that holds the value of its control; the caller goes on sharing it.
    /// With inKeepValue that object first takes the present value.
    virtual void ReplaceControl(ZB::ParamValuePtr inParamValue, bool inKeepValue) = 0;

    /// The object that holds the value of an audio parameter's control; null for other parameters.
    virtual ZB::ParamValuePtr GetControl() const = 0;

    virtual IComponentParamRef GetSnapshot() = 0;

    /// Gives a data parameter the handler that blends its values. Without one, each value holds until the next keyframe.
    virtual void SetArbitraryData(const IVideoFilterArbDataRef& inArbitraryData) = 0;

    /// Adds the index of the track that this parameter names, when it is a video parameter that picks a track.
    virtual void CollectIndexReferences(std::set<SInt32>& ioIndices) const = 0;

    virtual void SetInverted(bool inInverted) = 0;

    /// The number by which an effect knows this parameter, or kInvalidParameterID.
    virtual SInt32 GetParameterID() const = 0;
    virtual void SetParameterID(SInt32 inID) = 0;

    virtual void SetName(const ImmutableString& inName, bool inNotify) = 0;
};

/// An audio parameter as the model's own audio classes see it.
class IAudioComponentParamPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"7FA87842-E64F-4514-B711-2C60354F7023"};

    /// Takes an AutomationMode, which holds from the next render pass on.
    virtual void SetAutomationMode(SInt32 inMode) = 0;
    virtual SInt32 GetAutomationMode() const = 0;

    /// Moves or records the control for one block of a render pass, on the renderer's thread. ioCache may be null.
    virtual void ProcessAutomationBlock(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache) = 0;

    /// Appends what tells whether rendered sound is still valid. inForce changes nothing.
    virtual void AppendHashData(AudioHashAccumulator& ioData, bool inForce) const = 0;
};
using IAudioComponentParamPrivateRef = InterfaceRef<IAudioComponentParamPrivate>;

/// What a point parameter has beyond IComponentParamPrivate. Reading a value measures what it needs by itself.
class IPointComponentParamPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"6FD752EB-878A-4BB9-A94F-1F30078DDCCB"};

    /// Measures the path that the point is on at a time, unless it is measured.
    virtual void InitializeVelocityCache(const TickTime& inTime) = 0;

    /// Measures all paths that are not measured.
    virtual void InitializeVelocityCache() = 0;
};
using IPointComponentParamPrivateRef = InterfaceRef<IPointComponentParamPrivate>;

}
