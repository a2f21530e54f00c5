#include <CV/Core/StoredPart.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Core/ChangeModel.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/MarkerFile.h>
#include <Marker/Markers.h>
#include <algorithm>
#include <set>
#include <string>

// How a list keeps in step with the markers in its media's file. What it knows of the file changes under the model's
// lock, since renderers copy clips on their own threads.
namespace CV {

constexpr UInt32 kChangeFromOutside = 0; // in place of the ID of a write

constexpr std::string_view kUnwrittenMarkersKey = "UnwrittenMarkers";
constexpr std::string_view kUnwrittenMarkerKey = "UnwrittenMarker";
constexpr std::string_view kMarkerIDKey = "MarkerID";

static const MarkerRecords& GetRecords(const std::shared_ptr<const FileMarkers>& inFileMarkers)
{
    static const MarkerRecords sNone;
    return inFileMarkers ? inFileMarkers->mRecords : sNone;
}

static bool IsOfOtherPath(const std::shared_ptr<const FileMarkers>& inFileMarkers, const UTF16String& inFilePath)
{
    return inFileMarkers && inFileMarkers->mFilePath && inFileMarkers->mFilePath != inFilePath;
}

static Marker::RecordRef WithTimes(const Marker::RecordRef& inRecord, const TickTime& inStart,
                                   const TickTime& inDuration)
{
    if (inStart == inRecord->GetStartTime() && inDuration == inRecord->GetDuration()) return inRecord;
    const auto record = std::make_shared<Marker::Record>(*inRecord);
    record->SetStartTime(inStart);
    record->SetDuration(inDuration);
    return record;
}

// One time below zero would make the whole packet unreadable.
static Marker::RecordRef ToFileTime(const Marker::RecordRef& inRecord, const TickTime& inContentStart)
{
    return WithTimes(inRecord, std::max(inRecord->GetStartTime() + inContentStart, kTime_Zero),
                     std::max(inRecord->GetDuration(), kTime_Zero));
}

static Marker::RecordRef FromFileTime(const Marker::RecordRef& inRecord, const TickTime& inContentStart)
{
    return WithTimes(inRecord, inRecord->GetStartTime() - inContentStart, inRecord->GetDuration());
}

// Stands for a marker of the file of which only the ID is known: no marker equals it.
static Marker::RecordRef MakeUnknownRecord(const std::string& inMarkerID)
{
    const auto record = std::make_shared<Marker::Record>(inMarkerID);
    record->SetDuration(kTime_Invalid);
    return record;
}

IMediaMetaDataRef Markers::GetMediaMetaData() const
{
    const IMediaRef media = GetPlayedMedia(mContent);
    if (!media || media->GetMediaInfoStatus(/*inRequestRelink=*/false) != kMediaInfo_Online) return {};
    return IMediaMetaDataRef(media->GetMediaInfo());
}

UTF16String Markers::GetFilePath() const
{
    const IMediaRef media = GetPlayedMedia(mContent);
    return media ? media->GetFilePath() : UTF16String();
}

TickTime Markers::GetContentStart() const
{
    TickTime start, end;
    return mContent && mContent->GetBoundaries(start, end) ? start : kTime_Zero;
}

MarkerRecords Markers::GetRecordsInFileTime() const
{
    const TickTime contentStart = GetContentStart();
    std::vector<Marker::RecordRef> records;
    records.reserve(mMarkers.size());
    for (const auto& [position, marker] : mMarkers) records.push_back(ToFileTime(marker->ShareRecord(), contentStart));
    return MarkerRecords(records);
}

// The clips of a still count from another start on a track than in a bin.
bool Markers::CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const
{
    return !mContent->IsInfinite() && inMetaData->CanWriteXMPPacket();
}

bool Markers::NeedsReading(const IMediaMetaDataRef& inMetaData) const
{
    return mMustRead || GetContentState(inMetaData) != mLastMetadataState;
}

void Markers::SetContent(const IContentRef& inContent)
{
    mContent = inContent && inContent->GetContentType() == kContentType_Media ? inContent : IContentRef();
    if (mContent && mFileMarkers && !mFileMarkers->mFilePath) {
        const TickTime contentStart = GetContentStart();
        std::vector<Marker::RecordRef> records;
        for (const auto& [key, record] : mFileMarkers->mRecords.GetEntries())
            records.push_back(record->GetDuration() == kTime_Invalid ? record : ToFileTime(record, contentStart));
        mFileMarkers = std::make_shared<const FileMarkers>(FileMarkers{GetFilePath(), MarkerRecords(records)});
    }
    CheckFile();
}

void Markers::TakeOwner(const Markers& inFormer)
{
    // For another part of the same file the markers stay with their pictures, or the next write would move them.
    const TickTime shift = GetContentStart() - inFormer.GetContentStart();
    if (shift != kTime_Zero && mContent && inFormer.mContent && GetFilePath() == inFormer.GetFilePath())
        OffsetAllMarkers(shift);
    SetSpeedAndTimeOffset(inFormer.mTimes);
    SetContent(inFormer.mContent);
}

void Markers::OnContentMetadataChanged(UInt32 inWriteID)
{
    if (inWriteID == kChangeFromOutside && mHasWrittenSinceReading) mMustRead = true;
    CheckFile();
}

void Markers::OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult)
{
    if (inWriteID == mLastWriteID && !ResultSucceeded(inResult)) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Markers::OnContentMetadataWriteComplete");
        mFileMarkers = nullptr; // it seemed written: now every marker counts as an edit again
        mMustRead = true;
    }
    CheckFile();
}

void Markers::CheckFile()
{
    if (mIsBusy || mIsUpdateRequested) return; // either ends in another look at the file
    const IMediaMetaDataRef metaData = GetMediaMetaData();
    if (!metaData) return;
    if (mHasNewEdits || NeedsReading(metaData) || IsOfOtherPath(mFileMarkers, GetFilePath())) RequestUpdate();
}

void Markers::RequestUpdate()
{
    // The copies that a renderer makes on its own thread follow no file.
    if (!mContent || mIsUpdateRequested || !qelcore::threads::IsMainThread()) return;
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    if (!manager) return;
    try {
        manager->RequestUpdate(this);
        mIsUpdateRequested = true;
    } catch (const std::bad_alloc&) { // the next edit or message of the file catches up
    }
}

void Markers::UpdateFromMetadata(MarkerExecutorManager& ioManager)
{
    const IMediaMetaDataRef metaData = GetMediaMetaData();
    if (!metaData || mIsBusy) return;
    if (NeedsReading(metaData)) {
        ioManager.Read(metaData, GetFilePath(), this);
        mIsBusy = true;
        mMustRead = mHasWrittenSinceReading = false;
        return;
    }
    if (IsOfOtherPath(mFileMarkers, GetFilePath())) { // the same state says that the file has only moved
        const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Markers::UpdateFromMetadata");
        if (mLastMetadataState == Guid()) mFileMarkers = nullptr;
        else mFileMarkers = std::make_shared<const FileMarkers>(FileMarkers{GetFilePath(), mFileMarkers->mRecords});
    }
    if (std::exchange(mHasNewEdits, false) && CanWriteMarkers(metaData)) WriteMarkersToMetadata(metaData, ioManager);
}

void Markers::WriteMarkersToMetadata(const IMediaMetaDataRef& inMetaData, MarkerExecutorManager& ioManager)
{
    MarkerFileChange change{mLastMetadataState, mFileMarkers, GetRecordsInFileTime()};
    if (change.mAfter.HasSameRecords(GetRecords(mFileMarkers))) return;
    ioManager.Write(inMetaData, GetFilePath(), std::move(change), this);
    mIsBusy = mHasWrittenSinceReading = true;
}

void Markers::FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport)
{
    mIsBusy = false;
    if (GetMediaMetaData() != inMetaData || inReport.mOutcome == MarkerFileReport::kOutcome_NotRun) return CheckFile();
    if (inReport.mOutcome == MarkerFileReport::kOutcome_Failed) return; // trying again at once might never end

    ChangeModel(GetDataLock(), "Markers::FinishReading", [&] {
        // Of a file that the list has not seen yet, the markers only come in addition, also if they come later.
        const bool hasSameState = inReport.mState == mLastMetadataState && inReport.mState != Guid();
        if (!hasSameState && IsOfOtherPath(mFileMarkers, GetFilePath())) mFileMarkers = nullptr;
        if (inReport.mMarkers) {
            if (ApplyMetadataMarkers(GetRecords(mFileMarkers), inReport.mMarkers->mRecords,
                                     CanWriteMarkers(inMetaData)))
                Notify(MarkersChangedMessage(this));
            mFileMarkers = inReport.mMarkers;
        }
        mLastMetadataState = inReport.mState;
    });
    CheckFile();
}

void Markers::FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport)
{
    mIsBusy = false;
    switch (inReport.mOutcome) {
    case MarkerFileReport::kOutcome_Written:
        ChangeModel(GetDataLock(), "Markers::FinishWriting", [&] {
            mFileMarkers = inReport.mMarkers;
            mLastMetadataState = inReport.mState;
        });
        mLastWriteID = inReport.mWriteID;
        return CheckFile();
    case MarkerFileReport::kOutcome_Failed: return CheckFile(); // the edits go with the next write
    case MarkerFileReport::kOutcome_NoPacket: return FinishReading(inMetaData, inReport);
    default: // another write or a change of the file came first
        mHasNewEdits = true;
        return FinishReading(inMetaData, inReport);
    }
}

bool Markers::ApplyMetadataMarkers(const MarkerRecords& inBefore, const MarkerRecords& inNow, bool inMayRemove)
{
    const TickTime contentStart = GetContentStart();
    const MarkerRecords own = GetRecordsInFileTime();
    std::vector<MarkerRef> markers;
    markers.reserve(mMarkers.size());
    for (const auto& [position, marker] : mMarkers) markers.push_back(marker);

    bool hasChanged = false;
    for (std::size_t index = 0; index < markers.size(); ++index) {
        const MarkerRecords::Entry& entry = own.GetEntries()[index];
        const bool isEdited = !inBefore.Contains(entry);
        if (isEdited || inNow.Contains(entry)) continue;
        const MarkerRef& marker = markers[index];
        if (const std::optional<std::size_t> position = inNow.Find(entry.mKey)) {
            marker->TakeRecord(FromFileTime(inNow.GetEntries()[*position].mRecord, contentStart));
            Refile(*marker.Get());
            hasChanged = true;
        } else if (inMayRemove) {
            Extract(FindMarkerIterator(marker));
            hasChanged = true;
        }
    }
    for (const auto& [key, record] : inNow.GetEntries()) {
        if (own.Find(key) || inBefore.Find(key)) continue; // it is here, or was removed here
        Insert(MakeObject<Marker>(FromFileTime(record, contentStart)));
        hasChanged = true;
    }
    return hasChanged;
}

// A document names the markers in which list and file differ. Without that, they would be taken for markers that the
// file has lost, once it has changed.
void Markers::WriteUnwrittenMarkers(StoredPart& ioPart) const
{
    if (mLastMetadataState == Guid() || (mMarkers.empty() && !mFileMarkers)) return;
    const MarkerRecords own = GetRecordsInFileTime();
    std::set<std::string> markerIDs;
    const auto addMissing = [&](const MarkerRecords& inRecords, const MarkerRecords& inOthers) {
        for (const MarkerRecords::Entry& entry : inRecords.GetEntries())
            if (!inOthers.Contains(entry)) markerIDs.emplace(entry.mKey.mMarkerID);
    };
    const bool isOfFormerFile = IsOfOtherPath(mFileMarkers, GetFilePath());
    const std::shared_ptr<const FileMarkers> known = isOfFormerFile ? nullptr : mFileMarkers;
    addMissing(own, GetRecords(known));
    addMissing(GetRecords(known), own);
    if (markerIDs.empty()) return;

    StoredPart list = ioPart.Section(kUnwrittenMarkersKey);
    for (std::string markerID : markerIDs) list.NextSection(kUnwrittenMarkerKey).Value(kMarkerIDKey, markerID);
}

void Markers::ReadUnwrittenMarkers(StoredPart& ioPart)
{
    if (mLastMetadataState == Guid()) return;
    std::set<std::string> markerIDs;
    StoredPart list = ioPart.OptionalSection(kUnwrittenMarkersKey);
    while (StoredPart item = list.NextSection(kUnwrittenMarkerKey)) {
        std::string markerID;
        if (item.Value(kMarkerIDKey, markerID) && !markerID.empty()) markerIDs.insert(markerID);
    }

    std::vector<Marker::RecordRef> records;
    for (const std::string& markerID : markerIDs) records.push_back(MakeUnknownRecord(markerID));
    for (const auto& [position, marker] : mMarkers)
        if (!markerIDs.contains(marker->GetRecord().GetMarkerID())) records.push_back(marker->ShareRecord());
    if (!records.empty()) mFileMarkers = std::make_shared<const FileMarkers>(FileMarkers{{}, MarkerRecords(records)});
}

}
