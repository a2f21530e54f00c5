/*
 * Checks the tie between a child clip and its master clip: which master clip lists it, which
 * messages it passes on, and how it moves to another master clip. The tests import films with
 * chosen audio streams, place child clips under the project's root, run actions through the
 * history and compare the state after undo and redo. SwitchMasterClip stands outside that history,
 * so an undo after it takes back the action before the switch. The last test does the same for
 * master clips that play a sequence instead of a media file.
 */
#include "TestMasterClips.h"
#include "TestSequenceContent.h"
#include <TestCode/SequenceTestUtils.h>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;
using ChildClipTest = MasterClipTest;

TEST_F(ChildClipTest, StandsInTheListOfItsMasterClipAlone)
{
    const MasterClipRef first = ImportFilm(), second = ImportFilm();
    IChildClipRef childClip = first->CreateVideoChildClip(0);
    mProject.mRoot->AddChild(childClip);
    const IClipRef clip = childClip->GetClip();
    // Counts both lists at once, so a child clip left behind in the old list shows up as well as
    // one missing from the new list.
    const auto where = [&] {
        return std::pair(first->GetChildClips(false).size(), second->GetChildClips(false).size());
    };
    const IContentRef content = clip->GetContent();
    mProject.Execute(childClip->CreateSetMasterClipAction(second));
    EXPECT_EQ(where(), std::pair(std::size_t(0), std::size_t(1)));
    EXPECT_EQ(clip->GetContent(), content);
    mProject.Undo();
    EXPECT_EQ(where(), std::pair(std::size_t(1), std::size_t(0)));
    mProject.Redo();

    // The redo has put childClip under second again. The copy that shares the content joins that
    // list, which makes two; the other two copies have no master clip and are not counted.
    IChildClipRef copy = childClip->CreateCopySharingContent(), quietCopy = childClip->CreateCopyQuietly(),
                  exactCopy = childClip->CreateCopyKeepingID();
    EXPECT_EQ(where(), std::pair(std::size_t(0), std::size_t(2)));
    EXPECT_EQ(copy->GetClip()->GetContent(), content);
    EXPECT_TRUE(!quietCopy->GetMasterClip() && !exactCopy->GetMasterClip() && exactCopy->GetName() == u"Beach");
    EXPECT_NE(quietCopy->GetClip()->GetID(), clip->GetID());
    // This copy repeats the ID of its source, so an ID alone does not tell the two apart. The
    // quiet copy gets a new one.
    EXPECT_EQ(exactCopy->GetClip()->GetID(), clip->GetID());
    // Whatever may still hold a child clip lets go first: the copy, the history, the root and the
    // local reference. The count then falls from two to zero, which shows that the list does not
    // keep its child clips alive.
    copy.Clear();
    mProject.GetExecutor()->Clear();
    mProject.mRoot->RemoveChild(childClip);
    childClip.Clear();
    EXPECT_EQ(where(), std::pair(std::size_t(0), std::size_t(0)));
}

TEST_F(ChildClipTest, PassesOnWhatItsClipTells)
{
    const IChildClipRef childClip = ImportFilm()->CreateVideoChildClip(0);
    mProject.mRoot->AddChild(childClip);
    // A new speed counts as a change of the child clip, the in-use mark as a change of its
    // information. Exactly one message is expected, so news passed on twice fails too.
    EXPECT_EQ(CountAfter<ChildClipChangedMessage>(childClip->GetClip()->CreateSetPlaybackSpeedAction(2.0)), 1u);
    EXPECT_EQ(CountAfter<ChildClipInfoChangedMessage>(childClip->GetClip()->CreateSetInUseAction(true)), 1u);
    EXPECT_EQ(CountAfter<ChildClipChangedMessage>(childClip->CreateSetNameAction({})), 1u);
    // An empty name is kept as it is, with no fallback to the name of the master clip.
    EXPECT_TRUE(childClip->GetName().empty());
    mProject.Undo();
    EXPECT_EQ(childClip->GetName(), u"Beach");
}

TEST_F(ChildClipTest, SwitchesToAnotherMasterClipWhollyOrNotAtAll)
{
    const MasterClipRef first = ImportFilm({kMono, kMono}), second = ImportFilm({kMono, kStereo}),
                        short_ = ImportFilm({kStereo}), silent = ImportFilm({});
    const IContentRef content0 = first->GetContent(kMediaType_Audio, 0),
                      content1 = first->GetContent(kMediaType_Audio, 1);
    // Joins the two mono streams into one stereo group, so the placed clip plays two contents and
    // a switch has to find a counterpart for both.
    SetGroups(first, {{{{{0, 0}, {1, 0}}, kStereo}}, {}, {}});
    const AudioClipRef clip = PlaceAudio(first);
    const auto childClip = ChildClip::Create(clip, u"use", first); // another one on the same clip, to switch
    // Each pair of digits is one channel of the clip: first the index of the audio clip in the
    // master clip, then the channel in it. Here the left side plays stream 0 and the right side
    // stream 1, both from channel 0.
    EXPECT_EQ(GetChannels(first, clip), "00 10");
    const std::string before = Save(clip);
    // In order: no master clip, one without audio, one with a single audio content where two are
    // needed, a map that leaves out content1, and a map to index 7 where only 0 and 1 exist.
    const struct {
        IMasterClipRef mMasterClip;
        AudioContentIndexMap mMap;
    } refusals[] = {
        {{}, {}}, {silent, {}}, {short_, {}}, {second, {{content0, 0}}}, {second, {{content0, 0}, {content1, 7}}}};
    for (const auto& refusal : refusals) {
        TestReports reports;
        // A refusal is a negative result, and it must leave the clip as it was: the saved text is
        // compared to catch a switch that stopped halfway.
        EXPECT_LT(childClip->SwitchMasterClip(refusal.mMasterClip, refusal.mMap), 0);
        EXPECT_EQ(childClip->GetMasterClip(), first);
        EXPECT_EQ(Save(clip), before);
    }
    // With an empty map the contents are matched by index. The second stream is stereo here, but
    // the clip goes on using its channel 0.
    EXPECT_EQ(childClip->SwitchMasterClip(second, {}), 0);
    EXPECT_EQ(GetChannels(second, clip), "00 10");
    // The map leads from a content that plays now to an index in the new master clip. Crossing 0
    // and 1 turns 00 10 into 10 00.
    EXPECT_EQ(childClip->SwitchMasterClip(
                  first, {{second->GetContent(kMediaType_Audio, 0), 1}, {second->GetContent(kMediaType_Audio, 1), 0}}),
              0);
    EXPECT_EQ(GetChannels(first, clip), "10 00");

    // A video clip needs no audio counterpart, so the film that was refused above is accepted
    // here.
    const ChildClipRef picture(first->CreateVideoChildClip(0));
    EXPECT_EQ(picture->SwitchMasterClip(silent, {}), 0);
    EXPECT_EQ(picture->GetClip()->GetContent(), silent->GetContent(kMediaType_Video, 0));
    EXPECT_TRUE(silent->HasChildClip(picture->GetClip()));
}

TEST_F(ChildClipTest, AChannelOfAnotherFilmStaysInAnotherMasterClipOrKeepsTheClipFromMoving)
{
    const MasterClipRef film = ImportFilm(), copy = ImportFilm(), music = ImportFilm();
    const AudioClipRef clip = PlaceAudio(film);
    const auto childClip = ChildClip::Create(clip, u"use", film); // another one on the same clip, to switch
    mProject.Execute(clip->CreateAssignSecondaryContentAction(music->GetContent(kMediaType_Audio, 0), 1, 0));
    // Refused because of the time offset: the sound from music is no part of the switch, so moving
    // the clip in time would shift it against its own film.
    EXPECT_LT(childClip->SwitchMasterClip(copy, {}, Seconds(-10), {}), 0);
    EXPECT_EQ(GetChannels(film, clip), "?? 01");
    EXPECT_EQ(childClip->SwitchMasterClip(copy, {}), 0);
    EXPECT_EQ(GetChannels(copy, clip), "?? 01");
    EXPECT_EQ(GetChannels(music, clip), "01 ??");
}

TEST_F(ChildClipTest, ChannelsThatTheHistoryBringsBackPlayTheNewMasterClip)
{
    const MasterClipRef film = ImportFilm({kMono, kMono}), copy = ImportFilm({kMono, kMono});
    SetGroups(film, {{{{{0, 0}, {1, 0}}, kStereo}}, {}, {}});
    const AudioClipRef clip = PlaceAudio(film);
    const auto childClip = ChildClip::Create(clip, u"use", film); // another one on the same clip, to switch
    // The two actions turn 00 10 into 10 10 and then into 10 00. Both are recorded with contents
    // of film.
    mProject.Execute(clip->CreateAssignSecondaryContentAction(film->GetContent(kMediaType_Audio, 1), 0, 0));
    mProject.Execute(clip->CreateSetSecondaryAssignmentAction(1, film->GetContent(kMediaType_Audio, 0)));
    EXPECT_EQ(GetChannels(film, clip), "10 00");
    childClip->SwitchMasterClip(copy, {});
    // The undo steps name contents of film, yet the clip must get the matching ones of copy.
    // Otherwise a step back would bring back channels of a master clip that the clip has left.
    mProject.Undo();
    EXPECT_EQ(GetChannels(copy, clip), "10 10");
    mProject.Undo();
    EXPECT_EQ(GetChannels(copy, clip), "00 10");
    childClip->SwitchMasterClip(film, {});
    mProject.Redo();
    mProject.Redo();
    EXPECT_EQ(GetChannels(film, clip), "10 00");
}

TEST_F(ChildClipTest, UsesOfASequenceHaveContentsOfTheirOwn)
{
    const auto sequence = MakeObject<TestNamedSequence>(), otherSequence = MakeObject<TestNamedSequence>();
    const auto create = [&](const ISequenceRef& inSequence) {
        const MasterClipRef masterClip =
            MasterClip::Create(u"Scene", {MakeObject<TestSequenceContent>(inSequence, kMediaType_Audio)});
        mProject.mRoot->AddChild(masterClip);
        return masterClip;
    };
    const MasterClipRef masterClip = create(sequence), other = create(otherSequence);
    EXPECT_EQ(MasterClipUtils::GetSequence(masterClip), sequence);
    for (const UInt32 lost : {0, 1}) { // as in a damaged document
        const InterfaceRef<TestSequenceContent> contents[] = {
            MakeObject<TestSequenceContent>(sequence, kMediaType_Video),
            MakeObject<TestSequenceContent>(sequence, kMediaType_Audio)};
        const MasterClipRef damaged = MasterClip::Create(u"Scene", {contents[0], contents[1]});
        // One of the two contents loses its sequence, first the video and then the audio. The
        // sequence must still be found through the other.
        contents[lost]->ReleaseReferences();
        EXPECT_EQ(MasterClipUtils::GetSequence(damaged), sequence);
    }
    EXPECT_EQ(GetGroups(masterClip), "1(00 01)");
    // The name is shared with the sequence, and undo gives each its own former name back: Scene
    // for the master clip, none for the sequence.
    mProject.Execute(masterClip->CreateSetNameAction(u"Chase"));
    EXPECT_TRUE(masterClip->GetName() == u"Chase" && sequence->GetName() == u"Chase");
    mProject.Undo();
    EXPECT_TRUE(masterClip->GetName() == u"Scene" && sequence->GetName().empty());

    const ChildClipRef childClip(masterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000));
    const auto getSequence = [&] { return ISequenceContentRef(childClip->GetClip()->GetContent())->GetSequence(); };
    const IClipRef source = masterClip->GetClip(kMediaType_Audio, 0);
    // The child clip has a content object of its own for the same sequence, unlike clips of media,
    // which share the content of the master clip.
    EXPECT_NE(childClip->GetClip()->GetContent(), source->GetContent());
    const ISequenceRef newSequence =
        SequenceTestUtils::CreateSequence(kRate, qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
    // Replacing the sequence in the master clip must reach that separate content too, along with
    // the new length of 20 seconds.
    masterClip->UpdateClips({{source, UlvoUnknownRef(newSequence)}}, {}, Seconds(20), true, true);
    EXPECT_EQ(getSequence(), newSequence);
    EXPECT_EQ(childClip->GetClip()->GetContentDuration(), Seconds(20));
    EXPECT_EQ(childClip->SwitchMasterClip(other, {}), 0);
    EXPECT_EQ(getSequence(), otherSequence);
    EXPECT_NE(childClip->GetClip()->GetContent(), other->GetContent(kMediaType_Audio, 0));
    // A clone gets another sequence, while a range copy goes on using the same one.
    EXPECT_NE(MasterClipUtils::GetSequence(other->Clone()), otherSequence);
    EXPECT_EQ(MasterClipUtils::GetSequence(other->CreateRangeCopy(Seconds(1), Seconds(2), true, true)), otherSequence);

    other->UpdateClipsFromMedia(Open(MakeFile(100, {kMono})), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                qelmediatypes::kFrameRate_Audio48000, false);
    // Rendered: now it is a media.
    EXPECT_EQ(childClip->GetClip()->GetContent(), other->GetContent(kMediaType_Audio, 0));
}

}
