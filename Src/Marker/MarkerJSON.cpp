#include "MarkerJSON.h"
#include <CV/Core/SerializationErrors.h>
#include <qelcore/Error.h>
#include <qelcore/JSON.h>
#include <span>

namespace CV {
namespace {

using qelcore::serialization::ExtractPropertyFromObject;
using qelcore::serialization::GetVariantInObject;
using qelcore::serialization::JSONCast;
using qelcore::serialization::Variant;
using JSONArray = qelcore::serialization::grammar::array;
using JSONObject = qelcore::serialization::grammar::object;
using Record = qeltemporalxmp::Marker;

struct Text {
    const char16_t* mKey;
    const UTF16String& (Record::*mGet)() const;
    void (Record::*mSet)(const UTF16String&);
};
constexpr Text kTexts[] = {{u"mType", &Record::GetType, &Record::SetType},
                           {u"mName", &Record::GetName, &Record::SetName},
                           {u"mComment", &Record::GetComment, &Record::SetComment},
                           {u"mLocation", &Record::GetLocation, &Record::SetLocation},
                           {u"mTarget", &Record::GetTarget, &Record::SetTarget},
                           {u"mCuePointType", &Record::GetCuePointType, &Record::SetCuePointType},
                           {u"mSpeaker", &Record::GetSpeaker, &Record::SetSpeaker},
                           {u"mProbability", &Record::GetProbability, &Record::SetProbability}};
constexpr std::size_t kTextsBeforeCuePoints = 6;

Variant WriteTime(const TickTime& inTime) { return JSONObject{{u"ticks", Variant(inTime.GetTicks())}}; }

void WriteTexts(const Record& inRecord, std::span<const Text> inTexts, JSONObject& ioObject)
{
    for (const Text& text : inTexts) ioObject.emplace_back(text.mKey, (inRecord.*text.mGet)());
}

// Throws when the member is missing or of another kind.
template <class T> const Variant& GetMember(const Variant& inObject, std::u16string_view inKey)
{
    static const Variant sMissing;
    const Variant* const member = GetVariantInObject(inObject, inKey);
    JSONCast<T>(member ? *member : sMissing);
    return *member;
}

UTF16String ReadText(const Variant& inObject, std::u16string_view inKey)
{
    UTF16String text;
    ExtractPropertyFromObject(inObject, inKey, text);
    return text;
}

TickTime ReadTime(const Variant& inObject, std::u16string_view inKey)
{
    JSONObject time;
    ExtractPropertyFromObject(inObject, inKey, time);
    SInt64 ticks = 0;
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
    for (const Text& text : kTexts) (*record.*text.mSet)(ReadText(inObject, text.mKey));

    std::vector<qeltemporalxmp::CustomMarkerParam> cuePoints;
    for (const Variant& item : JSONCast<JSONArray>(GetMember<JSONArray>(inObject, u"mCuePointList"))) {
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
    WriteTexts(inRecord, std::span(kTexts).first(kTextsBeforeCuePoints), object);
    object.emplace_back(u"mCuePointList", std::move(cuePoints));
    WriteTexts(inRecord, std::span(kTexts).subspan(kTextsBeforeCuePoints), object);

    JSONObject outer;
    outer.emplace_back(u"QELMarker", std::move(object));
    return qelcore::serialization::GetJSONString(Variant(std::move(outer)));
}

qeltemporalxmp::MarkerRef MarkerFromJSON(const UTF16String& inText)
{
    try {
        return ReadRecord(GetMember<JSONObject>(qelcore::serialization::JSONParse(inText), u"QELMarker"));
    } catch (const qelcore::Exception&) {
        throw exIllegalData(u"The record of a marker is damaged.");
    }
}

}
