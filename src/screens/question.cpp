#include "screens/question.h"

#include "model/devicetypes.h"
#include "ui/kit/window.h"
#include "ui/widgets/alerts.h"

namespace screens {

void askWhether(const QString& question, platform::Task sure, const home::Devices& deleted)
{
    const auto isCamera = [](const auto& device) {
        const int type = device->epType.toInt();
        return type == model::cameraType || type == model::liveCameraType;
    };
    const auto alert = std::make_shared<ui::ZuvoAlertView>();
    if (!question.isEmpty())
        alert->titleMessage().setText(question);
    if (std::ranges::any_of(deleted, isCamera))  // they stay, but only its page shows them
        alert->subTitleMessage().setText(QStringLiteral("手机里该摄像头的录像和照片将无法查看"));
    alert->showInView(*ui::Window::key(), {}, std::move(sure));
}

}  // namespace screens
