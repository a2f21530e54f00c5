#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// The base that gives clips and sequences their list of markers, which is a child of their node. The owner calls one
/// of Init, CopyInit and Serialize, and answers MarkersChangedMessage. A clip also tells its content and its times
/// whenever they change, and hands on what its content sends.
class MarkerOwner : public IMarkerOwner {
public:
    static constexpr Guid kInterfaceID{"88F4B2E7-6DF1-4D01-BA9C-ED66A28FE4E1"};
    using Interfaces = Ulvo::InterfaceList<MarkerOwner, IMarkerOwner, MarkerOwner>;
    IMarkersRef GetMarkers() const override { return mMarkers; }

    /// Makes an empty list. A sequence passes no content.
    void Init(const IContentRef& inContent);

    void CopyInit(const MarkerOwner& inSource);

    /// Takes another list, which from then on follows this owner's content and times.
    void ReplaceMarkers(const IMarkersRef& inMarkers);

    /// For two clips that play the same, or have exchanged their contents.
    void ExchangeMarkers(MarkerOwner& ioOther);

    /// Writes or reads the section "MarkerOwner". A document without one gives an empty list.
    void Serialize(StoredPart& ioPart);

    /// Names the content whose media's file the list follows.
    void SetMarkerContent(const IContentRef& inContent);

    /// The speed is below zero when the clip plays backwards. The time offset is its scaled duration.
    void SetSpeedAndTimeOffset(double inSpeed, const TickTime& inTimeOffset);

    /// Shift markers in content time: all, or those that land from inFrom to inTo. They send nothing.
    void OffsetAllMarkers(const TickTime& inOffset);
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo);

    /// Takes any message, and heeds those that tell of the media's file.
    void HandleContentMessage(const Message& inMessage);

protected:
    /// Node must stand before this class among the owner's bases.
    explicit MarkerOwner(Node* inOwner) : mMarkers(inOwner) {}

private:
    ChildRef<IMarkers> mMarkers;
};
using MarkerOwnerRef = InterfaceRef<MarkerOwner>;
}
