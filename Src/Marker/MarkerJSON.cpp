/*
 * Turns the record of a marker into JSON text and back. Both ways use the keys of kMarkerTexts,
 * and all members lie in an object under QELMarker. That object and the list of cue points are
 * required when reading, while a missing ID, time or text leaves an empty or zero value.
 * MarkerFromJSON turns the errors of the steps below it into exIllegalData.
 */
#include "MarkerJSON.h"
#include <CV/Core/SerializationErrors.h>
#include <qelcore/Error.h>
#include <qelcore/JSON.h>

namespace CV {
namespace {

using qelcore::serialization::ExtractPropertyFromObject;
using qelcore::serialization::GetVariantInObject;
using qelcore::serialization::JSONCast;
using qelcore::serialization::Variant;
using JSONArray = qelcore::serialization::grammar::array;
using JSONObject = qelcore::serialization::grammar::object;
using qeltemporalxmp::kMarkerTexts;
using Record = qeltemporalxmp::Marker;

Variant WriteTime(const TickTime& inTime) { return JSONObject{{u"ticks", Variant(inTime.GetTicks())}}; }

// Throws when the member is missing or of another kind.
template <class T> const Variant& GetMember(const Variant& inObject, std::u16string_view inKey)
{
    static const Variant sMissing;
    const Variant* const member = GetVariantInObject(inObject, inKey);
    // The cast is here for its check alone. It has to fail on sMissing, as nothing else keeps a
    // null member from being dereferenced below.
    JSONCast<T>(member ? *member : sMissing);
    return *member;
}

// Older documents don't have all texts.
UTF16String ReadText(const Variant& inObject, std::u16string_view inKey)
{
    const Variant* const text = GetVariantInObject(inObject, inKey);
    return text ? JSONCast<UTF16String>(*text) : UTF16String();
}

TickTime ReadTime(const Variant& inObject, std::u16string_view inKey)
{
    JSONObject time;
    ExtractPropertyFromObject(inObject, inKey, time);
    SInt64 ticks = 0;
    // Looks for ticks when there is a time at all; otherwise they stay 0.
    if (GetVariantInObject(inObject, inKey)) ExtractPropertyFromObject(Variant(std::move(time)), u"ticks", ticks);
    return TickTime::TicksToTime(ticks);
}

qeltemporalxmp::MarkerRef ReadRecord(const Variant& inObject)
{
    const Variant* const markerID = GetVariantInObject(inObject, u"mMarkerID");
    const auto record =
        std::make_shared<Record>(markerID ? qelcore::utility::UTF16to8(JSONCast<UTF16String>(*markerID)) : "");
    record->SetStartTime(ReadTime(inObject, u"mStartTime"));
    record->SetDuration(ReadTime(inObject, u"mDuration"));
    for (std::size_t text = 0; text < std::size(kMarkerTexts); ++text)
        record->SetText(text, ReadText(inObject, kMarkerTexts[text].mKey));

    std::vector<qeltemporalxmp::CustomMarkerParam> cuePoints;
    for (const Variant& item : JSONCast<JSONArray>(GetMember<JSONArray>(inObject, u"mCuePointList"))) {
        // An item that is no object has to fail here, since ReadText takes a missing key for an
        // empty text.
        JSONCast<JSONObject>(item);
        cuePoints.push_back({ReadText(item, u"mKey"), ReadText(item, u"mValue")});
    }
    record->SetCuePointList(cuePoints);
    return record;
}

}

UTF16String MarkerToJSON(const Record& inRecord)
{
    JSONArray cuePoints;
    for (const auto& [key, value] : inRecord.GetCuePointList())
        cuePoints.emplace_back(JSONObject{{u"mKey", Variant(key)}, {u"mValue", Variant(value)}});

    JSONObject object;
    object.emplace_back(u"mMarkerID", qelcore::utility::UTF8to16(inRecord.GetMarkerID()));
    object.emplace_back(u"mStartTime", WriteTime(inRecord.GetStartTime()));
    object.emplace_back(u"mDuration", WriteTime(inRecord.GetDuration()));
    for (std::size_t text = 0; text < std::size(kMarkerTexts); ++text) {
        object.emplace_back(kMarkerTexts[text].mKey, inRecord.GetText(text));
        // The cue points follow their type in the text. The index matches in one pass at most, so
        // the list is moved from just once.
        if (text == qeltemporalxmp::kMarkerText_CuePointType)
            object.emplace_back(u"mCuePointList", std::move(cuePoints));
    }

    JSONObject outer;
    outer.emplace_back(u"QELMarker", std::move(object));
    return qelcore::serialization::GetJSONString(Variant(std::move(outer)));
}

qeltemporalxmp::MarkerRef MarkerFromJSON(const UTF16String& inText)
{
    try {
        // GetMember returns a reference into the parsed text, which lives until the end of this
        // expression. Splitting it up needs a variable that holds the result of JSONParse.
        return ReadRecord(GetMember<JSONObject>(qelcore::serialization::JSONParse(inText), u"QELMarker"));
    } catch (const qelcore::Exception&) {
        throw exIllegalData(u"The record of a marker is damaged.");
    }
}

}
