#pragma once

#include "model/userdefault.h"
#include "platform/reset.h"

namespace model {

// What is remembered until the next login. It lives as long as the process:
//     static model::DuringLogin<QSet<QString>> refused;
//     *refused += id;
template <class Value>
class DuringLogin {
public:
    Value& operator*()
    {
        const QString present = ZDUserDefault::sharedDefault().userToken();
        if (std::exchange(login_, present) != present)
            *value_ = {};
        return *value_;
    }

private:
    QString login_;
    platform::Remembered<Value> value_;
};

}  // namespace model
