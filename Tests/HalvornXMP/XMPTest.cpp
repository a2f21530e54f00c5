/*
 * Checks how TXMPMeta reads, changes and writes XMP packets. Most tests are round trips: a packet
 * is assembled from small RDF pieces and parsed, a property is read or set, and the serialized
 * text is parsed again. Values are compared whole as XMPValue, which holds a text, a list of items
 * or a set of named fields. Other tests feed damaged or oversized input and expect XMP_Error, with
 * the object left usable.
 */
#include <HalvornXMP/XMP.h>
#include <gtest/gtest.h>
#include <qelcore/String.h>
#include <string>
#include <thread>

namespace {

// Must equal the URI that Wrap binds to the prefix t, because properties are looked up by
// namespace and not by prefix.
constexpr const char* kNamespace = "urn:test";

// The root element belongs to a foreign namespace, so the parser has to find rdf:RDF inside it.
// The prefixes rdf, t and o are bound here for the pieces; u is not, which the refusal test uses.
std::string Wrap(const std::string& inDescriptions)
{
    return "<x:wrapper xmlns:x='urn:wrapper'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#' "
           "xmlns:t='urn:test' xmlns:o='urn:other'>" +
           inDescriptions + "</rdf:RDF></x:wrapper>";
}
// An empty rdf:about makes the properties describe the file itself.
std::string Describe(const std::string& inProperties)
{
    return "<rdf:Description rdf:about=''>" + inProperties + "</rdf:Description>";
}
// Replaces the first # of each copy with its running number: "<a#/>" twice gives "<a0/><a1/>".
// Text without a mark is repeated unchanged.
std::string Repeat(const std::string& inText, int inCount)
{
    std::string text;
    for (int number = 0; number < inCount; ++number) {
        std::string piece = inText;
        if (const std::size_t mark = piece.find('#'); mark != piece.npos)
            piece.replace(mark, 1, std::to_string(number));
        text += piece;
    }
    return text;
}
// Parses into an existing object, so that a caller can check what it holds after a failure. The
// size is passed along, so zero bytes, as in UTF-16, don't end the text.
void Parse(TXMPMeta& ioMeta, const std::string& inText)
{
    ioMeta.ParseFromBuffer(inText.data(), static_cast<XMP_StringLen>(inText.size()));
}
TXMPMeta Parse(const std::string& inText)
{
    TXMPMeta meta;
    Parse(meta, inText);
    return meta;
}
std::string Serialize(const TXMPMeta& inMeta)
{
    std::string text;
    inMeta.SerializeToBuffer(&text);
    return text;
}
XMPValue Text(const std::string& inText) { return {inText, {}, {}}; }
XMPValue Pair(const std::string& inA, const std::string& inB) { return {{}, {}, {{"a", Text(inA)}, {"b", Text(inB)}}}; }
XMPValue Get(const TXMPMeta& inMeta, const char* inName = "p", const char* inNamespace = kNamespace)
{
    // The preset text survives when the property isn't found, so "missing" in a comparison means
    // that nothing was read.
    XMPValue value = Text("missing");
    inMeta.GetProperty(inNamespace, inName, value);
    return value;
}

// The common expectation for many notations. Whether the source was a Seq, a Bag or an Alt doesn't
// show in the value.
const XMPValue kTwoPairs{{}, {Pair("1", "2"), Pair("3", "4")}, {}};

TEST(XMP, ReadsAndReplacesAValueInEveryFormOfRDF)
{
    const std::string first = "<t:a>1</t:a><t:b>2</t:b>", second = "<t:a>3</t:a><t:b>4</t:b>";
    const std::string items = "<rdf:li t:a='1' t:b='2'/>\n<rdf:li t:a='3' t:b='4'/>";
    // All forms must give the same two pairs. Numbered members sort by number, so rdf:_9 precedes
    // rdf:_10, against both document and text order. A qualifier beside rdf:value and a field from
    // the namespace of o are left out. In the last form, node two is spread over two descriptions
    // that have to be merged.
    const std::string forms[] = {
        Describe("<t:p><rdf:Seq><rdf:li rdf:parseType='Resource'>" + first +
                 "</rdf:li><rdf:li rdf:parseType='Resource'>" + second + "</rdf:li></rdf:Seq></t:p>"),
        Describe("<t:p>\n <rdf:Bag>\n <rdf:li>\n <rdf:Description>" + first +
                 "</rdf:Description></rdf:li><rdf:li><o:Typed t:a='3'><t:b>4</t:b></o:Typed></rdf:li></rdf:Bag></t:p>"),
        Describe("<t:p><rdf:Alt>" + items + "</rdf:Alt></t:p>"),
        Describe("<t:p><rdf:Seq><rdf:_10 t:a='3' t:b='4'/><rdf:_9 t:a='1' t:b='2'/></rdf:Seq></t:p>"),
        Describe("<t:p rdf:parseType='Resource'><rdf:type rdf:resource='urn:Seq'/>" + items + "</t:p>"),
        Describe("<t:p rdf:parseType='Collection'><o:T>" + first + "</o:T><o:T>" + second + "</o:T></t:p>"),
        Describe("<t:p rdf:parseType='Resource'><o:qualifier>q</o:qualifier><rdf:value><rdf:Seq>" + items +
                 "</rdf:Seq></rdf:value></t:p>"),
        Describe("<p xmlns='urn:test'><rdf:Seq><rdf:li rdf:parseType='Resource'><a xml:lang='en'><![CDATA[1]]></a>"
                 "<o:a>no</o:a><b><!-- c -->&#50;</b></rdf:li><rdf:li rdf:parseType='Resource'><a rdf:value='3'/>"
                 "<b rdf:datatype='urn:int'>4</b></rdf:li></rdf:Seq></p>"),
        "<rdf:Description rdf:nodeID='two' t:a='3'/><o:File rdf:about=''><t:p rdf:nodeID='list'/></o:File>"
        "<rdf:Seq rdf:nodeID='list'><rdf:li rdf:nodeID='one'/><rdf:li rdf:nodeID='two'/></rdf:Seq>"
        "<rdf:Description rdf:nodeID='one'>" +
            first + "</rdf:Description><rdf:Description rdf:nodeID='two'><t:b>4</t:b></rdf:Description>"};
    for (const std::string& form : forms) {
        SCOPED_TRACE(form);
        TXMPMeta meta = Parse(Wrap(form));
        EXPECT_EQ(Get(meta), kTwoPairs);
        meta.SetProperty(kNamespace, "t", "p", Text("new"));
        const std::string text = Serialize(meta);
        EXPECT_EQ(Get(Parse(text)), Text("new"));
        // Replacing must also remove nodes that the old value reached through rdf:nodeID, not just
        // the property element.
        EXPECT_EQ(text.find("t:a"), text.npos) << "Parts of the former value are left: " << text;
    }
    // The same list reached through a resource reference to an rdf:ID.
    EXPECT_EQ(Get(Parse(Wrap(Describe("<t:p rdf:resource='#n'/>") + "<rdf:Seq rdf:ID='n'>" + items + "</rdf:Seq>"))),
              kTwoPairs);
}

TEST(XMP, KeepsEverythingElseWhenAPropertyIsSet)
{
    // The old value occurs twice: as an attribute of the first description and as a reference to
    // node s in the second. Since o:ref points to s as well, replacing p must not remove that
    // node.
    TXMPMeta meta = Parse(Wrap("<rdf:Description o:attribute='a&#10;b' t:p='old'><!--note--><o:list><rdf:Bag>"
                               "<rdf:li xml:lang='de'>x</rdf:li></rdf:Bag></o:list><o:ref rdf:nodeID='s'/>"
                               "</rdf:Description>" +
                               Describe("<t:p rdf:nodeID='s'/><t:q>stays</t:q>") +
                               "<rdf:Description rdf:nodeID='s'><o:shared>y</o:shared></rdf:Description>"));
    // The packet binds o to urn:other, so the new property has to end up in urn:test by some other
    // binding, while the o elements keep their meaning.
    meta.SetProperty(kNamespace, "o", "p", kTwoPairs); // a prefix that means something else there
    const std::string text = Serialize(meta);
    const TXMPMeta again = Parse(text);
    EXPECT_EQ(Get(again), kTwoPairs);
    EXPECT_EQ(Get(again, "q"), Text("stays"));
    // A raw line break in an attribute is read back as a space, so it must be written as a
    // character reference.
    EXPECT_EQ(Get(again, "attribute", "urn:other"), Text("a\nb"));
    EXPECT_EQ(Get(again, "list", "urn:other").mItems, std::vector{Text("x")});
    for (const char* const part : {"<x:wrapper", "<!--note-->", "xml:lang=\"de\"", "<o:shared>y"})
        EXPECT_NE(text.find(part), text.npos) << part;
    // The input had no packet processing instructions; the writer puts them around the kept
    // wrapper, with the byte order mark in the begin attribute.
    EXPECT_TRUE(text.starts_with("<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?><x:wrapper"));
    EXPECT_TRUE(text.ends_with("</x:wrapper><?xpacket end=\"w\"?>"));

    meta.DeleteProperty(kNamespace, "p");
    EXPECT_EQ(Get(meta), Text("missing"));
}

TEST(XMP, TakesAFieldOfAnotherValueForNoPropertyOfTheFile)
{
    // In both forms t:p belongs to the node that is the value of o:source, so it is no property of
    // the file, even though that node stands at top level and comes first.
    for (const std::string& form :
         {"<rdf:Description rdf:nodeID='s' t:p='theirs'/>" + Describe("<o:source rdf:nodeID='s'/>"),
          "<rdf:Description rdf:ID='s'><t:p>theirs</t:p></rdf:Description>" +
              Describe("<o:source rdf:resource='#s'/>")}) {
        SCOPED_TRACE(form);
        TXMPMeta meta = Parse(Wrap(form));
        EXPECT_EQ(Get(meta), Text("missing"));
        meta.SetProperty(kNamespace, "t", "p", Text("ours"));
        const std::string text = Serialize(meta);
        EXPECT_EQ(Get(Parse(text)), Text("ours"));
        EXPECT_NE(text.find("theirs"), text.npos);
        // The new property must go into the file's own description, which follows the node of
        // o:source, and not into the first description found.
        EXPECT_LT(text.find("<o:source"), text.find("ours"));
    }
    // A named node that nothing refers to does count as the file's description.
    EXPECT_EQ(Get(Parse(Wrap("<rdf:Description rdf:nodeID='file' t:p='ours'/>"))), Text("ours"));
}

TEST(XMP, KeepsLongTextsOfOtherProgramsInEveryPlace)
{
    // A piece has 13 bytes plus the digits of its number, so 5000 pieces make 83,890 bytes. The
    // changing length puts the four-byte characters at shifting offsets, where a reader or writer
    // working in blocks could split them.
    const std::string text = Repeat("\"key#\":\"\xF0\x9F\x8E\xAC\",", 5000);
    // The same text goes into a CDATA section, a comment, a processing instruction, element
    // content and an attribute. Its double quotes need care in the last one.
    const std::string written =
        Serialize(Parse(Wrap(Describe("<o:a><![CDATA[" + text + "]]></o:a><!--" + text + "--><?note " + text +
                                      "?><o:b>" + text + "</o:b><o:c rdf:value='" + text + "'/>"))));
    for (const char* const name : {"a", "b", "c"})
        EXPECT_TRUE(Get(Parse(written), name, "urn:other") == Text(text)) << name;
    EXPECT_NE(written.find("<!--" + text + "--><?note " + text + "?>"), written.npos);
}

TEST(XMP, WritesNoPacketWithCharactersOfALaterXML)
{
    // XML 1.1 allows a reference to character 1, XML 1.0 does not.
    const std::string declaration = "<?xml version='1.1'?>";
    EXPECT_EQ(Get(Parse(Serialize(Parse(declaration + Wrap(Describe("<t:p>a</t:p>")))))), Text("a"));
    const TXMPMeta meta = Parse(declaration + Wrap(Describe("<t:p>&#1;</t:p>")));
    // The packet parses under its own declaration, but writing it must fail rather than yield text
    // that an XML 1.0 reader rejects.
    EXPECT_THROW(Serialize(meta), XMP_Error);
}

TEST(XMP, GivesTextsBackAndReplacesWhatXMLCannotHold)
{
    // XML readers turn a raw CR LF into LF, so the carriage return has to be escaped to survive.
    // The last case has an explicit length because of its zero byte: five bytes holding three
    // characters that XML 1.0 excludes, each of which becomes U+FFFD.
    const std::pair<std::string, std::string> cases[] = {
        {"a\r\nb\t ", "a\r\nb\t "},
        {"<&\"']]>\xF0\x9F\x8E\xAC\xC2\x85", "<&\"']]>\xF0\x9F\x8E\xAC\xC2\x85"},
        {"", ""},
        {std::string("\0\x01\xEF\xBF\xBF", 5), "\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD"}};
    for (const auto& [given, expected] : cases) {
        TXMPMeta meta;
        // Setting through a temporary copy must show in meta, so copies of TXMPMeta can't be
        // treated as independent snapshots.
        TXMPMeta(meta).SetProperty(kNamespace, "t", "p", Text(given)); // a copy shares the packet
        EXPECT_EQ(Get(Parse(Serialize(meta))), Text(expected));
    }
}

TEST(XMP, ReadsUTF8AndUTF16WithAndWithoutMarksAndPadding)
{
    // The two characters take two and four bytes in UTF-8; in UTF-16 the second is a surrogate
    // pair.
    const std::string body = Wrap(Describe("<t:p>\xC3\xA4\xF0\x9F\x8E\xAC</t:p>"));
    // The variants are a bare packet, a byte order mark, a declaration and a packet wrapper with
    // trailing blanks and zero bytes. The declared UTF-16 is also tried on UTF-8 bytes, so the
    // actual bytes must win over the declaration.
    for (const std::string& text : {body, "\xEF\xBB\xBF" + body, "<?xml version='1.0' encoding='UTF-16'?>" + body,
                                    "<?xpacket begin=''?>" + body + "  \n<?xpacket end='w'?> " + std::string(3, 0)}) {
        std::string little, big;
        // Splits each unit into two bytes in both orders. U+1F3AC is D83C DFAC, which gives 3C D8
        // AC DF in little endian and D8 3C DF AC in big endian.
        for (const char16_t unit : qelcore::utility::UTF8to16(text)) {
            little += {char(unit), char(unit >> 8)};
            big += {char(unit >> 8), char(unit)};
        }
        for (const std::string& bytes : {text, little, big})
            EXPECT_EQ(Get(Parse(bytes)), Text("\xC3\xA4\xF0\x9F\x8E\xAC"));
    }
}

TEST(XMP, RefusesDamagedAndHostilePacketsAndStaysAsItWas)
{
    const std::string good = Wrap(Describe("<t:p>good</t:p>"));
    // Runs from broken XML, a document without RDF, bad UTF-8, an unknown entity and an unbound
    // prefix to any document type, even in front of a good packet. The last entries must be
    // refused for their extent: 1000 nested elements, 100,000 namespace declarations or distinct
    // names, a very long namespace, 2,100,000 elements.
    std::vector<std::string> packets = {"<a>",
                                        "<a/>",
                                        "   ",
                                        good + "x",
                                        Wrap(Describe("<t:p>\xFF</t:p>")),
                                        Wrap(Describe("<t:p>&unknown;</t:p>")),
                                        Wrap(Describe("<u:p/>")),
                                        "<!DOCTYPE a>" + good,
                                        "<!DOCTYPE a [<!ENTITY e SYSTEM 'file:///etc/passwd'>]>" +
                                            Wrap(Describe("<t:p>&e;</t:p>")),
                                        Wrap(Repeat("<a>", 1000) + Repeat("</a>", 1000)),
                                        Wrap("<a" + Repeat(" xmlns:p#='urn:p'", 100'000) + "/>"),
                                        Wrap("<a xmlns='urn:" + std::string(100'000, 'x') + "'/>"),
                                        Wrap(Repeat("<a#/>", 100'000)),
                                        Wrap(Repeat("<a/>", 2'100'000))};
    // Adds every cut-off beginning of the good packet; the full length is excluded because it
    // would parse.
    for (std::size_t size = 1; size < good.size(); ++size) packets.push_back(good.substr(0, size));

    TXMPMeta meta = Parse(good);
    for (const std::string& packet : packets) {
        try {
            // The same object takes all the packets, so a failed parse must not touch the content
            // it had.
            Parse(meta, packet);
            ADD_FAILURE() << packet.substr(0, 300);
        } catch (const XMP_Error& error) {
            EXPECT_EQ(error.GetID(), kXMPErr_BadPacket);
        }
        // Stops at the first packet that changes the object, since the later comparisons would
        // fail for the same reason.
        ASSERT_EQ(Get(meta), Text("good"));
    }
    EXPECT_THROW(meta.ParseFromBuffer(nullptr, 1), XMP_Error);
    EXPECT_THROW(meta.SerializeToBuffer(nullptr), XMP_Error);
}

TEST(XMP, RefusesValuesWithoutEnd)
{
    const std::string start = Describe("<t:p rdf:nodeID='n0'/>");
    // Each list refers twice to the next one, so level n is reached 2^n times. About 4 MB of
    // packet would unfold to some 2^40 lists with 100,000 characters each.
    std::string doubling = start;
    for (int level = 0; level < 40; ++level)
        doubling += "<rdf:Seq rdf:nodeID='n" + std::to_string(level) + "'><rdf:li>" + std::string(100'000, 'x') +
                    "</rdf:li>" + Repeat("<rdf:li rdf:nodeID='n" + std::to_string(level + 1) + "'/>", 2) + "</rdf:Seq>";
    // The first form is a list that contains itself, the second ends but is far too large.
    for (const std::string& form : {start + "<rdf:Seq rdf:nodeID='n0'><rdf:li rdf:nodeID='n0'/></rdf:Seq>", doubling}) {
        TXMPMeta meta = Parse(Wrap(form));
        // Parsing accepts both forms; the limit applies when the value is built.
        EXPECT_THROW(Get(meta), XMP_Error);
        // Deleting has to work without unfolding the value.
        meta.DeleteProperty(kNamespace, "p");
        EXPECT_EQ(Get(meta), Text("missing"));
    }
}

TEST(XMP, CountsAllThatItPassesOverAgainstTheSizeOfAValue)
{
    // These items cost work while adding little to the value: a very long reference, comments, or
    // qualifiers beside an empty rdf:value. A limit that counted just the resulting text would
    // miss the last two.
    for (const std::string& item :
         {"<rdf:li rdf:resource='" + std::string(1'000'000, 'x') + "'/>",
          "<rdf:li rdf:parseType='Resource'>" + Repeat("<!---->", 20'000) + "</rdf:li>",
          "<rdf:li rdf:parseType='Resource'><rdf:value/>" + Repeat("<o:q/>", 20'000) + "</rdf:li>"}) {
        // The list refers to the same node 600 times, so its content is passed over again for each
        // reference: 600 times 20,000 comments are 12,000,000.
        const TXMPMeta meta =
            Parse(Wrap(Describe("<t:p><rdf:Seq>" + Repeat("<rdf:li rdf:nodeID='n'/>", 600) + "</rdf:Seq></t:p>") +
                       "<rdf:Seq rdf:nodeID='n'>" + item + "</rdf:Seq>"));
        EXPECT_THROW(Get(meta), XMP_Error) << item.substr(0, 40);
    }
}

TEST(XMP, ServesSeveralThreadsWithAPacketEach)
{
    // Each round uses packets of its own; the threads share nothing here but the constant value,
    // which they just read.
    const auto work = [] {
        for (int round = 0; round < 20; ++round) {
            TXMPMeta meta;
            meta.SetProperty(kNamespace, "t", "p", kTwoPairs);
            EXPECT_EQ(Get(Parse(Serialize(meta))), kTwoPairs);
        }
    };
    // The threads join when they go out of scope, before work is destroyed.
    const std::jthread one(work), other(work);
}

}
