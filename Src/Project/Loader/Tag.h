#pragma once
#include <Core/ValueTree.h>
#include <cstring>
#include <string_view>

namespace CV::ProjectLoader {

struct Attributes { // views into the buffer, valid until more is read. One that isn't there has no address
    std::string_view mVersion, mClassID, mObjectID, mObjectUID, mObjectRef, mObjectURef, mIndex, mEncoding;
};

struct Tag : Attributes { // a start tag
    const ElementName* mName = nullptr;
    bool mIsEmpty = false;
    const char*
    Read(const ElementName& inName,
         const char* inText); // from behind its name to its ">"; or to the 0 where it is cut off; null: it is no tag
private:
    const char* ReadAttributes(const char* inText);
    void SetAttribute(std::string_view inName, std::string_view inValue);
    bool mHasAttributes = false;
};

inline const char* Tag::Read(const ElementName& inName, const char* inText)
{
    if (mHasAttributes) {
        static constexpr Attributes kNone;
        std::memcpy(static_cast<Attributes*>(this), &kNone, sizeof kNone);
        mIsEmpty = mHasAttributes = false;
    }
    mName = &inName;
    return *inText == '>' ? inText : ReadAttributes(inText);
}

}
