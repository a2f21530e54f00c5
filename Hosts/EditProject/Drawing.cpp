#include "Drawing.h"
#include <algorithm>
#include <cmath>
#include <iomanip>
#include <iostream>
#include <ranges>

using namespace CV;

namespace {

/// One line of a drawing, in which a second takes three columns unless the film is too long for that.
class Row {
public:
    explicit Row(const TickTime& inEnd) : mColumnsPerSecond(std::min(3.0, kWidth / std::max(1.0, inEnd.ToSeconds()))) {}

    std::size_t GetColumn(const TickTime& inTime) const
    {
        return std::lround(std::clamp(inTime.ToSeconds() * mColumnsPerSecond, 0.0, kWidth));
    }
    void Put(std::size_t inColumn, const UTF16String& inText)
    {
        mText.resize(std::max(mText.size(), inColumn + inText.size()), u' ');
        mText.replace(inColumn, inText.size(), inText);
    }
    /// Draws "[name----]" from the item's start to its end.
    void PutItem(const ITrackItemRef& inItem, const UTF16String& inName, char16_t inFill)
    {
        const std::size_t start = GetColumn(inItem->GetStart());
        UTF16String text = u'[' + inName;
        text.resize(std::max(GetColumn(inItem->GetEnd()), start + 1) - start - 1, inFill);
        Put(start, text + u']');
    }
    void Print(const std::string& inLabel = {}) const
    {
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

/// A track lists its gaps as items too. This leaves them out.
TrackItemList GetItems(const IClipTrackRef& inTrack, TrackItemType inType)
{
    TrackItemList items;
    inTrack->GetTrackItems(inType, items);
    std::erase_if(items, [&](const ITrackItemRef& inItem) { return inItem->GetType() != inType; });
    return items;
}

UTF16String GetName(const ITrackItemRef& inClipItem)
{
    return IClipTrackItemRef(inClipItem)->GetChildClip()->GetName();
}

void DrawTrack(const IClipTrackRef& inTrack, char inLetter, const TickTime& inEnd)
{
    Row transitions(inEnd);
    for (const ITrackItemRef& item : GetItems(inTrack, kTrackItemType_Transition)) transitions.PutItem(item, {}, u'x');
    transitions.Print();

    Row clips(inEnd);
    for (const ITrackItemRef& item : GetItems(inTrack, kTrackItemType_Clip))
        clips.PutItem(item, GetName(item), inLetter == 'V' ? u'=' : u'~');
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
            keyframeCount += times.size();
        }
        std::cout << "        " << Ulvo::MakeStdString(effect->GetDisplayName() + u" on " + GetName(inClipItem)) << ", "
                  << keyframeCount << " keyframes" << (effect->IsOffline() ? ", not installed\n" : "\n");
    }
}

ClipTrackList GetTracks(const ISequenceRef& inSequence, const Guid& inMediaType)
{
    const ITrackGroupRef group = inSequence->GetTrackGroup(inMediaType);
    return group ? group->GetClipTracks() : ClipTrackList();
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
    for (const IClipTrackRef& track : std::views::reverse(video)) DrawTrack(track, 'V', end);
    for (const IClipTrackRef& track : GetTracks(inSequence, kMediaType_Audio)) DrawTrack(track, 'A', end);
    for (const IClipTrackRef& track : video) std::ranges::for_each(GetItems(track, kTrackItemType_Clip), ListEffects);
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
