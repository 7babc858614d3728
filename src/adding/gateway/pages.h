#pragma once

namespace adding {

// Enters the pages that add hubs and their end points.
void registerGatewayPages();

}  // namespace adding
