#pragma once
#include <CV/Core/Types.h>
#include <Core/Action.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Audio/AudioTrackImpl.h>

// The edits of a mixer. Every change of a route is made of these, which is how the four rules at the head of
// AudioTrackGroup are kept. Each reads what it changes when it commits, not when it is made.
namespace CV {

/// Sends TrackChangedMessage, since the mode decides whether keyframes are heard.
struct SetAutomationModeAction {
    AudioTrackImplRef mTrack;
    SInt32 mAutomationMode;
    void Commit(const ITransactionRef& inTransaction) const;
};

using SetRecordChannelIndexAction =
    SetValueAction<&AudioTrackImpl::GetRecordChannelIndex, &AudioTrackImpl::SetRecordChannelIndex>;

/// A step: a track that is locked or outside its group holds no inputs. Undo arms it again if it was armed.
struct DisarmTrack {
    AudioClipTrackRef mTrack;
    bool mWasArmed = false;
    ZB::AudioChannelType mRecordChannelType = ZB::kAudioChannelType_None;
    void Do();
    void Undo();
};

/// Its step swaps the two matrices, so that it is taken back without memory.
struct SetMatrixAction {
    AudioTrackImplRef mTrack;
    ChannelMatrix mMatrix;
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
    void Do() { mTrack->SwapMatrix(mMatrix); }
    void Undo() { Do(); }
};

/// Gives the group and every track the count. Undo gives each panner back the count that it had itself.
struct SetNumAdaptiveChannelsAction {
    AudioTrackGroupRef mGroup;
    SInt32 mNumAdaptiveChannels;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The track leaves one mix track and feeds another one, with a new panner where the channels are others.
struct AudioTrackGroupAssignAudioTrackAction {
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    UInt32 mMixTrackID;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Removes the track's send of that index, if it has one, and makes a new one if mTargetID names a mix track.
struct AudioSendSelectAction {
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    SInt32 mSendIndex;
    UInt32 mTargetID;
    bool mPreFader;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// A track that has just come into the group feeds the master, and its sends their targets.
/// A send whose target is not in the group is removed; so are all sends of a track that comes from another group.
struct JoinMixAction {
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// A track that is about to leave the group feeds nothing any more, nor do its sends. They stay in its chain.
struct LeaveMixAction {
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The tracks that feed a mix track feed the master instead; the sends that feed it are removed.
struct RerouteFeedersAction {
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mMixTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Gives the track a new ID, puts it into the list and routes it to the master.
struct AudioTrackGroupInsertSubMixTrackAction {
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mTrack;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct AudioTrackGroupAppendSubMixTrackAction {
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Takes the track out of every route and out of the list. It has the ID 0 afterwards.
struct AudioTrackGroupRemoveSubMixTrackAction {
    AudioTrackGroupRef mGroup;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};

}
