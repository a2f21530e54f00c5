/*
 * Keeps what is known of the markers in a film's file and works out who changed what. Each version
 * has an edit number for each value and one for being there or not; a difference that no own write
 * explains gets a number from NumberOutsideAfter(), so that it ranks after the edit it replaced.
 * Readings, finished writes and failed writes each build their new versions aside and then hand
 * them to Replace(), which also appends the first IDs to the changes that lists follow. The state
 * tells whether the file must be read again.
 */
#include <Marker/FilmMarkers.h>
#include <Utils/WholeStep.h>
#include <utility>

namespace CV {

using Record = qeltemporalxmp::Marker;
using RecordRef = qeltemporalxmp::MarkerRef;

// The film has got these edits. What it has now holds over them.
static void HearEdits(const MarkerVersion& inGot, MarkerVersion& ioInFilm)
{
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        const EditNumber edit = inGot.mEdits[value];
        if (edit <= ioInFilm.mEdits[value]) continue;
        // Say the film stands at edit 3 and hears of edit 5. If the value is the same, it simply
        // is at 5; if not, something has replaced edit 5 since, and the film's value must rank
        // after it.
        ioInFilm.mEdits[value] = HaveSame(value, *inGot.mRecord, *ioInFilm.mRecord) ? edit : NumberOutsideAfter(edit);
    }
    if (inGot.mPlacing > ioInFilm.mPlacing)
        ioInFilm.mPlacing = inGot.mIsThere == ioInFilm.mIsThere ? inGot.mPlacing : NumberOutsideAfter(inGot.mPlacing);
}

const MarkerVersion* FilmMarkers::Find(const Guid& inMarkerID) const
{
    // Any ID leads to the first one, under which the map files. The pointer goes into the map, so
    // what it shows changes with the next Replace().
    const auto found = mMarkers.find(mIDs->GetFirst(inMarkerID));
    return found == mMarkers.end() ? nullptr : &found->second;
}

void FilmMarkers::OnChangeFromOutside()
{
    // The exchange also forgets the write, so OnWriteFailed() no longer takes it back. After a
    // mere reading the state can stay, because it was taken before this change.
    if (std::exchange(mLastWriteID, 0) != 0 || !mWriting.empty()) mState.reset();
}

// Nothing fails once there is room.
void FilmMarkers::Replace(const std::vector<Guid>& inFirstIDs, Versions inVersions)
{
    // Both lists grow here or not at all: this is the step that may run out of memory, and nothing
    // has changed yet.
    ReserveMore(mChanges, inFirstIDs.size());
    mChanges.insert(mChanges.end(), inFirstIDs.begin(), inFirstIDs.end());
    for (auto& [firstID, version] : inVersions)
        if (const auto known = mMarkers.find(firstID); known != mMarkers.end()) std::swap(known->second, version);
    // Known markers were swapped above, so only new ones move over, as whole nodes. The old
    // versions stay in inVersions and go with it.
    mMarkers.merge(inVersions);
}

void FilmMarkers::FinishReading(const MarkerFileReport& inReport)
{
    static const MarkerRecords kNone;
    const MarkerRecords& now = inReport.mMarkers ? inReport.mMarkers->mRecords : kNone;
    const auto isInFile = [&](const MarkerVersion& inKnown) { return bool(now.Find(inKnown.mRecord->GetGUID())); };
    // A first ID may be given to a record under a new ID only if no marker in the file still
    // answers to it.
    const auto isFree = [&](const Guid& inFirstID) {
        const MarkerVersion* const known = Find(inFirstID);
        return !known || !known->mIsThere || !isInFile(*known);
    };
    MarkerRecords::List records;
    for (const Guid& markerID : inReport.mMarkerIDs)
        if (const RecordRef record = now.Find(markerID)) records.push_back(record);
    // Must come before the loop below, whose GetFirst() relies on it to find a known marker that
    // has come back under a new ID.
    mIDs->Recognize(records, isFree, [&](const Guid& inFirstID) { return mMarkers.contains(inFirstID); });
    std::vector<Guid> firstIDs;
    Versions versions;
    for (const RecordRef& record : records) {
        const Guid& firstID = firstIDs.emplace_back(mIDs->GetFirst(record->GetGUID()));
        versions.emplace(firstID, GetVersion(Find(firstID), record));
        mIDs->Note(record);
    }
    const bool tellsLosses = inReport.mMarkers && inReport.mMarkers->mHasProperty;
    for (const auto& [firstID, known] : mMarkers) {
        if (!known.IsInFile() || isInFile(known) || versions.contains(firstID)) continue; // else it may have a new ID
        firstIDs.push_back(firstID);
        // Starts from the known version, so that the record and the edit numbers of its values
        // outlive the loss.
        MarkerVersion& lost = versions.emplace(firstID, known).first->second;
        lost.mIsThere = false;
        // A file that tells nothing of markers leaves them to the lists that have them, and the next edit gives them back.
        lost.mPlacing = tellsLosses ? NumberOutsideAfter(lost.mPlacing) : 0;
        lost.mIsForeign = !tellsLosses;
    }
    // Waits until all comparisons are done, since they need the versions from before this reading.
    Replace(firstIDs, std::move(versions));
    mFile = inReport.mMarkers;
    mState = inReport.mState;
    mLastTask = inReport.mTask;
    mLastWriteID = 0;
    // What was read now counts, so there is no write left to take back.
    mBeforeWrite.clear();
}

// A packet can't hold all texts, nor a time before the film begins. What reads as it did is still what it was.
MarkerVersion FilmMarkers::GetVersion(const MarkerVersion* inKnown, const RecordRef& inRecord)
{
    MarkerVersion version{inRecord, {}, /*mIsThere=*/true, kOfFilm};
    version.mEdits.fill(kOfFilm);
    if (!inKnown) return version;
    version.mEdits = inKnown->mEdits;
    // A marker that was gone and is here again was put back from outside.
    version.mPlacing = inKnown->mIsThere ? inKnown->mPlacing : NumberOutsideAfter(inKnown->mPlacing);
    const RecordRef said = qeltemporalxmp::AsInPacket(inKnown->mRecord);
    // CopyValue() below writes into the record, so the one from the report, which others share, is
    // copied first.
    if (said != inKnown->mRecord) version.mRecord = std::make_shared<Record>(*inRecord);
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        // Compares with what the packet could say, not with what was meant. Say a start of -2 can
        // only be written as 0: if the file says 0, the marker keeps -2 and its edit number; if it
        // says 3, that is an edit from outside.
        if (!HaveSame(value, *said, *inRecord)) version.mEdits[value] = NumberOutsideAfter(version.mEdits[value]);
        else if (said != inKnown->mRecord) CopyValue(value, *inKnown->mRecord, *version.mRecord);
    }
    return version;
}

void FilmMarkers::FinishWriting(const MarkerFileReport& inReport)
{
    std::vector<Guid> firstIDs;
    Versions versions, before;
    for (const auto& [firstID, written] : mWriting) {
        const MarkerVersion* const known = Find(firstID);
        firstIDs.push_back(firstID);
        MarkerVersion& now = versions.emplace(firstID, written).first->second;
        // The film may have got later edits than those in this write, and what was written now
        // stands over them.
        if (known) HearEdits(*known, now);
        // Kept for OnWriteFailed(). A marker that was new to the film goes back to a version with
        // nothing but its record.
        before.emplace(firstID, known ? *known : MarkerVersion{written.mRecord});
        mIDs->Note(written.mRecord);
    }
    Replace(firstIDs, std::move(versions));
    mBeforeWrite = std::move(before);
    mFile = inReport.mMarkers;
    if (mState) mState = inReport.mState; // else another program has changed the file meanwhile
    mLastTask = inReport.mTask;
    mLastWriteID = inReport.mWriteID;
}

void FilmMarkers::OnWriteFailed(UInt32 inWriteID)
{
    // Zero means that no write came last. An older write can't be taken back, as mBeforeWrite
    // belongs to the last one.
    if (inWriteID == 0 || inWriteID != mLastWriteID) return;
    std::vector<Guid> firstIDs;
    for (const auto& [firstID, version] : mBeforeWrite) firstIDs.push_back(firstID);
    Replace(firstIDs, std::exchange(mBeforeWrite, {}));
    // What a failed write has left in the file is unknown until it is read.
    mState.reset();
    mLastWriteID = 0;
}

void FilmMarkers::Hear(const Guid& inMarkerID, const MarkerVersion& inGot)
{
    const Guid firstID = mIDs->GetFirst(inMarkerID);
    const auto known = mMarkers.find(firstID);
    if (known != mMarkers.end()) return HearEdits(inGot, known->second);
    if (inGot.mEdits[kMarkerValue_ID] == 0) return; // it has never had it
    MarkerVersion lost = inGot;                     // since then
    // It was there when the clip last knew it and the film has no trace of it now, so the loss
    // ranks after that placing. One that was already gone keeps its number.
    if (std::exchange(lost.mIsThere, false)) lost.mPlacing = NumberOutsideAfter(lost.mPlacing);
    Replace({firstID}, {{firstID, lost}});
}

}
