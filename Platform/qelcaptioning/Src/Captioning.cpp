/*
 * Sorts the captions from ancillary packets into two maps by time, turns these maps into text and
 * back, and picks out what one stream needs. The unit is a group of three bytes: GetGroups cuts
 * groups out of a packet, and AppendGroup adds them to an entry. Import, reading of text and
 * making of a model each build a local object and move it to its target at the end, so a failure
 * on the way leaves the old value. The stepping functions search the maps by time.
 */
#include "AncillaryPacket.h"
#include "Hex.h"
#include <algorithm>
#include <charconv>
#include <iterator>
#include <qelcaptioning/Captioning.h>
#include <qelcore/Error.h>
#include <span>
#include <string>

namespace qelcaptioning {
namespace {

using Bytes = std::span<const Ulvo::UInt8>;
using Entries = std::map<TickTime, BinaryData>;

// The first byte of a group.
constexpr std::size_t kGroupSize = 3;
// From the top, a first byte has five marker bits, the valid bit and two bits of kind: 0xFD is
// 11111 1 01, a valid group of kind 1.
constexpr Ulvo::UInt8 kMarkerBits = 0xF8, kValidBit = 0x04, kKindBits = 0x03;
constexpr Ulvo::UInt8 kKind_Field1 = 0, kKind_Field2 = 1;

constexpr std::string_view kTextVersion = "1";
constexpr char kTag608 = '6', kTag708 = '7';

// The groups in a caption distribution packet (SMPTE 334-2). None for another packet, or one that ends too early.
Bytes GetGroups(const BinaryData& inPacket)
{
    constexpr Ulvo::UInt8 kCaptionIDs[] = {0x61, 0x01}, kIdentifier[] = {0x96, 0x69};
    constexpr Ulvo::UInt8 kTimeCodeSection = 0x71, kDataSection = 0x72, kGroupCountBits = 0x1F;
    constexpr std::size_t kHeaderSize = 7, kTimeCodeSize = 5, kDataHeaderSize = 2;

    // IsComplete comes first: it makes sure of the three bytes that are read here and in the next
    // line.
    if (!AncillaryPacket::IsComplete(inPacket) || !std::ranges::equal(Bytes(inPacket).first(2), kCaptionIDs)) return {};
    // Cut to the announced size, so that the checksum and anything behind it is not taken for a
    // section.
    Bytes rest = Bytes(inPacket).subspan(AncillaryPacket::kHeaderSize, inPacket[AncillaryPacket::kHeaderSize - 1]);
    // A payload of just the header is refused too, because rest[0] is read once the header is
    // gone.
    if (rest.size() <= kHeaderSize || !std::ranges::equal(rest.first(2), kIdentifier)) return {};
    rest = rest.subspan(kHeaderSize);
    if (rest[0] == kTimeCodeSection) rest = rest.subspan(std::min(kTimeCodeSize, rest.size()));
    if (rest.size() < kDataHeaderSize || rest[0] != kDataSection) return {};
    // 0xF4 & 0x1F = 20 groups, so 60 bytes. As a multiple of three, the size lets the loop in
    // ConvertFileDataToCaptionData end exactly at empty.
    const std::size_t size = (rest[1] & kGroupCountBits) * kGroupSize;
    return rest.size() < kDataHeaderSize + size ? Bytes() : rest.subspan(kDataHeaderSize, size);
}

bool SaysNothing(Bytes inGroup)
{
    // With the parity bit masked off, 0x80 0x80 says as little as 0x00 0x00.
    constexpr Ulvo::UInt8 kWithoutParity = 0x7F;
    return ((inGroup[1] | inGroup[2]) & kWithoutParity) == 0;
}

void AppendGroup(BinaryData& ioEntry, Bytes inGroup)
{
    ioEntry.push_back(inGroup[0] | kMarkerBits);
    ioEntry.push_back(inGroup[1]);
    ioEntry.push_back(inGroup[2]);
}

bool Give(Entries::const_iterator inEntry, TickTime& outTime, BinaryData& outData)
{
    // The copy may throw, so the time moves on only after it.
    outData = inEntry->second;
    outTime = inEntry->first;
    return true;
}

bool GetNext(const Entries& inEntries, TickTime& ioTime, BinaryData& outData)
{
    // An entry at ioTime itself is skipped, or repeated calls would stand still. With entries at
    // 10 and 20, 10 leads to 20, and 20 to false.
    const auto next = inEntries.upper_bound(ioTime);
    return next != inEntries.end() && Give(next, ioTime, outData);
}

bool GetPrevious(const Entries& inEntries, TickTime& ioTime, BinaryData& outData)
{
    // This finds the first entry not before ioTime, so the one in front of it is strictly earlier:
    // 20 leads to 10.
    const auto next = inEntries.lower_bound(ioTime);
    return next != inEntries.begin() && Give(std::prev(next), ioTime, outData);
}

void WriteEntries(const Entries& inEntries, char inTag, std::string& ioText)
{
    constexpr std::string_view kDigits = "0123456789abcdef";
    for (const auto& [time, bytes] : inEntries) {
        ioText.append({' ', inTag, ':'}).append(std::to_string(time.GetTicks())).append(1, '=');
        for (const Ulvo::UInt8 byte : bytes) ioText.append({kDigits[byte >> 4], kDigits[byte & 0x0F]});
    }
}

// Takes all entries with that tag from the start of the text. False: one is damaged.
bool TakeEntries(std::string_view& ioText, char inTag, Entries& ioEntries)
{
    const std::string start{' ', inTag, ':'};
    // Another tag leaves the text untouched, so the call for the second tag goes on where the
    // first one stopped.
    while (ioText.starts_with(start)) {
        std::int64_t ticks = 0;
        const auto [stop, error] = std::from_chars(ioText.data() + start.size(), ioText.data() + ioText.size(), ticks);
        ioText.remove_prefix(static_cast<std::size_t>(stop - ioText.data()));
        if (error != std::errc() || !ioText.starts_with('=')) return false;
        ioText.remove_prefix(1);

        const TickTime time = TickTime::TicksToTime(ticks);
        // Times must rise strictly, as WriteEntries puts them out. This refuses duplicates and
        // makes end() the right hint for the insertion.
        if (!ioEntries.empty() && time <= ioEntries.rbegin()->first) return false;
        // A single digit at the end stays in the text: "0f1" gives 0F and leaves "1", and the
        // caller then finds that the rest is not empty.
        BinaryData& bytes = ioEntries.try_emplace(ioEntries.end(), time)->second;
        while (TakeHexByte(ioText, bytes)) continue;
    }
    return true;
}

}

UTF16String Data::SerializeOutToString() const
{
    // Without captions the result is "1", not an empty text.
    std::string text(kTextVersion);
    WriteEntries(m608, kTag608, text);
    WriteEntries(m708, kTag708, text);
    return qelcore::utility::AsciiToUTF16(text);
}

void Data::SerializeInFromString(const UTF16String& inText)
{
    Data data;
    if (!inText.empty()) {
        const std::string text = qelcore::utility::UTF16to8(inText);
        std::string_view rest = std::string_view(text).substr(kTextVersion.size());
        const bool fits = text.starts_with(kTextVersion) && TakeEntries(rest, kTag608, data.m608) &&
                          TakeEntries(rest, kTag708, data.m708) && rest.empty();
        if (!fits) throw qelcore::Exception("The stored captions are damaged.");
    }
    *this = std::move(data);
}

void ConvertFileDataToCaptionData(const FileData& inFileData, Data& outData)
{
    Data data;
    for (const auto& [time, packet] : inFileData.mPackets) {
        for (Bytes group = GetGroups(packet); !group.empty(); group = group.subspan(kGroupSize)) {
            if (!(group[0] & kValidBit)) continue;
            // operator[] makes the entry, so it is used only when there is a group to store.
            // Packets with the same time add to the same entry. Groups of CEA-708 are kept even if
            // their data is zero.
            if ((group[0] & kKindBits) > kKind_Field2) AppendGroup(data.m708[time], group);
            else if (!SaysNothing(group)) AppendGroup(data.m608[time], group);
        }
    }
    outData = std::move(data);
}

void GetModelFromData(const Data& inData, const TickTime& inStart, const TickTime& inEnd, const DecodeStream& inStream,
                      CaptioningModelRef& outModel)
{
    constexpr Ulvo::SInt32 kChannelsInField1 = 2;
    // Channels 1 and 2 are in the first field, 3 and 4 in the second. For CEA-708 the value is not
    // used.
    const Ulvo::UInt8 field = inStream.mNumber <= kChannelsInField1 ? kKind_Field1 : kKind_Field2;
    const Entries& entries = inStream.mIs708 ? inData.m708 : inData.m608;
    auto model = std::make_shared<CaptioningModel>(CaptioningModel{inStart, inEnd, inStream, {}});
    for (auto entry = entries.lower_bound(inStart); entry != entries.end() && entry->first < inEnd; ++entry) {
        // An entry read from text can have any length; one or two bytes left at its end are passed
        // over.
        for (Bytes group = entry->second; group.size() >= kGroupSize; group = group.subspan(kGroupSize))
            if (inStream.mIs708 || (group[0] & kKindBits) == field) AppendGroup(model->mData[entry->first], group);
    }
    outModel = std::move(model);
}

bool GetNext608Data(const Data& inData, TickTime& ioTime, BinaryData& outData)
{
    return GetNext(inData.m608, ioTime, outData);
}

bool GetPrevious608Data(const Data& inData, TickTime& ioTime, BinaryData& outData)
{
    return GetPrevious(inData.m608, ioTime, outData);
}

bool GetNext708Data(const Data& inData, TickTime& ioTime, BinaryData& outData)
{
    return GetNext(inData.m708, ioTime, outData);
}

bool GetPrevious708Data(const Data& inData, TickTime& ioTime, BinaryData& outData)
{
    return GetPrevious(inData.m708, ioTime, outData);
}

}
