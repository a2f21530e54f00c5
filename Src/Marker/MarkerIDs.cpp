/*
 * Ties the ID that a marker has now to the first one it was known by. Recognize looks unknown IDs
 * up by what their records say in mSaid, which Note fills, and Add stores what it finds. For the
 * same records Recognize has to run before Note, which makes an unknown ID its own first one, so
 * that Recognize then skips it.
 */
#include <Marker/MarkerIDs.h>
#include <algorithm>

namespace CV {

using RecordRef = qeltemporalxmp::MarkerRef;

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
    // GetAll puts the first ID in front itself, so here it would be a duplicate.
    if (inMarkerID != inFirstID) mOtherIDs[inFirstID].push_back(inMarkerID);
    mFirstIDs.emplace(inMarkerID, inFirstID);
}

MarkerIDs::Words MarkerIDs::GetWords(const RecordRef& inRecord)
{
    const RecordRef said = qeltemporalxmp::AsInPacket(inRecord);
    return {said->GetStartTime(), said->GetDuration(), said->GetName(), said->GetComment(), said->GetType()};
}

void MarkerIDs::Recognize(const MarkerRecords::List& inRecords, const Predicate& inIsFree, const Predicate& inIsLikely,
                          bool inHaveTypes)
{
    const auto toCompare = [&](Words inWords) {
        if (!inHaveTypes) inWords.mType.clear();
        return inWords;
    };
    std::map<Words, std::vector<Guid>> candidates; // the best one last
    for (const RecordRef& record : inRecords) {
        if (IsKnown(record->GetGUID())) continue;
        const Words words = toCompare(GetWords(record));
        const auto [found, isNew] = candidates.try_emplace(words);
        std::vector<Guid>& firstIDs = found->second;
        if (isNew) {
            // mType is compared last and an empty one sorts first, so without types the search
            // still starts at the first match, and all matches are adjacent.
            for (auto said = mSaid.lower_bound(words); said != mSaid.end() && toCompare(said->first) == words; ++said)
                std::ranges::copy_if(said->second, std::back_inserter(firstIDs), inIsFree);
            // Records take from the back. Of A, B and C with B likely, the order becomes A, C, B,
            // and equal records get B, then C, then A.
            std::ranges::stable_partition(firstIDs, std::not_fn(inIsLikely));
        }
        if (firstIDs.empty()) continue;
        Add(record->GetGUID(), firstIDs.back());
        firstIDs.pop_back();
    }
}

void MarkerIDs::Note(const RecordRef& inRecord)
{
    const Guid firstID = GetFirst(inRecord->GetGUID());
    std::vector<Guid>& said = mSaid[GetWords(inRecord)];
    std::erase(said, firstID);
    said.push_back(firstID);
    // Leaves an earlier record in place, also the one that SetFirstRecord has just set.
    mFirstRecords.emplace(firstID, inRecord);
    Add(firstID, firstID); // last: what has found no memory is noted again
}

void MarkerIDs::SetFirstRecord(const RecordRef& inRecord)
{
    mFirstRecords.insert_or_assign(GetFirst(inRecord->GetGUID()), inRecord);
    Note(inRecord);
}

RecordRef MarkerIDs::GetFirstRecord(const Guid& inMarkerID) const
{
    const auto found = mFirstRecords.find(GetFirst(inMarkerID));
    return found == mFirstRecords.end() ? nullptr : found->second;
}

}
