#include <Marker/MarkerIDs.h>
#include <algorithm>

namespace CV {

Guid MarkerIDs::GetFirst(const Guid& inMarkerID) const
{
    const auto found = mFirstIDs.find(inMarkerID);
    return found == mFirstIDs.end() ? inMarkerID : found->second;
}

std::vector<Guid> MarkerIDs::GetAll(const Guid& inFirstID) const
{
    std::vector<Guid> markerIDs{inFirstID};
    const auto others = mOtherIDs.find(inFirstID);
    if (others != mOtherIDs.end()) markerIDs.insert(markerIDs.end(), others->second.begin(), others->second.end());
    return markerIDs;
}

void MarkerIDs::Add(const Guid& inMarkerID, const Guid& inFirstID)
{
    if (IsKnown(inMarkerID)) return;
    if (inMarkerID != inFirstID) mOtherIDs[inFirstID].push_back(inMarkerID);
    mFirstIDs.emplace(inMarkerID, inFirstID);
}

void MarkerIDs::Recognize(const MarkerRecords::List& inRecords, const Predicate& inIsFree, const Predicate& inIsLikely,
                          bool inHaveTypes)
{
    std::map<MarkerWords, std::vector<Guid>> candidates; // the best one last
    for (const qeltemporalxmp::MarkerRef& record : inRecords) {
        if (IsKnown(record->GetGUID())) continue;
        MarkerWords words = GetSaid(record);
        if (!inHaveTypes) std::get<4>(words).clear();
        const auto [found, isNew] = candidates.try_emplace(words);
        std::vector<Guid>& firstIDs = found->second;
        for (auto said = mSaid.lower_bound(words); isNew && said != mSaid.end(); ++said) {
            MarkerWords others = said->first;
            if (!inHaveTypes) std::get<4>(others).clear();
            if (others != words) break;
            std::ranges::copy_if(said->second, std::back_inserter(firstIDs), inIsFree);
        }
        if (isNew) std::ranges::stable_partition(firstIDs, std::not_fn(inIsLikely));
        if (firstIDs.empty()) continue;
        Add(record->GetGUID(), firstIDs.back());
        firstIDs.pop_back();
    }
}

void MarkerIDs::Note(const Guid& inFirstID, const qeltemporalxmp::MarkerRef& inRecord)
{
    Add(inFirstID, inFirstID);
    mFirstRecords.emplace(inFirstID, inRecord);
    std::vector<Guid>& said = mSaid[GetSaid(inRecord)];
    std::erase(said, inFirstID);
    said.push_back(inFirstID);
}

void MarkerIDs::SetFirstRecord(const Guid& inFirstID, const qeltemporalxmp::MarkerRef& inRecord)
{
    mFirstRecords.insert_or_assign(inFirstID, inRecord);
    Note(inFirstID, inRecord);
}

qeltemporalxmp::MarkerRef MarkerIDs::GetFirstRecord(const Guid& inFirstID) const
{
    const auto found = mFirstRecords.find(inFirstID);
    return found == mFirstRecords.end() ? nullptr : found->second;
}

}
