#pragma once
#include <CV/Core/Types.h>

namespace CV {
IAudioRenderableRef CreateSourceAudioGenerator(const SN::IAudioSourceFileRef& inSource,
                                               const TickTime& inOffset = kTime_Zero);
// plays a file; its first sample is at inOffset of the item
}
