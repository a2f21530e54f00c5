#pragma once
#include <CV/Core/Types.h>
#include <map>
#include <qelcore/JSON.h>
#include <set>

namespace CV {
using ChannelMatrix = std::map<UInt32, std::set<UInt32>>; // the output channels that each channel feeds
qelcore::serialization::Variant
ChannelMatrixToJSON(const ChannelMatrix& inMatrix); // {0: {0, 1}} as [[0, [0, 1]]]; tracks and presets store it
ChannelMatrix ChannelMatrixFromJSON(const qelcore::serialization::Variant& inValue);
}
