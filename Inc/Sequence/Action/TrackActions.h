/*
 * Changes single tracks and track groups, and sends the messages that tell others about it. These
 * steps work one level below those for a sequence: they are given the track or group directly, so
 * no media type is needed to find it. Those for a group name their tracks by index, by flags or
 * through a selection. As with the other actions, members are filled in order and Commit gets the
 * transaction.
 */
#pragma once
#include <CV/Core/Types.h>
#include <Sequence/AudioTrackGroup.h>
#include <Sequence/Edit.h>
#include <Sequence/TrackItemInfo.h>
#include <Sequence/VideoTrackGroup.h>
#include <vector>

namespace CV {
struct TrackSetLockedAction { // an audio track is no longer armed for recording either
    RequiredTrack mTrack;
    bool mLocked;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackSetSyncLockedAction {
    RequiredTrack mTrack;
    bool mSyncLocked;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackSetMutedAction {
    RequiredTrack mTrack;
    bool mMuted;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct TrackChangedAction { // TrackChangedMessage, then TrackInfoChangedMessage
    RequiredTrack mTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackInfoChangedAction { // TrackInfoChangedMessage alone
    RequiredTrack mTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
// Takes the sequence and not a track, since linked clips may lie on several tracks.
struct TrackInfoChangedFromLinksAction { // the same message for every clip that is linked to a selected one
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackInsertAction { // an empty range in one track
    RequiredTrack mTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

// RequiredAudioTrackGroup and RequiredGroupToFill wrap the same class and differ in the argument
// name they are given.
CV_REQUIRED(RequiredVideoTrackGroup, VideoTrackGroup, inTrackGroup)
CV_REQUIRED(RequiredAudioTrackGroup, AudioTrackGroup, inAudioTrackGroup)
CV_REQUIRED(RequiredGroupToFill, AudioTrackGroup, inTrackGroup)
struct TrackGroupAppendClipTrackAction {
    RequiredTrackGroup mTrackGroup;
    RequiredNewClipTrack mClipTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackGroupInsertClipTrackAction {
    RequiredTrackGroup mTrackGroup;
    RequiredNewClipTrack mClipTrack;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackGroupRemoveClipTrackAction {
    RequiredTrackGroup mTrackGroup;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};
// If the group has tracks 0 and 1 and the items are on 1, 2 and 3, two tracks are added. Several
// items on track 2 still need only one.
struct VideoTrackGroupAutoAddTracksAction { // one for each index that items have and the group lacks
    RequiredVideoTrackGroup mTrackGroup;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct AudioTrackGroupAutoAddTracksAction {
    RequiredGroupToFill mTrackGroup;
    RequiredSelection mSelection;
    // Stays -1 when the caller's list ends after the selection, which suits the
    // CreateAutoAddTracksAction that is given no channel type.
    SInt32 mChannelType = -1;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackGroupLiftAction {
    RequiredTrackGroup mTrackGroup;
    RequiredRange mRange;
    // A flag's place is the index of its track: {true, false, true} picks tracks 0 and 2.
    std::vector<bool> mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct TrackGroupRippleAction {
    RequiredTrackGroup mTrackGroup;
    TrackItemInfoSet mHeads;
    RequiredPosition mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct AudioTrackGroupRippleAction { // what audio groups build instead; it does the same
    RequiredAudioTrackGroup mTrackGroup;
    TrackItemInfoSet mHeads;
    RequiredPosition mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct AudioTrackGroupRippleMixTracksAction { // mix tracks stay
    RequiredAudioTrackGroup mTrackGroup;
    RequiredPosition mPosition;
    TickTime mOffset;
    // Does nothing, whatever the offset is, so an undo has nothing to restore. The members are
    // still needed to build the step like the other ripples.
    void Commit(const ITransactionRef&) const {}
};
}
