#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Marker/Markers.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <iterator>
#include <limits>

namespace CV {

CV_CREATABLE_CLASS(Markers)

constexpr UInt32 kPreviousMarkersVersion = 2;

static bool Passes(const MarkerRef& inMarker, const MarkerTypeFilterRef& inFilter)
{
    return !inFilter || inFilter->Validate(inMarker->GetRecord().GetType());
}

template <class Iterator>
static IMarkerRef FindFirst(Iterator inBegin, Iterator inEnd, const MarkerTypeFilterRef& inFilter)
{
    for (Iterator entry = inBegin; entry != inEnd; ++entry)
        if (Passes(entry->second, inFilter)) return entry->second;
    return {};
}

Markers::~Markers()
{
    for (auto entry = mIndex.begin(); entry != mIndex.end(); entry = mIndex.upper_bound(entry->first))
        UnregisterChild(entry->second->second);
}

void Markers::CopyInit(const Markers& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    mTimes = inSource.mTimes;
    for (const auto& [position, marker] : inSource.mMarkers) Insert(MakeCopy(*marker.Get()));
    mContent = inSource.mContent;
    mLastMetadataState = inSource.mLastMetadataState;
    mFileMarkers = inSource.mFileMarkers;
    if (!mMarkers.empty()) Notify(MarkersChangedMessage(this));
}

IMarkersRef Markers::Clone() const { return MakeCopy(*this); }

void Markers::Insert(const MarkerRef& inMarker)
{
    Entry entry;
    Insert(inMarker, entry);
}

void Markers::Insert(const MarkerRef& inMarker, Entry& ioEntry)
{
    const bool isThere = mIndex.contains(inMarker.Get());
    if (ioEntry && !isThere && ioEntry.mOffset != mOffset) inMarker->OffsetNativeStartTime(mOffset - ioEntry.mOffset);
    const TickTime start = inMarker->GetNativeStartTime();
    if (!ioEntry) {
        MarkerMap map{{Position{start, NewPlace()}, inMarker}};
        MarkerIndex index{{inMarker.Get(), {}}};
        ioEntry = {map.extract(map.begin()), index.extract(index.begin()), mOffset};
    }
    if (!isThere) RegisterChild(inMarker);

    inMarker->SetSpeedAndTimeOffset(mTimes);
    ioEntry.mInMap.key().mStart = start;
    ioEntry.mInIndex.mapped() = mMarkers.insert(std::move(ioEntry.mInMap));
    mIndex.insert(std::move(ioEntry.mInIndex));
}

Markers::Entry Markers::Extract(MarkerMap::const_iterator inEntry)
{
    const MarkerRef& marker = inEntry->second;
    auto indexed = mIndex.lower_bound(marker.Get());
    while (indexed->second != inEntry) ++indexed;
    Entry entry{mMarkers.extract(inEntry), mIndex.extract(indexed), mOffset};
    if (!mIndex.contains(entry.mInIndex.key())) UnregisterChild(entry.mInMap.mapped());
    return entry;
}

void Markers::Refile(MarkerMap::const_iterator& ioEntry, UInt64 inPlace)
{
    MarkerMap::node_type node = mMarkers.extract(ioEntry);
    node.key() = {node.mapped()->GetNativeStartTime(), inPlace};
    ioEntry = mMarkers.insert(std::move(node));
}

void Markers::Refile(const Marker& inMarker)
{
    const auto [first, end] = mIndex.equal_range(&inMarker);
    for (auto indexed = first; indexed != end; ++indexed) Refile(indexed->second, indexed->second->first.mPlace);
}

Markers::MarkerMap::const_iterator Markers::FindMarkerIterator(const MarkerRef& inMarker) const
{
    const auto [first, end] = mIndex.equal_range(inMarker.Get());
    const auto found =
        std::ranges::min_element(first, end, {}, [](const auto& inIndexed) { return inIndexed.second->first; });
    return found == end ? mMarkers.end() : found->second;
}

UInt64 Markers::GetPlace(const MarkerRef& inMarker) const
{
    const auto entry = FindMarkerIterator(inMarker);
    return entry == mMarkers.end() ? 0 : entry->first.mPlace;
}

void Markers::AddMarker(const MarkerRef& inMarker, Entry& ioEntry)
{
    QELCORE_ASSERT(inMarker, "Markers::AddMarker(): Marker not found!");
    Insert(inMarker, ioEntry);
    NotifyMarkersChanged();
}

Markers::Entry Markers::RemoveMarker(const MarkerRef& inMarker)
{
    const auto found = FindMarkerIterator(inMarker);
    if (found == mMarkers.end()) {
        QELCORE_ASSERT(false, "Markers::RemoveMarker(): Marker not found!");
        return {};
    }
    Entry entry = Extract(found);
    NotifyMarkersChanged();
    return entry;
}

void Markers::MoveMarker(const MarkerRef& inMarker, const TickTime& inNativeStartTime, UInt64 inPlace)
{
    const auto found = FindMarkerIterator(inMarker);
    if (found == mMarkers.end()) {
        QELCORE_ASSERT(false, "Markers::MoveMarker(): Marker not found!");
        return;
    }
    inMarker->SetNativeStartTime(inNativeStartTime);
    const auto [first, end] = mIndex.equal_range(inMarker.Get());
    for (auto indexed = first; indexed != end; ++indexed)
        Refile(indexed->second, indexed->second == found ? inPlace : indexed->second->first.mPlace);
    inMarker->NotifyChanged();
    NotifyMarkersChanged();
}

void Markers::NotifyMarkersChanged()
{
    mHasNewEdits = true;
    RequestUpdate();
    Notify(MarkersChangedMessage(this));
}

void Markers::OnChildMessage(const Message& inMessage)
{
    if (MessageCast<MarkerChangedMessage>(inMessage)) NotifyMarkersChanged();
}

// Changes all of the markers or none. The caller files them anew.
void Markers::OffsetMarkersOf(const std::vector<MarkerMap::const_iterator*>& inEntries, const TickTime& inOffset)
{
    std::map<Marker*, Marker::RecordRef> formerRecords;
    const OnFailure takeBack([&] {
        for (const auto& [marker, record] : formerRecords) marker->TakeRecord(record);
    });
    for (const MarkerMap::const_iterator* const entry : inEntries) {
        Marker* const marker = (*entry)->second.Get();
        if (formerRecords.emplace(marker, marker->ShareRecord()).second) marker->OffsetNativeStartTime(inOffset);
    }
}

void Markers::OffsetAllMarkers(const TickTime& inOffset)
{
    if (inOffset == kTime_Zero) return;
    std::vector<MarkerMap::const_iterator*> entries;
    for (auto& [marker, entry] : mIndex) entries.push_back(&entry);
    OffsetMarkersOf(entries, inOffset);
    for (MarkerMap::const_iterator* const entry : entries) Refile(*entry, (*entry)->first.mPlace);
    mOffset += inOffset;
}

void Markers::OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo)
{
    std::vector<MarkerMap::const_iterator*> entries;
    for (auto& [marker, entry] : mIndex) {
        const TickTime start = entry->first.mStart + inOffset;
        if (start >= inFrom && start <= inTo) entries.push_back(&entry);
    }
    std::ranges::sort(entries, {}, [](const MarkerMap::const_iterator* inEntry) { return (*inEntry)->first; });
    OffsetMarkersOf(entries, inOffset);
    for (MarkerMap::const_iterator* const entry : entries) Refile(*entry, NewPlace());
}

void Markers::SetSpeedAndTimeOffset(const MarkerTimes& inTimes)
{
    if (inTimes.mSpeed == mTimes.mSpeed && inTimes.mTimeOffset == mTimes.mTimeOffset) return;
    mTimes = inTimes;
    for (const auto& [position, marker] : mMarkers) marker->SetSpeedAndTimeOffset(inTimes);
}

// In a fast clip several native times show as the same one. A marker must be found at the start that it tells.
std::pair<Markers::MarkerMap::const_iterator, Markers::MarkerMap::const_iterator>
Markers::FindStartingAt(const TickTime& inTime) const
{
    const TickTime nativeTime = mTimes.ToNativeTime(inTime), shownTime = mTimes.ToDisplayTime(nativeTime);
    const auto startsThere = [&](MarkerMap::const_iterator inEntry) {
        return mTimes.ToDisplayTime(inEntry->first.mStart) == shownTime;
    };
    auto first = mMarkers.lower_bound({nativeTime, 0});
    auto end = mMarkers.upper_bound({nativeTime, std::numeric_limits<UInt64>::max()});
    while (first != mMarkers.begin() && startsThere(std::prev(first))) --first;
    while (end != mMarkers.end() && startsThere(end)) ++end;
    return {first, end};
}

UInt32 Markers::GetMarkerCount(const MarkerTypeFilterRef& inFilter) const
{
    if (!inFilter) return static_cast<UInt32>(mMarkers.size());
    const auto passes = [&](const auto& inEntry) { return Passes(inEntry.second, inFilter); };
    return static_cast<UInt32>(std::ranges::count_if(mMarkers, passes));
}

void Markers::GetMarkersAtTime(const TickTime& inTime, MarkerList& ioMarkers, const MarkerTypeFilterRef& inFilter) const
{
    const TickTime shownTime = mTimes.ToDisplayTime(mTimes.ToNativeTime(inTime));
    const auto end = FindStartingAt(inTime).second;
    for (auto entry = mMarkers.begin(); entry != end; ++entry) {
        const auto& [position, marker] = *entry;
        const TickTime markerEnd = mTimes.ToDisplayTime(position.mStart + marker->GetNativeDuration());
        const bool covers = mTimes.mSpeed < 0 ? markerEnd < shownTime : markerEnd > shownTime;
        if (covers && Passes(marker, inFilter)) ioMarkers.push_back(marker);
    }
}

void Markers::GetMarkersOfType(MarkerList& ioMarkers, const MarkerTypeFilterRef& inFilter) const
{
    for (const auto& [position, marker] : mMarkers)
        if (Passes(marker, inFilter)) ioMarkers.push_back(marker);
}

IMarkerRef Markers::GetMarker(const UTF16String& inName, const MarkerTypeFilterRef& inFilter) const
{
    for (const auto& [position, marker] : mMarkers)
        if (marker->GetRecord().GetName() == inName && Passes(marker, inFilter)) return marker;
    return {};
}

IMarkerRef Markers::GetMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter) const
{
    const auto [first, end] = FindStartingAt(inTime);
    return FindFirst(first, end, inFilter);
}

static MarkerRef GetImplementation(const IMarkerRef& inMarker)
{
    QELCORE_ASSERT(inMarker, "Markers::FindMarkerConstIterator(): Marker is NULL!");
    return MarkerRef(inMarker.operator->());
}

IMarkerRef Markers::GetNextMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter) const
{
    QELCORE_ASSERT(inMarker, "Markers::GetNextMarker(): inMarker is NULL!");
    const auto entry = FindMarkerIterator(GetImplementation(inMarker));
    return entry == mMarkers.end() ? IMarkerRef() : FindFirst(std::next(entry), mMarkers.end(), inFilter);
}

IMarkerRef Markers::GetNextMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter) const
{
    QELCORE_ASSERT(inTime >= qelmediatypes::kTime_Zero, "Markers::GetNextMarker(): Time is negative!");
    return FindFirst(FindStartingAt(inTime).second, mMarkers.end(), inFilter);
}

IMarkerRef Markers::GetPreviousMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter) const
{
    QELCORE_ASSERT(inMarker, "Markers::GetPreviousMarker(): inMarker is NULL!");
    const auto entry = FindMarkerIterator(GetImplementation(inMarker));
    return entry == mMarkers.end() ? IMarkerRef() : FindFirst(std::reverse_iterator(entry), mMarkers.rend(), inFilter);
}

IMarkerRef Markers::GetPreviousMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter) const
{
    QELCORE_ASSERT(inTime >= qelmediatypes::kTime_Zero, "Markers::GetPreviousMarker(): Time is negative!");
    return FindFirst(std::reverse_iterator(FindStartingAt(inTime).first), mMarkers.rend(), inFilter);
}

void Markers::Serialize(StoredPart& ioPart)
{
    const auto checkVersion = [this](UInt32 inVersion) {
        QELCORE_ASSERT(inVersion == GetVersion() || inVersion == kPreviousMarkersVersion,
                       "The markers are stored in an unknown version.");
    };
    checkVersion(ioPart.GetVersion());
    Node::Serialize(ioPart);

    std::multimap<TickTime, MarkerRef> stored;
    if (ioPart.IsWriting())
        for (const auto& [position, marker] : mMarkers) stored.emplace_hint(stored.end(), position.mStart, marker);
    ioPart.Map("Markers", "Marker", stored);
    ioPart.Value("LastMetadataState", mLastMetadataState);
    if (ioPart.IsWriting()) return WriteUnwrittenMarkers(ioPart);

    for (const auto& [storedStart, marker] : stored) Insert(mIndex.contains(marker.Get()) ? marker : Unshare(marker));
    ReadUnwrittenMarkers(ioPart);
}

}
