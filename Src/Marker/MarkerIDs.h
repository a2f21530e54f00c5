#pragma once
#include <CV/Core/Types.h>
#include <Marker/MarkerFile.h>
#include <compare>
#include <functional>
#include <map>
#include <vector>

namespace CV {

/// Knows a marker by the first ID that it has had in any film. Some programs give all markers new ones at each save, and so
/// the copies of a film have them under different ones. It belongs to the main thread.
class MarkerIDs {
public:
    using Predicate = std::function<bool(const Guid& inFirstID)>;

    bool IsKnown(const Guid& inMarkerID) const { return mFirstIDs.contains(inMarkerID); }
    Guid GetFirst(const Guid& inMarkerID) const;
    std::vector<Guid> GetAll(const Guid& inFirstID) const;

    /// An ID that is known already stays what it is.
    void Add(const Guid& inMarkerID, const Guid& inFirstID);

    /// For the markers of one film or list. An unknown ID belongs to the free marker that has last said the same, preferably
    /// a likely one. Without one it stays unknown until it is noted. In the oldest documents all markers are comments,
    /// whatever they are in the film.
    void Recognize(const MarkerRecords::List& inRecords, const Predicate& inIsFree, const Predicate& inIsLikely,
                   bool inHaveTypes = true);

    /// What a marker says from now on. An unknown ID is that of a new one.
    void Note(const qeltemporalxmp::MarkerRef& inRecord);

    /// What it said at first. A copy of the film that was made then still has it so. Null if it is unknown.
    qeltemporalxmp::MarkerRef GetFirstRecord(const Guid& inMarkerID) const;
    void SetFirstRecord(const qeltemporalxmp::MarkerRef& inRecord);

private:
    /// What a marker says in a packet, by which it is known under another ID.
    struct Words {
        TickTime mStart, mDuration;
        UTF16String mName, mComment, mType;
        auto operator<=>(const Words&) const = default;
    };
    static Words GetWords(const qeltemporalxmp::MarkerRef& inRecord);

    std::map<Guid, Guid> mFirstIDs;
    std::map<Guid, std::vector<Guid>> mOtherIDs; // by the first one
    std::map<Guid, qeltemporalxmp::MarkerRef> mFirstRecords;
    std::map<Words, std::vector<Guid>> mSaid; // the first IDs of all that ever did, the last one last
};
}
