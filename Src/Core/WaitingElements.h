#pragma once
#include <CVObject.h>
#include <Core/PackedLines.h>
#include <Core/ValueTree.h>

namespace CV {
class WaitingElements { // of the objects that read themselves when the whole file has been read
public:
    explicit WaitingElements(const ElementNames& inNames) : mNames(inNames) {}
    PackedLines Keep(const Object& inElement);

    class Unpacked { // one of them as it was, until the end of the scope
    public:
        Unpacked(WaitingElements& ioElements, PackedLines inLines);
        ~Unpacked() { mArena.Rewind(mStart); }
        Unpacked(const Unpacked&) = delete;
        ObjectHandle Get() const { return mElement; }

    private:
        ValueArena& mArena;
        const ValueArena::Mark mStart;
        ObjectHandle mElement;
    };

private:
    void Pack(const Object& inElement);
    Object& Unpack(PackedLine& ioLine);
    const ElementNames& mNames;
    LinePacker mLines;
    ValueArena mPacked, mUnpacked;
};
}
