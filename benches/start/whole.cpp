// The application, trusting the certificate that is named first. With a second argument it waits for the
// devices on the home page.
#include "app/firstpicture.h"
#include "benches/athome.h"
#include "painted.h"
#include "platform/settings.h"
#include "ui/kit/readahead.h"

#include <QApplication>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    const ui::ReadAhead readAhead;
    if (argc < 2 || !platform::startWithSettings())
        return 1;
    platform::changeSetting("certificates", QJsonArray{QString::fromUtf8(argv[1])});
    auto& canvas = ui::KRWindow::sharedWindow()->canvas();
    const bench::Painted painted(canvas, [=] { return argc < 3 || bench::isHomeShown(); });
    registerAllPages();
    app::launchAndShow();
    return QApplication::exec();
}
