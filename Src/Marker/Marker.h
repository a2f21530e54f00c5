#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Action.h>
#include <Core/Node.h>
#include <Marker/MarkerTimes.h>
#include <Marker/MarkerValue.h>
#include <Marker/MarkerVersion.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <qeltemporalxmp/Marker.h>

namespace CV {

/// A marker: a record in native time, and the times through which its owner shows it. A record never changes while
/// it is shared; an edit makes a new one. So clones and the tasks that write files share records without a lock.
class Marker : public IMarker,
               public IGlintCueMarker,
               public ISerializeable,
               public NodeWithNoChildren,
               public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Marker, IMarker, IGlintCueMarker, ISerializeable, NodeWithNoChildren, Marker,
                     Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"07199595-2A73-4A64-AAE0-98A31E1590AD"};
    static constexpr StoredClass kStored{"Marker", kMarkerClassID, 3};
    using Self = Marker;
    using Record = qeltemporalxmp::Marker;
    using RecordRef = qeltemporalxmp::MarkerRef;
    explicit Marker(RecordRef inRecord = {}, const MarkerTimes& inTimes = {});
    void CopyInit(const Marker& inSource);

    CV_MARKER_VALUE(UTF16String, Name, SetMarkerNameAction, kNeedsNoDataLock)
    CV_MARKER_VALUE(UTF16String, Comment, SetMarkerCommentsAction, /*NeedsNoDataLock=*/false)
    CV_MARKER_VALUE(UTF16String, Type, SetMarkerTypeAction, /*NeedsNoDataLock=*/false)
    CV_MARKER_VALUE(UTF16String, Location, SetMarkerLocationAction, /*NeedsNoDataLock=*/false)
    CV_MARKER_VALUE(UTF16String, Target, SetMarkerTargetAction, /*NeedsNoDataLock=*/false)

    TickTime GetStartTime() const override { return mTimes.ToDisplayTime(GetNativeStartTime()); }
    TickTime GetDuration() const override;
    TickTime GetNativeStartTime() const { return GetRecord().GetStartTime(); }
    TickTime GetNativeDuration() const { return GetRecord().GetDuration(); }

    /// Store the duration, and send the marker's message.
    void SetDuration(const TickTime& inDuration);
    void SetNativeDuration(const TickTime& inDuration);
    IActionRef CreateSetMarkerDurationAction(const TickTime& inDuration) override;

    Guid GetGUID() const override { return GetRecord().GetGUID(); }
    IMarkerRef Clone() const override;
    const Record& GetRecord() const { return *ShareRecord(); }
    const RecordRef& ShareRecord() const;
    const MarkerEdits& GetEdits() const { return mEdits; }

    bool HasGlintCueMarkerData() override { return bool(GetGlintCueMarkerData()); }
    IGlintCueMarkerDataRef GetGlintCueMarkerData() override;
    IActionRef CreateSetGlintCueMarkerDataAction(const IGlintCueMarkerDataRef& inGlintCueMarkerData) override;
    IActionRef CreateClearGlintCueMarkerDataAction() override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    // A list files its markers by their start, so it alone changes that. These send no message.
    friend class Markers;
    void SetNativeStartTime(const TickTime& inStartTime)
    {
        EditRecord(kMarkerValue_StartTime).SetStartTime(inStartTime);
    }
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes) { mTimes = inTimes; }
    void TakeRecord(const RecordRef& inRecord) { mRecord = inRecord; }

    Record& EditRecord(MarkerValue inValue);
    void NotifyChanged() { Notify(MarkerChangedMessage(this)); }

    /// Made when it is first asked for: a marker that is read from a document brings its own.
    mutable RecordRef mRecord;
    MarkerEdits mEdits{};
    MarkerTimes mTimes;
    /// It has the ID of another marker. The list that gets it gives it one of its own, by which films and other clips tell
    /// the two apart.
    bool mIsCopy = false;
};
using MarkerRef = InterfaceRef<Marker>;
}
