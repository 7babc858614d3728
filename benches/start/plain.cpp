// A plain Qt window with one Chinese label.
#include "painted.h"

#include <QApplication>
#include <QLabel>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QLabel label(QStringLiteral("智能家居"));
    label.resize(360, 640);
    const bench::Painted painted(label, [] { return true; });
    label.show();
    return QApplication::exec();
}
