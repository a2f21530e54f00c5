/*
 * Saves a mix as text, loads it by one or both roads, and checks that routes, panners, names and
 * older versions come through. The fixture builds one small mix; the tests take its text from
 * Save, often edit it with a regular expression into an old or damaged document, and load that.
 * After a Load or a Use, tracks are fetched through mGroup again, and whatever they are compared
 * with is taken beforehand.
 */
#include "TestMixFixture.h"
#include <Component/Param/IComponentParamPrivate.h>

using namespace CV;

namespace {

class MixDocumentTest : public MixTest {
protected:
    MixDocumentTest()
    {
        // In the order of creation these are A0 and A1, then S0 and S1 in the inlet strings. Music
        // gets no route here and so stays on the master, as does the surround sub-mix.
        const auto speech = AddTrack(kMono);
        const auto music = AddTrack();
        const auto effects = AddSubMix();
        const auto surround = AddSubMix(ZB::Make51ChannelLabels());
        Route(speech, effects);
        Route(effects, surround);
        Send(music, 1, surround, /*inPreFader=*/true);
        Send(effects, 0, GetMaster());
        const auto first = AddClip(music, 0, 2);
        // One clip is stereo and the other mono, so the transition joins two different channel
        // types.
        AddTransition(music, 1, 3, first, AddClip(music, 2, 4, kMono));
        Do(SetValue(first->GetPanner(), 0.25f));
        Do(SetValue(effects->GetFader(), 0.5f));
        Do(music->CreateSetAutomationModeAction(kAutomationMode_Touch));
        Do(music->CreateSetRecordChannelIndexAction(3));
        // Solo on music mutes speech, which is why the tests ask track 0 for IsMutedBySolo after a
        // load or a copy.
        mGroup->SetTrackSolo(music, true);
        mGroup->SetAutomationSafeFlags(5);
    }

    // 0 is speech and 1 is music; a clip track that a test adds itself comes at 2.
    AudioClipTrackRef GetTrack(UInt32 inIndex) const { return AudioClipTrackRef(mGroup->GetClipTrack(inIndex)); }

    static std::string GetAssign(const IAudioTrackRef& inTrack)
    {
        // The closing bracket belongs to the pattern: without it, track 1 would also match the
        // start of track 12.
        return "<Assign>" + std::to_string(inTrack->GetTrackID()) + "<";
    }

    // Each target with what feeds it, in order of connection; a colon marks a send and its index.
    // S1(S0 A1:1) means that S1 hears the output of S0 and then send 1 of A1.
    const std::string kInlets = "S0(A0) S1(S0 A1:1) M(A1 S1 S0:0)";
};

TEST_F(MixDocumentTest, BothRoadsGiveBackTheSameMix)
{
    // Channel 0 goes to outputs 0 and 1, channel 1 to output 1 only; the JSON expected below lists
    // the same pairs.
    Do(GetTrack(1)->CreateSetMatrixAction({{0, {0, 1}}, {1, {1}}}));
    Route(AddTrack(ZB::AudioChannelLayout(3)), AddSubMix(ZB::AudioChannelLayout(4)));
    // Index 2 is the sub-mix that the line above has just added.
    Route(AddTrack(), mGroup->GetSubMixTrack(2));
    const std::string text = Save();
    const std::string inlets = GetInlets();
    const UTF16String previewID = mGroup->GetPreviewID();
    EXPECT_NE(text.find(R"(<Matrix>{"SerializerWrappedObject":[[0,[0,1]],[1,[1]]]}</Matrix>)"), std::string::npos);
    // This is -17 written as an unsigned 32-bit number, 4294967296 - 17.
    EXPECT_NE(text.find("<NextPannerID>4294967279</NextPannerID>"), std::string::npos);

    for (const Road road : kRoads) {
        ASSERT_TRUE(Load(text, road));
        EXPECT_EQ(GetInlets(), inlets);
        // An equal preview ID means that the loaded mix counts as the same sound as the one that
        // was saved.
        EXPECT_EQ(mGroup->GetPreviewID(), previewID);
        EXPECT_EQ(GetTrack(1)->GetRecordChannelIndex(), 3u);
        EXPECT_EQ(GetTrack(2)->GetNumChannels(), 3u);
        EXPECT_TRUE(GetTrack(0)->IsMutedBySolo());

        // What was loaded hears its parts, and is saved as it was read.
        const std::string saved = Save();
        // Changes a panner deep inside the loaded mix. The group's preview ID can only follow if
        // the load has connected clip, track and group to each other again. The text was saved
        // before this, so the change is not in it.
        Do(SetValue(AudioClipTrackItemRef(GetTrack(1)->GetClipItems()[0])->GetPanner(), 1));
        EXPECT_NE(mGroup->GetPreviewID(), previewID);
        ASSERT_TRUE(Load(saved, road));
        EXPECT_EQ(Save(), saved);
    }
}

TEST_F(MixDocumentTest, AllChannelsAreHeardAsBeforeInADocumentAndInACopy)
{
    const ZB::AudioChannelLayout kLayouts[] = {ZB::AudioChannelLayout(1), ZB::MakeStereoChannelLabels(),
                                               ZB::Make51ChannelLabels(), ZB::CreateAudioChannelLayout(k16),
                                               ZB::AudioChannelLayout(8), ZB::AudioChannelLayout(20)};
    // A GUID takes 36 characters as text, so substr(36) keeps only what follows it in each preview
    // ID.
    const auto describe = [&] { // without the GUIDs, which a copy has anew
        std::string text;
        for (const AudioTrackImplRef& track : mGroup->GetAudioTracks())
            text += std::to_string(track->GetNumAdaptiveChannels()) + ' ' +
                    Ulvo::MakeStdString(track->GetPreviewID().substr(36)) + '\n';
        return text + Ulvo::MakeStdString(mGroup->GetPreviewID().substr(36));
    };
    for (const ZB::AudioChannelLayout& from : kLayouts) {
        for (const ZB::AudioChannelLayout& to : kLayouts) {
            SCOPED_TRACE(testing::Message() << from.size() << " channels to " << to.size());
            // A fresh group for each of the 36 pairs, so that no track of an earlier pair is
            // described or saved again.
            Use(AudioTrackGroup::Create(kRate, kStereo, 2, {}));
            const auto track = AddTrack(from);
            const auto unrouted = AddTrack(from);
            const auto submix = AddSubMix(to);
            AddClip(track, 0, 1);
            AddClip(unrouted, 0, 1);
            Do(track->CreateSetMatrixAction({{0, {0}}}));
            Route(track, submix);
            // Routed to the sub-mix and then taken off it: the adaptive channels and the preview
            // ID this track has afterwards must come out the same in the copy and in both loads.
            Route(unrouted, submix);
            Route(unrouted, {});
            const std::string text = Save();
            const std::string sound = describe();
            // From here on mGroup is the copy; the text and the description were taken from the
            // original, and the loads are measured against that too.
            Use(AudioTrackGroupRef(mGroup->CreateCopy(/*inKeepIDs=*/false)));
            EXPECT_EQ(describe(), sound);
            for (const Road road : kRoads) {
                ASSERT_TRUE(Load(text, road));
                EXPECT_EQ(describe(), sound);
            }
        }
    }
}

TEST_F(MixDocumentTest, ALoadCanGiveEverySoundANewName)
{
    // Starts from mGroup at each call, so the same lambda reads the old mix before the load and
    // the new one after it: group, master, track and clip.
    const auto getNames = [&] {
        const IAudioRenderableRef item(GetTrack(1)->GetClipItems()[0]);
        return std::vector{mGroup->GetPreviewID(), GetMaster()->GetPreviewID(), GetTrack(1)->GetPreviewID(),
                           item->GetPreviewID()};
    };
    const std::vector before = getNames();
    ASSERT_TRUE(Load(Save(), Road::kFast, kProjectLoadType_NewTrackIDs));
    for (std::size_t index = 0; index < before.size(); ++index) EXPECT_NE(getNames()[index], before[index]);
}

TEST_F(MixDocumentTest, ACopyHasRoutesOfItsOwn)
{
    Route(AddTrack(), {});
    // Use puts the copy in place of mGroup, so the original is held here to be copied a second
    // time and checked at the end.
    const AudioTrackGroupRef original = mGroup;
    for (const bool keepIDs : {true, false}) {
        Use(AudioTrackGroupRef(original->CreateCopy(keepIDs)));
        // The same routes as in kInlets, but in another order: a copy connects track by track,
        // clip tracks before sub-mixes, so S0:0 now comes before S1.
        EXPECT_EQ(GetInlets(), "S0(A0) S1(A1:1 S0) M(A1 S0:0 S1)");
        EXPECT_EQ(mGroup->GetPreviewID() == original->GetPreviewID(), keepIDs);
        EXPECT_EQ(GetTrack(1)->GetAutomationMode(), kAutomationMode_Touch);
        EXPECT_TRUE(GetTrack(0)->IsMutedBySolo());
        EXPECT_EQ(GetTrack(2)->GetAssign(), kAudioMixTrack_None);
        // The copy must also carry on the numbering, or a new track could get an ID that is
        // already in use.
        EXPECT_GT(AddSubMix()->GetTrackID(), GetTrack(2)->GetTrackID());
    }
    // Both sub-mixes added in the loop went to the copies, so the original still has its two.
    EXPECT_EQ(original->GetSubMixTrackCount(), 2u);
}

TEST_F(MixDocumentTest, DamagedRoutesAreMended)
{
    const std::string text = Save();
    const std::string toMaster = GetAssign(GetMaster());
    const std::string toFirst = GetAssign(mGroup->GetSubMixTrack(0));
    const std::string firstID = std::to_string(mGroup->GetSubMixTrack(0)->GetTrackID());
    const std::string masterID = std::to_string(GetMaster()->GetTrackID());
    const std::string clipTrackID = std::to_string(GetTrack(1)->GetTrackID());
    const auto replaceAll = [&](const std::string& inPattern, const std::string& inReplacement) {
        return std::regex_replace(text, std::regex(inPattern), inReplacement);
    };
    // Sending S1 to S0 would close a circle, as S0 feeds S1, so S1 goes to the master instead. A
    // send from S0 to itself is dropped, and track 99 does not exist, so A0 feeds nothing. A
    // source missing from an inlet list is added at its end, which moves S1 behind S0:0; with no
    // lists at all the order is that of a copy. Without a master track, nothing feeds the master.
    const std::pair<std::string, std::string> kCases[] = {
        {replaceAll(toMaster, toFirst), "S0(A0 A1) S1(S0 A1:1) M(S1 S0:0)"},
        {replaceAll("<Assign>0<", toFirst), kInlets},
        {replaceAll("<TargetID>" + masterID, "<TargetID>" + firstID), "S0(A0) S1(S0 A1:1) M(A1 S1)"},
        {replaceAll(toFirst, "<Assign>99<"), "S0() S1(S0 A1:1) M(A1 S1 S0:0)"},
        {replaceAll("<Source Index=\"1\".*", ""), kInlets.substr(0, kInlets.find('M')) + "M(A1 S0:0 S1)"},
        {replaceAll("<ID>" + clipTrackID + "<", "<ID>" + masterID + "<"), kInlets},
        {replaceAll("<Inlet .*", ""), "S0(A0) S1(A1:1 S0) M(A1 S0:0 S1)"},
        {replaceAll("<MasterTrack .*", ""), "S0(A0) S1(S0 A1:1) M()"},
    };
    for (const auto& [damaged, inlets] : kCases) {
        // Makes sure that the pattern matched; otherwise the case would pass on an undamaged
        // document.
        ASSERT_NE(damaged, text);
        for (const Road road : kRoads) {
            ASSERT_TRUE(Load(damaged, road)) << inlets;
            EXPECT_EQ(GetInlets(), inlets);
            EXPECT_EQ(mGroup->GetPreroll(), 0u);
            EXPECT_EQ(Render<SN::AudioTrackGroupNode>(mGroup).mGenerators.size(), 5u);
            mReports.Take();
        }
    }
}

TEST_F(MixDocumentTest, ASendWhoseStoredTargetHasOtherChannelsIsPannedToThem)
{
    const std::string toSurround = "<TargetID>" + std::to_string(mGroup->GetSubMixTrack(1)->GetTrackID());
    const std::string toMaster = "<TargetID>" + std::to_string(GetMaster()->GetTrackID());
    // Only music's send 1 goes to the surround sub-mix, so its stored panner was made for 5.1
    // channels and now meets the master's.
    const std::string text = Replace(Save(), "", toSurround, toMaster);
    for (const Road road : kRoads) {
        ASSERT_TRUE(Load(text, road));
        EXPECT_EQ(GetTrack(1)->FindSend(1)->GetPanner()->GetOutputChannels(), GetMaster()->GetChannels());
    }
}

TEST_F(MixDocumentTest, WhatHasNoPannerGetsOne)
{
    // The dot stops at the end of a line, so each panner loses the rest of its own line and the
    // lines below it stay.
    const std::string text = std::regex_replace(Save(), std::regex("<Panner .*"), "");
    for (const Road road : kRoads) {
        ASSERT_TRUE(Load(text, road));
        EXPECT_EQ(GetTrack(0)->GetChannelType(), kMono);
        EXPECT_EQ(GetTrack(0)->GetPanProcessor()->GetOutputChannelType(), kStereo);
        EXPECT_EQ(GetMaster()->GetPanProcessor()->GetOutputChannelType(), kStereo);
        for (const ClipTrackItemRef& item : GetTrack(1)->GetClipItems()) { // in stereo and in mono
            const IAudioPanProcessorRef panner = AudioClipTrackItemRef(item)->GetPanner();
            // Both clips expect the same ID, so it does not tell the panner of one clip from that
            // of another.
            EXPECT_EQ(IComponentRef(panner)->GetID(), -256);
            EXPECT_EQ(panner->GetOutputChannelType(), kStereo);
        }
    }
}

TEST_F(MixDocumentTest, RefusesWhatIsTooOldOrDoesNotFit)
{
    const std::string text = Save();
    const auto withVersion = [&](const std::string& inElement, int inVersion) {
        // The space after the name keeps AudioTrack from also matching AudioTrackGroup or
        // AudioTrackInlet.
        return Replace(text, "<" + inElement + " ", "Version=\"\\d+\"",
                       "Version=\"" + std::to_string(inVersion) + "\"");
    };
    for (const std::string& refused : {withVersion("AudioTrackGroup", 1), withVersion("AudioClipTrack", 1),
                                       withVersion("AudioTrack", 4), withVersion("AudioClipTrackItem", 2),
                                       withVersion("AudioTrackInlet", 0), withVersion("AudioTransitionTrackItem", 0),
                                       Replace(text, "<AudioTrack ", "<ChannelType>\\d+<", "<ChannelType>3<")}) {
        for (const Road road : kRoads) EXPECT_FALSE(Load(refused, road));
    }
    mReports.Take();
}

TEST_F(MixDocumentTest, VersionTwoOfATrackHasItsPannerOutsideTheAudioSection)
{
    Do(SetValue(GetTrack(0)->GetPanner(), 0.25f));
    const std::string text =
        Replace(Save(), "<AudioClipTrack ", R"(Version="6">([^]*?)(<Panner .*/>))", R"(Version="2">$2$1)");
    for (const Road road : kRoads) {
        ASSERT_TRUE(Load(text, road));
        const IComponentRef panner(GetTrack(0)->GetPanner());
        EXPECT_EQ(GetParamValue<float>(panner->GetParam(0), kTime_Zero), 0.25f);
        EXPECT_LT(panner->GetID(), 0);
    }
}

TEST_F(MixDocumentTest, OlderVersionsHaveFewerFields)
{
    Do(mGroup->CreateSetNumAdaptiveChannelsAction(4));
    std::string text = Replace(Save(), "<AudioTrackGroup ", "Version=\"6\"", "Version=\"5\"");
    text = Replace(text, "<AudioTransitionTrackItem ", "Version=\"3\"", "Version=\"2\"");
    text = Replace(text, "<AudioTransitionTrackItem ", "<ChannelType>1<", "<ChannelType>0<");
    ASSERT_TRUE(Load(text, Road::kGeneral));
    // The 4 that was saved does not count in a document of version 5: the group comes up with 16.
    EXPECT_EQ(mGroup->GetNumAdaptiveChannels(), 16);
    // Type 0 in a transition of version 2 is read as mono.
    EXPECT_EQ(IAudioRenderableRef(GetTrack(1)->GetTransitionItems()[0])->GetNumAudioChannels(), 1u);
}

}
