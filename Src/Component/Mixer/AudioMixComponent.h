#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <Component/AudioComponentImpl.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/ParamValue.h>
#include <memory>
#include <span>

namespace CV {
/// A parameter that every object of a class has. Its texts are looked up as "$$$/Velquor/Corvel/Class/Name=Name".
struct AudioParamKind {
    const char* mName;
    const char* mUnits = nullptr; // the end of the key, with the default text: "Percent=%"
    /// Makes the object that holds and shows the value. Its type is that of the parameter, float or bool.
    ZB::ParamValuePtr (*mCreateControl)(float inValue);
    float mValue = 0;
    float mUpperBound = 1; // the lower one is 0
    bool mIsInverted = false;
    bool mIsRangeLocked = true;
    bool mIsLocalized = true;
};
using AudioParamKinds = std::span<const AudioParamKind>;
template <class Control> ZB::ParamValuePtr MakeControl(float inValue) { return std::make_shared<Control>(inValue); }

/// The base of faders, sends and panners: components whose parameters are fixed by their class.
class AudioMixComponent : public AudioComponentImpl, public ISerializeable {
public:
    using Interfaces = Ulvo::InterfaceList<AudioMixComponent, AudioComponentImpl, ISerializeable>;

protected:
    /// inParams must outlive the object.
    explicit AudioMixComponent(AudioParamKinds inParams, SInt32 inAudioComponentType = 0)
        : AudioComponentImpl(inAudioComponentType), mParamKinds(inParams)
    {
    }
    /// Makes the parameters that are missing or of the wrong type, and lets the others show their values as their kind
    /// does. Call it for a new object, and after copying and reading.
    void CompleteParams();
    IComponentParamRef CreateParam(const AudioParamKind& inKind) const;
    /// Appends twelve bytes for all parameters, or nothing if there are none.
    void AppendParamHash(AudioHashAccumulator& ioHash, bool inForce) const;

private:
    AudioParamKinds mParamKinds;
};
}
