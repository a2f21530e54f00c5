/*
 * Checks the store of audio channel presets from outside: through its functions, and through the
 * files that it leaves in a temporary documents folder. The fixture registers that folder and
 * starts the store, and its destructor ends it. Between the two, a test saves, replaces and
 * deletes presets, or puts files of its own into the folder, and calls Restart to see what a new
 * process would find there. What is listed and what lies on disk are compared separately, since
 * either could be wrong alone.
 */
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Core/Results.h>
#include <Core/TestRoot.h>
#include <UlvoFoundation/TestFolder.h>
#include <UlvoFoundation/TestLimits.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <regex>
#include <set>

using namespace CV;

namespace {

using Names = std::set<std::string>;
using Groups = IMasterClip::ClipChannelGroups;

// The stereo group has a second channel without a source, written as -1. In 32 unsigned bits that
// is 4294967295, which is the number the tests look for in the file.
const Groups kDialogue{{{{0, 1}}, ZB::kAudioChannelType_Mono}, {{{1, 0}, {-1, -1}}, ZB::kAudioChannelType_Stereo}};
const Groups kMusic{{{{0, 0}, {0, 1}}, ZB::kAudioChannelType_Stereo}};

class AudioChannelsPresetTest : public testing::Test {
protected:
    AudioChannelsPresetTest()
    {
        // The folder has to be registered first, because starting the store reads the presets that
        // lie in it.
        Ulvo::DirectoryRegistry::RegisterDirectory("qelshared.documents", mDocuments.GetPath());
        InitializeAudioChannelsPresets();
    }
    // Runs before the members go, so the folder and the library are still there when the store
    // ends.
    ~AudioChannelsPresetTest() override { ShutdownAudioChannelsPresets(); }

    // Forgets the list and reads the files again. Preset objects that a test still holds from
    // before are then no longer the listed ones.
    static void Restart()
    {
        ShutdownAudioChannelsPresets();
        InitializeAudioChannelsPresets();
    }

    static Result Create(const UTF16String& inName, const Groups& inGroups = kDialogue)
    {
        return CreateNewAudioChannelsPreset(inName, inGroups, /*inReplace=*/false);
    }
    static Result Replace(const UTF16String& inName, const Groups& inGroups = kMusic)
    {
        return CreateNewAudioChannelsPreset(inName, inGroups, /*inReplace=*/true);
    }
    // Throws when the name isn't listed, so a test stops here instead of using an empty reference.
    static IAudioChannelsPresetRef Get(const UTF16String& inName) { return GetAudioChannelsPresets().at(inName); }

    // Also checks that a preset's own name agrees with the name it is listed under.
    static Names GetListed()
    {
        Names names;
        for (const auto& [name, preset] : GetAudioChannelsPresets()) {
            EXPECT_EQ(preset->GetName(), name);
            names.insert(Ulvo::MakeStdString(name));
        }
        return names;
    }

    // The iterator throws if the folder doesn't exist, so something must have been saved before
    // this is called.
    Names GetFiles() const
    {
        Names names;
        for (const auto& entry : std::filesystem::directory_iterator(mDocuments.GetNative() / kFolder))
            names.insert(entry.path().filename());
        return names;
    }

    const std::string kFolder = "1.0/Audio Channels Presets/";
    const InterfaceRef<TestRoot> mLibrary = MakeObject<TestRoot>(); // starts it
    const TestFolder mDocuments;
    TestReports mReports;
};

TEST_F(AudioChannelsPresetTest, APresetIsFoundByItsIDAfterARestartUntilItIsDeleted)
{
    ASSERT_EQ(Create(u"Voice"), kResult_Success);
    ASSERT_EQ(Create(u"Nothing", {}), kResult_Success);
    const IAudioChannelsPresetRef old = Get(u"Voice");
    EXPECT_NE(mDocuments.Read(kFolder + "Voice.acpreset").find("<mSourceChannelIndex>4294967295<"), std::string::npos);

    Restart();
    const IAudioChannelsPresetRef preset = FindPresetByID(old->GetID());
    ASSERT_TRUE(preset);
    EXPECT_EQ(preset->GetChannelGroups(), kDialogue);
    EXPECT_EQ(Get(u"Nothing")->GetChannelGroups(), Groups());
    EXPECT_FALSE(FindPresetByID(Guid()));

    // This object stems from before the restart. It has the same ID as the listed one, yet
    // deleting goes by the object, so both files stay.
    DeletePreset(old); // not the one that is listed
    EXPECT_EQ(GetFiles().size(), 2u);
    DeletePreset(preset);
    EXPECT_FALSE(FindPresetByID(preset->GetID()));
    EXPECT_EQ(GetFiles(), Names{"Nothing.acpreset"});
}

TEST_F(AudioChannelsPresetTest, APresetThatIsMadeBeforeTheStartIsListedOnce)
{
    // Takes back the start of the fixture, so the preset is saved while the store isn't running.
    // The start that follows finds its file, and must not list it a second time.
    ShutdownAudioChannelsPresets();
    EXPECT_EQ(Create(u"Dialogue"), kResult_Success);
    InitializeAudioChannelsPresets();
    EXPECT_EQ(GetListed(), Names{"Dialogue"});
}

TEST_F(AudioChannelsPresetTest, OnlyTheFirstStartReadsAndTheLastEndForgets)
{
    Create(u"Voice");
    mDocuments.Write(kFolder + "Copy.acpreset", mDocuments.Read(kFolder + "Voice.acpreset"));
    // The second start beside the fixture's. It doesn't read, so the file that was copied in just
    // now stays unknown, and the first of the two ends below leaves the list as it is. The
    // destructor ends the store once more than it was started.
    InitializeAudioChannelsPresets();
    ShutdownAudioChannelsPresets();
    EXPECT_EQ(GetListed(), Names{"Voice"});
    ShutdownAudioChannelsPresets();
    EXPECT_EQ(GetListed(), Names());
}

TEST_F(AudioChannelsPresetTest, NamesakesAreNumberedAndDamagedFilesSkipped)
{
    Create(u"Voice");
    const std::string text = mDocuments.Read(kFolder + "Voice.acpreset");
    const auto write = [&](const std::string& inFile, const char* inPattern, const char* inReplacement) {
        const std::string changed = std::regex_replace(text, std::regex(inPattern), inReplacement);
        // A pattern that no longer fits the file format would leave the text as it was, and the
        // test would then check an undamaged copy.
        EXPECT_NE(changed, text) << inPattern;
        mDocuments.Write(kFolder + inFile, changed);
    };
    write("A.acpreset", "4294967295", "2147483647");
    write("B.acpreset", "<ChannelType>1<", "<ChannelType>0<");
    write("No groups.acpreset", "<AudioClipChannelGroups .*", "");
    // In a replacement, $01 is the first group and 99 is plain text; $199 would name another
    // group. A reference to object 5 becomes one to 995, which isn't in the file.
    write("No group.acpreset", "(<ClipChannelVectorItem [^>]*ObjectRef=\")", "$0199");
    write("No channel.acpreset", "(<ClipChannelItem [^>]*ObjectRef=\")", "$0199");
    mDocuments.Write(kFolder + "Cut.acpreset", text.substr(0, text.size() / 2));
    mDocuments.Write(kFolder + "Voice.txt", text);

    Restart();
    // Eight files lie in the folder now. Three are listed, all under the one name that is written
    // in them, so two get a number.
    EXPECT_EQ(GetListed(), (Names{"Voice", "Voice (1)", "Voice (2)"}));
    EXPECT_EQ(Get(u"Voice")->GetChannelGroups(), kDialogue);
    EXPECT_NE(Get(u"Voice (1)")->GetChannelGroups(), kDialogue);
    // The copies have the ID of the original in them, too. Looking for it answers the preset that
    // kept the plain name.
    EXPECT_TRUE(FindPresetByID(Get(u"Voice (2)")->GetID()) == Get(u"Voice"));
}

TEST_F(AudioChannelsPresetTest, ReplacingKeepsThePresetAndGivesItAnotherID)
{
    Create(u"Voice");
    const IAudioChannelsPresetRef preset = Get(u"Voice");
    const Guid oldID = preset->GetID();
    EXPECT_EQ(Create(u"Voice", kMusic), kResult_AlreadyExists);
    EXPECT_EQ(preset->GetChannelGroups(), kDialogue);
    EXPECT_EQ(Replace(u"Voice"), kResult_Success);
    EXPECT_EQ(preset->GetChannelGroups(), kMusic);
    // The content is another one now, so the old ID must not lead to it.
    EXPECT_FALSE(FindPresetByID(oldID));

    // This file is no preset and isn't listed, yet it occupies the name: creating refuses to write
    // over it, and replacing may.
    mDocuments.Write(kFolder + "Notes.acpreset", "not a preset");
    EXPECT_EQ(Create(u"Notes"), kResult_AlreadyExists);
    EXPECT_EQ(Replace(u"Notes"), kResult_Success);
    Restart();
    EXPECT_EQ(GetListed(), (Names{"Notes", "Voice"}));
    EXPECT_EQ(Get(u"Voice")->GetID(), preset->GetID());
}

TEST_F(AudioChannelsPresetTest, EveryNameGetsAFileOfItsOwnInsideTheFolder)
{
    // Leaving out what a file name can't have would turn several of these into AB or Out. Eight
    // files for eight names show that none has overwritten another.
    const Names names{"A/B", "A:B", "AB", "../../Out", "..\\Out", "/", "?", ".."};
    for (const std::string& name : names) EXPECT_EQ(Replace(Ulvo::MakeString(name)), kResult_Success) << name;
    EXPECT_EQ(GetFiles().size(), names.size());
    EXPECT_TRUE(GetFiles().contains("AB.acpreset"));

    ShutdownAudioChannelsPresets(); // as for a process that started before these were saved
    // The store knows none of the saved names at this moment. The new preset has to avoid their
    // files by looking at the disk, and deleting it must not take one of them along.
    EXPECT_EQ(Replace(u"A*B"), kResult_Success);
    DeletePreset(Get(u"A*B"));
    InitializeAudioChannelsPresets();
    EXPECT_EQ(GetListed(), names);
}

TEST_F(AudioChannelsPresetTest, WhatCannotBeSavedChangesNothing)
{
    // The folder for presets lies in 1.0, and can't be created while a file has that name.
    mDocuments.Write("1.0", "a file where the folder should be");
    EXPECT_EQ(Create(u"Voice"), kResult_AccessDenied);
    std::filesystem::remove(mDocuments.GetNative() / "1.0");
    ASSERT_EQ(Create(u"Voice"), kResult_Success);
    const Guid id = Get(u"Voice")->GetID();
    {
        // Ten bytes don't suffice for a preset. The failed attempts must leave no cut file behind,
        // and the replacement must not have touched the old file, which the restart below proves.
        const FullDisk disk(10);
        EXPECT_FALSE(ResultSucceeded(Create(u"Music")));
        EXPECT_FALSE(ResultSucceeded(Replace(u"Voice")));
    }
    EXPECT_EQ(GetListed(), Names{"Voice"});
    EXPECT_EQ(GetFiles(), Names{"Voice.acpreset"});
    EXPECT_EQ(Get(u"Voice")->GetChannelGroups(), kDialogue);
    Restart();
    EXPECT_EQ(Get(u"Voice")->GetID(), id);
}

}
