/*
 * Walks a sequence from the top down and throws std::runtime_error where something required does
 * not hold. LookAtSequence leads: it checks soundness first, then hands tracks, mixer, markers,
 * menus and captions to the smaller functions, which descend to clips, effects and parameters.
 * Functions that take an optional part return at once on an empty reference, so callers may pass
 * the result of a cast unchecked. GetPlaces stands apart and only gathers the times of track
 * items.
 */
#pragma once
#include <CV/CV.h>
#include <Sonarium/SonariumFactory.h>
#include <Track/TestSoundness.h>
#include <Zephyrbase/TimeTransform.h>
#include <stdexcept>

// What a host does with a sequence, knowing nothing of it beforehand. Most answers are dropped: asking must not throw,
// hang or upset a sanitizer. What must hold of any sequence is required.
namespace HostUse {
using namespace CV;

inline constexpr TickTime kSomeTime{1.0};

inline void Require(bool inCondition, const std::string& inFault)
{
    if (!inCondition) throw std::runtime_error(inFault);
}

// The message of the failed check is put behind inWhen, so the text of the exception tells at
// which stage the sequence was unsound.
inline void RequireSound(const ISequenceRef& inSequence, const char* inWhen)
{
    const testing::AssertionResult result = IsSound(inSequence);
    Require(result, inWhen + std::string(result.message()));
}

// Checks that the keyframe list and the lookup by time agree, then asks for values at those times
// and at two more.
inline void LookAtParam(const IComponentParamRef& inParam)
{
    inParam->GetName();
    std::vector<TickTime> times;
    inParam->GetKeyframeList(kTime_Min, kTime_Max, times);
    // The start value comes from the parameter itself, so the object that GetValue gets below
    // suits the parameter's type.
    const ZB::KeyframePtr value = inParam->GetStartValue();
    for (const TickTime& time : times) Require(bool(inParam->GetKeyframe(time)), "A listed keyframe is not found.");
    // Added only after the lookup above, since a parameter need not have a keyframe at these two
    // times. With keyframes at 0.5 and 3 seconds, values are asked at 0.5, 3, 0 and 1. Without
    // keyframes the last two still are.
    times.insert(times.end(), {kTime_Zero, kSomeTime});
    for (const TickTime& time : times) inParam->GetValue(time, nullptr, value.get());
    inParam->GetVelocity(kSomeTime);
}

inline void LookAtComponent(const IComponentRef& inComponent)
{
    inComponent->GetDisplayName();
    inComponent->GetPresetNames();
    for (const IComponentParamRef& param : inComponent->GetParams()) {
        LookAtParam(param);
        // Only parameters of video components are asked for their text form.
        if (inComponent->GetMediaType() == kMediaType_Video) param->AsUTF8String();
    }
}

inline void LookAtEffects(const IComponentOwnerRef& inOwner)
{
    // An owner may be missing or have no chain, and both mean that there is nothing to look at.
    if (!inOwner || !inOwner->GetComponentChain()) return;
    for (const IComponentRef& component : inOwner->GetComponentChain()->GetComponents()) LookAtComponent(component);
}

inline void LookAtMarkers(const IMarkerOwnerRef& inOwner)
{
    if (!inOwner) return;
    const IMarkersRef markers = inOwner->GetMarkers();
    MarkerList list;
    markers->GetMarkersOfType(list);
    markers->GetMarkersAtTime(kSomeTime, list);
    for (const IMarkerRef& marker : list) {
        marker->GetStartTime();
        marker->GetDuration();
        markers->GetNextMarker(marker);
        // The cast is not tested, so this relies on plain markers answering to the cue interface
        // too.
        IGlintCueMarkerRef(marker)->GetGlintCueMarkerData();
    }
}

inline void LookAtPicture(const ZB::IRenderableCutlistProviderRef& inProvider)
{
    // Without an installed cutlist factory no cutlist can be asked for, so the picture is passed
    // over.
    if (!inProvider || !ZB::GetCutlistFactory()) return;
    ZB::IRenderableCutlistRef cutlist;
    inProvider->GetRenderableCutlist(cutlist, /*inCreate=*/true);
    inProvider->GetRenderableCutlistWithPreviewFiles(cutlist, /*inCreate=*/true);
}

inline void LookAtSound(const IAudioRenderableRef& inSound)
{
    if (!inSound) return;
    inSound->GetOutputAudioChannelLayout();
    inSound->GetPreroll();
    inSound->GetPreviewID();
    AudioHashAccumulator hash;
    inSound->AccumulateHash(hash, /*inForce=*/true);
    SequenceSourceMap sources;
    // The sources have to be collected before the count below, which takes them as input.
    inSound->CollectSequenceSources(sources);
    CountedSourceFileMap counted;
    inSound->GetNumberOfSourceFilesToBuild(kSourceFiles_All, sources, counted);
    SN::IAudioGeneratorRef renderer;
    inSound->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer);
}

inline void LookAtClip(const IClipRef& inClip)
{
    inClip->GetInPoint();
    inClip->GetOutPoint();
    inClip->GetScaledDuration();
    inClip->GetTimeTransform()->TransformTime(kSomeTime, false);
    inClip->GetContent()->GetName();
    LookAtMarkers(IMarkerOwnerRef(inClip));
}

inline void LookAtMasterClip(const IMasterClipRef& inMasterClip)
{
    inMasterClip->GetDuration(kMediaType_Any);
    inMasterClip->HasDefaultChannelGroups();
    inMasterClip->CreateVideoChildClip(0);
    inMasterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    // No count is asked for: the loop ends at the first index where GetClip answers an empty
    // reference. A master clip without clips is left at index 0.
    for (UInt32 index = 0; const IClipRef clip = inMasterClip->GetClip(kMediaType_Any, index); ++index)
        LookAtClip(clip);
}

// Video tracks come first, then audio tracks, each in the order of its group. A missing group adds
// nothing. The list is the caller's own.
inline ClipTrackList GetClipTracks(const ISequenceRef& inSequence)
{
    ClipTrackList tracks;
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        const ITrackGroupRef group = inSequence->GetTrackGroup(mediaType);
        if (group) std::ranges::copy(group->GetClipTracks(), std::back_inserter(tracks));
    }
    return tracks;
}

// Clips and transitions are fetched separately by type, as they answer to different interfaces.
inline void LookAtTrack(const ISequenceRef& inSequence, const IClipTrackRef& inTrack)
{
    LookAtEffects(IComponentOwnerRef(inTrack));
    LookAtPicture(ZB::IRenderableCutlistProviderRef(inTrack));
    for (const ITrackItemRef& item : inTrack->GetItems(kTrackItemType_Clip)) {
        const IClipTrackItemRef clipItem(item);
        clipItem->GetMaxEnd();
        clipItem->GetChildClip()->GetName();
        inSequence->GetLink(item, /*inSearchGroups=*/true);
        LookAtClip(clipItem->GetChildClip()->GetClip());
        LookAtEffects(IComponentOwnerRef(item));
    }
    for (const ITrackItemRef& item : inTrack->GetItems(kTrackItemType_Transition)) {
        const ITransitionTrackItemRef transition(item);
        transition->GetDisplayName();
        transition->GetAlignment();
        inTrack->GetTransitionMinStart(transition);
        inTrack->GetTransitionMaxEnd(transition);
    }
}

inline void LookAtMixer(const IAudioTrackGroupRef& inMixer)
{
    if (!inMixer) return;
    std::vector<IAudioTrackRef> tracks = inMixer->GetSubMixTracks();
    tracks.push_back(inMixer->GetMasterTrack());
    // Only the submixes and the master are in the list yet. The effects of clip tracks are left to
    // LookAtTrack. With two submixes and three clip tracks this loop sees three tracks, and the
    // one below sees six.
    for (const IAudioTrackRef& track : tracks) LookAtEffects(IComponentOwnerRef(track));
    for (const IClipTrackRef& track : ITrackGroupRef(inMixer)->GetClipTracks()) tracks.emplace_back(track);
    for (const IAudioTrackRef& track : tracks) {
        // The matrix is asked of clip tracks alone, while the panner is asked of all and may be
        // missing.
        if (track->GetSubType() == kAudioTrackType_Clip) track->GetMatrix();
        if (track->GetPanner()) LookAtComponent(IComponentRef(track->GetPanner()));
    }
    inMixer->EstimateRenderLoad();
    LookAtSound(IAudioRenderableRef(inMixer));
}

// The counts are asked again on each turn, and nothing here changes the tree.
inline void LookAtMenus(const IDVDLayoutTreeRef& inTree)
{
    if (!inTree) return;
    inTree->HasOverlappingButtons();
    inTree->GetActiveMenu();
    for (UInt32 menuIndex = 0; menuIndex < inTree->GetMenuCount(kDVDMenuType_Any); ++menuIndex) {
        const IDVDMenuRef menu = inTree->GetMenu(menuIndex, kDVDMenuType_Any);
        TickTime inPoint, duration;
        menu->GetBackgroundVideoInPointAndDuration(inPoint, duration);
        if (menu->GetBackgroundVideoClip()) LookAtMasterClip(menu->GetBackgroundVideoClip());
        for (UInt32 index = 0; index < menu->GetMenuItemCount(); ++index) {
            const IDVDMenuItemRef item = menu->GetMenuItem(index);
            item->GetBounds();
            // An item is text, a button or neither. The cast gives an empty reference when it does
            // not fit, and that picks the question.
            if (const IDVDTextItemRef text(item); text) text->GetText();
            if (const IDVDButtonRef button(item); button) button->GetLink().GetLinkedItem();
        }
    }
}

/// Asks what a host asks to draw and play the sequence.
inline void LookAtSequence(const ISequenceRef& inSequence)
{
    // This comes before the walk, because the functions below follow tracks, clips and contents
    // largely without tests of their own.
    RequireSound(inSequence, "After the load:");
    // A missing group is allowed, but one that exists must have a positive frame length, since a
    // length of zero would make times impossible to divide into frames.
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        if (const ITrackGroupRef group = inSequence->GetTrackGroup(mediaType))
            Require(group->GetFrameRate().GetTicksPerFrame() > 0, "A track group has no frame rate.");
    for (const IClipTrackRef& track : GetClipTracks(inSequence)) LookAtTrack(inSequence, track);
    if (const IVideoTrackGroupRef pictures(inSequence->GetTrackGroup(kMediaType_Video)); pictures) {
        WrappedPreviewInfoVector status;
        pictures->GetSegmentStatus(kTime_Zero, inSequence->GetEnd(), status);
    }
    // A sequence without the group gives an empty reference here, which LookAtPicture accepts. The
    // same goes for the mixer below.
    LookAtPicture(ZB::IRenderableCutlistProviderRef(inSequence->GetTrackGroup(kMediaType_Video)));
    LookAtMixer(IAudioTrackGroupRef(inSequence->GetTrackGroup(kMediaType_Audio)));
    LookAtMarkers(IMarkerOwnerRef(inSequence));
    LookAtMenus(inSequence->GetDVDLayoutTree());

    std::vector<IDVDMarkerRef> dvdMarkers;
    IDVDMarkerOwnerRef(inSequence)->GetDVDMarkers()->GetMarkersCoveringTime(kSomeTime, dvdMarkers);
    if (const ICaptioningRef captions = GetCaptioningFromSequence(inSequence)) {
        qelcaptioning::CaptioningModelRef model;
        captions->GetModelFromData(kTime_Zero, inSequence->GetEnd(), {}, model);
        // The same span is asked a second time with mIs708 set, so that both kinds of caption data
        // are read.
        captions->GetModelFromData(kTime_Zero, inSequence->GetEnd(), {.mIs708 = true}, model);
    }
}

// Gives start and end of the clips and then the transitions of each track, video before audio. Two
// linked clips at 0 to 4 and 4 to 8 seconds give (0, 4), (4, 8) for the picture and the same again
// for the sound, so equal pairs are normal.
inline std::vector<std::pair<TickTime, TickTime>> GetPlaces(const ISequenceRef& inSequence)
{
    std::vector<std::pair<TickTime, TickTime>> places;
    for (const IClipTrackRef& track : GetClipTracks(inSequence)) {
        for (const TrackItemType type : {kTrackItemType_Clip, kTrackItemType_Transition})
            for (const ITrackItemRef& item : track->GetItems(type))
                places.emplace_back(item->GetStart(), item->GetEnd());
    }
    return places;
}

}
