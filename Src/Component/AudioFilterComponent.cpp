#include "AudioFilterComponent.h"
#include "FilterParams.h"
#include "KnownEffects.h"
#include <CV/Project/IProjectLoadSupport.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <Core/UnannouncedSound.h>
#include <Sonarium/Sonarium.h>
#include <Utils/HostEffect.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>
#include <Zephyrbase/Control.h>
#include <qelcore/Error.h>
#include <qelcore/String.h>

namespace CV {

using qelcore::config::Localizer;

CV_CREATABLE_CLASS(AudioFilterComponent)

namespace {
constexpr UInt32 kBypassParam = 0;
constexpr UInt32 kFirstFilterParam = 1;

ImmutableString GetBypassName()
{
    return ImmutableString::CreateDynamic(
        Localizer::GetString("$$$/Velquor/Corvel/AudioFilterComponent/Bypass=Bypass"));
}

ZB::ParamType GetSerializeableType(SInt32 inType)
{
    QELCORE_ASSERT(inType == ZB::kParamType_Bool || inType == ZB::kParamType_Float32,
                   "An audio parameter is a bool or a float.");
    return inType == ZB::kParamType_Bool ? ZB::kParamType_Bool : ZB::kParamType_Float32;
}

void ReleaseFilter(const SN::IAudioFilterRef& inFilter) noexcept
{
    TryEffectNoThrow([&] { inFilter->ComponentDestroyed(); });
}
}

AudioFilterComponentRef AudioFilterComponent::Create(const SN::IAudioFilterRef& inFilter, SInt32 inFilterIndex,
                                                     ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inFilter != NULL);
    const auto component = CreateOffline(inFilter->GetMatchName(), inFilterIndex, inChannelType, inFrameRate, {});
    component->SetAudioFilter(inFilter);
    return component;
}

AudioFilterComponentRef AudioFilterComponent::CreateOffline(const ImmutableString& inMatchName, SInt32 inFilterIndex,
                                                            ZB::AudioChannelType inChannelType,
                                                            const FrameRate& inFrameRate,
                                                            const std::vector<OfflineComponentParam>& inParams)
{
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    const auto component = MakeObject<AudioFilterComponent>();
    component->mFilterMatchName = inMatchName;
    component->mFilterIndex = inFilterIndex;
    component->SetChannelType(inChannelType);
    component->SetFrameRate(inFrameRate);
    for (const OfflineComponentParam& param : inParams)
        component->AddParam(CreateAudioComponentParam(GetSerializeableType(param.mType)));
    return component;
}

AudioFilterComponent::~AudioFilterComponent()
{
    if (mFilter) ReleaseFilter(mFilter);
}

void AudioFilterComponent::SetAudioFilter(const SN::IAudioFilterRef& inFilter)
{
    QELCORE_REQUIRE(inFilter != NULL);
    QELCORE_REQUIRE(mFilter == NULL);
    QELCORE_REQUIRE(IAudioProcessorRef(inFilter) != NULL);
    QELCORE_REQUIRE(inFilter->GetMatchName() == mFilterMatchName);

    const OnFailure takeBack([&] {
        TryEffectNoThrow([&] { DisconnectParams(GetParams()); });
        ReleaseFilter(inFilter);
    });
    const UTF16String displayName = inFilter->GetDisplayName();
    // A new component takes the values that the filter came with, so that filter is given no state.
    if (GetParamCount() != 0 || !mOpaqueData.IsEmpty()) inFilter->SetOpaqueData(mOpaqueData);
    ConnectParams(inFilter, GetParams());
    SetDisplayName(displayName);
    mFilter = inFilter;
}

// Makes inParams the component's, completed to what the filter needs. Values that are there reach the filter.
void AudioFilterComponent::ConnectParams(const SN::IAudioFilterRef& inFilter, ComponentParams inParams)
{
    const UInt32 usedCount = kFirstFilterParam + GetFilterParamCount(inFilter);
    if (inParams.size() < usedCount) inParams.resize(usedCount);
    const auto describe = [](const IComponentParamRef& inParam, const ImmutableString& inName,
                             const ImmutableString& inUnits, SInt32 inControlType, const ZB::ParamValuePtr& inControl) {
        const IComponentParamPrivateRef param(inParam);
        param->SetName(inName, /*inNotify=*/false);
        param->SetUnitsString(inUnits);
        param->SetParameterControlType(inControlType);
        param->ReplaceControl(inControl, /*inKeepValue=*/true);
    };

    IComponentParamRef& bypass = inParams[kBypassParam];
    const auto bypassValue = std::make_shared<ZB::ParamValue<bool>>(false);
    if (bypass && IsAudioParam(bypass, ZB::kParamType_Bool))
        describe(bypass, GetBypassName(), {}, kParamControlType_Switch, bypassValue);
    else bypass = CreateBoolAudioComponentParam(GetBypassName(), bypassValue);

    std::vector<ZB::IControlRef> controls;
    for (UInt32 index = 0; kFirstFilterParam + index < usedCount; ++index) {
        IComponentParamRef& param = inParams[kFirstFilterParam + index];
        const auto filterIndex = static_cast<SInt32>(index);
        const auto name = ImmutableString::CreateDynamic(inFilter->GetParameterName(filterIndex));
        const auto units = ImmutableString::CreateDynamic(inFilter->GetParameterUnits(filterIndex));
        const auto control = std::make_shared<SN::AudioFilterControl>(inFilter, filterIndex);
        const bool isInverted = IsInvertedAudioParam(mFilterMatchName, index);
        if (param && IsAudioParam(param, ZB::kParamType_Float32)) {
            describe(param, name, units, kParamControlType_Slider, control);
            SetParamBounds(param, 1);
            if (isInverted) IComponentParamPrivateRef(param)->SetInverted(true);
        } else {
            param = CreateFloatAudioComponentParam(name, units, control, 0, 1, /*inRangeLocked=*/true, isInverted);
        }
        controls.emplace_back(param);
    }
    inFilter->SetParameterControls(controls);
    if (inParams != GetParams()) Component::TakeParams(inParams);
    mUsedParamCount = usedCount;
}

// A copied parameter still tells its values to the filter of its source.
void AudioFilterComponent::DisconnectParams(const ComponentParams& inParams)
{
    for (const IComponentParamRef& param : inParams)
        if (IsAudioParam(param, ZB::kParamType_Float32))
            IComponentParamPrivateRef(param)->ReplaceControl(std::make_shared<ZB::ParamValue<float>>(),
                                                             /*inKeepValue=*/true);
}

void AudioFilterComponent::GiveValuesToFilter() const noexcept
{
    TryEffectNoThrow([&] {
        for (UInt32 index = kFirstFilterParam; index < mUsedParamCount; ++index) {
            const ZB::ParamValuePtr control = IComponentParamPrivateRef(GetParam(index))->GetControl();
            auto& typedControl = static_cast<ZB::ParamValue<float>&>(*control);
            typedControl.SetValue(typedControl.GetValue());
        }
    });
}

void AudioFilterComponent::TakeParams(const ComponentParams& inParams)
{
    DisconnectParams(inParams);
    const OnFailure takeBack([&] { GiveValuesToFilter(); });
    if (mFilter) ConnectParams(mFilter, inParams);
    else Component::TakeParams(inParams);
}

void AudioFilterComponent::CopyInit(const AudioFilterComponent& inSource)
{
    AudioComponentImpl::CopyInit(inSource);
    mFilterMatchName = inSource.mFilterMatchName;
    mFilterIndex = inSource.mFilterIndex;
    mOpaqueData = inSource.GetCurrentOpaqueData();
    if (!inSource.mFilter) return;
    DisconnectParams(GetParams());
    TryEffect([&] {
        const SN::IAudioFilterRef filter = inSource.mFilter->Clone();
        QELCORE_REQUIRE(filter != inSource.mFilter, "An audio filter has not copied itself.");
        SetAudioFilter(filter);
    });
}

IComponentRef AudioFilterComponent::Clone() const { return MakeCopy(*this); }

ZB::BinaryData AudioFilterComponent::GetCurrentOpaqueData() const
{
    ZB::BinaryData data;
    return mFilter && TryEffect([&] { mFilter->GetOpaqueData(data); }) ? data : mOpaqueData;
}

bool AudioFilterComponent::GetFilterFlag() const
{
    bool flag = false;
    if (mFilter) TryEffect([&] { flag = mFilter->GetFilterFlag(); });
    return flag;
}

SInt64 AudioFilterComponent::SelectPreset(SInt32 inPreset)
{
    const SInt64 answer = mFilter->SelectPreset(inPreset, /*inFlag=*/true);
    NoteUnannouncedSound();
    return answer;
}

UTF16String AudioFilterComponent::GetDisplayName() const
{
    if (!mFilter) return {};
    if (mFilterIndex < 0) return mFilter->GetDisplayName();
    const UTF16String effect = Localizer::GetString("$$$/Velquor/Corvel/AudioFilterComponent/Effect=Effect");
    return effect + qelcore::utility::NumberToString(SInt64(mFilterIndex) + 1) + u": " + mFilter->GetDisplayName();
}

std::vector<UTF16String> AudioFilterComponent::GetPresetNames() const
{
    std::vector<UTF16String> names;
    const SInt32 count = GetPresetCount();
    for (SInt32 preset = 0; preset < count; ++preset) names.push_back(GetPresetName(preset));
    return names;
}

IActionRef AudioFilterComponent::CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset,
                                                              bool inIgnoreEmpty)
{
    const auto actions = CompoundAction::Create();
    const OnFailure takeBack([&] { GiveValuesToFilter(); });
    mFilter->SelectPreset(inPreset, /*inFlag=*/false);
    for (UInt32 index = kFirstFilterParam; index < mUsedParamCount; ++index) {
        const IComponentParamRef param = GetParam(index);
        const float value = mFilter->GetParameterValue(static_cast<SInt32>(index - kFirstFilterParam));
        const bool asKeyframe = param->IsTimeVarying() && (inIgnoreEmpty || !param->IsEmpty());
        actions->AddAction(CreateSetOrKeyAction(param, ZB::Keyframe<float>(inTime, value), asKeyframe));
    }
    GiveValuesToFilter(); // it sounds as its controls stand until the action runs
    return actions;
}

SInt32 AudioFilterComponent::GetDelay() const
{
    constexpr SInt32 kMaxDelay = 1 << 24; // minutes of sound; more is nonsense, as is less than none
    SInt32 delay = 0;
    if (mFilter) TryEffectNoThrow([&] { delay = mFilter->GetDelay(); });
    return delay >= 0 && delay <= kMaxDelay ? delay : 0;
}

Result AudioFilterComponent::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                            SN::IAudioProcessorRef& outProcessor)
{
    if (!mFilter) return SN::kNoProcessorNode;
    AudioFilterComponentRef rendered = this;
    if (inContext->UsesOwnFilterInstances()) {
        bool needsOwnInstance = false;
        if (!TryEffect([&] { needsOwnInstance = mFilter->NeedsOwnInstance(); })) return SN::kNoProcessorNode;
        if (needsOwnInstance) rendered = MakeCopy(*this);
        else if (IsNeutralVolume(*this, FindVolume(mFilterMatchName))) return SN::kNoProcessorNode;
        if (rendered->IsOffline()) return SN::kNoProcessorNode;
    }
    SN::AudioParams params = rendered->GetRenderableParams();
    params.resize(rendered->mUsedParamCount);
    return SN::SonariumFactory::CreateAudioFilterRenderer(inContext, GetFrameRate(), rendered->mFilter, params,
                                                          outProcessor);
}

void AudioFilterComponent::AppendHash(AudioHashAccumulator& ioHash, bool inForce)
{
    AudioHashAccumulator own;
    own.AddValue(mFilterIndex);
    AppendParamHashes(own, inForce);
    if (mFilter) TryEffect([&] { IAudioProcessorRef(mFilter)->AppendHash(own, inForce); });
    AppendMixedHash(ioHash, own);
}

void AudioFilterComponent::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(2, "AudioFilterComponent");
    ioPart.Value("FilterMatchName", mFilterMatchName);
    ioPart.Value("FilterIndex", mFilterIndex);
    ZB::BinaryData opaqueData = GetCurrentOpaqueData();
    ioPart.Value("OpaqueData", opaqueData);
    ioPart.Value("FilterPreset", AsUnsigned(mFilterPreset));
    AudioComponentImpl::Serialize(ioPart);
    if (ioPart.IsWriting()) return;
    mOpaqueData = opaqueData;
    RenameAudioEffect(mFilterMatchName);
}

void AudioFilterComponent::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    if (mFilter) return;
    TryEffect([&] {
        const auto filter = inLoadSupport->FindAudioFilter(mFilterMatchName, GetChannelType(), GetFrameRate());
        if (IAudioProcessorRef(filter) && filter->GetMatchName() == mFilterMatchName) SetAudioFilter(filter);
    });
    if (!mFilter) LogMissingEffect(inLoadSupport, ioContext, kMissingAudioFilter, mFilterMatchName);
}

}
