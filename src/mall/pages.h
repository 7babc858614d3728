#pragma once

namespace mall {

// Enters the pages of goods, orders and payment.
void registerPages();

}  // namespace mall
