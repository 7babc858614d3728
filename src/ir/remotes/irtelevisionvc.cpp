#include "ir/remotes/irtelevisionvc.h"

#include "platform/log.h"
#include "ui/kit/forms.h"

namespace ir {

using namespace ui;

namespace {

// What a key sends while one watches and while one is in the menu, and whether it leads in or out.
struct KeyUse {
    IRDeviceView::Key IRTelevisionView::* key;
    const char* watching;
    const char* inMenu;
    std::optional<bool> menuAfterwards{};
};

const KeyUse keyUses[] = {{&IRTelevisionView::power_tv, "POWER", "POWER"},
                          {&IRTelevisionView::power_stb, "POWER", "POWER"},
                          {&IRTelevisionView::sound, "MUTE", "MUTE"},
                          {&IRTelevisionView::centerr, nullptr, "OK", true},
                          {&IRTelevisionView::top, "VOLUP", "UP"},
                          {&IRTelevisionView::bottom, "VOLDOWN", "DOWN"},
                          {&IRTelevisionView::left, "CHDOWN", "LEFT"},
                          {&IRTelevisionView::right, "CHUP", "RIGHT"},
                          {&IRTelevisionView::left_back, "EXIT", "EXIT", false},
                          {&IRTelevisionView::right_back, "BACK", "BACK"}};

QString pictureName(const QString& part)
{
    return QStringLiteral("S【设备控制】$电视摇控器") + part;
}

const IRDeviceView::Key& withPicture(const IRDeviceView::Key& key, const QString& name)
{
    key->setBackgroundImage(Image::named(name + ".png"));
    key->setBackgroundImage(Image::named(name + "_h.png"), State::Highlighted);
    return key;
}

}  // namespace

IRTelevisionView::IRTelevisionView(const QRectF& frame) : IRDeviceView(frame)
{
    auto& board = *topBoard;
    power_tv = addPowerKey(board, {22, 28, 48, 48}, "电源");  // of the remote's appliance, as is the other
    sound = withPicture(addKey(board, {121, 28, 48, 48}, "静音"), pictureName("静音键"));
    power_stb = withPicture(addKey(board, {220, 28, 48, 48}, "电源"), "S【设备控制】机顶盒电源");
    addDisc({145, 198});
    left_back = withPicture(addKey(board, {24, 250, 44, 44}, "退出"), pictureName("返回键2"));
    right_back = withPicture(addKey(board, {222, 250, 44, 44}, "返回"), pictureName("返回键"));
    for (int digit = 0; auto& key : number_buttons) {
        key = addKey(board, {21 + digit % 5 * 51.6, 321.0 + digit / 5 * 52, 41.6, 44.8});
        withPicture(key, pictureName(QStringLiteral("%1键").arg(digit)));
        key->setTitle(QString::number(digit));
        key->setTitleColor(look::white);
        key->titleLabel().setFont(font(20));
        key->setTag(digit++);
    }
}

void IRTelevisionView::addDisc(QPointF middle)
{
    const auto at = [middle](double x, double y, double width, double height) {
        return QRectF(middle + QPointF(x, y), QSizeF(width, height));
    };
    topBoard->addPicture({.frame = at(-92, -92, 92, 92), .name = pictureName("圆盘左上.png")});
    topBoard->addPicture({.frame = at(0, -92, 92, 92), .name = pictureName("圆盘右上.png")});
    topBoard->addPicture({.frame = at(-92, 0, 92, 92), .name = pictureName("圆盘左下.png")});
    topBoard->addPicture({.frame = at(0, 0, 92, 92), .name = pictureName("圆盘右下.png")});
    top = addKey(*topBoard, at(-26, -88, 52, 52));
    bottom = addKey(*topBoard, at(-26, 36, 52, 52));
    left = withPicture(addKey(*topBoard, at(-88, -26, 52, 52)), pictureName("左键"));
    right = withPicture(addKey(*topBoard, at(36, -26, 52, 52)), pictureName("右键"));
    centerr = addKey(*topBoard, at(-32, -32, 64, 64));
    channelCaptions_ = {addCaption(*topBoard, at(-86, -10, 52, 20), "频道"),
                        addCaption(*topBoard, at(34, -10, 52, 20), "频道")};
}

void IRTelevisionView::showMenuKeys(bool inMenu)
{
    withPicture(top, pictureName(inMenu ? "上键" : "音量加"));
    withPicture(bottom, pictureName(inMenu ? "下键" : "音量减"));
    withPicture(centerr, pictureName(inMenu ? "确认键" : "菜单"));
    for (const auto& caption : channelCaptions_)
        caption->setHidden(inMenu);
}

void IRTelevisionView::offerOnlyPower()
{
    for (const auto& part : topBoard->subviews()) {
        part->setUserInteractionEnabled(part == power_tv);
        part->setAlpha(part == power_tv ? 1 : 0.3);
    }
}

void IRTelevisionVC::loadView()
{
    setView(std::make_shared<IRTelevisionView>(wholeScreen()));
}

void IRTelevisionVC::viewDidLoad()
{
    IRDeviceController::viewDidLoad();
    setMenuControl(false);
    if (!controlMode()) {
        keys().offerOnlyPower();
        keys().power_tv->onTap(this, [](Control& power) { power.setSelected(!power.isSelected()); });
        return;
    }
    for (const auto& use : keyUses) {
        (keys().*use.key)->onTap(this, [this, &use] {
            if (const char* key = menuControl_ ? use.inMenu : use.watching)
                sendCommandWithKey(key);
            setMenuControl(use.menuAfterwards.value_or(menuControl_));
        });
    }
    for (const auto& digit : keys().number_buttons)
        digit->onTap(this, &IRTelevisionVC::number);
}

void IRTelevisionVC::viewWillAppear(bool)
{
    keys().power_tv->setSelected(recordedKeys().contains("power"));
}

void IRTelevisionVC::viewWillDisappear(bool)
{
    if (controlMode())
        return;
    if (keys().power_tv->isSelected())
        record({{"power", "POWER"}}, dataFromCmdKey("POWER"));
    else
        record({}, {});
}

void IRTelevisionVC::pullToShowInnerBoard()
{
    LOG("pullToShowInnerBoard");
}

void IRTelevisionVC::setMenuControl(bool inMenu)
{
    menuControl_ = inMenu;
    keys().showMenuKeys(inMenu);
}

// Digits that follow each other closely make one channel. It is sent also when the page is left meanwhile.
void IRTelevisionVC::number(Button& digit)
{
    if (chNumber_ < std::numeric_limits<qint64>::max() / 10)
        chNumber_ = chNumber_ * 10 + digit.tag();
    platform::cancel(numberInputTimer_);
    LOG("scheduledTimerWithTimeInterval");
    numberInputTimer_ = platform::after(this, 1500ms, guard([this] { numberInputTimerEvent(); }));
}

void IRTelevisionVC::numberInputTimerEvent()
{
    sendCommandWithKey("CH", QByteArray::number(std::exchange(chNumber_, 0)));
}

QByteArray IRTelevisionVC::dataFromCmdKey(const QByteArray& key, const QByteArray& value) const
{
    LOG(QString::fromUtf8("sendCommandWithKey:" + key + " value:" + value));
    parser::command command;
    command_set(command, key, value);
    return codeOf(command);
}

void IRTelevisionVC::sendCommandWithKey(const QByteArray& key, const QByteArray& value) const
{
    publish(dataFromCmdKey(key, value));
}

}  // namespace ir
