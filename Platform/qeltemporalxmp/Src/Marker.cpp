/*
 * Turns the markers of an XMP packet into Marker records and back. ReadAllMarkers checks the array
 * and hands each structure to ReadMarker, which needs the ID first because the constructor derives
 * the GUID from it; WriteAllMarkers builds the same structures through WriteMarker. AsInPacket
 * applies the packet's limits to a marker without writing one. Damage is reported by throwing
 * XMP_Error from the helpers, before the caller's list has been touched.
 */
#include <UlvoFoundation/Hash.h>
#include <algorithm>
#include <charconv>
#include <qeltemporalxmp/Marker.h>

namespace qeltemporalxmp {
namespace {

using qelcore::utility::UTF16to8;
using qelcore::utility::UTF8to16;

constexpr std::string_view kNamespace = "urn:qel:temporalxmp:1";
constexpr std::string_view kPrefix = "qtx";
constexpr std::string_view kMarkers = "markers";
constexpr std::string_view kBlanks = " \t\r\n";

// A marker without an ID is named after its texts, but for later ones: markers that lie in files would get other IDs.
constexpr MarkerText kTextsOfID[] = {kMarkerText_Name,     kMarkerText_Comment,    kMarkerText_Type,
                                     kMarkerText_Location, kMarkerText_Target,     kMarkerText_CuePointType,
                                     kMarkerText_Speaker,  kMarkerText_Probability};

// Equal bytes give equal GUIDs. Both IDs that spell no GUID and markers without an ID depend on
// this to be recognized again.
Ulvo::Guid Hash(std::string_view inBytes)
{
    Ulvo::MixHash hash;
    hash.MixIn(inBytes.data(), static_cast<Ulvo::UInt32>(inBytes.size()));
    return hash.AsGuid();
}

std::string_view Trim(std::string_view inText)
{
    const std::size_t start = inText.find_first_not_of(kBlanks);
    // Without this return, substr would throw for a text of blanks only. Otherwise "  42\n" has
    // its start at 2 and its last character at 3, so 3 + 1 - 2 = 2 characters remain.
    if (start == std::string_view::npos) return {};
    return inText.substr(start, inText.find_last_not_of(kBlanks) + 1 - start);
}

// Of a text in several languages, the first.
std::string_view GetText(const XMPValue& inStructure, std::string_view inField)
{
    // The result is a view into the structure and must not outlive it. A missing field and an
    // empty one look the same to the caller.
    const XMPValue* const field = inStructure.Find(inField);
    if (!field) return {};
    return field->mItems.empty() ? field->mText : field->mItems[0].mText;
}

TickTime GetTime(const XMPValue& inStructure, std::string_view inField)
{
    // Only a missing field means the default time. One that is there but blank throws below,
    // because from_chars finds no digits in it.
    if (!inStructure.Find(inField)) return {};
    const std::string_view text = Trim(GetText(inStructure, inField));
    const char* const end = text.data() + text.size();
    std::int64_t ticks = 0;
    const auto [stop, error] = std::from_chars(text.data(), end, ticks);
    // The number has to fill the whole text: "12x" stops before the x and is refused, as is a
    // value that overflows 64 bits.
    if (error != std::errc() || stop != end) throw XMP_Error(kXMPErr_BadPacket, "The time of a marker is no number");
    return TickTime::TicksToTime(ticks);
}

const std::vector<XMPValue>& GetStructures(const XMPValue& inArray)
{
    bool fits = Trim(inArray.mText).empty() && inArray.mFields.empty();
    // An item without any fields passes here. ReadAllMarkers then skips it, while a cue-point list
    // keeps it as a pair of empty texts.
    for (const XMPValue& item : inArray.mItems) fits = fits && Trim(item.mText).empty() && item.mItems.empty();
    if (!fits) throw XMP_Error(kXMPErr_BadPacket, "Markers or cue points are no array of structures");
    return inArray.mItems;
}

// A reader knows a marker again by its ID, so one that has none is named after what it says.
std::string GetMarkerID(const XMPValue& inStructure)
{
    if (const std::string_view id = GetText(inStructure, "markerID"); !id.empty()) return std::string(id);
    // The zero bytes keep neighbouring texts apart, or "ab" and "c" would hash like "a" and "bc".
    // Duration and cue points do not enter the hash, so markers that differ only in those get the
    // same ID.
    std::string content = std::to_string(GetTime(inStructure, "startTime").GetTicks());
    for (const MarkerText text : kTextsOfID)
        content.append(1, '\0').append(GetText(inStructure, kMarkerTexts[text].mField));
    return UTF16to8(Hash(content).AsString());
}

MarkerRef ReadMarker(const XMPValue& inStructure)
{
    const auto marker = std::make_shared<Marker>(GetMarkerID(inStructure));
    // Each text is set, and a missing field becomes an empty one; WriteMarker relies on this when
    // it leaves empty texts out.
    for (std::size_t text = 0; text < std::size(kMarkerTexts); ++text)
        marker->SetText(text, UTF8to16(GetText(inStructure, kMarkerTexts[text].mField)));
    marker->SetStartTime(GetTime(inStructure, "startTime"));
    marker->SetDuration(GetTime(inStructure, "duration"));
    if (const XMPValue* const list = inStructure.Find("cuePointList")) {
        std::vector<CustomMarkerParam> cuePoints;
        for (const XMPValue& item : GetStructures(*list))
            cuePoints.push_back({UTF8to16(GetText(item, "key")), UTF8to16(GetText(item, "value"))});
        marker->SetCuePointList(cuePoints);
    }
    return marker;
}

void AddText(XMPValue& ioStructure, const char* inField, std::string inText)
{
    ioStructure.mFields.push_back({inField, {std::move(inText), {}, {}}});
}

XMPValue WriteMarker(const Marker& inMarker)
{
    XMPValue structure;
    AddText(structure, "markerID", inMarker.GetMarkerID());
    for (std::size_t text = 0; text < std::size(kMarkerTexts); ++text) {
        const UTF16String& value = inMarker.GetText(text);
        if (!value.empty()) AddText(structure, kMarkerTexts[text].mField, UTF16to8(value));
    }
    // Times are written even when they are zero, as plain tick counts that GetTime can parse.
    AddText(structure, "startTime", std::to_string(inMarker.GetStartTime().GetTicks()));
    AddText(structure, "duration", std::to_string(inMarker.GetDuration().GetTicks()));

    XMPValue list;
    for (const CustomMarkerParam& cuePoint : inMarker.GetCuePointList()) {
        XMPValue& item = list.mItems.emplace_back();
        AddText(item, "key", UTF16to8(cuePoint.mKey));
        AddText(item, "value", UTF16to8(cuePoint.mValue));
    }
    // An empty list is left out, since ReadMarker gives a marker without this field no cue points
    // anyway.
    if (!list.mItems.empty()) structure.mFields.push_back({"cuePointList", std::move(list)});
    return structure;
}

}

// The GUID is first read from the ID itself. If that yields the zero GUID, the ID is hashed, so
// even an ID that spells the zero GUID gets another one.
Marker::Marker(const std::string& inMarkerID) : mMarkerID(inMarkerID), mGUID(inMarkerID)
{
    if (inMarkerID.empty()) {
        mGUID = Ulvo::Guid::CreateUnique();
        mMarkerID = UTF16to8(mGUID.AsString());
    } else if (mGUID == Ulvo::Guid()) {
        mGUID = Hash(inMarkerID);
    }
}

// Copies only when something has to change, otherwise the result is the very pointer passed in,
// which must not be null. The caller's marker is never altered.
MarkerRef AsInPacket(const MarkerRef& inMarker)
{
    const auto isSafe = [](const UTF16String& inText) {
        // A quick test that spares most texts the conversion. Units outside the range are not
        // necessarily bad: a tab or half of a surrogate pair just goes through ToXMPText, which
        // decides.
        return std::ranges::all_of(inText, [](char16_t inUnit) { return inUnit >= 0x20 && inUnit < 0xD800; });
    };
    MarkerRef marker = inMarker;
    const auto edit = [&]() -> Marker& {
        // Only the first edit makes a copy; after it the pointers differ, and later edits go to
        // the same copy.
        if (marker == inMarker) marker = std::make_shared<Marker>(*inMarker);
        return *marker;
    };
    for (std::size_t text = 0; text < std::size(kMarkerTexts); ++text)
        if (!isSafe(inMarker->GetText(text))) edit().SetText(text, ToXMPText(UTF16to8(inMarker->GetText(text))));
    std::vector<CustomMarkerParam> cuePoints = inMarker->GetCuePointList();
    for (CustomMarkerParam& cuePoint : cuePoints)
        cuePoint = {ToXMPText(UTF16to8(cuePoint.mKey)), ToXMPText(UTF16to8(cuePoint.mValue))};
    if (cuePoints != inMarker->GetCuePointList()) edit().SetCuePointList(cuePoints);
    if (inMarker->GetStartTime() < TickTime()) edit().SetStartTime({});
    if (inMarker->GetDuration() < TickTime()) edit().SetDuration({});
    return marker;
}

bool ReadAllMarkers(const TXMPMeta& inMeta, std::vector<MarkerRef>& ioMarkers)
{
    XMPValue array;
    if (!inMeta.GetProperty(kNamespace, kMarkers, array)) return false;
    std::vector<MarkerRef> markers;
    for (const XMPValue& structure : GetStructures(array))
        if (!structure.mFields.empty()) markers.push_back(ReadMarker(structure));
    ioMarkers.insert(ioMarkers.end(), markers.begin(), markers.end());
    return true;
}

void WriteAllMarkers(const std::vector<MarkerRef>& inMarkers, TXMPMeta& ioMeta)
{
    XMPValue array, former;
    for (const MarkerRef& marker : inMarkers)
        if (marker) array.mItems.push_back(WriteMarker(*marker));
    // The former value is fetched only to learn whether the property exists. A packet that never
    // had markers therefore does not gain an empty property.
    if (!array.mItems.empty() || ioMeta.GetProperty(kNamespace, kMarkers, former))
        ioMeta.SetProperty(kNamespace, kPrefix, kMarkers, array);
}

}
