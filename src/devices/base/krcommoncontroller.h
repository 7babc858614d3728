#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/base/krdpview.h"
#include "ui/kit/keyboard.h"

namespace devices {

// A top bar without settings, and room for cards.
class KRCommonView : public ui::KRFakeNavigationView {
public:
    explicit KRCommonView(const QRectF& frame);

    ui::ScrollView& scrollView() { return *scrollView_; }

private:
    std::shared_ptr<ui::ScrollView> scrollView_;
    ui::KeyboardInset keyboard_;
};

// The page of a device that has none of its own: a card for each data point that the cloud describes.
class KRCommonController : public KRDevicePage<KRCommonView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;
    KRDPView* getDpViewForPointPath(const QString& pointPath) const;

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;

private:
    bool deviceShouldChectStatus() override { return false; }  // it reads at once
    bool needsDescriptions() const override { return true; }
    bool drawsDataPoint(int dpId, const QJsonObject& description) override;
    void updateDpCmd(const QJsonObject& value, int dpId) override;
    void commit(int dpId, const QJsonObject& command);
    void placeCards();

    std::map<int, std::shared_ptr<KRDPView>> cards_;
};

}  // namespace devices
