#pragma once

#include "ui/kit/forms.h"
#include "ui/kit/tableview.h"

namespace ui {

// A row of a menu or of settings. Name only what matters, in this order.
struct MenuRow {
    enum class Kind {
        Link,    // with an action it shows the disclosure mark
        Plain,   // never does
        Button,  // its title is blue and stands in the middle
        Danger   // the same in red
    };

    QString title{};
    Picture picture{};
    QString detail{};    // at the right
    QString subtitle{};  // or below the title
    int badge = 0;       // a red number from 1 on
    bool checked = false;
    Kind kind = Kind::Link;
    platform::Task action{};
    // A row with "toggled" has a switch. That shows "on" and nothing else: the page decides when it changes.
    bool on = false;
    std::function<void(bool wanted)> toggled{};
    std::shared_ptr<View> accessory{};      // a view of the page's own at the right
    std::shared_ptr<TableViewCell> cell{};  // or a whole row of its own
    double height = 0;                      // 0 for the table's
    bool enabled = true;
    bool shown = true;
};

struct MenuSection {
    MenuSection(std::initializer_list<MenuRow> rows) : rows(rows) {}
    MenuSection(QString header, std::vector<MenuRow> rows, QString footer = {})
        : header(std::move(header)), footer(std::move(footer)), rows(std::move(rows))
    {
    }

    QString header, footer;
    std::vector<MenuRow> rows;
};
using Menu = std::vector<MenuSection>;

// A fixed menu or a page of settings: it asks its owner for the rows, and again after each action and at each
// refresh(). Sections without a row to show are left out. Nothing is asked or called once the owner is gone.
class MenuTable : public TableView, public TableDataSource, public TableDelegate {
public:
    MenuTable(const QRectF& frame, const platform::Owner* owner, std::function<Menu()> menu);
    // One that fills a page below its top bar: table_ = MenuTable::below(*view(), this, &MYSettingVC::menu).
    template <class Page, class Source>
    static std::shared_ptr<MenuTable> below(View& page, Page* owner, Source source)
    {
        return fill(page, owner, [owner, source] { return std::invoke(source, owner); });
    }

    // After something that the rows show has changed.
    void refresh();

    using TableView::cellForRow;
    using TableView::numberOfSections;
    int numberOfSections(TableView&) override { return int(menu_.size()); }
    int numberOfRowsInSection(TableView&, int section) override;
    std::shared_ptr<TableViewCell> cellForRow(TableView&, const IndexPath& path) override;
    QString titleForHeader(TableView&, int section) override { return menu_[size_t(section)].header; }
    QString titleForFooter(TableView&, int section) override { return menu_[size_t(section)].footer; }
    double heightForRow(TableView&, const IndexPath& path) override;
    double heightForHeader(TableView&, int section) override;
    double heightForFooter(TableView&, int section) override;
    void didSelectRow(TableView&, const IndexPath& path) override;

private:
    class Cell;
    static std::shared_ptr<MenuTable> fill(View& page, const platform::Owner* owner,
                                           std::function<Menu()> menu);
    const MenuRow& row(const IndexPath& path) const;
    void toggle(const Cell& cell, bool wanted);
    void run(const platform::Task& action);

    std::weak_ptr<const void> owner_;
    std::function<Menu()> source_;
    Menu menu_;
};

}  // namespace ui
