/*
 * Checks the sound files that are rendered ahead for clips, tracks, the master and cameras: when
 * one is needed, when it is heard instead of live nodes, and what saving, loading, copying and
 * deleting do to it. A test changes the model, asks what is to be built, builds, and then looks at
 * which tracks the graph takes from files. Files are found by an ID made from a hash of the sound,
 * so a setting that is turned back makes an earlier file fit again. TestSourceFactory stands in
 * for the host: it keeps the files it made and has a hook that runs in the middle of a creation.
 */
#include "TestMixFixture.h"
#include "TestSourceFactory.h"
#include <CV/FileCache/IFileCache.h>
#include <Core/ChangeModel.h>
#include <Core/PreProcessContext.h>
#include <Plinth/ApplicationInfo.h>
#include <Project/TestProject.h>
#include <Sonarium/AudioParam.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/File.h>
#include <fstream>
#include <latch>
#include <thread>

using namespace CV;

namespace {

class RenderedFilesTest : public MixTest {
protected:
    RenderedFilesTest() : MixTest(MakeObject<TestSourceFactory>()) {}
    // The cache is reached through its class ID and not owned by the test, so the entries under
    // this project's key are removed before the factory lets go of its files.
    ~RenderedFilesTest() override
    {
        ForgetFiles();
        mHost.ForgetFiles();
    }

    /// As when the project is closed.
    void ForgetFiles() { mCache->RemoveContext(mRoot->GetProjectKey()); }

    UInt32 CountToBuild(UInt32 inMode = kSourceFiles_All)
    {
        // Starts empty for each count, so that one count does not depend on the one before.
        CountedSourceFileMap counted;
        return mGroup->GetNumberOfSourceFilesToBuild(inMode, {}, counted);
    }
    void Build() { mGroup->BuildSourceFiles(kSourceFiles_All, {}, {}); }
    void Lock(const ITrackRef& inTrack) { Do(inTrack->CreateSetLockedAction(true)); }

    /// The tracks that the graph has no node for.
    std::string GetTracksFromFiles()
    {
        SN::IAudioGeneratorRef renderer;
        EXPECT_EQ(mGroup->CreateRenderer(MakeContext(), renderer), kResult_Success);
        // With a file for the master the whole mix is a single stream and there is no group node
        // to look into.
        if (SN::GetNode<SN::AudioStreamNode>(renderer)) return "all";
        std::string text;
        std::size_t liveCount = 0;
        const AudioTrackSet tracksWithFile = mGroup->FindTracksWithFile();
        for (const AudioTrackImplRef& track : mGroup->GetAudioTracks()) {
            // Names follow the order of GetAudioTracks: clip tracks, submixes, master. With A0, S0
            // and S1 from files the text is "A0S0S1", and the one live generator that is left is
            // the master.
            if (tracksWithFile.contains(track)) text += GetName(track);
            else ++liveCount;
        }
        EXPECT_EQ(As<SN::AudioTrackGroupNode>(renderer).mGenerators.size(), liveCount);
        return text;
    }

    // The cast holds because the constructor hands a TestSourceFactory to the base class, which
    // keeps it as mFactory.
    TestSourceFactory& mHost = static_cast<TestSourceFactory&>(*mFactory.Get());
    const IPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kPreviewCacheClassID)};
    const AudioClipTrackRef mTrack = AddTrack();
    const AudioClipTrackItemRef mItem = AddClip(mTrack, 2, 4);
};

TEST_F(RenderedFilesTest, WhoeverNeedsAFileAtTheSameTimeGetsTheSameOne)
{
    Do(mItem->GetClip()->CreateSetPlayBackwardsAction(true));
    // Runs while the file is being made: until it is complete, the clip still counts as one
    // without a file.
    mHost.mOnCreate = [this] { EXPECT_TRUE(mTrack->NeedToBuildSourceFiles(mItem)); };
    Build();
    EXPECT_FALSE(mTrack->NeedToBuildSourceFiles(mItem));

    for (int round = 0; round < 50; ++round) {
        ForgetFiles();
        constexpr int kPlayers = 4;
        // Lets the four threads ask at the same moment, after the cache was emptied. The threads
        // are joined at the end of the round, before the latch goes, because they are declared
        // after it.
        std::latch start(kPlayers);
        std::vector<std::jthread> players;
        for (int player = 0; player < kPlayers; ++player) {
            players.emplace_back([&] {
                start.arrive_and_wait();
                mTrack->NeedToBuildSourceFiles(mItem); // a second file would be reported
            });
        }
    }
}

TEST_F(RenderedFilesTest, AClipAtAnotherSpeedIsPlayedFromAFileThatCoversItsTransitions)
{
    AddTransition(mTrack, 1.5, 2.5, AddClip(mTrack, 0, 2), mItem);
    AddTransition(mTrack, 3, 5, mItem, AddClip(mTrack, 4, 6));
    EXPECT_EQ(CountToBuild(), 0u);
    Do(mItem->GetClip()->CreateSetPlaybackSpeedAction(1.5));
    // Another speed alone needs a file for rendering but not for playback. Once the pitch is to be
    // kept, further down, playback needs one too.
    EXPECT_EQ(CountToBuild(kSourceFiles_Playback), 0u);
    EXPECT_FALSE(mTrack->NeedToBuildSourceFiles(mItem));
    EXPECT_EQ(CountToBuild(kSourceFiles_Render), 1u);
    // The item lies at 2 to 4, and its transitions stretch what is heard of it to 1.5 to 5. That
    // begins 0.5 before the item and lasts 3.5.
    EXPECT_EQ(mHost.mSpans, (std::vector{std::pair(-0.5, 3.5)}));

    Do(mItem->GetClip()->CreateSetMaintainPitchAction(true));
    EXPECT_TRUE(mTrack->NeedToBuildSourceFiles(mItem));
    // A build that is aborted must not leave a file that passes for a complete one.
    mGroup->BuildSourceFiles(kSourceFiles_Playback, {}, MakeObject<TestAbort>());
    EXPECT_TRUE(mTrack->NeedToBuildSourceFiles(mItem));
    Build();
    EXPECT_FALSE(mTrack->NeedToBuildSourceFiles(mItem));
    const auto node = Render<SN::AudioClipTrackNode>(mTrack).mItems[3];
    EXPECT_TRUE(As<SN::AudioStreamNode>(node).mSource == mHost.mFiles.back());
    SequenceSourceMap sources;
    EXPECT_EQ(mGroup->GetSourceFileSize(sources), mHost.mFiles.back()->GetTotal());
}

TEST_F(RenderedFilesTest, ATrackSaysWhenItsFilesAreBuiltOrGone)
{
    Hears<TrackInfoChangedMessage> own(mTrack);
    Hears<TrackInfoChangedMessage> other(AddTrack());
    // Drops what the setup has sent, so that the counts below belong to the builds and the
    // deletion alone.
    own.Take();
    other.Take();
    mTrack->BuildSourceFiles(kSourceFiles_All, {}, {});
    EXPECT_EQ(own.Take().size(), 1u);
    EXPECT_EQ(other.Take().size(), 0u);
    // Nothing is locked or reversed here; the track still sends one message for a build of the
    // whole group.
    Build();
    EXPECT_EQ(own.Take().size(), 1u);
    mCache->DeleteAllPreviewFiles();
    EXPECT_EQ(own.Take().size(), 1u);
}

TEST_F(RenderedFilesTest, LockedTracksAreHeardFromFilesOnceTheseAreComplete)
{
    const auto first = AddSubMix();
    const auto second = AddSubMix();
    Route(mTrack, second);
    Route(second, first);
    Lock(first);
    Lock(second);
    // The locked submixes are fed by a track that is not locked, so they get no files. Locking
    // that track makes files possible along the whole way, three in all.
    EXPECT_EQ(CountToBuild(), 0u);
    Lock(mTrack);
    EXPECT_EQ(CountToBuild(), 3u);
    EXPECT_EQ(CountToBuild(kSourceFiles_Render), 0u);
    EXPECT_EQ(GetTracksFromFiles(), "");

    Build();
    EXPECT_EQ(CountToBuild(), 0u);
    EXPECT_EQ(GetTracksFromFiles(), "A0S0S1");
    const auto& master = As<SN::AudioMixTrackNode>(Render<SN::AudioTrackGroupNode>(mGroup).mGenerators[0]);
    const UlvoUnknownRef player = As<SN::AudioTrackInletNode>(master.mInlet).mSources.at(0);
    // The clip track goes through S1 into S0 and from there to the master, whose one source is the
    // file of S0. That is the file made last, after those of the tracks that feed it.
    EXPECT_TRUE(As<SN::AudioStreamNode>(player).mSource == mHost.mFiles.back());

    // A fader in the middle of the way spoils the files from there on, S1 and S0, while that of A0
    // still fits. The undo makes both fit again without a build.
    Do(SetValue(second->GetFader(), 0.5f));
    EXPECT_EQ(GetTracksFromFiles(), "A0");
    Undo();
    Lock(GetMaster());
    Build();
    EXPECT_EQ(GetTracksFromFiles(), "all");
    // The panner of the clip comes before everything else, so not even the file of the master fits
    // any more.
    Do(SetValue(mItem->GetPanner(), 0));
    EXPECT_EQ(GetTracksFromFiles(), "");
}

TEST_F(RenderedFilesTest, ClipsAndTracksWhoseFilesWereDeletedAreRenderedAgain)
{
    Do(mItem->GetClip()->CreateSetPlayBackwardsAction(true));
    Lock(mTrack);
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(mTrack->NeedToBuildSourceFiles(mItem));
        EXPECT_EQ(GetTracksFromFiles(), "");
        // One file for the reversed clip and one for the locked track that it lies on.
        EXPECT_EQ(CountToBuild(), 2u);
        Build();
        EXPECT_FALSE(mTrack->NeedToBuildSourceFiles(mItem));
        EXPECT_EQ(GetTracksFromFiles(), "A0");
        // Deleted on disk behind the cache's back. The second round has to notice this and start
        // from nothing again.
        for (const auto& file : mHost.mFiles) Ulvo::File::Delete(file->GetFilePath());
    }
}

TEST_F(RenderedFilesTest, TheFileOfASubmixHasTheChannelsThatItPutsOut)
{
    const auto surround = AddSubMix(ZB::Make51ChannelLabels());
    const auto stereo = AddSubMix();
    Lock(surround);
    Build();
    ASSERT_EQ(mHost.mFiles.size(), 1u);
    // The file is taken behind the panner: a 5.1 submix that feeds a stereo master has a stereo
    // file.
    EXPECT_EQ(SN::IAudioSourceRef(mHost.mFiles[0])->GetChannels(), GetMaster()->GetChannels());

    // A file with the channels in front of the panner bears the hash of the feeders alone, as that of a stereo one does.
    const auto getHashOfFeeders = [&](const AudioMixTrackRef& inTrack) {
        AudioHashAccumulator hash;
        mGroup->AppendFeederHashes(inTrack, hash);
        return MakePreviewID(inTrack->GetGUID(), hash);
    };
    EXPECT_NE(surround->GetPreviewID(), getHashOfFeeders(surround));
    EXPECT_EQ(stereo->GetPreviewID(), getHashOfFeeders(stereo));
}

TEST_F(RenderedFilesTest, ANewRenderingOfALockedTrackHasItsPreroll)
{
    AddFilter(mTrack, 0, /*inPreFader=*/true, /*inDelay=*/100);
    Lock(mTrack);
    Build();
    EXPECT_EQ(GetTracksFromFiles(), "A0");
    // The delay of the filter is already in the file, so nothing has to run ahead. When the panner
    // changes, the track is rendered live again and its 100 frames of preroll are back.
    EXPECT_EQ(mGroup->GetPreroll(), 0u);
    Do(SetValue(mItem->GetPanner(), 0));
    EXPECT_EQ(mGroup->GetPreroll(), 100u);
    EXPECT_EQ(mTrack->GetPreroll(), 100u);
}

TEST_F(RenderedFilesTest, NeitherEndOfASendIsHeardFromAFile)
{
    const auto submix = AddSubMix();
    Send(mTrack, 0, submix);
    Lock(submix);
    Lock(mTrack);
    Build();
    // Both tracks are locked, which would otherwise be enough for a file. The send between them
    // keeps both in the live graph, and nothing is rendered.
    EXPECT_EQ(GetTracksFromFiles(), "");
    EXPECT_TRUE(mHost.mFiles.empty());
}

TEST_F(RenderedFilesTest, ACameraHasNoSoundOfAnotherTrackNotEvenFromItsFile)
{
    AddClip(AddTrack(), 0, 1);
    AddFilter(mTrack, 0, /*inPreFader=*/true, /*inDelay=*/100);
    Lock(mTrack);
    Build();
    EXPECT_FALSE(mGroup->GetMulticamSource(1));
    mGroup->BuildMulticamSource(1, {});
    // There are two clip tracks, so camera 2 has no track and makes no file. The two files below
    // are those of the locked track and of camera 1.
    mGroup->BuildMulticamSource(2, {});
    ASSERT_EQ(mHost.mFiles.size(), 2u);
    EXPECT_TRUE(mGroup->GetMulticamSource(1) == mHost.mFiles.back());
    EXPECT_FALSE(mGroup->GetMulticamSource(0));
    const auto& mix = As<SN::AudioTrackGroupNode>(mHost.mLastRenderer);
    // Two clip tracks and the master. The other track is there as a silent generator and not as
    // its file, which would bring its sound into the camera.
    ASSERT_EQ(mix.mGenerators.size(), 3u);
    EXPECT_TRUE(mix.mGenerators[0]->IsSilent());
    // The preroll is a count of frames. As a time it has to equal the longest delay in the mix, or
    // the tracks would start out of step.
    EXPECT_EQ(TickTime(mHost.mLastPreroll, mGroup->GetFrameRate()), std::ranges::max(mix.mDelays));
    EXPECT_GT(mHost.mLastPreroll, 0u);
    EXPECT_EQ(GetTracksFromFiles(), "A0");
}

TEST_F(RenderedFilesTest, ACameraHasItsWholeFileAlsoWhenAnEditWaits)
{
    // Holds the data lock during the build, as an edit would, and the file must still come out
    // complete.
    const DataLockHolder edit(mRoot->GetDataLock());
    mGroup->BuildMulticamSource(0, {});
    EXPECT_TRUE(mGroup->GetMulticamSource(0)->IsValid(/*inCheckDisk=*/false));
}

TEST_F(RenderedFilesTest, WhoPlaysWhileACameraIsRenderedHearsWhatHeHasAskedFor)
{
    AddClip(AddTrack(), 0, 1);
    const auto getSilentTracks = [](const SN::IAudioGeneratorRef& inMix) {
        const auto& tracks = As<SN::AudioTrackGroupNode>(inMix).mGenerators;
        return std::pair(tracks[0]->IsSilent(), tracks[1]->IsSilent());
    };
    // Asks for two more graphs while camera 1 is being rendered. The choice of silent tracks has
    // to belong to each graph: a mark on the shared tracks would silence A0 in the mix as well.
    mHost.mOnCreate = [&] {
        SN::IAudioGeneratorRef mix, otherCamera;
        mGroup->CreateRenderer(MakeContext(), mix);
        mGroup->CreateSoloTrackRenderer(MakeContext(), 0, otherCamera);
        EXPECT_EQ(getSilentTracks(mix), std::pair(false, false));
        EXPECT_EQ(getSilentTracks(otherCamera), std::pair(false, true));
    };
    mGroup->BuildMulticamSource(1, {});
    // The graph of the camera itself has not been disturbed by the two others.
    EXPECT_EQ(getSilentTracks(mHost.mLastRenderer), std::pair(true, false));
}

// A file is rendered under the model lock, by a renderer that follows solo at once.
TEST_F(RenderedFilesTest, SoloDoesNotChangeWhileAFileIsRendered)
{
    const AudioClipTrackRef tracks[] = {mTrack, AddTrack(), AddTrack(), AddTrack()};
    const auto countSilent = [&] {
        return std::ranges::count_if(tracks, [](const auto& inTrack) { return inTrack->IsMutedBySolo(); });
    };
    std::atomic<int> filesToRender{50};
    std::jthread renderer([&] {
        for (; filesToRender > 0; --filesToRender) {
            std::this_thread::sleep_for(std::chrono::microseconds(50)); // the user gets somewhere
            const Ulvo::CriticalSectionLock lock(GetCorvelLock());
            const auto silent = countSilent();
            // Soloing one of four tracks mutes the other three, so a finished change leaves 0 or 3
            // silent. A count of 1 or 2 would be a change seen half done.
            EXPECT_EQ(silent % 3, 0);
            // Gives the main thread time to try a change while the lock is held. The count
            // afterwards must be the same.
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            EXPECT_EQ(countSilent(), silent);
        }
    });
    for (bool isSolo = true; filesToRender > 0; isSolo = !isSolo) mGroup->SetTrackSolo(mTrack, isSolo);
}

TEST_F(RenderedFilesTest, AFileHasTheLevelThatItIsNamedByThoughFadersMoveWhileOthersAreBuilt)
{
    const AudioClipTrackRef other = AddTrack();
    AddClip(other, 0, 1);
    Lock(mTrack);
    Lock(other);
    // Moves the fader of the second track as soon as the file of the first is being made. The file
    // of the second then has the level 0.5 and must be named by it, not by the level at the start
    // of the build.
    mHost.mOnCreate = [&] { other->SetFaderLevel(0.5f); };
    Build();
    EXPECT_EQ(GetTracksFromFiles(), "A0A1");
    other->SetFaderLevel(1.0f);
    EXPECT_EQ(GetTracksFromFiles(), "A0");
}

TEST_F(RenderedFilesTest, AFileIsNamedByAKnobThatAnEffectHasTurnedWithoutAWord)
{
    const auto submix = AddSubMix();
    Route(mTrack, submix);
    Lock(submix);
    Lock(mTrack);
    // Sets the value in the control below the parameter and goes past the fader's own setter. The
    // cast relies on parameter 0 of a fader being a float.
    const auto turn = [](const IAudioTrackRef& inTrack, float inValue) {
        const IComponentParamRef knob = IComponentRef(inTrack->GetFader())->GetParam(0);
        std::static_pointer_cast<ZB::ParamValue<float>>(IComponentParamPrivateRef(knob)->GetControl())
            ->SetValue(inValue);
    };
    Build();
    EXPECT_EQ(GetTracksFromFiles(), "A0S0");
    turn(submix, 0.25f);
    // The submix turned its own knob, so only its file is out of date. When the clip track turns
    // its knob instead, the file of the submix goes too, since it contains that track.
    EXPECT_EQ(GetTracksFromFiles(), "A0");
    turn(submix, 1);
    turn(mTrack, 0.25f);
    EXPECT_EQ(GetTracksFromFiles(), "");
    EXPECT_NE(CountToBuild(), 0u);
    Build();
    EXPECT_EQ(CountToBuild(), 0u);
    turn(mTrack, 1);
    EXPECT_EQ(CountToBuild(), 0u); // that file is still there

    EXPECT_FALSE(mGroup->GetMulticamSource(0));
    turn(mTrack, 0.5f);
    // The camera is rendered at 0.5 and the knob is then turned back. Building a graph in the next
    // check is what makes the group notice that the camera's file no longer fits.
    mGroup->BuildMulticamSource(0, {});
    turn(mTrack, 1);
    EXPECT_EQ(GetTracksFromFiles(), "A0S0");
    EXPECT_FALSE(mGroup->GetMulticamSource(0)); // who plays has looked at the knob
}

TEST_F(RenderedFilesTest, AReversedClipIsMixedAnewOnceAnEffectHasTurnedItsKnobWithoutAWord)
{
    Do(mItem->GetClip()->CreateSetPlayBackwardsAction(true));
    Build();
    const auto getSource = [&] {
        return As<SN::AudioStreamNode>(Render<SN::AudioClipTrackNode>(mTrack).mItems[2]).mSource;
    };
    // Kept to compare with: after the knob is turned, the graph must not play this same source.
    const auto source = getSource();
    EXPECT_TRUE(source == mHost.mFiles.back());
    const IComponentParamRef knob = IComponentRef(mItem->GetPanner())->GetParam(0);
    EXPECT_FALSE(mTrack->NeedToBuildSourceFiles(mItem));
    std::static_pointer_cast<ZB::ParamValue<float>>(IComponentParamPrivateRef(knob)->GetControl())->SetValue(0.25f);
    EXPECT_TRUE(mTrack->NeedToBuildSourceFiles(mItem)); // or the host plays a file that nobody has built
    EXPECT_FALSE(getSource() == source);
}

TEST_F(RenderedFilesTest, AFaderThatNobodyHasLetGoOfIsHeardInFilesUnlessItFollowsKeyframes)
{
    const IComponentParamRef fader = IComponentRef(mTrack->GetFader())->GetParam(0);
    const SN::IRenderableAudioComponentParamRef played(fader);
    Lock(mTrack);
    // Expects the fader at 1 and leaves it there. It moves the control to 0.25 and back: if the
    // move is heard, the file stops fitting in between, otherwise it fits throughout.
    const auto check = [&](bool inIsHeard) {
        Build();
        EXPECT_EQ(GetTracksFromFiles(), "A0");
        ZB::IControlRef(fader)->SetValue(ZB::ParamValue<float>(0.25f));
        EXPECT_EQ(GetTracksFromFiles(), inIsHeard ? "" : "A0");
        ZB::IControlRef(fader)->SetValue(ZB::ParamValue<float>(1));
        EXPECT_EQ(GetTracksFromFiles(), "A0");
    };
    // The keyframe stays once it is added, so the rounds without keyframes have to come first.
    for (const bool isKeyframed : {false, true}) {
        if (isKeyframed)
            Do(IComponentParamEditorRef(fader)->CreateAddKeyframeAction(ZB::Keyframe<float>(kTime_Zero, 1)));
        for (const AutomationMode mode : {kAutomationMode_Read, kAutomationMode_Off}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << (isKeyframed ? " with keyframes" : ""));
            mTrack->SetAutomationMode(mode);
            // The control is heard in three of the four combinations. Only with keyframes and in
            // read mode does the curve decide, and then moving the control changes nothing.
            const bool isHeard = !isKeyframed || mode == kAutomationMode_Off;
            check(isHeard);
            // The same must hold in the middle of a render pass that may write to the parameter.
            played->BeginRenderPass(480, kRate, /*inReadOnly=*/false);
            check(isHeard);
            played->EndRenderPass();
        }
    }
}

TEST_F(RenderedFilesTest, ALinkThatCameWithThePreviewFolderIsNotWrittenThrough)
{
    mFolder.Write("Thesis.txt", "years of work");
    // A link under a name like those of rendered files leads to a document outside the folder. The
    // track must get its file without a write that follows the link.
    std::filesystem::create_symlink(mFolder.GetNative() / "Thesis.txt", mHost.mFolder.GetNative() / "0.wav");
    Lock(mTrack);
    Build();
    EXPECT_EQ(GetTracksFromFiles(), "A0");
    EXPECT_EQ(mFolder.Read("Thesis.txt"), "years of work");
}

// Starts each test with four files built and the project saved as text. The save comes last,
// because it can only mention files that exist by then.
class StoredFilesTest : public RenderedFilesTest {
protected:
    /// The files of a clip, a clip track, the master and a camera.
    StoredFilesTest()
    {
        Do(mItem->GetClip()->CreateSetPlayBackwardsAction(true));
        Lock(mTrack);
        Lock(GetMaster());
        Build();
        mGroup->BuildMulticamSource(0, {});
        mText = Save();
    }

    // Tests load this text again, some of them after changing IDs or paths in it.
    std::string mText;
};

TEST_F(StoredFilesTest, ASaveKeepsThemAndALoadFindsThemAgain)
{
    PreProcessContext context(u"Film", 1, u"/films/Film.vqproj");
    mGroup->PreProcessSave(context);
    ASSERT_EQ(mHost.mFiles.size(), 4u);
    for (const auto& file : mHost.mFiles) EXPECT_TRUE(file->mIsKept);

    for (const Road road : kRoads) {
        ForgetFiles();
        ASSERT_TRUE(Load(mText, road));
        EXPECT_EQ(CountToBuild(), 0u);
        EXPECT_EQ(GetTracksFromFiles(), "all");
        EXPECT_TRUE(mGroup->GetMulticamSource(0));
    }
    // Four files, each opened once on each of the two roads of loading.
    EXPECT_EQ(mHost.mOpenedCount, 8);
}

TEST_F(StoredFilesTest, TheFileOfAnotherSoundIsNotOpened)
{
    ForgetFiles();
    for (const auto type : {kProjectLoadType_Open, kProjectLoadType_Validate}) {
        // Puts a 0 in front of each stored ID, so that it no longer matches the sound. The entries
        // must be dropped from the next save without a look at their files.
        ASSERT_TRUE(Load(std::regex_replace(mText, std::regex("<PreviewID>"), "$&0"), Road::kFast, type));
        EXPECT_EQ(Save().find("PreviewItem"), std::string::npos);
    }
    EXPECT_EQ(mHost.mOpenedCount, 0);
}

TEST_F(StoredFilesTest, ADocumentCannotHaveAFileOfTheUserOverwritten)
{
    const std::string path = Ulvo::MakeStdString(mFolder.Write("Thesis.txt", "years of work"));
    ForgetFiles();
    // Makes the stored paths lead to the user's document. The clip, the track and the master then
    // count as not built; the camera is not part of that count.
    ASSERT_TRUE(Load(std::regex_replace(mText, std::regex("[^>]*/\\d\\.wav"), path), Road::kFast));
    EXPECT_EQ(CountToBuild(), 3u);
    Build();
    mGroup->BuildMulticamSource(0, {});
    // Deletion is tried as well as writing: the document must survive both.
    mCache->DeleteAllPreviewFiles();
    EXPECT_EQ(mFolder.Read("Thesis.txt"), "years of work");
}

TEST_F(StoredFilesTest, ValidatedFilesCanBeCopiedIntoAFolder)
{
    // Another sound of the same name, from another folder.
    const std::string own = mHost.mFolder.GetNative().native(), other = mFolder.GetNative().native();
    std::filesystem::copy_file(own + "/1.wav", other + "/0.wav");
    // Changes the last byte, so that the two files named 0.wav differ in content and one cannot
    // pass for the other.
    std::fstream(other + "/0.wav", std::ios::in | std::ios::out | std::ios::binary).seekp(-1, std::ios::end).put(1);
    mText = std::regex_replace(mText, std::regex(own + "/1.wav"), other + "/0.wav");

    const TestFolder target;
    target.Write("0.wav", "the user's own");
    SequenceSourceMap sources;
    for (int time = 0; time < 2; ++time) { // the second finds its copies there
        ASSERT_TRUE(Load(mText, Road::kGeneral, kProjectLoadType_Validate));
        // A target folder that does not exist has to be reported as a failure.
        EXPECT_FALSE(ResultSucceeded(mGroup->CopySourceFiles(sources, mFolder.GetPath("Missing"))));
        EXPECT_EQ(mGroup->CopySourceFiles(sources, target.GetPath()), kResult_Success);
        EXPECT_EQ(target.Read("0.wav"), "the user's own");
        // The user's own 0.wav and four copies. The name was taken, so the copies went elsewhere,
        // and the second time they are found again instead of being copied anew.
        EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator(target.GetNative())), 5);
        for (const std::string& folder : {own, other}) EXPECT_EQ(Save().find(folder + '/'), std::string::npos);
    }
}

TEST_F(StoredFilesTest, TheValidatedFileOfACameraDoesNotKeepItsGroupAlive)
{
    ASSERT_TRUE(Load(mText, Road::kFast, kProjectLoadType_Validate));
    // Without a stored camera file the rest of the test would prove nothing.
    ASSERT_NE(Save().find("<MulticamPreview "), std::string::npos);
    const AudioMixTrackRef master = GetMaster();
    mRoot->RemoveChild(mGroup);
    // Drops the last references that the test knows of. The master is still held, and its way back
    // to the group has to be empty once the group is gone.
    mGroup.Clear();
    qelcore::threads::PumpMainThread();
    mRoot->TakeMessages<TrackGroupChangedMessage>(); // messages hold their sender
    mRoot->TakeMessages<TrackGroupInfoChangedMessage>();
    EXPECT_EQ(master->GetGroup(), nullptr);
}

TEST_F(RenderedFilesTest, OneKindOfHostKeepsTheClipsOfAllProjectsUnderOneKey)
{
    EXPECT_TRUE(mTrack->GetProjectKey() == mRoot->GetProjectKey());
    Plinth::SetApplicationInfo({.type = Plinth::kApplicationType_SharesRenderedSound});
    EXPECT_TRUE(mTrack->GetProjectKey() == ConstString(u"36D7582B-0ACE-45f9-B52B-B7DCCC669DA9"));
    // The application info is not part of the fixture, so it is set back here for the tests that
    // follow.
    Plinth::SetApplicationInfo({});
}

TEST_F(RenderedFilesTest, AFileThatAClosingProjectDeletesWhileAnotherOpensItIsNotPlayed)
{
    struct Factory : TestSourceFactory {
        // Opens the file at mPath instead of rendering one, then runs the hook before returning.
        // That is the gap in which the other project may delete the file.
        SN::IAudioSourceFileRef CreateSource(const IAudioRenderableRef&, const TickTime&, const TickTime&,
                                             const FrameRate&, const UTF16String&) override
        {
            const auto file = MakeObject<TestSourceFile>(mPath);
            EXPECT_TRUE(file->IsValid(/*inCheckDisk=*/true));
            if (mOnCreate) mOnCreate();
            return file;
        }
        UTF16String mPath;
    };
    Lock(mTrack);
    const auto factory = MakeObject<Factory>();
    const AudioSourceFiles files(u"Another", ISourceFactoryRef(factory));
    RenderedSound sound;
    sound.mRenderable = IAudioRenderableRef(mTrack);
    sound.mPreviewID = u"Track+Sound";
    const auto open = [&] { EXPECT_FALSE(files.GetOrCreateSource(sound)); };
    const IFileCacheRef fileCache = GetCorvel()->GetFileCache();
    // Drops the project's hold on its files and then has the deletable ones removed from disk.
    const auto close = [&] {
        ForgetFiles();
        fileCache->PurgeDeletableFiles(mRoot->GetProjectKey());
    };
    // First the closing happens inside the opening, through the factory's hook; then the opening
    // happens inside the deletion, through the file's hook. In both orders the file ends up gone
    // and must not be found.
    for (const bool isOpenedFirst : {false, true}) {
        Build();
        ASSERT_FALSE(mHost.mFiles.empty());
        factory->mPath = mHost.mFiles[0]->GetFilePath();
        (isOpenedFirst ? mHost.mFiles[0]->mOnDelete : factory->mOnCreate) = isOpenedFirst ? std::function(open) : close;
        isOpenedFirst ? close() : open();
        EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(factory->mPath));
        EXPECT_FALSE(files.FindSource(sound)) << isOpenedFirst;
        // Cleared so that the second round, which opens from within the deletion, does not start
        // another closing from there.
        factory->mOnCreate = {};
        fileCache->PurgeDeletableFiles(u"Another");
        mHost.ForgetFiles();
    }
}

TEST_F(RenderedFilesTest, AKeyIsSplitAtItsFirstPluses)
{
    using AudioSourceUtilities::AudioSourceCacheItem;
    const auto file = MakeObject<TestSourceFile>(u"/films/None.wav");
    AudioSourceCacheItem(u"A+B", {}).AddToCache(file);
    // A run of pluses counts as one split, and a third part does not matter. Keys without two
    // parts that have text, as below, find nothing.
    for (const char16_t* const key : {u"A+B", u"A++B", u"A+B+C"})
        EXPECT_TRUE(AudioSourceCacheItem(key, {}).FindInCache() == file);
    for (const char16_t* const key : {u"A", u"A+", u"+B", u""})
        EXPECT_FALSE(AudioSourceCacheItem(key, {}).FindInCache());
    // This entry lies outside the project's key, so the clean-up of the fixture would not reach
    // it.
    mCache->RemoveContext(u"Transient.AudioSourceCacheItem");
}

TEST(SourceIndexTest, AnIndexWithinTheSavedOnesGivesTheOneAtOrBelowIt)
{
    std::vector<UInt32> saved;
    // An index is added only if it is greater than the last one: the second 5 and the 1 are left
    // out.
    for (const UInt32 index : {2, 5, 5, 1, 9}) AudioSourceUtilities::SaveSourceIndex(saved, index);
    EXPECT_EQ(saved, (std::vector<UInt32>{2, 5, 9}));
    // Between saved indices the lower one is given: 4 gives 2 and 8 gives 5. Outside the saved
    // range an index stands for itself, as 1 and 12 do.
    for (const auto& [index, found] : std::map<UInt32, UInt32>{{1, 1}, {2, 2}, {4, 2}, {8, 5}, {9, 9}, {12, 12}})
        EXPECT_EQ(AudioSourceUtilities::GetSourceIndex(saved, index), found);
}

}
