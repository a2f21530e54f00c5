/*
 * Tests the preferences as a store of values, as a file and as an interface with defaults and
 * limits. The fixture points the user's configuration folder into a test folder before the library
 * starts, and StartAnew imitates a new run of the application by dropping the central object,
 * restarting and naming the preferences file again. Values reach the store either through the
 * typed setters or directly through the central object's IPropertiesRef, which goes past the
 * setters' checks. The scratch folder tests derive paths from the current project, a preference or
 * a registered base directory.
 */
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Plinth/ApplicationInfo.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/TestFolder.h>
#include <UlvoMessaging/Station.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>

using namespace CV;

namespace {
class PreferencesTest : public testing::Test {
protected:
    PreferencesTest()
    {
        // Has to come before Initialize, so that a start that looks for the user's configuration
        // already finds the test's folder.
        setenv("XDG_CONFIG_HOME", (mFolder.GetNative() / "config").c_str(), 1);
        Initialize();
    }
    ~PreferencesTest() override
    {
        // Both references go before the stop, because a central object that somebody still holds
        // outlives Shutdown together with its values.
        mCorvel.Clear();
        mPreferences.Clear();
        Shutdown();
        unsetenv("XDG_CONFIG_HOME");
    }
    // A test must let go of its own references to the central object before it calls this.
    // Otherwise the old object stays, and values seem to come from the file that were only left in
    // memory.
    void StartAnew() // as the next run of the application
    {
        mPreferences.Clear();
        mCorvel.Clear();
        Shutdown();
        Initialize();
        mCorvel = GetCorvel();
        mPreferences = mCorvel->GetPreferences();
        mCorvel->SetAppPreferencesFilePath(mFolder.GetPath("prefs"));
    }

    TestFolder mFolder;
    ICorvelRef mCorvel;
    IPreferencesRef mPreferences;
};
}

TEST_F(PreferencesTest, FileHoldsWhatIsSetAndNothingElse)
{
    StartAnew();
    IPropertiesRef store(mCorvel);
    store->SetValue(kPrefsUndoMaxLevels, 64u, true);
    store->SetValue(kPrefsAudioScrubbing, true, true);
    // The characters &, < and > mean something in markup, so the name shows whether they survive
    // writing and reading.
    store->SetValue(kPrefsLabelName0, UTF16String(u"Violet & <Blue>"), true);
    // The last argument decides whether a value goes to the file. This one is set with false and
    // must be gone after the restart.
    store->SetValue(kPrefsLabelName1, UTF16String(u"for this run only"), false);
    EXPECT_TRUE(ResultSucceeded(mCorvel->WritePreferences()));
    // The second write must take this value out of the file that the first one made.
    store->ClearValue(kPrefsAudioScrubbing);
    EXPECT_TRUE(ResultSucceeded(mCorvel->WritePreferences()));
    // store refers to the central object too, and would carry its values over the restart.
    store.Clear();

    StartAnew();
    store = IPropertiesRef(mCorvel);
    // Reading merges the file into what is set: 64 from the file replaces this 1, while label 2,
    // which the file doesn't have, stays.
    store->SetValue(kPrefsUndoMaxLevels, 1u, true);
    store->SetValue(kPrefsLabelName2, UTF16String(u"stays"), true);
    EXPECT_TRUE(ResultSucceeded(mCorvel->ReadPreferences()));
    EXPECT_EQ(GetPreference(kPrefsUndoMaxLevels, 0u), 64u);
    EXPECT_EQ(GetPreference(kPrefsLabelName0, UTF16String()), u"Violet & <Blue>");
    EXPECT_EQ(GetPreference(kPrefsLabelName2, UTF16String()), u"stays");
    EXPECT_FALSE(store->PropertyExists(kPrefsAudioScrubbing));
    EXPECT_FALSE(store->PropertyExists(kPrefsLabelName1));
}

TEST_F(PreferencesTest, BadFilesChangeNothing)
{
    StartAnew();
    IPropertiesRef(mCorvel)->SetValue(kPrefsUndoMaxLevels, 7u, true);
    EXPECT_FALSE(ResultSucceeded(mCorvel->ReadPreferences())); // none is there
    EXPECT_TRUE(ResultSucceeded(mCorvel->WritePreferences()));
    const std::string good = mFolder.Read("prefs");
    // The reader takes version 30 and refuses both neighbours, 29 and 31. The text searched for is
    // 12 characters long, which is the length replaced below.
    const std::size_t version = good.find("Version=\"30\"");
    ASSERT_NE(version, std::string::npos);
    std::string older = good, newer = good;
    older.replace(version, 12, "Version=\"29\"");
    newer.replace(version, 12, "Version=\"31\"");
    // The last of these texts is still in the file after the loop, and the final check compares
    // with it.
    for (const std::string& text :
         {std::string(), good.substr(0, good.size() / 2), older, newer, std::string("no document at all")}) {
        mFolder.Write("prefs", text);
        EXPECT_FALSE(ResultSucceeded(mCorvel->ReadPreferences())) << text;
        EXPECT_EQ(GetPreference(kPrefsUndoMaxLevels, 0u), 7u);
    }

    // A place that can't be written: a result, and what is there stays.
    mCorvel->SetAppPreferencesFilePath(mFolder.GetPath("prefs/below a file"));
    EXPECT_FALSE(ResultSucceeded(mCorvel->WritePreferences()));
    EXPECT_EQ(mFolder.Read("prefs"), "no document at all");
}

TEST_F(PreferencesTest, NoFileIsWrittenWithoutAPath)
{
    // Writing without a path gives a result code, while reading without one breaks a contract and
    // throws.
    EXPECT_EQ(GetCorvel()->WritePreferences(), 0x200C0000);
    TestReports reports;
    EXPECT_THROW(GetCorvel()->ReadPreferences(), qelcore::config::Error);
    EXPECT_THROW(GetCorvel()->SetAppPreferencesFilePath({}), qelcore::config::Error);
}

TEST_F(PreferencesTest, ValuesOfTheInterface)
{
    StartAnew();
    TestReports reports;
    // Neither duration is set yet. The getters fall back to 30 and to 5 seconds, and the two calls
    // together leave two reports.
    EXPECT_EQ(mPreferences->GetDefaultVideoTransitionDuration(), 30u);
    EXPECT_EQ(mPreferences->GetDefaultAudioTransitionDuration(), TickTime(5.0));
    EXPECT_EQ(reports.Take().size(), 2u);
    // Unlike the durations, the match name has no default to fall back to.
    EXPECT_THROW(mPreferences->GetDefaultTransitionMatchName(true), qelcore::config::Error);
    EXPECT_THROW(mPreferences->SetDefaultTransitionMatchName(true, {}), qelcore::config::Error);
    EXPECT_THROW(mPreferences->SetDefaultVideoTransitionDuration(0), qelcore::config::Error);
    EXPECT_THROW(mPreferences->SetDefaultAudioTransitionDuration(kTime_Zero), qelcore::config::Error);

    // Zero was refused above; 1 is accepted but comes back raised to 2.
    mPreferences->SetDefaultVideoTransitionDuration(1);
    EXPECT_EQ(mPreferences->GetDefaultVideoTransitionDuration(), 2u);
    mPreferences->SetDefaultAudioTransitionDuration(TickTime(2.0));
    EXPECT_EQ(mPreferences->GetDefaultAudioTransitionDuration(), TickTime(2.0));
    // Goes past the setter, which refuses zero, as a value read from a file could. The getter must
    // still give a duration above zero.
    IPropertiesRef(mCorvel)->SetValue(kPrefsDefaultAudioTransitionDuration, SInt64(0), true);
    EXPECT_EQ(mPreferences->GetDefaultAudioTransitionDuration(), TickTime(0.001));
    // The flag chooses between two separate names, so the second call must leave the first name
    // alone.
    mPreferences->SetDefaultTransitionMatchName(true, u"Dissolve");
    mPreferences->SetDefaultTransitionMatchName(false, u"Fade");
    EXPECT_EQ(mPreferences->GetDefaultTransitionMatchName(true), u"Dissolve");
    EXPECT_EQ(mPreferences->GetDefaultTransitionMatchName(false), u"Fade");

    EXPECT_EQ(mPreferences->GetDefaultSourceChannelMapping(), 0u);
    mPreferences->SetDefaultSourceChannelMapping(3);
    EXPECT_EQ(mPreferences->GetDefaultSourceChannelMapping(), 3u);
    mPreferences->SetDefaultChannelMapID(kDefaultChannelMapID_Mono, 1);
    EXPECT_EQ(mPreferences->GetDefaultChannelMapID(1), kDefaultChannelMapID_Mono);
    // Only index 1 has been set. Any other index tried here, even one as high as 9, gives an empty
    // Guid and no error.
    EXPECT_EQ(mPreferences->GetDefaultChannelMapID(0), Guid());
    EXPECT_EQ(mPreferences->GetDefaultChannelMapID(9), Guid());

    EXPECT_EQ(mPreferences->GetAudioMixdownType(), 2u);
    mPreferences->SetAudioMixdownType(1);
    EXPECT_EQ(mPreferences->GetAudioMixdownType(), 1u);
}

TEST_F(PreferencesTest, ListenersHearOfChanges)
{
    struct Ear : Ulvo::Listener {
        void OnMessage(const Message& inMessage) override
        {
            // The comparison is evaluated before +=, so this adds 1 for a message of the expected
            // type and 0 for another.
            mHeard += MessageCast<PreferencesScratchDisksChangedMessage>(inMessage) != nullptr;
        }
        int mHeard = 0;
    } ear;
    Ulvo::StationUtils::AddListener(ImmutableString::CreateStatic("cv.preferences.changed"), ear);
    GetCorvel()->GetPreferences()->PostPreferencesMessage(PreferencesScratchDisksChangedMessage());
    // Lets the main thread deliver what is queued for it before the count is read.
    qelcore::threads::PumpMainThread();
    EXPECT_EQ(ear.mHeard, 1);
}

TEST_F(PreferencesTest, ScratchFolders)
{
    StartAnew();
    std::filesystem::create_directory(mFolder.GetNative() / "films");
    const UTF16String films = mFolder.GetPath("films/"), other = mFolder.GetPath("other");
    Ulvo::DirectoryRegistry::RegisterDirectory("userdocuments", mFolder.GetPath("documents/"));
    // Only films was created by the test. The other folders must exist once the call returns, so
    // asking for a path also makes the folder.
    const auto get = [&](UInt32 inType) {
        UTF16String path;
        EXPECT_TRUE(ResultSucceeded(mPreferences->GetScratchDiskFolderPath(inType, path)));
        EXPECT_TRUE(Ulvo::Directory::IsDirectory(path));
        return path;
    };
    // There is no such project file on the disk; its folder is enough.
    mPreferences->SetCurrentProjectPath(films + u"Film.vqproj");
    // Captured video goes straight into the project's folder. The other kinds get a folder named
    // after the project: Film.vqproj becomes Film.VQV for previews and Film.VQX for proxies, while
    // encoded files keep Film.vqproj.
    EXPECT_EQ(get(kScratchDiskFolder_CaptureVideo), films);
    EXPECT_EQ(get(kScratchDiskFolder_PreviewVideo), films + u"Halvorn Velquor Preview Files/Film.VQV/");
    EXPECT_EQ(get(kScratchDiskFolder_PreviewAudio), films + u"Halvorn Velquor Preview Files/Film.VQV/");
    EXPECT_EQ(get(kScratchDiskFolder_Proxy), films + u"Proxy Files/Film.VQX/");
    EXPECT_EQ(get(kScratchDiskFolder_DVDEncoding), films + u"Encoded Files/Film.vqproj/");
    Plinth::SetApplicationInfo({.type = Plinth::kApplicationType_CutsOffHeads});
    EXPECT_EQ(get(kScratchDiskFolder_TransferMedia), films + u"Transfer/Film.vqel/");
    // Put back at once, so that the checks below run without the special application type.
    Plinth::SetApplicationInfo({});

    // A project may be named by its folder, with or without the separator at its end.
    for (const UTF16String& path : {films, films.substr(0, films.size() - 1)}) {
        mPreferences->SetCurrentProjectPath(path);
        EXPECT_EQ(get(kScratchDiskFolder_CaptureAudio), films);
        // A folder gives no project file name to build on, so only the beginning of the path is
        // compared.
        EXPECT_TRUE(get(kScratchDiskFolder_Proxy).starts_with(films + u"Proxy Files/"));
    }

    const IPropertiesRef store(mCorvel);
    // Pairs of a preference and the folder it must lead to. A plain path gets a separator at its
    // end, the two constants lead to the registered documents folder and to the project's folder,
    // and an empty preference means the project's folder as well.
    for (const auto& [preference, folder] :
         {std::pair(other, other + u"/"), std::pair(kPrefsScratchDisksFolderMyDocuments, mFolder.GetPath("documents/")),
          std::pair(kPrefsScratchDisksFolderSameAsProject, films), std::pair(UTF16String(), films)}) {
        store->SetValue(kPrefsScratchDisksFirstVideoCaptureFolder, preference, true);
        EXPECT_EQ(get(kScratchDiskFolder_CaptureVideo), folder);
    }
}

TEST_F(PreferencesTest, ScratchFoldersThatCannotBe)
{
    StartAnew();
    TestReports reports;
    // The dashes are marks: they must still be there after all the failures below, which shows
    // that a failing call writes to neither argument.
    UTF16String folder = u"-", subFolder = u"-";
    // No project, no base.
    EXPECT_EQ(mPreferences->GetScratchDiskFolder(kScratchDiskFolder_Proxy, folder, subFolder),
              static_cast<Result>(0xA00C01C3));
    for (const UInt32 type : {0u, 6u, 9u})
        EXPECT_THROW(mPreferences->GetScratchDiskFolder(type, folder, subFolder), qelcore::config::Error);
    EXPECT_THROW(mPreferences->SetCurrentProjectPath({}), qelcore::config::Error);
    // The path must be absolute, and the folder of the project must exist.
    EXPECT_THROW(mPreferences->SetCurrentProjectPath(u"Film.vqproj"), qelcore::config::Error);
    EXPECT_THROW(mPreferences->SetCurrentProjectPath(mFolder.GetPath("nowhere/Film.vqproj")), qelcore::config::Error);

    mFolder.Write("file", "");
    mPreferences->SetCurrentProjectPath(mFolder.GetPath("Film.vqproj"));
    const IPropertiesRef store(mCorvel);
    // An ordinary file stands where the folder should be, and the next case needs a folder below
    // that file. Both give 0xA00C01C4, unlike the missing base above.
    store->SetValue(kPrefsScratchDisksFirstProxyFolder, mFolder.GetPath("file"), true);
    EXPECT_EQ(mPreferences->GetScratchDiskFolder(kScratchDiskFolder_Proxy, folder, subFolder),
              static_cast<Result>(0xA00C01C4));
    store->SetValue(kPrefsScratchDisksFirstProxyFolder, mFolder.GetPath("file/below"), true);
    EXPECT_EQ(mPreferences->GetScratchDiskFolder(kScratchDiskFolder_Proxy, folder, subFolder),
              static_cast<Result>(0xA00C01C4));
    // Linux lets nobody create a folder in /proc, not even root, so this fails whoever runs the
    // test. The code is the same as for a missing base.
    store->SetValue(kPrefsScratchDisksFirstProxyFolder, UTF16String(u"/proc/nobody writes here"), true);
    EXPECT_EQ(mPreferences->GetScratchDiskFolder(kScratchDiskFolder_Proxy, folder, subFolder),
              static_cast<Result>(0xA00C01C3));
    EXPECT_EQ(folder + subFolder, u"--");

    mPreferences->ClearCurrentProjectPath();
    store->ClearValue(kPrefsScratchDisksFirstProxyFolder);
    // Without a project and a preference, the registered base directory steps in, and Temporary
    // takes the place of the project's name.
    Ulvo::DirectoryRegistry::RegisterDirectory("velquor.base.intermediate.path", mFolder.GetPath("base/"));
    EXPECT_TRUE(ResultSucceeded(mPreferences->GetScratchDiskFolder(kScratchDiskFolder_Proxy, folder, subFolder)));
    EXPECT_EQ(subFolder, u"Proxy Files/Temporary.VQX/");
    // Takes the base away again, since the first check of this test relies on there being none.
    Ulvo::DirectoryRegistry::RegisterDirectory("velquor.base.intermediate.path", {});
}

TEST_F(PreferencesTest, MediaCache)
{
    StartAnew();
    UTF16String path;
    EXPECT_FALSE(ResultSucceeded(mPreferences->GetMediaAcceleratorPath(path)));
    EXPECT_TRUE(mPreferences->GetInsertDocIDsOnImport());
    // One path is set without a separator at its end and the other with one. The folders derived
    // from them must come out right in both cases, with exactly one separator before the added
    // name.
    EXPECT_TRUE(ResultSucceeded(mPreferences->SetMediaAcceleratorPath(mFolder.GetPath("cache"))));
    EXPECT_TRUE(ResultSucceeded(mPreferences->SetMediaAcceleratorDatabasePath(mFolder.GetPath("data/"))));
    EXPECT_TRUE(ResultSucceeded(mPreferences->GetMediaAcceleratorPath(path)));
    EXPECT_EQ(path, mFolder.GetPath("cache"));
    EXPECT_TRUE(ResultSucceeded(mPreferences->GetMediaCacheFilesFolder(path)));
    EXPECT_EQ(path, mFolder.GetPath("cache/Media Cache Files"));
    EXPECT_TRUE(ResultSucceeded(mPreferences->GetMediaCacheDatabaseFolder(path)));
    EXPECT_EQ(path, mFolder.GetPath("data/Media Cache"));
    // The test never made this folder, so the calls above must have done it.
    EXPECT_TRUE(Ulvo::Directory::IsDirectory(path));

    EXPECT_TRUE(ResultSucceeded(mPreferences->SetInsertDocIDsOnImport(false)));
    EXPECT_FALSE(mPreferences->GetInsertDocIDsOnImport());
    EXPECT_TRUE(ResultSucceeded(mPreferences->SetInsertDocIDsOnImport(true)));
    EXPECT_TRUE(mPreferences->GetInsertDocIDsOnImport());
    // The debug entry wins over the preference, which is true at this point. It is set to true
    // afterwards so that it doesn't hold the value down for later tests.
    qelcore::debug::DebugDatabase::Set("VQ.CV.AddDocIDOnImport", "false");
    EXPECT_FALSE(mPreferences->GetInsertDocIDsOnImport());
    qelcore::debug::DebugDatabase::Set("VQ.CV.AddDocIDOnImport", "true");

    TestReports reports;
    mFolder.Write("file", "");
    // A file can't serve as the cache folder: the setter fails, and the path set before stays in
    // force.
    EXPECT_FALSE(ResultSucceeded(mPreferences->SetMediaAcceleratorPath(mFolder.GetPath("file"))));
    EXPECT_TRUE(ResultSucceeded(mPreferences->GetMediaAcceleratorPath(path)));
    EXPECT_EQ(path, mFolder.GetPath("cache"));
}
