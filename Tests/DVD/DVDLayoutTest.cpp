/*
 * Exercises the objects of a DVD layout in memory: trees, menus, items, links and chapter points.
 * Objects are made by the factory or the helpers of the test base, changed directly, and checked
 * through their getters. Where the work is left to an info, the infos write their calls into a
 * shared log. TakeCalls empties it, so tests call it before the step they are interested in and
 * compare the words afterwards. Wrong arguments are expected to give either a report or a breach
 * of contract, and each is checked right after the call that causes it.
 */
#include "TestDVD.h"
#include <CV/Corvel/IPreferences.h>
#include <Media/Media.h>

namespace TestDVDHost {
namespace {

using DVDLayoutTest = DVDTestBase;

TEST_F(DVDLayoutTest, UndoOfANewTreeBringsTheFormerOneBack)
{
    BuildDVD();
    const IDVDLayoutTreeRef other = DVDFactory::CreateDVDLayoutTree();
    // The tree from BuildDVD was set by an action too, so the first undo returns to that tree and
    // the second to none.
    mExecutor->Execute(mTimeline->CreateAddDVDLayoutTreeAction(other));
    EXPECT_EQ(mSequence->GetDVDLayoutTree(), other);
    mExecutor->Undo();
    EXPECT_EQ(mSequence->GetDVDLayoutTree(), mTree);
    mExecutor->Undo();
    EXPECT_FALSE(mSequence->GetDVDLayoutTree());
    ExpectContract("inDVDLayoutTree != NULL", [&] { mTimeline->CreateAddDVDLayoutTreeAction({}); });
}

TEST_F(DVDLayoutTest, CountsMenusByTypeAndKeepsOneActive)
{
    const IDVDLayoutTreeRef tree = DVDFactory::CreateDVDLayoutTree();
    EXPECT_FALSE(tree->GetActiveMenu());
    ExpectReport("Trying to get active menu from and autoplay layout tree.");

    std::vector<IDVDMenuRef> menus;
    // Gives main, sub, main, sub. An index counts within the type asked for, so main 1 is
    // menus[2], while with kDVDMenuType_Any the index runs over all four.
    for (const DVDMenuType type : {kDVDMenuType_Main, kDVDMenuType_Sub, kDVDMenuType_Main, kDVDMenuType_Sub})
        tree->AddMenu(menus.emplace_back(MakeMenu(type)));
    EXPECT_EQ(tree->GetMenuCount(kDVDMenuType_Main), 2u);
    EXPECT_EQ(tree->GetMenu(1, kDVDMenuType_Main), menus[2]);
    EXPECT_EQ(tree->GetMenu(3, kDVDMenuType_Any), menus[3]);
    EXPECT_FALSE(tree->GetMenu(2, kDVDMenuType_Main));

    // The call succeeds but is reported, as the active menu is kept as an index together with a
    // specific type.
    EXPECT_TRUE(tree->SetActiveMenuIndex(3, kDVDMenuType_Any));
    ExpectReport("SetActiveMenuIndex should be called with a specific menu type");
    EXPECT_TRUE(tree->SetActiveMenuIndex(1, kDVDMenuType_Sub));
    // There are only two main menus. The refused call leaves the second sub menu active.
    EXPECT_FALSE(tree->SetActiveMenuIndex(2, kDVDMenuType_Main));
    EXPECT_EQ(tree->GetActiveMenu(), menus[3]);
    // Removing the active menu passes the role to the remaining sub menu, now index 0. The values
    // set beforehand, 9 and any type, show that both results are written.
    tree->RemoveMenu(menus[3]);
    UInt32 index = 9;
    DVDMenuType type = kDVDMenuType_Any;
    EXPECT_TRUE(tree->GetActiveMenuIndex(index, type));
    EXPECT_EQ(std::pair(index, type), std::pair(0u, kDVDMenuType_Sub));
    // No sub menu is left, so the first main menu takes over.
    tree->RemoveMenu(menus[1]);
    EXPECT_EQ(tree->GetActiveMenu(), menus[0]);

    // The active index is 1 when all menus go. It has to start again at 0, or the single menu
    // added next would not be the active one.
    tree->SetActiveMenuIndex(1, kDVDMenuType_Main);
    tree->RemoveAllMenus();
    EXPECT_FALSE(tree->HasMenus());
    tree->AddMenu(menus[2]);
    EXPECT_EQ(tree->GetActiveMenu(), menus[2]);
}

TEST_F(DVDLayoutTest, RetiringAndNotifyingReachEachInfoOnce)
{
    BuildDVD();
    // This menu has no info, so it adds no word to the log.
    mTree->AddMenu(DVDFactory::CreateDVDMenu());
    const IRetireClassRef tree(mTree), button(mMenu->GetMenuItem(kPlayButton));
    for (const IRetireClassRef& object : {tree, button}) {
        // Unretiring what is not retired has no effect, nor has doing it twice. The tree passes
        // each change on to the infos of its two menus, the button to its own, which gives the six
        // words before Notify.
        object->Unretire();
        object->Retire();
        object->Unretire();
        object->Unretire();
    }
    mTree->NotifyMenuInfos();
    EXPECT_EQ(TakeCalls(), "Retire Retire Unretire Unretire Retire Unretire Notify Notify");
}

TEST_F(DVDLayoutTest, FindsChapterPointsByTypeInTheOrderOfAdding)
{
    const IDVDChapterPointsRef points = DVDFactory::CreateDVDChapterPoints();
    const IDVDChapterPointRef a = MakePoint(1.0, 0), b = MakePoint(2.0, 1), c = MakePoint(3.0, 0);
    // The point b is in the list twice and counts twice. The last point has the type any, yet it
    // is not found as type 0.
    for (const IDVDChapterPointRef& point : {a, b, c, b, MakePoint(4.0, kDVDChapterPointType_Any)})
        points->AddChapterPoint(point);
    EXPECT_EQ(a->GetPlaybackTime(), Time("1"));
    EXPECT_EQ(points->GetChapterPointCount(kDVDChapterPointType_Any), 5u);
    EXPECT_EQ(points->GetChapterPoint(1, 0), c);
    EXPECT_FALSE(points->GetChapterPoint(2, 0));
    // Next and previous leave out the given time itself and points of other types: after 1 comes c
    // at 3, not b at 2.
    EXPECT_EQ(points->GetNextChapterPoint(Time("1"), 0), c);
    EXPECT_FALSE(points->GetNextChapterPoint(Time("3"), 0));
    EXPECT_EQ(points->GetPreviousChapterPoint(Time("3"), kDVDChapterPointType_Any), b);
    EXPECT_FALSE(points->GetPreviousChapterPoint(Time("1"), 0));

    // Both entries of b go, which leaves 3 of 5. The unknown type 9 is reported and counts every
    // point.
    points->RemoveChapterPoint(b);
    EXPECT_EQ(points->GetChapterPointCount(9), 3u);
    ExpectReport("Invalid chapter point type");
    ExpectContract("inTargetList != NULL", [&] { points->MoveChapterPoint(a, {}); });
    // Moving within the same list puts the point at its end, so a is now the second of type 0,
    // after c.
    points->MoveChapterPoint(a, points);
    EXPECT_EQ(points->GetChapterPoint(1, 0), a);
}

TEST_F(DVDLayoutTest, AButtonsTypeFollowsFromItsLink)
{
    // Each row holds link type, sub type and the expected item type. With link type 1, the sub
    // types 0 and 9 both end in type 4, the result for a sub type without a button of its own.
    const int cases[][3] = {{0, 1, 2}, {0, 0, 3}, {5, 0, 3}, {1, 9, 4}, {1, 0, 4},
                            {1, 5, 5}, {1, 4, 6}, {1, 6, 7}, {1, 7, 8}};
    for (const auto& [linkType, subType, type] : cases) {
        const IDVDMenuItemRef button = MakeButton(ButtonLink(LinkType(linkType), LinkSubType(subType)));
        // The two numbers are printed without a space, so 19 means link type 1 and sub type 9.
        EXPECT_EQ(button->GetMenuItemType(), type) << linkType << subType;
    }
}

TEST_F(DVDLayoutTest, AMenuFindsItsItemsByType)
{
    const IDVDMenuItemRef second = MakeText(), home = MakeButton(LinkTo({}, kLinkSubType_Home));
    const IDVDMenuRef menu = MakeMenu(kDVDMenuType_Main, {MakeText(), home, second});
    EXPECT_EQ(menu->GetMenuItemCount(kMenuItemType_Text), 2u);
    EXPECT_EQ(menu->GetMenuItem(kMenuItemType_Text, 1), second);
    EXPECT_FALSE(menu->GetMenuItem(kMenuItemType_Text, 2));
    EXPECT_FALSE(menu->GetMenuItem(3));
    EXPECT_EQ(menu->GetMenuButton(kMenuItemType_HomeButton), home);
    EXPECT_FALSE(menu->GetMenuButton(kMenuItemType_NextButton));
    // The item at 2 is the second text, hence 1. An index past the end gives 0 as well as a
    // report, so 0 alone does not mean the first of its type.
    EXPECT_EQ(menu->GetIndexRealativeToType(2), 1u);
    EXPECT_EQ(menu->GetIndexRealativeToType(3), 0u);
    ExpectReport("inAbsoluteIndex < mItemList.size()");
}

TEST_F(DVDLayoutTest, ButtonsOverlapWhereTheyTouchAlsoBeyondTheEdgeOfTheMenu)
{
    const auto at = [](const ParamRect& inBounds) { return MakeButton(ButtonLink(), inBounds); };
    // a and b share just the corner at 10,10, which counts as an overlap. c lies across both of
    // them.
    const IDVDMenuItemRef a = at({-10, -10, 10, 10}), b = at({10, 10, 20, 20}), c = at({5, 5, 15, 15});
    const IDVDMenuItemRef exempt = at({0, 0, 30, 30});
    // This button covers part of a and all of the small one. With mCanOverlap false it is left out
    // of the check, so the menu starts without an overlap.
    InfoOf(exempt)->mCanOverlap = false;
    const IDVDMenuRef menu = MakeMenu(kDVDMenuType_Main, {a, MakeText(), MakeImage(), exempt, at({11, 0, 12, 1})});
    const IDVDLayoutTreeRef tree = DVDFactory::CreateDVDLayoutTree();
    tree->AddMenu(menu);
    EXPECT_FALSE(tree->HasOverlappingButtons());

    menu->AddMenuItem(b);
    EXPECT_TRUE(tree->HasOverlappingButtons());
    menu->AddMenuItem(c);
    std::vector<IDVDMenuItemRef> overlapping;
    EXPECT_TRUE(menu->GetOverlappingButtons(overlapping));
    // For each button come the later ones that it overlaps and then the button itself: b, c, a for
    // the first, and c, b for the second. A button can therefore appear more than once.
    EXPECT_EQ(overlapping, std::vector({b, c, a, c, b}));
}

TEST_F(DVDLayoutTest, ACloneHasItemsOfItsOwnAndNeitherItemsNorLinksKeepAMenu)
{
    BuildDVD();
    // Not const, because the test releases the copy further down.
    IDVDMenuRef copy = mMenu->Clone();
    ASSERT_EQ(copy->GetMenuItemCount(), 4u);
    EXPECT_EQ(copy->GetBackgroundVideoClip(), mMenu->GetBackgroundVideoClip());
    for (const UInt32 index : {kText, kImage, kPlayButton, kScenesButton}) {
        const IDVDMenuItemRef item = copy->GetMenuItem(index), original = mMenu->GetMenuItem(index);
        EXPECT_EQ(item->GetMenuItemType(), original->GetMenuItemType());
        EXPECT_NE(item->GetMenuItemInfo(), original->GetMenuItemInfo());
        EXPECT_EQ(item->GetParentMenu(), copy);
        EXPECT_EQ(InfoOf(item)->mMenu, copy.Get());
    }
    const IDVDMenuItemRef button = copy->GetMenuItem(kScenesButton);
    // The link is copied as it is and still leads to the original sub menu.
    EXPECT_EQ(IDVDButtonRef(button)->GetLink().GetLinkedItem(), mSubMenu);

    const ButtonLink link = LinkTo(copy);
    // The link and the button are still held here. Neither may keep the menu alive, so the link
    // loses its target and the button its parent.
    copy.Clear();
    EXPECT_FALSE(link.GetLinkedItem());
    EXPECT_FALSE(button->Clone()->GetParentMenu());
}

TEST_F(DVDLayoutTest, CopiesTextsAndBoundsBetweenAllKindsOfItems)
{
    const IDVDMenuItemRef text = MakeText(), button = MakeButton(), image = MakeImage(), mute = MakeButton();
    InfoOf<ButtonInfo>(button)->SetText(u"Play");
    // Without text in its info, the button neither takes nor gives any.
    InfoOf<ButtonInfo>(mute)->mHasText = false;
    text->CopyAttributesFrom(button, kCopyText);
    EXPECT_EQ(IDVDTextItemRef(text)->GetText(), u"Play");
    EXPECT_NE(text->GetBounds(), button->GetBounds());

    InfoOf<TextInfo>(text)->SetText(u"Start");
    button->CopyAttributesFrom(text, kCopyTextAndBounds);
    EXPECT_EQ(IDVDButtonRef(button)->GetText(), u"Start");
    EXPECT_EQ(button->GetBounds(), text->GetBounds());

    // The first five copies have to do nothing: one side has no text, or there is no source. Only
    // the last one, of the bounds, leaves a word in the log.
    TakeCalls();
    mute->CopyAttributesFrom(text, kCopyTextOnly);
    text->CopyAttributesFrom(mute, kCopyText);
    text->CopyAttributesFrom(image, kCopyText);
    image->CopyAttributesFrom(text, kCopyText);
    text->CopyAttributesFrom({}, kCopyTextAndBounds);
    text->CopyAttributesFrom(button, kCopyBounds);
    EXPECT_EQ(TakeCalls(), "Bounds");
}

TEST_F(DVDLayoutTest, TheInfoDecidesAboutTheTimesOfABackground)
{
    const IDVDMenuRef menu = MakeMenu(kDVDMenuType_Main);
    const auto info = InfoOf(menu);
    TakeCalls();
    // These calls return false without even asking the info.
    EXPECT_FALSE(menu->SetBackgroundVideoInPointAndDuration({}, Time("30")));
    EXPECT_FALSE(menu->SetMotionButtonDuration(Time("30")));
    EXPECT_EQ(TakeCalls(), "");

    // What the info has refused does not come along with the next change.
    EXPECT_FALSE(menu->SetBackgroundVideoInPointAndDuration({}, TickTime(-1.0)));
    EXPECT_TRUE(menu->SetMotionButtonDuration(Time("4")));

    // With synchronised times, the audio takes over the in point and the duration of the video.
    info->mIsSynched = true;
    EXPECT_TRUE(menu->SetBackgroundVideoInPointAndDuration(Time("1"), Time("2")));
    EXPECT_EQ(std::pair(info->mAudioInPoint, info->mAudioDuration), std::pair(Time("1"), Time("2")));
}

TEST_F(DVDLayoutTest, CopiesOfABackgroundWhatIsNotTheTemplates)
{
    BuildDVD();
    mSubMenu->CopyBackgroundFrom(mMenu);
    const auto copy = InfoOf(mSubMenu);
    EXPECT_EQ(mSubMenu->GetBackgroundVideoClip(), mMenu->GetBackgroundVideoClip());
    EXPECT_EQ(mSubMenu->GetBackgroundAudioClip(), mMenu->GetBackgroundAudioClip());
    EXPECT_EQ(std::pair(copy->mVideoDuration, copy->mAudioDuration), std::pair(Time("20"), Time("10")));
    EXPECT_TRUE(copy->mVideoTransition);
    EXPECT_EQ(copy->mMotionButtonDuration, Time("30"));

    const IDVDMenuRef plain = MakeMenu(kDVDMenuType_Sub);
    // The video background is now the template's own. Since the info also does not use the
    // duration of 7, copying has nothing to pass on and makes no call.
    mMenu->SetBackgroundVideoClip(mMenu->GetDefaultBackgroundClip());
    mMenu->SetMotionButtonDuration(Time("7"));
    InfoOf(mMenu)->mUsesMotionButtonDuration = false;
    TakeCalls();
    plain->CopyBackgroundFrom(mMenu);
    // Also with the template's audio the copy stays without a clip of its own, as another template
    // may have a different one.
    mMenu->SetBackgroundAudioClip(mMenu->GetDefaultBackgroundAudioClip());
    plain->CopyBackgroundFrom(mMenu);
    EXPECT_EQ(TakeCalls(), "");
    EXPECT_FALSE(plain->HasBackgroundAudioClip());
}

TEST_F(DVDLayoutTest, RefreshesItsInfoWhenThePreferenceChangesOrTheMissingFileIsBack)
{
    // The clip refers to a file that does not exist yet. It is written between the announcements,
    // so that the first one finds it missing.
    const auto file = TestMediaInfo::CreateFilm(100);
    file->mFilePath = mFolder.GetPath("waves.mov");
    const IMasterClipRef clip = MasterClipFactory::CreateMasterClip({Media::CreateFromMediaInfo(file, {}, {}, {})},
                                                                    qelmediatypes::kTimeDisplay_25Timecode);
    // All four menus are held until the end: two show the clip, one no longer does, and one has no
    // info.
    const IDVDMenuRef menu = MakeMenu(kDVDMenuType_Main), withoutInfo = DVDFactory::CreateDVDMenu();
    menu->SetBackgroundVideoClip(clip);
    const IDVDMenuRef copy = menu->Clone(), changed = menu->Clone();
    changed->SetBackgroundVideoClip({});
    const LayoutListener listener;
    // The log is emptied first and read right after the broadcast, without Pump, so the menus have
    // to react within it.
    const auto announce = [&] {
        TakeCalls();
        Ulvo::StationUtils::BroadcastMessage(INotificationRef(clip)->GetStationID(),
                                             MasterClipClipChangedMessage(clip));
        return TakeCalls();
    };
    EXPECT_EQ(announce(), "");
    mFolder.Write("waves.mov", "");
    EXPECT_EQ(announce(), "Refresh Message Refresh Message");
    EXPECT_EQ(listener.mMessages, std::vector<LayoutListener::Menus>({{menu}, {copy}}));
    // The file was there already at the last announcement, so there is nothing to refresh.
    EXPECT_EQ(announce(), "");

    Ulvo::StationUtils::BroadcastMessage(kPreferencesStation, PreferencesDefaultVideoTransitionChangedMessage());
    // The preference concerns the three menus with an info, whichever clip they show.
    EXPECT_EQ(TakeCalls(), "Refresh Refresh Refresh");
}

}
}
