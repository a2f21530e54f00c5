#pragma once
#include <CV/Core/Types.h>
#include <CV/Media/IMedia.h>
#include <Clip/FilmFiles.h>
#include <Content/IContentPrivate.h>
#include <vector>

namespace CV {

/// A stream of the media that a film is linked to.
struct NewStream {
    Guid mMediaType;
    IMediaRef mMedia;
    SInt32 mRecorder = -1; // that took it, as its clip says, or else its file
    TickTime mMoved{};     // where the film lies in that file, as in FilmStream
    IClipRef mClip = {};   // of the film, whose content stands for it; empty for one that is new to the film
};

/// Finds out what the media have of a film: the pictures first, then each sound. inFilmClips are the clips of its master
/// clip and then those that wait; inFiles has all files that these play.
std::vector<NewStream> FindStreams(const std::vector<IMediaRef>& inMedia, const std::vector<IClipRef>& inFilmClips,
                                   const FilmFiles& inFiles, bool inAlignByTimecode);

inline SInt32 GetNumberInFile(const IMediaRef& inMedia) { return static_cast<SInt32>(inMedia->GetStreamNumber()); }
}
