/*
 * Takes one large project through building, saving, loading, copying, importing and closing, and
 * judges the result largely by comparing saved texts byte for byte. In the usual path
 * BuildDocument turns steps into a text, Read writes a text to a file and loads it, Complete
 * post-processes and settles the project, Save gives a text again, and ExpectNothingLeft closes
 * the project. Tests about the state between loading and settling call PostProcessLoad themselves
 * instead of Complete. Others start from a document kept on disk, some after ShareFirst or a
 * regular expression has damaged its text.
 */
#include "TestWholeProject.h"
#include <Core/OneOwner.h>
#include <fstream>
#include <map>
#include <numeric>
#include <qelcore/TestReports.h>
#include <regex>

namespace CV {
namespace {

// The parameter of the suite. Only Read looks at it, so a test that never reads a document back
// does the same work for both values.
enum class Road { kFast, kGeneral };

/// Documents that differ are too long to print, and are left in files.
testing::AssertionResult IsSame(const std::string& inText, const std::string& inExpected)
{
    if (inText == inExpected) return testing::AssertionSuccess();
    // The names are fixed, so a later difference overwrites the files of an earlier one, also
    // between the two roads.
    const std::string path = testing::TempDir() + "Whole";
    std::ofstream(path + ".actual") << inText;
    std::ofstream(path + ".expected") << inExpected;
    return testing::AssertionFailure() << "Compare " << path << ".actual and .expected.";
}

std::string ReadFile(const std::filesystem::path& inPath)
{
    // Binary mode keeps the line ends as they are on disk. A file that can't be opened gives an
    // empty string.
    std::ifstream file(inPath, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Turns all references under the key that lead to objects of the class to the first of these.
std::string ShareFirst(std::string inText, const std::string& inKey, const std::string& inClass)
{
    std::string first;
    // The space behind the key keeps "Clip" from matching "<Clips>". The search goes on from tag +
    // 1, which stays valid after a replacement because only text behind the tag has moved.
    for (auto tag = inText.find('<' + inKey + ' '); tag != inText.npos; tag = inText.find('<' + inKey + ' ', tag + 1)) {
        const std::string attribute = "ObjectRef=\"";
        const std::size_t reference = inText.find(attribute, tag);
        // The attribute found may belong to a later tag, in which case this one has no reference.
        // If none is found at all, npos is greater than the position of the bracket and the tag is
        // skipped too.
        if (reference > inText.find('>', tag)) continue;
        const std::size_t start = reference + attribute.size();
        const std::string number = inText.substr(start, inText.find('"', start) - start);
        // One key can lead to objects of several classes, so the number counts only if an object
        // of the wanted class has it as its ID.
        if (inText.find('<' + inClass + " ObjectID=\"" + number + '"') == inText.npos) continue;
        // With references to 13, 20 and 31, all three become 13. If there is only one such object
        // the text comes back unchanged, which the caller has to check for.
        if (first.empty()) first = number;
        inText.replace(start, number.size(), first);
    }
    return inText;
}

/// The keys that an object has in two of its sections, behind its class. Other readers don't know the sections, and take
/// one value for the other.
std::set<std::string> FindRepeatedKeys(const std::string& inText)
{
    // The groups are the slash of an end tag, the name, and the slash of a tag that closes itself.
    // The lazy middle part leaves that last slash to its group.
    static const std::regex sTag("<(/?)(\\w+)[^>]*?(/?)>");
    std::set<std::string> repeated;
    std::vector<std::string> path;               // the document, the object, its sections and the value
    std::map<std::string, std::string> sections; // by key
    // True from a start tag until the next end, so it marks elements without children. The end tag
    // of a parent comes after another end and finds it false.
    bool isValue = false;
    for (std::sregex_iterator tag(inText.begin(), inText.end(), sTag), end; tag != end; ++tag) {
        // A tag that closes itself is both start and end: it is pushed and popped in the same
        // round.
        const bool isStart = (*tag)[1].length() == 0, isEnd = !isStart || (*tag)[3].length() != 0;
        if (isStart) path.push_back((*tag)[2]);
        isValue = isStart || isValue;
        if (!isEnd) continue;
        const std::string key = path.back();
        path.pop_back();
        // Only the document is left on the path, so an object has just ended and the next one
        // starts with no keys.
        if (path.size() == 1) sections.clear();
        const std::string section = std::accumulate(path.begin(), path.end(), std::string());
        // try_emplace keeps the section in which a key was first seen, so a repeat within one
        // section doesn't count. In a document D, an object A with K inside its section S and K
        // again directly below A gives "DAS" and then "DA", and "A K" is recorded.
        if (isValue && path.size() > 1 && sections.try_emplace(key, section).first->second != section)
            repeated.insert(path[1] + ' ' + key);
        isValue = false;
    }
    return repeated;
}

class WholeProjectTest : public testing::TestWithParam<Road> {
protected:
    /// The general road takes a document whose project is not within its first kilobyte.
    IProjectRef Read(std::string inText, const std::string& inName = "Film.vqproj") const
    {
        const std::size_t root = inText.find("<ArdentisData");
        // A root at offset 40 moves to 1064. A text without this root tag is loaded unchanged on
        // both roads.
        if (GetParam() == Road::kGeneral && root != inText.npos) inText.insert(root, 1024, ' ');
        IProjectRef project;
        // The result of the call is not looked at. Failure shows as a null project, which callers
        // test before they use it.
        GetCorvel()->LoadProject(mHost.GetFolder().Write(inName, inText), {}, project);
        return project;
    }

    // Uses the project without a test for null, so Read must have succeeded.
    IProjectRef Complete(const IProjectRef& inProject, ProjectLoadType inType = kProjectLoadType_Open) const
    {
        inProject->PostProcessLoad(mHost.MakeLoadSupport(inProject, inType), {});
        Settle(inProject);
        return inProject;
    }

    // Works on the caller's own reference. Tests first let go of what else they hold of the
    // project, by an inner block or by clearing a vector, since an object still held could count
    // as left over.
    void ExpectNothingLeft(IProjectRef& ioProject) const
    {
        mHost.ReleaseRenderedFiles();
        EXPECT_EQ(Close(ioProject), std::set<std::string>());
    }

    /// Through a file, so that media are named by relative paths too.
    std::string Save(const IProjectRef& inProject) const
    {
        // A failed save is reported but doesn't stop the test, as the fatal assertions of
        // GoogleTest need a function that returns void.
        EXPECT_TRUE(ResultSucceeded(inProject->Save(mHost.GetPath("Film.vqproj"), /*inUpdate=*/true, {})));
        return mHost.GetFolder().Read("Film.vqproj");
    }

    // The built project is closed before the text is returned, so what a test reads next shares no
    // objects with it.
    std::string BuildDocument(const std::vector<WholeProject::Step>& inSteps = WholeProject::GetSteps()) const
    {
        IProjectRef project = WholeProject::Build(mHost, inSteps);
        const std::string text = Save(project);
        ExpectNothingLeft(project);
        return text;
    }

    static void ExpectNothingShared(const IProjectRef& inProject, const IProjectRef& inOther)
    {
        const NodeSet others = CollectNodes(inOther);
        for (const INodePrivateRef& node : CollectNodes(inProject)) {
            // Applied to the object and not to the reference class, typeid names the actual class
            // of the shared node in the failure message.
            const INodePrivate& object = *node.Get();
            EXPECT_FALSE(others.contains(node)) << typeid(object).name();
        }
    }

    void ExpectNoReports() { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }

    const std::filesystem::path mDocuments = CORVEL_TEST_DOCUMENTS;
    TestReports mReports;
    // Members are destroyed in reverse order, so mHost goes before mLibrary and can still use it
    // while it does.
    StartedLibrary mLibrary;
    const WholeHost mHost;
};

TEST_P(WholeProjectTest, SavedOpenedAndSavedAgainItIsTheSameText)
{
    const std::string text = BuildDocument();
    IProjectRef project = Read(text);
    ASSERT_TRUE(project);
    Complete(project);
    // Asked before Save, so that it tells whether loading and settling alone have marked the
    // project as changed.
    EXPECT_FALSE(project->IsProjectDirty());
    EXPECT_TRUE(IsSame(Save(project), text));
    ExpectNothingLeft(project);
    ExpectNoReports();

    // When the format changes, this makes one more document to keep beside the older ones.
    if (const char* const path = std::getenv("CORVEL_KEEP_DOCUMENT")) std::ofstream(path) << mHost.ToKeptDocument(text);
}

TEST_P(WholeProjectTest, NoNewSectionHasAKeyOfTheObjectAroundIt)
{
    // Repeats that the kept document already has are accepted. Only a pair of class and key beyond
    // those fails.
    const std::set<std::string> former = FindRepeatedKeys(ReadFile(mDocuments / "Whole.vqproj"));
    for (const std::string& key : FindRepeatedKeys(BuildDocument())) EXPECT_TRUE(former.contains(key)) << key;
}

TEST_P(WholeProjectTest, AFilmThatIsAskedForAfterALoadIsLookedUpBeforeTheOthers)
{
    const std::string text = BuildDocument();
    std::vector<UTF16String> asked;
    const InterfaceRef<TestMediaInfoProvider> importer(GetMediaInfoProvider());
    importer->mOnFind = [&](MediaDescription& inFilm) { asked.push_back(inFilm.mFilePath); };
    const auto open = [&](const UTF16String& inFilmOnScreen) {
        asked.clear();
        // The pause has to cover both the load and the request below. Otherwise the lookups could
        // begin in their usual order before the film is asked for.
        PauseMediaInfoRelinking(); // as if the disk were slow
        IProjectRef project = Read(text);
        project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
        for (const INodePrivateRef& node : CollectNodes(project))
            if (const IMediaRef media(node); media && media->GetFilePath() == inFilmOnScreen)
                media->GetMediaInfoStatus(/*inRequestRelink=*/true);
        ResumeMediaInfoRelinking();
        Settle(project);
        ExpectNothingLeft(project);
    };
    // The first round asks for no particular film and records the usual order. Its last film is
    // the one for which being first in the second round proves something.
    open({});
    // A copy is needed: open clears the vector before it uses its argument, so a reference to the
    // last element would dangle.
    const UTF16String last = asked.back();
    open(last);
    EXPECT_EQ(asked.front(), last);
}

TEST_P(WholeProjectTest, SavedBeforeItsMediaAreOnlineItKeepsWhatWasRendered)
{
    IProjectRef project = Complete(Read(BuildDocument()));
    {
        // Makes rendered sound of several kinds for the document. The inner block drops the track
        // group before the project is closed.
        const ITrackGroupRef sound = project->FindSequence(1)->GetTrackGroup(kMediaType_Audio);
        IExecutorRef(project)->Execute(ITrackRef(sound->GetClipTrack(2))->CreateSetLockedAction(true));
        IAudioRenderableRef(sound)->BuildSourceFiles(kSourceFiles_All, {}, {});
        IAudioTrackGroupRef(sound)->BuildMulticamSource(0, {});
        Settle(project);
    }
    const std::string text = Save(project);
    ExpectNothingLeft(project);
    // Without these records in the text, the comparisons below would pass without showing that
    // anything rendered was kept.
    for (const char* const record :
         {"<PreviewMediaSerializer ", "<AudioPreview ", "<TrackPreview ", "<MulticamPreview "})
        ASSERT_NE(text.find(record), text.npos) << record;

    project = Read(text);
    project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
    // Saved after post-processing but before Settle, and still expected to give the complete text.
    const std::string early = Save(project);
    EXPECT_TRUE(IsSame(early, text));
    Settle(project);
    ExpectNothingLeft(project);

    // The close has deleted no file.
    project = Complete(Read(early));
    EXPECT_TRUE(IsSame(Save(project), text));
    ExpectNothingLeft(project);
    ExpectNoReports();
}

TEST_P(WholeProjectTest, OpenedAgainBeforeItIsClosedItKeepsEachRenderedFileOnce)
{
    const std::string text = BuildDocument();
    IProjectRef former = Complete(Read(text));
    IProjectRef reverted = Complete(Read(text));
    // The second project has loaded the same document by now, so letting the first one go must not
    // take away the rendered files that the second one names.
    former.Clear();
    EXPECT_TRUE(IsSame(Save(reverted), text));
}

TEST_P(WholeProjectTest, AHostWithoutEffectsOrMediaLosesNoneOfThem)
{
    std::vector<WholeProject::Step> steps = WholeProject::GetSteps();
    steps.pop_back(); // previews, which only a host that has their files keeps
    const std::string text = BuildDocument(steps);
    // Comes after BuildDocument, which still needs the provider to make the full text.
    SetMediaInfoProvider({});
    IProjectRef project = Read(text);
    ASSERT_TRUE(project);
    // A plain load support replaces the one of mHost, and nothing is settled before the save.
    project->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, project), {});
    const std::string passedOn = Save(project);
    ExpectNothingLeft(project);

    // A send's preroll is the delay of the effects that are there.
    const std::regex preroll("<Preroll>\\d+");
    // The numbers are cut from both texts: "<Preroll>800</Preroll>" becomes "</Preroll>" on either
    // side, and everything else must match.
    EXPECT_TRUE(IsSame(std::regex_replace(passedOn, preroll, ""), std::regex_replace(text, preroll, "")));
    ExpectNoReports();
}

TEST_P(WholeProjectTest, ACopySharesNothingWithItsSource)
{
    IProjectRef source = Complete(Read(BuildDocument()));
    const std::string text = Save(source);
    IProjectRef copy = GetCorvel()->CloneProject(source, {});
    ASSERT_TRUE(copy);
    UseAsAHost(copy, mHost.MakeLoadSupport(copy));
    ExpectNothingShared(copy, source);

    // Emptying the copy would show in the source's text if the two had an object in common.
    Delete(copy, GetItems(copy->GetRootProjectItem()));
    Settle(copy);
    EXPECT_TRUE(IsSame(Save(source), text));
    // The source closes while the copy is still open, so anything of it that the copy holds would
    // show here. The undo then brings the deleted items back, so that the copy is closed with its
    // content.
    ExpectNothingLeft(source);
    IExecutorRef(copy)->Undo();
    ExpectNothingLeft(copy);
    ExpectNoReports();
}

TEST_P(WholeProjectTest, ImportedIntoItselfItSharesNothingAndOutlivesItsSource)
{
    const std::string text = BuildDocument();
    IProjectRef project = Complete(Read(text));
    // Another file name keeps the first project's file from being overwritten. Both come from one
    // text, so their IDs would collide unless they are changed on the way.
    IProjectRef source = Complete(Read(text, "Other.vqproj"), kProjectLoadType_NewTrackIDs);
    ExpectNothingShared(project, source);

    std::vector<ISequenceRef> sequences;
    project->GetSequences(sequences);
    const std::size_t ownCount = sequences.size();
    {
        // The list keeps the items alive between their deletion from the source and their addition
        // to the project. Clearing the executor in between leaves no deletion to undo, and the
        // block drops the list before the source closes.
        const ProjectItemList items = GetItems(source->GetRootProjectItem());
        IExecutorRef(source)->Execute(source->CreateDeleteItemsAction(Select(items), /*inDeleteChildClips=*/false));
        IExecutorRef(source)->Clear();
        Add(project, project->GetRootProjectItem(), items);
    }
    ExpectNothingShared(project, source);
    ExpectNothingLeft(source);

    // Two objects with one ID would come back as one.
    const std::string doubled = Save(project);
    sequences.clear();
    ExpectNothingLeft(project);
    project = Complete(Read(doubled));
    EXPECT_TRUE(IsSame(Save(project), doubled));
    project->GetSequences(sequences);
    std::set<UInt32> ids;
    for (const ISequenceRef& sequence : sequences) ids.insert(sequence->GetSequenceID());
    // The set merges equal IDs: with 3 sequences of its own the project must now have 6 different
    // ones, and a single clash would leave 5.
    EXPECT_EQ(ids.size(), 2 * ownCount);
    for (const ISequenceRef& sequence : sequences) HostUse::LookAtSequence(sequence);
    sequences.clear();
    ExpectNothingLeft(project);
    ExpectNoReports();
}

TEST_P(WholeProjectTest, TheDocumentOfTheFirstReleaseStillOpensWhole)
{
    IProjectRef project = Read(mHost.FromKeptDocument(ReadFile(mDocuments / "Whole.vqproj")));
    ASSERT_TRUE(project);
    // Taken before the project is used as a host would, so that the tree shows what the load alone
    // has produced.
    const std::string tree = GetTree(project->GetRootProjectItem());
    UseAsAHost(project, mHost.MakeLoadSupport(project));
    ExpectNoReports();

    std::vector<WholeProject::Step> steps = WholeProject::GetSteps();
    // Relies on the order of the steps: the links are the last but one, with the previews behind
    // them.
    steps.erase(steps.end() - 2); // links came later
    const IProjectRef built = WholeProject::Build(mHost, steps);
    EXPECT_EQ(tree, GetTree(built->GetRootProjectItem()));
    const ISequenceRef film = project->FindSequence(1);
    ASSERT_TRUE(film);
    EXPECT_EQ(HostUse::GetPlaces(film), HostUse::GetPlaces(built->FindSequence(1)));
    EXPECT_EQ(IAudioTrackGroupRef(film->GetTrackGroup(kMediaType_Audio))->GetSubMixTrackCount(), 2u);
    EXPECT_EQ(IMarkerOwnerRef(film)->GetMarkers()->GetMarkerCount(), 2u);
    EXPECT_TRUE(SequenceContainsCaptionData(film));
    EXPECT_EQ(film->GetDVDLayoutTree()->GetMenuCount(kDVDMenuType_Any), 2u);

    const ITrackItemRef first = HostUse::GetClipTracks(film)[0]->GetTrackItem(kTrackItemType_Clip, kTime_Zero);
    const IComponentRef effect = IComponentOwnerRef(first)->GetComponentChain()->GetComponents().back();
    EXPECT_FALSE(effect->IsOffline());
    // The text has characters that XML must escape, so it also shows that they are read back
    // correctly.
    EXPECT_EQ(GetParamValue<UTF16String>(effect->GetParam(8), TickTime(3.0)), u"Two <&>");
}

TEST_P(WholeProjectTest, OwnersThatShareAPartInADamagedDocumentEachGetTheirOwn)
{
    // Each row has the key of the reference and the class of the object it leads to. Keys such as
    // "Clip" and "Second" occur with more than one class, hence the pair.
    const std::pair<const char*, const char*> parts[] = {{"SubClip", "SubClip"},
                                                         {"Clip", "VideoClip"},
                                                         {"Clip", "AudioClip"},
                                                         {"Markers", "Markers"},
                                                         {"Second", "Marker"},
                                                         {"DVDMarkers", "DVDMarkers"},
                                                         {"Components", "VideoComponentChain"},
                                                         {"VideoComponentChain", "VideoComponentChain"},
                                                         {"Component", "AudioFader"},
                                                         {"Param", "AudioComponentParam"},
                                                         {"Panner", "StereoToStereoPanProcessor"},
                                                         {"VideoStream", "VideoStream"},
                                                         {"Second", "VideoTrackGroup"}};
    const std::string text = mHost.FromKeptDocument(ReadFile(mDocuments / "Whole.vqproj"));
    for (const auto& [key, className] : parts) {
        SCOPED_TRACE(std::string(key) + " of the class " + className);
        const std::string damaged = ShareFirst(text, key, className);
        // Fails for a row whose key leads to fewer than two different objects, as nothing would
        // have been shared.
        ASSERT_TRUE(damaged != text);
        IProjectRef project = Read(damaged);
        ASSERT_TRUE(project);
        Complete(project);
        EXPECT_FALSE(HasSharedPart(project));
        // Separating the owners must not be done by dropping clips: the first track still has its
        // four.
        EXPECT_EQ(HostUse::GetClipTracks(project->FindSequence(1))[0]->GetItems(kTrackItemType_Clip).size(), 4u);
        ExpectNothingLeft(project);
    }
}

TEST_P(WholeProjectTest, ADocumentCannotHaveOnePartCopiedWithoutEnd)
{
    // Twice the limit, so that making a clip for each reference would clearly exceed it. If the
    // limit were 100, there would be 200 references and the project must hold fewer than 200
    // clips.
    constexpr UInt32 kReferenceCount = 2 * CopyAllowance::kMostCopies;
    std::string text = mHost.FromKeptDocument(ReadFile(mDocuments / "Whole.vqproj"));
    std::string references;
    for (UInt32 index = 0; index < kReferenceCount; ++index)
        references += "<Clip Index=\"" + std::to_string(index) + "\" ObjectRef=\"13\"/>";
    const std::size_t start = text.find("<Clip Index=");
    // Replaces everything from the first clip reference up to the end of its list. The document
    // must still open, with part of the references unfulfilled.
    IProjectRef project = Read(text.replace(start, text.find("</Clips>", start) - start, references));
    ASSERT_TRUE(project);
    const auto isClip = [](const INodePrivateRef& inNode) { return bool(IClipRef(inNode)); };
    EXPECT_LT(std::ranges::count_if(CollectNodes(project), isClip), kReferenceCount);
    ExpectNothingLeft(project);
}

// What the fuzzing targets have found. Each row changes the first match in the kept document.
TEST_P(WholeProjectTest, ADamagedDocumentThatOpensCanBeUsedAndClosed)
{
    // In a pattern, [^] also matches line ends, which a dot doesn't, and the groups put back the
    // text around the changed value. With "$1>0" a "<FrameRate>123" becomes "<FrameRate>0", and
    // "$&" repeats the whole match. The object IDs are those of the kept document, so a row has to
    // change along with it.
    const std::pair<const char*, const char*> damages[] = {
        {R"(<TrackGroup Version="1" Index="0">\s*<First>.*\s*<Second.*\s*</TrackGroup>)", ""},
        {R"(<TrackGroup Version="1" Index="1">\s*<First>.*\s*<Second.*\s*</TrackGroup>)", ""},
        {R"(<TrackGroup Version="1" Index="1">\s*<First>.*\s*<Second ObjectRef="132"/>\s*</TrackGroup>)", ""},
        {R"(<Markers ObjectRef="71"/>\s*</MarkerOwner>)", R"($&<TimeRemapping ObjectRef="16"/>)"},
        {R"((<AudioMediaSource ObjectID[^]*?<EndBoundary)>-\d+([^]*?<StartBoundary)>-\d+)", "$1>0$2>1"},
        {R"((<VideoTrackGroup ObjectID[^]*?<FrameRate)>\d+)", "$1>0"},
        {R"((<VideoTrackGroup ObjectID="272"[^]*?<FrameRate)>\d+)", "$1>9223372036854775807"},
        {R"((<AudioComponentChain ObjectID="134"[^]*?<FrameRate)>\d+)", "$1>0"},
        {R"((<AudioComponentParam ObjectID="136"[^]*?<StartKeyframe)>-\d+)", "$1>254016000000"},
        {R"((<DefaultPanProcessor ObjectID="271"[^]*?<DefaultPannerOutputChannelType)>\d+)", "$1>-1"},
        {R"(<NextSequenceID>\d+)", "<NextSequenceID>4294967295"},
        {R"((<VideoClipTrack ObjectID="274"[^]*?<ID)>2)", "$1>1"},
        {R"((<AudioMixTrack ObjectID="141"[^]*?<ChannelType)>1([^]*?)<Panner [^>]*>)", "$1>16$2"},
    };
    const std::string text = mHost.FromKeptDocument(ReadFile(mDocuments / "Whole.vqproj"));
    for (const auto& [pattern, replacement] : damages) {
        SCOPED_TRACE(pattern);
        const std::string damaged =
            std::regex_replace(text, std::regex(pattern), replacement, std::regex_constants::format_first_only);
        ASSERT_TRUE(damaged != text);
        IProjectRef project = Read(damaged);
        // Refusing the document is a valid outcome. One that opens must stand use, saving and
        // closing.
        if (!project) continue;
        std::string saved;
        EXPECT_NO_THROW(saved = UseAsAHost(project, mHost.MakeLoadSupport(project)));
        ExpectNothingLeft(project);
        // What was saved from the damaged project must at least load again; its content is not
        // compared.
        EXPECT_TRUE(Read(saved));
    }
}

// The prefix is empty, so the names end in /0 for the fast road and /1 for the general one.
INSTANTIATE_TEST_SUITE_P(, WholeProjectTest, testing::Values(Road::kFast, Road::kGeneral));

}
}
