/*
 * Tests saving, loading and cloning through Serializer, with files in a temporary folder and with
 * documents kept as text. The fixture registers the classes, makes a folder for each test, and
 * afterwards removes it and cuts the references between the shapes still alive. Failures are
 * provoked by two helpers: Progress cancels a run or ends the process at a chosen step, and
 * Trouble calls a function chosen by the test whenever it is written or read. That function is
 * static and has to be set before such an object is saved or loaded.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <Core/Serializer.h>
#include <Corvel/TestLibraryForAll.h>
#include <Serialization/TestDocument.h>
#include <Serialization/TestErrors.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <new>
#include <qelcore/TestReports.h>
#include <sstream>
#include <stdexcept>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace TestDocument;

namespace {

const ImmutableString kKey = ImmutableString::CreateStatic("Shape");

// Writes the calls down as text and can stop the run. StartRange(1, 3), three times Advance(1) and
// EndRange give "(1/3 1 1 1 )".
class Progress : public IProgress {
    ULVO_OBJECT(Progress, IProgress)
public:
    void StartRange(SInt64 inParentSteps, SInt64 inSteps) override
    {
        mCalls << "(" << inParentSteps << "/" << inSteps << " ";
    }
    bool Advance(SInt64 inSteps) override
    {
        mCalls << inSteps << " ";
        // Counting begins at 1, so the default mStopAt of 0 lets a run go on to its end. The
        // answer true cancels it.
        if (++mStep != mStopAt) return false;
        // std::_Exit runs no destructors and no exit handlers, so the save gets no chance to tidy
        // up. The parent process looks for the 7.
        if (mKills) std::_Exit(7);
        return true;
    }
    void EndRange() override { mCalls << ")"; }
    std::ostringstream mCalls;
    int mStep = 0, mStopAt = 0;
    bool mKills = false;
};

// A shape that misbehaves when it is written or read.
class Trouble : public Shape {
    ULVO_DERIVED_OBJECT(Trouble, Shape, ISerializeable)
public:
    static constexpr StoredClass kStored{"Trouble", Guid("7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A07"), 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Does not call Shape::Serialize, so no fields are stored. With an empty sMake this would
    // throw std::bad_function_call.
    void Serialize(StoredPart& ioPart) override { sMake(); }
    // Static because loading and cloning create new objects, which a test cannot reach beforehand.
    // It keeps its value until it is set again.
    static inline std::function<void()> sMake;
};

class SerializerTest : public testing::Test {
protected:
    SerializerTest()
    {
        RegisterClasses();
        Ulvo::ClassFactory::RegisterUlvoClass<Trouble>(Trouble::kStored.mClassID, Trouble::kStored.mName);
        std::filesystem::create_directory(mFolder);
    }
    ~SerializerTest() override
    {
        std::filesystem::remove_all(mFolder);
        // Shapes in a circle would outlive the test and still count in Shape::sAll, whose size
        // ends a loop in one of the tests.
        BreakCircles();
    }
    static Result Save(const UlvoUnknownRef& inObject, const std::filesystem::path& inPath,
                       const IProgressRef& inProgress = {})
    {
        return Serializer::SaveObject(inObject, kKey, inPath.u16string(), inProgress, 5);
    }
    static std::string Read(const std::filesystem::path& inPath)
    {
        std::ostringstream text;
        text << std::ifstream(inPath).rdbuf();
        return text.str();
    }
    // Counts what lies directly in the folder under any name, so a temporary file left behind
    // there shows up too.
    std::size_t CountFiles() const { return std::distance(std::filesystem::directory_iterator(mFolder), {}); }

    const std::filesystem::path mFolder =
        Ulvo::PathUtils::ToNativePath(Ulvo::File::MakeUniqueTempPath(u"SerializerTest"));
    const std::filesystem::path mOldPath = mFolder / "Old.vqproj", mNewPath = mFolder / "New.vqproj";
};

// A document of shapes: number and fields of each. The first one is its object.
std::string MakeDocument(const std::vector<std::pair<int, std::string>>& inShapes)
{
    // The reference is to number 1 wherever that shape stands in the list; a list without it gives
    // a reference to nothing. Fields go in as they are, without escaping.
    std::string text = "<ArdentisData Version=\"3\"><Shape ObjectRef=\"1\"/>";
    for (const auto& [id, fields] : inShapes)
        text += "<Shape ObjectID=\"" + std::to_string(id) +
                "\" ClassID=\"7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02\" Version=\"3\">" + fields + "</Shape>";
    return text + "</ArdentisData>";
}

TEST_F(SerializerTest, ASaveThatFailsLeavesWhatWasThere)
{
    const auto good = MakeObject<Shape>(u"good"), bad = MakeObject<Shape>(u"bad");
    ASSERT_EQ(Save(good, mOldPath), 0);
    const std::string before = Read(mOldPath);
    EXPECT_NE(before.find("good"), before.npos);
    // The long name takes the file past the limit of 300000 bytes set below. Trouble lets each
    // case choose what happens while it is written.
    bad->mParts = {MakeObject<Shape>(UTF16String(500000, u'x')), MakeObject<Trouble>()};

    // Runs the same failing save over an existing file and towards a new one. Each range of
    // progress that was started must also be ended, the old text must stay, and no second file may
    // remain.
    const auto fail = [&](Result inResult, int inStopAt = 0) {
        for (const std::filesystem::path& path : {mOldPath, mNewPath}) {
            const auto progress = MakeObject<Progress>();
            progress->mStopAt = inStopAt;
            EXPECT_EQ(Save(bad, path, progress), inResult);
            const std::string calls = progress->mCalls.str();
            EXPECT_EQ(std::count(calls.begin(), calls.end(), '('), std::count(calls.begin(), calls.end(), ')'))
                << calls;
        }
        EXPECT_EQ(Read(mOldPath), before);
        EXPECT_EQ(CountFiles(), 1u);
    };
    Trouble::sMake = [] {};
    for (const int step : {1, 4}) fail(kResult_Canceled, step);
    Trouble::sMake = [] { throw std::bad_alloc(); };
    fail(Ulvo::kResult_OutOfMemory);
    // Unlike std::bad_alloc, this exception reaches the caller of the save. Still no file may be
    // left over.
    Trouble::sMake = [] { throw std::logic_error("a class's own"); };
    for (const std::filesystem::path& path : {mOldPath, mNewPath}) EXPECT_THROW(Save(bad, path), std::logic_error);
    EXPECT_EQ(CountFiles(), 1u);

    Trouble::sMake = [] {};
    // Writing past the limit raises SIGXFSZ, which ends the process by default. When it is
    // ignored, the write fails with an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    ::getrlimit(RLIMIT_FSIZE, &limit);
    // Lowers just the soft limit, since a process without privileges could not raise the hard one
    // again afterwards.
    const rlimit full{300000, limit.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &full);
    fail(Ulvo::kResult_Failure);
    ::setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, handler);

    EXPECT_EQ(Save(good, mFolder / "none" / "New.vqproj"), kResult_FileNotCreated);
    for (const std::filesystem::path& path : {mOldPath, mNewPath}) EXPECT_EQ(Save(bad, path), 0);
    EXPECT_EQ(Read(mOldPath), Read(mNewPath));
    EXPECT_NE(Read(mOldPath), before);
    EXPECT_EQ(CountFiles(), 2u);
}

TEST_F(SerializerTest, TheEndOfTheProcessLeavesWhatWasThere)
{
    const auto shape = MakeObject<Shape>(u"old"), large = MakeObject<Shape>(UTF16String(500000, u'x'));
    ASSERT_EQ(Save(shape, mOldPath), 0);
    const std::string before = Read(mOldPath);
    shape->mParts = {large};
    // Each child counts in its own copy of this object, so mStep is still 0 for the second path.
    const auto progress = MakeObject<Progress>();
    progress->mStopAt = 2; // the large one is in the file
    progress->mKills = true;
    for (const std::filesystem::path& path : {mOldPath, mNewPath}) {
        const pid_t process = ::fork();
        if (process == 0) {
            Save(shape, path, progress);
            // Reached if the save was not stopped, and the 0 then fails the check for 7. Leaving
            // by std::_Exit also keeps the child out of the fixture's destructor, which would
            // remove the folder the parent still needs.
            std::_Exit(0);
        }
        int status = 0;
        ASSERT_EQ(::waitpid(process, &status, 0), process);
        EXPECT_EQ(WEXITSTATUS(status), 7);
    }
    // A process that ends like this removes nothing it had begun, so the two names are checked
    // here and not the number of files.
    EXPECT_EQ(Read(mOldPath), before);
    EXPECT_FALSE(std::filesystem::exists(mNewPath));
}

TEST_F(SerializerTest, ABareNameIsAFileOfTheWorkingFolder)
{
    const std::filesystem::path folder = std::filesystem::current_path();
    // The name passed below has no folder part. As TMPDIR is unusable too, a save that made its
    // temporary file there would fail.
    std::filesystem::current_path(mFolder);
    ::setenv("TMPDIR", "/proc", 1); // nothing can be made there
    EXPECT_EQ(Save(MakeObject<Shape>(u"a"), mNewPath.filename()), 0);
    ::unsetenv("TMPDIR");
    std::filesystem::current_path(folder);
    EXPECT_NE(Read(mNewPath).find("<Name>a</Name>"), std::string::npos);
}

TEST_F(SerializerTest, ReportsItsProgress)
{
    const auto shape = MakeObject<Shape>(u"a");
    shape->mParts = {MakeObject<Shape>(u"b")};
    auto progress = MakeObject<Progress>();
    ASSERT_EQ(Save(shape, mNewPath, progress), 0);
    EXPECT_EQ(progress->mCalls.str(), "(1/5 )(1/3 1 1 1 )"); // nodes, of which there are none; elements with parts
    progress = MakeObject<Progress>();
    InterfaceRef<Shape> loaded;
    ASSERT_EQ(Serializer::LoadObject(mNewPath.u16string(), kKey, progress, loaded), 0);
    const std::string size = std::to_string(Read(mNewPath).size());
    // Reading counts bytes: one step of the whole size, then one of 0. Three steps of 1 follow in
    // a second range, and an outer range of two steps holds both.
    EXPECT_EQ(progress->mCalls.str(), "(1/2 (1/" + size + " " + size + " 0 )(1/3 1 1 1 ))");
    // Five is the number of Advance calls in the text above: the size, the 0 and three times 1. A
    // cancel at each of them must leave the reference empty.
    for (int step = 1; step <= 5; ++step) {
        progress = MakeObject<Progress>();
        progress->mStopAt = step;
        InterfaceRef<Shape> none;
        EXPECT_EQ(Serializer::LoadObject(mNewPath.u16string(), kKey, progress, none), kResult_Canceled) << step;
        EXPECT_FALSE(none);
    }
}

TEST_F(SerializerTest, ReadsEveryVersionOfTheFormat)
{
    const std::string id = "7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02";
    // The first document has the root name and the lower-case attributes of version 2.5. In the
    // second, the extra characters in '7x' and after the class ID are passed over. The third puts
    // shape 2 before shape 1. In the last, the stray text and the comment drop out, \r\n becomes
    // \n, and the CDATA part and &#x41; join the rest, which gives " a\nb <d>A".
    const std::pair<std::string, UTF16String> documents[] = {
        {"<ardentis.xml.root version='2.5'><Shape objectid='7'/><Shape objectid='7' classid='" + id +
             "' version='3'><Name>2</Name></Shape></ardentis.xml.root>",
         u"2"},
        {"<ArdentisData Version='4'><Shape ObjectRef='7x'/><Shape ObjectID='7' ClassID='" + id +
             "more' Version='3'><Name>4</Name></Shape></ArdentisData>",
         u"4"},
        {MakeDocument({{2, "<Name>by its number</Name>"}, {1, "<Next ObjectRef='2'/><Name>1</Name>"}}), u"1"},
        {MakeDocument(
             {{1,
               "stray<Name Index='1' version='3'> a\r\nb <!-- c --><![CDATA[<d>]]>&#x41;</Name><Name>second</Name>"}}),
         u" a\nb <d>A"}};
    TestReports reports;
    for (const auto& [text, name] : documents) {
        InterfaceRef<Shape> shape;
        ASSERT_EQ(Serializer::LoadObject(text, kKey, {}, shape), 0) << text;
        EXPECT_EQ(shape->mName, name);
    }
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion success: "}); // of the second name
}

TEST_F(SerializerTest, DamagedDocumentsGiveAResultAndNoObject)
{
    TestReports reports;
    // The reference starts with an object in it, because a failed load must leave that object
    // there and not clear it.
    const auto load = [](const std::string& inText) {
        const auto before = MakeObject<Shape>();
        InterfaceRef<Shape> shape = before;
        const Result result = Serializer::LoadObject(inText, kKey, {}, shape);
        EXPECT_TRUE(shape.Get() == before.Get()) << inText.substr(0, 500);
        return result;
    };
    const std::string good = MakeDocument({{1, "<Name>a</Name><Next ObjectRef='2'/>"}, {2, "<Name>b</Name>"}});
    for (std::size_t size = 0; size < good.size(); ++size)
        EXPECT_EQ(load(good.substr(0, size)), kResult_DocumentMalformed) << size;

    std::string nested;
    for (int depth = 0; depth < 100000; ++depth) nested += "<Part Version='1'>";

    // Shape never asks for a field called Data. The errors expected below therefore come from
    // reading the document, not from the class.
    const auto binary = [](const std::string& inAttributes, const std::string& inText) {
        return "<Data " + inAttributes + ">" + inText + "</Data>";
    };
    // A DOCTYPE is enough for kResult_DocumentMalformed, with entities or without. The checksum
    // '1' is wrong for the bytes given with it; kText has the same bytes with their right one,
    // 3478947907.
    const std::tuple<std::string, Result> documents[] = {
        {"<Other Version='3'/>", kResult_DocumentMalformed},
        {"<ArdentisData/>", kResult_DocumentVersion},
        {"<ArdentisData Version='1'/>", kResult_DocumentVersion},
        {"<ArdentisData Version='3'/>", kResult_DocumentUnreadable}, // nothing under the key
        {"<ArdentisData Version='3'><Shape>text</Shape></ArdentisData>", kResult_DocumentUnreadable},
        {"<ArdentisData Version='3'><Shape ObjectRef='0'/></ArdentisData>", kResult_DocumentMalformed},
        {"<ArdentisData Version='3'><Shape ObjectRef='1'/><Shape ObjectID='1' Version='3'/></ArdentisData>",
         kResult_DocumentMalformed},
        {"<ArdentisData Version='3'><Shape ObjectRef='1'/><Shape ObjectID='1' ClassID='?' Version='3'/></ArdentisData>",
         kResult_DocumentMalformed},
        {"<ArdentisData Version='3'><Shape ObjectRef='1'/><Shape ObjectID='1' "
         "ClassID='ffffffff-2d59-4e0b-9e6f-6b6a5d3c9a02' Version='3'/></ArdentisData>",
         kResult_DocumentUnreadable},
        {"<ArdentisData Version='3'><Shape ObjectURef='7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02'/>"
         "<Shape ObjectUID='7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02' ClassID='7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02' "
         "Version='3'/></ArdentisData>",
         kResult_DocumentUnreadable}, // its class knows no such ID
        {MakeDocument({{2, ""}}), kResult_DocumentUnreadable},
        {MakeDocument({{1, "<Name>a<b/></Name>"}}), kResult_DocumentMalformed},
        {MakeDocument({{1, "<N\xC3\xA4me/>"}}), kResult_DocumentMalformed},
        {MakeDocument({{1, "<Name ObjectRef='1'/>"}}),
         kResult_DocumentUnreadable}, // another kind of value than the class wants
        {MakeDocument({{1, "<Next>1</Next>"}}), kResult_DocumentUnreadable},
        {MakeDocument({{1, "<Parts Version='1'><Part Version='1' Index='0'/></Parts>"}}), kResult_DocumentUnreadable},
        {MakeDocument({{1, binary("Encoding='Base64' Checksum='1'", "")}}), kResult_DocumentUnreadable},
        {MakeDocument({{1, binary("Encoding='base64'", "")}}), kResult_ObjectVersionTooOld},
        {MakeDocument({{1, binary("Encoding='base64' Checksum='1'", "MTIzNDU2Nzg5")}}), kResult_DocumentUnreadable},
        {MakeDocument({{1, binary("Encoding='base64' Checksum='1'", "?")}}), kResult_DocumentUnreadable},
        {MakeDocument({{1, nested}}), kResult_DocumentMalformed},
        {"<!DOCTYPE ArdentisData>" + MakeDocument({{1, ""}}), kResult_DocumentMalformed},
        {"<!DOCTYPE x [<!ENTITY % a '<!-- -->'><!ENTITY % b '&#37;a;&#37;a;'>%b;]>" + MakeDocument({{1, ""}}),
         kResult_DocumentMalformed},
        {"<!DOCTYPE x [<!ENTITY e SYSTEM 'file:///etc/hostname'>]>" + MakeDocument({{1, "<Name>&e;</Name>"}}),
         kResult_DocumentMalformed}};
    for (const auto& [text, result] : documents) EXPECT_EQ(load(text), result) << text.substr(0, 500);

    std::string old = good;
    // rfind finds the version of the last shape, as that of the document stands first. The 11 is
    // the length of Version="3" with its quotes. replace changes old itself, so the next line has
    // to look for the "1" left by this one.
    EXPECT_EQ(load(old.replace(old.rfind("Version=\"3\""), 11, "Version=\"1\"")), kResult_ObjectVersionTooOld);
    EXPECT_EQ(load(old.replace(old.rfind("Version=\"1\""), 11, "Version=\"4\"")), kResult_ObjectVersionTooNew);

    InterfaceRef<Sample> sample;
    EXPECT_EQ(Serializer::LoadObject(good, kKey, {}, sample), Ulvo::kResult_InterfaceNotSupported);
    EXPECT_FALSE(sample);
    EXPECT_EQ(Serializer::LoadObject(mNewPath.u16string(), kKey, {}, sample), kResult_PathNotNormalized);
    EXPECT_EQ(Serializer::LoadObject(mFolder.u16string(), kKey, {}, sample), Ulvo::kResult_AccessDenied);
}

TEST_F(SerializerTest, WhateverAClassThrowsWhileReadingBecomesAResult)
{
    const auto trouble = MakeObject<Trouble>();
    std::string text;
    Trouble::sMake = [] {};
    // Writing calls sMake as well, so the text has to be made while it does nothing. Loading and
    // cloning must then give the same result for each error.
    ASSERT_EQ(Serializer::SaveObject(trouble, kKey, {}, 1, text), kResult_DocumentDone);
    TestReports reports;
    for (const auto& [error, result] : kErrorsOfReading) {
        Trouble::sMake = error;
        UlvoUnknownRef object;
        EXPECT_EQ(Serializer::LoadObject(text, kKey, {}, object), result);
        EXPECT_EQ(Serializer::CloneObject(trouble, {}, object), result);
        EXPECT_FALSE(object);
    }
}

TEST_F(SerializerTest, ObjectsThatNestWithoutEndAreRefused)
{
    constexpr int kCount = 60000;
    for (const int step :
         {1, -1}) { // read one inside the other, or one after the other and then dropped one inside the other
        std::vector<std::pair<int, std::string>> shapes{{1, "<Parts Version='1'>"}};
        // With step 1, shape 2 points to 3, 3 to 4 and so on, so the first part leads down the
        // whole chain. With -1, shape 4 points to 3 and 3 to 2, which were read before.
        for (int id = 2; id <= kCount; ++id) {
            shapes[0].second += "<Part Index='0' ObjectRef='" + std::to_string(id) + "'/>";
            shapes.emplace_back(id, "<Next ObjectRef='" + std::to_string(id + step) + "'/>");
        }
        shapes[0].second += "</Parts>";
        TestReports reports;
        UlvoUnknownRef object;
        EXPECT_EQ(Serializer::LoadObject(MakeDocument(shapes), kKey, {}, object), kResult_DocumentUnreadable);
    }
    const auto first = MakeObject<Shape>(), all = MakeObject<Shape>();
    // Each new shape becomes the Next of the one before and also a part of all. sAll counts first
    // and all too, so at most 59998 are added.
    for (InterfaceRef<Shape> last = first; Shape::sAll.size() < kCount; last = last->mNext)
        all->mParts.push_back(last->mNext = MakeObject<Shape>());
    EXPECT_EQ(Save(first, mNewPath), kResult_DocumentUnreadable);
    // Now the end of the chain comes first and each Next is met before the shape that points to
    // it. The save must be refused all the same.
    std::reverse(all->mParts.begin(), all->mParts.end());
    EXPECT_EQ(Save(all, mNewPath), kResult_DocumentUnreadable);
    EXPECT_EQ(CountFiles(), 0u);
    // Has to run while all still holds the shapes. Otherwise the end of the test would drop all
    // and then first, and the chain would be destroyed one shape inside the other, before the
    // fixture makes this call.
    BreakCircles();
}

TEST_F(SerializerTest, WantsAnObjectAKeyAndAPath)
{
    TestReports reports;
    const auto shape = MakeObject<Shape>();
    std::string text;
    UlvoUnknownRef object;
    EXPECT_ANY_THROW(Serializer::SaveObject({}, kKey, u"a", {}, 1));
    EXPECT_ANY_THROW(Serializer::SaveObject(MakeObject<Progress>(), kKey, {}, 1, text));
    EXPECT_ANY_THROW(Serializer::SaveObject(shape, {}, u"a", {}, 1));
    EXPECT_ANY_THROW(Serializer::SaveObject(shape, kKey, UTF16String(), {}, 1));
    EXPECT_ANY_THROW(Serializer::LoadObject(UTF16String(), kKey, {}, object));
    // One report for each of the five calls, in their order. Progress is an object but not an
    // ISerializeable, so it fails the second contract and not the first.
    EXPECT_EQ(reports.Take(),
              (std::vector<std::string>{
                  "contract inObject != NULL: ", "contract ISerializeableRef(inObject) != NULL: ",
                  "contract !inKey.empty(): ", "contract !inFilePath.empty(): ", "contract !inFilePath.empty(): "}));
}
}
