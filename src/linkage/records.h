#pragma once

#include "cloud/user/usersdk.h"
#include "platform/flow.h"

// Writes the user's rules and modes. A save names the present hubs of devices that have moved, however old
// the page is. It doesn't wait for a `rewrite` of the same record, and wins over it.
namespace linkage {

void buildRule(const QString& source, const cloud::Rule_Content& rule, cloud::Done done);
void updateRule(int ruleId, const cloud::Rule_Content& rule, cloud::Done done);
void buildMode(const cloud::Mode_Content& mode, cloud::Done done);
void updateMode(const QString& desc, int modeId, const cloud::Mode_Content& mode, cloud::Done done);

// For devices that have moved to another hub: `look` reads a record, and says how to write it back if need
// be.
enum class Kind { Rule, Mode };
using Write = std::function<void(cloud::Done done)>;
struct Looked {
    bool ok = false;
    Write write{};  // without it the record stays as it is
};
platform::Flow<bool> rewrite(Kind kind, int id, std::function<platform::Flow<Looked>()> look);
// Calls back when no new record is on its way to the cloud any more, whether or not it got there.
void whenBuilt(platform::Task then);

}  // namespace linkage
