#include "devices/base/bookinglistview.h"

#include "platform/log.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/cells.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace devices {

using namespace std::chrono_literals;
using linkage::Booking;
using BookingCell = ui::AirCleanerTimeTableViewCell;

BookingListView::BookingListView(const QRectF& frame, ui::Controller& page, const QString& epId,
                                 linkage::BookingKind kind, MakeEditor makeEditor,
                                 screens::RuleReading::AtReturn atReturn)
    : View(frame),
      page_(page),
      makeEditor_(std::move(makeEditor)),
      list_(epId, std::move(kind)),
      reading_(page, list_, atReturn)
{
    table_ = add<ui::TableView>();
    table_->setHidden(true);
    table_->setBackgroundColor(Qt::transparent);
    table_->setSeparatorColor({});
    table_->setRowHeight(BookingCell::high);
    table_->setDataSource(this);
    table_->setDelegate(this);
    empty_ = addPicture({.hidden = true});
    list_.changed = [this] { showRows(); };
    edited = [this] { ruleList(); };
    // The only run of one may pass while it is shown.
    platform::every(this, 5s, [this] {
        const auto hasRun = [](const Booking& shown) {
            return shown.enabled && shown.time && shown.time->runsOnce() && shown.time->hasPassed();
        };
        if (std::ranges::any_of(bookings_, hasRun) && !table_->hasOpenRow())
            showRows();
    });
}

void BookingListView::layoutSubviews()
{
    table_->setFrame(bounds());
}

// The picture stays in the middle, or a low window would cut it or show it over what lies below.
void BookingListView::boundsChanged(const QRectF& old)
{
    empty_->setCenter(empty_->center() + QPointF(0, height() - old.height()) / 2);
}

void BookingListView::showRows()
{
    const auto before = std::exchange(bookings_, {});
    for (int row = 0; row < list_.size(); ++row)
        bookings_ += list_.at(row);
    const auto deleted = std::ranges::find_if(before, [this](const Booking& booking) {
        return booking.isBusy && !list_.ruleWithId(booking.ruleId);
    });
    if (deleted != before.end() && bookings_.size() == before.size() - 1)
        table_->deleteRow({0, int(deleted - before.begin())});
    else
        table_->reloadData();
    table_->setHidden(bookings_.isEmpty() && !list_.isOld());
    empty_->setHidden(!list_.isEmpty());
    ui::ReadingNotice::update(*table_, !list_.isOld(), [this] { ruleList(); }, "预约加载失败，点击重试");
}

std::shared_ptr<ui::TableViewCell> BookingListView::cellForRow(ui::TableView& table,
                                                               const ui::IndexPath& path)
{
    const auto& booking = bookings_[path.row];
    const auto cell = table.reusableCell<BookingCell>("AirCleanerTimeTableViewCellid");
    cell->setSelectionStyle(BookingCell::Selection::None);
    cell->setRow(path.row);
    cell->timeHourLb().setText(booking.clock);
    cell->timemanLb().setText(booking.halfOfDay);
    cell->whichDayPickLb().setText(booking.days);
    cell->whichDayPickLb().setShrinksToFit();
    cell->whichState().setText(booking.action);
    auto& power = cell->switchBtn();
    power.setTag(booking.ruleId);
    power.setSelected(booking.enabled);
    power.setEnabled(!booking.isBusy);
    cell->setSwitchBtnChange(whileAlive([this, &power](int) {
        if (!power.isTurnedAlready())
            list_.toggle(power.tag());
    }));
    return cell;
}

void BookingListView::didSelectRow(ui::TableView& table, const ui::IndexPath& path)
{
    table.deselectRow(path);
    LOG("====:" + QString::number(bookings_[path.row].ruleId));
    if (!bookings_[path.row].isBusy)
        openEditor(bookings_[path.row].ruleId);
}

void BookingListView::commitDelete(ui::TableView&, const ui::IndexPath& path)
{
    if (path.row >= bookings_.size() || bookings_[path.row].isBusy)
        return ui::makeToast(*this, QStringLiteral("删除失败"));
    const ui::Waiting waiting(*page_.view());
    list_.remove(bookings_[path.row].ruleId, waiting.until(page_.guard([](bool) {})));
}

void BookingListView::addBooking()
{
    if (list_.mayAdd())
        openEditor(0);
}

void BookingListView::openEditor(int ruleId)
{
    const auto editor = makeEditor_(ruleId);
    editor->refresh(page_.whileAlive([this](int) { edited(); }));
    page_.pushPage(editor);
    reading_.readSoon();  // at the return: the editor may have found the booking gone
}

}  // namespace devices
