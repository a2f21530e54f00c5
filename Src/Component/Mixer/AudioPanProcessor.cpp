/*
 * Holds the channel types and channel lists between which a panner works, along with the
 * parameters that its kind prescribes, and copies, stores and hashes them. The constructor sets
 * only the channels; Init, CopyInit or Serialize completes the parameters afterwards.
 * CreateRenderer then passes the frame rate, the processor type and the parameters on to the
 * renderer.
 */
#include <Component/Mixer/AudioPanProcessor.h>
#include <Core/UnannouncedSound.h>
#include <UlvoFoundation/ClassFactory.h>
#include <qelcore/Error.h>

namespace CV {

AudioPanProcessor::AudioPanProcessor(const PannerKind& inKind) : AudioMixComponent(inKind.mParams), mKind(inKind)
{
    // No override of a derived class can run during this constructor, so DirectAudioPanProcessor
    // sets up its assignment again in its own.
    AudioPanProcessor::SetChannelTypes(inKind.mInput, inKind.mOutput);
}

void AudioPanProcessor::Init()
{
    ClearDisplayName();
    // New parameters look up their names under the class name from the virtual GetStoredClass, so
    // this has to wait until the object is fully constructed.
    CompleteParams();
}

void AudioPanProcessor::CopyInit(const AudioPanProcessor& inSource)
{
    AudioComponentImpl::CopyInit(inSource);
    mNumAdaptiveChannels = inSource.mNumAdaptiveChannels;
    mInputChannelType = inSource.mInputChannelType;
    mOutputChannelType = inSource.mOutputChannelType;
    // The lists are copied as they stand and not rebuilt from the types, since SetInputChannels
    // and SetOutputChannels may have put others in their place.
    mInputChannels = inSource.mInputChannels;
    mOutputChannels = inSource.mOutputChannels;
    CompleteParams();
}

IComponentRef AudioPanProcessor::Clone() const
{
    const InterfaceRef<AudioPanProcessor> copy(Ulvo::CreateClassInstanceRef(GetClassID()));
    copy->CopyInit(*this);
    return copy;
}

UTF16String AudioPanProcessor::GetDisplayName() const
{
    return qelcore::config::Localizer::GetString("$$$/Velquor/Corvel/AudioPanProcessor/Panner=Panner");
}

void AudioPanProcessor::SetChannelTypes(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput)
{
    mInputChannelType = inInput;
    mOutputChannelType = inOutput;
    // One custom type is enough to leave both lists untouched, because it does not say which
    // channels there are; the lists then have to be set separately.
    if (inInput == ZB::kAudioChannelType_Custom || inOutput == ZB::kAudioChannelType_Custom) return;
    mInputChannels = ZB::CreateAudioChannelLayout(inInput);
    mOutputChannels = ZB::CreateAudioChannelLayout(inOutput);
}

void AudioPanProcessor::SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels)
{
    static_assert(kMaxAdaptiveChannels == 16, "The text of the contract has the number.");
    QELCORE_REQUIRE(inNumAdaptiveChannels > 0 && inNumAdaptiveChannels <= 16);
    // The new count is stored in any case, but only a real change in a panner that has a parent is
    // noted.
    const bool isOtherCount = std::exchange(mNumAdaptiveChannels, inNumAdaptiveChannels) != inNumAdaptiveChannels;
    if (isOtherCount && HasParent()) NoteUnannouncedSound(); // nobody has heard a new panner yet
}

static void ReportNoDirectMode() { QELCORE_ASSERT(false, "Only the panner from mono to 5.1 has a direct mode."); }

bool AudioPanProcessor::IsDirectAssignmentModeEnabled() const
{
    ReportNoDirectMode();
    return false;
}

void AudioPanProcessor::SetDirectAssignmentModeEnabled(bool inEnabled) { ReportNoDirectMode(); }

Result AudioPanProcessor::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                         SN::IAudioPanProcessorRef& outRenderer)
{
    QELCORE_REQUIRE(mInputChannelType != ZB::kAudioChannelType_None &&
                    mOutputChannelType != ZB::kAudioChannelType_None);
    return SN::SonariumFactory::CreateAudioPanProcessorRenderer(inContext, GetFrameRate(), GetPanProcessorType(),
                                                                GetRenderableParams(), outRenderer);
}

void AudioPanProcessor::AppendHash(AudioHashAccumulator& ioHash, bool inForce) { AppendParamHash(ioHash, inForce); }

void AudioPanProcessor::Serialize(StoredPart& ioPart)
{
    QELCORE_ASSERT(ioPart.GetVersion() <= GetVersion(), "A panner of a later version is read all the same.");
    SerializeFields(ioPart);
    if (ioPart.IsWriting()) return;
    CompleteParams();
    // CompleteParams leaves the bounds of the parameters it keeps, so the table's upper bounds are
    // set here. It must run first: it makes sure that there is a parameter for each index of the
    // table.
    for (UInt32 index = 0; index < mKind.mParams.size(); ++index)
        SetParamBounds(GetParam(index), mKind.mParams[index].mUpperBound);
}

void AudioPanProcessor::SerializeFields(StoredPart& ioPart)
{
    constexpr UInt32 kFirstWithLayouts = 3;
    StoredPart part = ioPart.Section("PanProcessor", 3);
    part.RequireVersion(1, "AudioPanProcessor");
    AudioComponentImpl::Serialize(part);

    // The lists stand inside the section and again beside it: other readers count on either place.
    ZB::AudioChannelLayout input = ioPart.IsWriting() ? mInputChannels : ZB::AudioChannelLayout();
    ZB::AudioChannelLayout output = ioPart.IsWriting() ? mOutputChannels : ZB::AudioChannelLayout();
    for (StoredPart* const place : {&ioPart, &part}) {
        // Sections before version 3 hold no lists. When reading one, both stay empty and are
        // filled from the types below.
        if (part.GetVersion() < kFirstWithLayouts) break;
        place->Value("InputAudioChannelLayout", input);
        place->Value("OutputAudioChannelLayout", output);
    }
    if (ioPart.IsWriting()) return;
    // A single list is not enough: if either is empty, both are taken from the types, provided
    // that neither type is custom.
    const bool hasBoth = !input.empty() && !output.empty();
    mInputChannels = std::move(input);
    mOutputChannels = std::move(output);
    if (!hasBoth) AudioPanProcessor::SetChannelTypes(mInputChannelType, mOutputChannelType);
}

}
