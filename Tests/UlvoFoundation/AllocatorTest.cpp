/*
 * Checks that memory from the pool and the allocator is aligned, has one owner at a time and is
 * fully returned. Take fills a block with a mark made from its address and GiveBack looks for it,
 * so no table of contents is needed and another thread can return the block. The pool tests also
 * watch the reserved size.
 */
#include <UlvoFoundation/Allocator.h>
#include <UlvoFoundation/BlockPool.h>
#include <algorithm>
#include <cstdint>
#include <gtest/gtest.h>
#include <memory>
#include <random>
#include <span>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

constexpr std::size_t kPage = 2 << 20;
using Block = std::span<unsigned char>;

unsigned char GetMark(Block inBlock)
{
    // Blocks 16 bytes apart get different marks: address 4096 gives 256 % 251 = 5, and 4112 gives
    // 6. The remainder always fits a byte.
    return static_cast<unsigned char>(reinterpret_cast<std::uintptr_t>(inBlock.data()) / 16 % 251);
}

Block Take(BlockPool& ioPool, std::size_t inSize)
{
    const Block block(static_cast<unsigned char*>(ioPool.Allocate(inSize)), inSize);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block.data()) % alignof(std::max_align_t), 0u);
    std::ranges::fill(block, GetMark(block));
    return block;
}

// Also checks that nobody else has written to the block.
void GiveBack(BlockPool& ioPool, Block inBlock)
{
    // An empty block passes, as zero equals zero.
    EXPECT_EQ(std::ranges::count(inBlock, GetMark(inBlock)), std::ssize(inBlock));
    ioPool.Dispose(inBlock.data());
}

TEST(BlockPoolTest, BlocksOfAllSizesComeAndGoOnAnyThread)
{
    BlockPool pool;
    std::vector<Block> left[3];
    {
        // Leaving this scope joins the threads, so their lists can be read below without a lock.
        std::vector<std::jthread> threads;
        for (std::vector<Block>& blocks : left) {
            threads.emplace_back([&, random = std::minstd_rand(threads.size() + 1)]() mutable {
                for (int turn = 0; turn < 10000; ++turn) {
                    // Even turns take the largest size, odd ones any size from zero up to it.
                    blocks.push_back(
                        Take(pool, turn % 2 ? random() % (BlockPool::kLargestBlock + 1) : BlockPool::kLargestBlock));
                    if (turn % 3 != 0) continue;
                    // Swapping a random block to the end makes returns come out of order.
                    std::swap(blocks[random() % blocks.size()], blocks.back());
                    GiveBack(pool, blocks.back());
                    blocks.pop_back();
                }
            });
        }
    }
    EXPECT_GT(pool.GetReservedSize(), 10 * kPage);
    for (const std::vector<Block>& blocks : left)
        for (const Block block : blocks) GiveBack(pool, block);
    // The main thread has returned what the others took; one page stays reserved.
    EXPECT_EQ(pool.GetUsedSize(), 0u);
    EXPECT_EQ(pool.GetReservedSize(), kPage);
}

TEST(BlockPoolTest, UsesAgainWhatCameBack)
{
    BlockPool pool;
    std::vector<Block> blocks(12000);
    for (Block& block : blocks) block = Take(pool, 512);
    const std::size_t reserved = pool.GetReservedSize();
    for (std::size_t i = 0; i < 1000; ++i) GiveBack(pool, blocks[i]); // whole slabs, for another size
    for (std::size_t i = 0; i < 1000; ++i) blocks[i] = Take(pool, 400);
    EXPECT_EQ(pool.GetReservedSize(), reserved);

    for (std::size_t i = 1000; i < blocks.size(); i += 2) GiveBack(pool, blocks[i]); // gaps in full slabs
    // A request of 500 bytes fits a gap of 512, so all 5500 gaps are filled without new memory.
    for (std::size_t i = 1000; i < blocks.size(); i += 2) blocks[i] = Take(pool, 500);
    EXPECT_EQ(pool.GetReservedSize(), reserved);
    for (const Block block : blocks) GiveBack(pool, block);
}

TEST(AllocatorTest, ServesEverySizeAndAlignment)
{
    const std::size_t before = Allocator::GetUsedSize();
    for (const std::size_t size :
         {std::size_t(1), BlockPool::kLargestBlock, BlockPool::kLargestBlock + 1, kPage / 2, kPage + 1}) {
        // Both live at once, so filling the second would spoil the first if they overlapped.
        const AllocatedVector<char> first(size, 1), second(size, 2);
        EXPECT_EQ(std::ranges::count(first, 1), std::ssize(first)) << size;
        if (size == kPage / 2) {
            EXPECT_EQ(Allocator::GetUsedSize(), before); // a huge page for each would be twice as much
        }
    }
    struct Base : Allocated {
        // Objects are deleted through Base, so the destructor must be virtual for the right size
        // and alignment to be used.
        virtual ~Base() = default;
    };
    struct Large : Base {
        char mData[3000]{};
    };
    struct alignas(256) Aligned : Base {};
    {
        const std::unique_ptr<Base> objects[] = {std::make_unique<Base>(), std::make_unique<Large>(),
                                                 std::make_unique<Aligned>(), std::make_unique<Aligned>()};
        // Two aligned objects make it less likely that one passes by chance.
        for (const int aligned : {2, 3}) EXPECT_EQ(reinterpret_cast<std::uintptr_t>(objects[aligned].get()) % 256, 0u);
    }
    EXPECT_EQ(Allocator::GetUsedSize(), before);
}

}
