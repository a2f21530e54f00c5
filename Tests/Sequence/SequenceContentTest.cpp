/*
 * Tests what a clip that plays another sequence passes on: changes made inside, durations, the
 * chosen camera and rendered sound files. The fixture puts both sequences into one project, so
 * edits to either share an undo history, and reaches the nested contents through the clips of the
 * outer sequence. Rendering starts at the outer mix, which collects the sequences it plays, and
 * the files made are found in the test factory. Several tests save the project as text, some alter
 * that text, and then open it to check the loaded contents.
 */
#include "TestDocuments.h"
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Media/IPreviewCache.h>
#include <Content/SequenceContent.h>
#include <Mixing/TestSourceFactory.h>
#include <Sonarium/AudioWaveform.h>
#include <Sonarium/Sonarium.h>

using namespace CV;

namespace {

// A project in which the outer sequence, number 2, plays the inner one, number 1, twice.
class SequenceContentTest : public SequenceDocumentTestBase {
protected:
    SequenceContentTest()
    {
        // The inner master clip comes first in the list below, which makes its sequence number 1
        // and the outer one number 2.
        const IMasterClipRef outer = MasterClipFactory::CreateMasterClip(mOuter.GetSequence(), mHost);
        for (const IMasterClipRef& masterClip : {mMasterClip, outer})
            Add(mProject, mProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(masterClip)});
        for (const double start : {0.0, 2.0}) mExecutor->Execute(mOuter.Overwrite(Nest(mMasterClip), start));
    }
    ~SequenceContentTest() override
    {
        // Files and the last renderer are let go while the cache, the project and the host still
        // exist; the pump in between runs whatever is queued by then.
        mCache->DeleteAllPreviewFiles();
        Pump();
        mHost->mFiles.clear();
        mHost->mLastRenderer.Clear();
    }

    static void Pump()
    {
        // A handled call may queue another, so this goes on until a pass finds nothing.
        while (qelcore::threads::PumpMainThread() != 0) {
        }
    }
    static SequenceContentRef GetContent(const ISequenceRef& inOuter, const char* inTrack, double inTime = 0.0)
    {
        return SequenceContentRef(
            ClipTrackItemRef(TestTimeline(inOuter).GetClip(inTrack, inTime))->GetClip()->GetContent());
    }
    static IAudioRenderableRef GetMix(const ISequenceRef& inSequence)
    {
        return IAudioRenderableRef(inSequence->GetTrackGroup(kMediaType_Audio));
    }
    static SequenceSourceMap Collect(const ISequenceRef& inSequence)
    {
        SequenceSourceMap sources;
        GetMix(inSequence)->CollectSequenceSources(sources);
        return sources;
    }
    UInt32 CountFiles(UInt32 inMode) const
    {
        // The map is new for each call, so a file counted before is counted again if it still has
        // to be built.
        CountedSourceFileMap counted;
        return GetMix(mOuter.GetSequence())
            ->GetNumberOfSourceFilesToBuild(inMode, Collect(mOuter.GetSequence()), counted);
    }
    void BuildFiles(const ZB::IAbortRef& inAbort = {}) const
    {
        GetMix(mOuter.GetSequence())->BuildSourceFiles(kSourceFiles_All, Collect(mOuter.GetSequence()), inAbort);
    }
    static bool HasWaveform(const ISequenceRef& inSequence)
    {
        return bool(SN::IAudioWaveformRef(IAudioTrackGroupRef(GetMix(inSequence))->GetGroupSource()));
    }
    static SN::IAudioGeneratorRef Render(const SequenceContentRef& inContent)
    {
        SN::IAudioGeneratorRef renderer;
        IAudioRenderableRef(inContent)->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer);
        return renderer;
    }
    static bool PlaysFile(const SequenceContentRef& inContent)
    {
        // A rendered file shows as a stream node right under the content node; with anything else
        // there the result is false. The local reference keeps the nodes alive while plain
        // pointers go through them.
        const SN::IAudioGeneratorRef renderer = Render(inContent);
        return SN::GetNode<SN::AudioStreamNode>(SN::GetNode<SN::AudioContentNode>(renderer)->mGenerator);
    }

    // Members are made in this order: mMasterClip needs mHost and mInner, and mExecutor needs
    // mProject.
    const IPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kPreviewCacheClassID)};
    const InterfaceRef<TestSourceFactory> mHost = MakeObject<TestSourceFactory>();
    TestTimeline mInner = Make("V0 A0 A1: 0-2"), mOuter = Make("V0 A0:");
    const IMasterClipRef mMasterClip = MasterClipFactory::CreateMasterClip(mInner.GetSequence(), mHost);
    const IProjectRef mProject = MakeProject();
    const IExecutorRef mExecutor{mProject};
};

TEST_F(SequenceContentTest, AChangeInsideReachesTheOuterSequenceAndItsDurationOnlyGrows)
{
    const SequenceContentRef picture = GetContent(mOuter.GetSequence(), "V0"),
                             sound = GetContent(mOuter.GetSequence(), "A0");
    Hears<ContentChangedMessage> pictureChanges(picture), soundChanges(sound);
    Hears<SequenceChangedMessage> outerChanges(mOuter.GetSequence());
    const UTF16String previewID = GetMix(mOuter.GetSequence())->GetPreviewID();

    // A1 goes from 0-2 to 3-5, so the inner sequence now lasts 5. Just sound is touched, hence no
    // message from the picture content.
    mExecutor->Execute(mInner.Move(Pick(mInner, "A1: 0-2"), 3.0));
    EXPECT_EQ(pictureChanges.Take().size(), 0u);
    EXPECT_EQ(soundChanges.Take().size(), 1u);
    // The outer sequence tells once, although two of its clips play the moved sound.
    EXPECT_EQ(outerChanges.Take().size(), 1u);
    EXPECT_NE(GetMix(mOuter.GetSequence())->GetPreviewID(), previewID);
    mExecutor->Undo();
    // The preview ID goes with the content, so the undo brings back the very same one.
    EXPECT_EQ(GetMix(mOuter.GetSequence())->GetPreviewID(), previewID);
    for (const SequenceContentRef& content : {picture, sound}) {
        // After the undo the inner sequence ends at 2 again, but GetDuration keeps the 5 it once
        // reached.
        EXPECT_EQ(content->GetDuration(), Time("5"));
        EXPECT_EQ(content->GetCurrentDuration(), Time("2"));
    }
    EXPECT_EQ(IVideoSegmentsRef(picture)->GetFrameRect(), mInner.GetSequence()->GetVideoFrameRect());
    EXPECT_EQ(sound->GetRateRatio(qelmediatypes::kFrameRate_Audio96000), 0.5);
}

TEST_F(SequenceContentTest, EachClipKeepsItsOwnCameraAlsoInADocument)
{
    const SequenceContentRef first = GetContent(mOuter.GetSequence(), "A0");
    mExecutor->Execute(first->CreateSetIsMulticamAction(true));
    const SN::IAudioGeneratorRef renderer = Render(first);
    const auto* const node = SN::GetNode<SN::AudioContentMulticamNode>(renderer);
    ASSERT_TRUE(node);
    // One generator for each inner audio track, A0 and A1.
    EXPECT_EQ(node->mGenerators.size(), 2u);
    // The renderer was made before this action, so its node has to see the new track through the
    // pointer, without being built again.
    mExecutor->Execute(first->CreateSelectTrackIndexAction(1));
    EXPECT_EQ(*node->mSelectedTrackIndex, 1);

    const std::string text = Save(mProject);
    for (const Road road : kRoads) {
        const IProjectRef project = Open(text, road);
        const SequenceContentRef switched = GetContent(project->FindSequence(2), "A0");
        EXPECT_TRUE(switched->IsMulticam());
        EXPECT_EQ(switched->GetSelectedTrackIndex(), 1);
        EXPECT_EQ(switched->GetSequence(), project->FindSequence(1));
        // The second use was never switched and stays on track 0, though it plays the same
        // sequence.
        EXPECT_EQ(GetContent(project->FindSequence(2), "A0", 2.0)->GetSelectedTrackIndex(), 0);
    }
    // Takes back the track choice and then the multicam switch.
    mExecutor->Undo(2);
    EXPECT_EQ(*node->mSelectedTrackIndex, 0);
    EXPECT_FALSE(first->IsMulticam());
}

TEST_F(SequenceContentTest, AllUsesShareOneRenderedFileWhichFollowsEditsAndUndo)
{
    const SequenceContentRef sound = GetContent(mOuter.GetSequence(), "A0", 2.0);
    EXPECT_EQ(CountFiles(kSourceFiles_Playback), 0u);
    // Two clips play the inner sequence but need one file between them; for playback alone none is
    // needed yet.
    EXPECT_EQ(CountFiles(kSourceFiles_All), 1u);
    // A build given a TestAbort leaves nothing to play, and the next one still has the file to
    // make.
    BuildFiles(MakeObject<TestAbort>());
    EXPECT_FALSE(PlaysFile(sound));
    BuildFiles();
    ASSERT_EQ(mHost->mFiles.size(), 1u);
    EXPECT_EQ(CountFiles(kSourceFiles_All), 0u);
    EXPECT_TRUE(PlaysFile(sound));
    EXPECT_TRUE(HasWaveform(mInner.GetSequence()));
    SequenceSourceMap sources = Collect(mOuter.GetSequence());
    EXPECT_EQ(GetMix(mOuter.GetSequence())->GetSourceFileSize(sources), mHost->mFiles[0]->GetTotal());

    // The file holds the sound with A1 in it, so after this edit it no longer fits. The undo makes
    // it fit again without another build.
    mExecutor->Execute(mInner.Remove(Pick(mInner, "A1: 0-2")));
    EXPECT_FALSE(PlaysFile(sound));
    EXPECT_FALSE(HasWaveform(mInner.GetSequence()));
    mExecutor->Undo();
    EXPECT_TRUE(PlaysFile(sound));
    EXPECT_TRUE(HasWaveform(mInner.GetSequence()));

    // What is still queued is delivered before the listener exists, so the messages it takes come
    // from the build and the deletion below.
    Pump();
    Hears<ContentInfoChangedMessage> infos(sound);
    IAudioRenderableRef(sound)->BuildSourceFiles(kSourceFiles_All, {}, {});
    EXPECT_FALSE(infos.Take().empty());
    mCache->DeleteAllPreviewFiles();
    EXPECT_FALSE(infos.Take().empty());
}

TEST_F(SequenceContentTest, AMulticamSequenceIsRenderedTrackByTrackAndAHeavyOneAlsoForPlayback)
{
    for (const double time : {0.0, 2.0})
        mExecutor->Execute(GetContent(mOuter.GetSequence(), "A0", time)->CreateSetIsMulticamAction(true));
    // One file for each inner track, where the plain mix took one in all; the second use adds
    // none.
    EXPECT_EQ(CountFiles(kSourceFiles_All), 2u);
    const IProjectRef opened =
        Open(Save(mProject), Road::kFast, kProjectLoadType_Open, mHost); // its tracks get the factory
    const IAudioRenderableRef mix = GetMix(opened->FindSequence(2));
    mix->BuildSourceFiles(kSourceFiles_All, Collect(opened->FindSequence(2)), {});
    EXPECT_EQ(mHost->mFiles.size(), 2u);
    EXPECT_TRUE(IAudioTrackGroupRef(GetMix(opened->FindSequence(1)))->GetTrackSource(1));

    // Two uses are there already, so the count starts at 2 and each round adds one behind the
    // others, at 4, 6 and so on. Below the limit playback needs no file; the use that reaches it
    // makes one necessary.
    for (UInt32 use = 2; use < SN::GetMaxNestableSequenceInstances(); ++use) {
        EXPECT_EQ(CountFiles(kSourceFiles_Playback), 0u);
        mExecutor->Execute(mOuter.Overwrite(Nest(mMasterClip), 2.0 * use));
    }
    EXPECT_EQ(CountFiles(kSourceFiles_Playback), 1u);
}

TEST_F(SequenceContentTest, ItsRenderedFileIsOpenedAgainOrCopiedOnceForAllUses)
{
    BuildFiles();
    const std::string text = Save(mProject);
    for (const Road road : kRoads) {
        // Drops what the cache keeps under the project's key, so that the file has to be opened
        // again from what the document says.
        mCache->RemoveContext(INodePrivateRef(Impl(mInner))->GetProjectKey());
        const IProjectRef project = Open(text, road, kProjectLoadType_Open, mHost);
        EXPECT_TRUE(HasWaveform(project->FindSequence(1)));
        EXPECT_TRUE(PlaysFile(GetContent(project->FindSequence(2), "A0")));
    }

    const IProjectRef project = Open(text, Road::kFast, kProjectLoadType_Validate, mHost);
    const TestFolder target;
    SequenceSourceMap sources = Collect(project->FindSequence(2));
    EXPECT_EQ(GetMix(project->FindSequence(2))->CopySourceFiles(sources, target.GetPath()), kResult_Success);
    // The empty braces are the end iterator, so the vector lists what the copy has put into the
    // folder.
    const std::vector<std::filesystem::path> copies(std::filesystem::directory_iterator(target.GetNative()), {});
    ASSERT_EQ(copies.size(), 1u);
    EXPECT_EQ(copies[0].extension(), ".wav");
    const std::string copied = Save(project);
    // A path found once gives equal positions, and so does one not found at all, as both are then
    // npos. The first can be smaller just when there is a second mention.
    EXPECT_LT(copied.find(copies[0].native()), copied.rfind(copies[0].native())); // both clips name it
}

TEST_F(SequenceContentTest, AContentWithoutItsSequenceOrItsDurationStillAnswers)
{
    const std::string text = Save(mProject);
    // Matches a duration only when the sequence source comes right after it, and keeps that part
    // as $1, so durations elsewhere in the document stay.
    const std::regex duration(R"(<OriginalDuration>\d+</OriginalDuration>(\s*<SequenceSource))");
    const std::string withoutDurations = std::regex_replace(text, duration, "$1");
    // Stops the test if the pattern no longer finds anything, as the checks below would then run
    // on an unchanged document.
    ASSERT_TRUE(withoutDurations != text);
    const std::string withoutSequences =
        std::regex_replace(withoutDurations, std::regex("<Sequence ObjectURef[^>]*>"), "");
    for (const Road road : kRoads) {
        // Without a stored duration the content takes that of its sequence, 2. With the sequence
        // gone too it is zero, but rendering and saving must still work.
        EXPECT_EQ(GetContent(Open(withoutDurations, road)->FindSequence(2), "V0")->GetDuration(), Time("2"));
        const IProjectRef project = Open(withoutSequences, road);
        const IClipProjectItemRef item(GetItems(project->GetRootProjectItem()).at(0));
        const SequenceContentRef sound(MasterClipUtils::GetContent(item->GetMasterClip(), kMediaType_Audio));
        EXPECT_FALSE(sound->GetSequence());
        EXPECT_EQ(sound->GetDuration(), kTime_Zero);
        EXPECT_TRUE(Render(sound));
        Save(project);
    }
    // Reports raised while loading are taken here without being checked.
    mReports.Take();
}

TEST_F(SequenceContentTest, ADocumentWhoseSequencesPlayEachOtherOpensWithoutTheCircle)
{
    // The clips of the outer sequence now play the outer sequence.
    const auto reference = [](const TestTimeline& inTimeline) {
        // The closing quote is left off: the text matches the start of the tag, and whatever
        // follows the GUID stays.
        return "<Sequence ObjectURef=\"" + Ulvo::MakeStdString(inTimeline.GetSequence()->GetGUID().AsString());
    };
    const std::string text = Save(mProject);
    const std::string circular = std::regex_replace(text, std::regex(reference(mInner)), reference(mOuter));
    ASSERT_TRUE(circular != text);
    for (const Road road : kRoads) {
        IProjectRef project = Open(circular, road);
        // A strong reference would itself keep the sequence. With a weak one, a sequence that held
        // itself in a circle would still be found after Clear and Pump.
        const Ulvo::WeakReference outer(project->FindSequence(2));
        EXPECT_FALSE(GetContent(project->FindSequence(2), "A0")->GetSequence());
        EXPECT_FALSE(GetMix(project->FindSequence(2))->GetPreviewID().empty());
        project.Clear();
        Pump();
        EXPECT_FALSE(outer.Get());
    }
    mReports.Take();
}

}
