#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV::
    SequenceFactory { // new sequences, in no project: no clip tracks, ID 0. inIsOwnRoot: it can be edited as it is
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType,
                            const FrameRate& inAudioFrameRate, ZB::AudioChannelType inChannelType,
                            SInt32 inChannelCount, const ISourceFactoryRef& inSourceFactory,
                            const IVideoPreviewCompileSettingsRef& /* not read */, bool inIsOwnRoot);
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType,
                            const FrameRate& inAudioFrameRate, const ZB::AudioChannelLayout& inChannels,
                            const ISourceFactoryRef& inSourceFactory, const IVideoPreviewCompileSettingsRef&,
                            bool inIsOwnRoot);
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType); // video alone
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType,
                            const FrameRate& inAudioFrameRate, ZB::AudioChannelType inChannelType,
                            const ISourceFactoryRef& inSourceFactory, const IVideoPreviewCompileSettingsRef&,
                            bool inIsOwnRoot); // 8 channels. The count matters for type 3 alone
// With the settings of inSequence
ISequenceRef CreateSequence(const UTF16String& inName, const ISequenceRef& inSequence,
                            const ISourceFactoryRef& inSourceFactory, bool inIsOwnRoot);
}
