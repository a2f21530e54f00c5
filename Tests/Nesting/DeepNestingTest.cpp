/*
 * Checks that sequences nested forty deep are hashed, searched, rendered and freed in reasonable
 * time, and that nothing outlives a closed project. A chain is built in which each added sequence
 * holds the one below on two tracks. Work must therefore be done once for each sequence, as
 * following every path would not finish. A second fixture makes a small document of three
 * sequences and looks at how projects, the preview cache and rendered files hold on to each other.
 */
#include "TestNesting.h"
#include <Project/Project.h>
#include <Track/TestCutlistFactory.h>

using namespace CV;

namespace {

// Forty sequences, each of which holds the one before it twice: a pass that follows every way never ends.
class DeepNestingTest : public NestingTestBase {
protected:
    static constexpr UInt32 kDepth = 40;

    // The inner and the outer sequence are numbers 1 and 2, and the loop adds 38 more, so the top
    // one has the ID kDepth. With two ways down at each added level there are 2 to the power of
    // 38, about 275 billion, from the top to the outer sequence.
    DeepNestingTest()
    {
        for (UInt32 level = 2; level < kDepth; ++level) {
            const TestTimeline timeline = Make("V0 V1 A0 A1:");
            const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(timeline.GetSequence(), mHost);
            File(masterClip);
            for (const SInt32 track : {0, 1}) mExecutor->Execute(timeline.Overwrite(Nest(mTopMasterClip), 0.0, track));
            mTopMasterClip = masterClip;
        }
    }
    ISequenceRef GetTop() const { return MasterClipUtils::GetSequence(mTopMasterClip); }
    static Ulvo::HashValue GetHash(const ISequenceRef& inSequence, bool inForce)
    {
        AudioHashAccumulator hash;
        GetMix(inSequence)->AccumulateHash(hash, inForce);
        return hash.GetHash();
    }

    IMasterClipRef mTopMasterClip = mOuterMasterClip;
};

TEST_F(DeepNestingTest, AnEditAtTheBottomReachesTheTopOnceAndChangesItsHash)
{
    const TestCutlistFactory::Installed factory;
    const Ulvo::HashValue before = GetHash(GetTop(), /*inForce=*/false);
    // With nothing changed, a forced pass must agree with the kept hash.
    EXPECT_EQ(GetHash(GetTop(), /*inForce=*/true), before);
    // Clears out the messages of the setup, so that only the edit below is counted.
    Pump();
    Hears<SequenceChangedMessage> changes(GetTop());

    mExecutor->Execute(mInner.Remove(Pick(mInner, "V0 A1: 0-2")));
    // One message, however many ways lead from the bottom to the top.
    EXPECT_EQ(changes.Take().size(), 1u);
    EXPECT_NE(GetHash(GetTop(), /*inForce=*/false), before);
    mExecutor->Undo();
    EXPECT_EQ(GetHash(GetTop(), /*inForce=*/false), before);

    // The search for a circle has to go down the whole chain and must not visit a sequence twice
    // either.
    EXPECT_EQ(mInner.QueryAdd(Nest(mTopMasterClip), 0.0, nullptr), kSequenceResult_CircularDependency);
    ExpectContract("!WouldHoldItself(inPlace, inNewPart)",
                   [&] { mExecutor->Execute(mInner.Overwrite(Nest(mTopMasterClip), 0.0)); });
}

TEST_F(DeepNestingTest, AForcedHashLooksAtTheBottomAgainEveryTime)
{
    const ClipRef clip(ClipTrackItemRef(mInner.GetClip("A0", 0.0))->GetClip());
    // Two rounds, because a forced pass that kept its first result would only fail in the second.
    for (const char* const inPoint : {"1", "2"}) {
        const Ulvo::HashValue before = GetHash(GetTop(), /*inForce=*/false);
        clip->SetNativeInPoint(Time(inPoint)); // tells nobody
        // The change went unannounced, so the kept hash is still given. Only a forced pass notices
        // it.
        EXPECT_EQ(GetHash(GetTop(), /*inForce=*/false), before);
        EXPECT_NE(GetHash(GetTop(), /*inForce=*/true), before);
    }
}

TEST_F(DeepNestingTest, EachSequenceIsCountedAndRenderedOnce)
{
    const IClipRef clip = ClipTrackItemRef(mInner.GetClip("A0", 0.0))->GetClip();
    mExecutor->Execute(clip->CreateSetPlayBackwardsAction(true)); // needs a file of its own
    const IProjectRef project = Open(Save(mProject), Road::kFast, kProjectLoadType_Open, mHost);
    const ISequenceRef top = project->FindSequence(kDepth);
    const SequenceSourceMap sources = Collect(top);
    // The top sequence is not among its own sources, which leaves 39.
    EXPECT_EQ(sources.size(), kDepth - 1);
    const auto count = [&](UInt32 inMode) {
        // Starts with an empty map each time, so one count does not hide files from the next.
        CountedSourceFileMap counted;
        return GetMix(top)->GetNumberOfSourceFilesToBuild(inMode, sources, counted);
    };
    EXPECT_EQ(count(kSourceFiles_Playback), 1u);
    // One file for each of the 39 nested sequences and one for the reversed clip. For playback
    // only the clip needs its file.
    EXPECT_EQ(count(kSourceFiles_All), kDepth);
    EXPECT_TRUE(Render(GetContent(top, "A0")));

    GetMix(top)->BuildSourceFiles(kSourceFiles_All, sources, {});
    EXPECT_EQ(mHost->mFiles.size(), kDepth);
    EXPECT_EQ(count(kSourceFiles_All), 0u);
}

TEST_F(DeepNestingTest, TheProjectOpensOnBothRoadsAndClosingItFreesEverySequence)
{
    const std::string text = Save(mProject);
    mProject->ClearPreviewCacheEntries(); // or the files of its copies would be entered as its own
    for (const Road road : kRoads) {
        IProjectRef project = Open(text, road, kProjectLoadType_Open, mHost);
        ProjectRef(project)->SetPath(u"/films/Copy.vqproj"); // the key of its entries in the cache
        // Both are made from the same content, so the copy must come to the same ID as the
        // original.
        EXPECT_EQ(GetMix(project->FindSequence(kDepth))->GetPreviewID(), GetMix(GetTop())->GetPreviewID());
        std::vector<Ulvo::WeakReference> sequences;
        for (UInt32 id = 1; id <= kDepth; ++id) sequences.emplace_back(project->FindSequence(id));

        // With rendered files, a history and messages on their way.
        ISequenceRef top(sequences.back().Get());
        GetMix(top)->BuildSourceFiles(kSourceFiles_All, Collect(top), {});
        IExecutorRef(project)->Execute(TestTimeline(project->FindSequence(1)).Razor(1.0));
        // The top sequence holds the whole chain below it, so this reference would keep all forty
        // alive.
        top.Clear();
        mHost->ForgetFiles();
        project.Clear(); // the fixture's project keeps the cache alive
        Pump();
        // Counts the sequences that are still there. A single one left over fails the test.
        EXPECT_EQ(std::ranges::count_if(sequences, [](const auto& inSequence) { return bool(inSequence.Get()); }), 0);
    }
}

// As in a host with one project: nothing else keeps the preview cache alive.
class OnlyProjectTest : public SequenceDocumentTestBase {
protected:
    // Makes three sequences, of which the second plays the first and the third the second. Only
    // the text is returned, so the project built here is gone before a test opens its copy.
    static std::string MakeDocument()
    {
        const IProjectRef project = MakeProject();
        IMasterClipRef nested;
        for (const char* const layout : {"A0: 0-2", "A0:", "A0:"}) {
            const TestTimeline timeline = Make(layout);
            const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(timeline.GetSequence(), {});
            Add(project, project->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(masterClip)});
            if (nested) IExecutorRef(project)->Execute(timeline.Overwrite(Nest(nested), 0.0));
            nested = masterClip;
        }
        return Save(project);
    }
};

TEST_F(OnlyProjectTest, ItsContentsHearOfDeletedFilesAndClosingItFreesWhatItsFilesHold)
{
    const std::string text = MakeDocument();
    const auto host = MakeObject<TestSourceFactory>();
    for (const Road road : kRoads) {
        Pump();
        Ulvo::WeakReference bottom;
        {
            const IProjectRef project = Open(text, road, kProjectLoadType_Open, host);
            const ISequenceRef top = project->FindSequence(3);
            bottom = Ulvo::WeakReference(project->FindSequence(1));
            Hears<ContentInfoChangedMessage> infos(GetContent(top, "A0"));
            IPreviewCacheRef(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID))->DeleteAllPreviewFiles();
            EXPECT_FALSE(infos.Take().empty());

            GetMix(top)->BuildSourceFiles(kSourceFiles_All, Collect(top), {});
            // Two files, one for each nested sequence. The exchange also empties the list of the
            // host, so it holds nothing past this point and starts afresh on the next road.
            EXPECT_EQ(std::exchange(host->mFiles, {}).size(), 2u);
            // The last renderer may hold on to sequences and has to go before the check too.
            host->mLastRenderer.Clear();
        }
        Pump();
        EXPECT_FALSE(bottom.Get());
    }
}

TEST_F(OnlyProjectTest, SequencesThatMoveToAnotherProjectKeepTheirRenderedSoundWhenItCloses)
{
    const auto host = MakeObject<TestSourceFactory>();
    IProjectRef project = Open(MakeDocument(), Road::kFast, kProjectLoadType_Open, host);
    ProjectRef(project)->SetPath(u"/films/Film.vqproj");
    const ISequenceRef top = project->FindSequence(3);
    GetMix(top)->BuildSourceFiles(kSourceFiles_All, Collect(top), {});
    Save(project);

    const IProjectRef other = MakeProject(u"/films/Other.vqproj");
    const ProjectItemList items = GetItems(project->GetRootProjectItem());
    IExecutorRef(project)->Execute(project->CreateDeleteItemsAction(Select(items), /*inDeleteChildClips=*/false));
    // The history could bring the deleted items back and therefore holds them. It is cleared
    // before they are added to the other project, while the list above keeps them alive.
    IExecutorRef(project)->Clear();
    Add(other, other->GetRootProjectItem(), items);
    Pump();
    const Ulvo::WeakReference closed(project);
    project.Clear();
    // If the old project were still alive, the next check would say nothing about what happens
    // after closing.
    ASSERT_FALSE(closed.Get());
    EXPECT_TRUE(PlaysFile(GetContent(top, "A0")));
    host->mLastRenderer.Clear();
}

}
