#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

namespace CV {

/// The sound of a sequence: clip tracks, submix tracks and one master. Submix tracks and the master are the mix
/// tracks; every other track feeds one of them by its route, and further ones by sends.
///
///     clip track --+--------------> submix track --+
///                  +-- send ------> submix track --+--> master
///
/// The group also answers ITrackGroup, which has the clip tracks, and IAudioRenderable, which describes the whole mix
/// to a renderer. No track can feed itself, and the master feeds nothing: an edit that asks for either breaks a
/// contract when it runs, and changes nothing.
class IAudioTrackGroup : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"383076F9-CAB1-4FF6-B5DF-514BDE518E67"};

    /// The channels of the group are those of its master.
    virtual ZB::AudioChannelType GetChannelType() const = 0;
    virtual UInt32 GetNumChannels() const = 0;
    virtual ZB::AudioChannelLayout GetChannels() const = 0;

    /// How many channels of the 16-channel tracks are in use.
    virtual SInt32 GetNumAdaptiveChannels() const = 0;

    /// The count must be 1 to 16. Every track takes it.
    virtual IActionRef CreateSetNumAdaptiveChannelsAction(SInt32 inNumAdaptiveChannels) = 0;

    virtual SInt32 GetSubType() const = 0; // always kAudioTrackType_Master
    virtual IAudioTrackRef GetMasterTrack() const = 0;
    virtual UInt32 GetSubMixTrackCount() const = 0;

    /// Throws exInvalidTrackIndex.
    virtual IAudioTrackRef GetSubMixTrack(UInt32 inIndex) const = 0;

    /// The group's own list, which changes with the next edit. GetSubMixTracks gives a copy.
    virtual const std::vector<IAudioTrackRef>& GetSubMixTrackList() const = 0;
    virtual std::vector<IAudioTrackRef> GetSubMixTracks() const = 0;

    /// The rendered sound of the whole sequence, as an SN::IAudioWaveform. Empty when nobody else holds it.
    virtual UlvoUnknownRef GetGroupSource() const = 0;

    /// The rendered sound of one clip track, as an SN::IAudioWaveform. Empty when nobody else holds it.
    virtual UlvoUnknownRef GetTrackSource(UInt32 inTrackIndex) const = 0;

    /// Adds a track from TrackFactory::CreateAudioMixTrack. It gets a new ID and feeds the master.
    virtual IActionRef CreateAppendSubMixTrackAction(const IAudioTrackRef& inMixTrack) = 0;

    /// Adds the track at a place. With an index past the end the edit fails when it runs.
    virtual IActionRef CreateInsertSubMixTrackAction(const IAudioTrackRef& inMixTrack, UInt32 inIndex) = 0;

    /// The tracks that fed the removed one feed the master afterwards; sends to it are removed.
    /// Throws exInvalidTrackIndex.
    virtual IActionRef CreateRemoveSubMixTrackAction(UInt32 inIndex) = 0;

    /// Walks over the mix tracks: the submix tracks in their order, then the master, then kAudioMixTrack_None.
    /// A track that is none of them gives the first.
    virtual UInt32 GetNextMixTrackID(const IAudioTrackRef& inMixTrack) const = 0;

    /// Routes a track of this group to a mix track; with an ID that none has, it feeds nothing.
    /// When the new mix track has other channels than the old one, the track gets a new panner.
    virtual IActionRef CreateAssignAudioTrackAction(const IAudioTrackRef& inTrack, UInt32 inMixTrackID) = 0;

    /// Gives the track a send of that index to a mix track, or with kAudioMixTrack_None removes it.
    /// A send that had another target is replaced by a new one with default settings. Empty when nothing would change.
    virtual IActionRef CreateAudioSendSelectAction(const IAudioTrackRef& inTrack, SInt32 inSendIndex, UInt32 inTargetID,
                                                   bool inPreFader) = 0;

    /// Bits that only the host understands. They are saved and hashed; setting them is not undone.
    virtual void SetAutomationSafeFlags(SInt32 inFlags) = 0;
    virtual SInt32 GetAutomationSafeFlags() const = 0;

    /// While a clip track is soloed, the clip tracks that are not are silent; submix tracks do the same among
    /// themselves. Acts at once, also on a renderer that is playing, and is not undone. Only a locked track that is
    /// heard from its rendered file follows with the next renderer. Like an edit, it waits for BuildSourceFiles.
    virtual void SetTrackSolo(const IAudioTrackRef& inTrack, bool inSolo) = 0;

    /// The file of the mix with only this clip track heard: one camera. Empty before BuildMulticamSource.
    virtual SN::IAudioSourceFileRef GetMulticamSource(UInt32 inTrackIndex) = 0;

    /// Renders that file and waits for it. Edits wait too. inAbort may be empty. Builds of one group must not overlap.
    virtual void BuildMulticamSource(UInt32 inTrackIndex, const ZB::IAbortRef& inAbort) = 0;

    /// The renderer of the mix with every other clip track silent.
    virtual Result CreateSoloTrackRenderer(const SN::IAudioRenderContextRef& inContext, UInt32 inTrackIndex,
                                           SN::IAudioGeneratorRef& outRenderer) = 0;

    /// A measure of the work of playing the mix live: 1, and 1 for every five clips, and 8 for each effect on a clip.
    /// It looks at every clip.
    virtual UInt32 EstimateRenderLoad() const = 0;
};

/// Sent by an audio track group (mParam1) when a submix track has come or gone.
struct AudioTrackGroupStructureChangedMessage
    : SimpleMessage<AudioTrackGroupStructureChangedMessage, IAudioTrackGroupRef> {
    using SimpleMessage::SimpleMessage;
};

/// What one mix track of the group puts out, as a sound of its own. It stands on the tracks that the group has now.
/// A muted mix track is silent here, although muting does not silence it in the mix of the group.
IAudioRenderableRef CreateMixTrackSourceAudioGenerator(const IAudioTrackGroupRef& inGroup,
                                                       const IAudioTrackRef& inMixTrack);

}
