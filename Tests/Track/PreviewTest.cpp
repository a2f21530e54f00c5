/*
 * Checks the previews of a video track group: under which ranges a rendered file is filed in the
 * cache, when the cutlist plays it, which status each stretch of time reports and what listeners
 * are told. SetPreviewFile files a file, CountPreviews and the alpha-correct list show whether it
 * plays, and GetStatus writes pushed statuses and previews as one text. The fixture places a clip
 * from 2 to 5 s, which the test factory cuts into segments of one second, so most expected texts
 * have borders at 2, 3, 4 and 5.
 */
#include "TestCutlistFactory.h"
#include "TestTracks.h"
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Project/TestProject.h>
#include <random>

namespace CV {
namespace {

class PreviewTest : public TrackTest {
protected:
    PreviewTest() { AddClip(2, 5); }
    ~PreviewTest() override { mCache->DeleteAllPreviewFiles(); }

    MediaRef MakePreview(const std::string& inName = "Rendered.avi")
    {
        // Two calls with the same name write the same path, so tests that need two previews pass
        // another name.
        const auto file = TestMediaInfo::CreateVideo(100);
        file->mFilePath = mFolder.Write(inName, "frames");
        return mProject.AddMedia(file);
    }
    static ISequenceRef MakeSequence()
    {
        return SequenceFactory::CreateSequence(u"Cut", kRate, kFrameRect, kRatio,
                                               qelmediatypes::kFieldType_Progressive);
    }
    static ClipTrackRef AddTrackTo(const ISequenceRef& inSequence)
    {
        const ClipTrackRef track(TrackFactory::CreateVideoClipTrack(kRate));
        const ITrackGroupRef group = inSequence->GetTrackGroup(kMediaType_Video);
        IExecutorRef(inSequence)->Execute(group->CreateAppendClipTrackAction(track));
        return track;
    }
    std::string GetFiledRanges(const IMediaRef& inMedia) const
    {
        std::vector<PreviewRange> ranges;
        mCache->GetPreviewMediaRanges(inMedia, ranges);
        std::string text;
        for (const PreviewRange& range : ranges) text += (text.empty() ? "" : " ") + Text(range.mStart, range.mEnd);
        return text;
    }
    static std::size_t CountPreviews(const VideoTrackGroupRef& inGroup, double inStart = 0, double inEnd = 60)
    {
        std::vector<IMediaRef> media;
        inGroup->GetPreviewMedia(Seconds(inStart), Seconds(inEnd), media);
        return media.size();
    }
    /// "2-3:4p" has the status 4 and plays a preview.
    static std::string StatusText(const WrappedPreviewInfoVector& inRecords)
    {
        std::string text;
        for (const auto& [start, end, status, hasPreview] : inRecords)
            text +=
                (text.empty() ? "" : " ") + Text(start, end) + ':' + std::to_string(status) + (hasPreview ? "p" : "");
        return text;
    }
    std::string GetStatus(double inStart, double inEnd) const
    {
        WrappedPreviewInfoVector records;
        mGroup->GetSegmentStatus(Seconds(inStart), Seconds(inEnd), records);
        return StatusText(records);
    }
    void Push(double inStart, double inEnd, SInt32 inStatus) const
    {
        mGroup->PushSegmentStatus({{Seconds(inStart), Seconds(inEnd), inStatus}});
    }

    const TestCutlistFactory::Installed mFactory;
    const IVideoPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID)};
};

TEST_F(PreviewTest, AFileIsFiledForTheListAndForTheSegmentInItsMiddle)
{
    const MediaRef atNodeTime = MakePreview();
    mGroup->SetPreviewFile(Seconds(2), Seconds(3.5), atNodeTime);
    // The file covers 2 to 3.5, whose middle, 2.75, lies in the segment 2-3. Beside the list's own
    // range it is filed for that segment alone, in the time of its node, where the segment is
    // 10-11.
    EXPECT_EQ(GetFiledRanges(atNodeTime), "2-3.5 10-11");
    EXPECT_TRUE(atNodeTime->IsPreviewMedia());

    mFactory->mNodeFlags = ZB::kRenderableNode_PreviewFromZero;
    // The kept segments were made with the former node flags and have to go before the new flag
    // can count.
    mGroup->InvalidateSegments();
    const MediaRef fromZero = MakePreview("Other.avi");
    mGroup->SetPreviewFile(Seconds(4.25), Seconds(5.5), fromZero);
    // The middle, 4.875, lies in the segment 4-5, of which the file covers 4.25 to 5. That is 0.75
    // s, counted from zero because of the flag.
    EXPECT_EQ(GetFiledRanges(fromZero), "4.25-5.5 0-0.75");
    ExpectBrokenContract([&] { mGroup->SetPreviewFile(Seconds(2), Seconds(2), fromZero); });
}

TEST_F(PreviewTest, AFilePlaysAsLongAsItsPictureAndTheFormatStay)
{
    EXPECT_EQ(CountPreviews(mGroup), 0u);
    mGroup->SetPreviewFile(Seconds(2), Seconds(5), MakePreview());
    // One file over three segments is counted once per segment. The range asked for includes its
    // end: 0 to 2 touches the segment that begins at 2.
    EXPECT_EQ(CountPreviews(mGroup), 3u);
    EXPECT_EQ(CountPreviews(mGroup, 0, 2), 1u);
    std::vector<Guid> ids;
    mGroup->GetPreviewSegmentIDs(Seconds(3.5), Seconds(4), ids);
    EXPECT_EQ(ids.size(), 2u);

    ZB::IRenderableCutlistRef alphaCorrect;
    mGroup->GetRenderableCutlistWithAlphaCorrectPreviewFiles(alphaCorrect, true);
    EXPECT_FALSE(IPreviewNodeRef(alphaCorrect->GetNode(ids[0]))->GetPreviewMedia());

    AddClip(20, 21);
    // The edit leaves one of the three playing. After the undo all three are back without a new
    // SetPreviewFile, so an edit must not drop what was filed for a former state.
    EXPECT_EQ(CountPreviews(mGroup), 1u);
    mProject.Undo();
    EXPECT_EQ(CountPreviews(mGroup), 3u);
    // Another format hides the files but does not drop them, as the return to the empty identifier
    // shows.
    mGroup->SetPreviewFormatIdentifier(Guid::CreateUnique());
    EXPECT_EQ(CountPreviews(mGroup), 0u);
    mGroup->SetPreviewFormatIdentifier({});
    EXPECT_EQ(CountPreviews(mGroup), 3u);
    mGroup->SetFieldType(qelmediatypes::kFieldType_Progressive);
    EXPECT_EQ(CountPreviews(mGroup), 0u);
}

TEST_F(PreviewTest, AFileThatHasGoneOfflineIsPlayedNoMore)
{
    mGroup->SetPreviewFile(Seconds(2), Seconds(5), MakePreview());
    ASSERT_EQ(CountPreviews(mGroup), 3u);
    mCache->SetAllPreviewMediaOffline();
    EXPECT_EQ(CountPreviews(mGroup), 0u);
}

TEST_F(PreviewTest, OnlyAnAlphaCorrectFilePlaysWhereAlphaMatters)
{
    struct AlphaCorrectFile : TestMediaInfo {
        bool IsAlphaCorrect() const override { return true; }
    };
    const auto file = MakeObject<AlphaCorrectFile>();
    file->mVideo = TestMediaInfo::CreateVideo(100)->mVideo;
    file->mFilePath = mFolder.Write("Alpha.avi", "frames");
    const MediaRef withAlpha = mProject.AddMedia(file);
    const auto getMediaAt = [&](double inTime) {
        ZB::IRenderableCutlistRef cutlist;
        mGroup->GetRenderableCutlistWithAlphaCorrectPreviewFiles(cutlist, true);
        ZB::CutlistSegment segment;
        cutlist->FindSegment(Seconds(inTime), segment);
        return IPreviewNodeRef(cutlist->GetNode(segment.mID))->GetPreviewMedia();
    };
    // This request also makes the first list, so the first round of the loop below sees one that
    // was updated.
    EXPECT_FALSE(getMediaAt(2));

    mGroup->SetPreviewFile(Seconds(2), Seconds(3), withAlpha);
    mGroup->SetPreviewFile(Seconds(3), Seconds(4), MakePreview());
    for (const char* list : {"kept up to date", "made anew"}) {
        EXPECT_EQ(getMediaAt(2), withAlpha) << list;
        EXPECT_FALSE(getMediaAt(3)) << list;
        // Drops the segments, so the second round checks a list made from nothing.
        mGroup->InvalidateSegments();
    }
}

TEST_F(PreviewTest, FilesInUseAreSavedAndPlayAgainOnceTheyAreOnline)
{
    const MediaRef preview = MakePreview();
    mGroup->SetPreviewFile(Seconds(2), Seconds(5), preview);
    const auto save = [&] {
        PreProcessContext context(u"TestRoot", 1, mFolder.GetPath("Film.vqproj"));
        mGroup->PreProcessSave(context);
        return Save(mGroup);
    };
    const std::string text = save();
    EXPECT_EQ(save(), text);
    // PreProcessSave prepares the preview items for a single save; a save without it writes none.
    EXPECT_EQ(Save(mGroup).find("PreviewItems"), std::string::npos);
    mCache->RemoveProject(u"TestRoot");

    struct Context : ProjectLoadPostProcessContext {
        Context() : ProjectLoadPostProcessContext({}, {}) {}
        ConstString GetProjectKey() override { return u"TestRoot"; }
    };
    for (const VideoTrackGroupRef& group : {LoadFast<VideoTrackGroup>(text), LoadGenerally<VideoTrackGroup>(text)}) {
        Context context;
        group->PostProcessLoad(MakeObject<TestLoadSupport>(), context);
        TestNode& parent = Watch(group);
        EXPECT_EQ(CountPreviews(group), 0u);
        NodeList children;
        group->GetChildren(/*inDocumentOnly=*/false, children);
        ASSERT_EQ(children.size(), 2u);
        const IMediaRef media(ITrackRef(children[0]) ? children[1] : children[0]);

        // The loaded media does not play yet, hence the zero above. Once it gets its media info,
        // the group must announce a change and play the three previews without being given the
        // file again.
        mProject.Execute(media->CreateSetMediaInfoAction(preview->GetMediaInfo(), kRate));
        EXPECT_EQ(TakeRanges<SegmentsChangedMessage>(parent), "0-max");
        EXPECT_EQ(CountPreviews(group), 3u);
        mCache->RemoveProject(u"TestRoot");
    }
}

TEST_F(PreviewTest, StatusIsCutAtSegmentsAndAtWhatWasPushed)
{
    EXPECT_EQ(GetStatus(0, 10), "0-2:1 2-3:1 3-4:1 4-5:1 5-max:1");
    Push(0, 4.5, kSegmentStatus_NeedsPreview);
    Push(2.25, 2.5, 7);
    // The later push wins inside the earlier one. Cuts come from segments (3 and 4), from pushes
    // (2.25, 2.5 and 4.5) and from the end of the range asked for, 4.75.
    EXPECT_EQ(GetStatus(2, 4.75), "2-2.25:4 2.25-2.5:7 2.5-3:4 3-4:4 4-4.5:4 4.5-4.75:1 4.75-max:1");

    const MediaRef preview = MakePreview();
    mGroup->SetPreviewFile(Seconds(3), Seconds(5), preview);
    // A preview turns 4, needs preview, into 2, playable, while 4.5-5, for which nothing was
    // pushed, keeps 1. The pushed value stays underneath: 3-4 has 4 again once the file is
    // offline.
    EXPECT_EQ(GetStatus(2.5, 5), "2.5-3:4 3-4:2p 4-4.5:2p 4.5-5:1p 5-max:1");
    mProject.Execute(preview->CreateSetOfflineAction(kMediaOffline_UserRequest));
    EXPECT_EQ(GetStatus(3, 4), "3-4:4 4-max:1");
}

TEST_F(PreviewTest, TheStatusMapKeepsWhatWasSetLastInTheFewestRuns)
{
    constexpr int kSecondCount = 20;
    std::mt19937 random(3);
    SegmentStatusMap map;
    // The extra last element lets the check below read second + 1 for the last second.
    std::vector<SInt32> expected(kSecondCount + 1, kSegmentStatus_Unreported);
    for (int round = 0; round < 300; ++round) {
        const int start = random() % kSecondCount, end = random() % kSecondCount;
        const SInt32 status = 1 + random() % 3;
        map.SetStatus(Seconds(start), Seconds(end), status);
        // Draws with the end at or before the start go to the map as well and must change nothing
        // there.
        if (start < end) std::fill(expected.begin() + start, expected.begin() + end, status);
        for (int second = 0; second < kSecondCount; ++second) {
            const SegmentStatusMap::Run run = map.GetRun(Seconds(second));
            ASSERT_EQ(run.mStatus, expected[second]);
            // A run ends where the status changes and nowhere else, so equal neighbours must have
            // been joined.
            ASSERT_EQ(run.mEnd == Seconds(second + 1), expected[second + 1] != expected[second]);
        }
    }
}

TEST_F(PreviewTest, NothingIsPlayableWhileItsMediaIsStillToBeLookedUp)
{
    const MasterClipRef late = ImportFilm({});
    const IChildClipRef childClip = late->CreateVideoChildClip(0);
    mProject.Execute(mTrack->CreateAddItemAction(VideoClipTrackItem::Create(childClip, Seconds(5), Seconds(7), 0)));
    AddTransition(4, 5, 6);
    MediaRef(IMediaContentRef(childClip->GetClip()->GetContent())->GetMedia())->MarkMediaInfoStale();
    for (const double second : {3, 4, 6}) Push(second, second + 1, kSegmentStatus_Playable);
    // The transition from 4 to 6 already draws on the late clip, so 4-5 loses its pushed status
    // although that clip begins at 5. Nothing was pushed for 5-6, which has 1 anyway.
    EXPECT_EQ(GetStatus(3, 7), "3-4:2 4-5:1 5-6:1 6-7:1 7-max:1");
}

TEST_F(PreviewTest, MediaThatIsStillToBeLookedUpCountsWhereANestedSequenceShowsIt)
{
    const ISequenceRef nested = MakeSequence();
    const ClipTrackRef nestedTrack = AddTrackTo(nested);
    const IChildClipRef late = ImportFilm({})->CreateVideoChildClip(0);
    mProject.Execute(nestedTrack->CreateAddItemAction(MakeClip(0, 4)));
    mProject.Execute(nestedTrack->CreateAddItemAction(VideoClipTrackItem::Create(late, Seconds(4), Seconds(6), 0)));

    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(nested, {});
    const IChildClipRef childClip = masterClip->CreateVideoChildClip(0);
    // Second 20 shows the nested sequence from 3, still its first clip; second 21 shows it from 4,
    // where the late clip begins. So the pushed 2 holds for the first and is lost for the second.
    IClipPrivateRef(childClip->GetClip())->SetNativeInPoint(Seconds(3));
    mProject.Execute(mTrack->CreateAddItemAction(VideoClipTrackItem::Create(childClip, Seconds(20), Seconds(22), 0)));
    MediaRef(IMediaContentRef(late->GetClip()->GetContent())->GetMedia())->MarkMediaInfoStale();

    for (const double second : {20, 21}) Push(second, second + 1, kSegmentStatus_Playable);
    EXPECT_EQ(GetStatus(20, 22), "20-21:2 21-22:1 22-max:1");
}

TEST_F(PreviewTest, ListenersAreToldTheStatus)
{
    Hears<PreviewStatusChangedMessage> changed(mGroup);
    Hears<RefreshRTStatusMessage> refreshed(mGroup);
    // The records are pushed out of order, yet the message must list them by time. The empty push
    // sends nothing, which leaves two messages in all.
    mGroup->PushSegmentStatus({{Seconds(4), Seconds(5), 4}, {Seconds(3), Seconds(4), 2}});
    mGroup->PushSegmentStatus({});
    mGroup->SetPreviewFile(Seconds(4), Seconds(5), MakePreview());
    mGroup->RefreshRTStatus(Seconds(4), Seconds(5));

    const auto messages = changed.Take();
    ASSERT_EQ(messages.size(), 2u);
    EXPECT_EQ(messages[0].mParam1, mGroup);
    EXPECT_TRUE(messages[0].mParam2.mIsPushed);
    EXPECT_EQ(StatusText(*messages[0].mParam2.mRecords), "3-4:2 4-5:4 5-max:1");
    EXPECT_FALSE(messages[1].mParam2.mIsPushed);
    EXPECT_EQ(Text(messages[1].mParam2.mStart, messages[1].mParam2.mEnd), "min-max");
    EXPECT_EQ(StatusText(*refreshed.Take().at(0).mParam2.mRecords), "4-5:2p 5-max:1");
}

TEST_F(PreviewTest, DeletingPreviewsThroughTheProjectTellsTheStatusWithoutThem)
{
    const IProjectRef project = MakeProject();
    const ISequenceRef sequence = MakeSequence();
    AddTrackTo(sequence)->AddItem(MakeClip(0, 2));
    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(sequence, {});
    // DeletePreviewFiles is given no sequence, so the sequence has to be reachable through the
    // project.
    Add(project, project->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(masterClip)});
    const VideoTrackGroupRef group(sequence->GetTrackGroup(kMediaType_Video));
    group->SetPreviewFile(Seconds(0), Seconds(1), MakePreview("First.avi"));
    group->SetPreviewFile(Seconds(1), Seconds(2), MakePreview("Second.avi"));

    Hears<PreviewStatusChangedMessage> changed(group);
    project->DeleteWorkAreaPreviews(Seconds(1), Seconds(2), sequence);
    // The message must carry the status after the deletion: 0-1 still has its preview, 1-2 has
    // lost it.
    EXPECT_EQ(StatusText(*changed.Take().at(0).mParam2.mRecords), "min-0:1 0-1:1p 1-2:1 2-max:1");
    project->DeletePreviewFiles(kMediaType_Video);
    EXPECT_EQ(StatusText(*changed.Take().at(0).mParam2.mRecords), "min-0:1 0-1:1 1-2:1 2-max:1");
    EXPECT_TRUE(IsSound(sequence));
}

}
}
