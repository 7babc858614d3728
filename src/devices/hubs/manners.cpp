#include "devices/hubs/manners.h"

#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"
#include "ui/widgets/alerts.h"

namespace devices {

void leave(ui::Controller& page)
{
    if (page.isOnTop() && page.supperViewController())
        page.navigationController()->popTo(*page.supperViewController());
    else
        page.popPage();
}

void askWhether(const QString& question, platform::Task sure)
{
    const auto alert = std::make_shared<ui::ZuvoAlertView>();
    if (!question.isEmpty())
        alert->titleMessage().setText(question);
    alert->showInView(*ui::Window::key(), {}, std::move(sure));
}

}  // namespace devices
