#include <Core/Action.h>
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
        AddStep(inTransaction, SetMarkerDuration{mMarker, mDuration, mMarker->GetNativeDuration()});
    }
};

struct AddMarkerAction {
    struct AddMarker {
        MarkersRef mMarkers;
        MarkerRef mMarker;
        Markers::Entry mEntry;
        void Do() { mMarkers->AddMarker(mMarker, mEntry); }
        void Undo() { mEntry = mMarkers->RemoveMarker(mMarker); }
    };
    MarkersRef mMarkers;
    MarkerRef mMarker;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, AddMarker{mMarkers, mMarker, {}});
    }
};

struct RemoveMarkerAction {
    struct RemoveMarker {
        MarkersRef mMarkers;
        MarkerRef mMarker;
        Markers::Entry mEntry;
        void Do() { mEntry = mMarkers->RemoveMarker(mMarker); }
        void Undo()
        {
            if (mEntry) mMarkers->AddMarker(mMarker, mEntry);
        }
    };
    MarkersRef mMarkers;
    MarkerRef mMarker;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, RemoveMarker{mMarkers, mMarker, {}});
    }
};

struct RemoveMarkersAction {
    MarkersRef mMarkers;
    MarkerTypeFilterRef mFilter;
    void Commit(const ITransactionRef& inTransaction) const
    {
        MarkerList markers;
        mMarkers->GetMarkersOfType(markers, mFilter);
        for (const IMarkerRef& marker : markers) RemoveMarkerAction{mMarkers, MarkerRef(marker)}.Commit(inTransaction);
    }
};

/// The marker lands behind all others of its new start.
struct MoveMarkerAction {
    struct MoveMarker {
        MarkersRef mMarkers;
        MarkerRef mMarker;
        TickTime mNewNativeStart, mOldNativeStart;
        UInt64 mNewPlace, mOldPlace;
        TickTime mOffset = mMarkers->GetOffset(); // of the list, when the starts were noted
        void Do() { Move(mNewNativeStart, mNewPlace); }
        void Undo() { Move(mOldNativeStart, mOldPlace); }
        void Move(const TickTime& inNativeStart, UInt64 inPlace)
        {
            mMarkers->MoveMarker(mMarker, inNativeStart + (mMarkers->GetOffset() - mOffset), inPlace);
        }
    };
    MarkersRef mMarkers;
    MarkerRef mMarker;
    TickTime mNewStart, mOldNativeStart;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, MoveMarker{mMarkers, mMarker, ToNativeStart(mNewStart), mOldNativeStart,
                                          mMarkers->NewPlace(), mMarkers->GetPlace(mMarker)});
    }
    TickTime ToNativeStart(const TickTime& inTime) const
    {
        QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
        return mMarkers->ConvertToNativeTime(inTime);
    }
};

struct OffsetMarkersWithNativeTimeAction {
    MarkersRef mMarkers;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
    void Do() { mMarkers->OffsetAllMarkers(mOffset); }
    void Undo() { mMarkers->OffsetAllMarkers(-mOffset); }
};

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
    const MarkerRef marker(inMarker);
    return CreateAction(MoveMarkerAction{this, marker, inTime, marker->GetNativeStartTime()},
                        NeedsNoDataLock(inMarker));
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
    return CreateAction(RemoveMarkersAction{this, inFilter});
}

}
