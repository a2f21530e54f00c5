/*
 * Loads documents whose paths and structure the library did not choose, and checks which files it
 * then touches. The tests save a sample project, change its text, and load it again through a
 * fixture that keeps its files in one test folder. Opening also runs the processing after loading
 * and waits for the film's media info, since proxies and sound are dealt with once the film is
 * known. Each test runs for both values of Road, so the two ways of reading a document must give
 * the same answers.
 */
#include "TestHost.h"
#include <CV/Core/Results.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/MediaRelinking.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Serialization/TestText.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/TestFolder.h>
#include <Whole/TestHostUse.h>
#include <filesystem>
#include <qelcore/TestReports.h>

using namespace CV;
using Ulvo::PathUtils::ExistsOnDisk;

namespace {

enum class Road { kFast, kGeneral };

std::string Save(const IProjectRef& inProject)
{
    std::string text;
    EXPECT_TRUE(ResultSucceeded(inProject->Save({}, text)));
    return text;
}

// What the video of the sample's clip plays.
IContentRef GetVideoContent(const IProjectRef& inProject)
{
    // Relies on the sample's layout: the first item of the root is a bin, and the first item of
    // that bin is the clip.
    const IClipProjectItemRef item(GetItems(GetItems(inProject->GetRootProjectItem())[0])[0]);
    return item->GetMasterClip()->GetClip(kMediaType_Video, 0)->GetContent();
}

class ForeignProjectTest : public testing::TestWithParam<Road> {
protected:
    // Configuration looked up through this variable from here on lands in the test folder and not
    // in the user's own.
    ForeignProjectTest() { setenv("XDG_CONFIG_HOME", mFolder.GetNative().c_str(), 1); }
    ~ForeignProjectTest() override
    {
        SetMediaInfoProvider({});
        unsetenv("XDG_CONFIG_HOME");
    }

    // The general road takes a document whose project is not within its first kilobyte.
    Result Load(std::string inText, IProjectRef& outProject)
    {
        // The padding stands before the root element, where white space does not change what the
        // document holds. A text without that tag makes insert throw std::out_of_range.
        if (GetParam() == Road::kGeneral) inText.insert(inText.find("<ArdentisData"), 1024, ' ');
        // Tests load several texts under this one name, so the file of the load before is removed.
        // Where there is none, remove just returns false.
        std::filesystem::remove(Ulvo::PathUtils::ToNativePath(mFolder.GetPath("Film.vqproj")));
        return GetCorvel()->LoadProject(mFolder.Write("Film.vqproj", inText), {}, outProject);
    }

    // Until its film is online, or known to be missing.
    IProjectRef Open(const std::string& inText)
    {
        IProjectRef project;
        EXPECT_TRUE(ResultSucceeded(Load(inText, project)));
        project->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, project), {});
        const IMediaRef film = IMediaContentRef(GetVideoContent(project))->GetMedia();
        // The status is asked for again while the main thread is pumped, so callers find the media
        // info settled, whether the film was found or not.
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(
            [&] { return film->GetMediaInfoStatus(true) != kMediaInfo_Pending; }));
        return project;
    }

    UTF16String Write(const std::string& inRelativePath)
    {
        std::filesystem::create_directories(
            Ulvo::PathUtils::ToNativePath(mFolder.GetPath(inRelativePath)).parent_path());
        return mFolder.Write(inRelativePath, "months of work");
    }

    // The proxy fits its film of 250 frames, or is of another length.
    static std::string MakeDocumentWithProxy(const UTF16String& inProxyPath, SInt64 inProxyFrames)
    {
        const IProjectRef project = MakeSampleProject();
        const IMediaRef proxy = MakeMedia(u"/films/proxy.mov", TestMediaInfo::CreateVideo(inProxyFrames));
        GetVideoContent(project)->SetProxyMedia(proxy);
        return ReplaceAll(Save(project), "/films/proxy.mov", Ulvo::MakeStdString(inProxyPath));
    }

    static TestMediaInfo::Ref ProvideFilm()
    {
        // Call this before Open, which asks for the film's info. The film is returned so that a
        // test can hook into it; paths other than the beach film are not in the provider's map.
        const auto film = TestMediaInfo::CreateFilm(250);
        SetMediaInfoProvider(TestMediaInfoProvider::Create({{u"/films/beach.mov", film}}));
        return film;
    }

    // Members are destroyed in reverse order, so the library shuts down while the folder and the
    // reports still exist.
    const TestFolder mFolder;
    TestReports mReports;
    StartedLibrary mLibrary;
};

}

TEST_P(ForeignProjectTest, AMissingFilmCostsNoFile)
{
    SetMediaInfoProvider(TestMediaInfoProvider::Create({}));
    // The proxy of 100 frames does not fit the film of 250, yet with the film missing neither file
    // may go, not even the one in a proxy folder of the library's own.
    for (const char* const name : {"thesis.txt", "Proxy Files/Film.VQX/proxy.mov"}) {
        const UTF16String path = Write(name);
        Open(MakeDocumentWithProxy(path, 100));
        EXPECT_TRUE(ExistsOnDisk(path)) << name;
    }
}

TEST_P(ForeignProjectTest, OnlyFilesInTheLibrarysOwnFoldersAreDeleted)
{
    namespace fs = std::filesystem;
    // Writing the second file also creates Film.VQX, which has to exist before a link can be put
    // into it.
    const UTF16String thesis = Write("Papers/thesis.txt"), own = Write("Proxy Files/Film.VQX/proxy.mov");
    const fs::path folder = mFolder.GetNative();
    fs::create_symlink(folder / "Papers/thesis.txt", folder / "Proxy Files/Film.VQX/link.mov");
    fs::create_directory_symlink(folder / "Papers", folder / "Proxy Files/Link.VQX");
    // The refused paths include some that look right as text: one climbs out with "..", one is a
    // link to a file elsewhere, and one passes through a linked folder. Comparing the start of the
    // path would let all three through.
    const std::pair<UTF16String, bool> cases[] = {
        {thesis, false},
        {Write("Proxy Files/beside.mov"), false},
        {Write("Other.VQX/proxy.mov"), false},
        {Write("Transfer/Film.vqproj/original.mov"), false},
        {mFolder.GetPath("Proxy Files/Film.VQX/../../Papers/thesis.txt"), false},
        {mFolder.GetPath("Proxy Files/Film.VQX/link.mov"), false},
        {mFolder.GetPath("Proxy Files/Link.VQX/thesis.txt"), false},
        {own, true}};
    ProvideFilm();
    for (const auto& [path, isDeleted] : cases) {
        // With 250 frames the proxy fits the film and so is still attached after opening, which
        // the assertion below needs.
        const IContentRef content = GetVideoContent(Open(MakeDocumentWithProxy(path, 250)));
        ASSERT_TRUE(content->GetProxyMedia());
        content->DeleteProxy();
        EXPECT_FALSE(content->GetProxyMedia());
        // The content lets go of its proxy in every case, while the file vanishes just where
        // isDeleted is true: existence and isDeleted must be opposites.
        EXPECT_NE(ExistsOnDisk(path), isDeleted) << Ulvo::MakeStdString(path);
    }
}

TEST_P(ForeignProjectTest, ANameThatTurnsIntoAPathOnceItsFileIsGoneReachesNothingElse)
{
    const UTF16String thesis = Write("thesis.txt");
    ProvideFilm();
    // On a POSIX file system the backslashes belong to a single file name inside Film.VQX. Read as
    // separators, the same text leads two folders up, to thesis.txt in the test folder.
    const IProjectRef project = Open(MakeDocumentWithProxy(Write("Proxy Files/Film.VQX/..\\..\\thesis.txt"), 250));
    const IContentRef content = GetVideoContent(project);
    // Kept here because DeleteProxy takes the proxy off the content, and the second round needs
    // the same media again, after its file has already been asked to be deleted.
    const IMediaRef proxy = content->GetProxyMedia();
    for (int round = 0; round < 2; ++round) {
        content->SetProxyMedia(proxy);
        content->DeleteProxy();
    }
    EXPECT_TRUE(ExistsOnDisk(thesis));
}

TEST_P(ForeignProjectTest, APreviewOfADocumentIsDeletedOnlyInThePreviewFolder)
{
    const IPreferencesRef preferences = GetCorvel()->GetPreferences();
    preferences->SetCurrentProjectPath(mFolder.GetPath("Film.vqproj"));
    UTF16String previewFolder;
    ASSERT_TRUE(ResultSucceeded(preferences->GetScratchDiskFolderPath(kScratchDiskFolder_PreviewVideo, previewFolder)));
    // Write wants a path relative to the test folder, so the folder's length is cut from the
    // front. This holds as long as the preview folder lies inside the test folder.
    const UTF16String own =
        Write(Ulvo::MakeStdString(previewFolder.substr(mFolder.GetPath("").size())) + "preview.mov");
    const UTF16String thesis = Write("thesis.txt");
    const IVideoPreviewCacheRef cache(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID));
    for (const UTF16String& path : {own, thesis}) {
        const IProjectRef project = Open(MakeDocumentWithProxy(path, 250)); // for a media that a document has given
        cache->AddPreviewMedia(Guid::CreateUnique(), kTime_Zero, TickTime(1.0),
                               GetVideoContent(project)->GetProxyMedia(), project->GetFullPath());
        // Deleting reports failure for the thesis, but the cache forgets the preview either way,
        // so a refused file does not leave an entry behind.
        EXPECT_EQ(ResultSucceeded(project->DeletePreviewFiles(kMediaType_Any)), path == own);
        EXPECT_EQ(cache->GetPreviewCount(), 0);
    }
    EXPECT_FALSE(ExistsOnDisk(own));
    EXPECT_TRUE(ExistsOnDisk(thesis));
}

TEST_P(ForeignProjectTest, SoundIsConformedIntoTheMediaCacheAlone)
{
    ASSERT_TRUE(ResultSucceeded(GetCorvel()->GetPreferences()->SetMediaAcceleratorPath(mFolder.GetPath(""))));
    const UTF16String cached = Write("Media Cache Files/beach.cfa");
    const std::string text = Save(MakeSampleProject());
    // "Media Cache Files 2" begins with the name of the real cache folder, and the last path
    // begins inside it but climbs out, so a plain comparison of prefixes would accept both.
    for (const UTF16String& path : {cached, Write("thesis.txt"), Write("Media Cache Files 2/beach.cfa"),
                                    mFolder.GetPath("Media Cache Files/../thesis.txt")}) {
        // The start value differs from both expected results, so the test also fails if no source
        // is ever created.
        UTF16String handedOn = u"not asked";
        ProvideFilm()->mOnCreateSource = [&](const FrameRate&, const UTF16String& inPath) { handedOn = inPath; };
        Open(ReplaceAll(text, "<ConformedAudioPath>", "<ConformedAudioPath>" + Ulvo::MakeStdString(path)));
        EXPECT_EQ(handedOn, path == cached ? cached : u"");
    }
}

TEST_P(ForeignProjectTest, ASecondProjectIsRefused)
{
    std::string text = Save(MakeSampleProject());
    // The searched text is 13 characters long, so end lies just behind the line that closes the
    // project element, and a second element can be inserted there.
    const std::size_t start = text.find("\t<Project ObjectID=\"1\""), end = text.find("\n\t</Project>\n") + 13;
    const std::string element = text.substr(start, end - start);
    // The copy is tried with the same ObjectID and with one of its own, so the refusal cannot rest
    // on a repeated ID alone.
    for (const std::string& second : {element, ReplaceAll(element, "ObjectID=\"1\"", "ObjectID=\"999\"")}) {
        IProjectRef project;
        EXPECT_EQ(Load(std::string(text).insert(end, second), project), kResult_DocumentUnreadable);
    }
}

TEST_P(ForeignProjectTest, ANewerProjectIsTooNewWhateverItHolds)
{
    // The document is newer and also holds a class ID that was exchanged for another. The version
    // has to decide the result, or the user would hear of an unreadable document instead.
    std::string text = ReplaceAll(Save(MakeSampleProject()), "Version=\"25\"", "Version=\"26\"");
    text = ReplaceAll(text, Ulvo::MakeStdString(kBinProjectItemClassID.AsString()),
                      "ffffffff-2d59-4e0b-9e6f-6b6a5d3c9a02");
    IProjectRef project;
    EXPECT_EQ(Load(text, project), kResult_ObjectVersionTooNew);
}

TEST_P(ForeignProjectTest, WhatOpensWithoutOneOfItsReferencesCanBeUsed)
{
    const std::string text = Save(MakeSampleProject());
    std::size_t opened = 0;
    // Each pass loads the text with one reference line emptied; the line break stays. A refused
    // load is a fair outcome, but whatever opens must survive being used.
    for (std::size_t start = 0, end; (end = text.find('\n', start)) != text.npos; start = end + 1) {
        const std::string line = text.substr(start, end - start);
        if (line.find("Ref=\"") == line.npos) continue;
        IProjectRef project;
        if (!ResultSucceeded(Load(std::string(text).erase(start, end - start), project))) continue;
        ++opened;
        EXPECT_NO_THROW(UseAsAHost(project)) << line;
    }
    // Without this count the test would pass even if every load were refused.
    EXPECT_GT(opened, 10u);
}

INSTANTIATE_TEST_SUITE_P(, ForeignProjectTest, testing::Values(Road::kFast, Road::kGeneral));
