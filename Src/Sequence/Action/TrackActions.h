#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Edit.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

// The flags and change notices of a track, and the edits of a track group.
namespace CV {

// clang-format off
CV_REQUIRED(RequiredVideoTrackGroup, VideoTrackGroup, inTrackGroup)
CV_REQUIRED(RequiredAudioTrackGroup, AudioTrackGroup, inAudioTrackGroup)
CV_REQUIRED(RequiredGroupToFill, AudioTrackGroup, inTrackGroup)
// clang-format on

/// Locking an audio track also disarms it for recording.
struct TrackSetLockedAction {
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

/// Changes nothing, and sends TrackChangedMessage and TrackInfoChangedMessage when it is done, undone and redone.
struct TrackChangedAction {
    RequiredTrack mTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Changes nothing, and sends TrackInfoChangedMessage when it is done, undone and redone.
struct TrackInfoChangedAction {
    RequiredTrack mTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Commits a TrackInfoChangedAction for each clip in the link of a selected one: it may be out of sync now.
struct TrackInfoChangedFromLinksAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Opens an empty range in one track: cuts at its start and moves on what follows.
struct TrackInsertAction {
    RequiredTrack mTrack;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The track gets the group's next track ID, and its in-use state.
struct TrackGroupAppendClipTrackAction {
    RequiredTrackGroup mTrackGroup;
    RequiredNewClipTrack mClipTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The track gets the group's next track ID, and its in-use state. The index may be the number of tracks.
struct TrackGroupInsertClipTrackAction {
    RequiredTrackGroup mTrackGroup;
    RequiredNewClipTrack mClipTrack;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The track leaves empty, without an ID and out of use, also when it is locked.
struct TrackGroupRemoveClipTrackAction {
    RequiredTrackGroup mTrackGroup;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Appends tracks until there is one for the index of each selected video item. There must be such an item.
struct VideoTrackGroupAutoAddTracksAction {
    RequiredVideoTrackGroup mTrackGroup;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Appends tracks until there is one for the index of each selected audio item. There must be such an item. A new track
/// has the channels of its first clip; mChannelType counts only under kApplicationType_MixesChannelTypes.
struct AudioTrackGroupAutoAddTracksAction {
    RequiredGroupToFill mTrackGroup;
    RequiredSelection mSelection;
    SInt32 mChannelType = ZB::kAudioChannelType_None;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Lifts the range from each track whose flag is set, unless it is locked.
struct TrackGroupLiftAction {
    RequiredTrackGroup mTrackGroup;
    RequiredRange mRange;
    std::vector<bool> mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Ripples each track that is sync-locked and not locked: from its head on, or without one what starts after the
/// position. A head at kTime_Max means that nothing on its track moves.
struct TrackGroupRippleAction {
    RequiredTrackGroup mTrackGroup;
    TrackItemInfoSet mHeads;
    RequiredPosition mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The ripple that audio track groups hand out. It does what TrackGroupRippleAction does.
struct AudioTrackGroupRippleAction {
    RequiredAudioTrackGroup mTrackGroup;
    TrackItemInfoSet mHeads;
    RequiredPosition mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Mix tracks have no items, and their automation stays where it is: this changes nothing.
struct AudioTrackGroupRippleMixTracksAction {
    RequiredAudioTrackGroup mTrackGroup;
    RequiredPosition mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef&) const {}
};

}
