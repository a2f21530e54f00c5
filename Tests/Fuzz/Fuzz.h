#pragma once
#include <Serialization/TestDocument.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <qelcore/Debug.h>
#include <xercesc/util/PlatformUtils.hpp>

inline void Require(bool inCondition)
{
    if (!inCondition) std::abort();
}

// Starts the parser, and the search with a good document.
extern "C" int LLVMFuzzerInitialize(int* ioCount, char*** ioArguments)
{
    xercesc::XMLPlatformUtils::Initialize();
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
