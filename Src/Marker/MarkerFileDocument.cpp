/*
 * Stores in a document how a list of markers stands to its film, and restores it. Serialize does
 * both: it exchanges the content state, then reads or writes the sections. Writing works out what
 * the film may have of each entry, names the entries that differ, and adds the numbers of edits
 * made here, with the films and how far each has got. Reading first takes each marker as equal to
 * the film, then corrects those that are named, then lays the stored edit numbers over them. The
 * list must have its markers before reading begins, since the sections refer to them by ID.
 */
#include "MarkerJSON.h"
#include <CV/Core/StoredPart.h>
#include <Marker/MarkerFileLink.h>
#include <Marker/ShiftInFile.h>
#include <Utils/MakeCopy.h>
#include <algorithm>
#include <string>

// A document names the markers in which list and film differ, with what the film has. For other films, it also names those
// that were made, edited or removed here, and tells up to which edit each film has got them.
namespace CV {

using Record = Marker::Record;
using RecordRef = Marker::RecordRef;

// Writer and reader share these names, and saved documents contain them. After a change of name,
// the part under the old one would no longer be found.
constexpr std::string_view kStateKey = "LastMetadataState";
constexpr std::string_view kUnwrittenMarkersKey = "UnwrittenMarkers";
constexpr std::string_view kUnwrittenMarkerKey = "UnwrittenMarker";
constexpr std::string_view kMarkerIDKey = "MarkerID";
constexpr std::string_view kMarkerInFileKey = "MarkerInFile";
constexpr std::string_view kFromOtherFileKey = "FromOtherFile";
constexpr std::string_view kEditedMarkersKey = "EditedMarkers";
constexpr std::string_view kEditedMarkerKey = "EditedMarker";
constexpr std::string_view kLastEditKey = "LastEdit";
constexpr std::string_view kEditedValuesKey = "EditedValues";
constexpr std::string_view kFirstMarkerKey = "FirstMarker";
// Holds one of two things: what the film has when the document is unsure, otherwise the last
// record of a removed marker, from which ReadMarker makes it again.
constexpr std::string_view kFormerMarkerKey = "FormerMarker";
constexpr std::string_view kFilmsKey = "Films";
constexpr std::string_view kFilmKey = "Film";
constexpr std::string_view kFilePathKey = "FilePath";

static StoredPart AddMarker(StoredPart& ioList, std::string_view inKey, const Markers::Entry& inEntry)
{
    StoredPart item = ioList.NextSection(inKey);
    std::string markerID = inEntry.GetMarker()->GetRecord().GetMarkerID();
    item.Value(kMarkerIDKey, markerID);
    return item;
}

// Null leaves out the key, and ReadRecord gives null for a missing key. So null survives the round
// trip; under MarkerInFile it means that the film lacks the marker.
static void WriteRecord(StoredPart& ioItem, std::string_view inKey, const RecordRef& inRecord)
{
    if (!inRecord) return;
    UTF16String text = MarkerToJSON(*inRecord);
    ioItem.Value(inKey, text);
}

static RecordRef ReadRecord(StoredPart& ioItem, std::string_view inKey)
{
    UTF16String text;
    return ioItem.Value(inKey, text) ? MarkerFromJSON(text) : nullptr;
}

void MarkerFileLink::Serialize(StoredPart& ioPart)
{
    // The state of the present film goes before what a document told, unless that film is of
    // another path.
    Guid state = mKnown.mTold ? mKnown.mTold->mState : Guid();
    if (mKnown.mFilm && !IsOfOtherPath()) state = mKnown.mFilm->GetState();
    ioPart.Value(kStateKey, state);
    if (ioPart.IsReading()) {
        const bool isTold = ioPart.OptionalSection(kUnwrittenMarkersKey) || ioPart.OptionalSection(kEditedMarkersKey);
        // With no state, no section and never a marker, the document says nothing of a film, and
        // mTold is not set.
        if (state == Guid() && !mMarkers.HasHadMarkers() && !isTold) return;
        mKnown.mTold = Told{state, /*mIsUnsure=*/true};
        return ReadMarkers(ioPart);
    }
    // Sections are written only if something is known of a film: from a document, from a reading
    // of its file, or because the list has left one. An unsure document counts only if there is a
    // state.
    const bool isTold = mKnown.mTold && (!mKnown.mTold->mIsUnsure || state != Guid());
    const bool isRead = mKnown.mFilm && mKnown.mFilm->GetFile();
    const bool hasLeft = mKnown.mArrival == kNever || !mKnown.mFormerFilms.empty();
    if (!mContent || !(isTold || isRead || hasLeft)) return;
    // If it is unsure, this section is left out, and its absence makes the next reader unsure
    // again. The edited markers then carry the film's records instead.
    if (!mKnown.mTold || !mKnown.mTold->mIsUnsure) WriteUnwrittenMarkers(ioPart);
    WriteEditedMarkers(ioPart);
}

// What the film has when the document is opened. By then it may have got what is being written now, or not. So an edit that
// was made since must differ from both.
RecordRef MarkerFileLink::GetInFilm(const Entry& inEntry) const
{
    if (IsOfOtherPath()) return nullptr;
    if (!mKnown.mFilm) return inEntry.mInFilm;
    const Guid markerID = mKnown.mFilm->GetIDs().GetFirst(inEntry.GetMarker()->GetGUID());
    MarkerVersion own = GetVersion(inEntry);
    // Stands in for the film's version when the film doesn't know the marker yet but a write of it
    // is under way.
    const MarkerVersion none{own.mRecord};
    const auto writing = mKnown.mFilm->GetWriting().find(markerID);
    const bool isWriting = writing != mKnown.mFilm->GetWriting().end();
    const MarkerVersion* const found = mKnown.mFilm->Find(markerID);
    if (!found && !isWriting) return nullptr;
    const MarkerVersion &known = found ? *found : none, &written = isWriting ? writing->second : known;
    own.mIsForeign = known.mIsForeign;
    // Picks the version whose value the film is said to have. Say it has the name A from edit 4,
    // and B from edit 6 is being written. If edit 8 sets A again, B is chosen; if edit 8 sets B, A
    // is chosen. Either way the list differs, so the edit is not lost, whichever packet the file
    // ends with. An edit no newer than 4 counts as arrived, and the list's own value stands.
    const auto choose = [&](EditNumber inOwn, EditNumber inWritten, EditNumber inKnown, bool inIsWritten) {
        if (inOwn > inWritten && !inIsWritten) return &written;
        return inOwn > inKnown ? &known : &own;
    };
    const bool isWritten = own.mIsThere == written.mIsThere;
    // The placing is settled first, by the same rule as the values. If the chosen version is not
    // in the file, the film has no record at all, whatever the values say.
    if (!choose(own.mPlacing, written.mPlacing, known.mPlacing, isWritten)->IsInFile()) return nullptr;
    // Each value has its own edit number, so the record may be a mixture: the name from the list,
    // the comment from what the film had before.
    const auto record = std::make_shared<Record>(*own.mRecord);
    for (std::size_t value = 0; value < kMarkerValueCount; ++value)
        CopyValue(value,
                  *choose(own.mEdits[value], written.mEdits[value], known.mEdits[value],
                          HaveSame(value, *own.mRecord, *written.mRecord))
                       ->mRecord,
                  *record);
    return FromFileTime(record);
}

void MarkerFileLink::WriteUnwrittenMarkers(StoredPart& ioPart) const
{
    StoredPart list;
    if (mMarkers.GetMarkerCount({}) > 0) list = ioPart.Section(kUnwrittenMarkersKey); // or they would be unsure
    for (const Entry* const entry : mMarkers.GetEntries()) {
        const RecordRef inFilm = GetInFilm(*entry);
        // Skips a marker that list and film have alike, and a removed one that the film lacks as
        // well. What remains is missing in the film, different there, or removed here and still in
        // the film.
        if (entry->IsInList() ? inFilm && *inFilm == entry->GetMarker()->GetRecord() : !inFilm) continue;
        // A list without markers got no section above, but a removed one may still need it.
        if (!list) list = ioPart.Section(kUnwrittenMarkersKey);
        StoredPart item = AddMarker(list, kUnwrittenMarkerKey, *entry);
        bool isForeign = !inFilm && IsForeign(GetVersion(*entry));
        if (isForeign) item.Value(kFromOtherFileKey, isForeign);
        WriteRecord(item, kMarkerInFileKey, inFilm);
    }
}

void MarkerFileLink::WriteEditedMarkers(StoredPart& ioPart) const
{
    const bool isUnsure = mKnown.mTold && mKnown.mTold->mIsUnsure;
    // Leaves out the numbers that stand for no edit made here. kOfOldDocument is tested apart, so
    // it is dropped whatever IsMadeHere says of it.
    const auto isUntold = [](const auto& inEdit) {
        return !IsMadeHere(inEdit.first) || inEdit.first == kOfOldDocument;
    };
    StoredPart list;
    for (const Entry* const entry : mMarkers.GetEntries()) {
        const MarkerRef& marker = entry->GetMarker();
        // One that was removed, pasted and removed again has several entries.
        if (std::ranges::max(mMarkers.FindEntries(marker->GetGUID()), {}, &Entry::GetRank) != entry) continue;
        std::map<EditNumber, UInt32, std::greater<>> edits{{entry->mPlacing, 0}}; // with the values that they gave
        // Bit n of the mask stands for value n: if edit 8 last set values 0 and 2, it gets 1 + 4 =
        // 5. A removed entry gives just its placing.
        for (std::size_t value = 0; entry->IsInList() && value < kMarkerValueCount; ++value)
            edits[marker->GetEdits()[value]] |= 1U << value;
        std::erase_if(edits, isUntold);
        if (!edits.empty() && !list) list = ioPart.Section(kEditedMarkersKey);
        for (auto& [number, editedValues] : edits) {
            EditNumber edit = number;
            // The map runs from the newest number down, so the last edit is the first item
            // written. ReadEditedMarker relies on this order.
            const bool isLast = edit == edits.begin()->first;
            // With a placing of 4 and a name set by edit 8, only 8 is written, and the reader
            // takes 8 for the placing as well.
            if (editedValues == 0 && !isLast) continue; // the last edit counts for the placing, too
            StoredPart item = AddMarker(list, kEditedMarkerKey, *entry);
            item.Value(kLastEditKey, edit);
            item.Value(kEditedValuesKey, editedValues);
            if (!isLast) continue;
            WriteRecord(item, kFirstMarkerKey, GetFirstRecord(*marker.Get()));
            if (isUnsure) WriteRecord(item, kFormerMarkerKey, GetInFilm(*entry));
            else if (!entry->IsInList()) WriteRecord(item, kFormerMarkerKey, marker->ShareRecord());
        }
    }
    // Without an edit made here there is nothing that a film could lack, so no films are named.
    if (list) WriteFilms(ioPart);
}

// Null if that is what it says now.
RecordRef MarkerFileLink::GetFirstRecord(const Marker& inMarker) const
{
    // What the document told is used only while there is no film.
    RecordRef first;
    if (mKnown.mFilm) first = FromFileTime(mKnown.mFilm->GetIDs().GetFirstRecord(inMarker.GetGUID()));
    else if (mKnown.mTold && mKnown.mTold->mFirstRecords.contains(inMarker.GetGUID()))
        first = mKnown.mTold->mFirstRecords.at(inMarker.GetGUID());
    return first && *first != inMarker.GetRecord() ? first : nullptr;
}

void MarkerFileLink::WriteFilms(StoredPart& ioPart) const
{
    std::map<UTF16String, EditNumber> films;
    // The present film goes in after these, so its number replaces that of a former film with the
    // same path.
    for (const auto& [path, film] : mKnown.mFormerFilms) films[path] = GetLastEdit(film);
    if (mKnown.mFilm) films[*mKnown.mFilePath] = GetLastEdit({mKnown.mFilm});
    StoredPart list = ioPart.Section(kFilmsKey);
    for (auto& [path, lastEdit] : films) {
        StoredPart film = list.NextSection(kFilmKey);
        UTF16String filePath = path;
        film.Value(kFilePathKey, filePath);
        film.Value(kLastEditKey, lastEdit);
    }
}

void MarkerFileLink::ReadMarkers(StoredPart& ioPart)
{
    // This number has to be drawn before an item is read, because ReadEditedMarker uses it as the
    // upper limit for stored edits.
    mKnown.mArrival = NumberEdit();
    StoredPart unwritten = ioPart.OptionalSection(kUnwrittenMarkersKey);
    // A section that is there, even an empty one, tells that the film's side was known when the
    // document was written. Without it, a list that has had markers is unsure.
    mKnown.mTold->mIsUnsure = !unwritten && mMarkers.HasHadMarkers();
    // Only differing markers were written, so one that is not named below rightly keeps its own
    // record as the film's.
    for (Entry* const entry : mMarkers.GetEntries()) {
        entry->mInFilm = entry->GetMarker()->ShareRecord();
        entry->mPlacing = unwritten ? kOfFilm : kOfOldDocument; // so that no film takes it away
        Markers::SetEdits(*entry, {entry->mPlacing});
    }
    while (StoredPart item = unwritten.NextSection(kUnwrittenMarkerKey)) {
        // A marker that was removed here but is still in the film is not in the list. It is then
        // made from the film's record and filed as removed.
        Entry& entry = ReadMarker(item, kMarkerInFileKey);
        entry.mInFilm = ReadRecord(item, kMarkerInFileKey);
        bool isForeign = false;
        item.Value(kFromOtherFileKey, isForeign);
        // It may be edited before the lists meet in the film, and clips of old documents have it under different IDs.
        if (!entry.mInFilm)
            mKnown.mTold->mFirstRecords.emplace(entry.GetMarker()->GetGUID(), entry.GetMarker()->ShareRecord());
        // A marker from another file that this film lacks has its edits cleared, so that it
        // doesn't pass for one edited here.
        if (isForeign && !entry.mInFilm) Markers::SetEdits(entry, {});
        else NumberDifferences(entry);
    }
    // Has to follow the unwritten markers, since that loop may clear the edits that are set here.
    StoredPart edited = ioPart.OptionalSection(kEditedMarkersKey);
    while (StoredPart item = edited.NextSection(kEditedMarkerKey)) ReadEditedMarker(item);
    StoredPart films = ioPart.OptionalSection(kFilmsKey);
    // The films of the document all come back as former ones, also the one that was present when
    // it was written.
    while (StoredPart film = films.NextSection(kFilmKey)) {
        UTF16String path;
        film.Value(kFilePathKey, path);
        film.Value(kLastEditKey, mKnown.mFormerFilms[path].mLastEdit);
    }
}

// One that is not in the list was removed.
Markers::Entry& MarkerFileLink::ReadMarker(StoredPart& ioItem, std::string_view inRecordKey)
{
    std::string markerID;
    ioItem.Value(kMarkerIDKey, markerID);
    // This record is made just to turn the text of the ID into its GUID.
    const std::vector<Entry*> own = mMarkers.FindEntries(Record(markerID).GetGUID());
    if (!own.empty()) return *own.front();
    // Without a stored record the marker is made from its ID alone, so that its removal is still
    // known.
    const RecordRef record = ReadRecord(ioItem, inRecordKey);
    return mMarkers.InsertRemoved(MakeObject<Marker>(record ? record : std::make_shared<Record>(markerID)));
}

// The last edit of a marker comes first.
void MarkerFileLink::ReadEditedMarker(StoredPart& ioItem)
{
    Entry& entry = ReadMarker(ioItem, kFormerMarkerKey);
    const MarkerRef marker = entry.GetMarker();
    EditNumber edit = 0;
    UInt32 editedValues = 0;
    ioItem.Value(kLastEditKey, edit);
    ioItem.Value(kEditedValuesKey, editedValues);
    // Clears the lowest bit, then limits the number to that of the arrival: 9 becomes 8, and with
    // an arrival of 6 it becomes 6.
    edit = std::min(edit & ~EditNumber{1}, mKnown.mArrival); // a clock may have been wrong
    // Once an item with edit 8 has set the placing, a later one with 4 fails this test and gives
    // only its values. So the records are read from the newest item alone.
    if (edit > entry.mPlacing) {
        // Replaces a first record that the unwritten markers may have put there, and gives it the
        // ID that the marker has in this list.
        if (const RecordRef first = ReadRecord(ioItem, kFirstMarkerKey))
            mKnown.mTold->mFirstRecords.insert_or_assign(marker->GetGUID(), WithID(first, marker->GetRecord()));
        // Null here means that the film lacks the marker.
        if (mKnown.mTold->mIsUnsure) entry.mInFilm = ReadRecord(ioItem, kFormerMarkerKey);
        entry.mPlacing = edit;
    }
    MarkerEdits edits = marker->GetEdits();
    // A mask of 5 gives this edit to values 0 and 2; the others keep the numbers that they had.
    for (std::size_t value = 0; value < kMarkerValueCount; ++value)
        if ((editedValues >> value & 1U) != 0) edits[value] = edit;
    Markers::SetEdits(entry, edits);
}

}
