/*
 * Implements what menu items of all kinds share: the link to the menu, the info, and the values
 * kept for documents. After a read an item has just a number, bounds and perhaps a text record.
 * The load pass of a derived class then calls CreateInfo, and RestoreText and RestoreBounds give
 * those values to the new info. From then on getters ask the info, and SerializeItem fetches
 * number and bounds from it before writing.
 */
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/CreatableClass.h>
#include <DVD/DVDMenuItem.h>
#include <DVD/StoredNumber.h>
#include <DVD/TextAttributes.h>

namespace CV {

CV_CREATABLE_CLASS(DVDMenuItem)

void DVDMenuItem::Initialize(const IDVDMenuItemInfoRef& inInfo, const IDVDMenuRef& inParentMenu)
{
    // The parent comes first because SetMenuItemInfo passes it on to the info.
    mParentMenu = Ulvo::WeakReference(inParentMenu);
    SetMenuItemInfo(inInfo);
}

void DVDMenuItem::SetMenuItemInfo(const IDVDMenuItemInfoRef& inInfo)
{
    IDVDMenuItemInfo& info = *inInfo.operator->(); // an empty one throws before the item loses what it has
    mDVDMenuItemInfoRef = inInfo;
    info.SetParentMenu(GetParentMenu());
}

// Sets the link without telling the info, which is enough right after a read. SetParentMenu does
// both.
void DVDMenuItem::AttachToMenu(const IDVDMenuRef& inParentMenu)
{
    QELCORE_REQUIRE(inParentMenu);
    // A menu that yields no weak reference leaves the former parent in place.
    if (const Ulvo::WeakReference menu(inParentMenu); menu) mParentMenu = menu;
}

void DVDMenuItem::SetParentMenu(const IDVDMenuRef& inDVDMenu)
{
    QELCORE_REQUIRE(inDVDMenu);
    AttachToMenu(inDVDMenu);
    if (mDVDMenuItemInfoRef) mDVDMenuItemInfoRef->SetParentMenu(inDVDMenu);
}

ParamRect DVDMenuItem::GetBounds() const { return mDVDMenuItemInfoRef ? mDVDMenuItemInfoRef->GetBounds() : mBounds; }

UTF16String DVDMenuItem::GetDefaultItemText() const
{
    // GetTextInfo() must give something here, so this is for classes that override it; the base
    // returns an empty one.
    if (mDVDMenuItemInfoRef) return GetTextInfo()->GetDefaultText();
    return mTextRecord ? mTextRecord->mDefaultText : UTF16String();
}

UTF16String DVDMenuItem::GetItemText() const
{
    if (mDVDMenuItemInfoRef) return GetTextInfo()->GetText();
    return mTextRecord ? mTextRecord->mCurrentText : UTF16String();
}

IDVDMenuItemRef DVDMenuItem::Clone() const
{
    // The duplicate still shares this item's info. It gets its own clone below, or changes to one
    // item would show in the other.
    const DVDMenuItemRef copy = Duplicate();
    // The cloned info is not one that this copy has retired, so a later Unretire on the copy must
    // do nothing.
    copy->mRetired = false;
    if (mDVDMenuItemInfoRef) copy->SetMenuItemInfo(mDVDMenuItemInfoRef->Clone());
    return copy;
}

void DVDMenuItem::CopyAttributesFrom(const IDVDMenuItemRef& inItem, SInt32 inMode)
{
    if (!inItem) return;
    if (inMode == kCopyText || inMode == kCopyTextOnly || inMode == kCopyTextAndBounds) {
        // Text passes only between two items that both have one. A source that isn't a DVDMenuItem
        // gives an empty reference and is skipped.
        const DVDMenuItemRef source(inItem);
        if (source && source->HasText() && HasText()) GetTextInfo()->SetText(source->GetItemText());
    }
    if (inMode == kCopyBounds || inMode == kCopyTextAndBounds) mDVDMenuItemInfoRef->SetBounds(inItem->GetBounds());
}

void DVDMenuItem::Retire()
{
    const IRetireClassRef info(mDVDMenuItemInfoRef);
    // Without an info that can retire, mRetired stays false and Unretire has nothing to undo.
    if (!info) return;
    info->Retire();
    mRetired = true;
}

void DVDMenuItem::Unretire()
{
    const IRetireClassRef info(mDVDMenuItemInfoRef);
    // Makes a second Unretire harmless: the info is called once for each Retire that went before.
    if (!mRetired || !info) return;
    info->Unretire();
    mRetired = false;
}

void DVDMenuItem::SerializeItem(StoredPart& ioPart)
{
    // Brings the stored fields up to date with the info. Without one, the values that were read
    // are written back unchanged.
    if (ioPart.IsWriting() && mDVDMenuItemInfoRef) {
        mMenuItemInfoID = mDVDMenuItemInfoRef->GetMenuItemInfoID();
        mBounds = mDVDMenuItemInfoRef->GetBounds();
    }
    SerializeAsUInt64(ioPart, "MenuItemInfo", mMenuItemInfoID);
    ioPart.Value("ItemBounds", mBounds);
}

void DVDMenuItem::SerializeText(StoredPart& ioPart)
{
    // A new record is made rather than the old one refilled, because clones may share the old one.
    if (ioPart.IsReading()) mTextRecord = std::make_shared<DVDTextRecord>();
    const bool asksInfo = ioPart.IsWriting() && mDVDMenuItemInfoRef;
    const ObjectPtr<DVDTextRecord> record = asksInfo ? GetTextInfo()->GetTextRecord() : mTextRecord;
    // An item without an info that never read a text writes none.
    if (record) record->Serialize(ioPart);
}

bool DVDMenuItem::CreateInfo(const IProjectLoadSupportRef& inLoadSupport, UInt32 inMenuItemType)
{
    const IDVDMenuItemInfoRef info = inLoadSupport->CreateDVDMenuItemInfo(mMenuItemInfoID, inMenuItemType);
    // An info of the wrong kind is dropped, so the item stays on its stored values as if the host
    // had made none.
    mDVDMenuItemInfoRef = CanUse(info) ? info : IDVDMenuItemInfoRef();
    QELCORE_ASSERT(mDVDMenuItemInfoRef != NULL, "The host has no info for an item of a DVD menu.");
    if (!mDVDMenuItemInfoRef) return false;
    info->Initialize(mMenuItemInfoID, GetParentMenu());
    return true;
}

void DVDMenuItem::RestoreText(SetsJustification inWhen)
{
    if (!mTextRecord) return;
    const DVDTextRecord& record = *mTextRecord;
    const IDVDTextInfoRef info = GetTextInfo();
    // The text goes before the looks, which are keyed by positions in it. A current text equal to
    // the default, say "Play" for both, isn't set at all.
    if (record.mCurrentText != record.mDefaultText) info->SetText(record.mCurrentText);
    SetTextRuns(*info.Get(), kTextFont, record);
    SetTextRuns(*info.Get(), kTextSize, record);
    SetTextRuns(*info.Get(), kTextColor, record);
    // With kUnlessZero a default justification is left to the info; with kAlways it is set as
    // well.
    if (inWhen == SetsJustification::kAlways || record.mJustification != TextJustification())
        info->SetJustification(record.mJustification);
    SetTextRuns(*info.Get(), kTextUnderline, record);
}

}
