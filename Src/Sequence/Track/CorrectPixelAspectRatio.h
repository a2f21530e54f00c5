#pragma once
#include <CV/Core/Types.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Zephyrbase/PixelAspect.h>

namespace CV {

/// Corrects a ratio from an old document if the host wants that, and tells the host when it has changed.
inline void CorrectPixelAspectRatio(PixelAspectRatio& ioRatio, const IProjectLoadSupportRef& inLoadSupport)
{
    if (!inLoadSupport->CorrectsPixelAspectRatios()) return;
    const PixelAspectRatio corrected = ZB::CorrectedPixelAspectRatio(ioRatio);
    if (corrected == ioRatio) return;
    ioRatio = corrected;
    if (const IProjectLoadStatusRef status = inLoadSupport->GetLoadStatus()) status->SetPixelAspectRatiosCorrected();
}

}
