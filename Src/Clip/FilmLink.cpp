#include "ClipMedia.h"
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Clip/FilmLink.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <algorithm>
#include <set>

namespace CV {

namespace {
class FilmLink {
public:
    FilmLink(const std::vector<IClipRef>& inFilmClips, const FilmFiles& inFiles)
        : mFilmClips(inFilmClips), mFiles(inFiles)
    {
    }
    void TakeStreams(const std::vector<IMediaRef>& inMedia);
    void FindRecorders();
    void FindClips();
    void FindPlaces(bool inAlignByTimecode);

    std::vector<NewStream> mStreams;

private:
    TickTime FindFormerPlace(const NewStream& inStream) const;
    /// What clips in use play of the first file, in the film's time.
    std::pair<TickTime, TickTime> GetPlayedOfCamera() const;

    const std::vector<IClipRef>& mFilmClips;
    const FilmFiles& mFiles;
};
}

// The film goes on with its own pictures of a file that has several.
void FilmLink::TakeStreams(const std::vector<IMediaRef>& inMedia)
{
    const auto isOwn = [&](const IMediaRef& inPictures) {
        return std::ranges::any_of(mFilmClips, [&](const IClipRef& inClip) {
            return inClip->GetMediaType() == kMediaType_Video &&
                   GetFilmStream(inClip->GetContent()).mNumber == GetNumberInFile(inPictures);
        });
    };
    for (const IMediaRef& media : inMedia) {
        if (!media->HasStream(kMediaType_Video)) continue;
        if (mStreams.empty()) mStreams.push_back({kMediaType_Video, media});
        else if (AreOfOneFile(media, mStreams[0].mMedia) && isOwn(media)) mStreams[0].mMedia = media;
    }
    for (const IMediaRef& media : inMedia)
        if (media->HasStream(kMediaType_Audio)) mStreams.push_back({kMediaType_Audio, media});
}

// Files are known by their names. An unknown one with pictures is the camera's if that has no sound yet, as beside graded
// pictures. With an unknown one of sound, and a recorder that lacks its own, the order tells which recorder each is of. One
// too many is of a recorder that is new to the film.
void FilmLink::FindRecorders()
{
    std::set<SInt32> missing; // recorders whose sound has no file yet
    for (const IClipRef& clip : mFilmClips)
        if (clip->GetMediaType() == kMediaType_Audio) missing.insert(GetFilmStream(clip->GetContent()).mRecorder);
    std::set<SInt32> taken = missing;
    const auto give = [&](const IMediaRef& inFile, SInt32 inRecorder) {
        missing.erase(inRecorder);
        taken.insert(inRecorder);
        for (NewStream& stream : mStreams)
            if (AreOfOneFile(stream.mMedia, inFile)) stream.mRecorder = inRecorder;
    };
    const auto isSoundOfCamera = [](const NewStream& inStream) {
        return inStream.mMediaType == kMediaType_Audio && inStream.mRecorder == 0;
    };
    for (const NewStream& stream : mStreams) {
        if (!stream.mMedia->HasStream(kMediaType_Video)) continue;
        const auto knows = [&](SInt32 inRecorder) { return mFiles.KnowsName(inRecorder, stream.mMedia); };
        const bool isUnknown = std::ranges::none_of(taken, knows);
        if (knows(0) || (isUnknown && std::ranges::none_of(mStreams, isSoundOfCamera))) give(stream.mMedia, 0);
    }

    const auto findOwner = [&](const NewStream& inStream) { // by name; or else one that is new to the film
        for (const SInt32 recorder : missing)
            if (mFiles.KnowsName(recorder, inStream.mMedia)) return recorder;
        SInt32 recorder = 0;
        while (taken.contains(recorder)) ++recorder;
        return recorder;
    };
    std::set<SInt32> owners;
    for (const NewStream& stream : mStreams)
        if (stream.mRecorder < 0) owners.insert(findOwner(stream));
    const bool areKnown = std::ranges::includes(missing, owners) || std::ranges::includes(owners, missing);
    for (const NewStream& stream : mStreams)
        if (stream.mRecorder < 0)
            give(stream.mMedia, areKnown || missing.empty() ? findOwner(stream) : *missing.begin());
}

// Pictures stand for any others. Sound has its number in the recorder's file; without that it stands for what another
// recorder has taken, since a copy may have in one file what several have, or the other way round.
void FilmLink::FindClips()
{
    std::vector<IClipRef> clips = mFilmClips;
    for (const bool isByNumber : {true, false}) {
        for (NewStream& stream : mStreams) {
            if (stream.mClip) continue;
            const auto found = std::ranges::find_if(clips, [&](const IClipRef& inClip) {
                if (inClip->GetMediaType() != stream.mMediaType) return false;
                if (stream.mMediaType == kMediaType_Video) return true;
                const FilmStream former = GetFilmStream(inClip->GetContent());
                const bool isOfRecorder = former.mRecorder == stream.mRecorder;
                return isByNumber ? isOfRecorder && former.mNumber == GetNumberInFile(stream.mMedia) : !isOfRecorder;
            });
            if (found == clips.end()) continue;
            stream.mClip = *found;
            stream.mRecorder = GetFilmStream((*found)->GetContent()).mRecorder;
            clips.erase(found);
        }
    }
}

// By timecode if the user wants that. If the camera's file lacks a part that clips play, nothing moves: sound that goes on
// beyond its pictures would lose them. A recorder goes along, and is silent where its own file lacks a part.
void FilmLink::FindPlaces(bool inAlignByTimecode)
{
    bool isByTimecode = inAlignByTimecode;
    for (auto stream = mStreams.begin(); stream != mStreams.end(); ++stream) {
        const auto findByTimecode = [&](const std::pair<TickTime, TickTime>& inPlayed) {
            return mFiles.FindPlaceByTimecode(stream->mRecorder, stream->mMedia, inPlayed);
        };
        const auto sibling = std::ranges::find_if(
            mStreams, [&](const NewStream& inOther) { return AreOfOneFile(inOther.mMedia, stream->mMedia); });
        const bool isCamera = stream == mStreams.begin();
        std::optional<TickTime> place;
        if (sibling != stream) {
            place = sibling->mMoved;
        } else if (isByTimecode && !IsStill(stream->mMedia, stream->mMediaType)) {
            place = findByTimecode(isCamera ? GetPlayedOfCamera() : FilmFiles::kNothingPlayed);
            if (isCamera && !place) isByTimecode = !findByTimecode(FilmFiles::kNothingPlayed);
        }
        stream->mMoved = place ? *place : FindFormerPlace(*stream);
    }
}

// Where the film lay in this file before. New ones of one recorder begin together, or else as its last one did.
TickTime FilmLink::FindFormerPlace(const NewStream& inStream) const
{
    if (const std::optional<TickTime> place = mFiles.FindPlace(inStream.mRecorder, inStream.mMedia)) return *place;
    const NewStream& first = *std::ranges::find(mStreams, inStream.mRecorder, &NewStream::mRecorder);
    if (&first != &inStream) return first.mMoved;
    for (const IClipRef& clip : mFilmClips)
        if (const FilmStream last = GetFilmStream(clip->GetContent()); last.mRecorder == inStream.mRecorder)
            return last.mMoved;
    return mStreams[0].mMoved;
}

std::pair<TickTime, TickTime> FilmLink::GetPlayedOfCamera() const
{
    std::pair played = FilmFiles::kNothingPlayed;
    for (const NewStream& stream : mStreams) {
        if (!AreOfOneFile(stream.mMedia, mStreams[0].mMedia) || !stream.mClip) continue;
        const IContentRef content = stream.mClip->GetContent();
        for (const ClipRef& clip : GetPlacedClips(content, mFilmClips)) {
            if (!clip->IsInUse()) continue;
            const auto [start, end] = clip->GetPlayedContent();
            const TickTime place = GetStartInFilm(content) - GetLead(IsStill(content), clip);
            played = {std::min(played.first, start + place), std::max(played.second, end + place)};
        }
    }
    return played;
}

std::vector<NewStream> FindStreams(const std::vector<IMediaRef>& inMedia, const std::vector<IClipRef>& inFilmClips,
                                   const FilmFiles& inFiles, bool inAlignByTimecode)
{
    FilmLink link(inFilmClips, inFiles);
    link.TakeStreams(inMedia);
    link.FindRecorders();
    link.FindClips();
    link.FindPlaces(inAlignByTimecode);
    return std::move(link.mStreams);
}

}
