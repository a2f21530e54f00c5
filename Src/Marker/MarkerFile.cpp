#include <HalvornXMP/XMP.h>
#include <Marker/MarkerFile.h>
#include <algorithm>
#include <limits>
#include <string>

namespace CV {

using Records = std::vector<qeltemporalxmp::MarkerRef>;

MarkerRecords::MarkerRecords(const Records& inRecords)
{
    mEntries.reserve(inRecords.size());
    for (const qeltemporalxmp::MarkerRef& record : inRecords) {
        Key key{record->GetMarkerID(), std::numeric_limits<UInt32>::max()};
        const auto next = mPositions.upper_bound(key);
        const Key* const last = next == mPositions.begin() ? nullptr : &std::prev(next)->first;
        key.mNumber = last && last->mMarkerID == key.mMarkerID ? last->mNumber + 1 : 0;
        mPositions.emplace_hint(next, key, mEntries.size());
        mEntries.push_back({key, record});
    }
}

std::optional<std::size_t> MarkerRecords::Find(const Key& inKey) const
{
    const auto found = mPositions.find(inKey);
    return found == mPositions.end() ? std::nullopt : std::optional(found->second);
}

bool MarkerRecords::Contains(const Entry& inEntry) const
{
    const std::optional<std::size_t> position = Find(inEntry.mKey);
    return position && *mEntries[*position].mRecord == *inEntry.mRecord;
}

bool MarkerRecords::HasSameRecords(const MarkerRecords& inOther) const
{
    return mEntries.size() == inOther.mEntries.size() &&
           std::ranges::all_of(mEntries, [&](const Entry& inEntry) { return inOther.Contains(inEntry); });
}

Guid GetContentState(const IMediaMetaDataRef& inMetaData)
{
    const IMediaFileRef file(inMetaData);
    return file ? file->GetContentState() : Guid();
}

// Null when the packet can't be read whole.
static std::shared_ptr<const FileMarkers> ParseMarkers(const BinaryData& inPacket, const UTF16String& inFilePath,
                                                       TXMPMeta& outMeta)
{
    if (inPacket.IsEmpty() || inPacket.GetSize() > std::numeric_limits<XMP_StringLen>::max()) return nullptr;
    Records records;
    try {
        outMeta.ParseFromBuffer(reinterpret_cast<const char*>(inPacket.GetData()),
                                static_cast<XMP_StringLen>(inPacket.GetSize()));
        qeltemporalxmp::ReadAllMarkers(outMeta, records);
    } catch (const XMP_Error&) {
        return nullptr;
    }
    for (const qeltemporalxmp::MarkerRef& record : records)
        if (record->GetStartTime() < kTime_Zero || record->GetDuration() < kTime_Zero) return nullptr;
    std::ranges::stable_sort(records, {}, &qeltemporalxmp::Marker::GetStartTime);
    return std::make_shared<const FileMarkers>(FileMarkers{inFilePath, MarkerRecords(records)});
}

static MarkerFileReport ReadSXMP(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath, TXMPMeta& outMeta)
{
    // The state comes first: a change between the two calls then leads to another reading, and is not missed.
    MarkerFileReport report;
    report.mState = GetContentState(inMetaData);
    report.mMarkers = ParseMarkers(inMetaData->GetXMPPacket(), inFilePath, outMeta);
    report.mOutcome = report.mMarkers ? MarkerFileReport::kOutcome_Read : MarkerFileReport::kOutcome_NoPacket;
    return report;
}

MarkerFileReport ReadMarkersTask(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath)
{
    TXMPMeta meta;
    return ReadSXMP(inMetaData, inFilePath, meta);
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
    report.mMarkers = ParseMarkers(packet, *inBefore.mMarkers->mFilePath, copy);
    if (!report.mMarkers) return {MarkerFileReport::kOutcome_Failed};
    if (report.mMarkers->mRecords.HasSameRecords(inBefore.mMarkers->mRecords)) return report;

    report.mWriteID = inMetaData->WriteXMPPacket(packet);
    report.mState = GetContentState(inMetaData);
    const bool isThere = inMetaData->GetXMPPacket() == packet && GetContentState(inMetaData) == report.mState &&
                         (report.mState != inBefore.mState || report.mState == Guid());
    if (!isThere) report.mOutcome = MarkerFileReport::kOutcome_Writing;
    return report;
}

MarkerFileReport WriteMarkersTask(const IMediaMetaDataRef& inMetaData, const UTF16String& inFilePath,
                                  const MarkerFileChange& inChange)
{
    TXMPMeta meta;
    const MarkerFileReport before = ReadSXMP(inMetaData, inFilePath, meta);
    if (!before.mMarkers || before.mState != inChange.mState) return before;
    const MarkerRecords& found = before.mMarkers->mRecords;
    const bool isAsExpected =
        inChange.mBefore ? found.HasSameRecords(inChange.mBefore->mRecords) : found.GetEntries().empty();
    if (!isAsExpected) return before;

    Records records;
    for (const MarkerRecords::Entry& entry : inChange.mAfter.GetEntries()) records.push_back(entry.mRecord);
    qeltemporalxmp::WriteAllMarkers(records, meta);
    return WriteSXMP(inMetaData, meta, before);
}

}
