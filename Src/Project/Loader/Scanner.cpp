/*
 * Cuts the buffered file into tags, texts and sections and hands them to a handler. One Scan
 * covers one element: on a start tag the handler may scan on with the same scanner for what is
 * inside, and the read position in the source carries on between the calls. When a tag is cut off
 * at the end of the buffer, the position stays at its start, more is read and the tag is scanned
 * again from there.
 */
#include "Scanner.h"
#include <algorithm>
#include <cstring>
#include <utility>

namespace CV::ProjectLoader {

static const char* SkipEndTag(const char* inText) // to its ">", or to the 0 where it is cut off
{
    while (*inText != '>' && *inText != 0) ++inText;
    return inText;
}

// The objects of a class have the same elements in the same order, so the last three names tell what comes next.
[[gnu::always_inline]] inline const char* Scanner::ReadStartTag(const char* inText)
{
    // The top 12 bits of the product pick one of the 4096 entries. The variable refers to the
    // entry itself, so a wrong guess is replaced below.
    const ElementName*& name = mNextNames[mLastNames * 0x9E3779B1u >> 20];
    // The guess counts only if the name in the text ends there too: "Clip" must not match
    // "ClipItem".
    if (!name || !IsAt(inText, name->mText) || Is(kName, inText[name->mText.size()])) {
        const char* const end = Skip(kName, inText);
        if (*end == 0) return end;
        // None begins with a digit, point or hyphen.
        if (end == inText || (*inText >= '-' && *inText <= '9')) return nullptr;
        name = &mNames.Find({inText, end});
    }
    // Each name moves the older ones up by 11 bits, so after three more a name has left the 32
    // bits.
    mLastNames = mLastNames << 11 ^ name->mNumber;
    return mTag.Read(*name, inText + name->mText.size());
}

Result Scanner::Scan(Handler& ioHandler)
{
    for (;;) {
        Result event = kEvent_Continue;
        const char* next = mSource.mPosition = Skip(kSpace, mSource.mPosition);
        if (*next != '<') {
            next = ::strchrnul(next, '<');
            if (next == mSource.mPosition) {
                if (!ReadOn(next, event)) return event;
                continue;
            }
            event = ioHandler.OnText({std::exchange(mSource.mPosition, next), next});
        } else if (next[1] == '!' || next[1] == '?') {
            mText.clear();
            if (!SkipSection(mText, event)) return event;
            if (!mText.empty()) event = ioHandler.OnCData(mText);
        } else {
            const char* const nameEnd = next[1] == '/' ? Skip(kName, next + 2) : nullptr; // of an end tag
            const char* const end = nameEnd ? SkipEndTag(nameEnd) : ReadStartTag(next + 1);
            if (!end) return kEvent_Malformed;
            if (*end == 0) {
                if (!ReadOn(end, event)) return event;
                continue;
            }
            // Moved on before the call, because the handler goes on scanning from here.
            mSource.mPosition = end + 1;
            event = nameEnd ? ioHandler.OnClose({next + 2, nameEnd}) : ioHandler.OnStart(mTag);
        }
        if (event != kEvent_Continue) return event;
    }
}

Result Scanner::ScanAnyText(std::string_view& outText)
{
    mText.clear();
    for (;;) {
        const char *const text = mSource.mPosition, *const next = Skip(kPlainText, text);
        const char* const end = *next == '<' && next[1] == '/' ? SkipEndTag(next) : next;
        if (*end == '>') {
            outText = mText.empty() ? std::string_view(text, next) : std::string_view(mText.append(text, next));
            mSource.mPosition = end + 1;
            return kEvent_Complete;
        }
        Result event = kEvent_Continue;
        // The character behind must be there as well, to tell "\r\n" from a lone "\r" and a
        // section from a tag.
        if (*end == 0 || next[1] == 0) {
            if (!ReadOn(*end == 0 ? end : next + 1, event)) return event;
            continue;
        }
        mText.append(text, next);
        mSource.mPosition = next;
        if (*next == '\r') { // every line end is a line feed
            mText += '\n';
            mSource.mPosition += next[1] == '\n' ? 2 : 1;
        } else if (next[1] != '!' && next[1] != '?') return kEvent_Malformed; // an element inside a value
        else if (!SkipSection(mText, event)) return event;
    }
}

bool Scanner::ReadOn(const char* inText, Result& outEvent)
{
    outEvent = kEvent_Malformed; // no text holds a 0
    // A 0 before the end of the buffer came from the file itself. After a true answer the buffer
    // has moved, so callers start again from mPosition.
    if (inText != mSource.mEnd) return false;
    if (mSource.ReadBlock()) return true;
    outEvent = mSource.GetEndEvent();
    return false;
}

bool Scanner::SkipWord(std::string_view inWord)
{
    while (mSource.GetRest().size() < inWord.size() && mSource.ReadBlock()) {
    }
    if (!mSource.GetRest().starts_with(inWord)) return false;
    mSource.mPosition += inWord.size();
    return true;
}

bool Scanner::SkipTo(std::string_view inWord, std::string* ioText)
{
    for (;;) {
        const std::string_view rest = mSource.GetRest();
        const std::size_t found = rest.find(inWord);
        // The last bytes may be the beginning of inWord and stay: for "]]>" in "abc]]" the size is
        // 5 - 2 = 3, and "]]" waits for the next block.
        const std::size_t size = found == rest.npos ? rest.size() - std::min(rest.size(), inWord.size() - 1) : found;
        if (ioText) ioText->append(rest.substr(0, size));
        mSource.mPosition += size;
        if (found != rest.npos) {
            mSource.mPosition += inWord.size();
            return true;
        }
        if (!mSource.ReadBlock()) return false;
    }
}

bool Scanner::SkipSection(std::string& ioText, Result& outEvent)
{
    bool isSkipped = false;
    if (SkipWord("<!--")) isSkipped = SkipTo("-->");
    else if (SkipWord("<?")) isSkipped = SkipTo("?>");
    else if (SkipWord("<![CDATA[")) isSkipped = SkipCharacterSection(ioText);
    else if (mSource.GetEndEvent() != kEvent_Canceled) { // a document type declaration
        outEvent = kEvent_Malformed;
        return false;
    }
    if (!isSkipped) outEvent = mSource.GetEndEvent();
    return isSkipped;
}

bool Scanner::SkipCharacterSection(std::string& ioText)
{
    // Collected whole first, so that a "\r\n" split between two blocks is still seen as one line
    // end.
    std::string text;
    if (!SkipTo("]]>", &text)) return false;
    for (std::size_t index = 0; index < text.size(); ++index) {
        // Other texts keep their entities, so the plain characters here are encoded to match:
        // "a<b" becomes "a&lt;b".
        if (text[index] == '&') ioText += "&amp;";
        else if (text[index] == '<') ioText += "&lt;";
        else if (text[index] != '\r') ioText += text[index];
        else if (text.compare(index, 2, "\r\n") != 0) ioText += '\n';
    }
    return true;
}

}
