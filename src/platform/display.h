#pragma once

#include <QSizeF>
#include <QString>

namespace platform {

// The little that rooms without views need of what the user sees. The view kit fills it in with its first
// window; until then nothing is shown.
class Display {
public:
    virtual ~Display() = default;

    virtual void toast(const QString& /*text*/) const {}
    virtual void alert(const QString& /*title*/, const QString& /*message*/, const QString& /*button*/) const
    {
    }
    virtual bool hasPicture(const QString& /*name*/) const { return false; }
    virtual QSizeF size() const { return {320, 568}; }
    virtual QString visiblePage() const { return {}; }  // its class name

    static const Display& shared() { return *current(); }
    static void fillIn(const Display& display) { current() = &display; }  // which stays for good

private:
    static const Display*& current()
    {
        static const Display none;
        static const Display* display = &none;
        return display;
    }
};

}  // namespace platform
