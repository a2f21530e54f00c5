#pragma once
#include "Mutator.h"
#include <Project/Project.h>
#include <Serialization/TestDocument.h>
#include <Whole/TestWholeProject.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <qelcore/Debug.h>

inline void Require(bool inCondition)
{
    if (!inCondition) std::abort();
}

// It is never destroyed: the library's own globals may be gone by then.
inline const WholeHost* sHost = nullptr;

inline std::string MakeDocument(const std::uint8_t* inData, std::size_t inSize)
{
    return sHost->FromKeptDocument(std::string(reinterpret_cast<const char*>(inData), inSize));
}

// Goes on as a host does if the object is a project, and closes that. False: it is none.
// The size of the input decides whether the host has its effects, so that a find can be repeated.
inline bool UseIfProject(CV::UlvoUnknownRef& ioObject, std::size_t inSize)
{
    if (!CV::ProjectRef(ioObject)) return false;
    CV::IProjectRef project = CV::ProjectProxy::Create(CV::IProjectRef(std::exchange(ioObject, {})));
    UseAsAHost(project, inSize % 4 != 0 ? sHost->MakeLoadSupport(project) : CV::IProjectLoadSupportRef());
    sHost->ReleaseRenderedFiles();
    TestDocument::BreakCircles();
    const std::set<std::string> left = Close(project);
    if (!left.empty()) throw std::runtime_error("The closed project leaves a " + *left.begin());
    return true;
}

// Small documents are searched faster: each of these has one kind of thing.
inline void WriteSeeds(const std::filesystem::path& inFolder)
{
    std::ofstream(inFolder / "Sample.vqproj") << TestDocument::kText;
    int number = 0;
    for (const CV::WholeProject::Step step : CV::WholeProject::GetSteps()) {
        CV::IProjectRef project = CV::WholeProject::Build(*sHost, {step});
        std::string text;
        project->Save({}, text);
        std::ofstream(inFolder / ("Project" + std::to_string(++number) + ".vqproj")) << sHost->ToKeptDocument(text);
        sHost->ReleaseRenderedFiles();
        Close(project);
    }
}

// Starts the library, and the search with good documents.
extern "C" int LLVMFuzzerInitialize(int* ioCount, char*** ioArguments)
{
    CV::Initialize();
    TestDocument::RegisterClasses();
    qelcore::debug::SetReportHandler([](const qelcore::debug::Report&) {});
    sHost = new WholeHost;
    char** const arguments = *ioArguments;
    char** const folder = std::find_if(arguments + 1, arguments + *ioCount,
                                       [](const char* inPath) { return std::filesystem::is_directory(inPath); });
    if (folder != arguments + *ioCount && std::filesystem::is_empty(*folder)) WriteSeeds(*folder);
    return 0;
}

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* ioData, std::size_t inSize, std::size_t inMaxSize);

// One change in four is one of libFuzzer's own, which test the readers themselves.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* ioData, std::size_t inSize, std::size_t inMaxSize,
                                               unsigned inSeed)
{
    if (inSeed % 4 == 0) return LLVMFuzzerMutate(ioData, inSize, inMaxSize);
    const std::string text = DocumentMutator({reinterpret_cast<const char*>(ioData), inSize}, inSeed).Mutate();
    return text.copy(reinterpret_cast<char*>(ioData), inMaxSize);
}
