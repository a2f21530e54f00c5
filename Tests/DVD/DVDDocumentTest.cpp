/*
 * Checks how a DVD layout is written into a saved project and what comes back when that text is
 * read. The fixture builds a project with a DVD. The tests save it, often edit the text with
 * regular expressions to pass for an older, later or damaged document, and open it over the roads
 * in kRoads. Opening means reading and then a pass after the load, whose host support can lack
 * menus or items. Results are largely compared as the text of a second save. The last tests watch
 * ownership, as a menu may show the very sequence that owns it.
 */
#include "TestDVD.h"
#include <Core/ProjectPasses.h>
#include <sstream>

namespace TestDVDHost {
namespace {

class DVDDocumentTest : public DVDTestBase {
protected:
    DVDDocumentTest() { BuildDVD(); }

    // Drops the calls recorded while reading, so that TakeCalls returns those of the pass alone.
    // The project is used without a check, so a text that may be refused, or one that has to stay
    // without the pass, goes through Read instead.
    IProjectRef OpenDVD(const std::string& inText, Road inRoad,
                        DVDLoadSupport::Lacks inLacks = DVDLoadSupport::kNothing)
    {
        const IProjectRef project = Read(inText, inRoad);
        TakeCalls();
        project->PostProcessLoad(MakeObject<DVDLoadSupport>(project, inLacks), {});
        return project;
    }
    static IDVDLayoutTreeRef TreeOf(const IProjectRef& inProject)
    {
        return inProject->FindSequence(1)->GetDVDLayoutTree();
    }
    static IDVDMenuRef MainMenuOf(const IProjectRef& inProject)
    {
        return TreeOf(inProject)->GetMenu(0, kDVDMenuType_Main);
    }

    /// The elements of the DVD's objects. The pass after a load may change others, such as those of media.
    static std::string GetDVDElements(const std::string& inText)
    {
        // Takes each stretch from a tag one tab deep that starts with DVD up to its closing tag,
        // then resumes the search there. If no closing tag follows, end is npos: the rest of the
        // text is taken and the next find ends the loop.
        std::string elements;
        for (std::size_t start = 0; (start = inText.find("\n\t<DVD", start)) != std::string::npos;) {
            const std::size_t end = inText.find("\n\t</DVD", start);
            elements += inText.substr(start, end - start);
            start = end;
        }
        // Two texts without such elements would both give an empty string and compare as equal, so
        // a button has to be among them.
        EXPECT_NE(elements.find("<DVDButton"), std::string::npos);
        return elements;
    }
    static std::string WithVersion(const std::string& inText, const std::string& inClass, int inVersion)
    {
        // The group is written $01 because a digit follows it. With version 5, $1 would turn into
        // $15 and name another group.
        return Replace(inText, "(<" + inClass + " ObjectID[^>]*Version=.)\\d+", "$01" + std::to_string(inVersion));
    }
    static std::string WithValue(const std::string& inText, const std::string& inKey, const std::string& inValue)
    {
        // Replaces whatever stands before the next tag. The value becomes part of a replacement
        // format, where the backslashes of a path stand for themselves but a dollar sign would
        // not.
        return Replace(inText, "<" + inKey + ">[^<]*", "<" + inKey + ">" + inValue);
    }
    /// With "~/" for the application's folder.
    std::string Relative(const UTF16String& inPath) const
    {
        // The folder's path has to end with its separator, since the replacement brings one of its
        // own.
        const UTF16String folder = mFolder.GetPath();
        return Ulvo::MakeStdString(inPath.starts_with(folder) ? u"~/" + inPath.substr(folder.size()) : inPath);
    }
};

TEST_F(DVDDocumentTest, StoresEachValueUnderItsKey)
{
    const std::string text = GetDVDElements(Save(mProject));
    // Each entry is the start of an element without its opening bracket. An entry that ends in <
    // pins the whole value, so that 10.5 could not be met by 10.55. One that ends in an attribute
    // only shows that the element exists.
    std::istringstream lines(R"(DVDThemeName>Travel<|DVDTemplateName>Beach<|AutoPlay>true<
        DVDDirectoryPath>DVD Templates/Travel/Beach/<|DVDSubMenuPath>DVD Templates/Travel/Beach/a_s_sm.vlx<
        DVDMainMenuBGPath>C:\old\main.avi<|ChapterPoint Index="1"|DVDMenu Index="1"|DVDMenuItem Index="3"
        PlaybackTime>635040000000<|ThumbnailOffsetTime>127008000000<|HasMotion>true<|Text>Arrival<
        MenuInfo>DVD Templates/Travel/Beach/a_s_mm.vlx<|MenuType>1<|MotionButtonpDuration>1270080000000<
        BackgroundAudioClipInPoint>508032000000<|MenuBackgroundVideoTransition>true<|DefaultBackgroundAudioClip Object
        MenuBackgroundSynchedAudioVideo>true<|MenuBackgroundUseStillFrame>true<|ItemBounds>-5,0,99,20<
        DefaultText>Title<|FontMapSize>5<|FontIndex4>4<|FontFamilyName2>Sans<|FontStyleName0>Bold<|FontStyle0>3<
        TextSize0>10.5<|TextColor2>255,0,16<|Justification>2<|Underline1>true<|ButtonType>7<|ButtonLinkSubType>6<
        SubPictureLayerID>4000000000<|ImageLayersCount>3<|ImageLayer2>12<
        ButtonOrderLeftIndex>-1<|ButtonOrderRightIndex>3<)");
    // Skipping white space removes the line breaks and the indentation of the literal, which would
    // otherwise belong to the first value of a line and never be found.
    for (std::string line; std::getline(lines >> std::ws, line);) {
        std::istringstream values(line);
        for (std::string value; std::getline(values, value, '|');)
            EXPECT_NE(text.find('<' + value), std::string::npos) << value;
    }
    // Title may be stored as the default text only, and a justification of 0 is not stored at all.
    EXPECT_EQ(text.find("<CurrentText>Title"), std::string::npos);
    EXPECT_EQ(text.find("<Justification>0"), std::string::npos);
}

TEST_F(DVDDocumentTest, ComesBackWholeOnBothRoads)
{
    const std::string text = Save(mProject);
    for (const Road road : kRoads) {
        const IProjectRef project = OpenDVD(text, road);
        // The pairs are a first character and a count. Neighbours with the same look are set in
        // one call, so the five characters take Font(0,2) and Font(2,3), but three calls for the
        // underline.
        const std::string looks = "Text Font(0,2) Font(2,3) Size(0,3) Size(3,2) Color(0,2) Color(2,1) Color(3,2) "
                                  "Justification Underline(0,1) Underline(1,1) Underline(2,3) Bounds";
        const std::string plainButton = "Initialize Bounds Update ";
        // The order matters: a menu's Init comes first, then its items one after the other, and
        // Items only when the last of them is set up. The main menu has a text, an image, a button
        // with looks and a plain button; the sub menu has two plain buttons and no Clip.
        EXPECT_EQ(TakeCalls(), "Init Initialize " + looks + " Initialize Bounds Initialize " + looks + " Update " +
                                   plainButton + "Items Clip Times Init " + plainButton + plainButton + "Items Times");
        // The elements contain the numbers of the objects, so objects and links have to keep
        // theirs as well.
        EXPECT_EQ(GetDVDElements(Save(project)), GetDVDElements(text));

        const IDVDLayoutTreeRef tree = TreeOf(project);
        const IDVDMenuRef menu = MainMenuOf(project), subMenu = tree->GetMenu(0, kDVDMenuType_Sub);
        // The conversion has to succeed, so the index must be that of a button.
        const auto getTarget = [](const IDVDMenuRef& inMenu, UInt32 inIndex) {
            return IDVDButtonRef(inMenu->GetMenuItem(inIndex))->GetLink().GetLinkedItem();
        };
        EXPECT_EQ(getTarget(menu, kScenesButton), subMenu);
        EXPECT_EQ(getTarget(subMenu, 1), menu);
        EXPECT_EQ(getTarget(subMenu, 0), tree->GetChapterPoints()->GetChapterPoint(0, 0));
        EXPECT_EQ(tree->GetChapterPoints()->GetChapterPointCount(2), 1u);
        EXPECT_EQ(InfoOf(menu->GetMenuItem(kImage))->mMenu, menu.Get());
        EXPECT_EQ(InfoOf(menu)->GetMenuInfoInstanceString(), InTemplate("a_s_mm.vlx"));
        EXPECT_EQ(tree->GetTemplateInfo()->mDirectoryPath, InTemplate());
    }
}

TEST_F(DVDDocumentTest, AHostWithoutTheTemplateSavesTheMenusUnchanged)
{
    const std::string text = Save(mProject);
    const auto expectKept = [&](DVDLoadSupport::Lacks inLacks) {
        for (const Road road : kRoads) {
            const IProjectRef project = OpenDVD(text, road, inLacks);
            const IDVDMenuRef menu = MainMenuOf(project);
            // Lacking items still leaves the menu its info. In the case of the removed file the
            // main menu has none either, although that file is the sub menu's.
            EXPECT_EQ(bool(menu->GetMenuInfo()), inLacks == DVDLoadSupport::kItems);
            EXPECT_EQ(GetDVDElements(Save(project)), GetDVDElements(text));
            EXPECT_EQ(menu->GetMenuItem(kText)->GetParentMenu(), menu);

            // The items of the clone have no infos, so their text and bounds can only come from
            // what was read from the document.
            const IDVDMenuRef copy = menu->Clone();
            const IDVDMenuItemRef button = copy->GetMenuButton(kMenuItemType_PlayButton);
            EXPECT_FALSE(button->GetMenuItemInfo());
            EXPECT_EQ(IDVDButtonRef(button)->GetText(), u"A<&>ä");
            EXPECT_EQ(button->GetBounds(), ParamRect(1, 2, 3, 4));
            EXPECT_TRUE(copy->HasBackgroundTransition(kMediaType_Video));
        }
    };
    expectKept(DVDLoadSupport::kMenus);
    expectKept(DVDLoadSupport::kItems);
    ExpectReport("mDVDMenuItemInfoRef");
    // Has to come last, because the case before it expects a menu info, which is gone together
    // with this file.
    std::filesystem::remove(mFolder.GetNative() / kTemplateFolder / "a_s_sm.vlx");
    expectKept(DVDLoadSupport::kNothing);
}

TEST_F(DVDDocumentTest, ThePassBeforeASaveVisitsTheClipsEvenWithoutTheTemplate)
{
    // With this path the pass finds no template, and it must not give up before it gets to the
    // clips.
    mTree->GetTemplateInfo()->mMainMenuPath = u"/gone.vlx";
    PreProcessContext context({}, 0, u"/films/Film.vqproj");
    IProjectPassesRef(mTree)->PreProcessSave(context);
    // A true answer is taken as the sign that the pass has been at the clip already.
    for (const IMasterClipRef& clip : {mMenu->GetDefaultBackgroundClip(), mMenu->GetDefaultBackgroundAudioClip(),
                                       mMenu->GetBackgroundVideoClip(), mMenu->GetBackgroundAudioClip()})
        EXPECT_TRUE(context.MarkObjectAsVisited(clip));
}

TEST_F(DVDDocumentTest, PathsOutsideTheApplicationsFolderAndEmptyOnesStayAsTheyAre)
{
    // Stored paths inside the application's folder are relative and get completed when read. An
    // empty path must not turn into the folder itself that way.
    for (const char16_t* const path : {u"/t.vlx", u"D:\\Templates\\t.vlx", u""}) {
        mTree->GetTemplateInfo()->mMainMenuPath = path;
        const IProjectRef project = OpenDVD(Save(mProject), Road::kFast);
        EXPECT_EQ(TreeOf(project)->GetTemplateInfo()->mMainMenuPath, path);
    }
}

TEST_F(DVDDocumentTest, LooksForTheFileOfAnOlderMenuAgain)
{
    // Whatever precedes the templates' folder is dropped, as is the folder after it, such as en.
    // The file is then chosen by its ending regardless of case: X_w_MM.VLX leads to b_W_mm.vlx,
    // while x.vlx without an ending leads to a_s_mm.vlx. Where the folder does not exist the
    // file's name stays, and a path with .. is only completed, not searched.
    const struct {
        int mVersion;
        const char *mStored, *mFound;
    } cases[] = {
        {2, "C:\\App\\DVD Templates\\en\\Travel\\Beach\\x_s_sm.vlx", "~/DVD Templates\\Travel\\Beach\\a_s_sm.vlx"},
        {4, "Vorlagen\\de\\Travel\\Beach\\X_w_MM.VLX", "~/DVD Templates\\Travel\\Beach\\b_W_mm.vlx"},
        {3, "DVD Templates\\en\\Travel\\Beach\\x.vlx", "~/DVD Templates\\Travel\\Beach\\a_s_mm.vlx"},
        {4, "DVD Templates\\en\\Gone\\x_s_mm.vlx", "~/DVD Templates\\Gone\\x_s_mm.vlx"},
        {1, "C:\\Mine\\Travel\\x_s_mm.vlx", "C:\\Mine\\Travel\\x_s_mm.vlx"},
        {4, "x_s_mm.vlx", "~/x_s_mm.vlx"},
        {4, "DVD Templates\\en\\..\\x.vlx", "~/DVD Templates\\en\\..\\x.vlx"}};
    const std::string text = Save(mProject);
    for (const auto& [version, stored, found] : cases) {
        for (const Road road : kRoads) {
            const IProjectRef project =
                OpenDVD(WithVersion(WithValue(text, "MenuInfo", stored), "DVDMenu", version), road);
            const IDVDMenuRef menu = MainMenuOf(project);
            EXPECT_EQ(Relative(menu->GetMenuInfo()->GetMenuInfoInstanceString()), found);
            // Only the version number was changed, so both keys are still in the text. It is the
            // version that decides whether they are read: the still frame counts from 2 on, the
            // default audio clip in none of these cases.
            EXPECT_FALSE(menu->GetDefaultBackgroundAudioClip());
            EXPECT_EQ(menu->GetBackgroundUseStillFrame(), version > 1);
        }
    }
}

TEST_F(DVDDocumentTest, LooksForTheTemplateOfAnOlderTreeAgainButNeverOutsideTheTemplates)
{
    // The folder follows from the theme and the template, the file from the ending of the stored
    // name. In the second case x.vlx has no ending, so the sub menu gets the file found for the
    // main menu. A path outside the templates, such as C:\Mine, and an empty one stay as they are.
    const struct {
        int mVersion;
        const char *mTheme, *mMain, *mSub, *mFoundMain, *mFoundSub;
    } cases[] = {{3, "Travel", "x_W_MM.vlx", "x_s_sm.vlx", "~/DVD Templates/Travel/Beach/b_W_mm.vlx",
                  "~/DVD Templates/Travel/Beach/a_s_sm.vlx"},
                 {2, "Travel", "x_w_mm.vlx", "x.vlx", "~/DVD Templates/Travel/Beach/b_W_mm.vlx",
                  "~/DVD Templates/Travel/Beach/b_W_mm.vlx"},
                 {1, "Travel", "C:\\App\\DVD Templates\\x_s_mm.vlx", "C:\\Mine\\x_s_sm.vlx",
                  "~/DVD Templates/Travel/Beach/a_s_mm.vlx", "C:\\Mine\\x_s_sm.vlx"},
                 {3, "Gone", "old\\x_s_mm.vlx", "", "~/DVD Templates/Gone/Beach/x_s_mm.vlx", ""},
                 {3, "Travel\\..\\..\\Private", "x.vlx", "y.vlx", "~/x.vlx", "~/y.vlx"}};
    // The last theme leads from the templates to this folder. It has to exist, or the search would
    // find nothing there anyway and the case would prove nothing.
    std::filesystem::create_directories(mFolder.GetNative() / "Private/Beach");
    mFolder.Write("Private/Beach/diary.txt", "");
    const std::string text = Save(mProject);
    for (const auto& [version, theme, main, sub, foundMain, foundSub] : cases) {
        std::string older = WithValue(WithValue(text, "DVDMainMenuPath", main), "DVDSubMenuPath", sub);
        // The brackets limit the change to values that are Travel as a whole. The paths that
        // contain the word keep it.
        older = WithVersion(std::regex_replace(older, std::regex(">Travel<"), ">" + std::string(theme) + "<"),
                            "DVDLayoutTree", version);
        for (const Road road : kRoads) {
            const IProjectRef project = OpenDVD(older, road);
            const DVDTemplateInfo info = *TreeOf(project)->GetTemplateInfo();
            EXPECT_EQ(Relative(info.mMainMenuPath), foundMain);
            EXPECT_EQ(Relative(info.mSubMenuPath), foundSub);
            EXPECT_EQ(TreeOf(project)->GetMenuCount(kDVDMenuType_Sub), 1u);
            // The other themes have no folder to be found, so only Travel gets its directory and
            // its background, which was stored as C:\old\main.avi, set anew.
            if (info.mThemeName != u"Travel") continue;
            EXPECT_EQ(info.mDirectoryPath, InTemplate());
            EXPECT_EQ(info.mMainMenuBackgroundPath, u"DVD Templates/Travel/Beach/main.avi");
        }
    }
}

TEST_F(DVDDocumentTest, ReadsNothingOfALaterVersion)
{
    const std::string text = Save(mProject);
    for (const Road road : kRoads) {
        // A version too high does not make reading fail. The object exists with the values of a
        // new one: a tree without a template, a menu without items.
        EXPECT_FALSE(TreeOf(OpenDVD(WithVersion(text, "DVDLayoutTree", 5), road))->GetTemplateInfo());
        EXPECT_EQ(MainMenuOf(OpenDVD(WithVersion(text, "DVDMenu", 6), road))->GetMenuItemCount(), 0u);
        // These four can share one document, because the tree and the menus keep their versions
        // and still lead to the items.
        std::string later = text;
        for (const char* const name : {"DVDTextItem", "DVDImageItem", "DVDButton", "DVDChapterPoint"})
            later = WithVersion(later, name, 2);
        const IProjectRef project = OpenDVD(later, road);
        for (const UInt32 index : {kText, kImage, kPlayButton})
            EXPECT_EQ(MainMenuOf(project)->GetMenuItem(index)->GetBounds(), ParamRect());
        EXPECT_EQ(TreeOf(project)->GetChapterPoints()->GetChapterPoint(0, 0)->GetText(), u"");
    }
}

TEST_F(DVDDocumentTest, LooksWithGapsSurviveAndThoseBeyondTheTextAreDropped)
{
    // The text has the characters 0 to 4. The gap at 2 splits the equal sizes into (0,2) and
    // (3,1), and the entry at 5 lies beyond the text. Color following at once shows that no
    // further size was set.
    InfoOf<TextInfo>(mMenu->GetMenuItem(kText))->mRecord.mSizeMap = {{0, 8.0}, {1, 8.0}, {3, 8.0}, {5, 9.0}};
    for (const Road road : kRoads) {
        const IProjectRef project = OpenDVD(Save(mProject), road);
        EXPECT_THAT(TakeCalls(), testing::HasSubstr("Size(0,2) Size(3,1) Color"));
    }
}

TEST_F(DVDDocumentTest, DamagedCountsEndWithTheFirstMissingEntry)
{
    const std::string text = Save(mProject);
    // Reading has to stop at the first entry that is missing instead of trusting the count. The
    // next save then writes the true counts again, which makes the texts equal.
    const std::string damaged = std::regex_replace(text, std::regex("(MapSize|LayersCount)>\\d+<"), "$1>4000000000<");
    for (const Road road : kRoads) EXPECT_EQ(GetDVDElements(Save(OpenDVD(damaged, road))), GetDVDElements(text));
}

TEST_F(DVDDocumentTest, DamagedLinksAndTypesGiveAResultOrAUsableTree)
{
    const std::string text = Save(mProject);
    const std::string link = "<ButtonLinkedItem ObjectRef=\"";
    std::vector<std::string> documents = {WithValue(text, "ButtonType", "0"), WithValue(text, "MenuType", "77"),
                                          Replace(text, link + "\\d+", link + "99999")};
    // Each object of the DVD as the target of a link, as an item and as a menu.
    const std::regex object("<DVD\\w+ ObjectID=\"(\\d+)");
    // The targets include objects of the wrong class and the menu or button itself, so that wrong
    // types and circles are both covered. The iterator points into text, which therefore has to
    // stay unchanged.
    for (std::sregex_iterator match(text.begin(), text.end(), object), end; match != end; ++match)
        for (const std::string key : {"ButtonLinkedItem", "DVDMenuItem Index=\"0\"", "DVDMenu Index=\"1\""})
            documents.push_back(
                std::regex_replace(text, std::regex("(<" + key + " ObjectRef=\")\\d+"), "$01" + match->str(1)));
    for (const std::string& document : documents) {
        for (const Road road : kRoads) {
            IProjectRef project = Read(document, road);
            // Refusing the document is a valid result. If it is accepted, the tree has to survive
            // cloning, saving and closing.
            if (!project) continue;
            project->PostProcessLoad(MakeObject<DVDLoadSupport>(project, DVDLoadSupport::kNothing), {});
            // A weak reference does not keep the menu, so it can show at the end that no damaged
            // link has made objects hold each other.
            const Ulvo::WeakReference menu(TreeOf(project)->GetMenu(0, kDVDMenuType_Any));
            EXPECT_GE(IDVDMenuRef(menu.Get())->Clone()->GetMenuItemCount(), 3u);
            EXPECT_TRUE(Read(Save(project), road));
            project.Clear();
            Pump();
            EXPECT_FALSE(menu.Get());
        }
    }
    // The damaged documents may cause reports, whose wording does not matter here.
    mReports.Take();
}

TEST_F(DVDDocumentTest, ALongRowOfMenusThatLinkToEachOtherIsSavedAndRead)
{
    constexpr UInt32 kCount = 200;
    // The sub menu counts as the first, so 199 more are added. Each links back to its predecessor,
    // which gets a link forward. A reader that went from link to link by recursion would go as
    // deep as the row is long.
    for (IDVDMenuRef last = mSubMenu; mTree->GetMenuCount(kDVDMenuType_Sub) < kCount;) {
        const IDVDMenuRef next = MakeMenu(kDVDMenuType_Sub, {MakeButton(LinkTo(last, kLinkSubType_Previous))});
        last->AddMenuItem(MakeButton(LinkTo(next, kLinkSubType_Next)));
        mTree->AddMenu(last = next);
    }
    const std::string text = Save(mProject);
    // Comparing inside EXPECT_TRUE keeps a failure from printing both long texts.
    for (const Road road : kRoads) EXPECT_TRUE(GetDVDElements(Save(OpenDVD(text, road))) == GetDVDElements(text));
}

TEST_F(DVDDocumentTest, AMenuThatShowsItsOwnSequenceIsSavedAndRead)
{
    // Closes a circle: the sequence has the tree, the tree the menu, and the menu's clip shows the
    // sequence.
    mMenu->SetBackgroundVideoClip(MasterClipFactory::CreateMasterClip(mSequence, {}));
    const std::string text = Save(mProject);
    for (const Road road : kRoads) EXPECT_EQ(GetDVDElements(Save(OpenDVD(text, road))), GetDVDElements(text));
}

TEST_F(DVDDocumentTest, ClosingAProjectFreesASequenceThatItsOwnMenuShows)
{
    mMenu->SetBackgroundVideoClip(MasterClipFactory::CreateMasterClip(mSequence, {}));
    const std::string text = Save(mProject);
    enum State { kOnlyRead, kOpen, kDeleted };
    for (const Road road : kRoads) {
        // The circle has to be broken whether the pass after the load has run or not, and also
        // when the sequence has already left the project.
        for (const State state : {kOnlyRead, kOpen, kDeleted}) {
            IProjectRef project = state == kOnlyRead ? Read(text, road) : OpenDVD(text, road);
            std::vector<ISequenceRef> sequences;
            project->GetSequences(sequences);
            const Ulvo::WeakReference sequence(sequences.at(0));
            // The list holds references of its own and would keep the sequence.
            sequences.clear();
            if (state == kDeleted) {
                Delete(project, GetItems(project->GetRootProjectItem()));
                // The undo stack would otherwise keep the deleted items.
                IExecutorRef(project)->GetUndoStack()->Clear();
            }
            Pump();
            project.Clear();
            Pump();
            EXPECT_FALSE(sequence.Get()) << state;
        }
    }
}

TEST_F(DVDDocumentTest, ClosingAProjectFreesSuchASequenceWhenTheDocumentHasLostItsItem)
{
    // The sequence is out of reach. A clip that it shares with the bin tells whether it has gone.
    const IMasterClipRef picture = mMenu->GetBackgroundVideoClip();
    Add(mProject, mProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(picture)});
    // Now the sequence leads to the picture through its sub menu. As long as the sequence exists,
    // the picture does too.
    mSubMenu->SetBackgroundVideoClip(picture);
    mMenu->SetBackgroundVideoClip(MasterClipFactory::CreateMasterClip(mSequence, {}));
    // The group $01 is followed by eight zeros, which take the place of the first eight digits.
    // The item's reference then leads to no object.
    const std::string text = Replace(Save(mProject), "(<Item Index=.0. ObjectURef=.)[0-9a-f]{8}", "$0100000000");

    IProjectRef project = OpenDVD(text, Road::kFast);
    ASSERT_FALSE(project->FindSequence(1));
    // The picture was filed after the sequence, so its item is the last one.
    const Ulvo::WeakReference shared(
        IClipProjectItemRef(GetItems(project->GetRootProjectItem()).back())->GetMasterClip());
    project.Clear();
    Pump();
    EXPECT_FALSE(shared.Get());
    mReports.Take();
}

TEST_F(DVDDocumentTest, ClosingAProjectLeavesTheMenusOfASequenceThatIsImportedFromIt)
{
    mMenu->SetBackgroundVideoClip(MasterClipFactory::CreateMasterClip(mSequence, {}));
    const std::string text = Save(mProject);
    // The source is closed either before the target gets the items or after it. In between only
    // the list of items holds the sequence.
    for (const bool closesFirst : {true, false}) {
        IProjectRef source = OpenDVD(text, Road::kFast);
        const IProjectRef target = MakeProject(u"/films/Other.vqproj");
        const ProjectItemList items = GetItems(source->GetRootProjectItem());
        Delete(source, items);
        if (closesFirst) source.Clear();
        Pump();
        Add(target, target->GetRootProjectItem(), items);
        source.Clear();
        Pump();
        // Closing the source must not break the circle by taking the menus from a sequence that is
        // still in use.
        ASSERT_TRUE(TreeOf(target));
        EXPECT_EQ(MasterClipUtils::GetSequence(MainMenuOf(target)->GetBackgroundVideoClip()), target->FindSequence(1));
    }
}

TEST_F(DVDDocumentTest, AHostFreesASequenceThatItDoesNotFileAfterAllByChangingTheBackground)
{
    const IMasterClipRef picture = mMenu->GetBackgroundVideoClip();
    mMenu->SetBackgroundVideoClip(MasterClipFactory::CreateMasterClip(mSequence, {}));
    IProjectRef source = OpenDVD(Save(mProject), Road::kFast);
    const Ulvo::WeakReference sequence(source->FindSequence(1));
    {
        // The menu and the items are held in this block only, so that at its end nothing but the
        // circle could keep the sequence. The new background has opened it by then.
        const IDVDMenuRef menu = MainMenuOf(source);
        const ProjectItemList items = GetItems(source->GetRootProjectItem());
        Delete(source, items);
        Pump();
        source.Clear();
        menu->SetBackgroundVideoClip(picture);
        menu->SetBackgroundAudioClip({});
    }
    Pump();
    EXPECT_FALSE(sequence.Get());
}

TEST_F(DVDDocumentTest, ASequenceThatOutlivesItsProjectKeepsMenusThatShowOnlyMedia)
{
    // The project is a temporary and goes at the end of this statement. The menus show no
    // sequence, so there is no circle to break and the tree has to stay.
    const ISequenceRef sequence = OpenDVD(Save(mProject), Road::kFast)->FindSequence(1);
    Pump();
    EXPECT_TRUE(sequence->GetDVDLayoutTree());
}

}
}
