#include "ui/widgets/cells.h"

#include "ui/kit/forms.h"

namespace ui {
namespace {

std::shared_ptr<Button> addSwitch(View& content)
{
    auto button = content.add<Button>();
    button->setBackgroundImage(Image::named(QStringLiteral("K【空气净化器】$按钮关")));
    button->setBackgroundImage(Image::named(QStringLiteral("K【空气净化器】$按钮开")), State::Selected);
    button->setDarkens(false);
    button->setTouchMargins(QMarginsF(10, 10, 10, 10));
    return button;
}

}  // namespace

// LinedCell

LinedCell::LinedCell(const QString& reuseIdentifier) : TableViewCell(Style::Default, reuseIdentifier)
{
    auto ground = std::make_shared<View>();
    ground->setBackgroundColor(look::listLine);
    setBackgroundView(ground);
    contentView().setBackgroundColor(look::rowGround);
}

void LinedCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    contentView().setFrame(QRectF(0, 0, width(), height()).adjusted(0, lineAbove(), 0, -lineBelow()));
}

void JJTableViewCell::setRow(int row)
{
    row_ = row;
    setNeedsLayout();
}

void JJTableViewCell::setIndexPath(const IndexPath& path)
{
    indexPath_ = path;
    setNeedsLayout();
}

// TitleSwitchCell

TitleSwitchCell::TitleSwitchCell(const QString& reuseIdentifier)
    : TableViewCell(Style::Default, reuseIdentifier)
{
    title_ = contentView().addLabel({.shrinks = true});
    switch_ = addSwitch(contentView());
    switch_->on(Event::UpInside, this, [this] {
        setSwOn(!swOn());
        if (block_)
            block_(swOn());
    });
}

void TitleSwitchCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    title_->setFrame(15, 0, width() - 90, height());
    switch_->setFrame(width() - 63, (height() - 24) / 2, 48, 24);
}

// AirCleanerTimeTableViewCell

AirCleanerTimeTableViewCell::AirCleanerTimeTableViewCell(const QString& reuseIdentifier)
    : TableViewCell(Style::Default, reuseIdentifier)
{
    auto& content = contentView();
    time_ = content.addLabel({.size = 16, .color = Qt::black, .shrinks = true});
    noon_ = content.addLabel({.size = 12, .color = look::softText, .shrinks = true});
    days_ = content.addLabel({.size = 12, .shrinks = true});
    state_ = content.addLabel({.size = 12, .color = look::softText, .shrinks = true});
    switch_ = addSwitch(content);
    switch_->on(Event::UpInside, this, [this] {
        if (change_)
            change_(row_);
    });
    divider_ = content.add<View>();
    divider_->setBackgroundColor(look::listLine);
    line_ = content.add<View>();
    line_->setBackgroundColor(look::listLine);
}

void AirCleanerTimeTableViewCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    const double wide = width();
    time_->setFrame(15, 0, 50, high);
    noon_->setFrame(65, 0, 24, high);
    divider_->setFrame(99, 12, 1, 36);
    days_->setFrame(112, 15, wide - 184, 12);
    state_->setFrame(112, 33, wide - 184, 15);
    switch_->setFrame(wide - 60, 19, 45, 22);
    line_->setFrame(15, high - 1, wide - 30, 1);
}

}  // namespace ui
