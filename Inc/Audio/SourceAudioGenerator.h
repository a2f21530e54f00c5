#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/Types.h>

namespace CV {

/// Plays a rendered file in place of what it was rendered from. The file's first sample is heard at inOffset,
/// which is negative when the file begins under a transition before its clip.
IAudioRenderableRef CreateSourceAudioGenerator(const SN::IAudioSourceFileRef& inSource,
                                               const TickTime& inOffset = kTime_Zero);

/// The node that plays all channels of a rendered file at their own speed.
Result CreateSourceFileRenderer(const SN::IAudioRenderContextRef& inContext, const FrameRate& inFrameRate,
                                const SN::IAudioSourceFileRef& inSource, SN::IAudioGeneratorRef& outRenderer);

}
