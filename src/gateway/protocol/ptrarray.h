// No page of the application uses this: the library keeps its objects in containers of the standard library.
#pragma once

#include <vector>

// A growing array of pointers. Results: 0, 4 for a missing array or an index out of range.
struct ptrarray {
    std::vector<void*> items;
    void (*free_item)(void* item) = nullptr;  // for what is replaced or released
};

int ptrarray_new(ptrarray** out);
int ptrarray_append(ptrarray* array, void* item);
int ptrarray_get(const ptrarray* array, int index, void** out);
int ptrarray_set(ptrarray* array, int index, void* item);
int ptrarray_release_at(ptrarray* array, int index);
void ptrarray_clear(ptrarray* array);
void ptrarray_free_items(ptrarray* array);
void ptrarray_destroy(ptrarray** array);
// Answers the previous function.
void (*ptrarray_set_free_fn(ptrarray* array, void (*free_item)(void* item)))(void*);
int ptrarray_count(const ptrarray* array);
