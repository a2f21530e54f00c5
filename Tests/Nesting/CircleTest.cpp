/*
 * Makes sure that no sequence comes to play itself, directly or through others. Edits that would
 * close a circle must be refused without a trace, which ExpectRefused checks. Documents that
 * already contain one are made by saving the project and exchanging object references in the text.
 * They must open, play, save and be freed like others, which weak references show after the
 * project is released.
 */
#include "TestNesting.h"
#include <CV/Clip/IAudioClip.h>
#include <CV/Sequence/SequenceFactory.h>

using namespace CV;

namespace {

// The outer sequence plays the inner one, and the top one, number 3, plays the outer one.
class CircleTest : public NestingTestBase {
protected:
    CircleTest()
    {
        File(mTopMasterClip);
        mExecutor->Execute(mTop.Overwrite(Nest(mOuterMasterClip), 0.0));
    }
    // The check has to fail before anything is changed, so the saved document and the number of
    // undoable actions must be the same afterwards.
    void ExpectRefused(const std::string& inEdit, const std::function<void()>& inRun)
    {
        SCOPED_TRACE(inEdit);
        const std::string before = Save(mProject);
        const UInt32 editCount = mExecutor->GetUndoableActionCount();
        ExpectContract("!WouldHoldItself(inPlace, inNewPart)", inRun);
        EXPECT_TRUE(Save(mProject) == before);
        EXPECT_EQ(mExecutor->GetUndoableActionCount(), editCount);
    }
    // Gives the start of a reference up to the end of the ID, without the closing quote. It serves
    // both as the pattern to find and as the text to put in its place.
    static std::string GetReference(const UlvoUnknownRef& inObject, const std::string& inKey)
    {
        const Guid id = IUniqueSerializeableRef(inObject)->GetUniqueID();
        return "<" + inKey + " ObjectURef=\"" + Ulvo::MakeStdString(id.AsString());
    }
    // Has the references to one object name another one, and expects that the document can be used and freed.
    void ExpectOpensWithoutCircle(const std::string& inKey, const UlvoUnknownRef& inOld, const UlvoUnknownRef& inNew)
    {
        const std::string text = Save(mProject);
        const std::string circular =
            std::regex_replace(text, std::regex(GetReference(inOld, inKey)), GetReference(inNew, inKey));
        // If the old reference did not occur in the text, the document would have no circle and
        // the rest would prove nothing.
        ASSERT_TRUE(circular != text);
        for (const Road road : kRoads) {
            IProjectRef project = Open(circular, road);
            // Weak, so that they do not keep the sequences alive themselves. In a circle of strong
            // references both would outlive the project.
            const Ulvo::WeakReference outer(project->FindSequence(2)), top(project->FindSequence(3));
            for (const UInt32 id : {2, 3}) {
                EXPECT_FALSE(GetMix(project->FindSequence(id))->GetPreviewID().empty());
                // The document has three sequences, so each can play at most the two others.
                EXPECT_LE(Collect(project->FindSequence(id)).size(), 2u);
            }
            Save(project);
            project.Clear();
            Pump();
            EXPECT_FALSE(outer.Get());
            EXPECT_FALSE(top.Get());
        }
        mReports.Take();
    }

    // Cuts the list of track items out of each group of clip items and leaves the group itself.
    static std::string EmptyTracks(std::string inText)
    {
        for (std::size_t track = inText.find("<ClipItems "); track != inText.npos;
             track = inText.find("<ClipItems ", track + 1)) {
            const std::size_t list = inText.find("<TrackItems ", track), end = inText.find("</TrackItems>", track);
            // The list found may belong to a later group, so it is cut only if it starts before
            // the end of this one. A missing list gives npos and fails the test too. The 13 is the
            // length of the closing tag.
            if (list < inText.find("</ClipItems>", track)) inText.erase(list, end + 13 - list);
        }
        return inText;
    }

    // Has to be declared before the master clip, whose initializer uses it.
    TestTimeline mTop = Make("V0 A0:");
    const IMasterClipRef mTopMasterClip = MasterClipFactory::CreateMasterClip(mTop.GetSequence(), mHost);
};

TEST_F(CircleTest, NoEditPutsASequenceInsideItselfAtAnyDepth)
{
    const IClipTrackItemRef picture(mInner.GetClip("V0", 0.0)), sound(mInner.GetClip("A0", 0.0));
    const IAudioClipRef audioClip(sound->GetChildClip()->GetClip());
    // The three holders play the inner sequence directly, through one other and through two
    // others.
    for (const IMasterClipRef& holder : {mMasterClip, mOuterMasterClip, mTopMasterClip}) {
        const auto getContent = [&](const Guid& inMediaType) {
            return MasterClipUtils::GetContent(holder, inMediaType)->Clone(/*inNoPendingPropagation=*/false);
        };
        const IContentRef video = getContent(kMediaType_Video), audio = getContent(kMediaType_Audio);
        // The actions are all made before the first one runs. That works because making them is
        // allowed, only running them is refused, and a refused one leaves the model as it was.
        const std::pair<const char*, IActionRef> edits[] = {
            {"overwrite", mInner.Overwrite(Nest(holder), 1.0)},
            {"insert", mInner.Insert(Nest(holder), 1.0)},
            {"child clip", picture->CreateSetChildClipAction(holder->CreateVideoChildClip(0))},
            {"master clip", picture->GetChildClip()->CreateSetMasterClipAction(holder)},
            {"content", picture->GetChildClip()->GetClip()->CreateSetContentAction(video)},
            {"channel", audioClip->CreateAssignSecondaryContentAction(audio, 0, 0)},
            {"content of a channel", audioClip->CreateSetSecondaryAssignmentAction(0, audio)},
            {"content of the clips' master clip",
             picture->GetChildClip()->GetMasterClip()->GetClip(kMediaType_Video, 0)->CreateSetContentAction(video)},
        };
        for (const auto& edit : edits) ExpectRefused(edit.first, [&] { mExecutor->Execute(edit.second); });
        // This one is no action and reports the refusal through its result.
        EXPECT_FALSE(ResultSucceeded(picture->GetChildClip()->SwitchMasterClip(holder, {})));
    }
    ExpectRefused("track",
                  [&] { mExecutor->Execute(mInner->CreateAppendClipTrackAction(ITrackRef(mTop.GetTrack("V0")))); });
    ExpectRefused("new target", [&] {
        mMasterClip->UpdateClips({{mMasterClip->GetClip(kMediaType_Video, 0), mTop.GetSequence()}}, kTime_Zero,
                                 Time("2"), /*inKeepVideo=*/true, /*inKeepAudio=*/false);
    });
}

TEST_F(CircleTest, ASequenceTakesNoTrackGroupThatPlaysIt)
{
    const ISequenceRef format = mTop.GetSequence();
    const ISequenceRef mute =
        SequenceFactory::CreateSequence(u"Mute", format->GetVideoFrameRate(), format->GetVideoFrameRect(),
                                        format->GetVideoPixelAspectRatio(), format->GetFieldType());
    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(mute, {});
    File(masterClip);
    const IChildClipRef childClip = IClipTrackItemRef(mInner.GetClip("V0", 0.0))->GetChildClip();
    // Allowed, as the new sequence holds nothing yet. From here on the top sequence plays it
    // through the outer and the inner one.
    mExecutor->Execute(childClip->CreateSetMasterClipAction(masterClip));
    // Adds the sound tracks of the top sequence, so the circle would close although the way down
    // runs through a picture clip.
    const IActionRef edit =
        ISequenceEditorRef(mute)->CreateAddTrackGroupAction(format->GetTrackGroup(kMediaType_Audio));
    ExpectRefused("track group", [&] { mExecutor->Execute(edit); });
}

TEST_F(CircleTest, TheModelAsItIsWhenTheEditRunsDecides)
{
    const IActionRef edit = mInner.Overwrite(Nest(mTopMasterClip), 2.0);
    // Refused because top plays outer and outer plays inner. Once top is emptied, the very same
    // action succeeds, so the check is made when it runs and not when it is made.
    ExpectRefused("while nested", [&] { mExecutor->Execute(edit); });
    mExecutor->Execute(mTop.Remove(Pick(mTop, "V0 A0: 0-4")));
    mExecutor->Execute(edit);
    // Now inner plays top, which makes the opposite nesting the circular one.
    ExpectRefused("the other way round", [&] { mExecutor->Execute(mTop.Overwrite(Nest(mOuterMasterClip), 0.0)); });
}

TEST_F(CircleTest, ASequenceThatOnlyAnAudioChannelPlaysCountsAsNested)
{
    const TestTimeline other = Make("A0: 0-2");
    const IAudioClipRef clip(IClipTrackItemRef(other.GetClip("A0", 0.0))->GetChildClip()->GetClip());
    const IContentRef sound = CreateSequenceContent(kMediaType_Audio, {}, mInner.GetSequence());
    // The clip plays the inner sequence only through its secondary content, which the search for
    // circles has to follow as well.
    ExecuteActionWithoutUndoOrNotification(clip->CreateAssignSecondaryContentAction(sound, 0, 0));
    EXPECT_EQ(mInner.QueryAdd(Nest(other), 0.0, nullptr), kSequenceResult_CircularDependency);
    ExpectRefused("overwrite", [&] { mExecutor->Execute(mInner.Overwrite(Nest(other), 0.0)); });
}

TEST_F(CircleTest, ADocumentWhoseSequencePlaysItselfOpensWithoutTheCircle)
{
    // The outer sequence plays the inner one, so with the reference exchanged it plays itself.
    ExpectOpensWithoutCircle("Sequence", mInner.GetSequence(), mOuter.GetSequence());
}

TEST_F(CircleTest, ADocumentWhoseSequencesPlayEachOtherOpensWithoutTheCircle)
{
    // The outer sequence now plays the top one, which plays the outer one.
    ExpectOpensWithoutCircle("Sequence", mInner.GetSequence(), mTop.GetSequence());
}

TEST_F(CircleTest, ADocumentWhoseCircleRunsThroughAMasterClipOpensWithoutIt)
{
    const IMasterClipRef media = IClipTrackItemRef(mInner.GetClip("V0", 0.0))->GetChildClip()->GetMasterClip();
    // Here the reference to a master clip is exchanged. The inner sequence plays the top one,
    // which leads back through the outer one.
    ExpectOpensWithoutCircle("MasterClip", media, mTopMasterClip);
}

TEST_F(CircleTest, ACircleThatNoItemOfTheDocumentLeadsToIsFreedToo)
{
    // The sequences are out of reach. A clip that they share with the bin tells whether they have gone.
    const IMasterClipRef media = IClipTrackItemRef(mInner.GetClip("V0", 0.0))->GetChildClip()->GetMasterClip();
    File(media);
    mExecutor->Execute(mTop.Overwrite(Nest(media), 20.0));
    const std::string circular =
        std::regex_replace(Save(mProject), std::regex(GetReference(mInner.GetSequence(), "Sequence")),
                           GetReference(mTop.GetSequence(), "Sequence"));
    const std::regex sequenceItems("(<Item Index=.[0-2]. ObjectURef=.)[0-9a-f]{8}");
    // The $01 is group 1 written with two digits, and the eight zeros after it are plain text.
    // They overwrite the first eight digits of the IDs of the three sequence items.
    const std::string unreachable = std::regex_replace(circular, sequenceItems, "$0100000000");
    for (const std::string& document : {unreachable, EmptyTracks(unreachable)}) { // there, links alone hold the clips
        IProjectRef project = Open(document, Road::kFast);
        // Only the shared clip is left in the bin, so the sequences were indeed cut off.
        ASSERT_EQ(GetItems(project->GetRootProjectItem()).size(), 1u);
        const Ulvo::WeakReference shared(
            IClipProjectItemRef(GetItems(project->GetRootProjectItem())[0])->GetMasterClip());
        project.Clear();
        Pump();
        EXPECT_FALSE(shared.Get());
    }
    mReports.Take();
}

}
