#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <Component/Param/AutomationRecorder.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <vector>

namespace CV {

/// A recorded pass as keyframes, which take the place of those in a span. T is float or bool.
template <class T> struct WrittenPass {
    TickTime mStart, mEnd;
    ZB::KeyframeVector<ZB::Keyframe<T>> mKeyframes;

    void Apply(const IComponentParamPrivateRef& inParam) const;
};

/// All passes of a recording, in their order, as one edit.
template <class T> struct WriteAutomationAction {
    IComponentParamPrivateRef mParam;
    std::vector<WrittenPass<T>> mPasses;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Which keyframes a pass gets around it, as IAudioComponentParamEditor says.
struct AutomationWriteOptions {
    bool mWritesLeadIn = true;
    bool mWritesLeadOut = true;
    bool mRemovesFromSpanStart = false; // holds for one pass, which clears it
};

/// Turns a recorded pass into keyframes: one at each change of the control, thinned as the preferences say, and around
/// them those that keep the automation outside the pass as it is. So each pass must be applied before the next one is
/// written.
template <class T> struct AutomationWriter {
    IComponentParamRef mParam;
    TickTime mBlockDuration;
    TickTime mSpanStart;
    TickTime mEarliestTime; // the position of the start value
    AutomationWriteOptions mOptions;

    WrittenPass<T> Write(const AutomationPass& inPass);
};

}
