#pragma once
#include <CV/Audio/IAudioTrack.h>
#include <CV/Core/Types.h>

namespace CV {
class IAudioChannelMatrix : public UlvoUnknown { // a matrix as a component of its own
public:
    static constexpr Guid kInterfaceID{"01BA5983-4644-415F-82AC-F0E4C5C42350"};
    virtual const ChannelMatrix& GetMatrix() const = 0; // not stored, not copied
    virtual IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) = 0;
};
}
