/*
 * Provides the fixture for tests of DVD layouts: a project with one sequence, a temporary
 * application folder, and builders for menus, items, links and chapter points. The builders pair
 * real objects from DVDFactory with the recording infos of the test host, and InfoOf leads back
 * from an object to its info. The constructor prepares project and folder, while the layout itself
 * appears when a test calls BuildDVD. Both end by emptying the call log, so a test starts with its
 * own calls.
 */
#pragma once
#include "TestDVDHost.h"
#include <CV/Media/MediaFactory.h>
#include <Media/TestMediaInfo.h>
#include <Sequence/TestDocuments.h>
#include <UlvoFoundation/Application.h>
#include <gmock/gmock.h>

namespace TestDVDHost {

/// Hears what is broadcast about DVD layouts.
class LayoutListener : public Ulvo::Listener {
public:
    using Menus = std::set<IDVDMenuRef>;
    LayoutListener() { Ulvo::StationUtils::AddListener(ImmutableString::CreateStatic("cv.dvdlayout"), *this); }
    void OnMessage(const Message& inMessage) override
    {
        // Goes into the log of the host infos, which shows whether a message came before or after
        // their calls.
        Note("Message");
        mMessages.push_back(MessageCast<DVDLayoutTreeChangedMessage>(inMessage)->mParam1);
    }
    // One set of menus per message, in order of arrival. TakeCalls does not empty it.
    std::vector<Menus> mMessages;
};

/// A project with one sequence, and an application folder of its own with one template.
class DVDTestBase : public SequenceDocumentTestBase {
protected:
    // Ends in a slash, since file names are appended directly.
    static constexpr const char* kTemplateFolder = "DVD Templates/Travel/Beach/";
    // The values are positions in the list that BuildDVD hands to the main menu, so both have to
    // change together.
    enum Item : UInt32 { kText, kImage, kPlayButton, kScenesButton }; // of the main menu

    DVDTestBase()
    {
        // The application object is shared by the whole process. Its former path was read by the
        // initializer of mFormerApplication, which runs before this body, and the destructor puts
        // it back.
        Ulvo::Application::Instance()->SetApplicationFilePath(mFolder.GetPath("Host"));
        std::filesystem::create_directories(mFolder.GetNative() / kTemplateFolder);
        for (const char* const name : {"a_s_mm.vlx", "a_s_sm.vlx", "b_W_mm.vlx", "b_w_sm.vlx"})
            mFolder.Write(kTemplateFolder + std::string(name), "");
        const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(mSequence, {});
        // Puts the sequence into the project by way of a master clip, so that saving the project
        // covers it.
        Add(mProject, mProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(masterClip)});
        mExecutor->Clear();
        TakeCalls();
    }
    ~DVDTestBase() override { Ulvo::Application::Instance()->SetApplicationFilePath(mFormerApplication); }

    // Without a name it gives the template folder itself.
    UTF16String InTemplate(const std::string& inName = {}) const { return mFolder.GetPath(kTemplateFolder + inName); }
    static void Pump()
    {
        // Handled work may queue more, so it goes on until a round finds nothing to do.
        while (qelcore::threads::PumpMainThread() != 0) {
        }
    }
    void ExpectReport(const std::string& inText)
    {
        // One matching report is enough; others beside it do not fail the test.
        EXPECT_THAT(mReports.Take(), testing::Contains(testing::HasSubstr(inText)));
    }

    // The caller names the concrete info class, which opens its public fields, such as mRecord, to
    // the test.
    template <class Info = ItemInfo> static InterfaceRef<Info> InfoOf(const IDVDMenuItemRef& inItem)
    {
        return InterfaceRef<Info>(inItem->GetMenuItemInfo());
    }
    static InterfaceRef<MenuInfo> InfoOf(const IDVDMenuRef& inMenu)
    {
        return InterfaceRef<MenuInfo>(inMenu->GetMenuInfo());
    }

    template <class Info, class Kind> static IDVDMenuItemRef MakeItem(const Kind& inItem, const ParamRect& inBounds)
    {
        // There is one counter per combination of Info and Kind, and it runs on through the tests
        // of a process, so expectations should not rely on particular IDs.
        static UInt32 sLastID = 0;
        const auto info = MakeObject<Info>();
        info->mID = ++sLastID;
        // Written to the field directly, which leaves no Bounds in the log.
        info->mBounds = inBounds;
        IDVDMenuItemRef(inItem)->SetMenuItemInfo(info);
        return IDVDMenuItemRef(inItem);
    }
    static IDVDMenuItemRef MakeText() { return MakeItem<TextInfo>(DVDFactory::CreateDVDTextItem(), {-5, 0, 99, 20}); }
    static IDVDMenuItemRef MakeImage() { return MakeItem<ItemInfo>(DVDFactory::CreateDVDImageItem(), {0, 0, 50, 50}); }
    static IDVDMenuItemRef MakeButton(const ButtonLink& inLink = ButtonLink(), const ParamRect& inBounds = {1, 2, 3, 4})
    {
        const IDVDMenuItemRef button = MakeItem<ButtonInfo>(DVDFactory::CreateDVDButton(), inBounds);
        InfoOf<ButtonInfo>(button)->SetLink(inLink);
        return button;
    }
    static ButtonLink LinkTo(const IDVDMenuRef& inMenu, LinkSubType inSubType = kLinkSubType_None)
    {
        return ButtonLink(kLinkType_Menu, inSubType, IDVDLinkableItemRef(inMenu));
    }
    IDVDMenuRef MakeMenu(DVDMenuType inType, const std::vector<IDVDMenuItemRef>& inItems = {}) const
    {
        const auto info = MakeObject<MenuInfo>();
        info->SetMenuType(inType);
        // Any type but the main one gets the file of the sub menu.
        info->SetMenuInfoInstanceString(InTemplate(inType == kDVDMenuType_Main ? "a_s_mm.vlx" : "a_s_sm.vlx"));
        const IDVDMenuRef menu = DVDFactory::CreateDVDMenu();
        menu->SetMenuInfo(info);
        menu->SetMenuItems(inItems);
        return menu;
    }
    static IDVDChapterPointRef MakePoint(double inSeconds, UInt32 inType)
    {
        const IDVDChapterPointRef point = DVDFactory::CreateDVDChapterPoint();
        point->SetTime(TickTime(inSeconds));
        point->SetType(inType);
        return point;
    }
    // At 60 seconds the clips are longer than the stretches BuildDVD uses, the furthest of which
    // ends at 1 + 20 = 21.
    static IMasterClipRef MakeClip() { return SequenceTestUtils::CreateTestAVMasterClip(TickTime(60.0)); }

    /// Five characters, no two neighbours of which look wholly alike.
    static void Decorate(DVDTextRecord& ioRecord)
    {
        // Holds three characters that XML treats as markup and one outside ASCII, so a careless
        // save or load would show.
        ioRecord.mCurrentText = u"A<&>ä";
        // The attributes change at different places: font at 2, size at 3, colour at 2 and 3,
        // underline at 1 and 2. Restoring a run from its first character alone would therefore be
        // noticed.
        for (UInt32 position = 0; position < 5; ++position) {
            ioRecord.mFontMap[position] = {position < 2 ? u"Serif" : u"Sans", u"Bold", FontStyle(3)};
            ioRecord.mSizeMap[position] = position < 3 ? 10.5 : 12.0;
            ioRecord.mColorMap[position] = ParamColor::Create(255, 0, position == 2 ? 16 : 0);
            ioRecord.mUnderlineMap[position] = position == 1;
        }
    }

    /// Gives the sequence a main menu and a sub menu that link to each other and to a chapter point.
    void BuildDVD()
    {
        const IDVDChapterPointRef scene = MakePoint(2.0, 0);
        scene->SetText(u"Arrival");
        scene->SetEndTime(TickTime(3.0));
        scene->SetPlaybackTime(TickTime(2.5));
        scene->SetThumbnailOffsetTime(TickTime(0.5));
        scene->SetHasMotion(true);
        const IDVDChapterPointsRef points = DVDFactory::CreateDVDChapterPoints();
        points->AddChapterPoint(scene);
        points->AddChapterPoint(MakePoint(4.0, 2));

        // The menus link to each other, so the sub menu has to exist, still empty, before the main
        // menu's button can point to it. Its own items follow once the main menu is there.
        mSubMenu = MakeMenu(kDVDMenuType_Sub);
        mMenu = MakeMenu(kDVDMenuType_Main, {MakeText(), MakeImage(), MakeButton(ButtonLink({}, kLinkSubType_Play)),
                                             MakeButton(LinkTo(mSubMenu))});
        mSubMenu->SetMenuItems({MakeButton(ButtonLink({}, kLinkSubType_None, IDVDLinkableItemRef(scene))),
                                MakeButton(LinkTo(mMenu, kLinkSubType_Home))});
        Decorate(InfoOf<TextInfo>(mMenu->GetMenuItem(kText))->mRecord);
        const auto button = InfoOf<ButtonInfo>(mMenu->GetMenuItem(kPlayButton));
        Decorate(button->mRecord);
        button->mRecord.mJustification = TextJustification(2);
        // The last number is above 2147483647 and survives only as an unsigned value; the list
        // below repeats an ID, so a set could not stand in for it.
        ButtonYHInfo layers(1, 2, 4000000000u);
        layers.mImageLayerIDs = {7, 7, 12};
        button->SetYHInfo(layers);
        button->SetOrderInfo({.mRight = 3, .mDown = 0});

        InfoOf(mMenu)->SetDefaultBackgroundClip(MakeClip());
        InfoOf(mMenu)->SetDefaultBackgroundAudioClip(MakeClip());
        // The video clip has to come first: setting it replaces the audio clip and resets in
        // points, video transition and still frame, which the lines below then fill in.
        mMenu->SetBackgroundVideoClip(MakeClip());
        mMenu->SetBackgroundAudioClip(MakeClip());
        mMenu->SetBackgroundVideoInPointAndDuration(TickTime(1.0), TickTime(20.0));
        mMenu->SetBackgroundAudioInPointAndDuration(TickTime(2.0), TickTime(10.0));
        mMenu->SetBackgroundTransition(true, kMediaType_Video);
        mMenu->SetBackgroundUseStillFrame(true);
        mSubMenu->SetMotionButtonDuration(TickTime(5.0));
        InfoOf(mSubMenu)->mIsSynched = true;

        mTree = DVDFactory::CreateDVDLayoutTree();
        mTree->SetTemplateInfo(std::make_shared<DVDTemplateInfo>(
            DVDTemplateInfo{InTemplate(), InTemplate("a_s_mm.vlx"), InTemplate("a_s_sm.vlx"), u"C:\\old\\main.avi", u"",
                            u"", u"", u"Beach", u"Travel", true}));
        mTree->SetChapterPoints(points);
        mTree->AddMenu(mMenu);
        mTree->AddMenu(mSubMenu);
        // Adding the tree is a step of the executor too, and stays in its history beneath the
        // edits of the test.
        mExecutor->Execute(mTimeline->CreateAddDVDLayoutTreeAction(mTree));
        TakeCalls();
    }

    const UTF16String mFormerApplication = Ulvo::Application::Instance()->GetApplicationFilePath();
    // The order of these members matters: the sequence is taken from the timeline, and the
    // executor is built on the project.
    TestTimeline mTimeline = Make("0-6");
    const ISequenceRef mSequence = mTimeline.GetSequence();
    const IProjectRef mProject = MakeProject();
    const IExecutorRef mExecutor{mProject};
    IDVDLayoutTreeRef mTree;
    IDVDMenuRef mMenu, mSubMenu;
};

}
