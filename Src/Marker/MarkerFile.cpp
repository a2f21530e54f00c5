#include <HalvornXMP/XMP.h>
#include <Marker/MarkerFile.h>
#include <algorithm>
#include <limits>
#include <map>
#include <string>

namespace CV {

using Record = qeltemporalxmp::Marker;
using RecordRef = qeltemporalxmp::MarkerRef;

MarkerWords GetSaid(const RecordRef& inRecord)
{
    const RecordRef said = qeltemporalxmp::AsInPacket(inRecord);
    return {said->GetStartTime(), said->GetDuration(), said->GetName(), said->GetComment(), said->GetType()};
}

static Guid GetMarkerID(const RecordRef& inRecord) { return inRecord->GetGUID(); }

MarkerRecords::MarkerRecords(List inRecords) : mRecords(std::move(inRecords)), mByID(mRecords)
{
    std::ranges::stable_sort(mByID, {}, GetMarkerID);
}

MarkerRecords::Group MarkerRecords::Find(const Guid& inMarkerID) const
{
    return Group(std::ranges::equal_range(mByID, inMarkerID, {}, GetMarkerID));
}

bool AreSame(MarkerRecords::Group inFirst, MarkerRecords::Group inSecond)
{
    return std::ranges::equal(inFirst, inSecond,
                              [](const RecordRef& a, const RecordRef& b) { return a == b || *a == *b; });
}

std::vector<Guid> FindDifferences(const MarkerRecords& inBefore, const MarkerRecords& inNow)
{
    std::vector<Guid> markerIDs;
    for (const RecordRef& record : inNow.GetAll()) {
        const MarkerRecords::Group group = inNow.Find(record->GetGUID());
        if (group.front() == record && !AreSame(inBefore.Find(record->GetGUID()), group))
            markerIDs.push_back(record->GetGUID());
    }
    for (const RecordRef& record : inBefore.GetAll())
        if (inBefore.Find(record->GetGUID()).front() == record && inNow.Find(record->GetGUID()).empty())
            markerIDs.push_back(record->GetGUID());
    return markerIDs;
}

RecordRef MergeRecords(const Record& inBefore, const Record& inOwn, const Record& inNow)
{
    const auto merged = std::make_shared<Record>(inNow);
    for (std::size_t value = 0; value < kMarkerValueCount; ++value)
        if (!HaveSame(value, inBefore, inOwn)) CopyValue(value, inOwn, *merged);
    return merged;
}

RecordRef ReadAs(std::initializer_list<RecordRef> inRemembered, const RecordRef& inInPacket)
{
    for (const RecordRef& remembered : inRemembered) {
        const RecordRef said = remembered ? qeltemporalxmp::AsInPacket(remembered) : nullptr;
        if (!said || said->GetStartTime() != inInPacket->GetStartTime()) continue;
        if (said == remembered) break;
        const RecordRef meant = MergeRecords(*said, *inInPacket, *remembered);
        return MergeRecords(*inInPacket, *meant, *inInPacket); // with the ID that it has there
    }
    return inInPacket;
}

Guid GetContentState(const IMediaMetaDataRef& inMetaData)
{
    const IMediaFileRef file(inMetaData);
    return file ? file->GetContentState() : Guid();
}

// Null when the packet can't be read whole.
static FileMarkersRef ParseMarkers(const BinaryData& inPacket, TXMPMeta& outMeta)
{
    if (inPacket.IsEmpty() || inPacket.GetSize() > std::numeric_limits<XMP_StringLen>::max()) return nullptr;
    MarkerRecords::List records;
    bool hasProperty = false;
    try {
        outMeta.ParseFromBuffer(reinterpret_cast<const char*>(inPacket.GetData()),
                                static_cast<XMP_StringLen>(inPacket.GetSize()));
        hasProperty = qeltemporalxmp::ReadAllMarkers(outMeta, records);
    } catch (const XMP_Error&) {
        return nullptr;
    }
    for (const RecordRef& record : records)
        if (record->GetStartTime() < kTime_Zero || record->GetDuration() < kTime_Zero) return nullptr;
    std::ranges::stable_sort(records, {}, &Record::GetStartTime);
    return std::make_shared<const FileMarkers>(FileMarkers{MarkerRecords(std::move(records)), hasProperty});
}

// A known packet is not parsed again: ChangeOneOfManyMarkers shows that this would take as long as half of a write.
static MarkerFileReport ReadSXMP(const IMediaMetaDataRef& inMetaData, TXMPMeta& outMeta,
                                 const BinaryData& inKnownPacket = {}, const FileMarkersRef& inItsMarkers = nullptr)
{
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

MarkerFileReport ReadMarkersTask(const IMediaMetaDataRef& inMetaData, const std::vector<FileMarkersRef>& inKnown)
{
    TXMPMeta meta;
    MarkerFileReport report = ReadSXMP(inMetaData, meta);
    if (!report.mMarkers) return report;
    for (const FileMarkersRef& known : inKnown)
        report.mChanges.push_back({known, FindDifferences(known->mRecords, report.mMarkers->mRecords)});
    return report;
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
    const std::vector<Guid> changes = FindDifferences(inBefore.mMarkers->mRecords, report.mMarkers->mRecords);
    if (changes.empty()) return report;

    // A host may pad the packet, and another program may have changed other markers since. So only these are compared.
    report.mWriteID = inMetaData->WriteXMPPacket(packet);
    const MarkerFileReport now = ReadSXMP(inMetaData, copy, packet, report.mMarkers);
    report.mState = now.mState;
    const bool isThere =
        now.mMarkers && (now.mState != inBefore.mState || now.mState == Guid()) &&
        std::ranges::all_of(changes, [&](const Guid& inMarkerID) {
            return AreSame(now.mMarkers->mRecords.Find(inMarkerID), report.mMarkers->mRecords.Find(inMarkerID));
        });
    if (!isThere) report.mOutcome = MarkerFileReport::kOutcome_Writing;
    return report;
}

// Each marker stays in its place among those of its start, and new ones come behind them.
static MarkerRecords::List ApplyChange(const MarkerRecords& inFound, const MarkerFileChange& inChange)
{
    MarkerRecords::List records;
    const auto add = [&](const RecordRef& inRecord) { records.push_back(qeltemporalxmp::AsInPacket(inRecord)); };
    std::map<Guid, std::size_t> counts;
    for (const RecordRef& record : inFound.GetAll()) {
        const Guid markerID = record->GetGUID();
        if (!inChange.mEdits.contains(markerID)) {
            records.push_back(record);
            continue;
        }
        const MarkerRecords::Group group = inChange.mAfter.Find(markerID);
        if (const std::size_t number = counts[markerID]++; number < group.size()) add(group[number]);
    }
    for (const RecordRef& record : inChange.mAfter.GetAll()) {
        std::size_t& countInFile = counts[record->GetGUID()];
        if (countInFile == 0) add(record);
        else --countInFile;
    }
    std::ranges::stable_sort(records, {}, &Record::GetStartTime);
    return records;
}

MarkerFileReport WriteMarkersTask(const IMediaMetaDataRef& inMetaData, const MarkerFileChange& inChange)
{
    TXMPMeta meta;
    MarkerFileReport before = ReadSXMP(inMetaData, meta);
    if (!before.mMarkers) return before;
    const MarkerRecords& found = before.mMarkers->mRecords;
    if (std::vector<Guid> changes = FindDifferences(inChange.mBefore->mRecords, found); !changes.empty()) {
        before.mChanges.push_back({inChange.mBefore, std::move(changes)});
        return before;
    }
    qeltemporalxmp::WriteAllMarkers(ApplyChange(found, inChange), meta);
    return WriteSXMP(inMetaData, meta, before);
}

}
