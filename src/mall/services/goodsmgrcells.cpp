#include "mall/services/goodsmgrcells.h"

#include "mall/mallpage.h"
#include "model/devicetypes.h"
#include "ui/kit/toast.h"

#include <QTextBoundaryFinder>

namespace mall {

using namespace ui;

MyGoodsMgrView::MyGoodsMgrView(const QRectF& frame)
    : View(frame), tableView(addTable(*this, 0, 44, TableView::Style::Grouped)), keyboard_(tableView)
{
    tableView->setRowHeight(48);
    tableView->setBounces(false);
    tableView->setShowsVerticalScrollIndicator(false);
    const auto beside = tableView->recognise<TapGesture>([](Gesture& tap) { tap.view()->endEditing(); });
    beside->cancelsTouches = false;

    const auto bar = addBottomBar(*this, 44, look::white);
    doneButton =
        bar->addButton({.frame = bar->bounds(), .title = "完成", .size = 17, .color = rgb(0x2EAAEB)});
    bar->addLine({0, 0, wide, 1}, look::plain);
}

MyGoodsMgrCell::MyGoodsMgrCell()
{
    setBackgroundColor(look::rowGround);
    auto& row = contentView();
    kind_ = row.addLabel({.frame = {15, 0, 125, 48}, .color = Qt::black, .shrinks = true});
    alias_ = row.addLabel({.frame = {wide - 175, 5, 130, 20}, .size = 12, .align = Qt::AlignRight});
    id_ = row.addLabel({.frame = {wide - 175, 24, 130, 19},
                        .size = 12,
                        .color = look::idle,
                        .align = Qt::AlignRight,
                        .shrinks = true});
    row.addPicture({.frame = {wide - 35.5, 10, 28, 28}, .name = "F【服务购买】按钮下一步"});
    row.addLine({0, 47, wide, 1}, look::plain);
}

void MyGoodsMgrCell::show(const home::EPDevice& device, const QString& whenMissing, const QString& role)
{
    kind_->setText(model::deviceNameForEpType(device.epType.toInt()) + role);
    alias_->setText(device.exists ? device.alias() : whenMissing);
    alias_->setTextColor(device.exists ? look::served : look::idle);
    alias_->setFrame(wide - 175, device.epId().isEmpty() ? 14 : 5, 130, 20);
    id_->setText(device.epId());
}

LabelOrTFCell::LabelOrTFCell()
{
    setSelectionStyle(Selection::None);
    setBackgroundColor(look::white);
    auto& row = contentView();
    title_ = row.addLabel({.frame = {15, 0, wide - 30, 48}, .color = Qt::black});
    field_ = row.addField({.frame = {15, 8, wide - 30, 28}, .size = 14, .color = Qt::black});
    underline_ = row.addPicture(
        {.frame = {10, 36, wide - 20, 2}, .name = "F【服务购买】输入框", .mode = ContentMode::Stretch});
    row.addLine({0, 47, wide, 1}, look::formLine);
    lineAbove_ = row.addLine({0, 0, wide, 1}, look::formLine);
    field_->on(Event::EditingChanged, this, &LabelOrTFCell::edited);
    field_->on(Event::EditingEnded, this, &LabelOrTFCell::edited);
}

void LabelOrTFCell::setTitle(const QString& title)
{
    showField(false);
    title_->setText(title);
}

void LabelOrTFCell::setTfplaceholder(const QString& placeholder, const QString& text,
                                     std::function<void(const QString&)> changed)
{
    showField(true);
    field_->setPlaceholder(placeholder);
    field_->setText(text);
    changed_ = std::move(changed);
}

void LabelOrTFCell::showField(bool shown)
{
    title_->setHidden(shown);
    lineAbove_->setHidden(shown);
    field_->setHidden(!shown);
    underline_->setHidden(!shown);
}

void LabelOrTFCell::edited()
{
    constexpr int longest = 20;
    const auto text = field_->text();
    if (text.size() > longest && !(field_->editing() && field_->editing()->isComposing())) {
        QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, text);
        characters.setPosition(longest);
        field_->setText(text.left(characters.isAtBoundary() ? longest : characters.toPreviousBoundary()));
        makeToast(QStringLiteral("推送内容不能超过20个字符"));
    }
    if (changed_)
        changed_(field_->text());
}

}  // namespace mall
