#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <Core/ProjectPasses.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>

namespace CV {
using IDVDPrivate = IProjectPasses;
using IDVDPrivateRef = IProjectPassesRef;

/// The base of text items, image items and buttons. While it has an info it asks that for everything. What a document
/// said about it counts only until the pass after the load has handed it to a new info, or for good if the host makes
/// none. An object of this class itself is an image that documents don't keep.
class DVDMenuItem : public IDVDMenuItem, public IRetireClass, public ProjectPasses, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(DVDMenuItem, IDVDMenuItem, IRetireClass, ProjectPasses, DVDMenuItem, Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"9B5CB3F2-8404-44FD-9380-78AA79F37F0C"};

    void Initialize(const IDVDMenuItemInfoRef& inInfo, const IDVDMenuRef& inParentMenu) override;
    void SetMenuItemInfo(const IDVDMenuItemInfoRef& inInfo) override;
    IDVDMenuItemInfoRef GetMenuItemInfo() const override { return mDVDMenuItemInfoRef; }
    void AttachToMenu(const IDVDMenuRef& inParentMenu) override;
    void SetParentMenu(const IDVDMenuRef& inDVDMenu) override;
    IDVDMenuRef GetParentMenu() const override { return IDVDMenuRef(mParentMenu.Get()); }
    MenuItemType GetMenuItemType() const override { return kMenuItemType_Image; }
    ParamRect GetBounds() const override;
    IDVDMenuItemRef Clone() const override;
    void CopyAttributesFrom(const IDVDMenuItemRef& inItem, SInt32 inMode) override;
    void Retire() override;
    void Unretire() override;

    /// The part of the info that holds the text. Empty for an image, and without an info.
    virtual IDVDTextInfoRef GetTextInfo() const { return {}; }
    /// Whether it shows a text that may be replaced.
    virtual bool HasText() const { return false; }

protected:
    /// A new object of the same class with the same fields.
    virtual InterfaceRef<DVDMenuItem> Duplicate() const { return MakeObject<DVDMenuItem>(*this); }

    UTF16String GetDefaultItemText() const;
    UTF16String GetItemText() const;

    /// Writes or reads the info's number and the bounds.
    void SerializeItem(StoredPart& ioPart);
    void SerializeText(StoredPart& ioPart);

    /// Has the host make the info after a load. An info that can't serve this kind of item counts as none; that is
    /// reported, and the answer is false.
    bool CreateInfo(const IProjectLoadSupportRef& inLoadSupport, UInt32 inMenuItemType);
    virtual bool CanUse(const IDVDMenuItemInfoRef& inInfo) const { return true; }

    /// Gives the stored text and its looks to the new info.
    enum class SetsJustification { kAlways, kUnlessZero };
    void RestoreText(SetsJustification inWhen);
    void RestoreBounds() { mDVDMenuItemInfoRef->SetBounds(mBounds); }

    IDVDMenuItemInfoRef mDVDMenuItemInfoRef;

private:
    Ulvo::WeakReference mParentMenu;
    bool mRetired = false;

    // As the document had them.
    UInt32 mMenuItemInfoID = 0;
    ParamRect mBounds;
    ObjectPtr<DVDTextRecord> mTextRecord; // null: none was read; clones share it
};
using DVDMenuItemRef = InterfaceRef<DVDMenuItem>;
}
