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
    if (inOffset == kTime_Zero) return inRecord;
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

// A copy of a film may begin behind a marker, and its packet then has that at the beginning. All that is remembered of a
// marker lies where its picture is, also before the file. So whatever comes from a packet passes through here first.
RecordRef MarkerFileLink::FromPacket(const RecordRef& inRecord, const Entry* inEntry,
                                     const UTF16String& inRealPath) const
{
    if (!inRecord) return nullptr;
    const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    const RecordRef written = manager ? manager->FindWritten(inRealPath, inRecord->GetGUID()).mRecord : nullptr;
    if (!inEntry) return ReadAs({written}, inRecord);
    return ReadAs({written, inEntry->mInFile.mFormer.mRecord, GetRecord(*inEntry)}, inRecord);
}

// What differs between the list and what is known of the file

MarkerEdits MarkerFileLink::GetEditsInFilm(const Entry& inEntry, const std::optional<UTF16String>& inRealPath)
{
    const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    return manager && inRealPath ? manager->GetEdits(*inRealPath, inEntry.GetMarker()->GetGUID()) : MarkerEdits();
}

// By another clip. Where the film need not have had the marker, it can't tell.
bool MarkerFileLink::IsRemovedInFilm(const Entry& inEntry) const
{
    const FormerMarker::Kind kind = inEntry.mInFile.mFormer.mKind;
    return inEntry.IsInList() && (kind == kKind_Unknown || kind == kKind_Foreign) &&
           GetEditsInFilm(inEntry, mRealPath).HasRemovedSince(inEntry.mInFile.mEdits);
}

// Whether the film hasn't heard yet that an edit has added or removed it.
bool MarkerFileLink::IsPlacedAnew(const Entry& inEntry, const MarkerEdits& inInFilm) const
{
    const auto& [former, brought, edits, formerFilms] = inEntry.mInFile;
    const bool staysOut = former.mKind == kKind_Foreign && !former.mRecord;
    const auto left = formerFilms.find(GetFilePath());
    const UInt64 known = std::max(mSavedEdit, left == formerFilms.end() ? 0 : left->second.mLastPlacing);
    return !staysOut && edits.mPlacing > std::max(known, inInFilm.mPlacing);
}

bool MarkerFileLink::IsEdited(const Entry& inEntry) const
{
    if (IsRemovedInFilm(inEntry)) return false;
    const MarkerInFile& inFile = inEntry.mInFile;
    if (inFile.IsEdited(inEntry.IsInList() ? GetRecord(inEntry) : nullptr)) return true;
    // A film that has it back already, or has lost it, must hear of that edit too: another clip may have an older one.
    const bool isPlaced = inEntry.IsInList() ? inFile.mFormer.mKind == kKind_Known && inFile.mEdits.HasAdded()
                                             : inFile.mEdits.HasRemoved();
    return isPlaced && IsPlacedAnew(inEntry, GetEditsInFilm(inEntry, mRealPath));
}

std::set<Markers::Entry*> MarkerFileLink::FindEdits()
{
    if (const TickTime origin = GetOrigin(); !mEdited || mOrigin != origin) {
        const std::vector<Entry*> entries = mMarkers.GetEntries();
        mEdited.emplace(entries.begin(), entries.end());
        mOrigin = origin;
    }
    // Another clip may remove what the film hasn't, or move what lies before it. The packet doesn't tell of that.
    std::erase_if(*mEdited, [this](const Entry* inEntry) {
        const auto& [kind, record] = inEntry->mInFile.mFormer;
        const bool isTold = kind != kKind_Foreign && kind != kKind_Unknown;
        return isTold && (!record || record->GetStartTime() > kTime_Zero) && !IsEdited(*inEntry);
    });
    return *mEdited;
}

// A marker and its clones have one ID, and go together. None if the list must read first.
std::optional<MarkerFileChange> MarkerFileLink::MakeChange()
{
    if (!mState || !mKnownMarkers) return {};
    MarkerFileChange change{mKnownMarkers, {}, {}, {}};
    std::vector<Entry*> entries;
    for (const Entry* const edited : FindEdits()) {
        const Guid markerID = edited->GetMarker()->GetGUID();
        if (IsRemovedInFilm(*edited)) return {}; // the list will lose it
        if (!IsEdited(*edited)) continue;
        if (!change.mEdits.try_emplace(markerID).second) continue;
        for (Entry* const entry : mMarkers.FindEntries(markerID))
            if (IsEdited(*entry) || (entry->IsInList() && entry->mInFile.mFormer.mKind == kKind_Known))
                entries.push_back(entry);
    }
    std::ranges::sort(entries, {}, &Entry::GetPosition);
    MarkerRecords::List records;
    Write write{mKnownMarkers, {}};
    for (Entry* const entry : entries) {
        const FormerMarker written{entry->IsInList() ? kKind_Known : kKind_Lost, GetRecord(*entry)};
        if (entry->IsInList()) {
            records.push_back(written.mRecord);
            entry->mInFile.NoteChange(written.mRecord);
            change.mWritten[entry->GetMarker()->GetGUID()] = {written.mRecord, entry->mInFile.mBrought};
        }
        change.mEdits[entry->GetMarker()->GetGUID()].Learn(entry->mInFile.mEdits);
        write.mMarkers.emplace(entry, written);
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
            entry->mInFile.ChangeRecords([this](const RecordRef& inRecord) { return ToFileTime(inRecord); });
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
    for (Entry* const entry : mMarkers.GetEntries()) entry->mInFile = {{kKind_Foreign}};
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
    mHasNewEdits = false;
}

void MarkerFileLink::NoteEdit(const Marker& inMarker, MarkerEdit inEdit)
{
    mHasNewEdits = true;
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    const UInt64 number = manager ? manager->NumberEdit() : 0;
    try {
        const std::vector<Entry*> entries = mMarkers.FindEntries(inMarker.GetGUID());
        const bool hasClone = inEdit == MarkerEdit::kRemoves && std::ranges::any_of(entries, &Entry::IsInList);
        const bool isPlacing = inEdit != MarkerEdit::kChanges && !hasClone;
        for (Entry* const entry : entries) {
            if (entry->GetMarker().Get() != &inMarker) continue;
            entry->mInFile.mEdits.Learn({number, isPlacing ? number : 0, inEdit});
            if (mEdited) mEdited->insert(entry);
        }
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
        if (!hasOnlyMoved) GoToNextFilm();
        mFilePath = GetFilePath();
    }
    bool readsFirst = false;
    if (mHasNewEdits && CanWriteMarkers(metaData)) {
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

// A film that is linked again had what it had when the list left it. What it has lost since goes here too, and what it has
// got back comes back.
MarkerInFile MarkerFileLink::GetInNextFilm(const Entry& inEntry) const
{
    const RecordRef own = GetRecord(inEntry);
    MarkerInFile inFile = inEntry.mInFile;
    const TickTime offset = GetOrigin() - mOrigin; // the list has moved with its pictures
    inFile.ChangeRecords([&](const RecordRef& inRecord) { return Shift(inRecord, offset); });
    const auto& [former, brought, edits, formerFilms] = inFile;
    if (IsRemovedInFilm(inEntry)) return {{kKind_Known, own}, brought};
    MarkerInFile next = inFile.GoToNextFilm(own, inEntry.IsInList());
    const bool agrees = former.mKind == (inEntry.IsInList() ? kKind_Known : kKind_Lost);
    if (mFilePath && agrees) next.mFormerFilms[*mFilePath] = {edits.mPlacing, former.mRecord};
    const auto left = next.mFormerFilms.find(GetFilePath());
    if (left == next.mFormerFilms.end() || !next.mBrought) return next;
    const auto& [lastPlacing, record] = left->second;
    if (inEntry.IsInList()) next.mFormer = {kKind_Known, record ? record : next.mBrought};
    else if (lastPlacing == edits.mPlacing) next.mFormer.mKind = kKind_Lost;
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
    mIsNextFilm = true;
    mSavedEdit = 0;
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

// Whether another clip's removal in the film holds for the list too. A document doesn't tell which of its edits are older,
// so one that the film had counts as added anew only if an edit has done that since.
static bool IsRemovalDue(const Markers::Entry& inEntry, const MarkerEdits& inInFilm)
{
    const auto& [former, brought, edits, formerFilms] = inEntry.mInFile;
    const bool isAddedSince = former.mKind != kKind_Known || edits.HasAdded();
    return inInFilm.HasRemovedSince(edits) || (inInFilm.HasRemoved() && inEntry.IsInList() && !isAddedSince);
}

// What the list remembers, unless a clip has added or removed the marker: the last of these edits holds.
FormerMarker MarkerFileLink::GetFormer(const Entry& inEntry, const RecordRef& inNow, const MarkerFileReport& inReport,
                                       bool inIsWritable) const
{
    const auto& [former, brought, ownEdits, formerFilms] = inEntry.mInFile;
    const auto& [kind, record] = former;
    const MarkerEdits edits = GetEditsInFilm(inEntry, inReport.mRealPath);
    const bool isPlacedAnew = IsPlacedAnew(inEntry, edits);
    if (inNow && !inEntry.IsInList()) {
        if (isPlacedAnew && ownEdits.HasRemoved()) return {kKind_Known, record ? record : inNow};
        if (edits.HasAddedSince(ownEdits)) return {kKind_Lost, record};
    } else if (!inNow) {
        if (IsRemovalDue(inEntry, edits)) return {kKind_Known, record ? record : GetRecord(inEntry)};
        if (isPlacedAnew && inEntry.IsInList() && edits.HasRemoved()) return {kKind_Lost, record};
    }
    // Since the document was written. Once the file is read, the state may be that of a change right after an own write.
    const bool isUnchanged = !mRealPath && inReport.mState == mState && inReport.mState != Guid();
    if (isUnchanged && inNow && record && (kind == kKind_Known || kind == kKind_Unknown)) return {kKind_Known, inNow};
    // What was made here differs from how a film has brought the marker. What another clip has made of it in this film
    // differs from how that clip had got it, and that is compared with what was made here, unless that came later. The rest
    // is as the film has it.
    if (brought && (kind == kKind_Unknown || (kind == kKind_Foreign && record))) {
        const MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
        const RecordRef other =
            manager && inNow ? manager->FindWritten(inReport.mRealPath, inNow->GetGUID()).mBrought : nullptr;
        if (other && record && !mIsNextFilm) { // it came after the list, which may have known that clip's version since
            const RecordRef ifChanged = MergeRecords(*other, *inNow, *record);
            return {kind, MergeRecords(*ifChanged, *record, *MergeRecords(*other, *inNow, *brought))};
        }
        if (!other || ownEdits.mAny > edits.mAny) return {kind, brought};
        const RecordRef unlessMadeHere = MergeRecords(*GetRecord(inEntry), *brought, *other);
        return {kind, MergeRecords(*unlessMadeHere, *other, *brought)};
    }
    if (kind != kKind_Known) return former;
    const bool tellsLosses = inReport.mMarkers->mHasProperty && inIsWritable;
    return {tellsLosses ? kKind_Known : kKind_Unknown, record};
}

// Answers whether the list has changed.
bool MarkerFileLink::Merge(const MarkerFileReport& inReport, bool inIsWritable)
{
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    const auto findFirstID = [&](const Guid& inMarkerID) {
        return manager ? manager->FindFirstID(inMarkerID) : std::nullopt;
    };
    const MarkerRecords& now = inReport.mMarkers->mRecords;
    const auto found = std::ranges::find(inReport.mChanges, mKnownMarkers, &MarkerFileReport::Changes::mSince);
    std::vector<Guid> markerIDs = found != inReport.mChanges.end()
                                      ? found->mMarkerIDs
                                      : FindDifferences(mKnownMarkers ? mKnownMarkers->mRecords : MarkerRecords(), now);
    std::set<Guid> others; // the file may have edited ones under other IDs, and what it had lost too
    for (const Guid& markerID : markerIDs) others.insert(findFirstID(markerID).value_or(markerID));
    const auto addOthers = [&](const auto& inEntries) {
        for (const Entry* const entry : inEntries) others.insert(entry->GetMarker()->GetGUID());
    };
    if (mKnownMarkers) addOthers(FindEdits());
    else addOthers(mMarkers.GetEntries());
    for (const Guid& markerID : markerIDs) others.erase(markerID);
    markerIDs.insert(markerIDs.end(), others.begin(), others.end());

    // The film has got the edit, or may have since the document was saved: what differs there came later.
    const auto isOlder = [&](const Entry& inEntry) {
        const MarkerEdits edits = GetEditsInFilm(inEntry, inReport.mRealPath);
        return inEntry.mInFile.mEdits.mAny <= std::max(mSavedEdit, edits.mAny) || IsRemovalDue(inEntry, edits);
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
            if (!entry) markers.push_back({{}, {}, record});
            else
                markers.push_back({GetFormer(*entry, record, inReport, inIsWritable),
                                   {GetRecord(*entry), entry->GetState(), isOlder(*entry)},
                                   record});
        }
    }
    FollowMarkerIDs(markers, findFirstID);
    FreeLater(std::exchange(mKnownMarkers, nullptr)); // if memory runs out halfway, each marker is compared next time
    bool hasChanged = false, hasKept = false;
    for (std::size_t number = 0; number < markers.size(); ++number) {
        RecordRef& record = markers[number].mNow;
        Entry* const entry = entries[number];
        if (entry && record && record->GetGUID() != entry->GetMarker()->GetGUID()) { // it was not found until now
            record = FromPacket(record, entry, inReport.mRealPath);
            markers[number].mFormer = GetFormer(*entry, record, inReport, inIsWritable);
        }
        const RecordRef& known = record ? record : markers[number].mOwn.mRecord;
        const MarkerEdits edits =
            known && manager ? manager->GetEdits(inReport.mRealPath, known->GetGUID()) : MarkerEdits();
        const RecordRef written =
            record && manager ? manager->FindWritten(inReport.mRealPath, record->GetGUID()).mRecord : nullptr;
        hasChanged |= TakeOver(entry, markers[number], edits, written ? written : record, inIsWritable);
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

bool MarkerFileLink::TakeOver(Entry* inEntry, const MarkerVersions& inVersions, const MarkerEdits& inEdits,
                              const RecordRef& inWritten, bool inIsWritable)
{
    const auto& [former, own, now] = inVersions;
    const ListedMarker merged = MergeVersions(inVersions);
    const bool isInList = merged.mState == Entry::kState_InList;
    if (!inEntry) {
        if (!isInList) return false;
        mMarkers.Insert(MakeObject<Marker>(FromFileTime(merged.mRecord))).mInFile = {{kKind_Known, now}, now, inEdits};
        return true;
    }
    MarkerInFile& inFile = inEntry->mInFile;
    MarkerInFile next = inFile;
    if (now) {
        if (inFile.mFormer.mKind == kKind_Foreign && !inFile.mFormer.mRecord) next.mBrought = now;
        else {
            const bool isMadeHere = !next.mBrought || inEdits.mAny != 0;
            if (isMadeHere) next.NoteChange(inWritten);
            next.TakeFromFilm(isMadeHere ? inWritten : own.mRecord, now);
        }
        next.mFormer = {kKind_Known, now};
    } else if (former.mKind == kKind_Known || former.mKind == kKind_Lost ||
               (former.mKind == kKind_Unknown && inFile.mFormer.mKind == kKind_Known && inIsWritable)) {
        next.mFormer = {kKind_Lost, former.mRecord};
    }
    if (inEdits.HasRemoved() == !now) next.mEdits.Learn(inEdits); // else the film doesn't have them yet
    const bool isOther = *merged.mRecord != *own.mRecord || merged.mRecord->GetGUID() != own.mRecord->GetGUID();
    const RecordRef record = isOther ? FromFileTime(merged.mRecord) : nullptr;
    if (mEdited) mEdited->insert(inEntry);
    if (merged.mState != own.mState) mMarkers.SetState(*inEntry, merged.mState);
    if (isOther) mMarkers.TakeRecord(*inEntry, record); // nothing fails from here on
    const bool isNewInFilm = now && mRealPath && inFile.mFormer.mKind != kKind_Known;
    inFile = std::move(next);
    // A copy of the last film gets at once what waits for it. So does a film in which a marker comes or goes that a later
    // edit has removed or brought back.
    mHasNewEdits |= now ? mIsNextFilm || (isNewInFilm && !isInList) ||
                              (merged.mState != own.mState && (!isInList || *merged.mRecord != *now))
                        : isInList && former.mKind == kKind_Lost;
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
    const bool isForeign = own && former.mKind == kKind_Foreign && !MarkerInFile{former}.IsEdited(own);
    const bool isThere = former.mKind == kKind_Known || (former.mKind == kKind_Unknown && former.mRecord);
    return isForeign || isThere ? former : FormerMarker{kKind_None};
}

/// What a document says of a marker in its film, under "UnwrittenMarkers".
struct StoredMarker {
    bool mIsListed = false; // else the film has it as the list does
    bool mIsFromOtherFile = false;
    RecordRef mInFile{};
};

// What the marker remembers by that. A document tells only what differs from it. Null stands for a marker that is out of
// the list.
static MarkerInFile Remember(const StoredMarker& inStored, const RecordRef& inOwn)
{
    const auto& [isListed, isFromOtherFile, inFile] = inStored;
    if (inFile) return {{isFromOtherFile ? kKind_Unknown : kKind_Known, inFile}, inFile};
    if (!inOwn || (isListed && !isFromOtherFile)) return {};
    return {{isFromOtherFile ? kKind_Foreign : kKind_Known, inOwn}, inOwn};
}

struct StoredFilm {
    UTF16String mPath{};
    bool mIsAsInList = false; // the film had the marker as the list has it, with what was changed here
    UTF16String mMarker{};    // else as the film had it; empty if that was as a film has brought it
    auto operator<=>(const StoredFilm&) const = default;
};
using StoredFilms = std::vector<StoredFilm>;

static void WriteFormerFilms(StoredPart& ioList, const StoredFilms& inFilms)
{
    for (auto [path, isAsInList, marker] : inFilms) {
        StoredPart film = ioList.NextSection(kFormerFilmKey);
        film.Value(kFilePathKey, path);
        if (isAsInList) film.Value(kIsAsInListKey, isAsInList);
        if (!marker.empty()) film.Value(kMarkerInFileKey, marker);
    }
}

// A document names the markers in which list and file differ, with what is known of them in the file, and those that were
// changed here since a film has brought them. Mostly all have the same former films, so these stand there once, and again
// only with a marker that has others. An empty path says that it has none.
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
        RecordRef mBrought; // null if the document tells that already
        bool mIsAddedHere;
        StoredFilms mFormerFilms;
    };
    std::vector<Changed> changed;
    std::map<StoredFilms, std::size_t> counts;
    const UTF16String filePath = GetFilePath();
    StoredPart unwritten = ioPart.Section(kUnwrittenMarkersKey);
    for (const Entry* const entry : entries) {
        const RecordRef own = entry->IsInList() ? GetRecord(*entry) : nullptr;
        const auto [kind, record] = GetFormerForDocument(*entry);
        StoredMarker stored;
        if (own ? kind != kKind_Known || *record != *own : kind != kKind_None)
            stored = {true, kind == kKind_Foreign || kind == kKind_Unknown, kind == kKind_Foreign ? nullptr : record};
        if (stored.mIsListed) {
            StoredPart item = addItem(unwritten, kUnwrittenMarkerKey, *entry);
            addFlag(item, kFromOtherFileKey, stored.mIsFromOtherFile);
            addRecord(item, kMarkerInFileKey, stored.mInFile);
        }
        const MarkerInFile inFile = own && !IsOfOtherPath() ? entry->mInFile : GetInNextFilm(*entry);
        const RecordRef brought = own ? inFile.mBrought : inFile.mFormer.mRecord, told = Remember(stored, own).mBrought;
        const bool isTold = !brought || (told && *brought == *told && brought->GetGUID() == told->GetGUID());
        if (!own && !brought) continue;
        bool isAddedHere = brought && inFile.mEdits.mIsAddedHere;
        StoredFilms formerFilms; // no edit has added or removed it since
        for (const auto& [path, film] : inFile.mFormerFilms) {
            if (path == filePath) continue;
            const bool wasEdited = own && brought && film.mRecord && *film.mRecord != *brought;
            const bool isAsInList = wasEdited && *film.mRecord == *own;
            const bool isOther = wasEdited && !isAsInList;
            if (film.mLastPlacing == inFile.mEdits.mPlacing)
                formerFilms.push_back(
                    {path, isAsInList, isOther ? MarkerToJSON(*FromFileTime(film.mRecord)) : UTF16String()});
            // It came back here after a film had lost it, and that gets it like one that was made here.
            else isAddedHere |= own && inFile.mEdits.HasAdded();
        }
        ++counts[formerFilms];
        changed.push_back({entry, isTold ? nullptr : brought, isAddedHere, std::move(formerFilms)});
    }
    if (changed.empty()) return;
    const StoredFilms usualFilms = std::ranges::max_element(counts, {}, [](const auto& c) { return c.second; })->first;
    if (!usualFilms.empty()) {
        StoredPart films = ioPart.Section(kFormerFilmsKey);
        WriteFormerFilms(films, usualFilms);
    }
    std::erase_if(changed, [&](const Changed& inChanged) {
        return !inChanged.mBrought && !inChanged.mIsAddedHere && inChanged.mFormerFilms == usualFilms;
    });
    if (changed.empty()) return;
    StoredPart list = ioPart.Section(kChangedMarkersKey);
    for (auto& [entry, brought, isAddedHere, formerFilms] : changed) {
        StoredPart item = addItem(list, kChangedMarkerKey, *entry);
        addFlag(item, kIsAddedHereKey, isAddedHere);
        addRecord(item, kFormerMarkerKey, brought);
        if (formerFilms != usualFilms) WriteFormerFilms(item, formerFilms.empty() ? StoredFilms(1) : formerFilms);
    }
}

void MarkerFileLink::ReadMarkers(StoredPart& ioPart)
{
    StoredPart unwritten = ioPart.OptionalSection(kUnwrittenMarkersKey);
    if (!unwritten && mState == Guid()) return;
    mIsOfDocument = true;
    mIsUnsure = !unwritten; // earlier versions told no more
    for (Entry* const entry : mMarkers.GetEntries()) {
        entry->mInFile = Remember({}, entry->GetMarker()->ShareRecord());
        if (!unwritten) entry->mInFile.mFormer.mKind = kKind_Unknown;
    }
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    mSavedEdit = manager ? manager->GetNumberOfSavedEdits() : 0;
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
    const auto setFormerFilms = [this](Entry& ioEntry, const std::vector<ReadFilm>& inFilms) {
        for (const auto& [path, isAsInList, record] : inFilms)
            ioEntry.mInFile.mFormerFilms[path] = {mSavedEdit, isAsInList ? ioEntry.GetMarker()->ShareRecord() : record};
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
              [this](Entry& ioEntry, const RecordRef& inRecord, bool inIsFromOtherFile, StoredPart&) {
                  const RecordRef& own = ioEntry.GetMarker()->ShareRecord();
                  const bool isInList = ioEntry.IsInList(); // earlier versions told only the ID of one that is not
                  ioEntry.mInFile = Remember({true, inIsFromOtherFile, inRecord || isInList ? inRecord : own}, own);
                  const FormerMarker::Kind kind = ioEntry.mInFile.mFormer.mKind;
                  mIsUnsure |= kind == kKind_Unknown;
              });
    StoredPart changed = ioPart.OptionalSection(kChangedMarkersKey);
    readItems(changed, kChangedMarkerKey, kFormerMarkerKey, kIsAddedHereKey,
              [&](Entry& ioEntry, const RecordRef& inRecord, bool inIsAddedHere, StoredPart& ioItem) {
                  MarkerInFile& inFile = ioEntry.mInFile;
                  if (inRecord) inFile.mBrought = inRecord;
                  inFile.mEdits.mIsAddedHere = inIsAddedHere;
                  if (!ioEntry.IsInList() && !inFile.mFormer.mRecord) inFile.mFormer = {kKind_Lost, inRecord};
                  setFormerFilms(ioEntry, readFormerFilms(ioItem));
              });
    StoredPart films = ioPart.OptionalSection(kFormerFilmsKey);
    const std::vector<ReadFilm> usualFilms = readFormerFilms(films);
    for (Entry* const entry : mMarkers.GetEntries()) {
        if (entry->mInFile.mFormerFilms.empty()) setFormerFilms(*entry, usualFilms);
        entry->mInFile.mFormerFilms.erase(UTF16String());
        const bool isUnwritten = !entry->mInFile.mFormer.mRecord;
        entry->mInFile.mEdits = {mSavedEdit, mSavedEdit,
                                 !entry->IsInList() ? MarkerEdit::kRemoves
                                 : isUnwritten      ? MarkerEdit::kAdds
                                                    : MarkerEdit::kChanges,
                                 entry->mInFile.mEdits.mIsAddedHere};
    }
}

}
