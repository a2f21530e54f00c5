/*
 * Makes the undoable actions for ordinary markers. As with other actions, a Create method wraps a
 * struct whose Commit adds steps to the transaction. Steps that add, remove or move a marker work
 * on its entry in the list, which must outlive them even while the marker is taken out. Steps that
 * shift or move also allow for the list's offset in native time.
 */
#include <Core/Action.h>
#include <Core/Transaction.h>
#include <Marker/Markers.h>

namespace CV {
namespace {

struct SetMarkerDurationAction {
    /// It keeps the native duration, which the one shown would give back only roughly.
    struct SetMarkerDuration {
        MarkerRef mMarker;
        TickTime mNewDuration, mOldNativeDuration;
        void Do() { mMarker->SetDuration(mNewDuration); }
        void Undo() { mMarker->SetNativeDuration(mOldNativeDuration); }
    };
    MarkerRef mMarker;
    TickTime mDuration;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Reads the old duration before the step replaces it.
        AddStep(inTransaction, SetMarkerDuration{mMarker, mDuration, mMarker->GetNativeDuration()});
    }
};

// The steps remember the entry, since the file may take a marker out and give it back between them.
struct AddMarkerAction {
    struct AddMarker {
        MarkersRef mMarkers;
        MarkerRef mMarker;
        // Null until the first Do, which creates the entry. After that Undo takes out this same
        // entry and Do puts it back, so later steps that point to it still find it.
        Markers::Entry* mEntry;
        void Do()
        {
            if (mEntry) mMarkers->PutBack(*mEntry);
            else mEntry = mMarkers->AddMarker(mMarker);
        }
        void Undo() { mMarkers->TakeOut(*mEntry); }
    };
    MarkersRef mMarkers;
    MarkerRef mMarker;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, AddMarker{mMarkers, mMarker, nullptr});
    }
};

struct RemoveMarkerAction {
    struct RemoveMarker {
        MarkersRef mMarkers;
        MarkerRef mMarker;
        Markers::Entry* mEntry;
        void Do()
        {
            // The first Do looks the marker up and remembers its entry. If the list gives none,
            // the pointer stays null, Undo leaves the list alone, and another Do looks again.
            if (mEntry) mMarkers->TakeOut(*mEntry);
            else mEntry = mMarkers->RemoveMarker(mMarker);
        }
        void Undo()
        {
            if (mEntry) mMarkers->PutBack(*mEntry);
        }
    };
    MarkersRef mMarkers;
    MarkerRef mMarker;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, RemoveMarker{mMarkers, mMarker, nullptr});
    }
};

struct RemoveMarkersAction {
    MarkersRef mMarkers;
    MarkerTypeFilterRef mFilter;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The removals change the list, so the markers are gathered first. Each gets its own step.
        MarkerList markers;
        mMarkers->GetMarkersOfType(markers, mFilter);
        for (const IMarkerRef& marker : markers) RemoveMarkerAction{mMarkers, MarkerRef(marker)}.Commit(inTransaction);
    }
};

/// The marker lands behind all others of its new start.
struct MoveMarkerAction {
    struct MoveMarker {
        // The number orders markers that share a start, so going back restores the rank among them
        // as well as the time.
        struct Place {
            TickTime mNativeStart;
            UInt64 mNumber;
        };
        MarkersRef mMarkers;
        Markers::Entry* mEntry;
        Place mNew, mOld;
        TickTime mTotalOffset; // of the list when the step was made
        void Do() { MoveTo(mNew); }
        void Undo() { MoveTo(mOld); }
        void MoveTo(const Place& inPlace)
        {
            // The places were noted at the offset of that time. If it was 100 then and is 130 now,
            // a start noted as 500 has become 530.
            const TickTime offset = mMarkers->GetTotalOffset() - mTotalOffset;
            mMarkers->MoveMarker(*mEntry, inPlace.mNativeStart + offset, inPlace.mNumber);
        }
    };
    MarkersRef mMarkers;
    MarkerRef mMarker;
    TickTime mNewStart;
    void Commit(const ITransactionRef& inTransaction) const
    {
        QELCORE_REQUIRE(mNewStart >= qelmediatypes::kTime_Zero);
        Markers::Entry* const entry = mMarkers->FindEntry(mMarker);
        QELCORE_ASSERT(entry, "Markers::MoveMarker(): Marker not found!");
        // The entry is read just below, so an unknown marker must end here and leaves no step.
        if (!entry) return;
        // The new number is drawn once, at the commit, so that a repeated Do lands in the same
        // place. The old place is read before the step moves the entry.
        AddStep(inTransaction, MoveMarker{mMarkers,
                                          entry,
                                          {mMarkers->ConvertToNativeTime(mNewStart), mMarkers->NewPlace()},
                                          {mMarker->GetNativeStartTime(), entry->GetPosition().mPlace},
                                          mMarkers->GetTotalOffset()});
    }
};

struct OffsetMarkersWithNativeTimeAction {
    MarkersRef mMarkers;
    TickTime mOffset;
    Markers::Records mFormerRecords = {}; // before the latest shift
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
    void Do() { Shift(mOffset); }
    void Undo() { Shift(-mOffset); }
    void Shift(const TickTime& inOffset)
    {
        // The records are good only for taking back the shift that produced them. Any other shift
        // starts with none, while taking one back hands them to the list along with the opposite
        // offset.
        if (!Transaction::IsTakingBack()) mFormerRecords.clear(); // the markers may have changed since
        mFormerRecords = mMarkers->OffsetAllMarkers(inOffset, std::move(mFormerRecords));
    }
};

// Decides for adding, moving and removing alike, so a marker named 0 is treated the same way in
// all three.
bool NeedsNoDataLock(const IMarkerRef& inMarker) { return inMarker->GetName() != u"0"; }

}

IActionRef Marker::CreateSetMarkerDurationAction(const TickTime& inDuration)
{
    return CreateAction(SetMarkerDurationAction{this, inDuration});
}

IActionRef Markers::CreateAddMarkerAction(const IMarkerRef& inMarker)
{
    return CreateAction(AddMarkerAction{this, MarkerRef(inMarker)}, NeedsNoDataLock(inMarker));
}

IActionRef Markers::CreateMoveMarkerAction(const IMarkerRef& inMarker, const TickTime& inTime)
{
    return CreateAction(MoveMarkerAction{this, MarkerRef(inMarker), inTime}, NeedsNoDataLock(inMarker));
}

IActionRef Markers::CreateOffsetMarkersWithNativeTimeAction(const TickTime& inOffset)
{
    return CreateAction(OffsetMarkersWithNativeTimeAction{this, inOffset});
}

IActionRef Markers::CreateRemoveMarkerAction(const IMarkerRef& inMarker)
{
    return CreateAction(RemoveMarkerAction{this, MarkerRef(inMarker)}, NeedsNoDataLock(inMarker));
}

IActionRef Markers::CreateRemoveMarkersAction(const MarkerTypeFilterRef& inFilter)
{
    // No single marker is known here whose name could decide about the data lock, so the default
    // of CreateAction applies.
    return CreateAction(RemoveMarkersAction{this, inFilter});
}

}
