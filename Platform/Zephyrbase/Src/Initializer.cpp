/*
 * Counts Initializer objects and clears the cutlist factory when the last one goes.
 */
#include <Zephyrbase/Cutlist.h>
#include <Zephyrbase/Initializer.h>
#include <atomic>

namespace ZB {
namespace {
std::atomic<int> sCount{0};
}

Initializer::Initializer() { ++sCount; }
Initializer::~Initializer()
{
    if (--sCount == 0) SetCutlistFactory({});
}
}
