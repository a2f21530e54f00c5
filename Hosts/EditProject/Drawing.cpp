/*
 * Prints projects, timelines and lists of shots as text on the standard output. DrawProject lists
 * the bins and hands each sequence to DrawTimeline, which prints the ruler, markers, tracks and
 * effects. Lines with a time axis are gathered in a Row; its scale follows from the end time
 * alone, so rows made with the same end line up. ListShots stands apart: it asks a function for
 * the shots at each frame and joins the frames that play on into one line.
 */
#include "Drawing.h"
#include <algorithm>
#include <cmath>
#include <iomanip>
#include <iostream>
#include <ranges>
#include <utility>

using namespace CV;

namespace {

/// One line of a drawing, in which a second takes three columns unless the film is too long for that.
class Row {
public:
    // Up to 30 s the scale is 3 columns; a film of 60 s gets 90 / 60 = 1.5. The lower bound of one
    // second avoids a division by zero for an empty sequence.
    explicit Row(const TickTime& inEnd) : mColumnsPerSecond(std::min(3.0, kWidth / std::max(1.0, inEnd.ToSeconds()))) {}

    std::size_t GetColumn(const TickTime& inTime) const
    {
        // Times before zero land in the first column and times past the end in column 90, so a row
        // can't grow without limit.
        return std::lround(std::clamp(inTime.ToSeconds() * mColumnsPerSecond, 0.0, kWidth));
    }
    void Put(std::size_t inColumn, const UTF16String& inText)
    {
        // The row only ever grows, and the gap is filled with spaces. This also makes the column
        // valid for replace, which throws if it lies past the end. Later text covers earlier text.
        mText.resize(std::max(mText.size(), inColumn + inText.size()), u' ');
        mText.replace(inColumn, inText.size(), inText);
    }
    /// Draws "[name----]" from the item's start to its end.
    void PutItem(const ITrackItemRef& inItem, const UTF16String& inName, char16_t inFill)
    {
        const std::size_t start = GetColumn(inItem->GetStart());
        UTF16String text = u'[' + inName;
        // At 3 columns a second, an item from 8 s to 18 s runs from column 24 to 54: 29 characters
        // and the bracket fill columns 24 to 53, and the next item can start at 54. A name that is
        // too long is cut. The max keeps the unsigned subtraction from wrapping when both ends
        // fall in one column; then only "]" is left.
        text.resize(std::max(GetColumn(inItem->GetEnd()), start + 1) - start - 1, inFill);
        Put(start, text + u']');
    }
    void Print(const std::string& inLabel = {}) const
    {
        // A track without transitions thus takes no extra line, while an empty track still shows
        // its label.
        if (mText.empty() && inLabel.empty()) return;
        std::cout << "    " << std::left << std::setw(4) << inLabel << Ulvo::MakeStdString(mText) << '\n';
    }

private:
    static constexpr double kWidth = 90;
    double mColumnsPerSecond;
    UTF16String mText;
};

void DrawRuler(const TickTime& inEnd)
{
    Row row(inEnd);
    // Marks are 5 s apart up to 30 s, 10 s up to 60 s, and 20 s for 100 s, which leaves at least
    // 15 columns for each label. The lower bound keeps the step above zero, or the loop would
    // never end for an empty sequence.
    const double step = 5 * std::ceil(std::max(1.0, inEnd.ToSeconds()) / 30);
    for (double second = 0; second <= inEnd.ToSeconds(); second += step)
        row.Put(row.GetColumn(TickTime(second)), Ulvo::MakeString('|' + std::to_string(std::lround(second)) + 's'));
    row.Print();
}

void DrawMarkers(const ISequenceRef& inSequence)
{
    MarkerList markers;
    IMarkerOwnerRef(inSequence)->GetMarkers()->GetMarkersOfType(markers);
    Row row(inSequence->GetEnd());
    for (const IMarkerRef& marker : markers) row.Put(row.GetColumn(marker->GetStartTime()), u"v " + marker->GetName());
    row.Print();
}

UTF16String GetName(const ITrackItemRef& inClipItem)
{
    return IClipTrackItemRef(inClipItem)->GetChildClip()->GetName();
}

void DrawTrack(const IClipTrackRef& inTrack, char inLetter, const TickTime& inEnd)
{
    // Transitions get a row of their own above the clips, since in the same row they would cover
    // the clips' ends.
    Row transitions(inEnd);
    for (const ITrackItemRef& item : inTrack->GetItems(kTrackItemType_Transition)) transitions.PutItem(item, {}, u'x');
    transitions.Print();

    Row clips(inEnd);
    for (const ITrackItemRef& item : inTrack->GetItems(kTrackItemType_Clip))
        clips.PutItem(item, GetName(item), inLetter == 'V' ? u'=' : u'~');
    // The index counts from zero, so the first video track is V1.
    clips.Print(inLetter + std::to_string(ITrackRef(inTrack)->GetIndex() + 1));
}

void ListEffects(const ITrackItemRef& inClipItem)
{
    const IComponentChainRef chain = IComponentOwnerRef(inClipItem)->GetComponentChain();
    if (!chain || !chain->HasNonIntrinsicComponents()) return;
    for (const IComponentRef& effect : chain->GetComponents()) {
        if (effect->IsIntrinsic()) continue;
        std::size_t keyframeCount = 0;
        for (const IComponentParamRef& param : effect->GetParams()) {
            std::vector<TickTime> times;
            param->GetKeyframeList(kTime_Min, kTime_Max, times);
            // Summed over all parameters of the effect: two with 2 and 3 keyframes give 5.
            keyframeCount += times.size();
        }
        std::cout << "        " << Ulvo::MakeStdString(effect->GetDisplayName() + u" on " + GetName(inClipItem)) << ", "
                  << keyframeCount << " keyframes" << (effect->IsOffline() ? ", not installed\n" : "\n");
    }
}

ClipTrackList GetTracks(const ISequenceRef& inSequence, const Guid& inMediaType)
{
    const ITrackGroupRef group = inSequence->GetTrackGroup(inMediaType);
    // A sequence without a group for this media type gives an empty list, so callers can loop
    // without a check.
    return group ? group->GetClipTracks() : ClipTrackList();
}

/// To the hundredth.
double GetSeconds(const TickTime& inTime) { return std::round(inTime.ToSeconds() * 100) / 100; }

/// Whether one frame later the same takes have simply played on.
bool GoesOn(const Shots& inShots, const Shots& inNext, const TickTime& inFrame)
{
    // Lists of different lengths are never equal, so a shot that joins or leaves ends the stretch.
    return std::ranges::equal(inShots, inNext, [&](const Shot& inShot, const Shot& inLater) {
        // How far the take is from where one frame at its speed would have brought it. At 25
        // frames a second and speed 2 it should advance 0.08 s; a difference of less than one
        // frame, 0.04 s, is accepted.
        const TickTime jump = inLater.mTime - inShot.mTime - inFrame * inShot.mSpeed;
        return inShot.mTake == inLater.mTake && inShot.mSpeed == inLater.mSpeed &&
               inShot.mEffects == inLater.mEffects && inShot.mIsMixedIn == inLater.mIsMixedIn &&
               std::max(jump, -jump) < inFrame;
    });
}

void ListItems(const IProjectItemContainerRef& inBin, const std::string& inIndent)
{
    ProjectItemList items;
    inBin->GetItems(items);
    for (const IProjectItemRef& item : items) {
        // An object that doesn't answer an interface gives an empty reference: only bins are containers.
        const IProjectItemContainerRef bin(item);
        std::cout << inIndent << Ulvo::MakeStdString(item->GetName()) << (bin ? "/\n" : "\n");
        if (bin) ListItems(bin, inIndent + "    ");
    }
}

}

void DrawTimeline(const ISequenceRef& inSequence)
{
    const TickTime end = inSequence->GetEnd();
    const ClipTrackList video = GetTracks(inSequence, kMediaType_Video);
    DrawRuler(end);
    DrawMarkers(inSequence);
    // The highest video track is printed first, so that V1 lies directly above A1.
    for (const IClipTrackRef& track : std::views::reverse(video)) DrawTrack(track, 'V', end);
    for (const IClipTrackRef& track : GetTracks(inSequence, kMediaType_Audio)) DrawTrack(track, 'A', end);
    for (const IClipTrackRef& track : video) std::ranges::for_each(track->GetItems(kTrackItemType_Clip), ListEffects);
}

void ListShots(const std::string& inLabel, const TickTime& inEnd, const FrameRate& inFrameRate,
               const std::function<Shots(const TickTime&)>& inFind)
{
    const TickTime frame(1, inFrameRate);
    // Each stretch starts where the last one ended and is at least one frame long, so the loop
    // always advances. The last end can lie up to a frame past inEnd if that is not on a frame
    // boundary.
    for (TickTime start, end; start < inEnd; start = end) {
        const Shots first = inFind(start);
        Shots last = first;
        for (end = start + frame; end < inEnd; end += frame) {
            Shots next = inFind(end);
            // Compares neighbouring frames, not the first with the current one, so that small
            // differences from rounding don't add up over a long stretch.
            if (!GoesOn(last, next, frame)) break;
            last = std::move(next);
        }
        // Only the line that starts at zero carries the label. Alignment stays set on the stream,
        // unlike the width, so it must be switched back for the numbers.
        std::cout << "    " << std::left << std::setw(8) << (start == kTime_Zero ? inLabel : "") << std::right
                  << std::setw(6) << GetSeconds(start) << " s to" << std::setw(6) << GetSeconds(end) << " s   ";
        // The line shows where each take stands at the start of the stretch.
        for (const Shot& shot : first) {
            if (&shot != &first.front()) std::cout << (shot.mIsMixedIn ? " dissolving into " : " and ");
            std::cout << Ulvo::MakeStdString(shot.mTake) << " from " << GetSeconds(shot.mTime) << " s";
            if (shot.mSpeed != 1) std::cout << " at " << shot.mSpeed * 100 << " %";
            std::cout << Ulvo::MakeStdString(shot.mEffects);
        }
        std::cout << (first.empty() ? "nothing\n" : "\n");
    }
}

void DrawProject(const IProjectRef& inProject)
{
    ListItems(IProjectItemContainerRef(inProject->GetRootProjectItem()), "    ");
    std::vector<ISequenceRef> sequences;
    inProject->GetSequences(sequences);
    for (const ISequenceRef& sequence : sequences) {
        std::cout << "\nThe sequence \"" << Ulvo::MakeStdString(sequence->GetName()) << "\"\n";
        DrawTimeline(sequence);
    }
}
