// The items, times and tracks that RandomEditor picks. They favour edges and their neighbourhood, where faults hide.
#include "RandomEditor.h"
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TrackGroup.h>

namespace TestEditing {

// Limits the drawn length of a range and the size of an offset in either direction.
constexpr TickTime kLongestOffset(3.0);

void RandomEditor::Note(const std::string& inText) { mEdit.mArguments += ' ' + inText; }

// Draws on each call but notes only a yes, so a word missing from the arguments means the option
// was not taken.
bool RandomEditor::Choose(const char* inOption, SInt64 inOneIn)
{
    const bool isChosen = mDice.OneIn(inOneIn);
    if (isChosen) Note(inOption);
    return isChosen;
}

SequenceTrimType RandomEditor::ChooseSide() { return Choose("head") ? kSequenceTrimType_Head : kSequenceTrimType_Tail; }

Guid RandomEditor::ChooseGrid()
{
    // With mLeavesFrames, audio comes up in 1/3 of cases, any in 2/3 * 1/8 = 1/12, and video in
    // the remaining 7/12. Without it the answer is video, and nothing is drawn or noted.
    if (mHabits.mLeavesFrames && Choose("samples", 3)) return kMediaType_Audio;
    if (mHabits.mLeavesFrames && Choose("unaligned", 8)) return kMediaType_Any;
    return kMediaType_Video;
}

TickTime RandomEditor::PickTime(const TickTime& inLatest)
{
    // Draws a whole frame number and turns it back into a time, so the result lies on the grid.
    const auto pickOn = [&](const FrameRate& inGrid) {
        return TickTime(mDice.Between(0, inLatest.ToFrame64(inGrid)), inGrid);
    };
    // Nothing is noted here, so callers have to note the time they finally use.
    if (mHabits.mLeavesFrames && mDice.OneIn(4)) return pickOn(mSequence->GetAudioFrameRate());
    if (mHabits.mLeavesFrames && mDice.OneIn(8)) return TickTime::TicksToTime(mDice.Between(0, inLatest.GetTicks()));
    return pickOn(mSequence->GetVideoFrameRate());
}

TickTime RandomEditor::ChoosePosition()
{
    // If the chosen list is empty, the free position drawn next is kept.
    const std::vector<TrackItemRef>& items = mDice.OneIn(4) ? mTransitions : mClips;
    // Reaches a little past the end of the sequence, so that edits also land behind the last item.
    TickTime position = mOrigin + PickTime(mSequence->GetEnd() - mOrigin + TickTime(1.0));
    if (!items.empty() && mDice.OneIn(2)) {
        const TrackItemRef item = mDice.Pick(items);
        position = mDice.OneIn(2) ? item->GetStart() : item->GetEnd();
        const TickTime frame(1, mSequence->GetVideoFrameRate());
        // Drawing 0 to 4 frames and taking off 2 gives -2 to +2 frames around the edge. Otherwise
        // the position may shift by up to three ticks or stay exactly on the edge. Both shifts
        // stop at zero.
        if (mDice.OneIn(2)) position = std::max(position + PickTime(frame * 4) - frame * 2, kTime_Zero);
        else if (mHabits.mLeavesFrames && Choose("ticks-beside", 8))
            position = std::max(position + TickTime::TicksToTime(mDice.Between(-3, 3)), kTime_Zero);
    }
    // Leaves room for one frame before the latest track time, which ChooseRange needs for its
    // shortest range.
    position = std::min(position, kTrackTime_Max - TickTime(1, mSequence->GetVideoFrameRate()));
    Note("at " + ToText(position));
    return position;
}

RandomEditor::Range RandomEditor::ChooseRange()
{
    const TickTime start = ChoosePosition();
    TickTime end = start + PickTime(kLongestOffset);
    // The end can only move closer, and each later clip is compared with the shortened range. As a
    // clip must end after the start, this never empties the range.
    for (const TrackItemRef& clip : mClips)
        if (clip->GetEnd() > start && clip->GetEnd() < end && mDice.OneIn(4)) end = clip->GetEnd();
    // PickTime may return zero, so an empty range is widened to one frame.
    if (end == start) end += TickTime(1, mSequence->GetVideoFrameRate());
    Note("to " + ToText(end));
    return {start, end};
}

TickTime RandomEditor::ChooseOffset()
{
    const TickTime fewFrames(3, mSequence->GetVideoFrameRate());
    // Drawing the limit first makes short distances far more frequent than a single draw up to the
    // longest would. Zero is possible, and so is a negative result.
    const TickTime distance = PickTime(mDice.Pick({fewFrames, kLongestOffset / 4, kLongestOffset}));
    const TickTime offset = mDice.OneIn(2) ? distance : -distance;
    Note("by " + ToText(offset));
    return offset;
}

PlaceOptions RandomEditor::ChoosePlacement()
{
    const auto chooseOffset = [&](const std::string& inName) {
        // Zero comes up in 1/2 + 1/2 * 1/5 = 3/5 of cases, since the second draw can give it too.
        // Only other values are noted, such as "video:-1".
        const auto offset = static_cast<SInt32>(mDice.OneIn(2) ? 0 : mDice.Between(-2, 2));
        if (offset != 0) Note(inName + std::to_string(offset));
        return offset;
    };
    // Braced initializers are evaluated from left to right, so the draws and notes follow the
    // order of the members.
    return {.mVideoVerticalOffset = chooseOffset("video:"),
            .mAudioVerticalOffset = chooseOffset("audio:"),
            .mInsert = Choose("insert", 3),
            .mInsertFromFirstOverlap = Choose("from-overlap", 3),
            .mLockUnselectedTracks = Choose("lock-others", 5),
            .mAlignToMediaType = ChooseGrid()};
}

ClipTrackRef RandomEditor::ChooseTrack(const Guid& inMediaType)
{
    // Any is settled as video or audio here, since the lookup below needs a media type that has a
    // track group.
    const Guid mediaType =
        inMediaType == kMediaType_Any ? mDice.Pick({kMediaType_Video, kMediaType_Audio}) : inMediaType;
    const ClipTrackRef track = mDice.Pick(mSequence->GetTrackGroups().at(mediaType)->GetClipTrackList());
    Note((mediaType == kMediaType_Video ? "V" : "A") + std::to_string(track->GetIndex()));
    return track;
}

TrackFlagList RandomEditor::ChooseTracks()
{
    TrackFlagList tracks;
    for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
        TrackFlags& flags = tracks.emplace_back(TrackFlags{mediaType, {}});
        std::string text = mediaType == kMediaType_Video ? "V:" : "A:";
        // A short list has flags for no track or one, whatever the group holds, so the edit also
        // meets lists that do not cover every track.
        const UInt32 count = Choose("short", 6) ? static_cast<UInt32>(mDice.Between(0, 1)) : group->GetClipTrackCount();
        for (UInt32 index = 0; index < count; ++index) {
            flags.mFlags.push_back(mDice.OneIn(2));
            // Three tracks with the middle one off are noted as "V:x-x".
            text += flags.mFlags.back() ? 'x' : '-';
        }
        Note(text);
    }
    return tracks;
}

ZB::AudioChannelType RandomEditor::ChooseChannels()
{
    if (Choose("5.1", 5)) return ZB::kAudioChannelType_51;
    return Choose("mono") ? ZB::kAudioChannelType_Mono : ZB::kAudioChannelType_Stereo;
}

// Notes nothing, as its callers note the clip or the finished selection themselves. There must be
// at least one clip.
ClipTrackItemRef RandomEditor::PickClip() { return ClipTrackItemRef(mDice.Pick(mClips)); }

ClipTrackItemRef RandomEditor::ChooseClip()
{
    const ClipTrackItemRef clip = PickClip();
    Note(ToText(*clip.Get()));
    return clip;
}

ITransitionTrackItemRef RandomEditor::ChooseTransition()
{
    const TrackItemRef transition = mDice.Pick(mTransitions);
    Note(ToText(*transition.Get()));
    return ITransitionTrackItemRef(transition);
}

ITrackItemSelectionRef RandomEditor::ChooseItems()
{
    // The empty test comes first, so that "transitions" is not noted when there are none to pick.
    if (mTransitions.empty() || !Choose("transitions", 8)) return ChooseClips();
    const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
    TrackItemList transitions;
    // The same transition may be drawn twice, so the list can hold duplicates.
    for (SInt64 count = mDice.Between(1, 2); count > 0; --count) transitions.emplace_back(ChooseTransition());
    selection->AddItems(transitions);
    return selection;
}

void RandomEditor::Select(const ClipTrackItemRef& inClip, bool inWithTies,
                          const ITrackItemSelectionRef& ioSelection) const
{
    const TrackItemGroupRef selection(ioSelection);
    // A group takes precedence, and a link is looked up only for a clip without one. A clip with
    // neither is added alone, even when ties are wanted.
    TrackItemGroupRef tied(mSequence->FindGroup(inClip));
    if (!tied) tied = TrackItemGroupRef(mSequence->FindLink(inClip, /*inSearchGroups=*/false));
    for (const TrackItemRef& item : tied&& inWithTies ? tied->GetTrackItems() : TrackItemGroup::Items{inClip})
        if (!selection->Find(*item.Get())) ioSelection->AddItem(item);
}

ITrackItemSelectionRef RandomEditor::ChooseKeptClips()
{
    // A reference to the slot, so that a new selection stays there for later edits and can outlive
    // the items in it.
    ITrackItemSelectionRef& kept = mKeptSelections[mDice.Between(0, std::ssize(mKeptSelections) - 1)];
    if (!kept || mDice.OneIn(8)) kept = TrackItemSelectionFactory::CreateSelection();
    const TrackItemGroupRef items(kept);
    const ClipTrackItemRef clip = PickClip();
    const ITrackItemGroupRef link = mSequence->GetLink(clip, mDice.OneIn(2)), group = mSequence->GetGroup(clip);
    // Passes the same clip twice on purpose, and the third may repeat it as well, so AddItems has
    // to cope with duplicates. This also makes sure the selection is not empty before its head is
    // looked up below.
    if (items->GetItemCount() == 0 || mDice.OneIn(3)) kept->AddItems({clip, clip, mDice.Pick(mClips)});
    if (link && mDice.OneIn(3)) kept->AddLink(link);
    if (group && mDice.OneIn(6)) kept->AddGroup(group);
    // Earlier edits may have moved or removed items in a kept selection. Its order and its lookup
    // are tested before the edit gets it.
    if (!std::ranges::is_sorted(items->GetTrackItems(), TrackItemLess()) || !items->FindItem(items->GetHeadItem()))
        throw std::logic_error("A kept selection is out of order.");
    for (const TrackItemRef& item : items->GetTrackItems())
        Note(ToText(*item.Get()) + (item->IsAttached() ? "" : "(gone)"));
    return kept;
}

ITrackItemSelectionRef RandomEditor::ChooseClips()
{
    if (Choose("kept", 6)) return ChooseKeptClips();
    const bool isCurrent = Choose("current");
    const ITrackItemSelectionRef selection =
        isCurrent ? mSequence->GetCurrentSelection() : TrackItemSelectionFactory::CreateSelection();
    const TrackItemGroupRef items(selection);
    // A selection that already has items is kept as a starting point in one case out of four;
    // otherwise it is filled anew.
    if (items->GetItemCount() == 0 || !mDice.OneIn(4)) {
        selection->Clear();
        const bool takesTies = !mDice.OneIn(3);
        // The repeated ones are weights: three in five selections have a single run.
        for (SInt64 runs = mDice.Pick({1, 1, 1, 2, 3}); runs > 0; --runs) {
            ClipTrackItemRef clip = PickClip();
            for (SInt64 length = mDice.Pick({1, 1, 2, 3}); length > 0 && clip; --length) {
                Select(clip, takesTies, selection);
                // Goes on to whatever begins where this clip ends on the same track. If that is
                // not a clip, the reference is null and the run stops early.
                clip = ClipTrackItemRef(clip->GetClipTrack()->FindSpan(kTrackItemType_Clip, clip->GetEnd()).mItem);
            }
        }
    }
    // Only the current selection can skip these two calls, so edits also meet one whose
    // transitions and groups were not adjusted.
    if (!isCurrent || !Choose("as-it-is", 2)) {
        mSequence->FixSelectionTransitions(selection);
        mSequence->FixSelectionGroups(selection);
    }
    // Noted last, so that the text lists the items the edit really gets, including those the calls
    // above changed.
    for (const TrackItemRef& item : items->GetTrackItems()) Note(ToText(*item.Get()));
    return selection;
}

}
