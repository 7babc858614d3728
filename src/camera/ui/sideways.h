#pragma once

#include "platform/registration.h"
#include "ui/kit/button.h"
#include "ui/kit/controller.h"
#include "ui/kit/window.h"

// The pages that show a camera's picture don't follow the phone's rotation: they stand upright, and turn what
// they hold a quarter clockwise.
namespace camera {

// The name of one of the pictures that these pages and the time line share.
inline QString cloudPicture(const QString& name)
{
    return "S【设备控制】$摄像头云端-" + name;
}

// Turns a view about its centre, and puts that at `center`.
void placeTurned(ui::View& view, QSizeF size, QPointF center, double degrees = 90);

void setStatusBar(ui::Window::StatusBar style);  // of the key window

// A page on the whole screen, without the status bar. While it is shown a desktop's window lies on its side,
// and the page hears of the background.
class FullScreenPage : public ui::Controller {
public:
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

protected:
    virtual void didEnterBackground() {}
    virtual void willEnterForeground() {}

private:
    platform::Registration background_, foreground_;
};

// A turned picture, whole and in its own shape, with a button that plays it and one that closes it.
class PlayView : public ui::View {
public:
    explicit PlayView(const QRectF& frame);

    const std::shared_ptr<ui::ImageView>& playWindow() { return playWindow_; }
    ui::Button& player() { return *player_; }
    ui::Button& closer() { return *closer_; }

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::ImageView> playWindow_;
    std::shared_ptr<ui::Button> player_, closer_;
};

}  // namespace camera
