// A plain Qt window with one Chinese label, in the application's font: it needn't look for another.
#include "painted.h"

#include <QApplication>
#include <QLabel>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QLabel label(QStringLiteral("智能家居"));
    QFont font(QStringLiteral("Noto Sans CJK SC"));
    font.setPixelSize(15);
    font.setHintingPreference(QFont::PreferNoHinting);
    label.setFont(font);
    label.resize(360, 640);
    const bench::Painted painted(label, [] { return true; });
    label.show();
    return QApplication::exec();
}
