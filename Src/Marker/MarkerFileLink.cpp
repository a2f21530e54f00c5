#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Core/ChangeModel.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/MarkerFileLink.h>
#include <Marker/ShiftInFile.h>
#include <Utils/MakeCopy.h>
#include <algorithm>
#include <functional>

namespace CV {

using Record = Marker::Record;
using RecordRef = Marker::RecordRef;

void MarkerFileLink::CopyInit(const MarkerFileLink& inSource)
{
    mContent = inSource.mContent;
    mKnown = inSource.mKnown;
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

// The markers of the list

// The one that counts comes first.
std::vector<Markers::Entry*> MarkerFileLink::FindEntries(const Guid& inFirstID) const
{
    std::vector<Entry*> entries;
    for (const Guid& markerID : mKnown.mFilm->GetIDs().GetAll(inFirstID))
        for (Entry* const entry : mMarkers.FindEntries(markerID))
            // One that was cut may have gone to another list, where it has other times.
            if (entry->IsInList() || !entry->GetMarker()->HasParent()) entries.push_back(entry);
    std::ranges::stable_sort(entries, std::greater(), &Entry::GetRank);
    return entries;
}

MarkerVersion MarkerFileLink::GetVersion(const Entry& inEntry) const
{
    const MarkerRef& marker = inEntry.GetMarker();
    return {Shift(marker->ShareRecord(), GetStartInFile(mContent)), marker->GetEdits(), inEntry.IsInList(),
            inEntry.mPlacing};
}

// A film gets no marker of another one, unless that was made here, or edited while this film was linked.
bool MarkerFileLink::IsForeign(const MarkerVersion& inOwn) const
{
    const bool isNext = IsOfOtherPath();
    const EditNumber arrival = isNext ? kNever : mKnown.mArrival, edit = inOwn.mEdits[kMarkerValue_ID];
    return (isNext ? !IsMadeHere(edit) : edit == 0) &&
           std::ranges::none_of(inOwn.mEdits, [&](EditNumber e) { return IsMadeHere(e) && e > arrival; });
}

// What the list hears

void MarkerFileLink::SetContent(const IContentRef& inContent)
{
    const bool isOther = mContent && inContent && inContent != mContent;
    if (isOther && mMarkers.HasHadMarkers() && !PlaySameFile(mContent, inContent)) LeaveFile();
    mContent = inContent;
    if (mContent && !mKnown.mFilePath) {
        mKnown.mFilePath = GetFilePath();
        mKnown.mOrigin = GetOrigin();
    }
    CheckFile();
}

void MarkerFileLink::LeaveFile()
{
    if (mHasNewEdits && mContent) { // the film that is left still gets them
        const MarkersRef copy = MakeCopy(mMarkers);
        MarkerFileLink& link = *copy->GetFileLink();
        link.mHasNewEdits = true;
        link.CheckFile();
    }
    ForgetEdits(mMarkers.GetEntries(), [](EditNumber) { return true; });
    mContent.Clear();
    mKnown = {};
    mKnown.mArrival = kNever; // also if they are edited
    mEdited.reset();
    mHasNewEdits = mIsRefused = false;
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

void MarkerFileLink::OnContentMetadataChanged(UInt32 inWriteID)
{
    // Opening a document writes nothing. What that has brought waits for the film's next edit, in whichever clip.
    if (inWriteID != kChangeFromOutside) mHasNewEdits = true;
    else if (mKnown.mFilm) mKnown.mFilm->OnChangeFromOutside();
    CheckFile();
}

void MarkerFileLink::OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult)
{
    if (ResultSucceeded(inResult)) {
        if (inWriteID == kWriteOfNothing && mKnown.mTold) { // it must be read
            const Ulvo::CriticalSectionLock lock(GetCorvelLock());
            mKnown.mTold->mState = Guid();
        }
        return CheckFile();
    }
    if (mKnown.mFilm) mKnown.mFilm->OnWriteFailed(inWriteID);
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

// A film that is still as the document knows it need not be read until somebody edits it.
bool MarkerFileLink::IsInStep(const Guid& inState) const
{
    const FilmMarkersRef& film = mKnown.mFilm;
    if (film) return film->GetChanges().size() == mKnown.mChangeCount && film->IsKnown(inState, mAskedAt);
    return mKnown.mTold ? mKnown.mTold->mState == inState && !mKnown.mTold->mIsUnsure : inState == Guid();
}

void MarkerFileLink::CheckFile()
{
    // The copies that a renderer makes on its own thread follow no file.
    if (!mContent || !qelcore::threads::IsMainThread()) return;
    FindMissedEdits();
    MarkerExecutorManager* const manager = MarkerExecutorManager::GetInstance();
    if (!manager) return;
    mAskedAt = manager->GetTaskCount();
    if (mIsAsked) return;
    try {
        const IMediaMetaDataRef metaData = GetMediaMetaData();
        if (!metaData) return;
        if (!mHasNewEdits && !IsOfOtherPath() && IsInStep(GetContentState(metaData))) return;
        manager->RequestUpdate(&mMarkers);
        mIsAsked = true;
    } catch (const std::bad_alloc&) { // the next edit or message of the file catches up
    }
}

// In step with the film

void MarkerFileLink::Update(MarkerExecutorManager& ioManager, bool inForEditsOnly)
{
    mIsAsked = false;
    const IMediaMetaDataRef metaData = GetMediaMetaData();
    if (!metaData || (inForEditsOnly && !mHasNewEdits)) return;
    const UTF16String path = GetFilePath();
    const Guid state = GetContentState(metaData);
    const bool hasMoved = mKnown.mFilm && IsOfOtherPath() && state != Guid() && mKnown.mFilm->GetState() == state;
    if (hasMoved) ioManager.SetFilm(path, mKnown.mFilm);
    const FilmMarkersRef film = ioManager.GetFilm(path);
    // What a document tells can't be compared with a film that is just being written.
    const bool isWriting = mKnown.mTold && !film->GetWriting().empty();
    if (isWriting || !film->IsKnown(state, mAskedAt)) {
        ioManager.Start(metaData, path, {}, &mMarkers, mAskedAt);
        return;
    }
    const bool isWritable = CanWriteMarkers(metaData);
    FilmMarkers::Versions edits;
    ChangeModel(mMarkers.GetDataLock(), [&] {
        if (hasMoved) mKnown.mFilePath = path;
        if (film != mKnown.mFilm || IsOfOtherPath()) GoTo(film);
        edits = Follow(isWritable);
    });
    mIsRefused = mHasNewEdits && !isWritable;
    if (!mHasNewEdits || !isWritable || edits.empty()) return;
    ioManager.Start(metaData, path, std::move(edits), &mMarkers,
                    mAskedAt); // the next update tells whether it has got them
}

// Each side gets what is later on the other. Answers what the film has to get.
FilmMarkers::Versions MarkerFileLink::Follow(bool inIsWritable)
{
    const FilmMarkers& film = *mKnown.mFilm;
    FindShift();
    std::vector<Guid> markerIDs(film.GetChanges().begin() + std::ptrdiff_t(mKnown.mChangeCount),
                                film.GetChanges().end());
    for (const Entry* const entry : *mEdited)
        markerIDs.push_back(film.GetIDs().GetFirst(entry->GetMarker()->GetGUID()));
    std::set<Guid> done;
    std::set<Entry*> edited;
    FilmMarkers::Versions edits;
    bool hasChanged = false;
    for (const Guid& markerID : markerIDs) {
        if (!done.insert(markerID).second) continue;
        const MarkerVersion* const inFilm = film.Find(markerID);
        const std::vector<Entry*> entries = FindEntries(markerID);
        if (entries.empty()) {
            const bool isNew = inFilm && inFilm->IsInFile();
            if (isNew) Insert(*inFilm);
            hasChanged |= isNew;
            continue;
        }
        Entry* const entry = entries.front();
        MarkerVersion own = GetVersion(*entry);
        own.mIsForeign = (!inFilm || inFilm->mIsForeign) && IsForeign(own);
        const MarkerVersion merged = inFilm ? Merge(own, *inFilm) : own;
        // What a locked film has lost stays in the list until that is writable.
        const bool isKept = own.mIsThere && !merged.mIsThere && !inIsWritable;
        if (!isKept) hasChanged |= TakeOver(entries, own, merged);
        const bool isEdited = !inFilm || !merged.HasSameEdits(*inFilm);
        if (isKept || isEdited) edited.insert(entry);
        if (isEdited) edits.emplace(markerID, merged);
        mHasNewEdits |= isEdited && !own.mIsThere && merged.mIsThere; // it was edited while it was out of the list
    }
    mEdited = std::move(edited);
    mKnown.mChangeCount = film.GetChanges().size();
    mHasNewEdits &= !edits.empty();
    if (hasChanged) mMarkers.Notify(MarkersChangedMessage(&mMarkers));
    return edits;
}

// A host may have moved all markers, which sends no message.
void MarkerFileLink::FindShift()
{
    const TickTime origin = GetOrigin();
    if (mEdited && mKnown.mOrigin == origin) return;
    const std::vector<Entry*> entries = mMarkers.GetEntries();
    mEdited.emplace(entries.begin(), entries.end());
    if (mKnown.mOrigin != origin)
        for (Entry* const entry : entries) mMarkers.NumberStart(*entry);
    mKnown.mOrigin = origin;
}

void MarkerFileLink::Insert(const MarkerVersion& inVersion)
{
    Entry& entry = mMarkers.Insert(MakeObject<Marker>(FromFileTime(inVersion.mRecord)));
    Markers::SetEdits(entry, inVersion.mEdits);
    entry.mPlacing = inVersion.mPlacing;
}

// Answers whether the list has changed.
bool MarkerFileLink::TakeOver(const std::vector<Entry*>& inEntries, const MarkerVersion& inOwn,
                              const MarkerVersion& inMerged)
{
    Entry& first = *inEntries.front();
    const MarkerRef marker = first.GetMarker();
    const bool isOther = *inMerged.mRecord != *inOwn.mRecord;
    const RecordRef record =
        isOther ? FromFileTime(WithID(inMerged.mRecord, marker->GetRecord())) : marker->ShareRecord();
    bool hasChanged = isOther && inMerged.mIsThere;
    for (Entry* const entry : inEntries) {
        // One that was cut from another list and pasted into this one takes the place of its marker here.
        const bool isSame = entry == &first || (entry->IsInList() && entry->GetMarker() == marker);
        const bool isThere = inMerged.mIsThere && isSame;
        if (isThere == entry->IsInList()) continue;
        mMarkers.SetState(*entry, isThere ? Entry::kState_InList : Entry::kState_Lost);
        hasChanged = true;
    }
    mMarkers.TakeRecord(first, record);
    Markers::SetEdits(first, inMerged.mEdits);
    first.mPlacing = inMerged.mPlacing;
    return hasChanged;
}

// Another film

// What was made here goes along, and what another film has brought or changed stays there. Whatever may lack memory comes
// first, and can be done again.
void MarkerFileLink::GoTo(const FilmMarkersRef& inFilm)
{
    const bool isOther = IsOfOtherPath();
    const std::vector<Entry*> entries = mMarkers.GetEntries();
    UTF16String filePath = GetFilePath();
    if (mKnown.mFilm) mKnown.mFormerFilms[*mKnown.mFilePath] = {mKnown.mFilm};
    FindIDs(*inFilm);
    if (isOther) ForgetEdits(entries, [](EditNumber inEdit) { return !IsMadeHere(inEdit); });
    if (mKnown.mTold && !isOther) TellFilmOfDocument(*inFilm);
    else TellFormerFilm(*inFilm);

    if (isOther) {
        mKnown.mArrival = NumberEdit();
        mKnown.mOrigin = GetOrigin();
        // A copy of the last film gets at once what waits for it. A film that looks like another one gets it with the next edit.
        const auto hasHad = [&](const Entry* inEntry) {
            return inFilm->Find(inEntry->GetMarker()->GetGUID()) != nullptr;
        };
        mHasNewEdits = (mHasNewEdits && !mIsRefused) || std::ranges::any_of(entries, hasHad);
    }
    mKnown.mFilm = inFilm;
    mKnown.mFilePath = std::move(filePath);
    mKnown.mChangeCount = 0;
    mKnown.mTold.reset();
    mEdited.reset();
}

template <class Predicate>
void MarkerFileLink::ForgetEdits(const std::vector<Entry*>& inEntries, const Predicate& inIsForgotten)
{
    for (Entry* const entry : inEntries) {
        MarkerEdits edits = entry->GetMarker()->GetEdits();
        std::ranges::replace_if(edits, inIsForgotten, 0);
        Markers::SetEdits(*entry, edits);
        if (inIsForgotten(entry->mPlacing)) entry->mPlacing = 0;
        entry->mInFilm.reset();
    }
}

// What the film of the document has last said of a marker. Null if it has never had that.
RecordRef MarkerFileLink::GetLastInFilm(const Entry& inEntry) const
{
    const MarkerRef& marker = inEntry.GetMarker();
    if (inEntry.mInFilm) return WithID(Shift(inEntry.mInFilm, mKnown.mOrigin), marker->GetRecord());
    const bool isNew = marker->GetEdits()[kMarkerValue_ID] > kOfOldDocument;
    return isNew ? nullptr : GetVersion(inEntry).mRecord;
}

// A film may have other IDs than the document. It knows the markers by what they said last, or else at first.
void MarkerFileLink::FindIDs(const FilmMarkers& inFilm)
{
    MarkerIDs& ids = inFilm.GetIDs();
    std::set<Guid> own;
    MarkerRecords::List lastRecords, firstRecords;
    for (const Entry* const entry : mMarkers.GetEntries()) {
        const Guid markerID = entry->GetMarker()->GetGUID();
        if (ids.IsKnown(markerID)) own.insert(ids.GetFirst(markerID));
        else if (const RecordRef record = GetLastInFilm(*entry)) lastRecords.push_back(record);
    }
    if (mKnown.mTold)
        for (const auto& [markerID, record] : mKnown.mTold->mFirstRecords)
            firstRecords.push_back(Shift(record, mKnown.mOrigin));

    const auto isFree = [&](const Guid& inFirstID) { return !own.contains(inFirstID); };
    const auto isInFilm = [&](const Guid& inFirstID) { return inFilm.Find(inFirstID) != nullptr; };
    const bool haveTypes = !mKnown.mTold || !mKnown.mTold->mIsUnsure;
    for (const auto* const records : {&lastRecords, &firstRecords})
        ids.Recognize(*records, isFree, isInFilm, haveTypes);
    for (const RecordRef& record : firstRecords) ids.SetFirstRecord(record);
    for (const RecordRef& record : lastRecords) ids.Note(record);
}

// Nobody may have watched a film that was linked before. What differs there now was changed after the edits that it has got.
void MarkerFileLink::TellFormerFilm(FilmMarkers& ioFilm)
{
    const auto former = mKnown.mFormerFilms.find(GetFilePath());
    if (former == mKnown.mFormerFilms.end() || former->second.mFilm.get() == &ioFilm) return; // it knows better
    const EditNumber lastEdit = GetLastEdit(former->second);
    for (const Entry* const entry : mMarkers.GetEntries()) {
        MarkerVersion got = GetVersion(*entry);
        for (EditNumber& edit : got.mEdits) edit *= edit <= lastEdit;
        got.mPlacing *= got.mPlacing <= lastEdit;
        ioFilm.Hear(entry->GetMarker()->GetGUID(), got);
    }
}

// The film has got an edit of the document if it had the same then, or if another program has changed that since: it may
// have got the edit in between. It has got none that was made after the opening.
void MarkerFileLink::TellFilmOfDocument(FilmMarkers& ioFilm)
{
    const auto& [state, isUnsure, firstRecords] = *mKnown.mTold;
    const bool isUnchanged = state == ioFilm.GetState() && state != Guid();
    if (isUnsure && !isUnchanged) return;
    if (isUnsure) FindEditsOfOldDocument(ioFilm);
    for (const Entry* const entry : mMarkers.GetEntries()) {
        const Guid markerID = entry->GetMarker()->GetGUID();
        const MarkerVersion* const inFilm = ioFilm.Find(markerID);
        const RecordRef now = inFilm && inFilm->mIsThere ? inFilm->mRecord : nullptr;
        const auto isFromOutside = [&](std::size_t inValue) { return now && !IsMadeHere(inFilm->mEdits[inValue]); };
        RecordRef then = isUnchanged && now ? now : Shift(entry->mInFilm, mKnown.mOrigin);
        // One that was new then has come into the film as it was at first.
        if (const auto first = firstRecords.find(markerID);
            !then && entry->IsInList() && isFromOutside(kMarkerValue_ID) && first != firstRecords.end())
            then = Shift(first->second, mKnown.mOrigin);
        MarkerVersion got = GetVersion(*entry);
        const auto hasGot = [&](std::size_t inValue) {
            return HaveSame(inValue, *got.mRecord, *then) ||
                   (isFromOutside(inValue) && !HaveSame(inValue, *now, *then));
        };
        for (std::size_t value = 0; value < kMarkerValueCount; ++value)
            got.mEdits[value] *= got.mEdits[value] <= mKnown.mArrival && then && hasGot(value);
        got.mPlacing *= got.mPlacing <= mKnown.mArrival && (got.mIsThere == bool(then) || bool(now) != bool(then));
        ioFilm.Hear(markerID, got);
    }
}

// The oldest documents tell four values of a marker, leave the others empty, and call it a comment.
static bool IsTold(std::size_t inValue, const Record& inRecord)
{
    static const std::set<std::size_t> kAlwaysTold{kMarkerValue_StartTime, kMarkerValue_Duration, kMarkerValue_Name,
                                                   kMarkerValue_Comment};
    Record comment;
    comment.SetType(u"Comment");
    return kAlwaysTold.contains(inValue) ||
           (!HaveSame(inValue, inRecord, comment) && !HaveSame(inValue, inRecord, Record()));
}

// Documents of earlier versions don't tell what the film had. If that has not changed since, the differences were made here.
// The oldest have other IDs than the film. So a marker that was edited there takes the place of one that the list lacks.
void MarkerFileLink::FindEditsOfOldDocument(const FilmMarkers& inFilm)
{
    std::set<Guid> own;
    for (Entry* const entry : mMarkers.GetEntries()) {
        const MarkerRef marker = entry->GetMarker();
        const MarkerVersion* const found = inFilm.Find(marker->GetGUID());
        own.insert(inFilm.GetIDs().GetFirst(marker->GetGUID()));
        entry->mInFilm.reset();
        if (found && found->mIsThere) {
            const RecordRef now = Shift(found->mRecord, kTime_Zero - mKnown.mOrigin);
            entry->mInFilm = std::make_shared<Record>(marker->GetRecord());
            for (std::size_t value = 0; value < kMarkerValueCount; ++value)
                if (IsTold(value, marker->GetRecord())) CopyValue(value, *now, *entry->mInFilm);
            if (entry->mPlacing == kOfOldDocument) entry->mPlacing = kOfFilm;
        }
        NumberDifferences(*entry);
    }
    if (mMarkers.GetMarkerCount({}) == 0) return; // it may have been saved before it had read the film
    for (const Guid& markerID : inFilm.GetChanges()) {
        const MarkerVersion& version = *inFilm.Find(markerID);
        if (!version.mIsThere || !own.insert(markerID).second) continue;
        Entry& removed = mMarkers.InsertRemoved(MakeObject<Marker>(FromFileTime(version.mRecord)));
        Markers::SetEdits(removed, {kOfFilm});
        removed.mPlacing = kOfOldDocument;
    }
}

void MarkerFileLink::NumberDifferences(Entry& ioEntry)
{
    const MarkerRef marker = ioEntry.GetMarker();
    MarkerEdits edits = marker->GetEdits();
    // One that the film lacks may have come from another film, which may have newer values by now.
    if (!ioEntry.mInFilm) edits[kMarkerValue_ID] = std::max(edits[kMarkerValue_ID], kOfOldDocument);
    for (std::size_t value = 0; ioEntry.mInFilm && value < kMarkerValueCount; ++value)
        if (!IsMadeHere(edits[value]) && !HaveSame(value, *ioEntry.mInFilm, marker->GetRecord()))
            edits[value] = kOfOldDocument;
    Markers::SetEdits(ioEntry, edits);
    if (!IsMadeHere(ioEntry.mPlacing) && ioEntry.IsInList() != bool(ioEntry.mInFilm)) ioEntry.mPlacing = kOfOldDocument;
}

// The film has got all edits of the list up to this one.
EditNumber MarkerFileLink::GetLastEdit(const FormerFilm& inFilm) const
{
    if (!inFilm.mFilm) return inFilm.mLastEdit;
    EditNumber last = 0, firstWaiting = NumberEdit();
    const auto count = [&](EditNumber inOwn, EditNumber inInFilm) {
        if (!IsMadeHere(inOwn)) return;
        if (inOwn > inInFilm) firstWaiting = std::min(firstWaiting, inOwn);
        else last = std::max(last, inOwn);
    };
    for (const Entry* const entry : mMarkers.GetEntries()) {
        const MarkerVersion* const found = inFilm.mFilm->Find(entry->GetMarker()->GetGUID());
        const MarkerVersion known = found ? *found : MarkerVersion();
        for (std::size_t value = 0; value < kMarkerValueCount; ++value)
            count(entry->GetMarker()->GetEdits()[value], known.mEdits[value]);
        count(entry->mPlacing, known.mPlacing);
    }
    return std::min(last, firstWaiting - 1);
}

}
