#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <vector>

// A memory pool of boundary-tag blocks with ten size classes. It grows by regions, which it never gives back.
// Blocks stand on multiples of 4 bytes only: the pool is for byte buffers.

struct free_memory {
    void operator()(void* memory) const { std::free(memory); }
};

struct mempool_region {
    std::unique_ptr<unsigned char, free_memory> memory;
    uint32_t size = 0;
    int32_t in_use = 0;
};

struct mempool {
    std::vector<mempool_region> regions;
    int32_t in_use = 0;  // the blocks handed out and 264 bytes of bookkeeping for each region
    uint32_t total = 0;
};

std::unique_ptr<mempool> mempool_new(uint32_t first_region_size);
void* mempool_alloc(mempool* pool, int size);
void* mempool_realloc(mempool* pool, void* pointer, int size);
// Ignores what isn't the pool's, or is free already.
void mempool_free(mempool* pool, void* pointer);
