/*
 * Gives UTF-16 text the operators of the standard streams. On output a narrow stream does the
 * formatting, and its text is then converted and handed to Write; strings skip that stream and
 * only borrow its width, fill and alignment. On input the whole text is converted to UTF-8 once,
 * and each read moves a position through it. The first failed read makes all later ones do
 * nothing.
 */
#include <qelcore/Stream.h>

#include "NumberText.h"

#include <locale>
#include <type_traits>

namespace qelcore {

// Keeps the global locale from putting separators or a decimal comma into numbers.
UTF16OutputStream::UTF16OutputStream() { mFormat.imbue(std::locale::classic()); }

UTF16OutputStream& UTF16OutputStream::operator<<(std::u16string_view inText)
{
    if (mFormat.width() == 0) {
        Write(inText);
        return *this;
    }
    // The narrow stream only makes the padding: it would count bytes.
    const auto missing = mFormat.width() - static_cast<std::streamsize>(inText.size());
    // Width counts UTF-16 units: "ab" at width 5 gets three fill characters. Text that is already
    // wide enough is not cut.
    const UTF16String padding(missing > 0 ? static_cast<std::size_t>(missing) : 0,
                              static_cast<char16_t>(mFormat.fill()));
    mFormat.width(0);
    const bool isLeft = (mFormat.flags() & std::ios_base::adjustfield) == std::ios_base::left;
    Write(isLeft ? UTF16String(inText) + padding : padding + UTF16String(inText));
    return *this;
}

UTF16OutputStream& UTF16OutputStream::operator<<(char16_t inUnit) { return *this << std::u16string_view(&inUnit, 1); }

UTF16OutputStream& UTF16OutputStream::operator<<(std::ostream& (*inManipulator)(std::ostream&))
{
    // std::endl puts its line feed into mFormat, so that must be written out before the flush.
    mFormat << inManipulator;
    WriteFormatted();
    Flush();
    return *this;
}

void UTF16OutputStream::WriteFormatted()
{
    const std::string_view text = mFormat.view();
    if (text.empty()) return; // a manipulator
    Write(utility::UTF8to16(text));
    // Only now, since text is a view of this buffer. Flags such as std::hex stay set.
    mFormat.str({});
}

iUTF16StringStream::iUTF16StringStream(std::u16string_view inText) : mText(utility::UTF16to8(inText)) {}

iUTF16StringStream& iUTF16StringStream::operator>>(std::ios_base& (*inManipulator)(std::ios_base&))
{
    // The manipulator acts on a scratch object, from which only boolalpha is kept; std::hex has no
    // effect on later reads.
    std::ios format(nullptr);
    format.flags(mBoolAlpha ? std::ios_base::boolalpha : std::ios_base::fmtflags{});
    inManipulator(format);
    mBoolAlpha = (format.flags() & std::ios_base::boolalpha) != 0;
    return *this;
}

iUTF16StringStream::operator bool() const { return !mFailed; }

// A read that fails leaves T{} in outValue, but one after an earlier failure leaves outValue
// untouched.
template <class T> iUTF16StringStream& iUTF16StringStream::operator>>(T& outValue)
{
    namespace text = utility::detail;
    if (mFailed) return *this;
    outValue = T{};
    const char* const last = mText.data() + mText.size();
    const char* const first = text::SkipBlanks(mText.data() + mPosition, last);
    const char* end = first;

    if constexpr (std::is_same_v<T, UTF16String>) {
        while (end != last && !text::IsBlank(*end)) ++end;
        mFailed = end == first;
        outValue = utility::UTF8to16({first, end});
    } else if constexpr (std::is_same_v<T, bool>) {
        if (mBoolAlpha) {
            const std::string_view rest(first, last);
            outValue = rest.starts_with("true");
            mFailed = !outValue && !rest.starts_with("false");
            // Only the word itself is used up: "trueish" gives true and leaves "ish".
            end += mFailed ? 0 : outValue ? 4 : 5;
        } else {
            const auto number = text::ReadInteger<long>(first, last);
            mFailed = number.error != std::errc{} || number.value < 0 || number.value > 1;
            outValue = !mFailed && number.value == 1;
            end = number.end;
        }
    } else if constexpr (std::is_floating_point_v<T>) {
        const auto number = text::ReadFloat<T>(first, last);
        // A narrow stream takes digits only, and no number that breaks off in its exponent.
        const char* const digits = first != last && (*first == '-' || *first == '+') ? first + 1 : first;
        // Turns away "inf" and "nan", which ReadFloat accepts.
        const bool isNumber = digits != last && (*digits == '.' || (*digits >= '0' && *digits <= '9'));
        constexpr std::string_view kExponent = "eE";
        // Of "1e" ReadFloat takes "1" and stops at the e, which counts as broken off. "1e5e" has
        // its exponent already, so it gives 100000 and leaves the last e.
        const bool breaksOff = number.end != last && kExponent.find(*number.end) != kExponent.npos &&
                               std::string_view(first, number.end).find_first_of(kExponent) == kExponent.npos;
        mFailed = number.error != std::errc{} || !isNumber || breaksOff;
        if (!mFailed) outValue = number.value;
        end = number.end;
    } else {
        // A minus sign wraps unsigned types: "-1" read as unsigned short is 65535.
        const auto number = text::ReadInteger<T>(first, last);
        mFailed = number.error != std::errc{};
        if (!mFailed) outValue = number.value;
        end = number.end;
    }
    mPosition = static_cast<std::size_t>(end - mText.data());
    return *this;
}

// The template's body is visible only here, so each type that callers read needs a line.
template iUTF16StringStream& iUTF16StringStream::operator>>(bool&);
template iUTF16StringStream& iUTF16StringStream::operator>>(short&);
template iUTF16StringStream& iUTF16StringStream::operator>>(unsigned short&);
template iUTF16StringStream& iUTF16StringStream::operator>>(int&);
template iUTF16StringStream& iUTF16StringStream::operator>>(unsigned int&);
template iUTF16StringStream& iUTF16StringStream::operator>>(long&);
template iUTF16StringStream& iUTF16StringStream::operator>>(unsigned long&);
template iUTF16StringStream& iUTF16StringStream::operator>>(long long&);
template iUTF16StringStream& iUTF16StringStream::operator>>(unsigned long long&);
template iUTF16StringStream& iUTF16StringStream::operator>>(float&);
template iUTF16StringStream& iUTF16StringStream::operator>>(double&);
template iUTF16StringStream& iUTF16StringStream::operator>>(UTF16String&);

}
