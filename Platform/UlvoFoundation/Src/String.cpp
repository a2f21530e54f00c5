/*
 * Keeps one counted copy of each distinct text and also converts, splits and trims strings.
 * CreateDynamic picks a table by the hash of the text and, under the lock of that table, shares
 * the entry it finds or adds a new one. ReleaseLast erases an entry under the same lock, so a
 * search meets either a live entry or none. Empty texts have no entry and take no lock.
 */
#include <UlvoFoundation/String.h>
#include <array>
#include <mutex>
#include <new>
#include <unordered_set>

namespace Ulvo {
namespace {

// Carries the hash along, so that it is computed once for both the choice of the table and the
// search in it.
struct Key {
    std::string_view mText;
    std::size_t mHash;
};

}

// One of the tables that hold all texts, each with a share of them, so that threads seldom wait for each other.
struct ImmutableString::Table {
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(const Key& inKey) const noexcept { return inKey.mHash; }
        std::size_t operator()(const Entry* inEntry) const noexcept { return inEntry->mHash; }
    };
    struct Equal {
        using is_transparent = void;
        bool operator()(const Key& a, const Entry* b) const noexcept { return a.mText == b->GetText(); }
        bool operator()(const Entry* a, const Key& b) const noexcept { return a->GetText() == b.mText; }
        // Comparing addresses is enough here: an entry is inserted only after a search under the
        // same lock has found no equal text.
        bool operator()(const Entry* a, const Entry* b) const noexcept { return a == b; }
    };
    std::mutex mLock;
    std::unordered_set<Entry*, Hash, Equal> mEntries;

    static Table& Get(std::size_t inHash)
    {
        // Never destroyed: keys outlive every order of destruction.
        static auto* const sTables = new std::array<Table, 64>;
        // The top six bits give an index from 0 to 63; a 64-bit hash is shifted by 58.
        return (*sTables)[inHash >> (sizeof(inHash) * 8 - 6)];
    }
};

ImmutableString ImmutableString::CreateDynamic(std::string_view inText)
{
    ImmutableString string;
    if (inText.empty()) return string;
    const Key key{inText, std::hash<std::string_view>()(inText)};
    Table& table = Table::Get(key.mHash);
    const std::lock_guard lock(table.mLock);
    if (const auto found = table.mEntries.find(key); found != table.mEntries.end()) {
        string.mEntry = *found;
        // Relaxed will do: the lock is held, and a count reaches zero only under it, together with
        // the erasure.
        string.mEntry->mCount.fetch_add(1, std::memory_order_relaxed);
        return string;
    }
    // One block holds the entry, the text right behind it and a final zero: "abc" takes four bytes
    // more than the entry.
    void* const memory = ::operator new(sizeof(Entry) + inText.size() + 1);
    Entry* const entry = new (memory) Entry{{1}, key.mHash, inText.size()};
    char* const text = reinterpret_cast<char*>(entry + 1);
    inText.copy(text, inText.size());
    text[inText.size()] = 0;
    try {
        table.mEntries.insert(entry);
    } catch (...) {
        ::operator delete(memory);
        throw;
    }
    string.mEntry = entry;
    return string;
}

ImmutableString ImmutableString::CreateStatic(const char* inText) { return CreateDynamic(std::string_view(inText)); }

ImmutableString ImmutableString::CreateDynamic(std::u16string_view inText)
{
    // The text ends at its first zero unit; without one, find returns npos and substr keeps
    // everything.
    return CreateDynamic(MakeStdString(inText.substr(0, inText.find(u'\0'))));
}

// The last count goes under the lock that every search takes, so that nobody can find a text that is being deleted.
void ImmutableString::ReleaseLast(Entry* inEntry) noexcept
{
    Table& table = Table::Get(inEntry->mHash);
    {
        const std::lock_guard lock(table.mLock);
        // Another thread may have found the text and raised the count before this lock was taken.
        // The entry then stays, with one holder less.
        if (inEntry->mCount.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
        table.mEntries.erase(inEntry);
    }
    ::operator delete(inEntry);
}

UTF16String MakeString(std::string_view inText) { return qelcore::utility::UTF8to16(inText); }

std::string MakeStdString(std::u16string_view inText) { return qelcore::utility::UTF16to8(inText); }

std::pair<UTF16String, UTF16String> SplitString(std::u16string_view inText, std::u16string_view inDelimiter)
{
    const std::size_t found = inText.find(inDelimiter);
    // Only the first delimiter splits: "a=b=c" gives "a" and "b=c". Without one the whole text
    // comes first and the second part is empty.
    if (found == inText.npos) return {UTF16String(inText), UTF16String()};
    return {UTF16String(inText.substr(0, found)), UTF16String(inText.substr(found + inDelimiter.size()))};
}

namespace {

template <class Text> Text WithoutTrailingZeros(Text ioNumber)
{
    // "2.500" becomes "2.5", while "100" has no point and keeps its zeros.
    if (ioNumber.find('.') != ioNumber.npos) ioNumber.resize(ioNumber.find_last_not_of('0') + 1);
    return ioNumber;
}

}

std::string StringUtils::TrimTrailingZeros(std::string inNumber) { return WithoutTrailingZeros(std::move(inNumber)); }

UTF16String StringUtils::TrimTrailingZeros(UTF16String inNumber) { return WithoutTrailingZeros(std::move(inNumber)); }

}
