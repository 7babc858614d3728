#include "ui/kit/actionsheet.h"

#include "ui/kit/button.h"
#include "ui/kit/dialog.h"
#include "ui/kit/font.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"

namespace ui {
namespace {

constexpr double rowHeight = 50;
constexpr double gap = 6;  // above the cancelling button

class SheetDialog : public Dialog {
public:
    SheetDialog(const ActionSheet& sheet, std::function<void(int)> done) : answer_(std::move(done))
    {
        panel_ = add<View>();
        panel_->setBackgroundColor(look::pressed);
        if (!sheet.title.isEmpty()) {
            auto title = panel_->add<Label>(QRectF(), sheet.title);
            title->setFont(font(13));
            title->setTextColor(look::softText);
            title->setAlignment(Qt::AlignCenter);
            title->setNumberOfLines(2);
            title->setShrinksToFit();
            title->setBackgroundColor(Qt::white);
        }
        const QStringList titles = sheet.buttons.isEmpty() ? QStringList("取消") : sheet.buttons;
        for (int place = 1; place <= titles.size(); ++place) {
            const int index = place % int(titles.size());
            auto button = panel_->add<Button>();
            button->setBackgroundColor(Qt::white);
            button->setTitle(titles[index]);
            button->setTitleColor(index == sheet.destructive ? look::red
                                  : index                    ? look::blue
                                                             : look::softText);
            button->titleLabel().setFont(font(17));
            button->titleLabel().setShrinksToFit();
            button->on(Event::UpInside, this, [this, index] { answer(index); });
            if (panel_->subviews().size() > 1)
                button->addLine({0, 0, 320, 0.5}, look::pressed);
        }
    }

    void layoutSubviews() override
    {
        const auto& rows = panel_->subviews();
        double y = 0;
        for (const auto& row : rows) {
            if (row == rows.back() && rows.size() > 1)
                y += gap;
            row->setFrame(0, y, width(), rowHeight);
            y += rowHeight;
        }
        panel_->setFrame(0, height() - y, width(), y);
    }

    void slideIn()
    {
        layoutIfNeeded();
        const QPointF rest = panel_->center();
        withoutAnimation([&] { panel_->setCenter(rest + QPointF(0, panel_->height())); });
        animate(250ms, [&] { panel_->setCenter(rest); }, {}, {.curve = Curve::EaseOut});
    }

    void touchesEnded(Touch& touch) override
    {
        if (touch.view().get() == this)
            answer(0);
    }

protected:
    void answered(int index) override
    {
        animate(200ms, [&] { panel_->setCenter(panel_->center() + QPointF(0, panel_->height())); });
        if (answer_)
            std::exchange(answer_, {})(index);
    }

private:
    std::function<void(int)> answer_;
    std::shared_ptr<View> panel_;
};

}  // namespace

void showActionSheet(const ActionSheet& sheet, std::function<void(int)> answered)
{
    const auto dialog = std::make_shared<SheetDialog>(sheet, std::move(answered));
    dialog->open();
    dialog->slideIn();
}

}  // namespace ui
