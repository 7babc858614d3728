#pragma once

#include "cloud/data/notifychannel.h"
#include "home/device.h"
#include "model/schema.h"
#include "platform/registration.h"
#include "ui/kit/refresh.h"
#include "ui/pages/krtablevc.h"
#include "ui/widgets/rereading.h"

namespace screens {

// Told when another sensor is looked at; its object is that std::shared_ptr<home::KRDeviceInfo>.
inline constexpr auto shakerChange = "shakerChange";

// The messages of one device: what some of its data points have told during the last 12 hours.
class ZuvoMessageVC : public ui::KRTableVC, public cloud::KRNotifyCallbackDelegate {
public:
    // Where it stands decides about its buttons: as a tab of a device's pages, on its own, or as a main page.
    enum Type { Main, Tab = 2, Page = 3 };

    ZuvoMessageVC();  // shows the device that "shakerChange" names
    ZuvoMessageVC(const std::shared_ptr<home::KRDeviceInfo>& device, Type type);

    const std::shared_ptr<home::KRDeviceInfo>& device() const { return device_; }
    void setDevice(const std::shared_ptr<home::KRDeviceInfo>& device);
    Type type() const { return type_; }
    void setType(Type type) { type_ = type; }
    const QList<int>& dpArray() const { return dpArray_; }
    void setDpArray(const QList<int>& dpIds) { dpArray_ = dpIds; }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void navLeft() override;
    void navRight() override;
    bool refresh() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(list().dataSource.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    double heightForRow(ui::TableView&, const ui::IndexPath&) override { return 58; }

private:
    struct Message {
        QString timestamp, text;
        bool operator==(const Message&) const = default;
    };

    void deviceChanged(const std::shared_ptr<home::KRDeviceInfo>& device);
    void fetch(bool tellsFailure);
    void fetchPoint(int dpId, bool tellsFailure, const std::function<void(bool isCurrent)>& done);
    void showMessages(bool areCurrent);
    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;
    void didSubscribeNotify() override { rereading_.readSoon(); }

    std::shared_ptr<home::KRDeviceInfo> device_;
    Type type_ = Main;
    QList<int> dpArray_;
    std::map<int, QList<Message>> messages_;  // by data point, as last loaded
    QList<Message> shown_;
    std::shared_ptr<ui::RefreshHeader> header_;
    platform::Registration shakerChange_;
    ui::Rereading rereading_{*this, [this] { fetch(false); }, ui::Rereading::LeftToPage};
};

}  // namespace screens
