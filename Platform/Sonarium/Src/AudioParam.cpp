/*
 * Presents one parameter of an audio filter as a ParamValue that writes each change through to the
 * filter.
 */
#include <Sonarium/AudioParam.h>
#include <memory>
#include <utility>

namespace SN {
UTF16String IAudioFilter::GetParameterText(Ulvo::SInt32 inIndex, float inValue) const
{
    return ZB::ParamValue<float>(inValue).ToString();
}

// The base is initialized before mFilter, so inFilter is still valid when its value is read here
// and is moved from afterwards.
AudioFilterControl::AudioFilterControl(IAudioFilterRef inFilter, Ulvo::SInt32 inIndex)
    : ParamValue(inFilter->GetParameterValue(inIndex)), mFilter(std::move(inFilter)), mIndex(inIndex)
{
}

void AudioFilterControl::SetValue(const float& inValue)
{
    ParamValue::SetValue(inValue);
    mFilter->SetParameterValue(mIndex, inValue);
}

UTF16String AudioFilterControl::ToString() const { return mFilter->GetParameterText(mIndex, GetValue()); }
Ulvo::ObjectPtr<ZB::ParamValueBase> AudioFilterControl::Clone() const
{
    return std::make_shared<AudioFilterControl>(*this);
}
}
