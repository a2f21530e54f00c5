/*
 * Stores a picture item through its base class and, once the document is loaded, creates its info
 * and puts its bounds back.
 */
#include <CV/Core/ClassIDs.h>
#include <Core/CreatableClass.h>
#include <DVD/DVDMenuItem.h>

namespace CV {

/// A picture on a DVD menu.
class DVDImageItem : public DVDMenuItem, public IDVDImageItem, public ISerializeable {
    ULVO_DERIVED_OBJECT(DVDImageItem, DVDMenuItem, IDVDImageItem, ISerializeable, DVDImageItem)
public:
    static constexpr Guid kInterfaceID{"A68F5393-41A7-4BE6-838C-439E9C1B166D"};
    static constexpr StoredClass kStored{"DVDImageItem", kDVDImageItemClassID, 1};

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        // A part of another version is left alone.
        if (ioPart.GetVersion() == kStored.mVersion) SerializeItem(ioPart);
    }

private:
    DVDMenuItemRef Duplicate() const override { return MakeObject<DVDImageItem>(*this); }
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext&) override
    {
        // The bounds are restored only after an info has been created; without one the item stays
        // as it was read.
        if (CreateInfo(inLoadSupport, kMenuItemType_Image)) RestoreBounds();
    }
};

CV_CREATABLE_CLASS(DVDImageItem)

}
