/*
 * Maps each channel of an audio clip to a channel of some content, by default the clip's own. A
 * change builds a new list with new entries and swaps it in under one lock. Lists held by steps
 * are tracked by the clip, so that replaced contents and moved file starts reach them too. Other
 * media contents on the channels are watched through an OtherContents node, which also leads from
 * such a content back to its clip. The list and the channel layout belong together, so a change of
 * the channel count has to set both.
 */
#include <CV/Core/SerializationErrors.h>
#include <Clip/AudioClip.h>
#include <Clip/ChildClip.h>
#include <Clip/ClipChannels.h>
#include <Clip/MasterClip.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <algorithm>
#include <mutex>
#include <set>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(SecondaryContent)
CV_CREATABLE_CLASS(AudioClip)

static std::mutex sChannelsLock; // for the lists of all clips; never held around a call

// The history may bring back one that its master clip has let go of.
static bool HasTarget(const IContentRef& inContent)
{
    return inContent &&
           (GetPlayedMedia(inContent) || GetPlayedSequence(inContent) || !IContentPrivateRef(inContent)->IsWaiting());
}

void SecondaryContent::Serialize(StoredPart& ioPart)
{
    // A channel whose content has no target is written as silent, with index -1 and no content at
    // all.
    if (ioPart.IsWriting() && !HasTarget(mContent)) {
        SInt32 silent = -1;
        ioPart.Value("ChannelIndex", AsUnsigned(silent));
        return;
    }
    ioPart.Object("Content", mContent);
    // Without a stored index the channel is marked as possibly lost, for AwaitLostChannels to take
    // up.
    mMayBeLost = !ioPart.Value("ChannelIndex", AsUnsigned(mChannelIndex));
    ioPart.Value("Offset", mOffset, kTime_Zero);
    // Older readers turned -1 into the highest number.
    if (ioPart.IsReading() && mChannelIndex == Ulvo::Limits<SInt32>::Max()) mChannelIndex = -1;
}

IContentRef SecondaryContent::GetContent() const
{
    const IContentPrivateRef content(mContent);
    // Waiting content is hidden from callers. Code that rebuilds the lists uses
    // GetAssignedContent, so the assignment survives the wait.
    return content && content->IsWaiting() ? IContentRef() : mContent;
}

static UInt32 CountChannelsOf(const IContentRef& inContent) { return CountChannels(IAudioRenderableRef(inContent)); }

static SecondaryContents PlayChannelsOf(const IContentRef& inContent)
{
    SecondaryContents contents;
    const UInt32 count = CountChannelsOf(inContent);
    for (UInt32 channel = 0; channel < count; ++channel)
        contents.push_back(MakeObject<SecondaryContent>(inContent, static_cast<SInt32>(channel)));
    return contents;
}

static ZB::AudioChannelType GetChannelTypeOf(std::size_t inChannelCount)
{
    switch (inChannelCount) {
    case 1: return ZB::kAudioChannelType_Mono;
    case 6: return ZB::kAudioChannelType_51;
    case 16: return ZB::kAudioChannelType_16Channel;
    default: return ZB::kAudioChannelType_Stereo;
    }
}

static ZB::AudioChannelLayout MakeDefaultAudioChannelLayout(std::size_t inChannelCount)
{
    return ZB::CreateAudioChannelLayout(GetChannelTypeOf(inChannelCount));
}

AudioClipRef AudioClip::Create(const IAudioRenderableRef& inContent, const FrameRate& inFrameRate)
{
    const auto clip = MakeObject<AudioClip>();
    const IContentRef content(inContent);
    clip->Init(content, inFrameRate);
    clip->ResetSecondaryContent();
    return clip;
}

void AudioClip::CopyInit(const AudioClip& inSource, ClipCopyMode inMode, bool inNoPendingPropagation)
{
    Clip::CopyInit(inSource, inMode, inNoPendingPropagation);
    mGain = inSource.mGain;
    mSecondaryIndex = inSource.mSecondaryIndex;
    // The entries are shared with the source. That works because a later change puts in new
    // entries and leaves the old ones as they are.
    StoreSecondaryContents(inSource.mSecondaryContent);
    mContentChannelCount = CountChannelsOf(GetContent());
    mAudioChannelLayout = MakeDefaultAudioChannelLayout(mSecondaryContent.size());
    // The base copy may have given this clip another content, and channels that played the
    // source's then move to it. The list must already be stored, since ReplaceContents works on
    // it.
    if (GetContent() != inSource.GetContent()) ReplaceContents({{inSource.GetContent(), GetContent()}});
}

void AudioClip::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "AudioClip");
    Clip::Serialize(ioPart);
    if (ioPart.IsReading() && !IAudioRenderableRef(GetContent()))
        throw exIllegalData(u"AudioClip did not find its sound");
    ioPart.Value("Gain", mGain);
    if (ioPart.GetVersion() >= 4) {
        ioPart.Objects("SecondaryContents", "SecondaryContentItem", mSecondaryContent);
    } else {
        // Data below version 4 has a flag and no list. If set, channel 0 plays on both of two
        // channels; if not, each content channel plays on its own.
        bool monoAsStereo = false;
        ioPart.Value("MonoAsStereo", monoAsStereo);
        if (monoAsStereo) mSecondaryContent.assign(2, MakeObject<SecondaryContent>(GetContent(), 0));
        else mSecondaryContent = PlayChannelsOf(GetContent());
    }
    ioPart.Value("SecondaryIndex", mSecondaryIndex, Since{5});
    ioPart.Value("AudioChannelLayout", mAudioChannelLayout, Since{8});
    if (ioPart.IsWriting()) return;
    ListenTo(mSecondaryContent);
    mContentChannelCount = CountChannelsOf(GetContent());
    // Data below version 8 brings no layout, so it gets the default for its channel count.
    if (mAudioChannelLayout.empty()) mAudioChannelLayout = MakeDefaultAudioChannelLayout(mSecondaryContent.size());
}

void AudioClip::VisitParts(const PartVisitor& inVisit)
{
    Clip::VisitParts(inVisit);
    for (const auto& secondary : mSecondaryContent)
        if (secondary->GetAssignedContent() != GetContent()) inVisit(secondary->GetAssignedContent());
}

OtherContents::OtherContents(Clip& ioClip, const std::vector<IContentRef>& inContents)
    : Node("OtherContents"), mClip(ClipRef(&ioClip))
{
    // Each slot makes this node a parent of the content. That is how its messages arrive, and how
    // KeepChannelsInStep finds the clip.
    for (const IContentRef& content : inContents) mContents.emplace_back(this) = content;
}

void OtherContents::OnChildMessage(const Message& inMessage)
{
    if (!MessageCast<ContentChangedMessage>(inMessage) && !MessageCast<ContentMediaOnlineMessage>(inMessage)) return;
    if (!HasParent()) return; // only a step has the channels
    if (const ClipRef clip(mClip.Get()); clip) clip->NotifyClipChanged();
}

InterfaceRef<OtherContents> AudioClip::FindOtherContents(const SecondaryContents& inContents)
{
    const IContentRef own = GetContent();
    std::vector<IContentRef> others;
    // A clip of a sequence plays that on all channels, whatever is assigned.
    if (own && own->GetContentType() == kContentType_Media) {
        // Each other media content is listed once, however many channels play it. If there is
        // none, no node is made.
        for (const auto& secondary : inContents) {
            const IContentRef& content = secondary->GetAssignedContent();
            const bool isOther =
                content && content.Get() != own.Get() && content->GetContentType() == kContentType_Media;
            if (isOther && std::ranges::find(others, content) == others.end()) others.push_back(content);
        }
    }
    return others.empty() ? InterfaceRef<OtherContents>() : MakeObject<OtherContents>(*this, others);
}

SecondaryContents AudioClip::GetSecondaryContents() const
{
    // Callers get a copy, so they can walk it without the lock while the clip takes another list.
    const std::lock_guard lock(sChannelsLock);
    return mSecondaryContent;
}

void AudioClip::SwapSecondaryContents(SecondaryContents& ioContents)
{
    // Comes before the lock and the swap: it is a call, and if it fails, the old list is still in
    // place. Afterwards ioContents holds the former list.
    ListenTo(ioContents);
    const std::lock_guard lock(sChannelsLock);
    mSecondaryContent.swap(ioContents);
}

std::shared_ptr<AudioClip::KeptChannels> AudioClip::Keep(SecondaryContents inContents)
{
    // The clip holds its kept lists weakly. One dies with the last step that owns it, and its
    // entry goes at the next call.
    std::erase_if(mKeptChannels, [](const auto& inKept) { return inKept.expired(); });
    const InterfaceRef<OtherContents> others = FindOtherContents(inContents);
    const auto kept = std::make_shared<KeptChannels>(std::move(inContents), others);
    mKeptChannels.push_back(kept);
    return kept;
}

void AudioClip::ExchangeChannels(KeptChannels& ioKept)
{
    // Holding the former node here keeps it alive through the assignment, so it can be handed to
    // ioKept. A second call with the same ioKept restores both list and node.
    InterfaceRef<OtherContents> formerOthers = mOtherContents.Get();
    mOtherContents = ioKept.mOtherContents; // made beforehand, since a roll-back may find no memory
    ioKept.mOtherContents = std::move(formerOthers);
    const std::lock_guard lock(sChannelsLock);
    mSecondaryContent.swap(ioKept.mContents);
}

bool AudioClip::HasChannel(const IContentRef& inContent, SInt32 inChannelIndex)
{
    const IAudioRenderableRef renderable(inContent);
    // The cast turns -1 into the highest unsigned number, so renderable content never has that
    // channel. Without renderable content the answer is true, and callers have to check for
    // content themselves.
    return !renderable || static_cast<UInt32>(inChannelIndex) < CountChannels(renderable);
}

InterfaceRef<SecondaryContent> AudioClip::PlayInStep(const IContentRef& inContent, SInt32 inChannelIndex) const
{
    TickTime offset;
    // The offset comes from a master clip that holds this clip through a child clip. Without one
    // it keeps its initial value.
    for (const NodeRef& parent : GetParents()) {
        const ChildClipRef use(parent);
        const MasterClipRef masterClip(use ? use->GetMasterClip() : IMasterClipRef());
        if (masterClip) offset = masterClip->GetOffset(GetContent(), inContent);
    }
    return MakeObject<SecondaryContent>(inContent, inChannelIndex, offset);
}

SecondaryContents AudioClip::WithSecondaryContent(const IContentRef& inContent, SInt32 inSourceChannel,
                                                  UInt32 inChannelToReplace) const
{
    QELCORE_REQUIRE(inChannelToReplace < mSecondaryContent.size());
    SecondaryContents contents = mSecondaryContent;
    // Only the returned copy changes. A channel that the content lacks becomes an empty entry.
    contents[inChannelToReplace] = HasChannel(inContent, inSourceChannel) ? PlayInStep(inContent, inSourceChannel)
                                                                          : MakeObject<SecondaryContent>();
    return contents;
}

IContentRef AudioClip::GetSecondaryAssignment(UInt32 inClipChannel, SInt32& outSourceChannel) const
{
    QELCORE_ASSERT(inClipChannel < mSecondaryContent.size());
    if (inClipChannel >= mSecondaryContent.size()) return {};
    const SecondaryContent& channel = *mSecondaryContent[inClipChannel].Get();
    const IContentRef content = channel.GetContent();
    // If the content has 2 channels and index 5 is assigned, the answer is no content and -1,
    // while the assignment itself stays in the list.
    const bool isThere = content && HasChannel(content, channel.GetChannelIndex());
    outSourceChannel = isThere ? channel.GetChannelIndex() : -1;
    return isThere ? content : IContentRef();
}

// inChange answers the new channel, or nothing if it stays.
template <class Change> static SecondaryContents ChangeChannels(SecondaryContents inChannels, const Change& inChange)
{
    // Unchanged entries stay the same objects, so comparing the new list with the old one tells
    // whether anything was replaced.
    for (auto& channel : inChannels)
        if (const InterfaceRef<SecondaryContent> changed = inChange(*channel.Get()); changed) channel = changed;
    return inChannels;
}

void AudioClip::ReplaceContents(const ContentMap& inContents)
{
    // The base goes first, because FindOtherContents below compares with the clip's own content.
    Clip::ReplaceContents(inContents);
    // These lists name the former contents, so they must not be brought back.
    mFormerChannels.clear();
    const auto replace = [&](const SecondaryContent& inChannel) {
        const auto found = inContents.find(inChannel.GetAssignedContent());
        return found == inContents.end()
                   ? InterfaceRef<SecondaryContent>()
                   : MakeObject<SecondaryContent>(found->second, inChannel.GetChannelIndex(), inChannel.GetOffset());
    };
    SecondaryContents contents = ChangeChannels(mSecondaryContent, replace);
    if (contents != mSecondaryContent) StoreSecondaryContents(std::move(contents));
    // Steps hold lists too, and an undo would otherwise bring back the replaced content. Each also
    // needs a node that fits its new contents.
    for (const auto& kept : mKeptChannels) {
        const auto held = kept.lock();
        if (!held) continue;
        held->mContents = ChangeChannels(held->mContents, replace);
        held->mOtherContents = FindOtherContents(held->mContents);
    }
}

void AudioClip::KeepInStep(const IContentRef& inContent, const TickTime& inShift, const ITransactionRef& inSteps)
{
    // The way back needs no memory: the lists have the same contents, so nobody has to listen to others.
    struct ExchangeLists {
        AudioClipRef mClip;
        SecondaryContents mContents;
        std::vector<std::pair<std::shared_ptr<KeptChannels>, SecondaryContents>> mKept;
        void Do()
        {
            for (auto& [kept, contents] : mKept) kept->mContents.swap(contents);
            const std::lock_guard lock(sChannelsLock);
            mClip->mSecondaryContent.swap(mContents);
        }
        void Undo() { Do(); }
    };
    const bool isOwn = inContent == GetContent();
    // An offset relates another content to the clip's own. With a shift of 6, an offset of 0
    // becomes -6 on all channels with other contents if the clip's own content moved, and 6 on the
    // channels of the moved content if it is another one. Channels that play the clip's own
    // content stay as they are.
    const auto shift = [&](const SecondaryContent& inChannel) {
        const IContentRef& content = inChannel.GetAssignedContent();
        const bool isOut = content && (isOwn ? content != inContent : content == inContent);
        return isOut ? MakeObject<SecondaryContent>(content, inChannel.GetChannelIndex(),
                                                    inChannel.GetOffset() + (isOwn ? -inShift : inShift))
                     : InterfaceRef<SecondaryContent>();
    };
    ExchangeLists step{this, ChangeChannels(mSecondaryContent, shift), {}};
    // Kept lists shift as well, so an exchange made while this shift is in force brings in offsets
    // that fit it.
    for (const auto& kept : mKeptChannels)
        if (const auto held = kept.lock()) step.mKept.emplace_back(held, ChangeChannels(held->mContents, shift));
    AddStep(inSteps, std::move(step));
}

void KeepChannelsInStep(const IContentRef& inContent, const TickTime& inShift, const ITransactionRef& inSteps)
{
    if (inShift == kTime_Zero) return;
    std::set<AudioClipRef> clips; // steps may have the content on other channels of a clip that plays it
    for (const NodeRef& parent : NodeRef(inContent)->GetParents()) {
        // A parent may be a clip that plays the content as its own, or the node of a clip that has
        // it on some channel.
        const InterfaceRef<OtherContents> others(parent);
        const AudioClipRef clip(others ? UlvoUnknownRef(others->GetClip()) : UlvoUnknownRef(parent));
        // One clip can turn up several times, directly and through its nodes, and a second visit
        // would shift it twice.
        if (clip && clips.insert(clip).second) clip->KeepInStep(inContent, inShift, inSteps);
    }
}

void AudioClip::PlayAllChannels()
{
    // List and layout are both built before either is stored, so a failure in building them leaves
    // the clip unchanged.
    SecondaryContents contents = PlayChannelsOf(GetContent());
    ZB::AudioChannelLayout layout = MakeDefaultAudioChannelLayout(contents.size());
    StoreSecondaryContents(std::move(contents));
    mAudioChannelLayout.swap(layout);
}

void AudioClip::ResetSecondaryContent()
{
    PlayAllChannels();
    mContentChannelCount = GetSecondaryContentCount();
    mFormerChannels.clear();
}

void AudioClip::AwaitLostChannels()
{
    SecondaryContents contents = mSecondaryContent;
    // With 2 channels in the content and 6 in the clip, those of entries 2 to 5 that are marked
    // get the same channel of the clip's own content. GetSecondaryAssignment answers nothing for
    // them until the content has that many.
    for (std::size_t index = mContentChannelCount; index < contents.size(); ++index)
        if (contents[index]->MayBeLost())
            contents[index] = MakeObject<SecondaryContent>(GetContent(), static_cast<SInt32>(index));
    if (contents != mSecondaryContent) StoreSecondaryContents(std::move(contents));
}

void AudioClip::UpdateChannelsFromContent()
{
    // Compares with the clip's list and not with mContentChannelCount: a list of the right length
    // keeps its assignments, and no message goes out.
    if (CountChannelsOf(GetContent()) == mSecondaryContent.size()) return;
    PlayAllChannels();
    NotifyDirect(AudioClipChannelsChangedMessage(this)); // often while its own messages are delivered
}

void AudioClip::FollowChannelsOfContent()
{
    const UInt32 count = CountChannelsOf(GetContent());
    if (count == mContentChannelCount) return;
    // Lists are remembered by the content's channel count. If that goes from 6 to 2 and back, the
    // list for 6 is put aside here and later restored with its assignments, while the list for 2
    // is put aside in turn.
    mFormerChannels.push_back({mContentChannelCount, mSecondaryContent, mAudioChannelLayout});
    mContentChannelCount = count;
    const auto former = std::ranges::find(mFormerChannels, count, &FormerChannels::mContentChannelCount);
    if (former == mFormerChannels.end()) return UpdateChannelsFromContent();
    StoreSecondaryContents(std::move(former->mContents));
    mAudioChannelLayout = std::move(former->mLayout);
    // Erased once used, so each count has at most one entry.
    mFormerChannels.erase(former);
    NotifyDirect(AudioClipChannelsChangedMessage(this));
}

bool AudioClip::CollapseMonoAsStereo()
{
    if (!PlaysOneChannelTwice()) return false;
    StoreSecondaryContents({MakeObject<SecondaryContent>(mSecondaryContent[0]->GetContent(), 0)});
    mAudioChannelLayout = MakeDefaultAudioChannelLayout(1);
    return true;
}

ZB::AudioChannelType AudioClip::GetAudioChannelType() const { return GetChannelTypeOf(mSecondaryContent.size()); }

void AudioClip::SetAudioChannelType(ZB::AudioChannelType inChannelType)
{
    const UInt32 count = ZB::GetAudioChannelCount(inChannelType);
    SecondaryContents contents = mSecondaryContent;
    if (count < contents.size()) contents.resize(count);
    while (contents.size() < count) {
        // A new channel plays the content's channel of the same index if the content's type
        // reaches inChannelType. If not, 16 channels are filled up with -1 and other types with
        // channel 0, so mono made stereo plays channel 0 on both.
        const bool isInContent = IAudioRenderableRef(GetContent())->GetAudioChannelType() >= inChannelType;
        const SInt32 other = inChannelType == ZB::kAudioChannelType_16Channel ? -1 : 0;
        contents.push_back(
            MakeObject<SecondaryContent>(GetContent(), isInContent ? static_cast<SInt32>(contents.size()) : other));
    }
    ZB::AudioChannelLayout layout = MakeDefaultAudioChannelLayout(count);
    ChangeModel(GetDataLock(), [&] {
        // A placed clip needs another panner, so without memory to say so, nothing changes.
        NotifyClipChanged();
        MessagePool::RequireAllMessages();
        // The list goes in before the layout, as SetAudioChannelLayout checks that their sizes
        // match.
        SwapSecondaryContents(contents);
        SetAudioChannelLayout(std::move(layout));
    });
}

void AudioClip::SetAudioChannelLayout(ZB::AudioChannelLayout inLayout)
{
    mAudioChannelLayout.swap(inLayout);
    QELCORE_ASSERT(mAudioChannelLayout.size() == mSecondaryContent.size(),
                   "This function will need to make sure the secondary content matches the audio channel layout");
}

// A rate ratio of 1.25 at playback speed 2 gives 2.5.
double AudioClip::GetEffectiveSpeed() const { return GetContent()->GetRateRatio(GetFrameRate()) * GetPlaybackSpeed(); }

}
