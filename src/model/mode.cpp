#include "model/mode.h"

#include <QHash>

namespace model {

QString KRMode::icon() const
{
    static const QHash<QString, QString> words = {
        {"回家", "home"}, {"离开", "leave"}, {"旅游", "travel"}, {"睡眠", "sleep"}, {"起床", "getup"}};
    return ownIcon.isEmpty() ? QString("zuvo_main_interface_%1_small.png").arg(words.value(name(), "other"))
                             : ownIcon;
}

}  // namespace model
