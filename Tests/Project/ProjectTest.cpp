/*
 * Drives a project through the calls a host makes: edits and undo, saving, loading, copying and
 * the pass after a load. The fixture supplies a started library and a project; what is saved goes
 * into a temporary folder and is compared as text or as a short picture of the item tree. Three
 * progress classes look inside the long calls: one records and cancels, one does work at each
 * step, so that edits and further saves fall into a running save, and one balances the announced
 * steps. Further tests cover settings, previews, scratch folders and sequence numbers.
 */
#include "TestLoadSupport.h"
#include "TestProject.h"
#include "TestSequence.h"
#include <CV/Clip/IClip.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/IProperties.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Core/CompoundAction.h>
#include <Core/PostProcessContext.h>
#include <Core/Serializer.h>
#include <Core/TestAction.h>
#include <FileCache/TestMedia.h>
#include <Project/Project.h>
#include <Project/ProjectItem.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/TestFolder.h>
#include <gmock/gmock.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class ProjectTest : public testing::Test {
protected:
    static std::string GetText(const IProjectRef& inProject)
    {
        std::string text;
        EXPECT_TRUE(ResultSucceeded(inProject->Save({}, text)));
        return text;
    }
    void AddSomething() { Add(mProject, mProject->GetRootProjectItem(), {MakeBin("A")}); }

    StartedLibrary mLibrary;
    IProjectRef mProject = MakeProject();
};

TEST_F(ProjectTest, DirtyStateFollowsTheHistoryBackToTheSavedState)
{
    const TestFolder folder;
    const IExecutorRef executor(mProject);
    Hears<ProjectDirtyMessage> dirty(mProject);
    // Asks for the state and for at least one message since the previous call, so each change has
    // to be announced as well as made. __builtin_LINE as a default argument gives the line of the
    // caller, which SCOPED_TRACE adds to a failure.
    const auto expect = [&](bool inIsDirty, int inLine = __builtin_LINE()) {
        SCOPED_TRACE(inLine);
        EXPECT_EQ(mProject->IsProjectDirty(), inIsDirty);
        const auto messages = dirty.Take();
        ASSERT_FALSE(messages.empty());
        EXPECT_EQ(messages[0].mParam1, mProject); // the object that hosts know
    };
    EXPECT_FALSE(mProject->IsProjectDirty());
    AddSomething();
    expect(true);
    executor->Undo();
    expect(false);
    executor->Redo();
    expect(true);
    // With false the file is only a copy and the project stays dirty; with true it becomes the
    // project's own file and the state counts as saved.
    EXPECT_TRUE(ResultSucceeded(mProject->Save(folder.GetPath("Copy.vqproj"), false, {})));
    EXPECT_TRUE(mProject->IsProjectDirty());
    EXPECT_TRUE(ResultSucceeded(mProject->Save(folder.GetPath("Film.vqproj"), true, {})));
    expect(false);
    AddSomething();
    // The save was made after one edit, and a second has followed. Undoing both goes behind the
    // saved state, which is as dirty as being ahead of it; one redo returns to it.
    executor->Undo(2);
    expect(true);
    executor->Redo();
    expect(false);
    mProject->MarkProjectAsDirty();
    expect(true);
    // Redo and undo end at the saved place in the history, where the project would be clean had it
    // not been marked.
    executor->Redo();
    executor->Undo();
    expect(true); // until the next save
    mProject->Save(folder.GetPath("Film.vqproj"), true, {});
    expect(false);
    Ulvo::StationUtils::BroadcastMessage(ImmutableString::CreateStatic("cv.preferences.changed"),
                                         PreferencesScratchDisksChangedMessage());
    expect(true);
}

TEST_F(ProjectTest, ASecondHistoryLeavesNoEditUnnoticed)
{
    const TestFolder folder;
    const IArbitraryStackExecutorRef executor(mProject);
    const IProjectItemRef first = MakeBin("A"), second = MakeBin("B");
    Add(mProject, mProject->GetRootProjectItem(), {first, second});
    const auto save = [&] { mProject->Save(folder.GetPath("Film.vqproj"), true, {}); };
    const IUndoStackRef other = CreateFreeUndoStack();
    const auto rename = [](const IProjectItemRef& inItem) {
        return IProjectItemActionsRef(inItem)->CreateRenameItemAction(u"Renamed");
    };
    save();
    IExecutorRef(mProject)->Execute(rename(first));
    executor->Execute(rename(second), {}, other);
    // The project's own history is back where it was saved, but the rename in the other one still
    // stands, so comparing one position is not enough.
    IExecutorRef(mProject)->Undo();
    EXPECT_TRUE(mProject->IsProjectDirty());
    executor->Undo(1, other);

    IExecutorRef(mProject)->Redo();
    save();
    executor->Redo(1, other);
    // This time the save lies after the first rename. Undo and redo bring the project's own
    // history back to it, and only the other history, one edit ahead, keeps the project dirty
    // until it is undone too.
    IExecutorRef(mProject)->Undo();
    IExecutorRef(mProject)->Redo();
    EXPECT_TRUE(mProject->IsProjectDirty());
    executor->Undo(1, other);
    EXPECT_FALSE(mProject->IsProjectDirty());
}

TEST_F(ProjectTest, SavingUnderAnotherNameMakesThatTheProjectsFile)
{
    const TestFolder folder;
    const auto project = Project::Create(u"Untitled", MakeObject<ProjectSettings>());
    EXPECT_EQ(project->GetFullPath(), u"Untitled");
    EXPECT_EQ(project->GetRootProjectItem()->GetName(), u"Untitled");
    const ConstString key = INodePrivateRef(project->GetRootProjectItem())->GetProjectKey();
    Hears<ProjectNameChangedMessage> renamed(project);
    project->Save(folder.GetPath("Copy.vqproj"), false, {});
    EXPECT_EQ(renamed.Take().size(), 0u);
    project->Save(folder.GetPath("Film.vqproj"), true, {});
    EXPECT_EQ(renamed.Take().size(), 1u);
    EXPECT_EQ(project->GetName(), u"Film.vqproj");
    EXPECT_EQ(project->GetFullPath(), folder.GetPath("Film.vqproj"));
    // The key belongs to the open project and not to its path: it outlives the new name, and a
    // second project created with the same path gets another.
    EXPECT_EQ(INodePrivateRef(project->GetRootProjectItem())->GetProjectKey(), key);
    const auto copy = Project::Create(project->GetFullPath(), MakeObject<ProjectSettings>());
    EXPECT_NE(INodePrivateRef(copy->GetRootProjectItem())->GetProjectKey(), key);
    EXPECT_EQ(folder.Read("Copy.vqproj"), folder.Read("Film.vqproj"));
}

TEST_F(ProjectTest, BothRoadsGiveTheSameProject)
{
    const TestFolder folder;
    const IProjectItemRef bin = MakeBin("A & B"), file = MakeFile("1");
    Add(mProject, mProject->GetRootProjectItem(), {bin, MakeBin(""), MakeFile("2")});
    Add(mProject, bin, {file});
    IPropertiesRef(file)->SetValue(ImmutableString::CreateStatic("Label"), SInt32(3), true);
    const SInt64 fileID = INodeRef(file)->GetID();
    mProject->SetCurrentWorkspaceName("Cut");
    mProject->Save(folder.GetPath("Film.vqproj"), true, {});
    const std::string text = GetText(mProject), tree = GetTree(mProject->GetRootProjectItem());
    mProject.Clear();

    UlvoUnknownRef fast, general;
    EXPECT_TRUE(ResultSucceeded(ProjectLoader::LoadProject(folder.GetPath("Film.vqproj"), {}, fast)));
    EXPECT_TRUE(ResultSucceeded(
        Serializer::LoadObject(folder.GetPath("Film.vqproj"), ImmutableString::CreateStatic("Project"), {}, general)));
    // A project loaded by ProjectLoader, one loaded by the general Serializer and a copy of the
    // first must all give the text and the tree of the original, and start with nothing to undo.
    for (const IProjectRef& project : {IProjectRef(fast), IProjectRef(general), IProjectRef(fast)->CopyProject({})}) {
        ASSERT_TRUE(project);
        EXPECT_EQ(GetText(project), text);
        EXPECT_EQ(GetTree(project->GetRootProjectItem()), tree);
        EXPECT_FALSE(IExecutorRef(project)->CanUndo());
        const IProjectItemRef loadedFile(project->FindNode(fileID));
        ASSERT_TRUE(loadedFile);
        EXPECT_EQ(loadedFile->GetParent(), GetItems(project->GetRootProjectItem())[0]);
        EXPECT_GT(INodeRef(loadedFile->GetParent())->GetID(), fileID);
    }
}

TEST_F(ProjectTest, OldAndDamagedDocumentsAreTakenForWhatTheyAre)
{
    const TestFolder folder;
    AddSomething();
    const std::string text = GetText(mProject);
    // Each case changes the first occurrence of mOld. The first case finds the empty text at place
    // 0 and replaces nothing, so the current document loads as 25. Versions 15 and 25 are the ends
    // of the range that loads, 14 and 26 lie just outside, and an older document reports its own
    // number rather than the current one.
    const struct {
        const char *mOld, *mNew;
        Result mResult;
        UInt32 mLoadedVersion;
    } cases[] = {
        {"", "", 0, 25},
        {" Version=\"25\"", " Version=\"22\"", 0, 22},
        {" Version=\"25\"", " Version=\"21\"", 0, 21},
        {" Version=\"25\"", " Version=\"15\"", 0, 15},
        {" Version=\"25\"", " Version=\"14\"", kResult_ObjectVersionTooOld, 0},
        {" Version=\"25\"", " Version=\"26\"", kResult_ObjectVersionTooNew, 0},
        {"RootProjectItem ObjectURef", "OtherProjectItem ObjectURef", kResult_DocumentUnreadable, 0},
        {"62ad66dd-0dcd-42da-a660-6d8fbde94876", "dbfd6653-24da-480e-a35e-ba45e9504e4b",
         Ulvo::kResult_InterfaceNotSupported, 0}, // a bin in its place
    };
    for (const auto& [old, now, expected, loadedVersion] : cases) {
        std::string changed = text;
        const std::size_t place = changed.find(old);
        ASSERT_NE(place, std::string::npos) << old;
        changed.replace(place, std::string_view(old).size(), now);
        ProjectRef project;
        const TestReports reports;
        const Result result = Project::Load(folder.Write("Film.vqproj", changed), {}, project);
        EXPECT_EQ(ResultSucceeded(result) ? 0 : result, expected) << now;
        EXPECT_EQ(bool(project), expected == 0) << now;
        EXPECT_EQ(project ? project->GetLoadedVersion() : 0, loadedVersion);
    }
}

TEST_F(ProjectTest, DamagedTreesAreMadeSound)
{
    const TestFolder folder;
    const IProjectItemRef bin = MakeBin("A"), inner = MakeBin("B"), file = MakeFile("1"), other = MakeFile("2");
    Add(mProject, mProject->GetRootProjectItem(), {bin, other});
    Add(mProject, bin, {inner, file});
    mProject->Save(folder.GetPath("Film.vqproj"), false, {});
    const auto getReference = [](const IProjectItemRef& inItem) {
        return "ObjectURef=\"" + Ulvo::MakeStdString(IUniqueSerializeableRef(inItem)->GetUniqueID().AsString()) + '"';
    };
    // Each case puts a reference to the second item where the first was listed, and gives the tree
    // that must result; the sound tree is A(B() 1) 2. In the first case the root lists A and file
    // 1, which A lists as well, so file 1 is dropped from the root and 2 is gone: A(B() 1).
    const std::tuple<IProjectItemRef, IProjectItemRef, const char*> cases[] = {
        {other, file, "A(B() 1)"}, // listed in two bins: it stays in the first
        {file, inner, "A(B()) 2"},
        {inner, bin, "A(1) 2"},                             // a bin in itself
        {file, mProject->GetRootProjectItem(), "A(B()) 2"}, // a circle: no bin holds the root bin
    };
    for (const auto& [item, inItsPlace, tree] : cases) {
        std::string text = folder.Read("Film.vqproj");
        const std::size_t place = text.find(getReference(item));
        ASSERT_NE(place, std::string::npos) << getReference(item);
        text.replace(place, getReference(item).size(), getReference(inItsPlace));
        const UTF16String path = folder.Write("Damaged.vqproj", text);
        UlvoUnknownRef fast, general;
        ProjectLoader::LoadProject(path, {}, fast);
        Serializer::LoadObject(path, ImmutableString::CreateStatic("Project"), {}, general);
        for (const IProjectRef& project : {IProjectRef(fast), IProjectRef(general)}) {
            ASSERT_TRUE(project);
            EXPECT_EQ(GetTree(project->GetRootProjectItem()), tree);
            // Walks the repaired tree, which has to come to an end even where the document held a
            // circle.
            project->PostProcessLoad(MakeObject<TestLoadSupport>(), {});
        }
    }
}

class Progress : public IProgress { // writes down what it hears, and cancels at one step of it
    ULVO_OBJECT(Progress, IProgress)
public:
    // mSteps counts up from 0, so the default of -1 is never met and nothing is canceled.
    explicit Progress(SInt64 inCancelAt = -1) : mCancelAt(inCancelAt) {}
    void StartRange(SInt64 inParentSteps, SInt64 inSteps) override
    {
        mCalls += '(' + std::to_string(inParentSteps) + '/' + std::to_string(inSteps) + ' ';
    }
    // Counts the calls, not inSteps, and cancels by answering true at call number mCancelAt. Once
    // the range 18/2 has been opened, a step is written down only straight after a range has
    // closed. This keeps the steps taken inside it out of mCalls, while the last one of the outer
    // range still shows.
    bool Advance(SInt64 inSteps) override
    {
        // Not those of the writer.
        if (mCalls.find("18/2") == std::string::npos || mCalls.ends_with(") ")) mCalls += std::to_string(inSteps) + ' ';
        return mSteps++ == mCancelAt;
    }
    void EndRange() override { mCalls += ") "; }
    std::string mCalls;
    SInt64 mSteps = 0;
    const SInt64 mCancelAt;
};

TEST_F(ProjectTest, CanceledSaveLeavesTheFileAndTheProjectAsTheyWere)
{
    const TestFolder folder;
    const UTF16String path = folder.GetPath("Film.vqproj");
    AddSomething();
    const auto whole = MakeObject<Progress>();
    EXPECT_TRUE(ResultSucceeded(mProject->Save(path, true, whole)));
    // The outer range announces 20 steps and takes them all: 1 before the writing, 18 for the
    // range that holds it and 1 afterwards.
    EXPECT_THAT(whole->mCalls, testing::AllOf(testing::StartsWith("(1/20 1 (18/2 ("), testing::EndsWith(") ) 1 ) ")));
    const std::string text = folder.Read("Film.vqproj");
    AddSomething();
    for (const SInt64 step : {SInt64(0), SInt64(1), whole->mSteps / 2, whole->mSteps - 3}) {
        const auto progress = MakeObject<Progress>(step);
        EXPECT_EQ(mProject->Save(path, true, progress), kResult_Canceled) << step;
        EXPECT_EQ(folder.Read("Film.vqproj") == text, true);
        EXPECT_TRUE(mProject->IsProjectDirty());
        // Film.vqproj alone is there, so no partial file may stay behind.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.GetNative()), {}), 1);
        EXPECT_EQ(std::count(progress->mCalls.begin(), progress->mCalls.end(), '('),
                  std::count(progress->mCalls.begin(), progress->mCalls.end(), ')'));
    }
    // A save that fails for want of a folder must not move the project to the new path.
    EXPECT_EQ(mProject->Save(folder.GetPath("no folder/Film.vqproj"), true, {}), kResult_FileNotCreated);
    EXPECT_EQ(mProject->GetFullPath(), path);
}

struct Busy : IProgress { // a window that lets the user go on: does something at each step
    ULVO_OBJECT(Busy, IProgress)
public:
    explicit Busy(std::function<void(int)> inWork) : mWork(std::move(inWork)) {}
    void StartRange(SInt64, SInt64) override { mWork(mStep++); }
    // Steps are numbered through all three kinds of calls, where Progress counts Advance alone.
    // The number has moved on before the work runs, and the false says that nothing is canceled
    // from here.
    bool Advance(SInt64) override { return mWork(mStep++), false; }
    void EndRange() override { mWork(mStep++); }
    const std::function<void(int)> mWork;
    int mStep = 0;
};

TEST_F(ProjectTest, WhatIsEditedDuringASaveIsStillToBeSaved)
{
    const TestFolder folder;
    const UTF16String path = folder.GetPath("Film.vqproj");
    const IExecutorRef executor(mProject);
    AddSomething();
    const auto count = MakeObject<Busy>([](int) {});
    mProject->Save(path, true, count);
    const std::string before = folder.Read("Film.vqproj");
    // The idle save above tells how many steps there are; with more than 10, the steps 0, 1, 2,
    // the middle and the last are all different.
    ASSERT_GT(count->mStep, 10);
    // mChange runs inside the save and mTakeBack after it. Together they leave the content as it
    // was, so each round can be compared with the same text. A mark has no way back, hence the
    // empty function.
    struct Case {
        const char* mName;
        std::function<void()> mChange, mTakeBack;
    };
    const Case cases[] = {{"edit", [&] { AddSomething(); }, [&] { executor->Undo(); }},
                          {"undo", [&] { executor->Undo(); }, [&] { executor->Redo(); }},
                          {"mark", [&] { mProject->MarkProjectAsDirty(); }, {}}};
    for (const auto& [name, change, takeBack] : cases)
        for (const int step : {0, 1, 2, count->mStep / 2, count->mStep - 1}) {
            SCOPED_TRACE(std::string(name) + " at step " + std::to_string(step));
            const auto progress = MakeObject<Busy>([&](int inStep) {
                if (inStep == step) change();
            });
            mProject->Save(path, true, progress);
            // The file has the state from the start of the save, even when the change comes at
            // step 0. So the project is dirty afterwards, and taking the change back makes it
            // clean without another save; after a mark it stays dirty.
            EXPECT_TRUE(folder.Read("Film.vqproj") == before);
            EXPECT_TRUE(mProject->IsProjectDirty());
            if (takeBack) takeBack();
            EXPECT_EQ(mProject->IsProjectDirty(), !takeBack);
        }
}

TEST_F(ProjectTest, ADocumentIsSavedOnceAtATime)
{
    const TestFolder folder;
    const UTF16String path = folder.GetPath("Film.vqproj");
    AddSomething();
    std::set<Result> results, backups;
    // Runs at every step of the outer save. The project's own file may not be saved again
    // meanwhile, while a copy to another path goes through. Both inner saves pass no progress and
    // so do not come back here.
    const auto saveAgain = MakeObject<Busy>([&](int) {
        results.insert(mProject->Save(path, true, {}));
        backups.insert(mProject->Save(folder.GetPath("Backup.vqproj"), false, {}));
    });
    EXPECT_TRUE(ResultSucceeded(mProject->Save(path, true, saveAgain)));
    EXPECT_EQ(results, std::set{kResult_SaveUnderWay});
    EXPECT_TRUE(std::ranges::all_of(backups, ResultSucceeded));
    EXPECT_EQ(folder.Read("Backup.vqproj"), folder.Read("Film.vqproj"));
    EXPECT_TRUE(ResultSucceeded(mProject->Save(path, true, {})));
}

TEST_F(ProjectTest, ACopyHasTheWholeOfAnEditOrNothing)
{
    const IProjectItemRef from = MakeBin("From"), to = MakeBin("To"), item = MakeBin("Item");
    Add(mProject, mProject->GetRootProjectItem(), {from, to});
    Add(mProject, from, {item});
    const std::string before = GetTree(mProject->GetRootProjectItem());
    Move(mProject, to, {item});
    const std::string after = GetTree(mProject->GetRootProjectItem());
    IExecutorRef(mProject)->Undo();
    const auto count = MakeObject<Busy>([](int) {});
    GetCorvel()->CloneProject(mProject, count);
    // One copy for each step, with the move made at that step. A copy that shows the item in both
    // bins or in neither would match no tree.
    for (int step = 0; step < count->mStep; ++step) {
        const IProjectRef copy = GetCorvel()->CloneProject(mProject, MakeObject<Busy>([&](int inStep) {
                                                               if (inStep == step) Move(mProject, to, {item});
                                                           }));
        ASSERT_THAT(GetTree(copy->GetRootProjectItem()), testing::AnyOf(before, after)) << step;
        // Puts the item back for the next round. It relies on the move having run in this one,
        // since otherwise it would undo an earlier edit.
        IExecutorRef(mProject)->Undo();
    }
}

TEST_F(ProjectTest, ASaveEndsAlsoWhenTheHostClosesTheProjectMeanwhile)
{
    const TestFolder folder;
    IProjectRef project = MakeProject();
    // The test holds the project by this one reference and drops it at the first step, so the
    // running save itself has to keep the project alive to its end.
    const auto close = MakeObject<Busy>([&](int) { project.Clear(); });
    EXPECT_TRUE(ResultSucceeded(project->Save(folder.GetPath("Film.vqproj"), true, close)));
    EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(folder.GetPath("Film.vqproj"), {}, project)));
}

TEST_F(ProjectTest, CanceledLoadAnswersSoOnBothRoads)
{
    const TestFolder folder;
    AddSomething();
    mProject->Save(folder.GetPath("Current.vqproj"), true, {});
    std::string text = folder.Read("Current.vqproj");
    // Turns the current document into an older one by its version alone; 13 is the length of the
    // attribute with the space before it.
    text.replace(text.find(" Version=\"25\""), 13, " Version=\"21\"");
    folder.Write("Old.vqproj", text);
    for (const char* const name : {"Current.vqproj", "Old.vqproj"}) {
        IProjectRef project;
        // Canceled at the first Advance. No half-loaded project may be handed out, and the same
        // file has to load when nobody cancels.
        EXPECT_EQ(GetCorvel()->LoadProject(folder.GetPath(name), MakeObject<Progress>(0), project), kResult_Canceled)
            << name;
        EXPECT_FALSE(project);
        EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(folder.GetPath(name), MakeObject<Progress>(), project)));
    }
    EXPECT_FALSE(GetCorvel()->CloneProject(mProject, MakeObject<Progress>(0)));
}

struct Steps : IProgress { // notes the ranges that take other steps than they have announced
    ULVO_OBJECT(Steps, IProgress)
public:
    // A nested range takes its share from the range around it at once and then counts down its
    // own. The outermost has none to charge.
    void StartRange(SInt64 inParentSteps, SInt64 inSteps) override
    {
        if (!mOpen.empty()) mOpen.back() -= inParentSteps;
        mOpen.push_back(inSteps);
    }
    // Needs an open range, since mOpen.back() has no meaning on an empty list.
    bool Advance(SInt64 inSteps) override
    {
        mOpen.back() -= inSteps;
        return false;
    }
    // What is left is 0 when the announced steps were taken, above 0 for too few and below 0 for
    // too many. For the outer range of a save, 20 less 1, 18 and 1 leaves 0.
    void EndRange() override
    {
        mLeft.push_back(mOpen.back());
        mOpen.pop_back();
    }
    std::vector<SInt64> mOpen, mLeft; // the steps that each range has still to take
};

TEST_F(ProjectTest, ProgressEndsWhenAllAnnouncedStepsAreTaken)
{
    const TestFolder folder;
    const UTF16String path = folder.GetPath("Film.vqproj");
    AddSomething();
    std::string text;
    IProjectRef loaded;
    // The order counts: the load at the end reads the file that the first operation has written.
    const std::pair<const char*, std::function<void(const IProgressRef&)>> operations[] = {
        {"save to a file", [&](const IProgressRef& inProgress) { mProject->Save(path, true, inProgress); }},
        {"save to a text", [&](const IProgressRef& inProgress) { mProject->Save(inProgress, text); }},
        {"copy", [&](const IProgressRef& inProgress) { GetCorvel()->CloneProject(mProject, inProgress); }},
        {"load", [&](const IProgressRef& inProgress) { GetCorvel()->LoadProject(path, inProgress, loaded); }}};
    for (const auto& [name, run] : operations) {
        const auto steps = MakeObject<Steps>();
        run(steps);
        // Each(0) also holds for an empty list, so this first makes sure that more than one range
        // was reported.
        EXPECT_GT(steps->mLeft.size(), 1u) << name;
        EXPECT_THAT(steps->mLeft, testing::Each(0)) << name;
    }
}

TEST_F(ProjectTest, SettingsAreCopiesAndAreUndone)
{
    const IExecutorRef executor(mProject);
    Hears<ProjectSettingsChangedMessage> changed(mProject);
    const IProjectSettingsRef settings = mProject->GetProjectSettings();
    settings->SetShouldScaleMedia(true);
    settings->GetVideoCompileSettings()->SetVideoFileTypeFourCC(7);
    EXPECT_FALSE(mProject->GetReadOnlyProjectSettings()->GetShouldScaleMedia());
    executor->Execute(mProject->CreateSetProjectSettingsAction(settings));
    EXPECT_EQ(changed.Take().size(), 1u);
    EXPECT_TRUE(mProject->GetReadOnlyProjectSettings()->GetShouldScaleMedia());
    EXPECT_EQ(mProject->GetCompileSettings(kCompileSettingsType_VideoPreview)->GetCompilerFourCC(), 7u);
    settings->SetShouldScaleMedia(false);
    // The project has taken the values and not the object, so later changes do not show. The
    // action does hold the object, which matters for the redo below.
    EXPECT_TRUE(mProject->GetReadOnlyProjectSettings()->GetShouldScaleMedia());
    executor->Undo();
    EXPECT_NE(mProject->GetCompileSettings(kCompileSettingsType_VideoPreview)->GetCompilerFourCC(), 7u);
    executor->Redo(); // takes the object as it is now
    EXPECT_FALSE(mProject->GetReadOnlyProjectSettings()->GetShouldScaleMedia());
    EXPECT_EQ(changed.Take().size(), 2u);
}

TEST_F(ProjectTest, PreviewsOfAnotherFieldTypeAreDropped)
{
    const IVideoPreviewCacheRef cache(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID));
    const auto media = MakeObject<TestMedia>(u"/films/preview.avi"),
               others = MakeObject<TestMedia>(u"/films/other.avi");
    const NodeRef root(mProject->GetRootProjectItem());
    root->RegisterChild(INodePrivateRef(media));
    const auto add = [&](const IMediaRef& inMedia, const ConstString& inProject) {
        cache->AddPreviewMedia(Guid::CreateUnique(), kTime_Zero, TickTime(1.0), inMedia, inProject);
    };
    // Three entries: two under this project's key, of which only the first medium is also a child
    // of the root, and one under another key.
    add(media, root->GetProjectKey());
    add(others, root->GetProjectKey());
    add(others, u"another project");
    const IProjectSettingsRef settings = mProject->GetProjectSettings();
    const auto ownFieldType = settings->GetVideoCompileSettings()->GetVideoFieldType();

    const IActionRef failure = MakeAction([](const ITransactionRef&) { throw std::runtime_error("half-way"); });
    settings->GetVideoCompileSettings()->SetVideoFieldType(qelmediatypes::kFieldType_UpperFirst);
    // The settings are in place when the second action throws, so they have to be rolled back, and
    // without a preview being lost.
    const IActionRef failing = CompoundAction::Create({mProject->CreateSetProjectSettingsAction(settings), failure});
    EXPECT_THROW(IExecutorRef(mProject)->Execute(failing), std::runtime_error);

    // Setting the type the project had before must keep all 3 entries, which also shows that the
    // failed attempt left no other type behind. Changing to upper first drops one: the medium that
    // is a child of the root goes offline, while the other stays online in spite of its entry
    // under the same key.
    for (const auto& [fieldType, count] : {std::pair(ownFieldType, 3), {qelmediatypes::kFieldType_UpperFirst, 2}}) {
        settings->GetVideoCompileSettings()->SetVideoFieldType(fieldType);
        IExecutorRef(mProject)->Execute(mProject->CreateSetProjectSettingsAction(settings));
        EXPECT_EQ(cache->GetPreviewCount(), count);
        EXPECT_EQ(media->IsOffline(), count == 2);
        EXPECT_FALSE(others->IsOffline());
    }
    root->UnregisterChild(INodePrivateRef(media));
}

TEST_F(ProjectTest, PreviewFilesAreDeletedByKindAndWithoutUndo)
{
    const TestFolder folder;
    const IVideoPreviewCacheRef cache(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID));
    cache->AddPreviewMedia(Guid::CreateUnique(), kTime_Zero, TickTime(1.0),
                           MakeObject<TestMedia>(folder.Write("preview.avi", "")), mProject->GetFullPath());
    // The entry lies in the video cache, so a call for audio passes it by. The second call removes
    // both the file and the entry, which counts as a change to be saved although there is nothing
    // to undo.
    EXPECT_TRUE(ResultSucceeded(mProject->DeletePreviewFiles(kMediaType_Audio)));
    EXPECT_EQ(cache->GetPreviewCount(), 1);
    EXPECT_TRUE(ResultSucceeded(mProject->DeletePreviewFiles(kMediaType_Any)));
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(folder.GetPath("preview.avi")));
    EXPECT_EQ(cache->GetPreviewCount(), 0);
    EXPECT_TRUE(mProject->IsProjectDirty());
    EXPECT_FALSE(IExecutorRef(mProject)->CanUndo());
}

TEST_F(ProjectTest, CompileSettingsOfEveryKind)
{
    TestReports reports;
    for (UInt32 type = 0; type <= 8; ++type) {
        // Types outside the range from Movie to AudioProxy are unknown. The known ones past
        // VideoPreview can be read, but what is set for them is not kept.
        const bool isKnown = type >= kCompileSettingsType_Movie && type <= kCompileSettingsType_AudioProxy,
                   isStored = isKnown && type <= kCompileSettingsType_VideoPreview;
        for (const UInt32 compiler : {5u, 6u}) {
            const ICompileSettingsRef settings = mProject->GetCompileSettings(type);
            settings->SetCompilerFourCC(compiler);
            EXPECT_NE(mProject->GetCompileSettings(type)->GetCompilerFourCC(), compiler);
            mProject->SetCompileSettings(type, settings);
            // Custom settings keep the 5 of the first round, and the 6 of the second is ignored.
            const UInt32 expected = type == kCompileSettingsType_Custom ? 5 : compiler; // that one is set once
            EXPECT_EQ(mProject->GetCompileSettings(type)->GetCompilerFourCC() == expected, isStored) << type;
        }
    }
    const auto texts = reports.Take();
    EXPECT_THAT(std::set(texts.begin(), texts.end()),
                testing::UnorderedElementsAre("assertion false: Invalid Compile Settings type!",
                                              "assertion false: Invalid Compile Settings flag!"));
    const ICompileSettingsRef video = mProject->GetCompileSettings(kCompileSettingsType_VideoProxy),
                              audio = mProject->GetCompileSettings(kCompileSettingsType_AudioProxy);
    EXPECT_TRUE(video->GetExportVideo() && !video->GetExportAudio() && !audio->GetExportVideo() &&
                audio->GetExportAudio());
    EXPECT_EQ(audio->GetCompilerClassIDFourCC(), 0x57415645u);
}

TEST_F(ProjectTest, ScratchFoldersAreStoredByWhatTheyAre)
{
    const TestFolder folder;
    const std::string documents = Ulvo::MakeStdString(Ulvo::DirectoryRegistry::FindDirectory("userdocuments")),
                      own = folder.GetNative().native();
    ASSERT_TRUE(documents.ends_with('/'));
    // Pairs of the preference and what the file says for it. The documents folder and the
    // project's own folder are stored as words, with or without a slash at the end; another path
    // and the empty one are stored as they are.
    const std::pair<std::string, std::string> folders[] = {
        {documents, "MyDocuments"},   {documents.substr(0, documents.size() - 1), "MyDocuments"},
        {own, "SameAsProject"},       {own + '/', "SameAsProject"},
        {"/elsewhere", "/elsewhere"}, {"", ""},
    };
    const IPropertiesRef preferences(GetCorvel());
    mProject->Save(folder.GetPath("Film.vqproj"), true, {});
    for (const auto& [preference, stored] : folders) {
        preferences->SetValue(kPrefsScratchDisksFirstVideoPreviewFolder, Ulvo::MakeString(preference), false);
        mProject->Save(folder.GetPath("Film.vqproj"), true, {});
        EXPECT_THAT(folder.Read("Film.vqproj"),
                    testing::HasSubstr("<VideoPreviewLocation>" + stored + "</VideoPreviewLocation>"));
    }

    // An ordinary open gives them back to the application, and no other load
    preferences->SetValue(kPrefsScratchDisksFirstVideoPreviewFolder, UTF16String(u"/mine"), false);
    mProject->Save(folder.GetPath("Film.vqproj"), true, {});
    // The file holds /mine, and the preference says /other before each load. The pass after the
    // load replaces it for the type Open and leaves it alone for Validate.
    for (const auto& [type, expected] :
         {std::pair(kProjectLoadType_Validate, u"/other"), {kProjectLoadType_Open, u"/mine"}}) {
        preferences->SetValue(kPrefsScratchDisksFirstVideoPreviewFolder, UTF16String(u"/other"), false);
        IProjectRef project;
        GetCorvel()->LoadProject(folder.GetPath("Film.vqproj"), {}, project);
        project->PostProcessLoad(MakeObject<TestLoadSupport>(type), {});
        EXPECT_EQ(GetPreference(kPrefsScratchDisksFirstVideoPreviewFolder, UTF16String()), expected);
    }
    preferences->ClearValue(kPrefsScratchDisksFirstVideoPreviewFolder);
}

TEST_F(ProjectTest, ASaveTakesNoScratchFolderOfAnotherProject)
{
    const TestFolder folder;
    const IPropertiesRef preferences(GetCorvel());
    const auto setFolder = [&](const UTF16String& inFolder) {
        preferences->SetValue(kPrefsScratchDisksFirstVideoPreviewFolder, inFolder, false);
    };
    const auto save = [&](const IProjectRef& inProject, const std::string& inName) {
        inProject->Save(folder.GetPath(inName), true, {});
        const std::string text = folder.Read(inName), tag = "<VideoPreviewLocation>";
        const std::size_t start = text.find(tag) + tag.size();
        return text.substr(start, text.find('<', start) - start);
    };
    setFolder(u"/first");
    EXPECT_EQ(save(mProject, "First.vqproj"), "/first");
    setFolder(u"/second");
    EXPECT_EQ(save(MakeProject(), "Second.vqproj"), "/second");
    IProjectRef second;
    GetCorvel()->LoadProject(folder.GetPath("Second.vqproj"), {}, second);
    second->PostProcessLoad(MakeObject<TestLoadSupport>(), {});
    // The preference still says /second, which belongs to the project just opened, so the first
    // project must go on writing its own /first.
    EXPECT_EQ(save(mProject, "First.vqproj"), "/first");
    EXPECT_EQ(save(MakeProject(), "New.vqproj"), "/second"); // it had none
    setFolder(u"/the user's");
    EXPECT_EQ(save(mProject, "First.vqproj"), "/the user's");
    EXPECT_EQ(save(second, "Second.vqproj"), "/the user's");

    setFolder(u"/another");
    // The change is announced before Second.vqproj is opened again, which puts the preference back
    // to that file's folder. The first project saves only after that and still writes /another, so
    // it must have taken the folder before the open.
    Ulvo::StationUtils::BroadcastMessage(ImmutableString::CreateStatic("cv.preferences.changed"),
                                         PreferencesScratchDisksChangedMessage());
    IProjectRef reopened;
    GetCorvel()->LoadProject(folder.GetPath("Second.vqproj"), {}, reopened);
    reopened->PostProcessLoad(MakeObject<TestLoadSupport>(), {});
    EXPECT_EQ(save(reopened, "Second.vqproj"), "/the user's");
    EXPECT_EQ(save(mProject, "First.vqproj"), "/another");
    preferences->ClearValue(kPrefsScratchDisksFirstVideoPreviewFolder);
}

TEST_F(ProjectTest, PassAfterALoadReachesEveryItemOnce)
{
    const TestFolder folder;
    const IProjectItemRef bin = MakeBin("A");
    Add(mProject, mProject->GetRootProjectItem(), {bin, MakeFile("1")});
    Add(mProject, bin, {MakeFile("2")});
    mProject->Save(folder.GetPath("Film.vqproj"), true, {});
    for (const ProjectLoadType type : {kProjectLoadType_Open, kProjectLoadType_NewTrackIDs}) {
        IProjectRef project;
        GetCorvel()->LoadProject(folder.GetPath("Film.vqproj"), {}, project);
        const auto progress = MakeObject<Progress>();
        // The root, bin A and the files 1 and 2 make 4, and the pass must then advance exactly
        // once for each.
        EXPECT_EQ(project->GetPostProcessLoadObjectCount(), 4u);
        project->PostProcessLoad(MakeObject<TestLoadSupport>(type, project), progress);
        EXPECT_EQ(progress->mSteps, 4);
        EXPECT_EQ(project->GetRootProjectItem()->GetName(), u"Film.vqproj");
        // Also for what hosts hold.
        EXPECT_EQ(ProjectLoadPostProcessContext(project, {}).GetProjectKey(),
                  INodePrivateRef(project->GetRootProjectItem())->GetProjectKey());
        const auto getID = [](const IProjectItemRef& inItem) {
            return InterfaceRef<UniqueSerializeableMixin>(ProjectItemRef(inItem).Get())->GetUniqueID();
        };
        // The first project is still open.
        EXPECT_EQ(getID(GetItems(project->GetRootProjectItem())[0]) == getID(bin), type == kProjectLoadType_Open);
    }
}

TEST_F(ProjectTest, SequencesHaveANumberWhileTheyAreInAProject)
{
    const auto project = Project::Create(u"Film", MakeObject<ProjectSettings>());
    const auto first = MakeObject<TestSequence>(), second = MakeObject<TestSequence>();
    // The first sequence gets 1. Undoing the add sets it back to 0, which means none, and 1 is not
    // used again, so the second gets 2.
    project->Execute(project->CreateAddSequenceAction(first));
    EXPECT_EQ(project->FindSequence(1), first);
    project->Undo();
    EXPECT_EQ(first->GetSequenceID(), 0u);
    EXPECT_FALSE(project->FindSequence(1));
    project->Execute(project->CreateAddSequenceAction(second));
    EXPECT_EQ(second->GetSequenceID(), 2u); // no number is given twice
    project->Execute(project->CreateRemoveSequenceAction(second));
    EXPECT_EQ(second->GetSequenceID(), 0u);
    EXPECT_FALSE(project->FindSequence(2));
    project->Undo();
    EXPECT_EQ(project->FindSequence(2), second);

    // Documents bring sequences with a number and without
    const auto numbered = MakeObject<TestSequence>();
    numbered->SetSequenceID(9);
    project->AddSequence(first, true);
    project->AddSequence(numbered, true);
    EXPECT_EQ(first->GetSequenceID(), 0u);
    EXPECT_EQ(project->FindSequence(9), numbered);
    // The first one keeps the number, also when the other goes.
    const auto sameNumber = MakeObject<TestSequence>();
    sameNumber->SetSequenceID(9);
    project->AddSequence(sameNumber, true);
    project->RemoveSequence(sameNumber);
    EXPECT_EQ(project->FindSequence(9), numbered);
    // Hands out numbers above 9, the highest so far: 10 goes to first, which had none, and 11 to
    // sameNumber, whose 9 belongs to numbered.
    project->PostProcessLoad(MakeObject<TestLoadSupport>(), {});
    EXPECT_EQ(project->FindNode(INodeRef(project)->GetID()), project);
    EXPECT_EQ(project->FindSequence(10), first);
    EXPECT_EQ(project->FindSequence(11), sameNumber);
    // Only the add of the second sequence is left to undo: the first add and the removal were
    // undone, and the direct calls of AddSequence and RemoveSequence leave no trace in the
    // history.
    EXPECT_EQ(project->GetUndoableActionCount(), 1u);
    EXPECT_EQ(project->DeleteWorkAreaPreviews(kTime_Zero, kTime_Max, first), 0);
    EXPECT_TRUE(project->IsProjectDirty());
}

}
