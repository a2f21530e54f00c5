/*
 * Runs edits of DVD menus through the project's executor and checks what they do, undo and redo.
 * An edit becomes an action, the action changes the menus that BuildDVD made, and the host infos
 * behind them write their calls into one log, where LayoutListener adds the broadcasts. The tests
 * compare that log in order, and the saved project before and after. Calls left over from earlier
 * steps have to be taken out of the log before the next comparison.
 */
#include "TestDVD.h"
#include <CV/DVD/DVDMenuActions.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>

namespace TestDVDHost {
namespace {

constexpr DVDMenuType kMain = kDVDMenuType_Main;
constexpr ParamColor kGreen = ParamColor::Create(0, 255, 0);

class DVDMenuActionsTest : public DVDTestBase {
protected:
    DVDMenuActionsTest() { BuildDVD(); }
    void Run(const DVDMenuEdit& inEdit) { mExecutor->Execute(CreateAction(inEdit)); }

    /// The calls are those that the host hears, with the message among them.
    void ExpectUndoable(const DVDMenuEdit& inEdit, const std::string& inDoCalls, const std::string& inUndoCalls)
    {
        SCOPED_TRACE(inDoCalls);
        const std::string before = Save(mProject);
        Run(inEdit);
        EXPECT_EQ(TakeCalls(), inDoCalls);
        const std::string after = Save(mProject);
        // An edit that sets a value already in place fails here, so callers need values that
        // differ from those of BuildDVD.
        EXPECT_TRUE(after != before);
        mExecutor->Undo();
        EXPECT_EQ(TakeCalls(), inUndoCalls);
        EXPECT_EQ(Save(mProject), before);
        mExecutor->Redo();
        EXPECT_EQ(Save(mProject), after);
        // Back to the starting state, so that several expectations can follow one another in a
        // test. The calls of the redo and of this undo are dropped unchecked.
        mExecutor->Undo();
        TakeCalls();
    }

    LayoutListener mListener;
};

TEST_F(DVDMenuActionsTest, UndoGivesEachCharacterItsOwnLookBack)
{
    // Both items carry the record that Decorate fills and have characters 1 to 3 selected, so the
    // same calls are expected of both.
    for (const UInt32 item : {kText, kPlayButton}) {
        // The undo needs one call per stretch of equal look. Colour changes at 2 and again at 3,
        // which makes three calls; the font changes at 2, giving (1,1) and (2,2); the size changes
        // at 3, giving (1,2) and (3,1).
        ExpectUndoable(ChangeDVDMenuItemTextColorAction(mSequence, kGreen, kMain, 0, item), "Color(1,3) Message",
                       "Select Color(1,1) Color(2,1) Color(3,1) Deselect Message");
        ExpectUndoable(ChangeDVDMenuItemTextFontAction(mSequence, u"Mono", u"Thin", FontStyle(1), kMain, 0, item),
                       "Font(1,3) Message", "Select Font(1,1) Font(2,2) Deselect Message");
        ExpectUndoable(ChangeDVDMenuItemTextSizeAction(mSequence, 9.0, kMain, 0, item), "Size(1,3) Message",
                       "Select Size(1,2) Size(3,1) Deselect Message");
        ExpectUndoable(ChangeDVDMenuItemTextUnderlineAction(mSequence, true, kMain, 0, item), "Underline(1,3) Message",
                       "Underline(1,1) Underline(2,2) Message");
        ExpectUndoable(ChangeDVDMenuItemTextJustificationAction(mSequence, TextJustification(1), kMain, 0, item),
                       "Justification Message", "Select Justification Deselect Message");
        ExpectUndoable(DVDLayoutTextEditAction(mSequence, 0, kMain, item, u"A<&>ä", u"Holiday"), "Text Message",
                       "Text Message");
    }
}

TEST_F(DVDMenuActionsTest, CharactersThatTheRecordLeavesOutGetTheLookOfTheSelectionBack)
{
    const auto info = InfoOf<TextInfo>(mMenu->GetMenuItem(kText));
    info->mRecord.mSizeMap = {{1, 10.0}, {3, 12.0}};
    info->mSelectionLength = 4;
    // Building the edit reads the selection: start 1, length 4, and the size 10 found at 1. Read
    // at the commit instead, the run would be 0 to 3 and the size 0, as the map has no entry for
    // 0.
    const ChangeDVDMenuItemTextSizeAction edit(mSequence, 9.0, kMain, 0, kText);
    info->mSelectionStart = 0; // too late for the edit
    Run(edit);
    mExecutor->Undo();
    EXPECT_EQ(info->mRecord.mSizeMap, (std::map<UInt32, double>{{1, 10.0}, {2, 10.0}, {3, 12.0}, {4, 10.0}}));
}

TEST_F(DVDMenuActionsTest, AnEditThatHasNothingToChangeStillAnnouncesTheMenu)
{
    const ChangeDVDMenuItemTextUnderlineAction underline(mSequence, true, kMain, 0, kText);
    InfoOf<TextInfo>(mMenu->GetMenuItem(kText))->SetUnderlineRun(0, 5, true); // read at the commit
    InfoOf<ButtonInfo>(mMenu->GetMenuItem(kPlayButton))->mHasText = false;
    TakeCalls();
    // By now all five characters are underlined, an image has no text, and the play button says
    // that it has none. The last edit aims at the sub menu's button for the chapter point. No
    // Underline or Text call may come of them.
    const DVDMenuEdit edits[] = {underline, DVDLayoutTextEditAction(mSequence, 0, kMain, kImage, u"a", u"b"),
                                 DVDLayoutTextEditAction(mSequence, 0, kMain, kPlayButton, u"a", u"b"),
                                 DVDLayoutTextEditAction(mSequence, 0, kDVDMenuType_Sub, 0, u"a", u"b")};
    for (const DVDMenuEdit& edit : edits) {
        Run(edit);
        mExecutor->Undo();
        EXPECT_EQ(TakeCalls(), "Message Message");
    }
}

TEST_F(DVDMenuActionsTest, DistortingKeepsTheSelectionAndMovingTakesIt)
{
    const IDVDMenuItemRef image = mMenu->GetMenuItem(kImage), text = mMenu->GetMenuItem(kText);
    InfoOf(mMenu)->mSelectedItem = text;
    const IInternalDataRef former = MakeObject<FormerBounds>(image->GetBounds());
    // The distortion itself is not logged. Its undo selects the image, hands it the former bounds,
    // which logs Bounds, and then selects the text again.
    ExpectUndoable(DistortDVDMenuItemAction(mSequence, {.mNumbers = {8}}, former, kMain, 0, kImage), "Message",
                   "Select Bounds Select Message");
    EXPECT_EQ(InfoOf(mMenu)->mSelectedItem, text);
    ExpectUndoable(DVDMenuItemMoveAction(mSequence, 0, kMain, kImage, 10, -5), "Select Begin Move(10,-5) End Message",
                   "Select Begin Move(-10,5) End Message");
    EXPECT_EQ(InfoOf(mMenu)->mSelectedItem, image);
}

TEST_F(DVDMenuActionsTest, EditsOfTheBackgroundAreUndoneExactlyAndSendNothing)
{
    // BuildDVD turned the still frame on, so false is a change, and the host info keeps it without
    // a log entry.
    ExpectUndoable(UseStillFrameAsDVDBackgroundAction(false, mSequence, 0, kMain), "", "");
    // Index 1 among menus of any type is the sub menu, whose duration goes from 5 to 8.
    ExpectUndoable(ChangeDVDMotionButtonDurationAction(Time("8"), mSequence, 1, kDVDMenuType_Any), "Times", "Times");
    // The flags are the old and the new value: BuildDVD turned the video transition on and left
    // the audio one off.
    ExpectUndoable(SetCrossDissolveInDVDBackgroundAction(mSequence, 0, kMain, true, false, kMediaType_Video), "Times",
                   "Times");
    ExpectUndoable(SetCrossDissolveInDVDBackgroundAction(mSequence, 0, kMain, false, true, kMediaType_Audio), "Times",
                   "Times");
    for (const Guid& type : {kMediaType_Video, kMediaType_Audio})
        ExpectUndoable(ChangeDVDBackgroundDurationAction(Time("3"), Time("4"), mSequence, 0, kMain, type), "Times",
                       "Times");
    InfoOf(mMenu)->mIsSynched = true;
    ExpectUndoable(ChangeDVDBackgroundDurationAction(Time("3"), Time("4"), mSequence, 0, kMain, kMediaType_Video),
                   "Times", "Times Times");
    InfoOf(mMenu)->mIsSynched = false;
    ExpectUndoable(ChangeDVDBackgroundAction({}, mSequence, 0, kMain, kMediaType_Audio), "", "");
    // A new video clip makes the host info replace the audio clip and reset in points, video
    // transition and still frame, so the undo has to restore more than the clip.
    ExpectUndoable(ChangeDVDBackgroundAction(MakeClip(), mSequence, 0, kMain, kMediaType_Video), "Clip",
                   "Clip Times Times Times");

    const std::string before = Save(mProject);
    Run(ChangeDVDBackgroundAction({}, mSequence, 0, kMain, kMediaType_Any));
    Run(ChangeDVDBackgroundDurationAction({}, {}, mSequence, 0, kMain, kMediaType_Any));
    EXPECT_EQ(Save(mProject), before);
}

TEST_F(DVDMenuActionsTest, OneActionSendsOneMessageWithAllItsMenus)
{
    const auto move = [&](DVDMenuType inType) {
        return CreateAction(DVDMenuItemMoveAction(mSequence, 0, inType, 0, 1, 1));
    };
    // The main menu is moved twice but named once, and the sub menu shares the same message.
    mExecutor->Execute(CompoundAction::Create({move(kMain), move(kDVDMenuType_Sub), move(kMain)}));
    EXPECT_EQ(mListener.mMessages, std::vector<LayoutListener::Menus>({{mMenu, mSubMenu}}));
    ExpectContract("inDVDMenu != NULL", [&] { SendDVDLayoutTreeChangedMessage(mSequence, {}); });
}

TEST_F(DVDMenuActionsTest, WhatIsNotThereIsReportedAndLeftAlone)
{
    const std::string before = Save(mProject);
    const ISequenceRef withoutTree = mSequence->Clone();
    const std::pair<DVDMenuEdit, const char*> edits[] = {
        {ChangeDVDMenuItemTextColorAction({}, kGreen, kMain, 0, kText), "mSequence != NULL"},
        {UseStillFrameAsDVDBackgroundAction(false, withoutTree, 0, kMain), "dvdLayoutTree != NULL"},
        {DVDMenuItemMoveAction(mSequence, 1, kMain, kText, 1, 1), "dvdMenu != NULL"},
        {ChangeDVDMenuItemTextUnderlineAction(mSequence, true, kMain, 0, 4), "dvdMenuItem != NULL"},
        {ChangeDVDMenuItemTextSizeAction(mSequence, 9.0, kMain, 0, kImage), "(dvdTextItem != NULL) || (dvdButton"}};
    // The undo runs as well, because an edit that was refused must not take back what it never
    // did.
    for (const auto& [edit, report] : edits) {
        Run(edit);
        mExecutor->Undo();
    }
    Run(ChangeDVDBackgroundAction());
    EXPECT_EQ(TakeCalls(), "");
    EXPECT_EQ(Save(mProject), before);
    const std::vector<std::string> reports = mReports.Take();
    for (const auto& [edit, report] : edits) EXPECT_THAT(reports, testing::Contains(testing::HasSubstr(report)));
}

TEST_F(DVDMenuActionsTest, TheHistoryDoesNotKeepTheSequence)
{
    ISequenceRef sequence = mSequence->Clone();
    const Ulvo::WeakReference weak(sequence);
    SequenceRef(sequence)->SetDVDLayoutTree(mTree);
    Run(UseStillFrameAsDVDBackgroundAction(false, sequence, 0, kMain));
    sequence.Clear();
    // Work still queued for the main thread may hold the sequence, so it has to run before the
    // weak reference is asked.
    Pump();
    EXPECT_FALSE(weak.Get());
    // The menu lives on through mTree. With its sequence gone the undo changes nothing, and the
    // still frame stays off as the edit left it.
    mExecutor->Undo();
    EXPECT_FALSE(mMenu->GetBackgroundUseStillFrame());
}

}
}
