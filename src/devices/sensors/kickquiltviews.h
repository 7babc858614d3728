#pragma once

#include "ui/kit/button.h"

// The three faces of the kick-quilt mode, each of which fills the page.
namespace devices {

// A picture on a warm ground, the way back, and the one button that leads on.
class KickView : public ui::View {
public:
    ui::Button& btn_back() { return *back_; }

protected:
    ui::Button& button() { return *button_; }
    KickView(const QRectF& frame, const QString& picture, double spaceBelow,
             ui::ContentMode mode = ui::ContentMode::Fit);
    void addMainButton(const QRectF& frame, const QString& title, const QString& picture);
    void addWideButton(const QString& title, const QString& picture);
    std::shared_ptr<ui::Label> addNumber(double y, double height, const QString& text,
                                         const QString& caption);

private:
    std::shared_ptr<ui::Button> back_, button_;
};

class KickQuiltView : public KickView {
public:
    explicit KickQuiltView(const QRectF& frame);

    ui::Button& btn_start() { return button(); }
};

class KickCountView : public KickView {
public:
    explicit KickCountView(const QRectF& frame);

    ui::Button& btn_finish() { return button(); }
    ui::Label& label_count() { return *count_; }

private:
    std::shared_ptr<ui::Label> count_;
};

class KickResultView : public KickView {
public:
    explicit KickResultView(const QRectF& frame);

    ui::Button& btn_share() { return button(); }
    ui::Label& label_percent() { return *percent_; }
    int starLevel() const { return starLevel_; }
    void setStarLevel(int level);  // 1 to 3

private:
    std::shared_ptr<ui::ImageView> stars_;
    std::shared_ptr<ui::Label> percent_;
    int starLevel_ = 1;
};

}  // namespace devices
