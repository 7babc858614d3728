#include "ui/widgets/zuvotextfield.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace ui {

ZuvoTextField::ZuvoTextField(const QRectF& frame) : TextField(frame)
{
    setStretchBG("zuvo_btn_white.png");
    setTextColor(look::text);
    setLeftPadding(15);
    setClearButtonMode(Shown::WhileEditing);
    side_ = std::make_shared<View>();
    label_ = side_->add<Label>();
    label_->setAlignment(Qt::AlignRight);
    label_->setFont(ui::font(12));
    label_->setTextColor(look::rule);
    button_ = side_->add<Button>();
    setRightView(side_);
}

void ZuvoTextField::layoutSubviews()
{
    const double hint = label_->isHidden() ? 0 : 80;
    label_->setFrame(0, 0, 80, height());
    button_->setFrame(hint, 0, 44, height());
    side_->setFrame(0, 0, hint + 44, height());
    TextField::layoutSubviews();
}

}  // namespace ui
