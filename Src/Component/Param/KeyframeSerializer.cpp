/*
 * Turns keyframes into text and back, and stores a parameter's start keyframe and keyframe list in
 * a StoredPart. Writing goes through KeyframeWriter, which appends field after field to one
 * string; reading goes through FieldReader, which takes the fields off in the same order, so the
 * two sides have to change together. The stored version selects the text form through GetForm, and
 * older forms end early or have their eases corrected. Binary data goes another way: each keyframe
 * has a position key and a value key of its own, with a count beside them.
 */
#include <Component/Param/KeyframeSerializer.h>
#include <Utils/StringTokenizer.h>
#include <algorithm>
#include <charconv>
#include <concepts>

namespace CV {
namespace {

constexpr std::string_view kFieldDelimiter = ",", kKeyframeDelimiter = ";", kCoordinateDelimiter = ":";
constexpr std::string_view kBlanks = " \t\r\n";
// The prefix alone proves nothing, since a plain text such as "=a" is written as it is; only the
// mark in the ninth field makes StringToKeyframe decode.
constexpr std::string_view kEncodedPrefix = "=", kEncodedMark = "1";
constexpr int kFloatDecimals = 12, kDoubleDecimals = 24, kOtherDecimals = 17;

// A comma or semicolon would end the field or the keyframe too early, and control characters other
// than tab, line feed and carriage return, as well as 0xFFFE and 0xFFFF, do not fit into XML. So
// "a,b" needs encoding, while "a:b" does not.
bool NeedsEncoding(const UTF16String& inValue)
{
    const auto isSpecial = [](char16_t inCharacter) {
        const bool fitsIntoXML = inCharacter >= u' '
                                     ? inCharacter < 0xFFFE
                                     : inCharacter == u'\t' || inCharacter == u'\n' || inCharacter == u'\r';
        return !fitsIntoXML || inCharacter == u',' || inCharacter == u';';
    };
    const bool isEmptyInUTF8 = Ulvo::MakeStdString(inValue).empty(); // as half a character is, too
    return isEmptyInUTF8 || std::ranges::any_of(inValue, isSpecial);
}

/// Appends keyframes to a text.
class KeyframeWriter {
public:
    explicit KeyframeWriter(bool inIsTrimmed) : mIsTrimmed(inIsTrimmed) {}
    std::string mText;

    // The order of the fields is the one in which StringToKeyframe takes them. Data ends after its
    // value.
    template <class K> void PutKeyframe(const K& inKeyframe)
    {
        Put(inKeyframe.mPosition.GetTicks());
        mText += kFieldDelimiter;
        PutValue(inKeyframe.mValue);
        if constexpr (std::is_same_v<K, ZB::ArbKeyframe>) return;

        const ZB::TemporalEase &incoming = inKeyframe.mIncomingEase, &outgoing = inKeyframe.mOutgoingEase;
        PutFields(inKeyframe.mTemporalMode, inKeyframe.mTemporalFlags);
        PutFields(incoming.mSpeed, incoming.GetInfluence(), outgoing.mSpeed, outgoing.GetInfluence());
        if constexpr (std::is_same_v<K, ZB::PointKeyframe>) {
            PutFields(inKeyframe.mSpatialMode, inKeyframe.mSpatialFlags);
            PutFields(inKeyframe.mIncomingTangent.x, inKeyframe.mIncomingTangent.y);
            PutFields(inKeyframe.mOutgoingTangent.x, inKeyframe.mOutgoingTangent.y);
        } else if constexpr (std::is_same_v<K, ZB::Keyframe<UTF16String>>) {
            // This test has to be the one that PutValue makes, or the mark and the value would
            // contradict each other. Eight fields come before the mark, from the position to the
            // outgoing influence.
            if (NeedsEncoding(inKeyframe.mValue)) mText.append(kFieldDelimiter).append(kEncodedMark);
        }
    }

private:
    // With a sign, the point and the 24 decimals of a double that makes 335 characters, so
    // to_chars has room and its error code is not looked at.
    static constexpr std::size_t kLongestNumber = 352; // the largest double has 309 digits before the point

    template <class... N> void PutFields(N... inNumbers) { ((mText += kFieldDelimiter, Put(inNumbers)), ...); }

    void Put(std::integral auto inNumber)
    {
        char text[kLongestNumber];
        mText.append(text, std::to_chars(text, std::end(text), inNumber).ptr);
    }
    void Put(double inNumber, int inDecimals = kOtherDecimals)
    {
        char text[kLongestNumber];
        // The number of decimals is never 0 in these calls, so a finite number has a point, and
        // there the trimming stops: 10 becomes "10." and not "1".
        char* end = std::to_chars(text, std::end(text), inNumber, std::chars_format::fixed, inDecimals).ptr;
        while (mIsTrimmed && end[-1] == '0') --end;
        mText.append(text, end);
    }

    void PutValue(std::integral auto inValue) { Put(inValue); }
    // A bool prefers this overload to the template, and becomes the word that Take<bool> looks
    // for.
    void PutValue(bool inValue) { mText += inValue ? "true" : "false"; }
    void PutValue(float inValue) { Put(inValue, kFloatDecimals); }
    void PutValue(double inValue) { Put(inValue, kDoubleDecimals); }
    void PutValue(const PointValue& inValue)
    {
        Put(inValue.x);
        mText += kCoordinateDelimiter;
        Put(inValue.y);
    }
    void PutValue(const BinaryData& inValue)
    {
        std::string text;
        ZB::Base64::Encode(inValue, text);
        mText += text;
    }
    void PutValue(const UTF16String& inValue)
    {
        const std::string text = Ulvo::MakeStdString(inValue);
        if (NeedsEncoding(inValue)) {
            mText += kEncodedPrefix;
            PutValue(BinaryData(text.data(), text.size()));
        } else {
            mText += text;
        }
    }

    const bool mIsTrimmed;
};

/// Takes the fields of one keyframe off its text. Those behind the end are empty.
class FieldReader {
public:
    FieldReader(std::string_view inText, KeyframeTextForm inForm) : mRest(inText), mForm(inForm) {}

    std::string_view TakeField()
    {
        if (mForm != kKeyframeText_Spaced) return TakeToken(mRest, kFieldDelimiter);
        // Blanks in front go first, so that a run of them does not count as empty fields. If only
        // blanks are left, find_first_not_of gives npos, and min turns that into the length of the
        // rest.
        mRest.remove_prefix(std::min(mRest.find_first_not_of(kBlanks), mRest.size()));
        return TakeToken(mRest, kBlanks);
    }

    template <class T> T Take()
    {
        std::string_view field = TakeField();
        if constexpr (std::is_same_v<T, TickTime>) {
            // In the oldest form "1.5" is a number of seconds; the later forms hold whole ticks.
            const TickTime time = mForm == kKeyframeText_Spaced ? TickTime(ExtractNumber<double>(field))
                                                                : TickTime::TicksToTime(ExtractNumber<SInt64>(field));
            return std::clamp(time, kTime_Min, kTime_Max);
        } else if constexpr (std::is_same_v<T, bool>) {
            if (mForm == kKeyframeText_Spaced) return ExtractNumber<SInt32>(field) != 0;
            return field.substr(std::min(field.find_first_not_of(kBlanks), field.size())).starts_with("true");
        } else if constexpr (std::is_same_v<T, UTF16String>) {
            return Ulvo::MakeString(field);
        } else if constexpr (kIsPoint<T>) {
            // TakeToken leaves what is behind the colon in the field: "3:4" gives 3, then 4.
            const double x = ExtractNumber<double>(TakeToken(field, kCoordinateDelimiter));
            return {x, ExtractNumber<double>(field)};
        } else {
            return ExtractNumber<T>(field);
        }
    }

private:
    std::string_view mRest;
    const KeyframeTextForm mForm;
};

/// What cannot be decoded stays as it stands.
void Decode(UTF16String& ioValue)
{
    const std::string text = Ulvo::MakeStdString(ioValue);
    BinaryData bytes;
    if (text.starts_with(kEncodedPrefix) &&
        ResultSucceeded(ZB::Base64::Decode(text.substr(kEncodedPrefix.size()), bytes)))
        ioValue = Ulvo::MakeString({reinterpret_cast<const char*>(bytes.GetData()), bytes.GetSize()});
}

template <class T>
ParamKeyframe<T> StringToKeyframe(std::string_view inText, KeyframeTextForm inForm, UInt32 inHighestMode)
{
    FieldReader fields(inText, inForm);
    ParamKeyframe<T> keyframe(fields.Take<TickTime>());
    keyframe.mValue = fields.Take<T>();
    keyframe.mTemporalMode = fields.Take<UInt32>();

    // Every value up to the next keyframe would throw.
    if (kFollowsModes<T> && keyframe.mTemporalMode > inHighestMode) keyframe.mTemporalMode = ZB::kfInterpolation_Linear;
    // The two oldest forms end after the mode, so their flags and eases stay as the constructor
    // set them.
    if (inForm < kKeyframeText_DoubledSpeeds) return keyframe;

    keyframe.mTemporalFlags = fields.Take<UInt32>();
    for (ZB::TemporalEase* const ease : {&keyframe.mIncomingEase, &keyframe.mOutgoingEase}) {
        ease->mSpeed = fields.Take<double>();
        ease->SetInfluence(fields.Take<double>());
    }
    if constexpr (kIsPoint<T>) {
        keyframe.mSpatialMode = fields.Take<UInt32>();
        keyframe.mSpatialFlags = fields.Take<UInt32>();
        // Braces evaluate their parts from left to right, so x is taken before y; the arguments of
        // a function call would have no fixed order.
        keyframe.mIncomingTangent = {fields.Take<double>(), fields.Take<double>()};
        keyframe.mOutgoingTangent = {fields.Take<double>(), fields.Take<double>()};
    } else if constexpr (std::is_same_v<T, UTF16String>) {
        if (fields.TakeField() == kEncodedMark) Decode(keyframe.mValue);
    }
    return keyframe;
}

// Halves the speeds of the one form that stored them doubled, so a stored 10 becomes 5, and sets
// the influences of linear keyframes to 0. It runs after StringToKeyframe, so a mode that was
// lowered to linear there counts as linear here.
void CorrectEases(ZB::KeyframeBase& ioKeyframe)
{
    for (ZB::TemporalEase* const ease : {&ioKeyframe.mIncomingEase, &ioKeyframe.mOutgoingEase}) {
        ease->mSpeed /= 2;
        if (ioKeyframe.mTemporalMode == ZB::kfInterpolation_Linear) ease->SetInfluence(0);
    }
}

// With mFullFormSince at 5, version 6 gives the full form, 5 the doubled speeds, 4 the short form
// and 3 the spaced one. One is added to the version and not taken from mFullFormSince, which may
// be 0 and would wrap around.
KeyframeTextForm GetForm(UInt32 inVersion, const KeyframeTextFormat& inFormat)
{
    if (inVersion > inFormat.mFullFormSince) return kKeyframeText_Full;
    if (inVersion == inFormat.mFullFormSince) return kKeyframeText_DoubledSpeeds;
    return inVersion + 1 == inFormat.mFullFormSince ? kKeyframeText_Short : kKeyframeText_Spaced;
}

/// The keys of one keyframe of a data parameter.
struct DataKeys {
    std::string mPosition = "StartKeyframePosition";
    std::string mValue = "StartKeyframeValue";

    // Index 0 gives "kf.0.position" and "kf.0.value". The default keys above belong to the start
    // keyframe.
    static DataKeys ForKeyframe(UInt64 inIndex)
    {
        const std::string stem = "kf." + std::to_string(inIndex);
        return {stem + ".position", stem + ".value"};
    }
};

void WriteDataKeyframe(StoredPart& ioPart, const DataKeys& inKeys, ZB::ArbKeyframe inKeyframe)
{
    std::string position = std::to_string(inKeyframe.mPosition.GetTicks()) + ' ';
    ioPart.Value(inKeys.mPosition, position);
    ioPart.Value(inKeys.mValue, inKeyframe.mValue);
}

/// False: no position is stored, and the keyframe lies at zero.
bool ReadDataKeyframe(StoredPart& ioPart, const DataKeys& inKeys, ZB::ArbKeyframe& outKeyframe)
{
    constexpr UInt32 kTicksSince = 2;
    std::string position;
    const bool isStored = ioPart.Value(inKeys.mPosition, position);
    const KeyframeTextForm form = ioPart.GetVersion() < kTicksSince ? kKeyframeText_Spaced : kKeyframeText_Full;
    // A fresh keyframe starts each read without the value of the one before, as SerializeIn uses
    // one variable for the whole loop.
    outKeyframe = ZB::ArbKeyframe(FieldReader(position, form).Take<TickTime>());
    ioPart.Value(inKeys.mValue, outKeyframe.mValue);
    return isStored;
}

}

template <class T> std::string KeyframeSerializer<T>::KeyframeToString(const K& inKeyframe, bool inIsTrimmed)
{
    KeyframeWriter writer(inIsTrimmed);
    writer.PutKeyframe(inKeyframe);
    // A member of a local variable is not moved on return by itself; without std::move the text
    // would be copied.
    return std::move(writer.mText);
}

template <class T>
std::string KeyframeSerializer<T>::KeyframesToString(const KeyframeList<K>& inKeyframes, bool inIsTrimmed)
{
    KeyframeWriter writer(inIsTrimmed);
    for (const K& keyframe : inKeyframes) {
        writer.PutKeyframe(keyframe);
        writer.mText += kKeyframeDelimiter;
    }
    return std::move(writer.mText);
}

template <class T>
void KeyframeSerializer<T>::SerializeOut(StoredPart& ioPart, const KeyframeStorage<T>& inStorage,
                                         const KeyframeTextFormat& inFormat)
{
    if constexpr (std::is_same_v<T, BinaryData>) {
        WriteDataKeyframe(ioPart, DataKeys(), inStorage.mStartKeyframe);
        UInt64 count = 0;
        for (const K& keyframe : inStorage.mKeyframes)
            WriteDataKeyframe(ioPart, DataKeys::ForKeyframe(count++), keyframe);
        ioPart.Value("KeyframeSetSize", count);
    } else {
        std::string startKeyframe = KeyframeToString(inStorage.mStartKeyframe, inFormat.mIsTrimmed);
        std::string keyframes = KeyframesToString(inStorage.mKeyframes, inFormat.mIsTrimmed);
        ioPart.Value("StartKeyframe", startKeyframe);
        ioPart.Value("Keyframes", keyframes);
    }
}

template <class T>
void KeyframeSerializer<T>::SerializeIn(StoredPart& ioPart, KeyframeStorage<T>& ioStorage,
                                        const KeyframeTextFormat& inFormat)
{
    if constexpr (std::is_same_v<T, BinaryData>) {
        ReadDataKeyframe(ioPart, DataKeys(), ioStorage.mStartKeyframe);
        UInt64 count = 0;
        ioPart.Value("KeyframeSetSize", count);

        // The count is believed only as long as there are keyframes.
        K keyframe;
        // If the count says 1,000,000 but two keyframes are stored, the third read finds no
        // position and ends the loop.
        for (UInt64 index = 0; index < count && ReadDataKeyframe(ioPart, DataKeys::ForKeyframe(index), keyframe);
             ++index)
            ioStorage.mKeyframes.insert(keyframe);
    } else {
        std::string startKeyframe, keyframes;
        ioPart.Value("StartKeyframe", startKeyframe);
        ioPart.Value("Keyframes", keyframes);

        const KeyframeTextForm form = GetForm(ioPart.GetVersion(), inFormat);
        ioStorage.mStartKeyframe = StringToKeyframe<T>(startKeyframe, form, inFormat.mHighestMode);
        std::string_view rest = keyframes;
        // KeyframesToString puts a delimiter behind the last keyframe too; the loop ends at the
        // first empty token.
        for (std::string_view text; !(text = TakeToken(rest, kKeyframeDelimiter)).empty();) {
            K keyframe = StringToKeyframe<T>(text, form, inFormat.mHighestMode);
            if (form == kKeyframeText_DoubledSpeeds) CorrectEases(keyframe);
            // Nothing here clears the list, so a keyframe that ioStorage held before also wins
            // over one read for the same position.
            ioStorage.mKeyframes.insert(keyframe);
        }
    }
}

#define CV_INSTANTIATE(T) template struct KeyframeSerializer<T>;
CV_FOR_EACH_PARAM_TYPE(CV_INSTANTIATE)
#undef CV_INSTANTIATE

}
