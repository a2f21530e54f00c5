#include <Component/AudioComponentImpl.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/UnannouncedSound.h>
#include <iterator>

namespace CV {

void AudioComponentImpl::CopyInit(const AudioComponentImpl& inSource)
{
    Component::CopyInit(inSource);
    mAudioComponentType = inSource.mAudioComponentType;
    mFrameRate = inSource.mFrameRate;
    mChannelType = inSource.mChannelType;
    mChannelLayout = inSource.mChannelLayout;
}

const ZB::AudioChannelLayout& GetStandardLayout(ZB::AudioChannelType inChannelType)
{
    static const ZB::AudioChannelLayout sLayouts[] = {
        ZB::CreateAudioChannelLayout(ZB::kAudioChannelType_Mono),
        ZB::CreateAudioChannelLayout(ZB::kAudioChannelType_Stereo),
        ZB::CreateAudioChannelLayout(ZB::kAudioChannelType_51),
        ZB::CreateAudioChannelLayout(ZB::kAudioChannelType_16Channel),
    };
    static const ZB::AudioChannelLayout sNone;
    const auto index = static_cast<std::size_t>(inChannelType);
    return index < std::size(sLayouts) ? sLayouts[index] : sNone;
}

void AudioComponentImpl::SetChannelType(ZB::AudioChannelType inChannelType)
{
    if (inChannelType != ZB::kAudioChannelType_Custom) SetChannelLayout(GetStandardLayout(inChannelType));
    mChannelType = inChannelType;
}

void AudioComponentImpl::SetFrameRate(const FrameRate& inRate)
{
    QELCORE_REQUIRE(inRate != qelmediatypes::kFrameRate_Zero);
    mFrameRate = inRate;
}

// A damaged document may have given an offline effect a parameter that is no audio parameter.
void AudioComponentImpl::SetAutomationMode(SInt32 inAutomationMode)
{
    // Steps call this, so it must not allocate a copy of the list.
    for (UInt32 index = 0; index < GetParamCount(); ++index)
        if (const IAudioComponentParamPrivateRef audio(GetParam(index)); audio)
            audio->SetAutomationMode(inAutomationMode);
}

// The new ones play in the mode of those that they replace.
void AudioComponentImpl::SetParams(const ComponentParams& inParams)
{
    const IAudioComponentParamPrivateRef former(GetParamCount() != 0 ? GetParam(0) : IComponentParamRef());
    Component::SetParams(inParams);
    if (former) AudioComponentImpl::SetAutomationMode(former->GetAutomationMode());
    if (GetRootNode()) NoteUnannouncedSound();
}

void AudioComponentImpl::AppendParamHashes(AudioHashAccumulator& ioHash, bool inForce) const
{
    for (const IComponentParamRef& param : GetParams())
        if (const IAudioComponentParamPrivateRef audio(param); audio) audio->AppendHashData(ioHash, inForce);
}

void AudioComponentImpl::AppendMixedHash(AudioHashAccumulator& ioHash, const AudioHashAccumulator& inData)
{
    if (!inData.empty()) ioHash.AddValue(inData.GetHash());
}

SN::AudioParams AudioComponentImpl::GetRenderableParams() const
{
    SN::AudioParams params;
    for (const IComponentParamRef& param : GetParams()) params.emplace_back(param);
    return params;
}

bool AudioComponentImpl::IsAudioParam(const IComponentParamRef& inParam, ZB::ParamType inType)
{
    return inParam->GetType() == inType && IAudioComponentParamPrivateRef(inParam);
}

void AudioComponentImpl::SetParamBounds(const IComponentParamRef& inParam, float inUpperBound)
{
    const ZB::ParamValue<float> lower(0), upper(inUpperBound);
    const IComponentParamPrivateRef param(inParam);
    param->SetLowerBound(lower);
    param->SetUpperBound(upper);
    param->SetLowerBound(lower); // the first call could not pass a stored upper bound below 0
    const IComponentParamEditorRef editor(inParam);
    editor->SetLowerUIBound(lower);
    editor->SetUpperUIBound(upper);
}

void AudioComponentImpl::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("AudioComponent", 3);
    part.RequireVersion(1, "AudioComponentImpl");
    part.Value("AudioComponentType", mAudioComponentType);
    part.Value("FrameRate", mFrameRate);
    part.Value("ChannelType", mChannelType);
    part.Value("AudioChannelLayout", mChannelLayout, Since{3});
    if (part.IsReading() && mChannelLayout.empty() && ZB::GetAudioChannelCount(mChannelType) != 0)
        mChannelLayout = ZB::CreateAudioChannelLayout(mChannelType);
    Component::Serialize(part);
}

}
