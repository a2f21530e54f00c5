#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <memory>

namespace CV {
struct DVDMenuChange;
class DVDMenuEdit { // one undoable change of a menu or an item, which is named by its place
public:
    void Commit(const ITransactionRef& inTransaction) const; // a host calls it from an action of its own
protected:
    DVDMenuEdit() = default; // does nothing
    DVDMenuEdit(const ISequenceRef& inSequence, DVDMenuChange inChange);

private:
    ISequenceRef mSequence;
    std::shared_ptr<const DVDMenuChange> mChange;
};
#define CV_DVD_MENU_EDIT(Name, ...)                                                                                    \
    struct Name : DVDMenuEdit {                                                                                        \
        Name() = default;                                                                                              \
        Name(__VA_ARGS__);                                                                                             \
    };
CV_DVD_MENU_EDIT(ChangeDVDMenuItemTextColorAction, const ISequenceRef& inSequence, ParamColor inColor,
                 DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex)
CV_DVD_MENU_EDIT(ChangeDVDMenuItemTextFontAction, const ISequenceRef& inSequence, const UTF16String& inFamilyName,
                 const UTF16String& inStyleName, FontStyle inStyle, DVDMenuType inMenuType, UInt32 inMenuIndex,
                 UInt32 inItemIndex)
CV_DVD_MENU_EDIT(ChangeDVDMenuItemTextSizeAction, const ISequenceRef& inSequence, double inSize, DVDMenuType inMenuType,
                 UInt32 inMenuIndex, UInt32 inItemIndex)
CV_DVD_MENU_EDIT(ChangeDVDMenuItemTextUnderlineAction, const ISequenceRef& inSequence, bool inUnderline,
                 DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex)
CV_DVD_MENU_EDIT(ChangeDVDMenuItemTextJustificationAction, const ISequenceRef& inSequence,
                 TextJustification inJustification, DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex)
CV_DVD_MENU_EDIT(DVDLayoutTextEditAction, const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                 UInt32 inItemIndex, const UTF16String& inOldText, const UTF16String& inNewText)
CV_DVD_MENU_EDIT(DistortDVDMenuItemAction, const ISequenceRef& inSequence, const DistortParams& inDistortParams,
                 const IInternalDataRef& inInternalData, DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex)
CV_DVD_MENU_EDIT(DVDMenuItemMoveAction, const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                 UInt32 inItemIndex, SInt32 inHorizontal, SInt32 inVertical)
CV_DVD_MENU_EDIT(UseStillFrameAsDVDBackgroundAction, bool inUseStillFrame, const ISequenceRef& inSequence,
                 UInt32 inMenuIndex, DVDMenuType inMenuType)
CV_DVD_MENU_EDIT(ChangeDVDMotionButtonDurationAction, const TickTime& inDuration, const ISequenceRef& inSequence,
                 UInt32 inMenuIndex, DVDMenuType inMenuType)
CV_DVD_MENU_EDIT(SetCrossDissolveInDVDBackgroundAction, const ISequenceRef& inSequence, UInt32 inMenuIndex,
                 DVDMenuType inMenuType, bool inOld, bool inNew, const Guid& inMediaType)
CV_DVD_MENU_EDIT(ChangeDVDBackgroundAction, const IMasterClipRef& inClip, const ISequenceRef& inSequence,
                 UInt32 inMenuIndex, DVDMenuType inMenuType, const Guid& inMediaType)
CV_DVD_MENU_EDIT(ChangeDVDBackgroundDurationAction, const TickTime& inInPoint, const TickTime& inDuration,
                 const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType, const Guid& inMediaType)
#undef CV_DVD_MENU_EDIT
}
