#include "gateway/protocol/ptrarray.h"

#include <utility>

namespace {

constexpr std::size_t growth_step = 10;

// Makes room for one more item.
void ptrarray_reserve(ptrarray& array)
{
    if (array.items.size() == array.items.capacity())
        array.items.reserve(array.items.size() + 1 + growth_step);
}

}  // namespace

int ptrarray_new(ptrarray** out)
{
    if (!out)
        return 4;
    *out = new ptrarray;
    return 0;
}

int ptrarray_append(ptrarray* array, void* item)
{
    if (!array)
        return 4;
    ptrarray_reserve(*array);
    array->items.push_back(item);
    return 0;
}

int ptrarray_get(const ptrarray* array, int index, void** out)
{
    const bool found = index >= 0 && index < ptrarray_count(array);
    *out = found ? array->items[size_t(index)] : nullptr;
    return found ? 0 : 4;
}

int ptrarray_set(ptrarray* array, int index, void* item)
{
    if (index < 0 || index >= ptrarray_count(array))
        return 4;
    void* old = std::exchange(array->items[size_t(index)], item);
    if (old && array->free_item)
        array->free_item(old);
    return 0;
}

int ptrarray_release_at(ptrarray* array, int index)
{
    return ptrarray_set(array, index, nullptr);
}

void ptrarray_clear(ptrarray* array)
{
    for (int i = 0; i < ptrarray_count(array); ++i)
        ptrarray_release_at(array, i);
    if (array)
        array->items.clear();
}

void ptrarray_free_items(ptrarray* array)
{
    ptrarray_clear(array);
    if (array)
        array->items.shrink_to_fit();
}

void ptrarray_destroy(ptrarray** array)
{
    if (!array)
        return;
    ptrarray_free_items(*array);
    delete std::exchange(*array, nullptr);
}

void (*ptrarray_set_free_fn(ptrarray* array, void (*free_item)(void* item)))(void*)
{
    return std::exchange(array->free_item, free_item);
}

int ptrarray_count(const ptrarray* array)
{
    return array ? int(array->items.size()) : 0;
}
