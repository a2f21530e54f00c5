#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>

namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
}
namespace CV {
class DVDMenuItem : public IDVDMenuItem,
                    public IRetireClass,
                    public Ulvo::IWeakReferenceCapable { // base of the three kinds
    ULVO_WEAK_OBJECT(DVDMenuItem, IDVDMenuItem, IRetireClass, DVDMenuItem, Ulvo::IWeakReferenceCapable)
public:
    static constexpr Guid kInterfaceID{"9B5CB3F2-8404-44FD-9380-78AA79F37F0C"};

protected:
    virtual const Guid& GetItemClassID() const { return kDVDMenuItemClassID; } // for Clone
    virtual IDVDTextInfoRef GetTextInfo() const { return {}; }                 // empty: an item without text
    bool
    CreateInfo(const IProjectLoadSupportRef& inLoadSupport); // false: the host has none; the item keeps what was stored
    void RestoreLook();                                      // the stored text into the info, then the bounds
    void SerializeText(StoredPart& ioPart);                  // the info's record, or the stored one
    void SerializeItem(StoredPart& ioPart);                  // "MenuItemInfo", "ItemBounds"; likewise
    IDVDMenuItemInfoRef mInfo;

private:
    Ulvo::WeakReference mParentMenu;
    UInt32 mMenuItemInfoID = 0; // these three: as stored, until the pass after a load has made an info
    ParamRect mBounds;
    ObjectPtr<DVDTextRecord> mTextRecord;
    bool mRetired = false;

public:
    void Retire() override;
    void Unretire() override;
    void AttachToMenu(const IDVDMenuRef& inParentMenu) override;
    void Initialize(const IDVDMenuItemInfoRef& inInfo, const IDVDMenuRef& inParentMenu) override;
    MenuItemType GetMenuItemType() const override;
    InterfaceRef<IDVDMenuItem> Clone() const override;
    ParamRect GetBounds() const override;
    void SetMenuItemInfo(const IDVDMenuItemInfoRef& inInfo) override;
    IDVDMenuItemInfoRef GetMenuItemInfo() const override;
    void CopyAttributesFrom(const InterfaceRef<IDVDMenuItem>& inItem, SInt32 inMode) override;
    void SetParentMenu(const IDVDMenuRef&) override;
    IDVDMenuRef GetParentMenu() const override;
};
}
