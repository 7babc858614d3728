#pragma once

#include "ui/kit/button.h"
#include "ui/kit/tableview.h"

namespace ui {

// A row of the hub chooser. A tap anywhere on it goes to the chooser, which decides what is chosen.
class ZuvoAutoDialogTableViewCell : public TableViewCell {
public:
    ZuvoAutoDialogTableViewCell();

    Label& veName() { return *name_; }
    ImageView& selectedImg() { return *mark_; }
    void fillDevName(const QString& alias) { name_->setText(alias); }
    bool selectOrNoIndex() const { return chosen_; }
    void setSelectOrNoIndex(bool chosen);
    qint64 row() const { return row_; }
    void setRow(qint64 row) { row_ = row; }
    void setSelectedAction(std::function<void(qint64 row)> action) { action_ = std::move(action); }

private:
    void selectedBtnClick();

    std::shared_ptr<Label> name_;
    std::shared_ptr<ImageView> mark_;
    std::function<void(qint64)> action_;
    qint64 row_ = 0;
    bool chosen_ = false;
};

// A card at the lower edge with two buttons: a message to confirm, or the choice of a hub. It is added to the
// key window and told loadUiConfig(), in either order; with the later of the two it slides in. Only its
// buttons close it, and what they call runs when it is gone.
class ZuvoAutoDialog : public View, public TableDataSource {
public:
    enum Kind { Chooser = 0, Message = 1 };
    struct Hub {
        QString gwId, name;
    };

    ZuvoAutoDialog();

    void whichBgAction(Kind kind);
    void setLeftButtonTitle(const QString& title, const QColor& color);
    void setRightButtonTitle(const QString& title, const QColor& color);
    void setReturnLeftBtnAction(platform::Task action) { leftAction_ = std::move(action); }
    void setReturnRightBtnAction(platform::Task action) { rightAction_ = std::move(action); }
    void setWarningTitle(const QString& message);      // about a filter to be changed
    void setBackWarningTitle(const QString& message);  // about settings to be given up
    // Neither title nor list: only the text of setSignTitle().
    void noTitleAndTab();
    void setSignTitle(const QString& text);
    // One button, which only closes.
    void oneButton();
    // The hubs to choose from, and who gets the chosen one.
    void showMyZuvo(const std::vector<Hub>& hubs, std::function<void(const QString& gwId)> chosen);
    void loadUiConfig();

    void layoutSubviews() override;
    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch&) override {}
    void touchesCancelled(Touch&) override {}

    int numberOfRowsInSection(TableView&, int) override { return int(hubs_.size()); }
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override;

protected:
    void didMoveToWindow(Window* window) override;

private:
    class Notice;

    void setMessage(const QString& title, const QString& text, bool warns);
    void selectedCell(qint64 row);
    void leftClick();
    void rightClick();
    void slideInOnce();
    void close(platform::Task then);

    std::shared_ptr<View> card_, above_, between_;  // the card, the lines above and between the buttons
    std::shared_ptr<Label> title_;
    std::shared_ptr<Notice> notice_;
    std::shared_ptr<TableView> table_;
    std::shared_ptr<Button> left_, right_;
    platform::Task leftAction_, rightAction_;
    std::function<void(const QString&)> chosen_;
    std::vector<Hub> hubs_;
    QString gwId_;  // of the chosen one
    bool configured_ = false;
    bool slidIn_ = false;
    bool closing_ = false;
};

}  // namespace ui
