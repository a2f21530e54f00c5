#include <Core/ValueTree.h>
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <new>
#include <sys/mman.h>

namespace CV {
struct ValueArena::Piece {
    Piece* mNext;
    std::size_t mSize;
};

ValueArena::~ValueArena()
{
    while (Piece* const piece = mPiece) {
        mPiece = piece->mNext;
        std::free(piece);
    }
}

void ValueArena::Grow(std::size_t inSize)
{
    constexpr std::size_t kFirst = 256, kMedium = 4 << 20, kLargest = 32 << 20, kHugePage = 2 << 20;
    std::size_t size = mPiece ? mPiece->mSize * 4 : kFirst;
    if (size > kMedium) size = kLargest;
    size = std::max(size, inSize + sizeof(Piece));
    const std::size_t alignment = size >= kLargest ? kHugePage : alignof(std::max_align_t);
    size = (size + alignment - 1) & ~(alignment - 1);
    char* const memory = static_cast<char*>(std::aligned_alloc(alignment, size));
    if (!memory) throw std::bad_alloc();
    if (size >= kLargest) ::madvise(memory, size, MADV_HUGEPAGE); // each ordinary page would be a fault of its own
    mPiece = new (memory) Piece{mPiece, size};
    mFree = memory + sizeof(Piece);
    mEnd = memory + size;
}

std::string_view ValueArena::Keep(std::string_view inText)
{
    char* const text = static_cast<char*>(Allocate(inText.size()));
    std::copy(inText.begin(), inText.end(), text);
    return {text, inText.size()};
}

const ElementName& ElementNames::Get(std::string_view inText)
{
    constexpr std::size_t kRecentCount = 1024, kManyCalls = 4096;
    if (mRecent.empty()) {
        if (++mCalls == kManyCalls) mRecent.resize(kRecentCount);
        return Find(inText);
    }
    const auto address = reinterpret_cast<std::uintptr_t>(inText.data());
    Recent& recent = mRecent[(address ^ address >> 9) % kRecentCount];
    if (recent.mAddress != inText.data() || recent.mName->mText != inText) recent = {inText.data(), &Find(inText)};
    return *recent.mName;
}

const ElementName& ElementNames::Find(std::string_view inText)
{
    const auto slotOf = [this](std::string_view inName) -> ElementName*& {
        std::size_t slot = std::hash<std::string_view>()(inName);
        while (mSlots[slot &= mSlots.size() - 1] && mSlots[slot]->mText != inName) ++slot;
        return mSlots[slot];
    };
    if (mCount * 2 >= mSlots.size()) {
        std::vector<ElementName*> names(std::max<std::size_t>(16, mSlots.size() * 4));
        names.swap(mSlots);
        for (ElementName* const name : names)
            if (name) slotOf(name->mText) = name;
    }
    ElementName*& name = slotOf(inText);
    if (!name) {
        name = &mArena.Make<ElementName>(mArena.Keep(inText));
        ++mCount;
    }
    return *name;
}

std::vector<ElementName*> ElementNames::Sort()
{
    std::vector<ElementName*> names;
    std::copy_if(mSlots.begin(), mSlots.end(), std::back_inserter(names), [](const ElementName* inName) { return inName != nullptr; });
    std::sort(names.begin(), names.end(), [](const ElementName* a, const ElementName* b) { return a->mText < b->mText; });
    for (UInt32 order = 0; order < names.size(); ++order) {
        names[order]->mOrder = order;
        names[order]->mLastUser = nullptr;
    }
    return names;
}
}
