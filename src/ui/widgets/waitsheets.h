#pragma once

#include "ui/widgets/sheet.h"

namespace ui {

// A bar that moves to a part of its length in a given time.
class WaitBar : public ImageView {
public:
    explicit WaitBar(double part);
    void moveTo(double part, Ms time, std::function<void()> done = {});
    void layoutSubviews() override;

private:
    QRectF place(double part) const;

    std::shared_ptr<ImageView> progressDot_;
    double part_;
};

// The base of sheets that count seconds. They close once, and tell whether the page closed them, because what
// was awaited has happened, or else the user or the end of the count.
class ZuvoCountBaseView : public Sheet {
public:
    using CloseBlock = std::function<void(bool byPage)>;

    qint64 timeCount() const { return timeCount_; }
    void setTimeCount(qint64 seconds) { timeCount_ = seconds; }

    virtual void showInView(View& host, CloseBlock closeBlock = {}, bool animated = true);
    void closeView() override { close(true); }

protected:
    ZuvoCountBaseView(const QRectF& frame, qint64 seconds);

    void closeButtonClick() override { close(false); }
    double panelHeight() const override { return 200; }

private:
    void close(bool byPage);

    CloseBlock closeBlock_;
    qint64 timeCount_;
};

// Counts the seconds that have passed, and shows how many devices have answered meanwhile. Its bar fills with
// the time, or with the progress that the page reports. It begins to count when it is made.
class ZuvoCountUpView : public ZuvoCountBaseView {
public:
    explicit ZuvoCountUpView(const QRectF& frame = screen());

    // The number of devices.
    Label& messageLabel() { return *devices_; }
    Button& closeButton() { return *close_; }
    // Without one there is only the bar, and it follows the reported progress alone.
    bool isShowCloseButton() const { return showsClose_; }
    void setIsShowCloseButton(bool shows);
    // From 0 to 1, which closes it.
    void setProgress(double progress);

    void layoutSubviews() override;

protected:
    double panelHeight() const override { return close_->isHidden() ? 150 : 200; }

private:
    void timeChange();
    void progressChange();

    std::shared_ptr<Button> close_;
    std::shared_ptr<WaitBar> progressBarBg_;
    std::shared_ptr<Label> timeLabel_, connectDeviceTip1_, devices_, connectDeviceTip2_;
    platform::TimerId filling_ = 0;
    int currentTime_ = 0;
    bool showsClose_ = false;
};

// Counts the seconds that are left. Only its end or the page closes it.
class ZuvoCountDownView : public ZuvoCountBaseView {
public:
    explicit ZuvoCountDownView(const QRectF& frame = screen());

    Label& messageLabel() { return *message_; }
    void showInView(View& host, CloseBlock closeBlock = {}, bool animated = true) override;
    void layoutSubviews() override;

private:
    void openTimer();
    void timeChange();
    void progressChange();

    std::shared_ptr<WaitBar> progressBarBg_;
    std::shared_ptr<Label> timeLabel_, message_;
    platform::TimerId timer_ = 0;
};

}  // namespace ui
