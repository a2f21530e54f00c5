/*
 * Builds sequences for tests by running editor actions, and checks sequences against lists of
 * expected items worked out from the same parameters. The makers create tracks first, then
 * overwrite them with selections from time zero on, and last add transitions where wanted. The
 * checkers fill a list of items with AppendClips or GetTrios and compare every track with it,
 * after the ends and track counts. Maker and checker share the constants of the trio pattern but
 * compute places separately, so a change to a layout has to be made in both.
 */
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <Core/Executor.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <TestCode/SequenceTestUtils.h>
#include <TestCode/TimelineLayout.h>
#include <UlvoUnitTesting/Test.h>

namespace CV {
namespace {

using qelmediatypes::kFrameRate_Audio48000;
using qelmediatypes::kFrameRate_Video30;
using TimelineLayout::Kind;
using Items = std::vector<TimelineLayout::Item>;

constexpr SInt32 kChannelCount = 8;
constexpr SInt32 kClipsInTrio = 3;
// Distance from the start of one trio to the next, gap included: with clips of 1, trio 0 fills
// 0-3, 3-4 stays empty and trio 1 starts at 4.
constexpr SInt32 kTrioLength = kClipsInTrio + 1; // in clips
constexpr float kCentred = 0.5f;
constexpr std::size_t kFlaggedTracks = 10;

// Creates a new executor for each action, so no two fixture edits share one.
void Execute(const IActionRef& inAction) { IExecutorRef(Executor::Create())->Execute(inAction); }

// The editor is another interface of the sequence itself, so edits made through it show in
// inSequence.
ISequenceEditorRef GetEditor(const ISequenceRef& inSequence)
{
    const ISequenceEditorRef editor(inSequence);
    ULVO_CHECK(editor != NULL);
    return editor;
}

ISequenceRef CreateTracks(UInt32 inTrackCount)
{
    return SequenceTestUtils::CreateEmptySequence(inTrackCount, kFrameRate_Video30, kFrameRate_Audio48000,
                                                  ZB::kAudioChannelType_Stereo);
}

// Writes over whatever lies at inStart instead of inserting, so later items are not pushed along.
// The one index is passed twice, which puts video and audio on tracks of equal number, as
// CheckSequence expects.
void Overwrite(const ISequenceRef& inSequence, const ITrackItemSelectionRef& inSelection, const TickTime& inStart,
               UInt32 inTrackIndex)
{
    const auto track = static_cast<SInt32>(inTrackIndex);
    Execute(GetEditor(inSequence)
                ->CreateAddItemsAction(inSelection, inStart, track, track, TrackFlagList(),
                                       /*inInsert=*/false, /*inInsertFromFirstOverlap=*/false,
                                       /*inLockUnselectedTracks=*/false, kMediaType_Video));
}

// Adds four transitions to one track of a trio: at its start, over its two cuts and at its end.
void AddTrioTransitions(const ISequenceRef& inSequence, const Guid& inMediaType, UInt32 inTrackIndex,
                        const TickTime& inTrioStart, const TickTime& inItemDuration, const TickTime& inDuration)
{
    const UTF16String name = inMediaType == kMediaType_Video ? u"Dummy Video Transition" : u"Dummy Audio Transition";
    // The bound is inclusive, as three clips have four edges. For a trio at 4 with clips of 1 they
    // are 4, 5, 6 and 7.
    for (SInt32 edge = 0; edge <= kClipsInTrio; ++edge) {
        // Each edge gets a new item with a new transition. All are asked for as centred, but at
        // the outer edges CheckTransitionPatternSequence expects them to lie wholly inside the
        // trio.
        const ITransitionTrackItemRef item = TrackItemFactory::CreateTransitionTrackItem(
            SequenceTestUtils::CreateTestTransition(inMediaType, name), inDuration, kCentred);
        Execute(
            GetEditor(inSequence)->CreateAddTransitionAction(item, inTrackIndex, inTrioStart + inItemDuration * edge));
    }
}

// Places are multiplied out from the index, so each clip ends exactly where the next begins. Media
// points are left unset; CheckTrimmedSequence fills them in afterwards. A count of zero adds
// nothing.
void AppendClips(const TickTime& inStart, SInt32 inCount, const TickTime& inDuration, Items& ioItems)
{
    for (SInt32 index = 0; index < inCount; ++index)
        ioItems.push_back({Kind::kClip, {inStart + inDuration * index, inStart + inDuration * (index + 1)}});
}

// Lists clips only, and a gap shows as a jump in time: with a duration of 2, trio 1 has clips at
// 8-10, 10-12 and 12-14. The gap after the last trio therefore doesn't count towards the expected
// end.
Items GetTrios(SInt32 inTrioCount, const TickTime& inDuration)
{
    Items items;
    for (SInt32 trio = 0; trio < inTrioCount; ++trio)
        AppendClips(inDuration * (kTrioLength * trio), kClipsInTrio, inDuration, items);
    return items;
}

// Takes the end of the last item in the list, not the latest end, so lists must finish with an
// item that reaches the end of the track.
TickTime GetEnd(const Items& inItems) { return inItems.empty() ? kTime_Zero : inItems.back().mPlace.mEnd; }

// Expects the sequence and both its track groups to end at the same time, and both groups to have
// inTrackCount clip tracks.
void CheckTrackGroups(const ISequenceRef& inSequence, UInt32 inTrackCount, const TickTime& inEnd)
{
    ULVO_CHECK(inSequence != NULL);
    TimelineLayout::CheckTime("the end of the sequence", inSequence->GetEnd(), inEnd);
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        const ITrackGroupRef trackGroup = inSequence->GetTrackGroup(mediaType);
        ULVO_CHECK(trackGroup != NULL);
        ULVO_CHECK(trackGroup->GetClipTrackCount() == inTrackCount);
        TimelineLayout::CheckTime("the end of a track group", trackGroup->GetEnd(), inEnd);
    }
}

// Holds every track of one kind to the same list. Run CheckTrackGroups first: it makes sure that
// the group exists and has the right number of tracks, while this loop would pass a group with
// none.
void CheckEveryTrack(const ISequenceRef& inSequence, const Guid& inMediaType, const Items& inItems)
{
    const ITrackGroupRef trackGroup = inSequence->GetTrackGroup(inMediaType);
    for (UInt32 index = 0; index < trackGroup->GetClipTrackCount(); ++index) {
        TimelineLayout::CheckTrack(inSequence, {{inMediaType, index}, inItems});
        const ITrackRef track(trackGroup->GetClipTrack(index));
        TimelineLayout::CheckTime("the end of a track", track->GetEnd(), GetEnd(inItems));
    }
}

void CheckSequence(const ISequenceRef& inSequence, UInt32 inTrackCount, const Items& inItems)
{
    CheckTrackGroups(inSequence, inTrackCount, GetEnd(inItems));
    CheckEveryTrack(inSequence, kMediaType_Video, inItems);
    CheckEveryTrack(inSequence, kMediaType_Audio, inItems);
}

}

// Checks both track groups at once, so that later steps can rely on them.
ISequenceRef SequenceTestUtils::CreateSequence(const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                                               ZB::AudioChannelType inChannelType)
{
    const ISequenceRef sequence = SequenceFactory::CreateSequence(
        u"Generated by SequenceTestUtils", inVideoFrameRate, {0, 0, 720, 480}, qelmediatypes::kPixelAspectRatio_Square,
        qelmediatypes::kFieldType_LowerFirst, inAudioFrameRate, inChannelType, kChannelCount, {}, {},
        /*inIsOwnRoot=*/false);
    ULVO_CHECK(sequence != NULL);
    ULVO_CHECK(sequence->GetTrackGroup(kMediaType_Video) != NULL);
    ULVO_CHECK(sequence->GetTrackGroup(kMediaType_Audio) != NULL);
    return sequence;
}

// The channel type matters for audio only; a video track ignores it.
IClipTrackRef SequenceTestUtils::CreateClipTrack(const Guid& inMediaType, const FrameRate& inFrameRate,
                                                 ZB::AudioChannelType inChannelType)
{
    ULVO_CHECK(inMediaType == kMediaType_Video || inMediaType == kMediaType_Audio);
    if (inMediaType == kMediaType_Video) return TrackFactory::CreateVideoClipTrack(inFrameRate);
    return TrackFactory::CreateAudioClipTrack(inChannelType, inFrameRate, {});
}

// Runs one action per track, each with a newly created track, so tracks are appended one after
// another.
void SequenceTestUtils::AddClipTracks(const ISequenceEditorRef& inEditor, const Guid& inMediaType, UInt32 inCount,
                                      const FrameRate& inFrameRate, ZB::AudioChannelType inChannelType)
{
    for (UInt32 index = 0; index < inCount; ++index)
        Execute(
            inEditor->CreateAppendClipTrackAction(ITrackRef(CreateClipTrack(inMediaType, inFrameRate, inChannelType))));
}

// Mix tracks are appended through the audio track group, whereas clip tracks go through the
// sequence editor.
void SequenceTestUtils::AddSubMixTracks(const IAudioTrackGroupRef& inTrackGroup, UInt32 inCount,
                                        const FrameRate& inFrameRate, ZB::AudioChannelType inChannelType)
{
    for (UInt32 index = 0; index < inCount; ++index)
        Execute(inTrackGroup->CreateAppendSubMixTrackAction(
            TrackFactory::CreateAudioMixTrack(inChannelType, inFrameRate, {})));
}

ISequenceRef SequenceTestUtils::CreateEmptySequence(UInt32 inTrackCount, const FrameRate& inVideoFrameRate,
                                                    const FrameRate& inAudioFrameRate,
                                                    ZB::AudioChannelType inChannelType)
{
    const ISequenceRef sequence = CreateSequence(inVideoFrameRate, inAudioFrameRate, inChannelType);
    const ISequenceEditorRef editor = GetEditor(sequence);
    // Stereo only fills the parameter here, since CreateClipTrack doesn't use it for video.
    // inChannelType applies to the audio tracks below.
    AddClipTracks(editor, kMediaType_Video, inTrackCount, inVideoFrameRate, ZB::kAudioChannelType_Stereo);
    AddClipTracks(editor, kMediaType_Audio, inTrackCount, inAudioFrameRate, inChannelType);
    return sequence;
}

void SequenceTestUtils::CheckEmptySequence(const ISequenceRef& inSequence, UInt32 inTrackCount)
{
    // With no items GetEnd gives zero, so the sequence, its groups and its tracks must all end at
    // zero.
    CheckSequence(inSequence, inTrackCount, {});
}

// Reads the groups through PersistentGroupContainerRef, made from the sequence, and fails if that
// conversion gives nothing.
void SequenceTestUtils::CheckEmptySequenceGroups(const ISequenceRef& inSequence)
{
    const PersistentGroupContainerRef sequenceGroups(inSequence);
    ULVO_CHECK(sequenceGroups != NULL);
    ULVO_CHECK(sequenceGroups->GetGroupCount() == 0);
}

// Lays each track with a single overwrite at zero, whose selection holds all the clips. Each track
// gets a selection of its own, so tracks share no master clips.
ISequenceRef SequenceTestUtils::CreateFilledSequence(UInt32 inTrackCount, SInt32 inTrackItemCount,
                                                     const TickTime& inItemDuration)
{
    const ISequenceRef sequence = CreateTracks(inTrackCount);
    for (UInt32 track = 0; track < inTrackCount; ++track)
        Overwrite(sequence, CreateMultipleAVClipSelection(inTrackItemCount, inItemDuration, kFrameRate_Video30),
                  kTime_Zero, track);
    return sequence;
}

void SequenceTestUtils::CheckFilledSequence(const ISequenceRef& inSequence, UInt32 inTrackCount,
                                            SInt32 inTrackItemCount, const TickTime& inItemDuration)
{
    Items items;
    AppendClips(kTime_Zero, inTrackItemCount, inItemDuration, items);
    CheckSequence(inSequence, inTrackCount, items);
}

// Expects one link for each item, written as its start and end. With two items of duration d the
// pairs are 0 to d and d to 2d.
void SequenceTestUtils::CheckFilledSequenceGroups(const ISequenceRef& inSequence, UInt32 inTrackCount,
                                                  SInt32 inTrackItemCount, const TickTime& inItemDuration)
{
    // The pairs name times but no track, so they describe one video and one audio track only.
    ULVO_CHECK(inTrackCount == 1);
    ULVO_CHECK(inSequence != NULL);
    CheckEmptySequenceGroups(inSequence);
    std::vector<std::string> pairs;
    for (SInt32 index = 0; index < inTrackItemCount; ++index)
        pairs.push_back(TimelineLayout::ToText(inItemDuration * index) + "-" +
                        TimelineLayout::ToText(inItemDuration * (index + 1)));
    // pairs owns the texts and outlives the call.
    TimelineLayout::CheckLinks(inSequence, {pairs.begin(), pairs.end()});
}

ISequenceRef SequenceTestUtils::CreateTrimmedSequence(UInt32 inTrackCount, SInt32 inTrackItemCount,
                                                      const TickTime& inItemDuration, const TickTime& inHandleDuration)
{
    const ISequenceRef sequence = CreateTracks(inTrackCount);
    // Media time, not sequence time. With items of 2 and handles of 1 the clip runs from 1 to 3 in
    // media of 4, which leaves 1 unused on either side.
    const TickTime outPoint = inHandleDuration + inItemDuration;
    for (UInt32 track = 0; track < inTrackCount; ++track) {
        for (SInt32 index = 0; index < inTrackItemCount; ++index) {
            const ITrackItemSelectionRef pair = CreateTrimmedSingleAVClipSelection(
                outPoint + inHandleDuration, inHandleDuration, outPoint, kFrameRate_Video30);
            // A trimmed selection holds one video and audio pair, so each clip is written by
            // itself at its own start.
            Overwrite(sequence, pair, inItemDuration * index, track);
        }
    }
    return sequence;
}

void SequenceTestUtils::CheckTrimmedSequence(const ISequenceRef& inSequence, UInt32 inTrackCount,
                                             SInt32 inTrackItemCount, const TickTime& inItemDuration,
                                             const TickTime& inHandleDuration)
{
    Items items;
    AppendClips(kTime_Zero, inTrackItemCount, inItemDuration, items);
    // These must match the in and out points that CreateTrimmedSequence sets. They are the same
    // for each clip, as every clip has media of its own.
    for (TimelineLayout::Item& item : items) item.mPoints = {inHandleDuration, inHandleDuration + inItemDuration};
    CheckSequence(inSequence, inTrackCount, items);
}

// Writes each trio separately. The gaps come from starting trios four clip lengths apart and
// writing nothing in between.
ISequenceRef SequenceTestUtils::CreateTrioPatternSequence(UInt32 inTrackCount, SInt32 inTrioCount,
                                                          const TickTime& inItemDuration)
{
    const ISequenceRef sequence = CreateTracks(inTrackCount);
    for (UInt32 track = 0; track < inTrackCount; ++track)
        for (SInt32 trio = 0; trio < inTrioCount; ++trio)
            Overwrite(sequence, CreateMultipleAVClipSelection(kClipsInTrio, inItemDuration, kFrameRate_Video30),
                      inItemDuration * (kTrioLength * trio), track);
    return sequence;
}

void SequenceTestUtils::CheckTrioPatternSequence(const ISequenceRef& inSequence, UInt32 inTrackCount,
                                                 SInt32 inTrioCount, const TickTime& inItemDuration)
{
    CheckSequence(inSequence, inTrackCount, GetTrios(inTrioCount, inItemDuration));
}

ISequenceRef SequenceTestUtils::CreateTransitionPatternSequence(UInt32 inTrackCount, SInt32 inTrioCount,
                                                                const TickTime& inItemDuration,
                                                                const TickTime& inTransitionDuration)
{
    // Keeps transitions on one clip apart. The first clip carries a whole transition at its head
    // and half of one at its cut: with clips of 10 and transitions of 4 these take 0-4 and 8-10.
    QELCORE_REQUIRE(inTransitionDuration < inItemDuration / 2);
    // The clips have to be there first, as the transitions are placed on their edges.
    const ISequenceRef sequence = CreateTrioPatternSequence(inTrackCount, inTrioCount, inItemDuration);
    for (UInt32 track = 0; track < inTrackCount; ++track)
        for (SInt32 trio = 0; trio < inTrioCount; ++trio)
            for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
                AddTrioTransitions(sequence, mediaType, track, inItemDuration * (kTrioLength * trio), inItemDuration,
                                   inTransitionDuration);
    return sequence;
}

// Lists all clips first, then the transitions of each trio. With clips of 10 and transitions of 4,
// trio 0 expects transitions at 0-4, 8-12, 18-22 and 26-30.
void SequenceTestUtils::CheckTransitionPatternSequence(const ISequenceRef& inSequence, UInt32 inTrackCount,
                                                       SInt32 inTrioCount, const TickTime& inItemDuration,
                                                       const TickTime& inTransitionDuration)
{
    Items items = GetTrios(inTrioCount, inItemDuration);
    CheckTrackGroups(inSequence, inTrackCount, GetEnd(items));
    const TickTime half = inTransitionDuration / 2;
    for (SInt32 trio = 0; trio < inTrioCount; ++trio) {
        const TickTime start = inItemDuration * (kTrioLength * trio);
        const TickTime end = start + inItemDuration * kClipsInTrio;
        items.push_back({Kind::kHeadTransition, {start, start + inTransitionDuration}});
        // Stops before end, so it covers the two inner cuts and leaves the outer edge to the tail
        // transition.
        for (TickTime cut = start + inItemDuration; cut < end; cut += inItemDuration)
            items.push_back({Kind::kTransition, {cut - half, cut + half}});
        // Has to be added last in its trio. CheckEveryTrack takes the track's end from the last
        // item, and this one ends with the last clip.
        items.push_back({Kind::kTailTransition, {end - inTransitionDuration, end}});
    }
    CheckEveryTrack(inSequence, kMediaType_Video, items);
}

IUndoStackRef SequenceTestUtils::CreateUndoStack()
{
    const IUndoStackRef undoStack = CreateFreeUndoStack();
    ULVO_CHECK(undoStack != NULL);
    return undoStack;
}

// Adds two entries, audio before video, and keeps what the list already holds, so a second call
// would add them again.
void SequenceTestUtils::CreateAllTrackFlags(TrackFlagList& ioTracks)
{
    // The round brackets ask for ten flags that are all true; braces would be read as a list of
    // the elements themselves.
    ioTracks.push_back({kMediaType_Audio, std::vector<bool>(kFlaggedTracks, true)});
    ioTracks.push_back({kMediaType_Video, std::vector<bool>(kFlaggedTracks, true)});
}

}
