#pragma once
#include <qelcaptioning/Captioning.h>

/// An ancillary data packet: a data ID, a secondary ID, the size of the payload, the payload and a checksum.
namespace qelcaptioning::AncillaryPacket {

inline constexpr std::size_t kHeaderSize = 3;
inline constexpr std::size_t kLargestSize = kHeaderSize + 255 + 1;

/// Whether it has all the payload that it announces.
inline bool IsComplete(const BinaryData& inPacket)
{
    return inPacket.size() >= kHeaderSize && inPacket.size() >= kHeaderSize + inPacket[kHeaderSize - 1];
}

}
