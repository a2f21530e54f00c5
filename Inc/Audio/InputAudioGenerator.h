#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/Types.h>
#include <Sonarium/AudioGenerator.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <limits>
#include <memory>
#include <mutex>
#include <vector>

namespace CV {
struct CapturedInput;

/// What an armed track records. It is its own node in the renderer's graph: CreateRenderer prepares a file, which begins
/// with what GetAudioData is asked for next, and RecordingFinished offers all files. GetAudioData plays the track's inputs
/// and notes what it is asked for; the capture brings the files up to date. What was lost is reported when the recording
/// ends. The renderer hears silence in the pre-roll, while there is no input, when the input has another rate than the
/// track, and with the preference kPrefsAudioAutoMuteVoiceover.
class InputAudioGenerator : public IAudioRenderable,
                            public SN::IAudioRecord,
                            public SN::IAudioRecordCompletion,
                            public SN::IAudioGenerator,
                            public SN::IAudioTrackRenderableItem,
                            public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(InputAudioGenerator, IAudioRenderable, SN::IAudioRecord, SN::IAudioRecordCompletion,
                     SN::IAudioGenerator, SN::IAudioTrackRenderableItem, Ulvo::IWeakReferenceCapable,
                     InputAudioGenerator)
public:
    static constexpr Guid kInterfaceID{"F9C363D7-9518-4BA3-8FC7-F4E1939EE971"};

    /// A take that is longer than a file may be goes on in the next one.
    explicit InputAudioGenerator(UInt32 inMaxFileSize = std::numeric_limits<UInt32>::max());
    ~InputAudioGenerator();

    /// Channels and inputs are set when it is registered, before any take.
    void SetChannelType(ZB::AudioChannelType inChannelType);
    void SetChannelMapEntry(UInt32 inChannelInSource, UInt32 inInput);

    /// Goes on with the inputs and the rate of another one, which is of no use afterwards. The takes stay.
    void SwitchTo(InputAudioGenerator& ioOther);

    /// Registers it for other inputs, or again for its own. It needs no memory for those that were registered before,
    /// since a roll-back may find none.
    void RegisterFor(UInt32 inFirstInput);

    /// The track keeps its rate and its index up to date, also during a take.
    void SetFrameRate(const FrameRate& inFrameRate);
    void SetTrackIndex(SInt32 inTrackIndex) { mTrackIndex = inTrackIndex; }

    /// Brings the file up to date with all that was captured, since that is about to go. A new file begins if what
    /// follows has another rate; zero: nothing follows yet.
    void EndRing(const FrameRate& inNextRate);

    /// Brings the file up to date with what the renderer has asked for. It allocates nothing.
    void WriteCaptured(const CapturedInput& inInput);

    ZB::AudioChannelType GetAudioChannelType() const override { return mChannelType; }
    UInt32 GetNumAudioChannels() const override { return static_cast<UInt32>(mChannelLayout.size()); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return mChannelLayout; }
    FrameRate GetAudioFrameRate() const override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override {}

    /// The file of the take that was begun last.
    UTF16String GetFilePath() const override;
    SInt32 GetTrackIndex() const override { return mTrackIndex; }
    void RecordingFinished(std::vector<SN::IAudioRecordRef>& ioRecords) override;

    SN::IAudioGeneratorRef Clone() const override;
    bool IsSilent() const override { return false; }
    void StartRendering() override {}
    void SetRange(const TickTime& inStart, const TickTime& inEnd) override {}
    void GetAudioData(const TickTime& inTime, SN::AudioBuffer& outBuffer, UInt32 inFlags) override;

    void SetTimes(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOrigin,
                  FrameRate inFrameRate) override;
    TickTime GetStart() const override { return GetTimes().mStart; }
    TickTime GetEnd() const override { return GetTimes().mEnd; }
    TickTime GetOrigin() const override { return GetTimes().mOrigin; }
    UInt32 GetFrameCount() const override { return GetTimes().mFrameCount; }

private:
    class Take;
    struct Recording;
    SN::AudioItemTimes GetTimes() const;

    /// Has the recording go on in a new file with the next request.
    void AddTake(const FrameRate& inExpectedRate);

    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_Mono;
    ZB::AudioChannelLayout mChannelLayout;
    std::vector<UInt32> mChannelMap; // the input of each channel
    std::atomic<SInt32> mTrackIndex{0};
    const UInt32 mMaxFileSize;

    /// Guards the rest, since one graph may still play while the next is built. Never held while the disk is used.
    mutable std::mutex mLock;
    FrameRate mFrameRate;
    SN::AudioItemTimes mTimes;
    std::unique_ptr<Recording> mRecording; // never empty
    UTF16String mFilePath;
    bool mAutoMute = false;
};
using InputAudioGeneratorRef = InterfaceRef<InputAudioGenerator>;
}
