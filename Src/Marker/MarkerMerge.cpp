#include <Marker/MarkerFile.h>
#include <Marker/MarkerMerge.h>
#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

namespace CV {

using Entry = Markers::Entry;
using enum FormerMarker::Kind;

// What the list knew to be there and has not was removed here.
static bool WasThere(const FormerMarker& inFormer) { return inFormer.mRecord && inFormer.mKind != kKind_Lost; }

static bool IsKnown(const FormerMarker& inFormer)
{
    return inFormer.mKind != kKind_Unknown && inFormer.mKind != kKind_Foreign;
}

static bool WasSame(const MarkerVersions& inVersions, std::size_t inValue, const Marker::RecordRef& inRecord)
{
    const FormerMarker& former = inVersions.mFormer;
    return IsKnown(former) && former.mRecord && inRecord && HaveSame(inValue, *former.mRecord, *inRecord);
}

// The number of the edit that has given the film its present value; 0: another program has.
static UInt32 GetEditOfNow(const MarkerVersions& inVersions, std::size_t inValue)
{
    const auto& [former, inFilm, own, now, savedEdit] = inVersions;
    return now && inFilm.mRecord && HaveSame(inValue, *inFilm.mRecord, *now) ? inFilm.mEdits[inValue] : 0;
}

// Whether the list has an edit of that value that the film has not got.
static bool HasNewValue(const MarkerVersions& inVersions, std::size_t inValue)
{
    const auto& [former, inFilm, own, now, savedEdit] = inVersions;
    if (!own.mRecord || own.mEdits[inValue] <= inFilm.mEdits[inValue]) return false;
    // One that was undone is none, unless it has come to the film by way of another one.
    if (WasSame(inVersions, inValue, own.mRecord)) {
        const UInt32 edit = GetEditOfNow(inVersions, inValue);
        return edit != 0 && edit <= own.mHeard[inValue];
    }
    // The film may have got all edits of the document since that was saved.
    return own.mEdits[inValue] > savedEdit || !IsKnown(former) || WasSame(inVersions, inValue, now);
}

UInt32 GetPlacingInFilm(const MarkerVersions& inVersions)
{
    const auto& [former, inFilm, own, now, savedEdit] = inVersions;
    const bool agreed = former.mKind == (own.mState == Entry::kState_InList ? kKind_Known : kKind_Lost);
    return agreed ? std::max(inFilm.mPlacing, savedEdit) : inFilm.mPlacing;
}

static ListedMarker MergeAbsent(const MarkerVersions& inVersions)
{
    const auto& [former, inFilm, own, now, savedEdit] = inVersions;
    ListedMarker merged = own;
    if (own.mState != Entry::kState_InList) return merged;
    const bool wasRemovedHere = inFilm.mPlacing != 0 && !inFilm.mIsThere;
    bool isLost = wasRemovedHere ? own.mPlacing <= GetPlacingInFilm(inVersions) : former.mKind == kKind_Known;
    // An edit that the film has not got yet keeps a marker that another program has deleted.
    for (std::size_t value = 0; !wasRemovedHere && value < kMarkerValueCount; ++value)
        isLost = isLost && !HasNewValue(inVersions, value);
    if (isLost) {
        merged.mState = Entry::kState_Lost;
        merged.mPlacing = wasRemovedHere ? inFilm.mPlacing : 0;
        return merged;
    }
    // The film may have got later values with the removal. What the list has heard of may have changed outside since.
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        if (inFilm.mEdits[value] <= std::max(own.mEdits[value], own.mHeard[value])) continue;
        if (merged.mRecord == own.mRecord) merged.mRecord = std::make_shared<Marker::Record>(*own.mRecord);
        CopyValue(value, *inFilm.mRecord, *merged.mRecord);
        merged.mEdits[value] = inFilm.mEdits[value];
    }
    return merged;
}

ListedMarker MergeVersions(const MarkerVersions& inVersions)
{
    const auto& [former, inFilm, own, now, savedEdit] = inVersions;
    if (!now) return MergeAbsent(inVersions);
    ListedMarker merged = own;
    merged.mRecord = now;
    for (std::size_t value = 0; value < kMarkerValueCount; ++value) {
        const UInt32 edit = GetEditOfNow(inVersions, value);
        const bool isSame = own.mRecord && HaveSame(value, *own.mRecord, *now);
        if (!isSame && HasNewValue(inVersions, value)) {
            if (merged.mRecord == now) merged.mRecord = std::make_shared<Marker::Record>(*now);
            CopyValue(value, *own.mRecord, *merged.mRecord);
        } else if (!isSame || (edit != 0 && own.mEdits[value] > own.mHeard[value])) merged.mEdits[value] = edit;
        else merged.mEdits[value] = std::max(own.mEdits[value], edit);
        if (HaveSame(value, *merged.mRecord, *now)) merged.mHeard[value] = merged.mEdits[value];
    }
    const UInt32 placing = inFilm.mIsThere ? inFilm.mPlacing : 0;
    if (own.mState == Entry::kState_InList) merged.mPlacing = std::max(own.mPlacing, placing);
    else if (own.mPlacing <= GetPlacingInFilm(inVersions)) {
        merged.mState = Entry::kState_InList;
        merged.mPlacing = placing;
    }
    return merged;
}

static bool IsNewcomer(const MarkerVersions& inMarker)
{
    return inMarker.mNow && !WasThere(inMarker.mFormer) && !inMarker.mOwn.mRecord;
}

// One that was added here since is another marker, though it may say the same.
static bool IsNewcomerFromOutside(const MarkerVersions& inMarker)
{
    return IsNewcomer(inMarker) && inMarker.mInFilm.mEdits[kMarkerValue_ID] <= inMarker.mSavedEdit;
}

// GetFormer answers what the file has had of a marker that it has no more, or null.
template <class GetFormer, class GetKey>
static void Pair(std::vector<MarkerVersions>& ioMarkers, bool (&inIsNewcomer)(const MarkerVersions&),
                 const GetFormer& inGetFormer, const GetKey& inGetKey)
{
    std::multimap<decltype(inGetKey({})), MarkerVersions*> newcomers;
    for (MarkerVersions& marker : ioMarkers)
        if (inIsNewcomer(marker)) newcomers.emplace(inGetKey(marker.mNow), &marker);
    for (MarkerVersions& marker : ioMarkers) {
        if (newcomers.empty()) return;
        const Marker::RecordRef former = marker.mNow ? nullptr : inGetFormer(marker);
        const auto found = former ? newcomers.find(inGetKey(former)) : newcomers.end();
        if (found == newcomers.end()) continue;
        marker.mNow = std::exchange(found->second->mNow, nullptr);
        newcomers.erase(found);
    }
}

void FollowMarkerIDs(std::vector<MarkerVersions>& ioMarkers, const std::function<Guid(const Guid&)>& inGetFirstID)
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
    const auto isOfNextFilm = [](const MarkerVersions& inMarker) {
        const auto& [kind, record] = inMarker.mFormer;
        return inMarker.mOwn.mState == Entry::kState_InList &&
               (kind == kKind_Unknown || (kind == kKind_Foreign && record));
    };
    const auto getOwn = [&](const MarkerVersions& inMarker) {
        return isOfNextFilm(inMarker) ? inMarker.mOwn.mRecord : nullptr;
    };
    const auto getUnedited = [&](const MarkerVersions& inMarker) {
        // It may have been edited before it was removed.
        const bool isRemoval = inMarker.mOwn.mState != Entry::kState_InList && inMarker.mFormer.mKind == kKind_Unknown;
        return isRemoval || isOfNextFilm(inMarker) ? inMarker.mOwn.mUnedited : nullptr;
    };
    const auto getFirstID = [&](const Marker::RecordRef& inRecord) { return inGetFirstID(inRecord->GetGUID()); };
    // One of which this film has got an edit is known by its ID, and another one may say the same.
    const auto unlessKnown = [&](const auto& inGet) {
        return [&](const MarkerVersions& inMarker) { return inMarker.mInFilm.mRecord ? nullptr : inGet(inMarker); };
    };
    Pair(ioMarkers, IsNewcomer, getAny, getFirstID);
    Pair(ioMarkers, IsNewcomer, getFormer, getFirstID);
    Pair(ioMarkers, IsNewcomerFromOutside, unlessKnown(getOwn), GetSaid);
    Pair(ioMarkers, IsNewcomerFromOutside, unlessKnown(getFormer), GetSaid);
    Pair(ioMarkers, IsNewcomerFromOutside, getUnedited, GetSaid);
    // In the oldest documents all markers are comments, whatever they are in the film. One that was added here is one.
    const auto getSaidButType = [](const Marker::RecordRef& inRecord) {
        const auto [start, duration, name, comment, type] = GetSaid(inRecord);
        return std::tuple(start, duration, name, comment);
    };
    const auto getOfDocument = [&](const MarkerVersions& inMarker) {
        return inMarker.mOwn.mEdits[kMarkerValue_ID] == 0 ? getOwn(inMarker) : nullptr;
    };
    Pair(ioMarkers, IsNewcomerFromOutside, unlessKnown(getOfDocument), getSaidButType);
}

}
