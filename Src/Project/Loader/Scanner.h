#pragma once
#include "Characters.h"
#include "FileDataSource.h"
#include "Handler.h"
#include <Core/ValueText.h>
#include <array>
#include <string>

namespace CV::ProjectLoader {

class Scanner { // cuts the file into tags and texts
public:
    Scanner(FileDataSource& ioSource, ElementNames& ioNames) : mSource(ioSource), mNames(ioNames) {}
    Result Scan(Handler& ioHandler); // until ioHandler answers something else than 1, or to the end of the input
    Result ScanText(std::string_view& outText); // behind the next end tag; the text before it keeps its entities
private:
    const char* ReadStartTag(const char* inText); // from behind its "<"; answers as Tag::Read
    // Also one that does not stand as a writer leaves it, or not in one block.
    Result ScanAnyText(std::string_view& outText);
    bool IsAt(const char* inText, std::string_view inName) const;
    bool ReadOn(const char* inText, Result& outEvent); // at a 0: is it the end of the block, and is there another one?
    bool SkipWord(std::string_view inWord);
    bool SkipTo(std::string_view inWord, std::string* ioText = nullptr);

    /// Skips what begins with "<!" or "<?", and adds what a character section holds, with entities. False: scanning
    /// ends with outEvent.
    bool SkipSection(std::string& ioText, Result& outEvent);
    bool SkipCharacterSection(std::string& ioText);

    FileDataSource& mSource;
    ElementNames& mNames;
    std::array<const ElementName*, 4096> mNextNames{}; // what came last time, by a hash of the names before
    UInt32 mLastNames = 0;                             // that hash
    Tag mTag;
    std::string mText; // for one that doesn't stand in one piece
};

[[gnu::always_inline]] inline bool Scanner::IsAt(const char* inText, std::string_view inName) const
{
    return inName.size() <= std::size_t(mSource.mEnd - inText) && IsSameText({inText, inName.size()}, inName);
}

[[gnu::always_inline]] inline Result Scanner::ScanText(std::string_view& outText)
{
    const std::string_view name = mTag.mName->mText;
    const char *const text = mSource.mPosition, *const end = Skip(kPlainText, text);
    if (*end != '<' || end[1] != '/' || !IsAt(end + 2, name) || end[2 + name.size()] != '>')
        return ScanAnyText(outText);
    outText = {text, end};
    mSource.mPosition = end + 3 + name.size();
    return kEvent_Complete;
}

}
