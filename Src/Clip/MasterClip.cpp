/*
 * Keeps a master clip: its own clips, one or more per media type, and a register of the child
 * clips made from them. A child clip is a copy that shares the content of an own clip and is
 * adjusted for rate, stills and adjustment layers before it is handed out. Changes in own clips
 * and component chains arrive in OnChildMessage and go on to listeners. Loading has two stages:
 * Serialize restores the members and brings old formats up to date, then CompleteLoad settles IDs
 * and shared media. The register has its own lock, and clips are called or released outside it.
 */
#include "ClipLoggingInfo.h"
#include "ClipMedia.h"
#include "CopySharingContent.h"
#include "SharedClipVector.h"
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Component/IComponent.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Content/IContent.h>
#include <CV/Core/IProperties.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/ChildClip.h>
#include <Clip/MasterClip.h>
#include <Clip/VideoClip.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Utils/StoredRecord.h>
#include <algorithm>

namespace CV {

// Wraps one Guid as a stored object, so that Serialize can write the IDs of child clips as a list
// of records.
class ChildClipIDSerializer : public StoredRecord<Guid> {
    ULVO_OBJECT(ChildClipIDSerializer, ISerializeable, ChildClipIDSerializer)
public:
    static constexpr Guid kInterfaceID{"4FF5A186-55F2-4F87-8D01-9EED0D32BD21"};
    using StoredRecord::StoredRecord;
    static constexpr StoredClass kStored{"ChildClipIDSerializer", kChildClipIDSerializerClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { ioPart.Value("ID", mRecord); }
};

CV_CREATABLE_CLASS(ChildClipIDSerializer)
CV_CREATABLE_CLASS(MasterClip)

MasterClip::MasterClip() : Node("MasterClip"), mVideoComponentChain(this), mAudioComponentChain(this) {}
MasterClip::~MasterClip() = default;

static bool Matches(const IClip& inClip, const Guid& inMediaType)
{
    // kMediaType_Any stands for every clip here, which makes it usable for GetClips, GetClipCount
    // and GetClip.
    return inMediaType == kMediaType_Any || inClip.GetMediaType() == inMediaType;
}

void MasterClip::AddClip(const IClipRef& inClip)
{
    ChildRef<IClip> clip(this);
    clip = inClip;
    mClips.push_back(std::move(clip));
}

void MasterClip::RemoveClip(const IClipRef& inClip)
{
    // Compares object identity, so an equal copy stays. A clip that isn't here changes nothing.
    std::erase_if(mClips, [&](const ChildRef<IClip>& inOther) { return inOther.Get().Get() == inClip.Get(); });
}

std::vector<IClipRef> MasterClip::GetClips(const Guid& inMediaType) const
{
    std::vector<IClipRef> clips;
    for (const auto& clip : mClips)
        if (Matches(*clip.Get().Get(), inMediaType)) clips.push_back(clip);
    return clips;
}

bool MasterClip::ContainsMedia(const Guid& inMediaType) const
{
    // Compares the types directly, not through Matches: kMediaType_Any isn't a wildcard here.
    return std::ranges::any_of(mClips, [&](const auto& inClip) { return inClip->GetMediaType() == inMediaType; });
}

UInt32 MasterClip::GetClipCount(const Guid& inMediaType) const
{
    return static_cast<UInt32>(
        std::ranges::count_if(mClips, [&](const auto& inClip) { return Matches(*inClip.Get().Get(), inMediaType); }));
}

IClipRef MasterClip::GetClip(const Guid& inMediaType, UInt32 inIndex) const
{
    // The index counts down on matching clips only. With video, sound, sound and index 1 for
    // audio, the video is passed over, the first sound lowers the index to 0 and the second is
    // returned.
    for (const auto& clip : mClips)
        if (Matches(*clip.Get().Get(), inMediaType) && inIndex-- == 0) return clip;
    return {};
}

IContentRef MasterClip::GetContent(const Guid& inMediaType, UInt32 inIndex) const
{
    const IClipRef clip = GetClip(inMediaType, inIndex);
    return clip ? clip->GetContent() : IContentRef();
}

bool MasterClip::IsInPointSet(const Guid& inMediaType) const
{
    return std::ranges::any_of(GetClips(inMediaType), [](const IClipRef& inClip) { return inClip->IsInPointSet(); });
}

bool MasterClip::IsOutPointSet(const Guid& inMediaType) const
{
    return std::ranges::any_of(GetClips(inMediaType), [](const IClipRef& inClip) { return inClip->IsOutPointSet(); });
}

TickTime MasterClip::GetMinInPoint(const Guid& inMediaType) const
{
    // Starting from the longest duration caps the result and gives zero if no clip matches.
    TickTime inPoint = GetMaxScaledDuration(inMediaType);
    for (const IClipRef& clip : GetClips(inMediaType)) inPoint = std::min(inPoint, clip->GetInPoint());
    return inPoint;
}

TickTime MasterClip::GetLongest(const Guid& inMediaType, TickTime (IClip::*inGet)() const) const
{
    // Zero is the floor, so the three callers below return zero when there is no clip of the type.
    TickTime longest = kTime_Zero;
    for (const IClipRef& clip : GetClips(inMediaType)) longest = std::max(longest, (clip.Get()->*inGet)());
    return longest;
}

TickTime MasterClip::GetMaxOutPoint(const Guid& inMediaType) const
{
    return GetLongest(inMediaType, &IClip::GetOutPoint);
}
TickTime MasterClip::GetMaxScaledDuration(const Guid& inMediaType) const
{
    return GetLongest(inMediaType, &IClip::GetScaledDuration);
}
TickTime MasterClip::GetMaxScaledCurrentDuration(const Guid& inMediaType) const
{
    return GetLongest(inMediaType, &IClip::GetScaledCurrentDuration);
}

void MasterClip::RegisterChildClip(const IClipRef& inClip)
{
    // The list entry is allocated before the lock is taken. Splicing moves that very entry, so the
    // iterator stored in mChildClipPlaces stays valid and UnregisterChildClip needs no search
    // through the list.
    ChildClips added{inClip};
    const std::lock_guard lock(mChildClipsLock);
    // Comes before the splice: if it throws, mChildClips is still unchanged.
    mChildClipPlaces.emplace(inClip.Get(), added.begin());
    mChildClips.splice(mChildClips.end(), added);
}

void MasterClip::UnregisterChildClip(const IClipRef& inClip)
{
    // The removed entries are released when the lock is free again.
    ChildClips removed;
    const std::lock_guard lock(mChildClipsLock);
    const auto found = mChildClipPlaces.find(inClip.Get());
    // A clip that isn't registered, for example after ClearChildClips, is ignored.
    if (found == mChildClipPlaces.end()) return;
    removed.splice(removed.end(), mChildClips, found->second);
    mChildClipPlaces.erase(found);
}

void MasterClip::ClearChildClips()
{
    // Declared before the lock and thus destroyed after it, so no clip is released while
    // mChildClipsLock is held.
    ChildClips removed;
    const std::lock_guard lock(mChildClipsLock);
    removed.swap(mChildClips);
    mChildClipPlaces.clear();
}

bool MasterClip::HasChildClip(const IClipRef& inClip) const
{
    QELCORE_REQUIRE(inClip != NULL);
    const std::lock_guard lock(mChildClipsLock);
    return mChildClipPlaces.contains(inClip.Get());
}

std::vector<IClipRef> MasterClip::GetChildClips(bool inInUseOnly) const
{
    std::vector<IClipRef> childClips;
    {
        const std::lock_guard lock(mChildClipsLock);
        // The copy holds references, so the clips live on while the caller goes through them, even
        // if they are unregistered meanwhile.
        childClips.assign(mChildClips.begin(), mChildClips.end());
    }
    // Asks the clips after the lock is free, so their code never runs under it.
    if (inInUseOnly) std::erase_if(childClips, [](const IClipRef& inClip) { return !inClip->IsInUse(); });
    return childClips;
}

UInt32 MasterClip::CountChildClipsInUse(const Guid& inMediaType) const
{
    return static_cast<UInt32>(std::ranges::count_if(GetChildClips(/*inInUseOnly=*/true), [&](const IClipRef& inClip) {
        return Matches(*inClip.Get(), inMediaType);
    }));
}

void MasterClip::GetSelectionInstances(const Guid& inMediaType, std::set<Guid>& outInstances) const
{
    // Child clips that aren't in use count too. The set keeps an instance once, however many clips
    // share it.
    for (const IClipRef& clip : GetChildClips(/*inInUseOnly=*/false)) {
        Guid instance;
        const bool isFound =
            Matches(*clip.Get(), inMediaType) &&
            IPropertiesRef(clip)->GetValue(kMasterClipTrackItemSelectionInstanceGuidPropertyKey, instance);
        if (isFound) outInstances.insert(instance);
    }
}

IChildClipRef MasterClip::CreateVideoChildClip(UInt32 inIndex)
{
    return CreateChildClip(kMediaType_Video, inIndex, nullptr, /*inIsDetached=*/false);
}
IChildClipRef MasterClip::CreateDetachedVideoChildClip(UInt32 inIndex)
{
    return CreateChildClip(kMediaType_Video, inIndex, nullptr, /*inIsDetached=*/true);
}
IChildClipRef MasterClip::CreateDetachedAudioChildClip(UInt32 inIndex)
{
    return CreateChildClip(kMediaType_Audio, inIndex, nullptr, /*inIsDetached=*/true);
}
IChildClipRef MasterClip::CreateAudioChildClip(UInt32 inIndex, const FrameRate& inFrameRate)
{
    return CreateChildClip(kMediaType_Audio, inIndex, &inFrameRate, /*inIsDetached=*/false);
}

IChildClipRef MasterClip::CreateChildClip(const Guid& inMediaType, UInt32 inIndex, const FrameRate* inFrameRate,
                                          bool inIsDetached)
{
    const IClipPrivateRef source(GetClip(inMediaType, inIndex));
    // There is no clip of that type at that index, so the caller gets an empty reference.
    if (!source) return {};
    const ClipRef clip(source->CreateCopySharingContent(inIsDetached));
    // Only CreateAudioChildClip passes a rate; otherwise the copy keeps what it has.
    if (inFrameRate) clip->SetFrameRate(*inFrameRate);
    if (const VideoClipRef videoClip(clip); videoClip) {
        videoClip->SetFrameBlendInternal(false);
        videoClip->SetAdjustmentLayerInternal(mIsAdjustmentLayer);
    }
    // Must follow SetFrameRate, since MoveIntoStill falls back on the rate of this clip when there
    // is no video clip.
    if (IsStill(clip->GetContent())) MoveIntoStill(clip);
    // A detached clip is created without a master clip, but still shares the content.
    return ChildClip::Create(clip, mName, inIsDetached ? IMasterClipRef() : IMasterClipRef(this));
}

void MasterClip::MoveIntoStill(const ClipRef& inClip) const
{
    const IClipRef videoClip = GetClip(kMediaType_Video, 0);
    // The first video clip sets the rate for sound as well, so that picture and sound of a still
    // are shifted by the same amount and end on the same frames.
    const FrameRate frameRate = videoClip ? videoClip->GetFrameRate() : inClip->GetFrameRate();
    const TickTime shift = GetStillShift(frameRate);
    const auto move = [&](const TickTime& inTime) {
        // Works in scaled time, where frames are aligned. At 25 frames a second the shift is 3600
        // s, so a clip that played 0 to 5 s then plays 3600 to 3605 s of the still.
        return (inClip->NativeTimeToScaled(inTime) + shift).AlignToFrame(frameRate);
    };
    const auto [formerStart, formerEnd] = inClip->GetPlayedContent();
    const TickTime start = move(formerStart), end = move(formerEnd);
    inClip->SetRange({inClip->ScaledTimeToNative(start), inClip->ScaledTimeToNative(end), inClip->GetPlayBackwards()});
    // Markers are kept in native time, so the shift is converted before they follow the clip.
    const TickTime markerShift = inClip->ScaledTimeToNative(shift);
    MarkerOwnerRef(inClip)->OffsetRangeOfMarkersWithNativeTime(markerShift, markerShift,
                                                               inClip->ScaledTimeToNative(start + shift));
}

void MasterClip::SetNameInternal(const UTF16String& inName)
{
    mName = inName;
    Notify(MasterClipNameChangedMessage(this));
}

void MasterClip::SetAdjustmentLayerInternal(bool inAdjustmentLayer)
{
    // CreateChildClip hands this flag to video clips it makes later. Those that exist already
    // aren't changed here; listeners just get the message.
    mIsAdjustmentLayer = inAdjustmentLayer;
    Notify(MasterClipClipChangedMessage(this));
}

void MasterClip::SetLoggingInfoInternal(const IClipLoggingInfoRef& inLoggingInfo)
{
    mLoggingInfo = inLoggingInfo;
    Notify(MasterClipLoggingInfoChangedMessage(this));
}

void MasterClip::SetCaptureSettingsInternal(const ICaptureSettingsRef& inCaptureSettings)
{
    mCaptureSettings = inCaptureSettings;
    Notify(MasterClipCaptureSettingsChangedMessage(this));
}

ClipChannelGrouping& MasterClip::FindChannelGrouping(const SourceChannelMappings& inMappings)
{
    // The mappings are refreshed first, because the comparison below needs what the clips have now
    // and not what they had when the grouping was chosen.
    mChannelGrouping.mMappings = GetSourceChannelMappings();
    const auto former = std::ranges::find(mFormerGroupings, inMappings, &ClipChannelGrouping::mMappings);
    // The present grouping wins if it has these mappings. It is also the answer when no former one
    // has them, so a caller that needs an exact match must compare mMappings of the result.
    const bool isPresent = former == mFormerGroupings.end() || inMappings == mChannelGrouping.mMappings;
    return isPresent ? mChannelGrouping : *former;
}

void MasterClip::ExchangeChannelGrouping(ClipChannelGrouping& ioPlace, ClipChannelGrouping& ioOther)
{
    // A second call with the same two places restores both.
    std::swap(ioPlace, ioOther);
    Notify(MasterClipClipChangedMessage(this));
}

const IClipLoggingInfoRef& MasterClip::GetLoggingInfoInternal() const
{
    // Made on first demand. Unset differs from set but null: Serialize may read a null reference,
    // which stays and isn't replaced by a default. Hence the check in GetLoggingInfo.
    if (!mLoggingInfo) mLoggingInfo = MakeObject<ClipLoggingInfo>();
    return *mLoggingInfo;
}

IClipLoggingInfoRef MasterClip::GetLoggingInfo() const
{
    const IClipLoggingInfoRef& loggingInfo = GetLoggingInfoInternal();
    // Hands out a copy, so a change to it takes effect only when it comes back through
    // SetLoggingInfoInternal.
    return loggingInfo ? loggingInfo->Clone() : IClipLoggingInfoRef();
}

ICaptureSettingsRef MasterClip::GetCaptureSettings() const { return mCaptureSettings; }
IAudioChannelsPresetRef MasterClip::GetAudioPreset() const { return FindPresetByID(mChannelGrouping.mAudioPresetID); }

void MasterClip::RegisterAttachedNode(const UlvoUnknownRef& inNode)
{
    const INodePrivateRef node(inNode);
    // A node is attached once, however often it is registered, so a single UnregisterAttachedNode
    // is enough.
    if (std::ranges::none_of(mAttachedNodes, [&](const auto& inAttached) { return inAttached.Get() == node; }))
        mAttachedNodes.emplace_back(this) = node;
}

void MasterClip::UnregisterAttachedNode(const UlvoUnknownRef& inNode)
{
    std::erase_if(mAttachedNodes,
                  [node = INodePrivateRef(inNode)](const auto& inAttached) { return inAttached.Get() == node; });
}

void MasterClip::GetChildren(bool inDocumentOnly, NodeList& outChildren)
{
    // Collected apart from outChildren, so that the filter touches this node's children and not
    // what the caller's list already holds.
    NodeList children;
    Node::GetChildren(inDocumentOnly, children);
    // Attached nodes are children at run time but no part of the document, so they are left out
    // here.
    if (inDocumentOnly) {
        std::erase_if(children, [&](const INodePrivateRef& inChild) {
            return std::ranges::any_of(mAttachedNodes,
                                       [&](const auto& inAttached) { return inAttached.Get() == inChild; });
        });
    }
    outChildren.insert(outChildren.end(), children.begin(), children.end());
}

bool MasterClip::HasContentBoundaries() const
{
    // The first clip of any type speaks for the whole master clip, here and in
    // GetContentBoundaries.
    const IContentRef content = GetContent(kMediaType_Any, 0);
    return content && content->HasBoundaries();
}

bool MasterClip::GetContentBoundaries(TickTime& outStart, TickTime& outEnd) const
{
    const IContentRef content = GetContent(kMediaType_Any, 0);
    return content && content->GetBoundaries(outStart, outEnd);
}

bool MasterClip::HasDefaultChannelGroups() const
{
    // Without sound there is nothing that could differ from the default.
    if (!ContainsMedia(kMediaType_Audio)) return true;
    const ClipChannelGroups& groups = mChannelGrouping.mGroups;
    if (GetClipCount(kMediaType_Audio) != 1 || groups.size() != 1) return false;
    const AudioClipRef audioClip(GetClip(kMediaType_Audio, 0));
    if (!audioClip || !mChannelGrouping.Find(0, audioClip->GetSecondaryContentCount())) return false;
    const std::vector<ClipChannel>& channels = groups[0].mClipChannels;
    // The channels must be in the order of the source: 0, 1 is the default for stereo, while 1, 0
    // means that somebody has swapped them.
    for (std::size_t i = 0; i < channels.size(); ++i)
        if (channels[i].mSourceChannelIndex != static_cast<SInt32>(i)) return false;
    return true;
}

TickTime MasterClip::GetOffset(const IContentRef& inContent, const IContentRef& inOther) const
{
    const auto plays = [&](const auto& inClip) { return inClip->GetContent() == inOther; };
    // A content that none of the own clips plays has no offset.
    if (std::ranges::none_of(mClips, plays)) return kTime_Zero;
    // If inContent begins at 10 s of the film and inOther at 4 s, the offset is 6 s. It makes up
    // for files that begin at different times.
    return GetStartInFilm(inContent) - GetStartInFilm(inOther);
}

SecondaryContents MasterClip::GetSecondaryContents(const ClipChannelGroup& inGroup, const IContentRef& inContent) const
{
    // The channel type sets the size, not the list of channels, which may be shorter.
    SecondaryContents contents(ZB::GetAudioChannelCount(inGroup.mChannelType));
    for (std::size_t i = 0; i < contents.size(); ++i) {
        const ClipChannel channel = i < inGroup.mClipChannels.size() ? inGroup.mClipChannels[i] : ClipChannel();
        const IContentRef content = channel.mSourceClipIndex >= 0
                                        ? GetContent(kMediaType_Audio, static_cast<UInt32>(channel.mSourceClipIndex))
                                        : IContentRef();
        // A negative clip index, or one without a clip, gives an empty secondary content. The
        // entry is kept, so that the following channels don't move up.
        contents[i] =
            content ? MakeObject<SecondaryContent>(content, channel.mSourceChannelIndex, GetOffset(inContent, content))
                    : MakeObject<SecondaryContent>();
    }
    return contents;
}

void MasterClip::PlayChannelGroup(const AudioClipRef& inClip, UInt32 inGroupIndex) const
{
    // A group that doesn't exist leaves the clip as it is.
    if (inGroupIndex >= mChannelGrouping.mGroups.size()) return;
    const ClipChannelGroup& group = mChannelGrouping.mGroups[inGroupIndex];
    const UInt32 channelCount = ZB::GetAudioChannelCount(group.mChannelType);
    if (channelCount == 0) return; // damaged
    // A mono clip that gets a stereo group has 1 channel instead of 2, so its type changes before
    // it receives two contents. With equal counts the type is left alone.
    if (inClip->GetSecondaryContentCount() != channelCount) inClip->SetAudioChannelType(group.mChannelType);
    inClip->SetSecondaryIndex(inGroupIndex);
    inClip->SetSecondaryContents(GetSecondaryContents(group, inClip->GetContent()));
}

void MasterClip::SetComponentChain(const IComponentChainRef& inComponentChain, const Guid& inMediaType)
{
    QELCORE_ASSERT((inComponentChain != NULL) && (ContainsMedia(inMediaType)));
    // Repeats the assertion, so that a wrong call changes nothing even where assertions don't stop
    // the program.
    if (!inComponentChain || !ContainsMedia(inMediaType)) return;
    // A chain that isn't for video is taken as one for audio.
    const Guid componentChainMediaType =
        IVideoComponentChainRef(inComponentChain) ? kMediaType_Video : kMediaType_Audio;
    QELCORE_ASSERT(componentChainMediaType == inMediaType, "The chain is of the other media type.");
    if (componentChainMediaType != inMediaType) return;
    // The chain is replaced under the data lock. By now the type is either audio or video, so one
    // of the branches applies.
    ChangeModel(GetDataLock(), [&] {
        if (inMediaType == kMediaType_Audio) mAudioComponentChain = inComponentChain;
        else if (inMediaType == kMediaType_Video) mVideoComponentChain = inComponentChain;
    });
}

IComponentChainRef MasterClip::GetComponentChain(const Guid& inMediaType) const
{
    if (inMediaType == kMediaType_Audio) return mAudioComponentChain;
    return inMediaType == kMediaType_Video ? mVideoComponentChain.Get() : IComponentChainRef();
}

void MasterClip::AddMissingComponentChains(const std::vector<IClipRef>& inClips)
{
    for (const IClipRef& clip : inClips) {
        // Fills gaps only: a chain that exists, such as one just read, is kept. The first sound
        // clip gives the new audio chain its layout and frame rate, and a clip that isn't sound
        // counts as video.
        if (const AudioClipRef sound(clip); sound && !mAudioComponentChain)
            mAudioComponentChain =
                IComponentChainRef(CreateAudioComponentChain(sound->GetAudioChannelLayout(), sound->GetFrameRate()));
        else if (!sound && !mVideoComponentChain)
            mVideoComponentChain = IComponentChainRef(CreateVideoComponentChain());
    }
}

// A clip of a sequence counts in its frames or samples, whatever rate it has got since.
static void FollowRateOfSequence(const IClipRef& inClip)
{
    const ISequenceContentRef content(inClip->GetContent());
    const ISequenceRef sequence = content ? content->GetSequence() : ISequenceRef();
    const ITrackGroupRef tracks = sequence ? sequence->GetTrackGroup(inClip->GetMediaType()) : ITrackGroupRef();
    // Clips of media, and those whose sequence has no tracks of their type, keep their rate.
    if (tracks) IClipPrivateRef(inClip)->SetFrameRate(tracks->GetFrameRate());
}

void MasterClip::OnChildMessage(const Message& inMessage)
{
    if (const auto* const changed = MessageCast<ClipChangedMessage>(inMessage)) {
        const IClipRef& clip = changed->mParam1;
        // The message may come from a clip that isn't among the own ones, which is no change of
        // this master clip.
        if (std::ranges::none_of(mClips, [&](const auto& inClip) { return inClip.Get() == clip; })) return;
        FollowRateOfSequence(clip);
        if (const AudioClipRef audioClip(clip); audioClip) {
            // The clip takes over the channels of its content before clips are added for further
            // streams, and listeners hear of it when both are done.
            audioClip->FollowChannelsOfContent();
            AddClipsOfNewStreams(clip);
        }
        Notify(MasterClipClipChangedMessage(this));
    } else if (MessageCast<ClipInfoChangedMessage>(inMessage)) {
        Notify(MasterClipClipChangedMessage(this));
    } else if (MessageCast<VideoClipPosterFrameChangedMessage>(inMessage)) {
        // The poster frame is reported as a change of logging info, not of the clip.
        Notify(MasterClipLoggingInfoChangedMessage(this));
    } else if (MessageCast<ComponentChainChangedMessage>(inMessage) ||
               MessageCast<ComponentChainStructureChangedMessage>(inMessage)) {
        Notify(MasterClipClipChangedMessage(this));
        // Child clips depend on the chains of their master clip, so they report a change as well,
        // including those not in use.
        for (const IClipRef& clip : GetChildClips(/*inInUseOnly=*/false)) IClipPrivateRef(clip)->NotifyClipChanged();
    }
}

void MasterClip::VisitParts(const PartVisitor& inVisit)
{
    for (const auto& clip : mClips) inVisit(clip);
    inVisit(mAudioComponentChain);
    inVisit(mVideoComponentChain);
}

void MasterClip::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // In any load but the opening of a project, the master clip may come in beside the one it was
    // stored from, so it needs an ID of its own.
    if (inLoadSupport->GetLoadType() != kProjectLoadType_Open) {
        MakeIDUnique();
        for (IClipRef& clip : mWaitingClips) clip = CopySharingContent(clip); // has an ID of its own, as the others get
    }
    if (mSharesMedia) {
        // A copy counts as current, so what an older version has left in the pictures is corrected before.
        const IMediaRef media = GetPlayedMedia(GetContent(kMediaType_Any, 0));
        const IProjectPassesRef pictures(media ? media->GetStream(kMediaType_Video) : IMediaStreamRef());
        if (pictures) pictures->PostProcessLoad(inLoadSupport, ioContext);
        // Done before the passes of the base class, so that these find the contents with their
        // final media.
        GiveClipsMediaOfTheirOwn();
    }
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);

    // Older versions found no channels in a sequence whose list is none of the usual ones.
    const AudioClipRef clip(mChannelGrouping.mGroups.empty() ? GetClip(kMediaType_Audio, 0) : IClipRef());
    // The reference is null when groups were loaded, so the user's grouping is never chosen anew.
    // This is for a sound clip that ended up without any channel.
    if (clip && clip->GetSecondaryContentCount() == 0) {
        clip->ResetSecondaryContent();
        mChannelGrouping.Choose(GetSourceChannelMappings(), /*inIgnorePreferences=*/true);
    }
}

void MasterClip::GiveClipsMediaOfTheirOwn()
{
    // Cleared at once, so that a second call of CompleteLoad doesn't clone again.
    mSharesMedia = false;
    const IMediaRef firstMedia = GetPlayedMedia(GetContent(kMediaType_Any, 0));
    if (!firstMedia) return;
    // One clone serves the own clips and the child clips, so they still share media among
    // themselves.
    const IMediaRef media = firstMedia->Clone();
    std::vector<IClipRef> clips = GetClips(kMediaType_Any), childClips = GetChildClips(/*inInUseOnly=*/false);
    clips.insert(clips.end(), childClips.begin(), childClips.end());
    for (const IClipRef& clip : clips) {
        const IContentRef content = clip->GetContent();
        // Sequences keep their target, as does a clip whose type the clone has no stream for.
        if (content->GetContentType() == kContentType_Media && media->HasStream(clip->GetMediaType()))
            IContentPrivateRef(content)->SetTarget(UlvoUnknownRef(media));
    }
}

void MasterClip::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "MasterClip");
    Node::Serialize(ioPart);
    ioPart.Value("Name", mName);
    std::vector<IClipRef> clips = GetClips(kMediaType_Any);
    ioPart.Objects("Clips", "Clip", clips);
    if (ioPart.IsReading()) {
        mClips.reserve(clips.size());
        // The clips come in through AddClip, which makes this master clip their parent.
        for (const IClipRef& clip : clips) AddClip(Unshare(clip, CopySharingContent));
    } else {
        // Only other readers need this list. Here, child clips register themselves.
        std::vector<Guid> childClipIDs;
        for (const IClipRef& clip : GetChildClips(/*inInUseOnly=*/true)) childClipIDs.push_back(clip->GetID());
        // Sorted, so that the order in which child clips were registered doesn't alter the stored
        // project.
        std::ranges::sort(childClipIDs);
        SerializeRecords<ChildClipIDSerializer>(ioPart, "ChildClipIDs", "ChildClipID", childClipIDs);
    }
    // Writing creates the default if need be, so something is stored even if nobody has asked for
    // it. Reading starts from an empty reference, and whatever comes of that is taken over below.
    IClipLoggingInfoRef loggingInfo = ioPart.IsWriting() ? GetLoggingInfoInternal() : IClipLoggingInfoRef();
    ioPart.Object("LoggingInfo", loggingInfo);
    if (ioPart.IsReading()) mLoggingInfo = loggingInfo;
    ioPart.Object("CaptureSettings", mCaptureSettings);

    // The list of groups exists from version 4 on. For older ones it is worked out from the clips,
    // which therefore have to be read before.
    if (ioPart.GetVersion() >= 4) SerializeChannelGroups(ioPart, mChannelGrouping.mGroups, u"MasterClip");
    else DeriveChannelGroups(ioPart);
    ioPart.Value("AudioPreset", mChannelGrouping.mAudioPresetID, Guid());
    // A stored preset takes precedence: on reading, the default mapping is looked up only if there
    // is none.
    if (ioPart.IsWriting() || mChannelGrouping.mAudioPresetID == Guid())
        ioPart.Value("DefMappingID", mChannelGrouping.mDefaultMappingID, Guid());

    // Older versions have no chains; the last call of this method makes them.
    if (ioPart.GetVersion() >= 6) {
        SerializeOwned(ioPart, "AudioComponentChain", mAudioComponentChain);
        SerializeOwned(ioPart, "VideoComponentChain", mVideoComponentChain);
        ioPart.Value("IsAdjustmentLayer", mIsAdjustmentLayer);
    }
    // The count is always looked for on reading but written only if streams have been left out.
    if (ioPart.IsReading() || HasLeftOutStreams()) ioPart.Value("KnownAudioStreamCount", mKnownStreamCount);
    // Other readers take the values in these sections for its own: none may have a key that is read here.
    SerializeFormerGroupings(ioPart, mFormerGroupings);
    mFilmFiles.Serialize(ioPart);
    std::vector<IClipRef> waitingClips = mWaitingClips; // but for those that nobody would miss
    // Works on the copy, so saving doesn't shorten mWaitingClips. A clip is dropped if nobody else
    // plays its content and it has neither a changed gain nor markers.
    std::erase_if(waitingClips, [&](const IClipRef& inClip) {
        return !IsPlayedElsewhere(inClip->GetContent(), clips) && !HasEdits(inClip);
    });
    ioPart.Objects("WaitingClips", "WaitingClip", waitingClips);
    if (ioPart.IsWriting()) return;
    for (const IClipRef& clip : waitingClips) Await(clip->GetContent(), Unshare(clip, CopySharingContent));
    // Up to version 2 the media may be shared. CompleteLoad acts on this flag later.
    mSharesMedia = ioPart.GetVersion() < 3;
    // Comes last, since chains that were read must be in place before gaps are filled.
    AddMissingComponentChains(GetClips(kMediaType_Any));
}

void MasterClip::DeriveChannelGroups(StoredPart& ioPart)
{
    std::vector<IClipRef> childClips;
    // Version 1 kept the child clips in a shared vector object, versions 2 and 3 in a plain list.
    if (ioPart.GetVersion() == 1) {
        InterfaceRef<SharedClipVector> list;
        ioPart.Object("SubClips", list);
        childClips = list->mClips;
    } else {
        ioPart.Objects("ChildClips", "ChildClip", childClips);
    }
    // Holds the distinct channel counts of the child clips: 1, 1, 2 leaves two entries, which
    // means that they disagree.
    std::set<UInt32> channelCounts;
    for (const IClipRef& clip : childClips)
        if (const AudioClipRef audioClip(clip); audioClip) channelCounts.insert(audioClip->GetSecondaryContentCount());

    SInt32 clipIndex = 0;
    for (const IClipRef& clip : GetClips(kMediaType_Audio)) {
        const AudioClipRef audioClip(clip);
        // One mono channel is doubled only if the child clips agree on their channel count or
        // there are none with sound.
        const bool isMonoAsStereo = audioClip->CollapseMonoAsStereo() && channelCounts.size() <= 1;
        ClipChannelGroup group{{}, isMonoAsStereo ? ZB::kAudioChannelType_Stereo : audioClip->GetAudioChannelType()};
        // Counts the channels of the clip and not of the group. For a doubled mono clip with index
        // 0 this is 1, so the loop adds channel 0 and the line after it adds the same again, which
        // fills both sides of the stereo group. A true stereo clip gets channels 0 and 1.
        const auto count = static_cast<SInt32>(ZB::GetAudioChannelCount(audioClip->GetAudioChannelType()));
        for (SInt32 channel = 0; channel < count; ++channel) group.mClipChannels.push_back({clipIndex, channel});
        if (isMonoAsStereo) group.mClipChannels.push_back({clipIndex, 0});
        mChannelGrouping.mGroups.push_back(std::move(group));
        // Counts sound clips alone, which is the index that GetSecondaryContents passes to
        // GetContent.
        ++clipIndex;
    }
}

}
