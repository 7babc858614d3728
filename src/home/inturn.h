#pragma once

#include "home/device.h"

// Commands to one data point arrive in the order in which they were given, however quickly: each leaves when
// the one before it has been answered, at the latest after 1.5 seconds, or 3 when its hub isn't heard at
// home. Only the same infrared `code` again, such as the next step of a television's volume, doesn't wait for
// the one before it. Data points don't wait for each other.
namespace home {

// Sends a command and hands over its answer. It needs its own copy of the command: when its turn comes, the
// device's record may hold the next one.
using Send = std::function<void(cloud::Done)>;

// Answers once: ok when the hub or the cloud has taken the command. `leaves` is called just before the
// command is sent.
void sendInTurn(const EPDevice& device, int dpId, Send send, cloud::Done done, platform::Task leaves = {},
                const QByteArray& code = {});

// For a task that commands several devices at once, such as a scene: runs it when all commands given so far
// have had their turn.
void afterCommands(platform::Task task);

}  // namespace home
