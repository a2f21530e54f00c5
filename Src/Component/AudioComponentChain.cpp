/*
 * Keeps the audio processors of a chain in order, gives them common channels, frame rate and
 * automation mode, and computes the delays in front of its sends. New settings are passed on to
 * the components that exist, while defaults that are made later get them through Configure.
 * Effects are addressed by slot, and FindSlotPosition turns a slot into a place in the list. For
 * storage, volumes that equal the defaults are replaced by one flag, and after loading the chain
 * makes them again from its channel type and frame rate.
 */
#include "AudioFilterComponent.h"
#include "KnownEffects.h"
#include "StoredDefaults.h"
#include <CV/Audio/AudioChannels.h>
#include <CV/Audio/IAudioMeter.h>
#include <Component/ComponentChain.h>
#include <Component/Mixer/AudioSend.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <limits>

namespace CV {

/// A chain of audio processors that share its channels, sample rate and automation mode. Its defaults are the volume,
/// in the first place, and the channel volume behind it; one flag stands for both.
class AudioComponentChain final : public IAudioComponentChain, public ISerializeable, public ComponentChain {
    ULVO_OBJECT(AudioComponentChain, IAudioComponentChain, ISerializeable, ComponentChain)
public:
    AudioComponentChain() = default;
    AudioComponentChain(ZB::AudioChannelType inChannelType, ZB::AudioChannelLayout inChannels, FrameRate inFrameRate)
        : mChannelType(inChannelType), mChannelLayout(std::move(inChannels)), mFrameRate(inFrameRate)
    {
    }
    // Takes over the settings before the components, so that Configure would already find them.
    // The automation mode comes last and through its setter, because the copied components must be
    // told too.
    void CopyInit(const AudioComponentChain& inSource);
    IComponentChainRef Clone() const override { return MakeCopy(*this); }
    bool IsVideo() const override { return false; }

    void GetProcessors(std::vector<IAudioProcessorRef>& ioProcessors) const override;
    SInt32 GetComponentDelay() const override;
    void GetDelayDependencies(std::vector<SN::DelayDependency>& ioDependencies) const override;
    void SetAutomationMode(SInt32 inAutomationMode) override;
    void SetFrameRate(const FrameRate& inFrameRate) override;
    void SetChannelType(ZB::AudioChannelType inChannelType) override;
    IActionRef CreateSetFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter, bool inPreFader) override;
    IActionRef CreateRemoveFilterAction(SInt32 inIndex) override;
    IAudioComponentConfigRef GetFader() const override { return FindPart(kAudioComponentType_Fader); }
    IAudioMeterRef GetMeter() const override { return IAudioMeterRef(FindPart(kAudioComponentType_Meter)); }
    SInt32 GetAutomationMode() const override { return mAutomationMode; }
    ZB::AudioChannelType GetChannelType() const override { return mChannelType; }
    FrameRate GetFrameRate() const override { return mFrameRate; }

    static constexpr StoredClass kStored{"AudioComponentChain", kAudioComponentChainClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    static constexpr UInt32 kDefault_Volume = 1;
    // These are places in the chain as well as indices into what MakeDefaults answers, so the
    // volume has to be made first.
    static constexpr UInt32 kVolumeIndex = 0;
    static constexpr UInt32 kChannelVolumeIndex = 1;

    bool Accepts(const IComponentRef& inComponent) const override;
    void Configure(const IComponentRef& inComponent) const override;
    void OnComponentsChanged(const ComponentList& inComponents) override;
    std::vector<PlacedComponent> MakeDefaults(UInt32 inDefaults) const override;
    // The one flag stands for both volumes, so the answer is 2 whatever is passed in. MakeDefaults
    // may yield fewer, if the factory has no channel volume or there is no factory.
    UInt32 CountDefaults(UInt32 inDefaults) const override { return kChannelVolumeIndex + 1; }
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    IAudioComponentConfigRef FindPart(AudioComponentType inType) const;
    void TakeOutDefaults(Contents& ioContents) const;

    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_None;
    SInt32 mAutomationMode = kAutomationMode_Read;
    ZB::AudioChannelLayout mChannelLayout;
    FrameRate mFrameRate;
};

CV_CREATABLE_CLASS(AudioComponentChain)

IAudioComponentChainRef CreateAudioComponentChain(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate)
{
    // Here the layout follows from the type; the overload below goes the other way and finds the
    // type from the labels.
    return MakeObject<AudioComponentChain>(inChannelType, ZB::CreateAudioChannelLayout(inChannelType), inFrameRate);
}

IAudioComponentChainRef CreateAudioComponentChain(const ZB::AudioChannelLayout& inChannels,
                                                  const FrameRate& inFrameRate)
{
    ZB::AudioChannelType type = GetAudioChannelTypeFromLabels(inChannels);
    // Labels that fit no known type still make a usable chain: it is marked as custom and keeps
    // the layout it was given.
    if (type == ZB::kAudioChannelType_None) type = ZB::kAudioChannelType_Custom;
    return MakeObject<AudioComponentChain>(type, inChannels, inFrameRate);
}

namespace {
bool IsPart(const IComponentRef& inComponent, AudioComponentType inType)
{
    // Components without an audio configuration are simply no part. The type is tested as a bit
    // mask, so a component that is several things at once matches each of them.
    const IAudioComponentConfigRef config(inComponent);
    return config && (config->GetAudioComponentType() & inType) != 0;
}

enum class Bypassed { kSkip, kCount };

/// Answers the delay of all components. inVisit gets each send with the delay of those in front of it.
template <class List, class Visit>
SInt32 WalkDelays(const List& inComponents, Bypassed inBypassed, const Visit& inVisit)
{
    // The sum is formed in 64 bits and cut off at the largest SInt32, so long delays cannot
    // overflow into negative ones.
    constexpr SInt64 kLongest = std::numeric_limits<SInt32>::max();
    SInt32 delay = 0;
    for (const IComponentRef& component : inComponents) {
        // The send is visited before its own delay is added, and before the bypass test, so
        // bypassed sends are reported too. With 100 samples in front of a send without delay and
        // 50 behind it, the send gets 100 and the result is 150.
        if (const AudioSendRef send(component); send) inVisit(*send.Get(), delay);
        if (component->IsBypassed() && inBypassed == Bypassed::kSkip) continue;
        delay = static_cast<SInt32>(std::min(SInt64(delay) + IAudioProcessorRef(component)->GetDelay(), kLongest));
    }
    return delay;
}

/// For the documents that we write. The mix asks GetDelayDependencies.
template <class List> void UpdateSendDelays(const List& inComponents)
{
    // Bypassed components count here, so the stored value does not depend on what is bypassed at
    // the moment.
    WalkDelays(inComponents, Bypassed::kCount, [](AudioSend& ioSend, SInt32 inDelay) { ioSend.SetPreroll(inDelay); });
}

IComponentRef FindFilterInSlot(const ComponentChain& inChain, SInt32 inSlot)
{
    for (const IComponentRef& component : inChain.GetComponentList())
        if (const IAudioFilterComponentRef filter(component); filter && filter->GetFilterIndex() == inSlot)
            return component;
    return {};
}

struct SetFilterAction {
    ComponentChainRef mChain;
    AudioFilterComponentRef mFilter;
    bool mPreFader;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const SInt32 slot = mFilter->GetFilterIndex();
        // The former effect goes first and the position is found afterwards, in the shortened
        // list. Found before the removal, it could be one too high.
        if (const IComponentRef former = FindFilterInSlot(*mChain.Get(), slot))
            mChain->CreateRemoveComponentAction(former)->Commit(inTransaction);
        const UInt32 position = FindSlotPosition(mChain->GetComponents(), /*inIsSend=*/false, slot, mPreFader);
        mChain->CreateInsertComponentAction(mFilter, position)->Commit(inTransaction);
    }
};

struct RemoveFilterAction {
    ComponentChainRef mChain;
    SInt32 mSlot;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const IComponentRef filter = FindFilterInSlot(*mChain.Get(), mSlot);
        QELCORE_ASSERT(filter != NULL, "The effect slot is empty.");
        // An empty slot ends in an exception, so the dereference below never sees an empty filter.
        if (!filter) throw exInvalidComponentIndex();
        mChain->CreateRemoveComponentAction(filter)->Commit(inTransaction);
    }
};
}

// Finds the index at which an effect or a send has to be inserted to keep the order of the slots.
// The answer is the first component that must come later, or the end of the list if there is none.
UInt32 FindSlotPosition(const Components& inComponents, bool inIsSend, SInt32 inIndex, bool inPreFader)
{
    const auto isMeter = [](const IComponentRef& inComponent) {
        return IsPart(inComponent, kAudioComponentType_Meter);
    };
    // Effects stand in front of all sends, and both are sorted by their own index. For slot 2
    // among effects in slots 0, 1 and 3, the search passes the first two and stops at index 2. In
    // front of the fader, the fader and the meter also end the search.
    const auto comesLater = [&](const IComponentRef& inComponent) {
        if (const IAudioSendComponentRef send(inComponent); send) return !inIsSend || send->GetSendIndex() >= inIndex;
        if (const IAudioFilterComponentRef filter(inComponent); filter)
            return !inIsSend && filter->GetFilterIndex() >= inIndex;
        return inPreFader && (IsPart(inComponent, kAudioComponentType_Fader) || isMeter(inComponent));
    };
    // What goes behind the fader is searched for from the meter on, so effects and sends in front
    // of it have no say. In a chain without a meter the place is the end.
    const auto first = inPreFader ? inComponents.begin() : std::ranges::find_if(inComponents, isMeter);
    return static_cast<UInt32>(std::find_if(first, inComponents.end(), comesLater) - inComponents.begin());
}

void AudioComponentChain::CopyInit(const AudioComponentChain& inSource)
{
    mChannelType = inSource.mChannelType;
    mChannelLayout = inSource.mChannelLayout;
    mFrameRate = inSource.mFrameRate;
    ComponentChain::CopyInit(inSource);
    SetAutomationMode(inSource.mAutomationMode);
}

bool AudioComponentChain::Accepts(const IComponentRef& inComponent) const
{
    // Both interfaces are needed: the setters and WalkDelays use them later without testing again.
    return IAudioComponentConfigRef(inComponent) && IAudioProcessorRef(inComponent);
}

void AudioComponentChain::Configure(const IComponentRef& inComponent) const
{
    // Brings a component to the settings of the chain. It is const because only the component
    // changes, not the chain.
    const IAudioComponentConfigRef config(inComponent);
    config->SetFrameRate(mFrameRate);
    // A component that has the right type already is spared the change.
    if (config->GetChannelType() != mChannelType) config->SetChannelType(mChannelType);
    config->SetChannelLayout(mChannelLayout);
    config->SetAutomationMode(mAutomationMode);
}

// Any insertion, removal or move can change what lies in front of a send, so all stored delays are
// computed anew.
void AudioComponentChain::OnComponentsChanged(const ComponentList& inComponents) { UpdateSendDelays(inComponents); }

void AudioComponentChain::SetAutomationMode(SInt32 inAutomationMode)
{
    mAutomationMode = inAutomationMode;
    // Only components that exist are told. Defaults still to be made get the mode in MakeDefaults,
    // from mAutomationMode.
    ForEachMade([&](const IComponentRef& inComponent) {
        IAudioComponentConfigRef(inComponent)->SetAutomationMode(inAutomationMode);
    });
}

void AudioComponentChain::SetFrameRate(const FrameRate& inFrameRate)
{
    // A rate of zero is refused before anything is changed, so chain and components keep agreeing.
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    mFrameRate = inFrameRate;
    ForEachMade(
        [&](const IComponentRef& inComponent) { IAudioComponentConfigRef(inComponent)->SetFrameRate(inFrameRate); });
}

void AudioComponentChain::SetChannelType(ZB::AudioChannelType inChannelType)
{
    if (inChannelType == mChannelType) return;
    const ZB::AudioChannelLayout& layout = GetStandardLayout(inChannelType);
    // Room for the layout is reserved up front, so that the assignment at the end need not
    // allocate after the components have been switched.
    mChannelLayout.reserve(layout.size());
    const auto tellComponents = [&](ZB::AudioChannelType inType) {
        ForEachMade(
            [&](const IComponentRef& inComponent) { IAudioComponentConfigRef(inComponent)->SetChannelType(inType); });
    };
    // If a component throws, those already told go back to the old type. That works because
    // mChannelType is changed only after all of them have accepted the new one.
    const OnFailure takeBack([&] { tellComponents(mChannelType); });
    tellComponents(inChannelType);
    mChannelType = inChannelType;
    mChannelLayout = layout;
}

void AudioComponentChain::GetProcessors(std::vector<IAudioProcessorRef>& ioProcessors) const
{
    for (const IComponentRef& component : GetComponentList())
        if (!component->IsBypassed()) ioProcessors.emplace_back(component);
}

SInt32 AudioComponentChain::GetComponentDelay() const
{
    // Skips bypassed components just as GetProcessors does, so the delay belongs to the processors
    // that really run.
    return WalkDelays(GetComponentList(), Bypassed::kSkip, [](const AudioSend&, SInt32) {});
}

void AudioComponentChain::GetDelayDependencies(std::vector<SN::DelayDependency>& ioDependencies) const
{
    // Each send reports the delay from itself to the end of the chain. With 150 in all and 100 in
    // front of the send, that is 50.
    const SInt32 wholeDelay = GetComponentDelay();
    WalkDelays(GetComponentList(), Bypassed::kSkip, [&](const AudioSend& inSend, SInt32 inDelay) {
        ioDependencies.push_back({inSend.GetTargetID(), wholeDelay - inDelay});
    });
}

IAudioComponentConfigRef AudioComponentChain::FindPart(AudioComponentType inType) const
{
    // The first match wins, and an empty reference says that the chain has no such part.
    for (const IComponentRef& component : GetComponentList())
        if (IsPart(component, inType)) return IAudioComponentConfigRef(component);
    return {};
}

IActionRef AudioComponentChain::CreateSetFilterAction(SInt32 inIndex, const SN::IAudioFilterRef& inFilter,
                                                      bool inPreFader)
{
    // Slots run from 0 to kEffectSlotCount - 1.
    QELCORE_REQUIRE(inIndex >= 0 && inIndex < kEffectSlotCount);
    // The component is made together with the action, so it takes the channel type and frame rate
    // that the chain has now, not those at commit.
    const auto filter = AudioFilterComponent::Create(inFilter, inIndex, mChannelType, mFrameRate);
    return CreateAction(SetFilterAction{this, filter, inPreFader});
}

IActionRef AudioComponentChain::CreateRemoveFilterAction(SInt32 inIndex)
{
    QELCORE_REQUIRE(inIndex >= 0 && inIndex < kEffectSlotCount);
    return CreateAction(RemoveFilterAction{this, inIndex});
}

std::vector<PlacedComponent> AudioComponentChain::MakeDefaults(UInt32 inDefaults) const
{
    const IIntrinsicAudioFilterFactoryRef factory = ComponentFactory::GetIntrinsicAudioFilterFactory();
    // Without a factory there is nothing to make, and the answer is an empty list, not an error.
    if (!factory) return {};
    std::vector<PlacedComponent> made{{factory->CreateVolumeComponent(mChannelType, mFrameRate), kVolumeIndex}};
    // The factory may have no channel volume for these channels; the volume then stands alone.
    if (const IComponentRef channelVolume = factory->CreateChannelVolumeComponent(mChannelType, mFrameRate))
        made.push_back({channelVolume, kChannelVolumeIndex});
    // The factory knows only channel type and frame rate; the layout and the automation mode come
    // from here.
    for (const PlacedComponent& place : made) Configure(place.mComponent);
    return made;
}

// A load makes both volumes, so neither is taken out while a channel volume has to stay.
void AudioComponentChain::TakeOutDefaults(Contents& ioContents) const
{
    // Takes the volumes out of a copy of the contents if they would be stored just like fresh
    // defaults, and sets the flag in their place. In all other cases the contents stay as they
    // are.
    Components& components = ioContents.mComponents;
    if (components.empty() || !components.front()->IsIntrinsic()) return;
    // Everything the defaults depend on goes into the kind, so the comparison is made with
    // defaults of the same format.
    const DefaultKind kind{.mFlag = kDefault_Volume,
                           .mChannelType = mChannelType,
                           .mChannelLayout = mChannelLayout,
                           .mFrameRate = mFrameRate};
    const auto made = GetStoredDefaults(kind, [&] { return MakeUsableDefaults(kDefault_Volume); });
    const auto isDefault = [&](UInt32 inIndex) {
        // Both lists may be shorter than two, so the index is checked against the smaller size
        // first.
        return inIndex < std::min(components.size(), made->size()) &&
               IsStoredAs(components[inIndex], *(*made)[inIndex]);
    };
    if (!isDefault(kVolumeIndex)) return;
    // The first component that stays. If both volumes are defaults, 1 + 1 skips two; if only the
    // first one is, 0 + 1 skips one.
    const auto rest = components.begin() + (isDefault(kChannelVolumeIndex) ? kChannelVolumeIndex : kVolumeIndex) + 1;
    const auto isChannelVolume = [](const IComponentRef& inComponent) {
        const IAudioFilterComponentRef filter(inComponent);
        return filter && FindVolume(filter->GetMatchName()) == Volume::OfEachChannel;
    };
    // With a default volume and a changed channel volume, the latter is found here and both are
    // stored in full. Otherwise the load would add a second channel volume.
    if (std::any_of(rest, components.end(), isChannelVolume)) return;
    components.erase(components.begin(), rest);
    ioContents.mDefaults = kDefault_Volume;
}

void AudioComponentChain::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "AudioComponentChain");
    // Writing works on the contents as they are, and reading starts with empty ones, which
    // TakeOutDefaults leaves alone.
    Contents contents = ioPart.IsWriting() ? GetContents() : Contents();
    if (contents.mDefaults == 0) TakeOutDefaults(contents);
    bool hasDefaultVolume = contents.mDefaults != 0;
    ioPart.Value("DefaultVol", hasDefaultVolume, false);
    ComponentChain::Serialize(ioPart, contents.mComponents);
    ioPart.Value("ChannelType", mChannelType);
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("AutomationMode", AsUnsigned(mAutomationMode));
    // Documents before version 3 have no layout; for them it is worked out from the channel type
    // below.
    ioPart.Value("AudioChannelLayout", mChannelLayout, Since{3});
    // The rest repairs and applies what was read, so writing must not get there: it would change
    // the chain that is being saved.
    if (ioPart.IsWriting()) return;

    // A stored rate that is zero or negative cannot be used for timing and is replaced by 48000
    // Hz.
    if (mFrameRate.GetTicksPerFrame() <= 0) mFrameRate = qelmediatypes::kFrameRate_Audio48000;
    if (mChannelLayout.empty() && ZB::GetAudioChannelCount(mChannelType) != 0)
        mChannelLayout = ZB::CreateAudioChannelLayout(mChannelType);
    // Set only after channel type, layout and frame rate are in order, because the defaults are
    // made from them.
    SetUnmadeDefaults(hasDefaultVolume ? kDefault_Volume : 0);
    // The mode was read after the components, so they have to be told now.
    SetAutomationMode(mAutomationMode);
}

// Filters that were found may have brought new parameters, and other delays than they had at the save.
void AudioComponentChain::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // The base class goes first, so that the mode and the delays below reach the components as
    // they are after the load.
    ComponentChain::CompleteLoad(inLoadSupport, ioContext);
    SetAutomationMode(mAutomationMode);
    UpdateSendDelays(GetContents().mComponents);
}

}
