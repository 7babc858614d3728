#pragma once

#include <QByteArray>

#include <functional>
#include <optional>

namespace platform {

// One entry in a store for secrets. Both operations answer once, on the main loop.
struct KeyStore {
    // Empty when there is no entry; nothing when the store is missing or refuses.
    using Found = std::function<void(std::optional<QByteArray> entry)>;
    using Written = std::function<void(bool done)>;

    std::function<void(Found found)> read;
    std::function<void(const QByteArray& entry, Written written)> write;
};

// The system's own.
KeyStore systemKeyStore();
// From any thread: loads now what the system's store would load with its first operation, if it is there.
void prepareSystemKeyStore();

}  // namespace platform
