#pragma once
#include <Component/Param/AutomationSession.h>
#include <Component/Param/KeyframedParam.h>
#include <Sonarium/AudioParam.h>
#include <atomic>
#include <mutex>

namespace CV {

/// A parameter of a fader, a panner or an audio effect; T is float or bool.
///
/// What is heard is its control: an object that it shares with its owner, and that the user moves. Without keyframes
/// the control and the start value are one value. During a render pass an AutomationRecorder has the control follow the
/// keyframes, or records it. A flush puts what has been recorded into the keyframes for the time being; the final write
/// takes that out again, and hands all of it to the host as an action.
template <class T>
class AudioComponentParam : public KeyframedParam<T>,
                            public SN::IRenderableAudioComponentParam,
                            public IAudioComponentParamEditor,
                            public IAudioComponentParamPrivate {
    ULVO_OBJECT(AudioComponentParam, KeyframedParam<T>, ZB::IControl, SN::IRenderableAudioComponentParam,
                IAudioComponentParamEditor, IAudioComponentParamPrivate)
public:
    using typename KeyframedParam<T>::K;
    using typename KeyframedParam<T>::Storage;
    using typename KeyframedParam<T>::StoragePtr;

    AudioComponentParam();
    void CopyInit(const AudioComponentParam& inSource);

    /// Sets up a new parameter, without a message. The value of its control becomes the start value.
    void Init(const ImmutableString& inName, const ImmutableString& inUnits, const ZB::ParamValueBase& inLowerBound,
              const ZB::ParamValueBase& inUpperBound, SInt32 inControlType);

    bool IsInverted() const override { return mIsInverted; }
    bool IsEmpty() const override;
    void GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache, ZB::KeyframeBase* outKeyframe) const override;
    bool SupportsInterpolationMode(UInt32) const override { return true; }
    IComponentParamRef Clone() const override { return MakeCopy(*this); }
    IComponentParamRef GetSnapshot() override { return Clone(); }
    std::string AsUTF8String() const override;
    void SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo) override;

    void GetValue(ZB::ParamValueBase& outValue) const override;
    void SetValue(const ZB::ParamValueBase& inValue) override;
    void OnControlValueChanged() override;
    UTF16String GetValueString() const override { return GetTypedControl()->ToString(); }

    IActionRef CreateRestoreKeyframeAction(const TickTime& inTime) override;
    void SetDiscontinuousInterpolate(bool) override {}
    void SetParameterGroupControlType(SInt32) override {}
    void RemoveKeyframeRange(const TickTime& inStartTime, const TickTime& inEndTime) override;
    void ReplaceControl(ZB::ParamValuePtr inParamValue, bool inKeepValue) override;
    ZB::ParamValuePtr GetControl() const override { return GetTypedControl(); }
    void SetArbitraryData(const IVideoFilterArbDataRef& inArbitraryData) override;
    void SetInverted(bool inInverted) override { mIsInverted = inInverted; }
    void SetParameterID(SInt32 inID) override;

    void SetAutomationMode(SInt32 inMode) override;
    SInt32 GetAutomationMode() const override { return mAutomationMode; }
    void AppendHashData(AudioHashAccumulator& ioData, bool inForce) const override;

    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;

    void CreateRenderCopy(SN::IRenderableAudioComponentParamRef& outCopy, bool inRenderCopy) const override;
    void BeginRenderPass(UInt32 inBlockFrames, FrameRate inFrameRate, bool inReadOnly) override;
    void EndRenderPass() override;
    void GetRenderKeyframe(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                           ZB::KeyframeBase* outKeyframe) override;
    void GetConstantUntil(TickTime& outTime, const TickTime& inTime, ZB::KeyframeCacheBase* ioCache) override;
    void ProcessAutomationBlock(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache) override;
    bool IsWritingAutomation() const override;
    void SetWriteLeadKeyframes(bool inLeadIn, bool inLeadOut) override;
    void SetRemoveFromWriteStart(bool inRemove) override;
    void WriteAutomation(const ICompoundActionRef& ioActions, const TickTime& inStart, const TickTime& inEnd) override;
    void FlushAutomation(const TickTime& inStart, const TickTime& inEnd) override;

protected:
    using Control = ZB::ParamValue<T>;

    T GetControlValue() const { return GetTypedControl()->GetValue(); }

private:
    using Session = AutomationSession<T>;

    void SendParamChangedMessage() override;
    void ChangeStorage(const StoragePtr& inFrom, const StoragePtr& inTo) override;
    void PutBackStorage(const StoragePtr& inOwn, const StoragePtr& inPlayed) override;
    bool IsAnnounced(bool inHasChanged) const override { return inHasChanged && !IsFlushed(); }
    void OnStartValueSet(bool inIsMove) override;
    void CheckValue(const T& inValue, const char* inName) const override;
    void MakeLeadingKeyframe(K& ioKeyframe, const T& inStartValue) const override;
    double InterpolateVelocity(const Storage& inStorage, const TickTime& inTime) const override;

    ObjectPtr<Control> GetTypedControl() const;
    void StoreControlValue(T inValue);

    /// The value without keyframes: the control's, though nobody may have said that its move is complete. Where there are
    /// keyframes, or will be after a recording, it is the start value.
    T GetLevel() const;
    /// Makes the level the start value, and answers whether it is a new one. Without keyframing, the move of a recording
    /// is flushed at once.
    bool StoreMove() override;
    bool IsMoveTo(const T& inValue) const override;

    /// With automation off it is heard although there are keyframes.
    bool IsControlHeard() const;
    T GetValueIn(const Storage& inStorage, const TickTime& inTime, ZB::KeyframeCacheBase* ioCache) const;

    /// Both are null outside a render pass. They are shared, because it may end while another thread uses them.
    ObjectPtr<Session> GetSession() const;
    ObjectPtr<AutomationRecorder> GetRecorder() const;
    bool IsRecorded() const;
    bool IsFlushed() const;

    /// Appends the passes to ioWritten, and answers the storage with them.
    StoragePtr WritePasses(const std::vector<AutomationPass>& inPasses, const TickTime& inSpanStart,
                           AutomationWriteOptions& ioOptions, std::vector<WrittenPass<T>>& ioWritten);

    /// False: there is nothing in the span.
    bool FlushRecording(const TickTime& inStart, const TickTime& inEnd, AutomationWriteOptions& ioOptions);
    StoragePtr GetOwnStorage() const override;

    /// Held while one of the two pointers below, or the session's recorder, is copied or replaced.
    mutable std::mutex mPointerLock;
    ObjectPtr<Control> mControlValue = std::make_shared<Control>();
    ObjectPtr<Session> mSession;

    /// Guards the session and the options. No block of a render pass takes it.
    mutable Ulvo::CriticalSection mCriticalSection;
    AutomationWriteOptions mWriteOptions;

    std::atomic<SInt32> mValueNotificationDepth = 0; // above 0, a control that calls back causes no message
    std::atomic<bool> mChangedWhileRendering = false;

    /// Where the host has last moved the control. An effect that turns it without a word has it stand elsewhere.
    static constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();
    std::atomic<float> mMovedTo = kNowhere;
    std::atomic<SInt32> mAutomationMode = kAutomationMode_Read;
    bool mIsInverted = false;
};

}
