/*
 * Tests how the points, speed and direction of clips relate to content time, and how edits,
 * messages, copies and documents treat them. The fixture puts clips under a test root, which
 * executes and undoes actions and collects the messages that come up from the clips. Setters
 * ending in Internal change a clip directly, while the methods that create actions return an edit
 * for the root to run. Saved text serves as a picture of a clip's state, and Load reads such text
 * with two loaders that must give the same result.
 */
#include "TestContent.h"
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Sequence/ISequence.h>
#include <Clip/AudioClip.h>
#include <Clip/VideoClip.h>
#include <Content/IContentPrivate.h>
#include <Core/CompoundAction.h>
#include <Core/PostProcessContext.h>
#include <Core/Serializer.h>
#include <Core/TestMemory.h>
#include <Core/TestRoot.h>
#include <Corvel/TestLibraryForAll.h>
#include <Media/TestMedia.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>
#include <Serialization/TestText.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <thread>

using namespace CV;

namespace {

const FrameRate kRate = qelmediatypes::kFrameRate_VideoPAL;
TickTime Seconds(double inSeconds) { return TickTime(inSeconds); }

// Writes the object as the root of a document under the name Project, the same name that Load asks
// for. Comparing two such texts compares everything that is saved at once.
std::string Save(const UlvoUnknownRef& inObject)
{
    std::string text;
    EXPECT_EQ(Serializer::SaveObject(inObject, ImmutableString::CreateStatic("Project"), {}, 1, text),
              kResult_DocumentDone);
    return text;
}

class ClipTest : public testing::Test {
protected:
    // The content class has to be registered before a document that holds such content is loaded.
    ClipTest() { TestContent::RegisterClass(); }
    // The clip becomes a child of mRoot, so that its messages can be taken there.
    VideoClipRef AddClip(const TickTime& inDuration = Seconds(100))
    {
        const VideoClipRef clip = VideoClip::Create(TestContent::Create(inDuration), kRate);
        mRoot->AddChild(clip);
        return clip;
    }
    void Run(const IActionRef& inAction) { EXPECT_EQ(mRoot->Execute(inAction), 0); }
    // On both roads, which must agree.
    template <class T = VideoClip> InterfaceRef<T> Load(const std::string& inText, Result inResult = 0)
    {
        // One loader reads a file and the other the text itself, so the text is written out first.
        mFolder.Write("Film.vqproj", inText);
        InterfaceRef<T> fast, general;
        UlvoUnknownRef object;
        EXPECT_EQ(ProjectLoader::LoadProject(mFolder.GetPath("Film.vqproj"), {}, object), inResult);
        // A refused document may leave nothing to convert, and then fast stays empty.
        if (object) fast = InterfaceRef<T>(object);
        const Result result = Serializer::LoadObject(inText, ImmutableString::CreateStatic("Project"), {}, general);
        // Just success or failure is compared here; the exact code is checked for the project
        // loader alone.
        EXPECT_EQ(ResultSucceeded(result), inResult == 0) << result;
        if (fast && general) {
            EXPECT_EQ(Save(fast), Save(general));
        }
        // This is empty when loading failed, which the tests of refused documents rely on.
        return general;
    }
    const InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    const TestFolder mFolder;
};

TEST_F(ClipTest, TellsPointsInClipTimeAndKeepsThemInContentTime)
{
    const VideoClipRef clip = AddClip();
    // With 20 of 100 seconds missing and speed 2, the unset out point is (100 - 20) / 2 = 40 in
    // clip time. The native out point stays at 100, and the scaled duration is 100 / 2 = 50.
    InterfaceRef<TestContent>(clip->GetContent())->mMissing = Seconds(20);
    clip->SetPlaybackSpeedInternal(2.0);
    EXPECT_FALSE(clip->IsInPointSet() || clip->IsOutPointSet() || clip->IsInUse());
    EXPECT_EQ(clip->GetInPoint(), kTime_Zero);
    EXPECT_EQ(clip->GetOutPoint(), Seconds(40));
    EXPECT_EQ(clip->GetNativeOutPoint(), Seconds(100));
    EXPECT_EQ(clip->GetScaledDuration(), Seconds(50));

    clip->SetInPointInternal(Seconds(5));
    clip->SetOutPointInternal(Seconds(15));
    // At speed 2 the points 5 and 15 were kept as 10 and 30 in content time. Speed 4 leaves those
    // alone, so the in point is now 10 / 4 = 2.5, the duration (30 - 10) / 4 = 5, and clip second
    // 1 plays content second 10 + 1 * 4 = 14.
    clip->SetPlaybackSpeedInternal(4.0);
    EXPECT_EQ(clip->GetNativeInPoint(), Seconds(10));
    EXPECT_EQ(clip->GetInPoint(), Seconds(2.5));
    EXPECT_EQ(clip->GetDuration(), Seconds(5));
    EXPECT_EQ(clip->GetTimeTransform()->TransformTime(Seconds(1), false), Seconds(14));

    // An in point before the content is held at zero. The largest time has to stay the largest
    // time and must not overflow when the speed of 4 is applied.
    clip->SetInPointInternal(Seconds(-1));
    clip->SetOutPointInternal(kTime_Max);
    EXPECT_EQ(clip->GetNativeInPoint(), kTime_Zero);
    EXPECT_EQ(clip->GetNativeOutPoint(), kTime_Max);
}

TEST_F(ClipTest, PlaysTheSameStretchBackwards)
{
    const VideoClipRef clip = AddClip();
    clip->SetNativeInPoint(Seconds(10));
    clip->SetNativeOutPoint(Seconds(30));
    // Backwards, the points are counted from the end of the content: 100 - 30 = 70 and 100 - 10 =
    // 90. The range itself stays 10 to 30, and clip second 1 plays 30 - 1 = 29.
    clip->SetPlayBackwardsInternal(true);
    EXPECT_EQ(clip->GetInPoint(), Seconds(70));
    EXPECT_EQ(clip->GetOutPoint(), Seconds(90));
    EXPECT_EQ(clip->GetTimeTransform()->TransformTime(Seconds(1), false), Seconds(29));
    EXPECT_EQ(clip->GetRange().mStart, Seconds(10));
    EXPECT_EQ(clip->GetRange().mEnd, Seconds(30));

    // The two ends swap roles with the direction. With the start of the range unset, the out point
    // is missing backwards and the in point is missing forwards.
    clip->SetRange({kTime_Invalid, Seconds(30), true});
    EXPECT_EQ(clip->GetInPoint(), Seconds(70));
    EXPECT_FALSE(clip->IsOutPointSet());
    clip->SetPlayBackwardsInternal(false);
    EXPECT_FALSE(clip->IsInPointSet());
    EXPECT_EQ(clip->GetOutPoint(), Seconds(30));
}

TEST_F(ClipTest, GetsNoSpeedCurveFromAThreadThatReadsIt)
{
    const VideoClipRef clip = AddClip();
    ITimeRemappingRef seen;
    // The other thread gets an identity curve that the clip does not keep, so the call on the
    // test's own thread makes a new one. From then on both threads get that one. Each join comes
    // before seen is read, so the threads don't race on it.
    std::thread([&] { seen = clip->GetTimeRemapping(); }).join();
    EXPECT_TRUE(seen->IsIdentity());
    const ITimeRemappingRef made = clip->GetTimeRemapping();
    EXPECT_NE(made, seen);
    std::thread([&] { seen = clip->GetTimeRemapping(); }).join();
    EXPECT_EQ(made, seen);
}

// The film may be linked to a copy that ends earlier.
TEST_F(ClipTest, PlaysTheSameStretchBackwardsAlsoBeyondItsContent)
{
    // The first stretch, 95 to 103, runs past the end of the content, and the second, 105 to 113,
    // lies wholly beyond it. Reversing must move neither, so points may become negative: the first
    // case gives 100 - 103 = -3 and 100 - 95 = 5.
    for (const double start : {95.0, 105.0}) {
        const VideoClipRef clip = AddClip(Seconds(100));
        clip->SetRange({Seconds(start), Seconds(start + 8), false});
        Run(clip->CreateSetPlayBackwardsAction(true));
        EXPECT_EQ(clip->GetPlayedContent(), std::pair(Seconds(start), Seconds(start + 8)));
        EXPECT_EQ(clip->GetInPoint(), Seconds(100 - (start + 8)));
        EXPECT_EQ(clip->GetOutPoint(), Seconds(100 - start));
    }
}

TEST_F(ClipTest, KeepsItsPointsTogetherWhereItsContentIsTooShort)
{
    const VideoClipRef clip = AddClip(Seconds(100));
    clip->SetRange({Seconds(105), Seconds(113), /*mPlayBackwards=*/true});
    // The points start at 100 - 113 = -13 and 100 - 105 = -5, and each is moved by one second.
    // Holding the in point at zero, as in forward play, would put it behind the out point.
    Run(clip->CreateSetInPointAction(Seconds(-12)));
    Run(clip->CreateSetOutPointAction(Seconds(-4)));
    EXPECT_EQ(clip->GetInPoint(), Seconds(-12));
    EXPECT_EQ(clip->GetOutPoint(), Seconds(-4));
}

TEST_F(ClipTest, UndoGivesBackTheSameTicksAtAnySpeed)
{
    // The content lasts 100 seconds and one tick, and odd is 10 seconds and three ticks, so
    // scaling by 3.3 or 0.7 and back could lose ticks. An undo that recomputed the old values
    // instead of restoring them would show up as a difference.
    const VideoClipRef clip = AddClip(TickTime::TicksToTime(25401600000001));
    // Reads the range and the poster frame in content time, so that rounding in the conversion to
    // clip time can't hide a difference.
    const auto state = [&] {
        const ClipRange& range = clip->GetRange();
        return std::tuple(range.mStart, range.mEnd, range.mPlayBackwards, clip->GetNativePosterFrame(),
                          clip->GetPlaybackSpeed());
    };
    const TickTime odd = TickTime::TicksToTime(2540160000003);
    // Each action is made when its turn comes, because it has to start from the state that the
    // edits before it left.
    const std::vector<std::function<IActionRef()>> edits = {[&] { return clip->CreateSetInPointAction(odd); },
                                                            [&] { return clip->CreateSetPlaybackSpeedAction(3.3); },
                                                            [&] { return clip->CreateSetOutPointAction(odd * 2); },
                                                            [&] { return clip->CreateSetPosterFrameAction(odd); },
                                                            [&] { return clip->CreateSetPlayBackwardsAction(true); },
                                                            [&] { return clip->CreateSetPlaybackSpeedAction(0.7); },
                                                            [&] { return clip->CreateSetInPointAction(odd * 3); },
                                                            [&] { return clip->CreateSetPosterFrameAction(odd * 3); },
                                                            [&] { return clip->CreateSetPlayBackwardsAction(false); },
                                                            [&] { return clip->CreateClearInPointAction(); },
                                                            [&] { return clip->CreateClearOutPointAction(); }};
    std::vector<decltype(state())> states = {state()};
    for (const auto& edit : edits) {
        Run(edit());
        states.push_back(state());
    }
    // The entry states[i] holds the state after i edits, so undoing edit i has to give states[i -
    // 1], and redoing it states[i].
    for (std::size_t i = edits.size(); i > 0; --i) {
        mRoot->Undo();
        EXPECT_EQ(state(), states[i - 1]) << i;
    }
    for (std::size_t i = 1; i <= edits.size(); ++i) {
        mRoot->Redo();
        EXPECT_EQ(state(), states[i]) << i;
    }
}

TEST_F(ClipTest, EveryAttributeIsSetWithOneMessageAndUndone)
{
    const VideoClipRef clip = AddClip();
    const std::string before = Save(clip);
    const IContentRef other = TestContent::Create(Seconds(7));
    const std::pair<IActionRef, bool> actions[] = {// and whether the executor may leave its data lock alone
                                                   {clip->CreateSetPlaybackSpeedAction(2.0), false},
                                                   {clip->CreateSetPlayBackwardsAction(true), false},
                                                   {clip->CreateSetMaintainPitchAction(true), false},
                                                   {clip->CreateSetInPointAction(Seconds(1)), true},
                                                   {clip->CreateSetOutPointAction(Seconds(2)), true},
                                                   {clip->CreateSetContentAction(other), false},
                                                   {clip->CreateSetFrameHoldAction(3), true},
                                                   {clip->CreateSetHoldFiltersAction(true), true},
                                                   {clip->CreateSetDeinterlaceOnHoldAction(true), true},
                                                   {clip->CreateSetReverseFieldDominanceAction(true), true},
                                                   {clip->CreateSetFieldProcessingAction(2), true},
                                                   {clip->CreateSetFrameBlendAction(true), true},
                                                   {clip->CreateSetScaleToFramePolicyAction(1), true},
                                                   {clip->CreateSetAdjustmentLayerAction(true), true}};
    // All the actions were made on the untouched clip. Each is undone before the next one runs, so
    // each still meets the state it was made for.
    for (const auto& [action, needsNoDataLock] : actions) {
        const auto index = &action - &actions[0].first;
        EXPECT_EQ(action->NeedsNoDataLock(), needsNoDataLock) << index;
        Run(action);
        const auto messages = mRoot->TakeMessages<ClipChangedMessage>();
        ASSERT_EQ(messages.size(), 1u) << index;
        // The message gives the widest span of time, even when the edit moved just one end of the
        // clip.
        EXPECT_EQ(messages[0].mParam2, kTime_Min);
        EXPECT_EQ(messages[0].mParam3, kTime_Max);
        EXPECT_NE(Save(clip), before);
        mRoot->Undo();
        EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 1u);
        EXPECT_EQ(Save(clip), before);
    }

    // The second action changes nothing and so must send no second message.
    Run(clip->CreateSetInUseAction(true));
    Run(clip->CreateSetInUseAction(true));
    EXPECT_TRUE(clip->IsInUse());
    EXPECT_EQ(mRoot->TakeMessages<ClipInfoChangedMessage>().size(), 1u);
    // The poster frame has a message of its own, and the general one must not come with it.
    Run(clip->CreateSetPosterFrameAction(Seconds(5)));
    EXPECT_EQ(mRoot->TakeMessages<VideoClipPosterFrameChangedMessage>().size(), 1u);
    EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 0u);

    TestReports reports;
    // A speed has to be above zero, since the direction is a separate attribute. The refusal comes
    // when the action is made, before anything is executed.
    for (const double speed : {0.0, -1.0}) EXPECT_THROW(clip->CreateSetPlaybackSpeedAction(speed), std::exception);
}

TEST_F(ClipTest, PassesOnWhatItsContentSays)
{
    const VideoClipRef clip = AddClip();
    const IContentRef content = clip->GetContent();
    const NotificationImplRef sender(content);
    // Four kinds of content message arrive at the root as two about the clip and two about its
    // info.
    sender->Notify(ContentChangedMessage(content, kTime_Min, kTime_Max));
    sender->Notify(ContentMediaOnlineMessage(content));
    sender->Notify(ContentInfoChangedMessage(content));
    sender->Notify(ContentMetadataChangedMessage(content, 3));
    EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 2u);
    EXPECT_EQ(mRoot->TakeMessages<ClipInfoChangedMessage>().size(), 2u);

    const VideoClipRef copy(clip->CreateCopySharingContent(false));
    // The copy shares the clip's content until it is told to play another in its place. The pair
    // names the old content and its substitute, and just the copy may change: it lasts 3 seconds
    // while the clip keeps its 100.
    copy->PlayInstead({{content, TestContent::Create(Seconds(3))}}, kTime_Zero);
    EXPECT_EQ(copy->GetContentDuration(), Seconds(3));
    EXPECT_EQ(clip->GetContentDuration(), Seconds(100));
    EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 0u);
}

TEST_F(ClipTest, CopiesInEveryMode)
{
    const VideoClipRef clip = AddClip();
    clip->SetRange({Seconds(1), Seconds(2), true});
    clip->SetPlaybackSpeedInternal(2.0);
    clip->SetMaintainPitchInternal(true);
    clip->SetFieldProcessingInternal(2);
    clip->SetNativePosterFrame(Seconds(9));
    clip->SetInUse(true);
    clip->SetValue(ImmutableString::CreateStatic("Color"), UTF16String(u"red"), true);
    const std::string text = Save(clip);
    for (const bool isSequence : {false, true}) {
        // In the second round the same content is passed off as a sequence. A sequence is not
        // shared even in the sharing mode, so each copy then has a content object of its own.
        InterfaceRef<TestContent>(clip->GetContent())->mContentType =
            isSequence ? kContentType_Sequence : kContentType_Media;
        for (const ClipCopyMode mode : {kClipCopy_Independent, kClipCopy_SharingContent, kClipCopy_KeepingID}) {
            const VideoClipRef copy(clip->CreateCopyInMode(mode, true));
            EXPECT_EQ(copy->GetContent() == clip->GetContent(), mode == kClipCopy_SharingContent && !isSequence);
            // The ID and the in-use flag go along just in the mode that keeps the ID; other copies
            // start out unused.
            EXPECT_EQ(copy->GetID() == clip->GetID(), mode == kClipCopy_KeepingID);
            EXPECT_EQ(copy->IsInUse(), mode == kClipCopy_KeepingID);
            if (mode == kClipCopy_KeepingID) {
                // Equal lengths are a sign that no attribute was left out, without asking for
                // identical text.
                EXPECT_EQ(Save(copy).size(), text.size());
            }
        }
    }
}

TEST_F(ClipTest, SavesAndLoadsEveryAttribute)
{
    const VideoClipRef clip = AddClip();
    // A speed that was left at its default is not written.
    EXPECT_EQ(Save(clip).find("PlaybackSpeed"), std::string::npos);
    clip->SetRange({Seconds(1), Seconds(2), true});
    clip->SetPlaybackSpeedInternal(0.1);
    clip->SetMaintainPitchInternal(true);
    clip->SetNativePosterFrame(Seconds(9));
    // This is above 2147483647, the largest signed 32-bit number, so it has to be read as unsigned
    // or wider. The policy of -2 below needs its sign kept.
    clip->SetFrameHoldInternal(4000000000);
    clip->SetHoldFiltersInternal(true);
    clip->SetDeinterlaceOnHoldInternal(true);
    clip->SetReverseFieldDominanceInternal(true);
    clip->SetFieldProcessingInternal(2);
    clip->SetFrameBlendInternal(true);
    clip->SetScaleToFramePolicyInternal(-2);
    clip->SetAdjustmentLayerInternal(true);
    const std::string text = Save(clip);
    const VideoClipRef loaded = Load(text);
    EXPECT_EQ(Save(loaded), text);
    EXPECT_EQ(loaded->GetID(), clip->GetID());
    EXPECT_EQ(loaded->GetFrameHold(), 4000000000u);
    EXPECT_EQ(loaded->GetScaleToFramePolicy(), -2);
    EXPECT_FALSE(loaded->IsInUse());

    // The order matters, because both passes work on the same clip: opening keeps the saved ID,
    // and the second pass then replaces it.
    for (const auto type : {kProjectLoadType_Open, kProjectLoadType_NewTrackIDs}) {
        ProjectLoadPostProcessContext context({}, {});
        loaded->PostProcessLoad(MakeObject<TestLoadSupport>(type), context);
        EXPECT_EQ(context.GetCount(), 2u);
        EXPECT_EQ(loaded->GetID() == clip->GetID(), type == kProjectLoadType_Open);
    }
}

TEST_F(ClipTest, ReadsDocumentsOfOlderVersions)
{
    const VideoClipRef clip = AddClip();
    // Played backwards over 70 to 90 of 100 seconds, the clip is saved with an in point of 100 -
    // 90 = 10 and an out point of 100 - 70 = 30. The documents below start from these numbers.
    clip->SetRange({Seconds(70), Seconds(90), true});
    clip->SetPlaybackSpeedInternal(2.0);
    clip->SetInUse(true);
    const std::string text = Save(clip), backwards = "<PlayBackwards>true</PlayBackwards>", speed = "<PlaybackSpeed>2";
    const std::string version = "<Clip Version=\"14\">";
    const auto clipOf = [&](int inVersion) {
        return std::pair(version, "<Clip Version=\"" + std::to_string(inVersion) + "\">");
    };
    // Each row names the text changes that make an older or damaged document, the native points in
    // seconds, speed and direction expected from it, and the report expected from each loader, if
    // any.
    const struct {
        const char* mName;
        std::vector<std::pair<std::string, std::string>> mChanges;
        double mInPoint, mOutPoint, mSpeed;
        bool mPlaysBackwards;
        const char* mReport = nullptr;
    } documents[] = {
        {"current", {}, 10, 30, 2, true},
        {"version 8", {clipOf(8)}, 10, 30, 2, true},
        {"points from the other end", {clipOf(7)}, 70, 90, 2, true},
        {"no replacement", {clipOf(6), {backwards, "<Replacement>false</Replacement>"}}, 10, 30, 2, false},
        {"direction in the speed", {clipOf(3), {backwards, ""}, {speed, "<PlaybackSpeed>-2"}}, 70, 90, 2, true},
        {"forwards in the speed", {clipOf(2), {backwards, ""}}, 10, 30, 2, false},
        {"no speed", {{speed, "<PlaybackSpeed>0.0"}}, 10, 30, 1, true},
        {"a negative speed", {{speed, "<PlaybackSpeed>-2"}}, 10, 30, 1, true},
        {"nothing between the points",
         {{"<InPoint>2540160000000<", "<InPoint>7620480000000<"}},
         0,
         100,
         2,
         true,
         "assertion trimPointsValid: "},
    };
    // In versions 7 and 3 the points of a backwards clip are content times, so the saved 10 and 30
    // become 100 - 30 = 70 and 100 - 10 = 90. In version 3 a speed of -2 means speed 2 backwards.
    // In the current version a speed of zero or below falls back to 1, and the direction stays as
    // saved.
    for (const auto& document : documents) {
        SCOPED_TRACE(document.mName);
        TestReports reports;
        const VideoClipRef loaded = Load(ReplaceFirst(text, document.mChanges));
        ASSERT_TRUE(loaded);
        // In the last row the in point is raised to 30 seconds, the same as the out point. Both
        // points are then dropped, and the clip covers its whole content from 0 to 100.
        EXPECT_EQ(loaded->GetNativeInPoint(), Seconds(document.mInPoint));
        EXPECT_EQ(loaded->GetNativeOutPoint(), Seconds(document.mOutPoint));
        EXPECT_EQ(loaded->GetPlaybackSpeed(), document.mSpeed);
        EXPECT_EQ(loaded->GetPlayBackwards(), document.mPlaysBackwards);
        EXPECT_TRUE(loaded->IsInUse()); // left out as the default, on both roads
        // A report is expected twice, once from each loader.
        EXPECT_EQ(reports.Take(),
                  document.mReport ? std::vector<std::string>(2, document.mReport) : std::vector<std::string>());
    }
    EXPECT_FALSE(Load(ReplaceFirst(text, {clipOf(1)}), kResult_ObjectVersionTooOld));
    // A version 6 clip loads when its replacement element says false, as in the table above, but
    // is refused when it says true.
    EXPECT_FALSE(Load(ReplaceFirst(text, {clipOf(6), {backwards, "<Replacement>true</Replacement>"}}),
                      kResult_ObjectVersionTooOld));
    // The video part of the clip has a version number of its own, now 9, and 4 is too old for it.
    EXPECT_FALSE(Load(ReplaceFirst(text, {{"Version=\"9\"", "Version=\"4\""}}), kResult_ObjectVersionTooOld));

    const std::string policy = "<ScaleToFramePolicy>0</ScaleToFramePolicy>", layer = "<AdjustmentLayer>false",
                      scale = "<ScaleToFrameSize>true</ScaleToFrameSize>";
    // In version 7 of the video part a flag stands where the policy is now, and true becomes the
    // policy that scales to the frame. The adjustment layer element is ignored in that version,
    // even when it says true.
    const VideoClipRef old = Load(
        ReplaceFirst(text, {{"Version=\"9\"", "Version=\"7\""}, {policy, scale}, {layer, "<AdjustmentLayer>true"}}));
    EXPECT_EQ(old->GetScaleToFramePolicy(), kScaleToFramePolicy_ScaleToFrame);
    EXPECT_TRUE(old->GetScaleToFrameSize());
    EXPECT_FALSE(old->GetAdjustmentLayer());
}

TEST_F(ClipTest, ReadsTheListsOfTheFirstMasterClips)
{
    const VideoClipRef clip = AddClip();
    const std::string text = Save(clip), root = "<Project ObjectRef=\"1\"/>", end = "</ArdentisData>";
    // Object 9 takes the clip's place as the root of the document. Both entries of its list refer
    // to object 1, so they share one clip.
    const std::string list =
        "<SharedClipVector ObjectID=\"9\" ClassID=\"8fee35d6-84d2-49bc-b803-16f46fea74e3\" Version=\"1\">";
    const std::string items =
        "<Clips Version=\"1\"><Clip Index=\"0\" ObjectRef=\"1\"/><Clip Index=\"1\" ObjectRef=\"1\"/></Clips>";
    for (const bool isEmpty : {false, true}) {
        const auto loaded = Load<ISerializeable>(
            ReplaceFirst(text, {{root, "<Project ObjectRef=\"9\"/>"},
                                {end, list + (isEmpty ? "" : items) + "</SharedClipVector>" + end}}));
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->GetClassName(), "SharedClipVector");
        // An empty list is saved without its Clips element. The clip was still in the text that
        // was read, but the list does not refer to it, so it is not saved again.
        const std::string again = Save(loaded);
        EXPECT_EQ(again.find("<Clips") == std::string::npos, isEmpty);
        EXPECT_EQ(again.find("<VideoClip") == std::string::npos, isEmpty);
    }
}

TEST_F(ClipTest, TakesAnotherContentWithoutAMessage)
{
    TestMediaProject project;
    const VideoClipRef clip = AddClip();
    const TestContent::Ref other = TestContent::Create(Seconds(5));
    TestReports reports;
    // Empty content is refused, and so is content that has no media yet. Both refusals must leave
    // the old content in place.
    EXPECT_ANY_THROW(clip->ReplaceContent({}));
    EXPECT_ANY_THROW(clip->ReplaceContent(other)); // it plays nothing
    EXPECT_EQ(clip->GetContentDuration(), Seconds(100));
    other->mMedia = project.AddMedia(TestMediaInfo::CreateVideo(125));
    // The same content is accepted once it has media. Unlike the action that sets the content,
    // this call sends no change message.
    clip->ReplaceContent(other);
    EXPECT_EQ(clip->GetContentDuration(), Seconds(5));
    EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 0u);
}

TEST_F(ClipTest, GetsItsContentBackWhenTheRestOfAnEditFindsNoMemory)
{
    const VideoClipRef clip = AddClip();
    const TestContent::Ref other = TestContent::Create(Seconds(5));
    // The content is set before the speed, so when memory runs out in the second step the first is
    // already done and has to be taken back. Each call makes new actions for a new attempt.
    const auto edit = [&] {
        return CompoundAction::Create({clip->CreateSetContentAction(other), clip->CreateSetPlaybackSpeedAction(2)});
    };
    // Describes the content alone: 100 seconds before the edit, and 5 seconds with the word other
    // after it.
    const auto describe = [&] {
        return std::to_string(clip->GetContentDuration().ToSeconds()) + (clip->GetContent() == other ? " other" : "");
    };
    ExpectWholeOrNotAtAll(mRoot->GetExecutor(), edit, describe, Shortage::kLasting);
}

TEST_F(ClipTest, PlaysMedia)
{
    TestMediaProject project;
    const MediaRef media = project.AddMedia(TestMediaInfo::CreateFilm(250));
    const VideoClipRef video = VideoClip::Create(CreateMediaContent(kMediaType_Video, media), kRate);
    const AudioClipRef audio = AudioClip::Create(IAudioRenderableRef(CreateMediaContent(kMediaType_Audio, media)),
                                                 qelmediatypes::kFrameRate_Audio48000);
    // The 250 film frames last 10 seconds, which makes 25 frames a second.
    EXPECT_EQ(video->GetDuration(), Seconds(10));
    EXPECT_EQ(video->GetFrameRect(), (ParamRect{0, 0, 1920, 1080}));
    EXPECT_EQ(audio->GetSecondaryContentCount(), 2u);
    // The copy has a content object of its own, but both contents play the same media object.
    const VideoClipRef videoCopy(video->CreateCopy());
    EXPECT_TRUE(IMediaContentRef(videoCopy->GetContent())->GetMedia() == media);
    EXPECT_NE(videoCopy->GetContent(), video->GetContent());
    const std::string videoText = Save(video), audioText = Save(audio);
    // Load converts the object to its template type, so the audio clip has to name its own type
    // while the video clip uses the default.
    EXPECT_EQ(Save(Load(videoText)), videoText);
    EXPECT_EQ(Save(Load<AudioClip>(audioText)), audioText);
}

}
