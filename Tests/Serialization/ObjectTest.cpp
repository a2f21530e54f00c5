/*
 * Checks how stored elements become typed fields, lists and maps. The fixture holds the arena and
 * the names that its elements are built on. Read puts one text into an element and converts it
 * back through ReadObjectValue, while the other tests build larger elements by hand and look up
 * their parts by name.
 */
#include <CV/Core/SerializationErrors.h>
#include <CVObject.h>
#include <CVObjectRegistry.h>
#include <Core/ValueTree.h>
#include <deque>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class ObjectTest : public testing::Test {
protected:
    Object MakeElement(std::string_view inName) { return Object(mArena, mNames.Get(inName)); }
    // Passes the text through a one-value element. A result equal to inValue means that the field
    // was left as it was, so the tests pick start values that differ from what they expect to
    // read.
    template <class T> T Read(std::string_view inText, T inValue) // inValue: the field before it was read
    {
        Object element = MakeElement("Shape");
        element.AddValue(mNames.Get("Key"), inText);
        ReadObjectValue(element, "Key", inValue);
        return inValue;
    }
    ValueArena mArena;
    ElementNames mNames;
};

TEST_F(ObjectTest, ReadsEveryKindOfField)
{
    EXPECT_EQ(Read("-12x", SInt32(7)), -12);
    EXPECT_EQ(Read("4294967295", SInt32(7)), -1); // the numbers of a field without a sign
    EXPECT_EQ(Read("18446744073709551615", UInt64(7)), ~UInt64(0));
    EXPECT_EQ(Read("1.5", 7.0), 1.5);
    // The field starts as true and becomes false, so the comparison minds upper and lower case.
    EXPECT_EQ(Read("TRUE", true), false);
    EXPECT_EQ(Read("2", ZB::kAudioChannelType_None), ZB::kAudioChannelType_51);
    // Escapes are resolved once: &amp;lt; becomes &lt; and not a bare bracket.
    EXPECT_EQ(Read("a&amp;lt;\xC3\xA4", UTF16String(u"7")), u"a&lt;\u00E4");
    EXPECT_EQ(Read("-254016000000", TickTime()), TickTime(-1.0));
    // A rate is stored as the ticks that one frame lasts. With 254016000000 ticks to a second,
    // 254016000000 / 48000 = 5292000.
    EXPECT_EQ(Read("5292000", FrameRate()), qelmediatypes::kFrameRate_Audio48000);
    EXPECT_EQ(Read("10,11", PixelAspectRatio()), qelmediatypes::kPixelAspectRatio_DVNTSC);
    // An empty part between commas is skipped and what follows the fourth number is dropped. Too
    // few numbers or an empty first part throw, as the last lines of this test show.
    EXPECT_EQ(Read("1,2,,3,4,5", ParamRect()), (ParamRect{1, 2, 3, 4}));
    EXPECT_EQ(Read("12abc,abc,0,0", ParamRect()), (ParamRect{12, 0, 0, 0}));
    EXPECT_EQ(Read("0.5,x", Ulvo::ParamPoint<float>{7, 7}), (Ulvo::ParamPoint<float>{0.5f, 0}));
    // Red fills the lowest byte: 255 gives FF, 128 gives 80 in the next byte, and 256 does not fit
    // into eight bits and leaves 00.
    EXPECT_EQ(Read("255,128,256", ParamColor()).value, 0x000080FFu);
    // The text runs year, month, day, while the constructor takes day, month, year.
    EXPECT_EQ(Read("2010,7,14", Ulvo::Date()), Ulvo::Date(14, 7, 2010));
    EXPECT_EQ(Read("AAEC", BinaryData()), BinaryData("\0\1\2", 3));
    for (const char* text : {"1,2,3", ",1,2,3,4"}) EXPECT_THROW(Read(text, ParamRect()), exInvalidDataFormat) << text;
    EXPECT_THROW(Read("?", BinaryData()), exInvalidDataFormat);
}

TEST_F(ObjectTest, MissingAndEmptyFieldsStay)
{
    EXPECT_EQ(Read("", SInt32(7)), 7);
    EXPECT_EQ(Read("", UTF16String(u"7")), u"7");
    EXPECT_EQ(Read("", ParamRect{7, 7, 7, 7}), (ParamRect{7, 7, 7, 7}));
    SInt32 number = 7;
    EXPECT_FALSE(ReadObjectValue(MakeElement("Shape"), "Key", number));
    EXPECT_EQ(number, 7);
}

TEST_F(ObjectTest, TextsComeBackAsTheyWereWritten)
{
    // Escapes that name no character stay as they are written: an unknown name, zero, the
    // surrogate D800, and 1114112, which is one past the last code point 0x10FFFF.
    const std::pair<const char*, const char*> texts[] = {
        {"a&amp;b &lt;x&gt;", "a&b <x>"},
        {"&#13;&#10;", "\r\n"},
        {"&quot;&apos;&#x41;&#228;&#x1F3AC;", "\"'A\xC3\xA4\xF0\x9F\x8E\xAC"},
        {"&amp;amp;", "&amp;"},
        {"x &y z", "x &y z"},
        {"&none;&#0;&#xD800;&#1114112;&#;&;&", "&none;&#0;&#xD800;&#1114112;&#;&;&"}};
    for (const auto& [stored, text] : texts) EXPECT_EQ(UnescapeXMLText(stored), text);
}

TEST_F(ObjectTest, FindsPartsInShortAndLongLists)
{
    for (const int count : {6, 1000}) {
        Object element = MakeElement("Shape"), list = MakeElement("Items"), other = MakeElement("Items");
        // A deque keeps its elements in place while it grows. The element is expected to give back
        // the very addresses of these parts, which a growing vector would move.
        std::deque<Object> parts;
        for (int i = 0; i < count; ++i) {
            const std::string name = "N" + std::to_string(i), id = std::to_string(i + 1);
            element.AddValue(mNames.Get(name), id);
            // i ^ 1 swaps neighbours, so the items get the places 1, 0, 3, 2 and so on. Both
            // counts are even, which keeps the places below count.
            list.AddReference(mNames.Get("Item"), i ^ 1, id, false); // not in order
            element.AddObject(parts.emplace_back(mArena, mNames.Get(name)));
        }
        // A second value or object with a known name must not hide the first: N1 still reads as 2,
        // and Items still leads to list.
        element.AddValue(mNames.Get("N1"), "again");
        element.AddObject(list);
        element.AddObject(other);
        list.AddReference(mNames.Get("Item"), count + 7, "behind a gap", false);
        list.AddReference(mNames.Get("Item"), 0, "the second with its number", false);
        EXPECT_TRUE(element.HasReferences());
        for (int i = 0; i < count; ++i) {
            const std::string name = "N" + std::to_string(i);
            EXPECT_EQ(element.GetValue(name), std::to_string(i + 1));
            EXPECT_EQ(element.GetObject(name), &parts[i]);
        }
        EXPECT_EQ(element.GetValue("N").data(), nullptr);
        EXPECT_EQ(element.GetObject("Items"), &list);

        std::vector<std::string> ids;
        ReadObjectList(element, "Items", "Item", ids);
        // Gaps take no room and equal places keep their order. Place 0 holds "2" and then the late
        // second item, place 1 holds "1", and the item at count + 7 simply comes last.
        ASSERT_EQ(ids.size(), std::size_t(count) + 2);
        EXPECT_EQ(ids[0], "2");
        EXPECT_EQ(ids[1], "the second with its number");
        EXPECT_EQ(ids[2], "1");
        EXPECT_EQ(ids.back(), "behind a gap");
        // Added after the lookups above, so whatever a lookup may have prepared must not hide
        // later values.
        element.AddValue(mNames.Get("Late"), "found");
        EXPECT_EQ(element.GetValue("Late"), "found");
    }
}

TEST_F(ObjectTest, ReadsMapsOfValuesAndObjects)
{
    Object element = MakeElement("Shape"), map = MakeElement("Markers"), first = MakeElement("Marker"),
           second = MakeElement("Marker");
    first.AddValue(mNames.Get("First"), "10");
    // Half of a pair may be a reference instead of a value; its text "5" arrives in the map in the
    // same way.
    first.AddReference(mNames.Get("Second"), -1, "5", false);
    second.AddValue(mNames.Get("First"), "10");
    second.AddValue(mNames.Get("Second"), "a&amp;b");
    map.AddObject(first);
    map.AddObject(second);
    element.AddObject(map);
    ObjectTexts items;
    ReadObjectMap(element, "Markers", "Marker", items);
    ReadObjectMap(element, "Others", "Marker", items);
    // Both pairs with the key "10" survive in their order, the texts stay escaped, and the missing
    // map "Others" neither fails nor empties the items.
    EXPECT_EQ(items, (ObjectTexts{{"10", "5"}, {"10", "a&amp;b"}}));
}

}
