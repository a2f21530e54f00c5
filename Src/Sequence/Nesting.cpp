/*
 * Tells whether a part, once put in a place, would make a sequence contain itself, by looking for
 * the node of that place in all that the part holds. The search goes down from tracks through
 * items, child clips and master clips to contents. A nested sequence that it meets is only noted,
 * and Search opens it later. Sequences and master clips are entered once, which keeps shared ones
 * cheap and lets the search end even where they form a circle.
 */
#include <CV/Content/IContent.h>
#include <Clip/AudioClip.h>
#include <Clip/ChildClip.h>
#include <Clip/MasterClip.h>
#include <Sequence/Nesting.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <algorithm>
#include <unordered_set>

namespace CV {
namespace {

/// Looks for one node. Nested sequences wait in a list, so that deep nesting needs no deep stack.
class PlaceSearch {
public:
    PlaceSearch(const Node& inPlace, std::set<ISequenceRef>& ioVisited) : mPlace(&inPlace), mSequences(ioVisited) {}

    bool Search(const UlvoUnknownRef& inPart)
    {
        if (IsInPart(inPart)) return true;
        // Looking through one sequence may add more to the list, so this runs until none is left.
        // The order does not matter, as only a hit or its absence counts.
        while (!mWaiting.empty()) {
            const SequenceRef sequence = std::move(mWaiting.back());
            mWaiting.pop_back();
            for (const auto& [mediaType, trackGroup] : sequence->GetTrackGroups())
                if (IsIn(trackGroup)) return true;
        }
        return false;
    }

private:
    // The type is found by trying one interface after the other. An empty part fits none of them,
    // ends up as empty content and gives false.
    bool IsInPart(const UlvoUnknownRef& inPart)
    {
        if (const SequenceRef sequence{inPart}) return IsIn(sequence);
        if (const TrackGroupRef trackGroup{inPart}) return IsIn(trackGroup);
        if (const ClipTrackRef track{inPart}) return IsIn(track);
        if (const TrackItemGroupRef items{inPart}) return IsInAny(items->GetTrackItems());
        if (const TrackItemRef item{inPart}) return IsIn(item);
        if (const ChildClipRef childClip{inPart}) return IsIn(childClip);
        if (const MasterClipRef masterClip{inPart}) return IsIn(masterClip);
        if (const IClipRef clip{inPart}) return IsIn(clip);
        return IsIn(IContentRef(inPart));
    }

    template <class Parts> bool IsInAny(const Parts& inParts)
    {
        return std::ranges::any_of(inParts, [&](const auto& inPart) { return IsIn(inPart); });
    }

    bool IsIn(const SequenceRef& inSequence)
    {
        if (inSequence.Get() == mPlace) return true;
        // A sequence is marked when it is queued, not when it is searched, so a second clip of it
        // cannot queue it again. The comparison with the place comes first and thus also holds for
        // marked ones.
        if (inSequence && mSequences.emplace(inSequence).second) mWaiting.push_back(inSequence);
        return false;
    }

    bool IsIn(const TrackGroupRef& inGroup) { return inGroup.Get() == mPlace || IsInAny(inGroup->GetClipTrackList()); }

    bool IsIn(const ClipTrackRef& inTrack) { return inTrack.Get() == mPlace || IsInAny(inTrack->GetClipItems()); }

    bool IsIn(const TrackItemRef& inItem)
    {
        // Items that are not clip items, such as transitions, hold no clip and end the branch.
        const ClipTrackItemRef clipItem(inItem);
        return clipItem && IsIn(clipItem);
    }

    bool IsIn(const ClipTrackItemRef& inItem)
    {
        return inItem.Get() == mPlace || IsIn(ChildClipRef(inItem->GetChildClip()));
    }

    bool IsIn(const ChildClipRef& inChildClip)
    {
        if (inChildClip.Get() == mPlace) return true;
        // Both ways are needed: the master clip may have further clips besides the one that this
        // child clip uses.
        return IsIn(inChildClip->GetClip()) || IsIn(MasterClipRef(inChildClip->GetMasterClip()));
    }

    bool IsIn(const MasterClipRef& inMasterClip)
    {
        // Many child clips can share a master clip. If it was searched before without a hit, it
        // cannot give one now.
        if (!inMasterClip || !mMasterClips.insert(inMasterClip.Get()).second) return false;
        if (inMasterClip.Get() == mPlace) return true;
        for (UInt32 index = 0; index < inMasterClip->GetClipCount(kMediaType_Any); ++index)
            if (IsIn(inMasterClip->GetClip(kMediaType_Any, index))) return true;
        return false;
    }

    bool IsIn(const IClipRef& inClip)
    {
        // The cast to NodeRef makes both sides pointers to the same type, since an interface of an
        // object may have another address than its node.
        if (NodeRef(inClip).Get() == mPlace || IsIn(inClip->GetContent())) return true;
        const AudioClipRef audioClip(inClip);
        const auto isInChannel = [this](const auto& inChannel) { return IsIn(inChannel->GetContent()); };
        // The channels of an audio clip can have contents of their own, so the main content alone
        // would not do.
        return audioClip && std::ranges::any_of(audioClip->GetSecondaryContents(), isInChannel);
    }

    bool IsIn(const IContentRef& inContent)
    {
        // Only a sequence can lead back to the place. Other content ends the branch.
        if (!inContent || inContent->GetContentType() != kContentType_Sequence) return false;
        return NodeRef(inContent).Get() == mPlace || IsIn(SequenceRef(ISequenceContentRef(inContent)->GetSequence()));
    }

    const Node* const mPlace;
    std::set<ISequenceRef>& mSequences;
    std::unordered_set<const MasterClip*> mMasterClips;
    std::vector<SequenceRef> mWaiting;
};

}

// Pass the same set again only for the same place, and only after the answer was false. Its
// sequences are skipped, which is right only if they were searched for this very node; after a
// hit, some may still have been waiting.
bool WouldHoldItself(const Node& inPlace, const UlvoUnknownRef& inNewPart, std::set<ISequenceRef>& ioVisited)
{
    return PlaceSearch(inPlace, ioVisited).Search(inNewPart);
}

bool WouldHoldItself(const Node& inPlace, const UlvoUnknownRef& inNewPart)
{
    std::set<ISequenceRef> visited;
    return WouldHoldItself(inPlace, inNewPart, visited);
}

// Call this before the part is put in, while the nodes do not yet form a circle.
void RequireNoCircle(const Node& inPlace, const UlvoUnknownRef& inNewPart)
{
    QELCORE_REQUIRE(!WouldHoldItself(inPlace, inNewPart), "A sequence cannot be put inside itself.");
}

}
