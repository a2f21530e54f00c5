/*
 * Turns child clips into track items and gathers them in one selection. For each clip it creates
 * an item, moves the clip's points onto whole frames, works out the item's span, and puts the item
 * in the selection and in a list for the current source. LinkItems or LeaveUnlinked must empty
 * that list between sources, or items of two sources would share a link.
 */
#include "SelectionBuilder.h"
#include <CV/Sequence/TrackItemFactory.h>
#include <Clip/Clip.h>
#include <algorithm>

namespace CV {

/// Sets both points, so that the clip starts on a frame and lasts whole frames. False when it has no length then.
static bool AlignPoints(Clip& ioClip, const FrameRate& inFrameRate)
{
    ioClip.SetInPointInternal(ioClip.GetInPoint().AlignToFrame(inFrameRate));
    if (ioClip.IsOutPointSet()) {
        const TickTime length = ioClip.GetDuration().AlignToFrame(inFrameRate);
        if (length <= kTime_Zero) return false;
        ioClip.SetOutPointInternal(ioClip.GetInPoint() + length);
    } else {
        ioClip.SetOutPointInternal(ioClip.GetScaledCurrentDuration().AlignToFrame(inFrameRate));
    }
    return ioClip.GetDuration() > kTime_Zero;
}

SelectionBuilder::SelectionBuilder(const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory)
    : mFrameRate(inFrameRate), mSourceFactory(inSourceFactory)
{
}

TickTime SelectionBuilder::AddChildClipItemToSelection(const IChildClipRef& inChildClip, const Placement& inPlacement)
{
    const ClipTrackItemRef item(
        TrackItemFactory::CreateClipTrackItem(inChildClip, mFrameRate, mSourceFactory, inPlacement.mTrackIndex));
    const ClipRef clip(inChildClip->GetClip());
    if (!item || clip->GetDuration() == kTime_Zero || !AlignPoints(*clip.Get(), mFrameRate)) return kTime_Zero;

    // With a position of 100, a source offset of 20 and an in point of 50, the item starts at 130.
    // A start that would fall before zero becomes zero, and the length stays the same.
    const TickTime start = std::max(inPlacement.mPosition + clip->GetInPoint() - inPlacement.mSourceOffset, kTime_Zero);
    const TickTime end = start + clip->GetDuration();
    item->SetSpan(start, end);
    AddItem(item);
    return end;
}

void SelectionBuilder::AddItem(const ITrackItemRef& inItem)
{
    mSelection->AddItem(inItem);
    mItemsOfSource.push_back(inItem);
}

void SelectionBuilder::LinkItems()
{
    if (mItemsOfSource.size() >= 2) {
        const LinkRef link = Link::Create();
        link->AddItems(mItemsOfSource);
        mSelection->LinkContainer::AddLink(link);
    }
    mItemsOfSource.clear();
}

}
