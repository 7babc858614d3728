#include "screens/namelimit.h"

#include "model/text.h"
#include "ui/kit/toast.h"

namespace screens {

bool limitName(ui::TextField& field)
{
    constexpr int widest = 14;
    if (model::bytes(field.text()) <= widest)
        return true;
    ui::makeToast(QStringLiteral("字符超出最大限制，已经截取"));
    field.setText(model::substringNum(field.text(), widest));
    return false;
}

void keepNameLimit(ui::TextField& field)
{
    field.on(ui::Event::EditingEnded, &field, [&field] { limitName(field); });
}

}  // namespace screens
