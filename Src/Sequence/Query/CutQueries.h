#pragma once
#include <Sequence/Query/ItemRun.h>
#include <Sequence/Query/LegalOffset.h>

namespace CV {

/// The rules of a cut that moves: one side gets shorter, the other longer as far as its media goes. A roll moves one
/// cut; a slide moves two, which limit it like one between what lies before the run and what lies after it.
void LimitCut(const CutSide& inOutgoing, const CutSide& inIncoming, LegalOffset& ioOffset);

/// Keeps a transition that moves by the offset within the media of its clips.
void LimitByTransition(const TransitionRoom& inRoom, LegalOffset& ioOffset);

}
