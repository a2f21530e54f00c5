#pragma once
#include <UlvoFoundation/Unknown.h>

namespace CV {

/// The place of an object among those whose last count another thread has left to the main thread. Each object has one
/// from the start, so that leaving it needs no memory.
class LeftObject {
public:
    /// Hands a count of the object over. The main thread lets go of it when it pumps next, or when the library ends.
    void Leave(Ulvo::UlvoUnknown* inObject) noexcept;
    /// For the main thread.
    static void ReleaseAll();

private:
    Ulvo::UlvoUnknown* mObject = nullptr;
    LeftObject* mNext = nullptr;
};

}
