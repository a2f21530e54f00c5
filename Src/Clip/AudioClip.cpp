#include <CV/Core/SerializationErrors.h>
#include <Clip/AudioClip.h>
#include <Clip/ClipChannels.h>
#include <Content/IContentPrivate.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <algorithm>
#include <mutex>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(SecondaryContent)
CV_CREATABLE_CLASS(AudioClip)

static std::mutex sChannelsLock; // for the lists of all clips; never held around a call

void SecondaryContent::Serialize(StoredPart& ioPart)
{
    if (ioPart.IsWriting() && !mContent) return;
    ioPart.Object("Content", mContent);
    ioPart.Value("ChannelIndex", AsUnsigned(mChannelIndex));
    // Older readers turned -1 into the highest number.
    if (ioPart.IsReading() && mChannelIndex == Ulvo::Limits<SInt32>::Max()) mChannelIndex = -1;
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
    StoreSecondaryContents(inSource.mSecondaryContent);
    mContentChannelCount = CountChannelsOf(GetContent());
    mAudioChannelLayout = MakeDefaultAudioChannelLayout(mSecondaryContent.size());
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
    if (mAudioChannelLayout.empty()) mAudioChannelLayout = MakeDefaultAudioChannelLayout(mSecondaryContent.size());
}

void AudioClip::VisitParts(const PartVisitor& inVisit)
{
    Clip::VisitParts(inVisit);
    for (const auto& secondary : mSecondaryContent)
        if (secondary->GetContent().Get() != GetContent().Get()) inVisit(secondary->GetContent());
}

OtherContents::OtherContents(Clip& ioClip, const std::vector<IContentRef>& inContents)
    : Node("OtherContents"), mClip(ClipRef(&ioClip))
{
    for (const IContentRef& content : inContents) mContents.emplace_back(this) = content;
}

void OtherContents::OnChildMessage(const Message& inMessage)
{
    if (!MessageCast<ContentChangedMessage>(inMessage) && !MessageCast<ContentMediaOnlineMessage>(inMessage)) return;
    if (const ClipRef clip(mClip.Get()); clip) clip->NotifyClipChanged();
}

void AudioClip::ListenTo(const SecondaryContents& inContents)
{
    const IContentRef own = GetContent();
    std::vector<IContentRef> others;
    // A clip of a sequence plays that on all channels, whatever is assigned.
    if (own && own->GetContentType() == kContentType_Media) {
        for (const auto& secondary : inContents) {
            const IContentRef& content = secondary->GetContent();
            const bool isOther =
                content && content.Get() != own.Get() && content->GetContentType() == kContentType_Media;
            if (isOther && std::ranges::find(others, content) == others.end()) others.push_back(content);
        }
    }
    mOtherContents = others.empty() ? InterfaceRef<OtherContents>() : MakeObject<OtherContents>(*this, others);
}

SecondaryContents AudioClip::GetSecondaryContents() const
{
    const std::lock_guard lock(sChannelsLock);
    return mSecondaryContent;
}

// The history may bring back what a link has taken away from the master clip. A clip keeps the content that it has
// itself.
static void ReplaceFormerContents(SecondaryContents& ioContents, const IContentRef& inOwnContent)
{
    for (auto& channel : ioContents) {
        const IContentRef& content = channel->GetContent();
        if (!content || content == inOwnContent) continue;
        const IContentRef present = IContentPrivateRef(content)->GetPresentContent();
        if (!present) channel = MakeObject<SecondaryContent>();
        else if (present != content) channel = MakeObject<SecondaryContent>(present, channel->GetChannelIndex());
    }
}

void AudioClip::SwapSecondaryContents(SecondaryContents& ioContents)
{
    ReplaceFormerContents(ioContents, GetContent());
    ListenTo(ioContents);
    const std::lock_guard lock(sChannelsLock);
    mSecondaryContent.swap(ioContents);
}

static void Replace(SecondaryContents& ioChannels, const ContentMap& inContents)
{
    for (auto& channel : ioChannels)
        if (const auto found = inContents.find(channel->GetContent()); found != inContents.end())
            channel = MakeObject<SecondaryContent>(found->second, channel->GetChannelIndex());
}

std::shared_ptr<SecondaryContents> AudioClip::Keep(SecondaryContents inContents)
{
    std::erase_if(mKeptContents, [](const auto& inKept) { return inKept.expired(); });
    const auto kept = std::make_shared<SecondaryContents>(std::move(inContents));
    mKeptContents.push_back(kept);
    return kept;
}

bool AudioClip::HasChannel(const IContentRef& inContent, SInt32 inChannelIndex)
{
    const IAudioRenderableRef renderable(inContent);
    return !renderable || static_cast<UInt32>(inChannelIndex) < CountChannels(renderable);
}

SecondaryContents AudioClip::WithSecondaryContent(const IContentRef& inContent, SInt32 inSourceChannel,
                                                  UInt32 inChannelToReplace) const
{
    QELCORE_REQUIRE(inChannelToReplace < mSecondaryContent.size());
    SecondaryContents contents = mSecondaryContent;
    contents[inChannelToReplace] = HasChannel(inContent, inSourceChannel)
                                       ? MakeObject<SecondaryContent>(inContent, inSourceChannel)
                                       : MakeObject<SecondaryContent>();
    return contents;
}

IContentRef AudioClip::GetSecondaryAssignment(UInt32 inClipChannel, SInt32& outSourceChannel) const
{
    QELCORE_ASSERT(inClipChannel < mSecondaryContent.size());
    if (inClipChannel >= mSecondaryContent.size()) return {};
    outSourceChannel = mSecondaryContent[inClipChannel]->GetChannelIndex();
    return mSecondaryContent[inClipChannel]->GetContent();
}

void AudioClip::ReplaceContents(const ContentMap& inContents)
{
    Clip::ReplaceContents(inContents);
    mFormerChannels.clear();
    SecondaryContents contents = mSecondaryContent;
    Replace(contents, inContents);
    StoreSecondaryContents(std::move(contents));
    for (const auto& kept : mKeptContents)
        if (const auto held = kept.lock(); held) Replace(*held, inContents);
}

void AudioClip::PlayAllChannels()
{
    StoreSecondaryContents(PlayChannelsOf(GetContent()));
    mAudioChannelLayout = MakeDefaultAudioChannelLayout(mSecondaryContent.size());
}

void AudioClip::ResetSecondaryContent()
{
    PlayAllChannels();
    mContentChannelCount = GetSecondaryContentCount();
    mFormerChannels.clear();
}

void AudioClip::UpdateChannelsFromContent()
{
    if (CountChannelsOf(GetContent()) == mSecondaryContent.size()) return;
    PlayAllChannels();
    NotifyDirect(AudioClipChannelsChangedMessage(this)); // often while its own messages are delivered
}

void AudioClip::FollowChannelsOfContent()
{
    const UInt32 count = CountChannelsOf(GetContent());
    if (count == mContentChannelCount) return;
    mFormerChannels.push_back({mContentChannelCount, mSecondaryContent, mAudioChannelLayout});
    mContentChannelCount = count;
    const auto former = std::ranges::find(mFormerChannels, count, &FormerChannels::mContentChannelCount);
    if (former == mFormerChannels.end()) return UpdateChannelsFromContent();
    StoreSecondaryContents(std::move(former->mContents));
    mAudioChannelLayout = std::move(former->mLayout);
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

double AudioClip::GetEffectiveSpeed() const { return GetContent()->GetRateRatio(GetFrameRate()) * GetPlaybackSpeed(); }

}
