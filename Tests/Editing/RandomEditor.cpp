/*
 * Turns throws of the dice into one editing action at a time, together with a record of what may
 * be expected of it. MakeEdit brings the lists of clips and transitions up to date, picks a tool
 * by weight and calls the member function behind it. The tool draws items, times and options,
 * often puts them to a query of the sequence editor first, and returns an action, or an empty one
 * if the draw leads nowhere. On the way it fills mEdit, which the tools share and which is reset
 * before each of them: the times that may change, the predicted result and whether a refusal is
 * acceptable.
 */
#include "RandomEditor.h"
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/AudioClip.h>
#include <Component/TestFilters.h>
#include <Content/Played.h>
#include <Sequence/Query/ItemRun.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TrackGroup.h>
#include <TestCode/SequenceTestUtils.h>
#include <Track/TestTransition.h>
#include <Utils/FrameTimes.h>
#include <ranges>

namespace TestEditing {
namespace {

// Beyond these the editor makes room, and below kFewestClips it adds more.
constexpr std::size_t kFewestClips = 6, kMostClips = 40;
// The limit on tracks is doubled where it is used, so the removal of a track is forced now and
// then once there are more than eight in all.
constexpr UInt32 kMostTracks = 4, kMostRemoved = 4;
constexpr TickTime kLongestSequence(20.0);
// Both bounds are exclusive: a clip at exactly one of them is no longer stretched.
constexpr double kLowestSpeed = 0.1, kHighestSpeed = 10;

bool IsEmpty(const ITrackItemSelectionRef& inSelection) { return ITrackItemGroupRef(inSelection)->GetItemCount() == 0; }

// Transitions are left out, so an empty result for a selection that is not empty means that it
// holds no clips. Paste and Move tell the two cases apart this way.
ClipTrackItemList GetClips(const ITrackItemSelectionRef& inSelection)
{
    TrackItemList items;
    ITrackItemGroupRef(inSelection)->GetItems(kTrackItemType_Clip, items);
    return {items.begin(), items.end()};
}

ITrackItemSelectionRef MakeSelection(const TrackItemList& inItems)
{
    const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
    selection->AddItems(inItems);
    return selection;
}

}

// The sources must not be empty, since tools pick from them without a test. Their order matters
// too: Add takes the last one as the scene whose items it places.
RandomEditor::RandomEditor(Dice& ioDice, const SequenceRef& inSequence, std::vector<IMasterClipRef> inSources,
                           const Habits& inHabits)
    : mDice(ioDice), mSequence(inSequence), mEditor(inSequence), mSources(std::move(inSources)), mHabits(inHabits)
{
}

// Expects the state that the sequence has now, since the lists the tools choose from are rebuilt
// from it. The action is only created here; carrying it out is up to the caller, and it may be
// empty.
RandomEdit RandomEditor::MakeEdit(const TimelineState& inState)
{
    struct Tool {
        const char* mName;
        IActionRef (RandomEditor::*mUse)();
        int mWeight;
    };
    // clang-format off
#define TOOL(Name, weight) Tool{#Name, &RandomEditor::Name, weight}
    // A weight is the number of times a tool stands in the list that is drawn from. The weights
    // add up to 396, so AddTransition with 40 comes up in about a tenth of the free draws and
    // RemoveTrack with 1 in about one of 400.
    static constexpr Tool kTools[] = {
        TOOL(Add, 24), TOOL(Paste, 8), TOOL(PutBack, 8), TOOL(Move, 24), TOOL(Remove, 8), TOOL(RemoveSource, 1), TOOL(Razor, 12),
        TOOL(Lift, 8), TOOL(Extract, 10), TOOL(Insert, 5), TOOL(Shift, 3), TOOL(Trim, 12), TOOL(RippleTrim, 16),
        TOOL(Roll, 12), TOOL(Slip, 10), TOOL(Slide, 12), TOOL(SlipAndTrimTail, 2), TOOL(AddTransition, 40),
        TOOL(TrimTransition, 8), TOOL(SlideTransition, 6), TOOL(RemoveTransition, 1), TOOL(Link, 6), TOOL(Unlink, 2),
        TOOL(Group, 6), TOOL(Ungroup, 4), TOOL(Lock, 10), TOOL(AddTrack, 2), TOOL(RemoveTrack, 1),
        TOOL(Mute, 3), TOOL(ChangeSubmixes, 5), TOOL(Route, 12), TOOL(ChangeStrip, 5), TOOL(ChangeEffects, 12),
        TOOL(ChangeKeyframes, 24), TOOL(ChangeSpeedCurve, 20), TOOL(ChangeCamera, 2), TOOL(ChangeMarkers, 12),
        TOOL(ChangePlayback, 12), TOOL(ChangeChannels, 8), TOOL(ReplaceClip, 6), TOOL(ReplaceContent, 6),
        TOOL(ChangeFormat, 2), TOOL(Travel, 4), TOOL(AskTheImpossible, 2)};
    // These are put in place of the drawn tool and never enter the weighted list, so their weight
    // of zero has no effect. MakeRoom can be reached only this way.
    static constexpr Tool kAdd = TOOL(Add, 0), kMakeRoom = TOOL(MakeRoom, 0), kRemoveTrack = TOOL(RemoveTrack, 0);
#undef TOOL
    // clang-format on
    static const std::vector<Tool> sByWeight = [] {
        // Runs once, on the first edit, and the list is shared by all editors after that.
        std::vector<Tool> tools;
        for (const Tool& tool : kTools) tools.insert(tools.end(), tool.mWeight, tool);
        return tools;
    }();

    // The list still holds the clips from the edit before, so those that have left their tracks
    // since can be noted for PutBack. This must happen before it is cleared below. The count keeps
    // a clip from being noted twice.
    for (const TrackItemRef& clip : mClips)
        if (!clip->IsOnTrack() && !std::ranges::count(mRemoved, clip)) mRemoved.push_back(clip);
    // Drops the oldest entries first: of six, the first two go and the latest four stay.
    if (mRemoved.size() > kMostRemoved) mRemoved.erase(mRemoved.begin(), mRemoved.end() - kMostRemoved);
    mClips.clear();
    mTransitions.clear();
    for (const TrackState& track : inState.GetTracks()) {
        for (const ItemState& clip : track.mClips) mClips.push_back(clip.mItem);
        for (const ItemState& transition : track.mTransitions) mTransitions.push_back(transition.mItem);
    }
    const auto getStart = [](const TrackItemRef& inClip) { return inClip->GetStart(); };
    // The minimum of an empty range is undefined, hence the test for a timeline without clips.
    const TickTime start = mClips.empty() ? kTime_Zero : std::ranges::min(mClips | std::views::transform(getStart));
    // Positions are counted from here once the clips lie far out, as they do after Travel. With
    // the earliest clip at 50 s the origin is 50 s, while at 15 s it stays zero.
    mOrigin = start > kLongestSequence ? start.AlignToFrame(mSequence->GetVideoFrameRate()) : kTime_Zero;
    const bool isCrowded = mClips.size() > kMostClips || mSequence->GetEnd() - mOrigin > kLongestSequence;
    Tool tool = mDice.Pick(sByWeight);
    // Too few clips always lead to Add, whatever was drawn. The other two limits are soft: they
    // replace the drawn tool only one time in four, so edits go on in a crowded sequence as well.
    if (mClips.size() < kFewestClips) tool = kAdd;
    else if (isCrowded && mDice.OneIn(4)) tool = kMakeRoom;
    else if (inState.GetTracks().size() > 2 * kMostTracks && mDice.OneIn(4)) tool = kRemoveTrack;

    // The tools set only what differs from the defaults, so nothing may be left over from the edit
    // before. The name is set first and the action last, as the tool itself writes to the record.
    mEdit = RandomEdit();
    mEdit.mName = tool.mName;
    mEdit.mAction = (this->*tool.mUse)();
    return std::move(mEdit);
}

// Items that come, go and move

ITrackItemSelectionRef RandomEditor::MakeItems()
{
    const FrameRate frameRate = mSequence->GetVideoFrameRate();
    const TickTime frame(1, frameRate);
    const ITrackItemSelectionRef items = TrackItemSelectionFactory::CreateSelection(
        mDice.Pick(mSources), frameRate, {}, /*inDetachFromMasterClip=*/false,
        TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
    // A quarter of the items start at the very beginning of their media, where there is nothing
    // left to extend the head into.
    const TickTime inPoint = mDice.OneIn(4) ? kTime_Zero : PickTime(TickTime(3.0));
    // The added frame keeps the length above zero even if the draw gives none.
    const TickTime duration = frame + PickTime(TickTime(2.5));
    // Every item gets the same in point and length, so picture and sound of one source stay
    // together. The values are set directly and not by actions, as these items are not on a track
    // yet.
    for (const ClipTrackItemRef& item : GetClips(items)) {
        const ClipRef clip(item->GetClip());
        clip->SetInPointInternal(inPoint);
        clip->SetOutPointInternal(inPoint + duration);
        item->SetSpan(kTime_Zero, duration);
        // Mono has no channel volume, but gets one with a load once it lies on a track of other channels.
        const IAudioComponentChainRef sound(item->GetComponentChain());
        const bool isMono = sound && sound->GetChannelType() == ZB::kAudioChannelType_Mono;
        if (!isMono && mDice.OneIn(2)) TestIntrinsicFactories::AppendTo(item->GetComponentChain());
        Note(ToText(*item.Get()));
    }
    Note("lasting " + ToText(duration));
    return items;
}

bool RandomEditor::GoesOnAfter(SequenceResult inAnswer)
{
    // A placement past the end of time is sometimes tried all the same, and the record then allows
    // for a refusal. Any other answer than success ends the edit.
    if (inAnswer == kSequenceResult_TooLong && Choose("too-late")) {
        mEdit.mMayBeRefused = true;
        return true;
    }
    return inAnswer == kSequenceResult_Ok;
}

IActionRef RandomEditor::Place(const ITrackItemSelectionRef& inItems, const TickTime& inOffset)
{
    // The options go unchanged into both the query and the action. If they differed, the feedback
    // would describe another edit than the one made.
    PlaceOptions how = ChoosePlacement();
    if (mDice.OneIn(4)) how.mTracks = ChooseTracks();
    mEdit.mMatch = Match::kToTheFrame;
    if (!GoesOnAfter(QueryAddItems(mEditor, inItems, inOffset, how, &mEdit.mFeedback))) return {};

    // The items may be put onto the nearest frames, and video tracks are emptied in whole ones.
    const TickTime frame(1, mSequence->GetVideoFrameRate());
    // Overwriting touches only the place where the items land, widened by two frames on each side:
    // at 25 frames per second, 2 s to 4 s becomes 1.92 s to 4.08 s. An insert moves what comes
    // later, so it keeps the default reach.
    if (!how.mInsert && mEdit.mFeedback)
        mEdit.mReach = {mEdit.mFeedback->GetStart() - frame * 2, mEdit.mFeedback->GetEnd() + frame * 2};
    return CreateAddItemsAction(mEditor, inItems, inOffset, how);
}

IActionRef RandomEditor::Add()
{
    if (!Choose("clips-of-scene", 12)) return Place(MakeItems(), ChoosePosition());
    const ITrackItemSelectionRef items = TrackItemSelectionFactory::CreateSelection(
        mSources.back(), mSequence->GetVideoFrameRate(), {}, /*inDetachFromMasterClip=*/false,
        TrackItemSelectionMode::kTrackItemSelectionMode_SequenceItems);
    // A scene without items yields an empty selection, and there is nothing to place then.
    return IsEmpty(items) ? IActionRef() : Place(items, ChoosePosition());
}

IActionRef RandomEditor::Paste()
{
    ITrackItemSelectionRef items = ChooseItems();
    const bool areTransitions = GetClips(items).empty();
    if (!areTransitions) items = mEditor->BuildMoveEditingSelection(items);
    if (IsEmpty(items)) return {};
    // The originals still lie on their tracks, so adding them once more must be refused. Otherwise
    // copies are made, and the originals stay where they are.
    mEdit.mIsRefused = Choose("originals", 10);
    if (!mEdit.mIsRefused) items = items->CloneWithItemCopies();
    // The offset is relative to where the items lie now. If they start at 4 s and the chosen
    // position is 10 s, they are moved by 6 s.
    const IActionRef action = Place(items, ChoosePosition() - ITrackItemGroupRef(items)->GetStart());
    if (areTransitions) mEdit.mFeedback.Clear(); // one that finds no clip is left out
    return action;
}

// What was removed, rather than copies of it.
IActionRef RandomEditor::PutBack()
{
    if (mRemoved.empty()) return {};
    const TrackItemRef clip = mDice.Pick(mRemoved);
    // A clip stays in the list after it has been put back, so it may be on a track again by now.
    if (clip->IsOnTrack()) return {};
    Note(ToText(*clip.Get()));
    return Place(MakeSelection({clip}), ChoosePosition() - clip->GetStart());
}

IActionRef RandomEditor::Move()
{
    ITrackItemSelectionRef items = ChooseItems();
    const bool areTransitions = GetClips(items).empty();
    // The current selection is moved just as it is, and so are transitions alone. Other items
    // first go through the editor, which builds the selection to be moved.
    const bool isPrepared = items != mSequence->GetCurrentSelection() && !areTransitions;
    if (isPrepared) items = mEditor->BuildMoveEditingSelection(items);
    // A transition that is selected without its clips needs another one where it lands.
    mEdit.mMayBeRefused = !isPrepared && TrackItemGroupRef(items)->ContainsTrackItemType(kTrackItemType_Transition);
    if (IsEmpty(items)) return {};
    // Half of the moves are short steps from the present place, the others go to a position chosen
    // anywhere, given as the distance from the start of the items.
    TickTime offset = mDice.OneIn(2) ? ChooseOffset() : ChoosePosition() - ITrackItemGroupRef(items)->GetStart();
    PlaceOptions how = ChoosePlacement();
    how.mRippleDelete = Choose("ripple", 4);
    mEdit.mLeadsNowhere = Choose("nowhere", 12);
    // For a move that must change nothing, a zero offset is not enough: a ripple, an insert or a
    // step to another track would still have an effect, so all of them are switched off.
    if (mEdit.mLeadsNowhere) {
        offset = kTime_Zero;
        how.mRippleDelete = how.mInsert = false;
        how.mVideoVerticalOffset = how.mAudioVerticalOffset = 0;
    }
    // A ripple closes the gap left behind and so shifts the result, which leaves only lengths to
    // compare with the feedback.
    mEdit.mMatch = how.mRippleDelete ? Match::kInLength : Match::kToTheFrame;
    how.mCheckCircularDependencies = false;
    if (!GoesOnAfter(QueryMoveItems(mEditor, items, offset, how, &mEdit.mFeedback))) return {};
    // The flag may come from a transition without its clips or from a target that is too late. In
    // both cases the outcome is open, so the prediction is dropped.
    if (mEdit.mMayBeRefused) mEdit.mFeedback.Clear();
    return CreateMoveItemsAction(mEditor, items, offset, how);
}

IActionRef RandomEditor::Remove()
{
    const ITrackItemSelectionRef items = ChooseClips();
    const bool ripples = Choose("ripple");
    if (IsEmpty(items)) return {};
    std::vector<std::pair<TickTime, TickTime>> offsets;
    mEditor->QueryBlockingRippleDeleteOffset(items, offsets);
    bool isAudioInPlace = false;
    mEditor->QueryCompify(items, isAudioInPlace);
    if (mEditor->QueryRemoveItems(items, ripples) != kSequenceResult_Ok) return {};
    // Without a ripple only the place of the removed items changes. With one, later clips move up,
    // and the default reach stays.
    if (!ripples) mEdit.mReach = {ITrackItemGroupRef(items)->GetStart(), ITrackItemGroupRef(items)->GetEnd()};
    return mEditor->CreateRemoveItemsAction(items, ripples);
}

IActionRef RandomEditor::RemoveSource()
{
    // Starting from a clip on the timeline ensures that the source has at least one clip to
    // delete.
    const IMasterClipRef source = ChooseClip()->GetChildClip()->GetMasterClip();
    const Guid mediaType = Choose("video") ? kMediaType_Video : kMediaType_Any;
    // The deletion goes by source and not by track, so clips on locked tracks may vanish as well.
    mEdit.mIgnoresLocks = true;
    return mEditor->CreateDeleteChildClipsAction(source, mediaType, Choose("ripple"));
}

// Ranges and positions

ChangedTimes RandomEditor::GetFramesOf(const Range& inRange) const
{
    const FrameRate frameRate = mSequence->GetVideoFrameRate();
    // The end is rounded outward, so a frame that is only partly covered counts as a whole: at 25
    // frames per second an end of 2.01 s becomes 2.04 s.
    return {inRange.mStart.AlignToFrame(frameRate), SnapTimeOutwardToFrame(inRange.mEnd, frameRate)};
}

IActionRef RandomEditor::Razor()
{
    const TickTime position = ChoosePosition();
    const Guid grid = ChooseGrid();
    // A cut divides clips but leaves what is seen and heard as it was, so no time should change.
    mEdit.mReach = kNoTimes;
    if (Choose("all", 4)) return mEditor->CreateRazorAction(position, grid);
    if (mDice.OneIn(3)) return mEditor->CreateRazorAction(position, ChooseTracks(), grid);
    const ClipTrackRef track = ChooseTrack();
    if (Choose("whole-group", 4)) return mEditor->CreateRazorTrackGroupAction(track->GetMediaType(), position, grid);
    return mEditor->CreateRazorTrackAction(track->GetMediaType(), track->GetIndex(), position, Choose("linked"), grid);
}

IActionRef RandomEditor::Lift()
{
    const auto [start, end] = ChooseRange();
    // A range may start or end within a frame, and the reach is widened to whole ones for that.
    mEdit.mReach = GetFramesOf({start, end});
    if (Choose("all", 4)) return mEditor->CreateLiftAction(start, end);
    if (mDice.OneIn(3)) return mEditor->CreateLiftAction(start, end, ChooseTracks());
    const ClipTrackRef track = ChooseTrack();
    // This variant needs one track of each kind. The chosen track supplies the video index, so an
    // audio track is drawn only if that one is video.
    if (track->GetMediaType() == kMediaType_Video && mDice.OneIn(2))
        return mEditor->CreateLiftAVTracksAction(track->GetIndex(), ChooseTrack(kMediaType_Audio)->GetIndex(), start,
                                                 end);
    return mEditor->CreateLiftTrackAction(track->GetMediaType(), track->GetIndex(), start, end);
}

IActionRef RandomEditor::Extract()
{
    const auto [start, end] = ChooseRange();
    if (Choose("all", 4)) return mEditor->CreateExtractAction(start, end);
    if (mDice.OneIn(3)) return mEditor->CreateExtractAction(start, end, ChooseTracks());
    const ClipTrackRef track = ChooseTrack();
    if (track->GetMediaType() == kMediaType_Video && mDice.OneIn(2))
        return mEditor->CreateExtractAVTracksAction(track->GetIndex(), ChooseTrack(kMediaType_Audio)->GetIndex(), start,
                                                    end);
    // A locked track is left as it is, so nothing should change. In the other cases later clips
    // move up, which the default reach allows for.
    if (mEditor->QueryExtractTrack(track->GetMediaType(), track->GetIndex(), start, end) ==
        kSequenceResult_LockedObject)
        mEdit.mReach = kNoTimes;
    return mEditor->CreateExtractTrackAction(track->GetMediaType(), track->GetIndex(), start, end);
}

IActionRef RandomEditor::MakeRoom()
{
    const TickTime length = mSequence->GetEnd() - mOrigin;
    // At more than 60 s the clips are taken to lie in two distant groups. Everything is cut out
    // except the first 20 s and the last 20 s, which brings the groups together.
    if (length > kLongestSequence * 3) // some clips have gone to the end of time, and some have stayed
        return mEditor->CreateExtractAction(kLongestSequence, mSequence->GetEnd() - kLongestSequence);
    const TickTime third = SnapTimeOutwardToFrame(length / 3, mSequence->GetVideoFrameRate());
    // Either the first or the last third goes, and the middle one stays. With 24 s of clips, 8 s
    // are taken out, starting at 0 s or at 16 s after the origin.
    const TickTime start = mOrigin + (mDice.OneIn(2) ? kTime_Zero : third * 2);
    Note("at " + ToText(start));
    return mEditor->CreateExtractAction(start, start + third);
}

// To the end of time, so that the next edits run into that, or back from there.
IActionRef RandomEditor::Travel()
{
    if (!mHabits.mTravels) return {};
    // An origin above zero means that the clips are already far out. Taking out everything before
    // the first of them brings them back to the start.
    if (mOrigin > kTime_Zero) return mEditor->CreateExtractAction(kTime_Zero, mOrigin);
    mEdit.mKeepsFootage = true;
    const TickTime room = (kTrackTime_Max - mSequence->GetEnd()).AlignToFrame(mSequence->GetVideoFrameRate());
    // Aims close to the end of time: from two seconds short of it to one second beyond. Even
    // without room left the shift is at least one second, so the edit still asks for something.
    const TickTime offset = std::max(room + PickTime(TickTime(3.0)) - TickTime(2.0), TickTime(1.0));
    // Only a shift beyond the room left may be refused. A shorter one has to succeed.
    mEdit.mMayBeRefused = offset > room;
    Note("by " + ToText(offset));
    return mEditor->CreateInsertAction(kTime_Zero, offset);
}

IActionRef RandomEditor::Insert()
{
    const auto [start, end] = ChooseRange();
    const Guid grid = ChooseGrid();
    mEdit.mKeepsFootage = true;
    // Twice the inserted length is allowed for, so a range of 2 s may be refused once the sequence
    // ends less than 4 s before the limit.
    mEdit.mMayBeRefused = mSequence->GetEnd() + (end - start) * 2 > kTrackTime_Max;
    if (Choose("all")) return mEditor->CreateInsertAction(start, end, grid);
    return mEditor->CreateInsertAction(start, end, ChooseTracks(), grid);
}

IActionRef RandomEditor::Shift()
{
    const ClipTrackItemRef clip = ChooseClip();
    const ItemRun run{mSequence->GetClipTrack(*clip.Get()), {clip}};
    // A side with a clip next to it offers no room, and an empty side offers its whole length.
    const auto getGap = [](const CutSide& inSide) { return inSide.mClip ? kTime_Zero : inSide.mEnd - inSide.mStart; };
    const TickTime asked = ChooseOffset();
    // The clip may move only through empty space. Asked for -3 s with a gap of 1 s before it, the
    // answer is -1 s, and between two adjoining clips it is zero.
    const TickTime possible = std::clamp(asked, -getGap(run.GetSideBefore()), getGap(run.GetSideAfter()));
    const TickTime offset = PassOn(asked, possible).AlignToFrame(mSequence->GetVideoFrameRate());
    mEdit.mKeepsFootage = true;
    // The shift names a single track, so a lock on that one is enough to expect a refusal.
    mEdit.mIsRefused = run.mTrack->IsLocked();
    return mEditor->CreateClipTrackShiftAction(clip->GetMediaType(), clip->GetTrackIndex(), clip->GetStart(),
                                               clip->GetEnd(), offset);
}

// Edges and contents of clips

bool RandomEditor::CanStretch(const ITrackItemSelectionRef& inSelection)
{
    // One unsuitable clip rules out stretching for the whole selection. A selection without clips
    // passes, as there is nothing in it to object.
    return std::ranges::all_of(GetClips(inSelection), [&](const ClipTrackItemRef& inItem) {
        const double speed = inItem->GetClip()->GetPlaybackSpeed();
        const bool lastsAFrame = inItem->GetClip()->GetDuration() >= TickTime(1, mSequence->GetVideoFrameRate());
        return lastsAFrame && speed > kLowestSpeed && speed < kHighestSpeed;
    });
}

// Takes the offset that was asked for and the one the query allows, and decides which of them the
// action gets. The query must have run before, as its feedback may be cleared here.
TickTime RandomEditor::PassOn(const TickTime& inAsked, const TickTime& inAnswer)
{
    // As a rule the answer is used. Asked for -3 s and answered -1 s, a tool trims by -1 s, but
    // now and then it tries the -3 s to see how the editor copes. Equal values leave nothing to
    // try.
    if (inAsked == inAnswer || !Choose("as-asked", 15)) {
        Note("answer " + ToText(inAnswer));
        return inAnswer;
    }
    // The feedback describes the edit with the allowed offset, so it says nothing about this one.
    // The outcome is open, and the record marks it as a trial.
    mEdit.mMayBeRefused = mEdit.mIsTrial = true;
    mEdit.mFeedback.Clear();
    return inAsked.AlignToFrame(mSequence->GetVideoFrameRate());
}

IActionRef RandomEditor::Trim()
{
    const ITrackItemSelectionRef items = ChooseClips();
    const SequenceTrimType side = ChooseSide();
    TrimOptions how{.mLimitByTransitions = false};
    // Stretching fits the same media into another length, so the handles beyond it set no limit.
    // Both options are therefore switched together.
    how.mRateStretch = how.mIgnoreHandles = CanStretch(items) && Choose("stretch", 4);
    how.mAlignToMediaType = ChooseGrid();
    const TickTime asked = ChooseOffset();
    // The query gets the same items, side and options as the action below, and only the offset may
    // differ. It also writes the feedback before PassOn decides whether to keep it.
    const TickTime offset = PassOn(asked, QueryTrimItems(mEditor, items, side, asked, how, &mEdit.mFeedback));
    return CreateTrimItemsAction(mEditor, items, side, offset, how);
}

IActionRef RandomEditor::RippleTrim()
{
    const ITrackItemSelectionRef items = ChooseClips();
    const SequenceTrimType side = ChooseSide();
    TrimOptions how{.mRipple = true};
    how.mFillGaps = Choose("fill-gaps", 3);
    how.mCarryNextItem = Choose("carry", 3);
    how.mNoTailRipple = Choose("no-tail-ripple", 6);
    how.mLimitByTransitions = Choose("limit-by-transitions");
    // With a ripple only the tail is stretched. The side is tested first, so no choice is drawn
    // for a head.
    how.mRateStretch = how.mIgnoreHandles = side == kSequenceTrimType_Tail && CanStretch(items) && Choose("stretch", 4);
    how.mAlignToMediaType = ChooseGrid();
    const TickTime asked = ChooseOffset();
    const TickTime offset = PassOn(asked, QueryTrimItems(mEditor, items, side, asked, how, &mEdit.mFeedback));
    // The feedback shows nothing before zero, and does not know that a clip without a ripple stops at the next one.
    const bool isHead = side == kSequenceTrimType_Head;
    // Trimming the head with a ripple also moves the clip and what follows, so the feedback is
    // compared by length and not by place.
    if (isHead) mEdit.mMatch = Match::kInLength;
    if (mEdit.mFeedback &&
        (isHead ? mEdit.mFeedback->GetStart() == kTime_Zero : how.mNoTailRipple && offset > kTime_Zero))
        mEdit.mFeedback.Clear();
    return CreateTrimItemsAction(mEditor, items, side, offset, how);
}

IActionRef RandomEditor::Roll()
{
    const ITrackItemSelectionRef items = ChooseClips();
    const SequenceTrimType side = ChooseSide();
    // Only the query takes this limit. The action has no such option and follows it through the
    // offset that the query returns.
    const bool keepsTransitions = Choose("limit-by-transitions");
    const Guid grid = ChooseGrid();
    const TickTime asked = ChooseOffset();
    const TickTime offset =
        PassOn(asked, mEditor->QueryRollItems(items, side, asked, keepsTransitions, grid, &mEdit.mFeedback));
    return mEditor->CreateRollItemsAction(items, side, offset, grid);
}

IActionRef RandomEditor::Slip()
{
    const ITrackItemSelectionRef items = ChooseClips();
    if (IsEmpty(items)) return {};
    const Guid grid = ChooseGrid();
    const TickTime asked = ChooseOffset();
    const TickTime offset = PassOn(asked, mEditor->QuerySlipItems(items, asked, grid, &mEdit.mFeedback));
    // A slip shows another part of the media while the edges stay in place. The clips must
    // therefore match exactly, and nothing outside their span may change.
    mEdit.mMatch = Match::kClipsExactly;
    mEdit.mKeepsFootage = true;
    mEdit.mReach = {ITrackItemGroupRef(items)->GetStart(), ITrackItemGroupRef(items)->GetEnd()};
    return mEditor->CreateSlipItemsAction(items, offset, grid);
}

IActionRef RandomEditor::Slide()
{
    const ITrackItemSelectionRef items = ChooseClips();
    const Guid grid = ChooseGrid();
    const TickTime asked = ChooseOffset();
    const TickTime offset = PassOn(asked, mEditor->QuerySlideItems(items, asked, grid, &mEdit.mFeedback));
    // The clips keep their content and length and only change place, so they are compared exactly.
    // Their neighbours give way, which is why the reach is not narrowed to the selection.
    mEdit.mMatch = Match::kClipsExactly;
    return mEditor->CreateSlideItemsAction(items, offset, grid);
}

IActionRef RandomEditor::SlipAndTrimTail()
{
    const ClipTrackItemRef item = ChooseClip();
    // The slip goes one way only: a positive draw becomes zero, which leaves just the trim of the
    // tail.
    const TickTime slip = std::min(ChooseOffset(), kTime_Zero);
    return mEditor->CreateSlipAndTrimTailAction(item, slip, ChooseOffset());
}

// Transitions

IActionRef RandomEditor::AddTransition()
{
    const ClipTrackItemRef clip = ChooseClip();
    const TickTime edge = ChooseSide() == kSequenceTrimType_Head ? clip->GetStart() : clip->GetEnd();
    // Between one frame and about a second and a half more, so the transition has a length even at
    // the lowest draw.
    const TickTime duration = TickTime(1, mSequence->GetVideoFrameRate()) + PickTime(TickTime(1.5));
    // Centred on the cut is listed twice and so comes up in half of the draws, with each of the
    // two ends in a quarter.
    const float alignment = mDice.Pick({0.0f, 0.5f, 0.5f, 1.0f});
    Note("lasting " + ToText(duration) + " aligned " + std::to_string(alignment));
    const bool isSingleSided = Choose("single-sided", 5);
    const Guid grid = ChooseGrid();
    const ITransitionTrackItemRef transition = TrackItemFactory::CreateTransitionTrackItem(
        MakeObject<TestTransition>(clip->GetMediaType()), duration, alignment);
    mEdit.mReach = kNoTimes;
    const SequenceResult result = mEditor->QueryAddTransition(transition, clip->GetMediaType(), clip->GetTrackIndex(),
                                                              edge, isSingleSided, grid, &mEdit.mFeedback);
    // Many edges cannot take a transition, for example for want of media, and any answer but
    // success ends the edit. The query gets the same edge, side option and grid as the action.
    if (result != kSequenceResult_Ok) return {};
    return mEditor->CreateAddTransitionAction(transition, clip->GetTrackIndex(), edge, isSingleSided, grid);
}

IActionRef RandomEditor::TrimTransition()
{
    // Has to come before ChooseTransition, which needs one to choose from.
    if (mTransitions.empty()) return {};
    const ITransitionTrackItemRef transition = ChooseTransition();
    const SequenceTrimType side = ChooseSide();
    const bool staysInMedia = Choose("in-media");
    const Guid grid = ChooseGrid();
    const TickTime asked = ChooseOffset();
    const TickTime offset =
        PassOn(asked, mEditor->QueryTrimTransition(transition, side, asked, staysInMedia, grid, &mEdit.mFeedback));
    mEdit.mReach = kNoTimes;
    return mEditor->CreateTrimTransitionAction(transition, side, offset, grid);
}

IActionRef RandomEditor::SlideTransition()
{
    if (mTransitions.empty()) return {};
    const ITransitionTrackItemRef transition = ChooseTransition();
    const bool staysInMedia = Choose("in-media");
    const Guid grid = ChooseGrid();
    const TickTime asked = ChooseOffset();
    const TickTime offset =
        PassOn(asked, mEditor->QuerySlideTransition(transition, asked, staysInMedia, grid, &mEdit.mFeedback));
    mEdit.mReach = kNoTimes;
    return mEditor->CreateSlideTransitionAction(transition, offset, grid);
}

IActionRef RandomEditor::RemoveTransition()
{
    if (mTransitions.empty()) return {};
    // A transition is removed like any other item, by way of a selection that holds only this one.
    const ITrackItemSelectionRef items = MakeSelection({ITrackItemRef(ChooseTransition())});
    mEdit.mReach = kNoTimes;
    return mEditor->CreateRemoveItemsAction(items, Choose("ripple"));
}

// Links and groups

IActionRef RandomEditor::Link()
{
    TrackItemList unlinked;
    // A clip that is skipped still uses up a try, so the loop ends even if every clip is linked
    // already. Five tries may therefore yield fewer than two clips, and then there is nothing to
    // link.
    for (SInt64 tries = mDice.Between(2, 5); tries > 0; --tries) {
        const ClipTrackItemRef clip = PickClip();
        // Clips that are already in a link or a group are passed over, and so are those drawn
        // before.
        if (mSequence->GetLink(clip, /*inSearchGroups=*/true) || std::ranges::count(unlinked, ITrackItemRef(clip)))
            continue;
        unlinked.push_back(clip);
        Note(ToText(*clip.Get()));
    }
    mEdit.mReach = kNoTimes;
    return unlinked.size() < 2 ? IActionRef() : mEditor->CreateLinkItemsAction(MakeSelection(unlinked));
}

IActionRef RandomEditor::Unlink()
{
    const ITrackItemGroupRef link = mSequence->GetLink(ChooseClip(), /*inSearchGroups=*/false);
    mEdit.mReach = kNoTimes;
    // Marks that clips may lose their ties in this edit, which is set even if the clip turns out
    // to have no link.
    mEdit.mUnties = true;
    return link ? mEditor->CreateUnlinkItemsAction(link) : IActionRef();
}

IActionRef RandomEditor::Group()
{
    const ITrackItemSelectionRef items = ChooseClips();
    mEdit.mReach = kNoTimes;
    ClipTrackItemList clips = GetClips(items);
    // Only the count is taken from this list: at least two attached clips are needed, but the
    // action gets the selection as it was chosen.
    std::erase_if(clips, [](const ClipTrackItemRef& inClip) { return !inClip->IsAttached(); });
    return clips.size() < 2 ? IActionRef() : mEditor->CreateGroupItemsAction(items);
}

IActionRef RandomEditor::Ungroup()
{
    const ITrackItemGroupRef items =
        Choose("whole") ? mSequence->GetGroup(ChooseClip()) : ITrackItemGroupRef(ChooseClips());
    mEdit.mReach = kNoTimes;
    mEdit.mUnties = true;
    // A clip outside any group gives an empty reference, and a selection may hold no items.
    // Neither leaves anything to ungroup.
    return items && items->GetItemCount() > 0 ? mEditor->CreateUngroupItemsAction(items) : IActionRef();
}

// Tracks and settings

IActionRef RandomEditor::Lock()
{
    const ClipTrackRef track = ChooseTrack();
    mEdit.mReach = kNoTimes;
    // Lock and sync lock are the very thing that changes here, so the record says so for both
    // variants.
    mEdit.mSetsLocks = true;
    if (Choose("sync")) return track->CreateSetSyncLockedAction(!Choose("off", 3));
    return track->CreateSetLockedAction(Choose("on", 4));
}

IActionRef RandomEditor::AddTrack()
{
    const ClipTrackRef neighbour = ChooseTrack();
    const Guid mediaType = neighbour->GetMediaType();
    const FrameRate frameRate = mSequence->GetFrameRateForMediaType(mediaType);
    const bool isCopy = Choose("copy", 3);
    const ITrackRef track = isCopy
                                ? neighbour->Clone()
                                : ITrackRef(SequenceTestUtils::CreateClipTrack(mediaType, frameRate, ChooseChannels()));
    // A new track is empty and changes nothing that plays. A copy brings its clips along and keeps
    // the default reach.
    if (!isCopy) mEdit.mReach = kNoTimes;
    if (Choose("append")) return mEditor->CreateAppendClipTrackAction(track);
    return mEditor->CreateInsertClipTrackAction(track, neighbour->GetIndex());
}

IActionRef RandomEditor::RemoveTrack()
{
    const ClipTrackRef track = ChooseTrack();
    // At least two clip tracks of each media type are left, so edits between tracks remain
    // possible.
    if (mSequence->GetTrackGroup(track->GetMediaType())->GetClipTrackCount() <= 2) return {};
    return mEditor->CreateRemoveClipTrackAction(track->GetMediaType(), track->GetIndex());
}

IActionRef RandomEditor::ChangePlayback()
{
    const ClipTrackItemRef item = ChooseClipToChange();
    const IClipRef clip = item->GetClip();
    if (Choose("mute", 6)) return item->CreateSetMutedAction(!item->IsMuted());
    if (Choose("reverse")) return clip->CreateSetPlayBackwardsAction(!clip->GetPlayBackwards());
    // Slow, normal and fast speeds, with 1.001 as one that barely differs from normal and so leads
    // to lengths off the frame grid.
    const double speed = mDice.Pick({0.25, 0.7, 1.0, 1.001, 2.0, 3.3});
    Note("speed " + std::to_string(speed));
    return item->CreateSetPlaybackSpeedAction(speed);
}

IActionRef RandomEditor::ChangeChannels()
{
    const auto canChoose = [](const ClipTrackItem& inItem) {
        return inItem.GetMediaType() == kMediaType_Audio && !GetPlayedSequence(inItem.GetClip()->GetContent());
    };
    const ClipTrackItemRef item = ChooseClipToChange(canChoose);
    // The choice only prefers such clips, so it may bring a video clip or one that plays a
    // sequence. The cast to an audio clip below needs this test.
    if (!canChoose(*item.Get())) return {};
    const AudioClipRef clip(item->GetClip());
    const auto last = static_cast<SInt32>(clip->GetSecondaryContentCount()) - 1;
    const auto channel = static_cast<UInt32>(mDice.Between(0, last));
    // A source of -1 stands for none and is assigned as empty content. For a clip with two
    // channels, the channel is 0 or 1 and the source -1, 0 or 1.
    const auto source = static_cast<SInt32>(mDice.Between(-1, last));
    Note("channel " + std::to_string(channel) + " plays " + std::to_string(source));
    return clip->CreateAssignSecondaryContentAction(source < 0 ? IContentRef() : clip->GetContent(), source, channel);
}

IActionRef RandomEditor::ReplaceClip()
{
    const ClipTrackItemRef item = ChooseClipToChange();
    const IMasterClipRef source = mDice.Pick(mSources);
    const bool isVideo = item->GetMediaType() == kMediaType_Video;
    const IChildClipRef childClip = isVideo ? source->CreateVideoChildClip(0)
                                            : source->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    // The source may have no media of this type and then gives no child clip.
    if (!childClip) return {};
    // A clip with other channels than its track would leave that with the next move.
    const auto countChannels = [](const IClipRef& inClip) {
        return IAudioRenderableRef(inClip)->GetNumAudioChannels();
    };
    if (!isVideo && countChannels(childClip->GetClip()) != countChannels(item->GetClip())) return {};
    Note("by " + Ulvo::MakeStdString(source->GetName()));
    // Set before the clip becomes part of the sequence, so the one action covers the new in point
    // too. Otherwise the in point stays as the source supplies it.
    if (Choose("in-point")) ClipRef(childClip->GetClip())->SetInPointInternal(PickTime(TickTime(3.0)));
    return item->CreateSetChildClipAction(childClip);
}

IActionRef RandomEditor::ReplaceContent()
{
    const ClipTrackItemRef item = ChooseClipToChange();
    const ClipRef clip(item->GetClip());
    const IMasterClipRef source = mDice.Pick(mSources);
    // Only pictures are exchanged here, and both the clip and the source must have them before the
    // source is asked for its video clip.
    if (item->GetMediaType() != kMediaType_Video || !source->ContainsMedia(kMediaType_Video)) return {};
    const IContentRef content = source->GetClip(kMediaType_Video, 0)->GetContent();
    // The stretch stays, and the next edits count on pictures there.
    if (clip->IsRemapped() || content->GetDuration() < clip->GetPlayedContent().second) return {};
    Note("by " + Ulvo::MakeStdString(source->GetName()));
    // Content that plays a sequence is cloned, so this clip does not share it with the source.
    // Other content is used as it is.
    return clip->CreateSetContentAction(GetPlayedSequence(content) ? content->Clone(false) : content);
}

IActionRef RandomEditor::ChangeFormat()
{
    using namespace qelmediatypes;
    if (Choose("size", 4)) return mSequence->CreateSetVideoFrameRectAction({0, 0, mDice.Pick({720, 1920}), 1080});
    if (Choose("fields", 6)) return mSequence->CreateSetFieldTypeAction(kFieldType_Progressive);
    if (Choose("sample-rate", 4))
        return mSequence->CreateSetAudioFrameRateAction(mDice.Pick({kFrameRate_Audio44100, kFrameRate_Audio48000}));
    // Set for the frame rate alone, after the other settings have returned: it applies to the
    // whole sequence, so clips on locked tracks may change with it.
    mEdit.mIgnoresLocks = true;
    return mSequence->CreateSetVideoFrameRateAction(
        mDice.Pick({kFrameRate_VideoNTSC, kFrameRate_23976, kFrameRate_VideoPAL}));
}

IActionRef RandomEditor::AskTheImpossible()
{
    constexpr UInt32 kMissingTrack = 99;
    // Each request below names something that cannot be done, so success would be the failure.
    // With no transition to link, one of the requests for a missing track is made.
    mEdit.mIsRefused = true;
    if (!mTransitions.empty() && Choose("link-a-transition")) {
        const ClipTrackItemRef clip = ChooseClip();
        return mEditor->CreateLinkItemsAction(MakeSelection({clip, ITrackItemRef(ChooseTransition())}));
    }
    if (Choose("remove-a-missing-track")) return mEditor->CreateRemoveClipTrackAction(kMediaType_Audio, kMissingTrack);
    const auto [start, end] = ChooseRange();
    // The first video track is a valid target and the audio track is not, so the extraction must
    // be refused as a whole and not done halfway.
    return mEditor->CreateExtractAVTracksAction(0, kMissingTrack, start, end);
}

}
