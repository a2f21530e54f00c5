#pragma once
#include <qelcore/Debug.h>
#include <qelcore/Threads.h>

#include <exception>

namespace qelcore::threads {

// Runs a call and lets go of what it holds. An exception ends only this call.
inline void RunCall(Call inCall)
{
    static std::atomic<bool> sReported{false};
    try {
        inCall();
    } catch (const std::exception& error) {
        debug::BreakAfterAssertDialog(sReported, "no exception leaves an asynchronous call", error.what());
    } catch (...) {
        debug::BreakAfterAssertDialog(sReported, "no exception leaves an asynchronous call");
    }
}

}
