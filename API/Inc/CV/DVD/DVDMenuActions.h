#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/Sequence/ISequence.h>
#include <memory>

namespace CV {
struct DVDMenuChange;

/// An undoable change of a DVD menu or of one of its items. A host calls Commit from an action of its own.
///
/// The edit names its target by place: the menu's type, its index among the menus of that type, the item's index.
/// Do and undo look it up each time; what they don't find is reported and left alone. The history does not keep the
/// sequence alive. Unless said otherwise, the selection and the value for undo are read when the edit is made.
/// Edits of items send DVDLayoutTreeChangedMessage, and need the infos of the item and of its menu.
class DVDMenuEdit {
public:
    /// Adds one step, also when it changes nothing. An edit that was made without arguments adds none.
    void Commit(const ITransactionRef& inTransaction) const;

protected:
    DVDMenuEdit() = default;
    DVDMenuEdit(const ISequenceRef& inSequence, DVDMenuChange inChange);

private:
    ISequenceRef mSequence;
    std::shared_ptr<const DVDMenuChange> mChange;
};

/// Colours the selected characters of a text item or a button. Undo gives each of them its former colour; it selects
/// the item for that, and then what was selected before.
struct ChangeDVDMenuItemTextColorAction : DVDMenuEdit {
    ChangeDVDMenuItemTextColorAction() = default;
    ChangeDVDMenuItemTextColorAction(const ISequenceRef& inSequence, ParamColor inColor, DVDMenuType inMenuType,
                                     UInt32 inMenuIndex, UInt32 inItemIndex);
};

/// Sets the font as ChangeDVDMenuItemTextColorAction sets the colour.
struct ChangeDVDMenuItemTextFontAction : DVDMenuEdit {
    ChangeDVDMenuItemTextFontAction() = default;
    ChangeDVDMenuItemTextFontAction(const ISequenceRef& inSequence, const UTF16String& inFamilyName,
                                    const UTF16String& inStyleName, FontStyle inStyle, DVDMenuType inMenuType,
                                    UInt32 inMenuIndex, UInt32 inItemIndex);
};

/// Sets the size as ChangeDVDMenuItemTextColorAction sets the colour.
struct ChangeDVDMenuItemTextSizeAction : DVDMenuEdit {
    ChangeDVDMenuItemTextSizeAction() = default;
    ChangeDVDMenuItemTextSizeAction(const ISequenceRef& inSequence, double inSize, DVDMenuType inMenuType,
                                    UInt32 inMenuIndex, UInt32 inItemIndex);
};

/// Underlines the selected characters, or takes their line away. How each of them was before is read at the commit.
struct ChangeDVDMenuItemTextUnderlineAction : DVDMenuEdit {
    ChangeDVDMenuItemTextUnderlineAction() = default;
    ChangeDVDMenuItemTextUnderlineAction(const ISequenceRef& inSequence, bool inUnderline, DVDMenuType inMenuType,
                                         UInt32 inMenuIndex, UInt32 inItemIndex);
};

/// Justifies the whole text of a text item or a button. The item is selected while undo changes it.
struct ChangeDVDMenuItemTextJustificationAction : DVDMenuEdit {
    ChangeDVDMenuItemTextJustificationAction() = default;
    ChangeDVDMenuItemTextJustificationAction(const ISequenceRef& inSequence, TextJustification inJustification,
                                             DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex);
};

/// Replaces the text of a text item, or of a navigation button that has one. Undo sets inOldText.
struct DVDLayoutTextEditAction : DVDMenuEdit {
    DVDLayoutTextEditAction() = default;
    DVDLayoutTextEditAction(const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                            UInt32 inItemIndex, const UTF16String& inOldText, const UTF16String& inNewText);
};

/// Has the item's info distort it. Undo gives inInternalData to the info, while the item is selected.
struct DistortDVDMenuItemAction : DVDMenuEdit {
    DistortDVDMenuItemAction() = default;
    DistortDVDMenuItemAction(const ISequenceRef& inSequence, const DistortParams& inDistortParams,
                             const IInternalDataRef& inInternalData, DVDMenuType inMenuType, UInt32 inMenuIndex,
                             UInt32 inItemIndex);
};

/// Moves an item by the offsets, and undo by the same way back. Each leaves the item selected.
struct DVDMenuItemMoveAction : DVDMenuEdit {
    DVDMenuItemMoveAction() = default;
    DVDMenuItemMoveAction(const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                          UInt32 inItemIndex, SInt32 inHorizontal, SInt32 inVertical);
};

/// Calls IDVDMenu::SetBackgroundUseStillFrame.
struct UseStillFrameAsDVDBackgroundAction : DVDMenuEdit {
    UseStillFrameAsDVDBackgroundAction() = default;
    UseStillFrameAsDVDBackgroundAction(bool inUseStillFrame, const ISequenceRef& inSequence, UInt32 inMenuIndex,
                                       DVDMenuType inMenuType);
};

/// Calls IDVDMenu::SetMotionButtonDuration.
struct ChangeDVDMotionButtonDurationAction : DVDMenuEdit {
    ChangeDVDMotionButtonDurationAction() = default;
    ChangeDVDMotionButtonDurationAction(const TickTime& inDuration, const ISequenceRef& inSequence, UInt32 inMenuIndex,
                                        DVDMenuType inMenuType);
};

/// Switches the cross dissolve of the background's video or audio. Undo sets inOld.
struct SetCrossDissolveInDVDBackgroundAction : DVDMenuEdit {
    SetCrossDissolveInDVDBackgroundAction() = default;
    SetCrossDissolveInDVDBackgroundAction(const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                                          bool inOld, bool inNew, const Guid& inMediaType);
};

/// Replaces the video or the audio clip of the background; an empty clip removes it. Undo also takes back what the
/// menu's info has changed along with the clip.
struct ChangeDVDBackgroundAction : DVDMenuEdit {
    ChangeDVDBackgroundAction() = default;
    ChangeDVDBackgroundAction(const IMasterClipRef& inClip, const ISequenceRef& inSequence, UInt32 inMenuIndex,
                              DVDMenuType inMenuType, const Guid& inMediaType);
};

/// Sets the in point and the duration of the background's video or audio.
struct ChangeDVDBackgroundDurationAction : DVDMenuEdit {
    ChangeDVDBackgroundDurationAction() = default;
    ChangeDVDBackgroundDurationAction(const TickTime& inInPoint, const TickTime& inDuration,
                                      const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                                      const Guid& inMediaType);
};
}
