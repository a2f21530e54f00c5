/*
 * Tests a newly made sequence (its interfaces, name, track groups, selection and clone) and then
 * the helper functions that build selections and sequences for tests. The helper tests pair a
 * Create function with its Check function and hand both the same numbers, so the two must agree on
 * what tracks, counts and times mean. The tests are static lambdas without shared state, and each
 * makes the objects that it needs.
 */
#include "ModelChecks.h"
#include "SelfTests.h"
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Core/Executor.h>
#include <Sequence/Sequence.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <TestCode/SequenceTestUtils.h>
#include <TestCode/TimelineLayout.h>

namespace CV {

/// The basic shape of a sequence, and the fixtures of the other suites.
class SequenceCoreTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("core");
        AddTest(*suite, "CreateSequence", [](Ulvo::TestContext&) {
            const ISequenceRef sequence = CreateTestSequence();
            // Asks for the implementation class as well as the interfaces; CloneSequence relies on
            // the same conversion to reach Clone.
            ULVO_CHECK(InterfaceRef<Sequence>(sequence) != NULL);
            ULVO_CHECK(ISequenceEditorRef(sequence) != NULL);
            CheckIsModelObject(sequence);
        });
        AddTest(*suite, "CloneSequence", [](Ulvo::TestContext&) {
            const ISequenceRef sequence = CreateFilledSequence(2, 3, TickTime(1.0));
            // The source is checked before it is cloned, so a failure further down points to the
            // clone and not to the fixture.
            CheckFilledSequence(sequence, 2, 3, TickTime(1.0));
            const ISequenceRef clone = InterfaceRef<Sequence>(sequence)->Clone();
            ULVO_CHECK(clone != NULL);
            CheckFilledSequence(clone, 2, 3, TickTime(1.0));
            ULVO_CHECK(TimelineLayout::Describe(clone) == TimelineLayout::Describe(sequence)); // links as well
        });
        AddTest(*suite, "SetSequenceName", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const ISequenceRef sequence = CreateTestSequence();
            // The name is kept as a value of its own, because the sequence is renamed before the
            // comparison after Undo.
            const UTF16String currentName = sequence->GetName();
            // The action changes nothing until the executor runs it. The order matters from here
            // on: Undo must bring back the old name, and Redo, which needs that Undo before it,
            // the new one.
            executor->Execute(sequence->CreateSetNameAction(u"SomethingElse"));
            ULVO_CHECK(sequence->GetName() == u"SomethingElse");
            executor->Undo();
            ULVO_CHECK(sequence->GetName() == currentName);
            executor->Redo();
            ULVO_CHECK(sequence->GetName() == u"SomethingElse");
        });
        AddTest(*suite, "GetTrackGroup", [](Ulvo::TestContext&) {
            const ISequenceRef sequence = CreateTestSequence();
            CheckIsModelObject(sequence->GetTrackGroup(kMediaType_Video));
            const ITrackGroupRef trackGroup = sequence->GetTrackGroup(kMediaType_Audio);
            ULVO_CHECK(IAudioTrackGroupRef(trackGroup) != NULL);
            ULVO_CHECK(IAudioRenderableRef(trackGroup) != NULL);
            CheckIsModelObject(trackGroup);
            // kMediaType_Any stands for no single group, so the lookup must give NULL rather than
            // pick the video or the audio group.
            ULVO_CHECK(sequence->GetTrackGroup(kMediaType_Any) == NULL);
        });
        AddTest(*suite, "GetCurrentSelection", [](Ulvo::TestContext&) {
            // The sequence is a temporary whose reference goes at the end of this statement; the
            // checks below work through the selection reference alone.
            const ITrackItemSelectionRef selection = CreateTestSequence()->GetCurrentSelection();
            ULVO_CHECK(ITrackItemGroupRef(selection) != NULL);
            // One selection object must answer to several implementation classes: it is a group of
            // items and also a container of links and of persistent groups.
            ULVO_CHECK(InterfaceRef<TrackItemGroup>(selection) != NULL);
            ULVO_CHECK(InterfaceRef<LinkContainer>(selection) != NULL);
            ULVO_CHECK(InterfaceRef<PersistentGroupContainer>(selection) != NULL);
            ULVO_CHECK(InterfaceRef<TrackItemSelection>(selection) != NULL);
        });
        AddTest(*suite, "CreateSingleAVClipSelection", [](Ulvo::TestContext&) {
            CheckAVSelection(CreateSingleAVClipSelection(TickTime(1.0), qelmediatypes::kFrameRate_Video30),
                             TickTime(1.0));
        });
        AddTest(*suite, "CreateMultipleAVClipSelection", [](Ulvo::TestContext&) {
            // Five clips of 1.0 lie end to end from zero, so the selection ends at 5 * 1.0 = 5.0.
            CheckAVSelection(CreateMultipleAVClipSelection(5, TickTime(1.0), qelmediatypes::kFrameRate_Video30),
                             TickTime(5.0));
        });
        AddTest(*suite, "CreateFilledSequence", [](Ulvo::TestContext&) {
            CheckFilledSequence(CreateFilledSequence(2, 5, TickTime(2.5)), 2, 5, TickTime(2.5));
        });
        AddTest(*suite, "CreateTrioPatternSequence", [](Ulvo::TestContext&) {
            CheckTrioPatternSequence(CreateTrioPatternSequence(1, 3, TickTime(1.0)), 1, 3, TickTime(1.0));
        });
        AddTest(*suite, "CreateTrimmedSequence", [](Ulvo::TestContext&) {
            // Both values are named once and passed to the maker and to the check, so that the two
            // cannot drift apart.
            const TickTime duration(3.0), handle(1.0);
            CheckTrimmedSequence(CreateTrimmedSequence(1, 5, duration, handle), 1, 5, duration, handle);
        });
        return suite;
    }

private:
    static ISequenceRef CreateTestSequence()
    {
        return CreateSequence(qelmediatypes::kFrameRate_VideoNTSC, qelmediatypes::kFrameRate_Audio48000,
                              ZB::kAudioChannelType_Stereo);
    }

    // Checks the extent of a selection and that it has video and audio, each on the first track
    // only. The clip count is not looked at; inEnd is what tells one clip from five.
    static void CheckAVSelection(const ITrackItemSelectionRef& inSelection, const TickTime& inEnd)
    {
        const ITrackItemGroupRef group(inSelection);
        ULVO_CHECK(group->GetStart() == qelmediatypes::kTime_Zero);
        ULVO_CHECK(group->GetEnd() == inEnd);
        ULVO_CHECK(group->ContainsMediaType(kMediaType_Video));
        ULVO_CHECK(group->ContainsMediaType(kMediaType_Audio));
        // A lowest index of 0 together with a highest index of 0 for both media types leaves track
        // 0 as the only one in use.
        ULVO_CHECK(group->GetMinTrackIndex() == 0);
        ULVO_CHECK(group->GetMaxTrackIndex(kMediaType_Video) == 0);
        ULVO_CHECK(group->GetMaxTrackIndex(kMediaType_Audio) == 0);
    }
};

Ulvo::TestPtr CreateSequenceCoreTestSuite() { return SequenceCoreTests::CreateSuite(); }

}
