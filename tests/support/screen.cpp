#include "support/screen.h"

#include "ui/kit/label.h"
#include "ui/kit/statusbar.h"
#include "ui/kit/textfield.h"
#include "ui/kit/touches.h"

#include <QCoreApplication>
#include <QDir>
#include <QKeyEvent>
#include <QWidget>

#include <ranges>

#include <gtest/gtest.h>

using ui::Touch;

namespace {

bool reads(const ui::View& view, const QString& text)
{
    if (const auto* label = dynamic_cast<const ui::Label*>(&view))
        return label->text() == text;
    const auto* field = dynamic_cast<const ui::TextField*>(&view);
    return field && field->text().isEmpty() && field->placeholder() == text;
}

const ui::View* foremost(const ui::View& view, const QString& text)
{
    if (view.isHidden() || view.alpha() < 0.01)
        return nullptr;
    for (const auto& child : view.subviews() | std::views::reverse) {
        if (const auto* found = foremost(*child, text))
            return found;
    }
    return reads(view, text) ? &view : nullptr;
}

}  // namespace

Screen::Screen(QSizeF size) : Screen(std::make_shared<ui::Window>(size)) {}

Screen::Screen(std::shared_ptr<ui::Window> window) : window_(std::move(window))
{
    const int height = qEnvironmentVariableIntValue("SCREEN_HEIGHT");  // to look at another phone
    if (height && window_->height() == 568)
        window_->setFrame(0, 0, 320, height);
    window_->makeKeyAndVisible();
}

Screen::~Screen() = default;

void Screen::press(QPointF place)
{
    place_ = place;
    window_->touch(Touch::Phase::Began, place);
}

void Screen::moveTo(QPointF place)
{
    place_ = place;
    window_->touch(Touch::Phase::Moved, place);
}

void Screen::release()
{
    window_->touch(Touch::Phase::Ended, place_);
}

void Screen::tap(QPointF place)
{
    press(place);
    clock_.move(platform::Ms(50));
    release();
    clock_.move(platform::Ms(0));
}

void Screen::tap(const ui::View& view)
{
    ASSERT_TRUE(view.window()) << "a finger can't reach a view that is not shown";
    while (ui::isTooEarlyFor(view))  // a person reads a popup first
        wait(platform::Ms(10));
    window_->layoutIfNeeded();
    const auto place = view.toWindow().map(view.bounds().center());
    const auto toggle = std::dynamic_pointer_cast<ui::Control>(window_->hitTest(place));
    if (toggle && toggle->hasJustTurned() && !ui::isSoonAfterTouch())  // and looks how a switch stands
        wait(platform::Ms(350));
    tap(place);
}

void Screen::tapText(const QString& text)
{
    const auto* view = find(text);
    ASSERT_TRUE(view) << "nothing to tap reads " << qPrintable(text);
    tap(*view);
}

const ui::View* Screen::find(const QString& text)
{
    window_->layoutIfNeeded();
    return foremost(*window_, text);
}

void Screen::drag(QPointF from, QPointF to, platform::Ms time)
{
    press(from);
    for (int step = 1; step <= 10; ++step) {
        clock_.move(time / 10);
        moveTo(from + (to - from) * step / 10);
    }
    release();
}

void Screen::type(const QString& text)
{
    for (const QChar c : text) {
        QKeyEvent press(QEvent::KeyPress, 0, {}, QString(c));
        QCoreApplication::sendEvent(&window_->canvas(), &press);
        QKeyEvent release(QEvent::KeyRelease, 0, {}, QString(c));
        QCoreApplication::sendEvent(&window_->canvas(), &release);
    }
}

void Screen::key(Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    QKeyEvent press(QEvent::KeyPress, key, modifiers);
    QCoreApplication::sendEvent(&window_->canvas(), &press);
    QKeyEvent release(QEvent::KeyRelease, key, modifiers);
    QCoreApplication::sendEvent(&window_->canvas(), &release);
}

void Screen::compose(const QString& text)
{
    QInputMethodEvent event(text, {});
    QCoreApplication::sendEvent(&window_->canvas(), &event);
}

void Screen::commit(const QString& text)
{
    QInputMethodEvent event;
    event.setCommitString(text);
    QCoreApplication::sendEvent(&window_->canvas(), &event);
}

QImage Screen::picture(double scale)
{
    QImage image((window_->bounds().size() * scale).toSize(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(scale, scale);
    window_->render(painter);
    return image;
}

void Screen::save(const QString& name)
{
    const QDir folder(QStringLiteral(BUILD_FOLDER "/../pictures") + qEnvironmentVariable("SCREEN_HEIGHT"));
    folder.mkpath(".");
    QImage image = picture();
    QPainter painter(&image);
    painter.scale(2, 2);
    ui::drawStatusBar(painter, window_->statusBar(), window_->width(), QTime(10, 30));
    painter.end();
    ASSERT_TRUE(image.save(folder.filePath(name + ".png")));
}

ui::Image plainImage(const QColor& color, int side)
{
    QImage image(side, side, QImage::Format_RGB32);
    image.fill(color);
    return ui::Image(image);
}
