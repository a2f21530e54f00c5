/*
 * Keeps a sorted list of keyframes in shared blocks and edits it by copying only the blocks that
 * an edit touches. Lookups go through FindBlock, which picks the block by its first position, and
 * then search inside that block. Insertions, replacements and removals get a block of their own
 * from Own, keep the entries' first positions right and no block empty, and then call PathChanged,
 * which for point keyframes drops the measured paths that the edit has made stale. MeasurePaths
 * fills those in again.
 */
#include <Component/Param/KeyframeList.h>
#include <Component/Param/ParamTypes.h>

namespace CV {

template <class K> std::size_t KeyframeList<K>::size() const
{
    std::size_t count = 0;
    for (const Entry& entry : mEntries) count += entry.mBlock->size();
    return count;
}

template <class K> std::size_t KeyframeList<K>::FindBlock(const TickTime& inTime) const
{
    const auto isBefore = [](const TickTime& inOne, const Entry& inEntry) { return inOne < inEntry.mFirst; };
    const auto second = mEntries.begin() + 1;
    // The search starts at the second entry, so the result is the last block that begins at or
    // before the time, and block 0 for an earlier time. With blocks that begin at 0, 100 and 200,
    // 150 gives 1 and -5 gives 0.
    return std::upper_bound(second, mEntries.end(), inTime, isBefore) - second;
}

template <class K> auto KeyframeList<K>::lower_bound(const TickTime& inTime) const -> const_iterator
{
    if (empty()) return end();
    const Entry& entry = mEntries[FindBlock(inTime)];
    const Block& block = *entry.mBlock;
    const auto found = std::lower_bound(block.begin(), block.end(), inTime, ZB::KeyframePositionLess());
    // When every keyframe of the block lies before the time, the index equals the block's size,
    // and the constructor steps on to the start of the next block or to end().
    return const_iterator(&entry, found - block.begin());
}

template <class K> auto KeyframeList<K>::upper_bound(const TickTime& inTime) const -> const_iterator
{
    const_iterator found = lower_bound(inTime);
    if (found != end() && found->mPosition == inTime) ++found;
    return found;
}

template <class K> auto KeyframeList<K>::find(const TickTime& inTime) const -> const_iterator
{
    const const_iterator found = lower_bound(inTime);
    return found != end() && found->mPosition == inTime ? found : end();
}

template <class K> std::vector<K> KeyframeList<K>::Copy(const TickTime& inStart, const TickTime& inEnd) const
{
    if (inEnd < inStart) return {};
    return std::vector<K>(lower_bound(inStart), upper_bound(inEnd));
}

template <class K> auto KeyframeList<K>::Own(std::size_t inBlock) -> Block&
{
    ObjectPtr<Block>& block = mEntries[inBlock].mBlock;
    if (block.use_count() > 1) {
        auto copy = std::make_shared<Block>();
        copy->reserve(block->size() + 1); // most edits add one keyframe at most
        *copy = *block;
        block = std::move(copy);
    }
    return *block;
}

template <class K> void KeyframeList<K>::Split(std::size_t inBlock)
{
    const Block& block = *mEntries[inBlock].mBlock;
    const auto middle = block.begin() + kBlockSize;
    // Both halves are copied before the entry lets go of the old block, which block and middle
    // refer to.
    auto firstHalf = std::make_shared<Block>(block.begin(), middle);
    mEntries.insert(mEntries.begin() + inBlock + 1, {middle->mPosition, std::make_shared<Block>(middle, block.end())});
    mEntries[inBlock].mBlock = std::move(firstHalf);
}

template <class K> bool KeyframeList<K>::insert(const K& inKeyframe)
{
    const TickTime position = inKeyframe.mPosition;
    if (empty()) {
        mEntries.push_back({position, std::make_shared<Block>(1, inKeyframe)});
    } else {
        if (find(position) != end()) return false;
        const std::size_t index = FindBlock(position);
        Block& block = Own(index);
        block.insert(std::lower_bound(block.begin(), block.end(), position, ZB::KeyframePositionLess()), inKeyframe);
        mEntries[index].mFirst = block.front().mPosition;
        if (block.size() >= 2 * kBlockSize) Split(index);
    }
    PathChanged(position);
    return true;
}

template <class K> void KeyframeList<K>::Replace(const K& inKeyframe)
{
    const const_iterator found = find(inKeyframe.mPosition);
    if (found == end()) {
        insert(inKeyframe);
        return;
    }
    Own(found) = inKeyframe;
    PathChanged(inKeyframe.mPosition);
}

// The times are taken by value, since a caller may pass the position of a keyframe that is removed
// here, as KeyframeStorage::AddKeyframe does.
template <class K> bool KeyframeList<K>::erase(TickTime inStart, TickTime inEnd)
{
    const const_iterator first = lower_bound(inStart);
    if (first == end() || first->mPosition > inEnd) return false;

    const std::size_t lastBlock = FindBlock(inEnd);
    for (std::size_t index = first.mEntry - mEntries.data(); index <= lastBlock; ++index) {
        Entry& entry = mEntries[index];
        // A block that lies wholly in the span is dropped without a copy. Any other block here
        // keeps at least one keyframe, so front() below is valid.
        if (inStart <= entry.mFirst && entry.mBlock->back().mPosition <= inEnd) {
            entry.mBlock.reset();
            continue;
        }
        Block& block = Own(index);
        block.erase(std::lower_bound(block.begin(), block.end(), inStart, ZB::KeyframePositionLess()),
                    std::upper_bound(block.begin(), block.end(), inEnd, ZB::KeyframePositionLess()));
        entry.mFirst = block.front().mPosition;
    }
    // This must come before PathChanged, whose search would follow the null blocks.
    std::erase_if(mEntries, [](const Entry& inEntry) { return !inEntry.mBlock; });
    PathChanged(inStart);
    return true;
}

template <class K> void KeyframeList<K>::Change(const KeyframeList& inFrom, const KeyframeList& inTo)
{
    const_iterator from = inFrom.begin(), to = inTo.begin();
    while (from != inFrom.end() || to != inTo.end()) {
        if (to == inTo.end() || (from != inFrom.end() && from->mPosition < to->mPosition)) {
            erase(from->mPosition);
            ++from;
        } else if (from == inFrom.end() || to->mPosition < from->mPosition) {
            Replace(*to);
            ++to;
        } else if (from.mEntry->mBlock == to.mEntry->mBlock) {
            // Both places are at the same position in one shared block, so the lists agree up to
            // its end and it is skipped whole.
            from = const_iterator(from.mEntry + 1, 0);
            to = const_iterator(to.mEntry + 1, 0);
        } else {
            // A keyframe that is no longer in this list stays removed, even though the two lists
            // differ in it.
            if (!IsSameKeyframe(*from, *to) && find(to->mPosition) != end()) Replace(*to);
            ++from;
            ++to;
        }
    }
}

template <class K> void KeyframeList<K>::PathChanged(const TickTime& inPosition)
{
    if constexpr (std::is_same_v<K, ZB::PointKeyframe>) {
        mHasUnmeasuredPaths = true;
        const auto mark = [this](const const_iterator& inPlace) {
            // Own may copy a shared block, so it is called only if there is a measurement to drop.
            if (inPlace->mVelocityCache.IsInitialized()) Own(inPlace).mVelocityCache.mInitialized = false;
        };
        const const_iterator place = lower_bound(inPosition);
        if (place != end() && place->mPosition == inPosition) mark(place);
        if (place != begin()) mark(std::prev(place));
    }
}

template <class K> void KeyframeList<K>::MeasurePaths(const TickTime& inStart, const TickTime& inEnd)
{
    if constexpr (std::is_same_v<K, ZB::PointKeyframe>) {
        for (const_iterator place = lower_bound(inStart); place != end() && place->mPosition <= inEnd; ++place) {
            if (place->mVelocityCache.IsInitialized() || !GetAfter(place)) continue;
            K& keyframe = Own(place);
            ZB::InitializeVelocityCache(keyframe, *GetAfter(place), keyframe.mVelocityCache);
        }
        // The flag stands for the whole list, so a span that leaves out a keyframe at either end
        // cannot clear it.
        if (empty() || (inStart <= begin()->mPosition && back().mPosition <= inEnd)) mHasUnmeasuredPaths = false;
    }
}

#define CV_INSTANTIATE(T) template class KeyframeList<ParamKeyframe<T>>;
CV_FOR_EACH_PARAM_TYPE(CV_INSTANTIATE)
#undef CV_INSTANTIATE

}
