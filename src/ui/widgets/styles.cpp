#include "ui/widgets/styles.h"

#include "ui/kit/look.h"

namespace ui {

std::shared_ptr<Button> buttonWithColor(const QString& color)
{
    auto button = std::make_shared<Button>();
    setColor(*button, color);
    return button;
}

void setColor(Button& button, const QString& color)
{
    button.setBackgroundImage(Image::named(QStringLiteral("zuvo_btn_%1.png").arg(color)).stretchable());
}

Image resizableImage2(const QString& name)
{
    const auto image = Image::named(name);
    const double across = std::max(0.0, image.size().width() / 4 - 1);
    const double down = std::max(0.0, image.size().height() / 4 - 1);
    return image.stretchable(QMarginsF(across, down, across, down));
}

void setStrikethroughText(Label& label, const QString& text)
{
    label.setText(text);
    label.setTextColor(look::gray, 0, -1);
    label.setStruck();
}

}  // namespace ui
