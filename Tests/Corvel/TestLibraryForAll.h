#pragma once
#include <CV/Corvel/Corvel.h>
#include <gtest/gtest.h>

// Including this header in one source has the library started for all tests of its program.
class LibraryForAllTests : public testing::Environment {
    void SetUp() override { CV::Initialize(); }
    void TearDown() override { CV::Shutdown(); }
};
inline const testing::Environment* const kLibraryForAllTests =
    testing::AddGlobalTestEnvironment(new LibraryForAllTests);
