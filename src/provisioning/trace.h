#pragma once

#include "model/debugmessage.h"

namespace provisioning {

using Tag = model::DebugMessage::Tag;

// A line of the debug log. Never pass a secret.
inline void trace(const QString& text, Tag tag, std::source_location where = std::source_location::current())
{
    model::DebugMessage::sharedInstance().writeDebugMessage(text, tag, where);
}

}  // namespace provisioning
