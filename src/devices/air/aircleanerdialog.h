#pragma once

#include "ui/kit/tableview.h"
#include "ui/widgets/sheet.h"

namespace devices::air {

class ZuvoAirCleanerDialogTableViewCell : public ui::TableViewCell {
public:
    explicit ZuvoAirCleanerDialogTableViewCell(Style style = Style::Default,
                                               const QString& reuseIdentifier = {});

    ui::Label& whichLb() { return *which_; }

private:
    std::shared_ptr<ui::Label> which_;
};

// The choice of the air cleaner's mode or fan speed. It tells the chosen row and leaves; a tap above the list
// chooses nothing.
class ZuvoAirCleanerDialog : public ui::Sheet, public ui::TableDataSource, public ui::TableDelegate {
public:
    using SelectedAction = std::function<void(int row)>;

    static void present(const QString& title, const QStringList& options, SelectedAction selected);

    ZuvoAirCleanerDialog();
    void titleSet(const QString& title) { titleLb_->setText(title); }
    void whichCell(const QStringList& options);
    void setSelectedAction(SelectedAction selected) { selectedAction_ = std::move(selected); }

    int numberOfRowsInSection(ui::TableView&, int) override { return int(airCleanerArray_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    double panelHeight() const override;

private:
    std::shared_ptr<ui::Label> titleLb_;
    std::shared_ptr<ui::TableView> krTabView_;
    QStringList airCleanerArray_;
    SelectedAction selectedAction_;
};

}  // namespace devices::air
