/*
 * Makes new sequences with a name and a format but no clips. Each CreateSequence overload
 * describes the format in its own way, by channel type, by channel layout, by pictures alone or by
 * an existing sequence, and all of them end in Assemble, which initialises the sequence and adds
 * the track groups made for it. The preview settings that some overloads accept are passed along
 * but have no effect on the result.
 */
#include <CV/Project/Settings.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/VideoTrackGroup.h>

namespace CV {

// Counts only for the 16-channel type, since any other type brings its own channel count.
constexpr SInt32 kDefaultChannelCount = 8;

// The list may hold one group or several, which lets the overload without audio share this path.
static ISequenceRef Assemble(const UTF16String& inName, std::initializer_list<ITrackGroupRef> inTrackGroups,
                             bool inIsOwnRoot)
{
    const auto sequence = MakeObject<Sequence>();
    // The sequence gets its name and root flag before any track group is added to it.
    sequence->Init(inName, inIsOwnRoot);
    for (const ITrackGroupRef& trackGroup : inTrackGroups) sequence->AddTrackGroup(trackGroup);
    return sequence;
}

ISequenceRef SequenceFactory::CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate,
                                             const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio,
                                             FieldType inFieldType, const FrameRate& inAudioFrameRate,
                                             ZB::AudioChannelType inChannelType, SInt32 inChannelCount,
                                             const ISourceFactoryRef& inSourceFactory,
                                             const IVideoPreviewCompileSettingsRef&, bool inIsOwnRoot)
{
    // Only the 16-channel type leaves the count open. A stereo type gives 2 even if the caller
    // passes 6, while the 16-channel type with 6 gives a group of 6 channels.
    const bool hasFixedCount = inChannelType != ZB::kAudioChannelType_16Channel;
    const SInt32 channelCount = hasFixedCount ? SInt32(ZB::GetAudioChannelCount(inChannelType)) : inChannelCount;
    return Assemble(inName,
                    {VideoTrackGroup::Create(inVideoFrameRate, inFrameRect, inPixelAspectRatio, inFieldType),
                     AudioTrackGroup::Create(inAudioFrameRate, inChannelType, channelCount, inSourceFactory)},
                    inIsOwnRoot);
}

ISequenceRef SequenceFactory::CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate,
                                             const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio,
                                             FieldType inFieldType, const FrameRate& inAudioFrameRate,
                                             const ZB::AudioChannelLayout& inChannels,
                                             const ISourceFactoryRef& inSourceFactory,
                                             const IVideoPreviewCompileSettingsRef&, bool inIsOwnRoot)
{
    // The layout describes the channels itself, so neither a type nor a count is needed.
    return Assemble(inName,
                    {VideoTrackGroup::Create(inVideoFrameRate, inFrameRect, inPixelAspectRatio, inFieldType),
                     AudioTrackGroup::Create(inAudioFrameRate, inChannels, inSourceFactory)},
                    inIsOwnRoot);
}

ISequenceRef SequenceFactory::CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate,
                                             const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio,
                                             FieldType inFieldType)
{
    // Without an audio track group there is no audio format to ask for, and such a sequence is
    // never its own root.
    return Assemble(inName, {VideoTrackGroup::Create(inVideoFrameRate, inFrameRect, inPixelAspectRatio, inFieldType)},
                    /*inIsOwnRoot=*/false);
}

ISequenceRef SequenceFactory::CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate,
                                             const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio,
                                             FieldType inFieldType, const FrameRate& inAudioFrameRate,
                                             ZB::AudioChannelType inChannelType,
                                             const ISourceFactoryRef& inSourceFactory,
                                             const IVideoPreviewCompileSettingsRef& inPreviewSettings, bool inIsOwnRoot)
{
    // Adds the default count and leaves the choice to the overload above, which drops it again for
    // types with a fixed count.
    return CreateSequence(inName, inVideoFrameRate, inFrameRect, inPixelAspectRatio, inFieldType, inAudioFrameRate,
                          inChannelType, kDefaultChannelCount, inSourceFactory, inPreviewSettings, inIsOwnRoot);
}

// Takes over the format of another sequence: frame rates, frame rectangle, pixel aspect ratio,
// field type and audio channels. Its tracks and clips are not copied, and the name, source factory
// and root flag come from the caller.
ISequenceRef SequenceFactory::CreateSequence(const UTF16String& inName, const ISequenceRef& inSequence,
                                             const ISourceFactoryRef& inSourceFactory, bool inIsOwnRoot)
{
    QELCORE_REQUIRE(inSequence != NULL);
    const IAudioTrackGroupRef audioTrackGroup(inSequence->GetTrackGroup(kMediaType_Audio));
    // This case has to be handled first, as the type alone would lose the layout. Passing the
    // channels themselves selects the overload that takes a layout.
    if (audioTrackGroup->GetChannelType() == ZB::kAudioChannelType_Custom) { // no type describes its channels
        return CreateSequence(inName, inSequence->GetVideoFrameRate(), inSequence->GetVideoFrameRect(),
                              inSequence->GetVideoPixelAspectRatio(), inSequence->GetFieldType(),
                              inSequence->GetAudioFrameRate(), audioTrackGroup->GetChannels(), inSourceFactory, {},
                              inIsOwnRoot);
    }
    // Matters if the source has the 16-channel type: one with 6 adaptive channels gives a new
    // sequence with 6, where the overload without a count would give 8. For other types the count
    // is worked out again from the type.
    const SInt32 channelCount = audioTrackGroup->GetNumAdaptiveChannels();
    return CreateSequence(inName, inSequence->GetVideoFrameRate(), inSequence->GetVideoFrameRect(),
                          inSequence->GetVideoPixelAspectRatio(), inSequence->GetFieldType(),
                          inSequence->GetAudioFrameRate(), inSequence->GetAudioChannelType(), channelCount,
                          inSourceFactory, {}, inIsOwnRoot);
}

}
