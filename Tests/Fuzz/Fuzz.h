#pragma once
#include <Project/Project.h>
#include <Project/TestHost.h>
#include <Serialization/TestDocument.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <qelcore/Debug.h>

inline void Require(bool inCondition)
{
    if (!inCondition) std::abort();
}

// Goes on as a host does if the object is a project, and closes that. False: it is none.
inline bool UseIfProject(CV::UlvoUnknownRef& ioObject)
{
    if (!CV::ProjectRef(ioObject)) return false;
    UseAsAHost(CV::ProjectProxy::Create(CV::IProjectRef(std::exchange(ioObject, {}))));
    TestDocument::BreakCircles();
    return true;
}

// Starts the library, and the search with good documents.
extern "C" int LLVMFuzzerInitialize(int* ioCount, char*** ioArguments)
{
    CV::Initialize();
    TestDocument::RegisterClasses();
    qelcore::debug::SetReportHandler([](const qelcore::debug::Report&) {});
    for (int index = 1; index < *ioCount; ++index) {
        const std::filesystem::path path((*ioArguments)[index]);
        if (!std::filesystem::is_directory(path)) continue;
        std::ofstream(path / "Sample.vqproj") << TestDocument::kText;
        std::string project;
        MakeSampleProject()->Save({}, project);
        std::ofstream(path / "Project.vqproj") << project;
        break;
    }
    return 0;
}
