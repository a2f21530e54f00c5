/*
 * Saves a video chain and an audio chain as text, damages the text at one number after another,
 * and tries to load and use each damaged copy. The tests build a chain from intrinsic components
 * and effects and install a matching effect in the host, so that loading gets past the lookup. A
 * copy that yields no chain counts as refused, which is as good as one that can be used.
 */
#include "TestComponents.h"
#include <CV/Audio/IAudioMeter.h>
#include <CV/Core/ClassIDs.h>
#include <Component/Mixer/AudioSend.h>
#include <UlvoFoundation/ClassFactory.h>

using namespace CV;

namespace {
class DamagedChainTest : public ComponentFixture {
protected:
    /// Whatever opens must stand what a host does with it.
    void OpenAndUse(const std::string& inText)
    {
        IComponentChainRef chain;
        Serializer::LoadObject(inText, ImmutableString::CreateStatic("Project"), {}, chain);
        if (!chain) return;
        ProjectLoadPostProcessContext context({}, {});
        IProjectPassesRef(chain)->PostProcessLoad(mHost, context);
        for (const IComponentRef& component : chain->Clone()->GetComponents()) {
            component->GetDisplayName();
            if (const IAudioProcessorRef processor{component}) GetHash(processor);
            if (const IAudioMeterRef meter{component}) meter->GetLongdB(1);
        }
        const IComponentChainEditorRef editor(chain);
        ExecuteActionWithoutUndoOrNotification(editor->CreateRippleAction(kTime_Zero, TickTime(1.0)));
        Save(chain);
    }

    /// Takes out each line that has a number or a reference, and gives it other numbers.
    void DamageEachLine(const std::string& inText)
    {
        // Matches ObjectRef="12"/> as well as >12</. Group 1 tells a reference from a value, and
        // group 2 is the text put back behind the new number.
        const std::regex number("(ObjectRef=\"|>)-?\\d+(\"/>|</)");
        for (std::sregex_iterator match(inText.begin(), inText.end(), number), end; match != end; ++match) {
            const std::size_t position = match->position();
            SCOPED_TRACE(inText.substr(inText.rfind('<', position), 60));
            const std::size_t lineStart = inText.rfind('\n', position);
            OpenAndUse(inText.substr(0, lineStart) + inText.substr(inText.find('\n', position)));
            const bool isReference = match->str(1) != ">";
            // References are turned to other low object numbers. -2000000000 still fits a signed
            // 32-bit integer, so it can come through as a number and be wrong later, as a count or
            // a time.
            for (const char* const other : isReference ? std::vector{"1", "2", "3"} : std::vector{"0", "-2000000000"})
                OpenAndUse(inText.substr(0, position) + match->str(1) + other + match->str(2) + match->suffix().str());
        }
        mReports.Take();
    }
};
}

TEST_F(DamagedChainTest, AVideoChainIsRefusedOrUsable)
{
    const TestIntrinsicFactories factories;
    const ComponentChainRef chain(CreateVideoComponentChain());
    factories.AppendTo(chain);
    chain->AppendComponent(CreateTestVideoEffect("UW.Blur", {{"A", 1.0f, 1}, {"B", 2, 2}}));
    // The same parameters in the other order, so loading has to rearrange them by ID.
    mHost->InstallVideo("UW.Blur", {{"B", 2, 2}, {"A", 1.0f, 1}});
    DamageEachLine(Save(chain));
}

TEST_F(DamagedChainTest, AnAudioChainIsRefusedOrUsable)
{
    const TestIntrinsicFactories factories;
    const ComponentChainRef chain(CreateAudioComponentChain(ZB::kAudioChannelType_Stereo, kTestSampleRate));
    factories.AppendTo(chain);
    const AudioSendRef send = AudioSend::Create(0);
    send->SetTargetChannelType(ZB::kAudioChannelType_16Channel);
    const IComponentRef meter(Ulvo::CreateClassInstanceRef(kAudioMeterClassID));
    for (const IComponentRef& component : Components{CreateTestAudioEffect("Echo"), meter, send})
        chain->AppendComponent(component);
    mHost->InstallAudio("Echo");
    DamageEachLine(Save(chain));
}
