/*
 * Keeps one DVD marker as a node without children. What is stored lives in a record, while the
 * speed and offset that relate its native time to the displayed one are handed in separately.
 * Edits that others should see are announced by a message; the shifts made by the list are quiet.
 */
#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IDVDMarkers.h>
#include <CV/Project/Setting.h>
#include <Core/Node.h>
#include <Marker/MarkerTimes.h>
#include <Marker/MarkerValue.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>

namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
}
namespace CV {
struct DVDMarkerRecord { // all that is stored of a DVD marker
    CV_SETTING(UTF16String, Name)
    CV_SETTING(TickTime, Time) // native
    CV_SETTING(UInt32, MarkerType)
    CV_SETTING(TickTime, ThumbnailOffset)
    CV_SETTING(bool, MotionInButton)
    void Serialize(StoredPart& ioPart);
};
class DVDMarker : public IDVDMarker,
                  public ISerializeable,
                  public NodeWithNoChildren,
                  public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(DVDMarker, IDVDMarker, ISerializeable, NodeWithNoChildren, DVDMarker, Ulvo::IWeakReferenceCapable)
public:
    // Lets code that holds an interface ask for this very class, as the list does to reach its
    // non-interface methods.
    static constexpr Guid kInterfaceID{"7667411B-0E55-4742-8760-C95E53B6AE54"};
    using Self = DVDMarker;
    DVDMarker() : NodeWithNoChildren("DVDMarker") {}
    CV_MARKER_VALUE(UTF16String, Name, SetDVDMarkerNameAction, false)
    CV_MARKER_VALUE(TickTime, ThumbnailOffset, SetDVDMarkerThumbnailOffsetAction, false)
    CV_MARKER_VALUE(bool, MotionInButton, SetMotionInDVDButtonAction, false)
    void SetMarkerType(UInt32 inMarkerType) override; // an unknown one is reported and stored
    // The list finds markers by native time, so a time changed without moving the list's entry
    // would leave the marker under its old key.
    void SetTime(const TickTime& inTime);             // the actions of its list alone call it
    TickTime GetNativeTime() const { return mRecord.GetTime(); }
    // At 30000/1001 frames a second this comes to 254016000000 ticks per second: 254016000000 *
    // 1001 / 30000 = 8475667200.
    TickTime GetDuration() const; // one NTSC frame, 8475667200 ticks
    // Adds to the stored time: 100 with an offset of -30 becomes 70. The key in the list is not
    // touched here.
    void OffsetNativeTime(const TickTime& inOffset) { mRecord.SetTime(mRecord.GetTime() + inOffset); } // quiet, both
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes) { mTimes = inTimes; }

private:
    friend class DVDMarkers;
    const DVDMarkerRecord& GetRecord() const { return mRecord; }
    // Gives write access without a message, so whoever changes the record has to call
    // NotifyChanged as well if others should know.
    DVDMarkerRecord& EditRecord() { return mRecord; }
    void NotifyChanged() { Notify(DVDMarkerChangedMessage(this)); }
    DVDMarkerRecord mRecord;
    // Not in the record, so it is not among the stored values.
    MarkerTimes mTimes;

public:
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;
    TickTime GetTime() const override;
    UInt32 GetMarkerType() const override;
    IActionRef CreateSetDVDMarkerTypeAction(const UInt32& inMarkerType, const UInt32& inUndoMarkerType) override;
    IDVDMarkerRef Clone() const override;
};
using DVDMarkerRef = InterfaceRef<DVDMarker>;
}
