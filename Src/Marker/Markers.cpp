/*
 * Keeps the markers of a clip sorted by native start and answers searches by time, name and type.
 * Each marker has an entry in mEntries that holds one map node: it sits in mMarkers while the
 * marker is listed and in mOutside otherwise, so adding, removing and moving only pass that node
 * around. The steps of edits number what they do, tell the file link and send the list's message,
 * while Insert, SetState and TakeRecord work silently for the dialogue with the file. The searches
 * read starts from the map's keys, so whatever changes a marker's start must also refile its
 * entries.
 */
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Marker/MarkerFile.h>
#include <Marker/MarkerFileLink.h>
#include <Marker/Markers.h>
#include <Marker/ShiftInFile.h>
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

// Takes forward and reverse iterators, so that the searches for the next and the previous marker
// can share it. An empty range gives a null reference.
template <class Iterator>
static IMarkerRef FindFirst(Iterator inBegin, Iterator inEnd, const MarkerTypeFilterRef& inFilter)
{
    for (Iterator entry = inBegin; entry != inEnd; ++entry)
        if (Passes(entry->second, inFilter)) return entry->second;
    return {};
}

Markers::Markers() : Node("Markers"), mFileLink(std::make_unique<MarkerFileLink>(*this)) {}

Markers::~Markers()
{
    // upper_bound leaps to the next marker, because one that stands in the list twice is
    // registered as a child only once and may be unregistered only once.
    for (auto entry = mEntries.begin(); entry != mEntries.end(); entry = mEntries.upper_bound(entry->first))
        if (IsInList(entry->first)) UnregisterChild(entry->second.GetMarker());
}

void Markers::CopyInit(const Markers& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    // The times must be there before the entries, since PutIntoList hands them on to each marker.
    mTimes = inSource.mTimes;
    mTotalOffset = inSource.mTotalOffset;
    // A removal goes along to the next film, also if the clip that made it is gone by then.
    std::vector<const Entry*> entries;
    for (const auto& [key, entry] : inSource.mEntries)
        if (entry.IsInList() || IsMadeHere(entry.mPlacing)) entries.push_back(&entry);
    // Insert gives out places in the order of the calls. Sorting first lets two markers of the
    // same start, with places 3 and 8 in the source, keep their order in the copy.
    std::ranges::sort(entries, {}, &Entry::GetPosition);
    for (const Entry* const entry : entries) {
        const MarkerRef marker = MakeCopy(*entry->GetMarker().Get());
        Entry& copy = entry->IsInList() ? Insert(marker) : InsertRemoved(marker);
        copy.mPlacing = entry->mPlacing;
        copy.mInFilm = entry->mInFilm;
        if (!entry->IsInList()) copy.mState = Entry::kState_Lost; // no edit of the copy has taken it out
    }
    mFileLink->CopyInit(*inSource.mFileLink);
    if (!mMarkers.empty()) Notify(MarkersChangedMessage(this));
}

IMarkersRef Markers::Clone() const { return MakeCopy(*this); }

// The list and its entries

bool Markers::IsInList(const EntryKey& inKey) const
{
    const auto [first, end] = mEntries.equal_range(inKey);
    return std::any_of(first, end, [](const auto& inEntry) { return inEntry.second.IsInList(); });
}

Markers::EntryMap::iterator Markers::Remember(const MarkerRef& inMarker)
{
    // A node can only come out of a map, so a short-lived one makes it. The node's memory is
    // acquired here, and later moves into and out of mMarkers use it again.
    MarkerMap outside{{Position{inMarker->GetNativeStartTime(), NewPlace()}, inMarker}};
    const auto entry = mEntries.emplace(GetKey(inMarker), Entry());
    entry->second.mOutside = outside.extract(outside.begin());
    return entry;
}

Markers::Entry& Markers::InsertRemoved(const MarkerRef& inMarker) { return Remember(inMarker)->second; }

Markers::Entry& Markers::Insert(const MarkerRef& inMarker)
{
    const auto entry = Remember(inMarker);
    // If putting it into the list throws, the new entry is dropped again, so no half-filed one
    // stays behind.
    const OnFailure forget([&] { mEntries.erase(entry); });
    PutIntoList(entry->second);
    inMarker->mIsCopy = false;
    return entry->second;
}

void Markers::PutIntoList(Entry& ioEntry)
{
    const MarkerRef marker = ioEntry.GetMarker();
    // Asked before this entry counts as listed: a second standing finds the first and doesn't
    // register the child again. Registering also comes before the node moves, so a failure there
    // leaves the entry outside as it was.
    if (!IsInList(GetKey(marker))) RegisterChild(marker);
    marker->SetSpeedAndTimeOffset(mTimes);
    // The start may have changed while the node was outside, and it must be in the key before
    // insert sorts by it.
    ioEntry.mOutside.key().mStart = marker->GetNativeStartTime();
    ioEntry.mInList = mMarkers.insert(std::move(ioEntry.mOutside));
    ioEntry.mState = Entry::kState_InList;
}

void Markers::TakeOutOfList(Entry& ioEntry, Entry::State inState)
{
    ioEntry.mOutside = mMarkers.extract(ioEntry.mInList);
    // The state has to change between the extraction and the next two lines: GetMarker then looks
    // into mOutside, and IsInList no longer counts this entry. The child stays registered while
    // another entry still has the marker in the list.
    ioEntry.mState = inState;
    const MarkerRef& marker = ioEntry.GetMarker();
    if (!IsInList(GetKey(marker))) UnregisterChild(marker);
}

void Markers::Refile(Entry& ioEntry, UInt64 inPlace)
{
    const Position position{ioEntry.GetMarker()->GetNativeStartTime(), inPlace};
    // A key can't be changed inside a map, so the node is taken out, given the new position and
    // put back. This needs no memory and leaves the marker registered as it is.
    MarkerMap::node_type node = ioEntry.IsInList() ? mMarkers.extract(ioEntry.mInList) : std::move(ioEntry.mOutside);
    node.key() = position;
    if (ioEntry.IsInList()) ioEntry.mInList = mMarkers.insert(std::move(node));
    else ioEntry.mOutside = std::move(node);
}

// Two entries of one marker share its start, so a new start has to refile both. Each keeps its
// place.
void Markers::RefileAll(const EntryKey& inKey)
{
    const auto [first, end] = mEntries.equal_range(inKey);
    for (auto entry = first; entry != end; ++entry) Refile(entry->second, entry->second.GetPosition().mPlace);
}

// State goes first, in the order of the enum: listed, then lost, then removed. Position decides
// among equals.
static auto GetOrder(const Markers::Entry& inEntry) { return std::pair(inEntry.GetState(), inEntry.GetPosition()); }

Markers::Entry* Markers::FindEntry(const MarkerRef& inMarker)
{
    const auto [first, end] = mEntries.equal_range(GetKey(inMarker));
    const auto found =
        std::ranges::min_element(first, end, {}, [](const auto& inEntry) { return GetOrder(inEntry.second); });
    // A removed entry doesn't count, so removing a marker a second time answers null. One that the
    // file has lost can still be removed. The comparison relies on the order of the enum.
    const bool isThere = found != end && found->second.GetState() <= Entry::kState_Lost;
    return isThere ? &found->second : nullptr;
}

Markers::MarkerMap::const_iterator Markers::FindMarkerIterator(const MarkerRef& inMarker) const
{
    const Entry* const entry = const_cast<Markers*>(this)->FindEntry(inMarker);
    return entry && entry->IsInList() ? entry->mInList : mMarkers.end();
}

// The steps of edits

Markers::Entry* Markers::AddMarker(const MarkerRef& inMarker)
{
    QELCORE_ASSERT(inMarker, "Markers::AddMarker(): Marker not found!");
    // A copy still has the ID of its source. It gets a new one before Insert, because the entry is
    // filed under the GUID.
    if (inMarker->mIsCopy) inMarker->TakeRecord(WithID(inMarker->ShareRecord(), Marker::Record()));
    Entry& entry = Insert(inMarker);
    entry.mPlacing = NumberEdit();
    // All values get the number of this adding. PutBack later compares the ID's number with the
    // entry's to see whether another list has added the marker since.
    inMarker->mEdits.fill(entry.mPlacing);
    NotifyMarkersChanged(*inMarker.Get());
    return &entry;
}

Markers::Entry* Markers::RemoveMarker(const MarkerRef& inMarker)
{
    Entry* const entry = FindEntry(inMarker);
    QELCORE_ASSERT(entry, "Markers::RemoveMarker(): Marker not found!");
    if (entry) TakeOut(*entry);
    return entry;
}

// Example: this list took the marker out at 120 and another added it at 140, which filled its
// edits with 140. As 140 > 120, the start gets a new number, so that the start it has now holds
// over earlier ones.
void Markers::PutBack(Entry& ioEntry)
{
    // Another list has had it since, where it may have had other times.
    if (ioEntry.GetMarker()->GetEdits()[kMarkerValue_ID] > ioEntry.mPlacing) NumberStart(ioEntry);
    ioEntry.mPlacing = NumberEdit();
    // The file has given it back, and may be about to lose it again.
    if (ioEntry.IsInList()) return WriteMarkersToMetadata(*ioEntry.GetMarker().Get());
    PutIntoList(ioEntry);
    NotifyMarkersChanged(*ioEntry.GetMarker().Get());
}

// What happens depends on the state. A listed marker leaves the list, with a message. A lost one
// only becomes removed and is written, since the list looks the same. For one already removed,
// just the number is renewed.
void Markers::TakeOut(Entry& ioEntry)
{
    ioEntry.mPlacing = NumberEdit();
    if (ioEntry.mState == Entry::kState_Lost) {
        ioEntry.mState = Entry::kState_Removed;
        return WriteMarkersToMetadata(*ioEntry.GetMarker().Get());
    }
    if (!ioEntry.IsInList()) return;
    TakeOutOfList(ioEntry, Entry::kState_Removed);
    NotifyMarkersChanged(*ioEntry.GetMarker().Get());
}

void Markers::MoveMarker(Entry& ioEntry, const TickTime& inNativeStartTime, UInt64 inPlace)
{
    const MarkerRef marker = ioEntry.GetMarker();
    marker->SetNativeStartTime(inNativeStartTime);
    // Other entries of the marker keep their places, and only this one gets inPlace. All are
    // refiled before the messages go out, so that listeners who search the list find the marker at
    // its new start.
    RefileAll(GetKey(marker));
    Refile(ioEntry, inPlace);
    marker->NotifyChanged();
    if (ioEntry.IsInList()) NotifyMarkersChanged(*marker.Get());
}

void Markers::NotifyMarkersChanged(const Marker& inMarker)
{
    WriteMarkersToMetadata(inMarker);
    Notify(MarkersChangedMessage(this));
}

void Markers::OnChildMessage(const Message& inMessage)
{
    // A marker's own change arrives here, as the list is its parent node, and goes on to the file
    // and the list's listeners. Nothing is refiled here; MoveMarker does that before it lets the
    // marker send.
    if (const auto* const changed = MessageCast<MarkerChangedMessage>(inMessage))
        NotifyMarkersChanged(*MarkerRef(changed->mParam1).Get());
}

Markers::Records Markers::MakeShiftedRecords(const std::vector<Entry*>& inEntries, const TickTime& inOffset)
{
    Records records;
    for (const Entry* const entry : inEntries) {
        // Keyed by marker, so one with two entries is shifted once: from 10 by 5 to 15, not to 20.
        // The record is copied, since the former one must stay whole for the way back.
        Marker::RecordRef& record = records[entry->GetMarker().Get()];
        if (record) continue; // it stands in the list twice
        record = std::make_shared<Marker::Record>(entry->GetMarker()->GetRecord());
        record->SetStartTime(record->GetStartTime() + inOffset);
    }
    return records;
}

// The caller files the markers anew.
void Markers::ExchangeRecords(Records& ioRecords)
{
    // Swaps each marker's record with the one in the map. Afterwards the map holds the former
    // records, and a second call would restore them.
    for (auto& [marker, record] : ioRecords) {
        const Marker::RecordRef former = marker->ShareRecord();
        marker->TakeRecord(record);
        record = former;
    }
}

// Markers that are out of the list move too, for the day when they come back.
Markers::Records Markers::OffsetAllMarkers(const TickTime& inOffset, Records inRecords)
{
    if (inOffset == kTime_Zero) return {};
    // Given records are taken as they are, and inOffset then only counts towards mTotalOffset. The
    // way back from a shift by 5 therefore passes -5 along with the former records, and the total
    // returns to what it was.
    if (inRecords.empty()) inRecords = MakeShiftedRecords(GetEntries(), inOffset);
    ExchangeRecords(inRecords);
    for (auto& [key, entry] : mEntries) Refile(entry, entry.GetPosition().mPlace);
    mTotalOffset += inOffset;
    return inRecords;
}

void Markers::OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo)
{
    std::vector<Entry*> entries;
    for (auto& [key, entry] : mEntries) {
        // The range applies to where a marker lands. With an offset of 5 and a range from 10 to
        // 20, a marker at 5 moves to 10, while one at 16 would land on 21 and stays.
        const TickTime start = entry.GetPosition().mStart + inOffset;
        if (entry.IsInList() && start >= inFrom && start <= inTo) entries.push_back(&entry);
    }
    std::ranges::sort(entries, {}, &Entry::GetPosition);
    Records records = MakeShiftedRecords(entries, inOffset);
    ExchangeRecords(records);
    for (Entry* const entry : entries) {
        // No message is sent that would number the new start, so it is done here. The new places
        // put the shifted markers behind those already at the same start, and the sorting above
        // keeps their own order.
        NumberStart(*entry);
        Refile(*entry, NewPlace());
    }
}

// The dialogue with the file

void Markers::SetContent(const IContentRef& inContent)
{
    const bool isMedia = inContent && inContent->GetContentType() == kContentType_Media;
    mFileLink->SetContent(isMedia ? inContent : IContentRef());
}

void Markers::TakeOwner(const Markers& inFormer)
{
    // Both contents are read first, because SetContent replaces this list's own. Shifting and
    // LeaveFile must also come before it, as they concern the markers' relation to the content
    // held until now.
    const IContentRef content = inFormer.mFileLink->GetContent(), ownContent = mFileLink->GetContent();
    // For another part of the same file the markers stay with their pictures, or the next write would move them.
    if (content != ownContent) OffsetAllMarkers(GetShiftInFile(ownContent, content).value_or(kTime_Zero));
    if (content && !ownContent) LeaveFile(); // it has followed no film
    SetSpeedAndTimeOffset(inFormer.mTimes);
    SetContent(content);
    OnContentMetadataChanged(MarkerFileLink::kChangeFromOutside); // it has heard nothing while it had no owner
}

IMarkersRef CloneForOtherFile(const IMarkersRef& inMarkers)
{
    const MarkersRef copy(inMarkers->Clone());
    // Clone copies the file link's state too, so the copy has to be detached before it gets its
    // next content.
    copy->LeaveFile();
    return copy;
}

void Markers::LeaveFile() { mFileLink->LeaveFile(); }
void Markers::OnContentMediaOnline() { mFileLink->CheckFile(); }
void Markers::OnContentMetadataChanged(UInt32 inWriteID) { mFileLink->OnContentMetadataChanged(inWriteID); }
void Markers::OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult)
{
    mFileLink->OnContentMetadataWriteComplete(inWriteID, inResult);
}
void Markers::WriteMarkersToMetadata(const Marker& inMarker) { mFileLink->NoteEdit(inMarker); }

std::vector<Markers::Entry*> Markers::FindEntries(const Guid& inMarkerID)
{
    std::vector<Entry*> entries;
    // Several markers may share a GUID, as clones do. The null pointer sorts before their
    // addresses, so the walk starts at the first of them and ends where the GUID changes.
    for (auto entry = mEntries.lower_bound({inMarkerID, nullptr});
         entry != mEntries.end() && entry->first.first == inMarkerID; ++entry)
        entries.push_back(&entry->second);
    std::ranges::sort(entries, {}, [](const Entry* inEntry) { return GetOrder(*inEntry); });
    return entries;
}

std::vector<Markers::Entry*> Markers::GetEntries()
{
    std::vector<Entry*> entries;
    entries.reserve(mEntries.size());
    for (auto& [key, entry] : mEntries) entries.push_back(&entry);
    return entries;
}

void Markers::TakeRecord(const Entry& inEntry, const Marker::RecordRef& inRecord)
{
    const MarkerRef marker = inEntry.GetMarker();
    marker->TakeRecord(inRecord);
    // The ID must be unchanged, since the key in mEntries is built from it. Only the start can
    // differ, and that is refiled here.
    RefileAll(GetKey(marker));
}

void Markers::SetState(Entry& ioEntry, Entry::State inState)
{
    if (ioEntry.IsInList()) return TakeOutOfList(ioEntry, inState);
    if (inState != Entry::kState_InList) {
        ioEntry.mState = inState;
        return;
    }
    // A marker that comes back this way goes behind the others of its start, whereas PutBack
    // returns it to its former place.
    Refile(ioEntry, NewPlace());
    PutIntoList(ioEntry);
}

void Markers::SetSpeedAndTimeOffset(const MarkerTimes& inTimes)
{
    if (inTimes.mSpeed == mTimes.mSpeed && inTimes.mTimeOffset == mTimes.mTimeOffset) return;
    mTimes = inTimes;
    // Only listed markers are told. Those outside get the current times from PutIntoList when they
    // return.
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
    // Places from 0 to the maximum take in all entries of this native start; the loops then widen
    // the range to neighbours that show at the same time. If nothing starts there, both ends meet
    // where such a marker would stand, which the searches by time use as their starting point.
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
    // A long marker may start anywhere before the time, so the walk begins at the front. It ends
    // behind those that start at the time itself.
    for (auto entry = mMarkers.begin(); entry != end; ++entry) {
        const auto& [position, marker] = *entry;
        const TickTime markerEnd = mTimes.ToDisplayTime(position.mStart + marker->GetNativeDuration());
        // Backwards, a later native time shows earlier. At speed -1 with offset 100, a marker at
        // native 10 lasting 20 shows from 90 down to 70: time 80 is covered, as 70 < 80, but 70
        // itself is not. The end is excluded in both directions, so a marker without duration is
        // never covered.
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
    // The walk follows native starts, so the earliest of several markers with this name is found.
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
    // Markers that start at the time itself are passed over. The order is that of native time, so
    // in a clip played backwards the next marker shows earlier.
    return FindFirst(FindStartingAt(inTime).second, mMarkers.end(), inFilter);
}

IMarkerRef Markers::GetPreviousMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter) const
{
    QELCORE_ASSERT(inMarker, "Markers::GetPreviousMarker(): inMarker is NULL!");
    const auto entry = FindMarkerIterator(GetImplementation(inMarker));
    // A reverse iterator points to the element before its base, so the marker itself is left out.
    // For the first marker it equals rend, and the answer is null.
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

    // Only listed markers are stored, under their starts and without their places. The hint at the
    // end keeps the order among equal starts, and Insert gives new places in that order when
    // reading.
    std::multimap<TickTime, MarkerRef> stored;
    if (ioPart.IsWriting())
        for (const auto& [position, marker] : mMarkers) stored.emplace_hint(stored.end(), position.mStart, marker);
    ioPart.Map("Markers", "Marker", stored);
    if (ioPart.IsReading()) {
        std::vector<MarkerRef> markers;
        MarkerRecords::List records;
        for (const auto& [storedStart, marker] : stored)
            records.push_back(markers.emplace_back(Unshare(marker))->ShareRecord());
        // Both vectors run in parallel, one element for each standing, so records[number] belongs
        // to markers[number].
        SeparateCopies(records);
        // The last record that it takes is its own, also if it stands there twice.
        for (std::size_t number = markers.size(); number-- > 0;) markers[number]->TakeRecord(records[number]);
        // Inserted only now, because the entry is filed by GUID and start, and both come from the
        // record that the marker has just taken.
        for (const MarkerRef& marker : markers) Insert(marker);
    }
    // Comes after the inserts, so that when reading, the link finds the list's entries in place.
    mFileLink->Serialize(ioPart);
}

}
