/*
 * Implements the float and bool parameters of audio effects, where a live control, stored
 * keyframes and recorded automation meet. In a render pass each block's time goes to an
 * AutomationRecorder, whose answer is put into the control, and the control's value is what is
 * played. Recorded passes are flushed into the played keyframes, while the session remembers the
 * parameter's own; WriteAutomation then turns them into an undoable action. mCriticalSection
 * guards flushing and is taken before mPointerLock. The session and recorder pointers change under
 * both locks, so holding either is enough to read them.
 */
#include "AudioComponentParam.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Component/Param/CreateComponentParam.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Core/UnannouncedSound.h>
#include <Utils/HostEffect.h>
#include <Utils/WholeStep.h>

namespace CV {
namespace {

// Used by BeginRenderPass when the preference for the automatch time has no value.
constexpr float kDefaultAutomatchSeconds = 1;

/// Counts up for as long as it exists.
class ScopedCount {
public:
    // Counts may nest, so zero means that no store and no message is under way. The destructor
    // also runs when an exception passes through, which keeps the depth balanced.
    explicit ScopedCount(std::atomic<SInt32>& ioCount) : mCount(ioCount) { ++mCount; }
    ~ScopedCount() { --mCount; }
    ScopedCount(const ScopedCount&) = delete;

private:
    std::atomic<SInt32>& mCount;
};

// Modes beyond kAutomationMode_Write count as off too, so an unknown number from outside can't
// start a recording.
bool IsOff(SInt32 inMode) { return inMode <= kAutomationMode_Off || inMode > kAutomationMode_Write; }

// The order of the tests matters: off stays off even when read-only, while latch, touch and write
// are reduced to read. Any other mode that is not off also ends as read.
AutomationRecorder::Mode GetRecorderMode(SInt32 inMode, bool inReadOnly)
{
    if (IsOff(inMode)) return AutomationRecorder::kMode_Off;
    if (inReadOnly) return AutomationRecorder::kMode_Read;
    switch (inMode) {
    case kAutomationMode_Latch: return AutomationRecorder::kMode_Latch;
    case kAutomationMode_Touch: return AutomationRecorder::kMode_Touch;
    case kAutomationMode_Write: return AutomationRecorder::kMode_Write;
    }
    return AutomationRecorder::kMode_Read;
}

/// What a renderer that must not record plays: the keyframes, or with automation off the level that the control had when
/// the pass began.
template <class T> class AudioParamRenderCopy final : public AudioComponentParam<T> {
public:
    using typename AudioComponentParam<T>::K;

    bool IsEmpty() const override { return AudioComponentParam<T>::IsEmpty() && !mLevel; }
    // Makes neither session nor recorder, and so takes no notice of the arguments. The level is
    // fixed here, so later turns of the control aren't heard during the pass.
    void BeginRenderPass(UInt32, FrameRate, bool) override { mLevel = this->GetControlValue(); }
    void EndRenderPass() override {}
    // The keyframes are evaluated in every mode, which also fills in the position; with automation
    // off just the value is replaced. If no pass has begun there is no level yet, and the
    // control's present value is used.
    void GetRenderKeyframe(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                           ZB::KeyframeBase* outKeyframe) override
    {
        this->GetValue(inTime, ioCache, outKeyframe);
        if (IsOff(this->GetAutomationMode()))
            static_cast<K&>(*outKeyframe).mValue = mLevel.value_or(this->GetControlValue());
    }

private:
    // Stays set after the pass, since EndRenderPass does nothing. From the first pass on, IsEmpty
    // is therefore false.
    std::optional<T> mLevel;
};

}

template <class T>
AudioComponentParam<T>::AudioComponentParam()
    : KeyframedParam<T>("AudioComponentParam", ComponentParamEditorImpl::Medium::kAudio)
{
    // The timestamp is part of the hash once there are keyframes, so it must not start as the same
    // number for every parameter.
    this->Write([](Storage& ioStorage) { ioStorage.mTimestamp = ClockTicks(); });
}

// The control must already be in place, since its value becomes the start value.
template <class T>
void AudioComponentParam<T>::Init(const ImmutableString& inName, const ImmutableString& inUnits,
                                  const ZB::ParamValueBase& inLowerBound, const ZB::ParamValueBase& inUpperBound,
                                  SInt32 inControlType)
{
    this->SetUpperUIBound(inUpperBound);
    this->SetLowerUIBound(inLowerBound);
    this->mUnitsString = inUnits;
    const T lowerBound = this->GetValueOf(inLowerBound), upperBound = this->GetValueOf(inUpperBound);
    const T startValue = GetControlValue();
    this->Write([&](Storage& ioStorage) {
        ioStorage.mName = inName;
        // The lower bound can't end up above the upper one: 0 and 1 stay as they are, while 3 and
        // 1 become 1 and 1.
        ioStorage.mBounds = {std::min(lowerBound, upperBound), upperBound};
        ioStorage.mParameterControlType = inControlType;
        ioStorage.mStartKeyframe.mValue = startValue;
    });
}

template <class T> void AudioComponentParam<T>::CopyInit(const AudioComponentParam& inSource)
{
    KeyframedParam<T>::CopyInit(inSource);
    // The control is cloned, so that turning one parameter leaves the other alone. The session
    // isn't copied: a copy starts outside any pass, even if its source is being rendered.
    mControlValue = std::static_pointer_cast<Control>(inSource.GetTypedControl()->Clone());
    mAutomationMode = inSource.mAutomationMode.load();
    mIsInverted = inSource.mIsInverted;
    const Ulvo::CriticalSectionLock lock(inSource.mCriticalSection); // a renderer copies it beside a flush
    mWriteOptions = inSource.mWriteOptions;
}

template <class T> bool AudioComponentParam<T>::IsEmpty() const
{
    return KeyframedParam<T>::IsEmpty() && !GetSession();
}

// Evaluates the storage it is given and not the current one, so that a caller can take several
// answers from one state while others replace it.
template <class T>
T AudioComponentParam<T>::GetValueIn(const Storage& inStorage, const TickTime& inTime,
                                     ZB::KeyframeCacheBase* ioCache) const
{
    K keyframe;
    this->Evaluate(inStorage, inTime, this->GetTypedCache(ioCache), keyframe);
    return keyframe.mValue;
}

template <class T>
void AudioComponentParam<T>::GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                                      ZB::KeyframeBase* outKeyframe) const
{
    this->RequireKeyframe(outKeyframe);
    static_cast<K&>(*outKeyframe).mValue = GetValueIn(*this->Read(), inTime, ioCache);
    outKeyframe->mPosition = inTime;
}

template <class T> void AudioComponentParam<T>::MakeLeadingKeyframe(K& ioKeyframe, const T& inStartValue) const
{
    KeyframedParam<T>::MakeLeadingKeyframe(ioKeyframe, inStartValue);
    if constexpr (std::is_same_v<T, bool>) ioKeyframe.mValue = inStartValue; // the first keyframe is the first change
}

template <class T>
double AudioComponentParam<T>::InterpolateVelocity(const Storage& inStorage, const TickTime& inTime) const
{
    // Keyframes may be present although the parameter doesn't vary with time; its velocity is then
    // zero all the same.
    return inStorage.mIsTimeVarying ? KeyframedParam<T>::InterpolateVelocity(inStorage, inTime) : 0;
}

template <class T> std::string AudioComponentParam<T>::AsUTF8String() const
{
    QELCORE_ASSERT(false, "AsUTF8String: an audio parameter has no text.");
    return {};
}

template <class T> void AudioComponentParam<T>::SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo)
{
    this->Write([&](Storage& ioStorage) {
        ioStorage.mStartKeyframe.mPosition = inInfo.mStartPosition;
        for (const auto& [time, data] : inInfo.mKeyframes) ioStorage.mKeyframes.insert(K(time));
        // These keyframes go straight into the storage, so the timestamp is renewed here;
        // AppendHashData relies on it to tell one set of keyframes from another.
        ioStorage.mTimestamp = ClockTicks();
    });
    NoteUnannouncedSound();
}

template <class T> auto AudioComponentParam<T>::GetTypedControl() const -> ObjectPtr<Control>
{
    // The lock covers only the copying of the pointer. The caller's own reference keeps the
    // control alive if ReplaceControl swaps it out meanwhile.
    const std::lock_guard lock(mPointerLock);
    return mControlValue;
}

template <class T> void AudioComponentParam<T>::ReplaceControl(ZB::ParamValuePtr inParamValue, bool inKeepValue)
{
    QELCORE_REQUIRE(inParamValue != NULL);
    this->CheckType(inParamValue->GetType(), "inParamValue->GetType()");
    auto control = std::static_pointer_cast<Control>(std::move(inParamValue));
    // The new control gets the old value before anyone can see it. This also has to happen before
    // the lock below, which reading the present control takes as well.
    if (inKeepValue) control->SetValue(GetControlValue());
    const std::lock_guard lock(mPointerLock);
    // After the swap the local variable holds the old control. It was declared before the lock, so
    // it is released after the lock is free, and its destructor can't run under it.
    mControlValue.swap(control);
}

// While the count is raised, an OnControlValueChanged that comes back from the control sends no
// message. The control may refuse or alter the value, so callers that need to know what it took
// must read it again.
template <class T> void AudioComponentParam<T>::StoreControlValue(T inValue)
{
    const ScopedCount quiet(mValueNotificationDepth);
    TryEffectNoThrow([&] { GetTypedControl()->SetValue(inValue); }); // the control of an effect calls its filter
}

// Keyframes drown out the control unless automation is off; without keyframes the control is what
// is played.
template <class T> bool AudioComponentParam<T>::IsControlHeard() const
{
    return IsOff(mAutomationMode) || !this->Read()->IsKeyframed();
}

// Yields the value that belongs in the start keyframe. With a start value of 0.5 and the control
// at 0.8, a parameter without keyframes gives 0.8. With keyframes it gives 0.5, because there the
// automation moves the control. The same holds while a time-varying parameter is being recorded,
// even before its first keyframe exists.
template <class T> T AudioComponentParam<T>::GetLevel() const
{
    const StoragePtr storage = this->Read();
    const bool isKeyframed = storage->IsKeyframed() || (storage->mIsTimeVarying && IsRecorded());
    return isKeyframed ? storage->mStartKeyframe.mValue : GetControlValue();
}

// Brings the start value up to the level and tells whether that changed anything.
template <class T> bool AudioComponentParam<T>::StoreMove()
{
    const T level = GetLevel();
    if (level == this->Read()->mStartKeyframe.mValue) return false;
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    // Must be taken before Write, after which Read returns the changed storage. During a recording
    // the pair goes to the session: the old storage is what WriteAutomation puts back, the new one
    // is what is played until then. This thread may already hold the lock here, and GetOwnStorage
    // takes it again, so the lock has to be re-entrant.
    const StoragePtr own = GetOwnStorage();
    this->Write([&](Storage& ioStorage) { ioStorage.mStartKeyframe.mValue = level; });
    if (mSession && IsRecorded()) mSession->SetFlushed(own, this->Read());
    return true;
}

// The second test covers values that the control didn't take as given. With bounds of 0 and 1,
// SetValue(1.5) leaves both the control and mMovedTo at 1, and a question about 1.5 still finds
// the move.
template <class T> bool AudioComponentParam<T>::IsMoveTo(const T& inValue) const
{
    const T control = GetControlValue();
    return control == inValue || control == mMovedTo;
}

// The control follows the start value, and any remembered move is forgotten. Unless the change is
// itself a move, the recorder is told the new value as the last one, so that it doesn't pass for a
// turn of the control.
template <class T> void AudioComponentParam<T>::OnStartValueSet(bool inIsMove)
{
    StoreControlValue(this->Read()->mStartKeyframe.mValue);
    mMovedTo = kNowhere;
    if (inIsMove) return;
    if (const ObjectPtr<AutomationRecorder> recorder = GetRecorder()) recorder->SetLastControlValue(GetControlValue());
}

template <class T> void AudioComponentParam<T>::GetValue(ZB::ParamValueBase& outValue) const
{
    this->CheckType(outValue.GetType(), "outValue.GetType()");
    this->PutValue(this->Read()->mBounds.Clamp(GetControlValue()), outValue);
}

template <class T> void AudioComponentParam<T>::SetValue(const ZB::ParamValueBase& inValue)
{
    this->CheckType(inValue.GetType(), "inValue.GetType()");
    // Different values mean that something other than SetValue has turned the control since, and
    // that position becomes the start value first. In a drag from 0.2 through 0.5 to 0.8 they are
    // equal at the second call, so without keyframes the start value stays 0.2, and an undo goes
    // back there.
    if (GetControlValue() != mMovedTo) StoreMove(); // an undo of this move goes back to there
    StoreControlValue(this->Read()->mBounds.Clamp(this->GetValueOf(inValue)));
    // Read back and not copied from the argument, since clamping or the control itself may have
    // changed the value.
    mMovedTo = GetControlValue();
    const bool isRendering = bool(GetSession());
    const bool waitsForRelease = this->IsTimeVarying() && !isRendering; // which the host may make an action of
    // Outside a pass, a time-varying parameter keeps its old start value until
    // OnControlValueChanged reports the release. In all other cases the move is stored at once.
    if (!waitsForRelease) StoreMove();
    if (!IsControlHeard()) return;
    // EndRenderPass sends the message for this flag.
    if (isRendering) mChangedWhileRendering = true;
    NoteUnannouncedSound();
}

template <class T> IActionRef AudioComponentParam<T>::CreateRestoreKeyframeAction(const TickTime& inTime)
{
    // The base then sees the position that the control really had. A drag that SetValue has begun
    // is not stored, so the action still leads back to the value from before it.
    if (GetControlValue() != mMovedTo) StoreMove(); // an effect may have turned it without a word
    return KeyframedParam<T>::CreateRestoreKeyframeAction(inTime);
}

template <class T> void AudioComponentParam<T>::SetAutomationMode(SInt32 inMode)
{
    // Only a step between off and any other mode counts. From touch to latch the same keyframes
    // are played, so nothing is noted.
    const bool changesSound = IsOff(mAutomationMode.exchange(inMode)) != IsOff(inMode);
    if (changesSound && this->GetRootNode()) NoteUnannouncedSound(); // a new copy has no root yet
}

// Ends a move: the recorder lets go, and the start value that SetValue left waiting is stored.
// Keyframes that hide the control make the rest unnecessary. During a pass the message is put off
// to EndRenderPass; otherwise it is sent unless the change came out of StoreControlValue or out of
// a message that is still being sent.
template <class T> void AudioComponentParam<T>::OnControlValueChanged()
{
    const ObjectPtr<AutomationRecorder> recorder = GetRecorder();
    if (recorder) recorder->Release();
    if (!IsControlHeard()) return;
    StoreMove();
    if (recorder) {
        mChangedWhileRendering = true;
        NoteUnannouncedSound(); // the message waits for the end of the pass, but files are rendered meanwhile
    } else if (mValueNotificationDepth == 0) SendParamChangedMessage();
}

template <class T> void AudioComponentParam<T>::SendParamChangedMessage()
{
    // A listener that touches the control in reply would otherwise set off another message from
    // within this one.
    const ScopedCount quiet(mValueNotificationDepth);
    KeyframedParam<T>::SendParamChangedMessage();
}

// Reports a value outside the bounds but doesn't change it. The rule that was broken goes into the
// text: with bounds of 0 and 1, 1.5 is not below the lower one, so the upper rule is named. The
// flag is static in a template, so float and bool each have their own.
template <class T> void AudioComponentParam<T>::CheckValue(const T& inValue, const char* inName) const
{
    const KeyframeBounds<T> bounds = this->Read()->mBounds;
    if (Ulvo::IsWithinRange(inValue, bounds.mLowerBound, bounds.mUpperBound)) return;
    static std::atomic<bool> sReported;
    const char* const rule =
        inValue >= bounds.mLowerBound ? " <= mUpperBound.GetValue()" : " >= mLowerBound.GetValue()";
    qelcore::debug::BreakAfterAssertDialog(sReported, std::string(inName) + rule,
                                           "A keyframe lies outside the bounds.");
}

template <class T>
void AudioComponentParam<T>::RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime)
{
    const StoragePtr storage = this->Read();
    // A locked parameter or an empty range makes the call harmless, so the contract about the
    // start position is not applied to it.
    const bool isIgnored = storage->mIsLocked || inEndTime <= inStartTime;
    QELCORE_CONTRACT(isIgnored || inStartTime >= storage->mStartKeyframe.mPosition,
                     "inStartTime >= mKeyframeStorage->mStartKeyframe.GetPosition()",
                     qelcore::config::kInputContractViolation);
    KeyframedParam<T>::RemoveKeyframeRange(inStartTime, inEndTime);
}

template <class T> void AudioComponentParam<T>::SetArbitraryData(const IVideoFilterArbDataRef&)
{
    QELCORE_ASSERT(false, "Audio filters cannot have arbitrary data.");
}

template <class T> void AudioComponentParam<T>::SetParameterID(SInt32)
{
    QELCORE_ASSERT(0, "An audio parameter has no ID.");
}

template <class T> void AudioComponentParam<T>::AppendHashData(AudioHashAccumulator& ioData, bool) const
{
    const StoragePtr storage = this->Read();
    if (!storage->mKeyframes.empty()) {
        // An offset leaves the timestamp alone, but it moves the first keyframe with all the others.
        const SInt64 firstTicks = storage->mKeyframes.begin()->mPosition.GetTicks();
        // With a timestamp of 1000 and a first keyframe at tick 50 this adds 1050; moved by 20
        // ticks, the same keyframes add 1070. The sum is unsigned, so a first keyframe before zero
        // wraps around with a defined result.
        ioData.AddValue(static_cast<UInt64>(storage->mTimestamp) + static_cast<UInt64>(firstTicks));
        // With automation off the control is heard although there are keyframes, and GetLevel then
        // gives the start value. The control has to be added separately, or turning it would leave
        // the hash as it was.
        if (IsControlHeard()) ioData.AddValue(GetControlValue());
    }
    ioData.AddValue(GetLevel());
    ioData.AddValue(storage->mIsTimeVarying);
    ioData.AddValue(storage->mIsLocked);
    ioData.AddValue(storage->mParameterControlType);
    ioData.AddValue(this->mRangeLocked);
    ioData.AddValue(mIsInverted);
}

template <class T> const StoredClass& AudioComponentParam<T>::GetStoredClass() const
{
    constexpr bool kIsSwitch = std::is_same_v<T, bool>;
    // Both kinds share a name and a version; the class ID alone tells them apart.
    static constexpr StoredClass kStored{
        "AudioComponentParam", kIsSwitch ? kAudioComponentParamClassID_Bool : kAudioComponentParamClassID_Float, 9};
    return kStored;
}

template <class T> void AudioComponentParam<T>::Serialize(StoredPart& ioPart)
{
    constexpr T kDefaultControlValue = std::is_same_v<T, bool> ? 0 : 1;
    ioPart.RequireVersion(3, "AudioComponentParam");
    Node::Serialize(ioPart);

    // The fields are read into a copy, because a renderer may still hold the storage that Read
    // returns.
    const auto storage = std::make_shared<Storage>(*this->Read());
    T controlValue = GetControlValue();
    ioPart.Value("Name", storage->mName);
    ioPart.Value("UnitsString", this->mUnitsString);
    ioPart.Value("IsTimeVarying", storage->mIsTimeVarying, true);
    ioPart.Value("IsLocked", storage->mIsLocked, false);
    ioPart.Value("ParameterControlType", storage->mParameterControlType);
    ioPart.Value("RangeLocked", this->mRangeLocked);
    ioPart.Value("CurrentValue", controlValue, kDefaultControlValue);
    ioPart.Value("LowerBound", storage->mBounds.mLowerBound, T(0));
    ioPart.Value("UpperBound", storage->mBounds.mUpperBound, T(1));
    ioPart.Value("IsInverted", mIsInverted);
    ioPart.Value("Timestamp", storage->mTimestamp, Since{5});
    this->SerializeKeyframes(ioPart, storage, {.mFullFormSince = 8});
    if (ioPart.IsWriting()) return;

    // A start keyframe after time zero is moved to the earliest time there is. One at zero or
    // before stays where it is.
    if (storage->mStartKeyframe.mPosition > kTime_Zero) { // no range before it could be edited
        this->Write([](Storage& ioStorage) { ioStorage.mStartKeyframe.mPosition = kTime_Min; });
    }
    // An infinite control value, or one that is not a number, gives way to the start value. A bool
    // passes this test in any case.
    if (!std::isfinite(controlValue)) controlValue = storage->mStartKeyframe.mValue;
    // The value just read has to win, so the old control's value is not carried over.
    ReplaceControl(std::make_shared<Control>(controlValue), /*inKeepValue=*/false);
    StoreMove(); // other writers leave the start value behind, and what they play is the control
}

// The caller gets its own reference, so the session outlives an EndRenderPass on another thread.
template <class T> auto AudioComponentParam<T>::GetSession() const -> ObjectPtr<Session>
{
    const std::lock_guard lock(mPointerLock);
    return mSession;
}

template <class T> ObjectPtr<AutomationRecorder> AudioComponentParam<T>::GetRecorder() const
{
    const std::lock_guard lock(mPointerLock);
    return mSession ? mSession->mRecorder : nullptr;
}

template <class T> bool AudioComponentParam<T>::IsRecorded() const
{
    const ObjectPtr<AutomationRecorder> recorder = GetRecorder();
    return recorder && recorder->Records();
}

template <class T> bool AudioComponentParam<T>::IsFlushed() const
{
    const ObjectPtr<Session> session = GetSession();
    return session && session->mIsFlushed;
}

template <class T>
void AudioComponentParam<T>::CreateRenderCopy(SN::IRenderableAudioComponentParamRef& outCopy, bool inRenderCopy) const
{
    // A generic lambda, because the two kinds of copy have different types but are filled alike.
    const auto copyTo = [&](const auto& inCopy) {
        inCopy->CopyInit(*this);
        // The level is asked of this parameter and not of the copy. The copy has no session, so
        // during a recording it would take the control's value where this one takes the start
        // value.
        inCopy->Write([level = GetLevel()](Storage& ioStorage) { ioStorage.mStartKeyframe.mValue = level; });
        outCopy = inCopy;
    };
    if (inRenderCopy) copyTo(Ulvo::MakeObject<AudioParamRenderCopy<T>>());
    else copyTo(Ulvo::MakeObject<AudioComponentParam>());
}

template <class T>
void AudioComponentParam<T>::BeginRenderPass(UInt32 inBlockFrames, FrameRate inFrameRate, bool inReadOnly)
{
    const AutomationRecorder::Settings settings{
        .mMode = GetRecorderMode(mAutomationMode, inReadOnly),
        .mIsSwitch = std::is_same_v<T, bool>,
        .mBlockFrames = inBlockFrames,
        .mFrameRate = inFrameRate,
        .mAutomatchTime = TickTime(GetPreference(kPrefsAudioMixerAutomatchTimeRate, kDefaultAutomatchSeconds))};
    // Any move still waiting is stored before the recorder is made, so that the pass starts from a
    // start value that agrees with the control.
    if (StoreMove()) { // nobody has said that it is complete, or not yet
        mChangedWhileRendering = true;
        NoteUnannouncedSound();
    }
    auto recorder = std::make_shared<AutomationRecorder>(settings, GetControlValue());

    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    ObjectPtr<Session> session = mSession;
    if (!session) {
        session = std::make_shared<Session>();
    } else {
        // The change is made on a copy, so mWriteOptions still asks for the removal when its own
        // span is flushed.
        AutomationWriteOptions options = mWriteOptions;
        options.mRemovesFromSpanStart = false; // it is for the span that is to come
        // A pass that begins before the last one has ended gets a new recorder. Whatever the old
        // one holds is flushed over the whole of time first, or it would be lost with it.
        if (FlushRecording(kTime_Min, kTime_Max, options)) mChangedWhileRendering = true;
    }
    ++session->mPassCount;
    const std::lock_guard pointerLock(mPointerLock);
    // The swap leaves the old recorder in the local variable, which was declared before both locks
    // and so is released after them.
    session->mRecorder.swap(recorder);
    mSession = session;
}

// Passes may overlap, and only the end of the last one closes the session. The local reference
// keeps it usable after the reset and lets it be destroyed once the locks are free.
template <class T> void AudioComponentParam<T>::EndRenderPass()
{
    const ObjectPtr<Session> session = GetSession();
    if (!session) return;
    bool dropsMove = false;
    {
        const Ulvo::CriticalSectionLock lock(mCriticalSection);
        if (--session->mPassCount == 0) {
            // A recording that nobody writes leaves its flushed passes in the keyframes, without undo.
            if (session->mIsFlushed) mChangedWhileRendering = true;
            {
                const std::lock_guard pointerLock(mPointerLock);
                mSession.reset();
            }
            // The host may drop what was written, so until that is done the value is the one from before.
            dropsMove = session->mWrittenValue == GetControlValue() && !this->Read()->IsKeyframed();
            // This has to follow the reset: without a session the level is no longer held back by
            // the recording, and the move goes into the parameter's own storage.
            if (!dropsMove && StoreMove()) mChangedWhileRendering = true;
        }
    }
    // Called with the lock released, since it sets the control and that may run an effect's code.
    if (dropsMove) OnStartValueSet(/*inIsMove=*/false);
    // The exchange clears the flag as it reads it, so one set of changes leads to one message.
    if (mChangedWhileRendering.exchange(false)) SendParamChangedMessage();
}

template <class T>
void AudioComponentParam<T>::GetRenderKeyframe(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                                               ZB::KeyframeBase* outKeyframe)
{
    this->RequireKeyframe(outKeyframe);
    // Must run first, since it may move the control whose value is handed out next.
    ProcessAutomationBlock(inTime, ioCache);
    static_cast<K&>(*outKeyframe).mValue = GetControlValue();
    outKeyframe->mPosition = inTime;
}

template <class T>
void AudioComponentParam<T>::ProcessAutomationBlock(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache)
{
    const ObjectPtr<AutomationRecorder> recorder = GetRecorder();
    if (!recorder) return;
    // One storage serves both the value and the question whether it varies, so an edit in between
    // can't mix two states.
    const StoragePtr storage = this->Read();
    T automation = GetValueIn(*storage, inTime, ioCache);
    const T control = GetControlValue();
    if (!storage->mIsTimeVarying) automation = control; // there is none to return to
    const T next = static_cast<T>(recorder->Process(inTime, control, automation));
    if (next == control) return;
    StoreControlValue(next);
    // An effect may settle on 0.48 when given 0.5. The recorder then learns 0.48, so that the
    // difference isn't recorded as a turn of the control at the next block.
    if (const T taken = GetControlValue(); taken != next) recorder->SetLastControlValue(taken);
}

// Gives the time up to which the value stays put; the time that was asked about means that nothing
// can be promised.
template <class T>
void AudioComponentParam<T>::GetConstantUntil(TickTime& outTime, const TickTime& inTime, ZB::KeyframeCacheBase* ioCache)
{
    QELCORE_CONTRACT(ioCache, "inKeyframeCacheBase", qelcore::config::kInputContractViolation);
    const ObjectPtr<AutomationRecorder> recorder = GetRecorder();
    const StoragePtr storage = this->Read();
    if (recorder && recorder->IsMoving(GetControlValue())) {
        outTime = inTime;
    } else if (!storage->IsKeyframed()) {
        outTime = kTime_Max;
    } else {
        // Called for its effect on the cache: afterwards the window holds the keyframes to the
        // left and right of this time. The value itself isn't needed.
        GetValueIn(*storage, inTime, ioCache);
        const K* const window = this->GetTypedCache(ioCache)->GetWindow();
        const K &left = window[0], &right = window[2];
        // A Bezier keyframe on the right can bend the curve even if the left one is linear, so
        // equal values alone don't make it level. Two linear keyframes of 0.5 at 2 and 5 seconds
        // are level until 5; values of 0.5 and 0.7 are not.
        const bool isStraight =
            left.mTemporalMode == ZB::kfInterpolation_Linear && right.mTemporalMode != ZB::kfInterpolation_Bezier;
        const bool isLevel =
            left.mTemporalMode == ZB::kfInterpolation_Hold || (isStraight && left.mValue == right.mValue);
        outTime = isLevel ? right.mPosition : inTime;
    }
}

template <class T> bool AudioComponentParam<T>::IsWritingAutomation() const
{
    const ObjectPtr<AutomationRecorder> recorder = GetRecorder();
    // Passes that were flushed but not yet written count as well, although the recorder no longer
    // holds them.
    return IsFlushed() || (recorder && recorder->HasRecording());
}

template <class T> void AudioComponentParam<T>::SetWriteLeadKeyframes(bool inLeadIn, bool inLeadOut)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    mWriteOptions.mWritesLeadIn = inLeadIn;
    mWriteOptions.mWritesLeadOut = inLeadOut;
}

template <class T> void AudioComponentParam<T>::SetRemoveFromWriteStart(bool inRemove)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    mWriteOptions.mRemovesFromSpanStart = inRemove;
}

// Works on a draft and returns its storage, so the parameter itself is unchanged if something
// fails halfway. The caller must hold mCriticalSection and have a session.
template <class T>
auto AudioComponentParam<T>::WritePasses(const std::vector<AutomationPass>& inPasses, const TickTime& inSpanStart,
                                         AutomationWriteOptions& ioOptions, std::vector<WrittenPass<T>>& ioWritten)
    -> StoragePtr
{
    const StoragePtr before = this->Read();
    typename KeyframedParam<T>::Draft draft(*this, before);
    const IComponentParamPrivateRef param(draft.mHeldParam);
    // Even a locked parameter lets the user hear what was recorded.
    param->SetLocked(false);
    AutomationWriter<T> writer{.mParam = draft.mHeldParam,
                               .mBlockDuration = mSession->mRecorder->GetBlockDuration(),
                               .mSpanStart = inSpanStart,
                               .mEarliestTime = before->mStartKeyframe.mPosition,
                               .mOptions = ioOptions};
    if (before->mIsTimeVarying) {
        // Each pass is applied before the next is written, so a later pass meets the keyframes
        // that the earlier ones left.
        for (const AutomationPass& pass : inPasses) ioWritten.emplace_back(writer.Write(pass)).Apply(param);
        ioOptions = writer.mOptions;
    } else {
        // Without variation in time there is nowhere to put keyframes, and the control's last
        // value stands for the whole recording.
        param->SetStartValue(K(kTime_Zero, GetControlValue()));
    }
    // The draft was unlocked just for the writing, and the result has to be as locked as the
    // storage it came from.
    param->SetLocked(before->mIsLocked);
    return draft.mParam.Read();
}

// Moves what the recorder holds for the span into the played keyframes, and returns false if there
// was nothing. The caller must hold mCriticalSection and have a session.
template <class T>
bool AudioComponentParam<T>::FlushRecording(const TickTime& inStart, const TickTime& inEnd,
                                            AutomationWriteOptions& ioOptions)
{
    AutomationRecorder& recorder = *mSession->mRecorder;
    std::vector<WrittenPass<T>>& written = mSession->mPasses;
    std::vector<AutomationPass> passes = recorder.Take(inStart, inEnd);
    if (passes.empty()) return false;
    const std::size_t writtenBefore = written.size();
    // Take has already removed the passes from the recorder. If writing throws, they are given
    // back and the list is cut to its old length: with two entries before and a failure at the
    // second of three passes, two remain.
    const OnFailure giveBack([&] {
        written.resize(writtenBefore);
        recorder.GiveBack(passes);
    });
    const StoragePtr own = GetOwnStorage();
    const StoragePtr played = WritePasses(passes, inStart, ioOptions, written);
    // The base's version is named on purpose. The override in this class treats a change as an
    // edit of the history and would put the recording into the own keyframes too.
    KeyframedParam<T>::ChangeStorage(this->Read(), played);
    mSession->SetFlushed(own, played);
    return true;
}

template <class T> void AudioComponentParam<T>::FlushAutomation(const TickTime& inStart, const TickTime& inEnd)
{
    Ulvo::CriticalSectionLock lock(mCriticalSection);
    if (!mSession || !FlushRecording(inStart, inEnd, mWriteOptions)) return;
    mSession->mRecorder->Rearm(GetControlValue()); // the automation that it follows now holds what was recorded
    // Listeners run without the lock, so they can call back or wait for another thread.
    lock.Unlock();
    SendParamChangedMessage();
}

template <class T>
void AudioComponentParam<T>::WriteAutomation(const ICompoundActionRef& ioActions, const TickTime& inStart,
                                             const TickTime& inEnd)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    if (!mSession) return;
    // The result doesn't matter here, because earlier flushes may have left passes to write even
    // if this one finds nothing new.
    FlushRecording(inStart, inEnd, mWriteOptions);
    if (!mSession->mIsFlushed) return;

    const StoragePtr own = GetOwnStorage();
    // A time-varying parameter gets one action with all the passes of the session; any other gets
    // an action that sets the control's value.
    if (this->IsTimeVarying()) {
        WriteAutomationAction<T> action{this, {}};
        action.mPasses = mSession->mPasses;
        ioActions->AddAction(CreateAction(std::move(action), kNeedsNoDataLock));
    } else {
        ioActions->AddAction(this->CreateSetValueAction(K(kTime_Zero, GetControlValue())));
    }
    // EndRenderPass compares the control with this to see whether its value now depends on the
    // action.
    mSession->mWrittenValue = GetControlValue();
    // The parameter returns to its own keyframes, and the recording comes back when the action is
    // performed. That gives an undo the state from before the recording. The passes must be in the
    // action before ForgetFlushed is called.
    KeyframedParam<T>::ChangeStorage(this->Read(), own);
    mSession->ForgetFlushed();
    mChangedWhileRendering = true; // nobody has heard of the direct edits that were made meanwhile
}

template <class T> auto AudioComponentParam<T>::GetOwnStorage() const -> StoragePtr
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    return mSession ? mSession->GetOwn(this->Read()) : this->Read();
}

// An edit of the history changes the parameter's own keyframes, and those that are played for now.
template <class T> void AudioComponentParam<T>::ChangeStorage(const StoragePtr& inFrom, const StoragePtr& inTo)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    // Made before the base changes anything, while the own storage can still be told from the
    // played one. The same step from inFrom to inTo is then applied to both, so an edit during a
    // recording survives when WriteAutomation puts the own keyframes back.
    const StoragePtr own = IsFlushed() ? Session::MakeChanged(GetOwnStorage(), inFrom, inTo) : nullptr;
    KeyframedParam<T>::ChangeStorage(inFrom, inTo);
    if (own) mSession->SetFlushed(own, this->Read());
}

template <class T> void AudioComponentParam<T>::PutBackStorage(const StoragePtr& inOwn, const StoragePtr& inPlayed)
{
    const Ulvo::CriticalSectionLock lock(mCriticalSection);
    KeyframedParam<T>::PutBackStorage(inOwn, inPlayed);
    // The base has set the storages, and the session must hold the same pair, or its next answer
    // about the own keyframes would be out of date.
    if (IsFlushed()) mSession->SetFlushed(inOwn, inPlayed);
}

CV_CREATABLE_CLASS(AudioComponentParam<float>)
CV_CREATABLE_CLASS(AudioComponentParam<bool>)

IComponentParamRef CreateAudioComponentParam(SInt32 inType)
{
    if (inType == ZB::kParamType_Float32) return Ulvo::MakeObject<AudioComponentParam<float>>();
    if (inType == ZB::kParamType_Bool) return Ulvo::MakeObject<AudioComponentParam<bool>>();
    // Other types get an empty reference after the assertion, so a caller has to be ready for
    // that.
    QELCORE_ASSERT(false, "The values of an audio parameter are float or bool.");
    return {};
}

IComponentParamRef CreateAudioComponentParam(SInt32 inType, const ImmutableString& inName,
                                             const ImmutableString& inUnits, const ZB::ParamValuePtr& inControl,
                                             const ZB::ParamValueBase& inLowerBound,
                                             const ZB::ParamValueBase& inUpperBound, bool inRangeLocked,
                                             bool inIsInverted, SInt32 inControlType)
{
    const auto init = [&]<class T>(const InterfaceRef<AudioComponentParam<T>>& ioParam) -> IComponentParamRef {
        // The control has to come before Init, which takes the start value from it. The other way
        // round the start value would be that of the control the parameter was made with.
        ioParam->ReplaceControl(inControl, /*inKeepValue=*/false);
        ioParam->Init(inName, inUnits, inLowerBound, inUpperBound, inControlType);
        ioParam->SetInverted(inIsInverted);
        if (inRangeLocked) ioParam->LockRange();
        return ioParam;
    };
    if (inType == ZB::kParamType_Float32) return init(Ulvo::MakeObject<AudioComponentParam<float>>());
    if (inType == ZB::kParamType_Bool) return init(Ulvo::MakeObject<AudioComponentParam<bool>>());
    // Reached only with a type that is neither float nor bool; the simpler overload then asserts
    // and returns the empty reference.
    return CreateAudioComponentParam(inType);
}

}
