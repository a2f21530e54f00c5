/*
 * Turns text into the type of the output argument, which selects the overload. Numbers are parsed
 * as a 32-bit or 64-bit integer or as a double and then cast to the target, while strings, Guid
 * and bool have ways of their own.
 */
#include <CV/Core/Conversion.h>
#include <qelcore/String.h>

namespace CV {
namespace {

// Stored is the type the text is parsed as, and T the one the caller wants. Stored has to be named
// in each call, since only T can be deduced.
template <class Stored, class T> void Convert(const char* inText, T& outValue)
{
    outValue = static_cast<T>(qelcore::utility::StringToNumber<Stored>(inText));
}

}

void Conversion::Result(const char* inText, UTF16String& outValue) { outValue = Ulvo::MakeString(inText); }
void Conversion::Result(const char* inText, std::string& outValue) { outValue = inText; }
// The text is a number here, not a character: "65" gives the char with the value 65.
void Conversion::Result(const char* inText, char& outValue) { Convert<SInt32>(inText, outValue); }
void Conversion::Result(const char* inText, unsigned char& outValue) { Convert<UInt32>(inText, outValue); }
void Conversion::Result(const char* inText, short& outValue) { Convert<SInt32>(inText, outValue); }
void Conversion::Result(const char* inText, unsigned short& outValue) { Convert<UInt32>(inText, outValue); }
void Conversion::Result(const char* inText, SInt32& outValue) { Convert<SInt32>(inText, outValue); }
void Conversion::Result(const char* inText, UInt32& outValue) { Convert<UInt32>(inText, outValue); }
void Conversion::Result(const char* inText, SInt64& outValue) { Convert<SInt64>(inText, outValue); }
void Conversion::Result(const char* inText, UInt64& outValue) { Convert<UInt64>(inText, outValue); }
void Conversion::Result(const char* inText, float& outValue) { Convert<double>(inText, outValue); }
void Conversion::Result(const char* inText, double& outValue) { Convert<double>(inText, outValue); }
// Only the exact text "true" counts; "True" and "1" give false.
void Conversion::Result(const char* inText, bool& outValue) { outValue = std::string_view(inText) == "true"; }
void Conversion::Result(const char* inText, Guid& outValue) { outValue = Guid(std::string_view(inText)); }

}
