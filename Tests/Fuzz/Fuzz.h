#pragma once
#include <CV/Corvel/Corvel.h>
#include <Serialization/TestDocument.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <qelcore/Debug.h>

inline void Require(bool inCondition)
{
    if (!inCondition) std::abort();
}

// Starts the library, and the search with a good document.
extern "C" int LLVMFuzzerInitialize(int* ioCount, char*** ioArguments)
{
    CV::Initialize();
    TestDocument::RegisterClasses();
    qelcore::debug::SetReportHandler([](const qelcore::debug::Report&) {});
    for (int index = 1; index < *ioCount; ++index) {
        const std::filesystem::path path((*ioArguments)[index]);
        if (!std::filesystem::is_directory(path)) continue;
        std::ofstream(path / "Sample.vqproj") << TestDocument::kText;
        break;
    }
    return 0;
}
