/*
 * Supplies a filter's fallback answers: its UI range is its full range, and no parameter has arb
 * data.
 */
#include <CV/Component/IVideoFilter.h>
#include <CV/Component/IVideoFilterArbData.h>

namespace CV {

void IVideoFilter::GetParameterUIRange(UInt32 inIndex, ZB::ParamValueBase& outLower, ZB::ParamValueBase& outUpper) const
{
    GetParameterRange(inIndex, outLower, outUpper);
}

IVideoFilterArbDataRef IVideoFilter::GetParameterArbData(UInt32) { return {}; }

}
