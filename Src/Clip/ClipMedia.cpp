/*
 * Answers questions about what clips play: whether it is a still, who else plays it, where it
 * starts and what its media says about itself. The functions keep no state and work on the
 * content, media or clip they are given. Stills get special treatment, since they have no natural
 * length: their child clips start an hour inside, and GetLead gives that hour back to code that
 * compares them with a film.
 */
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
#include <Content/Played.h>
#include <Core/Node.h>
#include <Marker/ShiftInFile.h>
#include <algorithm>

namespace CV {

bool IsStill(const IContentRef& inContent)
{
    if (!inContent || !inContent->IsInfinite()) return false;
    const IMediaRef media = GetPlayedMedia(inContent);
    // Infinite content without media counts as a still. Otherwise its length or the stream of its
    // media type decides.
    return !media || inContent->GetDuration() == kStillMediaDuration || IsStill(media, inContent->GetMediaType());
}

bool IsStill(const IMediaRef& inMedia, const Guid& inMediaType)
{
    if (!inMedia->IsInfinite()) return false;
    const IVideoStreamRef pictures(inMedia->GetStream(inMediaType));
    // Infinite media that lacks a stream of this type also counts as a still.
    return !pictures || pictures->GetDuration() == kStillMediaDuration || pictures->IsStill();
}

bool AreOfOneFile(const IMediaRef& inMedia, const IMediaRef& inOther)
{
    if (!inMedia || !inOther) return false;
    // Paths count just for file-based media: others are the same only if they are the same object.
    return inMedia == inOther || (inMedia->IsFileBased() && inMedia->GetFilePath() == inOther->GetFilePath());
}

std::vector<ClipRef> GetPlacedClips(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips)
{
    std::vector<ClipRef> placedClips;
    for (const NodeRef& parent : NodeRef(inContent)->GetParents()) {
        const ClipRef clip(parent);
        // A parent that is no clip gives a null reference and is skipped.
        if (clip && std::ranges::find(inOwnClips, IClipRef(clip)) == inOwnClips.end()) placedClips.push_back(clip);
    }
    return placedClips;
}

std::vector<IContentRef> GetContentsOfUses(const IClipRef& inClip, const std::vector<IClipRef>& inChildClips)
{
    // The clip's own content comes first, even if it is no sequence; in that case the loop adds
    // nothing.
    std::vector<IContentRef> contents{inClip->GetContent()};
    const ISequenceRef sequence = GetPlayedSequence(contents[0]);
    for (const IClipRef& child : inChildClips)
        if (sequence && child->GetMediaType() == inClip->GetMediaType() &&
            GetPlayedSequence(child->GetContent()) == sequence)
            contents.push_back(child->GetContent());
    return contents;
}

bool IsPlayedElsewhere(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips)
{
    return std::ranges::any_of(NodeRef(inContent)->GetParents(), [&](const NodeRef& inParent) {
        // A parent without a parent of its own doesn't count. One that is no clip does, since a
        // null reference isn't among inOwnClips.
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
    // With a file that starts at 10 s and a film moved by 4 s in it, the content begins at 6 s of
    // the film.
    return GetStartInFile(inContent) - GetFilmStream(inContent).mMoved;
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

TickTime GetLead(bool inIsStill, const ClipRef& inClip)
{
    return inIsStill ? GetStillShift(inClip->GetFrameRate()) : kTime_Zero;
}

bool IsDropFrame(const IMediaRef& inMedia, bool inDefault)
{
    const IMediaMetaDataRef metaData(inMedia->GetMediaInfo());
    return metaData ? metaData->IsDropFrame() : inDefault;
}

void DescribeMedia(const IClipLoggingInfoRef& ioLoggingInfo, const IMediaRef& inMedia, bool inHasVideo, bool inHasAudio)
{
    // Equal flags give kCaptureMode_Both, so media with neither pictures nor sound gets that too.
    ioLoggingInfo->SetCaptureMode(inHasVideo == inHasAudio ? kCaptureMode_Both
                                  : inHasVideo             ? kCaptureMode_Video
                                                           : kCaptureMode_Audio);
    // Infinite media has no end to note, so the points stay as they were.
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
