/*
 * Tests how clips are tied together by links and groups in a sequence, in a group and in a
 * selection, and how these ties survive edits, copies, threads and documents. Each test starts
 * from the timeline of the fixture, changes it directly or through undoable actions, and compares
 * the links and groups with layouts written as text. The document tests save the sequence, often
 * after damaging it or its text, and load it again; the repair after loading must then bring back
 * the rules that edits keep. A layout without a track name means the video and the audio clip
 * alike.
 */
#include "TestGroups.h"
#include <CV/Corvel/Corvel.h>
#include <Core/CompoundAction.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/GroupActions.h>
#include <Serialization/TestDamage.h>
#include <Track/TestSoundness.h>
#include <UlvoFoundation/TestFolder.h>
#include <regex>
#include <thread>

namespace CV {
namespace {

using testing::HasSubstr;

/// Four pairs. The first two are linked in the sequence; the others are one group, with a link for each pair in it.
class LinksAndGroupsTest : public GroupTestBase {
protected:
    // The later pair is added first, so checks that expect "0-1" before "1-2" also show that links
    // are listed by time and not by when they were added.
    LinksAndGroupsTest()
    {
        for (const char* pair : {"1-2", "0-1"}) mSequence->AddLink(GroupOf<CV::Link>(mTimeline, pair));
        for (const char* pair : {"2-3", "3-4"}) mGroup->AddLink(GroupOf<CV::Link>(mTimeline, pair));
        mSequence->AddGroup(mGroup);
    }

    /// Removes clips inside the frame of every edit.
    IActionRef Removal(std::string_view inClips)
    {
        // The clips are looked up when the action is made, not when it is committed, so later
        // changes of the timeline do not alter which ones it removes.
        return ActionOf([this, clips = Selected(mTimeline, inClips)](const ITransactionRef& inTransaction) {
            CommitEdit(mSequence, inTransaction, [&] {
                for (const TrackItemRef& clip : clips->GetTrackItems()) {
                    ClipTrackRemoveItemAction{clip->GetClipTrack(), clip}.Commit(inTransaction);
                }
            });
        });
    }

    static std::string Save(const ISequenceRef& inSequence)
    {
        std::string text;
        Serializer::SaveObject(UlvoUnknownRef(inSequence), kKey, {}, 1, text);
        return text;
    }

    /// Down both roads.
    std::vector<ISequenceRef> Load(const std::string& inText) const
    {
        // The result has two entries, first the one from the serializer, then the one from the
        // project loader. An entry is null if its road gave no sequence, which a damaged document
        // may cause.
        std::vector<ISequenceRef> sequences(1);
        Serializer::LoadObject(inText, kKey, {}, sequences[0]);
        mFolder.Write("Film.vqproj", inText);
        UlvoUnknownRef object;
        ProjectLoader::LoadProject(mFolder.GetPath("Film.vqproj"), {}, object);
        sequences.emplace_back(object);
        for (const ISequenceRef& sequence : sequences) {
            if (!sequence) continue;
            // Both sequences get the same pass after loading, so a test can hold them to the same
            // result.
            ProjectLoadPostProcessContext context(MakeProject(), {});
            IProjectPassesRef(sequence)->PostProcessLoad(MakeObject<TestLoadSupport>(), context);
        }
        return sequences;
    }

    // Saving and loading have to use the same key, or the object would not be found in the text.
    static inline const ImmutableString kKey = ImmutableString::CreateStatic("Project");
    // Must stay ahead of the sequence and the group, whose initialisers use it; members are
    // initialised in the order of their declaration.
    TestTimeline mTimeline = Make("0-1 1-2 2-3 3-4");
    const SequenceRef mSequence = Impl(mTimeline);
    const PersistentGroupRef mGroup = GroupOf<PersistentGroup>(mTimeline, "2-3 3-4");
    const TestFolder mFolder;
};

TEST_F(LinksAndGroupsTest, AClipIsLinkedAndGroupedByTheSequenceAlone)
{
    const ClipTrackItemRef clip = ClipAt(mTimeline, 2);
    const LinkRef link = mGroup->FindLink(clip);
    // The copy is not added to the sequence, so it must not make the clip count as linked or
    // grouped after the original is taken out.
    const PersistentGroupRef copy = mGroup->Clone();
    const auto expect = [&](bool inIsLinked, bool inIsGrouped) {
        EXPECT_EQ(clip->IsLinked(), inIsLinked);
        EXPECT_EQ(clip->IsGrouped(), inIsGrouped);
    };
    expect(true, true);
    mGroup->RemoveLink(link);
    expect(false, true);
    mGroup->AddLink(link);
    // The link lies inside the group, so taking out the group ends both ties at once.
    mSequence->RemoveGroup(mGroup);
    expect(false, false);
    mSequence->AddGroup(mGroup);
    expect(true, true);
    // A clip that leaves its link stays in the group, because the group holds its items apart from
    // its links.
    link->RemoveItem(clip);
    expect(false, true);
    mSequence->ClearGroups();
    expect(false, false);
}

TEST_F(LinksAndGroupsTest, AnyThreadMayAskWhetherAClipIsLinkedWhileClipsAreSelected)
{
    const ClipTrackItemRef clip = ClipAt(mTimeline, 2);
    std::atomic<int> questions{0};
    // The thread is declared after the clip and the counter it uses, so its destructor, which
    // stops and joins it, runs while both still exist.
    const std::jthread painter([&](const std::stop_token& inStop) {
        for (; !inStop.stop_requested(); ++questions) {
            const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "painter");
            EXPECT_TRUE(clip->IsLinked() && clip->IsGrouped());
        }
    });
    const ITrackItemSelectionRef selection = Pick(mTimeline, "0-1 1-2 2-3 3-4");
    // At least 200 rounds, and on until the other thread has asked 20 times, so the test cannot
    // pass without the two having worked side by side.
    for (int round = 0; round < 200 || questions < 20; ++round) {
        mSequence->FixSelectionGroups(selection);
        mTimeline->BuildEditingSelection(selection);
    }
}

TEST_F(LinksAndGroupsTest, ARendererMayCopyTheSequenceWhileItsLinksAreLookedUp)
{
    std::atomic<int> copies{0};
    const std::jthread renderer([&](const std::stop_token& inStop) {
        for (; !inStop.stop_requested(); ++copies) {
            const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "renderer");
            EXPECT_EQ(SequenceRef(mSequence->Clone())->GetLinkCount(), 2u);
        }
    });
    const ClipTrackItemRef linked = ClipAt(mTimeline, 0), grouped = ClipAt(mTimeline, 3);
    // The clips are held here because the edits below change their times, by which ClipAt would
    // look for them.
    const ClipTrackItemRef clips[] = {linked, ClipAt(mTimeline, 0, "A0"), grouped, ClipAt(mTimeline, 3, "A0")};
    // Each round turns the order within both pairs around. In the first row the video clips start
    // at 7 and 10, after their audio at 6 and 9; in the second they start at 0 and 3, before their
    // audio at 5 and 8.
    const double places[][std::size(clips)] = {{7, 6, 10, 9}, {0, 5, 3, 8}};
    for (int round = 0; copies < 500; ++round) {
        { // after the edit, the next to look puts them in order
            const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "edit");
            for (std::size_t index = 0; index < std::size(clips); ++index)
                clips[index]->SetSpan(TickTime(places[round % 2][index]), TickTime(places[round % 2][index] + 1));
        }
        // These lookups run outside of the lock on purpose, since they may sort while the renderer
        // copies. If one fails, the test returns and the destructor of the thread still stops and
        // joins it.
        ASSERT_EQ(linked->GetMemberships().GetLinkRefCount(), 1u);
        ASSERT_EQ(grouped->GetMemberships().GetGroupRefCount(), 1u);
        ASSERT_EQ(mSequence->FindGroup(grouped), mGroup);
        ASSERT_EQ(mGroup->FindItem(grouped), ITrackItemRef(grouped));
        std::vector<LinkRef> links;
        mSequence->GetLinks(links);
        ASSERT_EQ(links.size(), 2u);
    }
}

// The flag says whether links inside groups count. Without it, the clip at 3 has no link, although
// its group holds one.
TEST_F(LinksAndGroupsTest, LinksInGroupsAreFoundOnRequestOnly)
{
    ExpectItems(mSequence->FindLink(ClipAt(mTimeline, 1, "A0"), false), "1-2");
    EXPECT_FALSE(mSequence->FindLink(ClipAt(mTimeline, 3), false));
    ExpectItems(mSequence->FindLink(ClipAt(mTimeline, 3), true), "3-4");
    EXPECT_EQ(mSequence->FindGroup(ClipAt(mTimeline, 3)), mGroup);
    EXPECT_FALSE(mSequence->FindGroup(ClipAt(mTimeline, 1)));
}

TEST_F(LinksAndGroupsTest, ALinkWhoseItemsMovedIsFoundAndRemovedBeforeAnybodySorts)
{
    const ClipTrackItemRef video = ClipAt(mTimeline, 0);
    video->SetSpan(Time("8"), Time("9"));
    ClipAt(mTimeline, 0, "A0")->SetSpan(Time("7"), Time("8"));
    // Nothing between the moves and the removal asks for a sorted list, so the link has to be
    // found while its items are still out of order.
    const LinkRef link = mSequence->FindLink(video);
    mSequence->RemoveLink(link);
    mTimeline.CheckLinks({"1-2"});
    mSequence->AddLink(link);
    video->SetSpan(Time("0"), Time("1"));
    // The link spans 0 to 8 now. Its earliest item starts at 0, so it comes before the link at 1.
    mTimeline.CheckLinks({"V0: 0-1 | A0: 7-8", "1-2"});
}

TEST_F(LinksAndGroupsTest, RefusesWhatIsNoLink)
{
    const LinkRef link = GroupOf<CV::Link>(mTimeline, "V0: 2-3");
    const ITrackItemRef transition(TestTimeline::NewTransition(1.0, 0.5f));
    ExpectContract("ClipTrackItemRef(inItem) != NULL", [&] { link->AddItem(transition); });
    ExpectContract("ClipTrackItemRef(inItem) != NULL", [&] { mSequence->FindLink(transition); });
    // This link holds a single clip, and adding it to a sequence needs two at least.
    ExpectContract("inLink->GetTrackItems().size() >= 2", [&] { mSequence->AddLink(link); });
    ExpectContract("!\"Trying to remove a non-existing link from a persistent group\"",
                   [&] { mSequence->RemoveLink(link); });
    // A link belongs to one list at a time; this one is already in that of the group.
    ExpectContract("inGroup->mList == nullptr", [&] { mSequence->AddLink(mGroup->FindLink(ClipAt(mTimeline, 2))); });
    mTimeline.CheckLinks({"0-1", "1-2"});
}

TEST_F(LinksAndGroupsTest, ALinkThatLosesHalfIsDissolvedAndLetsGoOfTheOtherHalf)
{
    const ClipTrackItemRef audio = ClipAt(mTimeline, 0, "A0");
    mTimeline.CheckEdit(Removal("V0: 0-1"), [&] {
        mTimeline.CheckLinks({"1-2"});
        EXPECT_FALSE(audio->IsLinked());
    });
}

// Losing one of four clips costs the group only the link of that clip. Losing two more leaves a
// single clip, and then the group goes with its last link.
TEST_F(LinksAndGroupsTest, AGroupKeepsWhatIsLeftWithItsLinksUntilThatIsOneClip)
{
    mTimeline.CheckEdit(Removal("V0: 2-3"), [&] {
        mTimeline.CheckGroups({"V0: 3-4 | A0: 2-3 3-4"});
        TimelineLayout::CheckLinks(mGroup, {"3-4"});
    });
    const ClipTrackItemRef last = ClipAt(mTimeline, 3);
    mTimeline.CheckEdit(Removal("A0: 2-3 3-4"), [&] {
        mTimeline.CheckGroups({});
        EXPECT_FALSE(last->IsGrouped());
        EXPECT_FALSE(last->IsLinked());
    });
    // CheckEdit leaves its edit done, so two undos bring back all four clips and both links of the
    // group.
    mTimeline.GetExecutor()->Undo(2);
    TimelineLayout::CheckLinks(mGroup, {"2-3", "3-4"});
}

TEST_F(LinksAndGroupsTest, ACopyLetsGoOfARemovedClipThatOnlyALinkInAGroupStillHolds)
{
    const ClipTrackItemRef removed = ClipAt(mTimeline, 2);
    // The item leaves the group and the track directly, outside of an edit, so nothing tidies up
    // the link that still names it. The copy must drop that link.
    mGroup->RemoveItem(removed);
    TrackOf(mTimeline)->RemoveItem(removed);
    std::vector<PersistentGroupRef> groups;
    const SequenceRef copy(mSequence->Clone());
    copy->GetGroups(groups);
    TimelineLayout::CheckLinks(groups.at(0), {"3-4"});
}

TEST_F(LinksAndGroupsTest, RemovingALinkThatHasOneItemLeftCanBeUndone)
{
    const LinkRef link = mSequence->FindLink(ClipAt(mTimeline, 0));
    // Undo runs backwards, so the link returns to the sequence before its item returns to the
    // link. It has one item at that moment, which AddLink would refuse.
    const IActionRef edit = CompoundAction::Create(
        {link->CreateRemoveItemAction(ClipAt(mTimeline, 0)), mSequence->CreateRemoveUnattachedLinksAction()});
    mTimeline.CheckEdit(edit, [&] { mTimeline.CheckLinks({"1-2"}); });
}

TEST_F(LinksAndGroupsTest, ASelectionHasLinksAndGroupsOfItsOwn)
{
    const ITrackItemSelectionRef selection = Pick(mTimeline, "V0: 0-1");
    const ITrackItemGroupRef link = mSequence->FindLink(ClipAt(mTimeline, 0));
    selection->AddLink(link);
    // Adding the same link again changes nothing: the check below finds it once.
    selection->AddLink(link);
    selection->AddGroup(mGroup);
    ExpectItems(selection, "0-1 2-3 3-4");
    TimelineLayout::CheckLinks(selection, {"0-1"});
    // The link of the group came along with it, but it is found only when links in groups are
    // asked for.
    ExpectItems(selection->FindLink(ClipAt(mTimeline, 2), true), "2-3");

    selection->RemoveItem(ClipAt(mTimeline, 0));
    selection->RemoveItem(ClipAt(mTimeline, 2));
    // The link has only its audio clip left and goes, while the group still has three of its four
    // clips and stays.
    TimelineLayout::CheckLinks(selection, {});
    TimelineLayout::CheckGroups(selection, {"V0: 3-4 | A0: 2-3 3-4"});
    EXPECT_FALSE(selection->FindLink(ClipAt(mTimeline, 2, "A0"), true));
    ExpectContract("FindItem(inItem) != NULL", [&] { selection->RemoveItem(ClipAt(mTimeline, 0)); });

    // The items of the group leave the selection with it; the audio clip of the dissolved link
    // remains. The last two checks show that the sequence kept its own ties throughout.
    selection->RemoveGroup(selection->FindGroup(ClipAt(mTimeline, 3)));
    ExpectItems(selection, "A0: 0-1");
    TimelineLayout::CheckGroups(selection, {});
    mTimeline.CheckLinks({"0-1", "1-2"});
    mTimeline.CheckGroups({"2-3 3-4"});
}

TEST_F(LinksAndGroupsTest, AClipboardCopyTiesItsOwnItemsTogether)
{
    const ITrackItemSelectionRef selection = mTimeline.SelectLinks({0.0});
    selection->AddGroup(mGroup);
    const TrackItemSelectionRef copy(selection->CloneWithItemCopies());
    ExpectItems(copy, "0-1 2-3 3-4");
    // The copies lie on no track, so an attached item would be one of the originals. The same
    // check on each link shows that it ties copies too.
    EXPECT_EQ(copy->GetAttachedItemCount(), 0u);
    for (const TrackItemRef& item : copy->GetTrackItems()) {
        const TrackItemGroupRef link(copy->FindLink(item, true));
        ASSERT_TRUE(link);
        EXPECT_EQ(link->GetAttachedItemCount(), 0u);
    }
    EXPECT_EQ(TrackItemGroupRef(copy->FindGroup(copy->GetTrackItems().back()))->GetItemCount(), 4u);
}

TEST_F(LinksAndGroupsTest, TheCurrentSelectionLosesRemovedItemsForGood)
{
    const ITrackItemSelectionRef selection = mTimeline.SelectLinks({0.0, 1.0});
    selection->AddGroup(mGroup);
    mTimeline.CheckEdit(Removal("V0: 0-1 2-3 3-4 | A0: 2-3"), [&] {
        // All eight clips were selected. Four are removed, which leaves one whole pair, at 1, one
        // clip of the link at 0 and one of the group; a single clip is not enough to keep either
        // of those.
        ExpectItems(selection, "V0: 1-2 | A0: 0-1 1-2 3-4");
        TimelineLayout::CheckLinks(selection, {"1-2"});
        TimelineLayout::CheckGroups(selection, {});
    });
}

TEST_F(LinksAndGroupsTest, ComeBackFromADocumentOnBothRoads)
{
    // The selection ties the same clips a second time, and the counts in the saved text must not
    // include that.
    mTimeline.SelectLinks({0.0})->AddGroup(mGroup);
    const std::string text = Save(mSequence);
    EXPECT_THAT(text, testing::Not(HasSubstr("RefCount>2<")));
    for (const ISequenceRef& loaded : Load(text)) {
        EXPECT_EQ(TimelineLayout::Describe(loaded), TimelineLayout::Describe(mSequence));
        ExpectItems(loaded->GetLink(TestTimeline(loaded).GetClip("A0", 3), true), "3-4");
    }
}

TEST_F(LinksAndGroupsTest, WhatADocumentListsTwiceIsKeptOnce)
{
    const std::string text = Save(mSequence);
    const std::size_t linksStart = text.find("<Link ObjectID");
    std::string reports; // each assertion reports once in a run
    for (const char* entry : {"Link", "Group", "TrackItem"}) {
        SCOPED_TRACE(entry);
        // The first entry of the first such list is repeated; of items, in the first link.
        const std::regex first("<" + std::string(entry) + " Index=\"0\"([^>]*)/>");
        const std::size_t start = std::string_view(entry) == "TrackItem" ? linksStart : 0;
        // The text before the start is kept as it is, and "$&$&" writes the first match after it
        // twice.
        const std::string damaged = text.substr(0, start) + std::regex_replace(text.substr(start), first, "$&$&",
                                                                               std::regex_constants::format_first_only);
        // Fails if the pattern matched nothing, since an undamaged text would prove nothing.
        ASSERT_NE(damaged, text);
        for (const ISequenceRef& loaded : Load(damaged)) {
            EXPECT_EQ(TimelineLayout::Describe(loaded), TimelineLayout::Describe(mSequence));
        }
        // Reports add up over the rounds: an assertion that spoke in an earlier round stays silent
        // in a later one, and its text is then found from before.
        EXPECT_THAT(reports += TakeReports(), HasSubstr("was listed twice"));
    }
}

// Dropping them would take time with the square of their number.
TEST_F(LinksAndGroupsTest, AClipJoinsOnlyAFewOfTheManyLinksThatADocumentPutsItIn)
{
    constexpr UInt32 kLinkCount = 100;
    // RestoreLink takes clips that already have a link. With the one from the fixture, the pair at
    // 0 is then in 101 links.
    for (UInt32 count = 0; count < kLinkCount; ++count) mSequence->RestoreLink(GroupOf<CV::Link>(mTimeline, "0-1"));
    const std::string text = Save(mSequence);
    UlvoUnknownRef read;
    // Read without the pass that follows loading, so the count shows what reading alone lets
    // through: fewer than 25 links.
    Serializer::LoadObject(text, kKey, {}, read);
    const ClipTrackItemRef clip(TestTimeline(ISequenceRef(read)).GetClip("V0", 0));
    EXPECT_LT(clip->GetMemberships().GetLinkRefCount(), kLinkCount / 4);

    for (const ISequenceRef& loaded : Load(text)) {
        EXPECT_TRUE(IsSound(loaded));
        TestTimeline(loaded).CheckLinks({"0-1", "1-2"});
    }
    TakeReports();
}

TEST_F(LinksAndGroupsTest, RepairLeavesEachClipInOneLinkOfTwoOrMoreOnTheTracks)
{
    // Takes one clip from each of the two links of the sequence. Each of those is left with a
    // single clip after the repair and goes, while this one stays.
    const LinkRef overlapping = GroupOf<CV::Link>(mTimeline, "A0: 1-2 | V0: 0-1");
    const LinkRef stray = GroupOf<CV::Link>(mTimeline, "V0: 2-3");
    // The clone is on no track, so the link has only one clip that counts.
    stray->AddItem(ClipAt(mTimeline, 3)->Clone());
    mSequence->RestoreLink(overlapping);
    mSequence->RestoreLink(stray);
    // These clips are not in the group, so the group must not keep a link between them.
    mGroup->RestoreLink(GroupOf<CV::Link>(mTimeline, "0-1"));

    mSequence->RepairAfterLoad();
    EXPECT_THAT(TakeReports(), HasSubstr("belongs elsewhere"));
    mTimeline.CheckLinks({"V0: 0-1 | A0: 1-2"});
    TimelineLayout::CheckLinks(mGroup, {"2-3", "3-4"});
}

TEST_F(LinksAndGroupsTest, RepairLeavesNoClipLinkedBothInsideAndOutsideOfItsGroup)
{
    // The same two clips are linked inside the group already. The repair drops the link in the
    // group, though the clips stay there.
    mSequence->AddLink(GroupOf<CV::Link>(mTimeline, "2-3"));
    mSequence->RepairAfterLoad();
    mReports.Take();
    EXPECT_TRUE(IsSound(mSequence));
    TimelineLayout::CheckLinks(mGroup, {"3-4"});
}

TEST_F(LinksAndGroupsTest, AnyMixUpOfADocumentGivesASoundSequenceOrNone)
{
    mTimeline.Execute(mSequence->CreateSetInUseAction(true));
    const std::string original = Save(mSequence);
    NumberMixer mixer(original,
                      {"<(?:Start|End)>(\\d+)", "<TrackItem [^>]*ObjectRef=\"(\\d+)",
                       "<(?:Link|Group|Track|SubClip) [^>]*ObjectRef=\"(\\d+)"},
                      /*inSeed=*/11);
    for (int round = 0; round < 60; ++round) {
        // Asks for 1 to 4 changes in turn. The fixed seed makes a failure repeatable by the round
        // it prints, and the message is only built on failure, so not for a null sequence.
        const std::string text = mixer.Mix(1 + round % 4);
        for (const ISequenceRef& loaded : Load(text))
            EXPECT_TRUE(!loaded || IsSound(loaded)) << round << IsSound(loaded).message();
    }
    mReports.Take();
}

TEST_F(LinksAndGroupsTest, ItemsOfAGroupGetTheirTracksAndTimesUndoably)
{
    const TrackItemSelectionRef items(TestTimeline::NewClips(1, 1.0));
    // The map names both clips, but the action is for audio: the second clip goes to A3, and the
    // video clip stays on V0 despite its 2.
    const TrackIndexMap map{{TrackItemInfo(items->GetTrackItems()[0]), 2},
                            {TrackItemInfo(items->GetTrackItems()[1]), 3}};
    mTimeline.Execute(CreateAction(GroupApplyTrackIndexMapAction{items, kMediaType_Audio, map}));
    mTimeline.Execute(CreateAction(GroupApplyOffsetAction{items, Time("5")}));
    ExpectItems(items, "V0 A3: 5-6");
    // From 5, an offset of -6 would lead to -1. The refused action leaves nothing to undo, so the
    // two undos below take back the offset and the track.
    ExpectContract("inStart >= qelmediatypes::kTime_Zero", [&] {
        mTimeline.Execute(CreateAction(GroupApplyOffsetAction{items, Time("-6")}));
    });
    mTimeline.GetExecutor()->Undo(2);
    ExpectItems(items, "0-1");
}

}
}
