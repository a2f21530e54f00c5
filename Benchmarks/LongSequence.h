#pragma once
#include <CV/Clip/IMasterClip.h>
#include <CV/Sequence/EditOptions.h>
#include <CV/Sequence/ISequence.h>
#include <Project/TestProject.h>
#include <vector>

/// A project with a sequence of linked pairs of picture and sound, end to end, built by one overwrite for each as a
/// host would. They are cut in turn from inTakeCount takes, with media to spare at both ends. The history is empty.
class LongSequence {
public:
    /// Short enough that 100,000 pairs stay within the 24 hours that a sequence may last.
    static constexpr CV::TickTime kPairDuration{0.8};
    enum class Placing { kOverwrite, kInsert };

    explicit LongSequence(CV::SInt64 inPairCount, CV::SInt64 inTakeCount = 100);

    /// Runs the edit in the project's history, and throws if that fails.
    void Execute(const CV::IActionRef& inAction) const;
    /// A new pair at time zero, on no track.
    CV::ITrackItemSelectionRef MakePair(CV::SInt64 inNumber) const;
    CV::IActionRef CreateAddAction(const CV::ITrackItemSelectionRef& inItems, const CV::TickTime& inTime,
                                   Placing inPlacing) const;
    CV::ITrackItemRef GetVideoClip(CV::SInt64 inPair) const;
    /// Adds the pair to the current selection, and returns that.
    CV::ITrackItemSelectionRef Select(CV::SInt64 inPair) const;

    const CV::IProjectRef mProject = MakeProject();
    const CV::IExecutorRef mExecutor{mProject};
    const CV::ISequenceRef mSequence;
    const CV::ISequenceEditorRef mEditor{mSequence};

private:
    std::vector<CV::IMasterClipRef> mTakes;
};
