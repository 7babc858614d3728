#include "gateway/protocol/mempool.h"

#include <algorithm>
#include <cstring>
#include <new>

// A region holds ten list heads, the blocks, and an end marker. A block begins with the size of the block
// before it and with its own size and in-use bit; a free one goes on with the two links of its list.
namespace {

using Block = unsigned char*;

constexpr uint32_t smallest = 24;  // a header and two links
constexpr int bins = 10;
constexpr uint32_t heads = bins * smallest;
constexpr uint32_t bookkeeping = heads + smallest;
constexpr uint32_t next_region = 512000;
constexpr uint32_t region_reserve = 288;

template <typename T>
T read(const unsigned char* from)
{
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

template <typename T>
void write(unsigned char* to, T value)
{
    std::memcpy(to, &value, sizeof value);
}

uint32_t size_before(Block block)
{
    return read<uint32_t>(block);
}

uint32_t size_of(Block block)
{
    return read<uint32_t>(block + 4) >> 1;
}

bool is_used(Block block)
{
    return read<uint32_t>(block + 4) & 1;
}

void mark(Block block, uint32_t size, bool used)
{
    write<uint32_t>(block + 4, size << 1 | uint32_t(used));
}

Block after(Block block)
{
    return block + size_of(block);
}

Block forward(Block block)
{
    return read<Block>(block + 8);
}

Block backward(Block block)
{
    return read<Block>(block + 16);
}

void join(Block first, Block second)
{
    write(first + 8, second);
    write(second + 16, first);
}

void unlink(Block block)
{
    join(backward(block), forward(block));
}

int mempool_bin_index(uint32_t size)
{
    int bin = 0;
    for (uint32_t limit = 16; bin < bins - 1 && size >= limit; limit *= 2)
        ++bin;
    return bin;
}

Block head(const mempool_region& region, int bin)
{
    return region.memory.get() + uint32_t(bin) * smallest;
}

Block end_marker(const mempool_region& region)
{
    return region.memory.get() + (region.size & ~3u) - smallest;
}

// Makes a free block, tells its neighbour and puts it at the head of its list.
void release(mempool_region& region, Block block, uint32_t size)
{
    mark(block, size, false);
    write<uint32_t>(after(block), size);
    const Block list = head(region, mempool_bin_index(size));
    join(block, forward(list));
    join(list, block);
}

// Cuts a used block to a size. A rest that no block would fit into stays with it.
void trim(mempool_region& region, Block block, uint32_t size)
{
    uint32_t rest = size_of(block) - size;
    if (rest <= smallest)
        return;
    const Block next = after(block);
    if (!is_used(next)) {
        unlink(next);
        rest += size_of(next);
    }
    mark(block, size, true);
    write<uint32_t>(after(block), size);
    release(region, after(block), rest);
}

bool mempool_region_new(mempool& pool, uint32_t size)
{
    mempool_region region;
    region.memory.reset(static_cast<unsigned char*>(std::calloc(size, 1)));
    if (!region.memory)
        return false;
    region.size = size;
    region.in_use = bookkeeping;
    for (int bin = 0; bin < bins; ++bin) {
        const Block list = head(region, bin);
        mark(list, smallest, true);
        join(list, list);
    }
    mark(end_marker(region), smallest, true);
    const Block first = region.memory.get() + heads;
    write<uint32_t>(first, smallest);
    release(region, first, (size & ~3u) - bookkeeping);

    if (pool.regions.size() == pool.regions.capacity())
        pool.regions.reserve(pool.regions.size() + 10);
    pool.regions.push_back(std::move(region));
    pool.total += size;
    pool.in_use += bookkeeping;
    return true;
}

// The best block of the first list that has one large enough.
Block find_free(const mempool_region& region, uint32_t size)
{
    for (int bin = mempool_bin_index(size); bin < bins; ++bin) {
        Block best = nullptr;
        const Block list = head(region, bin);
        for (Block block = forward(list); block != list; block = forward(block)) {
            if (size_of(block) == size)
                return block;
            if (size_of(block) > size && (!best || size_of(block) < size_of(best)))
                best = block;
        }
        if (best)
            return best;
    }
    return nullptr;
}

void count(mempool& pool, mempool_region& region, uint32_t more, uint32_t less)
{
    pool.in_use += int32_t(more - less);
    region.in_use += int32_t(more - less);
}

void* mempool_region_alloc(mempool& pool, mempool_region& region, uint32_t size)
{
    const Block block = find_free(region, size);
    if (!block)
        return nullptr;
    unlink(block);
    mark(block, size_of(block), true);
    trim(region, block, size);
    count(pool, region, size_of(block), 0);
    return block + 8;
}

// 0 for a size that no block can have.
uint32_t block_size(int size)
{
    if (size < 0 || size > 0x3fffff00)
        return 0;
    const auto raised = uint32_t(size) + 11;
    return raised > 26 ? raised & ~3u : smallest;
}

mempool_region* region_of(mempool& pool, const void* pointer)
{
    const auto* block = static_cast<const unsigned char*>(pointer) - 8;
    for (auto& region : pool.regions) {
        if (block >= region.memory.get() + heads && block < end_marker(region))
            return &region;
    }
    return nullptr;
}

}  // namespace

std::unique_ptr<mempool> mempool_new(uint32_t first_region_size)
{
    auto pool = std::make_unique<mempool>();
    if (first_region_size < region_reserve || !mempool_region_new(*pool, first_region_size))
        return nullptr;
    return pool;
}

void* mempool_alloc(mempool* pool, int size)
{
    const uint32_t wanted = block_size(size);
    if (!pool || !wanted)
        return nullptr;
    for (auto& region : pool->regions) {
        if (void* found = mempool_region_alloc(*pool, region, wanted))
            return found;
    }
    const bool large = wanted > next_region - region_reserve;
    if (!mempool_region_new(*pool, large ? wanted + region_reserve : next_region))
        return nullptr;
    return mempool_region_alloc(*pool, pool->regions.back(), wanted);
}

void mempool_free(mempool* pool, void* pointer)
{
    if (!pool || !pointer)
        return;
    auto* region = region_of(*pool, pointer);
    Block block = static_cast<Block>(pointer) - 8;
    if (!region || !is_used(block))
        return;
    uint32_t size = size_of(block);
    count(*pool, *region, 0, size);
    if (const Block next = after(block); !is_used(next)) {
        unlink(next);
        size += size_of(next);
    }
    // The first block's neighbour is the last list head, which is always in use.
    if (const Block before = block - size_before(block); !is_used(before)) {
        unlink(before);
        size += size_of(before);
        mark(block, size_of(block), false);  // or freeing it once more would find it in use
        block = before;
    }
    release(*region, block, size);
}

void* mempool_realloc(mempool* pool, void* pointer, int size)
{
    if (!pointer)
        return mempool_alloc(pool, size);
    if (size <= 0) {
        mempool_free(pool, pointer);
        return nullptr;
    }
    auto* region = pool ? region_of(*pool, pointer) : nullptr;
    const uint32_t wanted = block_size(size);
    if (!region || !wanted)
        return nullptr;
    const Block block = static_cast<Block>(pointer) - 8;
    const uint32_t present = size_of(block);
    if (wanted > present) {
        const Block next = after(block);
        if (is_used(next) || present + size_of(next) < wanted) {
            void* moved = mempool_alloc(pool, size);
            if (moved) {
                std::memcpy(moved, pointer, present - 8);
                mempool_free(pool, pointer);
            }
            return moved;
        }
        unlink(next);
        mark(block, present + size_of(next), true);
        write<uint32_t>(after(block), size_of(block));
    }
    trim(*region, block, wanted);
    count(*pool, *region, size_of(block), present);
    return pointer;
}
