/*
 * Judges the outcome of one random edit and throws a Fault at the first thing that is wrong.
 * CheckSequence looks at the sequence as it is now, and CheckFeedback holds its items against
 * those that the query showed. CheckSideEffects and CheckMessages compare a state taken before the
 * edit with one taken after it. TieListener needs two calls, Follow before the edit and Check
 * after it, as it collects the messages sent in between. CheckDocument compares two texts line by
 * line.
 */
#include "EditChecks.h"
#include <CV/Clip/IClip.h>
#include <CV/Component/IVideoFilter.h>
#include <Component/ComponentChain.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <Track/TestSoundness.h>
#include <map>

namespace TestEditing {
namespace {

// One difference is the negative of the other, so the larger is the distance: 3 s and 5 s give
// max(-2, 2) = 2 s in either order.
TickTime GetDistance(const TickTime& inOne, const TickTime& inOther)
{
    return std::max(inOne - inOther, inOther - inOne);
}

// This overload hides those of the enclosing namespace from unqualified calls, so the calls in it
// name the namespace. The using declaration below brings the others back for the code after it.
std::string ToText(const ChangedTimes& inTimes)
{
    return inTimes.IsEmpty() ? "nothing"
                             : TestEditing::ToText(inTimes.mStart) + '-' + TestEditing::ToText(inTimes.mEnd);
}
using TestEditing::ToText;

// Nothing is covered by anything, even by nothing. Edges may coincide: 2-6 covers 2-4, but not
// 1-3.
bool Covers(const ChangedTimes& inOuter, const ChangedTimes& inInner)
{
    return inInner.IsEmpty() || (inOuter.mStart <= inInner.mStart && inInner.mEnd <= inOuter.mEnd);
}

bool LiesAsShown(const TrackItem& inItem, const ITrackItem& inShown, Match inMatch, const TickTime& inFrame)
{
    const bool isTransition = inItem.GetType() == kTrackItemType_Transition;
    // Whether the item may have left the tracks. A transition may unless the match is exact. A
    // clip may if it was shown shorter than a frame, say 0.02 s at 30 frames, and the match is
    // kToTheFrame or a later value, so the order of the enumerators counts.
    const bool mayGo =
        isTransition ? inMatch != Match::kExactly : inMatch >= Match::kToTheFrame && inShown.GetDuration() < inFrame;
    if (!inItem.IsAttached()) return mayGo;
    if (inItem.GetTrackIndex() != inShown.GetTrackIndex()) return false;

    const TickTime startError = GetDistance(inItem.GetStart(), inShown.GetStart());
    const TickTime endError = GetDistance(inItem.GetEnd(), inShown.GetEnd());
    const bool isExact = startError == kTime_Zero && endError == kTime_Zero;
    switch (inMatch) {
    case Match::kExactly: return isExact;
    // A transition may have been cut short within its place: one shown at 1-3 may lie at 1.5-3,
    // but not at 0.5-3.
    case Match::kClipsExactly:
        return isTransition ? Covers({inShown.GetStart(), inShown.GetEnd()}, {inItem.GetStart(), inItem.GetEnd()})
                            : isExact;
    // Each edge is judged by itself, and the limits are exclusive. At 25 frames a clip's edge may
    // be off by less than 0.04 s, a transition's by less than 0.08 s.
    case Match::kToTheFrame:
        return isTransition ? startError < inFrame * 2 && endError < inFrame * 2
                            : startError < inFrame && endError < inFrame;
    // The place on the track does not count here, and a difference of exactly one frame still
    // passes.
    case Match::kInLength: return GetDistance(inItem.GetDuration(), inShown.GetDuration()) <= inFrame;
    }
    return false;
}

/// Links and groups aside: they go with their other items.
bool HaveSameItems(const TrackState& inOne, const TrackState& inOther)
{
    // The first clip comes by value because its ties are overwritten with those of the other, so
    // that the comparison finds them equal and judges the rest.
    const auto areSame = [](ItemState inClip, const ItemState& inOtherClip) {
        inClip.mLink = inOtherClip.mLink;
        inClip.mGroup = inOtherClip.mGroup;
        return inClip == inOtherClip;
    };
    return inOne.mTransitions == inOther.mTransitions && std::ranges::equal(inOne.mClips, inOther.mClips, areSame);
}

/// Whether the time between the points of each clip is its length on the track.
bool DoPointsFit(const TimelineState& inState)
{
    // Points 10-14 fit a clip at 2-6, as both are 4 s long. Less than kRounding between the two
    // lengths is let pass.
    const auto fits = [](const ItemState& inClip) {
        const TickTime played = inClip.mOutPoint - inClip.mInPoint;
        return GetDistance(played, inClip.mEnd - inClip.mStart) < TimelineState::kRounding;
    };
    return std::ranges::all_of(inState.GetTracks(),
                               [&](const TrackState& inTrack) { return std::ranges::all_of(inTrack.mClips, fits); });
}

/// Whether clips that shared a link, or a group, still do if they are both on a track.
bool StayTogether(const TimelineState& inBefore, const TimelineState& inAfter, TrackItemRef ItemState::*inTie)
{
    // The first clip found of a former tie settles which tie succeeds it, and the others must
    // carry the same one. A new object is fine if all have it. If the first has none, its null is
    // recorded and the next clip fails, even if that has none either. A clip that finds no partner
    // on a track passes.
    std::map<const TrackItem*, const TrackItem*> formerTies, successors;
    for (const TrackState& track : inBefore.GetTracks())
        for (const ItemState& clip : track.mClips)
            if (clip.*inTie) formerTies[clip.mItem.Get()] = (clip.*inTie).Get();
    for (const TrackState& track : inAfter.GetTracks()) {
        for (const ItemState& clip : track.mClips) {
            const auto former = formerTies.find(clip.mItem.Get());
            if (former == formerTies.end()) continue;
            const auto [successor, isFirst] = successors.emplace(former->second, (clip.*inTie).Get());
            if (!isFirst && (!successor->second || successor->second != (clip.*inTie).Get())) return false;
        }
    }
    return true;
}

/// Takes the next line off the document, and answers it. The counters of IDs and the longest that a sequence has been
/// only ever grow. They are answered without their values, and so are the elements of inIgnored. Its sections are left out.
std::string_view TakeLine(std::string_view& ioDocument, const Elements& inIgnored)
{
    const std::string_view line = ioDocument.substr(0, ioDocument.find('\n'));
    // The last line may have no line break, and then size + 1 would reach beyond the end.
    ioDocument.remove_prefix(std::min(line.size() + 1, ioDocument.size()));
    // From "<NextFooID>17</NextFooID>" start keeps "<NextFooID" and name "NextFooID". Attributes
    // stay part of the name, so an entry of inIgnored has to spell them out too.
    const std::string_view start = line.substr(0, line.find('>'));
    const std::string_view name = start.substr(start.find('<') + 1);
    const bool grows = (name.starts_with("Next") && name.ends_with("ID")) || name == "OriginalDuration";
    const bool isIgnored = std::ranges::count(inIgnored, name) > 0;
    // An element that is closed on its own line is answered here, without its value if that does
    // not count. What goes on is an ignored element that spans several lines.
    if (!isIgnored || line.find("</") != line.npos) return grows || isIgnored ? start : line;
    // The end tag has no attributes, so the name is cut at its first space. All up to the first
    // such tag is skipped, and the line after it is answered instead.
    const std::string end = "</" + std::string(name.substr(0, name.find(' '))) + ">\n";
    ioDocument.remove_prefix(ioDocument.find(end) + end.size());
    return TakeLine(ioDocument, inIgnored);
}

}

void CheckSequence(const SequenceRef& inSequence)
{
    if (const testing::AssertionResult isSound = IsSound(inSequence); !isSound) throw Fault(isSound.message());

    const FrameRate frameRate = inSequence->GetVideoFrameRate();
    // Only video is held to the frames. The edges of audio clips may lie between them.
    for (const ClipTrackRef& track : inSequence->GetTrackGroups().at(kMediaType_Video)->GetClipTrackList())
        for (const ClipTrackItemRef& clip : track->GetClipItems())
            for (const TickTime& edge : {clip->GetStart(), clip->GetEnd()})
                if (edge != edge.AlignToFrame(frameRate)) throw Fault(ToText(*clip.Get()) + " lies between frames.");

    // Each component in the chain of a video clip points back to its sequence and its clip. A clip
    // that was copied or moved with pointers to its former owner is found here.
    for (const ClipTrackRef& track : inSequence->GetTrackGroups().at(kMediaType_Video)->GetClipTrackList())
        for (const ClipTrackItemRef& clip : track->GetClipItems())
            for (const IComponentRef& component :
                 ComponentChainRef(clip->GetComponentChain())->GetContents().mComponents)
                if (const IVideoFilterComponentRef effect(component);
                    effect->GetSequence() != ISequenceRef(inSequence) ||
                    effect->GetVideoFilter()->GetClipTrackItem() != IClipTrackItemRef(clip))
                    throw Fault("An effect of " + ToText(*clip.Get()) + " does not know where it is.");

    // Equal points are a fault too, in every kind of media.
    for (const auto& [mediaType, group] : inSequence->GetTrackGroups())
        for (const ClipTrackRef& track : group->GetClipTrackList())
            for (const ClipTrackItemRef& item : track->GetClipItems())
                if (item->GetClip()->GetNativeOutPoint() <= item->GetClip()->GetNativeInPoint())
                    throw Fault(ToText(*item.Get()) + " has nothing between its points.");

    // An item's own flags have to agree with what the sequence finds for it. Links are searched
    // inside groups as well, since a clip whose link was taken into a group is still linked.
    for (const auto& [mediaType, group] : inSequence->GetTrackGroups())
        for (const ClipTrackRef& track : group->GetClipTrackList())
            for (const ClipTrackItemRef& item : track->GetClipItems())
                if (item->IsLinked() != bool(inSequence->GetLink(item, /*inSearchGroups=*/true)) ||
                    item->IsGrouped() != bool(inSequence->GetGroup(item)))
                    throw Fault(ToText(*item.Get()) + " does not know whether it is linked or grouped.");

    const TrackItemGroup::Items& selected = TrackItemSelectionRef(inSequence->GetCurrentSelection())->GetTrackItems();
    if (!std::ranges::is_sorted(selected, TrackItemLess())) throw Fault("The current selection is out of order.");
    for (const TrackItemRef& item : selected)
        if (!item->IsAttached()) throw Fault(ToText(*item.Get()) + " is selected, but on no track.");
}

void CheckFeedback(const RandomEdit& inEdit, const Sequence& inSequence)
{
    // An edit without feedback has made no promise to hold it to.
    if (!inEdit.mFeedback) return;
    const TickTime frame(1, inSequence.GetVideoFrameRate());
    for (const TrackItemRef& shown : TrackItemGroupRef(inEdit.mFeedback)->GetTrackItems()) {
        // The source is the item of the sequence itself, so it is read where it lies now, after
        // the edit, while shown keeps the place that was promised.
        const TrackItemRef item(IFeedbackTrackItemRef(shown)->GetSourceItem());
        if (LiesAsShown(*item.Get(), *shown.Get(), inEdit.mMatch, frame)) continue;
        const std::string found = item->IsAttached() ? " ends at " + ToText(item->GetEnd()) : " is gone";
        throw Fault(ToText(*item.Get()) + found + ", but the query showed it from " + ToText(*shown.Get()) + " to " +
                    ToText(shown->GetEnd()));
    }
}

void CheckSideEffects(const RandomEdit& inEdit, const TimelineState& inBefore, const TimelineState& inAfter)
{
    for (const TrackState& before : inBefore.GetTracks()) {
        // Tracks are matched by identity, not by index, so that adding or removing one does not
        // pair the wrong ones. A track that is gone has nothing left to compare.
        const TrackState* const after = inAfter.FindTrack(before.mTrack);
        if (!after) continue;
        const bool keepsLocks = before.mIsLocked == after->mIsLocked && before.mIsSyncLocked == after->mIsSyncLocked;
        if (!keepsLocks && !inEdit.mSetsLocks) throw Fault("The locks of a track have changed.");
        // What counts is the lock before the edit. Changed links and groups pass, because
        // HaveSameItems leaves them out.
        if (before.mIsLocked && !inEdit.mIgnoresLocks && !HaveSameItems(before, *after))
            throw Fault("A locked track has changed.");
    }
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        // With a reach of 2-6, a change in 3-7 is a fault. Each kind of media is held to the same
        // reach.
        const ChangedTimes changed = inBefore.FindOtherMedia(inAfter, mediaType);
        if (!Covers(inEdit.mReach, changed))
            throw Fault("The edit may change " + ToText(inEdit.mReach) + ", but has changed " + ToText(changed));
    }
    if (!inEdit.mUnties && !StayTogether(inBefore, inAfter, &ItemState::mLink)) throw Fault("A link has come apart.");
    if (!inEdit.mUnties && !StayTogether(inBefore, inAfter, &ItemState::mGroup)) throw Fault("A group has come apart.");
    if (inEdit.mLeadsNowhere && inBefore != inAfter) throw Fault("A move that leads nowhere has changed the timeline.");
    // A trial is excused from the two checks that follow, of footage and of points.
    if (inEdit.mIsTrial) return;
    if (inEdit.mKeepsFootage && inBefore.GetFootage() != inAfter.GetFootage()) throw Fault("Footage has come or gone.");
    // If the points did not fit before, the edit is not blamed for it.
    if (DoPointsFit(inBefore) && !DoPointsFit(inAfter)) throw Fault("The points of a clip no longer fit its length.");
}

void CheckMessages(const std::vector<SequenceChangedMessage>& inMessages, const TimelineState& inBefore,
                   const TimelineState& inAfter)
{
    // The messages are added up for each kind of media before anything is compared, so it does not
    // matter which of them tells of a change.
    ChangedTimes video, audio;
    for (const SequenceChangedMessage& message : inMessages) {
        video.Add(message.mVideoStart, message.mVideoEnd);
        audio.Add(message.mAudioStart, message.mAudioEnd);
    }
    for (const auto& [mediaType, announced] :
         {std::pair(kMediaType_Video, video), std::pair(kMediaType_Audio, audio)}) {
        for (const ChangedTimes& changed :
             {inBefore.FindOtherMedia(inAfter, mediaType), inBefore.FindOtherTransitions(inAfter, mediaType)}) {
            // Telling of too much passes, telling of too little does not. Where nothing has
            // changed, no message is needed.
            if (Covers(announced, changed)) continue;
            const std::string kind = mediaType == kMediaType_Video ? "The video" : "The audio";
            throw Fault(kind + " has changed in " + ToText(changed) + ", but the messages tell of " +
                        ToText(announced));
        }
    }
}

void TieListener::Follow(const TimelineState& inState)
{
    for (const TrackState& track : inState.GetTracks())
        for (const ItemState& clip : track.mClips)
            if (mFollowed.insert(clip.mItem).second)
                Ulvo::StationUtils::AddListener(INotificationRef(clip.mItem)->GetStationID(), *this);
}

void TieListener::OnMessage(const Message& inMessage)
{
    // The sets keep which clips have told, not how often or what.
    if (const auto* const link = Ulvo::MessageCast<TrackItemLinkStatusChangedMessage>(inMessage))
        mLinkChanges.insert(link->mParam1);
    else if (const auto* const group = Ulvo::MessageCast<TrackItemGroupStatusChangedMessage>(inMessage))
        mGroupChanges.insert(group->mParam1);
}

void TieListener::Check(const TimelineState& inBefore, const TimelineState& inAfter)
{
    std::map<const TrackItem*, const ItemState*> formerClips;
    for (const TrackState& track : inBefore.GetTracks())
        for (const ItemState& clip : track.mClips) formerClips[clip.mItem.Get()] = &clip;
    for (const TrackState& track : inAfter.GetTracks()) {
        for (const ItemState& clip : track.mClips) {
            const auto former = formerClips.find(clip.mItem.Get());
            if (former == formerClips.end() || !mFollowed.contains(clip.mItem)) continue;
            // What counts is whether the clip is tied at all. Going from one link straight into
            // another needs no message, and a message without such a change is no fault.
            const bool hasOtherLink = bool(former->second->mLink) != bool(clip.mLink);
            const bool hasOtherGroup = bool(former->second->mGroup) != bool(clip.mGroup);
            if ((hasOtherLink && !mLinkChanges.contains(clip.mItem)) ||
                (hasOtherGroup && !mGroupChanges.contains(clip.mItem)))
                throw Fault(ToText(*clip.mItem.Get()) + " has not told that it was tied, or is free.");
        }
    }
    // mFollowed stays as it is, because its clips still have this listener and Follow must not add
    // it again.
    mLinkChanges.clear();
    mGroupChanges.clear();
}

void CheckDocument(const std::string& inWhen, const std::string& inFound, const std::string& inExpected,
                   const Elements& inIgnored)
{
    std::string_view found = inFound, expected = inExpected;
    // Goes on until both are used up. A document that ends early answers empty lines, which differ
    // from what is left of the other. The number counts the lines that TakeLine answers, so
    // skipped sections are not in it.
    for (int number = 1; !found.empty() || !expected.empty(); ++number) {
        const std::string_view foundLine = TakeLine(found, inIgnored), expectedLine = TakeLine(expected, inIgnored);
        if (foundLine == expectedLine) continue;
        throw Fault(inWhen + ", line " + std::to_string(number) + " is\n" + std::string(foundLine) + "\nin place of\n" +
                    std::string(expectedLine));
    }
}

}
