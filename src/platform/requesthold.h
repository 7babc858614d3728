#pragma once

namespace platform {

// The first HTTP request loads libcurl and the many libraries that it brings along. Requests that are sent
// between these two calls go out after the second, when a thread has loaded all that, in their order; their
// time limits begin then.
void holdRequests();
void releaseRequests();

}  // namespace platform
