/*
 * Saves a graph of objects as text, loads or copies it, and compares both the text and the
 * identity of the objects. Equal text alone does not show whether two references lead to one
 * object, so the tests also compare the references themselves. The later tests cover objects kept
 * in stored form and objects that are written inside their owner, with numbers of their own.
 */
#include <CV/Core/IProgress.h>
#include <Core/Serializer.h>
#include <Serialization/TestDocument.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace TestDocument;

namespace {

const ImmutableString kProject = ImmutableString::CreateStatic("Project");

class DocumentTest : public testing::Test {
protected:
    DocumentTest() { RegisterClasses(); }
    // The sample refers to itself and has shapes that refer to each other in a ring, so references
    // alone would keep such objects alive.
    ~DocumentTest() override { BreakCircles(); }
    static std::string Save(const UlvoUnknownRef& inObject)
    {
        std::string text;
        EXPECT_EQ(Serializer::SaveObject(inObject, kProject, {}, 1, text), kResult_DocumentDone);
        return text;
    }
    // Initialised before the body of the constructor, so MakeSample runs ahead of the
    // RegisterClasses call there.
    InterfaceRef<Sample> mSample = MakeSample(), mLoaded;
};

TEST_F(DocumentTest, StandsAsTheFormatSays) { EXPECT_EQ(Save(mSample), kText); }

TEST_F(DocumentTest, ComesBackWhole)
{
    ASSERT_EQ(Serializer::LoadObject(std::string(kText), kProject, {}, mLoaded), 0);
    EXPECT_EQ(Save(mLoaded), kText);
    EXPECT_EQ(mLoaded->mWideText, mSample->mWideText);
    EXPECT_EQ(mLoaded->mNarrowText, mSample->mNarrowText);
    EXPECT_EQ(mLoaded->mEmpty, u"");
    EXPECT_EQ(mLoaded->mAsUnsigned, -1);
    EXPECT_EQ(mLoaded->mStoredVersion, 4u);
    EXPECT_EQ(mLoaded->mDoublePoint, mSample->mDoublePoint);
    EXPECT_TRUE(mLoaded->mSelf == mLoaded);
    EXPECT_TRUE(mLoaded->mShapes[0] == mLoaded->mShapes[3]);
    EXPECT_TRUE(mLoaded->mShapes[0]->mNext->mNext == mLoaded->mShapes[0]);
    EXPECT_TRUE(mLoaded->mUnique == mLoaded->mShapes[1]);
    EXPECT_EQ(IUniqueSerializeableRef(mLoaded->mUnique)->GetUniqueID(), Guid("11111111-2222-3333-4444-555555555555"));
}

TEST_F(DocumentTest, CopiesAreNewObjectsThroughout)
{
    ASSERT_EQ(Serializer::CloneObject(mSample, {}, mLoaded), 0);
    // The text includes the unique ID, so the copy has the same ID as its source although it is
    // another object.
    EXPECT_EQ(Save(mLoaded), kText);
    EXPECT_FALSE(mLoaded->mUnique == mSample->mUnique);
    EXPECT_EQ(Shape::sAll.size(), 6u); // three and three: the one in stored form stays as it is
}

TEST_F(DocumentTest, KeptObjectsComeBackWithTheirOwn)
{
    const auto shape = MakeObject<Shape>();
    mSample->mKept->Restore(*shape.Get());
    EXPECT_EQ(shape->mName, u"inside");
    EXPECT_EQ(shape->mNext->mName, u"unique");
    EXPECT_FALSE(shape->mNext == mSample->mUnique);
    // Unlike a copy made by CloneObject, a restored object gets a new unique ID.
    EXPECT_NE(IUniqueSerializeableRef(shape->mNext)->GetUniqueID(),
              IUniqueSerializeableRef(mSample->mUnique)->GetUniqueID());
}

TEST_F(DocumentTest, NestedObjectsAreNumberedInsideTheirOwner)
{
    const auto outer = MakeObject<Shape>(u"outer"), part = MakeObject<Shape>(u"part");
    const auto owner = MakeObject<NestedShape>(u"owner");
    const auto unique = MakeObject<UniqueShape>(u"unique");
    unique->mUniqueID = Guid("11111111-2222-3333-4444-555555555555");
    outer->mParts = {owner, unique};
    // The part is used twice but written once, as object 1 inside the owner, where both references
    // mean it. Outside, 1 is the outer shape. The unique shape is shared with the outer shape, so
    // it is referred to by its ID, which holds across owners.
    owner->mParts = {part, unique, part};
    const std::string text = Save(outer);
    EXPECT_NE(text.find(R"(	<NestedShape ObjectID="2" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a04" Version="3">
		<Name>owner</Name>
		<Parts Version="1">
			<Part Index="0" ObjectRef="1"/>
			<Part Index="1" ObjectURef="11111111-2222-3333-4444-555555555555"/>
			<Part Index="2" ObjectRef="1"/>
		</Parts>
		<Shape ObjectID="1" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02" Version="3">
			<Name>part</Name>
		</Shape>
	</NestedShape>
)"),
              text.npos)
        << text;

    InterfaceRef<Shape> loaded;
    ASSERT_EQ(Serializer::LoadObject(text, kProject, {}, loaded), 0);
    EXPECT_EQ(Save(loaded), text);
    EXPECT_EQ(loaded->mParts[0]->mParts[0]->mName, u"part");
    EXPECT_TRUE(loaded->mParts[0]->mParts[1] == loaded->mParts[1]);

    // Owners of version 2 had their parts among the others.
    std::string old = text;
    // The text after the version makes sure that the owner's tag is found and not another of
    // version 3; the 11 characters replaced are just the version attribute.
    old.replace(old.find("Version=\"3\">\n\t\t<Name>owner"), 11, "Version=\"2\"");
    ASSERT_EQ(Serializer::LoadObject(old, kProject, {}, loaded), 0);
    // In version 2 the reference to 1 is looked up among the objects of the whole document, where
    // 1 is the outer shape.
    EXPECT_EQ(loaded->mParts[0]->mParts[0]->mName, u"outer");
}
}
