/*
 * Remembers which files a film has had and where it lay in each, so that a file that comes back,
 * or a copy of it, finds its place again. Add notes a file under recorder, name, start and
 * duration. Later lookups describe the new media in the same way and compare, either exactly or by
 * overlapping timecode. The order of the list matters: the oldest entry wins.
 */
#include "ClipMedia.h"
#include <CV/Media/IMedia.h>
#include <Clip/FilmFiles.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <UlvoFoundation/Path.h>
#include <Utils/StoredRecord.h>
#include <algorithm>

namespace CV {

// How much of its tape a film plays in a second: the user may have given it another frame rate.
static double GetTapeSpeed(const IMediaRef& inMedia)
{
    // The first overridden stream decides, pictures before sound. With 25 frames a second in place
    // of 24 the speed is 25/24, and Describe turns a tape start of 3600 s into 3456 s of the film.
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        if (const IMediaStreamRef stream = inMedia->GetStream(mediaType); stream && stream->IsFrameRateOverridden())
            return stream->GetOverriddenFrameRate().GetValue() / stream->GetNativeFrameRate().GetValue();
    return 1.0;
}

FilmFiles::File FilmFiles::Describe(SInt32 inRecorder, const IMediaRef& inMedia)
{
    return {inRecorder, Ulvo::PathUtils::GetFullFilePart(inMedia->GetFilePath()),
            inMedia->GetStart() / GetTapeSpeed(inMedia), inMedia->GetDuration()};
}

std::vector<FilmFiles::File>::const_iterator FilmFiles::Find(const File& inFile) const
{
    // The place isn't compared, so Add can find an entry whose mMoved has changed.
    return std::ranges::find_if(mFiles, [&](const File& inOther) {
        return inOther.mRecorder == inFile.mRecorder && inOther.mStart == inFile.mStart &&
               inOther.mDuration == inFile.mDuration && inOther.mName == inFile.mName;
    });
}

void FilmFiles::Add(const IContentRef& inContent)
{
    if (IsStill(inContent)) return;
    const FilmStream stream = GetFilmStream(inContent);
    File file = Describe(stream.mRecorder, GetPlayedMedia(inContent));
    file.mMoved = stream.mMoved;
    const auto known = Find(file);
    // A known file gets the newest place, unless the content is waiting: its place may not replace
    // the noted one.
    if (known == mFiles.end()) mFiles.push_back(std::move(file));
    else if (!IContentPrivateRef(inContent)->IsWaiting()) mFiles[known - mFiles.begin()].mMoved = stream.mMoved;
}

bool FilmFiles::KnowsName(SInt32 inRecorder, const IMediaRef& inMedia) const
{
    const UTF16String name = Ulvo::PathUtils::GetFullFilePart(inMedia->GetFilePath());
    return std::ranges::any_of(
        mFiles, [&](const File& inFile) { return inFile.mRecorder == inRecorder && inFile.mName == name; });
}

std::optional<TickTime> FilmFiles::FindPlace(SInt32 inRecorder, const IMediaRef& inMedia) const
{
    const auto known = Find(Describe(inRecorder, inMedia));
    return known != mFiles.end() ? std::optional(known->mMoved) : std::nullopt;
}

std::optional<TickTime> FilmFiles::FindPlaceByTimecode(SInt32 inRecorder, const IMediaRef& inMedia,
                                                       const std::pair<TickTime, TickTime>& inPlayed) const
{
    const TickTime halfFrame = TickTime(1, qelmediatypes::kFrameRate_23976) / 2; // edits end clips on the nearest one
    const File file = Describe(inRecorder, inMedia);
    // If the file itself is known, only those noted before it are tried; if not, the whole list
    // is.
    for (const File& other : std::ranges::subrange(mFiles.begin(), Find(file))) {
        // If the former file starts at 100 s with mMoved 0 and the new one at 90 s, later and
        // moved are 10 s. With 30 s and 60 s of length they overlap. Clips that play 5 to 20 s of
        // the film then need 15 to 30 s of the new file, which it has, so the result is 10 s.
        const TickTime later = other.mStart - file.mStart, moved = other.mMoved + later;
        const bool isOfOneTape =
            other.mRecorder == inRecorder && later < file.mDuration && later + other.mDuration > kTime_Zero;
        // What clips play is cut to what the former file had, since the new one needn't offer more
        // than that.
        const TickTime start = std::max(inPlayed.first + moved, later),
                       end = std::min(inPlayed.second + moved, later + other.mDuration);
        if (isOfOneTape && start >= -halfFrame && end <= file.mDuration + halfFrame) return moved;
    }
    return std::nullopt;
}

void FilmFiles::Serialize(StoredPart& ioPart)
{
    if (ioPart.IsWriting() && mFiles.empty()) return;
    SerializeSections(ioPart.OptionalSection("FilmFiles"), "FilmFile", mFiles, [](StoredPart inItem, File& ioFile) {
        inItem.Value("Recorder", ioFile.mRecorder, 0);
        inItem.Value("FileName", ioFile.mName);
        inItem.Value("Start", ioFile.mStart);
        inItem.Value("Duration", ioFile.mDuration);
        inItem.Value("Moved", ioFile.mMoved, kTime_Zero);
    });
    // If such an entry stayed, FindPlace would return an invalid time as a found place.
    std::erase_if(mFiles, [](const File& inFile) { return inFile.mMoved == kTime_Invalid; }); // damaged
}

}
