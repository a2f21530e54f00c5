#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>

namespace CV {
class IMarkers : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"8D14F8FD-BA9B-43D6-9EEA-5B7566FD945B"};
};
class IMarkerOwner : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"9C2DBDB3-70DE-425E-A289-6A80A0D4CBD3"};
    virtual IMarkersRef GetMarkers() const = 0;
};

class MarkerOwner : public IMarkerOwner { // until there are markers: an owner without any
public:
    static constexpr Guid kInterfaceID{"88F4B2E7-6DF1-4D01-BA9C-ED66A28FE4E1"};
    using Interfaces = Ulvo::InterfaceList<MarkerOwner, IMarkerOwner, MarkerOwner>;
    IMarkersRef GetMarkers() const override { return {}; }
    void Init(const IContentRef&) {} // whose media has markers too
    void CopyInit(const MarkerOwner&) {}
    void ReplaceMarkers(const IMarkersRef&) {}
    void Serialize(StoredPart&) {} // the section "MarkerOwner"
    void SetSpeedAndTimeOffset(double, const TickTime&) {
    }                                         // below 0 when the clip plays backwards; and its scaled duration
    void OffsetAllMarkers(const TickTime&) {} // content time, both
    void OffsetRangeOfMarkersWithNativeTime(const TickTime&, const TickTime&, const TickTime&) {}
    void HandleContentMessage(const Message&) {} // every message of the content
protected:
    explicit MarkerOwner(Node*) {}
};
using MarkerOwnerRef = InterfaceRef<MarkerOwner>;
}
