/*
 * Builds an audio mix in memory and edits it through the undo history of one root object, so that
 * a test reads as a few short calls. Tracks, submixes, routes, sends and clips are added by
 * actions that pass through Do, while Use and AddTransition change the objects directly. SetValue
 * only makes an action, and the caller hands it to Do. GetName and GetInlets turn the routing that
 * results into text that a test can compare.
 */
#pragma once
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Core/IAction.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <Component/Mixer/AudioSend.h>
#include <Core/TestRoot.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <map>
#include <string>

/// An audio track group below a root of its own, and short words for what tests do to it. Times are seconds.
class TestMix {
public:
    static constexpr CV::FrameRate kRate = qelmediatypes::kFrameRate_Audio48000;
    static constexpr ZB::AudioChannelType kMono = ZB::kAudioChannelType_Mono;
    static constexpr ZB::AudioChannelType kStereo = ZB::kAudioChannelType_Stereo;
    static constexpr ZB::AudioChannelType k51 = ZB::kAudioChannelType_51;
    static constexpr ZB::AudioChannelType k16 = ZB::kAudioChannelType_16Channel;

    explicit TestMix(const CV::ISourceFactoryRef& inFactory = {}, ZB::AudioChannelType inType = kStereo)
        : mFactory(inFactory)
    {
        // Use needs mRoot here. Its own initializer has already made it, since members are set up
        // before the constructor body runs.
        Use(CV::AudioTrackGroup::Create(kRate, inType, CV::kMaxAdaptiveChannels, inFactory));
    }

    /// Goes on with another group, such as a copy or one that was loaded.
    void Use(const CV::AudioTrackGroupRef& inGroup)
    {
        // Nothing here takes the earlier group from the root. Helpers that go through mGroup work
        // on the new group from now on, but tracks that a test still holds from before are not
        // exchanged.
        mRoot->AddChild(inGroup);
        mGroup = inGroup;
    }

    void Do(const CV::IActionRef& inAction) { mRoot->Execute(inAction); }
    void Undo() { mRoot->Undo(); }
    void Redo() { mRoot->Redo(); }

    CV::AudioMixTrackRef GetMaster() const { return CV::AudioMixTrackRef(mGroup->GetMasterTrack()); }

    // A call without an argument gives the compiler nothing to deduce Channels from, so the
    // default type is what lets AddTrack() compile beside the default value.
    template <class Channels = ZB::AudioChannelType>
    CV::AudioClipTrackRef AddTrack(const Channels& inChannels = kStereo)
    {
        const CV::AudioClipTrackRef track = CV::AudioClipTrack::Create(inChannels, kRate, mFactory);
        Do(mGroup->CreateAppendClipTrackAction(track));
        return track;
    }

    // The track belongs to no group until an action appends it, so a test can also use it to try
    // such an action itself.
    static CV::AudioMixTrackRef MakeSubMix(const ZB::AudioChannelLayout& inChannels = ZB::MakeStereoChannelLabels())
    {
        return CV::AudioMixTrack::Create(CV::kAudioTrackType_Submix, inChannels, kRate, {});
    }

    CV::AudioMixTrackRef AddSubMix(const ZB::AudioChannelLayout& inChannels = ZB::MakeStereoChannelLabels())
    {
        const CV::AudioMixTrackRef track = MakeSubMix(inChannels);
        Do(mGroup->CreateAppendSubMixTrackAction(track));
        return track;
    }

    void Route(const CV::IAudioTrackRef& inTrack, const CV::IAudioTrackRef& inTarget)
    {
        // An empty inTarget is allowed and turns into kAudioMixTrack_None, since the action takes
        // an ID and not a track.
        Do(mGroup->CreateAssignAudioTrackAction(inTrack, inTarget ? inTarget->GetTrackID() : CV::kAudioMixTrack_None));
    }

    // Unlike in Route, inTarget must not be empty, because its ID is read at once. The action does
    // not hand back the send, so it is looked up by its index afterwards.
    CV::AudioSendRef Send(const CV::AudioTrackImplRef& inTrack, CV::SInt32 inIndex, const CV::IAudioTrackRef& inTarget,
                          bool inPreFader = false)
    {
        Do(mGroup->CreateAudioSendSelectAction(inTrack, inIndex, inTarget->GetTrackID(), inPreFader));
        return inTrack->FindSend(inIndex);
    }

    // The clip is not on a track yet. Clips of one channel type share a master clip, but a child
    // clip is requested anew for each.
    CV::AudioClipTrackItemRef MakeClip(double inStart, double inEnd, ZB::AudioChannelType inType = kStereo)
    {
        const CV::IChildClipRef childClip = GetMasterClip(inType)->CreateAudioChildClip(0, kRate);
        return CV::AudioClipTrackItem::Create(childClip, CV::TickTime(inStart), CV::TickTime(inEnd), 0, mFactory,
                                              inType);
    }

    CV::AudioClipTrackItemRef AddClip(const CV::AudioClipTrackRef& inTrack, double inStart, double inEnd,
                                      ZB::AudioChannelType inType = kStereo)
    {
        const CV::AudioClipTrackItemRef item = MakeClip(inStart, inEnd, inType);
        // The item is given the index of its track before the action is made, as nothing later in
        // this helper sets it.
        item->SetTrackIndex(static_cast<CV::UInt32>(inTrack->GetIndex()));
        Do(inTrack->CreateAddItemAction(item));
        return item;
    }

    /// One of the two clips may be empty.
    CV::TransitionTrackItemRef AddTransition(const CV::AudioClipTrackRef& inTrack, double inStart, double inEnd,
                                             const CV::ClipTrackItemRef& inOutgoing,
                                             const CV::ClipTrackItemRef& inIncoming)
    {
        const CV::TickTime start(inStart);
        const CV::TickTime end(inEnd);
        const CV::TransitionTrackItemRef item(CV::TrackItemFactory::CreateTransitionTrackItem(
            CV::ImmutableString::CreateStatic("Fade"), end - start, 0, CV::kMediaType_Audio));
        item->SetSpan(start, end);
        // The alignment is the distance from the start of the transition to the cut. With an
        // outgoing clip that ends at 5 and a transition from 4 to 6 it is 5 - 4 = 1. Without an
        // outgoing clip the start of the incoming one is the cut, so at least one of them must be
        // given.
        item->SetAlignmentInternal((inOutgoing ? inOutgoing->GetEnd() : inIncoming->GetStart()) - start);
        item->SetHasOutgoingClip(bool(inOutgoing));
        item->SetHasIncomingClip(bool(inIncoming));
        // This goes straight to the track and not through Do, so the helper hands the root no
        // action that Undo could take back.
        inTrack->AddItem(item);
        // The links run both ways: the transition knows which sides it has, and each clip present
        // knows the transition at its end or start.
        if (inOutgoing) inOutgoing->SetTailTransition(item);
        if (inIncoming) inIncoming->SetHeadTransition(item);
        return item;
    }

    /// Sets the first parameter: the volume of a fader or send, the position of a panner.
    template <class Ref> static CV::IActionRef SetValue(const Ref& inComponent, float inValue)
    {
        // The step through IComponentRef lets one template serve unlike kinds of component.
        const CV::IComponentParamEditorRef param(CV::IComponentRef(inComponent)->GetParam(0));
        return param->CreateSetValueAction(ZB::Keyframe<float>(CV::kTime_Zero, inValue));
    }

    /// "A0" is the first clip track, "S0" the first submix track, "M" the master and "-" none.
    static std::string GetName(const CV::AudioTrackImplRef& inTrack)
    {
        if (!inTrack) return "-";
        // The master is a mix track too, so it must be told apart before the conversion below,
        // which would name it "S".
        if (inTrack->GetSubType() == CV::kAudioTrackType_Master) return "M";
        return (CV::AudioMixTrackRef(inTrack) ? "S" : "A") + std::to_string(inTrack->GetTrack().GetIndex());
    }

    /// What the inlets hold, in their order: "S0(A0 A1:2) M(A1 S0)". A1:2 is send 2 of A1.
    std::string GetInlets() const
    {
        // Both tracks and sends can feed an inlet, so they share one map under a common reference
        // type. It is filled for the whole group first, because a submix may be fed by a track
        // that comes later.
        std::map<CV::UlvoUnknownRef, std::string> names;
        for (const CV::AudioTrackImplRef& track : mGroup->GetAudioTracks()) {
            names[track] = GetName(track);
            for (const CV::AudioSendRef& send : track->GetSends())
                names[send] = GetName(track) + ":" + std::to_string(send->GetSendIndex());
        }
        std::string text;
        for (const CV::AudioMixTrackRef& track : mGroup->GetMixTracks()) {
            text += (text.empty() ? "" : " ") + GetName(track) + "(";
            // An open bracket at the end of the text marks the first entry, which gets no space
            // before it. A generator that is no track or send of this group shows as "?".
            for (const CV::UlvoUnknownRef& generator : track->GetInlet()->GetGenerators())
                text += (text.back() == '(' ? "" : " ") + (names.contains(generator) ? names[generator] : "?");
            text += ")";
        }
        return text;
    }

    const CV::InterfaceRef<TestRoot> mRoot = CV::MakeObject<TestRoot>();
    const CV::ISourceFactoryRef mFactory;
    CV::AudioTrackGroupRef mGroup;

private:
    CV::IMasterClipRef GetMasterClip(ZB::AudioChannelType inType)
    {
        // The reference points into the map, where the first request for a type inserts an empty
        // entry. Assigning to it below fills the entry, so the next call returns early.
        CV::IMasterClipRef& masterClip = mMasterClips[inType];
        if (masterClip) return masterClip;
        CV::MediaFactory::OfflineMediaInfo info;
        info.mFilePath = u"/films/Interview.wav";
        CV::AudioStreamInfo& audio = info.mAudioStreams.emplace_back();
        audio.mFrameRate = kRate;
        audio.mDuration = CV::TickTime(100.0);
        audio.mChannelType = inType;
        CV::IMediaRef media;
        // The media is made offline with the file marked as not found, so the path need not exist.
        CV::MediaFactory::CreateOfflineMedia(info, CV::kMediaOffline_FileNotFound, media);
        masterClip = CV::MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode);
        mRoot->AddChild(masterClip);
        return masterClip;
    }

    std::map<ZB::AudioChannelType, CV::IMasterClipRef> mMasterClips;
};
