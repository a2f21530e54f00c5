#pragma once
#include <CV/Core/Types.h>
#include <optional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

/// The notation in which tests show a timeline, and the checks that hold a sequence against it:
///
///     "V0 A0: 0-3 3-6(1-4) In0-1 T2.5-3.5 Out5-6 | V1: 10f-1+5f | A1:"
///
/// - V0 and A1 name clip tracks. A row without names is about V0 and A0; a row without items is an empty track.
/// - 0-3 is a clip. Brackets add the in and out point of its media; without them the points are not compared.
/// - T is a transition over a cut. In lies at the start of a clip and Out at its end, and belong to that clip alone.
///   T2-3@1 adds the time from its start to its cut. Clips come first, then transitions, each in the order of time.
/// - A time is in seconds, in frames at 30 a second (10f), in samples at 48 kHz (100smp), or a sum (1+5f).
///
/// Gaps are not written. Every check of a track also makes sure that both of its lists run from zero to
/// kTrackTime_Max with one empty item for each gap, that all items have the track's index and media type, and that
/// clips and transitions name each other. A check fails the test at its caller's line, with the track and with what
/// was expected and found.
namespace CV::TimelineLayout {
using Caller = std::source_location;

struct TrackName {
    Guid mMediaType;
    UInt32 mIndex = 0;
    bool operator==(const TrackName&) const = default;
};

enum class Kind { kClip, kTransition, kHeadTransition, kTailTransition };

struct Range {
    TickTime mStart, mEnd;
    bool operator==(const Range&) const = default;
};

struct Item {
    Kind mKind = Kind::kClip;
    Range mPlace;
    std::optional<Range> mPoints = {};
    std::optional<TickTime> mAlignment = {};
};

struct Row {
    TrackName mTrack;
    std::vector<Item> mItems;
};

/// Text that is not in the notation fails the test. A single time may have a minus sign, which goes for all of it.
TickTime ParseTime(std::string_view inText);
std::vector<TrackName> ParseTracks(std::string_view inText);
std::vector<Row> Parse(std::string_view inLayout);

std::string ToText(const TickTime& inTime);

/// All tracks with the points of their clips, then all links and groups. Equal texts are equal timelines.
std::string Describe(const ISequenceRef& inSequence);

/// Tracks that the layout does not name are not looked at.
void CheckTracks(const ISequenceRef& inSequence, std::string_view inLayout, Caller inCaller = Caller::current());
void CheckTrack(const ISequenceRef& inSequence, const Row& inExpected, Caller inCaller = Caller::current());

/// The selection, link or feedback group holds these items and no others, in the order of all groups.
/// Here every transition is written with T, and an empty layout is an empty group.
void CheckItems(const ITrackItemGroupRef& inGroup, std::string_view inLayout, Caller inCaller = Caller::current());
/// The same for the answer of a query: all are feedback items, and it lists them by what they stand for.
void CheckFeedback(const ITrackItemGroupRef& inFeedback, std::string_view inLayout,
                   Caller inCaller = Caller::current());

/// The sequence or selection has these links, or persistent groups, in this order and no others: a layout for each.
void CheckLinks(const UlvoUnknownRef& inContainer, const std::vector<std::string_view>& inLayouts,
                Caller inCaller = Caller::current());
void CheckGroups(const UlvoUnknownRef& inContainer, const std::vector<std::string_view>& inLayouts,
                 Caller inCaller = Caller::current());

/// inWhat says in the failure which time is meant.
void CheckTime(std::string_view inWhat, const TickTime& inFound, const TickTime& inExpected,
               Caller inCaller = Caller::current());

[[noreturn]] void Fail(const std::string& inMessage, Caller inCaller = Caller::current());
}
