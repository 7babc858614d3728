#include "adding/gateway/pages.h"

namespace adding {

void registerGatewayPages() {}

}  // namespace adding
