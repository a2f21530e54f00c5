#pragma once
#include <CV/Core/Types.h>
#include <Core/Action.h>
#include <Sequence/AudioMixTrack.h>
#include <Sequence/AudioTrackGroup.h>
#include <Sequence/AudioTrackImpl.h>

namespace CV {
class AudioMixTrack;
using AudioMixTrackRef = InterfaceRef<AudioMixTrack>;
class AudioTrackGroup;
using AudioTrackGroupRef = InterfaceRef<AudioTrackGroup>;
class AudioTrackImpl;
using AudioTrackImplRef = InterfaceRef<AudioTrackImpl>;
}
namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
using SetAutomationModeAction = SetValueAction<&AudioTrackImpl::GetAutomationMode, &AudioTrackImpl::SetAutomationMode>;
using SetRecordChannelIndexAction =
    SetValueAction<&AudioTrackImpl::GetRecordChannelIndex, &AudioTrackImpl::SetRecordChannelIndex>;
using SetMatrixAction =
    SetValueAction<&AudioTrackImpl::GetMatrix, &AudioTrackImpl::SetMatrix>; // these two for clip tracks
using SetNumAdaptiveChannelsAction =
    SetValueAction<&AudioTrackGroup::GetNumAdaptiveChannels, &AudioTrackGroup::SetNumAdaptiveChannels>;

struct AddGeneratorAction { // the two halves of every route
    AudioMixTrackRef mMixTrack;
    UlvoUnknownRef mGenerator;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct RemoveGeneratorAction {
    AudioMixTrackRef mMixTrack;
    UlvoUnknownRef mGenerator;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct
    AudioTrackGroupAssignAudioTrackAction { // the track leaves one mix track and feeds another one, with the panner that this takes
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    UInt32 mMixTrackID;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct JoinMixAction { // a track that has come into the group feeds the master, its sends their targets
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct LeaveMixAction { // a track that leaves the group feeds nothing, nor do its sends
    AudioTrackGroupRef mGroup;
    AudioTrackImplRef mTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct RerouteFeedersAction { // what feeds a mix track that is about to go feeds the master; its sends go
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mMixTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct AudioTrackGroupInsertSubMixTrackAction {
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mTrack;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct AudioTrackGroupAppendSubMixTrackAction {
    AudioTrackGroupRef mGroup;
    AudioMixTrackRef mTrack;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AudioTrackGroupInsertSubMixTrackAction{mGroup, mTrack, mGroup->GetSubMixTrackCount()}.Commit(inTransaction);
    }
};
struct AudioTrackGroupRemoveSubMixTrackAction {
    AudioTrackGroupRef mGroup;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};
}
