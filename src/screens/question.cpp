#include "screens/question.h"

#include "ui/kit/window.h"
#include "ui/widgets/alerts.h"

namespace screens {

void askWhether(const QString& question, platform::Task sure)
{
    const auto alert = std::make_shared<ui::ZuvoAlertView>();
    if (!question.isEmpty())
        alert->titleMessage().setText(question);
    alert->showInView(*ui::Window::key(), {}, std::move(sure));
}

}  // namespace screens
