#pragma once
#include <CV/Core/ClassIDs.h>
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

namespace CV {
/// All that documents keep of a DVD marker. The time is the native one.
struct DVDMarkerRecord {
    CV_SETTING(UTF16String, Name)
    CV_SETTING(TickTime, Time)
    CV_SETTING(UInt32, MarkerType)
    CV_SETTING(TickTime, ThumbnailOffset)
    CV_SETTING(bool, MotionInButton)
    void Serialize(StoredPart& ioPart);
};

/// A DVD marker. Its list files it under its native time, so that time changes only while it is out of the list.
class DVDMarker : public IDVDMarker,
                  public ISerializeable,
                  public NodeWithNoChildren,
                  public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(DVDMarker, IDVDMarker, ISerializeable, NodeWithNoChildren, DVDMarker, Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"7667411B-0E55-4742-8760-C95E53B6AE54"};
    static constexpr StoredClass kStored{"DVDMarker", kDVDMarkerClassID, 2};
    using Self = DVDMarker;
    DVDMarker() : NodeWithNoChildren("DVDMarker") {}
    void Init(const DVDMarkerRecord& inRecord, const MarkerTimes& inTimes);
    void CopyInit(const DVDMarker& inSource);

    CV_MARKER_VALUE(UTF16String, Name, SetDVDMarkerNameAction, /*NeedsNoDataLock=*/false)
    CV_MARKER_VALUE(TickTime, ThumbnailOffset, SetDVDMarkerThumbnailOffsetAction, /*NeedsNoDataLock=*/false)
    CV_MARKER_VALUE(bool, MotionInButton, SetMotionInDVDButtonAction, /*NeedsNoDataLock=*/false)

    UInt32 GetMarkerType() const override { return mRecord.GetMarkerType(); }
    void SetMarkerType(UInt32 inMarkerType) override;
    IActionRef CreateSetDVDMarkerTypeAction(const UInt32& inMarkerType, const UInt32& inUndoMarkerType) override;

    TickTime GetTime() const override { return ToDisplayTime(GetNativeTime()); }
    TickTime GetNativeTime() const { return mRecord.GetTime(); }
    /// Stores the time and sends the marker's message. The display time must not be negative.
    void SetTime(const TickTime& inTime);
    void SetNativeTime(const TickTime& inNativeTime);
    IActionRef CreateSetDVDMarkerTimeAction(const TickTime& inTime);
    /// Every marker lasts one NTSC frame.
    static constexpr TickTime GetDuration() { return TickTime(1, qelmediatypes::kFrameRate_VideoNTSC); }
    TickTime ToDisplayTime(const TickTime& inNativeTime) const { return mTimes.ToDisplayTime(inNativeTime); }
    TickTime ToNativeTime(const TickTime& inTime) const { return mTimes.ToNativeTime(inTime); }

    /// Sends no message.
    void OffsetNativeTime(const TickTime& inOffset) { mRecord.SetTime(mRecord.GetTime() + inOffset); }
    /// Sends no message.
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes) { mTimes = inTimes; }

    IDVDMarkerRef Clone() const override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    const DVDMarkerRecord& GetRecord() const { return mRecord; }
    enum Value { kMarkerValue_Name, kMarkerValue_ThumbnailOffset, kMarkerValue_MotionInButton };
    DVDMarkerRecord& EditRecord(Value) { return mRecord; }
    void NotifyChanged() { Notify(DVDMarkerChangedMessage(this)); }

    DVDMarkerRecord mRecord;
    MarkerTimes mTimes;
};
using DVDMarkerRef = InterfaceRef<DVDMarker>;
}
