#pragma once

#include "devices/base/krdeviceview.h"

namespace devices {

// What a curtain's motor is told, and tells, as its "control".
enum class CurtainMove { Pause = 0, Open = 1, Close = 2 };
inline constexpr CurtainMove curtainMoves[] = {CurtainMove::Open, CurtainMove::Pause, CurtainMove::Close};

// The picture of one curtain above its three buttons.
class CurtainColumn : public ui::View {
public:
    explicit CurtainColumn(const QRectF& frame);

    ui::Button& button(CurtainMove move) { return *buttons_[size_t(move)]; }
    ui::ImageView& picture() { return *picture_; }
    void showPicture(CurtainMove move);

private:
    std::shared_ptr<ui::ImageView> picture_;
    std::array<std::shared_ptr<ui::Button>, 3> buttons_;
};

// One curtain, or its two halves side by side. Nothing is seen until it is known which.
class CurtainView : public KRDeviceView {
public:
    enum Column { OneWay, Left, Right };

    explicit CurtainView(const QRectF& frame);

    CurtainColumn& column(Column column) { return *columns_[column]; }
    void setOneWayCurtain() { setIsTwoWay(false); }
    void setTwoWayCurtain() { setIsTwoWay(true); }

private:
    void setIsTwoWay(bool isTwoWay);

    std::array<std::shared_ptr<CurtainColumn>, 3> columns_;
};

}  // namespace devices
