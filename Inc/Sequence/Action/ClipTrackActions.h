#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/AudioClipTrack.h>
#include <Sequence/Edit.h>
#include <Sequence/TrackItem.h>
#include <qelcore/Debug.h>
#include <qelmediatypes/TickTime.h>

namespace CV {
class ClipTrack;
using ClipTrackRef = InterfaceRef<ClipTrack>;
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
}
namespace CV {
// A locked clip track refuses all but the removals, before anything changes: "mClipTrack->IsLocked() == false"
CV_REQUIRED(RequiredItem, TrackItem, inItem)
CV_REQUIRED(RequiredNewItem, TrackItem, inItem,
            QELCORE_REQUIRE(inItem->GetMediaType() == kMediaType_Video || inItem->GetMediaType() == kMediaType_Audio);
            QELCORE_REQUIRE(inItem->GetType() != kTrackItemType_Empty);)
CV_REQUIRED(RequiredOldItem, TrackItem, inItem,
            QELCORE_REQUIRE(inItem->GetType() == kTrackItemType_Clip ||
                            inItem->GetType() == kTrackItemType_Transition);)
CV_REQUIRED(RequiredAudioClipTrack, AudioClipTrack, inAudioClipTrack)
struct RequiredShiftRange {
    TickTime mStart, mEnd;
    RequiredShiftRange(const TickTime& inStart, const TickTime& inEnd) : mStart(inStart), mEnd(inEnd)
    {
        QELCORE_REQUIRE(inStart >= qelmediatypes::kTime_Zero);
        QELCORE_REQUIRE(inEnd >= qelmediatypes::kTime_Zero && inEnd >= inStart);
    }
};

struct ClipTrackAddItemAction { // a clip comes without transitions
    RequiredClipTrack mClipTrack;
    RequiredNewItem mItem;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackRemoveItemAction { // a clip takes its transitions along
    RequiredClipTrack mClipTrack;
    RequiredOldItem mItem;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackRemoveAllItemsAction {
    RequiredClipTrack mClipTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackOverwriteItemAction { // lifts what lies there, adds the item
    RequiredClipTrack mClipTrack;
    RequiredItem mItem;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackRazorAction { // in a gap or at a cut: nothing
    RequiredClipTrack mClipTrack;
    RequiredPosition mPosition;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackLiftAction {
    RequiredClipTrack mClipTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackShiftAction { // the clips that start in the range
    RequiredClipTrack mClipTrack;
    RequiredShiftRange mRange;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct ClipTrackRippleAction { // those that start there or later; strict: later
    RequiredClipTrack mClipTrack;
    RequiredPosition mPosition;
    TickTime mOffset;
    bool mStrict;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct AudioClipTrackRippleAction { // what audio tracks build instead; it does the same
    RequiredAudioClipTrack mClipTrack;
    RequiredPosition mPosition;
    TickTime mOffset;
    bool mStrict;
    void Commit(const ITransactionRef& inTransaction) const;
};

// Nobody else cuts a clip in two, or moves many
void SplitClipItem(const ClipTrackRef& inClipTrack, const ClipTrackItemRef& inItem, const TickTime& inHeadEnd,
                   const TickTime& inTailStart, bool inNewPieceIsHead, const ITransactionRef& inTransaction);
void MoveClips(const ClipTrackRef& inClipTrack, const TickTime& inStart, const TickTime& inEnd,
               const TickTime& inOffset, const ITransactionRef& inTransaction);
}
