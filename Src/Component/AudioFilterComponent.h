#pragma once
#include <CV/Component/ComponentFactory.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Component/AudioComponentImpl.h>

namespace CV {
/// An audio effect: the parameters and all that a document says about it, around the host's filter. It is read offline,
/// and gets its filter in the pass after the load. A filter is attached once and never taken off.
///
/// With a filter the first parameter is the bypass and the filter's follow; each keeps its value in a control that
/// tells the filter. Parameters that the filter no longer has stay behind them, unused.
class AudioFilterComponent final : public IAudioFilterComponent,
                                   public IAudioProcessor,
                                   public ISerializeable,
                                   public AudioComponentImpl {
    ULVO_OBJECT(AudioFilterComponent, IAudioFilterComponent, IAudioProcessor, ISerializeable, AudioComponentImpl,
                AudioFilterComponent)
public:
    static constexpr Guid kInterfaceID{"C2F81D94-5A36-47E0-B7C8-19E4D3A6F052"};

    static InterfaceRef<AudioFilterComponent> Create(const SN::IAudioFilterRef& inFilter, SInt32 inFilterIndex,
                                                     ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate);
    static InterfaceRef<AudioFilterComponent> CreateOffline(const ImmutableString& inMatchName, SInt32 inFilterIndex,
                                                            ZB::AudioChannelType inChannelType,
                                                            const FrameRate& inFrameRate,
                                                            const std::vector<OfflineComponentParam>& inParams);
    ~AudioFilterComponent() override;
    void CopyInit(const AudioFilterComponent& inSource);
    /// Attaches a filter with the component's match name, and gives it the stored state and values. If the filter
    /// throws, the component stays offline with all its values.
    void SetAudioFilter(const SN::IAudioFilterRef& inFilter);

    SN::IAudioFilterRef GetAudioFilter() const override { return mFilter; }
    ImmutableString GetMatchName() const override { return mFilterMatchName; }
    SInt32 GetFilterIndex() const override { return mFilterIndex; }
    bool GetFilterFlag() const override;
    ZB::AudioChannelType GetChannelType() const override { return AudioComponentImpl::GetChannelType(); }
    SInt32 GetChannelCount() const override { return AudioComponentImpl::GetChannelCount(); }
    ZB::AudioChannelLayout GetChannelLayout() const override { return AudioComponentImpl::GetChannelLayout(); }
    FrameRate GetFrameRate() const override { return AudioComponentImpl::GetFrameRate(); }
    SInt32 GetPresetCount() const override { return mFilter ? mFilter->GetPresetCount() : 0; }
    SInt64 SelectPreset(SInt32 inPreset) override;
    UTF16String GetPresetName(SInt32 inPreset) const override { return mFilter->GetPresetName(inPreset); }

    UTF16String GetDisplayName() const override;
    bool IsOffline() const override { return !mFilter; }
    SInt32 GetCurrentPreset() const override { return mFilterPreset; }
    void SetCurrentPreset(SInt32 inPreset) override { mFilterPreset = inPreset; }
    std::vector<UTF16String> GetPresetNames() const override;
    IActionRef CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset, bool inIgnoreEmpty) override;
    IComponentRef Clone() const override;

    SInt32 GetDelay() const override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioFilterComponent", kAudioFilterClassID, 2};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void TakeParams(const ComponentParams& inParams) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    void ConnectParams(const SN::IAudioFilterRef& inFilter, ComponentParams inParams);
    static void DisconnectParams(const ComponentParams& inParams);
    void GiveValuesToFilter() const noexcept;
    ZB::BinaryData GetCurrentOpaqueData() const;

    ImmutableString mFilterMatchName;
    SInt32 mFilterIndex = kFilterIndex_None;
    SInt32 mFilterPreset = 0;
    UInt32 mUsedParamCount = 0;
    ZB::BinaryData mOpaqueData; // as it was read; a filter has its own, which may be newer
    SN::IAudioFilterRef mFilter;
};
using AudioFilterComponentRef = InterfaceRef<AudioFilterComponent>;
}
