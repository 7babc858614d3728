#pragma once

#include "devices/tap/defaultnotice.h"
#include "devices/tap/pktapview.h"
#include "ui/kit/controller.h"
#include "ui/widgets/rereading.h"

namespace devices::tap {

// The page of one number of taps within the sensor's main page. It gets the sensor after its view has loaded,
// and begins to read a moment later.
class PKTapBaseVC : public ui::Controller, public ui::TableDataSource, public ui::TableDelegate {
public:
    explicit PKTapBaseVC(int tapType) : tapType_(tapType) {}

    int tapType() const { return tapType_; }
    const Device& device() const { return device_; }
    void setDevice(const home::KRDeviceInfo& sensor);  // keeps a copy, on the tap data point
    const QString& phoneNum() const { return phoneNum_; }
    PKTapView& tapView() { return static_cast<PKTapView&>(*view()); }

    void loadView() override;
    void viewDidLoad() override;

protected:
    virtual void initInfo() = 0;
    virtual void enableButtonClick() = 0;

    // The switch rests until the cloud has answered, but for no more than ten seconds.
    void buttonDisable();
    void buttonEnable();

private:
    void timeOutEnableButton() { tapView().enableButton().setEnabled(true); }

    int tapType_;
    Device device_ = std::make_shared<home::KRDeviceInfo>();
    QString phoneNum_;
    platform::TimerId release_ = 0;
};

// Five taps make the phone ring.
class PKFivTapVC : public PKTapBaseVC {
public:
    PKFivTapVC() : PKTapBaseVC(5) {}

    void viewDidDisappear(bool) override { buttonEnable(); }
    int numberOfRowsInSection(ui::TableView&, int) override { return 1; }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath&) override;

private:
    void initInfo() override { findPhone().searchRule(); }
    void enableButtonClick() override { findPhone().toggle(); }
    DefaultNotice& findPhone();
    void redraw();

    std::optional<DefaultNotice> findPhone_;
    ui::Rereading rereading_{*this, [this] { findPhone().readAgain(rereading_.asked()); }};
};

}  // namespace devices::tap
