#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/Types.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>

namespace CV {

/// Fills a selection with new items, source by source. They are in no sequence yet, so it changes them directly.
class SelectionBuilder {
public:
    /// Where a child clip goes. mSourceOffset, a clip time, lands at mPosition.
    struct Placement {
        TickTime mPosition = kTime_Zero;
        TickTime mSourceOffset = kTime_Zero;
        UInt32 mTrackIndex = 0;
    };

    SelectionBuilder(const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory);

    const FrameRate& GetFrameRate() const { return mFrameRate; }
    const TrackItemSelectionRef& GetSelection() const { return mSelection; }

    /// Moves the clip's points onto whole frames and adds an item that plays it. Returns the item's end, or zero when
    /// the clip has no length left and gets no item.
    TickTime AddChildClipItemToSelection(const IChildClipRef& inChildClip, const Placement& inPlacement);
    /// Adds an item that is ready.
    void AddItem(const ITrackItemRef& inItem);
    /// Ends a source: links the items that were added since the last one, if there are two or more.
    void LinkItems();
    /// Ends a source, and leaves its items unlinked.
    void LeaveUnlinked() { mItemsOfSource.clear(); }

private:
    FrameRate mFrameRate;
    ISourceFactoryRef mSourceFactory;
    TrackItemSelectionRef mSelection = TrackItemSelection::Create();
    TrackItemList mItemsOfSource;
};

}
