#include "gateway/protocol/byteorder.h"
#include "gateway/protocol/list.h"
#include "gateway/protocol/mempool.h"
#include "gateway/protocol/os.h"
#include "gateway/protocol/ptrarray.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

constexpr int region = 0x100000;
constexpr int bookkeeping = 264;

TEST(MemoryPool, RoundsSizesAndIgnoresASecondFree)
{
    const auto pool = mempool_new(region);
    const std::pair<int, int> cases[] = {{1, 24}, {16, 24}, {17, 28}, {20, 28}, {21, 32}};
    for (const auto& [size, block] : cases) {
        const int before = pool->in_use;
        void* memory = mempool_alloc(pool.get(), size);
        EXPECT_EQ(pool->in_use - before, block) << size;
        mempool_free(pool.get(), memory);
        mempool_free(pool.get(), memory);
        EXPECT_EQ(pool->in_use, before);
    }
    int foreign = 0;
    mempool_free(pool.get(), &foreign);
    EXPECT_EQ(pool->in_use, bookkeeping);
}

TEST(MemoryPool, JoinsFreedNeighboursInAnyOrder)
{
    int order[] = {0, 1, 2};
    do {
        const auto pool = mempool_new(region);
        void* blocks[5];
        for (auto& block : blocks)
            block = mempool_alloc(pool.get(), 100);
        for (const int each : order)
            mempool_free(pool.get(), blocks[1 + each]);
        // 3 x 108 bytes, headers included: exactly one block of them all fits there.
        EXPECT_EQ(mempool_alloc(pool.get(), 3 * 108 - 8), blocks[1]);
    } while (std::next_permutation(std::begin(order), std::end(order)));
}

TEST(MemoryPool, GrowsByRegions)
{
    const auto pool = mempool_new(region);
    ASSERT_TRUE(mempool_alloc(pool.get(), 1000000));
    ASSERT_TRUE(mempool_alloc(pool.get(), 100000));
    ASSERT_EQ(pool->regions.size(), 2u);
    EXPECT_EQ(pool->regions[1].size, 512000u);
    ASSERT_TRUE(mempool_alloc(pool.get(), 600000));
    EXPECT_EQ(pool->regions[2].size, 600008u + 288);
    EXPECT_EQ(pool->total, region + 512000u + 600296u);
    EXPECT_FALSE(mempool_new(287));
}

// Many buffers of changing sizes keep what was written into them, and the pool ends as it began.
TEST(MemoryPool, KeepsEveryBufferApart)
{
    struct buffer {
        unsigned char* memory = nullptr;
        int size = 0;
        unsigned char mark = 0;
    };
    const auto pool = mempool_new(region);
    std::mt19937 random(7);
    std::vector<buffer> buffers(200);
    for (int step = 0; step < 20000; ++step) {
        auto& each = buffers[random() % buffers.size()];
        const int size = random() % 4 ? int(random() % 3000) : 0;
        each.memory = static_cast<unsigned char*>(mempool_realloc(pool.get(), each.memory, size));
        ASSERT_TRUE(each.memory || size == 0);
        for (int i = 0; i < std::min(size, each.size); ++i)
            ASSERT_EQ(each.memory[i], each.mark) << step;
        each.size = size;
        each.mark = static_cast<unsigned char>(step);
        if (each.memory)
            std::memset(each.memory, each.mark, size_t(size));
    }
    for (auto& each : buffers)
        mempool_free(pool.get(), each.memory);
    EXPECT_EQ(pool->in_use, bookkeeping * int(pool->regions.size()));
    EXPECT_TRUE(mempool_alloc(pool.get(), region - bookkeeping - 8));
    EXPECT_EQ(pool->regions.size(), 1u);
}

TEST(ByteOrder, ReadsAndWrites)
{
    const unsigned char data[] = {0x80, 0x00, 0x01, 0x02, 0xff};
    EXPECT_EQ(unpack_u32(data, 4, 2), 258u);
    EXPECT_EQ(unpack_u32(data, 5, 4), 255u);
    EXPECT_EQ(unpack_u32(data, 5, 5), 0u);
    EXPECT_EQ(unpack_u32(data, 5, 0), 0x80000102u);
    EXPECT_EQ(unpack_u16(data, 5, 0), -32768);
    EXPECT_EQ(get_u16(data), -32768);
    EXPECT_EQ(get_u8(data + 4), -1);

    unsigned char buffer[4] = {};
    EXPECT_EQ(pack_u32_at(0x01020304, buffer, 4, 2), 2);
    EXPECT_EQ(get_u32(buffer), 0u);
    EXPECT_EQ(pack_u16_at(0x0102, buffer, 4, 2), 4);
    EXPECT_EQ(get_u32(buffer), 0x0102u);
    EXPECT_EQ(put_u32(nullptr, 1), 0);

    for (const auto& [pack, width] : {std::pair(&pack_u8_new, 1), {&pack_u16_new, 2}, {&pack_u32_new, 4}}) {
        unsigned char* packed = pack(0x01020304);
        EXPECT_EQ(unpack_u32(packed, width, 0), 0x01020304u & (0xffffffffu >> (32 - 8 * width)));
        os_free(packed);
    }
}

TEST(OsLayer, CopiesATextAndKeepsItWhenItGrows)
{
    EXPECT_EQ(os_strdup(nullptr), nullptr);
    auto* text = static_cast<char*>(os_realloc(os_strdup("hub"), 5000));
    EXPECT_STREQ(text, "hub");
    EXPECT_EQ(os_realloc(text, 0), nullptr);
}

TEST(ByteOrder, Addresses)
{
    const std::pair<const char*, unsigned> cases[] = {{"10.0.0.1", 0x0a000001},
                                                      {"255.255.255.255", 0xffffffff},
                                                      {"1.2.3", 0},
                                                      {"1.2.3.4.5", 0},
                                                      {"300.1.1.1", 0},
                                                      {"10.0.-1.1", 0},
                                                      {nullptr, 0}};
    for (const auto& [text, number] : cases) {
        unsigned char* address = ipv4_text_to_bytes(text);
        EXPECT_EQ(get_u32(address), number);
        char* back = ipv4_bytes_to_text(address, address ? 4 : 0, 0);
        EXPECT_STREQ(back, number ? text : nullptr);
        os_free(back);
        os_free(address);
    }
}

TEST(List, WalksWhileElementsGo)
{
    static std::vector<int> freed;
    freed.clear();
    int numbers[] = {0, 1, 2, 3};
    list* all = list_new();
    for (int& number : numbers)
        list_append(all, &number);
    EXPECT_EQ(list_get(all, 3), &numbers[3]);
    EXPECT_EQ(list_get(all, 4), nullptr);
    EXPECT_EQ(list_find(all, &numbers[2]), &numbers[2]);
    int two = 2;
    EXPECT_EQ(list_find(all, &two), nullptr);
    EXPECT_EQ(list_replace(all, &two), 1);

    list_set_match(all, [](const void* data, const void* key) {
        return *static_cast<const int*>(data) == *static_cast<const int*>(key);
    });
    list_set_free(all, [](void* data) { freed.push_back(*static_cast<int*>(data)); });
    EXPECT_EQ(list_replace(all, &two), 0);
    EXPECT_EQ(list_find(all, &numbers[2]), &two);

    std::vector<int> seen;
    list_rewind(all);
    while (const auto* number = static_cast<int*>(list_next(all))) {
        seen.push_back(*number);
        if (*number % 2 == 0)
            list_remove(all, number);
    }
    EXPECT_EQ(seen, (std::vector{0, 1, 2, 3}));
    EXPECT_EQ(list_count(all), 2);
    EXPECT_EQ(list_prev(all), &numbers[1]);
    EXPECT_EQ(list_prev(all), nullptr);
    EXPECT_EQ(list_remove_at(all, 2), 1);
    EXPECT_EQ(list_retain(all), 2);
    EXPECT_EQ(list_release(all), 1);
    EXPECT_EQ(list_release(all), 0);
    EXPECT_EQ(freed, (std::vector{2, 0, 2, 1, 3}));
}

TEST(PointerArray, GrowsInSteps)
{
    static int freed;
    freed = 0;
    int numbers[12];
    ptrarray* array = nullptr;
    ASSERT_EQ(ptrarray_new(&array), 0);
    ptrarray_set_free_fn(array, [](void*) { ++freed; });
    for (int i = 0; i < 12; ++i) {
        ptrarray_append(array, &numbers[i]);
        EXPECT_EQ(array->items.capacity(), i < 11 ? 11u : 22u);
    }
    void* item = nullptr;
    EXPECT_EQ(ptrarray_get(array, 11, &item), 0);
    EXPECT_EQ(item, &numbers[11]);
    for (const int outside : {12, -1}) {
        EXPECT_EQ(ptrarray_get(array, outside, &item), 4);
        EXPECT_EQ(item, nullptr);
        EXPECT_EQ(ptrarray_set(array, outside, &item), 4);
    }
    ptrarray_release_at(array, 0);
    EXPECT_EQ(freed, 1);
    ptrarray_destroy(&array);
    EXPECT_EQ(freed, 12);
    EXPECT_EQ(array, nullptr);
    EXPECT_EQ(ptrarray_count(array), 0);
}

}  // namespace
