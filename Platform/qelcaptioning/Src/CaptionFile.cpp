/*
 * Loads an MCC file into memory and cuts it into lines. The helpers take what they recognise off
 * the front of a string_view and leave the rest to the next one. Header lines set the texts and
 * the rate; data lines add a time and a packet. The rate has to come before the first data line,
 * since a time code can't be turned into a time without it. A false from one step ends the import,
 * and the caller's object is assigned only after the last line was accepted.
 */
#include "AncillaryPacket.h"
#include "Hex.h"
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Time.h>
#include <algorithm>
#include <qelcaptioning/Captioning.h>
#include <string>
#include <string_view>

// Reads MCC files: lines of text, first a header, then a time code and a packet on each.
namespace qelcaptioning {
namespace {

// The shift is done in int, where 256 << 20 = 268435456 still fits; 2048 << 20 would not.
constexpr Ulvo::UInt64 kLargestFile = 256 << 20;
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
constexpr std::string_view kBlanks = " \t";

struct Rate {
    std::string_view mName;
    qelmediatypes::FrameRate mFrameRate;
    qelmediatypes::TimeDisplay mDisplay;
};
// Names are compared whole, so "30" does not catch "30DF" and the order of the rows is free.
constexpr Rate kRates[] = {
    {"24", qelmediatypes::kFrameRate_23976, qelmediatypes::kTimeDisplay_23976Timecode},
    {"25", qelmediatypes::kFrameRate_VideoPAL, qelmediatypes::kTimeDisplay_25Timecode},
    {"30", qelmediatypes::kFrameRate_VideoNTSC, qelmediatypes::kTimeDisplay_2997NonDropTimecode},
    {"30DF", qelmediatypes::kFrameRate_VideoNTSC, qelmediatypes::kTimeDisplay_2997DropTimecode},
    {"50", qelmediatypes::kFrameRate_VideoPAL_HD, qelmediatypes::kTimeDisplay_50Timecode},
    {"60", qelmediatypes::kFrameRate_VideoNTSC_HD, qelmediatypes::kTimeDisplay_5994NonDropTimecode},
    {"60DF", qelmediatypes::kFrameRate_VideoNTSC_HD, qelmediatypes::kTimeDisplay_5994DropTimecode}};

// No key is the start of another, so their order is free too. A further text needs only a row
// here.
constexpr std::pair<std::string_view, UTF16String FileData::*> kHeaderTexts[] = {
    {"UUID=", &FileData::mUUID},
    {"Creation Program=", &FileData::mProgram},
    {"Creation Date=", &FileData::mCreationDate},
    {"Creation Time=", &FileData::mCreationTime}};

bool IsDigit(char inCharacter) { return inCharacter >= '0' && inCharacter <= '9'; }

// On false the text is unchanged, so that callers can try one prefix after another.
bool TakePrefix(std::string_view& ioText, std::string_view inPrefix)
{
    if (!ioText.starts_with(inPrefix)) return false;
    ioText.remove_prefix(inPrefix.size());
    return true;
}

// Takes all leading characters that are among the given ones. False: there was none.
bool TakeAll(std::string_view& ioText, std::string_view inCharacters)
{
    // The search gives npos when the text has no other characters; min turns that into the whole
    // length.
    const std::size_t count = std::min(ioText.find_first_not_of(inCharacters), ioText.size());
    ioText.remove_prefix(count);
    return count > 0;
}

std::string_view TakeLine(std::string_view& ioText)
{
    std::string_view line = ioText.substr(0, ioText.find('\n'));
    // The + 1 takes the line feed. A last line may lack it: for "ab" min(3, 2) removes 2. As at
    // least one character goes, the loop in ReadText ends.
    ioText.remove_prefix(std::min(line.size() + 1, ioText.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

std::string_view Trim(std::string_view inText)
{
    TakeAll(inText, kBlanks);
    // When nothing is left, the search gives npos, and npos + 1 wraps to 0.
    return inText.substr(0, inText.find_last_not_of(kBlanks) + 1);
}

bool TakeTimeCode(std::string_view& ioLine, const Rate& inRate, TickTime& outTime)
{
    constexpr std::string_view kForm = "00:00:00;00", kDigits = "0123456789";
    const auto fits = [](char inCharacter, char inForm) {
        // A colon fits at all three separators, a semicolon only at the last: both 01:02:03:04 and
        // 01:02:03;04 pass.
        return inForm == '0' ? IsDigit(inCharacter) : inCharacter == ':' || inCharacter == inForm;
    };
    const std::string_view code = ioLine.substr(0, kForm.size());
    if (!std::ranges::equal(code, kForm, fits)) return false;
    outTime = Ulvo::Timecode::StringToTime(qelcore::utility::AsciiToUTF16(code), inRate.mFrameRate, inRate.mDisplay);
    ioLine.remove_prefix(code.size());

    // The field and the line of the picture in which the packet stands.
    if (TakePrefix(ioLine, ".") && !TakeAll(ioLine, kDigits)) return false;
    return !TakePrefix(ioLine, ",") || TakeAll(ioLine, kDigits);
}

// Appends the bytes that a letter stands for. False: it is no such letter.
bool AppendRun(char inLetter, BinaryData& ioPacket)
{
    const auto append = [&](std::initializer_list<Ulvo::UInt8> inBytes) {
        for (const Ulvo::UInt8 byte : inBytes) ioPacket.push_back(byte);
        return true;
    };
    if (inLetter >= 'G' && inLetter <= 'O') {
        for (char letter = 'G'; letter <= inLetter; ++letter) append({0xFA, 0x00, 0x00});
        return true;
    }
    // None of the letters is a hexadecimal digit, so a run can't be mistaken for the start of a
    // byte.
    switch (inLetter) {
    case 'P': return append({0xFB, 0x80, 0x80});
    case 'Q': return append({0xFC, 0x80, 0x80});
    case 'R': return append({0xFD, 0x80, 0x80});
    case 'S': return append({0x96, 0x69});
    case 'T': return append({0x61, 0x01});
    case 'U': return append({0xE1, 0x00, 0x00, 0x00});
    case 'Z': return append({0x00});
    default: return false;
    }
}

bool ReadDataLine(std::string_view inLine, const Rate& inRate, FileData& ioFileData)
{
    // The entry is filled in place. After a false it stays behind half filled, and
    // ImportCaptionFile drops the whole FileData.
    auto& [time, packet] = ioFileData.mPackets.emplace_back();
    if (!TakeTimeCode(inLine, inRate, time) || !TakeAll(inLine, kBlanks)) return false;
    while (!inLine.empty()) {
        if (AppendRun(inLine[0], packet)) inLine.remove_prefix(1);
        else if (!TakeHexByte(inLine, packet)) return false;
        // Tested after each step, so a long line can't make the packet grow without end: at most
        // 259 bytes plus one run of 27.
        if (packet.size() > AncillaryPacket::kLargestSize) return false;
    }
    packet.shrink_to_fit(); // a file may hold millions
    return AncillaryPacket::IsComplete(packet);
}

// False: it names a rate that there is not.
bool ReadHeaderLine(std::string_view inLine, FileData& ioFileData, const Rate*& ioRate)
{
    for (const auto& [key, text] : kHeaderTexts) {
        if (!TakePrefix(inLine, key)) continue;
        ioFileData.*text = qelcore::utility::UTF8to16(inLine);
        return true;
    }
    // Header lines with other keys are accepted and passed over.
    if (!TakePrefix(inLine, "Time Code Rate=")) return true;
    // For an unknown name this points past the table. The caller gives up on false and doesn't
    // read through it.
    ioRate = std::ranges::find(kRates, Trim(inLine), &Rate::mName);
    return ioRate != std::end(kRates);
}

bool ReadText(std::string_view inText, FileData& outFileData)
{
    TakePrefix(inText, kByteOrderMark);
    std::string_view firstLine = TakeLine(inText);
    if (!TakePrefix(firstLine, "File Format=")) return false;
    outFileData.mFileFormat = qelcore::utility::UTF8to16(firstLine);

    const Rate* rate = nullptr;
    while (!inText.empty()) {
        const std::string_view line = TakeLine(inText), trimmed = Trim(line);
        if (trimmed.empty() || trimmed.starts_with("//")) continue;
        // The first line that begins with a digit ends the header, because ReadDataLine adds a
        // packet at once. From then on other text no longer fits.
        const bool isHeader = outFileData.mPackets.empty() && !IsDigit(trimmed[0]);
        // A header line goes in untrimmed, so its text keeps blanks at the end. A data line goes
        // in trimmed, because a blank within the packet is refused.
        const bool fits =
            isHeader ? ReadHeaderLine(line, outFileData, rate) : rate && ReadDataLine(trimmed, *rate, outFileData);
        if (!fits) return false;
    }
    return rate != nullptr;
}

bool ReadFile(const UTF16String& inPath, std::string& outText)
{
    const Ulvo::UInt64 size = Ulvo::File::SizeOnDisk(inPath); // 0 for a pipe too, which would wait when it is opened
    if (size == 0 || size > kLargestFile) return false;
    Ulvo::File file;
    if (!Ulvo::ResultSucceeded(file.Create(inPath, Ulvo::File::kAccess_Read))) return false;
    outText.resize(size);
    std::size_t read = 0;
    // With fewer bytes than expected, the end of outText would still be the zeros from resize.
    return Ulvo::ResultSucceeded(file.Read(outText.data(), outText.size(), read)) && read == size;
}

}

bool ImportCaptionFile(const UTF16String& inPath, FileData& outFileData)
{
    std::string text;
    FileData fileData;
    if (!ReadFile(inPath, text) || !ReadText(text, fileData)) return false;
    outFileData = std::move(fileData);
    return true;
}

}
