#include <Marker/MarkerFile.h>
#include <Marker/MarkerInFile.h>
#include <algorithm>

namespace CV {

using enum FormerMarker::Kind;

void MarkerEdits::Learn(const MarkerEdits& inOther)
{
    mAny = std::max(mAny, inOther.mAny);
    mIsAddedHere |= inOther.mIsAddedHere;
    if (inOther.mPlacing <= mPlacing) return;
    mPlacing = inOther.mPlacing;
    mLastPlacing = inOther.mLastPlacing;
}

bool MarkerInFile::IsEdited(const qeltemporalxmp::MarkerRef& inOwn) const
{
    const auto& [kind, record] = mFormer;
    if (!inOwn) return kind == kKind_Known || kind == kKind_Unknown || (kind == kKind_Foreign && record);
    if (!record) return kind != kKind_Foreign;
    return (kind != kKind_Known && kind != kKind_Foreign) || *record != *inOwn;
}

void MarkerInFile::TakeFromFilm(const qeltemporalxmp::MarkerRef& inOwn, const qeltemporalxmp::MarkerRef& inNow)
{
    const qeltemporalxmp::MarkerRef former = mBrought, brought = MergeRecords(*inOwn, *former, *inNow);
    mBrought = MergeRecords({}, *brought, qeltemporalxmp::Marker(former->GetMarkerID()));
    if (*mBrought == *former) return;
    for (auto& [path, film] : mFormerFilms)
        if (film.mRecord) film.mRecord = MergeRecords(*former, *film.mRecord, *mBrought);
}

void MarkerInFile::NoteChange(const qeltemporalxmp::MarkerRef& inOwn)
{
    mEdits.mIsAddedHere |= !mBrought;
    // A value that is as it was at first may have been changed too, and back again.
    if (!mBrought) mBrought = inOwn;
    else if (mFormer.mRecord) TakeFromFilm(inOwn, mFormer.mRecord);
}

MarkerInFile MarkerInFile::GoToNextFilm(const qeltemporalxmp::MarkerRef& inOwn, bool inIsInList) const
{
    const auto& [kind, record] = mFormer;
    if (kind == kKind_Foreign && !record) return *this;
    MarkerInFile next = *this;
    if (inIsInList) {
        next.NoteChange(inOwn);
        next.mFormer = {next.mEdits.mIsAddedHere ? kKind_Unknown : kKind_Foreign, record ? record : inOwn};
        return next;
    }
    if (kind == kKind_None || !mEdits.HasRemoved()) next.mFormer = {kKind_None};
    else next.mFormer = {kKind_Unknown, mBrought ? mBrought : inOwn};
    return next;
}

}
