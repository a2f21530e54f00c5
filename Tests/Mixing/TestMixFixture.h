/*
 * Gives a test a mix that it can save to text, change as text, load again and render. Load passes
 * the loaded group to Use, so the editing helpers then work on that group. Render and As give
 * access to the nodes that sounds create, while GetChain shows the order of a track's components
 * as text. ExpectRefused compares saved texts to check that a failed action has changed nothing.
 */
#pragma once
#include "TestMix.h"
#include <CV/Audio/IAudioMeter.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Content/IContent.h>
#include <CV/Core/IProgress.h>
#include <CV/Sequence/ISequence.h>
#include <Component/TestFilters.h>
#include <Core/PostProcessContext.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>

#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <regex>

/// A mix with what tests need to save, load and render it. A report that a test does not take fails it.
class MixTest : public testing::Test, public TestMix {
protected:
    using TestMix::TestMix;
    // The check comes after the test body has ended, so reports made while its local objects are
    // destroyed count as well.
    ~MixTest() override { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }

    // kFast writes the text to a file and reads it with ProjectLoader, and kGeneral hands the text
    // to Serializer. A loop over kRoads covers both.
    enum class Road { kFast, kGeneral };
    static constexpr Road kRoads[] = {Road::kFast, Road::kGeneral};

    std::string Save() const
    {
        std::string text;
        CV::Serializer::SaveObject(CV::UlvoUnknownRef(mGroup), CV::ImmutableString::CreateStatic("Project"), {}, 1,
                                   text);
        return text;
    }

    /// Undo does not take back the counters that hand out IDs.
    std::string SaveWithoutCounters() const
    {
        std::string text;
        std::istringstream lines(Save());
        // A line is dropped if "<Next" stands anywhere in it. Each line kept gets a line break,
        // even a last one that had none, so compare the result only with others from this method.
        for (std::string line; std::getline(lines, line);)
            if (line.find("<Next") == std::string::npos) text += line + '\n';
        return text;
    }

    /// Empty when the document is refused.
    CV::AudioTrackGroupRef Load(const std::string& inText, Road inRoad,
                                CV::ProjectLoadType inType = CV::kProjectLoadType_Open)
    {
        CV::UlvoUnknownRef object;
        if (inRoad == Road::kFast) CV::ProjectLoader::LoadProject(mFolder.Write("Film.vqproj", inText), {}, object);
        else CV::Serializer::LoadObject(inText, CV::ImmutableString::CreateStatic("Project"), {}, object);
        // The conversion also gives an empty reference when the object is of another type. The mix
        // then keeps its former group, as Use is not reached.
        const CV::AudioTrackGroupRef group(object);
        if (!group) return {};
        // The group is put below the root before its post-processing runs.
        Use(group);
        CV::ProjectLoadPostProcessContext context({}, {});
        const auto support = CV::MakeObject<TestLoadSupport>(inType);
        support->mSourceFactory = mFactory;
        group->PostProcessLoad(support, context);
        return group;
    }

    /// Replaces the first match behind the first inAnchor.
    static std::string Replace(const std::string& inText, const std::string& inAnchor, const std::string& inPattern,
                               const std::string& inReplacement)
    {
        // A missing anchor gives npos, for which substr would throw. Limited to the size of the
        // text, it leaves an empty rest, and the check below reports a pattern that is not found.
        // The search starts at the anchor itself, so the pattern may include it.
        const std::size_t anchor = std::min(inText.find(inAnchor), inText.size());
        const std::string rest = inText.substr(anchor);
        const std::regex pattern(inPattern);
        EXPECT_TRUE(std::regex_search(rest, pattern)) << inPattern << " behind " << inAnchor;
        return inText.substr(0, anchor) +
               std::regex_replace(rest, pattern, inReplacement, std::regex_constants::format_first_only);
    }

    static SN::IAudioRenderContextRef MakeContext(bool inIsRealtime = true)
    {
        SN::AudioRenderContextSettings settings;
        settings.mIsRealtime = inIsRealtime;
        return SN::SonariumFactory::CreateAudioRenderContext(settings);
    }

    /// The record of the node that a renderable makes. It lives as long as the test.
    template <class Node>
    const Node& Render(const CV::IAudioRenderableRef& inSound,
                       const SN::IAudioRenderContextRef& inContext = MakeContext())
    {
        // This reference into the vector holds only until the next emplace_back. The node returned
        // stays valid, because growing the vector moves the references and not the nodes.
        SN::IAudioGeneratorRef& generator = mRenderers.emplace_back();
        EXPECT_EQ(inSound->CreateRenderer(inContext, generator), CV::kResult_Success);
        EXPECT_EQ(inContext->GetDepth(), 0);
        return As<Node>(generator);
    }

    template <class Node> static const Node& As(const CV::UlvoUnknownRef& inNode)
    {
        const Node* const node = SN::GetNode<Node>(inNode);
        // Throwing ends the test here, where an EXPECT would go on to use a null pointer.
        if (!node) throw std::logic_error("The node is of another kind.");
        return *node;
    }

    void AddFilter(const CV::IAudioTrackRef& inTrack, CV::SInt32 inSlot, bool inPreFader, CV::SInt32 inDelay = 0)
    {
        Do(inTrack->CreateAddFilterAction(
            inSlot, CV::MakeObject<TestAudioFilter>("Delay", std::vector<float>(), inDelay), inPreFader));
    }

    /// "E0 S1 F M": the effect of slot 0, send 1, the fader, the meter.
    static std::string GetChain(const CV::AudioTrackImplRef& inTrack)
    {
        std::string text;
        for (const CV::IComponentRef& component : inTrack->GetComponentChain()->GetComponents()) {
            if (!text.empty()) text += ' ';
            // The order matters only for the last case: what is no send, effect or meter counts as
            // the fader.
            if (const CV::AudioSendRef send(component); send) text += "S" + std::to_string(send->GetSendIndex());
            else if (const CV::IAudioFilterComponentRef effect(component); effect)
                text += "E" + std::to_string(effect->GetFilterIndex());
            else text += CV::IAudioMeterRef(component) ? "M" : "F";
        }
        return text;
    }

    // The action must already exist, so a throw while it is being made is not covered. Counters
    // are left out of the comparison because a refused action may have moved them. Taking the
    // reports at the end keeps them from failing the test, but also drops earlier ones, so a test
    // that wants those must take them first.
    void ExpectRefused(const CV::IActionRef& inAction)
    {
        const std::string before = SaveWithoutCounters();
        EXPECT_ANY_THROW(Do(inAction));
        EXPECT_EQ(SaveWithoutCounters(), before);
        mReports.Take();
    }

    TestReports mReports;
    const TestFolder mFolder;

private:
    // Declared last, so the nodes are released before the folder, the reports and the mix of the
    // base class.
    std::vector<SN::IAudioGeneratorRef> mRenderers;
};
