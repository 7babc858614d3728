#include "devices/sockets/socketsettingvc.h"

#include "model/userdefault.h"
#include "ui/kit/alert.h"

namespace devices {
namespace {

const QString priceTitle = QStringLiteral("设定所在地电价");

const model::TextPreference& storedPrice()
{
    return model::ZDUserDefault::sharedDefault().elecPrice;
}

}  // namespace

QString electricityPrice()
{
    if (storedPrice()().isEmpty())
        storedPrice().set(QStringLiteral("0.538"));
    return storedPrice()();
}

void SocketSettingVC::viewDidLoad()
{
    KRDevSettingVC::viewDidLoad();
    settingView().delButton().setHidden(!brand_.canBeDeleted);
}

ui::Menu SocketSettingVC::rows()
{
    return {{modifyRow(),
             {.title = priceTitle,
              .detail = QStringLiteral("%1元/度").arg(electricityPrice()),
              .action = [this] { setElectricityPrice(); }}}};
}

void SocketSettingVC::setElectricityPrice()
{
    ui::showAlert({.title = priceTitle,
                   .buttons = {QStringLiteral("取消"), QStringLiteral("确定")},
                   .field = ui::AlertField{.keyboard = ui::KeyboardKind::Punctuation}},
                  whileAlive([this](int button, const QString& price) {
                      if (button != 1 || price.isEmpty())
                          return;
                      storedPrice().set(price);
                      platform::preferences().synchronize();
                      reloadTableView();
                  }));
}

}  // namespace devices
