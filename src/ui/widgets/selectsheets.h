#pragma once

#include "ui/kit/tableview.h"
#include "ui/widgets/sheet.h"

namespace ui {

// The base of sheets in which the user picks among texts: a title and a list.
class ZuvoSelectBaseView : public Sheet, public TableDataSource, public TableDelegate {
public:
    using CloseBlock = std::function<void(const QStringList& chosen)>;

    Label& titleLabel() { return *title_; }
    TableView& tableView() { return *table_; }
    const QStringList& dataArray() const { return options_; }

    void showInView(View& host, bool animated = true) { show(host, animated); }
    void layoutSubviews() override;

    int numberOfRowsInSection(TableView&, int) override { return int(options_.size()); }

protected:
    ZuvoSelectBaseView(const QRectF& frame, const QStringList& options, CloseBlock closeBlock);

    // Closes the sheet and tells what was chosen.
    void report(const QStringList& chosen);
    // Heights: what the panel needs beside its rows, the part of this that stands below the list, the panel
    // without any option, and the highest panel.
    struct Size {
        double beside, below, empty, highest;
    };
    virtual Size size() const = 0;
    double panelHeight() const override;

private:
    double wholeHeight() const;

    std::shared_ptr<Label> title_;
    std::shared_ptr<TableView> table_;
    QStringList options_;
    CloseBlock closeBlock_;
};

// One tap chooses and closes. The present choice is orange.
class ZuvoSingleSelectView : public ZuvoSelectBaseView {
public:
    ZuvoSingleSelectView(const QRectF& frame, const QStringList& options, CloseBlock closeBlock)
        : ZuvoSelectBaseView(frame, options, std::move(closeBlock))
    {
    }

    const QString& selectedData() const { return selected_; }
    void setSelectedData(const QString& text);

    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override;
    void didSelectRow(TableView& table, const IndexPath& path) override;

protected:
    Size size() const override { return {40, 0, 100, 240}; }

private:
    void chooseButtonClick() { report({selected_}); }

    QString selected_;
};

// A row of the list below.
class ZuvoMultiSelectCell : public TableViewCell {
public:
    ZuvoMultiSelectCell();

    Label& titleLabel() { return *title_; }
    Button& statusButton() { return *status_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<Label> title_;
    std::shared_ptr<Button> status_;
};

// Taps tick and untick; "sure" tells what is ticked, in the order in which it came to be.
class ZuvoMultiSelectView : public ZuvoSelectBaseView {
public:
    ZuvoMultiSelectView(const QRectF& frame, const QStringList& options, CloseBlock closeBlock);

    const QStringList& selectedData() const { return selected_; }
    void setSelectedData(const QStringList& texts);
    Button& cancelButton() { return buttons_->cancelButton(); }
    Button& sureButton() { return buttons_->sureButton(); }

    void layoutSubviews() override;
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override;
    void didSelectRow(TableView& table, const IndexPath& path) override;

protected:
    Size size() const override { return {90, 45, 200, 400}; }

private:
    void sureButtonClick() { report(selected_); }

    std::shared_ptr<ChoiceBar> buttons_;
    QStringList selected_;
};

}  // namespace ui
