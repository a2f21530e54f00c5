#pragma once
#include "Mutator.h"
#include <Core/Serializer.h>
#include <Project/Project.h>
#include <Project/ProjectProxy.h>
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

inline std::string MakeDocument(std::string_view inInput) { return sHost->FromKeptDocument(std::string(inInput)); }

inline CV::UlvoUnknownRef LoadByTheGeneralRoad(const std::string& inText)
{
    CV::UlvoUnknownRef object;
    const CV::Result result =
        CV::Serializer::LoadObject(inText, CV::ImmutableString::CreateStatic("Project"), {}, object);
    Require(Ulvo::ResultSucceeded(result) == bool(object));
    return object;
}

inline std::set<std::string> CloseAsTheHost(CV::IProjectRef& ioProject)
{
    sHost->ReleaseRenderedFiles();
    TestDocument::BreakCircles();
    return Close(ioProject);
}

inline void RequireNone(const std::set<std::string>& inLeft)
{
    if (!inLeft.empty()) throw std::runtime_error("The closed project leaves a " + *inLeft.begin());
}

// Goes on as a host does if the object is a project, closes that, and opens what was saved. False: it is no project.
// The input decides what the host does and whether it has its effects, so that a find can be repeated.
inline bool UseIfProject(CV::UlvoUnknownRef& ioObject, std::string_view inInput,
                         CV::UlvoUnknownRef (*inLoad)(const std::string&))
{
    constexpr CV::UInt32 kEditsOneIn = 8;
    if (!CV::ProjectRef(ioObject)) return false;
    HostUse::Choices choices(static_cast<CV::UInt32>(std::hash<std::string_view>()(inInput)), kEditsOneIn);
    const bool hasEffects = !choices.Takes();
    const bool opensAgain = choices.Takes();

    CV::IProjectRef project = CV::ProjectProxy::Create(CV::IProjectRef(std::exchange(ioObject, {})));
    const std::string saved =
        UseAsAHost(project, hasEffects ? sHost->MakeLoadSupport(project) : CV::IProjectLoadSupportRef(), choices);
    RequireNone(CloseAsTheHost(project));
    if (!opensAgain) return true;

    ioObject = inLoad(saved);
    if (!ioObject) throw std::runtime_error("The saved project does not open.");
    project = CV::ProjectProxy::Create(CV::IProjectRef(std::exchange(ioObject, {})));
    RequireNone(CloseAsTheHost(project));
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
