#pragma once

#include "ui/kit/button.h"
#include "ui/kit/window.h"

namespace ui {

// The bar at the top of every page: a button on the left, the title, and perhaps a button on the right.
class TopBar : public View {
public:
    static constexpr double high = 64;                       // with the status area
    enum class Look { Light, Blue, Clear, Resting, Armed };  // the last two are those of an alarm
    enum class Sign { None, Back, Logo, More, Add, Share, Filter };

    explicit TopBar(const QRectF& frame = {});

    ImageView& titleBgView() { return *background_; }
    Button& leftButton() { return *left_; }
    Label& titleLabel() { return *title_; }
    const std::shared_ptr<Button>& rightButton() const { return right_; }
    // A few words below the title, which moves up for them. An empty note takes them away.
    void setNote(const QString& note);
    // Replaces the present one; null only removes that.
    void addRightButton(const std::shared_ptr<Button>& button);

    // Signs and texts are dark or white, as the look wants them. The right button is made when there is none.
    void setLeftSign(Sign sign);
    Button& setRightSign(Sign sign);
    Button& setRightTitle(const QString& title);

    Look look() const { return look_; }
    void setLook(Look look);
    // The one that can be read on this look.
    Window::StatusBar statusBar() const;

    void layoutSubviews() override;

private:
    Image picture(Sign sign) const;
    void showRight();

    std::shared_ptr<ImageView> background_;
    std::shared_ptr<Button> left_, right_;
    std::shared_ptr<Label> title_, note_;
    Look look_ = Look::Light;
    Sign leftSign_ = Sign::None;
    std::optional<Sign> rightSign_;  // none while the button has a look of its own
};

}  // namespace ui
