/*
 * Keeps one marker as a record in native time, next to the speed and offset that relate it to the
 * time of a clip. Reads go through GetRecord and edits through EditRecord, while ShareRecord and
 * TakeRecord pass whole records out and in. Some setters notify and others are quiet, so whoever
 * uses a quiet one has to see to the notice.
 */
#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Action.h>
#include <Core/Node.h>
#include <Marker/MarkerTimes.h>
#include <Marker/MarkerValue.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <qeltemporalxmp/Marker.h>

namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
}
namespace CV {
class Marker : public IMarker,
               public IGlintCueMarker,
               public ISerializeable,
               public NodeWithNoChildren,
               public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Marker, IMarker, IGlintCueMarker, ISerializeable, NodeWithNoChildren, Marker,
                     Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"07199595-2A73-4A64-AAE0-98A31E1590AD"};
    using Self = Marker;
    using Record = qeltemporalxmp::Marker; // all that is stored of a marker, in native time
    Marker() : NodeWithNoChildren("Marker") {}

    CV_MARKER_VALUE(UTF16String, Name, SetMarkerNameAction, kNeedsNoDataLock)
    CV_MARKER_VALUE(UTF16String, Comment, SetMarkerCommentsAction, false)
    CV_MARKER_VALUE(UTF16String, Type, SetMarkerTypeAction, false)
    CV_MARKER_VALUE(UTF16String, Location, SetMarkerLocationAction, false)
    CV_MARKER_VALUE(UTF16String, Target, SetMarkerTargetAction, false)

    TickTime GetNativeStartTime() const { return GetRecord().GetStartTime(); }
    TickTime GetNativeDuration() const { return GetRecord().GetDuration(); }
    void SetDuration(const TickTime& inDuration); // these three notify
    void SetNativeDuration(const TickTime& inDuration);
    void SetNativeStartTime(const TickTime& inStartTime); // for its list alone
    // The list files its markers by native start and finds them by it, so the start must not
    // change while a marker stays filed under the old one: once 10 has become 7, a search at 7
    // misses the entry at 10.
    void OffsetNativeStartTime(const TickTime& inOffset)
    {
        EditRecord().SetStartTime(GetNativeStartTime() + inOffset);
    } // quiet
    UInt32 GetPlace() const { return mPlace; }
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes) { mTimes = inTimes; }
    const Record& GetRecord() const;
    qeltemporalxmp::MarkerRef ShareRecord() const
    {
        // Called for its effect: a marker that has not been asked before has no record, and the
        // return below would hand out an empty reference.
        GetRecord();
        return mRecord;
    } // it never changes: each edit makes a new one
    // Swaps the whole record, start time included, and shares it with the giver. mTimes and mPlace
    // stay as they are.
    void TakeRecord(const qeltemporalxmp::MarkerRef& inRecord) { mRecord = inRecord; } // quiet
private:
    friend class Markers;
    Record& EditRecord();
    void NotifyChanged() { Notify(MarkerChangedMessage(this)); }
    mutable qeltemporalxmp::MarkerRef mRecord; // made when it is first asked for: documents bring their own
    // At speed -2 and offset 10, native 4 shows at 10 - 4 / 2 = 8, and 8 leads back to (10 - 8) *
    // 2 = 4.
    MarkerTimes mTimes;
    UInt32 mPlace = 0; // among those of the same start, by the order of adding; 0: in no list yet
public:
    bool HasGlintCueMarkerData() override;
    IGlintCueMarkerDataRef GetGlintCueMarkerData() override;
    IActionRef CreateSetGlintCueMarkerDataAction(const IGlintCueMarkerDataRef& inGlintCueMarkerData) override;
    IActionRef CreateClearGlintCueMarkerDataAction() override;
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;
    TickTime GetStartTime() const override;
    TickTime GetDuration() const override;
    IActionRef CreateSetMarkerDurationAction(const TickTime& inDuration) override;
    Guid GetGUID() const override;
    IMarkerRef Clone() const override;
};
using MarkerRef = InterfaceRef<Marker>;
}
