/*
 * Gives component tests a root that owns their objects, a round trip through save and load, and
 * short ways to set and read parameters. Load reads a text on both roads by way of Read, then runs
 * the pass after loading against mHost, so the filters must be installed in mHost beforehand.
 * Reload puts Save in front of that. The destructor compares what mReports holds, so a test that
 * expects a report has to take it before it ends.
 */
#pragma once
#include "TestFilters.h"
#include <CV/Clip/IClip.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IProgress.h>
#include <CV/Project/IProject.h>
#include <Component/Component.h>
#include <Core/Serializer.h>
#include <Core/TestRoot.h>
#include <Parameter/TestParams.h>
#include <Project/ProjectLoader.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/Error.h>
#include <qelcore/TestReports.h>
#include <regex>

/// A root for components and chains, their documents, and a host's load support. A report fails the test unless the
/// test takes it.
class ComponentFixture : public testing::Test {
protected:
    ~ComponentFixture() override { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }

    template <class T> CV::InterfaceRef<T> Rooted(const CV::InterfaceRef<T>& inObject)
    {
        mRoot->AddChild(inObject);
        return inObject;
    }
    void Do(const CV::IActionRef& inAction) { EXPECT_EQ(mRoot->Execute(inAction), CV::kResult_Success); }
    template <class M> std::size_t CountMessages() { return mRoot->TakeMessages<M>().size(); }

    static std::string Save(const CV::UlvoUnknownRef& inObject)
    {
        std::string text;
        const auto key = CV::ImmutableString::CreateStatic("Project");
        EXPECT_EQ(CV::Serializer::SaveObject(inObject, key, {}, 1, text), CV::kResult_DocumentDone);
        return text;
    }
    /// An audio parameter that a load had to make tells when that was.
    static std::string WithoutTimestamps(std::string inText)
    {
        // Cuts from the tag to the end of its line and leaves the line break. On a last line
        // without a break, find gives npos, and the huge count erases up to the end of the text.
        for (std::size_t start = 0; (start = inText.find("<Timestamp>", start)) != inText.npos;)
            inText.erase(start, inText.find('\n', start) - start);
        return inText;
    }
    /// Reads on both roads, which must agree. Empty if the document is refused.
    template <class T> CV::InterfaceRef<T> Read(const std::string& inText)
    {
        // The same text is read once as a file by LoadProject and once as a string by LoadObject.
        CV::UlvoUnknownRef fast, general;
        mFolder.Write("Film.vqproj", inText);
        CV::ProjectLoader::LoadProject(mFolder.GetPath("Film.vqproj"), {}, fast);
        CV::Serializer::LoadObject(inText, CV::ImmutableString::CreateStatic("Project"), {}, general);
        EXPECT_EQ(bool(fast), bool(general));
        // Two objects count as equal if they save to the same text. When both roads refuse, there
        // is nothing to compare.
        if (fast && general) {
            EXPECT_EQ(WithoutTimestamps(Save(fast)), WithoutTimestamps(Save(general)));
        }
        return CV::InterfaceRef<T>(fast);
    }
    /// Reads, and finds the filters that are installed in mHost.
    template <class T> CV::InterfaceRef<T> Load(const std::string& inText)
    {
        // Meant for text that is accepted. For text that may be refused use Read, which returns an
        // empty reference.
        const CV::InterfaceRef<T> object = Read<T>(inText);
        CV::ProjectLoadPostProcessContext context({}, {});
        CV::IProjectPassesRef(object)->PostProcessLoad(mHost, context);
        return object;
    }
    template <class T> CV::InterfaceRef<T> Reload(const CV::InterfaceRef<T>& inObject)
    {
        return Load<T>(Save(inObject));
    }
    /// Replaces the first match of a regular expression, which must be there.
    static std::string Replace(const std::string& inText, const std::string& inPattern, const std::string& inNew)
    {
        const std::regex pattern(inPattern);
        // Without this check a pattern that matches nothing would leave the text as it was, and
        // the test would go on with an unchanged document.
        EXPECT_TRUE(std::regex_search(inText, pattern)) << inPattern;
        return std::regex_replace(inText, pattern, inNew, std::regex_constants::format_first_only);
    }
    static std::string WithVersion(const std::string& inText, const std::string& inElement, int inVersion)
    {
        // The group is written with two digits because the version follows at once: for version 3,
        // "$13" would ask for group 13, while "$013" is group 1 and then a 3.
        return Replace(inText, "(<" + inElement + " [^>]*Version=\")\\d+", "$01" + std::to_string(inVersion));
    }
    static bool Contains(const std::string& inText, const char* inPart) { return inText.find(inPart) != inText.npos; }

    template <class T> static void SetValue(const CV::IComponentRef& inComponent, CV::UInt32 inIndex, const T& inValue)
    {
        // T comes from the argument, so write the value in the type of the parameter: 5.0f for a
        // float, not 5.
        CV::IComponentParamEditorRef(inComponent->GetParam(inIndex))->SetStartValue(ZB::ParamValue<T>(inValue));
    }
    template <class T> static T GetValue(const CV::IComponentRef& inComponent, CV::UInt32 inIndex)
    {
        return CV::GetParamValue<T>(inComponent->GetParam(inIndex), CV::kTime_Zero);
    }
    static void Animate(const CV::IComponentRef& inComponent, CV::UInt32 inIndex, const TestKeyframes<float>& inKeys)
    {
        // The parameter is made to vary before it gets its keyframes; the switch itself is silent.
        CV::IComponentParamPrivateRef(inComponent->GetParam(inIndex))->SetTimeVarying(true, /*inNotify=*/false);
        AddTestKeyframes<float>(inComponent->GetParam(inIndex), inKeys);
    }
    static ZB::BinaryData Bytes(std::string_view inText) { return {inText.data(), inText.size()}; }

    /// The last word of each match name, or what else the component is: "Opacity Motion Blur".
    static std::string GetNames(const CV::IComponentChainRef& inChain)
    {
        std::string text;
        for (const CV::IComponentRef& component : inChain->GetComponents()) {
            // The class name stays only if the component is neither a video nor an audio filter.
            std::string name(CV::ISerializeableRef(component)->GetClassName());
            if (const CV::IVideoFilterComponentRef video{component}) name = video->GetMatchName().c_str();
            if (const CV::IAudioFilterComponentRef audio{component}) name = audio->GetMatchName().c_str();
            // Both internal volumes end in "Stereo", so the last word could not tell them apart.
            if (name.starts_with("Internal")) name = Contains(name, "Channel Volume") ? "Channels" : "Volume";
            // "OJ.KVRN Opacity" gives "Opacity" and "UW.Blur" gives "Blur". A name without dot or
            // space stays whole, since npos + 1 is 0.
            text += (text.empty() ? "" : " ") + name.substr(name.find_last_of(". ") + 1);
        }
        return text;
    }
    static SN::IAudioRenderContextRef MakeRenderContext(bool inUsesOwnFilterInstances = false)
    {
        SN::AudioRenderContextSettings settings;
        settings.mUsesOwnFilterInstances = inUsesOwnFilterInstances;
        return SN::SonariumFactory::CreateAudioRenderContext(settings);
    }
    template <class Ref> static CV::AudioHashAccumulator GetHash(const Ref& inProcessor)
    {
        CV::AudioHashAccumulator hash;
        inProcessor->AppendHash(hash, /*inForce=*/false);
        return hash;
    }

    // Declared first, so it is there before the root and the host are made and goes after them.
    TestReports mReports;
    const CV::InterfaceRef<TestRoot> mRoot = CV::MakeObject<TestRoot>();
    const CV::InterfaceRef<TestEffectLoadSupport> mHost = CV::MakeObject<TestEffectLoadSupport>();
    const TestFolder mFolder;
};
