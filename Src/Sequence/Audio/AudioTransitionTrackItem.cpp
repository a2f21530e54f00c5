/*
 * Holds the audio format of a transition and passes it on when the item is copied or stored. The
 * channel type follows from the layout whenever the layout is set; only reading older data goes
 * the other way.
 */
#include "SignalPath.h"
#include <CV/Core/StoredPart.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Core/CreatableClass.h>
#include <Sequence/Audio/AudioTransitionTrackItem.h>

namespace CV {

CV_CREATABLE_CLASS(AudioTransitionTrackItem)

void AudioTransitionTrackItem::CopyInit(const AudioTransitionTrackItem& inSource)
{
    // The setter derives the channel type from the layout again, so it needs no copying of its
    // own.
    TransitionTrackItem::CopyInit(inSource);
    SetAudioChannelLayout(inSource.mAudioChannelLayout);
    SetFrameRate(inSource.mFrameRate);
}

void AudioTransitionTrackItem::SetAudioChannelLayout(const ZB::AudioChannelLayout& inLayout)
{
    // Assigning reuses the room that the list has, so that going back to a track allocates nothing.
    mAudioChannelLayout = inLayout;
    mChannelType = PanProcessorFactory::GetChannelType(inLayout);
}

Result AudioTransitionTrackItem::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                                SN::IAudioGeneratorRef& outRenderer)
{
    QELCORE_ASSERT(false, "The renderer of an audio transition is made by its track.");
    return Ulvo::kResult_Failure;
}

void AudioTransitionTrackItem::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    // Position and match name make up the hash; channels and frame rate do not enter it, and
    // inForce has no effect.
    ioHash.AddValue(GetStart().GetTicks());
    ioHash.AddValue(GetEnd().GetTicks());
    // The local string keeps the characters alive while their pointer is in use.
    const ImmutableString matchName = GetMatchName();
    ioHash.AddData(matchName.c_str(), std::string_view(matchName).size());
}

void AudioTransitionTrackItem::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "AudioTransitionTrackItem");
    ioPart.Value("ChannelType", mChannelType);
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("AudioChannelLayout", mAudioChannelLayout, Since{3});
    TransitionTrackItem::Serialize(ioPart);
    // Before version 3 only the channel type was stored. The member is assigned directly, so the
    // type that was read stays as it is.
    if (ioPart.IsReading() && mAudioChannelLayout.empty()) mAudioChannelLayout = GetStandardChannels(mChannelType);
}

}
