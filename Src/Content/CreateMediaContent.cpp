/*
 * Makes a video or audio content for a media and gives it the length of the matching stream, which
 * the media must have.
 */
#include "AudioMediaContent.h"
#include "VideoMediaContent.h"
#include <Content/IContentPrivate.h>

namespace CV {

IContentRef CreateMediaContent(const Guid& inMediaType, const IMediaRef& inMedia)
{
    // Any type other than video gives an audio content.
    const IContentRef content = inMediaType == kMediaType_Video ? IContentRef(MakeObject<VideoMediaContent>())
                                                                : IContentRef(MakeObject<AudioMediaContent>());
    const IContentPrivateRef contentPrivate(content);
    contentPrivate->SetTarget(UlvoUnknownRef(inMedia));
    contentPrivate->SetOriginalDuration(inMedia->GetStream(inMediaType)->GetDuration());
    return content;
}

}
