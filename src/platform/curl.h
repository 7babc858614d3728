#pragma once

#include <QtGlobal>

#include <curl/curl.h>

namespace platform {

// The functions of libcurl, without their prefix. It is loaded when they are first asked for: with the many
// libraries that it brings along, the application would start noticeably later.
class Curl {
    struct Found {
        QFunctionPointer function;
        template <class Function>
        operator Function() const
        {
            return reinterpret_cast<Function>(function);
        }
    };
    static Found find(const char* name);

public:
    decltype(&curl_easy_init) easy_init = find("curl_easy_init");
    decltype(&curl_easy_setopt) easy_setopt = find("curl_easy_setopt");
    decltype(&curl_easy_getinfo) easy_getinfo = find("curl_easy_getinfo");
    decltype(&curl_easy_nextheader) easy_nextheader = find("curl_easy_nextheader");
    decltype(&curl_easy_strerror) easy_strerror = find("curl_easy_strerror");
    decltype(&curl_easy_cleanup) easy_cleanup = find("curl_easy_cleanup");
    decltype(&curl_slist_append) slist_append = find("curl_slist_append");
    decltype(&curl_slist_free_all) slist_free_all = find("curl_slist_free_all");
    decltype(&curl_share_init) share_init = find("curl_share_init");
    decltype(&curl_share_setopt) share_setopt = find("curl_share_setopt");
    decltype(&curl_share_cleanup) share_cleanup = find("curl_share_cleanup");
    decltype(&curl_multi_init) multi_init = find("curl_multi_init");
    decltype(&curl_multi_setopt) multi_setopt = find("curl_multi_setopt");
    decltype(&curl_multi_add_handle) multi_add_handle = find("curl_multi_add_handle");
    decltype(&curl_multi_remove_handle) multi_remove_handle = find("curl_multi_remove_handle");
    decltype(&curl_multi_socket_action) multi_socket_action = find("curl_multi_socket_action");
    decltype(&curl_multi_info_read) multi_info_read = find("curl_multi_info_read");
    decltype(&curl_multi_cleanup) multi_cleanup = find("curl_multi_cleanup");
};

const Curl& curl();

}  // namespace platform
