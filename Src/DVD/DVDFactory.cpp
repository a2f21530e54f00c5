/*
 * Creates the DVD objects from their class IDs through the class factory and returns them as
 * interfaces, so that callers need not know the implementing classes.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <UlvoFoundation/ClassFactory.h>

namespace CV::DVDFactory {

// The class registered under inClassID has to implement I, since the new instance is converted to
// that interface.
template <class I> static InterfaceRef<I> Create(const Guid& inClassID)
{
    return InterfaceRef<I>(Ulvo::CreateClassInstanceRef(inClassID));
}

IDVDLayoutTreeRef CreateDVDLayoutTree() { return Create<IDVDLayoutTree>(kDVDLayoutTreeClassID); }
IDVDMenuRef CreateDVDMenu() { return Create<IDVDMenu>(kDVDMenuClassID); }
IDVDChapterPointsRef CreateDVDChapterPoints() { return Create<IDVDChapterPoints>(kDVDChapterPointsClassID); }
IDVDChapterPointRef CreateDVDChapterPoint() { return Create<IDVDChapterPoint>(kDVDChapterPointClassID); }
IDVDTextItemRef CreateDVDTextItem() { return Create<IDVDTextItem>(kDVDTextItemClassID); }
IDVDImageItemRef CreateDVDImageItem() { return Create<IDVDImageItem>(kDVDImageItemClassID); }
IDVDButtonRef CreateDVDButton() { return Create<IDVDButton>(kDVDButtonClassID); }

}
