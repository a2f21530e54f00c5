/*
 * Covers the items that lie on a track, which are clips, transitions and feedback, together with
 * the factory that makes them and the infos that point to them. Items come from the factory or
 * from the helpers of the fixture, get their starting state by direct setters, and are then mostly
 * changed through actions that are undone and compared. Times are in seconds, and the film that
 * the clips show lasts 100, which the expected points and handles are worked out from.
 */
#include "TestTracks.h"
#include <CV/Sequence/SequenceFactory.h>
#include <Component/TestFilters.h>
#include <Parameter/TestParams.h>
#include <Sequence/Track/FeedbackTrackItem.h>
#include <cmath>

namespace CV {
namespace {

using TrackItemTest = TrackTest;
using TransitionData = TrackItemFactory::OfflineVideoTransitionData;

TEST_F(TrackItemTest, TheFactoryMakesAnItemOfTheClipsKindAndLength)
{
    const MasterClipRef film = ImportFilm();
    const IChildClipRef picture = film->CreateVideoChildClip(0);
    const IChildClipRef sound = film->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    for (const IChildClipRef& childClip : {picture, sound}) {
        const IClipPrivateRef clip(childClip->GetClip());
        // An in point of 70 leaves 30 of the film's 100 seconds, hence an item of 0-30. Once the
        // out point is 70 as well, nothing is left, and the factory returns no item instead of one
        // without length.
        clip->SetNativeInPoint(Seconds(70));
        const ITrackItemRef item(TrackItemFactory::CreateClipTrackItem(childClip, kRate, {}, 3));
        EXPECT_EQ(Text(item), "0-30");
        EXPECT_EQ(item->GetTrackIndex(), 3u);
        EXPECT_EQ(item->GetMediaType(), childClip->GetClip()->GetMediaType());
        clip->SetNativeOutPoint(Seconds(70));
        EXPECT_FALSE(TrackItemFactory::CreateClipTrackItem(childClip, kRate, {}, 3));
    }
}

TEST_F(TrackItemTest, TheFactoryMakesTransitionsWithAndWithoutAnEffect)
{
    const ITransitionRef wipe = MakeObject<TestTransition>();
    // The alignment is given as a share of the length, and 0.25 of 2 seconds puts the cut 0.5
    // seconds behind the start.
    const VideoTransitionTrackItemRef item(TrackItemFactory::CreateTransitionTrackItem(wipe, Seconds(2), 0.25f));
    EXPECT_EQ(Text(item), "T0-2");
    EXPECT_EQ(item->GetAlignmentInternal(), Seconds(0.5));
    EXPECT_EQ(item->GetAlignment(), 0.25f);
    EXPECT_EQ(item->GetDisplayName(), u"Wipe");
    EXPECT_EQ(item->GetDirection(), TransitionDirection{2});
    EXPECT_EQ(item->GetPrivateData(), BinaryData("own", 3));
    // An item that has an effect takes no other, not even the same one again.
    ExpectBrokenContract([&] { item->SetTransition(wipe); });
    // Without a length the share can't be worked out by dividing, so it has to come back as 0.
    item->SetEnd(kTime_Zero);
    EXPECT_EQ(item->GetAlignment(), 0.0f);

    // A name alone can't tell whether the transition is for pictures or sound, so the caller
    // passes the media type.
    const auto named =
        TrackItemFactory::CreateTransitionTrackItem(wipe->GetMatchName(), Seconds(1), 1, kMediaType_Audio);
    EXPECT_FALSE(named->GetTransition());
    EXPECT_EQ(named->GetMatchName(), wipe->GetMatchName());
    EXPECT_EQ(ITrackItemRef(named)->GetMediaType(), kMediaType_Audio);

    ExpectBrokenContract([&] { TrackItemFactory::CreateTransitionTrackItem(wipe, kTime_Zero, 0); });
    ExpectBrokenContract([&] { TrackItemFactory::CreateTransitionTrackItem(wipe, Seconds(1), 1.5f); });
    ExpectBrokenContract([&] { TrackItemFactory::CreateDummyTransitionTrackItem(kMediaType_Any, Seconds(1), 0); });
}

TEST_F(TrackItemTest, ATransitionThatIsMadeFromDataHasAllOfIt)
{
    TransitionData data;
    data.mStartPercent = 0.25f;
    data.mDirection = {1, 8};
    const auto make = [&] {
        const auto item =
            TrackItemFactory::CreateTransitionTrackItem(MakeObject<TestTransition>(), data, Seconds(1), 0);
        return IVideoTransitionTrackItemRef(item)->GetOfflineVideoTransitionData();
    };
    // The data brings no private data here, so the effect's own bytes stand. As soon as the data
    // has some, they win.
    EXPECT_EQ(make().mPrivateData, BinaryData("own", 3));
    data.mPrivateData = BinaryData("given", 5);
    EXPECT_EQ(make(), data);
    // An end of 0.1 lies before the start of 0.25. Data in the wrong order is refused as a whole,
    // while the actions for a single percent push the other one along.
    data.mEndPercent = 0.1f;
    ExpectBrokenContract(make);
}

TEST_F(TrackItemTest, EachSettingOfATransitionIsUndoneAndTellsItsClip)
{
    const ClipTrackItemRef clip = AddClip(0, 10);
    const VideoTransitionTrackItemRef item = AddTransition(0, 0, 2);
    // Watches the clip and not the transition, because a changed setting has to be announced
    // through the clip that the transition belongs to.
    TestNode& parent = Watch(clip);
    const TransitionData before = item->GetOfflineVideoTransitionData();
    const TransitionData after{{0, 1}, {1, 0}, {1, 1}, 0.25f, 0.75f, 3, {0x010203}, true, true, {4}, 2, {"new", 3}};
    const IActionRef actions[] = {item->CreateSetStartPositionAction(after.mStartPosition),
                                  item->CreateSetEndPositionAction(after.mEndPosition),
                                  item->CreateSetCenterPositionAction(after.mCenterPosition),
                                  item->CreateSetStartPercentAction(after.mStartPercent),
                                  item->CreateSetEndPercentAction(after.mEndPercent),
                                  item->CreateSetBorderWidthAction(after.mBorderWidth),
                                  item->CreateSetBorderColorAction(after.mBorderColor),
                                  item->CreateSetSwitchSourcesAction(after.mSwitchSources),
                                  item->CreateSetReverseAction(after.mReverse),
                                  item->CreateSetDirectionAction(after.mDirection),
                                  item->CreateSetAntiAliasQualityAction(after.mAntiAliasQuality),
                                  item->CreateSetPrivateDataAction(after.mPrivateData)};
    for (const IActionRef& action : actions) {
        EXPECT_TRUE(action->NeedsNoDataLock());
        mProject.Execute(action);
        // Each action must send its own message. A setting applies to no particular time, so the
        // range is unbounded.
        EXPECT_EQ(TakeRanges<TrackItemChangedMessage>(parent), "min-max");
    }
    EXPECT_EQ(item->GetOfflineVideoTransitionData(), after);
    EXPECT_EQ(IVideoTransitionTrackItemRef(item->Clone())->GetOfflineVideoTransitionData(), after);
    // One step back for each action must lead to the data as it was before the first.
    mProject.GetExecutor()->Undo(std::size(actions));
    EXPECT_EQ(item->GetOfflineVideoTransitionData(), before);
}

TEST_F(TrackItemTest, OnePercentPushesTheOtherAndNeitherLeavesItsRange)
{
    AddClip(0, 10);
    const VideoTransitionTrackItemRef item = AddTransition(0, 0, 2);
    const auto getPercents = [&] { return std::pair(item->GetStartPercent(), item->GetEndPercent()); };
    item->SetStartPercentInternal(0.2f);
    item->SetEndPercentInternal(0.5f);
    // A start of 0.8 passes the end of 0.5 and takes it along to 0.8; an end of 0.1 then pulls the
    // start down to 0.1. Each action therefore has to remember both percents, or the undo could
    // not return to 0.2 and 0.5.
    mProject.Execute(item->CreateSetStartPercentAction(0.8f));
    EXPECT_EQ(getPercents(), std::pair(0.8f, 0.8f));
    mProject.Execute(item->CreateSetEndPercentAction(0.1f));
    EXPECT_EQ(getPercents(), std::pair(0.1f, 0.1f));
    mProject.GetExecutor()->Undo(2);
    EXPECT_EQ(getPercents(), std::pair(0.2f, 0.5f));
    // A NaN fails each comparison, so a test for below 0 or above 1 would let it through; it has
    // to be refused as well.
    for (const float wrong : {-0.1f, 1.5f, std::nanf("")}) {
        ExpectBrokenContract([&] { mProject.Execute(item->CreateSetStartPercentAction(wrong)); });
        ExpectBrokenContract([&] { mProject.Execute(item->CreateSetEndPercentAction(wrong)); });
        EXPECT_EQ(getPercents(), std::pair(0.2f, 0.5f));
    }
}

TEST_F(TrackItemTest, ATransitionHandsItsSequenceOnWithoutKeepingItAlive)
{
    AddClip(0, 10);
    const VideoTransitionTrackItemRef item = AddTransition(0, 0, 2);
    const InterfaceRef<TestTransition> effect(item->GetTransition());
    ISequenceRef sequence =
        SequenceFactory::CreateSequence(u"Cut", kRate, kFrameRect, kRatio, qelmediatypes::kFieldType_Progressive);
    mProject.Execute(item->CreateSetTransitionSequenceAction(sequence));
    EXPECT_EQ(effect->GetSequence(), sequence);
    mProject.Undo();
    EXPECT_FALSE(effect->GetSequence());
    mProject.Redo();
    // An action in the history may hold the sequence, so the history is emptied first. The local
    // reference is then the last one, and once it is cleared the item must find no sequence.
    mProject.GetExecutor()->Clear();
    EXPECT_EQ(item->GetTransitionSequence(), sequence);
    sequence.Clear();
    EXPECT_FALSE(item->GetTransitionSequence());
}

TEST_F(TrackItemTest, AVideoItemHasTheFormatOfItsClipUntilItGetsThatOfItsTrack)
{
    const VideoClipTrackItemRef item = MakeClip(0, 10);
    // The frame rectangle and the pixel aspect ratio are left empty, and for these two the item
    // answers with the values of its clip.
    const VideoFormat own{{}, {}, qelmediatypes::kFieldType_Progressive, FrameRate(50)};
    item->SetFormat(own);
    const ParamRect ofClip{0, 0, 1920, 1080};
    EXPECT_EQ(item->GetFrameRect(), ofClip);
    EXPECT_EQ(item->GetPixelAspectRatio(), qelmediatypes::kPixelAspectRatio_Square);

    mProject.Execute(mTrack->CreateAddItemAction(item));
    EXPECT_EQ(item->GetFormat(), (VideoFormat{kFrameRect, kRatio, qelmediatypes::kFieldType_UpperFirst, kRate}));
    EXPECT_EQ(item->GetFrameRate(), kRate);
    mProject.Undo();
    // The undo has to bring back the empty parts too, and not the values that were read from the
    // clip in their place.
    EXPECT_EQ(item->GetFormat(), own);
    mProject.Redo();

    // What the user gives to one clip stays with both of its pieces.
    mProject.Execute(item->CreateSetFrameRectAction(ofClip));
    mProject.Execute(item->CreateSetPixelAspectRatioAction(qelmediatypes::kPixelAspectRatio_Square));
    // Both pieces must keep the rectangle and ratio that were set on the item instead of falling
    // back to those of the track; field type and frame rate are still the track's.
    mProject.Execute(mTrack->CreateRazorAction(Seconds(4)));
    ASSERT_EQ(Layout(mTrack), "0-4 4-10");
    for (const ClipTrackItemRef& piece : mTrack->GetClipItems())
        EXPECT_EQ(VideoClipTrackItemRef(piece)->GetFormat(),
                  (VideoFormat{ofClip, qelmediatypes::kPixelAspectRatio_Square, qelmediatypes::kFieldType_UpperFirst,
                               kRate}));
}

TEST_F(TrackItemTest, AnotherClipIsAsLongAsItsItemWhateverItsMediaHas)
{
    const struct {
        double mIn, mOut; // -1: never set
        std::string mPoints;
    } cases[] = {{-1, -1, "0-4"}, {3, -1, "3-7"}, {-1, 9, "5-9"}, {-1, 2, "0-4"}, {98, -1, "98-102"}, {2, 6, "2-6"}};
    // The item stays 4 seconds long, so the points of the new clip must end up 4 apart. An in
    // point counts forward, 3 to 7, even past the end of the film, 98 to 102. An out point alone
    // counts back, 9 to 5; with 2 that would give -2, so the clip starts at 0 and ends at 4.
    const ClipTrackItemRef item = AddClip(0, 4);
    for (const auto& [in, out, points] : cases) {
        SCOPED_TRACE(points);
        const IChildClipRef childClip = mFilm->CreateVideoChildClip(0);
        const IClipPrivateRef clip(childClip->GetClip());
        if (in >= 0) clip->SetNativeInPoint(Seconds(in));
        if (out >= 0) clip->SetNativeOutPoint(Seconds(out));
        mProject.Execute(item->CreateSetChildClipAction(childClip));
        EXPECT_EQ(Text(item->GetClip()->GetInPoint(), item->GetClip()->GetOutPoint()), points);
        // The undo must also restore whether a point was set at all: one that is written back with
        // its default value would still count as set.
        mProject.Undo();
        EXPECT_EQ(childClip->GetClip()->IsInPointSet(), in >= 0);
        EXPECT_EQ(childClip->GetClip()->IsOutPointSet(), out >= 0);
    }
    // The item shows pictures, so a clip of sound is refused when the action is made, before
    // anything runs.
    ExpectBrokenContract([&] {
        item->CreateSetChildClipAction(ImportFilm()->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000));
    });
}

TEST_F(TrackItemTest, AnEffectThatComesLateLearnsItsSequenceAndIsAnnounced)
{
    const ISequenceRef sequence =
        SequenceFactory::CreateSequence(u"Cut", kRate, kFrameRect, kRatio, qelmediatypes::kFieldType_Progressive);
    const auto effect = MakeObject<TestTransition>();
    const VideoTransitionTrackItemRef item(
        TrackItemFactory::CreateTransitionTrackItem(effect->GetMatchName(), Seconds(1), 0, kMediaType_Video));
    item->SetTransitionSequenceInternal(sequence);
    TestNode& parent = Watch(item);
    // The item was made from a name and has had its sequence for some time. The effect that
    // arrives now must be given that sequence, and the parent must hear of the change.
    item->SetTransition(effect);
    EXPECT_EQ(effect->GetSequence(), sequence);
    EXPECT_EQ(TakeRanges<TrackItemChangedMessage>(parent), "min-max");
}

TEST_F(TrackItemTest, ACopyIsOnNoTrackAndHasAChildClipAsItsModeSays)
{
    const ClipTrackItemRef item = AddClip(2, 10);
    const ITransitionTrackItemRef head = AddTransition(2, 2, 3);
    item->SetMuted(true);
    // Of these modes, only the plain copy keeps its tie to the master clip, and only KeepingIDs
    // gives the new clip the ID of the old one.
    const struct {
        TrackItemCopyMode mMode;
        bool mHasMasterClip, mKeepsID;
    } cases[] = {{kTrackItemCopy_Plain, true, false},
                 {kTrackItemCopy_Alternate, false, false},
                 {kTrackItemCopy_KeepingIDs, false, true},
                 {kTrackItemCopy_WithoutComponents, false, false}};
    for (const auto& [mode, hasMasterClip, keepsID] : cases) {
        SCOPED_TRACE(mode);
        const ClipTrackItemRef copy(item->CreateCopy(mode));
        EXPECT_EQ(Text(copy), "2-10");
        EXPECT_FALSE(copy->IsAttached());
        EXPECT_TRUE(copy->IsMuted());
        // The copy names the same transition object as the original, although it is on no track.
        // Its clip and its component chain are new objects in each mode.
        EXPECT_EQ(copy->GetHeadTransition(), head);
        EXPECT_NE(copy->GetClip(), item->GetClip());
        EXPECT_NE(copy->GetComponentChain(), item->GetComponentChain());
        EXPECT_EQ(bool(copy->GetChildClip()->GetMasterClip()), hasMasterClip);
        EXPECT_EQ(copy->GetClip()->GetID() == item->GetClip()->GetID(), keepsID);
    }
}

TEST_F(TrackItemTest, KnowsItsContentAndKeepsItsPlaceInAnotherMasterClip)
{
    const ClipTrackItemRef item = AddClip(5, 15, 30);
    // The item starts at 5 and shows the film from 30 on, so the film's beginning would lie at -25
    // and its end at 75. That leaves a head handle of 30 and a tail handle of 75 - 15 = 60.
    EXPECT_EQ(item->GetMaxEnd(), Seconds(75));
    EXPECT_EQ(GetHeadHandle(item->GetClip()), Seconds(30));
    EXPECT_EQ(GetTailHandle(item), Seconds(60));

    const MasterClipRef soundOnly = Import(MakeFile(0, {ZB::kAudioChannelType_Mono}));
    // The new master clip has no pictures, so the switch fails and must leave the item as it was,
    // with its in point at 30.
    EXPECT_FALSE(ResultSucceeded(item->SwitchMasterClip(soundOnly, Seconds(-25), {}, false, {})));
    EXPECT_EQ(item->GetClip()->GetInPoint(), Seconds(30));

    const MasterClipRef trimmed = Import(MakeFile(20, {}));
    // The history is emptied first, so that CanUndo shows afterwards whether the switch has put
    // anything into it.
    mProject.GetExecutor()->Clear();
    EXPECT_TRUE(ResultSucceeded(item->SwitchMasterClip(trimmed, Seconds(-25), {}, false, {})));
    EXPECT_EQ(item->GetChildClip()->GetMasterClip(), trimmed);
    // The shift of -25 turns the points 30-40 into 5-15. The beginning of the new film then lies
    // at 0, and with its 20 seconds the item can reach 20 at most.
    EXPECT_EQ(Text(item->GetClip()->GetInPoint(), item->GetClip()->GetOutPoint()), "5-15");
    EXPECT_EQ(item->GetMaxEnd(), Seconds(20));
    EXPECT_FALSE(mProject.GetExecutor()->CanUndo());
}

TEST_F(TrackItemTest, KeyframesFollowIntoAnotherMasterClipAlsoInsideAnEdit)
{
    const ClipTrackItemRef item = AddClip(5, 15, 30);
    const IComponentRef blur = CreateTestVideoEffect("UW.Blur");
    mProject.Execute(IComponentChainEditorRef(item->GetComponentChain())->CreateAppendComponentAction(blur));
    const IComponentParamRef amount = blur->GetParam(0);
    IComponentParamPrivateRef(amount)->SetTimeVarying(true, /*inNotify=*/false);
    // These times are in the clip's media, which the item shows from 30 on. A switch that shifts
    // by -10 must therefore move the keys as well, to 22 and 26; otherwise they would act on other
    // pictures.
    AddTestKeyframes<float>(amount, {{32, 1}, {36, 2}});

    EXPECT_TRUE(ResultSucceeded(item->SwitchMasterClip(ImportFilm({}), Seconds(-10), {}, false, {})));
    EXPECT_EQ(GetKeyframeSeconds(amount), (std::vector<double>{22, 26}));

    // Wraps a function as an action, so that the second switch runs while the executor is busy
    // with an edit.
    struct HostAction {
        std::function<void(const ITransactionRef&)> Commit;
    };
    const MasterClipRef next = ImportFilm({});
    const auto switchAgain = [&](const ITransactionRef&) { item->SwitchMasterClip(next, Seconds(-10), {}, false, {}); };
    mProject.Execute(CreateAction(HostAction{switchAgain}));
    // Two shifts of -10 bring the in point from 30 to 10 and the keys to 12 and 16.
    EXPECT_EQ(item->GetClip()->GetInPoint(), Seconds(10));
    EXPECT_EQ(GetKeyframeSeconds(amount), (std::vector<double>{12, 16}));
}

TEST_F(TrackItemTest, AFlaggedEffectLetsAnItemOutlastItsContent)
{
    const ClipTrackItemRef item = AddClip(5, 15, 30);
    const auto filter = MakeObject<TestVideoFilter>("UW.Freeze");
    const IComponentRef effect = ComponentFactory::CreateVideoFilterComponent(filter);
    mProject.Execute(IComponentChainEditorRef(item->GetComponentChain())->CreateAppendComponentAction(effect));
    EXPECT_FALSE(item->HasFlaggedComponent());
    // The flag changes after the filter has joined the chain, and the item must notice it without
    // being told.
    filter->mFilterFlag = true;
    EXPECT_TRUE(item->HasFlaggedComponent());
    // The same clip without the flag has a tail handle of 60, where the film ends. With the flag,
    // the content sets no limit.
    EXPECT_EQ(GetTailHandle(item), kTime_Max);
}

TEST_F(TrackItemTest, FeedbackStartsInThePlaceOfItsSourceAndMovesAlone)
{
    const ITrackItemRef clip = AddClip(5, 15, 30), transition = AddTransition(13, 15, 15);
    const FeedbackTrackItemRef ofClip(TrackItemFactory::CreateFeedbackTrackItem(clip));
    EXPECT_EQ(ofClip->GetType(), kTrackItemType_Feedback);
    EXPECT_EQ(ofClip->GetFeedbackType(), kTrackItemType_Clip);
    EXPECT_EQ(ofClip->GetSourceItem(), clip);
    // The feedback item takes over the points of the clip, but its position is its own: the new
    // start below moves it and not its source.
    EXPECT_EQ(Text(ofClip->GetClipInPoint(), ofClip->GetClipOutPoint()), "30-40");
    ofClip->SetStart(Seconds(7));
    EXPECT_EQ(Text(ofClip), "7-15");
    EXPECT_EQ(Text(clip), "5-15");
    // A clone loses the link to the source item.
    EXPECT_FALSE(IFeedbackTrackItemRef(ofClip->Clone())->GetSourceItem());

    // The transition starts at 13 and has its cut at 15, so the alignment is 2.
    EXPECT_EQ(FeedbackTrackItem::Create(transition)->GetTransitionAlignment(), Seconds(2));
    // Feedback stands for a clip or a transition; making it from other feedback is refused.
    ExpectBrokenContract([&] { FeedbackTrackItem::Create(ofClip); });
}

TEST_F(TrackItemTest, InfosAreFoundByTheirTrackOrByTheFirstOfTheirList)
{
    const auto at = [](double inStart, UInt32 inTrack, const Guid& inMediaType = kMediaType_Video) {
        return TrackItemInfo(Seconds(inStart), inTrack, kTrackItemType_Clip, inMediaType);
    };
    EXPECT_EQ(TrackItemInfo(AddClip(5, 15)), at(5, 0));
    // The start is compared before the track: track 9 at 1 comes before track 0 at 2.
    EXPECT_LT(at(1, 9), at(2, 0));

    TrackItemInfoSet heads;
    // The set holds one info for each track and media type. With inKeepEarliest, 3 replaces 5 but
    // 4 doesn't replace 3, and the sound at 1 stays apart from the pictures on the same track.
    // Without it the new info wins, here the later 9.
    heads.AddInfo(at(5, 0), /*inKeepEarliest=*/true);
    heads.AddInfo(at(1, 0, kMediaType_Audio), /*inKeepEarliest=*/true);
    heads.AddInfo(at(3, 0), /*inKeepEarliest=*/true);
    heads.AddInfo(at(4, 0), /*inKeepEarliest=*/true);
    EXPECT_EQ(*heads.Find(0, kMediaType_Video), at(3, 0));
    heads.AddInfo(at(9, 0), /*inKeepEarliest=*/false);
    EXPECT_EQ(*heads.Find(0, kMediaType_Video), at(9, 0));
    EXPECT_EQ(heads.Find(1, kMediaType_Video), nullptr);

    TrackItemInfoTable table;
    table.push_back({at(1, 0), at(1, 1)});
    // A list is looked up by its first info, so the reversed list is simply absent.
    EXPECT_TRUE(table.IsVectorPresent({at(1, 0), at(1, 1)}));
    EXPECT_FALSE(table.IsVectorPresent({at(1, 1), at(1, 0)}));
    // The first info leads to the stored list, but the rest of that list is missing here. That
    // counts as a broken contract, not as absent.
    ExpectBrokenContract([&] { table.IsVectorPresent({at(1, 0)}); });
}

}
}
