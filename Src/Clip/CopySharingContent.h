#pragma once
#include <CV/Clip/IClip.h>
#include <Clip/IClipPrivate.h>

namespace CV {

/// A copy that plays the same media, as another use of it.
inline IClipRef CopySharingContent(const IClipRef& inClip)
{
    return IClipPrivateRef(inClip)->CreateCopySharingContent(/*inNoPendingPropagation=*/false);
}

}
