/*
 * Turns Variant trees into JSON text and back. Writing walks the tree recursively, appends UTF-8
 * to one string and widens it at the end. Reading narrows the text, escapes raw control characters
 * in its strings, and lets the parser's events drive Builder, which fills the tree in place with a
 * stack of the containers still open. The lookups read members and numbers from a finished tree,
 * and throw or report when its shape is not the expected one.
 */
#include <qelcore/JSON.h>

#include <qelcore/Debug.h>
#include <qelcore/Error.h>

#include <nlohmann/json.hpp>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace qelcore::serialization {

namespace {

// While parsing, 100 containers may be open inside each other; the 101st throws. This also bounds
// how deep Write recurses over a parsed value.
constexpr std::size_t kDeepestNesting = 100;

void WriteText(const UTF16String& inText, std::string& ioOutput)
{
    ioOutput += nlohmann::json(utility::UTF16to8(inText)).dump();
}

// With the fewest digits that read back equal, and always such that it reads back as a floating-point number.
void WriteNumber(double inValue, std::string& ioOutput)
{
    if (!std::isfinite(inValue)) {
        ioOutput += "null";
        return;
    }
    const double size = std::abs(inValue);
    // In the plain range 3.0 comes out as "3" and gets ".0" below, or it would read back as an
    // integer. 1e15 becomes "1e+15", whose exponent already marks it as floating-point.
    const bool isPlain = size == 0.0 || (size >= 1e-5 && size < 1e15);
    std::array<char, 32> text;
    const auto format = isPlain ? std::chars_format::fixed : std::chars_format::scientific;
    const std::string_view number(
        text.data(), std::to_chars(text.data(), text.data() + text.size(), inValue, format).ptr - text.data());
    ioOutput += number;
    if (isPlain && number.find('.') == std::string_view::npos) ioOutput += ".0";
}

void Write(const Variant& inValue, std::string& ioOutput)
{
    if (const auto* const text = std::get_if<UTF16String>(&inValue)) {
        WriteText(*text, ioOutput);
    } else if (const auto* const array = std::get_if<grammar::array>(&inValue)) {
        ioOutput += '[';
        for (const Variant& element : *array) {
            if (&element != &array->front()) ioOutput += ',';
            Write(element, ioOutput);
        }
        ioOutput += ']';
    } else if (const auto* const object = std::get_if<grammar::object>(&inValue)) {
        ioOutput += '{';
        for (const auto& member : *object) {
            if (&member != &object->front()) ioOutput += ',';
            WriteText(member.first, ioOutput);
            ioOutput += ':';
            Write(member.second, ioOutput);
        }
        ioOutput += '}';
    } else if (const auto* const flag = std::get_if<bool>(&inValue)) {
        ioOutput += *flag ? "true" : "false";
    } else if (const auto* const integer = std::get_if<std::int64_t>(&inValue)) {
        ioOutput += std::to_string(*integer);
    } else if (const auto* const positive = std::get_if<std::uint64_t>(&inValue)) {
        ioOutput += std::to_string(*positive);
    } else if (const auto* const number = std::get_if<double>(&inValue)) {
        WriteNumber(*number, ioOutput);
    } else {
        ioOutput += "null";
    }
}

// Builds the value while the text is read: a parser's own tree would search all members for each new one.
class Builder : public nlohmann::json_sax<nlohmann::json> {
public:
    Variant mResult;

    bool null() override { return Add(Variant()); }
    bool boolean(bool inValue) override { return Add(inValue); }
    bool number_integer(std::int64_t inValue) override { return Add(inValue); }
    bool number_unsigned(std::uint64_t inValue) override
    {
        // Integers without a minus sign arrive here. Those up to 9223372036854775807 are stored as
        // int64_t, so a uint64_t in a parsed tree is always too large for int64_t.
        return std::in_range<std::int64_t>(inValue) ? Add(std::int64_t(inValue)) : Add(inValue);
    }
    bool number_float(double inValue, const std::string&) override { return Add(inValue); }
    bool string(std::string& inValue) override { return Add(utility::UTF8to16(inValue)); }
    bool binary(nlohmann::json::binary_t&) override { return false; } // not in texts
    bool start_object(std::size_t) override { return Open(grammar::object()); }
    bool start_array(std::size_t) override { return Open(grammar::array()); }
    bool end_object() override { return Close(); }
    bool end_array() override { return Close(); }
    bool key(std::string& inKey) override
    {
        // The member starts out null until Place fills in the value that follows. A repeated key
        // is simply added again.
        std::get<grammar::object>(*mOpen.back()).emplace_back(utility::UTF8to16(inKey), Variant());
        return true;
    }
    bool parse_error(std::size_t, const std::string&, const nlohmann::json::exception& inError) override
    {
        throw Exception(inError.what());
    }

private:
    // Puts a value where the text has got to: at the root, at the end of the innermost array, or
    // in the last member of the innermost object, whose key came just before. Returns its place in
    // the tree.
    Variant& Place(Variant inValue)
    {
        if (mOpen.empty()) return mResult = std::move(inValue);
        if (auto* const array = std::get_if<grammar::array>(mOpen.back()))
            return array->emplace_back(std::move(inValue));
        return std::get<grammar::object>(*mOpen.back()).back().second = std::move(inValue);
    }

    bool Add(Variant inValue)
    {
        Place(std::move(inValue));
        return true;
    }

    bool Open(Variant inValue)
    {
        if (mOpen.size() == kDeepestNesting) throw Exception("JSON text is nested too deeply");
        mOpen.push_back(&Place(std::move(inValue))); // nothing is added beside it until it is closed
        return true;
    }

    bool Close()
    {
        mOpen.pop_back();
        return true;
    }

    // The containers not yet closed, outermost first. The pointers lead into mResult and stay
    // valid because only the innermost container grows.
    std::vector<Variant*> mOpen;
};

// Stored texts have line ends in their strings as they are. A control character after a backslash stays, and is
// refused.
std::string EscapeControlCharacters(std::string_view inText)
{
    std::string result;
    result.reserve(inText.size());
    bool inString = false, afterBackslash = false;
    for (const char c : inText) {
        if (inString && !afterBackslash && static_cast<unsigned char>(c) < 0x20) {
            constexpr const char* kDigits = "0123456789abcdef";
            result.append("\\u00").append({kDigits[c >> 4], kDigits[c & 15]});
            continue;
        }
        if (c == '"' && !afterBackslash) inString = !inString;
        // The second of two backslashes clears the flag, so in "a\\" the last quote does end the
        // string.
        afterBackslash = inString && c == '\\' && !afterBackslash;
        result += c == '\0' ? '\1' : c; // the parser would take it for the end
    }
    return result;
}

}

Variant::Variant() = default;
Variant::Variant(const Variant& inOther) = default;
Variant::Variant(Variant&& inOther) noexcept = default;
Variant& Variant::operator=(const Variant& inOther) = default;
Variant& Variant::operator=(Variant&& inOther) noexcept = default;
Variant::~Variant() = default;

UTF16String GetJSONString(const Variant& inValue)
{
    std::string result;
    Write(inValue, result);
    return utility::UTF8to16(result);
}

// Throws on empty text, on a syntax error and on anything but blanks after the value.
Variant JSONParse(std::u16string_view inText)
{
    Builder builder;
    nlohmann::json::sax_parse(EscapeControlCharacters(utility::UTF16to8(inText)), &builder);
    return std::move(builder.mResult);
}

// Searches from the back, so the last of several equal keys wins: {"a":1,"a":2} gives 2. The
// result points into inObject; nullptr means either a missing key or a value that is no object.
const Variant* GetVariantInObject(const Variant& inObject, std::u16string_view inKey)
{
    const auto* const object = std::get_if<grammar::object>(&inObject);
    if (!object) return nullptr;
    const auto found = std::find_if(object->rbegin(), object->rend(),
                                    [inKey](const auto& inMember) { return inMember.first == inKey; });
    return found != object->rend() ? &found->second : nullptr;
}

// Must not return: its callers go on to dereference a pointer that is null in this case.
void detail::ThrowWrongKind() { throw Exception("JSON value is of another kind"); }

// A value above the int64_t range keeps its bits, so 18446744073709551615 comes back as -1 and a
// cast to uint64_t restores it. A double is refused, even 3.0.
std::int64_t detail::GetInteger(const Variant& inValue, std::int64_t inLowest, std::uint64_t inHighest)
{
    if (const auto* const value = std::get_if<std::uint64_t>(&inValue)) {
        QELCORE_ASSERT(*value <= inHighest, "JSON integer is out of range");
        return static_cast<std::int64_t>(*value);
    }
    const auto* const value = std::get_if<std::int64_t>(&inValue);
    if (!value) ThrowWrongKind();
    // The sign is tested before the cast, which would turn -1 into the largest uint64_t.
    QELCORE_ASSERT(*value >= inLowest && (*value < 0 || static_cast<std::uint64_t>(*value) <= inHighest),
                   "JSON integer is out of range");
    return *value;
}

double detail::GetNumber(const Variant& inValue)
{
    if (const auto* const value = std::get_if<double>(&inValue)) return *value;
    if (const auto* const value = std::get_if<std::uint64_t>(&inValue)) return static_cast<double>(*value);
    const auto* const value = std::get_if<std::int64_t>(&inValue);
    if (!value) ThrowWrongKind();
    return static_cast<double>(*value);
}

// A value that is no object throws, while a missing member is reported and gives nullptr.
const Variant* detail::GetExpectedMember(const Variant& inObject, std::u16string_view inKey)
{
    if (!std::holds_alternative<grammar::object>(inObject)) ThrowWrongKind();
    const Variant* const member = GetVariantInObject(inObject, inKey);
    static std::atomic<bool> sReported{false};
    if (!member) debug::BreakAfterAssertDialog(sReported, "v.get()", utility::UTF16to8(inKey));
    return member;
}

}
