/*
 * Keeps DVD markers in a map sorted by native time, so that most searches convert a display time
 * once and then use the map's order. Each marker in the map is also a registered child, whose
 * changed messages go on as messages of the list; code that adds or drops an entry must therefore
 * register or unregister the marker too. AddMarker() and RemoveMarker() pass map nodes to and from
 * the caller, who can so put a removed marker back. Moving all markers by an offset takes them
 * out, changes time and key together, and files them again.
 */
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Marker/DVDMarkers.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <set>

namespace CV {

CV_CREATABLE_CLASS(DVDMarkers)

static bool IsOfType(const DVDMarkerRef& inMarker, UInt32 inMarkerType)
{
    return inMarkerType == DVDMarkerTypes::kDVDMarkerType_Any || inMarker->GetMarkerType() == inMarkerType;
}

DVDMarkers::~DVDMarkers()
{
    // Others may still hold references to the markers, which live on without this parent.
    for (const auto& [time, marker] : mMarkers) UnregisterChild(marker);
}

void DVDMarkers::CopyInit(const DVDMarkers& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    for (const auto& [time, marker] : inSource.mMarkers) {
        // An empty node has AddMarker() build a new one, under the clone's own native time even
        // where the source filed it under another.
        MarkerMap::node_type entry;
        AddMarker(DVDMarkerRef(marker->Clone()), entry);
    }
    mTimes = inSource.mTimes;
}

IDVDMarkersRef DVDMarkers::Clone() const { return MakeCopy(*this); }

// Compares identity, since a different marker may stand at the same time. The lookup by time is
// quick; only a marker that is not filed there costs a walk through the whole map.
DVDMarkers::MarkerMap::const_iterator DVDMarkers::Find(const DVDMarker& inMarker) const
{
    const auto entry = mMarkers.find(inMarker.GetNativeTime());
    if (entry != mMarkers.end() && entry->second.Get() == &inMarker) return entry;
    // A document may file a marker under another time than its own.
    return std::ranges::find(mMarkers, &inMarker, [](const auto& inEntry) { return inEntry.second.Get(); });
}

DVDMarkers::MarkerMap::const_iterator DVDMarkers::Erase(MarkerMap::const_iterator inEntry)
{
    // Comes before the erasing, as the entry may hold the last reference to the marker.
    UnregisterChild(inEntry->second);
    return mMarkers.erase(inEntry);
}

void DVDMarkers::AddMarker(const DVDMarkerRef& inMarker, MarkerMap::node_type& ioEntry)
{
    if (!ioEntry) {
        // A node can only be had from a map, so a small one is made for it. If memory runs out
        // here, the list is still untouched.
        MarkerMap made{{inMarker->GetNativeTime(), inMarker}};
        ioEntry = made.extract(made.begin());
    }
    // A node from RemoveMarker() still has its old key, but the marker may have got another time
    // since.
    ioEntry.key() = inMarker->GetNativeTime();
    auto [place, success, refused] = mMarkers.insert(std::move(ioEntry));
    // When the time is taken, insert() hands the node back and the caller keeps it. After a
    // success ioEntry is empty.
    ioEntry = std::move(refused);
    QELCORE_ASSERT(success, "There is a DVD marker at this time already.");
    if (success) {
        // If registering fails, the entry leaves the map again and returns to the caller, so no
        // marker stands in the list without being its child.
        const OnFailure takeBack([&, added = place] { ioEntry = mMarkers.extract(added); });
        RegisterChild(inMarker);
    }
    Notify(DVDMarkersChangedMessage(this));
}

DVDMarkers::MarkerMap::node_type DVDMarkers::RemoveMarker(const DVDMarkerRef& inMarker)
{
    const auto entry = Find(*inMarker.operator->());
    if (entry == mMarkers.end()) {
        QELCORE_ASSERT(false, "DVDMarkers::RemoveMarker(): Marker not found!");
        return {};
    }
    UnregisterChild(inMarker);
    MarkerMap::node_type removed = mMarkers.extract(entry);
    Notify(DVDMarkersChangedMessage(this));
    return removed;
}

void DVDMarkers::OnChildMessage(const Message& inMessage)
{
    if (MessageCast<DVDMarkerChangedMessage>(inMessage)) Notify(DVDMarkersChangedMessage(this));
}

void DVDMarkers::SetSpeedAndTimeOffset(const MarkerTimes& inTimes)
{
    // Native times stay as they are, and with them the keys; only what the markers show as display
    // time changes.
    mTimes = inTimes;
    for (const auto& [time, marker] : mMarkers) marker->SetSpeedAndTimeOffset(inTimes);
}

// Both bounds are inclusive and apply to the time after the move. With an offset of -5 and a range
// from 0 to 10, markers at 3, 8 and 20 would land at -2, 3 and 15: the first and last are removed
// here, and the second pass moves the other one to 3.
void DVDMarkers::OffsetMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo)
{
    for (auto entry = mMarkers.cbegin(); entry != mMarkers.cend();) {
        const TickTime time = entry->first + inOffset;
        entry = time < inFrom || time > inTo ? Erase(entry) : std::next(entry);
    }
    OffsetRangeOfMarkersWithNativeTime(inOffset, inFrom, inTo);
}

void DVDMarkers::OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom,
                                                    const TickTime& inTo)
{
    // All leave their places first: none is turned away by a marker that is about to move itself.
    MarkerMap moving;
    for (auto entry = mMarkers.begin(); entry != mMarkers.end();) {
        // Steps on before extract() takes the current entry out of this map.
        const auto current = entry++;
        const TickTime time = current->first + inOffset;
        if (time >= inFrom && time <= inTo) moving.insert(mMarkers.extract(current));
    }
    while (!moving.empty()) {
        auto entry = moving.extract(moving.begin());
        const DVDMarkerRef marker = entry.mapped();
        marker->OffsetNativeTime(inOffset);
        // Key and marker must change together, or lookups by time would miss it.
        entry.key() = marker->GetNativeTime();
        const bool success = mMarkers.insert(std::move(entry)).inserted;
        QELCORE_ASSERT(success, "A DVD marker has landed on another one.");
        // A marker that stayed may hold the place. With an offset of 2 and a range from 0 to 6,
        // the marker at 6 stays, as it would land at 8, and the one at 4 lands on it. The refused
        // node is gone by now, so that marker is out of the list and must not remain a child.
        if (!success) UnregisterChild(marker);
    }
}

UInt32 DVDMarkers::GetMarkerCountOfType(UInt32 inMarkerType) const
{
    const auto isOfType = [&](const auto& inEntry) { return IsOfType(inEntry.second, inMarkerType); };
    return static_cast<UInt32>(std::ranges::count_if(mMarkers, isOfType));
}

// Counts from one, in order of time. With scenes at 1 and 3 and a main menu at 2, asking for the
// scene at 3 counts the one at 1, passes over the menu and gives 2.
UInt32 DVDMarkers::GetMarkerIndex(TickTime inTime, const UInt32& inMarkerType) const
{
    UInt32 count = 0;
    for (const auto& [time, marker] : mMarkers) {
        if (marker->GetTime() == inTime) return count + 1;
        if (IsOfType(marker, inMarkerType)) ++count;
    }
    return count;
}

void DVDMarkers::GetMarkersCoveringTime(const TickTime& inTime, std::vector<IDVDMarkerRef>& ioMarkers) const
{
    const TickTime time = ToNativeTime(inTime);
    const auto end = mMarkers.upper_bound(time);
    // A marker covers its start but not its end, hence upper_bound() on both sides. One at native
    // frame 10 is found for frame 10, but no longer for frame 11, where the search starts behind
    // key 10.
    for (auto entry = mMarkers.upper_bound(time - DVDMarker::GetDuration()); entry != end; ++entry)
        ioMarkers.push_back(entry->second);
}

void DVDMarkers::GetMarkers(std::vector<IDVDMarkerRef>& ioMarkers) const
{
    for (const auto& [time, marker] : mMarkers) ioMarkers.push_back(marker);
}

// Names need not be unique: the earliest marker with this name is returned, or null.
IDVDMarkerRef DVDMarkers::GetMarkerByName(const UTF16String& inName) const
{
    for (const auto& [time, marker] : mMarkers)
        if (marker->GetName() == inName) return marker;
    return {};
}

DVDMarkerRef DVDMarkers::GetMarkerAtNativeTime(const TickTime& inNativeTime) const
{
    const auto entry = mMarkers.find(inNativeTime);
    return entry == mMarkers.end() ? DVDMarkerRef() : entry->second;
}

IDVDMarkerRef DVDMarkers::GetMarkerAtTime(const TickTime& inTime) const
{
    return GetMarkerAtNativeTime(ToNativeTime(inTime));
}

// Strictly later, as GetPreviousMarker() is strictly earlier: with native times 2, 5 and 8, a
// search from 5 gives 8 and 2.
IDVDMarkerRef DVDMarkers::GetNextMarker(const TickTime& inTime) const
{
    QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
    const auto next = mMarkers.upper_bound(ToNativeTime(inTime));
    return next == mMarkers.end() ? DVDMarkerRef() : next->second;
}

IDVDMarkerRef DVDMarkers::GetPreviousMarker(const TickTime& inTime) const
{
    QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
    const auto next = mMarkers.lower_bound(ToNativeTime(inTime));
    // Also true for an empty map, where begin() and end() are the same.
    return next == mMarkers.begin() ? DVDMarkerRef() : std::prev(next)->second;
}

TickTime DVDMarkers::ToDisplayDuration(const TickTime& inNativeDuration) const
{
    return mTimes.ToDisplayDuration(inNativeDuration);
}

void DVDMarkers::Serialize(StoredPart& ioPart)
{
    Node::Serialize(ioPart);
    if (ioPart.IsWriting()) return ioPart.Map("DVDMarkers", "DVDMarker", mMarkers);

    // Read aside first, so that each marker can be checked before it becomes a child. Speed and
    // offset are not stored and must be set afterwards.
    MarkerMap stored;
    ioPart.Map("DVDMarkers", "DVDMarker", stored);
    std::set<const DVDMarker*> seen; // a damaged document may name one marker twice
    for (const auto& [time, marker] : stored) {
        if (!seen.insert(marker.Get()).second) continue;
        const DVDMarkerRef own = Unshare(marker);
        // The key of the document is kept even if the marker has another time, which is why Find()
        // has its slow way.
        if (mMarkers.emplace(time, own).second) RegisterChild(own);
    }
}

}
