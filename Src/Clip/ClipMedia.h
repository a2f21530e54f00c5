#pragma once
#include <CV/Core/Types.h>
#include <Clip/Clip.h>
#include <qelmediatypes/TickTime.h>
#include <vector>

// What master clips want to know of what they play.
namespace CV {
enum ClipCaptureMode : SInt32 { kCaptureMode_Audio = 1, kCaptureMode_Video = 2, kCaptureMode_Both = 3 }; // stored

/// Whether the content is a single picture, or the sound that goes with one, and so lasts as long as one likes.
bool IsStill(const IContentRef& inContent);
bool IsStill(const IMediaRef& inMedia, const Guid& inMediaType);
bool AreOfOneFile(const IMediaRef& inMedia, const IMediaRef& inOther);

/// The clips that play the content, but for a master clip's own: its child clips, and others that may be detached or filed
/// under another master clip.
std::vector<ClipRef> GetPlacedClips(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips);

/// What a clip of a master clip's own and its child clips play: each use of a sequence has a content of its own.
std::vector<IContentRef> GetContentsOfUses(const IClipRef& inClip, const std::vector<IClipRef>& inChildClips);

/// Whether others than these clips of a master clip play the content, also on a channel. Who is known to the history alone
/// doesn't.
bool IsPlayedElsewhere(const IContentRef& inContent, const std::vector<IClipRef>& inOwnClips);
/// Whether a clip of a master clip's own has what its stream must bring back to the bin.
bool HasEdits(const IClipRef& inClip);

/// When the content begins, in the time of its film: each file that a link brings has the film at a place of its own.
TickTime GetStartInFilm(const IContentRef& inContent);

/// How long a new clip of a still lasts, as the preferences say.
TickTime GetDefaultStillLength(const FrameRate& inVideoFrameRate);
// How far into a still its child clips start, so that both ends can be extended.
TickTime GetStillShift(const FrameRate& inFrameRate);
/// How much later a placed clip lies in its content than in a film that comes in place of that.
TickTime GetLead(bool inIsStill, const ClipRef& inClip);

/// inDefault counts for a media whose file is not there.
bool IsDropFrame(const IMediaRef& inMedia, bool inDefault);
void DescribeMedia(const IClipLoggingInfoRef& ioLoggingInfo, const IMediaRef& inMedia, bool inHasVideo,
                   bool inHasAudio);
}
