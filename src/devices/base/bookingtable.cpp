#include "devices/base/bookingtable.h"

namespace devices {

namespace {

linkage::BookingKind kindWith(const QStringList& otherTags)
{
    linkage::BookingKind kind{.actions = {{linkage::tags::on, "打开"}, {linkage::tags::off, "关闭"}},
                              .limit = 6,
                              .saysEveryDay = true};
    for (const auto& tag : otherTags)
        kind.actions.insert(tag, {});
    return kind;
}

}  // namespace

BookingTable::BookingTable(const QRectF& frame, ui::Controller& page, const Device& device,
                           const BookedSwitch& booked, const QStringList& otherTags)
    : BookingListView(frame, page, device->epId(), kindWith(otherTags),
                      [=](int ruleId) { return std::make_shared<KPLTimeVC>(device, booked, ruleId); })
{
}

}  // namespace devices
