/*
 * Reads a sequence into plain values, which can then be compared with another reading or written
 * out as text. The constructor goes through the tracks and takes down clips, transitions and ties;
 * what else belongs to a clip, such as components, keyframes and markers, is put into one string,
 * so a single comparison covers it. Times inside a clip are moved by its place on the tape, which
 * lets clips with different contents be compared. The searches for differences walk both readings
 * in time and rely on the items of a track being sorted and not overlapping.
 */
#include "TimelineState.h"
#include "RandomMedia.h"
#include <CV/Audio/IAudioSendComponent.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IComponentChain.h>
#include <Clip/AudioClip.h>
#include <Component/Param/ParamTypes.h>
#include <Marker/Marker.h>
#include <Parameter/TestParams.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <sstream>

namespace TestEditing {
namespace {

using Items = std::vector<ItemState>;

/// Speed curves are looked at in steps that meet no keyframe, or their rounding there would count.
constexpr TickTime kStepOnCurve(0.7001);

/// Each text is followed by its number, with all digits.
template <class Number, class... More>
void Append(std::string& ioText, const char* inText, Number inNumber, More... inMore)
{
    // Enough for the shortest form that reads back as the same double, which takes at most 24
    // characters, so the error code of to_chars needs no look.
    char digits[32];
    // The plus turns a bool into an int, as to_chars takes no bool.
    ioText.append(inText).append(digits, std::to_chars(digits, std::end(digits), +inNumber).ptr);
    if constexpr (sizeof...(inMore) > 0) Append(ioText, inMore...);
}

/// Without what is lost when seconds are added and taken away again. The limit lies beside the halves, where times may be.
double Round(double inSeconds)
{
    // 0.1 + 0.2 comes out as 0.3. A time that ends in half a unit goes up with 0.01 to spare, so a
    // tiny error on either side of the half gives the same result.
    constexpr double kPrecision = 1e7;
    return std::floor(inSeconds * kPrecision + 0.51) / kPrecision;
}

// For a point this overload is preferred to the template below, which hands its value straight to
// to_chars.
void AppendValue(std::string& ioText, const PointValue& inValue) { Append(ioText, "", inValue.x, "/", inValue.y); }
template <class T> void AppendValue(std::string& ioText, T inValue) { Append(ioText, "", inValue); }

/// inPlace is where the time of the keyframes begins on the tape.
template <class T> void DescribeParam(const IComponentParamRef& inParam, const TickTime& inPlace, std::string& ioText)
{
    // An exclamation mark stands for locked, a tilde for varying in time. Both are part of the
    // text that is compared, so a change of either counts as a difference.
    ioText += inParam->IsLocked() ? " !" : " ";
    if (inParam->IsTimeVarying()) ioText += '~';
    // The cast is not checked: T has to be the value type that belongs to the type of the
    // parameter, which DescribeComponents sees to.
    AppendValue(ioText, static_cast<ParamKeyframe<T>&>(*inParam->GetStartValue()).mValue);
    if (inParam->IsEmpty()) return;
    for (const auto& [seconds, value] : GetTestKeyframes<T>(inParam)) {
        // With a place of 10, a keyframe at 2 is written as 12.
        Append(ioText, ",", Round(seconds + inPlace.ToSeconds()));
        AppendValue(ioText += '=', value);
    }
}

void DescribeComponents(const Components& inComponents, const TickTime& inPlace, std::string& ioText)
{
    for (const IComponentRef& component : inComponents) {
        // An intrinsic one takes a new ID when a load makes it.
        Append(ioText, component->IsBypassed() ? " [bypassed " : " [",
               component->IsIntrinsic() ? 0 : component->GetID());
        // The conversion gives null for a component that is no send, which then has no target to
        // write.
        if (const IAudioSendComponentRef send(component); send) Append(ioText, " to #", send->GetTargetID());
        for (const IComponentParamRef& param : component->GetParams()) {
            // What is not a bool, a float or a point is read as an integer. A parameter type that
            // stores something else needs a branch of its own, as DescribeParam casts without
            // asking.
            if (param->GetType() == ZB::kParamType_Bool) DescribeParam<bool>(param, inPlace, ioText);
            else if (param->GetType() == ZB::kParamType_Float32) DescribeParam<float>(param, inPlace, ioText);
            else if (param->GetType() == ZB::kParamType_Point) DescribeParam<PointValue>(param, inPlace, ioText);
            else DescribeParam<SInt32>(param, inPlace, ioText);
        }
        ioText += ']';
    }
}

/// Its keyframes, and what it shows between them.
void DescribeCurve(const ITimeRemappingRef& inCurve, const TickTime& inPlace, std::string& ioText)
{
    // Leaves out what would be shown at or after kRemappedTime on the tape. Both times are moved
    // by the place before they are rounded.
    const auto describe = [&](const char* inText, const TickTime& inTime, const TickTime& inShown) {
        if (inShown + inPlace < kRemappedTime)
            Append(ioText, inText, Round((inTime + inPlace).ToSeconds()), ">", Round((inShown + inPlace).ToSeconds()));
    };
    const auto keyframes = GetTestKeyframes<double>(inCurve->GetSpeedParam());
    for (const auto& [seconds, shown] : keyframes) describe(" ", TickTime(seconds), TickTime(shown));
    const ZB::ITimeTransformRef transform(inCurve);
    // The samples lie at fixed times of the tape, so clips with different places are looked at in
    // the same spots: with a place of 10, the fifteenth step, 10.5015, is asked for as 0.5015.
    // Nothing is sampled up to the first keyframe, and that keyframe has to exist, as its time is
    // read here.
    for (TickTime onTape = kStepOnCurve; onTape < kRemappedTime; onTape += kStepOnCurve)
        if (const TickTime time = onTape - inPlace; time > TickTime(keyframes.begin()->first))
            describe(" at ", time, transform->TransformTime(time, /*inFirstOnly=*/false));
}

void DescribeMarkers(const IMarkersRef& inMarkers, const TickTime& inPlace, std::string& ioText)
{
    MarkerList markers;
    inMarkers->GetMarkersOfType(markers);
    for (const IMarkerRef& entry : markers) {
        const MarkerRef marker(entry);
        ioText += ' ' + Ulvo::MakeStdString(marker->GetName());
        // The start is moved to the tape, the duration is a length and stays as it is.
        Append(ioText, "@", (marker->GetNativeStartTime() + inPlace).ToSeconds(), "+",
               marker->GetNativeDuration().ToSeconds());
    }
}

Components GetComponents(const ClipTrackItem& inItem)
{
    Components components = inItem.GetComponentChain()->GetComponents();
    // The panner is not among the components of the chain and is added at the end. The media type
    // is what makes the cast to an audio item valid.
    if (inItem.GetMediaType() == kMediaType_Audio)
        components.emplace_back(static_cast<const AudioClipTrackItem&>(inItem).GetPanner());
    return components;
}

// The same for the strip of an audio track, which has a panner in any case, so there is no media
// type to ask for.
Components GetComponents(const IAudioTrackRef& inStrip)
{
    Components components = IComponentOwnerRef(inStrip)->GetComponentChain()->GetComponents();
    components.emplace_back(inStrip->GetPanner());
    return components;
}

// Keeps the order of the components and, within each, that of its parameters, so an index means
// the same parameter as long as the components do not change.
ComponentParams GetParams(const Components& inComponents)
{
    ComponentParams params;
    for (const IComponentRef& component : inComponents)
        std::ranges::copy(component->GetParams(), std::back_inserter(params));
    return params;
}

// PlaySame compares this text as a whole, so whatever is added here makes clips count as different
// when it differs.
std::string DescribeDetails(const ClipTrackItem& inItem)
{
    const ClipRef clip(inItem.GetClip());
    std::string text = inItem.IsMuted() ? " muted" : "";
    if (const ISequenceContentRef nested(clip->GetContent()); nested)
        Append(text, nested->IsMulticam() ? " camera " : " nested ", nested->GetSelectedTrackIndex());
    const TickTime place = GetPlaceOnTape(clip->GetContent());
    if (const AudioClipRef sound(clip); sound) {
        for (const auto& channel : sound->GetSecondaryContents()) {
            const IContentRef content = channel->GetContent();
            // A channel without content is written as -1 instead of being left out, so the others
            // keep their position in the text.
            Append(text, " ch", content ? channel->GetChannelIndex() : -1);
            // How far the channel lies from the main content: a place of 10 with an offset of 0.5
            // against a main place of 10 gives 0.5. Channels that run in step write nothing.
            const TickTime later = content ? GetPlaceOnTape(content) + channel->GetOffset() - place : kTime_Zero;
            if (later != kTime_Zero) Append(text, " off by ", later.ToSeconds());
        }
    }
    if (clip->IsRemapped()) DescribeCurve(clip->GetTimeRemapping(), place, text);
    DescribeComponents(GetComponents(inItem), place, text);
    DescribeMarkers(clip->GetMarkers(), place, text);
    return text;
}

// One line for each strip, then one for the markers. These times belong to the sequence and not to
// a tape, hence the place of zero.
std::string DescribeDetails(const Sequence& inSequence)
{
    std::string text;
    for (const AudioTrackImplRef& strip :
         AudioTrackGroupRef(inSequence.GetTrackGroup(kMediaType_Audio))->GetAudioTracks()) {
        Append(text, "  #", strip->GetTrackID(), " to #", strip->GetAssign(), " mode ", strip->GetAutomationMode());
        Append(text, strip->GetTrack().IsMuted() ? " muted, channels " : " channels ", strip->GetNumChannels());
        DescribeComponents(GetComponents(strip), kTime_Zero, text);
        text += '\n';
    }
    text += "  markers:";
    DescribeMarkers(inSequence.GetMarkers(), kTime_Zero, text);
    return text + '\n';
}

// Source, in and out point and speed keep their defaults, as a transition has none of its own to
// read; AreSameTransition does not look at them.
ItemState ReadTransition(const TransitionTrackItemRef& inItem)
{
    return {.mItem = inItem,
            .mStart = inItem->GetStart(),
            .mEnd = inItem->GetEnd(),
            .mAlignment = inItem->GetAlignmentInternal(),
            .mHasOutgoingClip = inItem->HasOutgoingClip(),
            .mHasIncomingClip = inItem->HasIncomingClip()};
}

// Needs items in order of time that do not overlap. It takes the first item that ends after the
// time, so an end does not belong to its item: with 0-2 and 4-6, time 2 finds 4-6, which starts
// too late, and gives null, while time 4 gives 4-6.
const ItemState* FindAt(const Items& inItems, const TickTime& inTime)
{
    const auto item = std::ranges::upper_bound(inItems, inTime, {}, &ItemState::mEnd);
    return item != inItems.end() && item->mStart <= inTime ? &*item : nullptr;
}

// Compares where the source lies against the timeline, not the in points, so a part of a cut clip
// still plays the same as the whole. A clip at 0-4 with in point 10 and its second half at 2-4
// with in point 12 both have a shift of 10. Links and groups are left out.
bool PlaySame(const ItemState& inOne, const ItemState& inOther)
{
    const TickTime shift = (inOne.mInPoint - inOne.mStart) - (inOther.mInPoint - inOther.mStart);
    return inOne.mSource == inOther.mSource && inOne.mSpeed == inOther.mSpeed &&
           inOne.mPlaysBackwards == inOther.mPlaysBackwards && inOne.mDetails == inOther.mDetails &&
           std::max(shift, -shift) < TimelineState::kRounding;
}

bool AreSameTransition(const ItemState& inOne, const ItemState& inOther)
{
    return inOne.mItem == inOther.mItem && inOne.mStart + inOne.mAlignment == inOther.mStart + inOther.mAlignment;
}

using Comparison = bool (*)(const ItemState&, const ItemState&);

/// Adds what the items cover, as far as the others have something else there.
void AddDifferences(const Items& inItems, const Items& inOthers, Comparison inAreSame, ChangedTimes& ioTimes)
{
    // Cuts each item at the edges of the others and judges the pieces. For 0-4 against a single
    // 1-2, the piece 0-1 meets nothing and is added, 1-2 is compared, and 2-4 is added.
    for (const ItemState& item : inItems) {
        for (TickTime time = item.mStart; time < item.mEnd;) {
            const ItemState* const other = FindAt(inOthers, time);
            const auto next = std::ranges::upper_bound(inOthers, time, {}, &ItemState::mStart);
            // In a gap the piece reaches to the next item, or without limit if there is none.
            // Either way the end lies after the current time, so the loop moves on.
            const TickTime otherEnd = other ? other->mEnd : next != inOthers.end() ? next->mStart : kTime_Max;
            const TickTime end = std::min(item.mEnd, otherEnd);
            if (!other || !inAreSame(item, *other)) ioTimes.Add(time, end);
            time = end;
        }
    }
}

ChangedTimes FindDifferences(const TimelineState& inOne, const TimelineState& inOther, const Guid& inMediaType,
                             Items TrackState::*inItems, Comparison inAreSame)
{
    static const Items kNoItems;
    ChangedTimes times;
    // AddDifferences sees only the times that its first list covers, so the two states are also
    // compared the other way round. Without that, a clip which exists in the second state alone
    // would be missed.
    for (const auto& [one, other] : {std::pair(&inOne, &inOther), std::pair(&inOther, &inOne)}) {
        for (const TrackState& track : one->GetTracks()) {
            if (track.mTrack->GetMediaType() != inMediaType) continue;
            const TrackState* const otherTrack = other->FindTrack(track.mTrack);
            // A track that the other state lacks is compared with an empty list, so everything on
            // it counts as different. Times of several tracks go into one result, which does not
            // tell them apart.
            AddDifferences(track.*inItems, otherTrack ? otherTrack->*inItems : kNoItems, inAreSame, times);
        }
    }
    return times;
}

char GetLetter(const Guid& inMediaType) { return inMediaType == kMediaType_Video ? 'V' : 'A'; }

/// Counts links, or groups, in the order in which they are met.
std::size_t GetNumber(const TrackItemRef& inFirstItem, std::vector<TrackItemRef>& ioMet)
{
    // An item not met before gets the next number, starting with 0. The text thus depends on the
    // order of the ties and not on which objects they are.
    const std::size_t number = std::ranges::find(ioMet, inFirstItem) - ioMet.begin();
    if (number == ioMet.size()) ioMet.push_back(inFirstItem);
    return number;
}

}

ItemState ReadClip(const ClipTrackItemRef& inItem)
{
    const ClipRef clip(inItem->GetClip());
    const TickTime place = GetPlaceOnTape(clip->GetContent());
    // Chosen so that the length of the source drops out. Forwards, a native in point of 2 at place
    // 10 gives 12. Backwards, native time is counted from the end of the source: with 20 seconds
    // of source at place 10, an in point of 5 gives 5 - 30 = -25, which is second 25 of the tape
    // with its sign turned.
    const TickTime origin = clip->GetPlayBackwards() ? clip->GetSourceDuration() + place : -place;
    return {.mItem = inItem,
            .mStart = inItem->GetStart(),
            .mEnd = inItem->GetEnd(),
            .mSource = GetTapeName(clip->GetContent()),
            .mInPoint = clip->NativeTimeToScaled(clip->GetNativeInPoint() - origin),
            .mOutPoint = clip->NativeTimeToScaled(clip->GetNativeOutPoint() - origin),
            .mSpeed = clip->GetPlaybackSpeed(),
            .mPlaysBackwards = clip->GetPlayBackwards(),
            .mDetails = DescribeDetails(*inItem.Get())};
}

ComponentParams GetParams(const ClipTrackItem& inItem) { return GetParams(GetComponents(inItem)); }
ComponentParams GetParams(const IAudioTrackRef& inStrip) { return GetParams(GetComponents(inStrip)); }

// A link or a group is taken down as its head item, so clips with the same head belong together.
// The items are stored in the order in which the track lists them, which has to be that of time
// for FindAt.
TimelineState::TimelineState(const Sequence& inSequence)
    : mFrameRate(inSequence.GetVideoFrameRate()), mDetails(DescribeDetails(inSequence))
{
    for (const auto& [mediaType, group] : inSequence.GetTrackGroups()) {
        for (const ClipTrackRef& track : group->GetClipTrackList()) {
            // The reference holds for this pass of the loop, as the next track is not added before
            // it is done.
            TrackState& state =
                mTracks.emplace_back(TrackState{track, track->IsLocked(), track->IsSyncLocked(), track->IsMuted()});
            for (const ClipTrackItemRef& item : track->GetClipItems()) {
                ItemState& clip = state.mClips.emplace_back(ReadClip(item));
                if (const LinkRef link = inSequence.FindLink(item, /*inSearchGroups=*/true))
                    clip.mLink = link->GetHeadItem();
                if (const PersistentGroupRef tied = inSequence.FindGroup(item)) clip.mGroup = tied->GetHeadItem();
            }
            for (const TransitionTrackItemRef& transition : track->GetTransitionItems())
                state.mTransitions.push_back(ReadTransition(transition));
        }
    }
}

// Looks for the track itself and not for its index, so a track that has moved up or down is still
// found. The pointer leads into this state and must not outlive it.
const TrackState* TimelineState::FindTrack(const ClipTrackRef& inTrack) const
{
    const auto track = std::ranges::find_if(mTracks, [&](const auto& inState) { return inState.mTrack == inTrack; });
    return track == mTracks.end() ? nullptr : &*track;
}

// Adds up the clips of all tracks and leaves out transitions: a pair at 0-2 on V0 and A0 counts as
// 4 seconds.
TickTime TimelineState::GetFootage() const
{
    TickTime footage;
    for (const TrackState& track : mTracks)
        for (const ItemState& clip : track.mClips) footage += clip.mEnd - clip.mStart;
    return footage;
}

ChangedTimes TimelineState::FindOtherMedia(const TimelineState& inOther, const Guid& inMediaType) const
{
    return FindDifferences(*this, inOther, inMediaType, &TrackState::mClips, PlaySame);
}

ChangedTimes TimelineState::FindOtherTransitions(const TimelineState& inOther, const Guid& inMediaType) const
{
    return FindDifferences(*this, inOther, inMediaType, &TrackState::mTransitions, AreSameTransition);
}

// The using-declaration is needed because this member hides the free functions of the same name.
std::string TimelineState::ToText() const
{
    using TestEditing::ToText;
    std::ostringstream text;
    text << "  a frame lasts " << ToText(TickTime(1, mFrameRate)) << '\n';
    // Shared by all tracks, so a picture and its sound show the same number.
    std::vector<TrackItemRef> links, groups;
    // Video and audio are counted apart, each from 0, as a new entry of the map starts with zero.
    std::map<char, int> trackCounts;
    // The names are bound by position and must follow the order of the members in TrackState.
    for (const auto& [track, isLocked, isSyncLocked, isMuted, clips, transitions] : mTracks) {
        const char letter = GetLetter(track->GetMediaType());
        text << "  " << letter << trackCounts[letter]++ << (isLocked ? " locked" : "") << (isSyncLocked ? "" : " free");
        text << (isMuted ? " muted:" : ":");
        for (const ItemState& clip : clips) {
            text << ' ' << ToText(clip.mStart) << '-' << ToText(clip.mEnd);
            text << '(' << ToText(clip.mInPoint) << '-' << ToText(clip.mOutPoint);
            if (clip.mSpeed != 1) text << " x" << clip.mSpeed;
            if (clip.mPlaysBackwards) text << " reversed";
            text << clip.mDetails;
            if (clip.mLink) text << " L" << GetNumber(clip.mLink, links);
            if (clip.mGroup) text << " G" << GetNumber(clip.mGroup, groups);
            text << ')';
        }
        for (const ItemState& transition : transitions) {
            // Without an outgoing clip it is written as In, with both clips as T, and with an
            // outgoing clip alone as Out.
            text << ' ' << (!transition.mHasOutgoingClip ? "In" : transition.mHasIncomingClip ? "T" : "Out");
            text << ToText(transition.mStart) << '-' << ToText(transition.mEnd) << '@' << ToText(transition.mAlignment);
        }
        text << '\n';
    }
    return text.str() + mDetails;
}

std::string ToText(const TickTime& inTime)
{
    // Significant digits, not decimals: 1234.56789 is written as 1234.568. Two times can therefore
    // look alike here and still differ.
    constexpr int kDigits = 7;
    std::ostringstream text;
    text.precision(kDigits);
    text << inTime.ToSeconds();
    return text.str();
}

std::string ToText(const ITrackItem& inItem)
{
    const std::string kind = inItem.GetType() == kTrackItemType_Transition ? "T" : "";
    const std::string track = GetLetter(inItem.GetMediaType()) + std::to_string(inItem.GetTrackIndex());
    return track + '@' + kind + ToText(inItem.GetStart());
}

}
