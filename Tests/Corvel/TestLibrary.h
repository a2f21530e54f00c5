#pragma once
#include <CV/Corvel/Corvel.h>

// The library is started for as long as this exists.
struct StartedLibrary {
    StartedLibrary() { CV::Initialize(); }
    ~StartedLibrary() { CV::Shutdown(); }
};
