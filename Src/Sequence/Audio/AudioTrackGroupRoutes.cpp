/*
 * Decides which mix track the tracks and sends of a group feed, and keeps those routes from
 * running in circles. Routes are held as IDs on the tracks and sends, so ConnectTracks first has
 * RouteChecker cut those that can't stand, and then gathers for each mix track the generators that
 * feed its inlet. Panners and sends whose channel count doesn't fit the mix track are renewed on
 * the way. GetFeeders reads the same IDs backwards to tell what reaches a track, directly or
 * through others.
 */
#include "SignalPath.h"
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/AudioSend.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Utils/DepthLimits.h>
#include <algorithm>
#include <map>
#include <set>

// The routes of an audio track group: where they lead, and how those of a copy or a document are made sound.
namespace CV {
namespace {

/// Follows the routes and sends of every track once, and cuts those that lead nowhere or back to where they began.
class RouteChecker {
public:
    explicit RouteChecker(const AudioTrackGroup& inGroup) : mMaster(inGroup.GetMasterTrack())
    {
        for (const AudioMixTrackRef& track : inGroup.GetMixTracks()) mMixTracks[track->GetTrackID()].mTrack = track;
    }

    void Check(const AudioTrackImplRef& inTrack)
    {
        // A mix track goes through Follow, which marks it, so it is not walked again when a later
        // track leads to it. Other tracks are not in mMixTracks, so no way can lead back to them.
        if (AudioMixTrackRef(inTrack)) Follow(inTrack->GetTrackID());
        else CheckOutputs(inTrack);
    }

private:
    struct MixTrack {
        AudioMixTrackRef mTrack;
        bool mIsReached = false;
        UInt32 mLength = 0; // of its longest way, itself included; 0 while its ways are being followed
    };

    /// Answers the length of the longest way on from a mix track, or 0 when it must not be fed from here.
    UInt32 Follow(UInt32 inMixTrackID)
    {
        const auto found = mMixTracks.find(inMixTrackID);
        if (found == mMixTracks.end()) return 0;
        // The reference stays good through the recursion, since the map gets no new entries once
        // the constructor is done.
        MixTrack& target = found->second;
        // The mark is set before the walk goes on. If A feeds B and B feeds A, the walk from A
        // comes back to A while its length is still 0, and so the route from B is the one that is
        // cut.
        if (!std::exchange(target.mIsReached, true)) target.mLength = CheckOutputs(target.mTrack);
        return target.mLength;
    }

    UInt32 CheckOutputs(const AudioTrackImplRef& inTrack)
    {
        const StackLimit limit(mOutermostCall);
        UInt32 length = 1;
        const auto canFeed = [&](UInt32 inMixTrackID) {
            // The master ends every way, so whatever it is assigned to or sends to counts as a
            // dead end and is cut below.
            const UInt32 rest = inTrack == mMaster ? 0 : Follow(inMixTrackID);
            AddToChain(length, rest);
            return rest > 0;
        };
        if (!canFeed(inTrack->GetAssign())) {
            // A route that would close a circle goes to the master instead, which keeps the track
            // in the mix. A route to an ID that no mix track has goes nowhere, as does that of the
            // master itself.
            const bool closesCircle = inTrack != mMaster && mMixTracks.contains(inTrack->GetAssign());
            inTrack->SetAssignQuietly(closesCircle ? mMaster->GetTrackID() : kAudioMixTrack_None);
        }
        for (const AudioSendRef& send : inTrack->GetSends())
            if (!canFeed(send->GetTargetID())) send->SetTarget({});
        return length;
    }

    const AudioTrackImplRef mMaster;
    std::map<UInt32, MixTrack> mMixTracks;
    const char* mOutermostCall = nullptr;
};

}

AudioMixTrackRef AudioTrackGroup::FindMixTrack(UInt32 inMixTrackID) const
{
    // Answered before any ID is compared, so that a route to nowhere can't match a track that
    // carries this very value.
    if (inMixTrackID == kAudioMixTrack_None) return {};
    if (mMasterTrack->GetTrackID() == inMixTrackID) return AudioMixTrackRef(mMasterTrack.Get());
    for (const IAudioTrackRef& track : mSubMixTracks)
        if (track->GetTrackID() == inMixTrackID) return AudioMixTrackRef(track);
    return {};
}

// Matches by position, not by ID: the sub mix track at index 2 of the source gives the one at
// index 2 here. This group must therefore hold its sub mix tracks in the order of the source.
AudioMixTrackRef AudioTrackGroup::FindCopiedMixTrack(const AudioTrackGroup& inSource, UInt32 inMixTrackID) const
{
    const AudioMixTrackRef original = inSource.FindMixTrack(inMixTrackID);
    if (!original) return {};
    if (original == inSource.GetMasterTrack()) return AudioMixTrackRef(GetMasterTrack());
    return AudioMixTrackRef(GetSubMixTrack(static_cast<UInt32>(original->GetIndex())));
}

IAudioPanProcessorRef AudioTrackGroup::CreatePanner(const AudioTrackImplRef& inTrack,
                                                    const AudioMixTrackRef& inMixTrack) const
{
    const ZB::AudioChannelType inputType = inTrack->GetChannelType();
    const ZB::AudioChannelType outputType = inMixTrack->GetChannelType();
    const IAudioPanProcessorRef panner =
        CreatePannerBetween(inputType, inTrack->GetChannels(), outputType, inMixTrack->GetChannels());
    panner->SetNumAdaptiveChannels(GetNumChannelsInUse(panner));
    return panner;
}

SInt32 AudioTrackGroup::GetNumChannelsInUse(const IAudioPanProcessorRef& inPanner) const
{
    // One type that is not standard is enough to leave the group's count aside. The panner then
    // uses as many channels as it puts out, but at least 1 even if its list is empty.
    const bool isByTypes = PanProcessorFactory::IsStandardType(inPanner->GetInputChannelType()) &&
                           PanProcessorFactory::IsStandardType(inPanner->GetOutputChannelType());
    if (isByTypes) return mNumAdaptiveChannels;
    const std::size_t numChannels = InterfaceRef<AudioPanProcessor>(inPanner)->GetOutputChannelList().size();
    return static_cast<SInt32>(std::clamp<std::size_t>(numChannels, 1, kMaxAdaptiveChannels));
}

void AudioTrackGroup::UpdateChannelsInUse(const AudioTrackImplRef& inTrack) const
{
    const IAudioPanProcessorRef& panner = inTrack->GetPanProcessor();
    if (panner) inTrack->SetPannerNumAdaptiveChannels(GetNumChannelsInUse(panner));
}

AudioTrackSet AudioTrackGroup::GetFeeders(const AudioTrackImplRef& inTrack) const
{
    std::map<UInt32, AudioTracks> directFeeders; // by the ID of what they feed
    for (const AudioTrackImplRef& track : GetAudioTracks()) {
        directFeeders[track->GetAssign()].push_back(track);
        for (const AudioSendRef& send : track->GetSends()) directFeeders[send->GetTargetID()].push_back(track);
    }
    // Tracks that feed nothing would otherwise count as feeders of a track whose ID has this
    // value.
    directFeeders.erase(kAudioMixTrack_None);

    // The track counts as its own feeder. With a clip track C feeding S and S feeding the master
    // M, the answer for M is M, S and C. A track is pending only when it is new to the set, so the
    // search ends even if the routes run in a circle.
    AudioTrackSet feeders{inTrack};
    AudioTracks pending{inTrack};
    while (!pending.empty()) {
        const UInt32 id = pending.back()->GetTrackID();
        pending.pop_back();
        for (const AudioTrackImplRef& track : directFeeders[id])
            if (feeders.insert(track).second) pending.push_back(track);
    }
    return feeders;
}

bool AudioTrackGroup::Feeds(const AudioTrackImplRef& inTrack, const AudioTrackImplRef& inOther) const
{
    return GetFeeders(inOther).contains(inTrack);
}

void AudioTrackGroup::ConnectTracks()
{
    const AudioTracks tracks = GetAudioTracks();
    RouteChecker checker(*this);
    // All routes are checked before any is read below, since the check may change the assignment
    // of a track or the target of a send.
    for (const AudioTrackImplRef& track : tracks) checker.Check(track);

    std::map<UInt32, AudioGenerators> feeders; // by the ID of what they feed
    for (const AudioTrackImplRef& track : tracks) {
        feeders[track->GetAssign()].emplace_back(track);
        for (const AudioSendRef& send : track->GetSends()) feeders[send->GetTargetID()].emplace_back(send);
    }
    for (const AudioMixTrackRef& mixTrack : GetMixTracks()) {
        // A mix track that nothing feeds gets an empty list here, which clears what its inlet held
        // before.
        const AudioGenerators& generators = feeders[mixTrack->GetTrackID()];
        mixTrack->GetInlet()->SetGenerators(generators);
        const UInt32 numChannels = mixTrack->GetNumChannels();
        for (const UlvoUnknownRef& generator : generators) {
            const AudioTrackImplRef track(generator);
            const AudioSendRef send(generator);
            if (track && track->GetOutputAudioChannelLayout().size() != numChannels)
                track->SetPanner(CreatePanner(track, mixTrack));
            if (send && GetOutputChannels(send).size() != numChannels) send->SetTarget(mixTrack);
        }
    }
    InvalidateHash();
}

}
