/*
 * Implements a track's fader, a component with a volume and a mute parameter described by a
 * constant table. The constructor only names the table, so Create, CopyInit and a reading
 * Serialize each call CompleteParams before the fader is used.
 */
#include <Component/Mixer/AudioFader.h>
#include <Core/CreatableClass.h>
#include <Utils/ExpectVersion.h>
#include <Utils/MakeCopy.h>
#include <qelcore/Error.h>

namespace CV {

CV_CREATABLE_CLASS(AudioFader)

static constexpr UInt32 kVolumeParam = 0;
// The order of the rows gives the parameters their index, so Volume must stay first to match
// kVolumeParam.
static constexpr AudioParamKind kFaderParams[] = {
    {.mName = "Volume",
     .mUnits = "dB=dB",
     .mCreateControl = MakeControl<AudioFader::VisibleDBStorageControl>,
     .mValue = 1,
     .mUpperBound = 2,
     .mIsRangeLocked = false},
    {.mName = "Mute", .mCreateControl = MakeControl<AudioFader::VisibleStorageControl<bool>>},
};

AudioFader::AudioFader() : AudioMixComponent(kFaderParams, kAudioComponentType_Fader) {}

InterfaceRef<AudioFader> AudioFader::Create(float inUpperBound)
{
    const auto fader = MakeObject<AudioFader>();
    fader->CompleteParams();
    // The parameter exists only after CompleteParams, so the bound of the table can be replaced
    // only now.
    SetParamBounds(fader->GetParam(kVolumeParam), inUpperBound);
    return fader;
}

void AudioFader::CopyInit(const AudioFader& inSource)
{
    AudioComponentImpl::CopyInit(inSource);
    CompleteParams();
}

IComponentRef AudioFader::Clone() const { return MakeCopy(*this); }

UTF16String AudioFader::GetDisplayName() const
{
    return qelcore::config::Localizer::GetString("$$$/Velquor/Corvel/AudioFader/Track=Track");
}

Result AudioFader::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor)
{
    return SN::SonariumFactory::CreateAudioFaderRenderer(inContext, GetFrameRate(), GetRenderableParams(),
                                                         outProcessor);
}

void AudioFader::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    AudioComponentImpl::Serialize(ioPart);
    // Stored parameters must be read before they are completed. Writing needs no completion.
    if (ioPart.IsReading()) CompleteParams();
}

}
