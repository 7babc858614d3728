#pragma once

#include "devices/base/bookinglistview.h"
#include "devices/base/kpltimevc.h"

namespace devices {

// The bookings that switch a device on or off, at most six.
class BookingTable : public BookingListView {
public:
    // Bookings with one of the other tags are listed and counted, too.
    BookingTable(const QRectF& frame, ui::Controller& page, const Device& device, const BookedSwitch& booked,
                 const QStringList& otherTags = {});
};

}  // namespace devices
