#pragma once
#include <Sequence/Sequence.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <qelcore/Debug.h>

/// Reports an action that is built with an offset which its query would not answer. The text stands for the condition.
#define CV_ASSERT_LEGAL_OFFSET(condition, text)                                                                        \
    do {                                                                                                               \
        static std::atomic<bool> sReported{false};                                                                     \
        if (!(condition))                                                                                              \
            ::qelcore::debug::BreakAfterAssertDialog(sReported, text, "The query would not answer this offset.");      \
    } while (false)

namespace CV {

/// Names a clip track. Video comes before audio, then the lower index.
struct TrackKey {
    Guid mMediaType;
    UInt32 mIndex;

    TrackKey(const Guid& inMediaType, UInt32 inIndex) : mMediaType(inMediaType), mIndex(inIndex) {}
    explicit TrackKey(const TrackItem& inItem) : TrackKey(inItem.GetMediaType(), inItem.GetTrackIndex()) {}
    auto operator<=>(const TrackKey&) const = default;
};

/// Whether an edit may change the item: it is on an unlocked track of the sequence.
bool CanEdit(const Sequence& inSequence, const TrackItem& inItem);

/// A selection of these items, without links or groups.
TrackItemSelectionRef MakeSelection(const TrackItemList& inItems);

/// The items that are on tracks of the sequence, locked or not, without the links and groups.
TrackItemSelectionRef CopyOwnItems(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection);

/// The items that an edit may change, without the links and groups, which would be most of the cost of a copy.
TrackItemSelectionRef CopyUnlockedItems(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection);

/// What a move takes along: the items that it may change, and the transitions whose clips all go.
TrackItemSelectionRef CopyItemsToMove(const Sequence& inSequence, const ITrackItemSelectionRef& inSelection);

/// The tracks that the items of one media type go to when they move by so many, but not below the first.
TrackIndexMap ChooseTracks(const SequenceRef& inSequence, const TrackItemSelectionRef& inItems, const Guid& inMediaType,
                           SInt32 inVerticalOffset);

/// Like TrackItemSelection::Require, and it must hold an item.
TrackItemSelectionRef RequireItems(const ITrackItemSelectionRef& inSelection);

/// The track, which the caller must have named rightly.
ClipTrackRef RequireClipTrack(const Sequence& inSequence, const Guid& inMediaType, UInt32 inTrackIndex);

void RequireSideToTrim(SequenceTrimType inSideToTrim);

/// Where the item starts for the head, where it ends for the tail.
TickTime GetEdge(const TrackItem& inItem, SequenceTrimType inSide);

/// The offset that puts the edge onto the frame nearest to where inOffset would put it, and not before zero.
TickTime AlignEdgeOffset(const Sequence& inSequence, const TickTime& inEdge, const TickTime& inOffset,
                         const Guid& inMediaType);

/// The whole number of frames nearest to inOffset that does not take inStart before zero.
TickTime AlignWholeOffset(const Sequence& inSequence, const TickTime& inStart, const TickTime& inOffset,
                          const Guid& inMediaType);

}
