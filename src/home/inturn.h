#pragma once

#include "home/device.h"

// Commands to one data point arrive in the order in which they were given, however quickly: each leaves when
// the one before it has been answered, at the latest after a second. Data points don't wait for each other.
namespace home {

// Sends a command and hands over the answer. It may be called later, when the device's record holds another
// one.
using Send = std::function<void(cloud::Done)>;

// Answers once: ok when the hub or the cloud has taken the command. Before it leaves, that is told.
void sendInTurn(const EPDevice& device, int dpId, Send send, cloud::Done done, platform::Task leaves = {});

// Runs the task when all commands given so far have had their turn: for what commands several devices at
// once.
void afterCommands(platform::Task task);

}  // namespace home
