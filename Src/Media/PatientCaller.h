#pragma once
#include <chrono>
#include <functional>
#include <memory>

namespace CV {
// Runs calls of a host that may never return, on a thread of its own. Whoever waits for one waits only so long: then the thread is left to
// that call, and the next one gets another. One caller at a time.
class PatientCaller {
public:
    using Call = std::function<void()>;              // throws nothing; after a long call nobody may be there any more
    explicit PatientCaller(std::chrono::milliseconds inPatience) : mPatience(inPatience) {}
    ~PatientCaller() { EndThread(); }
    PatientCaller(const PatientCaller&) = delete;
    bool Run(Call inCall);                           // false: it still runs
private:
    struct Thread;
    void EndThread();
    const std::chrono::milliseconds mPatience;
    std::shared_ptr<Thread> mThread;                 // none until the first call
};
}
