#pragma once

#include "ui/kit/gesture.h"
#include "ui/kit/view.h"

class QWidget;

namespace ui {

class Controller;
class Stage;

// The root of the tree: 320 points wide, as high as its shape asks. It shows a controller's page; popups
// stand above that as further children. It works without a widget, which is how tests use it.
class Window : public View {
public:
    explicit Window(QSizeF size = QSizeF(320, 568));
    ~Window() override;

    // The window that shows popups and notices: the last one made visible.
    static Window* key();
    void makeKeyAndVisible();

    std::shared_ptr<Controller> rootController() const { return pages_.empty() ? nullptr : pages_.front(); }
    void setRootController(const std::shared_ptr<Controller>& controller);

    // The root page and those presented above it; the last one is seen. Controller::present() and dismiss()
    // stand in front of these.
    const std::vector<std::shared_ptr<Controller>>& pages() const { return pages_; }
    int levelOf(const Controller& page) const;  // where the page or the one that holds it stands; else -1
    void present(const std::shared_ptr<Controller>& page, bool animated, platform::Task done);
    void dismissAbove(int level, bool animated, platform::Task done);
    // Takes away at once what stands above the root page: presented pages, popups, notices, the keyboard.
    void showOnlyRootPage();

    // A finger (or the mouse) at a place of the canvas.
    void touch(Touch::Phase phase, QPointF position);
    void cancelTouches();
    void cancelTouches(const View& inside);  // only one that began in this view
    void turnWheel(QPointF position, QPointF delta);

    View* firstResponder() const { return focus_.lock().get(); }
    void setFirstResponder(const std::shared_ptr<View>& view);

    // Draws the tree at the given points-to-pixels scale; a part of it, given in pixels, when nothing else
    // has changed.
    void render(QPainter& painter, const QRectF& part = {});

    // Status bar style, one for the whole application.
    enum class StatusBar { Dark, Light, Hidden };
    StatusBar statusBar() const { return statusBar_; }
    void setStatusBar(StatusBar style);

    // Whether the page in front is read sideways, for which a phone is turned in the hand. The canvas turns
    // itself instead.
    bool isSideways() const { return isSideways_; }
    void setSideways(bool sideways);

    // The widget on which the window paints: the whole canvas scaled to its width.
    QWidget& canvas();
    // Asks for a new picture in a later turn.
    void update();
    void layoutSubviews() override;
    // Asks for the next of several pictures; false when nothing moves any more.
    bool updateMotion();
    void setAnimates() { animates_ = true; }

private:
    Stage& stage();

    std::vector<std::shared_ptr<Controller>> pages_;
    std::shared_ptr<Stage> stage_;
    std::shared_ptr<TouchSession> session_;
    std::weak_ptr<View> focus_;
    std::unique_ptr<QWidget> canvas_;
    StatusBar statusBar_ = StatusBar::Dark;
    std::optional<Touch> last_;  // the last touch that did something
    bool animates_ = false;      // something on the last picture moves
    QRectF turning_;             // where something on it turns, in pixels
    bool updating_ = false;      // a new picture has been asked for
    bool isSideways_ = false;
};

}  // namespace ui
