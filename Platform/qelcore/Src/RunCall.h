#pragma once
#include <qelcore/Debug.h>
#include <qelcore/Threads.h>

#include <exception>

namespace qelcore::threads {

// Runs a call and lets go of what it holds. An exception ends only this call.
inline void RunCall(Call inCall)
{
    std::atomic<bool> reported{false}; // for each call: it is the one at fault, not this place
    try {
        inCall();
    } catch (const std::exception& error) {
        QELCORE_REPORT(reported, "no exception leaves an asynchronous call", error.what());
    } catch (...) {
        QELCORE_REPORT(reported, "no exception leaves an asynchronous call");
    }
}

}
