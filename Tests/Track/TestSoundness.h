/*
 * Walks a timeline from the top down, from a sequence to its track groups, their tracks and the
 * items on them, and gathers broken rules as text instead of ending at the first. IsSound picks
 * the level to enter at by what the object can be cast to. The checks report through Expect, which
 * adds to one count and one text that GetResult turns into a gtest result. Links and groups are
 * looked at only from a sequence, after its tracks, because they are compared with the set of
 * clips found there.
 */
#pragma once
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <gtest/gtest.h>
#include <set>
#include <sstream>
#include <string>

/// What has to hold of every timeline between two edits, and after every load. It is linear in the number of items.
///
///     EXPECT_TRUE(IsSound(sequence)); // or of a track group or a clip track, through any of their interfaces
class SoundnessCheck {
public:
    /// Items are in order, have a length, do not overlap and know their track. Clips and transitions name each other,
    /// and the clips are in use exactly when the track is.
    void CheckTrack(const CV::ClipTrackRef& inTrack)
    {
        // Both lists span the whole of time, so that CheckList can compare their size with the
        // track's own count of items.
        const CV::ClipTrackItemList clips = inTrack->GetClipItems(CV::kTime_Min, CV::kTime_Max);
        const CV::TransitionTrackItemList transitions = inTrack->GetTransitionItems(CV::kTime_Min, CV::kTime_Max);
        // Each kind is a list of its own, since a transition at 8-12 rightly overlaps the clips
        // 0-10 and 10-20 but must not overlap another transition.
        CheckList(inTrack, CV::kTrackItemType_Clip, clips);
        CheckList(inTrack, CV::kTrackItemType_Transition, transitions);
        Expect(inTrack->GetMisplacedCount() == 0, inTrack, "counts items that overlap or have no length");
        for (const CV::ClipTrackItemRef& clip : clips) CheckClip(inTrack, clip);
        for (const CV::TransitionTrackItemRef& transition : transitions) CheckTransition(inTrack, transition);
    }

    /// Each track is sound, knows its place, has an ID of its own or none, and is in use exactly when the group is.
    void CheckTrackGroup(const CV::TrackGroupRef& inGroup)
    {
        std::set<CV::UInt32> ids;
        CV::SInt32 index = 0;
        for (const CV::ClipTrackRef& track : inGroup->GetClipTrackList()) {
            // Expect is a function and not a macro, so the index moves on once per track whether
            // or not the check holds.
            Expect(track->GetIndex() == index++, track, "does not know its place");
            Expect(track->GetMediaType() == inGroup->GetMediaType(), track, "is not of its group's media type");
            // Zero means no ID and may occur often; the test for it comes first and keeps it out
            // of the set. With the IDs 0, 5, 0, 5 only the fourth track is at fault.
            Expect(track->GetID() == 0 || ids.insert(track->GetID()).second, track, "has the ID of another track");
            Expect(track->GetInUse() == inGroup->IsInUse(), track, "differs from its group in being in use");
            Expect(track->GetRootNode() == inGroup->GetRootNode(), track, "has another root than its group");
            CheckTrack(track);
        }
    }

    /// Each track group is sound and in use exactly when the sequence is. Links and groups hold two or more clips of
    /// its tracks, no clip is in two of them, and the clips know it.
    void CheckSequence(const CV::SequenceRef& inSequence)
    {
        std::vector<CV::ClipTrackItemRef> clips;
        for (const auto& [mediaType, group] : inSequence->GetTrackGroups()) {
            Expect(group->IsInUse() == inSequence->IsInUse(), "A group", "differs from its sequence in being in use");
            CheckTrackGroup(group);
            for (const CV::ClipTrackRef& track : group->GetClipTrackList())
                for (const CV::ClipTrackItemRef& clip : track->GetClipItems()) clips.push_back(clip);
        }
        // The sets compare items by address. Clips of all track groups go into onTracks before any
        // link is checked, so a link may join clips of different groups.
        ItemSet onTracks, linked, grouped;
        for (const CV::ClipTrackItemRef& clip : clips) onTracks.insert(clip.Get());

        CheckLinks(*inSequence.Get(), onTracks, linked);
        std::vector<CV::PersistentGroupRef> groups;
        inSequence->GetGroups(groups);
        for (const CV::PersistentGroupRef& group : groups) {
            CheckMembers(*group.Get(), "group", onTracks, grouped);
            // The set grouped is carried from one group to the next, which is how a clip in two
            // groups is noticed.
            ItemSet inThisGroup;
            for (const CV::TrackItemRef& item : group->GetTrackItems()) {
                Expect(inSequence->FindGroup(item).Get() == group.Get(), item, "does not lead to its group");
                inThisGroup.insert(item.Get());
            }
            // A link inside a group may hold only clips of that group. The set linked is the one
            // already filled from the sequence's own links, so a clip linked in both places is a
            // fault.
            CheckLinks(*group.Get(), inThisGroup, linked);
        }

        // IsLinked and IsGrouped also count the copies in selections, so only these counts can be wrong both ways.
        for (const CV::ClipTrackItemRef& clip : clips) {
            const CV::GroupMemberships& memberships = clip->GetMemberships();
            // A set counts 0 or 1, so a clip in a link must count exactly one, and a clip in none
            // must have dropped back to zero.
            Expect(memberships.GetLinkRefCount() == linked.count(clip.Get()), clip, "miscounts its links");
            Expect(memberships.GetGroupRefCount() == grouped.count(clip.Get()), clip, "miscounts its groups");
            Expect(clip->IsLinked() || !linked.contains(clip.Get()), clip, "does not know that it is linked");
            Expect(clip->IsGrouped() || !grouped.contains(clip.Get()), clip, "does not know that it is grouped");
        }
    }

    testing::AssertionResult GetResult() const
    {
        if (mFaultCount == 0) return testing::AssertionSuccess();
        // The number covers all faults, the text only the first ten: 14 faults give "14 faults"
        // and ten lines.
        return testing::AssertionFailure() << mFaultCount << " faults in the timeline:" << mFaults.str();
    }

private:
    using ItemSet = std::set<const CV::TrackItem*>;
    static constexpr int kMostFaultsShown = 10;

    template <class Items>
    void CheckList(const CV::ClipTrackRef& inTrack, CV::TrackItemType inType, const Items& inItems)
    {
        Expect(inTrack->GetTrackItemCount(inType) == inItems.size(), inTrack, "has items beyond the end of time");
        // Items give their track index unsigned, so a negative index of the track is taken as 0
        // before the two are compared.
        const auto trackIndex = static_cast<CV::UInt32>(std::max(inTrack->GetIndex(), 0));
        // Starting at zero lets one comparison find both an overlap and a start before zero. After
        // 0-10, an item at 10-20 passes and one at 8-12 does not.
        CV::TickTime reached = CV::kTime_Zero;
        for (const auto& item : inItems) {
            Expect(item->GetStart() >= reached, item, "overlaps the item before it, or starts before zero");
            Expect(item->GetEnd() > item->GetStart(), item, "has no length");
            Expect(item->GetMediaType() == inTrack->GetMediaType(), item, "is not of its track's media type");
            Expect(item->GetClipTrack().Get() == inTrack.Get(), item, "does not know its track");
            Expect(item->GetTrackIndex() == trackIndex, item, "does not have the index of its track");
            Expect(item->GetRootNode() == inTrack->GetRootNode(), item, "has another root than its track");
            // The search by time has to agree with the list, or edits and lookups would see
            // different items.
            Expect(inTrack->FindSpan(inType, item->GetStart()).mItem == item.Get(), item, "is not found at its start");
            reached = item->GetEnd();
        }
    }

    void CheckClip(const CV::ClipTrackRef& inTrack, const CV::ClipTrackItemRef& inClip)
    {
        Expect(inClip->GetClip()->IsInUse() == inTrack->GetInUse(), inClip, "differs from its track in being in use");
        if (const CV::TransitionTrackItemRef head(inClip->GetHeadTransition()); head) {
            Expect(head->GetClipTrack().Get() == inTrack.Get(), inClip,
                   "has a head transition that is not on its track");
            Expect(head->HasIncomingClip(), inClip, "has a head transition without an incoming clip");
            // The clip begins at the cut, not where the transition begins: for a transition at
            // 8-12 with its cut at 10, the incoming clip starts at 10.
            Expect(GetCut(head) == inClip->GetStart(), inClip, "does not start at the cut of its head transition");
        }
        if (const CV::TransitionTrackItemRef tail(inClip->GetTailTransition()); tail) {
            Expect(tail->GetClipTrack().Get() == inTrack.Get(), inClip,
                   "has a tail transition that is not on its track");
            Expect(tail->HasOutgoingClip(), inClip, "has a tail transition without an outgoing clip");
            Expect(GetCut(tail) == inClip->GetEnd(), inClip, "does not end at the cut of its tail transition");
        }
    }

    // Goes the opposite way to CheckClip, from the transition to its clips by time, so that a
    // reference held by one side only is found.
    void CheckTransition(const CV::ClipTrackRef& inTrack, const CV::TransitionTrackItemRef& inTransition)
    {
        const auto findClip = [&](const CV::TickTime& inTime) {
            // The cast relies on asking FindSpan for clips alone. Null is passed on, and both uses
            // below test for it.
            return static_cast<const CV::ClipTrackItem*>(inTrack->FindSpan(CV::kTrackItemType_Clip, inTime).mItem);
        };
        const CV::TickTime cut = GetCut(inTransition);
        // A side without a clip leaves its limit at the cut, so the transition may not reach out
        // there. With clips 0-10 and 10-20 the limits are 0 and 20; without an outgoing clip they
        // are 10 and 20, and a start at 8 is a fault.
        CV::TickTime earliest = cut, latest = cut;
        if (inTransition->HasOutgoingClip()) {
            // The outgoing clip ends at the cut, where the incoming one is already found, so it is
            // sought one tick earlier.
            const CV::ClipTrackItem* const clip = findClip(cut - CV::TickTime::TicksToTime(1));
            Expect(clip && clip->GetTailTransition() == inTransition, inTransition, "is not the tail of a clip");
            if (clip) earliest = clip->GetStart();
        }
        if (inTransition->HasIncomingClip()) {
            const CV::ClipTrackItem* const clip = findClip(cut);
            Expect(clip && clip->GetHeadTransition() == inTransition, inTransition, "is not the head of a clip");
            if (clip) latest = clip->GetEnd();
        }
        // Equality is allowed, as a transition with a clip on one side only starts or ends at its
        // cut.
        Expect(inTransition->GetStart() <= cut && cut <= inTransition->GetEnd(), inTransition, "misses its cut");
        const bool liesOnClips = earliest <= inTransition->GetStart() && inTransition->GetEnd() <= latest;
        Expect(liesOnClips, inTransition, "reaches beyond its clips");
    }

    void CheckLinks(const CV::LinkContainer& inContainer, const ItemSet& inAllowed, ItemSet& ioLinked)
    {
        std::vector<CV::LinkRef> links;
        inContainer.GetLinks(links);
        for (const CV::LinkRef& link : links) {
            CheckMembers(*link.Get(), "link", inAllowed, ioLinked);
            for (const CV::TrackItemRef& item : link->GetTrackItems())
                Expect(inContainer.FindLink(item).Get() == link.Get(), item, "does not lead to its link");
        }
    }

    void CheckMembers(const CV::TrackItemGroup& inGroup, const std::string& inKind, const ItemSet& inAllowed,
                      ItemSet& ioMembers)
    {
        const std::vector<CV::TrackItemRef>& items = inGroup.GetTrackItems();
        // Expect's arguments are built even when a check holds, so the conditions here stand
        // outside and the text is joined only for a fault.
        if (items.size() < 2) Expect(false, "A " + inKind, "has fewer than two items");
        // An empty list counts as sorted, so items[0] is read only when there are items.
        if (!std::ranges::is_sorted(items, CV::TrackItemLess())) Expect(false, items[0], "heads an unsorted " + inKind);
        for (const CV::TrackItemRef& item : items) {
            if (!inAllowed.contains(item.Get())) Expect(false, item, "is a stranger in a " + inKind);
            // The insertion also fails for an item that stands twice in the same link or group.
            if (!ioMembers.insert(item.Get()).second) Expect(false, item, "is in a second " + inKind);
        }
    }

    static CV::TickTime GetCut(const CV::TransitionTrackItemRef& inTransition)
    {
        // The alignment is the distance from the start to the cut: 8 plus 2 gives a cut at 10.
        return inTransition->GetStart() + inTransition->GetAlignmentInternal();
    }

    template <class Subject> void Expect(bool inHolds, const Subject& inSubject, std::string_view inFault)
    {
        // The order matters: a check that holds returns before the count goes up, and a fault past
        // the limit is still counted but not written.
        if (inHolds || ++mFaultCount > kMostFaultsShown) return;
        mFaults << "\n  ";
        Name(inSubject);
        mFaults << ' ' << inFault;
    }
    void Name(std::string_view inText) { mFaults << inText; }
    void Name(const CV::ClipTrackRef& inTrack)
    {
        mFaults << (inTrack->GetMediaType() == CV::kMediaType_Video ? 'V' : 'A') << inTrack->GetIndex();
    }
    // A track goes to the overload above, which wins over a template. Items read like "V0 0-10"
    // for a clip or "V0 T8-12" for a transition, with times in seconds.
    template <class Item> void Name(const CV::InterfaceRef<Item>& inItem)
    {
        mFaults << (inItem->GetMediaType() == CV::kMediaType_Video ? 'V' : 'A') << inItem->GetTrackIndex()
                << (inItem->GetType() == CV::kTrackItemType_Transition ? " T" : " ") << inItem->GetStart().ToSeconds()
                << '-' << inItem->GetEnd().ToSeconds();
    }

    std::ostringstream mFaults;
    int mFaultCount = 0;
};

// Tries the widest kind first and runs only that check. Each call has its own SoundnessCheck, so
// faults do not carry over from an earlier one.
template <class T> testing::AssertionResult IsSound(const CV::InterfaceRef<T>& inObject)
{
    SoundnessCheck check;
    if (const CV::SequenceRef sequence(inObject); sequence) check.CheckSequence(sequence);
    else if (const CV::TrackGroupRef group(inObject); group) check.CheckTrackGroup(group);
    else if (const CV::ClipTrackRef track(inObject); track) check.CheckTrack(track);
    else return testing::AssertionFailure() << "This is no sequence, track group or clip track.";
    return check.GetResult();
}
