#include "ui/widgets/combox.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

const QColor edge(219, 217, 216);

class LevelCell : public TableViewCell {
public:
    LevelCell()
    {
        const auto back = Image::named(QStringLiteral("S【设备管理】$归属Ostrel下拉筐列表背景.png"));
        const auto pressed = Image::named(QStringLiteral("S【设备管理】$归属Ostrel下拉筐列表背景_h.png"));
        setBackgroundView(std::make_shared<ImageView>(QRectF(), back));
        setSelectedBackgroundView(std::make_shared<ImageView>(QRectF(), pressed));
        level_ = contentView().add<Label>();
        level_->setFont(font(11));
        level_->setTextColor(look::text);
        level_->setShrinksToFit();
    }

    Label& level() { return *level_; }
    void setInset(double inset) { inset_ = inset; }

    void layoutSubviews() override
    {
        TableViewCell::layoutSubviews();
        level_->setFrame(inset_, 0, width() - inset_ - 4, height());
    }

private:
    std::shared_ptr<Label> level_;
    double inset_ = 5;
};

// Wide boxes have room for a picture at the left, narrow ones need theirs for the text.
double titleInset(double width)
{
    return width > 160 ? 45 : 8;
}

}  // namespace

KRCombox::KRCombox(const QRectF& frame, double listHeight)
    : View(frame), boxHeight_(frame.height()), tableHeight_(listHeight)
{
    setClipsToBounds(true);
    box_ = add<Button>();
    box_->setBorder(0.5, edge);
    box_->on(Event::UpInside, this, &KRCombox::tapAction);
    title_ = box_->add<Label>();
    title_->setFont(font(12));
    title_->setTextColor(look::text);
    title_->setShrinksToFit();
    arrow_ = box_->add<ImageView>(QRectF(), Image::named(QStringLiteral("down_dark0.png")));
    table_ = std::make_shared<TableView>(QRectF(0, boxHeight_, width(), 0));
    table_->setSeparatorColor(edge);
    table_->setSeparatorInset(0);
    table_->setBorder(0.5, edge);
    table_->setDataSource(this);
    table_->setDelegate(this);
}

void KRCombox::layoutSubviews()
{
    box_->setFrame(0, 0, width(), boxHeight_);
    const double left = titleInset(width());
    title_->setFrame(left, 0, width() - left - 17, boxHeight_);
    arrow_->setBounds(QRectF(0, 0, 10, 10));
    arrow_->setCenter(QPointF(width() - 12, boxHeight_ / 2));
}

void KRCombox::setLevels(const QStringList& levels)
{
    levels_ = levels;
    if (const double rows = boxHeight_ * double(levels.size()); rows < tableHeight_) {
        tableHeight_ = rows;
        title_->setText({});
        open_ = false;
        withoutAnimation([this] { show(false); });
        table_->removeFromSuperview();
    }
    table_->reloadData();
}

void KRCombox::setLevelIndex(int index)
{
    if (index < 0 || index >= levels_.size())
        return;
    index_ = index;
    title_->setText(levels_[index]);
}

// The list ends above the lower edge of the screen; a box at that edge still shows one row.
double KRCombox::openHeight() const
{
    const auto* window = this->window();
    if (!window)
        return tableHeight_;
    const double room = window->height() - toWindow().map(QPointF(0, boxHeight_)).y();
    return std::min(tableHeight_, std::max(room, boxHeight_));
}

void KRCombox::show(bool open)
{
    const double list = open ? openHeight() : 0;
    const QRectF now = frame();
    setFrame(now.x(), now.y(), now.width(), boxHeight_ + list);
    table_->setFrame(0, boxHeight_, now.width(), list);
    arrow_->setTransform(open ? QTransform().rotate(180) : QTransform());
}

void KRCombox::setOpen(bool open)
{
    open_ = open;
    if (auto* parent = superview())
        parent->bringToFront(*this);
    if (open) {
        addSubview(table_);
        if (!levels_.isEmpty())
            table_->scrollToRow({0, 0}, TableView::Position::Top, false);
    }
    const auto done = whileAlive([this](bool) {
        if (!open_)
            table_->removeFromSuperview();
    });
    animate(300ms, [&] { show(open); }, done);
}

void KRCombox::tapAction()
{
    setOpen(!open_);
    if (delegate_)
        delegate_->tapAction(open_);
}

std::shared_ptr<TableViewCell> KRCombox::cellForRow(TableView& table, const IndexPath& path)
{
    auto cell = table.reusableCell<LevelCell>(QStringLiteral("level"));
    cell->setInset(width() > 160 ? titleInset(width()) : 5);
    cell->level().setText(levels_[path.row]);
    return cell;
}

void KRCombox::didSelectRow(TableView&, const IndexPath& path)
{
    const auto self = shared_from_this();  // whoever hears of it may take the box away
    setLevelIndex(path.row);
    open_ = true;
    tapAction();
    if (delegate_)
        delegate_->selectAtIndex(path.row, *this);
    platform::after(this, 200ms, [this] { deSelectedRow(); });
}

void KRCombox::deSelectedRow()
{
    if (const auto path = table_->indexPathForSelectedRow())
        table_->deselectRow(*path);
}

}  // namespace ui
