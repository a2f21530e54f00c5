/*
 * Turns the timeline notation into rows of items, reads the same kind of rows from a sequence or
 * an item group, and fails the test where the two differ. Text runs through Parse, ParseItem and
 * ParseTime; the model runs through TrackReader for whole tracks and ReadGroup for selections,
 * links and groups, and both of these rely on ReadItem. Matches then compares the two sides, and
 * TextOf writes them back as notation for the message. A mismatch ends in Fail, which throws, so
 * the helpers hand back no error values and the first fault found is the one reported.
 */
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <Sequence/Track/FeedbackTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <TestCode/TimelineLayout.h>
#include <UlvoUnitTesting/Test.h>
#include <algorithm>
#include <charconv>
#include <cmath>

namespace CV::TimelineLayout {
namespace {

struct Unit {
    std::string_view mSuffix;
    FrameRate mRate;
};
// ParseTerm picks a unit by its suffix, ToText by its rate, both in this order. Frames come first,
// so 1600 samples, which are exactly one frame, are written as 1f and not as 1600smp.
constexpr Unit kUnits[] = {{"f", qelmediatypes::kFrameRate_Video30}, {"smp", qelmediatypes::kFrameRate_Audio48000}};

/// In the order of Kind.
constexpr std::string_view kPrefixes[] = {"", "T", "In", "Out"};

/// GetAlignment answers a float.
constexpr double kAlignmentTolerance = 1e-6;

// The parts are views into inText, so that text must outlive them. Empty parts are dropped:
// doubled, leading and trailing separators do not count, and callers may look at the first
// character of a part.
std::vector<std::string_view> Split(std::string_view inText, char inSeparator)
{
    std::vector<std::string_view> parts;
    for (std::size_t start = 0; start < inText.size();) {
        // Without a further separator, find gives npos, which min turns into the end of the text.
        // The last part is then taken and start moves past the end, which stops the loop.
        const std::size_t end = std::min(inText.find(inSeparator, start), inText.size());
        if (end > start) parts.push_back(inText.substr(start, end - start));
        start = end + 1;
    }
    return parts;
}

template <class Number> Number ParseNumber(std::string_view inText)
{
    Number number{};
    const auto [end, error] = std::from_chars(inText.data(), inText.data() + inText.size(), number);
    // The number must use up the whole text, so 3x fails although from_chars can read the 3. Empty
    // text fails too, as from_chars finds no digits in it.
    if (error != std::errc() || end != inText.data() + inText.size()) Fail("no number: " + std::string(inText));
    return number;
}

TickTime ParseTerm(std::string_view inText)
{
    // A suffix means a whole count in that unit, so 10f is 10 frames and 1.5f fails. Text without
    // a suffix is read as seconds and may have a fraction.
    for (const Unit& unit : kUnits)
        if (inText.ends_with(unit.mSuffix))
            return TickTime(ParseNumber<SInt64>(inText.substr(0, inText.size() - unit.mSuffix.size())), unit.mRate);
    return TickTime(ParseNumber<double>(inText));
}

// The dash is the separator here, so the times in a range cannot carry a sign of their own. The
// alignment after @ can, because it goes straight to ParseTime.
Range ParseRange(std::string_view inText)
{
    const std::vector<std::string_view> times = Split(inText, '-');
    if (times.size() != 2) Fail("no range: " + std::string(inText));
    return {ParseTime(times[0]), ParseTime(times[1])};
}

Item ParseItem(std::string_view inText)
{
    Item item;
    // The empty prefix of a clip would match any text, so the loop leaves kClip out and it stays
    // the default.
    for (const Kind kind : {Kind::kTransition, Kind::kHeadTransition, Kind::kTailTransition})
        if (inText.starts_with(kPrefixes[static_cast<int>(kind)])) item.mKind = kind;
    inText.remove_prefix(kPrefixes[static_cast<int>(item.mKind)].size());

    // For 3-6(1-4) extra is 3: the place is 3-6 and the points are the three characters between
    // the brackets. An item has either points or an alignment, as the first of the two signs
    // decides.
    const std::size_t extra = std::min(inText.find_first_of("(@"), inText.size());
    item.mPlace = ParseRange(inText.substr(0, extra));
    if (extra == inText.size()) return item;
    if (inText[extra] == '@') item.mAlignment = ParseTime(inText.substr(extra + 1));
    else item.mPoints = ParseRange(inText.substr(extra + 1, inText.find(')') - extra - 1));
    return item;
}

std::string NameOf(const TrackName& inTrack)
{
    return (inTrack.mMediaType == kMediaType_Video ? "V" : "A") + std::to_string(inTrack.mIndex);
}

std::string TextOf(const Range& inRange) { return ToText(inRange.mStart) + "-" + ToText(inRange.mEnd); }

// Writes what ParseItem reads. Points and alignment appear whenever the item has them, so items
// read from a sequence come out in more detail than most layouts give.
std::string TextOf(const std::vector<Item>& inItems)
{
    std::string text;
    for (const Item& item : inItems) {
        if (!text.empty()) text += ' ';
        text += kPrefixes[static_cast<int>(item.mKind)];
        text += TextOf(item.mPlace);
        if (item.mPoints) text += "(" + TextOf(*item.mPoints) + ")";
        if (item.mAlignment) text += "@" + ToText(*item.mAlignment);
    }
    return text;
}

std::string TextOf(const std::vector<Row>& inRows)
{
    std::string text;
    for (const Row& row : inRows) text += (text.empty() ? "" : " | ") + NameOf(row.mTrack) + ": " + TextOf(row.mItems);
    return text;
}

// Handles clips, transitions and the feedback items that stand for either. An empty item fits none
// of these, and the last branches use the feedback reference without a test, so callers must pass
// no gaps.
Item ReadItem(const ITrackItemRef& inItem)
{
    Item item{Kind::kClip, {inItem->GetStart(), inItem->GetEnd()}};
    if (const IClipTrackItemRef clipItem{inItem}) {
        const IClipRef clip = clipItem->GetChildClip()->GetClip();
        item.mPoints = {clip->GetInPoint(), clip->GetOutPoint()};
    } else if (const TransitionTrackItemRef transition{inItem}) {
        // One item cannot tell whether it is a head or tail transition, as that depends on the
        // clips which name it. ReadTransition refines the kind for tracks; in groups it stays T.
        item.mKind = Kind::kTransition;
        item.mAlignment = transition->GetAlignmentInternal();
    } else if (const FeedbackTrackItemRef feedback{inItem}; feedback->GetFeedbackType() == kTrackItemType_Clip) {
        item.mPoints = {feedback->GetClipInPoint(), feedback->GetClipOutPoint()};
    } else {
        item.mKind = Kind::kTransition;
        item.mAlignment = feedback->GetTransitionAlignment();
    }
    return item;
}

/// Reads one clip track as a host does, and fails the test where the track contradicts itself.
class TrackReader {
public:
    // Both lists are loaded here because Read checks each against the other. The name and caller
    // are set first, since ReadList already needs them for its failure messages.
    TrackReader(const ISequenceRef& inSequence, const TrackName& inName, Caller inCaller)
        : mName(inName), mCaller(inCaller)
    {
        const ITrackGroupRef group = inSequence->GetTrackGroup(inName.mMediaType);
        if (!group || inName.mIndex >= group->GetClipTrackCount()) Fail(NameOf(inName) + " is missing", inCaller);
        const IClipTrackRef track = group->GetClipTrack(inName.mIndex);
        mClips = ReadList(track, kTrackItemType_Clip);
        mTransitions = ReadList(track, kTrackItemType_Transition);
    }

    // Clips must name transitions that are in the track's list exactly once; ReadTransition checks
    // the opposite direction. The clips are added before the transitions, which is the order the
    // notation asks for.
    Row Read() const
    {
        Row row{mName, {}};
        for (const ITrackItemRef& item : mClips) {
            const IClipTrackItemRef clip(item);
            for (const ITransitionTrackItemRef& transition : {clip->GetHeadTransition(), clip->GetTailTransition()})
                Require(!transition || std::count(mTransitions.begin(), mTransitions.end(), transition) == 1, item,
                        "names a transition that is not on the track");
            row.mItems.push_back(ReadItem(item));
        }
        for (const ITrackItemRef& item : mTransitions) row.mItems.push_back(ReadTransition(item));
        return row;
    }

private:
    /// Without its empty items.
    TrackItemList ReadList(const IClipTrackRef& inTrack, TrackItemType inType) const
    {
        // This list includes the gaps. A track with one clip at 3-6 gives an empty item 0-3, the
        // clip, and an empty item from 6 to kTrackTime_Max.
        TrackItemList items;
        inTrack->GetTrackItems(inType, items);
        TickTime end;
        bool followsGap = false;
        for (const ITrackItemRef& item : items) {
            const bool isGap = item->GetType() == kTrackItemType_Empty;
            Require(isGap || item->GetType() == inType, item, "is in the wrong list");
            Require(item->GetStart() == end, item, "does not start where the item before it ends");
            // When an item reaches kTrackTime_Max, the closing gap still has to be there but has
            // no room left. This is the one case in which an item without length is accepted.
            const bool isAtEndOfTime = isGap && end == kTrackTime_Max;
            Require(item->GetEnd() > end || isAtEndOfTime, item, "has no length");
            Require(!isGap || !followsGap, item, "is the second empty item of one gap");
            Require(TrackName{item->GetMediaType(), item->GetTrackIndex()} == mName, item, "names another track");
            end = item->GetEnd();
            followsGap = isGap;
        }
        // An empty list fails here as well, because followsGap is still false: a track without
        // clips must hold one gap over all of time.
        if (!followsGap || end != kTrackTime_Max) Fail(NameOf(mName) + " does not end with an open gap", mCaller);
        return inTrack->GetItems(inType);
    }

    Item ReadTransition(const ITrackItemRef& inItem) const
    {
        Item item = ReadItem(inItem);
        // The alignment is the time from the transition's start to its cut. For 2.5-3.5 with an
        // alignment of 0.5 the cut is at 3, where the clip before must end and the clip after must
        // start.
        const TickTime cut = inItem->GetStart() + *item.mAlignment;
        bool isHead = false, isTail = false;
        for (const ITrackItemRef& clip : mClips) {
            if (IClipTrackItemRef(clip)->GetHeadTransition() == inItem) {
                Require(clip->GetStart() == cut, inItem, "has its cut elsewhere than at the start of its clip");
                isHead = true;
            }
            if (IClipTrackItemRef(clip)->GetTailTransition() == inItem) {
                Require(clip->GetEnd() == cut, inItem, "has its cut elsewhere than at the end of its clip");
                isTail = true;
            }
        }
        Require(isHead || isTail, inItem, "is a transition of no clip");
        // GetAlignment tells the cut as a share of the duration: 0.5 of 1 second is 0.5. The
        // division relies on ReadList having refused transitions without length.
        const double share = ITransitionTrackItemRef(inItem)->GetAlignment();
        Require(std::abs(share - *item.mAlignment / inItem->GetDuration()) < kAlignmentTolerance, inItem,
                "tells an alignment that misses its cut");
        // Named by clips on both sides, the transition keeps the kind T. Named by one side, it
        // becomes In or Out.
        if (isHead != isTail) item.mKind = isHead ? Kind::kHeadTransition : Kind::kTailTransition;
        return item;
    }

    void Require(bool inHolds, const ITrackItemRef& inItem, const char* inFault) const
    {
        if (!inHolds)
            Fail(NameOf(mName) + ": " + TextOf(Range{inItem->GetStart(), inItem->GetEnd()}) + " " + inFault, mCaller);
    }

    TrackName mName;
    Caller mCaller;
    TrackItemList mClips, mTransitions;
};

// The order of the arguments matters: what the expected item leaves out is not compared, while the
// found item may hold more. Kind and place always count, as do the number and order of the items.
bool Matches(const Row& inExpected, const Row& inFound)
{
    const auto matches = [](const Item& inItem, const Item& inOther) {
        return inItem.mKind == inOther.mKind && inItem.mPlace == inOther.mPlace &&
               (!inItem.mPoints || inItem.mPoints == inOther.mPoints) &&
               (!inItem.mAlignment || inItem.mAlignment == inOther.mAlignment);
    };
    return inExpected.mTrack == inFound.mTrack && std::ranges::equal(inExpected.mItems, inFound.mItems, matches);
}

/// Video before audio, the lowest track first.
void SortRows(std::vector<Row>& ioRows)
{
    std::ranges::sort(ioRows, {}, [](const Row& inRow) {
        // False sorts before true, so video tracks come first.
        return std::pair(inRow.mTrack.mMediaType != kMediaType_Video, inRow.mTrack.mIndex);
    });
}

// Collects a flat list of items into one row for each track, then checks the order and count that
// the group itself reports. Those checks come last so that their messages can show the finished
// rows.
std::vector<Row> ReadGroup(const ITrackItemGroupRef& inGroup, Caller inCaller)
{
    TrackItemList items;
    inGroup->GetItems(items);
    std::vector<Row> rows;
    for (const ITrackItemRef& item : items) {
        const TrackName track{item->GetMediaType(), item->GetTrackIndex()};
        auto row = std::ranges::find(rows, track, &Row::mTrack);
        // Inserting can move the rows in memory, so the iterator must be taken anew from insert.
        if (row == rows.end()) row = rows.insert(row, {track, {}});
        row->mItems.push_back(ReadItem(item));
    }
    // The sort must be stable: it puts clips before transitions and otherwise keeps the group's
    // own order, which the check below holds to be by start time.
    for (Row& row : rows) std::ranges::stable_sort(row.mItems, {}, &Item::mKind);
    SortRows(rows);

    // The order all groups must keep: by start, then track index, then item type, and video before
    // audio where all of these are equal.
    const auto place = [](const ITrackItemRef& inItem) {
        const bool isAudio = inItem->GetMediaType() != kMediaType_Video;
        return std::tuple(inItem->GetStart(), inItem->GetTrackIndex(), inItem->GetType(), isAudio);
    };
    if (!std::ranges::is_sorted(items, {}, place)) Fail("the items are out of order: " + TextOf(rows), inCaller);
    if (items.size() != inGroup->GetItemCount()) Fail("the items are miscounted: " + TextOf(rows), inCaller);
    return rows;
}

using GroupList = std::vector<ITrackItemGroupRef>;

GroupList GetLinks(const UlvoUnknownRef& inContainer)
{
    const LinkContainerRef container(inContainer);
    std::vector<LinkRef> links;
    container->GetLinks(links);
    ULVO_CHECK(links.size() == container->GetLinkCount());
    return GroupList(links.begin(), links.end());
}

GroupList GetGroups(const UlvoUnknownRef& inContainer)
{
    const PersistentGroupContainerRef container(inContainer);
    std::vector<PersistentGroupRef> groups;
    container->GetGroups(groups);
    ULVO_CHECK(groups.size() == container->GetGroupCount());
    return GroupList(groups.begin(), groups.end());
}

std::string TextOf(const GroupList& inGroups, Caller inCaller)
{
    std::string text;
    for (const ITrackItemGroupRef& group : inGroups) text += " {" + TextOf(ReadGroup(group, inCaller)) + "}";
    return text;
}

// Compares by position, so the layouts must be in the container's order. The sizes are checked
// first because the loop uses one index for both lists.
void CheckEach(const char* inWhat, const GroupList& inGroups, const std::vector<std::string_view>& inLayouts,
               Caller inCaller)
{
    if (inGroups.size() != inLayouts.size())
        Fail("expected " + std::to_string(inLayouts.size()) + " " + inWhat + ", found " +
                 std::to_string(inGroups.size()) + TextOf(inGroups, inCaller),
             inCaller);
    for (std::size_t index = 0; index < inGroups.size(); ++index)
        CheckItems(inGroups[index], inLayouts[index], inCaller);
}

}

TickTime ParseTime(std::string_view inText)
{
    // The sign is taken off before the sum is split, so -1+5f is minus the whole of 1+5f, not 5
    // frames after -1.
    if (inText.starts_with('-')) return -ParseTime(inText.substr(1));
    TickTime time;
    for (const std::string_view term : Split(inText, '+')) time += ParseTerm(term);
    return time;
}

std::vector<TrackName> ParseTracks(std::string_view inText)
{
    std::vector<TrackName> tracks;
    for (const std::string_view name : Split(inText, ' ')) {
        if (name[0] != 'V' && name[0] != 'A') Fail("no track: " + std::string(name));
        tracks.push_back({name[0] == 'V' ? kMediaType_Video : kMediaType_Audio, ParseNumber<UInt32>(name.substr(1))});
    }
    return tracks;
}

std::vector<Row> Parse(std::string_view inLayout)
{
    std::vector<Row> rows;
    // Split gives no parts for empty text, so a blank stands in for it. That makes one row without
    // names or items, and an empty layout thus says that V0 and A0 are empty.
    for (const std::string_view text : Split(inLayout.empty() ? " " : inLayout, '|')) {
        const std::size_t colon = text.find(':');
        const bool hasNames = colon != std::string_view::npos;
        std::vector<Item> items;
        for (const std::string_view item : Split(hasNames ? text.substr(colon + 1) : text, ' '))
            items.push_back(ParseItem(item));
        // The items are copied to all tracks named before the colon: "V0 A0: 0-3" gives two rows
        // with one clip each.
        for (const TrackName& track : ParseTracks(hasNames ? text.substr(0, colon) : "V0 A0"))
            rows.push_back({track, items});
    }
    return rows;
}

// Gives equal times one spelling, whatever notation they came from: 15f and 0.5 are both written
// as 0.5. The special values are handled before any arithmetic, and negative times are written
// from their positive counterpart.
std::string ToText(const TickTime& inTime)
{
    if (inTime == kTime_Invalid) return "invalid";
    if (inTime == kTrackTime_Max) return "max";
    if (inTime < kTime_Zero) return "-" + ToText(-inTime);
    // Whole hundredths of a second are written as decimals. Other times are split into full
    // seconds and a rest: 35 frames become 1+5f. A rest that fits neither frames nor samples falls
    // through to decimals too.
    if (inTime.AlignToFrame(qelmediatypes::kFrameRate_Video100) != inTime) {
        const SInt64 seconds = inTime.GetTicks() / qelmediatypes::kTicksPerSecond;
        const TickTime rest = inTime - TickTime(seconds);
        for (const Unit& unit : kUnits)
            if (rest.AlignToFrame(unit.mRate) == rest)
                return (seconds ? std::to_string(seconds) + "+" : "") + std::to_string(rest.ToFrame64(unit.mRate)) +
                       std::string(unit.mSuffix);
    }
    char digits[64];
    return {digits, std::to_chars(digits, std::end(digits), inTime.ToSeconds(), std::chars_format::fixed).ptr};
}

std::string Describe(const ISequenceRef& inSequence)
{
    // There is no caller parameter, so a contradiction found while describing is reported at this
    // line.
    const Caller here = Caller::current();
    std::vector<Row> rows;
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        const ITrackGroupRef group = inSequence->GetTrackGroup(mediaType);
        for (UInt32 index = 0; group && index < group->GetClipTrackCount(); ++index)
            rows.push_back(TrackReader(inSequence, {mediaType, index}, here).Read());
    }
    return TextOf(rows) + "; links" + TextOf(GetLinks(inSequence), here) + "; groups" +
           TextOf(GetGroups(inSequence), here);
}

// The rows are checked in the order of the layout, and the first that fails ends the check.
void CheckTracks(const ISequenceRef& inSequence, std::string_view inLayout, Caller inCaller)
{
    for (const Row& row : Parse(inLayout)) CheckTrack(inSequence, row, inCaller);
}

void CheckTrack(const ISequenceRef& inSequence, const Row& inExpected, Caller inCaller)
{
    const Row found = TrackReader(inSequence, inExpected.mTrack, inCaller).Read();
    if (Matches(inExpected, found)) return;
    Fail(NameOf(found.mTrack) + ": expected \"" + TextOf(inExpected.mItems) + "\", found \"" + TextOf(found.mItems) +
             "\"",
         inCaller);
}

void CheckItems(const ITrackItemGroupRef& inGroup, std::string_view inLayout, Caller inCaller)
{
    std::vector<Row> expected = Parse(inLayout);
    // ReadGroup makes rows only for tracks that have items, so empty expected rows could never
    // match. Sorting then lets a layout name its tracks in any order, but not the items within a
    // row.
    std::erase_if(expected, [](const Row& inRow) { return inRow.mItems.empty(); });
    SortRows(expected);
    const std::vector<Row> found = ReadGroup(inGroup, inCaller);
    if (!std::ranges::equal(expected, found, Matches))
        Fail("expected the items \"" + TextOf(expected) + "\", found \"" + TextOf(found) + "\"", inCaller);
}

void CheckFeedback(const ITrackItemGroupRef& inFeedback, std::string_view inLayout, Caller inCaller)
{
    // This must come first, as CheckItems uses the group without a test.
    if (!inFeedback) Fail("the query gave no feedback", inCaller);
    CheckItems(inFeedback, inLayout, inCaller);
    std::size_t count = 0;
    for (const TrackItemType type : {kTrackItemType_Clip, kTrackItemType_Transition}) {
        TrackItemList itemList;
        inFeedback->GetItems(type, itemList);
        count += itemList.size();
        for (const ITrackItemRef& item : itemList) {
            ULVO_CHECK(item->GetType() == kTrackItemType_Feedback);
            ULVO_CHECK(IFeedbackTrackItemRef(item)->GetFeedbackType() == type);
        }
    }
    // Items are asked for by what they stand for, although their own type is feedback. The two
    // lists together must make up the whole group.
    ULVO_CHECK(count == inFeedback->GetItemCount());
}

void CheckLinks(const UlvoUnknownRef& inContainer, const std::vector<std::string_view>& inLayouts, Caller inCaller)
{
    CheckEach("links", GetLinks(inContainer), inLayouts, inCaller);
}

void CheckGroups(const UlvoUnknownRef& inContainer, const std::vector<std::string_view>& inLayouts, Caller inCaller)
{
    CheckEach("groups", GetGroups(inContainer), inLayouts, inCaller);
}

void CheckTime(std::string_view inWhat, const TickTime& inFound, const TickTime& inExpected, Caller inCaller)
{
    if (inFound != inExpected)
        Fail(std::string(inWhat) + ": expected " + ToText(inExpected) + ", found " + ToText(inFound), inCaller);
}

// Reports the failure at inCaller. Calls that leave it out, as the parsers do, report the line of
// the Fail call itself, since the default argument is evaluated there.
void Fail(const std::string& inMessage, Caller inCaller)
{
    Ulvo::ThrowTestFailure(inMessage.c_str(), inCaller.file_name(), static_cast<int>(inCaller.line()),
                           inCaller.function_name());
}

}
