#include "screens/shop.h"

#include "platform/phone.h"
#include "platform/settings.h"
#include "ui/kit/toast.h"

namespace screens {

void gotoTmall()
{
    if (!platform::phone().links->open(QUrl(platform::settingText("shop.browser"))))
        ui::makeToast(QStringLiteral("无法打开商城网页"));
}

}  // namespace screens
