#pragma once

#include "adding/steps/binding.h"
#include "home/zuvomanager.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/sheet.h"

namespace adding {

// The alias that a hub announces, or else its id.
QString nameOf(const Broadcast& hub);

class ZuvoGateWayCell : public ui::TableViewCell {
public:
    ZuvoGateWayCell();
    // The ground is a picture's name without its ending.
    void fill(const QString& icon, const QString& title, const QString& ground);

private:
    std::shared_ptr<ui::ImageView> icon_;
    std::shared_ptr<ui::Label> titleLabel_;
};

// A sheet whose first section offers hubs of the home network; a tap on one takes it into the account.
class HubSheet : public ui::Sheet, public ui::TableDataSource, public ui::TableDelegate {
public:
    const home::Broadcasts& bcArray() const { return bcArray_; }
    ui::Label& titleLabel() { return *title_; }
    ui::TableView& tableView() { return *table_; }

    int numberOfRowsInSection(ui::TableView&, int) override { return int(bcArray_.size()); }
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    enum class Result { Bound, Failed, Cancelled };  // the last: the user gave no password

    HubSheet(const QRectF& frame, const QColor& panelColor, ui::TableView::Style style);

    // The one of its kind that is open there; there is never a second.
    template <class Kind>
    static std::shared_ptr<Kind> openIn(ui::View& host)
    {
        for (const auto& view : host.subviews()) {
            if (auto sheet = std::dynamic_pointer_cast<Kind>(view); sheet && sheet->isOpen_)
                return sheet;
        }
        return nullptr;
    }
    void open(ui::View& host, platform::Task finishBlock);  // which is called when it closes
    void closeButtonClick() override;
    virtual void setBcArray(const home::Broadcasts& hubs);

    virtual void reached(const Gateway&) {}  // the hub is open, and is about to be bound
    virtual void ended(Result, const std::shared_ptr<Broadcast>&) {}

private:
    void foundOwn(const std::shared_ptr<Broadcast>& hub);  // known to the account only by its access id
    void bind(const std::shared_ptr<Broadcast>& hub, const Gateway& gateway);

    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::TableView> table_;
    home::Broadcasts bcArray_;
    platform::Task finishBlock_;
    Binding binding_;
    bool isOpen_ = false;
};

// Told by the popup below with the home::Broadcasts that were added, failed or were turned down; "addstatus"
// in its information is true for one that was added.
inline constexpr auto addGateway = "addGateway";

// Offers the hubs that are on the home network but not in the account, for as long as there are any.
class ZuvoGateWayView : public HubSheet {
public:
    // Offers the hubs that were just heard. On the home page, hubs that the user has turned down since the
    // login are offered only together with a new one: else the popup would come again and again.
    static void offer(ui::View& host, home::Broadcasts heard);
    // Opens it, or gives the open one a new list.
    static void showInView(ui::View& host, const home::Broadcasts& data, platform::Task finishBlock = {});
    static void showViewWithData(const home::Broadcasts& data, platform::Task finishBlock = {});
    static void hideInView(ui::View& host);
    static void hideView();
    static std::shared_ptr<ZuvoGateWayView> existInView(ui::View& host)
    {
        return openIn<ZuvoGateWayView>(host);
    }

    explicit ZuvoGateWayView(const QRectF& frame);

    void closeView() override { HubSheet::closeButtonClick(); }  // turns nothing down
    void layoutSubviews() override;
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    double panelHeight() const override;
    void setBcArray(const home::Broadcasts& hubs) override;
    void reached(const Gateway& gateway) override { sendTimeZone(gateway.gwId); }
    void ended(Result result, const std::shared_ptr<Broadcast>& hub) override;
    void closeButtonClick() override;
    void ignoreButtonClick();
    void postNotify(bool added, const home::Broadcasts& hubs);

    std::shared_ptr<ui::View> foot_;
};

}  // namespace adding
