#pragma once

#include "simulator/peers/automation.h"
#include "simulator/peers/mall.h"

namespace simulator {

// What the activated services do: each runs its goods' template over the devices that the user chose, for as
// long as it has days left.
class ServiceRules : public platform::Owner {
public:
    explicit ServiceRules(Simulator& home);

    void keep(int bill, const QJsonObject& lineConfig);
    QJsonObject configOf(int bill) const;  // empty for a service that was never activated

private:
    struct Service {
        QJsonObject config, condition;
        Mode mode;
        bool held = false;
        qint64 minutes = 0;  // of the present day
    };

    Possession* running(int bill);
    void follow();
    void age(qint64 minutes);

    Mall& mall_;
    Automation& automation_;
    std::map<int, Service> services_;
};

}  // namespace simulator
