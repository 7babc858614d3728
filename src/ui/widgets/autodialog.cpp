#include "ui/widgets/autodialog.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/toast.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"
#include "ui/widgets/sheet.h"

namespace ui {
namespace {

constexpr double rowHeight = 45;
constexpr double titleHeight = 45;
constexpr double buttonHeight = 50;
constexpr double messageMargin = 20;
constexpr Ms slide = 200ms;

constexpr QColor lineColor = look::line;

}  // namespace

// ZuvoAutoDialogTableViewCell

ZuvoAutoDialogTableViewCell::ZuvoAutoDialogTableViewCell()
{
    const double across = Sheet::screen().width();
    setSelectionStyle(Selection::None);
    name_ = add<Label>(QRectF(25, 0, across - 100, rowHeight), QStringLiteral("主机"));
    name_->setFont(font(15));
    mark_ = add<ImageView>(QRectF(across - 30, 13, 17, 17));
    setSelectOrNoIndex(false);
    add<View>(QRectF(0, rowHeight - 1, across, 1))->setBackgroundColor(look::sheetGround);
    const auto selectedBtn = add<Button>(QRectF(0, 0, across, rowHeight));
    selectedBtn->on(Event::UpInside, this, &ZuvoAutoDialogTableViewCell::selectedBtnClick);
}

void ZuvoAutoDialogTableViewCell::setSelectOrNoIndex(bool chosen)
{
    chosen_ = chosen;
    mark_->setImage(Image::named(chosen ? "一键添加选中" : "一键添加未选中"));
}

void ZuvoAutoDialogTableViewCell::selectedBtnClick()
{
    if (const auto action = action_)
        action(row_);
}

// The text in the middle of the card, with a sign before it when it warns.
class ZuvoAutoDialog::Notice : public View {
public:
    Notice()
    {
        setBackgroundColor(look::barGround);
        text_ = add<Label>();
        text_->setFont(font(13));
        text_->setTextColor(look::softText);
        text_->setAlignment(Qt::AlignCenter);
        text_->setNumberOfLines(0);
        text_->setLineSpacing(5);
        sign_ = add<Label>(QRectF(0, 0, 20, 20), "!");
        sign_->setFont(boldFont(14));
        sign_->setTextColor(Qt::white);
        sign_->setAlignment(Qt::AlignCenter);
        sign_->setBackgroundColor(look::orange);
        sign_->setCornerRadius(10);
        sign_->setHidden(true);
    }

    void setText(const QString& text, bool warns)
    {
        text_->setText(text);
        sign_->setHidden(!warns);
    }
    bool isEmpty() const { return text_->text().isEmpty(); }

    double heightIn(double width) const
    {
        const auto size = text_->sizeThatFits(QSizeF(width - 2 * messageMargin - signRoom(), 0));
        return std::max(70.0, std::ceil(size.height()) + 2 * messageMargin);
    }

    void layoutSubviews() override
    {
        const double room = width() - 2 * messageMargin - signRoom();
        const double across = std::min(room, std::ceil(text_->sizeThatFits(QSizeF(room, 0)).width()) + 1);
        const double left = (width() - across - signRoom()) / 2;
        text_->setFrame(left + signRoom(), 0, across, height());
        sign_->setCenter(QPointF(left + 10, height() / 2));
    }

private:
    double signRoom() const { return sign_->isHidden() ? 0 : 28; }

    std::shared_ptr<Label> text_, sign_;
};

// ZuvoAutoDialog

ZuvoAutoDialog::ZuvoAutoDialog() : View(Sheet::screen())
{
    setGrowsWithParent(true);
    setBackgroundColor(QColor(0, 0, 0, 128));
    card_ = add<View>();
    card_->setBackgroundColor(Qt::white);
    title_ = card_->add<Label>(QRectF(), QStringLiteral("选择主机"));
    title_->setBackgroundColor(look::sheetRow);
    title_->setFont(font(15));
    title_->setTextColor(look::text);
    title_->setAlignment(Qt::AlignCenter);
    notice_ = card_->add<Notice>();
    table_ = card_->add<TableView>();
    table_->setRowHeight(rowHeight);
    table_->setSeparatorColor({});
    table_->setDataSource(this);

    const auto makeButton = [this](void (ZuvoAutoDialog::*clicked)()) {
        auto button = card_->add<Button>();
        button->titleLabel().setFont(font(18));
        button->on(Event::UpInside, this, clicked);
        return button;
    };
    left_ = makeButton(&ZuvoAutoDialog::leftClick);
    right_ = makeButton(&ZuvoAutoDialog::rightClick);
    setLeftButtonTitle(QStringLiteral("取消"), Qt::black);
    setRightButtonTitle(QStringLiteral("确定"), look::answer);
    above_ = card_->add<View>();
    above_->setBackgroundColor(lineColor);
    between_ = card_->add<View>();
    between_->setBackgroundColor(lineColor);
}

void ZuvoAutoDialog::whichBgAction(Kind kind)
{
    table_->setHidden(kind != Chooser);
    setNeedsLayout();
}

void ZuvoAutoDialog::setLeftButtonTitle(const QString& title, const QColor& color)
{
    left_->setTitle(title);
    left_->setTitleColor(color);
}

void ZuvoAutoDialog::setRightButtonTitle(const QString& title, const QColor& color)
{
    right_->setTitle(title);
    right_->setTitleColor(color);
}

void ZuvoAutoDialog::setMessage(const QString& title, const QString& text, bool warns)
{
    title_->setText(title);
    notice_->setText(text, warns);
    setNeedsLayout();
}

void ZuvoAutoDialog::setWarningTitle(const QString& message)
{
    setMessage(QStringLiteral("更换滤网提醒"), message, false);
}

void ZuvoAutoDialog::setBackWarningTitle(const QString& message)
{
    setMessage(QStringLiteral("放弃设置"), message, true);
}

void ZuvoAutoDialog::noTitleAndTab()
{
    title_->setHidden(true);
    table_->setHidden(true);
    setNeedsLayout();
}

void ZuvoAutoDialog::setSignTitle(const QString& text)
{
    setMessage(title_->text(), text, false);
}

void ZuvoAutoDialog::oneButton()
{
    left_->setHidden(true);
    setRightButtonTitle(QStringLiteral("知道了"), look::answer);
    setNeedsLayout();
}

void ZuvoAutoDialog::showMyZuvo(const std::vector<Hub>& hubs, std::function<void(const QString&)> chosen)
{
    hubs_ = hubs;
    chosen_ = std::move(chosen);
    gwId_.clear();
    if (hubs.empty()) {
        table_->setHidden(true);
        setSignTitle(QStringLiteral("设备需要与智慧家庭主机关联\n目前没有可关联的主机"));
        oneButton();
    }
    table_->reloadData();
    setNeedsLayout();
}

void ZuvoAutoDialog::layoutSubviews()
{
    const double across = width();
    double y = 0;
    const auto put = [&](View& view, double height) {
        view.setFrame(0, y, across, height);
        y += view.isHidden() ? 0 : height;
    };
    put(*title_, titleHeight);
    notice_->setHidden(!table_->isHidden() || notice_->isEmpty());
    put(*notice_, notice_->heightIn(across));
    put(*table_, rowHeight * double(std::min<size_t>(hubs_.size(), 4)));
    const double half = left_->isHidden() ? 0 : across / 2;
    left_->setFrame(0, y, half, buttonHeight);
    right_->setFrame(half, y, across - half, buttonHeight);
    above_->setFrame(0, y - 1, across, 1);
    between_->setFrame(half, y, 1, buttonHeight);
    between_->setHidden(left_->isHidden());
    y += buttonHeight;
    card_->setFrame(0, slidIn_ && !closing_ ? height() - y : height(), across, y);
}

std::shared_ptr<TableViewCell> ZuvoAutoDialog::cellForRow(TableView& table, const IndexPath& path)
{
    auto cell = table.reusableCell<ZuvoAutoDialogTableViewCell>("ZuvoAutoDialogTableViewCellid");
    const auto& hub = hubs_[path.row];
    cell->setRow(path.row);
    cell->fillDevName(hub.name);
    cell->setSelectOrNoIndex(!gwId_.isEmpty() && hub.gwId == gwId_);
    cell->setSelectedAction(whileAlive([this](qint64 row) { selectedCell(row); }));
    return cell;
}

// A second tap on the chosen row clears the choice.
void ZuvoAutoDialog::selectedCell(qint64 row)
{
    const auto& gwId = hubs_[row].gwId;
    gwId_ = gwId == gwId_ ? QString() : gwId;
    table_->reloadData();
}

void ZuvoAutoDialog::leftClick()
{
    close(leftAction_);
}

void ZuvoAutoDialog::rightClick()
{
    if (left_->isHidden())
        return close({});
    if (table_->isHidden())
        return close(rightAction_);
    if (gwId_.isEmpty())
        return makeToast(QStringLiteral("请选择主机"));
    close([chosen = chosen_, gwId = gwId_] {
        if (chosen)
            chosen(gwId);
    });
}

void ZuvoAutoDialog::loadUiConfig()
{
    configured_ = true;
    slideInOnce();
}

void ZuvoAutoDialog::didMoveToWindow(Window* window)
{
    if (window)
        slideInOnce();
}

void ZuvoAutoDialog::slideInOnce()
{
    if (slidIn_ || !configured_ || !window())
        return;
    window()->endEditing();  // the keyboard of the page would cover the card
    layoutIfNeeded();
    slidIn_ = true;
    popupOpened(*this);
    withoutAnimation([this] { setAlpha(0); });
    animate(slide, [this] {
        setAlpha(1);
        card_->setFrame(card_->frame().translated(0, -card_->height()));
    });
}

void ZuvoAutoDialog::close(platform::Task then)
{
    if (std::exchange(closing_, true))
        return;
    animate(
        slide,
        [this] {
            card_->setFrame(card_->frame().translated(0, card_->height()));
            setBackgroundColor(QColor(0, 0, 0, 0));
        },
        [remove = whileAlive([this] { removeFromSuperview(); }), then = std::move(then)](bool) {
            remove();
            if (then)
                then();
        });
}

}  // namespace ui
