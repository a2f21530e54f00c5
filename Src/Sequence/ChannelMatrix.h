#pragma once
#include <CV/Audio/IAudioTrack.h>
#include <qelcore/JSON.h>

namespace CV {

/// The form in which tracks and sequence presets store a matrix: {0: {0, 1}} is [[0, [0, 1]]].
qelcore::serialization::Variant ChannelMatrixToJSON(const ChannelMatrix& inMatrix);

/// Throws qelcore::Exception for a value of any other form.
ChannelMatrix ChannelMatrixFromJSON(const qelcore::serialization::Variant& inValue);

}
