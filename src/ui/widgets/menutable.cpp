#include "ui/widgets/menutable.h"

#include "ui/kit/switch.h"
#include "ui/widgets/topbar.h"

namespace ui {
namespace {

constexpr double gap = 12;  // between sections

// Whether the same views in the same places can show both.
bool haveOneShape(const Menu& a, const Menu& b)
{
    const auto sameRow = [](const MenuRow& x, const MenuRow& y) {
        return x.title == y.title && x.height == y.height && x.cell == y.cell &&
               x.subtitle.isEmpty() == y.subtitle.isEmpty();
    };
    return std::ranges::equal(a, b, [&](const MenuSection& x, const MenuSection& y) {
        return x.header == y.header && x.footer == y.footer && std::ranges::equal(x.rows, y.rows, sameRow);
    });
}

std::shared_ptr<View> makeBadge(int number)
{
    auto badge = std::make_shared<Label>();
    const QString text = QString::number(number);
    dress(*badge, {.frame = {0, 0, 13 + 7.0 * double(text.size()), 20},
                   .text = text,
                   .size = 12,
                   .color = look::white,
                   .align = Qt::AlignCenter,
                   .fill = look::red,
                   .radius = 10});
    return badge;
}

}  // namespace

class MenuTable::Cell : public TableViewCell {
public:
    Cell(MenuTable* table, Style style) : TableViewCell(style), switch_(std::make_shared<Switch>())
    {
        switch_->on(Event::ValueChanged, table,
                    whileAlive([this, table] { table->toggle(*this, switch_->isOn()); }));
        textLabel().setShrinksToFit(0.7);
        detailTextLabel().setShrinksToFit(0.7);
    }

    void show(const MenuRow& row, bool animated)
    {
        using Kind = MenuRow::Kind;
        const bool button = row.kind == Kind::Button || row.kind == Kind::Danger;
        textLabel().setText(row.title);
        textLabel().setAlignment(button ? Qt::AlignCenter : Qt::AlignLeft);
        textLabel().setTextColor(row.kind == Kind::Danger ? look::red : button ? look::blue : look::text);
        detailTextLabel().setText(row.subtitle.isEmpty() ? row.detail : row.subtitle);
        detailTextLabel().setTextColor(row.enabled ? look::softText : look::text);  // the whole row is dimmed
        imageView().setImage(row.picture.image);
        contentView().setAlpha(row.enabled ? 1 : look::disabledOpacity);
        setSelectionStyle(row.action && row.enabled ? Selection::Default : Selection::None);
        setAccessoryType(row.checked                            ? Accessory::Checkmark
                         : row.action && row.kind == Kind::Link ? Accessory::Disclosure
                                                                : Accessory::None);
        if (switch_->isOn() != row.on)
            switch_->setOn(row.on, animated);
        switch_->setEnabled(row.enabled);
        setAccessoryView(row.toggled ? switch_ : row.badge > 0 ? makeBadge(row.badge) : row.accessory);
        setNeedsLayout();
    }

private:
    std::shared_ptr<Switch> switch_;
};

MenuTable::MenuTable(const QRectF& frame, const platform::Owner* owner, std::function<Menu()> menu)
    : TableView(frame, Style::Grouped), owner_(owner->life()), source_(std::move(menu))
{
    setBackgroundColor(look::ground);
    setSeparatorColor(look::line);
    setRowHeight(52);
    setDataSource(this);
    setDelegate(this);
    refresh();
}

std::shared_ptr<MenuTable> MenuTable::fill(View& page, const platform::Owner* owner,
                                           std::function<Menu()> menu)
{
    const QRectF frame(0, TopBar::high, page.width(), page.height() - TopBar::high);
    auto table = std::make_shared<MenuTable>(frame, owner, std::move(menu));
    table->setGrowsWithParent(true);
    page.insertSubview(table, 0);
    return table;
}

void MenuTable::refresh()
{
    if (owner_.expired())
        return;
    Menu menu = source_();
    for (auto& section : menu)
        std::erase_if(section.rows, [](const MenuRow& row) { return !row.shown; });
    std::erase_if(menu, [](const MenuSection& section) { return section.rows.empty(); });
    std::swap(menu_, menu);
    if (!haveOneShape(menu_, menu))
        return reloadData();
    // The rows stay, so that a finger that is on one keeps it.
    for (const auto& shown : visibleCells()) {
        const auto path = indexPathForCell(*shown);
        if (auto* cell = dynamic_cast<Cell*>(shown.get()); cell && path)
            cell->show(row(*path), true);
    }
}

const MenuRow& MenuTable::row(const IndexPath& path) const
{
    return menu_[size_t(path.section)].rows[size_t(path.row)];
}

int MenuTable::numberOfRowsInSection(TableView&, int section)
{
    return int(menu_[size_t(section)].rows.size());
}

std::shared_ptr<TableViewCell> MenuTable::cellForRow(TableView&, const IndexPath& path)
{
    const auto& entry = row(path);
    if (entry.cell)
        return entry.cell;
    auto cell =
        std::make_shared<Cell>(this, entry.subtitle.isEmpty() ? Cell::Style::Value : Cell::Style::Subtitle);
    cell->show(entry, false);
    return cell;
}

double MenuTable::heightForRow(TableView&, const IndexPath& path)
{
    return row(path).height > 0 ? row(path).height : rowHeight();
}

double MenuTable::heightForHeader(TableView& table, int section)
{
    return titleForHeader(table, section).isEmpty() ? gap : TableDelegate::heightForHeader(table, section);
}

double MenuTable::heightForFooter(TableView& table, int section)
{
    return titleForFooter(table, section).isEmpty() ? 0 : TableDelegate::heightForFooter(table, section);
}

void MenuTable::didSelectRow(TableView&, const IndexPath& path)
{
    deselectRow(path);
    if (row(path).enabled && row(path).action)
        run(platform::Task(row(path).action));  // a copy: it may refresh the rows
}

void MenuTable::toggle(const Cell& cell, bool wanted)
{
    const auto path = indexPathForCell(cell);
    if (path && row(*path).on != wanted)  // else the answer to a first tap has just done it
        run([toggled = row(*path).toggled, wanted] { toggled(wanted); });
}

void MenuTable::run(const platform::Task& action)
{
    if (owner_.expired())
        return;
    const auto self = shared_from_this();  // the action may close the page
    action();
    platform::post(this, [this] { refresh(); });  // the row that was touched may go then
}

}  // namespace ui
