#pragma once

#include <list>

// A reference-counted list of pointers with a cursor, which stands before the first element when rewound.
// Removing the element under the cursor moves it back by one, so that a walk goes on with the next.
struct list {
    int references = 1;
    void (*free_element)(void* data) = nullptr;                  // for what leaves the list
    bool (*match)(const void* data, const void* key) = nullptr;  // without it only the same pointer matches
    std::list<void*> nodes;
    std::list<void*>::iterator cursor = nodes.end();
};

list* list_new();
int list_retain(list* list);
int list_release(list* list);
void list_rewind(list* list);
// Nothing, and the cursor stays, at the end.
void* list_next(list* list);
void* list_prev(list* list);
int list_append(list* list, void* data);
void* list_get(const list* list, int index);
// 1 when there is no such element.
int list_remove_at(list* list, int index);
int list_remove(list* list, const void* key);
void list_clear(list* list);
int list_count(const list* list);
void* list_find(const list* list, const void* key);
void list_set_match(list* list, bool (*match)(const void* data, const void* key));
void list_set_free(list* list, void (*free_element)(void* data));
// Takes the place of the first element that matches the data; 1 when none does or there is no match function.
int list_replace(list* list, void* data);
