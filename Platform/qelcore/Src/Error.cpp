/*
 * Makes the texts of errors from keys of the form "$$$/path=default text". The host's lookup is
 * asked for the path, and the default serves if there is no lookup or it has no text. An Error
 * does this when it is made, so what() only hands out the finished UTF-8.
 */
#include <qelcore/Error.h>

namespace qelcore::config {

namespace {

Localizer::Lookup& HostLookup()
{
    static Localizer::Lookup& sLookup = *new Localizer::Lookup; // errors are also made while the process ends
    return sLookup;
}

}

UTF16String Localizer::GetString(std::string_view inKey)
{
    constexpr std::string_view kPrefix = "$$$/";
    const std::size_t pathEnd = inKey.find('=');
    // A key of another form is itself the text.
    if (!inKey.starts_with(kPrefix) || pathEnd == std::string_view::npos) return utility::UTF8to16(inKey);
    if (const Lookup& lookup = HostLookup()) {
        // For "$$$/a/b=Hi" pathEnd is 7, so the lookup gets "a/b".
        if (auto text = lookup(inKey.substr(kPrefix.size(), pathEnd - kPrefix.size()))) return *std::move(text);
    }
    return utility::UTF8to16(inKey.substr(pathEnd + 1));
}

void Localizer::SetLookup(Lookup inLookup) { HostLookup() = std::move(inLookup); }

Error::Error(std::string_view inKey, std::initializer_list<std::u16string_view> inReplacements)
    : mKey(inKey), mText(utility::UTF16to8(utility::ReplaceInString(Localizer::GetString(inKey), inReplacements)))
{
}

const char* Error::what() const noexcept { return mText.c_str(); }

const std::string& Error::GetKey() const { return mKey; }

void ThrowError(std::string_view inKey, std::initializer_list<std::u16string_view> inReplacements)
{
    throw Error(inKey, inReplacements);
}

}
