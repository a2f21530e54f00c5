// Long series of random edits. The environment says how they run:
//
//   CORVEL_EDITS     how many edits are made
//   CORVEL_SEED      the seed of the first series; each further series takes the next number
//   CORVEL_THOROUGH  if 1, the documents are compared around every edit, which names the one that spoils them
//
// A fault names the seed of its series, so that this alone can be run again.
#include "EditChecks.h"
#include "KeptResults.h"
#include "RandomMedia.h"
#include "TestEditing.h"
#include <CV/Clip/MasterClipFactory.h>
#include <Component/TestFilters.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/Serializer.h>
#include <Core/TestMemory.h>
#include <Project/ProjectLoader.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <array>
#include <cstdlib>
#include <map>

namespace TestEditing {
namespace {

constexpr UInt64 kDefaultEdits = 300;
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
/// Throws in the middle of an edit. mLook may ask for results before.
struct InterruptAction {
    std::function<void()> mLook;
    void Commit(const ITransactionRef&) const
    {
        mLook();
        throw Interruption();
    }
};

Plinth::ApplicationType PickApplicationType(Dice& ioDice)
{
    using namespace Plinth;
    if (!ioDice.OneIn(4)) return kApplicationType_Default;
    return ioDice.Pick({kApplicationType_CutsOffHeads, kApplicationType_MixesChannelTypes});
}

/// An empty sequence, followed by the clips to fill it with. The last of them is a sequence too.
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
        CreateMasterClip({u"film", duration, /*inHasVideo=*/true, ZB::kAudioChannelType_Stereo}),
        CreateMasterClip({u"long", duration * 10, /*inHasVideo=*/true, ZB::kAudioChannelType_Stereo}),
        CreateMasterClip({u"mute", duration, /*inHasVideo=*/true, {}}),
        CreateMasterClip({u"sound", duration, /*inHasVideo=*/false, ZB::kAudioChannelType_Stereo}),
        CreateMasterClip({u"mono", duration, /*inHasVideo=*/true, ZB::kAudioChannelType_Mono}),
        MasterClipFactory::CreateMasterClip(SequenceTestUtils::CreateFilledSequence(1, 1, duration), {})};
    const IProjectRef project = MakeProject();
    for (const IMasterClipRef& clip : clips)
        Add(project, project->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(clip)});
    return project;
}

/// The places of the two sequences in what is kept for each. Their IDs are one higher.
constexpr std::size_t kOuter = 0, kNested = 1;

SequenceRef GetSequence(const IProjectRef& inProject, std::size_t inPlace)
{
    return SequenceRef(inProject->FindSequence(static_cast<UInt32>(inPlace + 1)));
}

/// The master clips that the sequence can play.
std::vector<IMasterClipRef> GetSources(const IProjectRef& inProject, std::size_t inPlace)
{
    std::vector<IMasterClipRef> sources;
    for (const IProjectItemRef& item : GetItems(inProject->GetRootProjectItem())) {
        const IMasterClipRef source = IClipProjectItemRef(item)->GetMasterClip();
        const ISequenceRef played = GetPlayedSequence(source->GetClip(kMediaType_Any, 0)->GetContent());
        if (!played || (inPlace == kOuter && played == ISequenceRef(GetSequence(inProject, kNested))))
            sources.push_back(source);
    }
    return sources;
}

using ProjectState = std::array<TimelineState, 2>;

ProjectState ReadState(const IProjectRef& inProject)
{
    return {TimelineState(*GetSequence(inProject, kOuter).Get()),
            TimelineState(*GetSequence(inProject, kNested).Get())};
}

std::string ToText(const ProjectState& inState)
{
    return inState[kOuter].ToText() + " nested:\n" + inState[kNested].ToText();
}

std::string DescribeResults(const IProjectRef& inProject)
{
    return TestEditing::DescribeResults(GetSequence(inProject, kOuter)) +
           TestEditing::DescribeResults(GetSequence(inProject, kNested));
}

void CheckSequences(const IProjectRef& inProject)
{
    for (const std::size_t place : {kOuter, kNested}) {
        const SequenceRef sequence = GetSequence(inProject, place);
        CheckSequence(sequence);
        CheckSequence(SequenceRef(sequence->Clone()));
    }
}

std::string Save(const IProjectRef& inProject)
{
    std::string text;
    if (!ResultSucceeded(inProject->Save({}, text))) throw Fault("The project cannot be saved.");
    return text;
}

enum class Road { kFast, kGeneral };

IProjectRef Open(const UTF16String& inPath, Road inRoad, bool inHasEffects = true)
{
    UlvoUnknownRef object;
    if (inRoad == Road::kFast) ProjectLoader::LoadProject(inPath, {}, object);
    else Serializer::LoadObject(inPath, ImmutableString::CreateStatic("Project"), {}, object);
    const IProjectRef project(object);
    if (!project) throw Fault("The document is refused.");
    const auto host = MakeObject<TestEffectLoadSupport>(kProjectLoadType_Open, project);
    if (inHasEffects) {
        host->InstallIntrinsic();
        host->InstallVideo(RandomEditor::kVideoEffect);
        host->InstallAudio(RandomEditor::kAudioEffect, {0.5f}, RandomEditor::kEffectDelay);
    }
    project->PostProcessLoad(host, {});
    return project;
}

/// Edits one project, and throws a Fault that tells the edit and the timelines as soon as something does not hold.
class Round {
public:
    Round(Dice& ioDice, const IProjectRef& inProject, bool inLeavesFrames, Tally& ioTally)
        : mDice(ioDice), mTally(ioTally), mLeavesFrames(inLeavesFrames), mProject(inProject)
    {
        mExecutor->Clear();
        mExecutor->GetUndoStack()->SetMaxUndoDepth(kEditsInRound);
    }

    /// Answers the project in which to go on: this one, or one that was opened from its document.
    IProjectRef Run()
    {
        const std::string former = Save(mProject);
        const ProjectState formerState = mState;
        while (mExecutor->GetUndoableActionCount() < kEditsInRound) TryEdit();

        const std::string later = Save(mProject);
        mExecutor->Undo(kEditsInRound);
        Expect("Undoing all", formerState);
        CheckResults();
        if (!mHasOtherMedia) CheckDocument("After undoing all", Save(mProject), former, GetGrowingElements());
        mHasOtherMedia = false;
        if (mDice.OneIn(2)) ChangeMedia(formerState);
        mExecutor->Redo(kEditsInRound);
        Expect("Redoing all", mState);
        CheckResults();
        const std::string last = Save(mProject);
        if (!mHasOtherMedia) CheckDocument("After redoing all", last, later, GetGrowingElements());
        const std::vector<IProjectRef> opened = OpenOnBothRoads(last);
        if (mDice.OneIn(2)) return mProject;
        DisturbHistory();
        return mDice.Pick(opened);
    }

private:
    /// Undo and redo have to go on after a change that the history does not know. What they bring back may lie over
    /// something else, but every clip has a length, and the sequences can still be copied and saved.
    void DisturbHistory()
    {
        const RandomEdit change = mSubjects[kOuter].mEditor.MakeEdit(mState[kOuter]);
        // An undo may close a circle of routes.
        const std::string name = change.mName;
        const bool isOfMixer = name == "Route" || name == "ChangeSubmixes" || name == "ChangeStrip";
        if (!change.mAction || isOfMixer) return;
        try {
            mExecutor->ExecuteWithoutUndo(change.mAction, /*inNotify=*/true, /*inQuiet=*/false);
        } catch (const std::exception&) {
            return; // refused
        }
        try {
            for (UInt32 left = kEditsInRound; left > 0;) {
                const auto count = static_cast<UInt32>(mDice.Between(1, left));
                mExecutor->Undo(count);
                left -= count;
                CheckDisturbed();
            }
            mExecutor->Redo(kEditsInRound);
            CheckDisturbed();
            const UTF16String path = mFolder.Write("Disturbed.vqproj", Save(mProject));
            for (const Road road : {Road::kFast, Road::kGeneral}) Open(path, road);
        } catch (const std::exception& fault) {
            std::string text = "A history with a change that it does not know: " + std::string(fault.what()) +
                               "\nthe change: " + change.mName + change.mArguments;
            for (const std::string& report : mReports.Take()) text += "\nreported: " + report;
            throw Fault(text);
        }
        TakeMessages(); // they hold sequences, whose end may be reported too
        mReports.Take();
    }

    void CheckDisturbed()
    {
        for (const std::size_t place : {kOuter, kNested}) {
            const SequenceRef sequence = GetSequence(mProject, place);
            sequence->Clone();
            for (const auto& [mediaType, group] : sequence->GetTrackGroups())
                for (const ClipTrackRef& track : group->GetClipTrackList())
                    for (const ClipTrackItemRef& clip : track->GetClipItems())
                        if (clip->GetEnd() <= clip->GetStart())
                            throw Fault(TestEditing::ToText(*clip.Get()) + " has no length.");
        }
    }

    struct Subject {
        RandomEditor mEditor;
        Hears<SequenceChangedMessage> mChanges;
    };
    enum class Direction { kBack, kForward };

    Subject MakeSubject(std::size_t inPlace) const
    {
        const SequenceRef sequence = GetSequence(mProject, inPlace);
        return {{mDice, sequence, GetSources(mProject, inPlace), {mLeavesFrames, /*mTravels=*/inPlace == kOuter}},
                Hears<SequenceChangedMessage>(sequence)};
    }

    /// A content never gets shorter for its clips, also not by undo. Speed curves grow with it, and the points of a clip
    /// that plays backwards count from its end. ProjectState has what must stay of these. An undo changes a marker once more,
    /// since a copy of its film may be older than that.
    static Elements GetGrowingElements()
    {
        return {"InPoint", "OutPoint", "Keyframes", "UpperBound", "EditedMarkers Version=\"1\""};
    }

    void TryEdit()
    {
        const ProjectState before = mState;
        mEdited = mEditsNested && mDice.OneIn(4) ? kNested : kOuter;
        RandomEdit edit;
        try {
            const std::string document = mIsThorough ? Save(mProject) : "";
            edit = mSubjects[mEdited].mEditor.MakeEdit(before[mEdited]);
            if (edit.mIsTrial) mReports.Take(); // of an offset that the query would not answer
            Expect("The query", before);
            if (mHearsClips) mTies.Follow(before[mEdited]);
            bool isDone = edit.mAction && Execute(edit);
            if (isDone) CheckEdit(edit, before);
            const bool hasRoom = mExecutor->GetUndoableActionCount() < kEditsInRound;
            if (isDone && !edit.mRunsOnce && hasRoom && mDice.OneIn(25)) RunAgain(edit.mAction);
            if (isDone && edit.mIsTrial) {
                Travel(Direction::kBack, mState, before);
                mState = before;
                isDone = false;
            }
            if (mIsThorough) CheckDocuments(isDone, document);
            if (mDice.OneIn(15)) Jump();
            if (mDice.OneIn(15)) ChangeMedia(mState);
            if (mDice.OneIn(25)) EditUnheard();
        } catch (const std::exception& fault) {
            std::string text = std::string(fault.what()) + "\nin: " + edit.mName + edit.mArguments;
            if (mEdited == kNested) text += ", in the nested sequence";
            for (const std::string& report : mReports.Take()) text += "\nreported: " + report;
            throw Fault(text + "\nbefore:\n" + ToText(before) + "now:\n" + ToText(ReadState(mProject)));
        }
    }

    /// Now and then the edit is made to fail first. Answers whether it was done in the end.
    bool Execute(const RandomEdit& inEdit)
    {
        if (inEdit.mIsRefused || inEdit.mMayBeRefused) {
            const bool isDone = IsDone(inEdit.mAction);
            if (isDone && inEdit.mIsRefused) throw Fault("The edit was not refused.");
            if (isDone) ++mTally[inEdit.mName];
            return isDone;
        }
        if (mDice.OneIn(25)) ExpectInterruption(inEdit.mAction);
        if (mDice.OneIn(25)) RunShortOfMemory([&] { mExecutor->Execute(inEdit.mAction); }, Direction::kForward, mState);
        else if (!ResultSucceeded(mExecutor->Execute(inEdit.mAction))) throw Fault("The edit has failed.");
        ++mTally[inEdit.mName];
        if (mEdited == kNested) ++mTally["(in the nested sequence)"];
        return true;
    }

    /// Whether the edit is done. Otherwise it was refused, and has changed nothing.
    bool IsDone(const IActionRef& inAction)
    {
        const TrackItemGroupRef selection(GetSequence(mProject, mEdited)->GetCurrentSelection());
        const TrackItemGroup::Items selected = selection->GetTrackItems();
        try {
            mExecutor->Execute(inAction);
            return true;
        } catch (const std::exception&) {
            mReports.Take();
            ExpectFailed("A refusal", "(refused)", mState);
            if (selection->GetTrackItems() != selected) throw Fault("A refusal has changed the current selection.");
            return false;
        }
    }

    /// Nobody has asked a query about it this time.
    void RunAgain(const IActionRef& inAction)
    {
        const ProjectState before = mState;
        const UInt32 count = mExecutor->GetUndoableActionCount();
        if (!IsDone(inAction)) return;
        mReports.Take();
        CheckSequence(GetSequence(mProject, mEdited));
        if (mExecutor->GetUndoableActionCount() > count) mExecutor->Undo();
        ExpectFailed("A second run, undone,", "(run again)", before);
    }

    void ExpectInterruption(const IActionRef& inAction)
    {
        const bool looks = mDice.OneIn(2);
        const auto look = [&] {
            if (looks) DescribeResults(mProject);
        };
        try {
            mExecutor->Execute(CompoundAction::Create({inAction, CreateAction(InterruptAction{look})}));
        } catch (const Interruption&) {
            ExpectFailed("An exception at its end", "(interrupted)", mState);
            return CheckResults();
        }
        throw Fault("The exception has not reached the caller.");
    }

    /// Tries again and again with more memory, until the history shows that it has worked. Before that the timelines
    /// have to stay as inUntilThen has them.
    void RunShortOfMemory(const std::function<void()>& inRun, Direction inDirection, const ProjectState& inUntilThen)
    {
        const UInt32 count = mExecutor->GetUndoableActionCount();
        const Shortage shortage = mDice.Pick({Shortage::kOnce, Shortage::kLasting});
        bool wasShort = false;
        for (SInt64 number = mDice.Between(0, kFewAllocations);; number += mDice.Between(1, kFewAllocations + number)) {
            {
                const FailingAllocation failure(number, shortage);
                try {
                    inRun();
                } catch (const std::bad_alloc&) {
                }
                wasShort = failure.HasFailed();
            }
            if (mExecutor->GetUndoableActionCount() != count) break;
            if (!wasShort) throw Fault("The edit has failed with all the memory that it asked for.");
            ExpectFailed("Allocation " + std::to_string(number), "(out of memory)", inUntilThen);
        }
        if (!wasShort) return;
        if (shortage == Shortage::kOnce) CheckResults(); // there was memory for a second try

        // Memory that runs out after the change has been made costs its messages. There and back sends them again.
        Go(inDirection == Direction::kBack ? Direction::kForward : Direction::kBack);
        Go(inDirection);
    }

    void Go(Direction inDirection)
    {
        if (inDirection == Direction::kBack) mExecutor->Undo();
        else mExecutor->Redo();
    }

    void ExpectFailed(const std::string& inCause, const char* inKind, const ProjectState& inState)
    {
        ++mTally[inKind];
        Expect(inCause + " has made it fail, which", inState);
        CheckSequence(GetSequence(mProject, mEdited));
        TakeMessages();
    }

    void CheckEdit(const RandomEdit& inEdit, const ProjectState& inBefore)
    {
        mState = ReadState(mProject);
        CheckReports("The edit");
        CheckChange(inBefore, mState);
        CheckFeedback(inEdit, *GetSequence(mProject, mEdited).Get());
        CheckSideEffects(inEdit, inBefore[mEdited], mState[mEdited]);
        const std::size_t other = mEdited == kOuter ? kNested : kOuter;
        if (mState[other] != inBefore[other]) throw Fault("The other sequence has changed.");
        if (!mDice.OneIn(4)) return;
        Travel(Direction::kBack, mState, inBefore);
        Travel(Direction::kForward, inBefore, mState);
    }

    /// Undoes or redoes the last edit.
    void Travel(Direction inDirection, const ProjectState& inFrom, const ProjectState& inTo)
    {
        if (mDice.OneIn(10)) RunShortOfMemory([&] { Go(inDirection); }, inDirection, inFrom);
        else Go(inDirection);
        Expect(inDirection == Direction::kBack ? "Undo" : "Redo", inTo);
        CheckChange(inFrom, inTo);
    }

    /// Undoes and redoes several edits as one.
    void Jump()
    {
        const auto count = static_cast<UInt32>(mDice.Between(2, 12));
        if (count > mExecutor->GetUndoableActionCount()) return;
        ++mTally["(several undone as one)"];
        mExecutor->Undo(count);
        CheckResults();
        if (mDice.OneIn(2)) ChangeMedia(ReadState(mProject));
        mExecutor->Redo(count);
        Expect("Redoing " + std::to_string(count) + " edits as one", mState);
        CheckResults();
        TakeMessages();
    }

    /// Other media come behind the clips of one sequence, which go on showing the same.
    void ChangeMedia(const ProjectState& inState)
    {
        std::vector<TrackItemRef> clips;
        for (const TrackState& track : inState[mDice.OneIn(2) ? kOuter : kNested].GetTracks())
            for (const ItemState& clip : track.mClips) clips.push_back(clip.mItem);
        const std::string change = RandomMedia(mDice, mProject).Change(clips);
        if (change.empty()) return;
        ++mTally["(other media)"];
        mHasOtherMedia = true;
        try {
            Expect(change, inState);
            CheckResults();
        } catch (const Fault& fault) {
            throw Fault(fault.what() + ("\nafter " + change));
        }
        TakeMessages();
    }

    /// Mutes or unmutes a clip without notification, and takes that back.
    void EditUnheard()
    {
        const SequenceRef sequence = GetSequence(mProject, mEdited);
        std::vector<ClipTrackItemRef> items;
        for (const auto& [mediaType, group] : sequence->GetTrackGroups())
            for (const ClipTrackRef& track : group->GetClipTrackList())
                for (const ClipTrackItemRef& item : track->GetClipItems()) items.push_back(item);
        if (items.empty()) return;
        TakeMessages(); // the last round has left some
        const ClipTrackItemRef item = mDice.Pick(items);
        for (const bool isMuted : {!item->IsMuted(), item->IsMuted()}) {
            mExecutor->ExecuteWithoutUndo(item->CreateSetMutedAction(isMuted), /*inNotify=*/false, /*inQuiet=*/false);
            CheckResults();
        }
        Expect("An edit without notification and its reverse", mState);
        if (!TakeMessages().empty()) throw Fault("Listeners have heard of an edit without notification.");
    }

    void CheckChange(const ProjectState& inFrom, const ProjectState& inTo)
    {
        CheckSequence(GetSequence(mProject, mEdited));
        CheckMessages(TakeMessages(), inFrom[mEdited], inTo[mEdited]);
        mTies.Check(inFrom[mEdited], inTo[mEdited]);
        // Not every time: changes that nobody has asked about have to add up.
        if (mDice.OneIn(2)) CheckResults();
    }

    /// Answers those of the edited sequence.
    std::vector<SequenceChangedMessage> TakeMessages()
    {
        const std::array messages{mSubjects[kOuter].mChanges.Take(), mSubjects[kNested].mChanges.Take()};
        return messages[mEdited];
    }

    void CheckResults()
    {
        // The nested one first: checking the outer one renews its hashes too.
        for (const std::size_t place : {kNested, kOuter}) CheckKeptResults(GetSequence(mProject, place));
    }

    void CheckDocuments(bool inIsDone, const std::string& inFormer)
    {
        const std::string later = Save(mProject);
        if (!inIsDone) return CheckDocument("After an edit that was not done", later, inFormer);
        mExecutor->Undo();
        CheckDocument("After undo", Save(mProject), inFormer, GetGrowingElements());
        mExecutor->Redo();
        CheckDocument("After redo", Save(mProject), later);
        TakeMessages();
        OpenOnBothRoads(later);
    }

    std::vector<IProjectRef> OpenOnBothRoads(const std::string& inDocument)
    {
        const UTF16String path = mFolder.Write("Film.vqproj", inDocument);
        const std::string results = DescribeResults(mProject);
        std::vector<IProjectRef> projects;
        for (const Road road : {Road::kFast, Road::kGeneral}) {
            const std::string when = road == Road::kFast ? "Opened on the fast road" : "Opened on the general road";
            const IProjectRef project = projects.emplace_back(Open(path, road));
            CheckReports(when);
            CheckSequences(project);
            CheckDocument(when + ", in the timelines", ToText(ReadState(project)), ToText(mState));
            CheckDocument(when, Save(project), inDocument);
            CheckDocument(when + ", in the results", DescribeResults(project), results);
            CheckDocument(when + ", without its effects", Save(Open(path, road, /*inHasEffects=*/false)), inDocument,
                          {"Preroll"}); // which comes back with the delay of the effects
        }
        return projects;
    }

    void Expect(const std::string& inWhat, const ProjectState& inExpected)
    {
        CheckReports(inWhat);
        const ProjectState state = ReadState(mProject);
        if (state == inExpected) return;
        CheckDocument(inWhat + " has left another timeline", ToText(state), ToText(inExpected));
        throw Fault(inWhat + " has left other objects, or times that differ by ticks.");
    }

    void CheckReports(const std::string& inWhat)
    {
        const std::vector<std::string> reports = mReports.Take();
        if (!reports.empty()) throw Fault(inWhat + " has reported: " + reports.front());
    }

    Dice& mDice;
    Tally& mTally;
    const bool mIsThorough = GetSetting("CORVEL_THOROUGH", 0) != 0;
    const bool mLeavesFrames;
    const bool mEditsNested = mDice.OneIn(2);
    /// Not always: clips that nobody listens to move without a message.
    const bool mHearsClips = mDice.OneIn(2);
    const TestFolder mFolder;
    TestReports mReports;
    TieListener mTies;

    const IProjectRef mProject;
    const IExecutorRef mExecutor{mProject};
    std::array<Subject, 2> mSubjects{MakeSubject(kOuter), MakeSubject(kNested)};
    /// The sequence of the last edit.
    std::size_t mEdited = kOuter;
    bool mHasOtherMedia = false;
    /// After the last edit that was done.
    ProjectState mState = ReadState(mProject);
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
    const ExactCutlists cutlists;
    const TestIntrinsicFactories factories;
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
