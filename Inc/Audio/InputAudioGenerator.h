#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/Types.h>
#include <Sonarium/AudioGenerator.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class InputAudioGenerator : public IAudioRenderable,
                            public SN::IAudioRecord,
                            public SN::IAudioRecordCompletion,
                            public SN::IAudioGenerator,
                            public SN::IAudioTrackRenderableItem { // what a track records, while it does
    ULVO_OBJECT(InputAudioGenerator, IAudioRenderable, SN::IAudioRecord, SN::IAudioRecordCompletion,
                SN::IAudioGenerator, SN::IAudioTrackRenderableItem, InputAudioGenerator)
public:
    static constexpr Guid kInterfaceID{"F9C363D7-9518-4BA3-8FC7-F4E1939EE971"};
    void SetTrackIndex(SInt32 inTrackIndex); // the track sets it
    UTF16String GetFilePath() const override;
    SInt32 GetTrackIndex() const override;
    void RecordingFinished(std::vector<SN::IAudioRecordRef>& inRecords) override;
    SN::IAudioGeneratorRef Clone() const override;
    bool IsSilent() const override;
    void StartRendering() override;
    void SetRange(const TickTime& inStart, const TickTime& inEnd) override;
    void GetAudioData(const TickTime& inTime, SN::AudioBuffer& outBuffer, UInt32 inFlags) override;
    void SetTimes(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOrigin,
                  FrameRate inFrameRate) override;
    TickTime GetStart() const override;
    TickTime GetEnd() const override;
    TickTime GetOrigin() const override;
    UInt32 GetFrameCount() const override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;
};
using InputAudioGeneratorRef = InterfaceRef<InputAudioGenerator>;
}
