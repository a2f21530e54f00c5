/*
 * Saves a project as text, writes that text to a file and loads it again in two ways, so that one
 * test can compare the results. A test usually goes from Save, perhaps through Replace to alter
 * the text, to Read or Open, once for each entry of kRoads. Read stops after the load itself,
 * while Open also runs the pass that follows it.
 */
#pragma once
#include "TestLayouts.h"
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>
#include <UlvoFoundation/TestFolder.h>
#include <regex>

/// A test that saves projects and opens them on both roads.
class SequenceDocumentTestBase : public SequenceTestBase {
protected:
    enum class Road { kFast, kGeneral };
    static constexpr Road kRoads[] = {Road::kFast, Road::kGeneral};

    static std::string Save(const CV::IProjectRef& inProject)
    {
        std::string text;
        EXPECT_TRUE(CV::ResultSucceeded(inProject->Save({}, text)));
        return text;
    }
    /// Empty if the document is refused.
    CV::IProjectRef Read(const std::string& inText, Road inRoad) const
    {
        // Both roads start from a path, so the text has to be a file before either can load it.
        const CV::UTF16String path = mFolder.Write("Film.vqproj", inText);
        CV::UlvoUnknownRef project;
        if (inRoad == Road::kFast) CV::ProjectLoader::LoadProject(path, {}, project);
        else CV::Serializer::LoadObject(path, CV::ImmutableString::CreateStatic("Project"), {}, project);
        return CV::IProjectRef(project);
    }
    /// With the pass after the load.
    CV::IProjectRef Open(const std::string& inText, Road inRoad, CV::ProjectLoadType inType = CV::kProjectLoadType_Open,
                         const CV::ISourceFactoryRef& inFactory = {}) const
    {
        const CV::IProjectRef project = Read(inText, inRoad);
        const auto support = CV::MakeObject<TestLoadSupport>(inType, project);
        support->mSourceFactory = inFactory;
        // The project is used without a check, so a document that may be refused goes through Read
        // instead.
        project->PostProcessLoad(support, {});
        return project;
    }
    /// Replaces the first match.
    static std::string Replace(const std::string& inText, const std::string& inPattern, const std::string& inNew)
    {
        const std::string changed =
            std::regex_replace(inText, std::regex(inPattern), inNew, std::regex_constants::format_first_only);
        // A pattern that matches nothing fails the test here; otherwise the test would go on with
        // an unchanged document.
        EXPECT_TRUE(changed != inText) << inPattern;
        return changed;
    }

    const TestFolder mFolder;
};
