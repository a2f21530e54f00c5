#pragma once
#include <Component/Mixer/AudioPanProcessor.h>
#include <vector>

namespace CV {
/// A panner that assigns each input channel to one output channel; at first to that of the same number.
class DirectAudioPanProcessor : public IDirectAudioPanProcessor, public AudioPanProcessor {
public:
    static constexpr Guid kInterfaceID{"1316F857-F49D-499B-AB91-EDCAA87D95A1"};
    using Interfaces = Ulvo::InterfaceList<DirectAudioPanProcessor, IDirectAudioPanProcessor, AudioPanProcessor,
                                           DirectAudioPanProcessor>;

    void CopyInit(const AudioPanProcessor& inSource) override;
    /// There must be as many outputs as inputs, or more. Like SetInputChannels, it starts the assignment anew.
    void SetChannelTypes(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput) override;
    void SetInputChannels(const ZB::AudioChannelLayout& inChannels) override;
    /// Throws and changes nothing if the mapping would not be valid. Sends no message.
    void SetChannelAssignments(const ChannelAssignments& inAssignments);
    /// Whether there are inputs, each has one entry, and no two share an output.
    bool IsValidMapping() const { return IsValidMapping(mChannelAssignments); }

    IActionRef CreateSetChannelAssignAction(const ChannelAssignments& inAssignments) override;
    ChannelAssignments GetChannelAssignments() const override { return mChannelAssignments; }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioPanProcessorRef& outRenderer) override;
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;

protected:
    explicit DirectAudioPanProcessor(const PannerKind& inKind);
    /// Writes or reads the section "DirectPanProcessor", around that of the base.
    void SerializeFields(StoredPart& ioPart) override;

    ChannelAssignments mChannelAssignments;

private:
    bool IsValidMapping(const ChannelAssignments& inAssignments) const;
    void AssignInOrder();
    void ReadAssignments(StoredPart& ioPart, UInt32 inCount);
};
}
