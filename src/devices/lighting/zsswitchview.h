#pragma once

#include "devices/base/krdeviceview.h"

#include <QJsonArray>

namespace devices {

// One to four gangs of a wall switch, each a round button with a caption. A single one is large.
class ZSSwitchView : public KRDeviceView {
public:
    explicit ZSSwitchView(const QRectF& frame = {});

    // The gang of a data point, 1 to 4, or none.
    ui::Button* gang(int dpId) const;
    // There is one gang for each data point.
    const QJsonArray& dpList() const { return dpList_; }
    void setDpList(const QJsonArray& dpList);

    void layoutSubviews() override;

private:
    struct Gang {
        std::shared_ptr<ui::Button> button;
        std::shared_ptr<ui::Label> caption;
    };
    std::vector<Gang> gangs_;
    QJsonArray dpList_;
};

}  // namespace devices
