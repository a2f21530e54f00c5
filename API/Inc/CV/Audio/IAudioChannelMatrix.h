#pragma once
#include <CV/Audio/IAudioTrack.h>
#include <CV/Core/Types.h>

namespace CV {
/// A component that routes the channels of its chain by a matrix. A host creates it by kAudioChannelMatrixClassID.
/// Neither a document nor a copy keeps the matrix; for one that lasts, see IAudioTrack::CreateSetMatrixAction.
class IAudioChannelMatrix : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"01BA5983-4644-415F-82AC-F0E4C5C42350"};

    virtual const ChannelMatrix& GetMatrix() const = 0;
    virtual IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) = 0;
};
}
