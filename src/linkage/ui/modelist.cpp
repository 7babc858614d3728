#include "linkage/ui/modelist.h"

#include "cloud/user/account.h"
#include "home/datacache.h"
#include "linkage/ui/modeeditor.h"
#include "screens/callmode.h"
#include "ui/kit/forms.h"
#include "ui/pages/prepareguid.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace linkage {

using namespace ui;
using cloud::userSDK;
using cloud::userToken;
using model::KRMode;

namespace {

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

QString currentMode()
{
    return store().modeCalledForUser(store().userName());
}

void setCurrentMode(const QString& modeId)
{
    store().modeCalledForUser.set(modeId, store().userName());
}

bool looksEqual(const KRMode& a, const KRMode& b)
{
    return a == b && a.desc == b.desc;
}

QString groundWhileCurrent(const KRMode& mode)
{
    static constexpr std::pair<const char*, const char*> words[] = {
        {"回家", "home"}, {"离开", "leave"}, {"睡眠", "sleep"}, {"旅游", "travel"}, {"起床", "getup"}};
    const auto found =
        std::ranges::find_if(words, [&](const auto& word) { return mode.desc.contains(word.first); });
    return QStringLiteral("zuvo_bg_contextual_%1.jpg").arg(found != std::end(words) ? found->second : "home");
}

}  // namespace

KRModeListCell::KRModeListCell()
{
    setSelectionStyle(Selection::None);
    setClipsToBounds(true);
    setBackgroundView(background_ = std::make_shared<ImageView>());
    iconView_ = addPicture({.frame = {10, 8, 45, 45}});
    tick_ = addPicture({.frame = {9, 7, 47, 47}, .name = "main_mode_select.png"});
    nameLabel_ = addLabel({.frame = {80, 15.5, 100, 30}, .size = 16, .shrinks = true});
    current_ = addLabel({.frame = {186, 15.5, 50, 30}, .text = "当前", .color = QColor(31, 237, 254)});
    separator_ =
        addPicture({.frame = {253.5, 17.5, 1, 26}, .name = "分割线.png", .mode = ContentMode::Stretch});
    setting_ = addButton(
        {.frame = {265, 10.5, 40, 40}, .picture = "首页设置按钮.png", .selected = "mode_setting_current"});
}

void KRModeListCell::setMode(const KRMode& mode, bool isCurrent)
{
    nameLabel_->setText(mode.isDefault() ? mode.name() : mode.desc);
    nameLabel_->setTextColor(isCurrent ? Qt::white : Qt::black);
    iconView_->setImage(Image::named(mode.icon()));
    background_->setImage(Image::named(isCurrent ? groundWhileCurrent(mode) : "智能列表条目背景.png"));
    setting_->setSelected(isCurrent);
    for (auto* mark : std::initializer_list<View*>{tick_.get(), current_.get(), separator_.get()})
        mark->setHidden(!isCurrent);
}

void KRModeListVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    called_ = store().modeCalledForUser.observe([this] { redraw(); });
    setUpList("情景模式", Add);
    rereading_.isBusy = [this] { return !wantedModeID_.isEmpty(); };
    PrepareGuid::showModeGuid();
}

void KRModeListVC::update()
{
    load(TellsFailure, hasLoaded_ ? Waiting() : Waiting(*view()));
}

void KRModeListVC::load(Manner manner, const Waiting& waiting)
{
    const auto take = [=, this](const std::optional<home::Modes>& modes, const cloud::Answer& answer) {
        if (!rereading_.mayDraw())
            return;
        const bool isCurrent = modes && !answer.isStored;
        // What was read while the page is open is newer than any stored reply.
        if (modes && (isCurrent || !hasLoaded_) && !std::ranges::equal(modes_, *modes, looksEqual)) {
            modes_ = *modes;
            tableView().reloadData();
        }
        hasLoaded_ |= modes.has_value();
        if (!isCurrent && manner == TellsFailure)
            say(freshOnly(answer));
        ReadingNotice::update(tableView(), isCurrent, [this] { load(TellsFailure, Waiting(*view())); });
        rereading_.ended(isCurrent);
    };
    home::KRDataCache::sharedInstance().modesNamed(waiting.until(guard(rereading_.next(), take)));
}

std::shared_ptr<TableViewCell> KRModeListVC::cellForRow(TableView&, const IndexPath& path)
{
    const auto& mode = modes_[path.row];
    auto row = mode.isDefault()
                   ? rowWith<KRModeListCell>("ModeDefaultCell", {"默认模式\n不能删除", look::softText})
                   : rowWith<KRModeListCell>("ModeNormalCell", screens::deleteButton());
    row->setMode(mode, mode.modeId == (wantedModeID_.isEmpty() ? currentMode() : wantedModeID_));
    row->settingBtn().setTag(path.row);
    row->settingBtn().onTap(this, &KRModeListVC::modify);
    return row;
}

void KRModeListVC::didSelectRow(TableView& table, const IndexPath& path)
{
    if (table.hasOpenRow())  // a tap beside it closes it and does nothing more, as in a list of bookings
        return closeRows();
    const auto mode = modes_[path.row];
    wantedModeID_ = mode.modeId;
    table.reloadData();
    screens::callMode(*this, mode, [this, modeId = mode.modeId](bool ok) {
        if (wantedModeID_ == modeId)
            wantedModeID_.clear();
        if (ok)
            setCurrentMode(modeId);
        else
            rereading_.readNow();  // it may be gone
        tableView().reloadData();
    });
}

void KRModeListVC::deleteTapped(int row)
{
    if (const auto mode = modes_[row]; !mode.isDefault())
        askToDelete("是否删除当前模式", [this, mode] { remove(mode); });
}

void KRModeListVC::remove(const KRMode& mode)
{
    if (deleting_.contains(mode.modeId) || gone_.contains(mode))
        return;
    deleting_ += mode.modeId;
    const auto done = [this, mode, write = rereading_.write()](const cloud::Answer& answer) {
        deleting_ -= mode.modeId;
        if (answer.isConfirmed()) {
            if (currentMode() == mode.modeId)
                setCurrentMode(QLatin1String(""));  // a null one would not be stored
            gone_ += mode;
            redraw();
        } else {
            say(answer);
        }
        rereading_.readNow();  // it may be gone all the same
    };
    userSDK().del_scene(userToken(), mode.modeId, guard(done));
}

void KRModeListVC::redraw()
{
    platform::cancel(soon_);
    if (tableView().hasOpenRow()) {
        soon_ = platform::after(this, 100ms, [this] { redraw(); });
        return;
    }
    for (const auto& one : std::exchange(gone_, {}))
        modes_.removeAll(one);
    tableView().reloadData();
}

void KRModeListVC::navRight()
{
    openEditor(std::make_shared<KRModeAddVC>());
}

void KRModeListVC::modify(Button& button)
{
    if (button.tag() < modes_.size())
        openEditor(std::make_shared<KRModeModifyVC>(modes_[button.tag()]));
}

}  // namespace linkage
