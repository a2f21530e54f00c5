#pragma once
#include <CV/Core/Types.h>
#include <Core/ShortText.h>
#include <Core/ValueTree.h>
#include <UlvoFoundation/Allocator.h>
#include <cstddef>
#include <cstring>
#include <string_view>

// The lines of a document with numbers in the place of their tags: a third of the memory that their text or their
// values take. A save and a load keep objects like this while they wait for the others.
namespace CV {
enum LineKind : UInt32 {
    kLine_None,
    kLine_Start,
    kLine_End,
    kLine_Text,
    kLine_Binary,
    kLine_Reference,
    kLine_UniqueReference
};

/// Lines one after the other, up to one of no kind.
using PackedLines = const char*;

/// The beginning of a packed line. Its number follows, if it has one, and then its text.
struct LineHead {
    static constexpr UInt32 kLongName = (1 << 15) - 1, kLongText = (1 << 13) - 1;
    struct Long {
        UInt64 mName, mSize;
    }; // stands behind a head whose name is kLongName, and counts instead
    LineKind mKind : 3;
    UInt32 mHasNumber : 1, mName : 15, mSize : 13;
};

/// Reads packed lines one by one.
class PackedLine {
public:
    explicit PackedLine(PackedLines inLines) : mNext(inLines) {}
    bool ReadNext() // false: there are no more
    {
        const auto head = Take<LineHead>();
        const auto [name, size] =
            head.mName == LineHead::kLongName ? Take<LineHead::Long>() : LineHead::Long{head.mName, head.mSize};
        mKind = head.mKind;
        mName = static_cast<UInt32>(name);
        mNumber = head.mHasNumber ? Take<SInt32>() : -1;
        mText = {mNext, size};
        mNext += size;
        return mKind != kLine_None;
    }

    /// What a line that starts an element says.
    UInt32 GetVersion() const { return LoadWord<UInt32>(mText.data()); }
    bool HasIDs() const { return mText.size() > sizeof(UInt32); }
    StoredIDs GetIDs() const { return LoadWord<StoredIDs>(mText.data() + sizeof(UInt32)); }

    LineKind mKind = kLine_None;
    UInt32 mName = 0;       // its number among the ElementNames
    SInt32 mNumber = -1;    // its index, -1 without one; the checksum of a binary value
    std::string_view mText; // of a value or a reference, as it stands in the file
private:
    template <class T> T Take() { return LoadWord<T>(std::exchange(mNext, mNext + sizeof(T))); }
    const char* mNext;
};

/// Collects lines in packed form.
class LinePacker {
public:
    [[gnu::always_inline]] void Add(LineKind inKind, const ElementName& inName, SInt32 inNumber = -1,
                                    std::string_view inText = {})
    {
        char* end = Reserve(sizeof(LineHead) + sizeof(LineHead::Long) + sizeof inNumber + inText.size());
        if (inName.mNumber < LineHead::kLongName && inText.size() <= LineHead::kLongText) [[likely]]
            end = Put(end, LineHead{inKind, inNumber != -1, inName.mNumber, static_cast<UInt32>(inText.size())});
        else
            end = Put(Put(end, LineHead{inKind, inNumber != -1, LineHead::kLongName, 0}),
                      LineHead::Long{inName.mNumber, inText.size()});
        if (inNumber != -1) end = Put(end, inNumber);
        mSize = PutText(end, inText) - mLines.data();
    }

    /// inIDs is null for a section.
    void AddStart(const ElementName& inName, SInt32 inIndex, UInt32 inVersion, const StoredIDs* inIDs)
    {
        char header[sizeof inVersion + sizeof(StoredIDs)];
        char* const end = Put(header, inVersion);
        Add(kLine_Start, inName, inIndex, {header, inIDs ? Put(end, *inIDs) : end});
    }

    /// Hands over all lines so far.
    PackedLines MoveTo(ValueArena& ioArena)
    {
        Put(Reserve(sizeof(LineHead)), LineHead{});
        return ioArena.Keep({mLines.data(), std::exchange(mSize, 0) + sizeof(LineHead)}).data();
    }
    void Clear() { mSize = 0; }

private:
    template <class T> static char* Put(char* outLine, const T& inValue)
    {
        return static_cast<char*>(std::memcpy(outLine, &inValue, sizeof(T))) + sizeof(T);
    }
    char* Reserve(std::size_t inSize)
    {
        if (inSize > mLines.size() - mSize) Grow(inSize);
        return mLines.data() + mSize;
    }
    [[gnu::cold, gnu::noinline]] void Grow(std::size_t inSize) { mLines.resize(2 * mSize + inSize); }
    Ulvo::AllocatedVector<char> mLines;
    std::size_t mSize = 0;
};
}
