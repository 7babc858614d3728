#pragma once

#include "cloud/user/usersdk.h"
#include "platform/flow.h"

// Writes the user's rules and modes. What he saves names the present hubs of devices that he has moved in
// this run, however old the page is. It never waits for a move that rewrites the same record, and stays.
namespace linkage {

void buildRule(const QString& source, const cloud::Rule_Content& rule, cloud::Done done);
void updateRule(int ruleId, const cloud::Rule_Content& rule, cloud::Done done);
void buildMode(const cloud::Mode_Content& mode, cloud::Done done);
void updateMode(const QString& desc, int modeId, const cloud::Mode_Content& mode, cloud::Done done);

// For moves, which read a record, and write it back if it needs that.
enum class Kind { Rule, Mode };
using Write = std::function<void(cloud::Done done)>;
struct Looked {
    bool ok = false;
    Write write{};  // without it the record stays as it is
};
platform::Flow<bool> rewrite(Kind kind, int id, std::function<platform::Flow<Looked>()> look);
// Once the new records that are on their way to the cloud have got there, or not.
void whenBuilt(platform::Task then);

}  // namespace linkage
