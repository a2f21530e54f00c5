#pragma once
#include <CV/Core/Types.h>

namespace CV {
class IAudioSendComponent : public UlvoUnknown { // a copy of a track's sound for a further mix track
public:
    static constexpr Guid kInterfaceID{"71BC2BFB-5991-47EE-8619-5ED85927E9DD"};
    virtual UInt32 GetTargetID() const = 0;
    virtual SInt32 GetSendIndex() const = 0;             // its place on the track
    virtual IAudioPanProcessorRef GetPanner() const = 0; // empty: the channels go straight through
};
}
