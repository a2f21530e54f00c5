#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CVObject.h>
#include <Core/Action.h>
#include <Sequence/ClipTrack.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track.h>
#include <Sequence/TrackGroup.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <Sequence/TrackItemInfo.h>
#include <Sequence/TransitionTrackItem.h>
#include <algorithm>
#include <functional>
#include <qelcore/Debug.h>
#include <qelmediatypes/TickTime.h>
#include <vector>

namespace CV {
class Sequence;
using SequenceRef = InterfaceRef<Sequence>;
class TrackItemSelection;
using TrackItemSelectionRef = InterfaceRef<TrackItemSelection>;
class Track;
using TrackRef = InterfaceRef<Track>;
}
// The parameters of a record check themselves as they come, in the order of its members: so a record is its members and Commit. An interface is asked for
// Class. inName is what reports call the parameter; more contracts may follow
#define CV_REQUIRED(Name, Class, inName, ...)                                                                          \
    struct Name : InterfaceRef<Class> {                                                                                \
        template <class R> Name(const R& inGiven) : InterfaceRef<Class>(inGiven)                                       \
        {                                                                                                              \
            const InterfaceRef<Class>& inName = *this;                                                                 \
            QELCORE_REQUIRE(inName != NULL);                                                                           \
            __VA_ARGS__                                                                                                \
        }                                                                                                              \
    };

// A record that sets one value, with its contracts. Then: getter, setter and, where the setter only stores, what announces the change
#define CV_SET_ACTION(Name, inObject, inValue, Condition, ...)                                                         \
    struct Name : SetValueAction<__VA_ARGS__> {                                                                        \
        Name(const InterfaceRef<Object>& inObject, const Value& inValue) : SetValueAction(inObject, inValue)           \
        {                                                                                                              \
            QELCORE_REQUIRE(inObject != NULL);                                                                         \
            QELCORE_REQUIRE(Condition);                                                                                \
        }                                                                                                              \
    };

// A record that calls an operation, and the opposite one to undo it
#define CV_CALL_ACTION(Name, inObject, inArgument, ...)                                                                \
    struct Name : CallAction<__VA_ARGS__> {                                                                            \
        Name(const InterfaceRef<Object>& inObject, const Argument& inArgument) : CallAction(inObject, inArgument)      \
        {                                                                                                              \
            QELCORE_REQUIRE(inObject != NULL);                                                                         \
            QELCORE_REQUIRE(inArgument != NULL);                                                                       \
        }                                                                                                              \
    };

namespace CV {
CV_REQUIRED(RequiredSequence, Sequence, inSequence)
CV_REQUIRED(RequiredSelection, TrackItemSelection, inSelection)
CV_REQUIRED(RequiredGroup, TrackItemGroup, inGroup)
CV_REQUIRED(RequiredTrackGroup, TrackGroup, inTrackGroup)
CV_REQUIRED(RequiredTrack, Track, inTrack)
CV_REQUIRED(RequiredClipTrack, ClipTrack, inClipTrack)
CV_REQUIRED(RequiredNewClipTrack, ClipTrack, inClipTrack,
            QELCORE_REQUIRE(inClipTrack->GetMediaType() == kMediaType_Video ||
                            inClipTrack->GetMediaType() == kMediaType_Audio);)
CV_REQUIRED(RequiredTransition, TransitionTrackItem, inTransition)
struct RequiredPosition : TickTime {
    RequiredPosition(const TickTime& inPosition) : TickTime(inPosition)
    {
        QELCORE_REQUIRE(inPosition >= qelmediatypes::kTime_Zero);
    }
};
struct RequiredRange {
    TickTime mStart, mEnd;
    RequiredRange(const TickTime& inStart, const TickTime& inEnd) : mStart(inStart), mEnd(inEnd)
    {
        QELCORE_REQUIRE(inStart >= qelmediatypes::kTime_Zero);
        QELCORE_REQUIRE(inEnd > inStart);
    }
};
struct RequiredMediaType : Guid {
    RequiredMediaType(const Guid& inMediaType) : Guid(inMediaType)
    {
        QELCORE_REQUIRE(inMediaType == kMediaType_Video || inMediaType == kMediaType_Audio);
    }
};
struct RequiredSide {
    SequenceTrimType mSide;
    RequiredSide(SequenceTrimType inSideToTrim) : mSide(inSideToTrim)
    {
        QELCORE_REQUIRE(inSideToTrim == kSequenceTrimType_Head || inSideToTrim == kSequenceTrimType_Tail);
    }
    operator SequenceTrimType() const { return mSide; }
};

// Around the changes of every edit. Done, undone or redone, links and groups are in order afterwards and hold only what is on a track. The same for the
// current selection, but by the outermost edit alone: a move works on that very selection while its items are off their tracks
using EditWork = std::function<void()>;
void CommitEdit(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const EditWork& inWork);

// inTracks ripple along during inWork
struct TrackIndexes {
    std::vector<UInt32> mVideo, mAudio;
    bool IsEmpty() const { return mVideo.empty() && mAudio.empty(); }
};
void CommitSyncLocked(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const TrackIndexes& inTracks,
                      const EditWork& inWork);
TrackIndexes FindTracksToSyncLock(const Sequence& inSequence,
                                  const TrackFlagList& inTracks); // those that are neither locked nor sync-locked
TrackIndexes FindTracksToSyncLock(const Sequence& inSequence,
                                  const TrackItemGroup& inItems); // the same among the tracks that hold its clips

// Every track without a clip of inItems is locked during inWork. That never enters the history, and ends also when inWork throws
void CommitWithOthersLocked(const SequenceRef& inSequence, const TrackItemSelectionRef& inItems,
                            const EditWork& inWork);

// What follows an emptied range moves up to its start, as far as every track lets it; inTracks ripple along. Answers the offset, at most zero
TickTime CloseGap(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const RequiredRange& inRange,
                  const TrackIndexes& inTracks);

RequiredRange GetFrames(const Sequence& inSequence, const Guid& inMediaType,
                        const RequiredRange& inRange); // video: all frames that the range touches; else the range

class ChangedRange { // the stretch of one track that changes: where its items lie before, and where after
public:
    void Add(const TrackItem& inItem) { Add(inItem.GetStart(), inItem.GetEnd()); }
    void Add(const TickTime& inStart, const TickTime& inEnd)
    {
        mStart = std::min(mStart, inStart);
        mEnd = std::max(mEnd, inEnd);
    }
    void Commit(const ITransactionRef& inTransaction,
                const TrackRef& inTrack) const; // one TrackChangedAction; none for nothing
private:
    TickTime mStart = qelmediatypes::kTime_Max, mEnd;
};

struct Regrouping { // pieces that a cut leaves linked, or grouped, to each other: listed before it, tied after it
    TrackItemInfoTable mLinks, mGroups;
    static Regrouping ForLift(const Sequence& inSequence, const TickTime& inStart, const TickTime& inEnd,
                              const TrackFlagList& inTracks); // razor: start is end
    void Commit(const SequenceRef& inSequence, const ITransactionRef& inTransaction) const;
};
}
