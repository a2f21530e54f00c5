/*
 * Gives the kernel's ID of the calling thread, asked for once per thread.
 */
#include <qelcore/Threads.h>

#include <unistd.h>

namespace qelcore::threads {

std::uint32_t GetCurrentThreadID()
{
    thread_local const auto sThreadID = static_cast<std::uint32_t>(::gettid());
    return sThreadID;
}

}
