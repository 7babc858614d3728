#pragma once

#include "model/debugmessage.h"
#include "platform/mainloop.h"

namespace provisioning {

using Tag = model::DebugMessage::Tag;

// A line of the debug log. Never pass a secret.
inline void trace(const QString& text, Tag tag, std::source_location where = std::source_location::current())
{
    model::DebugMessage::sharedInstance().writeDebugMessage(text, tag, where);
}

// The same from a sender's thread: the local time, which the line begins with, is read on the main loop only.
inline void traceLater(const QString& text, Tag tag,
                       std::source_location where = std::source_location::current())
{
    platform::post([=] { trace(text, tag, where); });
}

}  // namespace provisioning
