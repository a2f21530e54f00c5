/*
 * Checks that temporal markers survive being written into an XMP packet and read back, and that
 * damaged packets are refused whole. Small helpers wrap a markers value in RDF, parse it and read
 * the markers out, so each test states just the part it varies. Marker equality leaves out the ID,
 * which is why the tests compare IDs or GUIDs separately.
 */
#include <gtest/gtest.h>
#include <qeltemporalxmp/Marker.h>

namespace qeltemporalxmp {
namespace {

TXMPMeta Parse(const std::string& inText)
{
    TXMPMeta meta;
    meta.ParseFromBuffer(inText.data(), static_cast<XMP_StringLen>(inText.size()));
    return meta;
}
TXMPMeta ParseMarkers(const std::string& inValue)
{
    // The title from another namespace stands beside the markers so that a test can see that
    // writing them leaves it in place.
    return Parse("<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#' xmlns:m='urn:qel:temporalxmp:1'>"
                 "<rdf:Description xmlns:o='urn:other' o:title='Beach'><m:markers>" +
                 inValue + "</m:markers></rdf:Description></rdf:RDF>");
}
std::vector<MarkerRef> Read(const TXMPMeta& inMeta)
{
    std::vector<MarkerRef> markers;
    ReadAllMarkers(inMeta, markers);
    return markers;
}

TEST(TemporalMarker, HasItsIdentityFromItsIDAndIsComparedWithoutIt)
{
    const Marker one, other("");
    EXPECT_EQ(one, other);
    EXPECT_NE(one.GetGUID(), other.GetGUID());
    EXPECT_EQ(Marker(other.GetMarkerID()).GetGUID(), other.GetGUID());
    // The GUID follows from the ID text alone, even when that text is not a GUID.
    EXPECT_EQ(Marker("x").GetGUID(), Marker("x").GetGUID());
    EXPECT_NE(Marker("x").GetGUID(), Marker("y").GetGUID());
}

TEST(TemporalMarker, ComesBackFromAPacketWithEveryField)
{
    const auto full = std::make_shared<Marker>("not a GUID");
    full->SetName(u" näme ");
    full->SetComment(u"one\r\n\"two\" <&>");
    full->SetType(u"type");
    full->SetLocation(u"location");
    full->SetTarget(u"target");
    full->SetCuePointType(u"cue");
    full->SetSpeaker(u"speaker");
    full->SetProbability(u"0.5");
    full->SetStartTime(qelmediatypes::kTime_Max);
    full->SetDuration(TickTime::TicksToTime(-1));
    // The repeated name and the empty pair must come back in this order, so the list cannot be
    // stored as a map.
    full->SetCuePointList({{u"a", u"1"}, {u"", u""}, {u"a", u"2"}});
    const auto empty = std::make_shared<Marker>();

    TXMPMeta meta = ParseMarkers("<rdf:Seq><rdf:li m:name='old'/></rdf:Seq>");
    // The old marker is replaced, not added to, and the null entry is skipped, which leaves two.
    WriteAllMarkers({full, nullptr, empty}, meta);
    std::string text;
    meta.SerializeToBuffer(&text);
    const std::vector<MarkerRef> markers = Read(Parse(text));
    ASSERT_EQ(markers.size(), 2u);
    EXPECT_EQ(*markers[0], *full);
    EXPECT_EQ(markers[0]->GetMarkerID(), "not a GUID");
    EXPECT_EQ(*markers[1], *empty);
    EXPECT_EQ(markers[1]->GetGUID(), empty->GetGUID());

    WriteAllMarkers({}, meta);
    std::vector<MarkerRef> none;
    // An emptied list still counts as present and returns true; a packet that had no markers
    // returns false even after an empty write.
    EXPECT_TRUE(ReadAllMarkers(meta, none)) << "other readers must hear that the last marker has gone";
    EXPECT_TRUE(none.empty());
    XMPValue value;
    EXPECT_TRUE(meta.GetProperty("urn:other", "title", value));
    TXMPMeta other;
    WriteAllMarkers({}, other);
    EXPECT_FALSE(ReadAllMarkers(other, none));
}

TEST(TemporalMarker, WithoutAnIDInThePacketGetsTheSameOneEachTime)
{
    const TXMPMeta meta = ParseMarkers("<rdf:Seq><rdf:li m:name='a' m:startTime=' 5 ' m:comment='c' m:type='t' "
                                       "m:speaker='s' m:unknown='x'/><rdf:li m:name='b'/></rdf:Seq>");
    const std::vector<MarkerRef> markers = Read(meta);
    ASSERT_EQ(markers.size(), 2u);
    EXPECT_EQ(markers[0]->GetStartTime().GetTicks(), 5);
    // The ID is fixed as a literal, so any change to how it is derived fails here.
    EXPECT_EQ(markers[0]->GetMarkerID(), "70d7e069-16a9-d70d-4d08-9b2b0000000d") << "projects know it by this ID";
    EXPECT_NE(markers[0]->GetGUID(), markers[1]->GetGUID());
}

TEST(TemporalMarker, IsNotReadAtAllFromADamagedProperty)
{
    // The duration is one more than the highest signed 64-bit value.
    for (const std::string item :
         {"<rdf:li m:startTime='1s'/>", "<rdf:li m:duration='9223372036854775808'/>", "<rdf:li m:startTime=''/>",
          "<rdf:li>text</rdf:li>", "<rdf:li m:cuePointList='text'/>"}) {
        std::vector<MarkerRef> markers;
        // A good marker precedes each bad one, and the vector must still be empty after the throw.
        // Read would lose its local vector, so ReadAllMarkers is called directly.
        EXPECT_THROW(ReadAllMarkers(ParseMarkers("<rdf:Seq><rdf:li m:name='good'/>" + item + "</rdf:Seq>"), markers),
                     XMP_Error)
            << item;
        EXPECT_TRUE(markers.empty());
    }
    EXPECT_THROW(Read(ParseMarkers("text")), XMP_Error);
    // Items without any fields are skipped rather than refused, and whitespace around the array
    // does no harm.
    EXPECT_TRUE(Read(ParseMarkers("\n<rdf:Seq>\n<rdf:li/><rdf:li rdf:parseType='Resource'/></rdf:Seq>\n")).empty());
}

}
}
