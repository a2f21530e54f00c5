/*
 * Exercises a track group as a whole: how it numbers and refuses tracks, how messages travel up
 * and settings down, what a copy takes along, and where a selection lands. The tests begin with a
 * group of one track, change it through actions on mProject or direct calls, and compare layouts,
 * message ranges and the verdict of IsSound. Since so much rests on IsSound, the last test breaks
 * the group in known ways to see that it notices.
 */
#include "TestTracks.h"
#include <CV/Sequence/ITrackItemSelection.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Core/CompoundAction.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>

namespace CV {
namespace {

using TrackGroupTest = TrackTest;

TEST_F(TrackGroupTest, NumbersItsTracksAndTheirItemsAndNeverGivesAnIDTwice)
{
    const ITrackItemRef item = AddClip(0, 12);
    const VideoClipTrackRef inserted(TrackFactory::CreateVideoClipTrack(kRate));
    // A track that is in no group has the index -1.
    EXPECT_EQ(inserted->GetIndex(), -1);
    mProject.Count<TrackGroupStructureChangedMessage>();
    mProject.Count<SegmentsChangedMessage>();

    EXPECT_EQ(CountAfter<TrackGroupStructureChangedMessage>(mGroup->CreateInsertClipTrackAction(inserted, 0)), 1u);
    EXPECT_EQ(TakeRanges<SegmentsChangedMessage>(*mProject.mRoot.Get()), "0-max");
    EXPECT_EQ(item->GetTrackIndex(), 1u);
    EXPECT_EQ(inserted->GetID(), 2u);
    // The track was made with a frame rate alone; the frame rectangle comes from the group on
    // insertion.
    EXPECT_EQ(inserted->GetFrameRect(), kFrameRect);
    EXPECT_EQ(inserted->GetFrameRate(), kRate);
    EXPECT_EQ(mGroup->GetEnd(), Seconds(12));
    EXPECT_TRUE(IsSound(mGroup));

    mProject.Undo();
    EXPECT_EQ(mProject.Count<SegmentsChangedMessage>(), 1u);
    EXPECT_EQ(item->GetTrackIndex(), 0u);
    // The undo took the inserted track out but didn't give its ID 2 back, so the next track gets
    // 3.
    EXPECT_EQ(AddTrack()->GetID(), 3u);
    EXPECT_TRUE(IsSound(mGroup));
}

TEST_F(TrackGroupTest, RefusesWrongTracksAndIndexesBeforeAnythingChanges)
{
    const FrameRate sampleRate = qelmediatypes::kFrameRate_Audio48000;
    const IClipTrackRef sound = TrackFactory::CreateAudioClipTrack(ZB::kAudioChannelType_Stereo, sampleRate, {});
    // A sound track doesn't fit a group of pictures, and mTrack is in the group already.
    ExpectBrokenContract([&] { mGroup->AppendClipTrack(sound); });
    ExpectBrokenContract([&] { mGroup->AppendClipTrack(mTrack); });
    // With one track, 1 would still be the place behind the last, so inserting fails from 2 on,
    // while removing and getting already fail at 1. The count below shows that the refused calls
    // left nothing behind.
    EXPECT_THROW(mGroup->InsertClipTrack(TrackFactory::CreateVideoClipTrack(kRate), 2), exInvalidTrackIndex);
    EXPECT_THROW(mGroup->RemoveClipTrack(1), exInvalidTrackIndex);
    EXPECT_THROW(mGroup->GetClipTrack(1), exInvalidTrackIndex);
    EXPECT_EQ(mGroup->GetClipTrackCount(), 1u);
    EXPECT_TRUE(IsSound(mGroup));
    mGroup->RemoveLastClipTrack();
    ExpectBrokenContract([&] { mGroup->RemoveLastClipTrack(); });

    ExpectBrokenContract([] { TrackFactory::CreateVideoClipTrack({}); });
    // A channel layout that no track can have is not a broken contract: the factory returns an
    // empty reference, and these two calls leave the two reports.
    EXPECT_FALSE(TrackFactory::CreateAudioClipTrack(ZB::kAudioChannelType_4Channel, sampleRate, {}));
    EXPECT_FALSE(TrackFactory::CreateAudioClipTrack(ZB::AudioChannelLayout(), sampleRate, {}));
    EXPECT_EQ(mReports.Take().size(), 2u);
}

TEST_F(TrackGroupTest, PassesTheMessagesOfItsTracksOnAsOneOfEachKind)
{
    const VideoClipTrackRef upper = AddTrack();
    const ITrackItemRef item = MakeClip(7, 9);
    TrackItemRef(item)->SetTrackIndex(1);
    TestNode& parent = Watch(mGroup);
    // One edit touches 2-4 on the lower track and 7-9 on the upper. The parent gets a single range
    // of 2-9 for each kind of message, with the gap between the two included.
    mProject.Execute(
        CompoundAction::Create({mTrack->CreateAddItemAction(MakeClip(2, 4)), upper->CreateAddItemAction(item)}));
    EXPECT_EQ(TakeRanges<TrackGroupChangedMessage>(parent), "2-9");
    EXPECT_EQ(TakeRanges<TrackGroupInfoChangedMessage>(parent), "2-9");
    EXPECT_EQ(TakeRanges<SegmentsChangedMessage>(parent), "2-9");
    mProject.Execute(upper->CreateTrackInfoChangedAction(Seconds(1), Seconds(2)));
    EXPECT_EQ(TakeRanges<TrackGroupInfoChangedMessage>(parent), "1-2");
    // A change of track information leaves the segments as they were, so no such message may come.
    EXPECT_EQ(TakeRanges<SegmentsChangedMessage>(parent), "");
}

TEST_F(TrackGroupTest, BeingInUseGoesDownToTheClips)
{
    const ClipTrackItemRef item = AddClip(0, 5);
    mProject.Execute(mGroup->CreateSetInUseAction(false));
    EXPECT_FALSE(item->GetClip()->IsInUse());
    // IsSound also looks at whether the clips are in use, so this covers the group being
    // consistently out of use.
    EXPECT_TRUE(IsSound(mGroup));
    mProject.Undo();
    EXPECT_TRUE(item->GetClip()->IsInUse());
    EXPECT_TRUE(IsSound(mGroup));
}

TEST_F(TrackGroupTest, ItsFormatGoesDownToTheItems)
{
    const VideoClipTrackItemRef item = AddClip(0.4, 1.2);
    const Guid identifier = mGroup->GetSequencePropertiesIdentifier();
    mGroup->SetFrameRect({0, 0, 640, 480});
    mGroup->SetPixelAspectRatio({10, 11});
    mGroup->SetFieldType(qelmediatypes::kFieldType_LowerFirst);
    mGroup->SetFrameRate(FrameRate(4.0));
    for (const IVideoSegmentsRef& part :
         {IVideoSegmentsRef(mTrack), IVideoSegmentsRef(item), mGroup->GetTrackVideoSegments(0)}) {
        EXPECT_EQ(part->GetFrameRect(), (ParamRect{0, 0, 640, 480}));
        EXPECT_EQ(part->GetPixelAspectRatio(), PixelAspectRatio(10, 11));
        EXPECT_EQ(part->GetFieldType(), qelmediatypes::kFieldType_LowerFirst);
        EXPECT_EQ(part->GetFrameRate(), FrameRate(4.0));
    }
    EXPECT_EQ(item->GetClip()->GetFrameRate(), FrameRate(4.0));
    // At 4 frames a second a frame lasts 0.25 seconds, and both ends go down to the start of their
    // frame: 0.4 to 0.25 and 1.2 to 1. Rounding to the nearest frame would give 0.5 and 1.25.
    EXPECT_EQ(Layout(mTrack), "0.25-1");
    // The identifier changes with the format; the copy in the next test has the same format and
    // the same identifier.
    EXPECT_NE(mGroup->GetSequencePropertiesIdentifier(), identifier);
}

TEST_F(TrackGroupTest, ACopyHasItemsAndTransitionsOfItsOwnAndGoesOnCountingIDs)
{
    const VideoClipTrackItemRef item = AddClip(0, 10);
    item->SetFrameRect({0, 0, 64, 48});
    AddClip(10, 20);
    AddTransition(8, 10, 12);
    mProject.Execute(AddTrack()->CreateSetLockedAction(true));

    const VideoTrackGroupRef copy(mGroup->CreateCopy(/*inKeepIDs=*/false));
    EXPECT_TRUE(IsSound(copy));
    // The original is looked at again, because a copy that took over its items or transitions
    // would leave it unsound.
    EXPECT_TRUE(IsSound(mGroup));
    const ClipTrackRef track = copy->GetClipTrackList()[0];
    EXPECT_EQ(Layout(track), "0-10 10-20 T8-12");
    const VideoClipTrackItemRef itemCopy(track->GetClipItems()[0]);
    EXPECT_NE(itemCopy, item);
    EXPECT_EQ(itemCopy->GetFrameRect(), item->GetFrameRect());
    EXPECT_EQ(itemCopy->GetFieldType(), item->GetFieldType());
    EXPECT_TRUE(copy->GetClipTrackList()[1]->IsLocked());
    EXPECT_EQ(copy->GetClipTrackList()[1]->GetID(), 2u);
    // The copy has numbered its tracks 1 and 2 and goes on from there. Unlike the original, it
    // starts out of use.
    EXPECT_EQ(copy->GetNextTrackID(), 3u);
    EXPECT_FALSE(copy->IsInUse());
    EXPECT_EQ(copy->GetSequencePropertiesIdentifier(), mGroup->GetSequencePropertiesIdentifier());
}

TEST_F(TrackGroupTest, ASelectionLandsOnTracksOfItsOwnThatAreNotLocked)
{
    // Makes track 1 locked, with the free tracks 0 and 2 around it.
    mProject.Execute(AddTrack()->CreateSetLockedAction(true));
    AddTrack();
    const auto getDestinations = [&](const std::vector<UInt32>& inSources, SInt32 inOffset) {
        const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
        for (const UInt32 source : inSources) {
            const TrackItemRef item = MakeClip(0, 1);
            item->SetTrackIndex(source);
            selection->AddItem(item);
        }
        TrackIndexMap map;
        mGroup->BuildTrackIndexMap(selection, {}, inOffset, map);
        std::vector<UInt32> destinations;
        for (const auto& [info, destination] : map) destinations.push_back(destination);
        return destinations;
    };
    using Tracks = std::vector<UInt32>;
    // Source 1 meets the locked track and goes on to 2. With an offset of 1, source 0 moves past
    // the locked track to 2, so source 1 finds 2 taken and gets 3, the first index behind the last
    // track. Sources 5 and 9 lie beyond the end and close up to 3 and 4.
    EXPECT_EQ(getDestinations({0, 1}, 0), (Tracks{0, 2}));
    EXPECT_EQ(getDestinations({0, 1}, 1), (Tracks{2, 3}));
    EXPECT_EQ(getDestinations({5, 9}, 0), (Tracks{3, 4}));
    EXPECT_EQ(getDestinations({}, 0), Tracks());
    // There is no track below 0, so the item lands behind the last one.
    EXPECT_EQ(getDestinations({0}, -1), (Tracks{3}));
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(TrackGroupTest, TheCheckOfSoundnessSeesWhatIsWrong)
{
    const ClipTrackItemRef first = AddClip(0, 10), second = AddClip(10, 20);
    const TransitionTrackItemRef transition = AddTransition(8, 10, 12);
    // Each function makes one fault and takes it back, so the next begins with a sound group. A
    // start of 9 overlaps the first clip, which ends at 10; an end of 21 passes the second clip's
    // end at 20; an alignment of 1 puts the cut of a transition that starts at 8 on 9 instead of
    // 10.
    const std::function<void(bool)> faults[] = {
        [&](bool inOn) { second->SetStart(Seconds(inOn ? 9 : 10)); },
        [&](bool inOn) { first->SetTailTransition(inOn ? TransitionTrackItemRef() : transition); },
        [&](bool inOn) { transition->SetEnd(Seconds(inOn ? 21 : 12)); },
        [&](bool inOn) { transition->SetAlignmentInternal(Seconds(inOn ? 1 : 2)); },
        [&](bool inOn) { transition->SetHasIncomingClip(!inOn); },
        [&](bool inOn) { IClipPrivateRef(first->GetClip())->SetInUse(!inOn); }};
    for (const auto& fault : faults) {
        fault(true);
        // The loop variable is a reference into the array, so the difference is the number of the
        // fault.
        EXPECT_FALSE(IsSound(mGroup)) << &fault - faults;
        fault(false);
        EXPECT_TRUE(IsSound(mGroup));
    }
}

}
}
