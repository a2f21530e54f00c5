#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/Param/ComponentParamEditorImpl.h>
#include <Component/Param/ComponentParamImpl.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Component/Param/KeyframeSerializer.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>
#include <Zephyrbase/Control.h>

namespace CV {

/// A parameter of the model: a node with its edits, its control and its place in documents. Video, point, data, time
/// and audio parameters derive from it, and override what they have of their own; what only some of them can do is
/// refused or ignored here. Those with bounds also list ZB::IControl. Edits belong to the main thread.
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
    using typename ComponentParamImpl<T>::StoragePtr;
    using Interfaces = Ulvo::InterfaceList<KeyframedParam, ComponentParamImpl<T>, ComponentParamEditorImpl,
                                           IComponentParamPrivate, ISerializeable, NodeWithNoChildren>;
    using ComponentParamEditorImpl::CreateSetValueAction; // properties have one too
    using ComponentParamImpl<T>::GetValue;                // ZB::IControl has one too

    bool IsRangeLocked() const { return mRangeLocked; }

    /// Takes back all changes since Read answered this. That needs no memory.
    void PutBack(const StoragePtr& inStorage)
    {
        while (!this->Replace(this->Read(), inStorage)) { // a reader has just measured paths
        }
    }

    void SetName(const ImmutableString& inName) override { SetName(inName, /*inNotify=*/true); }

    void SetStartValue(const ZB::ParamValueBase& inValue) override;
    void SetUpperUIBound(const ZB::ParamValueBase& inUpperBound) override;
    void SetLowerUIBound(const ZB::ParamValueBase& inLowerBound) override;
    void WriteAutomation(const ICompoundActionRef&, const TickTime&, const TickTime&) override {}
    void FlushAutomation(const TickTime&, const TickTime&) override {}

    ZB::KeyframeVectorPtr GetKeyframeVector(const TickTime& inStart, const TickTime& inEnd) const override;
    void ReplaceKeyframes(const ZB::KeyframeVectorBase& inKeyframes) override;
    void SetTimeVarying(bool inTimeVarying, bool inNotify) override;
    void SetLocked(bool inLocked) override;
    void SetDiscontinuousInterpolate(bool inDiscontinuous) override;
    void SetStartValue(const ZB::KeyframeBase& inValue) override;
    void AddKeyframe(const ZB::KeyframeBase& inKeyframe, bool inNotify) override;
    void AddKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) override;
    void AddKeyframeRange(const ZB::KeyframeRangeBase& inRange) override;
    void RemoveKeyframe(const TickTime& inTime) override;
    void RemoveKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes) override;
    void RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime) override;
    void UpdateKeyframe(const ZB::KeyframeBase& inKeyframe) override;
    void MoveKeyframe(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime) override;
    void ShiftKeyframes(const TickTime& inFromTime, const TickTime& inOffset) override;
    void OffsetKeyframes(const TickTime& inOffset) override;
    void RefreshKeyframes(const TickTime& inStart, const TickTime& inEnd) override;
    IUndoableRef PrepareEdit(const ParamEdit& inEdit) override;
    void SetParameterControlType(SInt32 inControlType) override;
    void SetParameterGroupControlType(SInt32 inGroupControlType) override;
    void SetUnitsString(const ImmutableString& inUnits) override;
    void LockRange() override;
    void SetUpperBound(const ZB::ParamValueBase& inUpperBound) override;
    void SetLowerBound(const ZB::ParamValueBase& inLowerBound) override;
    void ReplaceControl(ZB::ParamValuePtr inParamValue, bool inKeepValue) override;
    ZB::ParamValuePtr GetControl() const override { return nullptr; }
    void SetArbitraryData(const IVideoFilterArbDataRef&) override {}
    void CollectIndexReferences(std::set<SInt32>&) const override {}
    void SetInverted(bool) override {}
    SInt32 GetParameterID() const override { return mParameterID; }
    void SetParameterID(SInt32 inID) override { mParameterID = inID; }
    void SetName(const ImmutableString& inName, bool inNotify) override;

    void GetUpperBound(ZB::ParamValueBase& outUpperBound) const override;
    void GetLowerBound(ZB::ParamValueBase& outLowerBound) const override;
    void GetUpperUIBound(ZB::ParamValueBase& outUpperBound) const override;
    void GetLowerUIBound(ZB::ParamValueBase& outLowerBound) const override;
    void GetValue(ZB::ParamValueBase& outValue) const override;
    void SetValue(const ZB::ParamValueBase& inValue) override;
    void OnControlValueChanged() override {}
    UTF16String GetValueString() const override;
    UTF16String GetUnitsString() const override;

protected:
    /// A copy on which an edit is tried out, and what the edit would have told.
    struct Draft {
        Draft(const KeyframedParam& inParam, const StoragePtr& inStorage);
        ~Draft() { mParam.mDraft = nullptr; }
        Draft(const Draft&) = delete;

        const IComponentParamRef mHeldParam;
        KeyframedParam& mParam = static_cast<KeyframedParam&>(*mHeldParam.operator->());
        bool mIsAnnounced = false;    // an edit would have sent a message
        bool mSetsStartValue = false; // an edit has set the start value, if only to what it was
    };

    explicit KeyframedParam(const char* inClassName, Medium inMedium = Medium::kVideo);

    /// Makes a new parameter a copy of another one. The two share their keyframes until one is edited.
    void CopyInit(const KeyframedParam& inSource);

    /// The stored fields of every kind but audio.
    void SerializeFields(StoredPart& ioPart, UInt32 inOldestVersion, const KeyframeTextFormat& inFormat);

    /// Reads or writes the keyframes of ioStorage. After reading it becomes the parameter's storage, so this comes
    /// after its other fields.
    void SerializeKeyframes(StoredPart& ioPart, const ObjectPtr<Storage>& ioStorage,
                            const KeyframeTextFormat& inFormat);

    /// A draft leaves the message to the step that is being prepared.
    virtual void SendParamChangedMessage();

    /// Every edit of keyframes, which a locked parameter ignores. inEdit answers whether it has changed something.
    template <class F>
    void Edit(bool inNotify, F inEdit, const char* inLockName = std::source_location::current().function_name());

    /// Whether an edit of keyframes or of the start value is worth a message.
    virtual bool IsAnnounced(bool inHasChanged) const { return true; }

    /// Called when the start value has been set, and when keyframes have given the value and no longer do. inIsMove: as
    /// if the user had moved the control there.
    virtual void OnStartValueSet(bool inIsMove) {}

    /// Called with each value that is stored without being limited. inName is what a report calls it.
    virtual void CheckValue(const T& inValue, const char* inName) const {}

    /// Makes a move of the control the start value, though nobody may have said that it is complete. Answers whether
    /// there was one.
    virtual bool StoreMove() { return false; }

    /// Whether the control's move belongs to an edit that sets this value, and whose undo goes back to before the move.
    virtual bool IsMoveTo(const T& inValue) const { return true; }

    /// The storage that the history knows.
    virtual StoragePtr GetOwnStorage() const { return this->Read(); }

    /// Makes the changes that lead from one storage to another, without a message.
    virtual void ChangeStorage(const StoragePtr& inFrom, const StoragePtr& inTo);

    /// Takes back all changes since GetOwnStorage and Read answered these. That needs no memory.
    virtual void PutBackStorage(const StoragePtr&, const StoragePtr& inPlayed) { PutBack(inPlayed); }

    static const T& GetValueOf(const ZB::KeyframeBase& inKeyframe) { return static_cast<const K&>(inKeyframe).mValue; }
    static T GetValueOf(const ZB::ParamValueBase& inValue)
    {
        return static_cast<const ZB::ParamValue<T>&>(inValue).GetValue();
    }
    static void PutValue(const T& inValue, ZB::ParamValueBase& outValue)
    {
        static_cast<ZB::ParamValue<T>&>(outValue).SetValue(inValue);
    }

    ImmutableString mUnitsString;
    bool mRangeLocked = false;

private:
    struct EditStep;

    /// Write, for edits that may leave the parameter without keyframes.
    template <class F>
    void WriteKeyframes(F inEdit, const char* inLockName = std::source_location::current().function_name());
    void StoreStartValue(const T& inValue);
    void InsertKeyframes(const std::vector<K>& inKeyframes, const K* inStartKeyframe,
                         const char* inLockName = std::source_location::current().function_name());
    void AssertTimeVarying() const;

    SInt32 mParameterID = kInvalidParameterID;
    KeyframeBounds<T> mUIBounds;
    Draft* mDraft = nullptr; // the one whose copy this is
};

#define CV_DECLARE(T) extern template class KeyframedParam<T>;
CV_FOR_EACH_PARAM_TYPE(CV_DECLARE)
#undef CV_DECLARE

}
