/*
 * Builds property keys and translates them to and from names that can be stored. Letters, and
 * digits and points after the start, stand for themselves; other characters are written as their
 * number between underscores. DecodeKey reverses this and throws exInvalidKey for a name that
 * breaks the pattern.
 */
#include <CV/Core/IProperties.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/Node.h>

namespace CV {

ImmutableString CreateKey(const UTF16String& inText) { return ImmutableString::CreateDynamic(inText); }
ImmutableString CreateKeyWithIndex(const ImmutableString& inKey, UInt32 inIndex)
{
    // Key "item" with index 12 gives "item12".
    return CreateKeyWithSuffix(inKey, std::to_string(inIndex));
}
ImmutableString CreateKeyWithSuffix(const ImmutableString& inKey, const std::string& inSuffix)
{
    return ImmutableString::CreateDynamic(inKey.c_str() + inSuffix);
}

static bool IsDigit(char16_t inUnit) { return inUnit >= u'0' && inUnit <= u'9'; }
static bool IsLetter(char16_t inUnit)
{
    return (inUnit >= u'a' && inUnit <= u'z') || (inUnit >= u'A' && inUnit <= u'Z');
}

// An element's name must begin with a letter or "_" and can't be empty, so there a digit or point is written as its
// number too. Zero ends a key.
std::string PropertiesImpl::EncodeKey(std::string_view inKey)
{
    std::string name;
    for (const char16_t unit : Ulvo::MakeString(inKey)) {
        // "a b" becomes "a_32_b" and "1st" becomes "_49_st". An underscore is escaped too, as
        // "_95_", so one in a name can only begin or end a number.
        if (IsLetter(unit) || (!name.empty() && (IsDigit(unit) || unit == u'.'))) name += static_cast<char>(unit);
        else name += '_' + std::to_string(unit) + '_';
    }
    return name.empty() ? "_0_" : name;
}

ImmutableString PropertiesImpl::DecodeKey(std::string_view inName)
{
    const auto fail = [&](const char* inMessage) {
        QELCORE_ASSERT(false, inMessage);
        throw exInvalidKey(inName);
    };
    UTF16String key;
    for (std::size_t place = 0; place < inName.size(); ++place) {
        if (const char unit = inName[place]; unit != '_') {
            if (!IsLetter(unit) && !IsDigit(unit) && unit != '.') fail("Invalid character in encoded key.");
            key += unit;
            continue;
        }
        const std::size_t end = inName.find('_', place + 1);
        // Catches "__", which holds no number. With no closing underscore end is npos, and the
        // loop below fails on reaching the end of the name.
        if (end == place + 1) fail("No encoding found.");
        UInt32 number = 0;
        while (++place != end) {
            if (place == inName.size() || !IsDigit(inName[place])) fail("Unexpected end of encoding.");
            number = number * 10 + (inName[place] - '0');
            // Tested after each digit, so the number can't overflow: it is at most 65535 * 10 + 9
            // = 655359 here.
            if (number > 0xFFFF) {
                QELCORE_ASSERT(!"Unexpected encoding out of range.");
                throw exInvalidKey(inName);
            }
        }
        key += static_cast<char16_t>(number);
    }
    return ImmutableString::CreateDynamic(key);
}

}
