// Several projects are open at once: versions, copies, one file twice, and projects that were given each other's items.
//
//   CORVEL_EDITS  how many steps the long series takes
//   CORVEL_SEED   its seed, which a fault names
#include "TestWholeProject.h"
#include <Component/VideoFilterComponent.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/Serializer.h>
#include <Core/TestProgress.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <array>
#include <fstream>
#include <mutex>
#include <qelcore/FailingAllocation.h>
#include <qelcore/TestReports.h>
#include <random>

namespace CV {
namespace {

using Paths = std::set<std::string>;

/// Finds the pictures that were rendered while it exists, beside the films of a WholeHost.
class RenderedPictures : public IMediaInfoProvider {
    ULVO_OBJECT(RenderedPictures, IMediaInfoProvider)
public:
    explicit RenderedPictures(const IMediaInfoProviderRef& inFilms) : mFilms(inFilms) {}

    // The order of the questions matters. The film that is said to be missing comes first, though
    // its file may well lie on the disk; then the films of the host are asked; and what they don't
    // know counts as a rendered file if it exists.
    Result FindMediaInfo(MediaDescription& ioDescription, IMediaInfoRef& outMediaInfo) override
    {
        if (ioDescription.mFilePath == mMissingFilm) return kResult_MediaFileNotFound;
        if (ResultSucceeded(mFilms->FindMediaInfo(ioDescription, outMediaInfo))) return kResult_Success;
        if (!Ulvo::PathUtils::ExistsOnDisk(ioDescription.mFilePath)) return kResult_MediaFileNotFound;
        outMediaInfo = GetInfo(ioDescription.mFilePath);
        return kResult_Success;
    }

    IMediaRef Render(const TestFolder& inFolder)
    {
        // The number is the count of paths known so far. Open then adds this path, so the next
        // call gets another name: with an empty map the first file is "Rendered 0.mov" and the
        // second "Rendered 1.mov". Paths that were merely opened count too, so numbers may be left
        // out. IsRendered knows the files by the start of this name.
        return Open(inFolder.Write("Rendered " + std::to_string(mInfos.size()) + ".mov", "frames"));
    }
    // Each call makes a new media, but those of one path share their info through GetInfo. The
    // path needn't exist, which the tests use for "Original.mov".
    IMediaRef Open(const UTF16String& inPath) { return Media::CreateFromMediaInfo(GetInfo(inPath), {}, {}, {}); }

    void Import(const IProjectRef& inProject, const UTF16String& inPath)
    {
        // The clip gets an item under the root. Several tests take GetItems(...).back() for it
        // right after the import.
        const IMasterClipRef clip =
            MasterClipFactory::CreateMasterClip({Open(inPath)}, qelmediatypes::kTimeDisplay_25Timecode);
        Add(inProject, inProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(clip)});
    }

    ConstString mMissingFilm; // its disk is away

private:
    struct Info : TestMediaInfo {
        explicit Info(const UTF16String& inPath)
        {
            mFilePath = inPath;
            mVideo = {MakeObject<TestVideoSource>(1500)};
        }
        // The clone is made from the path alone. It isn't entered in mInfos, so GetInfo goes on
        // handing out the first one.
        Result Clone(const BinaryData&, IMediaInfoRef& outMediaInfo) const override
        {
            outMediaInfo = MakeObject<Info>(mFilePath);
            return kResult_Success;
        }
        // Really removes the file, so that a deletion by the library shows in FindFilesOnDisk.
        Result DeleteFile(const UTF16String& inFilePath) override { return Ulvo::File::Delete(inFilePath); }
    };
    IMediaInfoRef GetInfo(const UTF16String& inPath)
    {
        // Looking up and inserting are one step under the lock, so that two callers with the same
        // path can't end up with different infos.
        const std::lock_guard lock(mLock);
        TestMediaInfo::Ref& info = mInfos[inPath];
        if (!info) info = MakeObject<Info>(inPath);
        return info;
    }

    const IMediaInfoProviderRef mFilms;
    std::mutex mLock;
    std::map<UTF16String, TestMediaInfo::Ref> mInfos;
};

class OpenProjectsTest : public testing::Test {
public:
    // The members exist by now, and mPictures has taken the provider that was set before as its
    // source of films. From here on the library asks mPictures.
    OpenProjectsTest() { SetMediaInfoProvider(mPictures); }

    /// A film with effects that plays a scene, which has an item too.
    IProjectRef Build() const
    {
        // These are positions in the list that GetSteps returns. If steps are inserted there
        // before them, the numbers have to follow, or the tests run on a project with other
        // contents.
        constexpr std::size_t kNestedSequences = 2, kEffects = 4;
        const std::vector<WholeProject::Step> steps = WholeProject::GetSteps();
        return WholeProject::Build(mHost, {steps[kNestedSequences], steps[kEffects]});
    }

    /// The same with its sound rendered, into files of the same names each time.
    IProjectRef BuildWithSound()
    {
        mHost.ReleaseRenderedFiles();
        const IProjectRef project = Build();
        for (const SequenceRef& sequence : GetAllSequences(project)) RenderSound(sequence);
        return project;
    }

    // Both halves of opening in one go: reading the document, then the pass after it in Complete.
    // Tests that need something to happen in between call LoadProject and Complete themselves.
    IProjectRef Open(const std::string& inName, bool inHasSourceFactory = true) const
    {
        IProjectRef project;
        EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(mHost.GetPath(inName), {}, project))) << inName;
        return Complete(project, inHasSourceFactory);
    }
    IProjectRef Complete(const IProjectRef& inProject, bool inHasSourceFactory = true) const
    {
        IProjectLoadSupportRef support = mHost.MakeLoadSupport(inProject);
        // The plain support takes the place of the one from the host, which stands for a host that
        // can't open rendered sound.
        if (!inHasSourceFactory) support = MakeObject<TestLoadSupport>(kProjectLoadType_Open, inProject);
        inProject->PostProcessLoad(support, {});
        Settle(inProject);
        return inProject;
    }
    // Returns the document as it lies on the disk afterwards, so that callers judge what was
    // written and not what is in memory. Without inUpdate the save is a copy or a backup, after
    // which the project may still count as changed.
    std::string Save(const IProjectRef& inProject, const std::string& inName, bool inUpdate = true) const
    {
        EXPECT_TRUE(ResultSucceeded(inProject->Save(mHost.GetPath(inName), inUpdate, {})));
        return mHost.GetFolder().Read(inName);
    }
    /// As a new run of the program has forgotten it.
    void ForgetSave(const std::string& inName) const
    {
        const IFileCacheRef cache = GetCorvel()->GetFileCache();
        // The cache is told that the document was deleted, though it stays on the disk. What the
        // document names must then be learned by reading it again.
        cache->CommitTag(mHost.GetPath(inName), cache->GetDeletionTag());
    }
    static void Close(IProjectRef& ioProject, bool inClears)
    {
        // The entries are cleared while the project still exists; after the next line there may be
        // nothing left to ask.
        if (inClears) ioProject->ClearPreviewCacheEntries();
        ioProject.Clear();
        // Messages that wait for the main thread may hold objects of the project. Until they are
        // delivered those objects live on, and their files with them, so the queue is emptied
        // before the tests look at the disk. Other references to the project that a test still has
        // would keep it open all the same.
        while (qelcore::threads::PumpMainThread() != 0) {
        }
    }

    static IContentRef GetContent(const IProjectItemRef& inItem)
    {
        return IClipProjectItemRef(inItem)->GetMasterClip()->GetClip(kMediaType_Video, 0)->GetContent();
    }
    static IContentRef GetFilm(const IProjectRef& inProject)
    {
        const ProjectItemList items = GetItems(inProject->GetRootProjectItem());
        // The result is used without a check, so the project must have an item of this name under
        // its root. That holds for what Build returns, but not for an empty project.
        return GetContent(*std::ranges::find_if(
            items, [](const IProjectItemRef& inItem) { return inItem->GetName() == u"beach.mov"; }));
    }

    /// Also those that no item plays.
    static std::vector<SequenceRef> GetAllSequences(const IProjectRef& inProject)
    {
        std::vector<SequenceRef> sequences;
        for (const INodePrivateRef& node : CollectNodes(inProject))
            if (const SequenceRef sequence(node); sequence) sequences.push_back(sequence);
        // Sorted by GUID, so that the order doesn't hang on the one in which CollectNodes lists
        // the nodes. Tests that call front() on two versions of a project rely on getting the same
        // sequence.
        std::ranges::sort(sequences, {}, [](const SequenceRef& inSequence) { return inSequence->GetGUID(); });
        return sequences;
    }

    void RenderPictures(const SequenceRef& inSequence, int inSecond) const
    {
        const IVideoTrackGroupRef group(inSequence->GetTrackGroup(kMediaType_Video));
        // The picture covers one second, from inSecond up to the next. The file is new with every
        // call, so rendering the same second again puts another file in the place of the former.
        group->SetPreviewFile(TickTime(inSecond), TickTime(inSecond + 1), mPictures->Render(mHost.GetFolder()));
    }
    static void RenderSound(const SequenceRef& inSequence)
    {
        const IAudioRenderableRef sound(inSequence->GetTrackGroup(kMediaType_Audio));
        SequenceSourceMap sources;
        // The sources have to be collected first, since the files are built from this map.
        sound->CollectSequenceSources(sources);
        sound->BuildSourceFiles(kSourceFiles_All, sources, {});
    }

    static bool IsRendered(const std::string& inPath)
    {
        // Without a slash rfind gives npos, and adding one makes that 0, so a bare name is taken
        // whole. Pictures are known by the name that Render gives them, sound by a leading digit
        // and the ending ".wav".
        const std::string name = inPath.substr(inPath.rfind('/') + 1);
        return name.starts_with("Rendered ") || (std::isdigit(name[0]) && name.ends_with(".wav"));
    }
    static Paths FindRenderedFiles(const std::string& inText)
    {
        Paths paths;
        // Looks for element text that is an absolute path. In "<A>/x/Rendered 0.mov</A>" the
        // search stops at the bracket, 2, the increment moves on to the slash at 3, and the path
        // runs up to the next "<". Attributes and relative paths are passed over.
        for (std::size_t start = 0; (start = inText.find(">/", start)) != inText.npos;) {
            const std::size_t end = inText.find('<', ++start);
            // The file that a film was first opened with, which nothing reads after a link.
            if (std::string_view(inText).substr(0, start).ends_with("<ActualMediaFilePath>")) continue;
            if (const std::string path = inText.substr(start, end - start); IsRendered(path)) paths.insert(path);
        }
        return paths;
    }

    /// The rendered files that are played now.
    static Paths GetPlayed(const IProjectRef& inProject)
    {
        std::string text;
        // Serializes into memory, so asking what is played neither writes a document nor counts as
        // a save. The pictures come from the track groups, which tell which previews are in use at
        // the moment. A path that comes both ways is there once, since the result is a set.
        Serializer::SaveObject(UlvoUnknownRef(inProject), ImmutableString::CreateStatic("Project"), {}, 1, text);
        Paths paths = FindRenderedFiles(text); // of sound
        for (const SequenceRef& sequence : GetAllSequences(inProject)) {
            std::vector<IMediaRef> media;
            IVideoTrackGroupRef(sequence->GetTrackGroup(kMediaType_Video))->GetInUsePreviewMedia(media);
            for (const IMediaRef& preview : media) paths.insert(Ulvo::MakeStdString(preview->GetFilePath()));
        }
        return paths;
    }
    Paths FindFilesOnDisk() const
    {
        Paths paths;
        // Looks at the folder itself and not below it. Links that a test puts into a subfolder are
        // therefore not counted as files of their own.
        for (const auto& entry : std::filesystem::directory_iterator(mHost.GetFolder().GetNative()))
            if (IsRendered(entry.path().native())) paths.insert(entry.path().native());
        return paths;
    }

    const StartedLibrary mLibrary;
    const WholeHost mHost;
    // Declared last, because its initializer reads the provider that is set at that moment, after
    // the library has started and the host exists. It is also the first member to go.
    const InterfaceRef<RenderedPictures> mPictures = MakeObject<RenderedPictures>(GetMediaInfoProvider());
};

testing::AssertionResult Contains(const Paths& inPaths, const Paths& inExpected)
{
    testing::AssertionResult result = testing::AssertionSuccess();
    // More paths than expected are no failure. If several are missing, the message names the last
    // of them, since each one replaces the result.
    for (const std::string& path : inExpected)
        if (!inPaths.contains(path)) result = testing::AssertionFailure() << path << " is missing.\n";
    return result;
}

// Two versions of one document are open, and the later one renders. Closing the former must not
// take those files along, whether or not it clears its cache entries first.
TEST_F(OpenProjectsTest, ARevertedProjectKeepsWhatWasRenderedAgain)
{
    for (const bool clears : {false, true}) {
        IProjectRef former = Build();
        Save(former, "Film.vqproj");
        IProjectRef reverted = Open("Film.vqproj");
        RenderPictures(GetAllSequences(reverted).front(), 0);
        for (const SequenceRef& sequence : GetAllSequences(reverted)) RenderSound(sequence);
        const Paths played = GetPlayed(reverted);
        EXPECT_GE(played.size(), 2u);
        Close(former, clears);
        EXPECT_EQ(GetPlayed(reverted), played);
        EXPECT_TRUE(Contains(FindFilesOnDisk(), played));
        EXPECT_TRUE(Contains(FindRenderedFiles(Save(reverted, "Film.vqproj")), played));
        Close(reverted, clears);
        // Now no project is open, but the document was saved after the rendering and names the
        // files, so they stay.
        EXPECT_EQ(FindFilesOnDisk(), played);
        // Nothing else removes them, and the next round expects to start with an empty folder.
        for (const std::string& path : played) std::filesystem::remove(path);
    }
}

// A host without a cut-list factory, one that renders no sound, and those whose films or scratch disk are away.
TEST_F(OpenProjectsTest, ASaveKeepsTheRenderedFilesThatItCannotJudge)
{
    IProjectRef project = Build();
    for (const SequenceRef& sequence : GetAllSequences(project)) {
        RenderPictures(sequence, 0);
        RenderSound(sequence);
    }
    // The measure for the whole test. Each part below opens this document under some lack, saves
    // it again, and expects the same files to be named, since a file that can't be looked at isn't
    // thereby out of date.
    const Paths rendered = FindRenderedFiles(Save(project, "Film.vqproj"));
    EXPECT_EQ(rendered, GetPlayed(project));
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);

    const ZB::IRenderableCutlistFactoryRef cutlists = ZB::GetCutlistFactory();
    // The factory is taken away just for this open, save and close, and is put back afterwards, as
    // the parts below need it.
    ZB::SetCutlistFactory({});
    project = Open("Film.vqproj");
    EXPECT_EQ(FindRenderedFiles(Save(project, "Film.vqproj")), rendered);
    Close(project, false);
    ZB::SetCutlistFactory(cutlists);

    project = Open("Film.vqproj", /*inHasSourceFactory=*/false);
    EXPECT_EQ(FindRenderedFiles(Save(project, "Film.vqproj")), rendered);
    Close(project, false);

    const IMediaInfoProviderRef media = GetMediaInfoProvider();
    const IMediaInfoProviderRef withoutFilms = MakeObject<RenderedPictures>(TestMediaInfoProvider::Create({}));
    // First a provider that knows the rendered files but no films, then none at all.
    for (const IMediaInfoProviderRef& provider : {withoutFilms, IMediaInfoProviderRef()}) {
        SetMediaInfoProvider(provider);
        project = Open("Film.vqproj");
        // Saved twice, since the second save starts from what the first one left in the project. A
        // loss that shows only after a save would slip through otherwise.
        for (int save = 0; save < 2; ++save) EXPECT_EQ(FindRenderedFiles(Save(project, "Film.vqproj")), rendered);
        Close(project, false);
    }
    SetMediaInfoProvider(media);

    // Renaming lets the files vanish without the library hearing of it, as with a disk that is
    // unplugged. The document saved meanwhile must still name them, or they wouldn't be played
    // once they are back.
    for (const std::string& path : rendered) std::filesystem::rename(path, path + " away");
    project = Open("Film.vqproj");
    for (int save = 0; save < 2; ++save) EXPECT_EQ(FindRenderedFiles(Save(project, "Film.vqproj")), rendered);
    Close(project, false);
    for (const std::string& path : rendered) std::filesystem::rename(path + " away", path);
    project = Open("Film.vqproj");
    EXPECT_EQ(GetPlayed(project), rendered);
    Save(project, "Film.vqproj");
    // Here the films go offline while the project is open, by an action on each media node, and
    // not while it is being opened.
    for (const INodePrivateRef& node : CollectNodes(project))
        if (const IMediaRef film(node); film)
            IExecutorRef(project)->Execute(film->CreateSetOfflineAction(kMediaOffline_FileNotFound));
    for (int save = 0; save < 2; ++save) EXPECT_EQ(FindRenderedFiles(Save(project, "Film.vqproj")), rendered);
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
}

TEST_F(OpenProjectsTest, ABackupDuringASaveCostsNeitherItsRenderedFiles)
{
    struct Timer : IProgress { // of a host that saves backups
        ULVO_OBJECT(Timer, IProgress)
    public:
        explicit Timer(std::function<void()> inSave) : mSave(std::move(inSave)) {}
        void StartRange(SInt64, SInt64) override {}
        bool Advance(SInt64) override
        {
            // The first three steps of the running save start a backup. The counter goes up before
            // the call. The backup itself is saved without a progress, so it doesn't come back
            // here. Returning false lets the outer save go on.
            if (mStep++ < 3) mSave();
            return false;
        }
        void EndRange() override {}
        const std::function<void()> mSave;
        int mStep = 0;
    };
    IProjectRef project = Build();
    for (const SequenceRef& sequence : GetAllSequences(project)) {
        RenderPictures(sequence, 0);
        RenderSound(sequence);
    }
    const Paths rendered = GetPlayed(project);
    // The backup is written while the outer save is under way, so the two share whatever the
    // project notes about its rendered files. Both documents must name the full set in the end.
    const auto timer = MakeObject<Timer>([&] { Save(project, "Backup.vqproj", /*inUpdate=*/false); });
    EXPECT_TRUE(ResultSucceeded(project->Save(mHost.GetPath("Film.vqproj"), true, timer)));
    for (const char* const name : {"Film.vqproj", "Backup.vqproj"})
        EXPECT_EQ(FindRenderedFiles(mHost.GetFolder().Read(name)), rendered) << name;
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
}

// A clone of the film's item is given to a second project. The clone has a film sequence of its
// own but plays the same scene objects, so an edit of a scene concerns both projects, while an
// edit of the original film concerns one.
TEST_F(OpenProjectsTest, AnEditOfASharedSceneGoesIntoTheProjectThatHadItFirstAndIsToBeSavedInBoth)
{
    IProjectRef original = Build();
    Save(original, "Film.vqproj");
    IProjectRef other = MakeProject(mHost.GetPath("Other.vqproj"));
    const ISequenceRef film = original->FindSequence(1);
    ProjectItemList items = GetItems(original->GetRootProjectItem());
    std::erase_if(items, [&](const IProjectItemRef& inItem) { return inItem->GetName() != film->GetName(); });
    ASSERT_EQ(items.size(), 1u);
    std::map<SInt64, INodeRef> nodes;
    // All nodes of the original are noted with their IDs before the sharing, to check later that
    // it still finds the same objects after the other project has closed.
    for (const INodePrivateRef& node : CollectNodes(original)) nodes[INodeRef(node)->GetID()] = INodeRef(node);
    Add(other, other->GetRootProjectItem(), {items[0]->Clone()});
    Save(other, "Other.vqproj");

    const std::vector<SequenceRef> sequences = GetAllSequences(original);
    EXPECT_EQ(sequences.size(), 3u); // the copy plays the scenes of the film
    const auto mute = [](const ISequenceRef& inSequence) {
        const ITrackRef track(inSequence->GetTrackGroup(kMediaType_Video)->GetClipTrack(0));
        // The action runs on the executor of the sequence, not on that of a chosen project. Which
        // history it lands in is therefore decided by the project that the sequence belongs to.
        IExecutorRef(inSequence)->Execute(track->CreateSetMutedAction(!track->IsMuted()));
    };
    for (const SequenceRef& sequence : sequences) {
        // Saving both makes them clean again, so that the flags below show the effect of this one
        // edit.
        Save(original, "Film.vqproj");
        Save(other, "Other.vqproj");
        mute(sequence);
        EXPECT_TRUE(original->IsProjectDirty());
        EXPECT_EQ(other->IsProjectDirty(), ISequenceRef(sequence) != film); // whose document has that scene too
    }
    Close(other, true);
    // Closing the project that borrowed the scenes must not strike their nodes from the register
    // of the one they came from.
    for (const auto& [id, node] : nodes) EXPECT_EQ(original->FindNode(id), node) << id;

    // The other way round, the scenes go on in the project that is left.
    other = MakeProject(mHost.GetPath("Other.vqproj"));
    Add(other, other->GetRootProjectItem(), {items[0]->Clone()});
    nodes.clear();
    items.clear();
    // The nodes and items held here are let go first. The sequences stay held, so that they can be
    // compared with what the other project finds under their IDs.
    Close(original, false);
    Save(other, "Other.vqproj");
    for (const SequenceRef& sequence : sequences) {
        if (film == sequence) continue;
        EXPECT_EQ(other->FindSequence(sequence->GetSequenceID()), ISequenceRef(sequence));
        mute(sequence);
        EXPECT_TRUE(other->IsProjectDirty()) << Ulvo::MakeStdString(sequence->GetName());
        // Now that the first owner is gone the edit has to be in the history of the project that
        // is left, which is why the undo is asked of that one.
        IExecutorRef(other)->Undo();
    }
}

TEST_F(OpenProjectsTest, AReopenedProjectPlaysNoFileThatItsCloseHasDeleted)
{
    IProjectRef project = Build();
    const IProjectRef other = Build();
    // Saved before anything is rendered, so the document names none of the files. The close may
    // delete them, and the project that is opened from it afterwards must not find them through
    // what the cache remembers. The second project stays open all the while, so the library
    // doesn't get to start afresh.
    Save(project, "Film.vqproj");
    for (const SequenceRef& sequence : GetAllSequences(project)) {
        RenderPictures(sequence, 0);
        RenderSound(sequence);
    }
    EXPECT_GE(FindFilesOnDisk().size(), 2u);
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
    project = Open("Film.vqproj");
    EXPECT_EQ(GetPlayed(project), Paths());
}

// The proxy is set in one project, and the other two come by it in different ways: the version was
// open already, and the copy is made afterwards. No document is saved with the proxy, so its file
// goes when the last of the three closes.
TEST_F(OpenProjectsTest, AProxyGoesWithTheLastProjectThatHasItsFilm)
{
    IProjectRef first = Build();
    Save(first, "Film.vqproj");
    IProjectRef second = Open("Film.vqproj");
    GetFilm(first)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const Paths proxy = FindFilesOnDisk();
    EXPECT_EQ(proxy.size(), 1u);
    Close(first, false);
    EXPECT_TRUE(GetFilm(second)->IsProxyAvailable());
    EXPECT_EQ(FindFilesOnDisk(), proxy);
    IProjectRef copy = Complete(GetCorvel()->CloneProject(second, {})); // which has it from the start
    Close(second, false);
    EXPECT_TRUE(GetFilm(copy)->IsProxyAvailable());
    EXPECT_EQ(FindFilesOnDisk(), proxy);
    Close(copy, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, ARenderedFileThatAClipPlaysIsNotDeletedAsAPreviewOrAProxy)
{
    // Clears the history, after which an undo can no longer bring anything back.
    const auto forget = [](IProjectRef& ioProject) { IExecutorRef(ioProject)->Clear(); };
    const auto deleteClips = [](IProjectRef& ioProject) {
        Delete(ioProject, GetItems(ioProject->GetRootProjectItem()));
    };
    // Links every media of the project to another file, each by an action of its own. The former
    // file then lives on in the undo history and nowhere else in this project.
    const auto linkClips = [&](IProjectRef& ioProject) {
        const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
        for (const INodePrivateRef& node : CollectNodes(ioProject))
            if (const IMediaRef media(node); media)
                IExecutorRef(ioProject)->Execute(media->CreateSetMediaInfoAction(original, {}));
    };
    struct Case {
        const char* mWhoPlaysIt;
        std::function<void(IProjectRef&)> mGetThere;
        bool mIsKept;
    };
    const Case cases[] = {
        {"another open project", [](IProjectRef&) {}, true},
        {"one that an undo brings back", deleteClips, true},
        {"one that an undo links to it again", linkClips, true},
        {"one that lacked the memory to link elsewhere",
         [&](IProjectRef& ioProject) {
             // An action that fails on purpose: it starts a lasting shortage of memory and then
             // throws. As the second part of a compound action it makes the first part, the new
             // link, be taken back while nothing can be allocated.
             struct RunOut {
                 std::optional<FailingAllocation>& mShortage;
                 void Commit(const ITransactionRef&) const
                 {
                     mShortage.emplace(0, Shortage::kLasting);
                     throw std::bad_alloc();
                 }
             };
             const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
             for (const INodePrivateRef& node : CollectNodes(ioProject)) {
                 const IMediaRef media(node);
                 if (!media) continue;
                 std::optional<FailingAllocation> shortage;
                 const IActionRef action = CompoundAction::Create(
                     {media->CreateSetMediaInfoAction(original, {}), CreateAction(RunOut{shortage})});
                 const Result result = IExecutorRef(ioProject)->Execute(action);
                 // The shortage ends before the check, since reporting a failure needs memory
                 // itself.
                 shortage.reset();
                 EXPECT_FALSE(ResultSucceeded(result));
             }
         },
         true},
        {"one that no undo links to it again",
         [&](IProjectRef& ioProject) {
             linkClips(ioProject);
             forget(ioProject);
         },
         false},
        {"nobody any more",
         [&](IProjectRef& ioProject) {
             deleteClips(ioProject);
             forget(ioProject);
         },
         false},
        {"a saved document",
         [&](IProjectRef& ioProject) {
             Save(ioProject, "Other.vqproj");
             Close(ioProject, false);
         },
         true},
        {"a document of an earlier run, where the user has set it offline",
         [&](IProjectRef& ioProject) {
             // Sets the films offline before the save, so that the document of the earlier run has
             // the clip without playing it. Then the save is forgotten and the document is opened
             // again, which leaves the document as the source of what is known.
             for (const INodePrivateRef& node : CollectNodes(ioProject))
                 if (const IMediaRef media(node); media)
                     IExecutorRef(ioProject)->Execute(media->CreateSetOfflineAction(kMediaOffline_UserRequest));
             Save(ioProject, "Other.vqproj");
             Close(ioProject, false);
             ForgetSave("Other.vqproj");
             ioProject = Open("Other.vqproj");
         },
         true},
        {"a document that was not saved", [&](IProjectRef& ioProject) { Close(ioProject, false); }, false}};
    // In each case one project has the files as previews and as a proxy, and the other imported
    // the same files as clips before it was brought into the state of the case. Then the first
    // project deletes its renderings. The files must stay exactly where the case says that a clip
    // still needs them.
    for (const Case& test : cases) {
        SCOPED_TRACE(test.mWhoPlaysIt);
        IProjectRef project = Build(), other = MakeProject(mHost.GetPath("Other.vqproj"));
        for (const SequenceRef& sequence : GetAllSequences(project)) {
            RenderPictures(sequence, 0);
            RenderSound(sequence);
        }
        const IContentRef film = GetFilm(project);
        film->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        const Paths rendered = FindFilesOnDisk();
        for (const std::string& path : rendered) mPictures->Import(other, Ulvo::MakeString(path));
        test.mGetThere(other);

        film->DeleteProxy();
        // The project lets go of its proxy in either case; what depends on the other project is
        // the file alone.
        EXPECT_FALSE(film->GetProxyMedia());
        project->DeletePreviewFiles(kMediaType_Any);
        EXPECT_EQ(FindFilesOnDisk(), test.mIsKept ? rendered : Paths());
        // Some cases have closed the project themselves and left the reference empty.
        if (other) Close(other, false);
        Close(project, false);
        // Files that were rightly kept would otherwise count in the next case.
        for (const std::string& path : FindFilesOnDisk()) std::filesystem::remove(path);
    }
}

TEST_F(OpenProjectsTest, ARenderedFileIsKeptForAClipThatHasItByAnotherPath)
{
    namespace fs = std::filesystem;
    // The link lies in a subfolder, has the name of the folder and points back to it. With the
    // folder /t/x, the file /t/x/Rendered 0.mov can then also be reached as /t/x/Links/x/Rendered
    // 0.mov, and as /t/x/Links/../Rendered 0.mov.
    const fs::path folder = mHost.GetFolder().GetNative(), link = folder / "Links" / folder.filename();
    fs::create_directory(link.parent_path());
    // With the link gone, the path of the clip leads nowhere while the file still exists. The file
    // must be kept though the path can't be resolved at that moment.
    const std::function<void()> nothing = [] {}, unplug = [&] { fs::remove(link); };
    const struct {
        const char* mPath;
        std::function<fs::path(const fs::path&)> mGetPath;
        std::function<void()> mDoBefore;
    } cases[] = {
        {"a linked folder", [&](const fs::path& inFile) { return link / inFile.filename(); }, nothing},
        {"a way up and down", [&](const fs::path& inFile) { return folder / "Links/.." / inFile.filename(); }, nothing},
        {"a disk that is away", [&](const fs::path& inFile) { return link / inFile.filename(); }, unplug},
        {"a link with another name",
         [&](const fs::path& inFile) {
             const fs::path path = link.parent_path() / ("Final " + inFile.filename().native());
             fs::create_symlink(inFile, path);
             return path;
         },
         nothing}};
    // Where the clip is when the deletion comes: in an open project, only in the undo history of
    // one, or only in a saved document whose project has closed.
    enum Role { kOpen, kInUndo, kInDocument };
    for (const auto& test : cases)
        for (const Role role : {kOpen, kInUndo, kInDocument}) {
            SCOPED_TRACE(test.mPath + std::string(" ") + std::to_string(role));
            // Made anew in each round, since the end of a round removes what is under "Links".
            fs::create_directory_symlink(folder, link);
            IProjectRef project = Build(), closed = Build(), other = MakeProject(mHost.GetPath("Other.vqproj"));
            // Two projects with renderings of their own, as there are two ways to lose a file: the
            // one closes, and the other deletes its proxy and previews while it is open.
            for (const IProjectRef& each : {project, closed}) {
                RenderPictures(GetAllSequences(each).front(), 0);
                GetFilm(each)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
            }
            const Paths rendered = FindFilesOnDisk();
            for (const std::string& path : rendered)
                mPictures->Import(other, Ulvo::MakeString(test.mGetPath(path).native()));
            if (role == kInUndo) Delete(other, GetItems(other->GetRootProjectItem()));
            if (role == kInDocument) {
                Save(other, "Other.vqproj");
                Close(other, false);
            }
            // Comes after the import and the save, so that the path was good when the clip was
            // made.
            test.mDoBefore();
            Close(closed, false);
            GetFilm(project)->DeleteProxy();
            project->DeletePreviewFiles(kMediaType_Any);
            EXPECT_EQ(FindFilesOnDisk(), rendered);
            for (const std::string& path : rendered) fs::remove(path);
            // This removes links without following them, so the folder that they point to keeps
            // its contents.
            fs::remove_all(link.parent_path());
            fs::create_directory(link.parent_path());
        }
}

// The files are imported as clips first, and the same paths are handed over as a proxy and a
// preview after that. Being given such a role must not make a file something that goes with the
// project, as it would if the project had rendered it.
TEST_F(OpenProjectsTest, AFilmThatAHostHandsOverAsAProxyOrAPreviewIsNotDeleted)
{
    IProjectRef project = Build();
    for (int film = 0; film < 2; ++film)
        mPictures->Import(project, mPictures->Render(mHost.GetFolder())->GetFilePath());
    const Paths films = FindFilesOnDisk();
    GetFilm(project)->SetProxyMedia(mPictures->Open(Ulvo::MakeString(*films.begin())));
    const IVideoTrackGroupRef pictures(GetAllSequences(project).front()->GetTrackGroup(kMediaType_Video));
    // The set is sorted and has two paths, so begin and rbegin are different files: one serves as
    // the proxy, the other as the preview.
    pictures->SetPreviewFile(kTime_Zero, TickTime(1), mPictures->Open(Ulvo::MakeString(*films.rbegin())));
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), films);
}

// The first document names the file as a proxy and not as a clip. Then the clip is imported and
// saved, once with success and once with a save that is canceled. After the clip has gone from the
// project and from the document, deleting the proxy has to delete the file.
TEST_F(OpenProjectsTest, AProxyIsDeletedOnceNoDocumentHasAClipOfItAnyMore)
{
    for (const bool isCanceled : {true, false}) {
        IProjectRef project = Build();
        const IContentRef film = GetFilm(project);
        film->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        Save(project, "Film.vqproj");
        mPictures->Import(project, film->GetProxyMedia()->GetFilePath());
        const auto progress = isCanceled ? MakeObject<TestProgress>(0) : InterfaceRef<TestProgress>();
        // The canceled save leaves the former document in place, which has no clip. What it noted
        // about the clip must not count afterwards, or the file would stay for a document that
        // doesn't exist.
        EXPECT_EQ(project->Save(mHost.GetPath("Film.vqproj"), true, progress) == kResult_Canceled, isCanceled);
        Delete(project, {GetItems(project->GetRootProjectItem()).back()});
        // Clears the history too, or the undo of the deletion would still hold the clip.
        IExecutorRef(project)->Clear();
        // After the successful save the document does have the clip, so it has to be written again
        // without it. The canceled case needs no such step.
        if (!isCanceled) Save(project, "Film.vqproj");
        film->DeleteProxy();
        EXPECT_EQ(FindFilesOnDisk(), Paths()) << isCanceled;
        for (const std::string& path : FindFilesOnDisk()) std::filesystem::remove(path);
    }
}

TEST_F(OpenProjectsTest, ARenderedFileGoesWithTheLastProjectThatPlaysIt)
{
    IProjectRef project = Build(), other = MakeProject(mHost.GetPath("Other.vqproj"));
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const Paths rendered = FindFilesOnDisk();
    // The second project has the first one's proxy as a clip. Neither is saved, so no document
    // names the file when the second one closes, and it goes.
    mPictures->Import(other, Ulvo::MakeString(*rendered.begin()));
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
    Close(other, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

// By an undo of another project, and by a message that tells of the clip's deletion.
TEST_F(OpenProjectsTest, ARenderedFileThatIsHeldAsItsProjectClosesGoesWhenTheLibraryStops)
{
    // The listener does nothing with a message. It is there so that a message about the deleted
    // clip is queued for it, which holds the clip for as long as it isn't delivered.
    struct Listener : Ulvo::Listener {
        ~Listener() override { StopListening(); }
        void OnMessage(const Message& inMessage) override {}
    } listener;
    for (const bool isOwnClip : {false, true}) {
        IProjectRef project = Build(), other = MakeProject(mHost.GetPath("Other.vqproj"));
        GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        const Paths rendered = FindFilesOnDisk();
        // Decides whose clip it is. In the other project, the undo of the deletion holds the clip
        // beyond the close of the first one; in the project itself, the message does.
        const IProjectRef& importer = isOwnClip ? project : other;
        const IProjectItemRef root = importer->GetRootProjectItem();
        if (isOwnClip) Ulvo::StationUtils::AddListener(INotificationRef(root)->GetStationID(), listener);
        mPictures->Import(importer, Ulvo::MakeString(*rendered.begin()));
        Delete(importer, {GetItems(root).back()});
        Close(project, false);
        EXPECT_EQ(FindFilesOnDisk(), rendered);
        Close(other, false);
        // The tests use this call for what happens when the library stops: a purge that belongs to
        // no project.
        GetCorvel()->GetFileCache()->PurgeDeletableFiles(IPreviewCache::kNoProjectContext);
        EXPECT_EQ(FindFilesOnDisk(), Paths());
    }
}

TEST_F(OpenProjectsTest, ADocumentOfAnEarlierRunKeepsTheFilesThatAHostHandsOverAgain)
{
    IProjectRef project = Build();
    // Gives the film a proxy and the first sequence a preview, as a host would. It captures the
    // variable by reference, so the second call works on the project that was opened in the
    // meantime.
    const auto handOver = [&](const IMediaRef& inProxy, const IMediaRef& inPreview) {
        GetFilm(project)->SetProxyMedia(inProxy);
        const IVideoTrackGroupRef pictures(GetAllSequences(project).front()->GetTrackGroup(kMediaType_Video));
        pictures->SetPreviewFile(kTime_Zero, TickTime(1), inPreview);
    };
    const TestFolder& folder = mHost.GetFolder();
    // It isn't settled which of the two calls to Render runs first, so either file may be the
    // proxy. Nothing below depends on it.
    handOver(mPictures->Render(folder), mPictures->Render(folder));
    const Paths rendered = FindFilesOnDisk();
    Save(project, "Film.vqproj");
    Close(project, false);
    ForgetSave("Film.vqproj");

    project = Open("Film.vqproj");
    // The same two files are handed over as if they were new. The project isn't saved after this,
    // and the document of the earlier run still names them, so the close has to leave them.
    handOver(mPictures->Open(Ulvo::MakeString(*rendered.begin())),
             mPictures->Open(Ulvo::MakeString(*rendered.rbegin())));
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
}

TEST_F(OpenProjectsTest, WhenMemoryIsShortAProxyIsNotLeftWithoutItsFile)
{
    const IProjectRef project = Build();
    const IContentRef film = GetFilm(project);
    bool hasFailed = true;
    // Each round moves the failure to a later allocation. The loop ends with the first number at
    // which DeleteProxy gets by without one, so the steps in which memory could run out have been
    // tried one after another.
    for (std::size_t number = 0; hasFailed; ++number) {
        film->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        const UTF16String path = film->GetProxyMedia()->GetFilePath();
        {
            const FailingAllocation failure(number);
            try {
                film->DeleteProxy();
            } catch (const std::bad_alloc&) {
            }
            // Has to be asked inside the block, while the object still exists. The checks come
            // after it, when memory is there again.
            hasFailed = failure.HasFailed();
        }
        // Whichever way the deletion ends, the film has no proxy or one whose file exists. A proxy
        // that points to a deleted file is the state to be kept out.
        EXPECT_TRUE(!film->GetProxyMedia() || Ulvo::PathUtils::ExistsOnDisk(path)) << number;
    }
}

// These projects are saved into a text and have no path to tell them apart. The texts name the
// rendered files, and where they go is up to the caller, so closing the projects must leave the
// files alone.
TEST_F(OpenProjectsTest, TextsOfProjectsOfOneNameKeepTheirFiles)
{
    std::vector<IProjectRef> projects{Build(), Build()};
    for (const IProjectRef& project : projects) {
        RenderPictures(GetAllSequences(project).front(), 0);
        std::string text;
        EXPECT_TRUE(ResultSucceeded(project->Save({}, text)));
    }
    const Paths rendered = FindFilesOnDisk();
    for (IProjectRef& project : projects) Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
}

TEST_F(OpenProjectsTest, AFilmOfAnotherVersionIsSavedBesideTheOneThatIsThere)
{
    const IProjectRef first = Build();
    Save(first, "Film.vqproj");
    const IProjectRef second = Open("Film.vqproj");
    ProjectItemList items = GetItems(first->GetRootProjectItem());
    // The film is moved and not cloned, so the very objects of the first project go into the
    // second. That one already has its own film and scenes from the document, which came from the
    // same project: three sequences and three more make the six below.
    std::erase_if(items, [](const IProjectItemRef& inItem) { return inItem->GetName() != u"Film"; });
    Delete(first, items);
    Add(second, second->GetRootProjectItem(), items);
    const std::vector<SequenceRef> sequences = GetAllSequences(second);
    EXPECT_EQ(sequences.size(), 6u);
    for (const SequenceRef& sequence : sequences) RenderPictures(sequence, 0);
    Save(second, "Film.vqproj");
    const IProjectRef opened = Open("Film.vqproj");
    // The six must still be six after saving and reading, each with its picture. Had two of them
    // been written under one identity, one would be missing or would have lost its preview.
    EXPECT_EQ(GetAllSequences(opened).size(), sequences.size());
    for (const SequenceRef& sequence : GetAllSequences(opened)) {
        std::vector<IMediaRef> rendered;
        IVideoTrackGroupRef(sequence->GetTrackGroup(kMediaType_Video))->GetInUsePreviewMedia(rendered);
        EXPECT_FALSE(rendered.empty());
    }
}

TEST_F(OpenProjectsTest, PicturesOutliveTheDiskOfTheirFilmAndGoWithTheEditThatReplacesThem)
{
    InterfaceRef<TestCutlistFactory>(ZB::GetCutlistFactory())->mNamesMissingFilms = true;
    for (const bool isOtherFilmLost : {false, true}) {
        SCOPED_TRACE(isOtherFilmLost);
        const IProjectRef project = Build();
        const IExecutorRef executor(project);
        // By title, so that a film can be taken offline by its name. The references stay good over
        // the undo below, as the nodes are the same.
        std::map<UTF16String, IMediaRef> films;
        for (const INodePrivateRef& node : CollectNodes(project))
            if (const IMediaRef film(node); film) films[film->GetTitle()] = film;
        const auto lose = [&](const UTF16String& inName) {
            executor->Execute(films.at(inName)->CreateSetOfflineAction(kMediaOffline_FileNotFound));
        };
        const auto expectSaved = [&](const Paths& inPaths) {
            for (int save = 0; save < 2; ++save) EXPECT_EQ(FindRenderedFiles(Save(project, "Film.vqproj")), inPaths);
        };
        // With this film lost before the rendering, the pictures are made of a timeline that
        // already lacks something. The loss of the other film afterwards has to be told apart from
        // that.
        if (isOtherFilmLost) lose(u"harbour.mov");
        for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
        const Paths rendered = GetPlayed(project);
        EXPECT_EQ(rendered.size(), 3u);
        lose(u"beach.mov");
        // Pictures that need the lost film aren't played any more, but the next line expects the
        // document to keep naming the whole set, so that an undo can bring them back.
        EXPECT_LT(GetPlayed(project).size(), rendered.size());
        expectSaved(rendered);
        executor->Undo();
        EXPECT_EQ(GetPlayed(project), rendered);
        expectSaved(rendered);
        for (const SequenceRef& sequence : GetAllSequences(project))
            executor->Execute(
                ITrackRef(sequence->GetTrackGroup(kMediaType_Video)->GetClipTrack(0))->CreateSetMutedAction(true));
        // Muting the first track is an edit and not a loss. It changes what the pictures should
        // show, so they are no longer named.
        expectSaved({});
    }
}

TEST_F(OpenProjectsTest, AProxyStaysWithAFilmWhoseChangeTheImporterHasMissed)
{
    IProjectRef project = Build();
    const TestMediaInfo::Ref film(GetPlayedMedia(GetFilm(project))->GetMediaInfo());
    // The state of the film changes behind the back of the project, before the proxy is set. The
    // proxy is thus made for a state that the project hasn't taken note of, and must still be
    // accepted on opening.
    film->mModificationState = BinaryData("changed", 7);
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    Save(project, "Film.vqproj");
    Close(project, false);
    // Opened once with the film in its place and once with it away, where its state can't be asked
    // for.
    for (const bool isFilmAway : {false, true}) {
        mPictures->mMissingFilm = isFilmAway ? mHost.GetPath("beach.mov") : ConstString();
        project = Open("Film.vqproj");
        EXPECT_TRUE(GetFilm(project)->IsProxyAvailable()) << isFilmAway;
        Close(project, false);
    }
}

TEST_F(OpenProjectsTest, PreviewsThatAnotherVersionPlaysAreNotDeleted)
{
    const auto deleteAll = [](const IProjectRef& inProject) { return inProject->DeletePreviewFiles(kMediaType_Any); };
    const auto deleteRange = [](const IProjectRef& inProject) {
        Result result = kResult_Success;
        for (const SequenceRef& sequence : GetAllSequences(inProject))
            result = std::min(result, inProject->DeleteWorkAreaPreviews(kTime_Zero, TickTime(9), sequence));
        return result;
    };
    using Deletion = std::function<Result(const IProjectRef&)>;
    // The previews come about in two ways: in an earlier run, so that both versions read them from
    // the document, or after the second version was opened, so that it can't know them from there.
    for (const bool isOfEarlierRun : {false, true})
        for (const Deletion& deletePreviews : {Deletion(deleteAll), Deletion(deleteRange)}) {
            SCOPED_TRACE(isOfEarlierRun);
            IProjectRef project = Build();
            const auto render = [&] {
                for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
            };
            if (isOfEarlierRun) render();
            Save(project, "Film.vqproj");
            if (isOfEarlierRun) {
                Close(project, false);
                ForgetSave("Film.vqproj");
                project = Open("Film.vqproj");
            }
            IProjectRef version = Open("Film.vqproj");
            if (!isOfEarlierRun) render();
            const Paths rendered = FindFilesOnDisk(); // which the version hasn't drawn yet
            EXPECT_FALSE(rendered.empty());
            // The deletion is refused while the other version may still play the files, and that
            // version finds them all afterwards. Once it has closed, the same call succeeds.
            EXPECT_EQ(deletePreviews(project), Ulvo::kResult_AccessDenied);
            EXPECT_EQ(FindFilesOnDisk(), rendered);
            EXPECT_EQ(GetPlayed(version), rendered);
            Close(version, false);
            EXPECT_TRUE(ResultSucceeded(deletePreviews(project)));
            EXPECT_EQ(FindFilesOnDisk(), Paths());
            EXPECT_EQ(GetPlayed(project), Paths());
        }
}

// Between the reading of the document, or the copying, and the pass after that.
TEST_F(OpenProjectsTest, AProjectThatIsBeingOpenedHasItsPreviewsWhateverAnotherDeletes)
{
    enum Opened { kOther, kVersion, kCopy };
    // The project is loaded or cloned, but the pass that makes it ready is still to come. Its
    // claim on the files must already count in this gap.
    for (const Opened kind : {kOther, kVersion, kCopy}) {
        SCOPED_TRACE(kind);
        IProjectRef project = BuildWithSound(), opened;
        for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
        const Paths rendered = GetPlayed(project);
        if (kind == kCopy) {
            opened = GetCorvel()->CloneProject(project, {});
        } else {
            Save(project, "Film.vqproj");
            if (kind == kOther) {
                Close(project, false);
                // A project built from the start, which has the same names for its sequences as
                // the one that was saved. It is this one that tries to delete.
                project = Build();
            }
            EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(mHost.GetPath("Film.vqproj"), {}, opened)));
        }
        EXPECT_EQ(project->DeletePreviewFiles(kMediaType_Any), Ulvo::kResult_AccessDenied);
        // The close is a second chance to lose the files, still before the opened project has been
        // completed.
        Close(project, false);
        Complete(opened);
        EXPECT_EQ(GetPlayed(opened), rendered);
        EXPECT_TRUE(ResultSucceeded(opened->DeletePreviewFiles(kMediaType_Any)));
        EXPECT_EQ(FindFilesOnDisk(), Paths());
    }
}

TEST_F(OpenProjectsTest, ACopyHasItsProxyThoughItsOriginalGetsAnotherFilmAndClosesFirst)
{
    IProjectRef project = Build();
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    // The clone isn't completed yet when the original changes. The original then links its film to
    // another file and closes, so the copy must have its own hold on the proxy from the moment of
    // the cloning.
    const IProjectRef copy = GetCorvel()->CloneProject(project, {});
    const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
    IExecutorRef(project)->Execute(GetPlayedMedia(GetFilm(project))->CreateSetMediaInfoAction(original, {}));
    Close(project, false);
    Complete(copy);
    EXPECT_TRUE(GetFilm(copy)->IsProxyAvailable());
}

TEST_F(OpenProjectsTest, ARevertedProjectHasWhatWasRenderedSinceTheSaveThoughTheFormerOneClosesFirst)
{
    IProjectRef former = Build(), reverted;
    Save(former, "Film.vqproj");
    for (const SequenceRef& sequence : GetAllSequences(former)) {
        RenderPictures(sequence, 0);
        RenderSound(sequence);
    }
    const Paths rendered = GetPlayed(former);
    // The document was saved before the rendering and so names none of these files. The loaded
    // project can know them only from what the library keeps while the former project is open, and
    // must take hold of them before that one closes.
    EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(mHost.GetPath("Film.vqproj"), {}, reverted)));
    Close(former, false);
    Complete(reverted);
    EXPECT_EQ(GetPlayed(reverted), rendered);
    Close(reverted, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, AProjectLeavesThePreviewsOfASceneThatAnotherPlaysOrBringsBack)
{
    // Changes the field type of the project settings by an action, which makes the previews of
    // this project unfit. The other project has settings of its own and goes on playing them.
    const auto changeFieldType = [](const IProjectRef& inProject) {
        const IProjectSettingsRef settings = inProject->GetProjectSettings();
        settings->GetVideoCompileSettings()->SetVideoFieldType(qelmediatypes::kFieldType_UpperFirst);
        IExecutorRef(inProject)->Execute(inProject->CreateSetProjectSettingsAction(settings));
    };
    for (const bool isInUndo : {false, true}) {
        const IProjectRef project = Build(), other = MakeProject(mHost.GetPath("Other.vqproj"));
        for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
        ProjectItemList items = GetItems(project->GetRootProjectItem());
        std::erase_if(items, [](const IProjectItemRef& inItem) { return inItem->GetName() != u"Film"; });
        Add(other, other->GetRootProjectItem(), {items[0]->Clone()});
        const Paths played = GetPlayed(other);
        // The project has three pictures, one for each sequence, and two of them are expected to
        // be played by the other project through the clone of the film.
        EXPECT_EQ(played.size(), 2u);
        if (isInUndo) {
            // Now the scenes are held only by the undo history of the other project while the
            // first one deletes its previews. The undo then has to find the files still there.
            Delete(other, GetItems(other->GetRootProjectItem()));
            project->DeletePreviewFiles(kMediaType_Any);
            IExecutorRef(other)->Undo();
        } else changeFieldType(project);
        EXPECT_EQ(GetPlayed(other), played) << isInUndo;
    }
}

// Both projects are built the same way but share no objects. The deletion succeeds because the
// files that stay don't belong to the project that was asked, in contrast to the versions above,
// where it is refused.
TEST_F(OpenProjectsTest, PreviewsOfAnotherProjectAloneAreNoFailureOfADeletion)
{
    const IProjectRef project = Build(), other = Build();
    for (const IProjectRef& each : {project, other}) RenderPictures(GetAllSequences(each).front(), 0);
    EXPECT_TRUE(ResultSucceeded(project->DeletePreviewFiles(kMediaType_Any)));
    EXPECT_EQ(GetPlayed(other).size(), 1u);
    EXPECT_EQ(FindFilesOnDisk(), GetPlayed(other));
}

TEST_F(OpenProjectsTest, ACopyOfASceneInTheSameProjectPlaysNoPreviewThatWasDeletedWithTheOriginals)
{
    const IProjectRef project = Build();
    const SequenceRef scene = GetAllSequences(project).front();
    RenderPictures(scene, 0);
    IProjectRef copy = Complete(GetCorvel()->CloneProject(project, {}));
    const ProjectItemList items = GetItems(copy->GetRootProjectItem());
    Delete(copy, items);
    // The items of the copy are moved into the project, so that it has the scene and a copy of it,
    // which play the same file. That is why one path is expected below although two sequences show
    // it.
    Add(project, project->GetRootProjectItem(), items);
    Close(copy, false);
    EXPECT_EQ(GetPlayed(project).size(), 1u);
    EXPECT_TRUE(ResultSucceeded(project->DeleteWorkAreaPreviews(kTime_Zero, TickTime(9), scene)));
    // The range is deleted for the original scene alone, but the copy must stop playing the file
    // as well, since it has gone from the disk.
    EXPECT_EQ(GetPlayed(project), Paths());
}

TEST_F(OpenProjectsTest, AScenePlaysNoDeletedPreviewThoughItHasNoItem)
{
    const IProjectRef project = Build();
    for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
    ProjectItemList items = GetItems(project->GetRootProjectItem());
    std::erase_if(items, [](const IProjectItemRef& inItem) { return inItem->GetName() == u"Film"; });
    // Deletes the items of the scenes but not the clips made from them, so the scenes still lie in
    // the film. The deletion of previews has to find them there, as a search through the items
    // wouldn't.
    IExecutorRef(project)->Execute(project->CreateDeleteItemsAction(Select(items), /*inDeleteChildClips=*/false));
    EXPECT_EQ(GetPlayed(project).size(), 3u);
    EXPECT_TRUE(ResultSucceeded(project->DeletePreviewFiles(kMediaType_Video)));
    EXPECT_EQ(GetPlayed(project), Paths());
}

TEST_F(OpenProjectsTest, AFilmThatHasChangedBetweenTwoRunsHasItsProxyAgainOnceItIsPutBack)
{
    IProjectRef project = Build();
    const TestMediaInfo::Ref film(GetPlayedMedia(GetFilm(project))->GetMediaInfo());
    const BinaryData before = film->mModificationState;
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const Paths proxy = FindFilesOnDisk();
    Save(project, "Film.vqproj");
    Close(project, false);
    // Stopping and starting the library stands for a second run of the program. The provider has
    // to be set again afterwards. The film's info is held by the test, so its state can be changed
    // between the runs.
    Shutdown();
    Initialize();
    SetMediaInfoProvider(mPictures);

    film->mModificationState = BinaryData("changed", 7);
    project = Open("Film.vqproj");
    // The proxy was made for the former state of the film, so it isn't used for the changed one.
    // Its file must stay nevertheless, since the document isn't saved and the former film may be
    // put back.
    EXPECT_FALSE(GetFilm(project)->IsProxyAvailable());
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), proxy);
    film->mModificationState = before;
    project = Open("Film.vqproj");
    EXPECT_TRUE(GetFilm(project)->IsProxyAvailable());
}

TEST_F(OpenProjectsTest, AProxyThatWasMadeAnewUnderItsNameStaysWhenAnOlderVersionLetsGoOfIt)
{
    IProjectRef project = Build();
    const TestMediaInfo::Ref film(GetPlayedMedia(GetFilm(project))->GetMediaInfo());
    const UTF16String path = mPictures->Render(mHost.GetFolder())->GetFilePath();
    // The same path serves twice. The older document records the proxy as it was for the first
    // film, then film and proxy are both written anew, and the newer document records the second
    // state under the same name.
    GetFilm(project)->SetProxyMedia(mPictures->Open(path));
    Save(project, "Older.vqproj");
    mHost.GetFolder().Write("beach.mov", "other frames");
    film->mModificationState = BinaryData("changed", 7);
    std::ofstream(Ulvo::PathUtils::ToNativePath(path)) << "other frames";
    GetFilm(project)->SetProxyMedia(mPictures->Open(path));
    mHost.GetFolder().Write("beach.mov", "other frames and a marker"); // later than the proxy
    Save(project, "Film.vqproj");
    Close(project, false);
    Shutdown();
    Initialize();
    SetMediaInfoProvider(mPictures);

    project = Open("Older.vqproj");
    EXPECT_FALSE(GetFilm(project)->IsProxyAvailable());
    // The older version has found that the file isn't its proxy any more. Neither this save nor
    // the close may delete the file, as it belongs to the newer document now.
    Save(project, "Older.vqproj");
    Close(project, false);
    project = Open("Film.vqproj");
    EXPECT_TRUE(GetFilm(project)->IsProxyAvailable());
    EXPECT_EQ(FindFilesOnDisk().size(), 1u);
}

TEST_F(OpenProjectsTest, AProxyIsDeletedOnceNoOtherProjectPlaysIt)
{
    const IProjectRef project = Build();
    Save(project, "Film.vqproj");
    const IProjectRef version = Open("Film.vqproj");
    for (const bool playsInBoth : {true, false}) {
        GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        // The proxy was set in the first project, and the version that is open beside it has it
        // without further steps.
        EXPECT_TRUE(GetFilm(version)->IsProxyAvailable());
        IExecutorRef(version)->Execute(GetFilm(version)->CreateSetProxyEnabledAction(playsInBoth));
        GetFilm(project)->DeleteProxy();
        EXPECT_FALSE(GetFilm(project)->GetProxyMedia());
        EXPECT_EQ(GetFilm(version)->IsProxyEnabled(), playsInBoth);
        // With the proxy switched on in the version, the file is played there and stays after the
        // first project has let go of it. With the proxy switched off nobody plays it, and it goes
        // at once.
        EXPECT_EQ(FindFilesOnDisk().size(), playsInBoth ? 1u : 0u);
        GetFilm(version)->DeleteProxy();
        EXPECT_EQ(FindFilesOnDisk(), Paths());
    }
}

TEST_F(OpenProjectsTest, SoundThatOneVersionRendersAgainIsKeptForTheOther)
{
    IProjectRef project = Build();
    for (const SequenceRef& sequence : GetAllSequences(project)) RenderSound(sequence);
    Save(project, "Film.vqproj");
    Close(project, false);
    // Removed past the library, so that both versions open with their sound missing and one of
    // them has to render it again.
    for (const std::string& path : FindFilesOnDisk()) std::filesystem::remove(path);

    IProjectRef first = Open("Film.vqproj"), second = Open("Film.vqproj");
    for (const SequenceRef& sequence : GetAllSequences(second)) RenderSound(sequence);
    const Paths rendered = FindFilesOnDisk();
    EXPECT_FALSE(rendered.empty());
    Close(second, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
    // The first version did not render these files itself, but the document gave it their names.
    // It must have taken hold of them before the second one closed, as it is the last to play
    // them.
    EXPECT_TRUE(Contains(GetPlayed(first), rendered));
    Close(first, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, AVersionKeepsTheSoundOfItsDocumentThoughAnotherProjectSavesOverThat)
{
    IProjectRef project = BuildWithSound();
    Save(project, "Film.vqproj");
    Close(project, false);
    mHost.ReleaseRenderedFiles();
    const Paths rendered = FindFilesOnDisk();
    for (const bool hasSourceFactory : {true, false}) { // without one it can't open them
        IProjectRef version = Open("Film.vqproj", hasSourceFactory), other = MakeProject();
        // An empty project overwrites the document, which then names none of the sound files. They
        // now depend on the open version alone.
        Save(other, "Film.vqproj");
        Close(other, false);
        EXPECT_EQ(FindFilesOnDisk(), rendered) << hasSourceFactory;
        // This save also puts the names back into the document, and the second round opens that.
        EXPECT_EQ(FindRenderedFiles(Save(version, "Film.vqproj")), rendered) << hasSourceFactory;
        Close(version, false);
    }
}

TEST_F(OpenProjectsTest, ARedoBringsAFilmBackWithItsProxyThoughItsFirstProjectHasClosed)
{
    IProjectRef project = Build();
    const IProjectRef other = MakeProject(mHost.GetPath("Other.vqproj"));
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    ProjectItemList items = GetItems(project->GetRootProjectItem());
    std::erase_if(items, [](const IProjectItemRef& inItem) { return inItem->GetName() != u"beach.mov"; });
    Add(other, other->GetRootProjectItem(), {items[0]->Clone()});
    // The local reference would keep the clip alive. After the undo, only the redo history of the
    // other project is meant to hold it.
    items.clear();
    IExecutorRef(other)->Undo();
    Close(project, false);
    IExecutorRef(other)->Redo();
    EXPECT_TRUE(GetFilm(other)->IsProxyAvailable());
    EXPECT_EQ(FindFilesOnDisk().size(), 1u);
}

TEST_F(OpenProjectsTest, AnUndoBringsAMovedSceneBackAsItWasRenderedThoughItsFirstProjectHasClosed)
{
    IProjectRef project = BuildWithSound(), other = MakeProject(mHost.GetPath("Other.vqproj"));
    for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
    const Paths rendered = GetPlayed(project);
    ProjectItemList items = GetItems(project->GetRootProjectItem());
    Delete(project, items);
    // With its history cleared the project has no way back to the items, so that they truly move
    // to the other one. There they are added, deleted, and held by its undo alone when the first
    // project closes.
    IExecutorRef(project)->Clear();
    Add(other, other->GetRootProjectItem(), items);
    Delete(other, items);
    items.clear();
    Close(project, false);
    IExecutorRef(other)->Undo();
    EXPECT_EQ(GetPlayed(other), rendered);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
    Close(other, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

// A master clip that an undo holds lies in no item, as one whose item has gone and that only placed clips hold.
TEST_F(OpenProjectsTest, AReplacedClipComesBackAsItWasRenderedThoughItsFirstProjectHasClosed)
{
    for (const bool clears : {false, true}) {
        IProjectRef project = BuildWithSound(), other = MakeProject(mHost.GetPath("Other.vqproj"));
        for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
        GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        ProjectItemList items = GetItems(project->GetRootProjectItem());
        std::erase_if(items, [](const IProjectItemRef& inItem) { return inItem->GetName() != u"Film"; });
        // The clone goes to the other project while the original stays where it is, so both play
        // the scenes until the first one closes.
        items[0] = items[0]->Clone();
        Add(other, other->GetRootProjectItem(), items);
        const Paths played = GetPlayed(other);
        EXPECT_GE(played.size(), 4u);
        const IMasterClipRef title =
            MasterClipFactory::CreateMasterClip({mHost.Import("title.mov")}, qelmediatypes::kTimeDisplay_25Timecode);
        // Puts another clip into the item, after which the master clip with the scenes is held by
        // the undo history alone and can't be reached through an item.
        IExecutorRef(other)->Execute(IClipProjectItemRef(items[0])->CreateReplaceMasterClipAction(title));
        items.clear();
        Close(project, clears);
        IExecutorRef(other)->Undo();
        EXPECT_EQ(GetPlayed(other), played) << clears;
        EXPECT_TRUE(Contains(FindFilesOnDisk(), played)) << clears;
        Close(other, clears);
        EXPECT_EQ(FindFilesOnDisk(), Paths()) << clears;
    }
}

TEST_F(OpenProjectsTest, WhatIsRenderedOfASceneWhoseProjectHasClosedGoesWhenTheLibraryStops)
{
    IProjectRef project = Build();
    const SequenceRef scene = GetAllSequences(project).front();
    // The scene outlives its project because the test holds it. What is rendered now belongs to no
    // open project, so no close will take it along and it is left to the purge without a project.
    Close(project, false);
    RenderPictures(scene, 0);
    RenderSound(scene);
    EXPECT_GE(FindFilesOnDisk().size(), 2u);
    GetCorvel()->GetFileCache()->PurgeDeletableFiles(IPreviewCache::kNoProjectContext);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, AClosedProjectTakesTheFilesOfADeletedSceneAlongThoughAnotherIsOpen)
{
    const IProjectRef other = MakeProject(mHost.GetPath("Other.vqproj"));
    for (const bool clears : {false, true}) {
        IProjectRef project = BuildWithSound();
        for (const SequenceRef& sequence : GetAllSequences(project)) RenderPictures(sequence, 0);
        GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        Delete(project, GetItems(project->GetRootProjectItem()));
        // The deletion has sent messages that may hold the items. They are delivered first, so
        // that the close has to deal with the undo history alone.
        while (qelcore::threads::PumpMainThread() != 0) {
        }
        Close(project, clears);
        EXPECT_EQ(FindFilesOnDisk(), Paths()) << clears;
    }
}

/// Its first undo fails, and memory stays out until the shortage is reset.
struct FailOnUndo {
    std::optional<FailingAllocation>& mShortage;
    bool mHasFailed = false;
    // Puts a copy of this object into the history. The undo sets the flag of that copy, not of the
    // object that the action was made from.
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
    void Do() {}
    void Undo()
    {
        // The flag is set before the throw, so that a second undo finds it and passes without a
        // failure.
        if (std::exchange(mHasFailed, true)) return;
        mShortage.emplace(0, Shortage::kLasting);
        throw std::bad_alloc();
    }
};

TEST_F(OpenProjectsTest, AnUndoAndARedoOfAnImportersSettingsBringTheProxyBackThatWasMadeWithThem)
{
    for (const bool hadProxy : {false, true}) {
        IProjectRef project = Build();
        const IMediaRef media = GetPlayedMedia(GetFilm(project));
        const TestMediaInfo::Ref film(media->GetMediaInfo());
        // A proxy of the project before may still be there, and would fit the same settings.
        const BinaryData before = film->mModificationState, brighter(hadProxy ? "brighter" : "brightest", 9);
        const auto makeProxy = [&] { GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder())); };
        const auto getProxy = [&] {
            const IMediaRef proxy = GetFilm(project)->GetProxyMedia();
            return proxy ? proxy->GetFilePath() : UTF16String();
        };
        if (hadProxy) makeProxy();
        const UTF16String former = getProxy();
        film->mModificationState = brighter;
        std::optional<FailingAllocation> shortage;
        // The failing step is put first, so an undo that works backwards comes to it after the
        // settings have been put back. It then has to restore the settings and the proxy without
        // being able to allocate.
        IExecutorRef(project)->Execute(CompoundAction::Create(
            {CreateAction(FailOnUndo{shortage}), media->CreateSetMediaOpaqueDataAction(BinaryData("+1", 2))}));
        EXPECT_EQ(getProxy(), u"");
        makeProxy();
        const UTF16String present = getProxy();
        EXPECT_THROW(IExecutorRef(project)->Undo(), std::bad_alloc);
        shortage.reset();
        // The undo has failed as a whole, so the film must still have the proxy of the new
        // settings.
        EXPECT_EQ(getProxy(), present);
        for (int time = 0; time < 2; ++time) {
            // The importer's state doesn't follow from the settings here, so the test sets it by
            // hand before each step, as a real importer would report it.
            film->mModificationState = before;
            IExecutorRef(project)->Undo();
            EXPECT_EQ(getProxy(), former);
            film->mModificationState = brighter;
            IExecutorRef(project)->Redo();
            EXPECT_EQ(getProxy(), present);
            // Both files must survive each step back and forth: the proxy made before the change,
            // if there was one, and the one made after it.
            EXPECT_EQ(FindFilesOnDisk().size(), hadProxy ? 2u : 1u);
        }
        Close(project, false);
        EXPECT_EQ(FindFilesOnDisk(), Paths());
        // The info belongs to the host and is used again by the project of the next round, which
        // has to start from the same state.
        film->mModificationState = before;
    }
}

TEST_F(OpenProjectsTest, ADocumentOfAnEarlierRunKeepsTheSoundThatIsRenderedAnewUnderItsName)
{
    IProjectRef project = BuildWithSound();
    Save(project, "Film.vqproj");
    Close(project, false);
    ForgetSave("Film.vqproj");
    const Paths rendered = FindFilesOnDisk();
    for (const std::string& path : rendered)
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    // Done twice, because the first project might leave the files but also leave a note that lets
    // the second one delete them.
    for (int time = 0; time < 2; ++time) {
        project = BuildWithSound();
        Close(project, false);
        EXPECT_EQ(FindFilesOnDisk(), rendered);
    }

    // Its own project renders them anew, since they are missing, and has nothing to save after that.
    for (const std::string& path : rendered) GetCorvel()->GetFileCache()->DeleteFile(Ulvo::MakeString(path));
    mHost.ReleaseRenderedFiles();
    project = Open("Film.vqproj");
    for (const SequenceRef& sequence : GetAllSequences(project)) RenderSound(sequence);
    // Rendering the missing files again under their former names changes nothing in what the
    // document says, so there is nothing to save.
    EXPECT_FALSE(project->IsProjectDirty());
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
}

TEST_F(OpenProjectsTest, ADocumentKeepsItsSoundWhenTheLibraryIsStartedAnewRightAfterTheSave)
{
    IProjectRef project = BuildWithSound();
    Save(project, "Film.vqproj");
    Close(project, false);
    const Paths rendered = FindFilesOnDisk();
    for (const std::string& path : rendered)
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::seconds(1));
    Shutdown();
    Initialize();
    project = BuildWithSound();
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), rendered);
}

TEST_F(OpenProjectsTest, AProxyThatAnUndoBringsBackIsThereThoughAnotherProjectHasDeletedIt)
{
    IProjectRef project = Build();
    Save(project, "Film.vqproj");
    const IProjectRef other = Open("Film.vqproj");
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
    IExecutorRef(project)->Execute(GetPlayedMedia(GetFilm(project))->CreateSetMediaInfoAction(original, {}));
    EXPECT_FALSE(GetFilm(project)->GetProxyMedia());
    // At this moment the first project has the proxy only in its undo history, as its film is
    // linked to another file. The deletion by the other project must leave the file for that undo.
    GetFilm(other)->DeleteProxy();
    IExecutorRef(project)->Undo();
    EXPECT_TRUE(GetFilm(project)->IsProxyAvailable());
    EXPECT_EQ(FindFilesOnDisk().size(), 1u);
    Close(project, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, AnUndoBringsAFilmBackWithItsProxyThoughAnotherVersionHasDeletedThat)
{
    const IProjectRef project = Build();
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    Save(project, "Film.vqproj");
    const IProjectRef version = Open("Film.vqproj"); // which reads the proxy from the document
    Delete(version, GetItems(version->GetRootProjectItem()));
    // The version has deleted its items, so its film and the proxy are held by its history alone
    // while the first project deletes the proxy. The undo must bring back a film whose proxy file
    // exists.
    GetFilm(project)->DeleteProxy();
    IExecutorRef(version)->Undo();
    EXPECT_TRUE(GetFilm(version)->IsProxyAvailable());
    EXPECT_EQ(FindFilesOnDisk().size(), 1u);
}

TEST_F(OpenProjectsTest, AProxyThatAHostWritesOverStandsForItsFormerFilmNoMore)
{
    const IProjectRef project = Build();
    const UTF16String path = mPictures->Render(mHost.GetFolder())->GetFilePath();
    const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
    GetFilm(project)->SetProxyMedia(mPictures->Open(path));
    IExecutorRef(project)->Execute(GetPlayedMedia(GetFilm(project))->CreateSetMediaInfoAction(original, {}));
    // The same path becomes the proxy of the film that is linked now. From here on its contents no
    // longer belong to the former film, so the undo must bring that one back without a proxy, and
    // the redo must find it again for the present one.
    GetFilm(project)->SetProxyMedia(mPictures->Open(path));
    IExecutorRef(project)->Undo();
    EXPECT_FALSE(GetFilm(project)->GetProxyMedia());
    IExecutorRef(project)->Redo();
    EXPECT_TRUE(GetFilm(project)->IsProxyEnabled());
}

TEST_F(OpenProjectsTest, AProxyThatOnlyAnUndoOfTheLastProjectHoldsGoesWithThat)
{
    IProjectRef project = Build();
    Save(project, "Film.vqproj");
    IProjectRef other = Open("Film.vqproj");
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
    // Links the film of the second project elsewhere, so that it keeps the proxy only through its
    // undo. After the first project has closed, nothing else holds the file.
    IExecutorRef(other)->Execute(GetPlayedMedia(GetFilm(other))->CreateSetMediaInfoAction(original, {}));
    EXPECT_FALSE(GetFilm(other)->GetProxyMedia());
    Close(project, false);
    IExecutorRef(other)->Undo();
    EXPECT_TRUE(GetFilm(other)->IsProxyAvailable());
    // The redo puts the proxy back into the history, where it must stay until the project closes.
    IExecutorRef(other)->Redo();
    EXPECT_EQ(FindFilesOnDisk().size(), 1u);
    Close(other, false);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, AProxyThatWasTakenOverAfterAnUndoComesBackWithTheNextOne)
{
    const IProjectRef project = Build();
    Save(project, "Film.vqproj");
    IProjectRef other = Open("Film.vqproj");
    const IMediaInfoRef original = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
    IExecutorRef(project)->Execute(GetPlayedMedia(GetFilm(project))->CreateSetMediaInfoAction(original, {}));
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    IExecutorRef(project)->Undo();
    // The first project is back at the common film after its undo, so it takes over the proxy that
    // is set in the other one now. The redo and the next undo have to remember this proxy, though
    // it wasn't there when the action was first executed.
    GetFilm(other)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const UTF16String proxy = GetFilm(other)->GetProxyMedia()->GetFilePath();
    EXPECT_EQ(GetFilm(project)->GetProxyMedia()->GetFilePath(), proxy);
    IExecutorRef(project)->Redo();
    Close(other, false);
    IExecutorRef(project)->Undo();
    ASSERT_TRUE(GetFilm(project)->IsProxyAvailable());
    EXPECT_EQ(GetFilm(project)->GetProxyMedia()->GetFilePath(), proxy);
    // One proxy belongs to the film that the redo links to, the other to the film that the undo
    // has brought back.
    EXPECT_EQ(FindFilesOnDisk().size(), 2u);
}

TEST_F(OpenProjectsTest, AProjectThatIsOpenedRightAfterAnotherTakesOverNoDeletedProxy)
{
    for (const bool isContentHeld : {false, true}) { // by the host, or by a message that it hasn't heard yet
        SCOPED_TRACE(isContentHeld);
        IProjectRef project = Build();
        Save(project, "Film.vqproj");
        GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
        const IMediaRef proxy = GetFilm(project)->GetProxyMedia();
        const IContentRef content = isContentHeld ? GetFilm(project) : IContentRef();
        // Released without emptying the message queue, unlike in Close. Objects of the project may
        // therefore still be alive when the next one is opened, and that is the moment which the
        // test is about.
        project.Clear();
        const Paths kept = FindFilesOnDisk();
        project = Open("Film.vqproj");
        const NodeRef film(GetPlayedMedia(GetFilm(project)));
        // Tells the film that it has changed, which gives it an occasion to look for a proxy. It
        // may have one only if the file was still there after the first project went.
        film->Notify(MediaChangedMessage(IMediaRef(film)));
        EXPECT_EQ(bool(GetFilm(project)->GetProxyMedia()), !kept.empty());
        EXPECT_EQ(FindFilesOnDisk(), kept);
    }
}

TEST_F(OpenProjectsTest, WhatComesToLieInThePlaceOfADeletedRenderingIsTheUsers)
{
    const auto deleteRendered = [](const IProjectRef& inProject) {
        GetFilm(inProject)->DeleteProxy();
        inProject->DeletePreviewFiles(kMediaType_Any);
    };
    IProjectRef project = Build();
    for (const SequenceRef& sequence : GetAllSequences(project)) {
        RenderPictures(sequence, 0);
        RenderSound(sequence);
    }
    GetFilm(project)->SetProxyMedia(mPictures->Render(mHost.GetFolder()));
    const Paths places = FindFilesOnDisk();
    Save(project, "Film.vqproj");
    deleteRendered(project);
    EXPECT_EQ(FindFilesOnDisk(), Paths());
    // Files of the user now lie under exactly the names that the library had for its renderings.
    // The document was saved before the deletion and still names them.
    for (const std::string& path : places) std::ofstream(path) << "the user's own";
    Close(project, false);

    project = Open("Film.vqproj"); // which names them as its own
    for (const SequenceRef& sequence : GetAllSequences(project)) RenderSound(sequence);
    // The reopened project reads these names as its own previews and proxy. Neither this, nor the
    // rendering of sound before it, nor the close may overwrite or delete what lies there.
    deleteRendered(project);
    Close(project, false);
    for (const std::string& path : places)
        EXPECT_EQ(mHost.GetFolder().Read(path.substr(path.rfind('/') + 1)), "the user's own") << path;
}

TEST_F(OpenProjectsTest, AFileThatAnUndoGoesBackToIsGoneOnceTheCacheSaysSo)
{
    const IProjectRef project = Build();
    const UTF16String path = mPictures->Render(mHost.GetFolder())->GetFilePath();
    mPictures->Import(project, path);
    const IMediaRef media = GetPlayedMedia(GetContent(GetItems(project->GetRootProjectItem()).back()));
    const IMediaInfoRef other = mPictures->Open(mHost.GetPath("Original.mov"))->GetMediaInfo();
    // The clip now plays another file, and the imported one is held by the undo alone. An explicit
    // deletion through the cache has to succeed all the same.
    IExecutorRef(project)->Execute(media->CreateSetMediaInfoAction(other, {}));
    EXPECT_TRUE(ResultSucceeded(GetCorvel()->GetFileCache()->DeleteFile(path)));
    EXPECT_EQ(FindFilesOnDisk(), Paths());
}

TEST_F(OpenProjectsTest, AnImportConvertsTheSoundOfWhatIsTakenOutOfItOrPlayedAlone)
{
    IProjectRef project = Build();
    std::map<UTF16String, TestMediaInfo::AudioRef> sounds;
    for (const INodePrivateRef& node : CollectNodes(project))
        if (const IMediaRef film(node); film)
            sounds[film->GetTitle()] = TestMediaInfo::Ref(film->GetMediaInfo())->mAudio[0];
    Save(project, "Film.vqproj");
    Close(project, false);
    // From now on the films claim to lack converted sound. The infos are shared with the projects
    // opened below, so mIsConforming shows whether one of them has asked for the conversion.
    for (const auto& [title, sound] : sounds) sound->mIsConformed = false;

    IProjectRef source;
    const auto openImport = [&] {
        EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(mHost.GetPath("Film.vqproj"), {}, source)));
        // The load type is the one of an import, in contrast to the usual opening. Loading alone
        // must not start a conversion, since most of an imported project may never be used.
        source->PostProcessLoad(mHost.MakeLoadSupport(source, kProjectLoadType_NewTrackIDs), {});
        Settle(source);
    };
    openImport();
    for (const auto& [title, sound] : sounds) EXPECT_FALSE(sound->mIsConforming) << Ulvo::MakeStdString(title);

    project = MakeProject(mHost.GetPath("Other.vqproj"));
    ProjectItemList items = GetItems(source->GetRootProjectItem());
    std::erase_if(items, [](const IProjectItemRef& inItem) { return inItem->GetName() != u"Shot"; });
    Delete(source, items);
    Add(project, project->GetRootProjectItem(), items);
    // What was taken out of the import starts the conversion for the film it plays, and the other
    // film is left alone.
    Close(source, false);
    EXPECT_TRUE(sounds.at(u"harbour.mov")->mIsConforming);
    EXPECT_FALSE(sounds.at(u"beach.mov")->mIsConforming);

    // A clip may be placed on another project's timeline while the import is open.
    openImport();
    // Playing a clip straight from the import is the second occasion, so the film asks for its
    // sound though it hasn't been moved anywhere.
    HostUse::LookAtSound(IAudioRenderableRef(GetPlayedMedia(GetFilm(source))->GetStream(kMediaType_Audio)));
    Settle(source);
    EXPECT_TRUE(sounds.at(u"beach.mov")->mIsConforming);
}

/// Random steps with several projects, which share documents, scenes and rendered files.
class SeriesOfSteps {
public:
    SeriesOfSteps(const OpenProjectsTest& inTest, UInt32 inSeed) : mTest(inTest), mRandom(inSeed)
    {
        // The setting lies in the factory and not in this object, so it holds from here on for the
        // projects that are built and opened later.
        InterfaceRef<TestCutlistFactory>(ZB::GetCutlistFactory())->mNamesMissingFilms = true;
    }

    void Run(int inSteps)
    {
        mProjects.push_back({mTest.Build(), {}, "0"});
        // Leaves one document before the first step, so that picking from mDocuments has something
        // to pick from.
        Save(mProjects.front());
        for (int step = 0; step < inSteps && !testing::Test::HasFailure(); ++step) {
            {
                // Shows the steps taken so far if the step itself fails. Its own text is added
                // after that, so that a failure in Check names it too.
                SCOPED_TRACE(mSteps);
                TakeStep();
            }
            mSteps += '\n' + mStep;
            SCOPED_TRACE(mSteps);
            Check();
        }
        SCOPED_TRACE(mSteps);
        // The film comes back before the projects close, so that the last saves and closes aren't
        // judged with a film away.
        if (IsFilmMissing()) ToggleFilm();
        while (!mProjects.empty()) Close(0);
        mTest.mHost.ReleaseRenderedFiles(); // they hold the films that they play
        Paths named;
        for (const std::string& name : mDocuments) named.merge(Test::FindRenderedFiles(GetFolder().Read(name)));
        GetCorvel()->GetFileCache()->PurgeDeletableFiles(IPreviewCache::kNoProjectContext);
        Paths onDisk = mTest.FindFilesOnDisk();
        // Deleted names are taken from both sides, because a document may still name such a file,
        // and a rendering may have brought it back. For the rest, what lies on the disk must be
        // just what the documents name.
        for (const std::string& path : mDeleted) { // sound may have been rendered again under the same name
            named.erase(path);
            onDisk.erase(path);
        }
        if (mHasRestarted) {
            EXPECT_TRUE(Contains(onDisk, named)); // what other documents may name stays
        } else EXPECT_EQ(onDisk, named);
        // They may name files that are gone, and the next series renders sound under the same names.
        for (const std::string& name : mDocuments) mTest.ForgetSave(name);
    }

private:
    using Test = OpenProjectsTest;
    enum Edited { kBefore, kAfter }; // one edit, which is undone and redone while other things happen
    struct OpenProject {
        IProjectRef mProject;
        // What the project played before the followed edit and after it. Check fills the set for
        // the present state and compares with it when an undo or a redo leads back there.
        std::array<Paths, 2> mPlayed{};
        std::string mName = {};
    };

    // The count must not be zero. The modulo gives the same picks for a seed with every standard
    // library, which the standard doesn't promise for its distributions.
    std::size_t Pick(std::size_t inCount) { return mRandom() % inCount; }
    template <class T> T& PickFrom(std::vector<T>& ioList) { return ioList[Pick(ioList.size())]; }
    const TestFolder& GetFolder() const { return mTest.mHost.GetFolder(); }

    void TakeStep()
    {
        constexpr std::size_t kMostProjects = 4;
        // With no project left there is nothing else to do. Below the limit of four, one step in
        // five opens another, which balances the closes.
        if (mProjects.empty() || (mProjects.size() < kMostProjects && Pick(5) == 0)) return OpenAnother();
        const std::size_t index = Pick(mProjects.size());
        OpenProject& project = mProjects[index];
        std::vector<SequenceRef> sequences = Test::GetAllSequences(project.mProject);
        // Stays if the chosen step finds nothing to work on and returns early.
        mStep = "nothing";
        // Saving, editing and rendering have several numbers and so come more often; 12, 13 and 14
        // fall to the default. While an edit is being followed, 4, 5, 6 and 17 undo or redo it
        // instead of starting another.
        switch (Pick(19)) {
        case 18: return DeletePreviews(project, sequences);
        case 17: return mEditor ? Toggle() : LinkFilm(project);
        case 15: return ImportRendered(project);
        case 16: return DeleteProxy(project);
        case 0: return Close(index);
        case 1:
        case 2: return Save(project);
        case 3: return GiveItem(project, PickFrom(mProjects));
        case 4:
        case 5: return mEditor ? Toggle() : sequences.empty() ? void() : Edit(project, PickFrom(sequences));
        case 6: return mEditor ? Toggle() : DeleteItem(project);
        case 7:
        case 8: return sequences.empty() ? void() : RenderSound(PickFrom(sequences));
        case 9: return SetProxy(project);
        case 10: return FailToSave(project);
        case 11: return ToggleFilm();
        default: return sequences.empty() ? void() : RenderPictures(PickFrom(sequences));
        }
    }

    void OpenAnother()
    {
        if (mProjects.empty() || Pick(2) == 0) {
            const std::string name = *std::next(mDocuments.begin(), Pick(mDocuments.size()));
            mStep = "open " + name;
            // A restart is possible only while no project is open, since it shuts the library
            // down.
            if (mProjects.empty() && Pick(2) == 0) {
                mStep = "restart, " + mStep;
                Restart();
            }
            const bool generalReader = Pick(2) == 0;
            if (std::string text = GetFolder().Read(name); generalReader && text.find("<ArdentisData") < 1024) {
                // Blanks push the root element past the first 1024 characters, which is meant to
                // send the document to the general reader: an element at 40 moves to 1064. One
                // that is already beyond the limit, or isn't found, leaves the text as it is.
                text.insert(text.find("<ArdentisData"), 1024, ' ');
                std::filesystem::remove(GetFolder().GetNative() / name);
                GetFolder().Write(name, text);
            }
            mProjects.push_back({mTest.Open(name)});
        } else {
            mStep = "copy a project";
            const IProjectRef copy = GetCorvel()->CloneProject(PickFrom(mProjects).mProject, {});
            mProjects.push_back({mTest.Complete(copy)});
        }
        // A sequence that was read or copied must be found under its ID as that very object, also
        // if other open projects have one with the same ID.
        for (const SequenceRef& sequence : Test::GetAllSequences(mProjects.back().mProject))
            EXPECT_EQ(mProjects.back().mProject->FindSequence(sequence->GetSequenceID()), ISequenceRef(sequence));
        mProjects.back().mName = std::to_string(mNames++);
        mStep += " as " + mProjects.back().mName;
    }
    void Close(std::size_t inIndex)
    {
        const bool clears = Pick(2) == 0;
        mStep = (clears ? "clear and close " : "close ") + mProjects[inIndex].mName;
        // mEditor is a plain pointer and must not outlive the project. The followed edit goes with
        // the history that the close discards.
        if (mEditor == mProjects[inIndex].mProject.Get()) EndEdit();
        Test::Close(mProjects[inIndex].mProject, clears);
        mProjects.erase(mProjects.begin() + inIndex);
    }
    void Save(OpenProject& ioProject)
    {
        // Three names for up to four projects, so that they often save over each other's
        // documents.
        const std::string name(1, static_cast<char>('A' + Pick(3)));
        Paths played = Test::GetPlayed(ioProject.mProject);
        // Adds what the project is known to play in this state. While a film is missing it may
        // play less at the moment, but the document has to name those files as well.
        played.insert(ioProject.mPlayed[mEdited].begin(), ioProject.mPlayed[mEdited].end());
        const bool updates = Pick(3) != 0;
        mStep = "save " + ioProject.mName + (updates ? " as " : " a copy as ") + name;
        EXPECT_TRUE(Contains(Test::FindRenderedFiles(mTest.Save(ioProject.mProject, name, updates)), played));
        EXPECT_FALSE(updates && ioProject.mProject->IsProjectDirty());
        mDocuments.insert(name);
    }
    void FailToSave(OpenProject& ioProject)
    {
        const std::string name = *std::next(mDocuments.begin(), Pick(mDocuments.size()));
        mStep = "cancel a save of " + ioProject.mName + " as " + name;
        const std::string before = GetFolder().Read(name);
        const bool wasDirty = ioProject.mProject->IsProjectDirty();
        // The save is stopped at some point up to 199, which may be too late to stop it. Then it
        // has simply succeeded, and there is nothing to compare.
        const auto progress = MakeObject<TestProgress>(static_cast<SInt64>(Pick(200)));
        const Result result = ioProject.mProject->Save(mTest.mHost.GetPath(name), true, progress);
        // Cancellation is asked for by itself, so that it isn't taken for a finished save. After
        // it, the document and the changed flag must be as they were.
        if (ResultSucceeded(result) && result != kResult_Canceled) return;
        EXPECT_EQ(GetFolder().Read(name), before);
        EXPECT_EQ(ioProject.mProject->IsProjectDirty(), wasDirty);
    }
    void GiveItem(OpenProject& ioFrom, OpenProject& ioTo)
    {
        ProjectItemList items = GetItems(ioFrom.mProject->GetRootProjectItem());
        if (items.empty()) return;
        IProjectItemRef item = PickFrom(items);
        const bool moves = &ioFrom != &ioTo && Pick(2) == 0;
        mStep = (moves ? "move " : "paste ") + Ulvo::MakeStdString(item->GetName()) + " from " + ioFrom.mName + " to " +
                ioTo.mName;
        // Adding an item writes into the history of the receiver, and a move clears that of the
        // giver. Either would come between the followed edit and its undo.
        if (mEditor == ioTo.mProject.Get() || (moves && mEditor == ioFrom.mProject.Get())) EndEdit();
        if (moves) {
            IExecutorRef(ioFrom.mProject)
                ->Execute(ioFrom.mProject->CreateDeleteItemsAction(Select({item}), /*inDeleteChildClips=*/false));
            IExecutorRef(ioFrom.mProject)->Clear();
            // Nothing is expected any more of the project that gave the item away, as it may have
            // lost pictures and sound with it.
            ioFrom.mPlayed = {};
        } else item = item->Clone();
        Add(ioTo.mProject, ioTo.mProject->GetRootProjectItem(), {item});
    }

    /// The edit goes into the history of one project which has the sequence.
    void Edit(OpenProject& ioProject, const SequenceRef& inSequence)
    {
        mStep = "edit " + Ulvo::MakeStdString(inSequence->GetName()) + " of " + ioProject.mName;
        std::vector<IActionRef> actions;
        // One to three actions, all made before the first is executed, so each is made from the
        // state before the edit.
        for (std::size_t count = 1 + Pick(3); count > 0; --count) {
            const Guid& mediaType = Pick(2) == 0 ? kMediaType_Video : kMediaType_Audio;
            const ITrackRef track(inSequence->GetTrackGroup(mediaType)->GetClipTrack(0));
            const int second = static_cast<int>(Pick(8));
            actions.push_back(Pick(2) == 0 ? track->CreateSetMutedAction(!track->IsMuted())
                                           : inSequence->CreateLiftAction(TickTime(second), TickTime(second + 1)));
        }
        // The sequence chooses the executor, so with a shared scene the history may be that of
        // another project than the one picked.
        Execute(IExecutorRef(inSequence), actions);
        for (const OpenProject& project : mProjects)
            EXPECT_TRUE(project.mProject.Get() != mEditor ||
                        std::ranges::count(Test::GetAllSequences(project.mProject), inSequence));
    }
    void DeleteItem(OpenProject& ioProject)
    {
        ProjectItemList items = GetItems(ioProject.mProject->GetRootProjectItem());
        if (items.empty()) return;
        const IProjectItemRef item = PickFrom(items);
        mStep = "delete " + Ulvo::MakeStdString(item->GetName()) + " of " + ioProject.mName;
        Execute(IExecutorRef(ioProject.mProject),
                {ioProject.mProject->CreateDeleteItemsAction(Select({item}), Pick(2) == 0)});
    }
    void LinkFilm(OpenProject& ioProject)
    {
        std::vector<IMediaRef> films;
        for (const INodePrivateRef& node : CollectNodes(ioProject.mProject))
            if (const IMediaRef film = GetPlayedMedia(IContentRef(node)); film && !film->IsOffline())
                films.push_back(film);
        if (films.empty()) return;
        const IMediaRef film = PickFrom(films);
        mStep = "link " + Ulvo::MakeStdString(film->GetTitle()) + " of " + ioProject.mName + " to";
        std::vector<IActionRef> actions;
        for (std::size_t count = 1 + Pick(3); count > 0; --count) {
            std::string path =
                Ulvo::MakeStdString(GetFolder().Write("Other " + std::to_string(Pick(3)) + ".mov", "frames"));
            const Paths rendered = mTest.FindFilesOnDisk();
            // Half of the time the film is linked to a rendered file, if there is one. That file
            // is then at once a rendering of one project and a film of another, and must not go
            // while either needs it.
            if (!rendered.empty() && Pick(2) == 0) path = *std::next(rendered.begin(), Pick(rendered.size()));
            mStep += " " + path.substr(path.rfind('/') + 1);
            const IMediaInfoRef file = mTest.mPictures->Open(Ulvo::MakeString(path))->GetMediaInfo();
            actions.push_back(film->CreateSetMediaInfoAction(file, {}));
        }
        Execute(IExecutorRef(film), actions);
    }
    void Execute(const IExecutorRef& inExecutor, const std::vector<IActionRef>& inActions)
    {
        // Change index and changed flag of each project before the edit. The project whose index
        // moves is the one that got the actions into its history.
        std::vector<std::pair<UInt32, bool>> before;
        for (const OpenProject& project : mProjects)
            before.emplace_back(IExecutorRef(project.mProject)->GetChangeIndex(), project.mProject->IsProjectDirty());
        for (const IActionRef& action : inActions) inExecutor->Execute(action);
        mEditCount = static_cast<UInt32>(inActions.size());
        for (std::size_t index = 0; index < mProjects.size(); ++index) {
            const IProjectRef& project = mProjects[index].mProject;
            if (IExecutorRef(project)->GetChangeIndex() == before[index].first) {
                // Another one gets dirty only by a scene or a film that it shares.
                EXPECT_TRUE(project->IsProjectDirty() == before[index].second ||
                            (project->IsProjectDirty() && HasSharedNode(project)));
            } else {
                // Only one project may get the edit. mEditor is empty on the way in, as the steps
                // that come here are taken only while no edit is followed.
                EXPECT_EQ(mEditor, nullptr);
                EXPECT_TRUE(project->IsProjectDirty());
                mEditor = project.Get();
            }
        }
        // If no index has moved, the actions had nothing to do and there is nothing to follow.
        if (!mEditor) return;
        mEdited = kAfter;
        // What is played after the edit isn't known yet and is filled in by the next check. The
        // sets from before the edit stay as what an undo has to restore.
        for (OpenProject& project : mProjects) project.mPlayed[kAfter].clear();
    }
    bool HasSharedNode(const IProjectRef& inProject) const
    {
        const NodeSet nodes = CollectNodes(inProject);
        return std::ranges::any_of(mProjects, [&](const OpenProject& inOther) {
            return inOther.mProject != inProject &&
                   std::ranges::any_of(CollectNodes(inOther.mProject),
                                       [&](const INodePrivateRef& inNode) { return nodes.contains(inNode); });
        });
    }
    void Toggle()
    {
        mStep = mEdited == kAfter ? "undo" : "redo";
        // Takes the whole edit back in one call or step by step. With three actions the loop runs
        // once with 3 or three times with 1, so it ends in the same state.
        const UInt32 atOnce = Pick(2) == 0 ? mEditCount : 1;
        if (atOnce < mEditCount) mStep += " one by one";
        const IExecutorRef executor{IProjectRef(mEditor)};
        for (UInt32 count = 0; count < mEditCount; count += atOnce)
            mEdited == kAfter ? executor->Undo(atOnce) : executor->Redo(atOnce);
        // Check then compares with the set that belongs to this state, which shows whether the
        // files have survived in the history.
        mEdited = mEdited == kAfter ? kBefore : kAfter;
    }
    void EndEdit()
    {
        // The present state becomes the base for the next edit, whichever side of the old one it
        // was on.
        for (OpenProject& project : mProjects) project.mPlayed[kBefore] = project.mPlayed[mEdited];
        mEdited = kBefore;
        mEditor = nullptr;
    }

    void RenderPictures(const SequenceRef& inSequence)
    {
        const int second = static_cast<int>(Pick(1 + static_cast<std::size_t>(inSequence->GetEnd().ToSeconds())));
        // A copy files them under the GUID of its original.
        const VideoTrackGroupRef pictures(inSequence->GetTrackGroup(kMediaType_Video));
        // The identity under which the preview is filed, made from the GUID of the sequence and
        // the format. A sequence and its copy give the same one here, so they count as one owner.
        const Guid owner = VideoTrackGroup::MakeVideoPreviewID({}, pictures->GetSequenceGUID(), {},
                                                               pictures->GetPreviewFormatIdentifier());
        // A second that was already rendered for this owner is skipped. Another file in its place
        // would replace the former one, and the sets of played files couldn't be held against each
        // other any more.
        if (!mRendered.emplace(owner, second).second) return;
        mStep = "render pictures of " + Ulvo::MakeStdString(inSequence->GetName());
        mTest.RenderPictures(inSequence, second);
    }
    void RenderSound(const SequenceRef& inSequence)
    {
        mStep = "render sound of " + Ulvo::MakeStdString(inSequence->GetName());
        Test::RenderSound(inSequence);
    }
    bool IsFilmMissing() const { return !mTest.mPictures->mMissingFilm.empty(); }

    // The disk of a film is plugged out, or in again.
    void ToggleFilm()
    {
        const ConstString path = mTest.mHost.GetPath("beach.mov");
        mStep = IsFilmMissing() ? "find the film" : "lose the film";
        mTest.mPictures->mMissingFilm = IsFilmMissing() ? ConstString() : path;
        FollowFilm();
    }
    void FollowFilm()
    {
        const ConstString path = mTest.mHost.GetPath("beach.mov");
        for (const OpenProject& project : mProjects)
            for (const INodePrivateRef& node : CollectNodes(project.mProject)) {
                const IMediaRef film(node);
                // Passes over media that aren't this film and those that already agree with the
                // disk. The last comparison is true if the film is online and there, or offline
                // and away.
                if (!film || film->GetFilePath() != path || film->IsOffline() == IsFilmMissing()) continue;
                MediaDescription description;
                description.mFilePath = path;
                IMediaInfoRef info;
                mTest.mPictures->FindMediaInfo(description, info);
                // Executed without an undo, since plugging a disk isn't an edit. It leaves the
                // history and the followed edit as they are. The info is empty when the film
                // wasn't found, and then the media goes offline.
                IExecutorRef(film)->ExecuteWithoutUndo(info ? film->CreateSetMediaInfoAction(info, {})
                                                            : film->CreateSetOfflineAction(kMediaOffline_FileNotFound),
                                                       /*inNotify=*/true, /*inQuiet=*/false);
            }
    }

    void ImportRendered(OpenProject& ioProject)
    {
        const Paths files = mTest.FindFilesOnDisk();
        if (files.empty()) return;
        const std::string path = *std::next(files.begin(), Pick(files.size()));
        mStep = "import " + path.substr(path.rfind('/') + 1) + " in " + ioProject.mName;
        // The import is an action of its own in this project's history, so the followed edit can't
        // be undone directly any more.
        if (mEditor == ioProject.mProject.Get()) EndEdit();
        mTest.mPictures->Import(ioProject.mProject, Ulvo::MakeString(path));
    }
    void DeleteProxy(OpenProject& ioProject)
    {
        for (const INodePrivateRef& node : CollectNodes(ioProject.mProject)) {
            const IContentRef film(node);
            if (!film || !film->GetProxyMedia()) continue;
            const std::string path = Ulvo::MakeStdString(film->GetProxyMedia()->GetFilePath());
            mStep = "delete proxy " + path.substr(path.rfind('/') + 1) + " of " + ioProject.mName;
            const bool wasThere = mTest.FindFilesOnDisk().contains(path); // a document may name one that has gone
            film->DeleteProxy();
            const bool isDeleted = wasThere && !mTest.FindFilesOnDisk().contains(path);
            for (OpenProject& project : mProjects) {
                // Dropped from the expectations of every project and of both states, as a film
                // without its proxy plays on. What is still checked is that nobody plays a file
                // that was in fact deleted.
                for (Paths& played : project.mPlayed) played.erase(path);
                EXPECT_FALSE(isDeleted && Test::GetPlayed(project.mProject).contains(path)) << path;
            }
            if (isDeleted) mDeleted.insert(path);
            // One proxy for each step: the first film that has one is enough.
            return;
        }
    }

    void DeletePreviews(OpenProject& ioProject, const std::vector<SequenceRef>& inSequences)
    {
        const bool deletesAll = Pick(2) == 0;
        mStep = (deletesAll ? "delete all previews of " : "delete the pictures of ") + ioProject.mName;
        const Paths before = mTest.FindFilesOnDisk();
        if (deletesAll) ioProject.mProject->DeletePreviewFiles(kMediaType_Any);
        else
            for (const SequenceRef& sequence : inSequences)
                ioProject.mProject->DeleteWorkAreaPreviews(kTime_Zero, sequence->GetEnd(), sequence);
        const Paths after = mTest.FindFilesOnDisk();
        Paths deleted;
        // What the deletion has cost, found by comparing the folder before and after. Files that
        // another project still plays should not be among them, which the loop below checks with
        // each one.
        std::ranges::set_difference(before, after, std::inserter(deleted, deleted.end()));
        for (const OpenProject& project : mProjects)
            for (const std::string& path : Test::GetPlayed(project.mProject))
                EXPECT_FALSE(deleted.contains(path)) << path << " in project " << project.mName;
        mDeleted.merge(deleted);
        ioProject.mPlayed = {}; // it no longer shows a file that stays for a clip
    }

    // The documents stay, and the program has forgotten what it knew of their files.
    void Restart()
    {
        mHasRestarted = true;
        // The rendered sound holds objects of the library, so it is let go before the shutdown.
        mTest.mHost.ReleaseRenderedFiles();
        const auto cutlists = ZB::GetCutlistFactory();
        Shutdown();
        Initialize();
        // The factory and the provider were set from outside and have to be set again after the
        // start.
        ZB::SetCutlistFactory(cutlists);
        SetMediaInfoProvider(mTest.mPictures);
        const auto before = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
        // Older files look like those of an earlier run, so that they can be told from what is
        // rendered after this point.
        for (const std::string& path : mTest.FindFilesOnDisk()) std::filesystem::last_write_time(path, before);
    }

    void SetProxy(OpenProject& ioProject)
    {
        for (const INodePrivateRef& node : CollectNodes(ioProject.mProject)) {
            // Looks for the first video film that has no proxy yet; if there is none, the step
            // does nothing.
            const IMediaContentRef film(node);
            if (!film || IContentRef(film)->GetMediaType() != kMediaType_Video || IContentRef(film)->GetProxyMedia())
                continue;
            mStep = "set a proxy in " + ioProject.mName;
            IContentRef(film)->SetProxyMedia(mTest.mPictures->Render(GetFolder()));
            return;
        }
    }

    void Check()
    {
        // Comes first, because an undo or a newly opened project may have brought a film whose
        // state doesn't agree with the disk yet.
        FollowFilm(); // also what an undo has brought back
        const Paths onDisk = mTest.FindFilesOnDisk();
        for (OpenProject& project : mProjects) {
            SCOPED_TRACE("project " + project.mName);
            Paths played = Test::GetPlayed(project.mProject);
            // Names of deleted files may come back with an old document. They are no loss, so they
            // aren't looked for on the disk.
            for (const std::string& path : mDeleted) played.erase(path);
            EXPECT_TRUE(Contains(onDisk, played));
            // While the film is away, earlier renderings needn't be played, but their files must
            // still exist. Once it is back, they have to be played again.
            EXPECT_TRUE(Contains(IsFilmMissing() ? onDisk : played, project.mPlayed[mEdited]));
            // Not brought up to date while the film is missing, so that the full set is still
            // there to compare with when it returns.
            if (!IsFilmMissing()) project.mPlayed[mEdited] = played;
            for (const INodePrivateRef& node : CollectNodes(project.mProject)) {
                const SInt64 nodeID = node->PeekID();
                const bool isOwn =
                    node->GetProjectKey() == INodePrivateRef(project.mProject->GetRootProjectItem())->GetProjectKey();
                // Nodes without an ID and those that belong to another project are left out. A
                // project's own node must be what the project finds under its ID.
                EXPECT_TRUE(nodeID == 0 || !isOwn || project.mProject->FindNode(nodeID) == INodeRef(node));
            }
            std::vector<ISequenceRef> sequences;
            project.mProject->GetSequences(sequences);
            for (const ISequenceRef& sequence : sequences) {
                EXPECT_EQ(project.mProject->FindSequence(sequence->GetSequenceID()), sequence);
                EXPECT_TRUE(SequenceRef(sequence)->IsInUse());
            }
            for (const SequenceRef& sequence : Test::GetAllSequences(project.mProject)) ExpectEffectsWorkFor(sequence);
        }
    }
    static void ExpectEffectsWorkFor(const SequenceRef& inSequence)
    {
        std::set<INodePrivateRef> nodes;
        for (const ClipTrackRef& track : TrackGroupRef(inSequence->GetTrackGroup(kMediaType_Video))->GetClipTrackList())
            for (const ClipTrackItemRef& item : track->GetClipItems())
                INodePrivateRef(item->GetComponentChain())->CollectNodes(false, nodes);
        for (const INodePrivateRef& node : nodes)
            if (const VideoFilterComponentRef effect(node); effect) {
                // An effect knows the sequence it works for. After copies, moves and undos this
                // must be the one whose timeline it lies in, and not the sequence that it was
                // copied from.
                EXPECT_EQ(effect->GetSequence(), ISequenceRef(inSequence));
            }
    }

    const OpenProjectsTest& mTest;
    std::mt19937 mRandom;
    std::vector<OpenProject> mProjects;
    std::set<std::string> mDocuments;
    Paths mDeleted;                           // files that documents may still name
    std::set<std::pair<Guid, int>> mRendered; // so that no file takes another one's place
    // A plain pointer, so it doesn't keep the project open. EndEdit has to reset it before that
    // project closes.
    IProject* mEditor = nullptr;              // the open project whose newest edits are followed
    UInt32 mEditCount = 0;
    Edited mEdited = kBefore;
    bool mHasRestarted = false;
    std::string mStep, mSteps;
    int mNames = 1;
};

UInt32 GetSetting(const char* inName, UInt32 inDefault)
{
    const char* const text = std::getenv(inName);
    // A text that isn't a number throws here, so a mistyped setting stops the test and doesn't
    // fall back to the default.
    return text ? static_cast<UInt32>(std::stoul(text)) : inDefault;
}

TEST_F(OpenProjectsTest, WhateverBecomesOfOneTheOthersPlayWhatTheyPlayed)
{
    constexpr int kStepsInSeries = 25;
    UInt32 seed = GetSetting("CORVEL_SEED", 1);
    // The setting is used up in whole series: with 60 the count goes 60, 35, 10 and ends, which
    // makes three full series with the seeds 1, 2 and 3. The loop stops at the first failure, so
    // that the trace names the seed to repeat.
    for (int steps = GetSetting("CORVEL_EDITS", kStepsInSeries); steps > 0 && !HasFailure();
         steps -= kStepsInSeries, ++seed) {
        SCOPED_TRACE("CORVEL_SEED=" + std::to_string(seed));
        SeriesOfSteps(*this, seed).Run(kStepsInSeries);
        // Rendered sound holds films, and the next series would adopt their proxies. It also renders under the same
        // names, so the cache must hear that these files are gone.
        mHost.ReleaseRenderedFiles();
        for (const std::string& path : FindFilesOnDisk())
            GetCorvel()->GetFileCache()->DeleteFile(Ulvo::MakeString(path));
    }
}

}
}
