#include <Marker/MarkerFile.h>
#include <Marker/MarkerMerge.h>
#include <map>
#include <tuple>
#include <utility>

namespace CV {

using Entry = Markers::Entry;

// An edit that the file has not got yet keeps the marker, unless a later one has taken it out.
static bool IsLost(const FormerMarker& inFormer, const ListedMarker& inOwn)
{
    return inFormer.mKind == FormerMarker::kKind_Known && (inOwn.mIsOlder || *inOwn.mRecord == *inFormer.mRecord);
}

// What the list knew to be there and has not was removed here.
static bool WasThere(const FormerMarker& inFormer)
{
    return inFormer.mRecord && inFormer.mKind != FormerMarker::kKind_Lost;
}

ListedMarker MergeVersions(const MarkerVersions& inVersions)
{
    const auto& [former, own, now] = inVersions;
    const bool isInList = own.mState == Entry::kState_InList, isSettled = isInList || WasThere(former);
    if (!own.mRecord) return isSettled || !now ? own : ListedMarker{now, Entry::kState_InList};
    // What was removed here comes back with the undo of that, whoever has removed it too.
    if (!now) return isInList && IsLost(former, own) ? ListedMarker{own.mRecord, Entry::kState_Lost} : own;
    if (isSettled && *own.mRecord == *now && own.mRecord->GetGUID() == now->GetGUID()) return own;
    // Without a former record, one of the two versions holds as a whole.
    const bool listHolds = isInList && !own.mIsOlder && former.mKind != FormerMarker::kKind_Foreign;
    const Marker::RecordRef& base = former.mRecord ? former.mRecord : listHolds ? now : own.mRecord;
    const Marker::RecordRef wanted = own.mIsOlder ? MergeRecords(*base, *now, *own.mRecord) : own.mRecord;
    const Marker::RecordRef merged = MergeRecords(*base, *wanted, *now);
    if (isSettled) return {merged, own.mState};
    return {merged, Entry::kState_InList};
}

// The first call answers what the file has had of a marker that it has no more, or null.
template <class GetFormer, class GetKey>
static void Pair(std::vector<MarkerVersions>& ioMarkers, const GetFormer& inGetFormer, const GetKey& inGetKey)
{
    std::multimap<decltype(inGetKey({})), MarkerVersions*> newcomers;
    for (MarkerVersions& marker : ioMarkers)
        if (marker.mNow && !WasThere(marker.mFormer) && !marker.mOwn.mRecord)
            newcomers.emplace(inGetKey(marker.mNow), &marker);
    for (MarkerVersions& marker : ioMarkers) {
        if (newcomers.empty()) return;
        const Marker::RecordRef former = marker.mNow ? nullptr : inGetFormer(marker);
        const auto found = former ? newcomers.find(inGetKey(former)) : newcomers.end();
        if (found == newcomers.end()) continue;
        marker.mNow = std::exchange(found->second->mNow, nullptr);
        newcomers.erase(found);
    }
}

void FollowMarkerIDs(std::vector<MarkerVersions>& ioMarkers,
                     const std::function<std::optional<Guid>(const Guid&)>& inFindFirstID)
{
    const auto getFormer = [](const MarkerVersions& inMarker) {
        return WasThere(inMarker.mFormer) ? inMarker.mFormer.mRecord : nullptr;
    };
    // The file may also have had a marker that was copied, or saved, before that.
    const auto getAny = [&](const MarkerVersions& inMarker) {
        return inMarker.mOwn.mRecord ? inMarker.mOwn.mRecord : getFormer(inMarker);
    };
    // Documents of earlier versions tell no IDs, so each clip that has such a marker gives it another one. A copy of the
    // last film may have it as it is now, or as it was at first.
    const auto getOwn = [](const MarkerVersions& inMarker) {
        const auto& [former, own, now] = inMarker;
        const bool isOfNextFilm = former.mKind == FormerMarker::kKind_Unknown ||
                                  (former.mKind == FormerMarker::kKind_Foreign && former.mRecord);
        return own.mState == Entry::kState_InList && isOfNextFilm ? own.mRecord : nullptr;
    };
    const auto getFirstID = [&](const Marker::RecordRef& inRecord) {
        return inFindFirstID(inRecord->GetGUID()).value_or(inRecord->GetGUID());
    };
    // One that a film has had is known by its ID, and another one may say the same.
    const auto unlessKnown = [&](const auto& inGet) {
        return [&](const MarkerVersions& inMarker) {
            const Marker::RecordRef record = inGet(inMarker);
            return record && !inFindFirstID(record->GetGUID()) ? record : nullptr;
        };
    };
    Pair(ioMarkers, getAny, getFirstID);
    Pair(ioMarkers, getFormer, getFirstID);
    Pair(ioMarkers, unlessKnown(getOwn), GetSaid);
    Pair(ioMarkers, unlessKnown(getFormer), GetSaid);
}

}
