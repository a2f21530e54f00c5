/*
 * Turns keyframe edits into actions and leaves it to the caller to run them. A segment move goes
 * straight to the parameter's editor interface. A move of selected keyframes becomes a compound of
 * paired actions, one for the parameter and one for the selection, which the slip and tail trim of
 * the clip may follow.
 */
#include <CV/Component/IComponentParam.h>
#include <Core/CompoundAction.h>
#include <Sequence/Sequence.h>
#include <algorithm>

namespace CV {

static IComponentParamEditorRef GetEditor(const IComponentParamRef& inParam)
{
    const IComponentParamEditorRef compParamEditor(inParam);
    QELCORE_ASSERT(compParamEditor != NULL, "The parameter cannot be edited.");
    return compParamEditor;
}

IActionRef SequenceEditor::CreateMoveKeyframeSegmentAction(const ITrackItemRef&, const IComponentParamRef& inParam,
                                                           const TickTime& inTime, double inValue)
{
    QELCORE_REQUIRE(inParam != NULL);
    return GetEditor(inParam)->CreateMoveSegmentAction(inTime, inValue);
}

static IActionRef MoveKeyframes(const IKeyframeSelectionRef& inKeyframeSelection, const TickTime& inOffset)
{
    std::vector<KeyframeSelectionItem> keyframes;
    // The reversal below counts on ascending times. With keyframes at 10 and 20 and an offset of
    // 10, 20 goes to 30 before 10 goes to 20; with an offset of -10 the listed order already
    // works.
    inKeyframeSelection->GetItems(keyframes);
    // The leading keyframe goes first, so that none lands on one that is still to move.
    if (inOffset >= kTime_Zero) std::ranges::reverse(keyframes);

    const IComponentParamRef param = inKeyframeSelection->GetComponentParam();
    const InterfaceRef<CompoundAction> action = CompoundAction::Create();
    for (const KeyframeSelectionItem& selected : keyframes) {
        if (!param->KeyframeExists(selected.mTime)) continue; // an undo has taken it away
        const ZB::KeyframePtr keyframe = param->GetKeyframe(selected.mTime);
        const TickTime newTime = selected.mTime + inOffset;
        action->AddAction(GetEditor(param)->CreateMoveKeyframeAction(*keyframe, newTime, /*inValueDelta=*/0.0));
        // The selection finds its keyframes by time, so its entry has to move along. Left at the
        // old time, it would be skipped by the existence check on the next move.
        action->AddAction(inKeyframeSelection->CreateSetItemTimeAction(selected.mTime, newTime));
    }
    return action;
}

IActionRef SequenceEditor::CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem,
                                                     const IKeyframeSelectionRef& inKeyframeSelection,
                                                     const TickTime& inOffset, const TickTime& inSlipOffset,
                                                     const TickTime& inTailOffset,
                                                     const std::vector<KeyframeSelectionItem>&, bool inKeyframesOnly)
{
    QELCORE_REQUIRE(inTrackItem != NULL);
    QELCORE_REQUIRE(inKeyframeSelection != NULL);
    const IActionRef moves = MoveKeyframes(inKeyframeSelection, inOffset);
    if (inKeyframesOnly) return CompoundAction::Create({moves});
    return CompoundAction::Create({moves, CreateSlipAndTrimTailAction(inTrackItem, inSlipOffset, inTailOffset)});
}

}
