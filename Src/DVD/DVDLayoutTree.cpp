/*
 * Holds the menus, the chapter points and the template of a sequence's DVD, and leads saving,
 * loading and retiring on to the menus. Menus of all types share one list, and an index counts
 * within a type, so the active menu is known by an index and a type together. On reading,
 * Serialize makes a new template info and a new chapter list and fills them; the passes after the
 * load then reach the menus through VisitParts, provided the template files still exist. Selection
 * and retired state are not stored.
 */
#include "TemplatePaths.h"
#include <CV/Core/ClassIDs.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Core/CreatableClass.h>
#include <Core/Node.h>
#include <DVD/DVDMenuItem.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>

namespace CV {

/// The DVD of a sequence. It is no node: the sequence keeps it, stores it and goes on to it in its passes.
class DVDLayoutTree : public IDVDLayoutTree, public ISerializeable, public IRetireClass, public ProjectPasses {
    ULVO_OBJECT(DVDLayoutTree, IDVDLayoutTree, ISerializeable, IRetireClass, ProjectPasses)
public:
    static constexpr StoredClass kStored{"DVDLayoutTree", kDVDLayoutTreeClassID, 4};

    void SetTemplateInfo(const ObjectPtr<DVDTemplateInfo>& inDVDTemplateInfo) override;
    ObjectPtr<DVDTemplateInfo> GetTemplateInfo() const override { return mTemplateInfo; }
    IDVDMenuRef GetMenu(UInt32 inIndex, DVDMenuType inType) const override;
    UInt32 GetMenuCount(DVDMenuType inType) const override;
    bool HasMenus() const override { return !mMenuList.empty(); }
    IDVDMenuRef GetActiveMenu() const override;
    bool SetActiveMenuIndex(UInt32 inIndex, DVDMenuType inType) override;
    bool GetActiveMenuIndex(UInt32& outIndex, DVDMenuType& outType) const override;
    void AddMenu(const IDVDMenuRef& inMenu) override;
    void RemoveMenu(const IDVDMenuRef& inMenu) override;
    void RemoveAllMenus() override;
    bool HasOverlappingButtons() const override;
    void SetChapterPoints(const IDVDChapterPointsRef& inChapterPoints) override { mChapterPoints = inChapterPoints; }
    IDVDChapterPointsRef GetChapterPoints() const override { return mChapterPoints; }
    void NotifyMenuInfos() override;
    void Retire() override;
    void Unretire() override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void SerializeTemplateInfo(StoredPart& ioPart);
    void VisitParts(const PartVisitor& inVisit) override;
    void PrepareSave(PreProcessContext& ioContext) override;

    std::vector<IDVDMenuRef> mMenuList;
    UInt32 mActiveMenuIndex = 0; // among those of mActiveMenuType
    DVDMenuType mActiveMenuType = kDVDMenuType_Main;
    IDVDChapterPointsRef mChapterPoints;
    // Lets Unretire tell whether a Retire came before it.
    bool mRetired = false;
    ObjectPtr<DVDTemplateInfo> mTemplateInfo;
};

CV_CREATABLE_CLASS(DVDLayoutTree)

void SendDVDLayoutTreeChangedMessage(const ISequenceRef& inSequence, const IDVDMenuRef& inDVDMenu)
{
    QELCORE_REQUIRE(inSequence != NULL);
    QELCORE_REQUIRE(inDVDMenu != NULL);
    // Only what a child sends is merged before the sequence hears it, and the sequence broadcasts it.
    const NodeRef trackGroup(inSequence->GetTrackGroup(kMediaType_Video));
    QELCORE_ASSERT(trackGroup != NULL, "A sequence without video cannot announce changes of its DVD menus.");
    // The message names just the one changed menu. Without a video track group nothing is sent.
    if (trackGroup) trackGroup->NotifyWith([&] { return DVDLayoutTreeChangedMessage(std::set{inDVDMenu}); });
}

void DVDLayoutTree::SetTemplateInfo(const ObjectPtr<DVDTemplateInfo>& inDVDTemplateInfo)
{
    QELCORE_REQUIRE(inDVDTemplateInfo);
    mTemplateInfo = inDVDTemplateInfo;
}

static bool IsOfType(const IDVDMenuRef& inMenu, DVDMenuType inType)
{
    // kDVDMenuType_Any matches each menu, which makes an index of that type a position in the
    // whole list.
    return inType == kDVDMenuType_Any || inMenu->GetMenuType() == inType;
}

IDVDMenuRef DVDLayoutTree::GetMenu(UInt32 inIndex, DVDMenuType inType) const
{
    // Counts matching menus only, because the increment is not reached for a menu of another type.
    // With a main menu followed by two of another type, index 1 of that other type is the third
    // menu, while index 1 of kDVDMenuType_Any is the second.
    UInt32 index = 0;
    for (const IDVDMenuRef& menu : mMenuList)
        if (IsOfType(menu, inType) && index++ == inIndex) return menu;
    return {};
}

UInt32 DVDLayoutTree::GetMenuCount(DVDMenuType inType) const
{
    const auto isOfType = [&](const IDVDMenuRef& inMenu) { return IsOfType(inMenu, inType); };
    return static_cast<UInt32>(std::ranges::count_if(mMenuList, isOfType));
}

IDVDMenuRef DVDLayoutTree::GetActiveMenu() const
{
    QELCORE_ASSERT(!mMenuList.empty(), "Trying to get active menu from and autoplay layout tree.");
    QELCORE_ASSERT(mActiveMenuIndex < GetMenuCount(mActiveMenuType),
                   "Active index is more than number of menus in the list");
    // Null if the stored pair matches no menu, which GetActiveMenuIndex uses as its test.
    return GetMenu(mActiveMenuIndex, mActiveMenuType);
}

bool DVDLayoutTree::SetActiveMenuIndex(UInt32 inIndex, DVDMenuType inType)
{
    QELCORE_ASSERT(mMenuList.size(), "Trying to set active menu for and autoplay layout tree.");
    QELCORE_ASSERT(inType != kDVDMenuType_Any, "SetActiveMenuIndex should be called with a specific menu type");
    // A refused index leaves the earlier selection in place.
    if (inIndex >= GetMenuCount(inType)) return false;
    mActiveMenuIndex = inIndex;
    mActiveMenuType = inType;
    return true;
}

bool DVDLayoutTree::GetActiveMenuIndex(UInt32& outIndex, DVDMenuType& outType) const
{
    QELCORE_ASSERT(mMenuList.size(), "A layout tree without menus has no active one.");
    // On failure the two outputs are left untouched.
    if (!GetActiveMenu()) return false;
    outIndex = mActiveMenuIndex;
    outType = mActiveMenuType;
    return true;
}

void DVDLayoutTree::AddMenu(const IDVDMenuRef& inMenu)
{
    QELCORE_REQUIRE(inMenu != NULL);
    // The selection stays as it is, since a menu added at the end does not shift the index of
    // another.
    mMenuList.push_back(inMenu);
}

void DVDLayoutTree::RemoveMenu(const IDVDMenuRef& inMenu)
{
    QELCORE_REQUIRE(inMenu != NULL);
    const auto found = std::find(mMenuList.begin(), mMenuList.end(), inMenu);
    // A menu that is not in the list is ignored.
    if (found != mMenuList.end()) mMenuList.erase(found);
    // From here on the selection is repaired if its index no longer exists within its type. With
    // two main menus and index 1 active, removing one leaves a count of 1, so the index goes back
    // to 0.
    if (mActiveMenuIndex < GetMenuCount(mActiveMenuType)) return;
    if (mActiveMenuIndex > 0) --mActiveMenuIndex;
    else mActiveMenuType = kDVDMenuType_Main;
}

void DVDLayoutTree::RemoveAllMenus()
{
    // Template and chapter points stay; only the menus and the selection are reset.
    mMenuList.clear();
    mActiveMenuIndex = 0;
    mActiveMenuType = kDVDMenuType_Main;
}

bool DVDLayoutTree::HasOverlappingButtons() const
{
    return std::ranges::any_of(mMenuList, [](const IDVDMenuRef& inMenu) { return inMenu->HasOverlappingButtons(); });
}

void DVDLayoutTree::NotifyMenuInfos()
{
    // On a copy of the list: what the host does about it may add or remove menus.
    for (const IDVDMenuRef& menu : std::vector(mMenuList))
        if (const IDVDMenuInfoRef info = menu->GetMenuInfo()) info->Notify();
}

void DVDLayoutTree::Retire()
{
    for (const IDVDMenuRef& menu : mMenuList)
        if (const IRetireClassRef retirable{menu}) retirable->Retire();
    mRetired = true;
}

void DVDLayoutTree::Unretire()
{
    // Without an earlier Retire the menus are not told anything.
    if (!mRetired) return;
    for (const IDVDMenuRef& menu : mMenuList)
        if (const IRetireClassRef retirable{menu}) retirable->Unretire();
    mRetired = false;
}

void DVDLayoutTree::Serialize(StoredPart& ioPart)
{
    // Older versions are accepted, and SerializeTemplateInfo makes up for their differences. A
    // newer one is not read at all.
    if (ioPart.GetVersion() > kStored.mVersion) return;
    if (ioPart.IsReading()) {
        // Both objects are needed before reading, because the lines below skip whatever is null.
        // New ones also keep a template info shared with other holders from being overwritten.
        mTemplateInfo = std::make_shared<DVDTemplateInfo>();
        mChapterPoints = DVDFactory::CreateDVDChapterPoints();
    }
    if (mTemplateInfo) SerializeTemplateInfo(ioPart);
    // The chapter list writes into the tree's own part and not into a nested object, so its keys
    // stand beside those of the tree.
    if (const ISerializeableRef chapterPoints{mChapterPoints}) chapterPoints->Serialize(ioPart);
    ioPart.Objects("DVDMenuList", "DVDMenu", mMenuList);
}

void DVDLayoutTree::SerializeTemplateInfo(StoredPart& ioPart)
{
    // Works on a copy, because the paths are turned into their stored form for writing while
    // mTemplateInfo has to keep the full ones.
    DVDTemplateInfo info = *mTemplateInfo;
    // These three are converted between full and stored form. The two background paths are stored
    // as they stand.
    UTF16String* const fullPaths[] = {&info.mDirectoryPath, &info.mMainMenuPath, &info.mSubMenuPath};
    for (UTF16String* const path : fullPaths) *path = TemplatePaths::ToStored(*path);

    ioPart.Value("DVDThemeName", info.mThemeName);
    ioPart.Value("DVDTemplateName", info.mTemplateName);
    ioPart.Value("DVDDirectoryPath", info.mDirectoryPath);
    ioPart.Value("DVDMainMenuPath", info.mMainMenuPath);
    ioPart.Value("DVDSubMenuPath", info.mSubMenuPath);
    ioPart.Value("DVDMainMenuBGPath", info.mMainMenuBackgroundPath);
    ioPart.Value("DVDSubMenuBGPath", info.mSubMenuBackgroundPath);
    ioPart.Value("AutoPlay", info.mAutoPlay);
    // When writing, the copy with its stored paths is dropped here.
    if (ioPart.IsWriting()) return;

    // Has to come before the conversion below, since it is given the paths as the document had
    // them.
    if (ioPart.GetVersion() < kStored.mVersion) TemplatePaths::FindTemplateFiles(info, ioPart.GetVersion());
    for (UTF16String* const path : fullPaths) *path = TemplatePaths::FromStored(*path);
    *mTemplateInfo = std::move(info);
}

static bool IsGone(const UTF16String& inFilePath)
{
    // An empty path names no file and so does not count as gone.
    return !inFilePath.empty() && !Ulvo::PathUtils::ExistsOnDisk(inFilePath);
}

// The passes after a load. Without their template the menus stay as they were stored.
void DVDLayoutTree::VisitParts(const PartVisitor& inVisit)
{
    // One missing menu file, main or sub, is enough to keep the pass from every menu. The
    // background files are not asked about.
    if (mTemplateInfo && (IsGone(mTemplateInfo->mMainMenuPath) || IsGone(mTemplateInfo->mSubMenuPath))) return;
    for (const IDVDMenuRef& menu : mMenuList) inVisit(IDVDPrivateRef(menu));
}

// Goes through the list itself and not through VisitParts, so the menus are prepared for saving
// even when their template files are gone.
void DVDLayoutTree::PrepareSave(PreProcessContext& ioContext)
{
    for (const IDVDMenuRef& menu : mMenuList)
        if (const IDVDPrivateRef part{menu}) part->PreProcessSave(ioContext);
}

}
