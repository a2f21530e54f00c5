/*
 * Saves a track group as text, changes or damages that text with regular expressions, and loads it
 * again to see what a load keeps, repairs or refuses. The fixture builds the group, SaveChanged
 * edits its document, and Load reads the result and then runs the pass that puts it in order, with
 * mSupport supplying effects and collecting log entries and corrections. Each test runs once with
 * each of two loaders, chosen by the bool parameter of the suite.
 */
#include "TestTracks.h"
#include <CV/Clip/ITimeRemapping.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Parameter/TestParams.h>
#include <Serialization/TestDamage.h>
#include <regex>

namespace CV {
namespace {

class LoadSupport : public CorrectingLoadSupport {
public:
    // Hands out a clone, so each loaded transition gets an effect object of its own. A test clears
    // mWipe to act out an effect that can't be found.
    ITransitionRef FindTransition(const ImmutableString&) override { return mWipe ? mWipe->Clone() : mWipe; }

    ITransitionRef mWipe = MakeObject<TestTransition>();
};

class LoadContext : public ProjectLoadPostProcessContext {
public:
    LoadContext() : ProjectLoadPostProcessContext({}, {}) {}
    FieldType GetDefaultVideoTrackGroupFieldType() override { return qelmediatypes::kFieldType_LowerFirst; }
    UTF16String GetNamedLogTitle() override { return u"Film"; }
    ISequenceRef FindSequence(UInt32 inID) override
    {
        // Knows the one sequence that the test has set; another ID, or no sequence at all, gives
        // an empty reference.
        return mSequence && mSequence->GetSequenceID() == inID ? mSequence : ISequenceRef();
    }

    ISequenceRef mSequence;
};

class TrackDocumentTest : public TrackTest, public testing::WithParamInterface<bool> {
protected:
    // Puts clips at 0-10, 10-20 and 30-40 seconds on the first track, so there is one cut at 10
    // and a gap from 20 to 30. The transition runs from 8 to 12 across that cut, which makes it
    // the tail of the first clip and the head of the second. The tests rely on these times and on
    // the order of the elements in the saved text.
    TrackDocumentTest()
    {
        mFirst = AddClip(0, 10);
        AddClip(10, 20);
        AddClip(30, 40);
        mTransition = AddTransition(8, 10, 12);
        AddTrack();
    }
    // Returns an empty reference if the loader refuses the document, and the second pass is then
    // skipped.
    VideoTrackGroupRef Load(const std::string& inText)
    {
        const auto group = GetParam() ? LoadFast<VideoTrackGroup>(inText) : LoadGenerally<VideoTrackGroup>(inText);
        LoadContext context;
        context.mSequence = mSequence;
        if (group) group->PostProcessLoad(mSupport, context);
        return group;
    }
    /// The document of the group, with the first match of each pattern replaced.
    std::string SaveChanged(const std::vector<std::pair<std::string, std::string>>& inChanges) const
    {
        std::string text = Save(mGroup);
        // The changes apply in order, each to the text that the one before has left. A pattern
        // that finds nothing is reported as a failure, because the unchanged document would load
        // well and the test would prove nothing.
        for (const auto& [pattern, replacement] : inChanges) {
            const std::regex expression(pattern);
            EXPECT_TRUE(std::regex_search(text, expression)) << pattern;
            text = std::regex_replace(text, expression, replacement, std::regex_constants::format_first_only);
        }
        return text;
    }
    // Gives a pattern and its replacement for one time element, with seconds turned into ticks.
    // The closing bracket in the pattern ends the number: without it, the ticks of 10 seconds
    // would also match the beginning of those of 100 seconds.
    static std::pair<std::string, std::string> Time(const std::string& inKey, double inOld, double inNew)
    {
        const auto element = [&](double inTime) {
            return '<' + inKey + '>' + std::to_string(Seconds(inTime).GetTicks()) + '<';
        };
        return {element(inOld), element(inNew)};
    }
    static std::pair<std::string, std::string> Version(const std::string& inElement, int inVersion)
    {
        // The space after the name keeps Track from matching TrackItem. The group holds everything
        // up to the number, and the quote that follows $1 in the replacement also parts it from
        // the digits; $1 directly before a 2 could be read as group 12.
        return {"(<" + inElement + " (?:[^>]* )?Version=)\"\\d+\"", "$1\"" + std::to_string(inVersion) + '"'};
    }
    /// The object ID of the nth element with the name.
    std::string GetID(const std::string& inElement, int inNumber = 0) const
    {
        // Counts from zero, and the element asked for must exist. The pattern wants ObjectID, so
        // elements that merely refer to an object by ObjectRef are not counted.
        const std::string text = Save(mGroup);
        const std::regex expression('<' + inElement + " ObjectID=\"(\\d+)\"");
        return (*std::next(std::sregex_iterator(text.begin(), text.end(), expression), inNumber))[1];
    }
    // Points a reference at another object, which may be of another kind; that is how a transition
    // gets among the clips. If several elements of that name refer to the old ID, SaveChanged
    // changes the first alone.
    static std::pair<std::string, std::string> Refer(const std::string& inKey, const std::string& inOldID,
                                                     const std::string& inNewID)
    {
        return {"(<" + inKey + " (?:[^>]* )?ObjectRef=)\"" + inOldID + '"', "$1\"" + inNewID + '"'};
    }

    const InterfaceRef<LoadSupport> mSupport = MakeObject<LoadSupport>();
    // Empty unless a test sets it; Load passes it to the context, which finds it by its ID.
    ISequenceRef mSequence;
    VideoClipTrackItemRef mFirst;
    VideoTransitionTrackItemRef mTransition;
};
INSTANTIATE_TEST_SUITE_P(Roads, TrackDocumentTest, testing::Bool(),
                         [](const auto& inInfo) { return inInfo.param ? "Fast" : "General"; });

TEST_P(TrackDocumentTest, AGroupComesBackAsItWas)
{
    const TrackItemFactory::OfflineVideoTransitionData data{{0, 1},     {1, 0}, {0.25f, 1}, 0.25f,  0.75f, 3,
                                                            {0x010203}, true,   true,       {4, 3}, 2,     {"new", 3}};
    mTransition->SetOfflineVideoTransitionData(data);
    mSequence =
        SequenceFactory::CreateSequence(u"Cut", kRate, kFrameRect, kRatio, qelmediatypes::kFieldType_Progressive);
    // LoadContext finds the sequence by its ID alone, so it needs one that the loaded transition
    // can ask for.
    ISequencePrivateRef(mSequence)->SetSequenceID(5);
    mTransition->SetTransitionSequenceInternal(mSequence);
    mFirst->SetMuted(true);
    mFirst->SetFrameRect({0, 0, 64, 48});
    mTrack->SetSyncLocked(false);
    mTrack->SetLocked(true);
    // Asking for an ID uses it up. The two tracks have 1 and 2, this call takes 3, and the loaded
    // group has to go on with 4.
    mGroup->GetNextTrackID();

    const std::string text = Save(mGroup);
    const VideoTrackGroupRef group = Load(text);
    ASSERT_TRUE(IsSound(group));
    // Compared before GetNextTrackID is called on the loaded group, since that call moves a
    // counter which is part of the document.
    EXPECT_EQ(Save(group), text);
    EXPECT_TRUE(group->IsInUse());
    EXPECT_EQ(group->GetNextTrackID(), 4u);
    const ClipTrackRef track = group->GetClipTrackList()[0];
    EXPECT_EQ(Layout(track), "0-10 10-20 30-40 T8-12");
    EXPECT_TRUE(track->IsLocked());
    EXPECT_FALSE(track->IsSyncLocked());
    const VideoClipTrackItemRef first(track->GetClipItems()[0]);
    EXPECT_TRUE(first->IsMuted());
    EXPECT_EQ(first->GetFrameRect(), mFirst->GetFrameRect());
    EXPECT_EQ(first->GetFieldType(), mFirst->GetFieldType());

    const VideoTransitionTrackItemRef transition(first->GetTailTransition());
    EXPECT_EQ(InterfaceRef<TestTransition>(transition->GetTransition())->GetSequence(), mSequence);
    auto expected = data;
    // The direction {4, 3} comes back as single bits in rising order: 3 falls apart into 1 and 2,
    // and 4 stays. The rest of the data must be unchanged.
    expected.mDirection = {1, 2, 4};
    EXPECT_EQ(transition->GetOfflineVideoTransitionData(), expected);
}

TEST_P(TrackDocumentTest, ATransitionWhoseEffectIsMissingIsLoggedAndSavedAgain)
{
    mSupport->mWipe.Clear();
    InterfaceRef<TestTransition>(mTransition->GetTransition())->mDependencies = {{u"Mask", u"/masks/star.png"}};
    const std::string text = Save(mGroup);
    const VideoTrackGroupRef group = Load(text);
    EXPECT_FALSE(group->GetClipTrackList()[0]->GetTransitionItems()[0]->GetTransition());
    ASSERT_EQ(mSupport->mStatus->mLog.size(), 1u);
    EXPECT_EQ(mSupport->mStatus->mLog[0].GetResult(), kMissingTransition);
    EXPECT_EQ(mSupport->mStatus->mLog[0].GetPluginMatchName(), mTransition->GetMatchName());
    // The dependencies were set on the effect, and the loaded item has none, yet they must be
    // written out again unchanged.
    EXPECT_EQ(Save(group), text);

    // With the effect back, the same text is loaded once more. The new wipe has no dependencies,
    // so the one that is found must come from the document.
    mSupport->mWipe = MakeObject<TestTransition>();
    const InterfaceRef<TestTransition> found(
        Load(text)->GetClipTrackList()[0]->GetTransitionItems()[0]->GetTransition());
    EXPECT_EQ(found->mDependencies.size(), 1u);
}

// The last key of the speed curve moves from 100 to 50 seconds, and the document is then changed
// to give a duration of 130 instead of 100. The loaded curve must last 80 seconds, which is its
// own 50 and the 30 that were added.
TEST_P(TrackDocumentTest, ASpeedCurveIsContinuedToTheEndOfContentThatHasGrown)
{
    const auto getCurve = [](const ClipTrackItemRef& inItem) { return inItem->GetClip()->GetTimeRemapping(); };
    const IComponentParamRef speed = getCurve(mFirst)->GetSpeedParam();
    const auto last = speed->GetKeyframe(Seconds(100));
    mProject.Execute(IComponentParamEditorRef(speed)->CreateMoveKeyframeAction(*last, Seconds(50), 0));

    const std::string duration = std::to_string(Seconds(100).GetTicks());
    const VideoTrackGroupRef group =
        Load(SaveChanged({{"<Duration>" + duration, "<Duration>" + std::to_string(Seconds(130).GetTicks())}}));
    EXPECT_EQ(getCurve(group->GetClipTrackList()[0]->GetClipItems()[0])->GetDuration(), Seconds(80));
}

TEST_P(TrackDocumentTest, OlderDocumentsGetWhatTheyLack)
{
    mGroup->SetPixelAspectRatio({9, 10});
    mTrack->SetSyncLocked(false);
    mTransition->SetStartPositionInternal({0, 0});
    // A document of the present version keeps its ratio and needs no correction, so the
    // corrections counted further down come from the lowered versions.
    EXPECT_EQ(Load(Save(mGroup))->GetPixelAspectRatio(), PixelAspectRatio(9, 10));
    EXPECT_EQ(mSupport->mStatus->mCorrections, 0);

    // The old values still stand in the text, but the lower versions make the load replace them:
    // the ratio of 9:10 gives way to that of DV NTSC, the sync lock comes on, and the start
    // position moves from 0, 0 to the middle. The field type becomes the one that LoadContext
    // names as its default.
    const VideoTrackGroupRef group =
        Load(SaveChanged({Version("VideoTrackGroup", 4), Version("Track", 2), Version("VideoClipTrackItem", 4),
                          Version("VideoTransitionTrackItem", 4)}));
    const VideoClipTrackRef track(group->GetClipTrack(0));
    const VideoClipTrackItemRef first(track->GetClipItems()[0]);
    EXPECT_GT(mSupport->mStatus->mCorrections, 0);
    EXPECT_EQ(group->GetPixelAspectRatio(), qelmediatypes::kPixelAspectRatio_DVNTSC);
    EXPECT_EQ(first->GetPixelAspectRatio(), qelmediatypes::kPixelAspectRatio_DVNTSC);
    EXPECT_EQ(first->GetFieldType(), qelmediatypes::kFieldType_LowerFirst);
    EXPECT_TRUE(track->IsSyncLocked());
    EXPECT_EQ(IVideoTransitionTrackItemRef(first->GetTailTransition())->GetStartPosition(),
              (TransitionPoint{0.5f, 0.5f}));
    EXPECT_EQ(Load(SaveChanged({{"<FieldType>1<", "<FieldType>4<"}}))->GetFieldType(),
              qelmediatypes::kFieldType_Progressive);
}

// One part that is too old is enough to refuse the whole group. The limit is sharp: the test above
// loads a Track of version 2, and here version 1 is refused; for VideoClipTrackItem and
// VideoTransitionTrackItem it lies between 4 and 3.
TEST_P(TrackDocumentTest, PartsThatAreTooOldAreRefused)
{
    const std::pair<const char*, int> cases[] = {
        {"VideoTrackGroup", 2}, {"VideoClipTrack", 0},      {"Track", 1},
        {"ClipItems", 2},       {"VideoClipTrackItem", 3},  {"ClipTrackItem", 0},
        {"TrackItem", 2},       {"TransitionTrackItem", 1}, {"VideoTransitionTrackItem", 3}};
    for (const auto& [element, version] : cases)
        EXPECT_FALSE(Load(SaveChanged({Version(element, version)}))) << element;
    mReports.Take();
}

TEST_P(TrackDocumentTest, DamagedTracksComeBackSound)
{
    // Numbers follow the order in the document, so the third clip item is number 2. The IDs are
    // taken from the undamaged text, as Refer has to find the old ID there.
    const std::string first = GetID("VideoClipTrackItem"), third = GetID("VideoClipTrackItem", 2);
    const std::string transition = GetID("VideoTransitionTrackItem"), childClip = GetID("SubClip", 2);
    // An expected layout lists the clips as start-end and then the transitions with a T. In the
    // overlap case the second clip's end moves from 20 to 35, past the next start at 30, so it is
    // cut to 10-30. Of two clips with the same start one is left, and a clip without length or
    // with a start below zero is dropped.
    const struct {
        const char* mName;
        // Transitions are fitted to the clips that are left. One from 8 to 35 is cut to 20, where
        // the second clip ends; one in the gap at 22-24 touches no cut and goes. If the clip
        // behind the cut moves away, T8-12 shrinks to T8-10, and if the clip before it is dropped,
        // to T10-12.
        std::vector<std::pair<std::string, std::string>> mChanges;
        const char* mLayout;
    } cases[] = {
        {"overlap", {Time("End", 20, 35)}, "0-10 10-30 30-40 T8-12"},
        {"out of order", {Time("Start", 10, 50), Time("End", 20, 60)}, "0-10 30-40 50-60 T8-10"},
        {"same start", {Time("Start", 30, 10)}, "0-10 10-20 T8-12"},
        {"no length", {Time("End", 40, 30)}, "0-10 10-20 T8-12"},
        {"before zero", {Time("Start", 0, -1)}, "10-20 30-40 T10-12"},
        {"item twice", {Refer("TrackItem", third, first)}, "0-10 10-20 T8-12"},
        {"transition among the clips", {Refer("TrackItem", third, transition)}, "0-10 10-20 T8-12"},
        {"clip among the transitions", {Refer("TrackItem", transition, third)}, "0-10 10-20 30-40"},
        {"no item at all", {Refer("TrackItem", third, childClip)}, "0-10 10-20 T8-12"},
        {"no child clip", {{"<SubClip ObjectRef=\"" + childClip + "\"/>", ""}}, "0-10 10-20 T8-12"},
        {"transition in a gap", {Time("Start", 8, 22), Time("End", 12, 24)}, "0-10 10-20 30-40"},
        {"transition just behind its cut", {Time("Start", 8, 10.5)}, "0-10 10-20 30-40 T10-12"},
        {"transition just before its cut", {Time("End", 12, 9.5)}, "0-10 10-20 30-40 T8-10"},
        {"transition too long", {Time("End", 12, 35)}, "0-10 10-20 30-40 T8-20"},
        {"wrong alignment", {Time("Alignment", 2, -7)}, "0-10 10-20 30-40 T8-12"},
        {"head and tail",
         {{"<HeadTransition (ObjectRef=\"\\d+\")/>", "$&<TailTransition $1/>"}},
         "0-10 10-20 30-40 T8-12"},
        {"transition without a name in its first clip", {{"<TailTransition [^>]*>", ""}}, "0-10 10-20 30-40 T8-12"},
        {"transition without a name in its second clip", {{"<HeadTransition [^>]*>", ""}}, "0-10 10-20 30-40 T8-12"},
        {"transition that no clip names",
         {{"<TailTransition [^>]*>", ""}, {"<HeadTransition [^>]*>", ""}},
         "0-10 10-20 30-40 T8-12"},
        {"clip without its components", {{"<Components [^>]*>", ""}}, "0-10 10-20 30-40 T8-12"},
        {"wrong type and track",
         {{"<Type>1<", "<Type>2<"}, {"<TrackIndex>0<", "<TrackIndex>7<"}, {"<Index>0<", "<Index>5<"}},
         "0-10 10-20 30-40 T8-12"},
        {"track twice",
         {Refer("Track", GetID("VideoClipTrack", 1), GetID("VideoClipTrack"))},
         "0-10 10-20 30-40 T8-12"},
        {"counter too low", {{"<NextTrackID>3<", "<NextTrackID>1<"}}, "0-10 10-20 30-40 T8-12"}};
    for (const auto& [name, changes, layout] : cases) {
        SCOPED_TRACE(name);
        const VideoTrackGroupRef group = Load(SaveChanged(changes));
        // These damages must be repaired, not refused, so a missing group ends the test.
        ASSERT_TRUE(group);
        EXPECT_TRUE(IsSound(group));
        EXPECT_EQ(Layout(group->GetClipTrackList()[0]), layout);
        // The two tracks use the IDs 1 and 2, so 3 is next, even where the text claims 1.
        EXPECT_EQ(group->GetNextTrackID(), 3u);
    }
    EXPECT_FALSE(mReports.Take().empty());
}

// Points 5 to 30 match the 25 seconds of an item that the text stretches to 10-35. The next clip
// starts at 30, so the load cuts the item to 10-30. The in point stays at 5 and the out point
// moves to 5 + 20 = 25, as when the end is trimmed.
TEST_P(TrackDocumentTest, AClipThatALoadCutsShortIsLeftAsByATrim)
{
    const ClipTrackItemRef clip(mTrack->GetClipItems()[1]);
    mProject.Execute(clip->GetClip()->CreateSetInPointAction(Seconds(5)));
    mProject.Execute(clip->GetClip()->CreateSetOutPointAction(Seconds(30)));
    const VideoTrackGroupRef group = Load(SaveChanged({Time("End", 20, 35)}));
    const IClipRef cut = group->GetClipTrackList()[0]->GetClipItems()[1]->GetClip();
    EXPECT_EQ(cut->GetInPoint(), Seconds(5));
    EXPECT_EQ(cut->GetOutPoint(), Seconds(25));
    mReports.Take();
}

TEST_P(TrackDocumentTest, AnyMixUpOfTimesAndReferencesGivesASoundGroupOrNone)
{
    // Adds a transition at the start of a clip with nothing before it, and one that ends at the
    // gap, so one-sided transitions are mixed up too.
    AddTransition(0, 0, 2);
    AddTransition(18, 20, 20);
    const std::string original = Save(mGroup);
    const std::string times = "<(?:Start|End|Alignment)>(\\d+)";
    const std::string references = "<(?:Track|TrackItem|SubClip|HeadTransition|TailTransition) [^>]*ObjectRef=\"(\\d+)";
    NumberMixer mixer(original, {times, references}, /*inSeed=*/5);
    for (int round = 0; round < 100; ++round) {
        // The argument runs through 1, 2, 3 and 4 and starts again.
        const std::string text = mixer.Mix(1 + round % 4);
        const VideoTrackGroupRef group = Load(text);
        // Refusing the text is as good as repairing it; a group that loads but isn't sound is the
        // failure.
        ASSERT_TRUE(!group || IsSound(group)) << round << IsSound(group).message();
    }
    EXPECT_FALSE(mReports.Take().empty());
}

// The load leaves the start percent of 2 as it stands, although the action that sets a percent
// refuses values above 1. The undo must bring back exactly that 2, so it can't be held to the
// range that a new value has to keep.
TEST_P(TrackDocumentTest, PercentsInTheWrongOrderCanBeSetAndUndone)
{
    const VideoTrackGroupRef group = Load(SaveChanged({{"<StartPercent>[^<]*<", "<StartPercent>2<"}}));
    mProject.mRoot->AddChild(group);
    const VideoTransitionTrackItemRef transition(group->GetClipTrackList()[0]->GetTransitionItems()[0]);
    mProject.Execute(transition->CreateSetStartPercentAction(0.5f));
    mProject.Undo();
    EXPECT_EQ(transition->GetStartPercent(), 2.0f);
}

}
}
