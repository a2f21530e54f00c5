#include "ClipMedia.h"
#include <CV/Clip/IAudioClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Content/IContent.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Media/IMedia.h>
#include <Content/IContentPrivate.h>
#include <Core/Node.h>
#include <Marker/ShiftInFile.h>
#include <algorithm>

namespace CV {

bool IsStill(const IContentRef& inContent)
{
    if (!inContent || !inContent->IsInfinite()) return false;
    const IMediaContentRef mediaContent(inContent);
    if (!mediaContent || inContent->GetMediaType() != kMediaType_Video ||
        inContent->GetDuration() == kStillMediaDuration)
        return true;
    const IMediaRef media = mediaContent->GetMedia();
    const IVideoStreamRef videoStream(media ? media->GetStream(kMediaType_Video) : IMediaStreamRef());
    return videoStream && videoStream->IsStill();
}

bool IsPlayedElsewhere(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips)
{
    return std::ranges::any_of(NodeRef(inContent)->GetParents(), [&](const NodeRef& inParent) {
        return inParent->HasParent() && std::ranges::find(inOwnClips, IClipRef(inParent)) == inOwnClips.end();
    });
}

bool HasEdits(const IClipRef& inClip)
{
    const IAudioClipRef sound(inClip);
    return (sound && sound->GetGain() != 1.0f) || IMarkerOwnerRef(inClip)->GetMarkers()->GetMarkerCount() > 0;
}

TickTime GetStartInFilm(const IContentRef& inContent)
{
    return GetStartInFile(inContent) - IContentPrivateRef(inContent)->GetFilmStream().mMoved;
}

TickTime GetDefaultStillLength(const FrameRate& inVideoFrameRate)
{
    return TickTime(GetPreference(kPrefsStillImagesDefaultDuration, UInt32(1)), inVideoFrameRate);
}

TickTime GetStillShift(const FrameRate& inFrameRate)
{
    constexpr double kOneHour = 3600;
    return TickTime(kOneHour).AlignToFrame(inFrameRate);
}

bool IsDropFrame(const IMediaRef& inMedia, bool inDefault)
{
    const IMediaMetaDataRef metaData(inMedia->GetMediaInfo());
    return metaData ? metaData->IsDropFrame() : inDefault;
}

void DescribeMedia(const IClipLoggingInfoRef& ioLoggingInfo, const IMediaRef& inMedia, bool inHasVideo, bool inHasAudio)
{
    ioLoggingInfo->SetCaptureMode(inHasVideo == inHasAudio ? kCaptureMode_Both
                                  : inHasVideo             ? kCaptureMode_Video
                                                           : kCaptureMode_Audio);
    if (!inMedia->IsInfinite()) {
        ioLoggingInfo->SetMediaInPoint(inMedia->GetStart());
        ioLoggingInfo->SetMediaOutPoint(inMedia->GetStart() + inMedia->GetDuration());
    }
    const UTF16String title = inMedia->GetTitle();
    if (!title.empty()) ioLoggingInfo->SetClipName(title); // or else what the user has typed
    ioLoggingInfo->SetTapeName(inMedia->GetTapeName());
    ioLoggingInfo->SetLogNote(inMedia->GetLogComment());
}

}
