#include "MarkerJSON.h"
#include <CV/Core/StoredPart.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Core/ChangeModel.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/MarkerFileLink.h>
#include <Marker/ShiftInFile.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <limits>
#include <string>

namespace CV {

using Record = Marker::Record;
using RecordRef = Marker::RecordRef;
using enum FormerMarker::Kind;

constexpr UInt32 kWriting = std::numeric_limits<UInt32>::max(); // in place of an ID that is not known yet

constexpr std::string_view kUnwrittenMarkerKey = "UnwrittenMarker";
constexpr std::string_view kMarkerIDKey = "MarkerID";
constexpr std::string_view kMarkerInFileKey = "MarkerInFile";
constexpr std::string_view kFromOtherFileKey = "FromOtherFile";
constexpr std::string_view kChangedMarkerKey = "ChangedMarker";
constexpr std::string_view kFormerMarkerKey = "FormerMarker";
constexpr std::string_view kIsAddedHereKey = "AddedHere";
constexpr std::string_view kChangedValuesKey = "ChangedValues";
constexpr std::string_view kUneditedMarkerKey = "UneditedMarker";
constexpr std::string_view kFormerFilmsKey = "FormerFilms";
constexpr std::string_view kFormerFilmKey = "FormerFilm";
constexpr std::string_view kFilePathKey = "FilePath";
constexpr std::string_view kIsAsInListKey = "AsInList";

// The user need not wait for that.
static void FreeLater(const FileMarkersRef& inMarkers)
{
    if (MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance()) manager->FreeLater(inMarkers);
}

MarkerFileLink::MarkerFileLink(Markers& inMarkers) : mMarkers(inMarkers) {}

void MarkerFileLink::CopyInit(const MarkerFileLink& inSource)
{
    mContent = inSource.mContent;
    mState = inSource.mState;
    mKnownMarkers = inSource.mKnownMarkers;
    mFilePath = inSource.mFilePath;
    mRealPath = inSource.mRealPath;
    mIsOfDocument = inSource.mIsOfDocument;
    mIsUnsure = inSource.mIsUnsure;
    mIsNextFilm = inSource.mIsNextFilm;
    mSavedEdit = inSource.mSavedEdit;
    mOrigin = inSource.mOrigin;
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

// What a document leaves open must be known before an edit of another clip changes the file.
bool MarkerFileLink::MustRead(const Guid& inState) const { return inState != mState || mIsUnsure; }

// The clips of a still count from another start on a track than in a bin.
bool MarkerFileLink::CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const
{
    return !mContent->IsInfinite() && inMetaData->CanWriteXMPPacket();
}

// Markers that move along with the content's start stay where they are in the file.
TickTime MarkerFileLink::GetOrigin() const { return GetStartInFile(mContent) + mMarkers.GetTotalOffset(); }

static RecordRef Shift(const RecordRef& inRecord, const TickTime& inOffset)
{
    if (inOffset == kTime_Zero || !inRecord) return inRecord;
    const auto record = std::make_shared<Record>(*inRecord);
    record->SetStartTime(record->GetStartTime() + inOffset);
    return record;
}

RecordRef MarkerFileLink::FromFileTime(const RecordRef& inRecord) const
{
    return Shift(inRecord, kTime_Zero - GetStartInFile(mContent));
}

RecordRef MarkerFileLink::ToFileTime(const RecordRef& inRecord) const
{
    return Shift(inRecord, GetStartInFile(mContent));
}

RecordRef MarkerFileLink::GetRecord(const Entry& inEntry) const
{
    const RecordRef& record = inEntry.GetMarker()->ShareRecord();
    return mIsOfDocument ? record : ToFileTime(record); // while no content is known, nobody knows the file's time zero
}

static MarkerInFilm FindInFilm(const std::optional<UTF16String>& inRealPath, const Guid& inMarkerID)
{
    const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    return manager && inRealPath ? manager->FindInFilm(*inRealPath, inMarkerID) : MarkerInFilm();
}

static Guid GetFirstID(const Guid& inMarkerID)
{
    const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    return manager ? manager->GetFirstID(inMarkerID) : inMarkerID;
}

// A copy of a film may begin behind a marker, and its packet then has that at the beginning. All that is remembered of a
// marker lies where its picture is, also before the file. So whatever comes from a packet passes through here first.
RecordRef MarkerFileLink::FromPacket(const RecordRef& inRecord, const Entry* inEntry,
                                     const UTF16String& inRealPath) const
{
    if (!inRecord) return nullptr;
    const RecordRef written = FindInFilm(inRealPath, inRecord->GetGUID()).mRecord;
    if (!inEntry) return ReadAs({written}, inRecord);
    return ReadAs({written, inEntry->mInFile.mFormer.mRecord, GetRecord(*inEntry)}, inRecord);
}

// What differs between the list and what is known of the file

MarkerVersions MarkerFileLink::GetVersions(const Entry& inEntry, const RecordRef& inNow,
                                           const std::optional<UTF16String>& inRealPath) const
{
    const auto& [former, placing, heard, formerFilms, unedited] = inEntry.mInFile;
    const RecordRef own = GetRecord(inEntry);
    ListedMarker listed{own, inEntry.GetState(), inEntry.GetMarker()->GetEdits(), placing, heard};
    // A film of which the document doesn't tell waits for all that was made here.
    const auto raise = [&](UInt32& ioEdit) {
        if (ioEdit == kEditOfFormerSession && former.mKind == kKind_Unknown) ioEdit = std::max(ioEdit, mSavedEdit);
    };
    std::ranges::for_each(listed.mEdits, raise);
    raise(listed.mPlacing);
    return {former, FindInFilm(inRealPath, (inNow ? inNow : own)->GetGUID()), listed, inNow, mSavedEdit};
}

// Another clip has a later edit. The packet need not tell of that.
bool MarkerFileLink::IsOutdated(const Entry& inEntry) const
{
    const auto& [kind, record] = inEntry.mInFile.mFormer;
    const RecordRef now = kind == kKind_Known ? record : nullptr, own = GetRecord(inEntry);
    const bool isInList = inEntry.IsInList();
    if (now ? isInList && *now == *own : !isInList) return false;
    const ListedMarker merged = MergeVersions(GetVersions(inEntry, now, mRealPath));
    return (merged.mState == Entry::kState_InList) != isInList || (isInList && *merged.mRecord != *own);
}

// For one that is not outdated.
bool MarkerFileLink::IsEdited(const Entry& inEntry) const
{
    const auto& [kind, record] = inEntry.mInFile.mFormer;
    if (inEntry.mInFile.IsEdited(inEntry.IsInList() ? GetRecord(inEntry) : nullptr)) return true;
    // A film that has it back already, or has lost it, must hear of that edit too: another clip may have an older one.
    const UInt32 placing = inEntry.mInFile.mPlacing;
    const bool isPlaced = placing != 0 && (inEntry.IsInList() ? kind == kKind_Known : kind != kKind_Foreign);
    return isPlaced && placing > GetPlacingInFilm(GetVersions(inEntry, nullptr, mRealPath));
}

std::set<Markers::Entry*> MarkerFileLink::FindEdits()
{
    if (const TickTime origin = GetOrigin(); !mEdited || mOrigin != origin) {
        const std::vector<Entry*> entries = mMarkers.GetEntries();
        mEdited.emplace(entries.begin(), entries.end());
        if (mOrigin != origin) // a host has moved them all
            for (Entry* const entry : entries) mMarkers.NumberStart(*entry);
        mOrigin = origin;
    }
    // Another clip may remove what the film hasn't, or move what lies before it, and what is gone may come back under a new
    // ID. The packet doesn't tell of that.
    std::erase_if(*mEdited, [this](const Entry* inEntry) {
        const auto& [kind, record] = inEntry->mInFile.mFormer;
        const Guid markerID = inEntry->GetMarker()->GetGUID();
        const bool isFound = inEntry->IsInList() || GetFirstID(markerID) == markerID;
        const bool isTold = isFound && kind != kKind_Foreign && kind != kKind_Unknown;
        return isTold && (!record || record->GetStartTime() > kTime_Zero) && !IsOutdated(*inEntry) &&
               !IsEdited(*inEntry);
    });
    return *mEdited;
}

// A marker and its clones have one ID, and go together. None if the list must read first.
std::optional<MarkerFileChange> MarkerFileLink::MakeChange()
{
    if (!mState || !mKnownMarkers) return {};
    MarkerFileChange change{mKnownMarkers, {}, {}};
    std::vector<Entry*> entries;
    for (const Entry* const edited : FindEdits()) {
        const Guid markerID = edited->GetMarker()->GetGUID();
        if (IsOutdated(*edited)) return {};
        if (!IsEdited(*edited)) continue;
        if (!change.mEdits.try_emplace(markerID).second) continue;
        for (Entry* const entry : mMarkers.FindEntries(markerID))
            if ((!IsOutdated(*entry) && IsEdited(*entry)) ||
                (entry->IsInList() && entry->mInFile.mFormer.mKind == kKind_Known))
                entries.push_back(entry);
    }
    std::ranges::sort(entries, {}, &Entry::GetPosition);
    MarkerRecords::List records;
    Write write{mKnownMarkers, {}};
    for (Entry* const entry : entries) {
        const RecordRef record = GetRecord(*entry);
        const bool isInList = entry->IsInList();
        MarkerInFilm& inFilm = change.mEdits[record->GetGUID()];
        const bool isThere = isInList || inFilm.mIsThere;
        inFilm.Learn({record, entry->GetMarker()->GetEdits(), entry->mInFile.mPlacing, isInList});
        inFilm.mIsThere = isThere;
        if (isInList) records.push_back(record);
        write.mMarkers.emplace(entry, FormerMarker{isInList ? kKind_Known : kKind_Lost, record});
    }
    change.mAfter = MarkerRecords(std::move(records));
    mWriting = std::move(write);
    return change;
}

// What the list hears

void MarkerFileLink::SetContent(const IContentRef& inContent)
{
    const bool isOther = mContent && inContent && inContent != mContent;
    if (isOther && mMarkers.HasHadMarkers() && !PlaySameFile(mContent, inContent)) LeaveFile();
    mContent = inContent;
    if (mContent && mIsOfDocument) {
        for (Entry* const entry : mMarkers.GetEntries())
            if (RecordRef& record = entry->mInFile.mFormer.mRecord) record = ToFileTime(record);
        mIsOfDocument = false;
        mFilePath = GetFilePath();
        mOrigin = GetOrigin();
    }
    CheckFile();
}

void MarkerFileLink::LeaveFile()
{
    if ((mHasNewEdits || mWriting.mKnownMarkers) && mContent) { // the file that is left still gets them
        const MarkersRef copy = MakeCopy(mMarkers);
        MarkerFileLink& link = *copy->GetFileLink();
        link.mHasNewEdits = true;
        link.CheckFile();
    }
    for (Entry* const entry : mMarkers.GetEntries()) {
        entry->mInFile = {{kKind_Foreign}};
        if (entry->IsInList()) mMarkers.TakeRecord(*entry, entry->GetMarker()->ShareRecord(), {});
    }
    mContent.Clear();
    mState = Guid();
    mKnownMarkers.reset();
    mFilePath.reset();
    mRealPath.reset();
    mIsOfDocument = mIsUnsure = mIsNextFilm = false;
    mSavedEdit = 0;
    mWriting = mLastWrite = {};
    mEdited.reset();
    mLastWriteID = 0;
    mHasNewEdits = mHasLockedEdits = false;
}

void MarkerFileLink::NoteEdit(const Marker& inMarker)
{
    mHasNewEdits = true;
    try {
        if (mEdited)
            for (Entry* const entry : mMarkers.FindEntries(inMarker.GetGUID())) mEdited->insert(entry);
    } catch (const std::bad_alloc&) {
        mEdited.reset();
    }
    CheckFile();
}

void MarkerFileLink::ForgetState()
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    mState.reset();
}

// The state after an own write is noted without reading, and might be that of a change from outside.
void MarkerFileLink::OnContentMetadataChanged(UInt32 inWriteID)
{
    if (inWriteID == kChangeFromOutside && std::exchange(mLastWriteID, 0) != 0) ForgetState();
    CheckFile();
}

void MarkerFileLink::OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult)
{
    if (ResultSucceeded(inResult)) {
        if (inWriteID == kWriteOfNothing) ForgetState();
        return CheckFile();
    }
    if (inWriteID == 0 || inWriteID != mLastWriteID) return;
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // it seemed written
    ExchangeKnown(mLastWrite);
    mLastWrite = {};
    mEdited.reset();
    mState.reset();
    mLastWriteID = 0;
    mHasNewEdits = true;
}

// The message of an edit may have been lost for want of memory.
void MarkerFileLink::FindMissedEdits()
{
    const UInt32 lossCount = MessagePool::GetLossCount();
    if (std::exchange(mLossCount, lossCount) == lossCount) return;
    mEdited.reset();
    mHasNewEdits = true;
}

void MarkerFileLink::CheckFile()
{
    // The copies that a renderer makes on its own thread follow no file.
    if (!mContent || !qelcore::threads::IsMainThread()) return;
    FindMissedEdits();
    if (mActivity == kActivity_Busy) mActivity = kActivity_BusyAndAsked;
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    if (mActivity != kActivity_None || !manager) return;
    try {
        const IMediaMetaDataRef metaData = GetMediaMetaData();
        const bool hasEdits = mHasNewEdits || (mHasLockedEdits && metaData && CanWriteMarkers(metaData));
        if (!metaData || (!hasEdits && !IsOfOtherPath() && !MustRead(GetContentState(metaData)))) return;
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
        if (!hasOnlyMoved) GoToNextFilm();
        mFilePath = GetFilePath();
    }
    mHasNewEdits |= mHasLockedEdits;
    mHasLockedEdits = mHasNewEdits && !CanWriteMarkers(metaData);
    bool readsFirst = false;
    if (mHasNewEdits && !mHasLockedEdits) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        const OnFailure forget([this] { mWriting = {}; });
        std::optional<MarkerFileChange> change = MakeChange();
        if (change && !change->mEdits.empty()) {
            ioManager.Write(metaData, *mRealPath, std::move(*change), &mMarkers);
            mActivity = kActivity_Busy;
            mLastWriteID = kWriting;
            mHasNewEdits = false;
            return;
        }
        readsFirst = !change;
    }
    mWriting = {};
    mHasNewEdits = readsFirst;
    if (!readsFirst && !MustRead(state)) return;
    ioManager.Read(metaData, GetFilePath(), &mMarkers);
    mActivity = kActivity_Busy;
    mLastWriteID = 0;
}

// What was made here goes along, and what was read from another film stays there. A film that is linked again had what it
// had when the list left it.
MarkerInFile MarkerFileLink::GetInNextFilm(const Entry& inEntry) const
{
    MarkerInFile next = inEntry.mInFile;
    auto& [former, placing, heard, formerFilms, unedited] = next;
    if (former.mKind == kKind_Foreign && !former.mRecord) return next;
    const bool isInList = inEntry.IsInList();
    const bool agrees = former.mKind == (isInList ? kKind_Known : kKind_Lost);
    const bool isRemoved = !isInList && placing != 0;
    if (mFilePath && agrees) formerFilms[*mFilePath] = {placing, isRemoved ? nullptr : Shift(former.mRecord, -mOrigin)};
    const auto left = formerFilms.find(GetFilePath());
    const FormerFilm film = left != formerFilms.end() ? left->second : FormerFilm();
    former.mRecord = film.mRecord ? Shift(film.mRecord, GetOrigin()) : GetRecord(inEntry);
    if (isInList && film.mRecord) former.mKind = kKind_Known;
    else if (isInList) former.mKind = inEntry.GetMarker()->GetEdits()[kMarkerValue_ID] ? kKind_Unknown : kKind_Foreign;
    else former.mKind = placing == 0 || film.mPlacing == placing ? kKind_Lost : kKind_Unknown;
    return next;
}

void MarkerFileLink::GoToNextFilm()
{
    for (Entry* const entry : mMarkers.GetEntries()) entry->mInFile = GetInNextFilm(*entry);
    mKnownMarkers.reset();
    mRealPath.reset();
    mState.reset();
    mEdited.reset();
    mOrigin = GetOrigin();
    mHasLockedEdits = false;
    mIsNextFilm = true;
}

MarkerRecords MarkerFileLink::GetMarkersOfDocument() const
{
    MarkerRecords::List records;
    for (const Entry* const entry : mMarkers.GetEntries()) {
        const RecordRef& unedited = entry->mInFile.mUnedited;
        if (entry->IsInList() && entry->mInFile.mFormer.mKind == kKind_Unknown &&
            entry->GetMarker()->GetEdits()[kMarkerValue_ID] == 0)
            records.push_back(unedited ? Shift(unedited, GetOrigin()) : GetRecord(*entry));
    }
    return MarkerRecords(std::move(records));
}

bool MarkerFileLink::EndTask() { return std::exchange(mActivity, kActivity_None) == kActivity_BusyAndAsked; }

void MarkerFileLink::FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport)
{
    const bool wasAsked = EndTask();
    const bool isOfThisFile =
        inReport.mOutcome != MarkerFileReport::kOutcome_NotRun && GetMediaMetaData() == inMetaData && !IsOfOtherPath();
    if (isOfThisFile && inReport.mOutcome != MarkerFileReport::kOutcome_Failed) {
        ChangeModel(mMarkers.GetDataLock(), [&] {
            if (inReport.mMarkers && Merge(inReport, CanWriteMarkers(inMetaData)))
                mMarkers.Notify(MarkersChangedMessage(&mMarkers));
            mIsUnsure = false;
            mState = inReport.mState;
        });
    }
    // Looking again without a reason might never end: the host's state may differ each time, or each write fail. What has
    // failed waits for the next edit or message of the file.
    if (wasAsked || (mHasNewEdits && inReport.mMarkers) || !isOfThisFile) CheckFile();
}

void MarkerFileLink::FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport)
{
    if (inReport.mOutcome != MarkerFileReport::kOutcome_Written) {
        mWriting = {};
        mHasNewEdits = true; // they go with the next write
        ForgetState();
        return FinishReading(inMetaData, inReport);
    }
    const bool wasAsked = EndTask();
    if (mWriting.mKnownMarkers) // else the list has left the file
        ChangeModel(mMarkers.GetDataLock(), [&] {
            mWriting.mKnownMarkers = inReport.mMarkers;
            ExchangeKnown(mWriting);
            for (const auto& [entry, former] : mWriting.mMarkers)
                entry->mInFile.mHeard = FindInFilm(mRealPath, entry->GetMarker()->GetGUID()).mEdits;
            FreeLater(mLastWrite.mKnownMarkers);
            mLastWrite = std::exchange(mWriting, {});
            mState = inReport.mState;
            if (std::exchange(mLastWriteID, inReport.mWriteID) == 0) mState.reset(); // it has changed meanwhile
        });
    if (wasAsked) CheckFile();
}

void MarkerFileLink::ExchangeKnown(Write& ioWrite)
{
    std::swap(mKnownMarkers, ioWrite.mKnownMarkers);
    for (auto& [entry, former] : ioWrite.mMarkers) std::swap(entry->mInFile.mFormer, former);
}

// Where both agree, the film has got the edits of the list, also if a former session has written them.
static void LearnFromFilm(const UTF16String& inRealPath, const MarkerVersions& inVersions, const ListedMarker& inMerged)
{
    MarkerInFilm now{inVersions.mNow, inMerged.mEdits, inMerged.mPlacing, /*mIsThere=*/true};
    bool isNew = now.mPlacing > inVersions.mInFilm.mPlacing;
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        if (!HaveSame(value, *inMerged.mRecord, *inVersions.mNow)) now.mEdits[value] = 0;
        isNew |= now.mEdits[value] > inVersions.mInFilm.mEdits[value];
    }
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    if (isNew && manager) manager->LearnInFilm(inRealPath, now.mRecord->GetGUID(), now);
}

// Answers whether the list has changed.
bool MarkerFileLink::Merge(const MarkerFileReport& inReport, bool inIsWritable)
{
    const MarkerRecords& now = inReport.mMarkers->mRecords;
    const auto found = std::ranges::find(inReport.mChanges, mKnownMarkers, &MarkerFileReport::Changes::mSince);
    std::vector<Guid> markerIDs = found != inReport.mChanges.end()
                                      ? found->mMarkerIDs
                                      : FindDifferences(mKnownMarkers ? mKnownMarkers->mRecords : MarkerRecords(), now);
    std::set<Guid> others; // the file may have edited ones under other IDs, and what it had lost too
    for (const Guid& markerID : markerIDs) others.insert(GetFirstID(markerID));
    const auto addOthers = [&](const auto& inEntries) {
        for (const Entry* const entry : inEntries) others.insert(entry->GetMarker()->GetGUID());
    };
    if (mKnownMarkers) addOthers(FindEdits());
    else addOthers(mMarkers.GetEntries());
    for (const Guid& markerID : markerIDs) others.erase(markerID);
    markerIDs.insert(markerIDs.end(), others.begin(), others.end());

    // Since the document was written. Once the file is read, the state may be that of a change right after an own write.
    const bool isUnchanged = !mRealPath && inReport.mState == mState && inReport.mState != Guid();
    const bool tellsLosses = inReport.mMarkers->mHasProperty && inIsWritable;
    const auto getVersions = [&](const Entry& inEntry, const RecordRef& inNow) {
        MarkerVersions versions = GetVersions(inEntry, inNow, inReport.mRealPath);
        versions.mOwn.mUnedited = Shift(inEntry.mInFile.mUnedited, GetOrigin());
        auto& [kind, record] = versions.mFormer;
        if (isUnchanged && inNow && record && (kind == kKind_Known || kind == kKind_Unknown))
            versions.mFormer = {kKind_Known, inNow};
        else if (!inNow && !tellsLosses && kind == kKind_Known) kind = kKind_Unknown;
        else if (!inNow && tellsLosses && !mIsUnsure && kind == kKind_Unknown && versions.mInFilm.mIsThere)
            kind = kKind_Known;
        return versions;
    };
    std::vector<MarkerVersions> markers;
    std::vector<Entry*> entries; // one for each marker; null if the list has never had it
    for (const Guid& markerID : markerIDs) {
        std::vector<Entry*> own = mMarkers.FindEntries(markerID);
        // One that was cut may have gone to another list, where it has other times.
        std::erase_if(own, [](const Entry* e) { return !e->IsInList() && e->GetMarker()->HasParent(); });
        std::ranges::stable_partition(
            own, [](const Entry* inEntry) { return inEntry->mInFile.mFormer.mKind == kKind_Known; });
        const MarkerRecords::Group group = now.Find(markerID);
        for (std::size_t number = 0; number < std::max(own.size(), group.size()); ++number) {
            Entry* const entry = entries.emplace_back(number < own.size() ? own[number] : nullptr);
            const RecordRef record =
                FromPacket(number < group.size() ? group[number] : nullptr, entry, inReport.mRealPath);
            MarkerVersions& versions = markers.emplace_back();
            if (entry) versions = getVersions(*entry, record);
            else {
                versions.mInFilm = FindInFilm(inReport.mRealPath, record->GetGUID());
                versions.mNow = record;
                versions.mSavedEdit = mSavedEdit;
            }
        }
    }
    FollowMarkerIDs(markers, GetFirstID);
    FreeLater(std::exchange(mKnownMarkers, nullptr)); // if memory runs out halfway, each marker is compared next time
    bool hasChanged = false, hasKept = false;
    for (std::size_t number = 0; number < markers.size(); ++number) {
        const RecordRef& record = markers[number].mNow;
        Entry* const entry = entries[number];
        if (entry && record && record->GetGUID() != entry->GetMarker()->GetGUID()) // it was not found until now
            markers[number] = getVersions(*entry, FromPacket(record, entry, inReport.mRealPath));
        hasChanged |= TakeOver(entry, markers[number], inReport.mRealPath, inIsWritable);
        hasKept |= !record && entry && entry->mInFile.mFormer.mKind == kKind_Known;
    }
    FreeLater(mLastWrite.mKnownMarkers);
    // What a locked film has lost stays in the list until that is writable, and is compared again then.
    mKnownMarkers = hasKept ? nullptr : inReport.mMarkers;
    mLastWrite = {};
    mFilePath = GetFilePath();
    mOrigin = GetOrigin();
    mRealPath = inReport.mRealPath;
    mIsNextFilm = false;
    return hasChanged;
}

bool MarkerFileLink::TakeOver(Entry* inEntry, const MarkerVersions& inVersions, const UTF16String& inRealPath,
                              bool inIsWritable)
{
    const auto& [former, inFilm, own, now, savedEdit] = inVersions;
    const ListedMarker merged = MergeVersions(inVersions);
    const bool isInList = merged.mState == Entry::kState_InList;
    if (!inEntry && !isInList) return false;
    if (now && isInList) LearnFromFilm(inRealPath, inVersions, merged);
    const bool isOther =
        !inEntry || *merged.mRecord != *own.mRecord || merged.mRecord->GetGUID() != own.mRecord->GetGUID();
    const RecordRef record = isOther ? FromFileTime(merged.mRecord) : inEntry->GetMarker()->ShareRecord();
    RecordRef unedited = inEntry ? inEntry->mInFile.mUnedited : nullptr;
    if (merged.mEdits == MarkerEdits()) unedited = Shift(record, -mMarkers.GetTotalOffset());
    if (!inEntry) {
        Entry& entry = mMarkers.Insert(MakeObject<Marker>(record));
        mMarkers.TakeRecord(entry, record, merged.mEdits);
        entry.mInFile = {{kKind_Known, now}, merged.mPlacing, merged.mHeard};
        entry.mInFile.mUnedited = unedited;
        return true;
    }
    MarkerInFile& inFile = inEntry->mInFile;
    if (mEdited) mEdited->insert(inEntry);
    if (merged.mState != own.mState) mMarkers.SetState(*inEntry, merged.mState);
    mMarkers.TakeRecord(*inEntry, record, merged.mEdits); // nothing fails from here on
    const bool isNewInFilm = now && mRealPath && inFile.mFormer.mKind != kKind_Known;
    const bool wasRemovedHere = !now && inFilm.mPlacing != 0 && !inFilm.mIsThere;
    const bool wasKnown = inFile.mFormer.mKind == kKind_Known;
    if (now) inFile.mFormer = {kKind_Known, now};
    else if (merged.mState == Entry::kState_Lost || wasRemovedHere || (wasKnown && inIsWritable))
        inFile.mFormer = {kKind_Lost, former.mRecord ? former.mRecord : own.mRecord};
    inFile.mPlacing = merged.mPlacing;
    inFile.mHeard = merged.mHeard;
    inFile.mUnedited = unedited;
    // A copy of the last film gets at once what waits for it. So does a film in which a marker comes or goes that a later
    // edit has removed or brought back.
    mHasNewEdits |= now ? mIsNextFilm || (isNewInFilm && !isInList) ||
                              (merged.mState != own.mState && (!isInList || *merged.mRecord != *now))
                        : isInList && wasRemovedHere && (mIsNextFilm || merged.mPlacing > savedEdit);
    return isInList ? isOther || merged.mState != own.mState : own.mState == Entry::kState_InList;
}

// Documents

void MarkerFileLink::Serialize(StoredPart& ioPart)
{
    Guid state = IsOfOtherPath() ? Guid() : mState.value_or(Guid());
    ioPart.Value(kStateKey, state);
    if (ioPart.IsWriting()) return WriteMarkers(ioPart);
    mState = state;
    ReadMarkers(ioPart);
}

// The marker as it is in the list, but for edits that wait for the film: there it has the film's values, and its ID.
static RecordRef WithoutWaitingEdits(const RecordRef& inInList, const MarkerEdits& inEdits, const Record& inInFilm)
{
    const auto record = std::make_shared<Record>(inInFilm);
    for (std::size_t value = 0; value < kMarkerValueCount; ++value)
        if (inEdits[value] == 0) CopyValue(value, *inInList, *record);
    return *record == *inInList && record->GetGUID() == inInList->GetGUID() ? inInList : record;
}

// While a marker is being written, the file may have the new version when the document is opened, or the former one. What
// differs from either must count as an edit then: it may have been undone since the write began.
FormerMarker MarkerFileLink::GetFormerForDocument(const Entry& inEntry) const
{
    const RecordRef own = inEntry.IsInList() ? GetRecord(inEntry) : nullptr;
    FormerMarker former = IsOfOtherPath() ? GetInNextFilm(inEntry).mFormer : inEntry.mInFile.mFormer;
    const auto written = mWriting.mMarkers.find(const_cast<Entry*>(&inEntry));
    if (written != mWriting.mMarkers.end() && !IsOfOtherPath()) {
        const bool wasThere = former.mKind == kKind_Known, willBeThere = written->second.mKind == kKind_Known;
        if (own && wasThere && willBeThere)
            former.mRecord = MergeRecords(*own, *written->second.mRecord, *former.mRecord);
        else if (own || !wasThere) former = own ? FormerMarker{kKind_None} : written->second;
    }
    if (own && former.mKind == kKind_Known && (IsOfOtherPath() || mIsNextFilm))
        former.mRecord = WithoutWaitingEdits(own, inEntry.GetMarker()->GetEdits(), *former.mRecord);
    const bool isAddedHere = inEntry.GetMarker()->GetEdits()[kMarkerValue_ID] != 0;
    if (former.mKind == kKind_Unknown && !former.mRecord && !isAddedHere) former.mRecord = own; // as the last document
    const bool isForeign = own && former.mKind == kKind_Foreign && !MarkerInFile{former}.IsEdited(own);
    const bool isThere = former.mKind == kKind_Known || (former.mKind == kKind_Unknown && former.mRecord);
    return isForeign || isThere ? former : FormerMarker{kKind_None};
}

struct StoredFilm {
    UTF16String mPath{};
    UTF16String mMarker{}; // empty if the film had got all that the list has
    auto operator<=>(const StoredFilm&) const = default;
};
using StoredFilms = std::vector<StoredFilm>;

static void WriteFormerFilms(StoredPart& ioList, const StoredFilms& inFilms)
{
    for (auto [path, marker] : inFilms) {
        StoredPart film = ioList.NextSection(kFormerFilmKey);
        film.Value(kFilePathKey, path);
        if (!marker.empty()) film.Value(kMarkerInFileKey, marker);
    }
}

// A document names the markers in which list and file differ, with what is known of them in the file, and those that were
// made or changed here. Mostly all have the same former films, so these stand there once, and again only with a marker
// that has others. An empty path says that it has none.
void MarkerFileLink::WriteMarkers(StoredPart& ioPart) const
{
    const std::vector<Entry*> entries = mMarkers.GetEntries();
    const auto isKnown = [](const Entry* inEntry) {
        const auto& [kind, record] = inEntry->mInFile.mFormer;
        return kind != kKind_None && (kind != kKind_Unknown || record);
    };
    if (!mFilePath && !mIsOfDocument && std::ranges::none_of(entries, isKnown)) return;
    const auto addItem = [](StoredPart& ioList, std::string_view inKey, const Entry& inEntry) {
        StoredPart item = ioList.NextSection(inKey);
        std::string markerID = inEntry.GetMarker()->GetRecord().GetMarkerID();
        item.Value(kMarkerIDKey, markerID);
        return item;
    };
    const auto addRecord = [this](StoredPart& ioItem, std::string_view inKey, const RecordRef& inRecord) {
        if (!inRecord) return;
        UTF16String text = MarkerToJSON(*FromFileTime(inRecord));
        ioItem.Value(inKey, text);
    };
    const auto addFlag = [](StoredPart& ioItem, std::string_view inKey, bool inValue) {
        if (inValue) ioItem.Value(inKey, inValue);
    };
    struct Changed {
        const Entry* mEntry;
        RecordRef mRemoved; // null if the list or the document has it already
        bool mIsAddedHere;
        UInt32 mChangedValues;
        StoredFilms mFormerFilms;
    };
    std::vector<Changed> changed;
    std::map<StoredFilms, std::size_t> counts;
    const UTF16String filePath = GetFilePath();
    StoredPart unwritten = ioPart.Section(kUnwrittenMarkersKey);
    for (const Entry* const entry : entries) {
        const RecordRef own = entry->IsInList() ? GetRecord(*entry) : nullptr;
        const auto [kind, record] = GetFormerForDocument(*entry);
        const bool isListed = own ? kind != kKind_Known || *record != *own : kind != kKind_None;
        if (isListed) {
            StoredPart item = addItem(unwritten, kUnwrittenMarkerKey, *entry);
            addFlag(item, kFromOtherFileKey, kind == kKind_Foreign || kind == kKind_Unknown);
            addRecord(item, kMarkerInFileKey, kind == kKind_Foreign ? nullptr : record);
        }
        const MarkerInFile inFile = IsOfOtherPath() ? GetInNextFilm(*entry) : entry->mInFile;
        if (!own && (inFile.mPlacing == 0 || !inFile.mFormer.mRecord)) continue; // no film has got it from here
        const MarkerEdits& edits = entry->GetMarker()->GetEdits();
        const RecordRef inList = Shift(entry->GetMarker()->ShareRecord(), -mMarkers.GetTotalOffset());
        bool isAddedHere = edits[kMarkerValue_ID] != 0 || (own && kind == kKind_None);
        StoredFilms formerFilms; // no edit has added or removed it since
        for (const auto& [path, film] : inFile.mFormerFilms) {
            if (path == filePath) continue;
            if (own ? !film.mRecord : film.mPlacing != inFile.mPlacing) {
                // It came back here after a film had lost it, and that gets it like one that was made here.
                isAddedHere |= own && inFile.mPlacing != 0;
                continue;
            }
            StoredFilm& stored = formerFilms.emplace_back(path);
            const RecordRef record = own ? WithoutWaitingEdits(inList, edits, *film.mRecord) : inList;
            if (record != inList) stored.mMarker = MarkerToJSON(*Shift(record, mMarkers.GetTotalOffset()));
        }
        ++counts[formerFilms];
        UInt32 changedValues = 0;
        for (std::size_t value = 1; !isAddedHere && value < kMarkerValueCount; ++value)
            if (edits[value] != 0) changedValues |= 1U << value;
        changed.push_back({entry, own || isListed ? nullptr : inFile.mFormer.mRecord, isAddedHere, changedValues,
                           std::move(formerFilms)});
    }
    if (changed.empty()) return;
    const StoredFilms usualFilms = std::ranges::max_element(counts, {}, [](const auto& c) { return c.second; })->first;
    if (!usualFilms.empty()) {
        StoredPart films = ioPart.Section(kFormerFilmsKey);
        WriteFormerFilms(films, usualFilms);
    }
    std::erase_if(changed, [&](const Changed& inChanged) {
        return !inChanged.mRemoved && !inChanged.mIsAddedHere && inChanged.mChangedValues == 0 &&
               inChanged.mFormerFilms == usualFilms;
    });
    if (changed.empty()) return;
    StoredPart list = ioPart.Section(kChangedMarkersKey);
    for (auto& [entry, removed, isAddedHere, changedValues, formerFilms] : changed) {
        StoredPart item = addItem(list, kChangedMarkerKey, *entry);
        addFlag(item, kIsAddedHereKey, isAddedHere);
        if (changedValues != 0) item.Value(kChangedValuesKey, changedValues);
        if (changedValues != 0 || isAddedHere) // it may have come from a film before it was removed and added again
            addRecord(item, kUneditedMarkerKey, Shift(entry->mInFile.mUnedited, GetOrigin()));
        addRecord(item, kFormerMarkerKey, removed);
        if (formerFilms != usualFilms) WriteFormerFilms(item, formerFilms.empty() ? StoredFilms(1) : formerFilms);
    }
}

void MarkerFileLink::ReadMarkers(StoredPart& ioPart)
{
    StoredPart unwritten = ioPart.OptionalSection(kUnwrittenMarkersKey);
    if (!unwritten && mState == Guid()) return;
    mIsOfDocument = true;
    mIsUnsure = !unwritten; // earlier versions told no more
    for (Entry* const entry : mMarkers.GetEntries())
        entry->mInFile.mFormer = {unwritten ? kKind_Known : kKind_Unknown, entry->GetMarker()->ShareRecord()};
    mSavedEdit = GetNumberOfSavedEdits();
    struct ReadFilm {
        UTF16String mPath{};
        bool mIsAsInList = false;
        RecordRef mRecord{};
    };
    const auto readFormerFilms = [](StoredPart& ioList) {
        std::vector<ReadFilm> films;
        while (StoredPart film = ioList.NextSection(kFormerFilmKey)) {
            auto& [path, isAsInList, record] = films.emplace_back();
            film.Value(kFilePathKey, path);
            film.Value(kIsAsInListKey, isAsInList);
            UTF16String marker;
            if (film.Value(kMarkerInFileKey, marker)) record = MarkerFromJSON(marker);
        }
        return films;
    };
    struct Made {
        RecordRef mBrought{}; // earlier versions told how a film had brought it
        MarkerEdits mEdits{};
    };
    std::map<const Entry*, Made> made;
    const auto setFormerFilms = [&](Entry& ioEntry, const std::vector<ReadFilm>& inFilms) {
        const RecordRef own = ioEntry.IsInList() ? ioEntry.GetMarker()->ShareRecord() : nullptr;
        const RecordRef& brought = made[&ioEntry].mBrought;
        // Earlier versions may have told how a later film had brought it, so that leaves open how this one had it.
        for (const auto& [path, isAsInList, record] : inFilms) {
            const bool isTold = record || isAsInList || !brought || !own;
            ioEntry.mInFile.mFormerFilms[isTold ? path : UTF16String()] = {ioEntry.mInFile.mPlacing,
                                                                           record ? record : own};
        }
    };
    const auto readItems = [this](StoredPart& ioList, std::string_view inKey, std::string_view inRecordKey,
                                  std::string_view inFlagKey, const auto& inTake) {
        std::map<Guid, std::size_t> counts;
        while (StoredPart item = ioList.NextSection(inKey)) {
            std::string markerID;
            if (!item.Value(kMarkerIDKey, markerID) || markerID.empty()) continue;
            bool flag = false;
            item.Value(inFlagKey, flag);
            UTF16String text;
            const RecordRef record = item.Value(inRecordKey, text) ? MarkerFromJSON(text) : nullptr;
            const Guid guid = Record(markerID).GetGUID();
            const std::vector<Entry*> own = mMarkers.FindEntries(guid);
            const std::size_t number = counts[guid]++;
            inTake(number < own.size() ? *own[number]
                                       : mMarkers.InsertRemoved(
                                             MakeObject<Marker>(record ? record : std::make_shared<Record>(markerID))),
                   record, flag, item);
        }
    };
    readItems(unwritten, kUnwrittenMarkerKey, kMarkerInFileKey, kFromOtherFileKey,
              [&](Entry& ioEntry, const RecordRef& inRecord, bool inIsFromOtherFile, StoredPart&) {
                  const RecordRef& own = ioEntry.GetMarker()->ShareRecord();
                  FormerMarker& former = ioEntry.mInFile.mFormer;
                  if (inRecord) former = {inIsFromOtherFile ? kKind_Unknown : kKind_Known, inRecord};
                  else if (inIsFromOtherFile) former = {kKind_Foreign, own};
                  else if (ioEntry.IsInList()) former = {kKind_None};
                  else former = {kKind_Known, own}; // earlier versions told only its ID
                  mIsUnsure |= former.mKind == kKind_Unknown || former.mKind == kKind_None;
              });
    StoredPart changed = ioPart.OptionalSection(kChangedMarkersKey);
    readItems(changed, kChangedMarkerKey, kFormerMarkerKey, kIsAddedHereKey,
              [&](Entry& ioEntry, const RecordRef& inRecord, bool inIsAddedHere, StoredPart& ioItem) {
                  auto& [brought, edits] = made[&ioEntry];
                  brought = inRecord;
                  UTF16String text;
                  const bool isTold = ioItem.Value(kUneditedMarkerKey, text);
                  ioEntry.mInFile.mUnedited = isTold ? MarkerFromJSON(text) : brought;
                  UInt32 changedValues = 0;
                  ioItem.Value(kChangedValuesKey, changedValues);
                  for (std::size_t value = 0; value < kMarkerValueCount; ++value)
                      if (inIsAddedHere || (changedValues >> value & 1U) != 0) edits[value] = kEditOfFormerSession;
                  FormerMarker& former = ioEntry.mInFile.mFormer;
                  if (!ioEntry.IsInList() && !former.mRecord) former = {kKind_Lost, ioEntry.GetMarker()->ShareRecord()};
                  setFormerFilms(ioEntry, readFormerFilms(ioItem));
              });
    StoredPart films = ioPart.OptionalSection(kFormerFilmsKey);
    const std::vector<ReadFilm> usualFilms = readFormerFilms(films);
    for (Entry* const entry : mMarkers.GetEntries()) {
        auto& [former, placing, heard, formerFilms, unedited] = entry->mInFile;
        if (formerFilms.empty()) setFormerFilms(*entry, usualFilms);
        formerFilms.erase(UTF16String());
        auto& [brought, edits] = made[entry];
        const RecordRef& own = entry->GetMarker()->ShareRecord();
        const auto compare = [&](const RecordRef& inOther, UInt32 inEdit) {
            for (std::size_t value = 0; inOther && value < kMarkerValueCount; ++value)
                if (!HaveSame(value, *own, *inOther)) edits[value] = inEdit;
        };
        compare(brought, kEditOfFormerSession);
        compare(former.mRecord, mSavedEdit);
        for (const auto& [path, film] : formerFilms) compare(film.mRecord, mSavedEdit);
        if (former.mKind == kKind_None) edits.fill(mSavedEdit);
        if (edits == MarkerEdits()) unedited = own;
        placing = entry->IsInList() ? edits[kMarkerValue_ID] : mSavedEdit;
        for (auto& [path, film] : formerFilms) film.mPlacing = placing;
        mMarkers.TakeRecord(*entry, own, edits);
    }
}

}
