/*
 * Gives a video content a default stream of 720 by 480 and overrides the frame rect of a proxy's
 * stream with one derived from the content's own.
 */
#include "VideoMediaContent.h"
#include <CV/Corvel/Corvel.h>
#include <Core/CreatableClass.h>
#include <Media/VideoStream.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Zephyrbase/PixelAspect.h>

namespace CV {

CV_CREATABLE_CLASS(VideoMediaContent)

IMediaStreamRef VideoMediaContent::CreateMissingStream() const
{
    VideoStreamInfo info;
    info.mFrameRect = {0, 0, 720, 480};
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    stream->SetStreamInfo(info);
    return stream;
}

void VideoMediaContent::OnProxyChanged()
{
    const InterfaceRef<VideoStream> proxyStream(GetProxyMedia()->GetStream(kMediaType_Video));
    if (!proxyStream) return;
    // The two pixel aspects may differ, so the original's rect goes to square pixels first and
    // then to the proxy's own pixels.
    const ParamRect squarePixelRect = ZB::AdjustPixelAspectRectToSquarePixelRect(GetFrameRect(), GetPixelAspectRatio());
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // a load does it beside look-ups
    proxyStream->SetOverriddenFrameRect(
        /*inOverride=*/true,
        ZB::AdjustSquarePixelRectToPixelAspectRect(squarePixelRect, proxyStream->GetPixelAspectRatio()));
}

}
