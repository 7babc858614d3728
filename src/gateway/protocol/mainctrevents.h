#pragma once

#include "gateway/protocol/mainctr.h"

// What the main controller's operations and its events share. It belongs to the input/output thread.
struct mainctr {
    int references = 1;
    mainctr_fn callback = nullptr;
    void* user = nullptr;
    ::finder* finder = nullptr;
    wificonfig* wifi = nullptr;
    list* hubs = nullptr;  // of localctr: connected, or still connecting
};

void mainctr_local_event_cb(localctr* hub, void* user, int event, int status, const char* data, int length);
void mainctr_finder_event_cb(finder* finder, void* user, int code, const found_hub* entry);
void mainctr_wifi_event_cb(wificonfig* config, void* user, int code);
