/*
 * Joins a keyframed parameter, its editor and its control in one object. The editor half hands out
 * actions and is no template, so it sees keyframes and values through their base types only. The
 * template half, KeyframedParam<T>, takes the changes themselves and adds what the storage lacks:
 * the bounds for display, the control's value, the units and the ID. Changes to keyframes run
 * through Edit, which leaves a locked parameter alone, and ParamChangedMessage tells listeners
 * which parameter it was.
 */
#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/ComponentParamImpl.h>
#include <Component/IComponentParamPrivate.h>
#include <Component/KeyframeStorage.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Control.h>
#include <Zephyrbase/ParamValue.h>

namespace CV {
class IComponentParamPrivate;
using IComponentParamPrivateRef = InterfaceRef<IComponentParamPrivate>;
}
namespace CV {
class ComponentParamEditorImpl
    : public IComponentParamEditor { // every Create… once, for all kinds; in a source of its own
public:
    using Interfaces = Ulvo::InterfaceList<ComponentParamEditorImpl, IComponentParamEditor>;
    IActionRef CreateSetTimeVaryingAction(bool inTimeVarying) override;
    IActionRef CreateSetLockedAction(bool inLocked) override;
    // The base type lets a keyframe of any type through to this call, so a wrong one shows up only
    // at run time; CheckType makes that comparison.
    IActionRef CreateSetValueAction(const ZB::KeyframeBase& inKeyframe) override;
    IActionRef CreateAddKeyframeAction(const ZB::KeyframePtr& inKeyframe) override;
    IActionRef CreateAddKeyframeAction(const ZB::KeyframeBase& inKeyframe) override;
    IActionRef CreateAddKeyframeVectorAction(const ZB::KeyframeVectorBase& inKeyframes) override;
    IActionRef CreateRemoveKeyframeAction(const TickTime& inTime) override;
    IActionRef CreateRemoveKeyframeRangeAction(const TickTime& inStart, const TickTime& inEnd) override;
    IActionRef CreateUpdateKeyframeAction(const ZB::KeyframePtr& inKeyframe) override;
    IActionRef CreateUpdateKeyframeAction(const ZB::KeyframeBase& inKeyframe) override;
    // The value delta is a double whatever the kind, as this class does not know T.
    IActionRef CreateMoveKeyframeAction(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime,
                                        double inValueDelta) override;
    IActionRef CreateMoveSegmentAction(const TickTime& inTime, double inValueDelta) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset) override;
    IActionRef CreateRestoreKeyframeAction(const TickTime& inTime) override;
    IActionRef CreateRemapKeyframeTimesAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                              const ZB::ITimeTransformRef& inToTimeTransform) override;
    IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) override;

protected:
    // Keeps the pointer, not a copy of the text, so inTypeText has to outlive the parameter; a
    // string literal does.
    ComponentParamEditorImpl(const char* inTypeText, bool inIsAudio) : mTypeText(inTypeText), mIsAudio(inIsAudio) {}
    // inArgument names the argument in the text, and mTypeText follows the "==". With "inKeyframe"
    // and "GetType()" the contract reads "inKeyframe->GetType() == GetType()".
    void
    CheckType(ZB::ParamType inType,
              const char*
                  inArgument); // the contract of all that take a value: "inKeyframe->GetType() == BaseClass::GetType()"
private:
    const char* const mTypeText; // its right side; "GetType()" for points, data and audio
    const bool mIsAudio;         // needs the data lock to set time varying, locked and the value, and to offset
};

// A parameter of the model, but for what a kind has of its own
template <class T>
class KeyframedParam : public ComponentParamImpl<T>,
                       public ZB::IControl,
                       public ComponentParamEditorImpl,
                       public IComponentParamPrivate,
                       public ISerializeable,
                       public NodeWithNoChildren {
public:
    using typename ComponentParamImpl<T>::K;
    using typename ComponentParamImpl<T>::Storage;
    using Interfaces = Ulvo::InterfaceList<KeyframedParam, ComponentParamImpl<T>, ComponentParamEditorImpl,
                                           IComponentParamPrivate, ISerializeable, NodeWithNoChildren>;
    using ComponentParamEditorImpl::CreateSetValueAction; // properties have one too
    using ComponentParamImpl<T>::GetValue;                // ZB::IControl has one too
    // False at first. LockRange takes no argument, and no method declared here is its opposite.
    bool IsRangeLocked() const { return mRangeLocked; }
    // Sharing the keyframes is cheap and harmless, because KeyframeList copies a block before it
    // changes one that has another holder. The control's value has no such protection: shared, a
    // change in one parameter would show in the other.
    void CopyInit(const KeyframedParam& inSource); // shares the keyframes, copies the control's value

    // What a kind refuses is an assertion here
    ZB::KeyframeVectorPtr GetKeyframeVector(const TickTime& inStart, const TickTime& inEnd) const override;
    void ReplaceKeyframes(const ZB::KeyframeVectorBase& inKeyframes) override;
    void SetTimeVarying(bool inTimeVarying, bool inNotify) override;
    // This has to work on a locked parameter too, or no lock could ever be taken off; the rule
    // that Edit keeps can't hold here.
    void SetLocked(bool inLocked) override;
    void SetDiscontinuousInterpolate(bool inDiscontinuous) override;
    void SetStartValue(const ZB::KeyframeBase& inValue) override;
    void AddKeyframe(const ZB::KeyframeBase& inKeyframe, bool inNotify) override;
    void AddKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) override;
    void AddKeyframeRange(const ZB::KeyframeRangeBase& inRange) override;
    // inTime may refer to the position inside the very keyframe that goes. KeyframeList::erase
    // takes its own copy for that reason, so nothing may read inTime after the erase.
    void RemoveKeyframe(const TickTime& inTime) override;
    void RemoveKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) override;
    void RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime) override;
    void UpdateKeyframe(const ZB::KeyframeBase& inKeyframe) override;
    // inKeyframe still carries the old position. The list holds one keyframe at each position, so
    // a move onto an occupied one can't leave both.
    void MoveKeyframe(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime) override;
    void OffsetKeyframes(const TickTime& inOffset) override;
    void RefreshKeyframes(const TickTime& inTime, SInt32 inBefore, SInt32 inAfter) override;
    ParamState GetState() const override;
    void ChangeState(const ParamState& inFrom, const ParamState& inTo) override;
    void SetParameterControlType(SInt32 inControlType) override;
    void SetParameterGroupControlType(SInt32 inGroupControlType) override;
    void SetUnitsString(const ImmutableString& inUnits) override;
    void LockRange() override;
    void SetUpperBound(const ZB::ParamValueBase& inUpperBound) override;
    void SetLowerBound(const ZB::ParamValueBase& inLowerBound) override;
    void ReplaceControl(ZB::ParamValuePtr inParamValue, bool inKeepValue) override;
    ZB::ParamValuePtr GetControl() const override;
    void SetArbitraryData(const IVideoFilterArbDataRef& inArbitraryData) override;
    void CollectIndexReferences(std::set<SInt32>& ioIndices) const override;
    void SetInverted(bool inInverted) override;
    SInt32 GetParameterID() const override;
    void SetParameterID(SInt32 inID) override;
    void SetName(const ImmutableString& inName, bool inNotify) override;
    // The object is filled in place, so the caller chooses its type. KeyframeBounds has no bound
    // members for points and BinaryData, so those kinds have none to read.
    void GetUpperBound(ZB::ParamValueBase& outUpperBound) const override;
    void GetLowerBound(ZB::ParamValueBase& outLowerBound) const override;
    void GetUpperUIBound(ZB::ParamValueBase& outUpperBound) const override;
    void GetLowerUIBound(ZB::ParamValueBase& outLowerBound) const override;
    // A declaration here hides the base functions of the same name. Without the using line above,
    // ComponentParamImpl<T>::GetValue could not be called on this class.
    void GetValue(ZB::ParamValueBase& outValue) const override;
    void SetValue(const ZB::ParamValueBase& inValue) override;
    void OnControlValueChanged() override;
    UTF16String GetValueString() const override;
    UTF16String GetUnitsString() const override;
    // Takes a bare value, with no position or modes; the overload above takes a whole keyframe.
    void SetStartValue(const ZB::ParamValueBase& inValue) override;
    void SetUpperUIBound(const ZB::ParamValueBase& inUpperBound) override;
    void SetLowerUIBound(const ZB::ParamValueBase& inLowerBound) override;
    void WriteAutomation(const ICompoundActionRef& ioActions, const TickTime& inStart, const TickTime& inEnd) override;
    void FlushAutomation(const TickTime& inStart, const TickTime& inEnd) override;
    // Neither SetName has a default argument, so the number of arguments alone decides between
    // this one and the one with inNotify.
    void SetName(const ImmutableString& inName) override;

protected:
    KeyframedParam(const char* inClassName, const char* inTypeText, bool inIsAudio = false);
    // inFullFormSince and inIsTrimmed match the last two arguments of
    // KeyframeSerializer<T>::Serialize.
    void SerializeFields(StoredPart& ioPart, UInt32 inOldest, UInt32 inFullFormSince, bool inIsTrimmed);
    // Written with this-> so that Notify is looked up once T is known, when the bases that depend
    // on T can be searched too.
    void SendParamChangedMessage() { this->Notify(ParamChangedMessage(IComponentParamRef(this))); }
    // Every edit of keyframes. inEdit changes the storage and answers whether it did; a locked parameter stays as it is
    template <class F> void Edit(const char* inLockName, bool inNotify, F inEdit);
    // True for both answers, so by default an edit that changed nothing is not told apart; a kind
    // that wants the difference overrides this.
    virtual bool IsAnnounced(bool /* inChanged */) const { return true; }

    // Apart from mBounds in the storage. For numbers it starts at the limits of T; for strings it
    // starts empty, which bounds nothing.
    KeyframeBounds<T> mUIBounds;
    // Null stands for a value, not for a missing control, so check before following the pointer
    // and take null as 0.
    ObjectPtr<ZB::ParamValue<T>> mControlValue; // null while it is 0
    ImmutableString mUnitsString;
    SInt32 mParameterID = kInvalidParameterID;
    bool mRangeLocked = false;
};
}
