#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Action.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class MarkerOwner : public IMarkerOwner { // base of clips and sequences
public:
    static constexpr Guid kInterfaceID{"88F4B2E7-6DF1-4D01-BA9C-ED66A28FE4E1"};
    using Interfaces = Ulvo::InterfaceList<MarkerOwner, IMarkerOwner, MarkerOwner>;
    IMarkersRef GetMarkers() const override { return mMarkers; }
    void Init(const IContentRef& inContent);           // a new list; sequences pass an empty content
    void CopyInit(const MarkerOwner& inSource);        // a clone of its list
    void ReplaceMarkers(const IMarkersRef& inMarkers); // the list then follows this owner's content and times
    void Serialize(StoredPart& ioPart);                // the section "MarkerOwner"
    void SetSpeedAndTimeOffset(
        double inSpeed, const TickTime& inTimeOffset); // below 0 when the clip plays backwards; and its scaled duration
    void OffsetAllMarkers(const TickTime& inOffset);   // content time, both
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo);
    void HandleContentMessage(const Message& inMessage); // every message of the content
protected:
    explicit MarkerOwner(Node* inOwner) : mMarkers(inOwner) {} // Node stands before it among the bases
private:
    ChildRef<IMarkers> mMarkers;
};
using MarkerOwnerRef = InterfaceRef<MarkerOwner>;
using ReplaceMarkersAction = SetValueAction<&MarkerOwner::GetMarkers, &MarkerOwner::ReplaceMarkers>;
}
