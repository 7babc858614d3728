#include "model/login.h"

#include "model/userdefault.h"

#include <utility>

namespace model {
namespace {

const Login* asker = nullptr;

}  // namespace

// Who has logged in again meanwhile goes on with the new token.
Login Login::atWork()
{
    const auto& store = ZDUserDefault::sharedDefault();
    const Login present{store.userName(), store.userToken()};
    if (!asker || asker->token.isEmpty() || (asker->user == present.user && !present.token.isEmpty()))
        return present;
    return *asker;
}

bool Login::isPresent() const
{
    return token == ZDUserDefault::sharedDefault().userToken();
}

Login::Work::Work(const Login& login) : before_(std::exchange(asker, &login)) {}

Login::Work::~Work()
{
    asker = before_;
}

}  // namespace model
