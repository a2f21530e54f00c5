#pragma once
#include <CV/Audio/IAudioTrack.h>
#include <CV/Component/IComponent.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/TrackItem.h>
#include <Utils/ChangedTimes.h>
#include <string>
#include <vector>

namespace TestEditing {
using namespace CV;

/// Speed curves are edited, and compared, as far as they show this much of their content. The rest grows with it.
inline constexpr TickTime kRemappedTime(6.0);

/// A clip or a transition as it was at one moment.
struct ItemState {
    TrackItemRef mItem;
    TickTime mStart, mEnd;

    // Of a transition
    TickTime mAlignment = {};
    bool mHasOutgoingClip = false, mHasIncomingClip = false;

    // Of a clip. A link or a group is named by its first item. All times count from the start of its tape, and backwards
    // up to that, so that they stay when other media are put behind the clip, or a nested sequence grows.
    UTF16String mSource = {};
    TickTime mInPoint = {}, mOutPoint = {};
    double mSpeed = 1;
    bool mPlaysBackwards = false;
    std::string mDetails = {}; // mute, camera, channels, speed curve, effects and markers
    TrackItemRef mLink = {}, mGroup = {};

    bool operator==(const ItemState&) const = default;
};

struct TrackState {
    ClipTrackRef mTrack;
    bool mIsLocked, mIsSyncLocked, mIsMuted;
    std::vector<ItemState> mClips = {}, mTransitions = {};

    bool operator==(const TrackState&) const = default;
};

/// What edits change in a sequence, cheap enough to be taken around each of a million. Two states are equal if the
/// same objects are in the same places; those of a sequence and of its copy have equal texts.
class TimelineState {
public:
    /// Speeds other than 1 round the points of a clip. So much is far less than a sample.
    static constexpr TickTime kRounding{1e-6};

    explicit TimelineState(const Sequence& inSequence);
    bool operator==(const TimelineState&) const = default;

    const std::vector<TrackState>& GetTracks() const { return mTracks; }
    /// Null if the sequence did not have it.
    const TrackState* FindTrack(const ClipTrackRef& inTrack) const;
    /// The lengths of all clips, added up.
    TickTime GetFootage() const;
    /// From the first to the last time at which the tracks of this type play other media, or play them otherwise.
    ChangedTimes FindOtherMedia(const TimelineState& inOther, const Guid& inMediaType) const;
    /// From the first to the last time at which they have another transition.
    ChangedTimes FindOtherTransitions(const TimelineState& inOther, const Guid& inMediaType) const;

    /// A line for each track.
    std::string ToText() const;

private:
    FrameRate mFrameRate;
    std::vector<TrackState> mTracks;
    std::string mDetails; // the mixer and the markers
};

/// Without its link and its group.
ItemState ReadClip(const ClipTrackItemRef& inItem);
/// The parameters of all its components, and of its panner.
ComponentParams GetParams(const ClipTrackItem& inItem);
ComponentParams GetParams(const IAudioTrackRef& inStrip);

/// In seconds.
std::string ToText(const TickTime& inTime);
/// Its track and its start, as in "V0@1.5".
std::string ToText(const ITrackItem& inItem);
}
