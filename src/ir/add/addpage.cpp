#include "ir/add/addpage.h"

#include "cloud/data/error.h"
#include "ir/library/codepackages.h"
#include "ir/remotes/irdevicecontroller.h"
#include "ui/kit/toast.h"

namespace ir {

using namespace ui;

IRAddView::IRAddView(const QRectF& frame) : KRDeviceView(frame)
{
    const auto ground = addPicture(
        {.frame = bounds().translated(0, 50), .name = "ir_device_add_bg.jpg", .mode = ContentMode::Stretch});
    ground->setGrowsWithParent(true);
    sendToBack(*ground);
    setIsLightContent(false);
    fakeNavigationBar().setBackgroundColor(rgb(0x407ECF));
    fakeNavigationBar().titleBgView().setHidden(true);
}

// IRAddPage

IRAddPage::IRAddPage(Device transmitter, const QString& title) : KRDeviceVC(std::move(transmitter))
{
    setTitle(title);
}

void IRAddPage::loadView()
{
    setView(std::make_shared<IRAddView>(wholeScreen()));
    bar()->leftButton().onTap(this, &IRAddPage::backClick);
}

void IRAddPage::viewWillAppear(bool animated)
{
    KRDeviceVC::viewWillAppear(animated);
    if (!title().isEmpty())
        bar()->titleLabel().setText(title());
}

std::shared_ptr<Label> IRAddPage::addText(View& to, LabelForm form)
{
    form.color = look::white;
    form.align |= Qt::AlignHCenter;
    form.align.setFlag(Qt::AlignLeft, false);
    form.shrinks = form.lines == 1;
    return to.addLabel(form);
}

// IRCodeSetPage

IRCodeSetPage::IRCodeSetPage(Device transmitter, Type type, Brand brand)
    : IRAddPage(std::move(transmitter),
                QStringLiteral("添加%1%2遥控器").arg(brand.brand_value, type.type_value)),
      type_(std::move(type)),
      brand_(std::move(brand))
{
}

bool IRCodeSetPage::addRemote(const QString& identifier, const QString& model,
                              const QString& toastWhenFetched)
{
    if (!isOnTop() || (adding_.isUnderWay() && model == chosen_))
        return false;
    auto& remote = added_[model];
    if (remote.uniqueId == 0) {
        remote = {.type = type_.type_value,
                  .brand = brand_.brand_value,
                  .model = model,
                  .protocol = identifier,
                  .epid = device()->epId()};
        if (!remote.insert()) {
            makeToast(*view(), QStringLiteral("添加失败"));
            return false;
        }
    }
    chosen_ = model;
    CodePackage::control(identifier)
        .fetch(adding_.begin().until(guard([=, this](const cloud::Answer& answer) {
            if (model != chosen_)
                return;
            const auto showResult = [=, this] {
                if (!answer.ok)  // the remote is there all the same, and fetches its codes when it is opened
                    cloud::ZuvoError::httpFailureWithInfo(answer.json);
                else if (!toastWhenFetched.isEmpty())
                    makeToast(*view(), toastWhenFetched);
                pushPage(std::make_shared<IRDeviceAddTipVC>(device(), remote));
            };
            isOnTop() ? showResult() : void(whenSeen_ = showResult);
        })));
    return true;
}

void IRCodeSetPage::viewDidAppear(bool animated)
{
    IRAddPage::viewDidAppear(animated);
    if (whenSeen_)
        platform::post(this, std::exchange(whenSeen_, nullptr));
}

// IRDeviceAddTipVC

IRDeviceAddTipVC::IRDeviceAddTipVC(Device transmitter, std::optional<ElecDeivce> added)
    : IRAddPage(std::move(transmitter), "操作结果"), elecDevice_(std::move(added))
{
}

void IRDeviceAddTipVC::viewDidLoad()
{
    struct Result {
        const char *headline, *explanation, *picture, *button, *buttonPicture;
    };
    static const Result success{"完成！", "您成功添加了%1遥控器!", "ir_result_added", "完成添加",
                                "ir_device_add_scan_success.png"};
    static const Result failure{
        "抱歉！",
        "我们还未能支持您的设备，请告诉我们\n您的设备型号，我们的工程师会加紧\n施工，早日连通您的设备！",
        "ir_result_unknown", "返回智能感应器", "ir_device_add_scan_failure.png"};
    const auto& result = resultType() == Success ? success : failure;

    auto& page = *view();
    addText(page, {.frame = {page.width() / 2 - 40, 75, 80, 50}, .text = result.headline, .size = 20});
    addText(page, {.frame = {40, 155, page.width() - 80, 200},
                   .text = QString(result.explanation).replace("%1", deviceName),
                   .size = 13.5,
                   .align = Qt::AlignTop,
                   .lines = 0,
                   .spacing = 4});
    page.addPicture({.frame = {page.width() / 2 - 80, 235, 160, page.height() - 335}, .name = result.picture})
        ->setGrowsWithParent(true);
    const auto sureButton = page.addButton({.frame = {50, page.height() - 80, page.width() - 100, 50},
                                            .title = result.button,
                                            .size = 17,
                                            .background = result.buttonPicture});
    sureButton->setStaysAtBottom(true);
    sureButton->onTap(this, &IRDeviceAddTipVC::sureButtonClick);
}

void IRDeviceAddTipVC::backClick()
{
    returnToTransmitter(*this);
}

void IRDeviceAddTipVC::sureButtonClick()
{
    if (resultType() == Failure)
        return backClick();
    CodePackage::control(elecDevice_->protocol).whenPresent(guard([this] {
        if (const auto page = IRDeviceController::pageOf({device(), *elecDevice_}))
            pushPage(page);
    }));
}

}  // namespace ir
