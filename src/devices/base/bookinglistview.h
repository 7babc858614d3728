#pragma once

#include "devices/base/bookingeditor.h"
#include "screens/rulereading.h"

namespace devices {

// The bookings of a device. A row is switched, swiped away, or tapped to be edited. In the place of rows it
// shows a picture when there are none.
class BookingListView : public ui::View, public ui::TableDataSource, public ui::TableDelegate {
public:
    using MakeEditor = std::function<std::shared_ptr<BookingEditor>(int ruleId)>;  // 0: for a new one

    // To be added to the view of `page`.
    BookingListView(const QRectF& frame, ui::Controller& page, const QString& epId, linkage::BookingKind kind,
                    MakeEditor makeEditor,
                    screens::RuleReading::AtReturn atReturn = ui::Rereading::ReadsWhenDue);

    ui::TableView& tableView() { return *table_; }
    // The page gives it its picture and place. It is hidden until a load has ended.
    ui::ImageView& emptyPicture() { return *empty_; }

    void ruleList(linkage::RuleList::Ended done = {}) { reading_.load(std::move(done)); }
    void addBooking();  // opens the editor, or says why not
    // Called when the editor may have changed something. Loads the list again, unless the page sets another
    // task.
    platform::Task edited{};

    void layoutSubviews() override;
    int numberOfRowsInSection(ui::TableView&, int) override { return int(bookings_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;
    bool canEditRow(ui::TableView&, const ui::IndexPath&) override { return !list_.isBusy(); }
    void commitDelete(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    const linkage::Booking& bookingAt(int row) const { return bookings_[row]; }
    void boundsChanged(const QRectF& old) override;

private:
    void showRows();
    void openEditor(int ruleId);

    ui::Controller& page_;
    MakeEditor makeEditor_;
    linkage::BookingList list_;
    screens::RuleReading reading_;
    QList<linkage::Booking> bookings_;
    std::shared_ptr<ui::TableView> table_;
    std::shared_ptr<ui::ImageView> empty_;
};

}  // namespace devices
