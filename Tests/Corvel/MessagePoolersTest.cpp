#include <CV/CV.h>
#include <Core/MessagePoolers.h>
#include <Project/TestProject.h>

using namespace CV;

template <class... Messages> static std::vector<std::string> FindMessagesWithoutPooler()
{
    std::vector<std::string> names;
    ((MessagePoolerDatabase::FindPooler(Messages::GetID()) ? void() : names.push_back(typeid(Messages).name())), ...);
    return names;
}

// Without its pooler, the second message of a type that a node sends in one edit is an assertion.
TEST(MessagePoolers, EveryMessageThatIsMergedHasOne)
{
    const StartedLibrary library;
    const std::vector<std::string> names = FindMessagesWithoutPooler<
        AudioTrackAssignedMessage, AudioTrackGroupStructureChangedMessage, ChangeIndexChangedMessage,
        ChildClipChangedMessage, ChildClipInfoChangedMessage, ClipChangedMessage, ClipInfoChangedMessage,
        ComponentChainChangedMessage, ComponentChainStructureChangedMessage, ComponentChangedMessage,
        ComponentParamChangedMessage, ComponentParamsChangedMessage, ContentChangedMessage, ContentInfoChangedMessage,
        ContentMediaOfflineMessage, ContentMediaOnlineMessage, ContentMetadataChangedMessage,
        ContentMetadataWriteCompleteMessage, DVDLayoutTreeChangedMessage, DVDMarkerChangedMessage,
        DVDMarkersChangedMessage, MarkerChangedMessage, MarkersChangedMessage, MasterClipCaptureSettingsChangedMessage,
        MasterClipClipChangedMessage, MasterClipLoggingInfoChangedMessage, MasterClipNameChangedMessage,
        MediaChangedMessage, MediaOfflineMessage, MediaOnlineMessage, MediaPropertiesChangedMessage,
        MediaStreamChangedMessage, ParamChangedMessage, PreviewStatusChangedMessage, ProjectDirtyMessage,
        ProjectItemClipChangedMessage, ProjectItemRenamedMessage, ProjectItemsClipChangedMessage,
        ProjectStructureChangedMessage, PropertiesChangedMessage, PropertyChangedMessage, RefreshRTStatusMessage,
        SegmentsChangedMessage, SequenceChangedMessage, SequenceInfoChangedMessage, SequenceNameChangedMessage,
        SequenceSourceCompleteMessage, SequenceStructureChangedMessage, TrackChangedMessage, TrackGroupChangedMessage,
        TrackGroupInfoChangedMessage, TrackGroupStructureChangedMessage, TrackInfoChangedMessage,
        TrackItemChangedMessage, TrackItemGroupStatusChangedMessage, TrackItemInfoChangedMessage,
        TrackItemLinkStatusChangedMessage, TrackItemLockChangedMessage, TrackItemMuteChangedMessage,
        TrackItemsLockChangedMessage, TrackItemsMuteChangedMessage, TrackLockChangedMessage, TrackMuteChangedMessage,
        TrackSyncLockChangedMessage>();
    EXPECT_EQ(names, std::vector<std::string>());
}
