#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>

namespace CV {
class AudioSequenceShim;
using AudioSequenceShimRef = InterfaceRef<AudioSequenceShim>;
}
namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
class AudioSequenceShim
    : public Ulvo::
          IWeakReferenceCapable { // keeps the rendered sound of a sequence alive, as long as some content plays it
    ULVO_WEAK_OBJECT(AudioSequenceShim, AudioSequenceShim, Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"82A50C74-03DD-4B80-8B81-CD0E8EFB5602"};
    void
    SetMixSource(const UlvoUnknownRef& inSource); // the sequence calls these two when a source is registered with it
    void SetTrackSource(const UlvoUnknownRef& inSource, UInt32 inTrackIndex);
};
AudioSequenceShimRef
GetOrCreateAudioSequenceShim(const ISequenceRef& inSequence); // the one of the sequence, never empty. Any thread
}
