#include "linkage/ui/statepanels.h"

#include "cloud/data/datasdk.h"
#include "platform/json.h"
#include "ui/kit/forms.h"

namespace linkage {

using namespace ui;

namespace {

// A flag of a data point.
struct Flag {
    const char* key;
    int dpId;
    const char* desc;
};

// Two pictures or two texts.
struct Face {
    const char* normal;
    const char* selected;
};

// One flag with two buttons, which exclude each other; or a button for each flag.
struct Panel {
    const char* title;
    QList<Flag> flags;
    QList<Face> faces;
    int trueButton = 0;  // of the two

    bool hasTwoStates() const { return flags.size() == 1; }
};

const Panel& panelOf(StatePanel kind)
{
    static const QList<Face> alarmOrNot{{"报警", "报警"}, {"正常", "正常"}};
    static const std::map<StatePanel, Panel> panels = {
        {StatePanel::Door,
         {"门磁感应器状态设定",
          {{"alarm", 1, "门磁"}},
          {{"门开.png", "门开_h.png"}, {"门关.png", "门关_h.png"}}}},
        // It reports an alarm as false.
        {StatePanel::GasAlarm, {"燃气报警器状态设定", {{"alarm", 4, "燃气"}}, alarmOrNot, 1}},
        {StatePanel::Infrared, {"滕海红外感应器状态设定", {{"iralarm", 6, "滕海感应器"}}, alarmOrNot}},
        {StatePanel::Socket,
         {"正尚插座状态设定", {{"sw", 6, "插座"}}, {{"on.png", "on_h.png"}, {"off.png", "off_h.png"}}}},
        {StatePanel::Switch,
         {"正尚开关状态设定",
          {{"sw", 1, "灯光1"}, {"sw", 2, "灯光2"}, {"sw", 3, "灯光3"}, {"sw", 4, "灯光4"}},
          QList<Face>(4, {"off.png", "on_h.png"})}},
        {StatePanel::Zerovo,
         {"vud报警状态设定",
          {{"LowValtage", 1, "电量"}, {"Tamp", 4, "防拆"}, {"Alarm", 3, "报警"}},
          {{"正常", "电量低"}, {"正常", "被拆"}, {"正常", "报警"}}}}};
    return panels.at(kind);
}

ButtonForm formOf(const Face& face)
{
    const QRectF frame(0, 0, 60, 60);
    if (QString(face.normal).endsWith(".png"))
        return {.frame = frame, .background = face.normal, .selectedBackground = face.selected};
    return {.frame = frame,
            .title = face.normal,
            .size = 17,
            .color = look::aside,
            .selectedTitle = face.selected,
            .selectedColor = look::blue};
}

}  // namespace

SLDoorSensorConditionView::SLDoorSensorConditionView(const QRectF& frame, StatePanel kind)
    : View(frame), kind_(kind)
{
    const auto& panel = panelOf(kind);
    contentView_ = addView({.fill = rgb(0, 0.8)});
    title_ = contentView_->addLabel(
        {.frame = {5, 5, 150, 45}, .text = panel.title, .size = 18, .color = look::white, .shrinks = true});
    close_ = contentView_->addButton({.frame = {width() - 57.5, 12.5, 30, 30}, .picture = "关闭按钮.png"});
    close_->setTouchMargins({8, 8, 8, 8});
    close_->onTap(this, [this] { closeIconButtonClick(close_.get()); });
    contentView_->addLine({0, 50, width(), 1}, rgb(0xFFFFFF, 0.8));
    for (const auto& face : panel.faces) {
        const auto button = contentView_->addButton(formOf(face));
        buttons_ += button;
        button->setTag(int(buttons_.size()));
        if (panel.hasTwoStates())
            continue;
        button->onTap(this, &SLDoorSensorConditionView::lightClick);
        // Several that look alike say what they stand for.
        button->addLabel({.frame = {0, 62, 60, 18},
                          .text = panel.flags[button->tag() - 1].desc,
                          .size = 12,
                          .color = look::pale,
                          .align = Qt::AlignCenter});
    }
    if (panel.hasTwoStates()) {
        openButton().onTap(this, &SLDoorSensorConditionView::openButtonClick);
        closeButton().onTap(this, &SLDoorSensorConditionView::closeButtonClick);
    }
    showButtons(kind == StatePanel::Switch ? 0 : int(buttons_.size()));
}

void SLDoorSensorConditionView::showButtons(int count)
{
    shown_ = std::min(count, int(buttons_.size()));
    for (const auto& button : buttons_)
        button->setHidden(button->tag() > shown_);
    setNeedsLayout();
}

void SLDoorSensorConditionView::layoutSubviews()
{
    contentView_->setFrame(0, height() - 200, width(), 200);
    for (const auto& button : buttons_) {
        const int place = button->tag();
        button->setCenter(panelOf(kind_).hasTwoStates() ? QPointF(width() * (2 * place - 1) / 4, 115)
                                                        : QPointF(width() * place / (shown_ + 1), 110));
    }
}

void SLDoorSensorConditionView::setAppId(const QString& appId, const QString& epId)
{
    appId_ = appId;
    epId_ = epId;
    if (kind_ == StatePanel::Switch)
        dpList();
}

void SLDoorSensorConditionView::dpList()
{
    cloud::ZuvoDataSDK::sharedDataSDK().listEndpointDp(
        appId_, epId_, guard(asking_.next(), [this](const cloud::Answer& answer) {
            showButtons(int(answer.list("dp_list").value_or(QJsonArray()).size()));
        }));
}

void SLDoorSensorConditionView::select(int index, bool selected)
{
    buttons_[index]->setSelected(selected);
    if (panelOf(kind_).hasTwoStates())
        buttons_[1 - index]->setSelected(!selected);
}

void SLDoorSensorConditionView::setCondition(const Actions& earlier)
{
    const auto& panel = panelOf(kind_);
    for (const auto& action : panel.hasTwoStates() ? earlier.mid(0, 1) : earlier) {
        const auto command = platform::parseJson(action.cmd);
        const auto flag = panel.hasTwoStates()
                              ? panel.flags.begin()
                              : std::ranges::find(panel.flags, action.dest.dp_id, &Flag::dpId);
        if (!command.isObject() || flag == panel.flags.end())
            continue;
        const bool value = platform::boolOf(command[flag->key]);
        if (value || kind_ != StatePanel::Switch)
            select(panel.trueButton + int(flag - panel.flags.begin()), value);
    }
}

void SLDoorSensorConditionView::openButtonClick(Button& button)
{
    select(0, true);
    if (const auto told = openBlock)
        told(button);
}

void SLDoorSensorConditionView::closeButtonClick(Button& button)
{
    select(1, true);
    if (const auto told = closeBlock)
        told(button);
}

void SLDoorSensorConditionView::touchesBegan(Touch& touch)
{
    if (touch.view() != contentView_)
        closeIconButtonClick(nullptr);
}

void SLDoorSensorConditionView::closeIconButtonClick(Button* sender)
{
    const auto& panel = panelOf(kind_);
    Actions result;
    for (int i = 0; i < std::min(shown_, int(panel.flags.size())); ++i) {
        const auto& flag = panel.flags[i];
        result.append(
            {.cmd = platform::textOf(QJsonObject{{flag.key, buttons_[panel.trueButton + i]->isSelected()}}),
             .desc = flag.desc,
             .dest = {appId_, epId_, flag.dpId}});
    }
    const auto kept = hold();  // the owner takes it away
    if (const auto told = closeIconBlock)
        told(sender, result);
}

}  // namespace linkage
