#include "app/firstpicture.h"

#include "app/appdelegate.h"
#include "platform/requesthold.h"
#include "ui/pages/krwindow.h"

#include <QEvent>
#include <QTimer>
#include <QWidget>

namespace app {
namespace {

// A window that starts out of sight is not painted.
constexpr std::chrono::milliseconds longestHold(200);

// Holds the requests until the canvas has been painted.
class RequestHold : public QObject {
public:
    explicit RequestHold(QWidget& canvas)
    {
        platform::holdRequests();
        canvas.installEventFilter(this);
        QTimer::singleShot(longestHold, this, platform::releaseRequests);
    }

    bool eventFilter(QObject* canvas, QEvent* event) override
    {
        if (event->type() == QEvent::Paint) {
            canvas->removeEventFilter(this);
            QTimer::singleShot(1, this, platform::releaseRequests);  // after what the painting has posted
        }
        return false;
    }
};

}  // namespace

void launchAndShow()
{
    auto& canvas = ui::KRWindow::sharedWindow()->canvas();
    std::make_unique<RequestHold>(canvas).release()->setParent(qApp);
    launch();
    canvas.show();
}

}  // namespace app
