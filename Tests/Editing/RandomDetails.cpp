// The edits of RandomEditor that move no item: effects, keyframes, speed curves, markers and the mixer.
#include "RandomEditor.h"
#include "RandomMedia.h"
#include <CV/Clip/ITimeRemapping.h>
#include <CV/Content/IContent.h>
#include <CV/Sequence/TrackFactory.h>
#include <Clip/Clip.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Component/TestFilters.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Track/ClipTrackItem.h>

namespace TestEditing {
namespace {

// With five effects on a clip ChangeEffects adds no more and works on those already there. With
// three submixes ChangeSubmixes only removes one.
constexpr UInt32 kMostEffects = 5, kMostSubmixes = 3;
constexpr SInt32 kSlotCount = 2;
constexpr TickTime kKeyframedTime(3.0);
const ImmutableString kEffectProperty = ImmutableString::CreateStatic("Color Label");

// Asks over the whole range of time, so keyframes outside the visible part of a clip are listed
// too. ChangeSpeedCurve takes the entries before and after an index as neighbours in time.
std::vector<TickTime> GetKeyframeTimes(const IComponentParamRef& inParam)
{
    std::vector<TickTime> times;
    inParam->GetKeyframeList(kTime_Min, kTime_Max, times);
    return times;
}

}

// Effects and their keyframes

ClipTrackItemRef RandomEditor::ChooseClipToChange(const std::function<bool(const ClipTrackItem&)>& inIsPreferred)
{
    // Clips that meet the predicate are favoured but not guaranteed: one draw in three comes from
    // all clips, and so does every draw when none is preferred or no predicate is given. A caller
    // that depends on the property has to test the result again, as ChangeCamera does with its
    // content.
    std::vector<TrackItemRef> preferred;
    for (const TrackItemRef& clip : mClips)
        if (inIsPreferred && inIsPreferred(*ClipTrackItemRef(clip).Get())) preferred.push_back(clip);
    const ClipTrackItemRef item(mDice.Pick(preferred.empty() || mDice.OneIn(3) ? mClips : preferred));
    Note(ToText(*item.Get()));
    // The change is expected to show only within the clip's own span. A caller whose edit reaches
    // further, or nowhere, has to set this after the call, since it is overwritten here.
    mEdit.mReach = {item->GetStart(), item->GetEnd()};
    mEdit.mIgnoresLocks = true;
    return item;
}

ClipTrackItemRef RandomEditor::ChooseClipWithEffects()
{
    return ChooseClipToChange(
        [](const ClipTrackItem& inItem) { return inItem.GetComponentChain()->HasNonIntrinsicComponents(); });
}

IActionRef RandomEditor::ChangeEffects()
{
    const ClipTrackItemRef item = ChooseClipWithEffects();
    const Components effects = item->GetComponentChain()->GetComponents();
    const IComponentChainEditorRef editor(item->GetComponentChain());
    // An empty chain goes straight to adding, so the picks in this branch have something to choose
    // from. With one to four effects a third of the edits change an existing one, and with five or
    // more they all do.
    if (effects.size() >= kMostEffects || (!effects.empty() && mDice.OneIn(3))) {
        const IComponentRef effect = mDice.Pick(effects);
        if (Choose("property", 6)) {
            // The property is set either on the effect itself or on its first parameter, so both
            // kinds of owner are covered.
            const UlvoUnknownRef owner = mDice.OneIn(2) ? UlvoUnknownRef(effect) : UlvoUnknownRef(effect->GetParam(0));
            return IPropertyActionsRef(owner)->CreateSetValueAction(kEffectProperty, mDice.Between(0, 9));
        }
        if (Choose("bypass", 3)) return effect->CreateSetBypassAction(!effect->IsBypassed());
        // Both picks come from the same list, so an effect may also be moved to the place it
        // already has.
        if (Choose("move", 3)) return editor->CreateMoveComponentAction(effect, mDice.Pick(effects));
        // A load may bring back a channel volume that was removed alone.
        const bool comesBack = effect->IsIntrinsic() && item->GetMediaType() == kMediaType_Audio;
        // For a channel volume the number falls from 4 to 1, which favours clearing the chain over
        // removing that one component.
        if (Choose("clear", comesBack ? 1 : 4)) return editor->CreateClearComponentsAction();
        return editor->CreateRemoveComponentAction(effect);
    }
    // Attributes are pasted only between clips of the same media type. If the types differ, or the
    // choice falls against pasting, the code below appends a new effect instead.
    if (const ClipTrackItemRef source = PickClip(); source->GetMediaType() == item->GetMediaType() && Choose("paste"))
        return editor->CreatePasteAttributesAction(source->GetComponentChain(), source->GetClip()->GetTimeTransform(),
                                                   item->GetClip()->GetTimeTransform(), mSequence, item);
    const bool isVideo = item->GetMediaType() == kMediaType_Video;
    return editor->CreateAppendComponentAction(isVideo ? CreateTestVideoEffect(kVideoEffect)
                                                       : CreateTestAudioEffect(kAudioEffect, {0.5f}, kEffectDelay));
}

ZB::KeyframePtr RandomEditor::MakeKeyframe(const IComponentParamRef& inParam, const TickTime& inTime)
{
    using namespace ZB;
    // The parameter's own start value supplies an object of the right keyframe class, which the
    // static casts below depend on. Position, mode and value are then overwritten.
    const KeyframePtr keyframe = inParam->GetStartValue();
    keyframe->mPosition = inTime;
    const UInt32 mode = mDice.Pick({kfInterpolation_Linear, kfInterpolation_Hold, kfInterpolation_Bezier});
    // A mode that the parameter does not support is dropped, and the keyframe keeps the one it
    // came with.
    if (inParam->SupportsInterpolationMode(mode)) keyframe->mTemporalMode = mode;
    // Ten even steps from 0 to 1: a throw of 3 gives about 0.33 and 9 gives exactly 1. A point
    // takes the value and its complement, here about (0.33, 0.67).
    const float value = static_cast<float>(mDice.Between(0, 9)) / 9;
    if (inParam->GetType() == kParamType_Bool) static_cast<Keyframe<bool>&>(*keyframe).mValue = mDice.OneIn(2);
    else if (inParam->GetType() == kParamType_Float32) static_cast<Keyframe<float>&>(*keyframe).mValue = value;
    else if (inParam->GetType() == kParamType_Point) static_cast<PointKeyframe&>(*keyframe).mValue = {value, 1 - value};
    else AddToKeyframeValue(*keyframe, mDice.Between(0, 9));
    return keyframe;
}

IActionRef RandomEditor::ChangeKeyframes()
{
    // An empty item stands for a mixer strip from here on. It decides where the parameters come
    // from, how time is counted and which call moves the keyframes.
    const ClipTrackItemRef item = mDice.OneIn(3) ? ClipTrackItemRef() : ChooseClipWithEffects();
    const ComponentParams params = item ? GetParams(*item.Get()) : GetParams(ChooseStrip());
    if (params.empty()) return {};
    // The first parameter that already has keyframes is preferred, because removing, updating and
    // moving need some. One time in three any parameter may be taken, which also gives others
    // their first keyframe.
    const auto keyframed = std::ranges::find_if(params, [](const auto& inParam) { return !inParam->IsEmpty(); });
    const IComponentParamRef param = keyframed == params.end() || mDice.OneIn(3) ? mDice.Pick(params) : *keyframed;
    Note(Ulvo::MakeStdString(param->GetName()));

    const IComponentParamEditorRef editor(param);
    // Keyframes of a clip are counted in the time of its media, so the draw starts at the native
    // in point. Those of a strip start at zero.
    const TickTime time = (item ? item->GetClip()->GetNativeInPoint() : kTime_Zero) + PickTime(kKeyframedTime);
    const std::vector<TickTime> times = GetKeyframeTimes(param);
    if (Choose("set", 8)) return editor->CreateSetValueAction(*MakeKeyframe(param, kTime_Zero));
    if (Choose("lock", param->IsLocked() ? 2 : 12)) return editor->CreateSetLockedAction(!param->IsLocked());
    // Switching that of a point on is announced only with its first keyframe.
    const bool isHeard = param->IsTimeVarying() || param->GetType() != ZB::kParamType_Point;
    if (isHeard && Choose("stopwatch", 12)) return editor->CreateSetTimeVaryingAction(!param->IsTimeVarying());
    // Without keyframes this branch is always taken, and everything below relies on that: it picks
    // from the times and reads the first of them. The parameter is made time-varying before the
    // keyframe is added, and both form one action.
    if (times.empty() || Choose("add"))
        return CompoundAction::Create(
            {editor->CreateSetTimeVaryingAction(true), editor->CreateAddKeyframeAction(MakeKeyframe(param, time))});
    if (Choose("remove", 4)) return editor->CreateRemoveKeyframeAction(mDice.Pick(times));
    if (Choose("remove-range", 8)) return editor->CreateRemoveKeyframeRangeAction(time, time + kKeyframedTime);
    if (Choose("remove-all", 8)) return editor->CreateSetTimeVaryingAction(false);
    // The new keyframe takes the time of an existing one, so it changes that one's value and mode
    // instead of adding another.
    if (Choose("update", 4)) return editor->CreateUpdateKeyframeAction(MakeKeyframe(param, mDice.Pick(times)));

    // Keeps the earliest keyframe from going below zero. With the first at 1 s, an offset of -2 s
    // becomes -1 s and lands it on zero.
    const TickTime offset = std::max(ChooseOffset(), -times.front());
    if (Choose("all", 4)) return editor->CreateOffsetKeyframesAction(offset);
    // The sequence editor's move wants a clip item, which a strip does not have, so a single
    // keyframe is moved through the parameter's own editor.
    if (!item) return editor->CreateMoveKeyframeAction(*param->GetKeyframe(mDice.Pick(times)), time, 0);
    const IKeyframeSelectionRef selection = KeyframeSelectionFactory::CreateSelection(param);
    // Each keyframe joins with even odds, so the selection may hold all of them, some or none.
    for (const TickTime& selected : times)
        if (mDice.OneIn(2)) selection->AddItem(selected);
    return mEditor->CreateMoveKeyframesAction(item, selection, offset, kTime_Zero, kTime_Zero, {},
                                              /*inKeyframesOnly=*/true);
}

// As in a host, the keyframes of a curve keep their order, and those at its ends stay.
IActionRef RandomEditor::ChangeSpeedCurve()
{
    const ClipTrackItemRef item =
        ChooseClipToChange([](const ClipTrackItem& inItem) { return ClipRef(inItem.GetClip())->IsRemapped(); });
    const IComponentParamRef curve = item->GetClip()->GetTimeRemapping()->GetSpeedParam();
    const IComponentParamEditorRef editor(curve);
    const std::vector<TickTime> times = GetKeyframeTimes(curve);
    // Starting at 1 leaves the first keyframe alone. The curve must have at least two keyframes
    // for this range to hold anything.
    const SInt64 index = mDice.Between(1, std::ssize(times) - 1);
    const bool isLast = index == std::ssize(times) - 1;
    const TickTime frame(1, mSequence->GetVideoFrameRate());
    // The new time stays at least a frame away from both neighbours. At 25 frames per second, with
    // neighbours at 1 s and 3 s, it lies between 1.04 s and 2.96 s. The last keyframe has no right
    // neighbour and may go up to three seconds later, less a frame.
    const TickTime earliest = times[index - 1] + frame;
    const TickTime latest = (isLast ? times[index] + kKeyframedTime : times[index + 1]) - frame;
    // Neighbours closer than two frames leave a negative span, which becomes zero here. The time
    // then lies past the latest one, and the test below gives up.
    const TickTime time = earliest + PickTime(std::max(latest - earliest, kTime_Zero));
    Note("keyframe " + std::to_string(index) + " at " + ToText(time));

    // Removing needs no free place, so it comes before the test for room. The last keyframe is not
    // removed, as it ends the curve.
    if (!isLast && Choose("remove", 3)) return editor->CreateRemoveKeyframeAction(times[index]);
    if (time > latest) return {};
    // A new keyframe goes between the previous one and the chosen one, and only if more than a
    // frame is left before the latter.
    if (time < times[index] - frame && Choose("add")) {
        // The value of a speed keyframe is a time in the content, given in seconds, so a time is
        // drawn and moved by the content's place on tape before it is converted.
        const TickTime shown = PickTime(kRemappedTime - frame) - GetPlaceOnTape(item->GetClip()->GetContent());
        ZB::Keyframe<double> keyframe(time, shown.ToSeconds());
        keyframe.mTemporalMode = ZB::kfInterpolation_Time;
        return editor->CreateAddKeyframeAction(keyframe);
    }
    const IKeyframeSelectionRef selection = KeyframeSelectionFactory::CreateSelection(curve);
    selection->AddItem(times[index]);
    // Taking the tail along moves what follows on the track, so it is not tried on a locked one.
    // The reach then has to run to the end of time instead of ending with the clip.
    const bool movesTail = !item->GetClipTrack()->IsLocked() && Choose("with-tail");
    if (movesTail) mEdit.mReach.mEnd = kTime_Max;
    const TickTime offset = time - times[index];
    return mEditor->CreateMoveKeyframesAction(item, selection, offset, kTime_Zero, offset, {},
                                              /*inKeyframesOnly=*/!movesTail);
}

IActionRef RandomEditor::ChangeCamera()
{
    const auto getContent = [](const ClipTrackItem& inItem) {
        return ISequenceContentRef(inItem.GetClip()->GetContent());
    };
    const ISequenceContentRef content =
        getContent(*ChooseClipToChange([&](const ClipTrackItem& inItem) { return bool(getContent(inItem)); }).Get());
    // The choice above only prefers clips that play a sequence, so it may bring one with other
    // content, for which there is no camera to change.
    if (!content) return {};
    if (Choose("multicam")) return content->CreateSetIsMulticamAction(!content->IsMulticam());
    return content->CreateSelectTrackIndexAction(static_cast<SInt32>(mDice.Between(0, 2)));
}

// Markers

IActionRef RandomEditor::ChangeMarkers()
{
    const auto getMarkers = [](const ClipTrackItem& inItem) { return IMarkerOwnerRef(inItem.GetClip())->GetMarkers(); };
    const auto hasMarkers = [&](const ClipTrackItem& inItem) { return getMarkers(inItem)->GetMarkerCount() > 0; };
    // This has to come first: choosing a clip below replaces it with that clip's span. Only
    // markers of the sequence itself keep the empty reach.
    mEdit.mReach = kNoTimes;
    const IMarkersRef markers =
        Choose("sequence", 3) ? mSequence->GetMarkers() : getMarkers(*ChooseClipToChange(hasMarkers).Get());
    MarkerList list;
    markers->GetMarkersOfType(list);

    // Whole seconds, so that markers meet each other.
    const TickTime time = mDice.OneIn(2) ? TickTime(1.0) * mDice.Between(0, 2) : PickTime(kKeyframedTime);
    // An empty list always leads to a new marker, so the pick below has at least one to choose
    // from.
    if (list.empty() || Choose("add")) {
        const UTF16String name = Ulvo::MakeString("Marker " + std::to_string(mDice.Between(1, 99)));
        return markers->CreateAddMarkerAction(MarkerFactory::CreateMarker(
            name, time, PickTime(TickTime(1.0)), markers->GetSpeed(), markers->GetTimeOffset(), u"", u"Comment"));
    }
    const IMarkerRef marker = mDice.Pick(list);
    // The choice is stored before it is tested, so the flag is set for a move and stays false for
    // the other changes.
    mEdit.mRunsOnce = Choose("move");
    if (mEdit.mRunsOnce) return markers->CreateMoveMarkerAction(marker, time);
    // The drawn time serves as a length here, and whole seconds start at zero, so a marker may
    // also lose its length.
    if (Choose("length", 3)) return marker->CreateSetMarkerDurationAction(time);
    return Choose("remove-all", 4) ? markers->CreateRemoveMarkersAction({}) : markers->CreateRemoveMarkerAction(marker);
}

// The mixer

AudioTrackGroupRef RandomEditor::GetMixer() const
{
    return AudioTrackGroupRef(mSequence->GetTrackGroup(kMediaType_Audio));
}

IAudioTrackRef RandomEditor::ChooseStrip()
{
    const IAudioTrackRef strip = mDice.Pick(GetMixer()->GetAudioTracks());
    Note("#" + std::to_string(strip->GetTrackID()));
    // Settings of the mixer change no clip, so callers start with an empty reach. Code that picks
    // a clip instead gets its reach from ChooseClipToChange.
    mEdit.mReach = kNoTimes;
    return strip;
}

IActionRef RandomEditor::ChangeSubmixes()
{
    const AudioTrackGroupRef mixer = GetMixer();
    const auto index = static_cast<UInt32>(mDice.Between(0, kMostSubmixes - 1));
    const UInt32 count = mixer->GetSubMixTrackCount();
    mEdit.mReach = kNoTimes;
    // The index is 0 to 2. With one submix, 0 removes it or inserts another before it, while 1 and
    // 2 append. With three, each index is valid and one is always removed.
    if (count == kMostSubmixes || (index < count && Choose("remove")))
        return mixer->CreateRemoveSubMixTrackAction(index);
    const IAudioTrackRef submix = TrackFactory::CreateAudioMixTrack(ChooseChannels(), mixer->GetFrameRate(), {});
    return index < count ? mixer->CreateInsertSubMixTrackAction(submix, index)
                         : mixer->CreateAppendSubMixTrackAction(submix);
}

IActionRef RandomEditor::Route()
{
    const AudioTrackGroupRef mixer = GetMixer();
    const IAudioTrackRef strip = ChooseStrip();
    const AudioMixTrackRef target = Choose("nowhere", 8) ? AudioMixTrackRef() : mDice.Pick(mixer->GetMixTracks());
    const UInt32 targetID = target ? target->GetTrackID() : kAudioMixTrack_None;
    Note("to #" + std::to_string(targetID));
    // A refusal is expected when the master is routed anywhere, or when the target already feeds
    // the strip, as that would close a loop. If submix A goes into B, then routing B into A must
    // be refused. Routing to nowhere is not expected to fail.
    mEdit.mIsRefused = target && (strip == mixer->GetMasterTrack() || mixer->Feeds(target, AudioTrackImplRef(strip)));
    if (!Choose("send")) return mixer->CreateAssignAudioTrackAction(strip, targetID);
    const auto slot = static_cast<SInt32>(mDice.Between(0, kSlotCount - 1));
    return mixer->CreateAudioSendSelectAction(strip, slot, targetID, Choose("pre-fader"));
}

IActionRef RandomEditor::ChangeStrip()
{
    const IAudioTrackRef strip = ChooseStrip();
    const auto slot = static_cast<SInt32>(mDice.Between(0, kSlotCount - 1));
    // Drawn once before the branches, since moving a send, moving a filter and adding one all use
    // it.
    const bool isPreFader = Choose("pre-fader");
    if (Choose("mode", 6))
        return strip->CreateSetAutomationModeAction(mDice.Pick({kAutomationMode_Off, kAutomationMode_Read}));
    if (Choose("move-send", 4)) return strip->CreateMoveSendAction(slot, isPreFader);
    // Components that are not audio filters give an empty reference here and do not count as
    // filling the slot.
    const auto isInSlot = [&](const IComponentRef& inComponent) {
        const IAudioFilterComponentRef effect(inComponent);
        return effect && effect->GetFilterIndex() == slot;
    };
    // Removing and moving are tried only on a filled slot. If neither is chosen, a filter is added
    // to that slot although it is taken.
    if (std::ranges::any_of(IComponentOwnerRef(strip)->GetComponentChain()->GetComponents(), isInSlot)) {
        if (Choose("remove")) return strip->CreateRemoveFilterAction(slot);
        if (Choose("move")) return strip->CreateMoveFilterAction(slot, isPreFader);
    }
    const auto filter = MakeObject<TestAudioFilter>(kAudioEffect, std::vector{0.5f}, kEffectDelay);
    return strip->CreateAddFilterAction(slot, filter, isPreFader);
}

IActionRef RandomEditor::Mute()
{
    // ChooseStrip sets the same reach, but the branch with a video track does not pass through it.
    mEdit.mReach = kNoTimes;
    const ITrackRef track = mDice.OneIn(2) ? ITrackRef(ChooseStrip()) : ITrackRef(ChooseTrack(kMediaType_Video));
    return track->CreateSetMutedAction(Choose("on", 4));
}

}
