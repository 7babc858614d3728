#pragma once

#include <QString>

#include <functional>
#include <memory>

// A page that makes missing rules goes on when it is closed. Opened again meanwhile, it would find them
// missing too, and make them twice: so such work takes turns.
namespace linkage {

using Turn = std::shared_ptr<const void>;  // ends with its last copy

// The work begins at once, or when the turns taken earlier on this subject have ended. If the user
// isn't logged in then, it is dropped.
void takeTurn(const QString& subject, std::function<void(Turn turn)> work,
              std::function<void()> dropped = {});

}  // namespace linkage
