// Long series of random edits. The environment says how they run:
//
//   CORVEL_EDITS     how many edits are made
//   CORVEL_SEED      the seed of the first series; each further series takes the next number
//   CORVEL_THOROUGH  if 1, the documents are compared around every edit, which names the one that spoils them
//
// A fault names the seed of its series, so that this alone can be run again.
#include "EditChecks.h"
#include "TestEditing.h"
#include <CV/Clip/MasterClipFactory.h>
#include <Component/TestFilters.h>
#include <Core/Action.h>
#include <Core/Serializer.h>
#include <Core/TestMemory.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Project/ProjectLoader.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <cstdlib>
#include <map>

namespace TestEditing {
namespace {

constexpr UInt64 kDefaultEdits = 900;
/// A series starts from an empty project. After each round all its edits are undone and redone, and the document is
/// opened on both roads: that costs as much as the round itself.
constexpr UInt32 kRoundsInSeries = 3, kEditsInRound = 100;
constexpr UInt32 kTrackCount = 3;
/// The steps between the allocations that are made to fail start at up to so many, and grow.
constexpr SInt64 kFewAllocations = 8;
constexpr int kMostFaults = 20;

UInt64 GetSetting(const char* inName, UInt64 inDefault)
{
    const char* const text = std::getenv(inName);
    return text ? std::stoull(text) : inDefault;
}

/// How often each thing was done.
using Tally = std::map<std::string, UInt64>;

struct Interruption : std::exception {};
struct InterruptAction {
    void Commit(const ITransactionRef&) const { throw Interruption(); }
};

Plinth::ApplicationType PickApplicationType(Dice& ioDice)
{
    using namespace Plinth;
    if (!ioDice.OneIn(4)) return kApplicationType_Default;
    return ioDice.Pick({kApplicationType_CutsOffHeads, kApplicationType_MixesChannelTypes});
}

IMasterClipRef MakeMonoClip(const TickTime& inDuration)
{
    AudioStreamInfo info;
    info.mFrameRate = qelmediatypes::kFrameRate_Audio44100;
    info.mDuration = inDuration;
    info.mChannelType = ZB::kAudioChannelType_Mono;
    const auto stream = AudioStream::Create();
    stream->SetStreamInfo(info, -1);
    const MediaRef media(SequenceTestUtils::CreateTestVideoMedia(u"mono.avi", inDuration));
    media->AttachAudioStream(IMediaStreamRef(stream));
    return MasterClipFactory::CreateMasterClip({IMediaRef(media)}, qelmediatypes::kTimeDisplay_2997DropTimecode);
}

/// An empty sequence, followed by the clips to fill it with. One of them is a sequence too.
IProjectRef MakeProjectToEdit(Dice& ioDice)
{
    using namespace qelmediatypes;
    const FrameRate frameRate =
        ioDice.Pick({kFrameRate_VideoNTSC, kFrameRate_VideoNTSC, kFrameRate_23976, kFrameRate_VideoPAL});
    const ISequenceRef sequence = SequenceTestUtils::CreateEmptySequence(kTrackCount, frameRate, kFrameRate_Audio48000,
                                                                         ZB::kAudioChannelType_Stereo);
    const TickTime duration(6.0);
    const IMasterClipRef clips[] = {
        MasterClipFactory::CreateMasterClip(sequence, {}),
        SequenceTestUtils::CreateTestAVMasterClip(duration),
        SequenceTestUtils::CreateTestAVMasterClip(duration * 10),
        SequenceTestUtils::CreateTestVideoMasterClip(duration),
        SequenceTestUtils::CreateTestAudioMasterClip(duration),
        MakeMonoClip(duration),
        MasterClipFactory::CreateMasterClip(SequenceTestUtils::CreateFilledSequence(1, 1, duration), {})};
    const IProjectRef project = MakeProject();
    for (const IMasterClipRef& clip : clips)
        Add(project, project->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(clip)});
    return project;
}

/// All master clips but the first, which is that of the sequence.
std::vector<IMasterClipRef> GetSources(const IProjectRef& inProject)
{
    std::vector<IMasterClipRef> sources;
    for (const IProjectItemRef& item : GetItems(inProject->GetRootProjectItem()))
        sources.push_back(IClipProjectItemRef(item)->GetMasterClip());
    sources.erase(sources.begin());
    return sources;
}

SequenceRef GetSequence(const IProjectRef& inProject) { return SequenceRef(inProject->FindSequence(1)); }

std::string Save(const IProjectRef& inProject)
{
    std::string text;
    if (!ResultSucceeded(inProject->Save({}, text))) throw Fault("The project cannot be saved.");
    return text;
}

enum class Road { kFast, kGeneral };

IProjectRef Open(const UTF16String& inPath, Road inRoad)
{
    UlvoUnknownRef object;
    if (inRoad == Road::kFast) ProjectLoader::LoadProject(inPath, {}, object);
    else Serializer::LoadObject(inPath, ImmutableString::CreateStatic("Project"), {}, object);
    const IProjectRef project(object);
    if (!project) throw Fault("The document is refused.");
    const auto host = MakeObject<TestEffectLoadSupport>(kProjectLoadType_Open, project);
    host->InstallVideo(RandomEditor::kVideoEffect);
    host->InstallAudio(RandomEditor::kAudioEffect);
    project->PostProcessLoad(host, {});
    return project;
}

/// Edits one project, and throws a Fault that tells the edit and the timeline as soon as something does not hold.
class Round {
public:
    Round(Dice& ioDice, const IProjectRef& inProject, bool inLeavesFrames, Tally& ioTally)
        : mDice(ioDice),
          mTally(ioTally),
          mProject(inProject),
          mEditor(ioDice, mSequence, GetSources(inProject), inLeavesFrames)
    {
        mExecutor->Clear();
        mExecutor->GetUndoStack()->SetMaxUndoDepth(kEditsInRound);
    }

    /// Answers the project in which to go on: this one, or one that was opened from its document.
    IProjectRef Run()
    {
        const std::string former = Save(mProject);
        const TimelineState formerState = mState;
        while (mExecutor->GetUndoableActionCount() < kEditsInRound) TryEdit();

        const std::string later = Save(mProject);
        mExecutor->Undo(kEditsInRound);
        Expect("Undoing all", formerState);
        CheckDocument("After undoing all", Save(mProject), former);
        mExecutor->Redo(kEditsInRound);
        Expect("Redoing all", mState);
        CheckDocument("After redoing all", Save(mProject), later);
        const std::vector<IProjectRef> opened = OpenOnBothRoads(later);
        return mDice.OneIn(2) ? mProject : mDice.Pick(opened);
    }

private:
    void TryEdit()
    {
        const TimelineState before = mState;
        RandomEdit edit;
        try {
            const std::string document = mIsThorough ? Save(mProject) : "";
            edit = mEditor.MakeEdit(before);
            Expect("The query", before);
            const bool isDone = edit.mAction && Execute(edit);
            if (isDone) CheckEdit(edit, before);
            if (mIsThorough) CheckDocuments(isDone, document);
        } catch (const std::exception& fault) {
            std::string text = std::string(fault.what()) + "\nin: " + edit.mName + edit.mArguments;
            for (const std::string& report : mReports.Take()) text += "\nreported: " + report;
            throw Fault(text + "\nbefore:\n" + before.ToText() + "now:\n" + TimelineState(*mSequence.Get()).ToText());
        }
    }

    /// Now and then the edit is made to fail first. Answers whether it was done in the end.
    bool Execute(const RandomEdit& inEdit)
    {
        if (inEdit.mIsRefused) {
            ExpectRefusal(inEdit.mAction);
            return false;
        }
        if (mDice.OneIn(25)) ExpectInterruption(inEdit.mAction);
        mHasLostMessages = false;
        if (mDice.OneIn(25)) RunShortOfMemory([&] { mExecutor->Execute(inEdit.mAction); }, mState);
        else if (!ResultSucceeded(mExecutor->Execute(inEdit.mAction))) throw Fault("The edit has failed.");
        ++mTally[inEdit.mName];
        return true;
    }

    void ExpectRefusal(const IActionRef& inAction)
    {
        try {
            mExecutor->Execute(inAction);
        } catch (const std::exception&) {
            mReports.Take();
            return ExpectFailed("A refusal", "(refused)", mState);
        }
        throw Fault("The edit was not refused.");
    }

    void ExpectInterruption(const IActionRef& inAction)
    {
        try {
            mExecutor->Execute(CompoundAction::Create({inAction, CreateAction(InterruptAction())}));
        } catch (const Interruption&) {
            return ExpectFailed("An exception at its end", "(interrupted)", mState);
        }
        throw Fault("The exception has not reached the caller.");
    }

    /// Tries again and again with more memory, until the history shows that it has worked. Before that the timeline
    /// has to stay as inUntilThen has it.
    void RunShortOfMemory(const std::function<void()>& inRun, const TimelineState& inUntilThen)
    {
        const UInt32 count = mExecutor->GetUndoableActionCount();
        const Shortage shortage = mDice.Pick({Shortage::kOnce, Shortage::kLasting});
        for (SInt64 number = mDice.Between(0, kFewAllocations);; number += mDice.Between(1, kFewAllocations + number)) {
            {
                const FailingAllocation failure(number, shortage);
                try {
                    inRun();
                } catch (const std::bad_alloc&) {
                }
                mHasLostMessages = failure.HasFailed();
            }
            if (mExecutor->GetUndoableActionCount() != count) return;
            if (!mHasLostMessages) throw Fault("The edit has failed with all the memory that it asked for.");
            ExpectFailed("Allocation " + std::to_string(number), "(out of memory)", inUntilThen);
        }
    }

    void ExpectFailed(const std::string& inCause, const char* inKind, const TimelineState& inState)
    {
        ++mTally[inKind];
        Expect(inCause + " has made it fail, which", inState);
        CheckSequence(mSequence);
        mChanges.Take();
    }

    void CheckEdit(const RandomEdit& inEdit, const TimelineState& inBefore)
    {
        mState = TimelineState(*mSequence.Get());
        CheckReports("The edit");
        CheckSequence(mSequence);
        CheckFeedback(inEdit, *mSequence.Get());
        CheckSideEffects(inEdit, inBefore, mState);
        CheckAnnounced(inBefore, mState);
        if (!mDice.OneIn(4)) return;
        Travel("Undo", mState, inBefore, [&] { mExecutor->Undo(); });
        Travel("Redo", inBefore, mState, [&] { mExecutor->Redo(); });
    }

    /// Undoes or redoes the last edit.
    void Travel(const char* inName, const TimelineState& inFrom, const TimelineState& inTo,
                const std::function<void()>& inRun)
    {
        mHasLostMessages = false;
        if (mDice.OneIn(10)) RunShortOfMemory(inRun, inFrom);
        else inRun();
        Expect(inName, inTo);
        CheckSequence(mSequence);
        CheckAnnounced(inFrom, inTo);
    }

    void CheckAnnounced(const TimelineState& inFrom, const TimelineState& inTo)
    {
        const std::vector<SequenceChangedMessage> messages = mChanges.Take();
        if (!mHasLostMessages) CheckMessages(messages, inFrom, inTo);
    }

    void CheckDocuments(bool inIsDone, const std::string& inFormer)
    {
        const std::string later = Save(mProject);
        if (!inIsDone) return CheckDocument("After an edit that was not done", later, inFormer);
        mExecutor->Undo();
        CheckDocument("After undo", Save(mProject), inFormer);
        mExecutor->Redo();
        CheckDocument("After redo", Save(mProject), later);
        mChanges.Take();
        OpenOnBothRoads(later);
    }

    std::vector<IProjectRef> OpenOnBothRoads(const std::string& inDocument)
    {
        const UTF16String path = mFolder.Write("Film.vqproj", inDocument);
        std::vector<IProjectRef> projects;
        for (const Road road : {Road::kFast, Road::kGeneral}) {
            const std::string when = road == Road::kFast ? "Opened on the fast road" : "Opened on the general road";
            const IProjectRef project = projects.emplace_back(Open(path, road));
            CheckReports(when);
            CheckSequence(GetSequence(project));
            const std::string timeline = TimelineState(*GetSequence(project).Get()).ToText();
            if (timeline != mState.ToText()) throw Fault(when + ", the timeline is\n" + timeline);
            CheckDocument(when, Save(project), inDocument);
        }
        return projects;
    }

    void Expect(const std::string& inWhat, const TimelineState& inExpected)
    {
        CheckReports(inWhat);
        if (TimelineState(*mSequence.Get()) != inExpected) throw Fault(inWhat + " has left another timeline.");
    }

    void CheckReports(const std::string& inWhat)
    {
        const std::vector<std::string> reports = mReports.Take();
        if (!reports.empty()) throw Fault(inWhat + " has reported: " + reports.front());
    }

    Dice& mDice;
    Tally& mTally;
    const bool mIsThorough = GetSetting("CORVEL_THOROUGH", 0) != 0;
    const TestFolder mFolder;
    TestReports mReports;

    const IProjectRef mProject;
    const IExecutorRef mExecutor{mProject};
    const SequenceRef mSequence = GetSequence(mProject);
    RandomEditor mEditor;
    Hears<SequenceChangedMessage> mChanges{mSequence};
    /// After the last edit that was done.
    TimelineState mState{*mSequence.Get()};
    /// Memory that runs out after the change has been made costs its messages.
    bool mHasLostMessages = false;
};

void RunSeries(UInt64 inSeed, Tally& ioTally)
{
    Dice dice(inSeed);
    const ApplicationOfType application(PickApplicationType(dice));
    const bool leavesFrames = !dice.OneIn(3);
    IProjectRef project = MakeProjectToEdit(dice);
    for (UInt32 round = 0; round < kRoundsInSeries; ++round)
        project = Round(dice, project, leavesFrames, ioTally).Run();
}

TEST(RandomEdits, LeaveASoundTimelineThatUndoRedoAndDocumentsGiveBack)
{
    const auto startsLibrary = MakeObject<TestRoot>();
    constexpr UInt64 kEditsInSeries = kRoundsInSeries * kEditsInRound;
    const UInt64 seriesCount = (GetSetting("CORVEL_EDITS", kDefaultEdits) + kEditsInSeries - 1) / kEditsInSeries;
    const UInt64 firstSeed = GetSetting("CORVEL_SEED", 1);
    Tally tally;
    int faults = 0;
    for (UInt64 seed = firstSeed; seed < firstSeed + seriesCount && faults < kMostFaults; ++seed) {
        try {
            RunSeries(seed, tally);
        } catch (const std::exception& fault) {
            ADD_FAILURE() << "CORVEL_SEED=" << seed << " CORVEL_EDITS=" << kEditsInSeries << ": " << fault.what();
            ++faults;
        }
    }
    if (!std::getenv("CORVEL_EDITS")) return;
    for (const auto& [name, count] : tally) std::cout << name << ' ' << count << '\n';
}

}
}
