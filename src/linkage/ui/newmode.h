#pragma once

#include "cloud/user/usersdk.h"

#include <QSet>

namespace linkage {

// Stores one new scene, however often that has to be tried. A try whose reply was lost may have been carried
// out, so its scene is looked for, and rewritten instead of being made again.
class NewMode : public std::enable_shared_from_this<NewMode> {
public:
    using Stored = std::function<void(int modeId, const cloud::Answer& answer)>;  // 0 when it has failed

    void store(const cloud::Mode_Content& content, Stored done);

private:
    void build(const cloud::Mode_Content& content, const Stored& done);
    void findLost(const cloud::Found<int>& done);  // its id, or 0
    void findAmong(QList<int> modeIds, const cloud::Found<int>& done);

    QList<cloud::Mode_Content> lost_;
    QSet<int> earlier_;  // scenes that were known before the first try
};

}  // namespace linkage
