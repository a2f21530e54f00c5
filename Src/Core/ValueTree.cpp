/*
 * Gives out memory from a chain of growing pieces and stores each distinct element name once in
 * such an arena. Find looks a name up in a hash table and makes it when it is new; Remember calls
 * Find and, after enough calls, also notes the result in a table of recent names.
 */
#include <Core/ValueTree.h>
#include <UlvoFoundation/Allocator.h>
#include <algorithm>
#include <cstddef>
#include <new>

namespace CV {
struct ValueArena::Piece {
    Piece* mNext;
    std::size_t mSize;
};

ValueArena::~ValueArena()
{
    while (Piece* const piece = mPiece) {
        mPiece = piece->mNext;
        Ulvo::Allocator::Dispose(piece, piece->mSize);
    }
}

void ValueArena::Grow(std::size_t inSize)
{
    constexpr std::size_t kFirst = 256, kLargest = 16 << 20;
    // Pieces grow fourfold, 256, 1024, 4096 bytes and so on up to 16 MiB, but a request that needs
    // more gets a piece of its own size, header included.
    const std::size_t size = std::max(mPiece ? std::min(mPiece->mSize * 4, kLargest) : kFirst, inSize + sizeof(Piece));
    char* const memory = static_cast<char*>(Ulvo::Allocator::Allocate(size));
    mPiece = new (memory) Piece{mPiece, size};
    mFree = memory + sizeof(Piece);
    mEnd = memory + size;
}

std::string_view ValueArena::Keep(std::string_view inText)
{
    char* const text = static_cast<char*>(Allocate(inText.size()));
    return {text, PutText(text, inText)};
}

const ElementName& ElementNames::Remember(std::string_view inText)
{
    constexpr UInt32 kManyCalls = 4096;
    const ElementName& name = Find(inText);
    if (!mRecent.empty()) GetRecent(inText) = &name;
    else if (++mCalls == kManyCalls) mRecent.resize(1 << kRecentBits);
    return name;
}

static UInt64 GetStart(std::string_view inText)
{
    // The first byte ends up highest and a short name is filled with zeros: "ab" gives
    // 0x6162000000000000.
    UInt64 start = 0;
    for (std::size_t place = 0; place < sizeof start; ++place)
        start = start << 8 | (place < inText.size() ? static_cast<UInt8>(inText[place]) : 0);
    return start;
}

const ElementName& ElementNames::Find(std::string_view inText)
{
    const auto slotOf = [this](std::string_view inName) -> const ElementName*& {
        std::size_t slot = HashText(inName);
        while (mSlots[slot &= mSlots.size() - 1] && mSlots[slot]->mText != inName) ++slot;
        return mSlots[slot];
    };
    // Must come before a slot is taken, since assign replaces the slots. At most half of them are
    // ever used, so a search always meets an empty one, and sizes of 16, 64, 256 suit the mask in
    // slotOf.
    if (mNames.size() * 2 >= mSlots.size()) {
        mSlots.assign(std::max<std::size_t>(16, mSlots.size() * 4), nullptr);
        for (const ElementName* const name : mNames) slotOf(name->mText) = name;
    }
    const ElementName*& name = slotOf(inText);
    if (!name)
        name = mNames.emplace_back(
            &mArena.Make<ElementName>(mArena.Keep(inText), GetStart(inText), GetCount(), HashText(inText)));
    return *name;
}
}
