#pragma once

#include "devices/sensors/shakerlistener.h"
#include "ui/pages/krnavigationcontroller.h"

namespace devices {

class ShakeCounterView : public ui::View {
public:
    explicit ShakeCounterView(const QRectF& frame);

    ui::Label& countlabel() { return *count_; }

private:
    std::shared_ptr<ui::Label> count_;
};

// No page of the application opens this: a shaker has the page of hotshakervc.h.
// Counts how often a shaker is shaken while the page is seen. It keeps nothing.
class ShakeCounterVC : public ui::KRNavigationController, public ShakerListener {
public:
    using ShakerListener::ShakerListener;

    void loadView() override { setView(std::make_shared<ShakeCounterView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewDidAppear(bool) override { sdk().setNotifyDelegate(this); }
    void viewWillDisappear(bool) override { sdk().unsetNotifyDelegate(this); }

private:
    void shakerDidReport(const QJsonObject& report) override;

    int shakeCount_ = 0;
};

}  // namespace devices
