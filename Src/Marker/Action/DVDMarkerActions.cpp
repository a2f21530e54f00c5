/*
 * Makes the undoable actions for DVD markers. Each Create method wraps a small struct, whose
 * Commit adds steps with a Do and an Undo to the transaction. Larger actions are put together by
 * committing smaller ones in turn, and they rely on the earlier steps having taken effect, since
 * each Commit looks at the list as it then is.
 */
#include <Core/Action.h>
#include <Marker/DVDMarkers.h>

namespace CV {
namespace {

struct SetDVDMarkerTypeAction {
    DVDMarkerRef mMarker;
    // The type to go back to comes from the caller and isn't read from the marker.
    UInt32 mNewType, mUndoType;
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
    void Do() { mMarker->SetMarkerType(mNewType); }
    void Undo() { mMarker->SetMarkerType(mUndoType); }
};

struct SetDVDMarkerTimeAction {
    /// It keeps the native time, which a display time would give back only roughly.
    struct SetDVDMarkerTime {
        DVDMarkerRef mMarker;
        TickTime mNewTime, mOldNativeTime;
        void Do() { mMarker->SetTime(mNewTime); }
        void Undo() { mMarker->SetNativeTime(mOldNativeTime); }
    };
    DVDMarkerRef mMarker;
    TickTime mTime;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The old time is read here, before the step changes it.
        AddStep(inTransaction, SetDVDMarkerTime{mMarker, mTime, mMarker->GetNativeTime()});
    }
};

struct AddDVDMarker {
    DVDMarkersRef mMarkers;
    DVDMarkerRef mMarker;
    DVDMarkers::MarkerMap::node_type mEntry; // while it is not in the list
    void Do() { mMarkers->AddMarker(mMarker, mEntry); }
    // The entry moves out of the list into the step and back again with the next Do, so it has one
    // owner at a time.
    void Undo() { mEntry = mMarkers->RemoveMarker(mMarker); }
};

struct RemoveDVDMarker {
    AddDVDMarker mOpposite;
    void Do() { mOpposite.Undo(); }
    void Undo() { mOpposite.Do(); }
};

// An addition or a removal that the list refuses leaves no step, whose undo would change the list.
struct AddDVDMarkerAction {
    DVDMarkersRef mMarkers;
    DVDMarkerRef mMarker;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The step holds a map node, which can be moved but not copied, hence the move into the
        // transaction.
        AddDVDMarker step{mMarkers, mMarker, {}};
        if (mMarkers->GetMarkerAtNativeTime(mMarker->GetNativeTime())) step.Do();
        else AddStep(inTransaction, std::move(step));
    }
};

struct RemoveDVDMarkerAction {
    DVDMarkersRef mMarkers;
    DVDMarkerRef mMarker;
    void Commit(const ITransactionRef& inTransaction) const
    {
        RemoveDVDMarker step{{mMarkers, mMarker, {}}};
        // A marker that isn't in the list is still passed to it, but outside the transaction.
        if (!mMarkers->Contains(*mMarker.operator->())) step.Do();
        else AddStep(inTransaction, std::move(step));
    }
};

struct MoveDVDMarkerAction {
    DVDMarkersRef mMarkers;
    DVDMarkerRef mMarker;
    TickTime mTime;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Compared in native time, by which the list finds its markers. With A at 10 and B at 20,
        // moving A to 20 is refused, while moving it to 10, where it is itself, goes through.
        const DVDMarkerRef there = mMarkers->GetMarkerAtNativeTime(mMarker->ToNativeTime(mTime));
        if (there && there != mMarker) {
            QELCORE_ASSERT(false, "A DVD marker cannot be moved to where another one is.");
            return;
        }
        // The marker leaves the list before its time changes, as its entry belongs to the old
        // time. The addition comes last because it checks the new one.
        RemoveDVDMarkerAction{mMarkers, mMarker}.Commit(inTransaction);
        SetDVDMarkerTimeAction{mMarker, mTime}.Commit(inTransaction);
        AddDVDMarkerAction{mMarkers, mMarker}.Commit(inTransaction);
    }
};

struct RemoveDVDMarkersAction {
    DVDMarkersRef mMarkers;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Collected beforehand, since each removal changes the list.
        std::vector<IDVDMarkerRef> markers;
        mMarkers->GetMarkers(markers);
        for (const IDVDMarkerRef& marker : markers)
            RemoveDVDMarkerAction{mMarkers, DVDMarkerRef(marker)}.Commit(inTransaction);
    }
};

}

IActionRef DVDMarker::CreateSetDVDMarkerTypeAction(const UInt32& inMarkerType, const UInt32& inUndoMarkerType)
{
    return CreateAction(SetDVDMarkerTypeAction{this, inMarkerType, inUndoMarkerType});
}

IActionRef DVDMarker::CreateSetDVDMarkerTimeAction(const TickTime& inTime)
{
    return CreateAction(SetDVDMarkerTimeAction{this, inTime});
}

IActionRef DVDMarkers::CreateAddDVDMarkerAction(const IDVDMarkerRef& inMarker)
{
    // As for ordinary markers: only one with this name is added under the data lock.
    const bool needsNoDataLock = inMarker->GetName() != u"0";
    return CreateAction(AddDVDMarkerAction{this, DVDMarkerRef(inMarker)}, needsNoDataLock);
}

IActionRef DVDMarkers::CreateMoveDVDMarkerAction(const IDVDMarkerRef& inMarker, const TickTime& inTime)
{
    return CreateAction(MoveDVDMarkerAction{this, DVDMarkerRef(inMarker), inTime});
}

IActionRef DVDMarkers::CreateRemoveDVDMarkerAction(const IDVDMarkerRef& inMarker)
{
    return CreateAction(RemoveDVDMarkerAction{this, DVDMarkerRef(inMarker)});
}

IActionRef DVDMarkers::CreateRemoveDVDMarkersAction() { return CreateAction(RemoveDVDMarkersAction{this}); }

}
