#include "ui/kit/alert.h"

#include "ui/kit/button.h"
#include "ui/kit/dialog.h"
#include "ui/kit/font.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/textfield.h"

namespace ui {
namespace {

constexpr double panelWidth = 270;
constexpr double margin = 20;
constexpr double buttonHeight = 44;

class AlertDialog : public Dialog {
public:
    using Answer = std::function<void(int, const QString&)>;

    AlertDialog(const Alert& alert, Answer done) : answer_(std::move(done))
    {
        panel_ = add<View>(QRectF(0, 0, panelWidth, 0));
        panel_->setBackgroundColor(Qt::white);
        panel_->setCornerRadius(10);
        panel_->setClipsToBounds(true);
        double y = margin;
        if (!alert.title.isEmpty())
            y = addText(*panel_, alert.title, boldFont(16), look::text, y, 200) + 8;
        if (!alert.message.isEmpty())
            y = addText(*panel_, alert.message, font(13), look::softText, y, 240) + 8;
        if (alert.field)
            y = placeField(*alert.field, y + 4) + 8;
        y = addButtons(alert.buttons.isEmpty() ? QStringList("确定") : alert.buttons, y + margin - 8);
        panel_->setFrame(0, 0, panelWidth, y);
        lift_.emplace(panel_, 10);
    }

    void layoutSubviews() override
    {
        panel_->setCenter(bounds().center());
        lift_->update();
    }

    void focus()
    {
        if (field_)
            field_->becomeFirstResponder();
    }

protected:
    void answered(int index) override
    {
        if (answer_)
            std::exchange(answer_, {})(index, field_ ? field_->text() : QString());
    }

private:
    // A text that is too long for the window scrolls.
    static double addText(View& panel, const QString& text, const QFont& font, const QColor& color, double y,
                          double highest)
    {
        const double width = panelWidth - 2 * margin;
        auto label = std::make_shared<Label>(QRectF(), text);
        label->setFont(font);
        label->setTextColor(color);
        label->setAlignment(Qt::AlignCenter);
        label->setNumberOfLines(0);
        const double height = std::ceil(label->sizeThatFits(QSizeF(width, 0)).height());
        label->setFrame(0, 0, width, height);
        auto scroll = panel.add<ScrollView>(QRectF(margin, y, width, std::min(height, highest)));
        scroll->setContentSize(QSizeF(width, height));
        scroll->addSubview(label);
        return scroll->frame().bottom();
    }

    double placeField(const AlertField& field, double y)
    {
        field_ = panel_->add<TextField>(QRectF(margin, y, panelWidth - 2 * margin, 34));
        field_->setFont(font(14));
        field_->setTextColor(look::text);
        field_->setBorder(1, look::line);
        field_->setCornerRadius(4);
        field_->setLeftPadding(8);
        field_->setRightPadding(8);
        field_->setKeyboardKind(field.keyboard);
        field_->setPlaceholder(field.placeholder);
        field_->setText(field.text);
        return field_->frame().bottom();
    }

    // Two stand side by side, more below each other with the cancelling one last.
    double addButtons(const QStringList& titles, double y)
    {
        const int count = int(titles.size());
        const bool beside = count == 2;
        for (int place = 0; place < count; ++place) {
            const int index = count > 2 ? (place + 1) % count : place;
            const double width = beside ? panelWidth / 2 : panelWidth;
            const QRectF frame(beside ? place * width : 0, beside ? y : y + place * buttonHeight, width,
                               buttonHeight);
            auto button = panel_->add<Button>(frame);
            button->setTitle(titles[index]);
            button->setTitleColor(index == 0 && count > 1 ? look::softText : look::blue);
            button->titleLabel().setFont(font(16));
            button->titleLabel().setShrinksToFit();
            button->on(Event::UpInside, this, [this, index] { answer(index); });
            if (!beside || place == 0)
                panel_->add<View>(QRectF(0, frame.y(), panelWidth, 0.5))->setBackgroundColor(look::line);
            else
                panel_->add<View>(QRectF(frame.x(), y, 0.5, buttonHeight))->setBackgroundColor(look::line);
        }
        return y + (beside ? 1 : count) * buttonHeight;
    }

    Answer answer_;
    std::shared_ptr<View> panel_;
    std::shared_ptr<TextField> field_;
    std::optional<KeyboardLift> lift_;
};

}  // namespace

void showAlert(const Alert& alert, std::function<void(int, const QString&)> answered)
{
    const auto dialog = std::make_shared<AlertDialog>(alert, std::move(answered));
    dialog->open();
    dialog->focus();
}

}  // namespace ui
