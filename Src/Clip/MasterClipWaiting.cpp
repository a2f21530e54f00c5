/*
 * Keeps clips for streams that no clip of the master clip plays now, and matches them with those
 * of another master clip. Await adds to mWaitingClips, Awaits searches that list by content, and
 * FindSameWaiting compares the places that FindPlaceOfWaiting works out.
 */
#include "ClipMedia.h"
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Clip/FilmLink.h>
#include <Clip/MasterClip.h>
#include <Clip/VideoClip.h>
#include <Content/Played.h>
#include <algorithm>

// The clips of streams that a film has had, and that its present files lack.
namespace CV {

IClipRef MasterClip::CreateClip(const IContentRef& inContent, const FrameRate& inFrameRate)
{
    return inContent->GetMediaType() == kMediaType_Video
               ? IClipRef(VideoClip::Create(inContent, inFrameRate))
               : IClipRef(AudioClip::Create(IAudioRenderableRef(inContent), inFrameRate));
}

bool MasterClip::Awaits(const IContentRef& inContent) const
{
    return std::ranges::any_of(mWaitingClips,
                               [&](const IClipRef& inClip) { return inClip->GetContent() == inContent; });
}

void MasterClip::Await(const IContentRef& inContent, const IClipRef& inClip)
{
    const IMediaRef media = GetPlayedMedia(inContent);
    const auto plays = [&](const auto& inOwn) { return inOwn->GetContent() == inContent; };
    // A content that a present or waiting clip plays already must not get a second one.
    if (!media || std::ranges::any_of(mClips, plays) || Awaits(inContent)) return;
    const IVideoStreamRef pictures(media->GetStream(inContent->GetMediaType()));
    const IAudioStreamRef sound(media->GetStream(inContent->GetMediaType()));
    // A given clip waits itself. Otherwise a new one takes the frame rate of its stream, and
    // nothing is added if the media lacks that.
    if (inClip) mWaitingClips.push_back(inClip);
    else if (pictures || sound)
        mWaitingClips.push_back(CreateClip(inContent, pictures ? pictures->GetFrameRate() : sound->GetFrameRate()));
}

MasterClip::StreamPlace MasterClip::FindPlaceOfWaiting(const IContentRef& inContent) const
{
    // Times count from this first content: a stream at 12 s in a film that begins at 10 s is
    // placed at 2 s.
    const IContentRef film = GetContent(kMediaType_Any, 0);
    const FilmStream stream = GetFilmStream(inContent);
    const UInt32 number = stream.mNumber < 0 ? GetPlayedMedia(inContent)->GetStreamNumber() : stream.mNumber;
    return {static_cast<UInt32>(stream.mRecorder) + number,
            film ? GetStartInFilm(inContent) - GetStartInFilm(film) : kTime_Zero};
}

IContentRef MasterClip::FindSameWaiting(const MasterClip& inOther, const IContentRef& inContent) const
{
    if (!inOther.Awaits(inContent)) return {};
    // Each place is relative to its own film, so films with different start times can match.
    const StreamPlace place = inOther.FindPlaceOfWaiting(inContent);
    for (const IClipRef& clip : mWaitingClips)
        if (clip->GetMediaType() == inContent->GetMediaType() && FindPlaceOfWaiting(clip->GetContent()) == place)
            return clip->GetContent();
    return {};
}

}
