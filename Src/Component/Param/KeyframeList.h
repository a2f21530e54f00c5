#pragma once
#include <CV/Core/Types.h>
#include <algorithm>
#include <cstddef>
#include <iterator>
#include <vector>

namespace CV {

/// Keyframes in the order of their positions, at most one at each, read like a std::set.
///
/// They lie in blocks, and a copy of the list shares every block until one side changes it. That is what lets each
/// edit and each undo step have a list of its own, at the price of one block. A list is changed only while the one
/// that it was copied from is still alive, so a block with a single holder is this list's own. Adding and removing
/// keyframes invalidates iterators. A change that throws leaves a list that is good only for being thrown away.
template <class K> class KeyframeList {
    using Block = std::vector<K>;
    struct Entry {
        TickTime mFirst; // the position of the block's first keyframe, so that a search touches one block only
        ObjectPtr<Block> mBlock;
    };

public:
    class const_iterator {
    public:
        using iterator_category = std::bidirectional_iterator_tag;
        using value_type = K;
        using difference_type = std::ptrdiff_t;
        using pointer = const K*;
        using reference = const K&;

        const_iterator() = default;
        const K& operator*() const { return (*mEntry->mBlock)[mIndex]; }
        const K* operator->() const { return &**this; }
        const_iterator& operator++() { return *this = const_iterator(mEntry, mIndex + 1); }
        const_iterator& operator--()
        {
            if (mIndex == 0) mIndex = (--mEntry)->mBlock->size();
            --mIndex;
            return *this;
        }
        bool operator==(const const_iterator&) const = default;

    private:
        friend KeyframeList;
        const_iterator(const Entry* inEntry, std::size_t inIndex) : mEntry(inEntry), mIndex(inIndex)
        {
            if (mIndex == 0 || mIndex < mEntry->mBlock->size()) return;
            ++mEntry;
            mIndex = 0;
        }

        const Entry* mEntry = nullptr;
        std::size_t mIndex = 0;
    };

    const_iterator begin() const { return {mEntries.data(), 0}; }
    const_iterator end() const { return {mEntries.data() + mEntries.size(), 0}; }
    const K& back() const { return mEntries.back().mBlock->back(); }
    bool empty() const { return mEntries.empty(); }
    std::size_t size() const;
    const_iterator find(const TickTime& inTime) const;
    const_iterator lower_bound(const TickTime& inTime) const;
    const_iterator upper_bound(const TickTime& inTime) const;

    /// The keyframe before or after a place in the list; null when there is none.
    const K* GetBefore(const_iterator inPlace) const { return inPlace == begin() ? nullptr : &*--inPlace; }
    const K* GetAfter(const_iterator inPlace) const
    {
        return inPlace == end() || ++inPlace == end() ? nullptr : &*inPlace;
    }

    /// Copies the keyframes of a span, its ends included.
    std::vector<K> Copy(const TickTime& inStart, const TickTime& inEnd) const;

    /// False: there is a keyframe at that position, and it stays.
    bool insert(const K& inKeyframe);

    /// Inserts the keyframe, in place of one at its position.
    void Replace(const K& inKeyframe);

    /// Removes the keyframes of a span, its ends included. False: there were none.
    bool erase(TickTime inStart, TickTime inEnd);
    bool erase(TickTime inPosition) { return erase(inPosition, inPosition); }
    void clear() { mEntries.clear(); }

    /// Makes the changes that lead from one list to another. Keyframes in which the two agree stay as they are here.
    void Change(const KeyframeList& inFrom, const KeyframeList& inTo);

    /// A point keyframe holds the measured path to the next one. Every change marks the paths that it touches as not
    /// measured; this tells whether there may be any such.
    bool HasUnmeasuredPaths() const { return mHasUnmeasuredPaths; }

    /// Measures the marked paths that begin in a span. Does nothing for other keyframes than points.
    void MeasurePaths(const TickTime& inStart, const TickTime& inEnd);

private:
    // An edit copies the list of blocks and one block; this size balances the two at 10,000 keyframes.
    // Measure a change with Benchmarks/ParameterBenchmark.cpp. A block is split at twice this size.
    static constexpr std::size_t kBlockSize = std::max<std::size_t>(32, 8192 / sizeof(K));

    /// The block that holds a position, or would. The list must not be empty.
    std::size_t FindBlock(const TickTime& inTime) const;

    /// The block, for changing: a copy, when another list shares it.
    Block& Own(std::size_t inBlock);
    K& Own(const const_iterator& inPlace) { return Own(inPlace.mEntry - mEntries.data())[inPlace.mIndex]; }

    void Split(std::size_t inBlock);

    /// Marks the paths that end and begin at a position.
    void PathChanged(const TickTime& inPosition);

    std::vector<Entry> mEntries; // no block is empty
    bool mHasUnmeasuredPaths = false;
};

}
