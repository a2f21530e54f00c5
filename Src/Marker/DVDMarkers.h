#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IDVDMarkers.h>
#include <Core/Node.h>
#include <Marker/DVDMarker.h>
#include <Marker/MarkerTimes.h>
#include <UlvoFoundation/Object.h>
#include <map>

namespace CV {
/// The DVD markers of a sequence. Each is its child and stands in it once, alone at its native time.
class DVDMarkers : public IDVDMarkers, public ISerializeable, public Node {
    ULVO_OBJECT(DVDMarkers, IDVDMarkers, ISerializeable, Node, DVDMarkers)
public:
    static constexpr Guid kInterfaceID{"0B82DA20-D4C8-4873-923B-81C9055F3903"};
    static constexpr StoredClass kStored{"DVDMarkers", kDVDMarkersClassID, 1};
    DVDMarkers() : Node("DVDMarkers") {}
    ~DVDMarkers() override;
    void CopyInit(const DVDMarkers& inSource);

    using MarkerMap = std::map<TickTime, DVDMarkerRef>;

    /// For steps: changes the list at once and sends its message. A time that is taken, or a marker that is not here,
    /// is reported and changes nothing. A marker that was removed is added with the entry that it had, which needs no
    /// memory.
    void AddMarker(const DVDMarkerRef& inMarker, MarkerMap::node_type& ioEntry);
    MarkerMap::node_type RemoveMarker(const DVDMarkerRef& inMarker);
    bool Contains(const DVDMarker& inMarker) const { return Find(inMarker) != mMarkers.end(); }
    DVDMarkerRef GetMarkerAtNativeTime(const TickTime& inNativeTime) const;

    /// Gives them to the list and to every marker, without a message.
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes);
    /// Moves the markers that land from inFrom to inTo, and removes the others. No message is sent.
    void OffsetMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo);
    /// Moves the markers that land from inFrom to inTo, and leaves the others where they are. No message is sent.
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo);

    UInt32 GetMarkerCount() const override { return static_cast<UInt32>(mMarkers.size()); }
    UInt32 GetMarkerCountOfType(UInt32 inMarkerType) const override;
    UInt32 GetMarkerIndex(TickTime inTime, const UInt32& inMarkerType) const override;
    void GetMarkersCoveringTime(const TickTime& inTime, std::vector<IDVDMarkerRef>& ioMarkers) const override;
    void GetMarkers(std::vector<IDVDMarkerRef>& ioMarkers) const override;
    IDVDMarkerRef GetMarkerByName(const UTF16String& inName) const override;
    IDVDMarkerRef GetMarkerAtTime(const TickTime& inTime) const override;
    IDVDMarkerRef GetNextMarker(const TickTime& inTime) const override;
    IDVDMarkerRef GetPreviousMarker(const TickTime& inTime) const override;
    IActionRef CreateAddDVDMarkerAction(const IDVDMarkerRef& inMarker) override;
    IActionRef CreateMoveDVDMarkerAction(const IDVDMarkerRef& inMarker, const TickTime& inTime) override;
    IActionRef CreateRemoveDVDMarkerAction(const IDVDMarkerRef& inMarker) override;
    IActionRef CreateRemoveDVDMarkersAction() override;
    double GetSpeed() const override { return mTimes.mSpeed; }
    TickTime GetTimeOffset() const override { return mTimes.mTimeOffset; }
    TickTime ToNativeTime(const TickTime& inTime) const override { return mTimes.ToNativeTime(inTime); }
    TickTime ToDisplayDuration(const TickTime& inNativeDuration) const override;
    IDVDMarkersRef Clone() const override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    MarkerMap::const_iterator Find(const DVDMarker& inMarker) const;
    MarkerMap::const_iterator Erase(MarkerMap::const_iterator inEntry);
    void OnChildMessage(const Message& inMessage) override;

    MarkerMap mMarkers; // by native time
    MarkerTimes mTimes;
};
using DVDMarkersRef = InterfaceRef<DVDMarkers>;
}
