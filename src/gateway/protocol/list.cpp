#include "gateway/protocol/list.h"

#include <algorithm>
#include <iterator>

namespace {

using Node = std::list<void*>::iterator;

Node find(const list* list, const void* key)
{
    auto& nodes = const_cast<std::list<void*>&>(list->nodes);
    return std::find_if(nodes.begin(), nodes.end(),
                        [&](void* data) { return list->match ? list->match(data, key) : data == key; });
}

Node at(const list* list, int index)
{
    auto& nodes = const_cast<std::list<void*>&>(list->nodes);
    return index >= 0 && index < list_count(list) ? std::next(nodes.begin(), index) : nodes.end();
}

int remove(list* list, Node node)
{
    if (node == list->nodes.end())
        return 1;
    if (node == list->cursor)
        list->cursor = node == list->nodes.begin() ? list->nodes.end() : std::prev(node);
    void* data = *node;
    list->nodes.erase(node);
    if (list->free_element)
        list->free_element(data);
    return 0;
}

void* data_of(const list* list, Node node)
{
    return node == list->nodes.end() ? nullptr : *node;
}

}  // namespace

list* list_new()
{
    return new list;
}

int list_retain(list* list)
{
    return ++list->references;
}

int list_release(list* list)
{
    const int left = --list->references;
    if (left == 0) {
        list_clear(list);
        delete list;
    }
    return left;
}

void list_rewind(list* list)
{
    list->cursor = list->nodes.end();
}

void* list_next(list* list)
{
    const Node next = list->cursor == list->nodes.end() ? list->nodes.begin() : std::next(list->cursor);
    if (next == list->nodes.end())
        return nullptr;
    list->cursor = next;
    return *next;
}

void* list_prev(list* list)
{
    if (list->cursor == list->nodes.begin())
        return nullptr;
    return *--list->cursor;
}

int list_append(list* list, void* data)
{
    list->nodes.push_back(data);
    return 0;
}

void* list_get(const list* list, int index)
{
    return data_of(list, at(list, index));
}

int list_remove_at(list* list, int index)
{
    return remove(list, at(list, index));
}

int list_remove(list* list, const void* key)
{
    return remove(list, find(list, key));
}

void list_clear(list* list)
{
    list_rewind(list);
    while (!list->nodes.empty())
        remove(list, list->nodes.begin());
}

int list_count(const list* list)
{
    return int(list->nodes.size());
}

void* list_find(const list* list, const void* key)
{
    return data_of(list, find(list, key));
}

void list_set_match(list* list, bool (*match)(const void* data, const void* key))
{
    list->match = match;
}

void list_set_free(list* list, void (*free_element)(void* data))
{
    list->free_element = free_element;
}

int list_replace(list* list, void* data)
{
    const Node node = list->match ? find(list, data) : list->nodes.end();
    if (node == list->nodes.end())
        return 1;
    void* old = std::exchange(*node, data);
    if (list->free_element)
        list->free_element(old);
    return 0;
}
