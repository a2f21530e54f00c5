/*
 * Carries progress and cancellation between the reader and the host. Task opens a range of steps
 * and closes it when it goes out of scope; ProgressAdapter passes this on to the host's progress,
 * or reports nothing when there is none.
 */
#pragma once
#include <CV/Core/IProgress.h>
#include <CV/Core/Types.h>

namespace CV::ProjectLoader {

class Progress { // what the reader reports to
public:
    virtual ~Progress() = default;
    virtual bool IsCanceled() = 0;
    virtual SInt32 BeginTask(SInt32 inWeight, SInt32 inSteps) = 0;
    virtual SInt32 BeginTask(SInt32 inSteps) = 0;
    virtual void Step(SInt32 inTask, SInt32 inSteps) = 0;
    virtual void EndTask(SInt32 inTask) = 0;
};

class ProgressAdapter : public Progress { // the host's
public:
    explicit ProgressAdapter(const IProgressRef& inProgress) : mProgress(inProgress) {}
    bool IsCanceled() override { return mIsCanceled; }
    SInt32 BeginTask(SInt32 inWeight, SInt32 inSteps) override
    {
        if (mProgress) mProgress->StartRange(inWeight, inSteps);
        // The host closes ranges without being told which, so no number is needed here, but tasks
        // must end in the reverse order of their start.
        return 0;
    }
    SInt32 BeginTask(SInt32 inSteps) override { return BeginTask(1, inSteps); }
    void Step(SInt32, SInt32 inSteps) override
    {
        // Cancellation is noticed only here, so between steps IsCanceled keeps its last answer;
        // without a host it stays false.
        if (mProgress) mIsCanceled = mProgress->Advance(inSteps);
    }
    void EndTask(SInt32) override
    {
        if (mProgress) mProgress->EndRange();
    }
    const IProgressRef& GetHostProgress() const { return mProgress; }

private:
    IProgressRef mProgress;
    bool mIsCanceled = false;
};

class Task { // ends with its scope
public:
    Task(Progress& ioProgress, SInt32 inWeight, SInt32 inSteps)
        : mProgress(ioProgress), mTask(ioProgress.BeginTask(inWeight, inSteps))
    {
    }
    ~Task() { mProgress.EndTask(mTask); }
    // A copy would end the task a second time.
    Task(const Task&) = delete;
    SInt32 Get() const { return mTask; }

private:
    Progress& mProgress;
    const SInt32 mTask;
};

}
