/*
 * Registers a pooler for each message type listed, at start-up, through one variadic helper. The
 * Registrations object of the library calls it when it is made and clears the pooler database when
 * it is destroyed, so a start after a stop has to come through here again. The split into several
 * calls only groups the types by area.
 */
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Content/IContent.h>
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/INode.h>
#include <CV/Marker/IDVDMarkers.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <Component/ComponentMessagePoolers.h>
#include <Content/ProxyPool.h>
#include <Core/MessagePoolers.h>
#include <DVD/DVDLayoutTreeChangedMessagePooler.h>
#include <Project/ProjectMessagePoolers.h>
#include <Sequence/SequenceMessagePoolers.h>

namespace CV {

// The fold over the comma operator makes one call per type, from left to right: for <A, B> it
// registers A::Pooler, then B::Pooler. A type without a nested Pooler does not compile, so the
// header that defines a newly listed message has to be included above.
template <class... Messages> static void RegisterPoolersOf()
{
    (RegisterMessagePooler<typename Messages::Pooler>(), ...);
}

// Every message type of which one node may send several in an action.
void RegisterMessagePoolers()
{
    RegisterPoolersOf<ComponentChangedMessage, ComponentParamChangedMessage, ComponentChainChangedMessage,
                      ComponentChainStructureChangedMessage>();
    RegisterPoolersOf<ChangeIndexChangedMessage, PropertyChangedMessage, ClipChangedMessage, ClipInfoChangedMessage,
                      ChildClipChangedMessage, ChildClipInfoChangedMessage, MasterClipCaptureSettingsChangedMessage,
                      MasterClipClipChangedMessage, MasterClipLoggingInfoChangedMessage, MasterClipNameChangedMessage,
                      ContentChangedMessage, ContentInfoChangedMessage, ContentMetadataChangedMessage,
                      ContentMetadataWriteCompleteMessage, ContentMediaOnlineMessage, ContentMediaOfflineMessage,
                      SequenceSourceCompleteMessage, MediaChangedMessage, MediaOfflineMessage, MediaOnlineMessage,
                      MediaStreamChangedMessage, MediaPropertiesChangedMessage, ProxyAddedToPoolMessage,
                      ProxyDeletedFromPoolMessage, ProjectDirtyMessage, ProjectItemClipChangedMessage,
                      ProjectItemRenamedMessage, ProjectStructureChangedMessage, SequenceChangedMessage,
                      SequenceInfoChangedMessage, SequenceNameChangedMessage, SequenceStructureChangedMessage>();
    RegisterPoolersOf<MarkerChangedMessage, MarkersChangedMessage>();
    RegisterPoolersOf<ParamChangedMessage>();
    // An edit of a DVD menu item sends the layout tree message after each do and undo, so an
    // action with several such edits sends it several times.
    RegisterPoolersOf<DVDMarkerChangedMessage, DVDMarkersChangedMessage, DVDLayoutTreeChangedMessage>();
    RegisterPoolersOf<TrackItemChangedMessage, TrackItemInfoChangedMessage, TrackItemLinkStatusChangedMessage,
                      TrackItemGroupStatusChangedMessage, TrackItemMuteChangedMessage, TrackItemLockChangedMessage,
                      TrackChangedMessage, TrackInfoChangedMessage, TrackLockChangedMessage,
                      TrackSyncLockChangedMessage, TrackMuteChangedMessage, TrackGroupStructureChangedMessage,
                      TrackGroupChangedMessage, TrackGroupInfoChangedMessage, SegmentsChangedMessage,
                      PreviewStatusChangedMessage, RefreshRTStatusMessage>();
    // The audio group's structure message is a type of its own, so the pooler of
    // TrackGroupStructureChangedMessage above does not stand for it.
    RegisterPoolersOf<AudioTrackAssignedMessage, AudioTrackGroupStructureChangedMessage>();
}

}
