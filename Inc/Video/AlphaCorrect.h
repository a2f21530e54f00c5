#pragma once
#include <CV/Media/IMedia.h>
#include <CV/Media/IMediaInfo.h>

namespace CV {

/// Whether a preview file keeps transparency; false while it is not online.
inline bool IsAlphaCorrect(const IMediaRef& inPreviewMedia)
{
    const IMediaMetaDataRef metaData(inPreviewMedia->GetMediaInfo());
    return metaData && metaData->IsAlphaCorrect();
}

}
