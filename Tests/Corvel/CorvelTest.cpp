/*
 * Tests the central object's loaders and its access to the caches, with real files in a folder of
 * the test's own. Save and LoadName make the round trip of a preset through the disk, and the
 * tests vary the file's content, time and path between loads. Other tests pass empty arguments, a
 * pipe in place of a file, and entries put into the caches that the central object reaches.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Project/IProject.h>
#include <CV/Project/Presets.h>
#include <Core/Executor.h>
#include <Sequence/SequencePreset.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <sys/stat.h>

using namespace CV;

namespace {
class CorvelTest : public testing::Test {
protected:
    CorvelTest() { Initialize(); }
    // This body runs before mFolder is destroyed, so the library stops while its files are still
    // there.
    ~CorvelTest() override { Shutdown(); }
    void Save(const std::string& inName, const UTF16String& inPresetName)
    {
        const auto preset = MakeObject<SequencePreset>();
        preset->SetName(u"en_US", inPresetName);
        ASSERT_TRUE(ResultSucceeded(preset->Save(mFolder.GetPath(inName))));
    }
    // A failed load gives u"-", so one comparison covers both the result and the name.
    UTF16String LoadName(const std::string& inName)
    {
        ISequencePresetRef preset;
        return ResultSucceeded(GetCorvel()->LoadSequencePreset(mFolder.GetPath(inName), preset)) ? preset->GetName()
                                                                                                 : u"-";
    }
    TestFolder mFolder;
};
}

TEST_F(CorvelTest, SequencePresetsAreReadOncePerVersionOfTheirFile)
{
    Save("preset", u"First");
    ISequencePresetRef preset;
    EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadSequencePreset(mFolder.GetPath("preset"), preset)));
    // The caller owns what it gets: this new name must not show in the next load.
    preset->SetName(u"en_US", u"Changed by its owner");
    EXPECT_EQ(LoadName("preset"), u"First");

    const auto file = mFolder.GetNative() / "preset";
    const auto time = std::filesystem::last_write_time(file);
    Save("preset", u"Second");
    // The content is new but the time is the old one, so the loader must take the file for the
    // version it has read. It goes by the time alone, although the two names even differ in
    // length.
    std::filesystem::last_write_time(file, time);
    EXPECT_EQ(LoadName("preset"), u"First");
    // Another spelling of the path must end at the same stored preset.
    EXPECT_EQ(LoadName("./nowhere/../preset"), u"First");
    std::filesystem::last_write_time(file, time + std::chrono::seconds(1));
    EXPECT_EQ(LoadName("preset"), u"Second");

    std::filesystem::remove(file);
    // Keeps the old reference for comparison: a load that fails must leave the caller's argument
    // as it was, and a preset that was read earlier must not stand in for a file that is gone.
    const ISequencePresetRef before = preset;
    EXPECT_FALSE(ResultSucceeded(GetCorvel()->LoadSequencePreset(mFolder.GetPath("preset"), preset)));
    EXPECT_EQ(preset, before);
}

TEST_F(CorvelTest, RefusesWhatIsEmpty)
{
    TestReports reports;
    const ICorvelRef corvel = GetCorvel();
    IProjectRef project;
    ISequencePresetRef sequencePreset;
    IProjectPresetRef projectPreset;
    IExportPresetRef exportPreset;
    std::vector<UTF16String> failed;
    // An empty path or executor breaks a precondition and throws, whereas a file that can't be
    // loaded gives a failing result.
    EXPECT_THROW(corvel->LoadProject({}, {}, project), qelcore::config::Error);
    EXPECT_THROW(corvel->LoadSequencePreset({}, sequencePreset), qelcore::config::Error);
    EXPECT_THROW(corvel->LoadProjectPreset({}, projectPreset), qelcore::config::Error);
    EXPECT_THROW(corvel->LoadExportPreset({}, exportPreset), qelcore::config::Error);
    EXPECT_THROW(corvel->RefreshFileCache({}, failed), qelcore::config::Error);
}

TEST_F(CorvelTest, NoLoaderWaitsForAWriterOfAPipe)
{
    // Opening a pipe for reading normally blocks until somebody opens it for writing. Nobody does
    // here, so a loader that simply opened the path would hang.
    ASSERT_EQ(mkfifo((mFolder.GetNative() / "pipe").c_str(), S_IRUSR | S_IWUSR), 0);
    const UTF16String path = mFolder.GetPath("pipe");
    const ICorvelRef corvel = GetCorvel();
    IProjectRef project;
    ISequencePresetRef sequencePreset;
    IProjectPresetRef projectPreset;
    IExportPresetRef exportPreset;
    // ReadPreferences takes no path, so the pipe has to be set beforehand.
    corvel->SetAppPreferencesFilePath(path);
    EXPECT_FALSE(ResultSucceeded(corvel->LoadProject(path, {}, project)));
    EXPECT_FALSE(ResultSucceeded(corvel->LoadSequencePreset(path, sequencePreset)));
    EXPECT_FALSE(ResultSucceeded(corvel->LoadProjectPreset(path, projectPreset)));
    EXPECT_FALSE(ResultSucceeded(corvel->LoadExportPreset(path, exportPreset)));
    EXPECT_FALSE(ResultSucceeded(corvel->ReadPreferences()));
}

TEST_F(CorvelTest, CachesAreThoseOfTheProcess)
{
    UTF16String key;
    GetCorvel()->GetFileCache()->RegisterFile(u"/film.mov", u"key", key);
    // Asks for the cache a second time, to show that the key went into a shared one.
    EXPECT_EQ(GetCorvel()->GetFileCache()->GetFileKey(u"/film.mov"), u"key");
    std::vector<UTF16String> failed;
    GetCorvel()->RefreshFileCache(IExecutorRef(Executor::Create()), failed);

    // It lives as long as somebody holds it.
    const IPreviewCacheRef previewCache(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID));
    EXPECT_FALSE(GetCorvel()->HasPreviewFiles(kMediaType_Any));
    previewCache->AddPreviewFile(u"mix", u"1", u"project", UlvoUnknownRef(GetCorvel()));
    // The one file added counts as audio, so it is found under that type and under kMediaType_Any,
    // but neither as video nor under an empty Guid.
    for (const Guid& type : {kMediaType_Any, kMediaType_Audio}) EXPECT_TRUE(GetCorvel()->HasPreviewFiles(type));
    for (const Guid& type : {kMediaType_Video, Guid()}) EXPECT_FALSE(GetCorvel()->HasPreviewFiles(type));
    previewCache->RemovePreviewFiles(u"sequence");
    GetCorvel()->ClearVideoPreviewCache();
}
