// The application's own popups, bars and placeholders.
#include "ui/demo/examples.h"

#include "ui/kit/look.h"
#include "ui/kit/window.h"
#include "ui/widgets/alerts.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/prompts.h"
#include "ui/widgets/selectsheets.h"
#include "ui/widgets/styles.h"
#include "ui/widgets/tips.h"
#include "ui/widgets/waitsheets.h"

namespace demo {
namespace {

using Tell = std::function<void(const QString&)>;

// Shows the last answer at the top of the page.
Tell answers(Examples& page)
{
    page.heading("刚才的回答");
    return [life = page.note("还没有")->weak_from_this()](const QString& text) {
        if (const auto label = std::static_pointer_cast<ui::Label>(life.lock()))
            label->setText(text);
    };
}

ui::View& window()
{
    return *ui::Window::key();
}

}  // namespace

void questions(Examples& page)
{
    const auto tell = answers(page);
    const auto saying = [tell](const QString& text) { return [tell, text] { tell(text); }; };
    const auto typed = [tell](const QString& text) {
        tell("输入了 " + QString::number(text.size()) + " 个字符");
    };
    page.heading("确认与通知");
    page.action("删除设备", [saying] {
        auto alert = std::make_shared<ui::ZuvoAlertView>();
        alert->titleMessage().setText("是否删除该设备？");
        alert->subTitleMessage().setText("删除后需要重新添加");
        alert->showInView(window(), saying("已取消"), saying("已删除"));
    });
    page.action("升级固件", [saying] {
        auto alert = std::make_shared<ui::ZuvoAlertView>();
        alert->titleMessage().setText("发现新的固件版本");
        alert->subMutiMessage().setText(
            "升级大约需要三分钟，请不要断开主机的电源，也不要关闭手机的无线网络。");
        alert->setIsModal(true);
        alert->showInView(window(), saying("以后再说"), saying("开始升级"));
    });
    page.action("只有一个按钮", [saying] {
        auto alert = std::make_shared<ui::ZuvoSingleAlertView>();
        alert->subMutiMessage().setText("一氧化碳浓度过高，请立即开窗通风！");
        alert->showInView(window(), saying("知道了"));
    });
    page.heading("输入");
    page.action("无线网络密码", [saying, typed] {
        ui::KRPwdAlertView::showInView(window(), "我的家 5G", saying("已取消"), typed);
    });
    page.action("主机密码", [saying, typed] {
        auto dialog = std::make_shared<ui::ZuvoDialog>();
        dialog->messageLabel().setText("客厅的主机");
        dialog->setGwAbility(1);
        dialog->showInView(saying("已取消"), typed);
    });
    page.action("一段文字", [tell] {
        auto sheet = std::make_shared<ui::ZuvoTextFieldView>();
        sheet->textField().setText("回家模式");
        sheet->setCloseBlock([tell](const QJsonObject& result) { tell(result["string"].toString("空的")); });
        sheet->showInView(window());
    });
}

void waits(Examples& page)
{
    const auto tell = answers(page);
    const auto closed = [tell](bool byPage) { tell(byPage ? "页面关闭" : "自己关闭"); };
    page.heading("加载");
    using Loading = ui::ZuvoLoadingView;
    const std::pair<const char*, Loading::Type> kinds[] = {{"正在加载", Loading::Loading},
                                                           {"正在清理", Loading::Cleaning},
                                                           {"正在升级", Loading::Upgrading},
                                                           {"已是最新", Loading::Newest},
                                                           {"已恢复出厂设置", Loading::WasReset}};
    for (const auto& [name, kind] : kinds) {
        page.action(name, [kind = kind, tell] {
            Loading::showInView(window(), kind, 2, [tell](bool) { tell("结束"); });
        });
    }
    page.action("可转到后台", [tell] {
        auto notice = std::make_shared<ui::ZuvoBgAlertView>();
        notice->subTitleMessage().setText("正在恢复出厂设置...");
        notice->showInView(window(), [tell] { tell("在后台继续"); });
    });
    page.heading("计时");
    page.action("正计时",
                [closed] { std::make_shared<ui::ZuvoCountUpView>()->showInView(window(), closed); });
    page.action("倒计时", [closed] {
        auto sheet = std::make_shared<ui::ZuvoCountDownView>();
        sheet->setTimeCount(10);
        sheet->showInView(window(), closed);
    });
    page.action("下载进度", [closed] {
        auto sheet = std::make_shared<ui::ZuvoCountUpView>();
        sheet->setIsShowCloseButton(false);
        sheet->showInView(window(), closed);
        for (int part = 1; part <= 4; ++part) {
            platform::after(sheet.get(), std::chrono::seconds(part),
                            [sheet = sheet.get(), part] { sheet->setProgress(part / 4.0); });
        }
    });
}

void choices(Examples& page)
{
    const auto tell = answers(page);
    const auto chosen = [tell](const QStringList& texts) {
        tell(texts.isEmpty() ? "没有选择" : texts.join("、"));
    };
    page.heading("文字");
    page.action("单选", [chosen] {
        auto sheet = std::make_shared<ui::ZuvoSingleSelectView>(
            ui::Sheet::screen(), QStringList{"只执行一次", "工作日", "每天", "自定义"}, chosen);
        sheet->titleLabel().setText("重复");
        sheet->setSelectedData("工作日");
        sheet->showInView(window());
    });
    page.action("多选", [chosen] {
        auto sheet = std::make_shared<ui::ZuvoMultiSelectView>(
            ui::Sheet::screen(), QStringList{"周一", "周二", "周三", "周四", "周五", "周六", "周日"}, chosen);
        sheet->titleLabel().setText("自定义");
        sheet->setSelectedData({"周一", "周三"});
        sheet->showInView(window());
    });
    page.heading("主机");
    const auto choose = [tell](const std::vector<ui::ZuvoAutoDialog::Hub>& hubs) {
        auto dialog = std::make_shared<ui::ZuvoAutoDialog>();
        dialog->showMyZuvo(hubs, [tell](const QString& gwId) { tell("主机 " + gwId); });
        window().addSubview(dialog);
        dialog->loadUiConfig();
    };
    page.action("选择主机", [choose] { choose({{"A1", "客厅的主机"}, {"B2", "书房的主机"}}); });
    page.action("没有主机", [choose] { choose({}); });
    page.heading("消息");
    const auto message = [&page, tell](const QString& name, void (*fill)(ui::ZuvoAutoDialog&)) {
        page.action(name, [=] {
            auto dialog = std::make_shared<ui::ZuvoAutoDialog>();
            dialog->whichBgAction(ui::ZuvoAutoDialog::Message);
            fill(*dialog);
            dialog->setReturnRightBtnAction([tell] { tell("确定"); });
            window().addSubview(dialog);
            dialog->loadUiConfig();
        });
    };
    message("放弃设置", [](ui::ZuvoAutoDialog& dialog) {
        dialog.setBackWarningTitle("您还没有保存，确定放弃当前的设置吗？");
    });
    message("更换滤网",
            [](ui::ZuvoAutoDialog& dialog) { dialog.setWarningTitle("滤网已使用 180 天，请及时更换。"); });
    message("没有标题", [](ui::ZuvoAutoDialog& dialog) {
        dialog.noTitleAndTab();
        dialog.setSignTitle("设备已添加到主机");
        dialog.oneButton();
    });
}

void bars(Examples& page)
{
    const auto bar = [&](const QString& title) {
        auto made = page.block(std::make_shared<ui::KRFakeNavigationBar>(QRectF(0, 0, 0, 64)));
        made->titleLabel().setText(title);
        auto more = std::make_shared<ui::Button>();
        more->setImage(ui::Image::named("更多按钮"));
        made->addRightButton(more);
        return made;
    };
    page.heading("顶栏");
    bar("浅色");
    auto blue = bar("蓝色");
    auto* status = ui::Window::key();
    const auto style = status->statusBar();
    blue->setIsLightContent(false);
    status->setStatusBar(style);  // the page's own bar keeps its dark one
    blue->rightButton()->setImage(ui::Image::named("S【设备管理】$更多按钮白色"));
    auto clear = bar("透明");
    clear->setBarStyle(ui::KRFakeNavigationBar::Style::Transparent);
    clear->setBackgroundColor(ui::look::green);

    page.heading("表单");
    auto name = page.block(std::make_shared<ui::ZuvoTextField>(QRectF(0, 0, 0, 44)));
    name->setPlaceholder("手机号码");
    name->rightLabel().setText("仅限大陆");
    auto password = page.block(std::make_shared<ui::ZuvoTextField>(QRectF(0, 0, 0, 44)));
    password->setText("secret");
    password->setSecureTextEntry(true);
    password->rightLabel().setHidden(true);
    password->rightButton().setImage(ui::Image::named("F【Ostrel引导】$密码不可见"));
    for (const char* color : {"blue", "green", "gray"}) {
        auto button = ui::buttonWithColor(color);
        button->setFrame(0, 0, 0, 44);
        page.block(button);
        button->setTitle(color);
    }
}

void tips(Examples& page)
{
    const auto stage = [&](const QString& name) {
        page.heading(name);
        auto box = page.block(std::make_shared<ui::View>(QRectF(0, 0, 0, 220)));
        box->setBackgroundColor(ui::look::ground);
        return box;
    };
    ui::KRDataTipView::showInView(*stage("没有数据"), ui::KRDataTipView::NoData);
    ui::KRDataTipView::showInView(*stage("没有网络"), ui::KRDataTipView::NoNetwork);
    ui::KRDataTipView::showInView(*stage("可以购买"), ui::KRDataTipView::Buy, "还没有购买任何服务");
    auto menu = std::make_shared<ui::KRPopoverView>();
    auto box = stage("菜单");
    for (const char* title : {"分享设备", "修改名称", "删除设备"})
        menu->addItemWithTarger(&page, [] {}, title);
    box->addSubview(menu);
}

}  // namespace demo
