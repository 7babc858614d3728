#include "ui/kit/display.h"

#include "ui/kit/alert.h"
#include "ui/kit/image.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

class KeyDisplay : public platform::Display {
    void toast(const QString& text) const override { makeToast(text); }
    void alert(const QString& title, const QString& message, const QString& button) const override
    {
        showAlert({.title = title, .message = message, .buttons = {button}});
    }
    bool hasPicture(const QString& name) const override { return Image::exists(name); }
    QSizeF size() const override { return Window::key() ? Window::key()->bounds().size() : Display::size(); }
    QString visiblePage() const override
    {
        const auto root = Window::key() ? Window::key()->rootController() : nullptr;
        const auto* pages = dynamic_cast<const NavigationController*>(root.get());
        const auto* page = pages ? pages->visibleViewController() : nullptr;
        return page ? page->className() : QString();
    }
};

}  // namespace

const platform::Display& keyDisplay()
{
    static const KeyDisplay display;
    return display;
}

}  // namespace ui
