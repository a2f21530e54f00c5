#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <Core/Action.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/Track.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TrackItem.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <functional>
#include <qelcore/Debug.h>
#include <qelmediatypes/TickTime.h>
#include <vector>

// How edits are written.
//
// An edit is a record: its parameters, and a Commit that adds steps and smaller edits to a transaction. Each is done as
// it is added, so each sees what the ones before it did; undo takes them back in reverse. Inside a commit a record is
// made and committed in one breath:
//
//     ClipTrackLiftAction{track, {start, end}}.Commit(inTransaction);
//
// The parameters check their own contracts as they are made: that is what the types named Required… are for. An edit
// that changes the tracks of a sequence does so inside CommitEdit.
//
// Video lies on whole frames, and sound may lie between them. So a time is rounded by what it is:
//
//     a cut                           AlignCut: the nearest frame
//     a range that is emptied         GetFrames: all frames that it touches
//     the offset of a ripple          AlignRippleOffset: forward up to a whole frame, backward down to one
//     an offset that a host asks for  LegalOffset, in the query; the action takes the answer as it is
//     new items                       EdgeAligner: the edges go onto frames, and each moment plays what it did
//
// An edit need not announce what it does to items: their track does, over the places that they leave and take. It adds
// a notice of what no item tells:
//
//     TrackChangedAction               more than the places of the items: a whole lifted range, or all behind a ripple
//     TrackInfoChangedAction           clips that stay may be out of sync now; TrackInfoChangedFromLinksAction finds
//                                      the partners of those that an edit changes
//     SequenceChangedAction            a setting of the sequence, or a range of all its tracks

/// Declares a parameter type: a reference to Class that must not be empty. It takes a reference to any interface of
/// the object. inName is what reports call the parameter; further contracts about it may follow.
#define CV_REQUIRED(Name, Class, inName, ...)                                                                          \
    struct Name : InterfaceRef<Class> {                                                                                \
        template <class R> Name(const R& inGiven) : InterfaceRef<Class>(inGiven)                                       \
        {                                                                                                              \
            const InterfaceRef<Class>& inName = *this;                                                                 \
            QELCORE_REQUIRE(inName != NULL);                                                                           \
            __VA_ARGS__                                                                                                \
        }                                                                                                              \
    };

/// Declares a record that sets one value of an object, which must meet Condition. The remaining arguments are the
/// getter, the setter and, if the setter only stores, the operation that announces the change.
#define CV_SET_ACTION(Name, inObject, inValue, Condition, ...)                                                         \
    struct Name : SetValueAction<__VA_ARGS__> {                                                                        \
        Name(const InterfaceRef<Object>& inObject, const Value& inValue) : SetValueAction(inObject, inValue)           \
        {                                                                                                              \
            QELCORE_REQUIRE(inObject != NULL);                                                                         \
            QELCORE_REQUIRE(Condition);                                                                                \
        }                                                                                                              \
    };

namespace CV {

using SequenceRef = InterfaceRef<Sequence>;

// clang-format off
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
// clang-format on

struct RequiredPosition : TickTime {
    RequiredPosition(const TickTime& inPosition) : TickTime(inPosition)
    {
        QELCORE_REQUIRE(inPosition >= qelmediatypes::kTime_Zero);
    }
};

struct TimeRange {
    TickTime mStart, mEnd;
};

struct RequiredRange : TimeRange {
    RequiredRange(const TimeRange& inRange) : RequiredRange(inRange.mStart, inRange.mEnd) {}
    RequiredRange(const TickTime& inStart, const TickTime& inEnd) : TimeRange{inStart, inEnd}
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
    RequiredSide(SequenceTrimType inSideToTrim) : mSide(inSideToTrim)
    {
        QELCORE_REQUIRE(inSideToTrim == kSequenceTrimType_Head || inSideToTrim == kSequenceTrimType_Tail);
    }
    operator SequenceTrimType() const { return mSide; }
    SequenceTrimType mSide;
};

using EditWork = std::function<void()>;

/// Runs inWork, which changes the tracks of the sequence. Once the outermost edit of the sequence ends, its links and
/// groups hold only what is on a track, and so does its current selection, also after undo and redo. Until then a clip
/// that is off its track keeps its link and its group: a move puts it back. The outermost edit is refused if it leaves
/// more items over each other or without length than there were before.
void CommitEdit(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const EditWork& inWork);
/// For a track that joins the sequence inside CommitEdit: how its items lie is no fault of the edit.
void AcceptPlacesOn(const ClipTrack& inTrack, const Sequence& inSequence);

/// Some clip tracks of a sequence.
struct TrackIndexes {
    bool IsEmpty() const { return mVideo.empty() && mAudio.empty(); }
    std::vector<UInt32> mVideo, mAudio;
};

/// Sync-locks the tracks, which are not so yet, for the time of inWork, so that they ripple along.
void CommitSyncLocked(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const TrackIndexes& inTracks,
                      const EditWork& inWork);
/// Those of the flagged tracks that are neither locked nor sync-locked.
TrackIndexes FindTracksToSyncLock(const Sequence& inSequence, const TrackFlagList& inTracks);
/// Those of the tracks with a clip of inItems that are neither locked nor sync-locked.
TrackIndexes FindTracksToSyncLock(const Sequence& inSequence, const ITrackItemGroupRef& inItems);

/// Locks every track without an item of inItems for the time of inWork, also if that throws. Undo never meets the
/// locks.
void CommitWithOthersLocked(const SequenceRef& inSequence, const TrackItemSelectionRef& inItems,
                            const EditWork& inWork);

/// Moves what follows an emptied range up to its start, as far as every track lets it. inTracks ripple along.
/// Returns the offset, which is at most zero.
TickTime CloseGap(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const RequiredRange& inRange,
                  const TrackIndexes& inTracks);

/// For video, the whole frames that the range touches; for audio, the range itself.
TimeRange GetFrames(const Sequence& inSequence, const Guid& inMediaType, const TimeRange& inRange);

/// The pieces that a cut will leave linked, or grouped, to each other. List them before the cut and commit after it.
struct Regrouping {
    /// For a razor, inStart and inEnd are the same.
    static Regrouping ForLift(const Sequence& inSequence, const TickTime& inStart, const TickTime& inEnd,
                              const TrackFlagList& inTracks);
    void Commit(const SequenceRef& inSequence, const ITransactionRef& inTransaction) const;

    TrackItemInfoTable mLinks, mGroups;
};

}
