#pragma once
#include "RandomEditor.h"
#include <CV/Media/MediaFactory.h>
#include <CV/Project/IProject.h>
#include <string>

namespace TestEditing {

struct Tape {
    const char16_t* mName;
    TickTime mDuration;
    bool mHasVideo;
    std::optional<ZB::AudioChannelType> mSound;
};

/// A master clip of all of the tape.
IMasterClipRef CreateMasterClip(const Tape& inTape);

/// The tape or the sequence that the content plays.
UTF16String GetTapeName(const IContentRef& inContent);

/// How much later the content begins on its tape than the first file that was made of it.
TickTime GetPlaceOnTape(const IContentRef& inContent);

/// What lies behind the clips of a project changes between two edits, outside the history: a file turns up that has more
/// of the tape, another one grows or gains sound, clips go to trimmed copies, and these become whole. Or a film is linked
/// to any series of files, and to its own again. All go on showing the same.
class RandomMedia {
public:
    RandomMedia(Dice& ioDice, const IProjectRef& inProject) : mDice(ioDice), mProject(inProject) {}

    /// Answers what it has done, for a clip of one of the items. Nothing, if it found nothing to do.
    std::string Change(const std::vector<TrackItemRef>& inClips);

private:
    std::string Link(const IMasterClipRef& inMasterClip, const IMediaRef& inMedia);
    std::string LinkToAndFro(const IMasterClipRef& inMasterClip);
    std::string Grow(const IMediaRef& inMedia);
    std::string GainStream(const IMasterClipRef& inMasterClip, const IMediaRef& inMedia);
    std::string Switch(const ClipTrackItemRef& inItem);
    std::string MakeWhole(const IMasterClipRef& inMasterClip);
    TickTime PickTime() { return TickTime(1, qelmediatypes::kFrameRate_VideoPAL) * mDice.Between(1, 25); }

    Dice& mDice;
    const IProjectRef mProject;
};
}
