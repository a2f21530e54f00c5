#include "MixGraph.h"
#include <Audio/StackAudioRenderContextDescender.h>
#include <Sequence/Audio/AudioTrackGroup.h>

namespace CV {
namespace {

/// The mix of a group as far as one of its mix tracks, which is the last of the inputs.
/// It does not hold the group: the preview cache holds it for as long as it has a file made from it.
class MixTrackSourceAudioGenerator final : public IAudioRenderable {
    ULVO_OBJECT(MixTrackSourceAudioGenerator, IAudioRenderable)
public:
    explicit MixTrackSourceAudioGenerator(AudioTracks inInputs) : mInputs(std::move(inInputs)) {}

    ZB::AudioChannelType GetAudioChannelType() const override { return GetMixTrack()->GetChannelType(); }
    UInt32 GetNumAudioChannels() const override { return GetMixTrack()->GetNumChannels(); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return GetMixTrack()->GetChannels(); }
    ZB::AudioChannelLayout GetOutputAudioChannelLayout() const override
    {
        return GetMixTrack()->GetOutputAudioChannelLayout();
    }
    FrameRate GetAudioFrameRate() const override { return mInputs.front()->GetFrameRate(); }
    /// Of all tracks that CreateRenderer puts into the mix, also of those that the mix track isn't fed by.
    UInt32 GetPreroll() const override { return MixDelays(mInputs, GetAudioFrameRate()).GetLongest(); }
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override {}

    UInt32 GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                         CountedSourceFileMap& ioCounted) override
    {
        UInt32 count = 0;
        for (const AudioTrackImplRef& input : mInputs)
            count += input->GetNumberOfSourceFilesToBuild(inMode, inSources, ioCounted);
        return count;
    }

    void BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort) override
    {
        for (const AudioTrackImplRef& input : mInputs) input->BuildSourceFiles(inMode, inSources, inAbort);
    }

    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override
    {
        const StackAudioRenderContextDescender descender(inContext);
        AudioTrackGroup* const group = GetMixTrack()->GetGroup();
        MixGraph graph(inContext, GetAudioFrameRate(), group ? group->FindTracksWithFile() : AudioTrackSet());
        for (const AudioTrackImplRef& input : mInputs) graph.Add(input, /*inIsSilent=*/input->GetTrack().IsMuted());
        return graph.CreateRenderer(GetOutputAudioChannelLayout(), UlvoUnknownRef(this), outRenderer);
    }

private:
    const AudioTrackImplRef& GetMixTrack() const { return mInputs.back(); }

    const AudioTracks mInputs;
};

}

IAudioRenderableRef CreateMixTrackSourceAudioGenerator(const IAudioTrackGroupRef& inGroup,
                                                       const IAudioTrackRef& inMixTrack)
{
    const AudioTrackGroupRef group(inGroup);
    const AudioTrackImplRef mixTrack(inMixTrack);
    QELCORE_REQUIRE(group != NULL && mixTrack != NULL);

    // All tracks before the mix track, and those behind it that feed it all the same.
    const std::set<AudioTrackImplRef> feeders = group->GetFeeders(mixTrack);
    AudioTracks inputs;
    bool isBefore = true;
    for (const AudioTrackImplRef& track : group->GetAudioTracks()) {
        if (track == mixTrack) isBefore = false;
        else if (isBefore || feeders.contains(track)) inputs.push_back(track);
    }
    inputs.push_back(mixTrack);
    return MakeObject<MixTrackSourceAudioGenerator>(std::move(inputs));
}

}
