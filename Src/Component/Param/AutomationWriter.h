#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <Component/Param/AutomationRecorder.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <functional>
#include <vector>

namespace CV {

/// One recorded pass as an edit: its keyframes take the place of those in a span. T is float or bool.
template <class T> struct WriteAutomationAction {
    IComponentParamPrivateRef mParam;
    TickTime mStart, mEnd;
    ZB::KeyframeVector<ZB::Keyframe<T>> mKeyframes;

    /// Makes the edit directly.
    void Apply() const;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Turns a recording into keyframes: one at each change of the control, thinned as the preferences say, and around
/// them those that keep the automation outside the pass as it was.
template <class T> struct AutomationWriter {
    using K = ZB::Keyframe<T>;

    IComponentParamPrivateRef mParam;

    /// The value that the automation had at a time, as it played while the control was recorded.
    std::function<T(const TickTime&)> mGetPlayedValue;

    TickTime mSpanStart, mSpanEnd; // what was recorded outside is dropped
    TickTime mEarliestTime;        // the position of the start value
    bool mWritesLeadIn = true;
    bool mWritesLeadOut = true;
    bool mRemovesFromSpanStart = false; // holds for one pass, which clears it
    bool mEndsFlushedRecording = false;

    /// An edit for each pass that lies in the span.
    std::vector<WriteAutomationAction<T>> Write(const AutomationRecording& inRecording);

private:
    WriteAutomationAction<T> WritePass(const AutomationRecording& inRecording, const AutomationRecording::Pass& inPass,
                                       const TickTime& inLeadOutValueTime);
};

}
