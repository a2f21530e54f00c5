#pragma once
#include <CV/Audio/IAudioTrack.h>
#include <qelcore/JSON.h>

namespace CV {
qelcore::serialization::Variant
ChannelMatrixToJSON(const ChannelMatrix& inMatrix); // {0: {0, 1}} as [[0, [0, 1]]]; tracks and presets store it
ChannelMatrix ChannelMatrixFromJSON(const qelcore::serialization::Variant& inValue);
}
