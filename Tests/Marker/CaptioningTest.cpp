/*
 * Checks that captions imported from a caption file stay with a sequence when its project is saved
 * and loaded, and that setting or clearing them marks the project as changed. The fixture puts one
 * sequence into a project, writes caption files into a test folder and saves the project as text.
 * Its Load helper reads such text back in two ways and hands the sequence from each to a check.
 * The last test covers cloning while another thread reads.
 */
#include "TestMarkers.h"
#include <CV/Captioning/ICaptioning.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Core/Serializer.h>
#include <Project/Project.h>
#include <Project/ProjectProxy.h>
#include <Project/TestHost.h>
#include <UlvoFoundation/TestFolder.h>
#include <qelcore/TestReports.h>
#include <regex>
#include <thread>

namespace CV {
namespace {

// A sequence in a project.
class CaptioningTest : public testing::Test {
protected:
    // Wraps the sequence in a master clip and a project item under the root. Saving reaches it
    // through the project, and Load later takes the same path back from the first root item.
    CaptioningTest()
    {
        Add(mProject, mProject->GetRootProjectItem(),
            {ProjectItemFactory::CreateClipProjectItem(MasterClipFactory::CreateMasterClip(mSequence, {}))});
    }
    // The bytes FC9420 and FF0221 in the caption line are the ones that ExpectImported looks for.
    ICaptioningRef Import() const
    {
        return ImportCaptionFile(mFolder.Write("Film.mcc",
                                               "File Format=MacCaption_MCC V1.0\nUUID=id\nCreation Program=<Hand>\n"
                                               "Creation Date=Monday\nCreation Time=Noon\nTime Code Rate=25\n"
                                               "00:00:01:00\tT13S134F43ZZ72E2FC9420FF022174ZZE78B\n"));
    }
    // Searches forward from the smallest time and backward from the largest, so both meet the
    // single caption line. Its time code 00:00:01:00 must come out as one second.
    static void ExpectImported(const ICaptioningRef& inCaptioning)
    {
        ASSERT_TRUE(inCaptioning);
        EXPECT_EQ(inCaptioning->GetFileFormat(), u"MacCaption_MCC V1.0");
        EXPECT_EQ(inCaptioning->GetUUID() + inCaptioning->GetProgram() + inCaptioning->GetCreationDate() +
                      inCaptioning->GetCreationTime(),
                  u"id<Hand>MondayNoon");
        TickTime time = kTime_Min;
        qelcaptioning::BinaryData bytes;
        EXPECT_TRUE(inCaptioning->GetNext608Data(time, bytes));
        EXPECT_EQ(time, TickTime(1.0));
        EXPECT_EQ(bytes, qelcaptioning::BinaryData({0xFC, 0x94, 0x20}));
        EXPECT_TRUE(inCaptioning->GetPrevious708Data(time = kTime_Max, bytes));
        EXPECT_EQ(bytes, qelcaptioning::BinaryData({0xFF, 0x02, 0x21}));
    }
    std::string Save() const
    {
        std::string text;
        mProject->Save({}, text);
        return text;
    }

    /// Calls inCheck with the sequence of the document, once for each road of loading.
    template <class Check> void Load(const std::string& inText, const Check& inCheck) const
    {
        IProjectRef fast, general;
        // One project is loaded from a file by the application, the other from the text by the
        // serializer and then wrapped in a proxy. Both need PostProcessLoad before a check may
        // look at them.
        GetCorvel()->LoadProject(mFolder.Write("Film.vqproj", inText), {}, fast);
        Serializer::LoadObject(inText, ImmutableString::CreateStatic("Project"), {}, general);
        for (const IProjectRef& project : {fast, IProjectRef(ProjectProxy::Create(general))}) {
            project->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, project), {});
            const IMasterClipRef masterClip =
                IClipProjectItemRef(GetItems(project->GetRootProjectItem()).at(0))->GetMasterClip();
            inCheck(ISequenceContentRef(masterClip->GetClip(kMediaType_Video, 0)->GetContent())->GetSequence());
        }
    }

    // The order of these members matters: the library starts first and goes last, and the folder
    // must exist before the project that takes a path from it.
    const StartedLibrary mLibrary;
    const TestFolder mFolder;
    const IProjectRef mProject = MakeProject(mFolder.GetPath("Saved.vqproj"));
    const ISequenceRef mSequence =
        SequenceFactory::CreateSequence(u"Cut", qelmediatypes::kFrameRate_VideoPAL, {0, 0, 1920, 1080},
                                        qelmediatypes::kPixelAspectRatio_Square, qelmediatypes::kFieldType_Progressive);
};

TEST_F(CaptioningTest, ASequenceKeepsCaptionsAndMarkersThroughBothRoadsOfLoading)
{
    SetCaptioningForSequence(mSequence, Import());
    // Listening begins after the captions are set, so the one expected message belongs to the
    // marker.
    Hears<SequenceChangedMessage> messages(mSequence);
    IExecutorRef(mProject)->Execute(GetMarkers(mSequence)->CreateAddMarkerAction(MakeMarker("a", 2)));
    EXPECT_EQ(messages.Take().size(), 1u);
    Load(Save(), [](const ISequenceRef& inSequence) {
        ExpectImported(GetCaptioningFromSequence(inSequence));
        // Asking twice must give the same captioning.
        EXPECT_TRUE(GetCaptioningFromSequence(inSequence) == GetCaptioningFromSequence(inSequence));
        EXPECT_EQ(Describe(GetMarkers(inSequence)), "a@2");
    });
}

TEST_F(CaptioningTest, NoCharacterInTheHeaderOfAFileCostsTheCaptions)
{
    using namespace std::string_literals;
    // The s suffix keeps the zero byte in the string. The header value mixes control characters,
    // an invalid UTF-8 byte, U+FFFF, the end mark of a CDATA section and extra carriage returns,
    // all of which are troublesome in an XML document.
    const std::string text = "File Format=\x01\0\xFF\xEF\xBF\xBF]]>\r\r\nTime Code Rate=25\n"s
                             "00:00:01:00\tT13S134F43ZZ72E2FC9420FF022174ZZE78B\n";
    SetCaptioningForSequence(mSequence, ImportCaptionFile(mFolder.Write("Film.mcc", text)));
    Load(Save(), [](const ISequenceRef& inSequence) {
        const ICaptioningRef captioning = GetCaptioningFromSequence(inSequence);
        // What becomes of the header text is left open; the captions themselves must survive.
        ASSERT_TRUE(captioning);
        TickTime time = kTime_Min;
        qelcaptioning::BinaryData bytes;
        EXPECT_TRUE(captioning->GetNext608Data(time, bytes));
    });
}

TEST_F(CaptioningTest, DamagedCaptionsInADocumentAreReported)
{
    SetCaptioningForSequence(mSequence, Import());
    TestReports reports;
    // Dropping one hex digit leaves the bytes incomplete. The sequence must still load, just
    // without captions, and the damage must be reported.
    Load(std::regex_replace(Save(), std::regex("=fc9420"), "=fc942"),
         [](const ISequenceRef& inSequence) { EXPECT_FALSE(GetCaptioningFromSequence(inSequence)); });
    EXPECT_FALSE(reports.Take().empty());
    // Load has written a project document under this name, so importing it as captions gives
    // nothing.
    EXPECT_FALSE(ImportCaptionFile(mFolder.GetPath("Film.vqproj")));
}

TEST_F(CaptioningTest, SettingAndClearingMakeTheProjectDirty)
{
    const ICaptioningRef captioning = Import();
    mProject->Save(mFolder.GetPath("Saved.vqproj"), /*inUpdate=*/true, {});
    // Saving has to clear the flag first, otherwise the check after setting would prove nothing.
    ASSERT_FALSE(mProject->IsProjectDirty());
    EXPECT_TRUE(SetCaptioningForSequence(mSequence, captioning));
    EXPECT_TRUE(mProject->IsProjectDirty());
    EXPECT_TRUE(SequenceContainsCaptionData(mSequence));
    EXPECT_TRUE(GetCaptioningFromSequence(mSequence) == captioning);

    TestReports reports;
    // An empty captioning is refused and the former one stays; removing captions is the job of
    // ClearCaptioningFromSequence.
    EXPECT_THROW(SetCaptioningForSequence(mSequence, {}), qelcore::config::Error);
    EXPECT_TRUE(GetCaptioningFromSequence(mSequence) == captioning);
    // With no sequence, setting reports success and getting gives nothing.
    EXPECT_TRUE(SetCaptioningForSequence({}, captioning));
    EXPECT_FALSE(GetCaptioningFromSequence({}));

    // Saved again so that the flag can be traced to the clearing.
    mProject->Save(mFolder.GetPath("Saved.vqproj"), /*inUpdate=*/true, {});
    EXPECT_TRUE(ClearCaptioningFromSequence(mSequence));
    EXPECT_TRUE(mProject->IsProjectDirty());
    EXPECT_FALSE(SequenceContainsCaptionData(mSequence));
    EXPECT_FALSE(GetCaptioningFromSequence(mSequence));
}

TEST_F(CaptioningTest, ACloneIsWholeAndIndependentOnAnyThread)
{
    const ICaptioningRef captioning = Import(), clone = captioning->Clone();
    // Clones while the main thread below replaces the data and the format. The UUID isn't changed
    // there, so "id" is right in any round, however the threads interleave.
    std::jthread reader([&] {
        for (int round = 0; round < 100; ++round) EXPECT_EQ(captioning->Clone()->GetUUID(), u"id");
    });
    for (int round = 0; round < 100; ++round) {
        captioning->SetData({});
        captioning->SetFileFormat(u"another format");
    }
    // The clone was taken before the changes and must still hold everything imported. The reader
    // joins at the end of the scope, before the captioning it uses is released.
    ExpectImported(clone);
}

}
}
