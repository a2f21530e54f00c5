/*
 * Builds a component's parameters from the fixed table of its class and brings them back in line
 * with it after copying or reading. CompleteParams walks the table by index and adds, replaces or
 * refits each parameter, with CreateParam making the new ones. AppendParamHash gathers their
 * hashes first and then mixes them into the caller's.
 */
#include <Component/Mixer/AudioMixComponent.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <qelcore/Error.h>
#include <string>

namespace CV {

IComponentParamRef AudioMixComponent::CreateParam(const AudioParamKind& inKind) const
{
    const auto localize = [&](const std::string& inKeyEnd) {
        const std::string key = "$$$/Velquor/Corvel/" + std::string(GetStoredClass().mName) + "/" + inKeyEnd;
        return ImmutableString::CreateDynamic(qelcore::config::Localizer::GetString(key));
    };
    const ImmutableString name = inKind.mIsLocalized ? localize(std::string(inKind.mName) + "=" + inKind.mName)
                                                     : ImmutableString::CreateStatic(inKind.mName);
    const ZB::ParamValuePtr control = inKind.mCreateControl(inKind.mValue);
    // The type of the control decides the type of the parameter; a bool takes neither units nor a
    // range.
    if (control->GetType() == ZB::kParamType_Bool) return CreateBoolAudioComponentParam(name, control);
    const ImmutableString units = inKind.mUnits ? localize(inKind.mUnits) : ImmutableString();
    return CreateFloatAudioComponentParam(name, units, control, 0, inKind.mUpperBound, inKind.mIsRangeLocked,
                                          inKind.mIsInverted);
}

void AudioMixComponent::CompleteParams()
{
    for (UInt32 index = 0; index < mParamKinds.size(); ++index) {
        const AudioParamKind& kind = mParamKinds[index];
        // The call is qualified because an override may count more: AudioSend adds its panner's
        // parameters, which would pass here for its own.
        if (index >= Component::GetParamCount()) {
            AddParam(CreateParam(kind));
            continue;
        }
        const IComponentParamRef param = Component::GetParam(index);
        const ZB::ParamValuePtr control = kind.mCreateControl(kind.mValue);
        // A parameter of the wrong type starts again with the table's value; one of the right type
        // keeps its value and gets a new control.
        if (!IsAudioParam(param, control->GetType())) ReplaceParam(index, CreateParam(kind));
        else IComponentParamPrivateRef(param)->ReplaceControl(control, /*inKeepValue=*/true);
    }
}

void AudioMixComponent::AppendParamHash(AudioHashAccumulator& ioHash, bool inForce) const
{
    AudioHashAccumulator own;
    AppendParamHashes(own, inForce);
    AppendMixedHash(ioHash, own);
}

}
