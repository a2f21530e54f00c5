/*
 * Keeps the track groups of a sequence, at most one for each media type, and offers their
 * settings, tracks and segments as its own. Frame rates, frame size and the like are stored in the
 * groups, so reading or changing them is a matter of finding the right group. A group is
 * registered as a child when it is added, which lets its messages arrive in OnChildMessage and go
 * out again as messages about the sequence. Adding and removing must therefore keep the map, the
 * registration and the group's pointer to its sequence in step. A new sequence is completed by
 * Init or, for a copy, by CopyInit.
 */
#include <CV/Clip/IClip.h>
#include <CV/Content/IContent.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <Content/AudioSequenceShim.h>
#include <Core/CreatableClass.h>
#include <Core/Executor.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Nesting.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <UlvoMessaging/Station.h>
#include <Utils/FrameTimes.h>
#include <Utils/MakeCopy.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(Sequence)

Sequence::Sequence()
    : SequenceEditor(*this),
      Node("Sequence"),
      PersistentGroupContainer(/*inIsInDocument=*/true),
      MarkerOwner(this),
      DVDMarkerOwner(this),
      mCurrentSelection(MakeObject<TrackItemSelection>())
{
}

// The groups are held by reference and may outlive the sequence, so each is cut loose from it
// first.
Sequence::~Sequence()
{
    for (const auto& [mediaType, trackGroup] : mTrackGroups) {
        trackGroup->SetSequence(nullptr);
        UnregisterChild(trackGroup);
    }
}

void Sequence::Init(const UTF16String& inName, bool inIsOwnRoot)
{
    MarkerOwner::Init({});
    DVDMarkerOwner::Init();
    mName = inName;
    // Being its own root changes what GetExecutor and GetProjectKey answer.
    if (inIsOwnRoot) SetRootNode(this);
}

// Expects a sequence that has no track groups yet, since AddTrackGroup turns away a media type
// that is already there. The in-use flag and the current selection are not taken over here.
void Sequence::CopyInit(const Sequence& inSource, bool inKeepIDs)
{
    // Has to happen before the track groups are added: AddTrackGroup asks for the GUID, and that
    // would create a new one. Without inKeepIDs this is just how the copy gets a GUID of its own.
    if (inKeepIDs) {
        mSequenceID = inSource.mSequenceID;
        SetUniqueID(inSource.GetGUID());
    }
    PropertiesImpl::CopyInit(inSource);
    MarkerOwner::CopyInit(inSource);
    DVDMarkerOwner::CopyInit(inSource);
    mName = inSource.mName;
    // Also needed before the loop, because each added group is given this identifier.
    mPreviewFormatIdentifier = inSource.mPreviewFormatIdentifier;

    // Gathers the copied items of all groups. Links and groups may join items of different media,
    // so they are copied once, after the loop, when each counterpart can be found.
    const TrackItemGroupRef items = TrackItemGroup::Create();
    for (const auto& [mediaType, sourceGroup] : inSource.mTrackGroups) {
        const TrackGroupRef trackGroup(sourceGroup->CreateCopy(inKeepIDs));
        AddTrackGroup(trackGroup);
        trackGroup->GetTrackItems(items);
        // Effects on the copied tracks must refer to this sequence and not to the source.
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) track->SetSequenceOfEffects(this);
    }
    // What a track's own edit has taken from it stays tied until the next edit.
    CopyLinksAndGroups(inSource, [&](const TrackItem& inItem) {
        return inItem.IsAttached() ? items->Find(inItem) : TrackItemRef(); // by its place
    });
    RemoveUnattachedGroupsAndLinks();
}

ISequenceRef Sequence::Clone() const { return MakeCopy(*this, /*inKeepIDs=*/false); }
ISequenceRef Sequence::CloneWithSameIDs() const { return MakeCopy(*this, /*inKeepIDs=*/true); }

UTF16String Sequence::GetName() const { return mName; }

// The message goes out even if the name is the same as before.
void Sequence::SetName(const UTF16String& inName)
{
    mName = inName;
    Notify(SequenceNameChangedMessage(this));
}

UInt32 Sequence::GetSequenceID() const { return mSequenceID; }
void Sequence::SetSequenceID(UInt32 inSequenceID) { mSequenceID = inSequenceID; }

// The GUID is made when it is first asked for, which no caller can tell.
Guid Sequence::GetGUID() const { return const_cast<Sequence*>(this)->GetUniqueID(); }

bool Sequence::IsInUse() const { return mInUse; }
// Tells each track group and, separately, each of its clip tracks.
void Sequence::SetInUse(bool inInUse)
{
    mInUse = inInUse;
    for (const auto& [mediaType, trackGroup] : mTrackGroups) {
        trackGroup->SetInUse(inInUse);
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) track->SetInUse(inInUse);
    }
}

IDVDLayoutTreeRef Sequence::GetDVDLayoutTree() const { return mDVDLayoutTree; }
void Sequence::SetDVDLayoutTree(const IDVDLayoutTreeRef& inDVDLayoutTree) { mDVDLayoutTree = inDVDLayoutTree; }

// Hands out the sequence's own selection object. The constructor makes it, so it exists even when
// nothing is selected.
ITrackItemSelectionRef Sequence::GetCurrentSelection() const { return mCurrentSelection; }

void Sequence::SetPreviewFormatIdentifier(const Guid& inIdentifier)
{
    // Kept here as well as in the groups, so that a group added later can be given it by
    // NameInTrackGroup.
    mPreviewFormatIdentifier = inIdentifier;
    for (const auto& [mediaType, trackGroup] : mTrackGroups) trackGroup->SetPreviewFormatIdentifier(inIdentifier);
}

// A track group names its preview files after these two values.
void Sequence::NameInTrackGroup(TrackGroup& ioTrackGroup) const
{
    ioTrackGroup.SetSequenceGUID(GetGUID());
    ioTrackGroup.SetPreviewFormatIdentifier(mPreviewFormatIdentifier);
}

void Sequence::AddTrackGroup(const ITrackGroupRef& inTrackGroup)
{
    // The other overload takes over a map entry, so the group is wrapped in a map of one.
    TrackGroups entry{{inTrackGroup->GetMediaType(), TrackGroupRef(inTrackGroup)}};
    AddTrackGroup(entry);
}

// Takes over the first entry of ioTrackGroup, which must not be empty. On success that entry has
// moved out of the caller's map; if the media type is taken, it stays there.
void Sequence::AddTrackGroup(TrackGroups& ioTrackGroup)
{
    const auto& [mediaType, trackGroup] = *ioTrackGroup.begin();
    QELCORE_ASSERT(!mTrackGroups.contains(mediaType), "The sequence has a track group of this media type already.");
    // Holds the rule of one group per media type even where the assertion does not stop the
    // program.
    if (mTrackGroups.contains(mediaType)) return;
    NameInTrackGroup(*trackGroup.Get());
    RegisterChild(trackGroup);
    // Merging moves the map node itself, so the references bound above stay valid and trackGroup
    // can still be used afterwards.
    mTrackGroups.merge(ioTrackGroup);
    trackGroup->SetSequence(this);
}

// The reverse of AddTrackGroup. Its result can be handed straight back to the overload that takes
// a map, which restores the group. An unknown media type throws before anything is changed.
Sequence::TrackGroups Sequence::RemoveTrackGroup(const Guid& inMediaType)
{
    const auto found = mTrackGroups.find(inMediaType);
    if (found == mTrackGroups.end()) throw exUnrecognizedMediaType();
    // Both calls reach the group through the iterator, so they have to come before the entry is
    // extracted.
    found->second->SetSequence(nullptr);
    UnregisterChild(found->second);
    TrackGroups removed;
    removed.insert(mTrackGroups.extract(found));
    return removed;
}

// A missing media type gives an empty reference here, while GetClipTrack and RemoveTrackGroup
// throw for it.
ITrackGroupRef Sequence::GetTrackGroup(const Guid& inMediaType) const
{
    const auto found = mTrackGroups.find(inMediaType);
    return found == mTrackGroups.end() ? ITrackGroupRef() : ITrackGroupRef(found->second);
}

ClipTrackRef Sequence::GetClipTrack(const Guid& inMediaType, UInt32 inTrackIndex) const
{
    const auto found = mTrackGroups.find(inMediaType);
    if (found == mTrackGroups.end()) throw exUnrecognizedMediaType();
    const std::vector<ClipTrackRef>& tracks = found->second->GetClipTrackList();
    // Indices start at zero: with three tracks, 2 is the last one accepted and 3 throws.
    if (inTrackIndex >= tracks.size()) throw exInvalidTrackIndex();
    return tracks[inTrackIndex];
}

// Gives one entry for each track group, even for a group without clip tracks. A flag's position is
// the track's index, and true means that the track may be edited as far as its lock goes.
TrackFlagList Sequence::FlagUnlockedTracks() const
{
    TrackFlagList tracks;
    for (const auto& [mediaType, trackGroup] : mTrackGroups) {
        TrackFlags& entry = tracks.emplace_back(TrackFlags{mediaType, {}});
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) entry.mFlags.push_back(!track->IsLocked());
    }
    return tracks;
}

bool Sequence::HasMediaContent(const Guid& inMediaType) const
{
    const auto found = mTrackGroups.find(inMediaType);
    // A track counts as filled if its end is not zero, so the items themselves need not be
    // searched.
    const auto holdsItems = [](const ClipTrackRef& inTrack) { return inTrack->GetEnd() != kTime_Zero; };
    return found != mTrackGroups.end() && std::ranges::any_of(found->second->GetClipTrackList(), holdsItems);
}

// The latest end among the groups, or zero if there are none.
TickTime Sequence::GetEnd() const
{
    TickTime end = kTime_Zero;
    for (const auto& [mediaType, trackGroup] : mTrackGroups) end = std::max(end, trackGroup->GetEnd());
    return end;
}

// Throws through GetClipTrack if the media type or the track index does not exist.
ITrackItemRef Sequence::FindTrackItemFromInfo(const TrackItemInfo& inInfo) const
{
    return GetClipTrack(inInfo.mMediaType, inInfo.mTrackIndex)->GetTrackItem(inInfo.mType, inInfo.mStart);
}

bool Sequence::ContainsSequence(const ISequenceRef& inSequence, std::set<ISequenceRef>& ioVisited) const
{
    const NodeRef sought(inSequence);
    // An empty reference, or one that is no node, gives false without a search. The cast is needed
    // because a reference to this sequence cannot be made from a const pointer.
    return sought && WouldHoldItself(*sought.Get(), ISequenceRef(const_cast<Sequence*>(this)), ioVisited);
}

// Only clip items are looked up; any other type, such as a transition, gets an empty reference.
// The item must not be null. GetLink keeps to the same rules.
ITrackItemGroupRef Sequence::GetGroup(const ITrackItemRef& inTrackItem) const
{
    if (inTrackItem->GetType() != kTrackItemType_Clip) return {};
    return FindGroup(inTrackItem);
}

ITrackItemGroupRef Sequence::GetLink(const ITrackItemRef& inTrackItem, bool inSearchGroups) const
{
    if (inTrackItem->GetType() != kTrackItemType_Clip) return {};
    return FindLink(inTrackItem, inSearchGroups);
}

// Empty if the sequence has no video. The getters below use "->" on it directly and so throw in
// that case, whereas the setters check first.
static VideoTrackGroupRef GetVideoGroup(const Sequence& inSequence)
{
    return VideoTrackGroupRef(inSequence.GetTrackGroup(kMediaType_Video));
}

static AudioTrackGroupRef GetAudioGroup(const Sequence& inSequence)
{
    return AudioTrackGroupRef(inSequence.GetTrackGroup(kMediaType_Audio));
}

FrameRate Sequence::GetVideoFrameRate() const { return GetTrackGroup(kMediaType_Video)->GetFrameRate(); }
FrameRate Sequence::GetAudioFrameRate() const { return GetTrackGroup(kMediaType_Audio)->GetFrameRate(); }
ParamRect Sequence::GetVideoFrameRect() const { return GetVideoGroup(*this)->GetFrameRect(); }
PixelAspectRatio Sequence::GetVideoPixelAspectRatio() const { return GetVideoGroup(*this)->GetPixelAspectRatio(); }
FieldType Sequence::GetFieldType() const { return GetVideoGroup(*this)->GetFieldType(); }
ZB::AudioChannelType Sequence::GetAudioChannelType() const { return GetAudioGroup(*this)->GetChannelType(); }

template <class Group, class Value>
static void SetInGroup(const InterfaceRef<Group>& inGroup, void (Group::*inSet)(const Value&), const Value& inValue)
{
    // Takes the plain pointer so that a missing group can be tested instead of throwing. After the
    // assertion the setting is then simply dropped.
    Group* const trackGroup = inGroup.Get();
    QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group to keep this setting.");
    if (trackGroup) (trackGroup->*inSet)(inValue);
}

// Changes two media: the video group gets the new rate, and then the items on the audio tracks are
// moved onto the new frames. The audio group's own frame rate stays as it is.
void Sequence::SetVideoFrameRate(const FrameRate& inFrameRate)
{
    SetInGroup(GetVideoGroup(*this), &VideoTrackGroup::SetFrameRate, inFrameRate);
    const AudioTrackGroupRef audioTrackGroup = GetAudioGroup(*this);
    QELCORE_ASSERT(audioTrackGroup != NULL, "The sequence has no audio to put onto the new frames.");
    if (!audioTrackGroup) return;
    for (const ClipTrackRef& track : audioTrackGroup->GetClipTrackList()) track->AlignItemsToFrameRate(inFrameRate);
}

void Sequence::SetVideoFrameRect(const ParamRect& inFrameRect)
{
    SetInGroup(GetVideoGroup(*this), &VideoTrackGroup::SetFrameRect, inFrameRect);
}

void Sequence::SetVideoPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio)
{
    SetInGroup(GetVideoGroup(*this), &VideoTrackGroup::SetPixelAspectRatio, inPixelAspectRatio);
}

void Sequence::SetFieldType(FieldType inFieldType)
{
    SetInGroup(GetVideoGroup(*this), &VideoTrackGroup::SetFieldType, inFieldType);
}

void Sequence::SetAudioFrameRate(const FrameRate& inFrameRate)
{
    SetInGroup(GetAudioGroup(*this), &AudioTrackGroup::SetAudioFrameRate, inFrameRate);
}

// The file goes to two places, the shim and the audio track group, which have to agree.
// kMasterMixIndex stands for the mix of the whole sequence instead of a track.
void Sequence::SetAudioPreviewFile(const UlvoUnknownRef& inFile, UInt32 inTrackIndex)
{
    const AudioSequenceShimRef shim = GetOrCreateAudioSequenceShim(this);
    if (inTrackIndex == kMasterMixIndex) shim->SetMixSource(inFile);
    else shim->SetTrackSource(inFile, inTrackIndex);
    GetAudioGroup(*this)->SetSource(inFile, inTrackIndex);
}

// Whatever is not video is answered with the audio rate, kMediaType_Any included. The align and
// snap functions below therefore deal with that value before they ask.
FrameRate Sequence::GetFrameRateForMediaType(const Guid& inMediaType) const
{
    return inMediaType == kMediaType_Video ? GetVideoFrameRate() : GetAudioFrameRate();
}

TickTime Sequence::AlignTimeToMediaType(const TickTime& inTime, const Guid& inMediaType) const
{
    // kMediaType_Any means that no frames apply, so the time comes back unchanged.
    return inMediaType == kMediaType_Any ? inTime : inTime.AlignToFrame(GetFrameRateForMediaType(inMediaType));
}

TickTime Sequence::AlignTimeToNearestFrame(const TickTime& inTime, const Guid& inMediaType) const
{
    return inMediaType == kMediaType_Any ? inTime : AlignToNearestFrame(inTime, GetFrameRateForMediaType(inMediaType));
}

TickTime Sequence::SnapTimeOutwardToMediaType(const TickTime& inTime, const Guid& inMediaType) const
{
    if (inMediaType == kMediaType_Any) return inTime;
    return SnapTimeOutwardToFrame(inTime, GetFrameRateForMediaType(inMediaType));
}

// Goes through "->" so that a sequence without video throws, as it does for its other video settings.
IVideoSegmentsRef Sequence::GetVideoPart() const { return GetVideoGroup(*this).operator->(); }

void Sequence::PushSegmentStatus(const std::vector<VideoSegmentStatus>& inStatus)
{
    GetVideoPart()->PushSegmentStatus(inStatus);
}

void Sequence::RefreshRTStatus(const TickTime& inStart, const TickTime& inEnd)
{
    GetVideoPart()->RefreshRTStatus(inStart, inEnd);
}

Result Sequence::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetVideoGroup(*this)->GetRenderableCutlist(outCutlist, inCreate);
}

Result Sequence::GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetVideoGroup(*this)->GetRenderableCutlistWithPreviewFiles(outCutlist, inCreate);
}

Result Sequence::GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetVideoGroup(*this)->GetRenderableCutlistWithAlphaCorrectPreviewFiles(outCutlist, inCreate);
}

// The cast picks the base class in which nodes are compared; the class has several bases, whose
// addresses within the object may differ.
bool Sequence::IsOwnRoot() { return GetRootNode() == static_cast<INodePrivate*>(this); }

// A sequence that is its own root has no parent node to turn to, so it supplies its own executor,
// and below an empty project key.
IExecutorRef Sequence::GetExecutor() { return IsOwnRoot() ? IExecutorRef(Executor::Create()) : Node::GetExecutor(); }

ConstString Sequence::GetProjectKey() { return IsOwnRoot() ? ConstString() : Node::GetProjectKey(); }

// Fills the time range of one medium and leaves the other at its default. Any group that is not
// video counts as audio.
static SequenceChange MakeChange(const ISequenceRef& inSequence, const ITrackGroupRef& inTrackGroup,
                                 const TickTime& inStart, const TickTime& inEnd)
{
    if (inTrackGroup->GetMediaType() == kMediaType_Video)
        return {.mSequence = inSequence, .mVideoStart = inStart, .mVideoEnd = inEnd};
    return {.mSequence = inSequence, .mAudioStart = inStart, .mAudioEnd = inEnd};
}

// Turns messages of the track groups and markers into those of the sequence, so that listeners
// need not know the groups. Messages of other types are dropped.
void Sequence::OnChildMessage(const Message& inMessage)
{
    if (const auto* const changed = MessageCast<TrackGroupChangedMessage>(inMessage)) {
        Notify(SequenceChangedMessage(MakeChange(this, changed->mParam1, changed->mParam2, changed->mParam3)));
    } else if (const auto* const info = MessageCast<TrackGroupInfoChangedMessage>(inMessage)) {
        Notify(SequenceInfoChangedMessage(MakeChange(this, info->mParam1, info->mParam2, info->mParam3)));
    } else if (const auto* const structure = MessageCast<TrackGroupStructureChangedMessage>(inMessage)) {
        // The conversion yields an empty reference for a group that is not video. Segments are
        // checked before the messages go out, so listeners find them already up to date.
        if (const VideoTrackGroupRef videoTrackGroup(structure->mParam1); videoTrackGroup)
            videoTrackGroup->CheckSegments(0);
        // Two messages follow from one change: the first tells of the new structure, the second
        // marks the whole length of that group's medium as changed.
        Notify(SequenceStructureChangedMessage(this));
        Notify(SequenceChangedMessage(MakeChange(this, structure->mParam1, kTime_Zero, kTime_Max)));
    } else if (MessageCast<AudioTrackGroupStructureChangedMessage>(inMessage)) {
        Notify(SequenceStructureChangedMessage(this));
    } else if (MessageCast<MarkersChangedMessage>(inMessage) || MessageCast<DVDMarkersChangedMessage>(inMessage)) {
        // Markers belong to the sequence and not to one medium, so both the video and the audio
        // range cover the whole length.
        Notify(SequenceChangedMessage({this, kTime_Zero, kTime_Max, kTime_Zero, kTime_Max}));
    } else if (MessageCast<DVDLayoutTreeChangedMessage>(inMessage)) {
        // This one is passed on as it is to a station, and not to the sequence's own listeners
        // through Notify.
        Ulvo::StationUtils::BroadcastMessage(kDVDLayoutStation, inMessage);
    }
}

}
