/*
 * Reads the markers out of the XMP packet of a film's file, and writes changed ones back into it.
 * Both tasks first read the packet, note the content state and list the IDs of the records that
 * differ from what was known. A write goes on only when that list is empty: it puts its versions
 * in place of the records found, serializes the packet, parses it again as a test, hands it to the
 * host and reads once more to see whether it has arrived. The tasks share no state; what they find
 * goes back in a MarkerFileReport.
 */
#include <HalvornXMP/XMP.h>
#include <Marker/MarkerFile.h>
#include <algorithm>
#include <limits>
#include <map>
#include <string>

namespace CV {

using Record = qeltemporalxmp::Marker;
using RecordRef = qeltemporalxmp::MarkerRef;

// Starts from a copy of the other record, which brings the ID, and lays the values of the first
// over it. The given records stay as they are, since others may share them.
RecordRef WithID(const RecordRef& inRecord, const Record& inOther)
{
    if (inRecord->GetGUID() == inOther.GetGUID()) return inRecord;
    const auto record = std::make_shared<Record>(inOther);
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) CopyValue(value, *inRecord, *record);
    return record;
}

static Guid GetMarkerID(const RecordRef& inRecord) { return inRecord->GetGUID(); }

// mByID is a copy of mRecords, so mRecords has to be declared first, or the copy would be made of
// a list that is not yet built. Only the copy is sorted by ID; mRecords keeps the order given.
MarkerRecords::MarkerRecords(List inRecords) : mRecords(std::move(inRecords)), mByID(mRecords)
{
    std::ranges::sort(mByID, {}, GetMarkerID);
}

RecordRef MarkerRecords::Find(const Guid& inMarkerID) const
{
    // lower_bound gives the first ID that is not smaller, which may be another one or the end.
    const auto found = std::ranges::lower_bound(mByID, inMarkerID, {}, GetMarkerID);
    return found != mByID.end() && GetMarkerID(*found) == inMarkerID ? *found : nullptr;
}

static bool AreSame(const RecordRef& inFirst, const RecordRef& inSecond)
{
    return inFirst == inSecond || (inFirst && inSecond && *inFirst == *inSecond);
}

// Looks both ways: the first pass finds new and changed records, the second those that are gone.
// With nothing known before, each record counts as different.
static std::vector<Guid> FindDifferences(const FileMarkersRef& inBefore, const MarkerRecords& inNow)
{
    const MarkerRecords& before = inBefore ? inBefore->mRecords : MarkerRecords();
    std::vector<Guid> markerIDs;
    for (const RecordRef& record : inNow.GetAll())
        if (!AreSame(before.Find(record->GetGUID()), record)) markerIDs.push_back(record->GetGUID());
    for (const RecordRef& record : before.GetAll())
        if (!inNow.Find(record->GetGUID())) markerIDs.push_back(record->GetGUID());
    return markerIDs;
}

Guid GetContentState(const IMediaMetaDataRef& inMetaData)
{
    const IMediaFileRef file(inMetaData);
    return file ? file->GetContentState() : Guid();
}

// If the ID A comes three times, the first keeps it and the others get A#2 and A#3. If an earlier
// marker already has A#2, the count of that ID rises to 2 and then 3, and the next copy ends at
// A#3.
void SeparateCopies(MarkerRecords::List& ioRecords)
{
    std::map<Guid, int> counts;
    for (RecordRef& record : ioRecords) {
        const std::string markerID = record->GetMarkerID();
        for (int count = ++counts[record->GetGUID()]; count > 1; count = ++counts[record->GetGUID()])
            record = WithID(record, Record(markerID + '#' + std::to_string(count)));
    }
}

// Null when the packet can't be read whole.
static FileMarkersRef ParseMarkers(const BinaryData& inPacket, TXMPMeta& outMeta)
{
    // The length is passed as an XMP_StringLen, so a longer packet is refused here and not cut
    // short by the cast below.
    if (inPacket.IsEmpty() || inPacket.GetSize() > std::numeric_limits<XMP_StringLen>::max()) return nullptr;
    MarkerRecords::List records;
    bool hasProperty = false;
    try {
        outMeta.ParseFromBuffer(reinterpret_cast<const char*>(inPacket.GetData()),
                                static_cast<XMP_StringLen>(inPacket.GetSize()));
        hasProperty = qeltemporalxmp::ReadAllMarkers(outMeta, records);
    } catch (const XMP_Error&) {
        // Only an XMP error means that the packet is unreadable. Another exception, such as one
        // for lack of memory, goes on to the caller and ends as a failure, not as a missing
        // packet.
        return nullptr;
    }
    // One negative time makes the whole packet count as unreadable, and WriteMarkersTask then
    // leaves the file alone.
    for (const RecordRef& record : records)
        if (record->GetStartTime() < kTime_Zero || record->GetDuration() < kTime_Zero) return nullptr;
    // SeparateCopies names copies by their order, so the sort comes first. It is stable, so
    // markers with the same start stay as the packet has them.
    std::ranges::stable_sort(records, {}, &Record::GetStartTime);
    SeparateCopies(records);
    return std::make_shared<const FileMarkers>(FileMarkers{MarkerRecords(std::move(records)), hasProperty});
}

// A known packet is not parsed again: ChangeOneOfManyMarkers shows that this would take as long as half of a write.
static MarkerFileReport ReadSXMP(const IMediaMetaDataRef& inMetaData, TXMPMeta& outMeta,
                                 const BinaryData& inKnownPacket = {}, const FileMarkersRef& inItsMarkers = nullptr)
{
    // Starts as failed, so that an exception from a call below leaves the right outcome.
    MarkerFileReport report{MarkerFileReport::kOutcome_Failed};
    try {
        // The state comes first: a change between the two calls then leads to another reading, and is not missed.
        report.mState = GetContentState(inMetaData);
        const BinaryData packet = inMetaData->GetXMPPacket();
        report.mMarkers = packet == inKnownPacket ? inItsMarkers : ParseMarkers(packet, outMeta);
        report.mOutcome = report.mMarkers ? MarkerFileReport::kOutcome_Read : MarkerFileReport::kOutcome_NoPacket;
    } catch (...) { // a host may throw anything, also while it writes the file
    }
    return report;
}

static MarkerFileReport ReadSince(const IMediaMetaDataRef& inMetaData, TXMPMeta& outMeta, const FileMarkersRef& inKnown)
{
    MarkerFileReport report = ReadSXMP(inMetaData, outMeta);
    if (report.mMarkers) report.mMarkerIDs = FindDifferences(inKnown, report.mMarkers->mRecords);
    return report;
}

MarkerFileReport ReadMarkersTask(const IMediaMetaDataRef& inMetaData, const FileMarkersRef& inKnown)
{
    TXMPMeta meta;
    return ReadSince(inMetaData, meta, inKnown);
}

static MarkerFileReport WriteSXMP(const IMediaMetaDataRef& inMetaData, const TXMPMeta& inMeta,
                                  const MarkerFileReport& inBefore)
{
    std::string text;
    inMeta.SerializeToBuffer(&text);
    const BinaryData packet(text.data(), text.size());

    // No file gets a packet that could not be read again. This also tells how the records will stand there.
    TXMPMeta copy;
    MarkerFileReport report{MarkerFileReport::kOutcome_Written, inBefore.mState};
    report.mMarkers = ParseMarkers(packet, copy);
    if (!report.mMarkers) return {MarkerFileReport::kOutcome_Failed};
    const std::vector<Guid> changes = FindDifferences(inBefore.mMarkers, report.mMarkers->mRecords);
    // The file already says all this, so the host is not called and mWriteID stays 0.
    if (changes.empty()) return report;

    // A host may pad the packet, and another program may have changed other markers since. So only these are compared.
    report.mWriteID = inMetaData->WriteXMPPacket(packet);
    // An exception from the host during this reading ends inside ReadSXMP. The write then counts
    // as under way, not as failed.
    const MarkerFileReport now = ReadSXMP(inMetaData, copy, packet, report.mMarkers);
    report.mState = now.mState;
    // The host may return the new packet while the file still lacks it, so the state must have
    // changed as well; a nil state can't tell and is let through. For a removed marker both
    // searches give null, which AreSame takes as equal.
    const bool isThere =
        now.mMarkers && (now.mState != inBefore.mState || now.mState == Guid()) &&
        std::ranges::all_of(changes, [&](const Guid& inMarkerID) {
            return AreSame(now.mMarkers->mRecords.Find(inMarkerID), report.mMarkers->mRecords.Find(inMarkerID));
        });
    if (!isThere) report.mOutcome = MarkerFileReport::kOutcome_Writing;
    return report;
}

// Each marker stays in its place among those of its start, and new ones come behind them.
static MarkerRecords::List Replace(const MarkerRecords& inFound, const std::vector<MarkerVersion>& inVersions)
{
    // Suppose A starts at 0 and B at 10, and the versions move B to 0 and add C at 0: B is
    // replaced in place, C goes to the end, and the stable sort gives A, B, C.
    std::map<Guid, const MarkerVersion*> versions;
    for (const MarkerVersion& version : inVersions) versions.emplace(version.mRecord->GetGUID(), &version);
    MarkerRecords::List records;
    const auto add = [&](const MarkerVersion& inVersion) {
        if (inVersion.IsInFile()) records.push_back(qeltemporalxmp::AsInPacket(inVersion.mRecord));
    };
    for (const RecordRef& record : inFound.GetAll()) {
        const auto version = versions.find(record->GetGUID());
        if (version == versions.end()) records.push_back(record);
        else add(*version->second);
    }
    for (const MarkerVersion& version : inVersions)
        if (!inFound.Find(version.mRecord->GetGUID())) add(version);
    std::ranges::stable_sort(records, {}, &Record::GetStartTime);
    return records;
}

MarkerFileReport WriteMarkersTask(const IMediaMetaDataRef& inMetaData, const FileMarkersRef& inKnown,
                                  const std::vector<MarkerVersion>& inVersions)
{
    TXMPMeta meta;
    // This reading always parses, so meta holds the whole packet, and the markers are then written
    // into that.
    const MarkerFileReport before = ReadSince(inMetaData, meta, inKnown);
    // The file could not be read, or its markers have changed since. Nothing is written, and the
    // differences go back so that they can be taken in before another attempt.
    if (!before.mMarkers || !before.mMarkerIDs.empty()) return before;
    qeltemporalxmp::WriteAllMarkers(Replace(before.mMarkers->mRecords, inVersions), meta);
    return WriteSXMP(inMetaData, meta, before);
}

}
