/*
 * Writes project documents to a temporary folder, loads them and compares the rebuilt objects or
 * the result code. MakeDocument wraps the fields of numbered shapes into a whole document, Load
 * writes it and reads it through ProjectLoader, and Shape records what it saw while it was read.
 * Other tests save a loaded project again with Serializer, which must give the same text. The last
 * test checks how the start of a file and a setting decide whether the fast reader is used.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredPart.h>
#include <Core/Serializer.h>
#include <Core/TestProgress.h>
#include <Project/ProjectLoader.h>
#include <Serialization/TestDocument.h>
#include <Serialization/TestErrors.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/RegistryKey.h>
#include <UlvoFoundation/TestFolder.h>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <stdexcept>

using namespace CV;

namespace {

constexpr char kShapeID[] = "6b0d5f6e-8c39-4b52-9a52-0d1a3cb5e3a1",
               kUniqueShapeID[] = "6b0d5f6e-8c39-4b52-9a52-0d1a3cb5e3a2";
constexpr char kUID[] = "00112233-4455-6677-8899-aabbccddeeff";

class Shape : public ISerializeable { // refers to other shapes, all kept by what the test holds
    ULVO_OBJECT(Shape, ISerializeable, Shape)
public:
    static constexpr Guid kInterfaceID{"2A7FA3B2-7C3C-4AC5-8B5E-3D3D5B6B9C11"};
    static constexpr StoredClass kStored{"Shape", Guid(kShapeID), 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        // The limits behind two of the result codes below: an object stored with version 1 is too
        // old, one with version 4 too new.
        ioPart.RequireVersion(2, "Shape", 3);
        ioPart.Value("Name", mName);
        ioPart.Object("Next", mNext);
        ioPart.Objects("Parts", "Part", mParts);
        // Noted during reading and not afterwards, so a test can tell whether the next object
        // already had its name when this one received it.
        mNameOfNext = mNext ? mNext->mName : u"";
        if (sOnRead) sOnRead(*this);
    }
    UTF16String mName = u"untouched", mNameOfNext;
    InterfaceRef<Shape> mNext;
    std::vector<InterfaceRef<Shape>> mParts;
    // Shared by all shapes and called at the end of each Serialize, which lets a test throw from
    // the middle of a load. The fixture empties it again so that it does not reach into the next
    // test.
    static inline std::function<void(Shape&)> sOnRead;
};

// Adds just the identity that an ObjectURef attribute looks for. Fields and version limits come
// from Shape, whose Serialize it inherits.
class UniqueShape : public Shape, public IUniqueSerializeable {
    ULVO_DERIVED_OBJECT(UniqueShape, Shape, IUniqueSerializeable)
public:
    Guid GetUniqueID() override { return mID; }
    void SetUniqueID(const Guid& inID) override { mID = inID; }

private:
    Guid mID;
};

class ProjectLoaderTest : public testing::Test {
protected:
    ProjectLoaderTest()
    {
        // The documents name classes by ClassID, so the factory must know both before anything is
        // loaded.
        Ulvo::ClassFactory::RegisterUlvoClass<Shape>(Guid(kShapeID), "Shape");
        Ulvo::ClassFactory::RegisterUlvoClass<UniqueShape>(Guid(kUniqueShapeID), "UniqueShape");
    }
    ~ProjectLoaderTest() override { Shape::sOnRead = {}; }
    void Write(const std::string& inText)
    {
        Ulvo::File::Delete(mPath); // writing over a file waits for the disk
        mFolder.Write("Film.vqproj", inText);
    }
    // Loads a document and keeps the project in mProject. The old project is dropped first, so
    // after a failure mProject is empty, and an object must come back exactly when the result is
    // 0.
    Result Load(const std::string& inText, const IProgressRef& inProgress = {})
    {
        Write(inText);
        mProject.Clear();
        UlvoUnknownRef object;
        const Result result = ProjectLoader::LoadProject(mPath, inProgress, object);
        EXPECT_EQ(bool(object), result == 0);
        if (object) mProject = InterfaceRef<Shape>(object);
        return result;
    }
    // inObjects: number and fields of each
    static std::string MakeDocument(const std::vector<std::pair<int, std::string>>& inObjects,
                                    std::string_view inVersion = "3")
    {
        // The header names object 1 as the project, so a document whose objects lack number 1 has
        // no project and fails to load.
        std::string text =
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<ArdentisData Version=\"3\">\n\t<Project ObjectRef=\"1\"/>\n";
        for (const auto& [id, fields] : inObjects) {
            text += "\t<Shape ObjectID=\"" + std::to_string(id) + "\" ClassID=\"" + kShapeID + "\" Version=\"" +
                    std::string(inVersion) + "\">\n" + fields + "\t</Shape>\n";
        }
        return text + "</ArdentisData>\n";
    }
    const TestFolder mFolder;
    const UTF16String mPath = mFolder.GetPath("Film.vqproj");
    InterfaceRef<Shape> mProject;
};

TEST_F(ProjectLoaderTest, RebuildsWhatObjectsReferTo)
{
    // Objects 1 and 3 refer to each other, number 9 does not exist, and object 2 leads to the
    // unique object by its UID instead of by a number.
    std::string text = MakeDocument({{1, "<Name>root</Name><Next ObjectRef=\"3\"/>"
                                         "<Parts Version=\"1\"><Part Index=\"0\" ObjectRef=\"2\"/><Part Index=\"1\" "
                                         "ObjectRef=\"9\"/><Part Index=\"2\" ObjectRef=\"3\"/></Parts>"},
                                     {2, std::string("<Name>leaf</Name><Next ObjectURef=\"") + kUID + "\"/>"},
                                     {3, "<Name>circle</Name><Next ObjectRef=\"1\"/>"}});
    // The last "</" starts the end tag of the root, so the extra object lands inside it. Its
    // element is called Other: the class follows from ClassID and not from the element's name.
    text.insert(text.rfind("</"), std::string("<Other ObjectUID=\"") + kUID + "\" ClassID='" + kUniqueShapeID +
                                      "' Version=\"3\"><Name>unique</Name></Other>");
    TestReports reports;
    ASSERT_EQ(Load(text), 0);
    // A reference to the missing number 9 is reported but does not fail the load.
    EXPECT_EQ(reports.Take().front(), "assertion it != mIDObjects.end(): ");
    EXPECT_EQ(mProject->mName, u"root");
    EXPECT_EQ(mProject->mNameOfNext, u"circle"); // another object is whole when one gets it
    EXPECT_TRUE(mProject->mNext->mNext == mProject);
    EXPECT_EQ(mProject->mNext->mNameOfNext, u"root");
    ASSERT_EQ(mProject->mParts.size(), 2u); // the missing one is left out
    EXPECT_TRUE(mProject->mParts[1] == mProject->mNext);
    const InterfaceRef<Shape> unique = mProject->mParts[0]->mNext;
    EXPECT_EQ(unique->mName, u"unique");
    EXPECT_EQ(IUniqueSerializeableRef(unique)->GetUniqueID(), Guid(kUID));
    // The two shapes hold each other; without this cut neither would ever be released.
    mProject->mNext->mNext.Clear();
}

TEST_F(ProjectLoaderTest, GivesTheObjectsThatTheGeneralRoadGives)
{
    TestDocument::RegisterClasses();
    const ImmutableString key = ImmutableString::CreateStatic("Project");
    const auto outer = MakeObject<TestDocument::Shape>(u"outer"), part = MakeObject<TestDocument::Shape>(u"part"),
               other = MakeObject<TestDocument::Shape>(u"other");
    const auto owner = MakeObject<TestDocument::NestedShape>(u"owner");
    const auto unique = MakeObject<TestDocument::UniqueShape>(u"unique");
    outer->mParts = {owner, unique, other};
    owner->mParts = {part, unique, part}; // numbered inside its own element
    // The first part of owner is part itself, so this object refers to itself.
    part->mNext = owner->mParts[0];
    unique->mNext = other;
    std::string nested;
    ASSERT_EQ(Serializer::SaveObject(outer, key, {}, 1, nested), kResult_DocumentDone);
    // Each text is loaded and saved again. As the saved text must equal the one that was read, any
    // lost field, changed order or object that was wrongly doubled would show.
    for (const std::string& text : {std::string(TestDocument::kText), nested}) {
        Write(text);
        UlvoUnknownRef object;
        ASSERT_EQ(ProjectLoader::LoadProject(mPath, {}, object), 0);
        std::string again;
        ASSERT_EQ(Serializer::SaveObject(object, key, {}, 1, again), kResult_DocumentDone);
        EXPECT_EQ(again, text);
    }
    TestDocument::BreakCircles();
}

// More names and longer texts than usual, while a save and a load keep them packed.
TEST_F(ProjectLoaderTest, ObjectsWaitWithAllThatIsInThem)
{
    TestDocument::RegisterClasses();
    const auto sample = TestDocument::MakeSample();
    const auto kept = std::make_shared<OutputValueTree>();
    for (UInt32 number = 0; number < 40000; ++number)
        kept->mRoot.CreateValue(NumberedKey("Name", number), -1, std::to_string(number));
    // These lengths lie on both sides of 8192, so a limit at that size is met just below, exactly
    // and just above.
    for (UInt32 size = 8190; size <= 8193; ++size)
        kept->mRoot.CreateValue(NumberedKey("Long", size), -1, std::string(size, 'x'));
    sample->mKept = kept;
    sample->mData = BinaryData(std::vector<UInt8>(100000, 7));
    const ImmutableString key = ImmutableString::CreateStatic("Project");
    std::string text, again;
    ASSERT_EQ(Serializer::SaveObject(sample, key, {}, 1, text), kResult_DocumentDone);
    // The values were created by rising number but are written in the order of their names as
    // text, where Name39999 stands before Name4.
    EXPECT_NE(text.find("\n\t\t\t<Name39999>39999</Name39999>\n\t\t\t<Name4>4</Name4>\n"), text.npos);
    EXPECT_NE(text.find("<Long8192>" + std::string(8192, 'x') + "</Long8192>"), text.npos);
    Write(text);
    UlvoUnknownRef object;
    ASSERT_EQ(ProjectLoader::LoadProject(mPath, {}, object), 0);
    EXPECT_TRUE(InterfaceRef<TestDocument::Sample>(object)->mData == sample->mData);
    ASSERT_EQ(Serializer::SaveObject(object, key, {}, 1, again), kResult_DocumentDone);
    EXPECT_TRUE(again == text);
    TestDocument::BreakCircles();
}

TEST_F(ProjectLoaderTest, ReadsLongListsWhateverTheyReferTo)
{
    std::vector<std::pair<int, std::string>> objects{{1, "<Parts Version=\"1\">"}};
    for (int id = 2; id <= 100; ++id) { // each refers to itself twice, and every tenth is missing
        const std::string reference = " ObjectRef=\"" + std::to_string(id) + "\"/>";
        objects[0].second += "<Part Index=\"" + std::to_string(id - 2) + "\"" + reference;
        // The fields A, B and C are never asked for by Shape, and no object has the UID that C
        // names. Neither may disturb the load.
        if (id % 10 != 0)
            objects.emplace_back(id, "<Name>" + std::to_string(id) + "</Name><A" + reference + "<B" + reference +
                                         "<C ObjectURef=\"" + kUID + "\"/>");
    }
    objects[0].second += "</Parts>";
    TestReports reports;
    ASSERT_EQ(Load(MakeDocument(objects)), 0);
    // Of the numbers 2 to 100 ten are missing, which leaves 89 parts. The first entry of objects
    // is the project itself, hence the minus one and the part + 1 below.
    ASSERT_EQ(mProject->mParts.size(), objects.size() - 1);
    for (std::size_t part = 0; part < mProject->mParts.size(); ++part)
        EXPECT_EQ(mProject->mParts[part]->mName, qelcore::utility::NumberToString(objects[part + 1].first));
}

TEST_F(ProjectLoaderTest, ALongNumberIsNotReadForEveryItemThatLeadsToIt)
{
    constexpr int kLast = 4000;
    const std::string last = std::to_string(kLast);
    std::vector<std::pair<int, std::string>> objects{{1, "<Parts Version=\"1\">"}};
    for (int id = 2; id < kLast; ++id) {
        objects[0].second +=
            "<Part Index=\"" + std::to_string(id - 2) + "\" ObjectRef=\"" + std::to_string(id) + "\"/>";
        objects.emplace_back(id, "<Unread ObjectRef=\"" + last + "\"/>");
    }
    objects[0].second += "</Parts>";
    // The zeros in front make the number 300000 characters longer without changing its value. If
    // it were read again for each of the 3998 items that lead here, that would be about 1.2
    // billion characters.
    objects.emplace_back(kLast, "<Unread ObjectRef=\"" + std::string(300000, '0') + last + "\"/>");
    // std::clock counts the processor time of this process, so waiting for the disk or for other
    // programs hardly matters.
    const std::clock_t start = std::clock();
    EXPECT_EQ(Load(MakeDocument(objects)), 0);
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC); // it takes a hundredth of that, or minutes
}

TEST_F(ProjectLoaderTest, TextsComeBackAsAnyReaderGivesThem)
{
    // Longer than two blocks of 256 << 10 = 262144 bytes, the size that the next test works
    // around.
    const std::string longText(700000, 'x');
    // Pairs of fields and the name they must give. Line ends become \n unless they are written as
    // character references, comments vanish and join the text around them, CDATA keeps its escapes
    // unresolved, and of two names the first counts. An empty element empties the name, while a
    // missing one leaves it untouched.
    const std::pair<std::string, UTF16String> texts[] = {
        {"<Name>a\r\n\tb\rc\n</Name>", u"a\n\tb\nc\n"},
        {"<Name>&#13;&#10;&amp;lt;</Name>", u"\r\n&lt;"},
        {"<Name>a<!-- <b> -- -->b</Name>", u"ab"},
        {"<Name><![CDATA[<a>&amp;\r\n]]]]><![CDATA[>]]>!</Name>", u"<a>&amp;\n]]>!"},
        {"<Name></Name>", u""},
        {"<Name/>", u""},
        {"", u"untouched"},
        {"<Name a='>' b = \"/\" >x</Name >", u"x"},
        {"<Name>" + longText + "</Name>", UTF16String(700000, u'x')},
        {"<Name>1</Name><Name>2</Name>", u"1"},
        {"<A/><A/><A/><Nam>1</Nam><A/><A/><A/><Name>2</Name>", u"2"}, // begins as the name that is expected

        {"stray<Name>x</Name>text<![CDATA[ ]]></Other><?and more?>", u"x"}};
    for (const auto& [fields, name] : texts) {
        ASSERT_EQ(Load(MakeDocument({{1, fields}})), 0) << fields.substr(0, 99);
        EXPECT_EQ(mProject->mName, name) << fields.substr(0, 99);
    }
}

TEST_F(ProjectLoaderTest, ReadsOnWhereverABlockEnds)
{
    const std::string fields =
        "<Name a=\"1\">a&amp;b<!--c-->\r\n</Name><Parts Version=\"1\"><Part Index=\"0\" ObjectRef=\"1\"/></Parts>\n";
    for (std::size_t size = 0; size <= fields.size(); ++size) {
        const std::string start = MakeDocument({{1, ""}});
        const std::size_t place = start.find("\t</Shape>");
        // Moves the fields so that byte 262144 falls after their first size + 1 characters. As
        // size grows, the border passes through tags, attributes, the escape, the comment and the
        // \r\n pair.
        const std::string filler((256 << 10) - 1 - place - size, ' ');
        ASSERT_EQ(Load(start.substr(0, place) + filler + fields + start.substr(place)), 0) << size;
        EXPECT_EQ(mProject->mName, u"a&b\n") << size;
        ASSERT_EQ(mProject->mParts.size(), 1u) << size;
        // The project is its own part here, so it would keep itself alive if the list were not
        // emptied.
        mProject->mParts.clear();
    }
}

TEST_F(ProjectLoaderTest, DamagedDocumentsGiveAResultAndNoObject)
{
    const std::string good = MakeDocument({{1, "<Name>root</Name><Next ObjectRef=\"2\"/>"}, {2, "<Name>a</Name>"}});
    TestReports reports;
    // Each shorter beginning of the document must fail. The loop stops before good.size() - 1,
    // because there just the final line break is missing and the document is complete.
    for (std::size_t size = 0; size < good.size() - 1; ++size) EXPECT_EQ(Load(good.substr(0, size)), -1) << size;
    std::string nested;
    // 100000 start tags without an end tag: the depth has to be refused with a result before it
    // uses up the stack.
    for (int depth = 0; depth < 100000; ++depth) nested += "<Part Version=\"1\">";
    // Damage to the text itself gives -1, while wrong versions, an unknown class and endless
    // nesting have results of their own. Reference number 0 is an error, unlike a number that
    // merely has no object. The class case may take its position from good, since both documents
    // are equal up to the first ClassID.
    const std::tuple<const char*, std::string, Result> documents[] = {
        {"a value with elements", MakeDocument({{1, "<Name><b>c</b></Name>"}}), -1},
        {"a tag in a tag", MakeDocument({{1, "<Name <b>c</Name>"}}), -1},
        {"a name that needs encoding", MakeDocument({{1, "<N\xC3\xA4me>c</N\xC3\xA4me>"}}), -1},
        {"a reference to nothing", MakeDocument({{1, "<Next ObjectRef=\"0\"/>"}}), -1},
        {"a zero byte", MakeDocument({{1, "<Name>a" + std::string(1, '\0') + "</Name>"}}), -1},
        {"nothing but zeros", std::string(2000000, '\0'), -1},
        {"a document type", "<!DOCTYPE x>" + good, -1},
        {"no project", MakeDocument({{2, ""}}), -1},
        {"another root", "<Shapes Version=\"3\"></Shapes>", -1},
        {"an old object", MakeDocument({{1, ""}}, "1"), kResult_ObjectVersionTooOld},
        {"a new object", MakeDocument({{1, ""}}, "4"), kResult_ObjectVersionTooNew},
        {"no class", MakeDocument({{1, ""}}).replace(good.find(kShapeID), 4, "ffff"), kResult_DocumentUnreadable},
        {"elements without end", MakeDocument({{1, nested}}), kResult_DocumentUnreadable}};
    for (const auto& [name, text, result] : documents) EXPECT_EQ(Load(text), result) << name;
    UlvoUnknownRef object;
    EXPECT_EQ(ProjectLoader::LoadProject(u"/none/at/all", {}, object), -1);
}

TEST_F(ProjectLoaderTest, ChainsOfObjectsWithoutEndAreRefused)
{
    for (const int step :
         {1, -1}) { // read one inside the other, or one after the other and then dropped one inside the other
        // The project refers to none of the others, yet the load must fail, so objects that
        // nothing leads to from the project count as well.
        std::vector<std::pair<int, std::string>> objects{{1, ""}};
        // With step 1, object 2 names 3, 3 names 4 and so on up to 60001, which does not exist.
        // With step -1, each names the one before it, down to the project.
        for (int id = 2; id <= 60000; ++id)
            objects.emplace_back(id, "<Next ObjectRef=\"" + std::to_string(id + step) + "\"/>");
        TestReports reports;
        EXPECT_EQ(Load(MakeDocument(objects)), kResult_DocumentUnreadable);
    }
}

TEST_F(ProjectLoaderTest, WhateverAClassThrowsBecomesAResult)
{
    TestReports reports;
    for (const char* fields : {"", "<Next ObjectRef=\"1\"/>"}) { // at its end tag, or after the file
        for (const auto& [error, result] : kErrorsOfReading) {
            Shape::sOnRead = [&error = error](Shape& ioShape) {
                // In the second round the shape refers to itself. The exception would leave that
                // circle behind, so it is cut before the throw.
                ioShape.mNext.Clear();
                error();
            };
            EXPECT_EQ(Load(MakeDocument({{1, fields}})), result);
        }
    }
}

TEST_F(ProjectLoaderTest, ReportsProgressAndStopsWhenItIsCanceled)
{
    const std::string text =
        MakeDocument({{1, "<Next ObjectRef=\"2\"/>"}, {2, "<Name>" + std::string(5000, 'x') + "</Name>"}});
    auto progress = MakeObject<TestProgress>();
    EXPECT_EQ(Load(text, IProgressRef(progress)), 0);
    EXPECT_EQ(progress->mRanges, "1/4\n 3/1\n  1/6\n 1/1\n  1/2\n");
    // The steps made add up to the two innermost ranges above, 6 and 2.
    EXPECT_EQ(progress->mSteps, 6 + 2);
    EXPECT_EQ(progress->mDepth, 0);

    // Now the progress cancels during the load. The depth must still return to 0, so ranges that
    // were open at that moment have to be closed on the way out.
    progress = MakeObject<TestProgress>(/*inLastStep=*/1);
    EXPECT_EQ(Load(text, IProgressRef(progress)), kResult_Canceled);
    EXPECT_EQ(progress->mDepth, 0);
}

TEST_F(ProjectLoaderTest, ChoosesTheRoadByTheFirstKilobyte)
{
    // Start of the file, size it is filled up to, whether the fast reader is chosen, and the
    // version reported. The version starts as 7, so 7 means that none was reported. A file below
    // 1024 bytes or with another encoding than UTF-8 reports none, 22 is fast and 21 is not though
    // it is reported, and a Version counts just inside the Project tag and in quotes.
    const std::tuple<const char*, std::size_t, bool, SInt32> starts[] = {
        {"<Project ObjectID=\"1\" ClassID=\"x\" Version=\"22\">", 1024, true, 22},
        {"<Project ObjectID=\"1\" ClassID=\"x\" Version=\"30\">", 1023, false, 7},
        {"<?xml version=\"1.0\" encoding=\"UTF-8\"?><Project ObjectID=\"1\" Version=\"30\">", 5000, true, 30},
        {"<?xml version='1.0' encoding = 'utf-8'?><Project ObjectID=\"1\" Version=\"30\">", 5000, true, 30},
        {"<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><Project ObjectID=\"1\" Version=\"30\">", 5000, false, 7},
        {"<Data/><encoding a=\"x\"/><Project ObjectID=\"1\" Version=\"30\">", 5000, true, 30},
        {"<Project ObjectID=\"1\" ClassID=\"x\" Version=\"21\">", 5000, false, 21},
        {"<Project ObjectID=\"1\" Version=x> \"30\"", 5000, false, 7},
        {"<Project ObjectID=\"1\" Version=\"x\">", 5000, false, 0},
        {"<Project ObjectID=\"1\"> Version=\"30\"", 5000, false, 7},
        {"<Sequence Version=\"30\">", 5000, false, 7}};
    for (const auto& [start, size, isFast, loadedVersion] : starts) {
        std::string text = start;
        text.resize(size, ' ');
        Write(text);
        SInt32 version = 7;
        EXPECT_EQ(ProjectLoader::ShouldUseFastReader(mPath, version), isFast) << start;
        EXPECT_EQ(version, loadedVersion) << start;
    }

    std::string text = std::get<0>(starts[0]);
    text.resize(1024, ' ');
    Write(text);
    // Settings are stored below this folder, so it must be redirected before the key is created;
    // otherwise the test would write into the settings of the user.
    setenv("XDG_CONFIG_HOME", mFolder.GetNative().c_str(), 1);
    Ulvo::RegistryKey settings;
    settings.Create(Ulvo::GetRegistryBaseKey());
    // Switching off and then on again within one process shows that the setting is looked up at
    // each call. While it is off, the version is not reported either.
    for (const UInt32 isDisabled : {1, 0}) {
        settings.SetUInt32Value(u"DisableNewSerialization", isDisabled);
        SInt32 version = 7;
        EXPECT_EQ(ProjectLoader::ShouldUseFastReader(mPath, version), isDisabled == 0);
        EXPECT_EQ(version, isDisabled ? 7 : 22);
    }
    unsetenv("XDG_CONFIG_HOME");
}

}
