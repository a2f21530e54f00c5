/*
 * Carries out the edits of a parameter whose state sits in a shared storage that is replaced, not
 * altered. A direct edit checks its arguments, changes the storage through Write, and then reports
 * a start value that took effect and sends the message. For an undoable edit, PrepareEdit runs the
 * same methods on a draft clone, which only notes what it would have reported, and records the
 * storages before and after in an EditStep. That step later switches the real parameter between
 * the two. Units, the range lock, the ID and the UI bounds live in the object itself, so undo
 * steps do not cover them.
 */
#include <Component/Param/KeyframedParam.h>
#include <Core/Action.h>
#include <Core/Transaction.h>

namespace CV {

/// The undo step of every edit: two storages, which share all blocks of keyframes that the edit left alone.
template <class T> struct KeyframedParam<T>::EditStep {
    // Keeps the parameter alive as long as the step exists; mParam refers to the same object by
    // its own class.
    IComponentParamRef mHeldParam;
    KeyframedParam& mParam;
    StoragePtr mBefore, mAfter;
    bool mIsAnnounced;
    bool mSetsStartValue;
    bool mWasDone = false;
    StoragePtr mFormerlyPlayed = {}; // before the latest change

    // The first call counts as the edit itself, each later one as a redo.
    void Do() { Change(mBefore, mAfter, mIsAnnounced, /*inIsFirst=*/!std::exchange(mWasDone, true)); }
    void Undo()
    {
        // Undo is also announced when it flips time variation, even if the edit was silent, as
        // switching it on for a point is.
        const bool isAnnounced = mIsAnnounced || mBefore->mIsTimeVarying != mAfter->mIsTimeVarying;
        Change(mAfter, mBefore, isAnnounced, /*inIsFirst=*/false);
    }

    // The storages come by reference because both are brought up to date here. Undo passes them
    // the other way round.
    void Change(StoragePtr& ioFrom, StoragePtr& ioTo, bool inNotify, bool inIsFirst)
    {
        // A move of the start value that is still waiting gets its own undo step before this
        // change overwrites it. For the first Do, PrepareEdit has already seen to that.
        if (!inIsFirst && !Transaction::IsTakingBack()) mParam.StoreMove(); // or it would be lost
        // The message waits in the executor's pool. It goes first because it may throw, and cannot be taken back.
        if (inNotify) mParam.SendParamChangedMessage();
        // Has to be read before the storage changes, for the comparison at the end.
        const bool wasKeyframed = mParam.Read()->IsKeyframed();
        // Remembers what is in place now and fetches what was in place before the previous change,
        // which is what a transaction taking back needs.
        const StoragePtr formerlyPlayed = std::exchange(mFormerlyPlayed, mParam.Read());
        if (formerlyPlayed && Transaction::IsTakingBack()) {
            // A renderer may have measured paths since, and there may be no memory to change a copy.
            mParam.PutBackStorage(ioTo, formerlyPlayed);
        } else {
            // Fetched before the change, because afterwards the parameter no longer holds it.
            StoragePtr former = mParam.GetOwnStorage();
            mParam.ChangeStorage(ioFrom, ioTo);
            // Others may have changed it since the edit.
            ioFrom = std::move(former);
            // With both ends refreshed, the opposite change can again be a plain swap in
            // ChangeStorage, unless somebody edits in between.
            ioTo = mParam.GetOwnStorage();
        }
        // Once the last keyframe is gone, or time variation is off, values come from the start
        // value, so it has to be reported as if it had been set.
        const bool losesKeyframes = wasKeyframed && !mParam.Read()->IsKeyframed();
        if (mSetsStartValue || losesKeyframes) mParam.OnStartValueSet(/*inIsMove=*/inIsFirst && mSetsStartValue);
    }
};

template <class T>
KeyframedParam<T>::KeyframedParam(const char* inClassName, Medium inMedium)
    : ComponentParamEditorImpl(K::kType, inMedium), NodeWithNoChildren(inClassName)
{
}

template <class T> void KeyframedParam<T>::CopyInit(const KeyframedParam& inSource)
{
    // A published storage does not change, so the clone can share it until one of the two is
    // edited. Fields outside the storage are copied one by one below; a new one must be added
    // there, or clones and drafts lose it.
    this->ShareStorage(inSource);
    PropertiesImpl::CopyInit(inSource);
    mUnitsString = inSource.mUnitsString;
    mRangeLocked = inSource.mRangeLocked;
    mParameterID = inSource.mParameterID;
    mUIBounds = inSource.mUIBounds;
}

template <class T> void KeyframedParam<T>::SendParamChangedMessage()
{
    // In a draft the message is merely noted. The step sends it from the real parameter when it is
    // done.
    if (mDraft) mDraft->mIsAnnounced = true;
    else Notify(ParamChangedMessage(IComponentParamRef(this)));
}

template <class T>
KeyframedParam<T>::Draft::Draft(const KeyframedParam& inParam, const StoragePtr& inStorage)
    : mHeldParam(inParam.Clone())
{
    // Makes the draft start from exactly the storage that PrepareEdit records as the one before,
    // whatever the clone took over.
    mParam.Replace(mParam.Read(), inStorage);
    // From here on the clone notes messages and start values in this draft instead of reporting
    // them.
    mParam.mDraft = this;
}

template <class T> IUndoableRef KeyframedParam<T>::PrepareEdit(const ParamEdit& inEdit)
{
    const StoragePtr before = GetOwnStorage();
    Draft draft(*this, before);
    inEdit(IComponentParamPrivateRef(draft.mHeldParam));
    const StoragePtr after = draft.mParam.Read();
    // Setting the value it already had counts too, through the draft's flag; the comparison finds
    // start values that were changed in another way, as by a range with an earlier start.
    const bool setsStartValue = draft.mSetsStartValue || before->mStartKeyframe.mValue != after->mStartKeyframe.mValue;
    // An edit that sets the value takes the move there into its undo. To any other, that is complete.
    const bool takesMove = setsStartValue && IsMoveTo(after->mStartKeyframe.mValue);
    // Storing a waiting move makes the prepared step out of date, so it is prepared again from the
    // new state. inEdit can therefore run more than once, each time on a fresh draft, and must not
    // rely on running just once.
    if (!takesMove && StoreMove()) return PrepareEdit(inEdit);
    return Undoable<EditStep>::Create(
        {IComponentParamRef(this), *this, before, after, draft.mIsAnnounced, setsStartValue});
}

template <class T> void KeyframedParam<T>::ChangeStorage(const StoragePtr& inFrom, const StoragePtr& inTo)
{
    // The swap succeeds while inFrom is still in place. Otherwise only the differences between the
    // two are applied to the current storage, so what others changed elsewhere in it survives.
    if (inFrom == inTo || this->Replace(inFrom, inTo)) return;
    this->Write([&](Storage& ioStorage) { ioStorage.Change(*inFrom, *inTo); });
}

template <class T> template <class F> void KeyframedParam<T>::WriteKeyframes(F inEdit, const char* inLockName)
{
    const bool wasKeyframed = this->Read()->IsKeyframed();
    this->Write(inEdit, inLockName);
    // Losing the keyframes brings the start value into effect. A draft leaves this out, since the
    // step makes the same comparison when it runs.
    if (wasKeyframed && !this->Read()->IsKeyframed() && !mDraft) OnStartValueSet(/*inIsMove=*/false);
}

// The common path of keyframe edits. inEdit returns whether it changed something; that decides
// about the new timestamp of an audio parameter and goes into IsAnnounced. On a locked parameter
// the edit is dropped silently.
template <class T> template <class F> void KeyframedParam<T>::Edit(bool inNotify, F inEdit, const char* inLockName)
{
    if (this->IsLocked()) return;
    bool isAnnounced = false;
    const auto edit = [&](Storage& ioStorage) {
        const bool hasChanged = inEdit(ioStorage);
        isAnnounced = IsAnnounced(hasChanged);
        if (hasChanged && IsAudio()) ioStorage.mTimestamp = ClockTicks();
    };
    WriteKeyframes(edit, inLockName);
    // Sent after the new storage is in place, so that listeners read the new state.
    if (isAnnounced && inNotify) SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::AssertTimeVarying() const
{
    // Both flags are read from one storage, so they belong together. A locked parameter is exempt
    // because Edit ignores the edit anyway.
    const StoragePtr keyframeStorage = this->Read();
    if (!keyframeStorage->mIsLocked)
        QELCORE_ASSERT(keyframeStorage->mIsTimeVarying == true, "The keyframes of a fixed value are being edited.");
}

template <class T>
ZB::KeyframeVectorPtr KeyframedParam<T>::GetKeyframeVector(const TickTime& inStart, const TickTime& inEnd) const
{
    auto vector = std::make_shared<ZB::KeyframeVector<K>>();
    vector->mKeyframes = this->Read()->mKeyframes.Copy(inStart, inEnd);
    return vector;
}

template <class T> void KeyframedParam<T>::ReplaceKeyframes(const ZB::KeyframeVectorBase& inKeyframes)
{
    CheckCoreType(inKeyframes.GetParamType(), "inKeyframeVector.GetParamType()");
    // Erasing and adding are two separate edits, so the state between them can be seen from
    // outside and each may send its own message. With a fixed value nothing is erased.
    Edit(/*inNotify=*/true, [](Storage& ioStorage) {
        return ioStorage.mIsTimeVarying && ioStorage.mKeyframes.erase(kTime_Min, kTime_Max);
    });
    AddKeyframeVector(inKeyframes);
}

template <class T> void KeyframedParam<T>::SetTimeVarying(bool inTimeVarying, bool inNotify)
{
    if (this->IsLocked()) return;
    // Switching off discards the keyframes, and switching on again does not bring them back. This
    // goes past Edit, so an audio parameter keeps its timestamp.
    WriteKeyframes([&](Storage& ioStorage) {
        ioStorage.mIsTimeVarying = inTimeVarying;
        if (!inTimeVarying) ioStorage.mKeyframes.clear();
    });
    // Switching on is silent for points and arbitrary data; switching off is announced for every
    // type if inNotify allows it.
    const bool announcesSwitchingOn = !kIsPoint<T> && !this->IsArbitraryDataType();
    if (inNotify && (announcesSwitchingOn || !inTimeVarying)) SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::SetLocked(bool inLocked)
{
    // Written directly, because Edit returns early on a locked parameter and the lock could then
    // not be released.
    this->Write([&](Storage& ioStorage) { ioStorage.mIsLocked = inLocked; });
    SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::SetDiscontinuousInterpolate(bool inDiscontinuous)
{
    this->Write([&](Storage& ioStorage) { ioStorage.mDiscontinuousInterpolate = inDiscontinuous; });
}

template <class T> void KeyframedParam<T>::SetStartValue(const ZB::KeyframeBase& inValue)
{
    CheckType(inValue.GetType(), "inValue.GetType()");
    StoreStartValue(GetValueOf(inValue));
}

template <class T> void KeyframedParam<T>::SetStartValue(const ZB::ParamValueBase& inValue)
{
    CheckType(inValue.GetType(), "inValue.GetType()");
    StoreStartValue(GetValueOf(inValue));
}

template <class T> void KeyframedParam<T>::StoreStartValue(const T& inValue)
{
    if (this->IsLocked()) return;
    // Clamped inside the write, so the bounds are those of the very storage that receives the
    // value.
    this->Write([&](Storage& ioStorage) { ioStorage.mStartKeyframe.mValue = ioStorage.mBounds.Clamp(inValue); });
    // Outside a draft the value is reported as a move, which StoreMove can turn into an undo step
    // later. In a draft the flag goes into the step, which reports the move when it is first done.
    if (mDraft) mDraft->mSetsStartValue = true;
    else OnStartValueSet(/*inIsMove=*/true);
    if (IsAnnounced(/*inHasChanged=*/true)) SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::AddKeyframe(const ZB::KeyframeBase& inKeyframe, bool inNotify)
{
    CheckType(inKeyframe.GetType(), "inKeyframe.GetType()");
    CheckValue(GetValueOf(inKeyframe), "typedKeyframe.GetValue()");
    Edit(inNotify, [&](Storage& ioStorage) {
        ioStorage.AddKeyframe(static_cast<const K&>(inKeyframe));
        return true;
    });
}

template <class T> void KeyframedParam<T>::AddKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes)
{
    CheckCoreType(inKeyframes.GetParamType(), "inKeyframeVector.GetParamType()");
    const auto& vector = static_cast<const ZB::KeyframeVector<K>&>(inKeyframes);
    InsertKeyframes(vector.mKeyframes, nullptr);
}

template <class T> void KeyframedParam<T>::AddKeyframeRange(const ZB::KeyframeRangeBase& inRange)
{
    CheckCoreType(inRange.GetParamType(), "inKeyframeRange.GetParamType()");
    const auto& range = static_cast<const ZB::KeyframeRange<T, K>&>(inRange);
    // Without keyframes the range's start value is not taken over either.
    if (range.mKeyframes.empty()) return;
    const K start(range.mStartTime, range.mStartValue);
    InsertKeyframes(range.mKeyframes, &start);
}

template <class T>
void KeyframedParam<T>::InsertKeyframes(const std::vector<K>& inKeyframes, const K* inStartKeyframe,
                                        const char* inLockName)
{
    AssertTimeVarying();
    // All values are checked before the write begins, so a bad one cannot leave half of the
    // keyframes inserted.
    for (const K& keyframe : inKeyframes) CheckValue(keyframe.mValue, "kfIter->GetValue()");
    const auto insert = [&](Storage& ioStorage) {
        for (const K& keyframe : inKeyframes) ioStorage.mKeyframes.insert(keyframe);
        // Only an earlier start replaces the present one. With the present start at 100, a range
        // starting at 40 brings its time and value, one starting at 200 brings neither. Modes and
        // eases of the start keyframe stay.
        if (inStartKeyframe && inStartKeyframe->mPosition < ioStorage.mStartKeyframe.mPosition) {
            ioStorage.mStartKeyframe.mPosition = inStartKeyframe->mPosition;
            ioStorage.mStartKeyframe.mValue = inStartKeyframe->mValue;
        }
        return true;
    };
    Edit(/*inNotify=*/true, insert, inLockName);
}

template <class T> void KeyframedParam<T>::RemoveKeyframe(const TickTime& inTime)
{
    AssertTimeVarying();
    if (!this->IsLocked() && !this->KeyframeExists(inTime))
        QELCORE_ASSERT(false, "Attempt to remove a keyframe that doesn't exist. This is an ignorable assert.\r\n");
    // Snap lets a time slightly beside a keyframe still remove it. If nothing is erased, the edit
    // counts as no change.
    Edit(/*inNotify=*/true, [&](Storage& ioStorage) { return ioStorage.mKeyframes.erase(ioStorage.Snap(inTime)); });
}

template <class T> void KeyframedParam<T>::RemoveKeyframeVector(const ZB::KeyframeVectorBase& inKeyframes)
{
    CheckCoreType(inKeyframes.GetParamType(), "inKeyframeVector.GetParamType()");
    AssertTimeVarying();
    Edit(/*inNotify=*/true, [&](Storage& ioStorage) {
        // These times are used as they are, without Snap, and the edit counts as a change whatever
        // was erased.
        for (const K& keyframe : static_cast<const ZB::KeyframeVector<K>&>(inKeyframes).mKeyframes)
            ioStorage.mKeyframes.erase(keyframe.mPosition);
        return true;
    });
}

template <class T> void KeyframedParam<T>::RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime)
{
    // An empty or reversed range is refused, even for a locked parameter, since the check comes
    // before Edit.
    QELCORE_REQUIRE(inEndTime > inStartTime);
    Edit(/*inNotify=*/true, [&](Storage& ioStorage) {
        return ioStorage.mIsTimeVarying && ioStorage.mKeyframes.erase(inStartTime, inEndTime);
    });
}

template <class T> void KeyframedParam<T>::UpdateKeyframe(const ZB::KeyframeBase& inKeyframe)
{
    CheckType(inKeyframe.GetType(), "inKeyframe.GetType()");
    Edit(/*inNotify=*/true, [&](Storage& ioStorage) {
        ioStorage.UpdateKeyframe(static_cast<const K&>(inKeyframe));
        return true;
    });
}

template <class T> void KeyframedParam<T>::MoveKeyframe(const ZB::KeyframeBase& inKeyframe, const TickTime& inNewTime)
{
    CheckType(inKeyframe.GetType(), "inKeyframe.GetType()");
    AssertTimeVarying();
    CheckValue(GetValueOf(inKeyframe), "tempKeyframe.GetValue()");
    Edit(/*inNotify=*/true, [&](Storage& ioStorage) {
        ioStorage.MoveKeyframe(static_cast<const K&>(inKeyframe), inNewTime);
        return true;
    });
}

template <class T> void KeyframedParam<T>::ShiftKeyframes(const TickTime& inFromTime, const TickTime& inOffset)
{
    const StoragePtr storage = this->Read();
    // Keyframes are in order of time, so the last one tells whether any is affected. With the last
    // at 50, a shift from 60 ends here without a message or a new timestamp; with the last at 60
    // it goes on.
    if (storage->mKeyframes.empty() || storage->mKeyframes.back().mPosition < inFromTime) return;
    Edit(/*inNotify=*/true, [&](Storage& ioStorage) {
        ioStorage.ShiftKeyframes(inFromTime, inOffset);
        return true;
    });
}

template <class T> void KeyframedParam<T>::OffsetKeyframes(const TickTime& inOffset)
{
    // Goes past Edit, so locked parameters are offset too, and an audio parameter keeps its
    // timestamp.
    this->Write([&](Storage& ioStorage) { ioStorage.OffsetKeyframes(inOffset); });
    if (!IsAudio() || !this->Read()->mKeyframes.empty()) SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::RefreshKeyframes(const TickTime& inStart, const TickTime& inEnd)
{
    bool hasChanged = false;
    // Edit is kept quiet because it leaves the decision to IsAnnounced even when nothing changed.
    // Here a message needs a real change as well; on a locked parameter hasChanged stays false.
    Edit(/*inNotify=*/false,
         [&](Storage& ioStorage) { return hasChanged = ioStorage.RefreshKeyframes(inStart, inEnd); });
    if (hasChanged && IsAnnounced(hasChanged)) SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::SetParameterControlType(SInt32 inControlType)
{
    this->Write([&](Storage& ioStorage) { ioStorage.mParameterControlType = inControlType; });
}

template <class T> void KeyframedParam<T>::SetParameterGroupControlType(SInt32 inGroupControlType)
{
    this->Write([&](Storage& ioStorage) { ioStorage.mParameterGroupControlType = inGroupControlType; });
}

template <class T> void KeyframedParam<T>::SetName(const ImmutableString& inName, bool inNotify)
{
    if (inName == this->GetImmutableName()) return;
    ComponentParamImpl<T>::SetName(inName);
    if (inNotify) SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::SetUnitsString(const ImmutableString& inUnits)
{
    if (inUnits == mUnitsString) return;
    mUnitsString = inUnits;
    SendParamChangedMessage();
}

template <class T> void KeyframedParam<T>::ReplaceControl(ZB::ParamValuePtr, bool)
{
    QELCORE_ASSERT(false, "ReplaceControl: only audio parameters have a control of their own.");
}

template <class T> void KeyframedParam<T>::LockRange()
{
    if constexpr (kHasBounds<T>) mRangeLocked = true;
    else QELCORE_ASSERT(false, "LockRange: this kind of parameter has no bounds.");
}

template <class T> void KeyframedParam<T>::SetUpperBound(const ZB::ParamValueBase& inUpperBound)
{
    if constexpr (kHasBounds<T>) {
        CheckCoreType(inUpperBound.GetType(), "inUpperBound.GetType()");
        const T bound = GetValueOf(inUpperBound);
        this->Write([&](Storage& ioStorage) {
            // A bound below the lower one is raised to it: with a lower bound of 10, setting 4
            // gives 10. Values already stored are not clamped again here.
            ioStorage.mBounds.mUpperBound = std::max(bound, ioStorage.mBounds.mLowerBound);
        });
    } else QELCORE_ASSERT(false, "SetUpperBound: this kind of parameter has no bounds.");
}

template <class T> void KeyframedParam<T>::SetLowerBound(const ZB::ParamValueBase& inLowerBound)
{
    if constexpr (kHasBounds<T>) {
        CheckCoreType(inLowerBound.GetType(), "inLowerBound.GetType()");
        const T bound = GetValueOf(inLowerBound);
        this->Write([&](Storage& ioStorage) {
            // The mirror case: with an upper bound of 10, setting 15 gives 10.
            ioStorage.mBounds.mLowerBound = std::min(bound, ioStorage.mBounds.mUpperBound);
        });
    } else QELCORE_ASSERT(false, "SetLowerBound: this kind of parameter has no bounds.");
}

template <class T> void KeyframedParam<T>::SetUpperUIBound(const ZB::ParamValueBase& inUpperBound)
{
    if constexpr (kHasBounds<T>) {
        CheckType(inUpperBound.GetType(), "inUpperBound.GetType()");
        // Held against the lower UI bound alone, not against the real bounds, and set without a
        // message.
        mUIBounds.mUpperBound = std::max(GetValueOf(inUpperBound), mUIBounds.mLowerBound);
    } else QELCORE_ASSERT(false, "SetUpperUIBound: this kind of parameter has no bounds.");
}

template <class T> void KeyframedParam<T>::SetLowerUIBound(const ZB::ParamValueBase& inLowerBound)
{
    if constexpr (kHasBounds<T>) {
        CheckType(inLowerBound.GetType(), "inLowerBound.GetType()");
        mUIBounds.mLowerBound = std::min(GetValueOf(inLowerBound), mUIBounds.mUpperBound);
    } else QELCORE_ASSERT(false, "SetLowerUIBound: this kind of parameter has no bounds.");
}

template <class T> void KeyframedParam<T>::GetUpperBound(ZB::ParamValueBase& outUpperBound) const
{
    CheckCoreType(outUpperBound.GetType(), "outUpperBound.GetType()");
    // For types without bounds the caller's value is left as it was.
    if constexpr (kHasBounds<T>) PutValue(this->Read()->mBounds.mUpperBound, outUpperBound);
}

template <class T> void KeyframedParam<T>::GetLowerBound(ZB::ParamValueBase& outLowerBound) const
{
    CheckCoreType(outLowerBound.GetType(), "outLowerBound.GetType()");
    if constexpr (kHasBounds<T>) PutValue(this->Read()->mBounds.mLowerBound, outLowerBound);
}

template <class T> void KeyframedParam<T>::GetUpperUIBound(ZB::ParamValueBase& outUpperBound) const
{
    CheckType(outUpperBound.GetType(), "outUpperBound.GetType()");
    if constexpr (kHasBounds<T>) PutValue(mUIBounds.mUpperBound, outUpperBound);
}

template <class T> void KeyframedParam<T>::GetLowerUIBound(ZB::ParamValueBase& outLowerBound) const
{
    CheckType(outLowerBound.GetType(), "outLowerBound.GetType()");
    if constexpr (kHasBounds<T>) PutValue(mUIBounds.mLowerBound, outLowerBound);
}

template <class T> void KeyframedParam<T>::GetValue(ZB::ParamValueBase& outValue) const
{
    CheckCoreType(outValue.GetType(), "outValue.GetType()");
    PutValue(this->Read()->mCurrentValue, outValue);
}

template <class T> void KeyframedParam<T>::SetValue(const ZB::ParamValueBase& inValue)
{
    CheckCoreType(inValue.GetType(), "inValue.GetType()");
    const T value = GetValueOf(inValue);
    // Sets the control's current value, which is separate from the start value and the keyframes.
    // It ignores the lock and sends no message.
    this->Write([&](Storage& ioStorage) { ioStorage.mCurrentValue = ioStorage.mBounds.Clamp(value); });
}

template <class T> UTF16String KeyframedParam<T>::GetValueString() const
{
    return ZB::ParamValue<T>(this->Read()->mCurrentValue).ToString();
}

template <class T> UTF16String KeyframedParam<T>::GetUnitsString() const { return Ulvo::MakeString(mUnitsString); }

template <class T>
void KeyframedParam<T>::SerializeFields(StoredPart& ioPart, UInt32 inOldestVersion, const KeyframeTextFormat& inFormat)
{
    const char* const className = GetStoredClass().mName;
    ioPart.RequireVersion(inOldestVersion, className);

    // Data was once a flag of the other kinds, in a form that cannot be read any more.
    constexpr UInt32 kDataHasItsClassSince = 5;
    bool isData = false;
    // Older parts carry the flag, so it has to be read even when it is false. If it is set, the
    // next line demands a version that such a part does not have.
    if (kHasBounds<T> && ioPart.GetVersion() < kDataHasItsClassSince) ioPart.Value("IsArbitraryDataType", isData);
    if (isData) ioPart.RequireVersion(kDataHasItsClassSince, className);

    // Reads and writes go through a copy, since the published storage must not change. When
    // reading, the copy is filled here and published by SerializeKeyframes; when writing, it is
    // dropped afterwards.
    const auto storage = std::make_shared<Storage>(*this->Read());
    ioPart.Value("Name", storage->mName);
    ioPart.Value("IsTimeVarying", storage->mIsTimeVarying);
    ioPart.Value("IsLocked", storage->mIsLocked);
    ioPart.Value("DiscontinuousInterpolate", storage->mDiscontinuousInterpolate);
    ioPart.Value("ParameterControlType", storage->mParameterControlType);
    ioPart.Value("CurrentValue", storage->mCurrentValue);
    if constexpr (kHasBounds<T>) {
        ioPart.Value("LowerBound", storage->mBounds.mLowerBound);
        ioPart.Value("UpperBound", storage->mBounds.mUpperBound);
        ioPart.Value("RangeLocked", mRangeLocked);
    }
    // Has to follow the fields above, because on reading it publishes the storage, which must be
    // complete by then.
    SerializeKeyframes(ioPart, storage, inFormat);
    Node::Serialize(ioPart);
    ioPart.Value("UnitsString", mUnitsString);
    ioPart.Value("ParameterID", mParameterID);
}

template <class T>
void KeyframedParam<T>::SerializeKeyframes(StoredPart& ioPart, const ObjectPtr<Storage>& ioStorage,
                                           const KeyframeTextFormat& inFormat)
{
    if (ioPart.IsWriting()) return KeyframeSerializer<T>::SerializeOut(ioPart, *ioStorage, inFormat);
    KeyframeSerializer<T>::SerializeIn(ioPart, *ioStorage, inFormat);
    // KeyframeBounds::Clamp lets through what is not a number, so such a value is replaced here.
    if (IsNotANumber(ioStorage->mCurrentValue)) ioStorage->mCurrentValue = T();
    if constexpr (std::is_floating_point_v<T>) {
        KeyframeBounds<T>& bounds = ioStorage->mBounds;
        // An infinite or undefined bound falls back to the widest finite one, as in a new
        // parameter.
        if (!std::isfinite(bounds.mLowerBound)) bounds.mLowerBound = Ulvo::Limits<T>::Min();
        if (!std::isfinite(bounds.mUpperBound)) bounds.mUpperBound = Ulvo::Limits<T>::Max();
    }
    // Published as the last step, so nobody reads a storage that is half filled.
    this->Replace(this->Read(), ioStorage);
}

#define CV_INSTANTIATE(T) template class KeyframedParam<T>;
// The member templates are defined in this source file, so each parameter type has to be
// instantiated here for other sources to link against it.
CV_FOR_EACH_PARAM_TYPE(CV_INSTANTIATE)
#undef CV_INSTANTIATE

}
