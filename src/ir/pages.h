#pragma once

namespace ir {

// Enters the pages of the infrared transmitter and its remotes.
void registerPages();

}  // namespace ir
