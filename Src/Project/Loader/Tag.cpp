/*
 * Fills a Tag from the text behind an element's name without copying: known attributes become
 * views into the buffer. The scan ends at the ">", at the 0 where the text is cut off, or with
 * null where it can't be a tag.
 */
#include "Tag.h"
#include "Characters.h"
#include <Core/ValueText.h>
#include <cstring>

namespace CV::ProjectLoader {

const char* Tag::ReadAttributes(const char* inText)
{
    // Set even for a bare "/>", since Read resets mIsEmpty and the views only if it finds this
    // flag.
    mHasAttributes = true;
    const char* next = inText;
    const auto answer = [&next](bool inIsGood) { return inIsGood || *next == 0 ? next : nullptr; };
    for (;;) {
        next = Skip(kSpace, next);
        if (*next == '/') ++next, mIsEmpty = true;
        if (*next == '>' || mIsEmpty) return answer(*next == '>');
        const char* const name = next;
        const char* const nameEnd = Skip(kName, next);
        next = Skip(kSpace, nameEnd);
        if (*next != '=' || nameEnd == name) return answer(false);
        next = Skip(kSpace, next + 1);
        const char quote = *next;
        if (quote != '"' && quote != '\'') return answer(false);
        const char* const value = ++next;
        next = ::strchrnul(value, quote);
        if (*next == 0) return next;
        SetAttribute({name, nameEnd}, {value, next});
        ++next;
    }
}

// A name that isn't listed is passed over, and entities in a value stay undecoded.
[[gnu::always_inline]] inline void Tag::SetAttribute(std::string_view inName, std::string_view inValue)
{
    if (IsSameText(inName, "Version")) mVersion = inValue;
    else if (IsSameText(inName, "ClassID")) mClassID = inValue;
    else if (IsSameText(inName, "ObjectID")) mObjectID = inValue;
    else if (IsSameText(inName, "ObjectUID")) mObjectUID = inValue;
    else if (IsSameText(inName, "ObjectRef")) mObjectRef = inValue;
    else if (IsSameText(inName, "ObjectURef")) mObjectURef = inValue;
    else if (IsSameText(inName, "Index")) mIndex = inValue;
    else if (IsSameText(inName, "Encoding")) mEncoding = inValue;
}

}
