#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <optional>
#include <utility>
#include <vector>

namespace CV {

/// The files that a film has had, and where it lies in each. Each recorder has its own, since each has its own clock.
class FilmFiles {
public:
    bool IsEmpty() const { return mFiles.empty(); }

    /// Notes the file that the content plays, before other media come in its place. A film has no place in a still.
    void Add(const IContentRef& inContent);

    /// Whether the recorder has had a file of that name: most copies keep it.
    bool KnowsName(SInt32 inRecorder, const IMediaRef& inMedia) const;

    /// Where the film lies in the media if the recorder has had that file, as in FilmStream::mMoved.
    std::optional<TickTime> FindPlace(SInt32 inRecorder, const IMediaRef& inMedia) const;

    /// The same by timecode, if the media has all that clips play of a file that the recorder had before. Copies may lack
    /// their timecodes or have other ones, so the oldest file is tried first. inPlayed is in the film's time.
    std::optional<TickTime> FindPlaceByTimecode(SInt32 inRecorder, const IMediaRef& inMedia,
                                                const std::pair<TickTime, TickTime>& inPlayed) const;

    static constexpr std::pair kNothingPlayed{kTime_Max, kTime_Min}; // any common part will do

    /// Writes or reads the section "FilmFiles".
    void Serialize(StoredPart& ioPart);

private:
    struct File {
        SInt32 mRecorder = 0;
        UTF16String mName;              // without the folder, which may be another one when it comes back
        TickTime mStart{}, mDuration{}; // on the tape, in seconds of the film
        TickTime mMoved{};
    };
    static File Describe(SInt32 inRecorder, const IMediaRef& inMedia);
    std::vector<File>::const_iterator Find(const File& inFile) const; // with another place, too

    std::vector<File> mFiles; // the oldest first
};
}
