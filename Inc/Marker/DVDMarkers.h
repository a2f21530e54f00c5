/*
 * Holds the DVD markers of a sequence, sorted by native time, and is itself a node with the
 * markers below it. Callers change it through the actions created here, while AddMarker and
 * RemoveMarker do the work on the list and tell others. Speed and offset link the native times of
 * the map to the times that callers see.
 */
#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IDVDMarkers.h>
#include <Core/Node.h>
#include <Marker/DVDMarker.h>
#include <Marker/MarkerTimes.h>
#include <UlvoFoundation/Object.h>
#include <map>

namespace CV {
class DVDMarker;
using DVDMarkerRef = InterfaceRef<DVDMarker>;
}
namespace CV {
class DVDMarkers : public IDVDMarkers, public ISerializeable, public Node {
    ULVO_OBJECT(DVDMarkers, IDVDMarkers, ISerializeable, Node, DVDMarkers)
public:
    static constexpr Guid kInterfaceID{"0B82DA20-D4C8-4873-923B-81C9055F3903"};
    DVDMarkers() : Node("DVDMarkers") {}
    ~DVDMarkers() override;
    void AddMarker(const IDVDMarkerRef& inMarker); // these two notify
    void RemoveMarker(const IDVDMarkerRef& inMarker);
    // The list and each marker hold a MarkerTimes of their own. Setting just one of them would
    // make the list's conversions disagree with the marker's GetTime.
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes); // of the list and every marker; these three are quiet
    // A key can't be changed inside a map, so a shifted marker has to be taken out and put in
    // again under its new time.
    void OffsetMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom,
                                     const TickTime& inTo); // markers that land elsewhere leave
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom,
                                            const TickTime& inTo); // they stay as they are
private:
    // Markers are child nodes, so what they announce, such as a new name, arrives here.
    void OnChildMessage(const Message& inMessage) override;
    // A map has one entry per key, so two markers can't share a native time. The order is what
    // makes the next and the previous marker quick to find.
    std::map<TickTime, DVDMarkerRef> mMarkers; // by native time
    MarkerTimes mTimes;

public:
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;
    UInt32 GetMarkerCount() const override;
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
    double GetSpeed() const override;
    TickTime GetTimeOffset() const override;
    // The map's keys are native times, so a displayed time has to go through this conversion
    // before it is looked up there.
    TickTime ToNativeTime(const TickTime& inTime) const override;
    TickTime ToDisplayDuration(const TickTime& inNativeDuration) const override;
    IDVDMarkersRef Clone() const override;
};
using DVDMarkersRef = InterfaceRef<DVDMarkers>;
}
