/*
 * Supplies a graph of objects, the classes it is made of, and its stored text. Each Serialize
 * names the fields once and serves both for writing and for reading, with StoredPart doing the
 * work in either direction. RegisterClasses has to run before a document is loaded, so that
 * objects can be created from their class IDs. MakeSample builds the graph, and kText holds the
 * same values in their stored form. The graph contains circles, so the classes keep sets of their
 * living objects, which BreakCircles uses to cut the references.
 */
#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/StoredPart.h>
#include <Core/InputValue.h>
#include <Core/OutputValue.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Time.h>
#include <map>
#include <set>
#include <string>
#include <vector>

// One document with a field of every type and every kind of reference. Each way of loading gives the same objects,
// which write the same text again.
namespace TestDocument {
using namespace CV;

class Shape : public ISerializeable { // refers to others, also in circles
    ULVO_OBJECT(Shape, ISerializeable, Shape)
public:
    static constexpr Guid kInterfaceID{"7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A01"};
    static constexpr StoredClass kStored{"Shape", Guid("7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A02"), 3};
    // Objects of derived classes are entered here too. The set holds plain pointers, so it keeps
    // nothing alive.
    explicit Shape(const UTF16String& inName = {}) : mName(inName) { sAll.insert(this); }
    ~Shape() override { sAll.erase(this); }
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        // Versions 2 and 3 pass; SerializerTest expects 1 to be too old and 4 too new. UniqueShape
        // and NestedShape inherit this method, so their stored versions have to stay within the
        // range.
        ioPart.RequireVersion(2, "Shape", 3);
        ioPart.Value("Name", mName, {});
        ioPart.Object("Next", mNext);
        ioPart.Objects("Parts", "Part", mParts);
    }
    UTF16String mName;
    InterfaceRef<Shape> mNext;
    std::vector<InterfaceRef<Shape>> mParts;

    static inline std::set<Shape*> sAll;
};

class UniqueShape : public Shape, public IUniqueSerializeable {
    ULVO_DERIVED_OBJECT(UniqueShape, Shape, IUniqueSerializeable)
public:
    static constexpr StoredClass kStored{"UniqueShape", Guid("7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A03"), 3};
    using Shape::Shape;
    const StoredClass& GetStoredClass() const override { return kStored; }
    // The first call makes an ID and keeps it, so later saves refer to the object by the same one.
    // A default Guid means that none was given yet.
    Guid GetUniqueID() override { return mUniqueID == Guid() ? mUniqueID = Guid::CreateUnique() : mUniqueID; }
    void SetUniqueID(const Guid& inID) override { mUniqueID = inID; }
    Guid mUniqueID;
};

class NestedShape : public Shape, public INestedSerializeable { // keeps its parts in its own element
    ULVO_DERIVED_OBJECT(NestedShape, Shape, INestedSerializeable)
public:
    static constexpr StoredClass kStored{"NestedShape", Guid("7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A04"), 3};
    using Shape::Shape;
    const StoredClass& GetStoredClass() const override { return kStored; }
    // True for version 3, which is the one written, and false for 2, which Shape::Serialize still
    // accepts.
    bool HasOwnObjectIDs(UInt32 inVersion) override { return inVersion >= 3; }
};

class Sample : public ISerializeable { // the document's object
    ULVO_OBJECT(Sample, ISerializeable, Sample)
public:
    static constexpr Guid kInterfaceID{"7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A05"};
    static constexpr StoredClass kStored{"Sample", Guid("7F4C1B0E-2D59-4E0B-9E6F-6B6A5D3C9A06"), 22};
    Sample() { sAll.insert(this); }
    ~Sample() override { sAll.erase(this); }
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
#define CV_ONE(Type) +1
        // Each type in the list expands to +1, so the sum is the number of types. Adding a type
        // stops the compiler here until a field for it is added and the 24 is raised.
        static_assert(CV_STORED_TYPES(CV_ONE) == 24, "a new type needs a field here");
#undef CV_ONE
        // The section has a version of its own, 4, beside the 22 of the class. kText has the
        // elements sorted by name, so the order of these calls does not show there: AsUnsigned is
        // nearly last here and first in the text.
        StoredPart part = ioPart.Section("Fields", 4);
        mStoredVersion = part.GetVersion();
        part.Value("Bool", mBool);
        part.Value("UInt8", mUInt8);
        part.Value("SInt32", mSInt32);
        part.Value("UInt32", mUInt32);
        part.Value("SInt64", mSInt64);
        part.Value("UInt64", mUInt64);
        part.Value("Float", mFloat);
        part.Value("Double", mDouble);
        part.Value("NarrowText", mNarrowText);
        part.Value("WideText", mWideText);
        part.Value("Empty", mEmpty);
        part.Value("Key", mKey);
        part.Value("Guid", mGuid);
        part.Value("Time", mTime);
        part.Value("FrameRate", mFrameRate);
        part.Value("PixelAspectRatio", mPixelAspectRatio);
        part.Value("Rect", mRect);
        part.Value("Point", mPoint);
        part.Value("FloatPoint", mFloatPoint);
        part.Value("DoublePoint", mDoublePoint);
        part.Value("Size", mSize);
        part.Value("Color", mColor);
        part.Value("Date", mDate);
        part.Value("Data", mData);
        part.Value("NoData", mNoData);
        part.Value("Channels", mChannels);
        part.Value("Choice", mChoice);
        // Stores the signed field as an unsigned number: the -1 from MakeSample stands in kText as
        // 4294967295.
        part.Value("AsUnsigned", AsUnsigned(mAsUnsigned));
        // The value equals the default given as the last argument, so kText has no such element.
        // The member has to start with the same 7.
        part.Value("LeftOut", mLeftOut, 7);

        ioPart.Object("Self", mSelf);
        ioPart.Object("Nothing", mNothing);
        // The order of the calls does decide the object numbers. The sample is 1; unique goes by
        // its own ID, its Next, second, becomes 2, and the Next of that, first, becomes 3, all
        // before Shapes is reached.
        ioPart.Object("Unique", mUnique);
        ioPart.Objects("Shapes", "Shape", mShapes);
        ioPart.Map("Names", "Name", mNames);
        ioPart.Map("Markers", "Marker", mMarkers);
        ioPart.Value("Kept", mKept);
    }

    UInt32 mStoredVersion = 0;
    bool mBool = false;
    UInt8 mUInt8 = 0;
    SInt32 mSInt32 = 0, mAsUnsigned = 0, mLeftOut = 7;
    UInt32 mUInt32 = 0;
    SInt64 mSInt64 = 0;
    UInt64 mUInt64 = 0;
    float mFloat = 0;
    double mDouble = 0;
    std::string mNarrowText;
    // Starts with a text, so that a load which passes over the empty element can be told from one
    // that reads it.
    UTF16String mWideText, mEmpty = u"not read";
    ImmutableString mKey;
    Guid mGuid;
    TickTime mTime;
    FrameRate mFrameRate;
    PixelAspectRatio mPixelAspectRatio;
    ParamRect mRect;
    Ulvo::ParamPoint<SInt32> mPoint;
    Ulvo::ParamPoint<float> mFloatPoint;
    Ulvo::ParamPoint<double> mDoublePoint;
    Ulvo::ParamDimension mSize;
    ParamColor mColor;
    Ulvo::Date mDate;
    BinaryData mData, mNoData;
    ZB::AudioChannelLayout mChannels;
    FieldType mChoice = qelmediatypes::kFieldType_Progressive;
    InterfaceRef<Sample> mSelf;
    InterfaceRef<Shape> mNothing, mUnique;
    std::vector<InterfaceRef<Shape>> mShapes;
    std::map<std::string, SInt32> mNames;
    // A multimap, as both markers of MakeSample have the same time. Equal keys keep the order in
    // which they were inserted, first before second.
    std::multimap<TickTime, InterfaceRef<Shape>> mMarkers;
    ObjectPtr<const OutputValueTree> mKept;
    static inline std::set<Sample*> sAll;
};

/// Shapes that hold each other would never be freed otherwise.
inline void BreakCircles()
{
    // Takes references before anything is cut. Destructors erase from sAll, which could invalidate
    // the iterator of a loop over the set itself.
    const std::vector<InterfaceRef<Sample>> samples(Sample::sAll.begin(), Sample::sAll.end());
    for (const auto& sample : samples) sample->mSelf.Clear();
    const std::vector<InterfaceRef<Shape>> shapes(Shape::sAll.begin(), Shape::sAll.end());
    // The vector still holds every shape while the links are cut, so none is destroyed from inside
    // another, however long the chain.
    for (const auto& shape : shapes) {
        shape->mNext.Clear();
        shape->mParts.clear();
    }
}

// Connects each class ID found in a document with the class to create. Trouble is not among them;
// the fixture in SerializerTest adds it.
inline void RegisterClasses()
{
    Ulvo::ClassFactory::RegisterUlvoClass<Shape>(Shape::kStored.mClassID, Shape::kStored.mName);
    Ulvo::ClassFactory::RegisterUlvoClass<UniqueShape>(UniqueShape::kStored.mClassID, UniqueShape::kStored.mName);
    Ulvo::ClassFactory::RegisterUlvoClass<NestedShape>(NestedShape::kStored.mClassID, NestedShape::kStored.mName);
    Ulvo::ClassFactory::RegisterUlvoClass<Sample>(Sample::kStored.mClassID, Sample::kStored.mName);
}

inline InterfaceRef<Sample> MakeSample()
{
    const auto sample = MakeObject<Sample>();
    sample->mBool = true;
    sample->mUInt8 = 200;
    sample->mSInt32 = -5;
    sample->mUInt32 = 4294967295;
    sample->mSInt64 = -9223372036854775807;
    sample->mUInt64 = 18446744073709551615u;
    sample->mFloat = 1.25f;
    sample->mDouble = 0.1;
    // Has what XML would change or misread: markup characters, "]]>", spaces at the end and a line
    // break. The \r must be written as &#13;, since a parser turns a plain \r\n into \n.
    sample->mNarrowText = "R&B <b>\"it's\"</b> ]]>\t\r\n \xC3\xA4 ";
    sample->mWideText = u" \U0001F3AC\u6620\u753B &amp; ";
    sample->mEmpty.clear();
    sample->mKey = ImmutableString::CreateStatic("Motion.Opacity");
    sample->mGuid = Guid("0123ABCD-4567-89EF-0123-456789ABCDEF");
    // One second is 254016000000 in kText, and the markers at 2.0 have twice that. The frame rate
    // below is stored in the same unit as the length of a frame: 254016000000 / 25 = 10160640000.
    sample->mTime = TickTime(1.0);
    sample->mFrameRate = qelmediatypes::kFrameRate_VideoPAL;
    sample->mPixelAspectRatio = qelmediatypes::kPixelAspectRatio_DVNTSC;
    sample->mRect = {10, 20, -110, 220};
    sample->mPoint = {-1, 2};
    sample->mFloatPoint = {0.1f, 1919.5677f};
    sample->mDoublePoint = {0.5, 1e-7 / 3};
    sample->mSize = {1920, 1080};
    sample->mColor = ParamColor::Create(255, 128, 0);
    sample->mDate = Ulvo::Date(15, 3, 2010);
    sample->mData = BinaryData("123456789", 9);
    sample->mChannels = {{qelmediatypes::kAudioChannelLabel_Left}, {qelmediatypes::kAudioChannelLabel_Right}};
    sample->mChoice = qelmediatypes::kFieldType_LowerFirst;
    sample->mAsUnsigned = -1;

    const auto first = MakeObject<Shape>(u"first"), second = MakeObject<Shape>(u"second"),
               inside = MakeObject<Shape>(u"inside");
    first->mNext = second;
    second->mNext = first;
    const auto unique = MakeObject<UniqueShape>(u"unique");
    unique->mUniqueID = Guid("11111111-2222-3333-4444-555555555555");
    unique->mNext = second;
    inside->mNext = unique;
    sample->mSelf = sample;
    sample->mUnique = unique;
    // first is listed twice and has to come back as one object, not two: entries 0 and 3 in kText
    // both refer to number 3.
    sample->mShapes = {first, unique, second, first};
    sample->mNames = {{"<a>", 1}, {"b", 2}};
    sample->mMarkers = {{TickTime(2.0), first}, {TickTime(2.0), second}};
    // Cut while inside is copied into the tree, so that the kept part ends at unique and does not
    // take in second and first with their circle. The link is put back afterwards, and kText shows
    // unique without a Next under Kept but with one at the end.
    unique->mNext.Clear();
    sample->mKept = std::make_shared<const OutputValueTree>(*inside.Get());
    unique->mNext = second;
    return sample;
}

// The object stands under the key "Project", which a load of this text has to ask for. Numbers
// under Kept are separate from those of the document: 1 is the UniqueShape there and the Sample
// outside. In a raw string the tabs and line ends belong to the text, so reformatting it changes
// the document.
inline constexpr std::string_view kText = R"(<?xml version="1.0" encoding="UTF-8"?>
<ArdentisData Version="3">
	<Project ObjectRef="1"/>
	<Sample ObjectID="1" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a06" Version="22">
		<Fields Version="4">
			<AsUnsigned>4294967295</AsUnsigned>
			<Bool>true</Bool>
			<Channels>{"SerializerWrappedObject":[{"channellabel":100},{"channellabel":101}]}</Channels>
			<Choice>2</Choice>
			<Color>255,128,0</Color>
			<Data Encoding="base64" Checksum="3478947907">MTIzNDU2Nzg5</Data>
			<Date>2010,3,15</Date>
			<Double>0.100000000000000005551115</Double>
			<DoublePoint>0.5,3.3333333333333334e-08</DoublePoint>
			<Empty></Empty>
			<Float>1.25</Float>
			<FloatPoint>0.1,1919.5677</FloatPoint>
			<FrameRate>10160640000</FrameRate>
			<Guid>0123abcd-4567-89ef-0123-456789abcdef</Guid>
			<Key>Motion.Opacity</Key>
			<NarrowText>R&amp;B &lt;b&gt;"it's"&lt;/b&gt; ]]&gt;	&#13;&#10; ä </NarrowText>
			<PixelAspectRatio>10,11</PixelAspectRatio>
			<Point>-1,2</Point>
			<Rect>10,20,-110,220</Rect>
			<SInt32>-5</SInt32>
			<SInt64>-9223372036854775807</SInt64>
			<Size>1920,1080</Size>
			<Time>254016000000</Time>
			<UInt32>4294967295</UInt32>
			<UInt64>18446744073709551615</UInt64>
			<UInt8>200</UInt8>
			<WideText> 🎬映画 &amp;amp; </WideText>
		</Fields>
		<Kept Version="3">
			<Name>inside</Name>
			<Next ObjectRef="1"/>
			<UniqueShape ObjectID="1" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a03" Version="3">
				<Name>unique</Name>
			</UniqueShape>
		</Kept>
		<Markers Version="1">
			<Marker Version="1" Index="0">
				<First>508032000000</First>
				<Second ObjectRef="3"/>
			</Marker>
			<Marker Version="1" Index="1">
				<First>508032000000</First>
				<Second ObjectRef="2"/>
			</Marker>
		</Markers>
		<Names Version="1">
			<Name Version="1" Index="0">
				<First>&lt;a&gt;</First>
				<Second>1</Second>
			</Name>
			<Name Version="1" Index="1">
				<First>b</First>
				<Second>2</Second>
			</Name>
		</Names>
		<Self ObjectRef="1"/>
		<Shapes Version="1">
			<Shape Index="0" ObjectRef="3"/>
			<Shape Index="1" ObjectURef="11111111-2222-3333-4444-555555555555"/>
			<Shape Index="2" ObjectRef="2"/>
			<Shape Index="3" ObjectRef="3"/>
		</Shapes>
		<Unique ObjectURef="11111111-2222-3333-4444-555555555555"/>
	</Sample>
	<Shape ObjectID="2" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02" Version="3">
		<Name>second</Name>
		<Next ObjectRef="3"/>
	</Shape>
	<Shape ObjectID="3" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a02" Version="3">
		<Name>first</Name>
		<Next ObjectRef="2"/>
	</Shape>
	<UniqueShape ObjectUID="11111111-2222-3333-4444-555555555555" ClassID="7f4c1b0e-2d59-4e0b-9e6f-6b6a5d3c9a03" Version="3">
		<Name>unique</Name>
		<Next ObjectRef="2"/>
	</UniqueShape>
</ArdentisData>
)";
}
