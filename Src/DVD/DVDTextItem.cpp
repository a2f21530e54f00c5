/*
 * Defines the menu item that shows a plain text. It adds the text interface and the document
 * format to DVDMenuItem, whose helpers do the work. Reading stores number, bounds and text; the
 * load pass then makes the info and gives it the text, its looks and the bounds.
 */
#include <CV/Core/ClassIDs.h>
#include <Core/CreatableClass.h>
#include <DVD/DVDMenuItem.h>

namespace CV {

/// A text on a DVD menu.
class DVDTextItem : public DVDMenuItem, public IDVDTextItem, public ISerializeable {
    ULVO_DERIVED_OBJECT(DVDTextItem, DVDMenuItem, IDVDTextItem, ISerializeable, DVDTextItem)
public:
    static constexpr Guid kInterfaceID{"1F78721D-CB46-42BF-9008-A8C434694DC0"};
    static constexpr StoredClass kStored{"DVDTextItem", kDVDTextItemClassID, 1};

    MenuItemType GetMenuItemType() const override { return kMenuItemType_Text; }
    UTF16String GetDefaultText() const override { return GetDefaultItemText(); }
    UTF16String GetText() const override { return GetItemText(); }
    IDVDTextInfoRef GetTextInfo() const override { return IDVDTextItemInfoRef(mDVDMenuItemInfoRef); }
    bool HasText() const override { return true; }

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        // Only this exact version is read. With any other, the item keeps the fields it had.
        if (ioPart.GetVersion() != kStored.mVersion) return;
        SerializeItem(ioPart);
        SerializeText(ioPart);
    }

private:
    // Without this override Clone would make a plain DVDMenuItem, which is an image and is not
    // kept in documents.
    DVDMenuItemRef Duplicate() const override { return MakeObject<DVDTextItem>(*this); }
    // RestoreText uses GetTextInfo() unchecked, so an info without the text interface has to be
    // refused here.
    bool CanUse(const IDVDMenuItemInfoRef& inInfo) const override { return bool(IDVDTextItemInfoRef(inInfo)); }
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext&) override
    {
        // On failure the stored text and bounds stay in use.
        if (!CreateInfo(inLoadSupport, kMenuItemType_Text)) return;
        RestoreText(SetsJustification::kAlways);
        RestoreBounds();
    }
};

CV_CREATABLE_CLASS(DVDTextItem)

}
