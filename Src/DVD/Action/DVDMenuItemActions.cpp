/*
 * Builds the undoable edits of items in a DVD menu: the look of their text, the text itself,
 * distortion and position. Edits of looks use a place that also demands a text info, and they
 * cover the characters selected when the action is constructed. Their undo is a list of runs,
 * because those characters may have had different looks. The other edits ask only for the item and
 * rely on a former state from the caller or, for a move, on the opposite offset.
 */
#include "DVDMenuChange.h"
#include <DVD/TextAttributes.h>
#include <algorithm>

namespace CV {
namespace {

using Call = DVDMenuChange::Call;

// Throws for an item without an info.
IDVDTextInfo& GetTextInfo(const DVDMenuTarget& inTarget) { return *inTarget.mTextInfo.operator->(); }

template <class T> Call SetRuns(const TextAttribute<T>& inAttribute, std::vector<TextRun<T>> inRuns)
{
    // The attribute is captured by reference, so it has to outlive every step that uses it; the
    // callers pass constants such as kTextUnderline. The runs are moved into the call and belong
    // to it.
    return [&inAttribute, runs = std::move(inRuns)](const DVDMenuTarget& inTarget) {
        SetTextRuns(GetTextInfo(inTarget), inAttribute, runs);
    };
}

// How the characters of a run look now. Those that the info's record leaves out get the look of the selection.
template <class T>
std::vector<TextRun<T>> GetLooks(const IDVDTextInfo& inInfo, const TextAttribute<T>& inAttribute,
                                 const TextRun<T>& inRange)
{
    const T selectionLook = inAttribute.mGet(inInfo);
    std::vector<TextRun<T>> looks;
    // Counts from the start of the range, not of the text, how many characters the looks gathered
    // so far account for.
    SInt32 covered = 0;
    if (const ObjectPtr<DVDTextRecord> record = inInfo.GetTextRecord()) {
        for (const TextRun<T>& run : GetTextRuns((*record).*inAttribute.mEntries, inRange.mStart, inRange.mLength)) {
            const SInt32 gapStart = inRange.mStart + covered;
            // Fills the hole before a recorded run, which relies on the runs coming in ascending
            // order. For a range of 10 characters from 10 and one recorded run of 4 from 12, this
            // adds 2 characters from 10 with the selection's look; after the run, covered is 12 +
            // 4 - 10 = 6.
            if (run.mStart > gapStart) looks.push_back({gapStart, run.mStart - gapStart, selectionLook});
            looks.push_back(run);
            covered = run.mStart + run.mLength - inRange.mStart;
        }
    }
    // Adds the rest of the range: in the example above, 4 characters from 16. An empty range
    // without recorded runs still yields one run of length 0, so the result is not empty in any
    // case.
    if (looks.empty() || covered < inRange.mLength)
        looks.push_back({inRange.mStart + covered, inRange.mLength - covered, selectionLook});
    return looks;
}

template <class T> TextRun<T> GetSelectedRun(const DVDMenuTarget& inTarget, const T& inNewLook)
{
    TextRun<T> run{0, 0, inNewLook};
    // Fills in start and length from the info's present selection; the look is the caller's.
    GetTextInfo(inTarget).GetSelectedRun(run.mStart, run.mLength);
    return run;
}

template <class T>
DVDMenuChange ChangeLook(const ISequenceRef& inSequence, const DVDMenuPlace& inPlace,
                         const TextAttribute<T>& inAttribute, const T& inLook)
{
    const std::optional<DVDMenuTarget> target = inPlace.Find(inSequence);
    // Without a target both calls stay empty, and the edit changes nothing.
    if (!target) return {.mPlace = inPlace};
    // The range is read once and kept in both calls, so a redo names the same characters even if
    // something else is selected by then. Do writes a single run over the range, undo as many as
    // GetLooks found. An item without an info throws here, out of the action's constructor.
    const TextRun<T> run = GetSelectedRun(*target, inLook);
    return {.mPlace = inPlace,
            .mDo = SetRuns(inAttribute, {run}),
            .mUndo = SetRuns(inAttribute, GetLooks(GetTextInfo(*target), inAttribute, run)),
            .mSelectsOnUndo = true};
}

DVDMenuChange ChangeUnderline(const ISequenceRef& inSequence, const DVDMenuPlace& inPlace, bool inUnderline)
{
    const std::optional<DVDMenuTarget> target = inPlace.Find(inSequence);
    if (!target) return {.mPlace = inPlace};
    // Only the range is fixed now. The former underlines are read at the commit, and whether there
    // is anything to do is decided there.
    const TextRun<bool> run = GetSelectedRun(*target, inUnderline);
    const auto readFormerLooks = [run](const DVDMenuTarget& inTarget, DVDMenuChange& ioChange) {
        const std::vector<TextRun<bool>> looks = GetLooks(GetTextInfo(inTarget), kTextUnderline, run);
        // If the whole range already looks as wanted, both calls stay empty. If 2 of 5 characters
        // lack the underline, do underlines all 5 and undo gives each part its own state back.
        // GetLooks returns at least one run, so an empty list cannot pass as a match.
        if (std::ranges::all_of(looks, [&](const TextRun<bool>& inLook) { return inLook.mValue == run.mValue; }))
            return;
        ioChange.mDo = SetRuns(kTextUnderline, {run});
        ioChange.mUndo = SetRuns(kTextUnderline, looks);
    };
    return {.mPlace = inPlace, .mAtCommit = readFormerLooks};
}

Call Justify(TextJustification inJustification)
{
    return [=](const DVDMenuTarget& inTarget) { GetTextInfo(inTarget).SetJustification(inJustification); };
}

DVDMenuChange ChangeJustification(const ISequenceRef& inSequence, const DVDMenuPlace& inPlace,
                                  TextJustification inJustification)
{
    const std::optional<DVDMenuTarget> target = inPlace.Find(inSequence);
    // Justification has one value per info, so one former value is enough and no runs are needed.
    const TextJustification former = target ? GetTextInfo(*target).GetJustification() : TextJustification();
    return {.mPlace = inPlace, .mDo = Justify(inJustification), .mUndo = Justify(former), .mSelectsOnUndo = true};
}

Call SetText(const UTF16String& inText)
{
    return [inText](const DVDMenuTarget& inTarget) {
        // The place of a text edit asks only for an item, so the target carries no text info and
        // the fitting interface is chosen here by type. Items of other types are left alone.
        const MenuItemType type = inTarget.mItem->GetMenuItemType();
        const IDVDMenuItemInfoRef info = inTarget.mItem->GetMenuItemInfo();
        if (type == kMenuItemType_Text) {
            IDVDTextItemInfoRef(info)->SetText(inText);
        } else if (IsNavigationButton(type)) {
            const IDVDButtonInfoRef buttonInfo(info);
            // A button may be without text; it is not given one here.
            if (buttonInfo->HasText()) buttonInfo->SetText(inText);
        }
    };
}

DVDMenuChange Distort(const DVDMenuPlace& inPlace, const DistortParams& inParams, const IInternalDataRef& inFormerState)
{
    // Undo does not reverse the parameters but puts back the internal data from the caller, which
    // therefore has to date from before the distortion.
    return {
        .mPlace = inPlace,
        .mDo = [=](const DVDMenuTarget& inTarget) { inTarget.mItem->GetMenuItemInfo()->SetDistortParams(inParams); },
        .mUndo =
            [=](const DVDMenuTarget& inTarget) { inTarget.mItem->GetMenuItemInfo()->SetInternalData(inFormerState); },
        .mSelectsOnUndo = true};
}

// In 64 bits, so that the opposite of every offset exists.
Call MoveBy(SInt64 inHorizontal, SInt64 inVertical)
{
    return [=](const DVDMenuTarget& inTarget) {
        const IDVDMenuInfoRef menuInfo = inTarget.mMenu->GetMenuInfo();
        // The move acts on the menu's selection, not on a given item, so the item has to be
        // selected first, and the move has to stand between begin and end. The item stays selected
        // afterwards.
        menuInfo->SelectItem(inTarget.mItem);
        menuInfo->BeginMoveSelection();
        menuInfo->MoveSelection(static_cast<SInt32>(inHorizontal), static_cast<SInt32>(inVertical));
        menuInfo->EndMoveSelection();
    };
}

DVDMenuPlace TextAt(DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex)
{
    // With kText, Find accepts only an item that is a text or a button, and looks for the info
    // that GetTextInfo needs.
    return {DVDMenuPlace::kText, inMenuType, inMenuIndex, inItemIndex};
}

DVDMenuPlace ItemAt(DVDMenuType inMenuType, UInt32 inMenuIndex, UInt32 inItemIndex)
{
    // With kItem the target has no text info, so calls for such a place must not use GetTextInfo.
    return {DVDMenuPlace::kItem, inMenuType, inMenuIndex, inItemIndex};
}

}

ChangeDVDMenuItemTextColorAction::ChangeDVDMenuItemTextColorAction(const ISequenceRef& inSequence, ParamColor inColor,
                                                                   DVDMenuType inMenuType, UInt32 inMenuIndex,
                                                                   UInt32 inItemIndex)
    : DVDMenuEdit(inSequence, ChangeLook(inSequence, TextAt(inMenuType, inMenuIndex, inItemIndex), kTextColor, inColor))
{
}

// Family, style name and style form one look, so undo restores all three together for each run.
ChangeDVDMenuItemTextFontAction::ChangeDVDMenuItemTextFontAction(const ISequenceRef& inSequence,
                                                                 const UTF16String& inFamilyName,
                                                                 const UTF16String& inStyleName, FontStyle inStyle,
                                                                 DVDMenuType inMenuType, UInt32 inMenuIndex,
                                                                 UInt32 inItemIndex)
    : DVDMenuEdit(inSequence, ChangeLook(inSequence, TextAt(inMenuType, inMenuIndex, inItemIndex), kTextFont,
                                         {inFamilyName, inStyleName, inStyle}))
{
}

ChangeDVDMenuItemTextSizeAction::ChangeDVDMenuItemTextSizeAction(const ISequenceRef& inSequence, double inSize,
                                                                 DVDMenuType inMenuType, UInt32 inMenuIndex,
                                                                 UInt32 inItemIndex)
    : DVDMenuEdit(inSequence, ChangeLook(inSequence, TextAt(inMenuType, inMenuIndex, inItemIndex), kTextSize, inSize))
{
}

ChangeDVDMenuItemTextUnderlineAction::ChangeDVDMenuItemTextUnderlineAction(const ISequenceRef& inSequence,
                                                                           bool inUnderline, DVDMenuType inMenuType,
                                                                           UInt32 inMenuIndex, UInt32 inItemIndex)
    : DVDMenuEdit(inSequence, ChangeUnderline(inSequence, TextAt(inMenuType, inMenuIndex, inItemIndex), inUnderline))
{
}

ChangeDVDMenuItemTextJustificationAction::ChangeDVDMenuItemTextJustificationAction(const ISequenceRef& inSequence,
                                                                                   TextJustification inJustification,
                                                                                   DVDMenuType inMenuType,
                                                                                   UInt32 inMenuIndex,
                                                                                   UInt32 inItemIndex)
    : DVDMenuEdit(inSequence,
                  ChangeJustification(inSequence, TextAt(inMenuType, inMenuIndex, inItemIndex), inJustification))
{
}

// Both texts come from the caller; the item's present text is not read, so undo sets inOldText
// whatever was there before.
DVDLayoutTextEditAction::DVDLayoutTextEditAction(const ISequenceRef& inSequence, UInt32 inMenuIndex,
                                                 DVDMenuType inMenuType, UInt32 inItemIndex,
                                                 const UTF16String& inOldText, const UTF16String& inNewText)
    : DVDMenuEdit(inSequence, {.mPlace = ItemAt(inMenuType, inMenuIndex, inItemIndex),
                               .mDo = SetText(inNewText),
                               .mUndo = SetText(inOldText)})
{
}

DistortDVDMenuItemAction::DistortDVDMenuItemAction(const ISequenceRef& inSequence, const DistortParams& inDistortParams,
                                                   const IInternalDataRef& inInternalData, DVDMenuType inMenuType,
                                                   UInt32 inMenuIndex, UInt32 inItemIndex)
    : DVDMenuEdit(inSequence, Distort(ItemAt(inMenuType, inMenuIndex, inItemIndex), inDistortParams, inInternalData))
{
}

// The move is relative: 5 across and -3 down is undone by -5 and 3. That leads back to the former
// position only from where do left the item.
DVDMenuItemMoveAction::DVDMenuItemMoveAction(const ISequenceRef& inSequence, UInt32 inMenuIndex, DVDMenuType inMenuType,
                                             UInt32 inItemIndex, SInt32 inHorizontal, SInt32 inVertical)
    : DVDMenuEdit(inSequence, {.mPlace = ItemAt(inMenuType, inMenuIndex, inItemIndex),
                               .mDo = MoveBy(inHorizontal, inVertical),
                               .mUndo = MoveBy(-SInt64(inHorizontal), -SInt64(inVertical))})
{
}

}
