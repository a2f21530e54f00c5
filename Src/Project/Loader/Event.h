#pragma once
#include <CV/Core/Types.h>

namespace CV::ProjectLoader {

/// How a piece of scanning has ended.
enum Event : Result {
    kEvent_Continue = 1, // also the end of the input
    kEvent_Complete = 2,
    kEvent_Malformed = 3,
    kEvent_Canceled = 4
};

}
