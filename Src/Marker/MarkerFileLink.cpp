#include "MarkerJSON.h"
#include <CV/Core/StoredPart.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Core/ChangeModel.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/MarkerFileLink.h>
#include <Marker/ShiftInFile.h>
#include <Utils/MakeCopy.h>
#include <algorithm>
#include <limits>
#include <string>

namespace CV {

using Record = Marker::Record;
using RecordRef = Marker::RecordRef;

constexpr UInt32 kWriting = std::numeric_limits<UInt32>::max(); // in place of an ID that is not known yet

constexpr std::string_view kUnwrittenMarkerKey = "UnwrittenMarker";
constexpr std::string_view kMarkerIDKey = "MarkerID";
constexpr std::string_view kMarkerInFileKey = "MarkerInFile";
constexpr std::string_view kFromOtherFileKey = "FromOtherFile";
constexpr std::string_view kChangedMarkerKey = "ChangedMarker";
constexpr std::string_view kFormerMarkerKey = "FormerMarker";
constexpr std::string_view kIsAddedHereKey = "AddedHere";

void MarkerFileLink::CopyInit(const MarkerFileLink& inSource)
{
    mContent = inSource.mContent;
    mState = inSource.mState;
    mKnown = inSource.mKnown;
    mExceptions = inSource.mExceptions;
    mChanged = inSource.mChanged;
    std::erase_if(mChanged, [this](const auto& inItem) { return GetRecords(inItem.first).empty(); });
    mEdited = inSource.mEdited;
    mLossCount = inSource.mLossCount;
    mOrigin = inSource.mOrigin - inSource.mMarkers.GetTotalOffset() + mMarkers.GetTotalOffset();
}

// The file and the times in it

IMediaMetaDataRef MarkerFileLink::GetMediaMetaData() const
{
    const IMediaRef media = GetPlayedMedia(mContent);
    if (!media || media->GetMediaInfoStatus(/*inRequestRelink=*/false) != kMediaInfo_Online) return {};
    return IMediaMetaDataRef(media->GetMediaInfo());
}

UTF16String MarkerFileLink::GetFilePath() const
{
    const IMediaRef media = GetPlayedMedia(mContent);
    return media ? media->GetFilePath() : UTF16String();
}

bool MarkerFileLink::IsOfOtherPath() const { return mKnown.mMarkers && mKnown.mFilePath != GetFilePath(); }

// What a document leaves open must be known before an edit of another clip changes the file.
bool MarkerFileLink::MustRead(const Guid& inState) const
{
    const auto isUnknown = [](const auto& inItem) { return inItem.second.mKind == FormerMarker::kKind_Unknown; };
    return inState != mState || (!mKnown.mRealPath && std::ranges::any_of(mExceptions, isUnknown));
}

// The clips of a still count from another start on a track than in a bin.
bool MarkerFileLink::CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const
{
    return !mContent->IsInfinite() && inMetaData->CanWriteXMPPacket();
}

// Markers that move along with the content's start stay where they are in the file.
TickTime MarkerFileLink::GetOrigin() const { return GetStartInFile(mContent) + mMarkers.GetTotalOffset(); }

static RecordRef WithTimes(const RecordRef& inRecord, const TickTime& inStart, const TickTime& inDuration)
{
    if (inStart == inRecord->GetStartTime() && inDuration == inRecord->GetDuration()) return inRecord;
    const auto record = std::make_shared<Record>(*inRecord);
    record->SetStartTime(inStart);
    record->SetDuration(inDuration);
    return record;
}

// One time below zero would make the whole packet unreadable.
RecordRef MarkerFileLink::ToFileTime(const RecordRef& inRecord) const
{
    return WithTimes(inRecord, std::max(inRecord->GetStartTime() + GetStartInFile(mContent), kTime_Zero),
                     std::max(inRecord->GetDuration(), kTime_Zero));
}

RecordRef MarkerFileLink::FromFileTime(const RecordRef& inRecord) const
{
    return WithTimes(inRecord, inRecord->GetStartTime() - GetStartInFile(mContent), inRecord->GetDuration());
}

// What differs between the list and what is known of the file

MarkerRecords::List MarkerFileLink::GetRecords(const Guid& inMarkerID) const
{
    MarkerRecords::List records;
    for (const Markers::Entry* const entry : mMarkers.FindEntries(inMarkerID))
        if (entry->IsInList()) records.push_back(ToFileTime(entry->GetMarker()->ShareRecord()));
    return records;
}

MarkerRecords::Group MarkerFileLink::FindKnown(const Guid& inMarkerID) const
{
    return mKnown.mMarkers ? mKnown.mMarkers->mRecords.Find(inMarkerID) : MarkerRecords::Group();
}

MarkerRecords::Group MarkerFileLink::FindLast(const Guid& inMarkerID) const
{
    const MarkerRecords::Group known = FindKnown(inMarkerID);
    const auto exception = mExceptions.find(inMarkerID);
    return known.empty() && exception != mExceptions.end() ? exception->second.mLost : known;
}

FormerMarker::Kind MarkerFileLink::GetKind(const Guid& inMarkerID) const
{
    const auto found = mExceptions.find(inMarkerID);
    if (found != mExceptions.end()) {
        const auto& [kind, former] = found->second;
        const bool isEdited =
            kind == FormerMarker::kKind_Foreign && !former.empty() && !AreSame(former, GetRecords(inMarkerID));
        return isEdited ? FormerMarker::kKind_Unknown : kind;
    }
    return IsOfOtherPath() ? FormerMarker::kKind_Unknown : FormerMarker::kKind_Known;
}

FormerMarker MarkerFileLink::GetFormer(const Guid& inMarkerID, std::size_t inNumber, const MarkerFileReport& inReport,
                                       bool inIsWritable) const
{
    const FormerMarker::Kind kind = GetKind(inMarkerID);
    const MarkerRecords::Group known = FindKnown(inMarkerID);
    const auto change = mChanged.find(inMarkerID);
    const bool isChanged = change != mChanged.end();
    if (kind == FormerMarker::kKind_Foreign || (kind == FormerMarker::kKind_Unknown && isChanged)) {
        const bool isNewFilm = isChanged && !HasRead();
        const MarkerRecords::Group former = isNewFilm ? change->second.mFormer : FindLast(inMarkerID);
        return {kind, inNumber < former.size() ? former[inNumber] : nullptr};
    }
    if (inNumber >= known.size()) {
        if (kind != FormerMarker::kKind_Lost) return {};
        const MarkerRecords::List& lost = mExceptions.at(inMarkerID).mLost;
        return inNumber < lost.size() ? FormerMarker{kind, lost[inNumber]} : FormerMarker();
    }
    const MarkerRecords::Group now = inReport.mMarkers->mRecords.Find(inMarkerID);
    // Since the document was written. Once the file is read, the state may be that of a change right after an own write.
    const bool isUnchanged = !mKnown.mRealPath && inReport.mState == mState && inReport.mState != Guid();
    if (isUnchanged && inNumber < now.size()) return {FormerMarker::kKind_Known, now[inNumber]};
    const bool tellsLosses = inReport.mMarkers->mHasProperty && inIsWritable;
    if (kind == FormerMarker::kKind_Unknown || !tellsLosses) return {FormerMarker::kKind_Unknown, known[inNumber]};
    const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    const bool isRemoved = manager && manager->IsRemoved(inReport.mRealPath, inMarkerID);
    return {isRemoved ? FormerMarker::kKind_Removed : FormerMarker::kKind_Known, known[inNumber]};
}

// Also of markers that are out of the list.
std::set<Guid> MarkerFileLink::GetOwnMarkerIDs() const
{
    std::set<Guid> markerIDs;
    for (const Markers::Entry* const entry : mMarkers.GetEntries())
        markerIDs.insert(markerIDs.end(), entry->GetMarker()->GetGUID()); // they come sorted
    return markerIDs;
}

std::set<Guid> MarkerFileLink::FindEdits() const
{
    std::set<Guid> markerIDs = mEdited;
    if (mOrigin != GetOrigin()) {
        markerIDs = GetOwnMarkerIDs();
        if (mKnown.mMarkers)
            for (const RecordRef& record : mKnown.mMarkers->mRecords.GetAll()) markerIDs.insert(record->GetGUID());
    }
    std::erase_if(markerIDs, [this](const Guid& inMarkerID) {
        return GetKind(inMarkerID) == FormerMarker::kKind_Foreign ||
               AreSame(FindKnown(inMarkerID), GetRecords(inMarkerID));
    });
    return markerIDs;
}

MarkerFileChange MarkerFileLink::MakeChange() const
{
    if (!mKnown.mMarkers || !mKnown.mRealPath) return {};
    MarkerFileChange change{mKnown.mMarkers, FindEdits(), {}};
    std::vector<Markers::Entry*> entries;
    for (const Guid& markerID : change.mMarkerIDs)
        for (Markers::Entry* const entry : mMarkers.FindEntries(markerID))
            if (entry->IsInList()) entries.push_back(entry);
    std::ranges::sort(entries, {}, &Markers::Entry::GetPosition);
    MarkerRecords::List records;
    for (const Markers::Entry* const entry : entries) records.push_back(ToFileTime(entry->GetMarker()->ShareRecord()));
    change.mAfter = MarkerRecords(std::move(records));
    return change;
}

// What the list hears

void MarkerFileLink::SetContent(const IContentRef& inContent)
{
    const bool isOther = mContent && inContent && inContent != mContent;
    if (isOther && mMarkers.HasHadMarkers() && !PlaySameFile(mContent, inContent)) LeaveFile();
    mContent = inContent;
    if (mContent && mKnown.mMarkers && !mKnown.mFilePath) {
        for (auto& [markerID, change] : mChanged)
            for (RecordRef& record : change.mFormer) record = ToFileTime(record);
        for (auto& [markerID, exception] : mExceptions)
            for (RecordRef& record : exception.mLost) record = ToFileTime(record);
        MarkerRecords::List records;
        for (const RecordRef& record : mKnown.mMarkers->mRecords.GetAll()) records.push_back(ToFileTime(record));
        mKnown.mMarkers = std::make_shared<const FileMarkers>(FileMarkers{MarkerRecords(std::move(records))});
        mKnown.mFilePath = GetFilePath();
        mOrigin = GetOrigin();
    }
    CheckFile();
}

void MarkerFileLink::LeaveFile()
{
    if ((mHasNewEdits || mWriting.mBefore) && mContent) { // the file that is left still gets them
        const MarkersRef copy = MakeCopy(mMarkers);
        copy->GetFileLink()->mEditedHere = mEditedHere;
        copy->GetFileLink()->mHasNewEdits = true;
        copy->GetFileLink()->CheckFile();
    }
    std::erase_if(mExceptions, [](const auto& inItem) { return inItem.second.mKind != FormerMarker::kKind_Foreign; });
    for (const Guid& markerID : GetOwnMarkerIDs())
        mExceptions.insert_or_assign(markerID, Exception{FormerMarker::kKind_Foreign});
    mChanged.clear();
    mContent.Clear();
    mState = Guid();
    mKnown = {};
    mWriting = {};
    mBeforeWrite.reset();
    mEdited.clear();
    mEditedHere.clear();
    mOrigin = kTime_Invalid;
    mLastWriteID = 0;
    mHasNewEdits = false;
}

void MarkerFileLink::NoteEdit(const Guid& inMarkerID)
{
    mHasNewEdits = true;
    try {
        mEdited.insert(inMarkerID);
        mEditedHere.insert(inMarkerID);
    } catch (const std::bad_alloc&) {
        mOrigin = kTime_Invalid; // all markers are compared next time
    }
    CheckFile();
}

// The state after an own write is noted without reading, and might be that of a change from outside.
void MarkerFileLink::OnContentMetadataChanged(UInt32 inWriteID)
{
    if (inWriteID == kChangeFromOutside && std::exchange(mLastWriteID, 0) != 0) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        mState.reset();
    }
    CheckFile();
}

void MarkerFileLink::OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult)
{
    if (ResultSucceeded(inResult)) return CheckFile();
    if (inWriteID == 0 || inWriteID != mLastWriteID) return;
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // it seemed written
    mKnown.mMarkers = std::move(mBeforeWrite);
    mOrigin = kTime_Invalid;
    mState.reset();
    mLastWriteID = 0;
    mHasNewEdits = true;
}

// The message of an edit may have been lost for want of memory.
void MarkerFileLink::FindMissedEdits()
{
    const UInt32 lossCount = MessagePool::GetLossCount();
    if (mLossCount == lossCount) return;
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // a renderer may be copying the list
    mLossCount = lossCount;
    mOrigin = kTime_Invalid; // all markers are compared next time
    mHasNewEdits = true;
}

void MarkerFileLink::CheckFile()
{
    // The copies that a renderer makes on its own thread follow no file.
    if (!mContent || !qelcore::threads::IsMainThread()) return;
    FindMissedEdits();
    MarkerExecutorManager::CatchUp();
    if (mActivity == kActivity_Busy) mActivity = kActivity_BusyAndAsked;
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    if (mActivity != kActivity_None || !manager) return;
    try {
        const IMediaMetaDataRef metaData = GetMediaMetaData();
        if (!metaData || (!mHasNewEdits && !IsOfOtherPath() && !MustRead(GetContentState(metaData)))) return;
        manager->RequestUpdate(&mMarkers);
        mActivity = kActivity_Asked;
    } catch (const std::bad_alloc&) { // the next edit or message of the file catches up
    }
}

// Reading and writing

void MarkerFileLink::Update(MarkerExecutorManager& ioManager, bool inForEditsOnly)
{
    mActivity = kActivity_None;
    const IMediaMetaDataRef metaData = GetMediaMetaData();
    if (!metaData || (inForEditsOnly && !mHasNewEdits)) return;
    const Guid state = GetContentState(metaData);
    if (IsOfOtherPath()) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        const bool hasOnlyMoved = state == mState && state != Guid();
        if (!hasOnlyMoved) GoToOtherFilm();
        else mKnown = {mKnown.mMarkers, GetFilePath()};
    }
    if (mHasNewEdits && CanWriteMarkers(metaData)) {
        MarkerFileChange change = MakeChange();
        if (!change.mBefore || !change.mMarkerIDs.empty()) {
            ioManager.Write(metaData, mKnown.mRealPath.value_or(GetFilePath()), change, &mMarkers);
            mWriting = std::move(change);
            mActivity = kActivity_Busy;
            mLastWriteID = kWriting;
            mHasNewEdits = false;
            return;
        }
    }
    mHasNewEdits = false;
    if (!MustRead(state)) return;
    ioManager.Read(metaData, GetFilePath(), &mMarkers);
    mActivity = kActivity_Busy;
    mLastWriteID = 0;
}

// With the change from what was known of the marker to inNow.
MarkerFileLink::Change MarkerFileLink::GetChange(const Guid& inMarkerID, MarkerRecords::Group inNow, bool inIsOwn) const
{
    const MarkerRecords::Group before = FindLast(inMarkerID), former = before.empty() ? inNow : before;
    const auto found = mChanged.find(inMarkerID);
    Change change = found == mChanged.end() ? Change() : found->second;
    if (change.mFormer.empty()) change.mFormer.assign(former.begin(), former.end());
    change.mIsAddedHere |= inIsOwn && FindKnown(inMarkerID).empty();
    const std::size_t count = std::min({change.mFormer.size(), before.size(), inNow.size()});
    for (std::size_t number = 0; number < count; ++number)
        change.mFormer[number] = MergeRecords(*inNow[number], *before[number], *change.mFormer[number]);
    return change;
}

// The next film may be a copy of this one, or have been linked by mistake. What was added here counts as an edit that
// waits for it, and so does what has changed of the markers that it has too. The rest is shown, and stays out of it.
void MarkerFileLink::GoToOtherFilm()
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    for (const Guid& markerID : FindEdits())
        mChanged.insert_or_assign(markerID, GetChange(markerID, GetRecords(markerID), /*inIsOwn=*/true));
    for (const RecordRef& record : mKnown.mMarkers->mRecords.GetAll()) {
        const MarkerRecords::Group known = FindKnown(record->GetGUID());
        mChanged.try_emplace(record->GetGUID(), Change{{known.begin(), known.end()}});
    }
    for (const auto& [markerID, change] : mChanged) {
        const MarkerRecords::List own = GetRecords(markerID);
        const bool isForeign = !change.mIsAddedHere && !own.empty();
        const auto kind = isForeign ? FormerMarker::kKind_Foreign : FormerMarker::kKind_Unknown;
        mExceptions.insert_or_assign(markerID, Exception{kind, own});
    }
    mKnown = {nullptr, mKnown.mFilePath}; // a write to that may still be under way
    mOrigin = kTime_Invalid;
    mState.reset();
}

bool MarkerFileLink::EndTask() { return std::exchange(mActivity, kActivity_None) == kActivity_BusyAndAsked; }

void MarkerFileLink::FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport)
{
    const bool wasAsked = EndTask();
    const bool isOfThisFile =
        inReport.mOutcome != MarkerFileReport::kOutcome_NotRun && GetMediaMetaData() == inMetaData;
    if (isOfThisFile && inReport.mOutcome != MarkerFileReport::kOutcome_Failed) {
        ChangeModel(mMarkers.GetDataLock(), [&] {
            // A copy of the former film gets at once what waits for it, another one with the next edit.
            if (inReport.mMarkers && !mKnown.mMarkers)
                mHasNewEdits |= std::ranges::any_of(mExceptions, [&](const auto& inItem) {
                    return !inReport.mMarkers->mRecords.Find(inItem.first).empty();
                });
            if (inReport.mMarkers && ApplyMetadataMarkers(inReport, CanWriteMarkers(inMetaData)))
                mMarkers.Notify(MarkersChangedMessage(&mMarkers));
            Learn(inReport, GetFilePath(), CanWriteMarkers(inMetaData));
            mKnown.mRealPath = inReport.mRealPath;
            mState = inReport.mState;
        });
    }
    // Looking again without a reason might never end: the host's state may differ each time, or each write fail. What has
    // failed waits for the next edit or message of the file.
    if (wasAsked || (mHasNewEdits && inReport.mMarkers) || !isOfThisFile) CheckFile();
}

void MarkerFileLink::FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport)
{
    const MarkerFileChange change = std::exchange(mWriting, {});
    if (inReport.mOutcome != MarkerFileReport::kOutcome_Written) {
        mHasNewEdits = true; // they go with the next write
        return FinishReading(inMetaData, inReport);
    }
    const bool wasAsked = EndTask(); // first: what follows may find no memory
    if (change.mBefore)
        ChangeModel(mMarkers.GetDataLock(), [&] { // else the list has left the file
            mEdited.insert(change.mMarkerIDs.begin(), change.mMarkerIDs.end());
            Learn(inReport, mKnown.mFilePath, /*inIsWritable=*/true); // the media may have been relinked meanwhile
            mBeforeWrite = change.mBefore;
            mState = inReport.mState;
            if (std::exchange(mLastWriteID, inReport.mWriteID) == 0) mState.reset(); // it has changed meanwhile
        });
    if (wasAsked) CheckFile();
}

void MarkerFileLink::Learn(const MarkerFileReport& inReport, const std::optional<UTF16String>& inFilePath,
                           bool inIsWritable)
{
    if (!inReport.mMarkers) return;
    if (MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance()) {
        manager->FreeLater(mKnown.mMarkers);
        manager->FreeLater(std::move(mBeforeWrite));
    }
    mBeforeWrite.reset();
    FileMarkersRef markers = inReport.mMarkers;
    std::map<Guid, Exception> exceptions;
    std::map<Guid, Change> changed;
    MarkerRecords::List kept; // the list keeps what a locked film has lost until that is writable, but not as an edit
    for (const Guid& markerID : mEdited) {
        const FormerMarker::Kind kind = GetKind(markerID);
        const MarkerRecords::Group known = FindKnown(markerID), now = markers->mRecords.Find(markerID);
        const bool hasNewID = mMarkers.FindEntries(markerID).empty();
        // A marker that another clip or program has added or removed is the film's affair.
        const bool isOwn = inReport.mOutcome == MarkerFileReport::kOutcome_Written;
        const bool isMadeHere = isOwn || (!now.empty() && !FindLast(markerID).empty());
        if (mKnown.mMarkers && !hasNewID && !AreSame(known, now)) {
            if (isMadeHere && HasRead()) changed.emplace(markerID, GetChange(markerID, now, isOwn));
            else if (mChanged.contains(markerID) && GetRecords(markerID).empty()) changed.emplace(markerID, Change());
        }
        if (hasNewID || now.size() >= known.size() || kind == FormerMarker::kKind_Foreign) continue;
        if (inIsWritable || kind != FormerMarker::kKind_Known)
            exceptions.emplace(markerID, Exception{FormerMarker::kKind_Lost, {known.begin(), known.end()}});
        else std::ranges::copy(known.subspan(now.size()), std::back_inserter(kept));
    }
    if (!kept.empty()) {
        kept.insert(kept.begin(), markers->mRecords.GetAll().begin(), markers->mRecords.GetAll().end());
        markers = std::make_shared<const FileMarkers>(FileMarkers{MarkerRecords(std::move(kept))});
    }
    Known known{markers, inFilePath, inReport.mRealPath};
    // Nothing fails from here on: with one half of this, a marker that the file never had would count as deleted there.
    exceptions.merge(mExceptions);
    std::erase_if(exceptions, [&](const auto& inItem) {
        const bool isThere = !markers->mRecords.Find(inItem.first).empty();
        return inItem.second.mKind == FormerMarker::kKind_Unknown ||
               (inItem.second.mKind == FormerMarker::kKind_Foreign && isThere);
    });
    mExceptions.swap(exceptions);
    changed.merge(mChanged);
    mChanged.swap(changed);
    std::swap(mKnown, known);

    mEdited = FindEdits();
    std::erase_if(mEditedHere, [this](const Guid& inMarkerID) { return !mEdited.contains(inMarkerID); });
    mOrigin = GetOrigin();
}

bool MarkerFileLink::ApplyMetadataMarkers(const MarkerFileReport& inReport, bool inIsWritable)
{
    const FileMarkers& now = *inReport.mMarkers;
    const bool isKnown = bool(mKnown.mMarkers);

    std::vector<Guid> changes;
    const auto found = std::ranges::find(inReport.mChanges, mKnown.mMarkers, &MarkerFileReport::Changes::mSince);
    if (isKnown && found != inReport.mChanges.end()) changes = found->mMarkerIDs;
    else if (isKnown) changes = FindDifferences(mKnown.mMarkers->mRecords, now.mRecords);
    else {
        MarkerRecords::List own;
        for (const RecordRef& record : mMarkers.GetRecords()) own.push_back(ToFileTime(record));
        changes = FindDifferences(MarkerRecords(std::move(own)), now.mRecords);
    }
    const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    const auto getFirstID = [&](const Guid& inMarkerID) {
        return manager ? manager->GetFirstID(inReport.mRealPath, inMarkerID) : inMarkerID;
    };
    std::set<Guid> edits = FindEdits(); // the file may have them under other IDs, and what it had lost too
    for (const Guid& markerID : changes) edits.insert(getFirstID(markerID));
    if (!isKnown)
        for (const auto& [markerID, change] : mChanged) edits.insert(markerID);
    for (const Guid& markerID : changes) edits.erase(markerID);
    changes.insert(changes.end(), edits.begin(), edits.end());

    std::vector<MarkerVersions> markers;
    std::vector<Markers::Entry*> entries; // one for each marker; null if the list has never had it
    for (const Guid& markerID : changes) {
        const std::vector<Markers::Entry*> own = mMarkers.FindEntries(markerID);
        const MarkerRecords::Group inFile = now.mRecords.Find(markerID);
        const std::size_t count = std::max({own.size(), FindKnown(markerID).size(), inFile.size()});
        const bool isChanged = !isKnown && mChanged.contains(markerID); // with another film
        for (std::size_t number = 0; number < count; ++number) {
            Markers::Entry* const entry = entries.emplace_back(number < own.size() ? own[number] : nullptr);
            markers.push_back({GetFormer(markerID, number, inReport, inIsWritable),
                               entry ? ListedMarker{ToFileTime(entry->GetMarker()->ShareRecord()), entry->GetState(),
                                                    !mEditedHere.contains(markerID) && !isChanged}
                                     : ListedMarker(),
                               number < inFile.size() ? inFile[number] : nullptr});
        }
    }
    FollowMarkerIDs(markers, getFirstID);
    bool hasChanged = false;
    for (std::size_t number = 0; number < markers.size(); ++number)
        hasChanged |= TakeOver(entries[number], markers[number]);
    mEdited.insert(changes.begin(), changes.end());
    return hasChanged;
}

// Answers whether the list has changed.
bool MarkerFileLink::TakeOver(Markers::Entry* inEntry, const MarkerVersions& inVersions)
{
    const auto& [former, own, now] = inVersions;
    const ListedMarker merged = MergeVersions(inVersions);
    const bool isInList = merged.mState == Markers::Entry::kState_InList;
    if (!inEntry) {
        if (isInList) mMarkers.Insert(MakeObject<Marker>(FromFileTime(merged.mRecord)));
        return isInList;
    }
    const bool isOther = *merged.mRecord != *own.mRecord || merged.mRecord->GetGUID() != own.mRecord->GetGUID();
    if (isOther) mMarkers.TakeRecord(*inEntry, FromFileTime(merged.mRecord));
    const Guid markerID = own.mRecord->GetGUID(), newID = merged.mRecord->GetGUID();
    if (mEditedHere.contains(markerID)) mEditedHere.insert(newID);
    if (newID != markerID) mExceptions.erase(markerID);
    if (const auto changed = mChanged.find(markerID); changed != mChanged.end()) {
        if (!mKnown.mMarkers && former.mRecord && now) // what a film brings is no change
            std::ranges::replace(changed->second.mFormer, former.mRecord,
                                 MergeRecords(*own.mRecord, *former.mRecord, *now));
        if (newID != markerID) mChanged.insert_or_assign(newID, mChanged.extract(changed).mapped());
    }
    if (merged.mState == own.mState) return isInList && isOther;
    mMarkers.SetState(*inEntry, merged.mState);
    mHasNewEdits |= now && (!isInList || *merged.mRecord != *now);
    return isInList || own.mState == Markers::Entry::kState_InList;
}

// Documents

void MarkerFileLink::Serialize(StoredPart& ioPart)
{
    Guid state = mState.value_or(Guid());
    ioPart.Value(kStateKey, state);
    if (ioPart.IsWriting()) {
        FindMissedEdits();
        if (IsOfOtherPath()) GoToOtherFilm();
        WriteUnwrittenMarkers(ioPart);
        return WriteChangedMarkers(ioPart);
    }
    mState = state;
    ReadUnwrittenMarkers(ioPart);
    ReadChangedMarkers(ioPart);
}

// What differs from either version must count as an edit: it may have been undone since the write began.
MarkerRecords::List MarkerFileLink::GetKnownForDocument(const Guid& inMarkerID, const MarkerRecords::List& inOwn) const
{
    const MarkerRecords::Group known = FindKnown(inMarkerID);
    MarkerRecords::List records(known.begin(), known.end());
    if (!mWriting.mMarkerIDs.contains(inMarkerID)) return records;
    const MarkerRecords::Group written = mWriting.mAfter.Find(inMarkerID);
    const auto [fewer, more] = std::minmax({known.size(), written.size()});
    for (std::size_t number = known.size(); number < more; ++number) records.push_back(written[number]);
    for (std::size_t number = 0; number < std::min(fewer, inOwn.size()); ++number)
        records[number] = MergeRecords(*inOwn[number], *written[number], *known[number]);
    records.resize(inOwn.size() > fewer ? fewer : more);
    return records;
}

// A document names the markers in which list and file differ, with what is known of them in the file.
void MarkerFileLink::WriteUnwrittenMarkers(StoredPart& ioPart) const
{
    if (!mKnown.mMarkers && mExceptions.empty()) return;
    StoredPart list = ioPart.Section(kUnwrittenMarkersKey);
    const auto addItem = [&](const RecordRef& inRecord) {
        StoredPart item = list.NextSection(kUnwrittenMarkerKey);
        std::string markerID = inRecord->GetMarkerID();
        item.Value(kMarkerIDKey, markerID);
        return item;
    };
    std::set<Guid> markerIDs = FindEdits();
    markerIDs.insert(mWriting.mMarkerIDs.begin(), mWriting.mMarkerIDs.end());
    for (const auto& [markerID, exception] : mExceptions)
        if (exception.mKind != FormerMarker::kKind_Lost) markerIDs.insert(markerID);
    for (const Guid& markerID : markerIDs) {
        const MarkerRecords::List own = GetRecords(markerID);
        const FormerMarker::Kind kind = GetKind(markerID);
        const bool isUnknown = kind == FormerMarker::kKind_Unknown, isForeign = kind == FormerMarker::kKind_Foreign;
        bool isFromOtherFile = true;
        if (!own.empty() && (isForeign || (isUnknown && AreSame(FindKnown(markerID), own)))) {
            StoredPart item = addItem(own.front());
            if (isForeign) item.Value(kFromOtherFileKey, isFromOtherFile);
            continue;
        }
        const MarkerRecords::List known = GetKnownForDocument(markerID, own);
        for (const RecordRef& record : known) {
            StoredPart item = addItem(record);
            if (isUnknown) item.Value(kFromOtherFileKey, isFromOtherFile);
            UTF16String text = MarkerToJSON(mKnown.mFilePath ? *FromFileTime(record) : *record);
            item.Value(kMarkerInFileKey, text);
        }
        if (known.empty() && !own.empty()) addItem(own.front());
    }
}

// Stands for a marker of the file of which only the ID is known: no marker equals it.
static RecordRef MakeUnknownRecord(const std::string& inMarkerID)
{
    const auto record = std::make_shared<Record>(inMarkerID);
    record->SetDuration(kTime_Invalid);
    return record;
}

void MarkerFileLink::ReadUnwrittenMarkers(StoredPart& ioPart)
{
    StoredPart list = ioPart.OptionalSection(kUnwrittenMarkersKey);
    if (!list && mState == Guid()) return;
    MarkerRecords::List records;
    while (StoredPart item = list.NextSection(kUnwrittenMarkerKey)) {
        std::string markerID;
        if (!item.Value(kMarkerIDKey, markerID) || markerID.empty()) continue;
        const Guid guid = Record(markerID).GetGUID();
        mEdited.insert(guid);
        bool isFromOtherFile = false;
        item.Value(kFromOtherFileKey, isFromOtherFile);
        UTF16String text;
        const bool isTold = item.Value(kMarkerInFileKey, text);
        if (isTold) records.push_back(MarkerFromJSON(text));
        else if (!isFromOtherFile && mMarkers.FindEntries(guid).empty()) records.push_back(MakeUnknownRecord(markerID));
        if (isTold && !isFromOtherFile) continue;
        const bool isForeign = !isTold && isFromOtherFile;
        mExceptions.insert_or_assign(guid,
                                     Exception{isForeign ? FormerMarker::kKind_Foreign : FormerMarker::kKind_Unknown});
    }
    const MarkerRecords told(records);
    for (const RecordRef& record : mMarkers.GetRecords()) {
        const Guid guid = record->GetGUID();
        if (!list) mExceptions.emplace(guid, Exception{FormerMarker::kKind_Unknown}); // earlier versions told no more
        if (told.Find(guid).empty() && GetKind(guid) != FormerMarker::kKind_Foreign) records.push_back(record);
    }
    mKnown.mMarkers = std::make_shared<const FileMarkers>(FileMarkers{MarkerRecords(std::move(records))});
}

void MarkerFileLink::WriteChangedMarkers(StoredPart& ioPart) const
{
    StoredPart list;
    for (const auto& [markerID, change] : mChanged) {
        const bool isSame = AreSame(change.mFormer, GetRecords(markerID));
        if (change.mFormer.empty() || (isSame && !change.mIsAddedHere)) continue;
        if (!list) list = ioPart.Section(kChangedMarkersKey);
        for (const RecordRef& record : change.mFormer) {
            StoredPart item = list.NextSection(kChangedMarkerKey);
            std::string storedID = record->GetMarkerID();
            item.Value(kMarkerIDKey, storedID);
            bool isAddedHere = change.mIsAddedHere;
            if (isAddedHere) item.Value(kIsAddedHereKey, isAddedHere);
            UTF16String text = MarkerToJSON(*FromFileTime(record));
            if (!isSame) item.Value(kFormerMarkerKey, text);
        }
    }
}

void MarkerFileLink::ReadChangedMarkers(StoredPart& ioPart)
{
    StoredPart list = ioPart.OptionalSection(kChangedMarkersKey);
    while (StoredPart item = list.NextSection(kChangedMarkerKey)) {
        std::string markerID;
        if (!item.Value(kMarkerIDKey, markerID) || markerID.empty()) continue;
        const Guid guid = Record(markerID).GetGUID();
        Change& change = mChanged[guid];
        item.Value(kIsAddedHereKey, change.mIsAddedHere);
        UTF16String text;
        if (item.Value(kFormerMarkerKey, text)) change.mFormer.push_back(MarkerFromJSON(text));
        else change.mFormer = GetRecords(guid);
    }
    for (auto& [markerID, exception] : mExceptions) {
        if (exception.mKind != FormerMarker::kKind_Foreign) continue;
        exception.mLost = GetRecords(markerID);
        mChanged.try_emplace(markerID, Change{exception.mLost});
    }
}

}
