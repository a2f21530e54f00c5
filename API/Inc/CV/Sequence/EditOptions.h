/*
 * Turns two structs of named options into the long positional argument lists of the sequence
 * editor, so that callers needn't count flags. Each function unpacks its struct into one virtual
 * call, returns that call's answer unchanged and keeps no state. A query comes first; the action
 * is then built from the same selection and options, and takes effect only when it is executed.
 */
#pragma once
#include <CV/Sequence/ISequenceEditor.h>

/// The edits of ISequenceEditor that take many flags, called with names for these:
/// CreateMoveItemsAction(editor, items, offset, {.mInsert = true, .mRippleDelete = true}). Give the query and its edit the
/// same options; each reads what concerns it. ISequenceEditor tells what they do.
namespace CV {

// Callers that name fields must follow the order declared here, as designated initializers demand,
// so swapping two fields breaks calls that name both. The defaults equal those of the editor's own
// arguments: {} asks for a plain overwrite.
struct PlaceOptions {
    SInt32 mVideoVerticalOffset = 0;
    SInt32 mAudioVerticalOffset = 0;
    bool mInsert = false;
    bool mInsertFromFirstOverlap = false;
    bool mRippleDelete = false; // of a move
    bool mLockUnselectedTracks = false;
    TrackFlagList mTracks = {}; // of an addition
    Guid mAlignToMediaType = kMediaType_Video;
    bool mCheckCircularDependencies = true; // of a query
};

inline SequenceResult QueryAddItems(const ISequenceEditorRef& inEditor, const ITrackItemSelectionRef& inSelection,
                                    const TickTime& inOffset, const PlaceOptions& inHow = {},
                                    ITrackItemGroupRef* outFeedbackGroup = nullptr)
{
    // The 0 and the nullptr fill two arguments that the editor doesn't use, to reach
    // outFeedbackGroup behind them. mTracks, mInsertFromFirstOverlap and mLockUnselectedTracks are
    // not passed, so the answer doesn't depend on them.
    return inEditor->QueryAddItems(inSelection, inOffset, inHow.mVideoVerticalOffset, inHow.mAudioVerticalOffset,
                                   inHow.mInsert, 0, inHow.mAlignToMediaType, inHow.mCheckCircularDependencies, nullptr,
                                   outFeedbackGroup);
}

inline IActionRef CreateAddItemsAction(const ISequenceEditorRef& inEditor, const ITrackItemSelectionRef& inSelection,
                                       const TickTime& inOffset, const PlaceOptions& inHow = {})
{
    // mTracks in fifth place picks the overload with a track list; left empty, it acts like the
    // shorter overload.
    return inEditor->CreateAddItemsAction(inSelection, inOffset, inHow.mVideoVerticalOffset, inHow.mAudioVerticalOffset,
                                          inHow.mTracks, inHow.mInsert, inHow.mInsertFromFirstOverlap,
                                          inHow.mLockUnselectedTracks, inHow.mAlignToMediaType);
}

inline SequenceResult QueryMoveItems(const ISequenceEditorRef& inEditor, const ITrackItemSelectionRef& inSelection,
                                     const TickTime& inOffset, const PlaceOptions& inHow = {},
                                     ITrackItemGroupRef* outFeedbackGroup = nullptr)
{
    return inEditor->QueryMoveItems(inSelection, inOffset, inHow.mVideoVerticalOffset, inHow.mAudioVerticalOffset,
                                    inHow.mInsert, 0, inHow.mAlignToMediaType, inHow.mCheckCircularDependencies,
                                    nullptr, outFeedbackGroup);
}

inline IActionRef CreateMoveItemsAction(const ISequenceEditorRef& inEditor, const ITrackItemSelectionRef& inSelection,
                                        const TickTime& inOffset, const PlaceOptions& inHow = {})
{
    // The four flags in a row are all bools, so a swapped pair would still compile. mTracks stays
    // behind, as a move takes no track list.
    return inEditor->CreateMoveItemsAction(inSelection, inOffset, inHow.mVideoVerticalOffset,
                                           inHow.mAudioVerticalOffset, inHow.mInsert, inHow.mInsertFromFirstOverlap,
                                           inHow.mRippleDelete, inHow.mLockUnselectedTracks, inHow.mAlignToMediaType);
}

struct TrimOptions {
    bool mRipple = false;
    bool mFillGaps = false;
    bool mCarryNextItem = false;
    bool mNoTailRipple = false;
    bool mRateStretch = false;
    bool mLimitByTransitions = true; // of a query
    bool mIgnoreHandles = false;     // of a query
    Guid mAlignToMediaType = kMediaType_Video;
};

// The answer is an offset to hand on to CreateTrimItemsAction, which doesn't limit what it is
// given. If the tail of a four-frame clip is dragged by -6 frames, -3 comes back, since one frame
// must stay.
inline TickTime QueryTrimItems(const ISequenceEditorRef& inEditor, const ITrackItemSelectionRef& inSelection,
                               SequenceTrimType inSideToTrim, const TickTime& inOffset, const TrimOptions& inHow = {},
                               ITrackItemGroupRef* outFeedbackGroup = nullptr)
{
    return inEditor->QueryTrimItems(inSelection, inSideToTrim, inOffset, inHow.mRipple, inHow.mFillGaps,
                                    inHow.mCarryNextItem, inHow.mLimitByTransitions, inHow.mRateStretch,
                                    inHow.mIgnoreHandles, inHow.mAlignToMediaType, outFeedbackGroup);
}

inline IActionRef CreateTrimItemsAction(const ISequenceEditorRef& inEditor, const ITrackItemSelectionRef& inSelection,
                                        SequenceTrimType inSideToTrim, const TickTime& inOffset,
                                        const TrimOptions& inHow = {})
{
    // The fourth flag is mNoTailRipple here but mLimitByTransitions in the query, so the two
    // argument lists can't be copied from each other.
    return inEditor->CreateTrimItemsAction(inSelection, inSideToTrim, inOffset, inHow.mRipple, inHow.mFillGaps,
                                           inHow.mCarryNextItem, inHow.mNoTailRipple, inHow.mRateStretch,
                                           inHow.mAlignToMediaType);
}

}
