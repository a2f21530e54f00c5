#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Component/AudioComponentImpl.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/ParamValue.h>
#include <memory>
#include <vector>

namespace CV {
struct AudioParamKind {                                 // a parameter that every object of a class has
    const char* mName;                                  // the end of its key, and what it is called untranslated
    const char* mUnits;                                 // "dB=dB", "Percent=%" or ""
    ZB::ParamValuePtr (*mCreateControl)(float inValue); // MakeControl<PanPositionControl>
    float mValue;                                       // at first
    float mUpperBound = 1;                              // the lower one is 0
    bool mIsInverted = false, mIsRangeLocked = true;
};
template <class Control> ZB::ParamValuePtr MakeControl(float inValue) { return std::make_shared<Control>(inValue); }

class AudioMixComponent
    : public AudioComponentImpl,
      public ISerializeable { // the base of faders, sends and panners: components with such parameters
public:
    using Interfaces = Ulvo::InterfaceList<AudioMixComponent, AudioComponentImpl, ISerializeable>;

protected:
    explicit AudioMixComponent(const std::vector<AudioParamKind>& inParams, SInt32 inAudioComponentType = 0)
        : AudioComponentImpl(inAudioComponentType), mParamKinds(inParams)
    {
    }
    void
    CompleteParams(); // at the end of Init, CopyInit and Serialize: makes what is missing, gives each one its control
    IComponentParamRef CreateParam(const AudioParamKind& inKind) const;
    void SetParamBounds(UInt32 inIndex, float inUpperBound);                // from 0; on the screen too
    void AppendParamHash(AudioHashAccumulator& ioHash, bool inForce) const; // 12 bytes; none without parameters
private:
    const std::vector<AudioParamKind>& mParamKinds;
};
}
