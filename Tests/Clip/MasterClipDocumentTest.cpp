/*
 * Saves master clips and child clips as document text, loads the text back through a general and a
 * fast loader, and compares what returns. Several tests edit the saved text with ReplaceFirst
 * before loading it, to imitate older versions or damaged documents. The edits search for literal
 * tags, class IDs, version numbers and object numbers, so a change to the saved format or to a
 * current version needs matching changes here. Where child clips are involved, the results are
 * mostly checked after the pass that follows a load, because that pass settles IDs, contents and
 * the links between clips.
 */
#include "TestMasterClips.h"
#include <CV/Project/Settings.h>
#include <Serialization/TestText.h>
#include <UlvoFoundation/ClassFactory.h>
#include <functional>
#include <regex>
#include <set>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;

// Each pair in Changes holds the text to find and the text to put in its place. A pair listed
// twice is meant for two occurrences: once the first is changed, the search finds the next.
class MasterClipDocumentTest : public MasterClipTest {
protected:
    using Changes = std::vector<std::pair<std::string, std::string>>;
    // The document of a child clip with its master clip, loaded on both roads and through the pass after a load.
    void Load(const std::string& inText, const std::function<void(const ChildClipRef&, const MasterClipRef&)>& inCheck)
    {
        for (const bool isFast : {false, true}) {
            const ChildClipRef childClip = isFast ? LoadFast<ChildClip>(inText) : LoadGenerally<ChildClip>(inText);
            // ASSERT_TRUE leaves just this function, so the calling test goes on after a failed
            // load. The streamed flag tells which loader failed: true is the fast one.
            ASSERT_TRUE(childClip) << isFast;
            // Has to come before the check, which expects the finished state. The master clip is
            // then reached through the child clip, so a broken link between them shows up as well.
            Complete(childClip);
            inCheck(childClip, MasterClipRef(childClip->GetMasterClip()));
        }
    }
};

TEST_F(MasterClipDocumentTest, KeepsEveryAttributeOnBothRoads)
{
    const MasterClipRef masterClip = ImportFilm({kStereo, kMono});
    const AudioClipRef placed = PlaceAudio(masterClip);
    masterClip->SetAdjustmentLayerInternal(true);
    masterClip->SetCaptureSettingsInternal(ICaptureSettingsRef(Ulvo::CreateClassInstanceRef(kCaptureSettingsClassID)));
    const Guid preset("11111111-2222-3333-4444-555555555555");
    // Two edge cases: a group whose first channel is unassigned while its second is assigned, and
    // a group that has a type but no channels. Neither may be dropped or filled in by a load.
    const ClipChannelGroups groups{{{{-1, -1}, {1, 0}}, kStereo}, {{}, kMono}};
    // One ID is set while the other is null, then the reverse, so a loader that mixed up the two
    // or lost one would fail in one of the rounds.
    for (const auto& [presetID, mappingID] : {std::pair(preset, Guid()), {Guid(), kDefaultChannelMapID_Mono}}) {
        SetGroups(masterClip, {groups, mappingID, presetID});
        const std::string text = Save(masterClip);
        for (const MasterClipRef& loaded : {LoadGenerally<MasterClip>(text), LoadFast<MasterClip>(text)}) {
            ASSERT_TRUE(loaded);
            EXPECT_TRUE(loaded->IsAdjustmentLayer() && loaded->GetCaptureSettings());
            EXPECT_TRUE(loaded->GetChannelGrouping().mGroups == groups);
            EXPECT_TRUE(loaded->GetDefaultMappingID() == mappingID &&
                        loaded->GetChannelGrouping().mAudioPresetID == presetID);
            // The master clip was saved alone, so nothing has registered the placed clip with the
            // loaded one. Without this the list of child clip IDs would differ in the comparison
            // below.
            loaded->RegisterChildClip(placed); // as its child clip would
            // Comparing the whole text also covers attributes that have no check of their own
            // above.
            EXPECT_EQ(Save(loaded), text);
        }
    }
    masterClip->SetLoggingInfoInternal({}); // cleared stays cleared
    EXPECT_FALSE(LoadGenerally<MasterClip>(Save(masterClip))->GetLoggingInfo() ||
                 LoadFast<MasterClip>(Save(masterClip))->GetLoggingInfo());
}

// They take what is in a section that they don't know for the master clip's own.
TEST_F(MasterClipDocumentTest, OtherReadersFindTheMasterClipsOwnValuesAfterALink)
{
    const ChannelTypes streams{kMono, kMono, kMono};
    const MasterClipRef masterClip = ImportFilm(streams);
    const ClipChannelGrouping grouping{{{{{1, 0}}, kMono}}, kDefaultChannelMapID_Mono, kDefaultChannelMapID_Stereo};
    SetGroups(masterClip, grouping);
    // The update from a second file is there to give the document its sections about film files
    // and former channel groups, which the key check below requires.
    masterClip->UpdateClipsFromMedia({Open(MakeFile(50, streams, 50))[0]}, qelmediatypes::kTimeDisplay_25Timecode,
                                     kRate, qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/false);
    SetGroups(masterClip, grouping);
    const std::string text = Save(masterClip), start = "<MasterClip ";
    std::set<std::string> ownKeys, keysInSections;
    int depth = 0;
    // The first group is the slash of an end tag, the second the name, the third the slash of an
    // empty element. The lazy middle part leaves that last slash to the third group.
    const std::regex tag("<(/?)(\\w+)[^>]*?(/?)>");
    // Starts at the master clip's own element, which has an ObjectUID, and not at an element of
    // the same name that merely refers to it.
    for (std::sregex_iterator found(text.begin() + text.find(start + "ObjectUID"), text.end(), tag), end; found != end;
         ++found) {
        const bool isEnd = (*found)[1].length() > 0, isEmpty = (*found)[3].length() > 0;
        // Depth returns to 0 when the master clip's element closes; stopping there keeps the keys
        // of later objects out of both sets.
        if (isEnd && --depth == 0) break;
        if (isEnd) continue;
        // The master clip's own tag is met at depth 0 and not recorded. A tag directly inside it
        // is met at depth 1 and is an own key; one inside a section is met at depth 2 or more.
        // Empty elements are recorded but open no level.
        if (depth > 0) (depth == 1 ? ownKeys : keysInSections).insert((*found)[2]);
        if (!isEmpty) ++depth;
    }
    // Guards the loop below, which would pass without checking anything if the scan had found no
    // keys.
    for (const char* const key : {"Name", "AudioPreset", "KnownAudioStreamCount", "FilmFiles", "FormerChannelGroups"})
        EXPECT_TRUE(ownKeys.contains(key)) << key;
    for (const std::string& key : ownKeys) EXPECT_FALSE(keysInSections.contains(key)) << key;
}

TEST_F(MasterClipDocumentTest, ChildClipsAreFoundWhateverTheListSays)
{
    const MasterClipRef masterClip = ImportFilm();
    const auto childClip = ChildClip::Create(masterClip->CreateVideoChildClip(0)->GetClip(), u"Use", masterClip);
    IClipPrivateRef(childClip->GetClip())->SetInUse(true);
    const std::string id = "<ID>" + Ulvo::MakeStdString(childClip->GetClip()->GetID().AsString()) + "</ID>";
    const Guid masterID = masterClip->GetClip(kMediaType_Video, 0)->GetID();
    const std::string text = Save(childClip);
    // The second document has a different ID where the child clip's ID first stands, so the IDs in
    // it no longer agree. Both must give the same result.
    for (const std::string& document :
         {text, ReplaceFirst(text, {{id, "<ID>11111111-2222-3333-4444-555555555555</ID>"}})}) {
        Load(document, [&](const ChildClipRef& inChildClip, const MasterClipRef& inMasterClip) {
            EXPECT_TRUE(inChildClip->GetName() == u"Use" && inChildClip->GetClip()->IsInUse());
            // Comparing with a list of exactly one clip also rules out duplicates and leftover
            // entries.
            EXPECT_EQ(inMasterClip->GetChildClips(true), std::vector<IClipRef>{inChildClip->GetClip()});
            EXPECT_EQ(inChildClip->GetClip()->GetContent(), inMasterClip->GetContent(kMediaType_Video, 0));
            EXPECT_EQ(inMasterClip->GetClip(kMediaType_Video, 0)->GetID(), masterID);
        });
    }
    const ChildClipRef imported = LoadGenerally<ChildClip>(text); // into a project that may have these clips already
    // With this load type the IDs of both the child clip and the master clip's clip must be new,
    // whereas the loads above keep the master clip's ID.
    Complete(imported, kProjectLoadType_NewTrackIDs);
    EXPECT_NE(imported->GetClip()->GetID(), childClip->GetClip()->GetID());
    EXPECT_NE(imported->GetMasterClip()->GetClip(kMediaType_Video, 0)->GetID(), masterID);
}

TEST_F(MasterClipDocumentTest, ReadsDocumentsOfOlderVersions)
{
    const MasterClipRef masterClip = ImportFilm();
    const auto childClip = ChildClip::Create(PlaceAudio(masterClip), u"Use", masterClip);
    // Cuts out the whole channel groups section, up to the child clip IDs that follow it. This
    // relies on the order and the two-tab indentation of the saved text.
    const std::string text = Save(childClip),
                      groups = text.substr(text.find("\t\t<AudioClipChannelGroups"),
                                           text.find("\t\t<ChildClipIDs") - text.find("\t\t<AudioClipChannelGroups"));
    // The class ID in front of the version ties a replacement to one class, as other objects have
    // version attributes too.
    const std::string masterClipVersion = "ClassID=\"fb11c33a-b0a9-4465-aa94-b6d5db2628cf\" Version=\"",
                      subClipVersion = "ClassID=\"e0c58dc9-dbdd-4166-aef7-5db7e3f22e84\" Version=\"";
    const auto makeOld = [&](const std::string& inVersion, const std::string& inChildClips) {
        return ReplaceFirst(text, {{masterClipVersion + "7", masterClipVersion + inVersion}, {groups, inChildClips}});
    };
    // Object 2 is a number given out by saving, so a different saving order would make these
    // handwritten references point elsewhere.
    const std::string childClips = "<ChildClips Version=\"1\"><ChildClip Index=\"0\" ObjectRef=\"2\"/></ChildClips>";
    const auto getMedia = [](const IClipRef& inClip) { return IMediaContentRef(inClip->GetContent())->GetMedia(); };

    Load(ReplaceFirst(text, {{masterClipVersion + "7", masterClipVersion + "6"},
                             {"<IsAdjustmentLayer>false", "<IsAdjustmentLayer>true"}}),
         [&](const ChildClipRef&, const MasterClipRef& inMasterClip) {
             EXPECT_TRUE(inMasterClip->IsAdjustmentLayer());
         });
    // The groups are gone from this document and have to be rebuilt from the clips. In "00 01"
    // each pair is a clip index and a channel index: clip 0 with channel 0, then clip 0 with
    // channel 1.
    Load(makeOld("3", childClips), [&](const ChildClipRef& inChildClip, const MasterClipRef& inMasterClip) {
        EXPECT_EQ(GetGroups(inMasterClip), "1(00 01)");
        EXPECT_EQ(GetChannels(inMasterClip, AudioClipRef(inChildClip->GetClip())), "00 01");
    });

    // A stereo clip that plays one channel twice counts as mono; its group still has two
    const std::string secondChannel = "<ChannelIndex>1</ChannelIndex>";
    const std::string monoAsStereo =
        ReplaceFirst(makeOld("3", childClips), {{secondChannel, "<ChannelIndex>0</ChannelIndex>"},
                                                {secondChannel, "<ChannelIndex>0</ChannelIndex>"}});
    Load(monoAsStereo, [&](const ChildClipRef&, const MasterClipRef& inMasterClip) {
        EXPECT_EQ(GetGroups(inMasterClip), "1(00 00)");
    });

    // Master clips of one file shared its media, and child clips had contents of their own
    const std::string list =
        "<SharedClipVector ObjectID=\"90\" ClassID=\"" + Ulvo::MakeStdString(kSharedClipVectorClassID.AsString()) +
        "\" Version=\"1\"><Clips Version=\"1\"><Clip Index=\"0\" ObjectRef=\"2\"/></Clips></SharedClipVector>\n\t";
    // In version 1 the master clip refers to a separate list object, numbered 90 here, which is
    // inserted ahead of the child clip's object.
    const std::string oldest =
        ReplaceFirst(makeOld("1", "<SubClips ObjectRef=\"90\"/>"),
                     {{subClipVersion + "3", subClipVersion + "1"}, {"<SubClip ", list + "<SubClip "}});
    const auto withOldRatio = [](const std::string& inText) {
        // "[^]*?" also crosses line breaks, up to the nearest ratio after the stream's version.
        // "$02" is the two-digit form of the second group, so the 9 after it is plain text and the
        // ratio becomes "9,10".
        return std::regex_replace(inText, std::regex("(<VideoStream [^>]*Version=)\"\\d+\"([^]*?<OverriddenPAR>)[^<]*"),
                                  "$1\"11\"$029,10");
    };
    for (const std::string& document :
         {oldest, ReplaceFirst(makeOld("2", childClips), {{subClipVersion + "3", subClipVersion + "2"}})}) {
        const ChildClipRef loaded = LoadGenerally<ChildClip>(withOldRatio(document));
        ASSERT_TRUE(loaded);
        const MasterClipRef loadedMasterClip(loaded->GetMasterClip());
        // Taken before the pass, to show below that the pass replaces the media.
        const IMediaRef sharedMedia = getMedia(loaded->GetClip());
        ProjectLoadPostProcessContext context({}, {});
        loaded->PostProcessLoad(MakeObject<CorrectingLoadSupport>(), context);
        EXPECT_NE(getMedia(loaded->GetClip()), sharedMedia);
        EXPECT_EQ(IVideoStreamRef(getMedia(loaded->GetClip())->GetStream(kMediaType_Video))->GetOverriddenPAR(),
                  qelmediatypes::kPixelAspectRatio_DVNTSC);
        // Both clips of the master clip must end up with the same new media as the child clip, not
        // with a separate replacement each.
        for (const UInt32 index : {0u, 1u})
            EXPECT_EQ(getMedia(loadedMasterClip->GetClip(kMediaType_Any, index)), getMedia(loaded->GetClip()));
        EXPECT_EQ(GetGroups(loadedMasterClip), "1(00 01)");
    }
}

TEST_F(MasterClipDocumentTest, EveryVersionOfSoundComesBackOnBothRoads)
{
    const MasterClipRef masterClip = ImportFilm();
    // With a content of its own.
    const std::string text = Save(ChildClip::Create(PlaceAudio(masterClip)->CreateCopy(), u"Use", masterClip));
    const std::string master = "b6d5db2628cf\" Version=\"", child = "5db7e3f22e84\" Version=\"",
                      audio = "fe566dc70cd9\" Version=\"";
    const std::string groups = "<AudioClipChannelGroups", item = " Index=\"0\" ObjectRef=\"2\"/>";
    const std::string list = "<SharedClipVector ObjectID=\"90\" ClassID=\"" +
                             Ulvo::MakeStdString(kSharedClipVectorClassID.AsString()) +
                             "\" Version=\"1\"><Clips Version=\"1\"><Clip" + item + "</Clips></SharedClipVector>";
    for (int number = 1; number <= 7; ++number) {
        SCOPED_TRACE(number);
        const std::string version = std::to_string(number);
        // The audio pair stands twice because the master clip's sound and the child clip's copy
        // each have a content with its own version.
        Changes changes{
            {master + "7", master + version}, {audio + "8", audio + version}, {audio + "8", audio + version}};
        // The child clip's current version is 3, so just the two oldest rounds lower it.
        if (number < 3) changes.emplace_back(child + "3", child + version);
        if (number == 1)
            changes.insert(changes.end(),
                           {{groups, "<SubClips ObjectRef=\"90\"/>" + groups}, {"<SubClip ", list + "<SubClip "}});
        else if (number < 5)
            changes.emplace_back(groups, "<ChildClips Version=\"1\"><ChildClip" + item + "</ChildClips>" + groups);
        Load(ReplaceFirst(text, changes), [&](const ChildClipRef& inChildClip, const MasterClipRef& inMasterClip) {
            EXPECT_EQ(GetGroups(inMasterClip), "1(00 01)");
            EXPECT_EQ(GetChannels(inMasterClip, AudioClipRef(inMasterClip->GetClip(kMediaType_Audio, 0))), "00 01");
            // The oldest take the master clip's.
            EXPECT_EQ(GetChannels(inMasterClip, AudioClipRef(inChildClip->GetClip())), number < 3 ? "00 01" : "?? ??");
        });
    }
}

TEST_F(MasterClipDocumentTest, RefusesWhatCannotBeRead)
{
    const MasterClipRef masterClip = ImportFilm();
    const std::string text = Save(masterClip);
    // Returns the first source tag after the given clip tag, without its closing bracket, so that
    // one clip's source can be put in place of another's.
    const auto getSource = [&](const char* inClip) {
        const std::size_t place = text.find("<Source ", text.find(inClip));
        return text.substr(place, text.find('>', place) - place);
    };
    // Each entry breaks one thing: the kind of source, a version number, a required section or a
    // reference. Putting 99 before an object number turns 5 into 995, for example, which no object
    // has.
    const Changes damages[] = {
        {{getSource("<AudioClip "), getSource("<VideoClip ")}}, // pictures to listen to
        {{"b6d5db2628cf\" Version=\"7", "b6d5db2628cf\" Version=\"0"}},
        {{"fe566dc70cd9\" Version=\"8", "fe566dc70cd9\" Version=\"0"}},
        {{"<AudioClipChannelGroups ", "<Other "}},
        {{"<ClipChannelVectorItem Index=\"0\" ObjectRef=\"", "<ClipChannelVectorItem Index=\"0\" ObjectRef=\"99"}},
        {{"<ClipChannelItem Index=\"0\" ObjectRef=\"", "<ClipChannelItem Index=\"0\" ObjectRef=\"99"}},
    };
    for (const Changes& damage : damages) {
        TestReports reports;
        const std::string document = ReplaceFirst(text, damage);
        // Both loaders must return null and not a partly filled master clip. The replacement text
        // in the message identifies the damage.
        EXPECT_FALSE(LoadGenerally<MasterClip>(document)) << damage[0].second;
        EXPECT_FALSE(LoadFast<MasterClip>(document)) << damage[0].second;
    }
    // The largest signed and unsigned 32-bit values mean an unassigned channel and must not be
    // refused as out of range. Only the first channel is altered, so it reads "--" while the
    // second stays "01".
    const std::string unset = ReplaceFirst(text, {{"<SourceClipIndex>0<", "<SourceClipIndex>2147483647<"},
                                                  {"<mSourceChannelIndex>0<", "<mSourceChannelIndex>4294967295<"}});
    EXPECT_EQ(GetGroups(LoadGenerally<MasterClip>(unset)), "1(-- 01)");
    EXPECT_EQ(GetGroups(LoadFast<MasterClip>(unset)), "1(-- 01)");
}

}
