/*
 * Checks that a placed clip keeps its pictures, markers and effect keyframes when its media is
 * linked anew, its master clip is swapped or the boundaries of that master clip move. Add builds
 * such a clip, Describe writes what it shows as timecodes, and the tests compare that text before
 * and after a change. Later tests put the change between undo and redo steps, or make one
 * allocation after another fail and expect a consistent state each time.
 */
#include "TestTracks.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Marker/IMarkers.h>
#include <Component/TestFilters.h>
#include <Core/CompoundAction.h>
#include <Core/Transaction.h>
#include <Marker/Marker.h>
#include <Parameter/TestParams.h>
#include <cmath>
#include <functional>
#include <qelcore/FailingAllocation.h>

namespace CV {
namespace {

enum class Play { kForwards, kBackwards, kAlongCurve };
constexpr Play kPlays[] = {Play::kForwards, Play::kBackwards, Play::kAlongCurve};

/// A placed clip whose media, master clip or boundaries change outside the history. It is a film of 100 s from
/// timecode 1000 s on, and the clip shows some of what lies from 1025 to 1035.
class MovedPicturesTest : public TrackTest {
protected:
    /// The same tape, but the file has more of it.
    static TestMediaInfo::Ref MakeFilm(double inStart, double inDuration)
    {
        const auto file = MakeFile(inDuration, {});
        // A film from 960 instead of 1000 puts timecode 1025 at 65 s into the file, not 25 s, so
        // clip times have to move by 40 s to keep their pictures.
        file->mStart = Seconds(inStart);
        return file;
    }
    static void Link(const IMasterClipRef& inMasterClip, const std::vector<IMediaRef>& inMedia)
    {
        inMasterClip->UpdateClipsFromMedia(inMedia, qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                           qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/true);
    }
    static void Link(const IMasterClipRef& inMasterClip, const TestMediaInfo::Ref& inFile)
    {
        Link(inMasterClip, Open(inFile));
    }
    static void MakeWhole(const IMasterClipRef& inMasterClip)
    {
        const IClipRef clip = inMasterClip->GetClip(kMediaType_Video, 0);
        const IMediaRef media = IMediaContentRef(clip->GetContent())->GetMedia();
        inMasterClip->UpdateClips({{clip, UlvoUnknownRef(media)}}, {}, media->GetDuration(), true, false);
    }

    /// With a marker at 1027 s, and keyframes at 1026 and 1028 s.
    ClipTrackItemRef Add(const MasterClipRef& inMasterClip, Play inPlay)
    {
        // The clip gets a track of its own, so several can be placed at the same time. Marker,
        // effect and keyframes bypass the project's executor and add no step to the history that
        // the tests walk through; placing the item does add one.
        const IChildClipRef childClip = inMasterClip->CreateVideoChildClip(0);
        const ClipRef clip(childClip->GetClip());
        // On the full tape, which begins at 1000, this is 25.
        const double start = 1025 - IMediaContentRef(clip->GetContent())->GetSourceStart().ToSeconds();
        const VideoClipTrackRef track = AddTrack();
        const ClipTrackItemRef item(
            VideoClipTrackItem::Create(childClip, Seconds(0), Seconds(10), static_cast<UInt32>(track->GetIndex())));
        mProject.Execute(track->CreateAddItemAction(item));
        if (inPlay == Play::kAlongCurve) { // at half speed from 1020 to 1030 s
            // The values are positions in the media, not speeds: on the full tape they go from 20
            // to 30 while the time goes from 20 to 40.
            const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
            for (const auto& [time, value] : {std::pair(start - 5, start - 5), {start + 15, start + 5}}) {
                ZB::Keyframe<double> keyframe(Seconds(time), value);
                keyframe.mTemporalMode = ZB::kfInterpolation_Time;
                IComponentParamPrivateRef(curve)->AddKeyframe(keyframe, /*inNotify=*/false);
            }
        }
        clip->SetRange({Seconds(start), Seconds(start + 10), inPlay == Play::kBackwards});
        clip->GetMarkers()
            ->CreateAddMarkerAction(
                MarkerFactory::CreateMarker(u"Goal", Seconds(start + 2), Seconds(1), 1.0, kTime_Zero, {}, {}))
            ->Commit(Transaction::Create());
        const IComponentRef blur = CreateTestVideoEffect("UW.Blur");
        IComponentChainEditorRef(item->GetComponentChain())
            ->CreateAppendComponentAction(blur)
            ->Commit(Transaction::Create());
        IComponentParamPrivateRef(GetAmount(item))->SetTimeVarying(true, /*inNotify=*/false);
        AddTestKeyframes<float>(GetAmount(item), {{start + 1, 1}, {start + 3, 2}});
        return item;
    }
    static IComponentParamRef GetAmount(const ClipTrackItemRef& inItem)
    {
        // Relies on the blur being the last component, as Add leaves it, so it must be called
        // while the blur is still in the chain.
        return inItem->GetComponentChain()->GetComponents().back()->GetParam(0);
    }

    /// The timecodes of three pictures, of the markers, and of the pictures under the keyframes.
    static std::string Describe(const ClipTrackItemRef& inItem)
    {
        const ClipRef clip(inItem->GetClip());
        // Adding the source start turns media times into timecodes, which stay comparable when the
        // file begins elsewhere: 25 + 1000 and 65 + 960 both give 1025. Rounding to hundredths
        // hides tiny differences.
        const TickTime tape = IMediaContentRef(clip->GetContent())->GetSourceStart();
        std::ostringstream text;
        const auto add = [&](const TickTime& inTime) {
            text << ' ' << std::round((inTime + tape).ToSeconds() * 100) / 100;
        };
        for (const double time : {0, 4, 8}) add(clip->GetTimeTransform()->TransformTime(Seconds(time), false));
        text << ", goal";
        MarkerList markers;
        clip->GetMarkers()->GetMarkersOfType(markers, {});
        for (const IMarkerRef& marker : markers) add(MarkerRef(marker)->GetNativeStartTime());
        if (!inItem->GetComponentChain()->HasNonIntrinsicComponents()) return text.str();
        text << ", blur";
        const ZB::ITimeTransformRef curve(clip->GetTimeRemapping());
        // Under a curve, a keyframe time must first be carried over to the media. On the full
        // tape, 26 lies 6 s after the curve's point at 20, which at half speed gives 23 and prints
        // as 1023.
        for (const double time : GetKeyframeSeconds(GetAmount(inItem)))
            add(clip->IsRemapped() ? curve->TransformTime(Seconds(time), false) : Seconds(time));
        return text.str();
    }

    const MasterClipRef mTape = Import(MakeFilm(1000, 100));
};

TEST_F(MovedPicturesTest, AClipShowsTheSamePicturesWhateverComesBehindIt)
{
    const std::pair<const char*, std::function<void(const MasterClipRef&, const ClipTrackItemRef&)>> changes[] = {
        {"more of the tape", [&](auto& inClip, auto&) { Link(inClip, MakeFilm(960, 300)); }},
        {"the same file", [&](auto& inClip, auto&) { Link(inClip, MakeFilm(1000, 100)); }},
        {"the whole file", [&](auto& inClip, auto&) { MakeWhole(inClip); }},
        {"a trimmed copy, which begins within the slow part of the curve",
         [&](auto& inClip, auto& inItem) {
             // The offset is the difference between the two beginnings. A film without boundaries
             // begins at 0 and gives -22, so its 25 becomes 3 in the copy; a start of 15 gives -7.
             TickTime start, end;
             if (!inClip->GetContentBoundaries(start, end)) start = kTime_Zero;
             const IMasterClipRef copy =
                 mTape->CreateRangeCopy(Seconds(22), Seconds(60), /*inTakeVideo=*/true, /*inTakeAudio=*/false);
             inItem->SwitchMasterClip(copy, start - Seconds(22), {}, /*inSetOriginalDuration=*/false, {});
         }},
    };
    for (const Play play : kPlays) {
        for (const auto& [name, change] : changes) {
            for (const bool isPart : {false, true}) {
                SCOPED_TRACE(std::to_string(static_cast<int>(play)) + (isPart ? " part " : " ") + name);
                // An earlier round may have linked the tape to other media, so it goes back to the
                // first file before a clip is placed.
                Link(mTape, MakeFilm(1000, 100));
                MasterClipRef film = mTape;
                if (isPart) {
                    film = MasterClipRef(mTape->CreateRangeCopy(Seconds(15), Seconds(50), true, false));
                    mProject.mRoot->AddChild(film);
                }
                const ClipTrackItemRef item = Add(film, play);
                const std::string before = Describe(item);
                for (int round = 0; round < 2; ++round) {
                    // The master clip is looked up anew because the last of the changes replaces
                    // it. Forward clips go through a second round, in which the change meets its
                    // own result.
                    change(MasterClipRef(item->GetChildClip()->GetMasterClip()), item);
                    EXPECT_EQ(Describe(item), before) << round;
                    if (play != Play::kForwards) break;
                }
            }
        }
    }
}

TEST_F(MovedPicturesTest, AClipShowsTheSamePicturesWhenItsMasterClipGetsOtherBoundaries)
{
    for (const Play play : kPlays) {
        SCOPED_TRACE(static_cast<int>(play));
        const MasterClipRef film = Import(MakeFilm(1000, 100));
        const ClipTrackItemRef item = Add(film, play);
        const std::string before = Describe(item);
        // The second pair is narrower than the 25 to 35 s that a forward clip shows, and the third
        // takes the boundaries away again. None of them may trim or shift the clip.
        const std::pair<TickTime, TickTime> boundaries[] = {
            {Seconds(12), Seconds(60)}, {Seconds(28), Seconds(30)}, {kTime_Invalid, kTime_Invalid}};
        for (const auto& [start, end] : boundaries) {
            mProject.Execute(film->CreateSetContentBoundariesAction(start, end));
            EXPECT_EQ(Describe(item), before) << start.ToSeconds();
        }
        for (std::size_t count = 0; count < std::size(boundaries); ++count) {
            mProject.Undo();
            EXPECT_EQ(Describe(item), before) << count;
        }
    }
}

TEST_F(MovedPicturesTest, UndoAndRedoGiveThePicturesOfThatMomentInTheNewMedia)
{
    // Must equal the number of lambdas in edits: a larger value would leave empty functions in the
    // array, and calling one throws.
    constexpr int kEditCount = 9;
    const MasterClipRef other = Import(MakeFilm(500, 200));
    for (const Play play : kPlays) {
        for (int position = 0; position <= kEditCount; ++position) {
            SCOPED_TRACE(std::to_string(static_cast<int>(play)) + " linked after " + std::to_string(position));
            const MasterClipRef film = Import(MakeFilm(1000, 100));
            const ClipTrackItemRef item = Add(film, play);
            // Looked up at every use, since one of the edits gives the item another child clip.
            const auto getClip = [&] { return ClipRef(item->GetClip()); };
            const auto getMarker = [&] {
                MarkerList markers;
                getClip()->GetMarkers()->GetMarkersOfType(markers, {});
                return markers.at(0);
            };
            // The text at index n belongs to n edits done. Timecodes do not depend on where a file
            // begins, so texts taken before the link still apply after it.
            std::vector<std::string> states{Describe(item)};
            // The actions are built one by one just before they run, because they read the state
            // that the previous edit left. States 5 and 6 show the other film, which is not linked
            // anew: a link made there must leave the pictures alone, yet the steps back to the
            // first film must fit its new media.
            const std::function<IActionRef()> edits[kEditCount] = {
                [&] { return getClip()->CreateSetInPointAction(getClip()->GetInPoint() + Seconds(2)); },
                [&] {
                    const TickTime start = getMarker()->GetStartTime() + Seconds(1);
                    return getClip()->GetMarkers()->CreateMoveMarkerAction(getMarker(), start);
                },
                [&] {
                    return IComponentParamEditorRef(GetAmount(item))
                        ->CreateAddKeyframeAction(MakeKeyframe<float>(getClip()->GetRange().mStart.ToSeconds() + 4, 3));
                },
                [&] {
                    const ITimeRemappingRef curve = getClip()->GetTimeRemapping();
                    const TickTime end = curve->GetDuration();
                    // The curve must have a keyframe exactly at its duration, because the result
                    // of GetKeyframe is dereferenced. Doubling its time stretches the curve.
                    return IComponentParamEditorRef(curve->GetSpeedParam())
                        ->CreateMoveKeyframeAction(*curve->GetSpeedParam()->GetKeyframe(end), end * 2, 0);
                },
                [&] { return getClip()->CreateSetContentAction(other->GetContent(kMediaType_Video, 0)); },
                [&] { return getClip()->CreateSetInPointAction(getClip()->GetInPoint() + Seconds(1)); },
                [&] { return item->CreateSetChildClipAction(film->CreateVideoChildClip(0)); },
                [&] { return getClip()->GetMarkers()->CreateRemoveMarkerAction(getMarker()); },
                [&] {
                    const IComponentChainRef effects = item->GetComponentChain();
                    return IComponentChainEditorRef(effects)->CreateRemoveComponentAction(
                        effects->GetComponents().back());
                }};
            for (const auto& edit : edits) {
                mProject.Execute(edit());
                states.push_back(Describe(item));
            }
            const auto go = [&](int inFrom, int inTo) {
                // Takes one undo or redo at a time and compares after each, with place as the
                // number of edits done. Equal ends take no step.
                for (int place = inFrom; place != inTo;) {
                    inTo < place ? mProject.Undo() : mProject.Redo();
                    place += inTo < place ? -1 : 1;
                    EXPECT_EQ(Describe(item), states[place]) << place;
                }
            };
            // Walks back to the chosen place and links there; the three walks below then cross the
            // whole history in both directions.
            go(kEditCount, position);
            Link(film, MakeFilm(960, 300));
            EXPECT_EQ(Describe(item), states[position]);
            go(position, 0);
            go(0, kEditCount);
            go(kEditCount, 0);
        }
    }
}

TEST_F(MovedPicturesTest, MarkersOfAReplacedClipFollowTheOneThatHasThem)
{
    const MasterClipRef copy(mTape->CreateRangeCopy(Seconds(20), Seconds(60), /*inTakeVideo=*/true, false));
    // After the undo, the clip of the tape is back and the one of the copy waits for the redo. The
    // link reaches the first in one round and the second in the other, and the redo has to end at
    // the same markers and pictures either way.
    for (const MasterClipRef& linked : {mTape, copy}) {
        Link(mTape, MakeFilm(1000, 100));
        const ClipTrackItemRef item = Add(mTape, Play::kForwards);
        mProject.Execute(item->CreateSetChildClipAction(mTape->CreateVideoChildClip(0)));
        const std::string after = Describe(item);
        item->SwitchMasterClip(copy, Seconds(-20), {}, /*inSetOriginalDuration=*/false, {});
        mProject.Undo();
        Link(linked, MakeFilm(960, 300));
        mProject.Redo();
        EXPECT_EQ(Describe(item), after);
    }
}

TEST_F(MovedPicturesTest, AClipThatLacksMemoryForAnotherMasterClipStaysAsItIs)
{
    const IMasterClipRef copy = mTape->CreateRangeCopy(Seconds(22), Seconds(60), /*inTakeVideo=*/true, false);
    const ClipTrackItemRef item = Add(mTape, Play::kAlongCurve);
    const std::string before = Describe(item);
    for (std::size_t number = 0;; ++number) {
        Result result = kResult_Success;
        bool hasFailed = false;
        {
            // A later allocation fails in each round, until a switch gets through with none
            // failing. The braces end the shortage before Describe and the checks allocate for
            // themselves.
            const FailingAllocation failure(number, Shortage::kOnce);
            result = item->SwitchMasterClip(copy, Seconds(-22), {}, /*inSetOriginalDuration=*/false, {});
            hasFailed = failure.HasFailed();
        }
        EXPECT_EQ(Describe(item), before) << number;
        const bool isDone = item->GetChildClip()->GetMasterClip() == copy;
        EXPECT_TRUE(isDone || !ResultSucceeded(result)) << number;
        if (isDone && !hasFailed) break;
        // A switch can succeed although an allocation failed along the way. It is then reversed by
        // +22, so the next round starts from the tape again.
        if (isDone) item->SwitchMasterClip(mTape, Seconds(22), {}, /*inSetOriginalDuration=*/false, {});
    }
}

TEST_F(MovedPicturesTest, ALinkThatLacksMemoryLeavesAllClipsTheirPictures)
{
    bool hasFailed = true;
    for (std::size_t number = 0; hasFailed; ++number) {
        const MasterClipRef film = Import(MakeFilm(1000, 100));
        const ClipTrackItemRef first = Add(film, Play::kForwards), second = Add(film, Play::kBackwards);
        const std::string before = Describe(first) + Describe(second);
        const std::vector<IMediaRef> media = Open(MakeFilm(960, 300));
        {
            const FailingAllocation failure(number, Shortage::kOnce);
            try {
                Link(film, media);
            } catch (const std::bad_alloc&) {
            }
            // This flag decides on another round, not the exception, because a failure may also be
            // handled inside the link.
            hasFailed = failure.HasFailed();
        }
        EXPECT_EQ(Describe(first) + Describe(second), before) << number;
        // The clip must refer to the content that the master clip has now, whether or not the link
        // got through.
        EXPECT_EQ(first->GetClip()->GetContent(), film->GetContent(kMediaType_Video, 0)) << number;
    }
}

TEST_F(MovedPicturesTest, AnUndoThatLacksMemoryLeavesWhatHasMovedSinceTheEdit)
{
    const MasterClipRef other = Import(MakeFilm(500, 200));
    using MakeEdit = std::function<IActionRef(const ClipTrackItemRef& inItem)>;
    const std::pair<const char*, MakeEdit> kEdits[] = {
        {"another clip",
         [&](const auto& inItem) { return inItem->CreateSetChildClipAction(other->CreateVideoChildClip(0)); }},
        {"another content",
         [&](const auto& inItem) {
             return inItem->GetClip()->CreateSetContentAction(other->GetContent(kMediaType_Video, 0));
         }},
        {"both ends",
         [&](const auto& inItem) {
             const IClipRef clip = inItem->GetClip();
             return CompoundAction::Create(
                 {clip->CreateSetInPointAction(Seconds(31)), clip->CreateSetOutPointAction(Seconds(33))});
         }},
        {"an effect that is edited while it is out", [&](const auto& inItem) {
             const IComponentChainRef effects = inItem->GetComponentChain();
             // The three actions are made before any of them is committed, so GetAmount still
             // finds the blur. Its keyframe is then added while it is out of the chain.
             return CompoundAction::Create(
                 {inItem->GetClip()->CreateSetInPointAction(Seconds(31)),
                  IComponentChainEditorRef(effects)->CreateRemoveComponentAction(effects->GetComponents().back()),
                  IComponentParamEditorRef(GetAmount(inItem))->CreateAddKeyframeAction(MakeKeyframe<float>(29, 3))});
         }}};
    for (const auto& [name, makeEdit] : kEdits) {
        const MasterClipRef film = Import(MakeFilm(1000, 100));
        const ClipTrackItemRef item = Add(film, Play::kForwards);
        const std::string before = Describe(item);
        mProject.Execute(makeEdit(item));
        const std::string after = Describe(item);
        // The link is no step in the history, so the undo meets clip times recorded for the old
        // file, 40 s off from those in the new one.
        Link(film, MakeFilm(960, 300));
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; ++number) {
            {
                const FailingAllocation failure(number, Shortage::kLasting);
                try {
                    mProject.Undo();
                } catch (const std::bad_alloc&) {
                }
                hasFailed = failure.HasFailed();
            }
            // The edit left nothing to redo, so a possible redo shows that the undo took effect.
            // Two outcomes are valid: wholly undone, or wholly as it was after the edit.
            const bool isUndone = mProject.GetExecutor()->CanRedo();
            EXPECT_EQ(Describe(item), isUndone ? before : after) << name << ' ' << number;
            if (isUndone) mProject.Redo();
        }
    }
}

TEST_F(MovedPicturesTest, AnEndThatWasNeverSetComesBackWithItsPictures)
{
    const ClipRef clip(Add(mTape, Play::kForwards)->GetClip());
    clip->SetRange({kTime_Invalid, kTime_Invalid, false});
    mProject.Execute(clip->CreateSetOutPointAction(Seconds(50)));
    mProject.Execute(clip->CreateSetInPointAction(Seconds(20)));
    Link(mTape, MakeFilm(960, 300));
    mProject.Undo();
    mProject.Undo();
    // The unset range had stood for the tape from 0 to 100 s, which lies from 40 to 140 s in the
    // new file. Ends that were merely unset again would take in its whole 300 s.
    EXPECT_EQ(clip->GetRange().mStart, Seconds(40));
    EXPECT_EQ(clip->GetRange().mEnd, Seconds(140));
}

TEST_F(MovedPicturesTest, DetachedAndDeletedClipsFollowToo)
{
    const ClipTrackItemRef deleted = Add(mTape, Play::kBackwards);
    // This item is put on no track. The link has to find its clip all the same and move the start
    // from 5 to 45.
    const ClipTrackItemRef detached(
        VideoClipTrackItem::Create(mTape->CreateDetachedVideoChildClip(0), Seconds(0), Seconds(10), 0));
    const ClipRef clip(detached->GetClip());
    clip->SetRange({Seconds(5), Seconds(15), true});
    const std::string before = Describe(deleted);
    mProject.Execute(deleted->GetClipTrack()->CreateRemoveItemAction(deleted));
    Link(mTape, MakeFilm(960, 300));
    mProject.Undo();
    EXPECT_EQ(Describe(deleted), before);
    EXPECT_EQ(clip->GetRange().mStart, Seconds(45));
    EXPECT_EQ(clip->GetContentDuration(), Seconds(300));
}

TEST_F(MovedPicturesTest, AnEffectThatAnotherProjectHasFollowsNoPicturesOfThisOne)
{
    const IComponentChainRef chain = Add(mTape, Play::kForwards)->GetComponentChain();
    const IComponentRef blur = chain->GetComponents().back();
    const std::vector<double> keyframes = GetKeyframeSeconds(blur->GetParam(0));
    mProject.Execute(IComponentChainEditorRef(chain)->CreateRemoveComponentAction(blur));
    const auto otherRoot = MakeObject<TestRoot>();
    const IComponentChainEditorRef other(CreateVideoComponentChain());
    otherRoot->AddChild(other);
    // The blur now belongs to a second project, so the undo cannot put it back and throws. Its
    // keyframes must stay at 26 and 28 rather than move on by 40.
    otherRoot->Execute(other->CreateAppendComponentAction(blur));
    Link(mTape, MakeFilm(960, 300));
    EXPECT_ANY_THROW(mProject.Undo());
    mReports.Take();
    EXPECT_EQ(GetKeyframeSeconds(blur->GetParam(0)), keyframes);
}

TEST_F(MovedPicturesTest, AClipGoesAnHourIntoAStillAndComesBackToItsPicturesInAFilm)
{
    const ClipTrackItemRef item = Add(mTape, Play::kForwards);
    Link(mTape, MakeStill());
    // An hour is 3600 s, hence 25 becomes 3625. The next link takes the hour off again, to 25 s in
    // a film that begins at 0.
    EXPECT_EQ(Describe(item), " 3625 3629 3633, goal 3627, blur 3626 3628");
    Link(mTape, MakeFilm(0, 100));
    EXPECT_EQ(Describe(item), " 25 29 33, goal 27, blur 26 28");
}

TEST_F(MovedPicturesTest, PicturesComeBackAfterALinkToAFileWithoutAny)
{
    const ClipRef clip(Add(mTape, Play::kForwards)->GetClip());
    // A file with sound alone takes the video away for a while. The clip must have the master
    // clip's video content again when a film returns.
    Link(mTape, MakeFile(0, {ZB::kAudioChannelType_Mono}));
    Link(mTape, MakeFilm(1000, 50));
    EXPECT_EQ(clip->GetContent(), mTape->GetContent(kMediaType_Video, 0));
}

}
}
