/*
 * Follows caption data from a text file to the form used for playback. Import writes a file and
 * reads it into timed packets, Convert turns these into separate 608 and 708 maps and then into
 * text, and further tests step through the maps or cut a model out of them. The text form starts
 * with "1" and lists entries as 6 or 7, a tick count and hexadecimal bytes. Bad input is the main
 * theme: a file or text is taken whole or refused with the output unchanged.
 */
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <optional>
#include <qelcaptioning/Captioning.h>
#include <qelcore/Error.h>

namespace qelcaptioning {
namespace {

const std::string kFormat = "File Format=MacCaption_MCC V1.0\n";
const std::string kHeader = kFormat + "Time Code Rate=30DF\n";
// The third byte, 13 in hexadecimal, counts the 19 bytes that follow it up to the checksum, which
// is the last byte.
const std::string kPacket = "6101139669134f43000072e2fc9420fd8080740000e78b";

// Gives nothing when the file is refused, after checking that the caller's data was left
// untouched.
std::optional<FileData> Import(const std::string& inText)
{
    const TestFolder folder;
    FileData fileData;
    fileData.mUUID = u"before";
    if (ImportCaptionFile(folder.Write("Film.mcc", inText), fileData)) return fileData;
    EXPECT_EQ(fileData.mUUID, u"before");
    EXPECT_TRUE(fileData.mPackets.empty());
    return {};
}
std::string Convert(const FileData& inFileData)
{
    Data data;
    // An old entry that must vanish, as the conversion replaces the data instead of adding to it.
    data.m708[TickTime(99.0)] = {1};
    ConvertFileDataToCaptionData(inFileData, data);
    return qelcore::utility::UTF16to8(data.SerializeOutToString());
}
Data MakeData(const UTF16String& inText)
{
    Data data;
    data.SerializeInFromString(inText);
    return data;
}

TEST(CaptionFile, GivesItsTextsAndItsPacketsInPlainOrShortForm)
{
    // The second packet line is the first in short form: T stands for 6101, S for 9669, Z for 00
    // and R for fd8080. Case, a semicolon before the frames and the additions after them make no
    // difference.
    const auto fileData = Import("\xEF\xBB\xBF"
                                 "File Format=MacCaption_MCC V2.0\r\n\r\n// 00:00:00:00 a comment\r\n"
                                 "Time Code Rate=30DF\r\nCreation Time=12:00:00\r\nUUID=id\r\nUnknown=x\r\n"
                                 "Creation Program=Caf\xC3\xA9 = 2\r\nCreation Date=Monday\r\n00:00:01:00\t" +
                                 kPacket +
                                 "\r\n// more\r\n00:00:01;00.0,9  T13S134F43ZZ72E2FC9420R74ZZE78B \r\n"
                                 "00:00:02:00.1\t4101"
                                 "29OPQUH");
    ASSERT_TRUE(fileData);
    EXPECT_EQ(fileData->mFileFormat, u"MacCaption_MCC V2.0");
    EXPECT_EQ(fileData->mUUID, u"id");
    EXPECT_EQ(fileData->mProgram, u"Café = 2");
    EXPECT_EQ(fileData->mCreationDate, u"Monday");
    EXPECT_EQ(fileData->mCreationTime, u"12:00:00");
    ASSERT_EQ(fileData->mPackets.size(), 3u);
    EXPECT_EQ(fileData->mPackets[0], fileData->mPackets[1]);
    const BinaryData& runs = fileData->mPackets[2].second;
    // The letter O is nine groups of fa0000, or 27 bytes. After the three plain bytes, offset 27
    // is therefore the last of these groups, followed by the expansions of P, Q, U and H.
    EXPECT_EQ(BinaryData(runs.begin() + 27, runs.end()),
              BinaryData({0xFA, 0, 0, 0xFB, 0x80, 0x80, 0xFC, 0x80, 0x80, 0xE1, 0, 0, 0, 0xFA, 0, 0, 0xFA, 0, 0}));
    // Frame 30 at 30000/1001 frames a second is 1.001 s, or 254270016000 ticks. Both packets of
    // that time are joined in file order, and the empty fd8080 groups are left out.
    EXPECT_EQ(Convert(*fileData), "1 6:254270016000=fc9420fc9420");
}

TEST(CaptionFile, CountsFramesAtItsRate)
{
    // Each case reads the label 00:10:00:00. Drop-frame counting skips two labels in each minute
    // but the tenth, so 18000 - 9 * 2 = 17982 frames; at 60 it skips four, giving 35964.
    const std::pair<const char*, TickTime> cases[] = {
        {"24", TickTime(14400, qelmediatypes::kFrameRate_23976)},
        {"25", TickTime(600.0)},
        {"30", TickTime(18000, qelmediatypes::kFrameRate_VideoNTSC)},
        {"30DF", TickTime(17982, qelmediatypes::kFrameRate_VideoNTSC)},
        {"50", TickTime(600.0)},
        {"60", TickTime(36000, qelmediatypes::kFrameRate_VideoNTSC_HD)},
        {"60DF", TickTime(35964, qelmediatypes::kFrameRate_VideoNTSC_HD)}};
    for (const auto& [rate, time] : cases)
        EXPECT_EQ(Import(kFormat + "Time Code Rate=" + rate + "\n00:10:00:00\t" + kPacket).value().mPackets[0].first,
                  time)
            << rate;
}

TEST(CaptionFile, IsTakenWholeOrNotAtAll)
{
    const std::string line = "00:00:01:00\t" + kPacket + "\n";
    // Most bad lines stand next to a good one, so keeping the good part would be noticed. The last
    // case expands to 27000 bytes from just 1000 letters, which shows that the limit applies to
    // the expanded packet.
    for (const std::string& text :
         {std::string(), "\n" + kHeader + line, kFormat, kFormat + line, kFormat + "Time Code Rate=29\n" + line,
          kHeader + "0:00:01:00\t" + kPacket + "\n" + line, kHeader + line + "UUID=late\n",
          kHeader + line + "00;00:01:00\t" + kPacket, kHeader + line + "00:00:01:00.\t" + kPacket,
          kHeader + line + "00:00:01:00" + kPacket, kHeader + line + "00:00:01:00\t" + kPacket + "X",
          kHeader + line + "00:00:01:00\t" + kPacket + "6Z1", kHeader + "00:00:01:00\t" + std::string(1000, 'O')})
        EXPECT_FALSE(Import(text)) << text;
    // The 3 stands for the line feed and the two checksum digits.
    for (std::size_t size = 1; size < line.size() - 3; ++size) // a missing checksum alone is let pass
        EXPECT_FALSE(Import(kHeader + line + line.substr(0, size))) << size;

    const TestFolder folder;
    FileData fileData;
    EXPECT_FALSE(ImportCaptionFile(folder.GetPath("Missing.mcc"), fileData));
    EXPECT_FALSE(ImportCaptionFile(folder.GetPath(), fileData));
    const UTF16String huge = folder.Write("Huge.mcc", kHeader + "//");
    // Grows the file to one byte over 256 MiB without the test having to write that much.
    std::filesystem::resize_file(folder.GetNative() / "Huge.mcc", (256 << 20) + 1);
    EXPECT_FALSE(ImportCaptionFile(huge, fileData));
}

TEST(CaptionData, KeepsTheGroupsThatSaySomethingAndNoneBeyondAPacketsEnd)
{
    // The length 0x20 covers the remaining 32 bytes. After a 71 section that is skipped, 72 opens
    // six groups of three. Of these fc8000 is empty, and f8 and fa lack the 0x04 bit that marks a
    // group as valid, so three groups remain.
    const BinaryData packet = {0x61, 0x01, 0x20, 0x96, 0x69, 0x20, 0x4F, 0xC3, 0,    0,    0x71, 1,
                               2,    3,    4,    0x72, 0xE6, 0xFC, 0x80, 0x00, 0xFD, 0x15, 0x26, 0xF8,
                               0x94, 0x20, 0xFF, 0x02, 0x21, 0xFE, 0x00, 0x00, 0xFA, 0x41, 0x41};
    const auto convert = [](const BinaryData& inPacket) {
        FileData fileData;
        fileData.mPackets = {{TickTime(), inPacket}};
        return Convert(fileData);
    };
    EXPECT_EQ(convert(packet), "1 6:0=fd1526 7:0=ff0221fe0000");
    for (std::size_t size = 0; size < packet.size(); ++size) {
        BinaryData cut(packet.begin(), packet.begin() + size);
        EXPECT_EQ(convert(cut), "1");
        // Makes the length agree with the cut, so that the check of the inner sections has to
        // notice the missing bytes.
        if (size >= 3) cut[2] = static_cast<Ulvo::UInt8>(size - 3);
        EXPECT_EQ(convert(cut), "1");
    }
    // These bytes identify the packet and its caption section; one flipped bit in any of them
    // voids the whole packet.
    for (const std::size_t place : {0, 1, 3, 4, 15}) {
        BinaryData other = packet;
        other[place] ^= 0x04;
        EXPECT_EQ(convert(other), "1") << place;
    }
}

TEST(CaptionData, IsSteppedThroughInBothDirections)
{
    const Data data = MakeData(u"1 6:1=fc0101 6:2=fc0202 7:5=ff0505");
    // Starting before all entries makes the first step land on the first one.
    TickTime time = qelmediatypes::kTime_Min;
    BinaryData bytes;
    EXPECT_TRUE(GetNext608Data(data, time, bytes));
    // Steps look strictly before or after the given time. Without an entry there they return false
    // and leave time and bytes alone, which is why tick 2 and its bytes are still there below.
    EXPECT_FALSE(GetPrevious608Data(data, time, bytes));
    EXPECT_TRUE(GetNext608Data(data, time, bytes));
    EXPECT_FALSE(GetNext608Data(data, time, bytes));
    EXPECT_FALSE(GetPrevious708Data(data, time, bytes));
    EXPECT_EQ(time.GetTicks(), 2);
    EXPECT_EQ(bytes, BinaryData({0xFC, 2, 2}));
    EXPECT_TRUE(GetNext708Data(data, time, bytes));
    EXPECT_EQ(bytes, BinaryData({0xFF, 5, 5}));
    // The two maps share one time, so stepping back from tick 5 in the 708 data finds tick 2 in
    // the 608 data.
    EXPECT_TRUE(GetPrevious608Data(data, time, bytes));
    EXPECT_EQ(time.GetTicks(), 2);
}

TEST(CaptionData, GivesAModelOfOneStreamAndOneStretch)
{
    // The stretch includes tick 1 but not tick 3, so the fc groups at 0 and 3 are left out. The
    // incomplete group at the end of the 708 entry is not taken over either.
    const Data data = MakeData(u"1 6:0=fc0000 6:1=fc0101fd0102 6:2=fd0202 6:3=fc0303 7:2=ff0202fe01");
    const std::pair<DecodeStream, const char16_t*> cases[] = {
        {{false, 2}, u"1 6:1=fc0101"}, {{false, 3}, u"1 6:1=fd0102 6:2=fd0202"}, {{true, 1}, u"1 6:2=ff0202"}};
    for (const auto& [stream, expected] : cases) {
        CaptioningModelRef model;
        GetModelFromData(data, TickTime::TicksToTime(1), TickTime::TicksToTime(3), stream, model);
        // A model holds a single map whichever kind it came from, so the expected 708 bytes are
        // also written as 6 entries.
        EXPECT_EQ(model->mData, MakeData(expected).m608);
    }
}

TEST(CaptionData, ReadsItsTextFormAndRefusesADamagedOne)
{
    // Negative times and entries without bytes are valid and must come back unchanged.
    const UTF16String text = u"1 6:-5=fc9420fc9420 6:0= 7:8475667200=ff0221";
    Data data = MakeData(text);
    // The samples cover a wrong version, stray or missing parts, half a byte, a repeated time and
    // a number too large for a tick count.
    for (const char16_t* const damaged : {u"2", u"11", u"1 ", u"1 6:0=f", u"1 6:=fc", u"1 6:0", u"1 8:0=fc",
                                          u"1 6:0=fä", u"1 6:1=fc 6:1=fc", u"1 6:99999999999999999999=fc"})
        EXPECT_THROW(data.SerializeInFromString(damaged), qelcore::Exception);
    // None of the failed reads left a trace in the data.
    EXPECT_EQ(data.SerializeOutToString(), text);
    // An empty text is not an error but gives empty data.
    data.SerializeInFromString({});
    EXPECT_EQ(data, Data());
}

}
}
