#include "screens/timeviews.h"

#include "ui/kit/forms.h"
#include "ui/widgets/selectsheets.h"

namespace screens {

using namespace ui;
using namespace linkage;
using namespace linkage::SLLinkagePublic;

namespace {

// The wheels hold their numbers five times over: this chooses the middle copy, so that they turn both ways.
void turnTo(TimeWheels& wheels, int hourColumn, int hour, int minute)
{
    wheels.selectRow(hour + 2 * 24, hourColumn, true);
    wheels.selectRow(minute + 2 * 60, hourColumn + 2, true);
}

template <class Chooser, class Selection>
void showChooser(const QString& title, const QStringList& options, const Selection& present,
                 ZuvoSelectBaseView::CloseBlock chosen)
{
    const auto sheet = std::make_shared<Chooser>(Sheet::screen(), options, std::move(chosen));
    sheet->titleLabel().setText(title);
    sheet->setSelectedData(present);
    sheet->showInView(*Window::key());
}

std::shared_ptr<ImageView> groundOf(const char* picture)
{
    auto ground = std::make_shared<ImageView>();
    dress(*ground, PictureForm{.name = picture, .mode = ContentMode::Stretch});
    return ground;
}

}  // namespace

// SLLinkageTimeCell

SLLinkageTimeCell::SLLinkageTimeCell(Style style, const QString& reuseIdentifier)
    : TableViewCell(style, reuseIdentifier)
{
    title_ = addLabel({.frame = {8, 0, 80, 44}, .size = 14});
    detail_ = addLabel({.size = 12, .color = look::detail, .align = Qt::AlignRight, .shrinks = true});
}

void SLLinkageTimeCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    detail_->setFrame(88, 0, width() - 88 - 28, 44);
}

// SLLinkageTimeView

SLLinkageTimeView::SLLinkageTimeView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    setBackgroundColor(look::sheetGround);
    point_ = add<ZuvoPickerView>();
    point_->setHidden(true);
    period_ = add<ZuvoMutltiPickerView>();
    period_->setHidden(true);
    table_ = add<TableView>();
    table_->setBackgroundColor(look::formGround);
    table_->setScrollEnabled(false);
    table_->setDataSource(this);
    table_->setDelegate(this);
}

void SLLinkageTimeView::layoutSubviews()
{
    KRFakeNavigationView::layoutSubviews();
    point_->setFrame(0, 84, width(), 180);
    period_->setFrame(point_->frame());
    table_->setFrame(0, 264, width(), 105);
}

void SLLinkageTimeView::setSectionType(int section)
{
    section_ = section;
    point_->setHidden(section != TimePoint);
    period_->setHidden(section == TimePoint);
}

void SLLinkageTimeView::updateHour(int hour, int minute)
{
    turnTo(*point_, 0, hour, minute);
}

void SLLinkageTimeView::updateBeginHour(int beginHour, int beginMinute, int endHour, int endMinute)
{
    turnTo(*period_, 0, beginHour, beginMinute);
    turnTo(*period_, 5, endHour, endMinute);
}

void SLLinkageTimeView::setRows(QList<Row> rows)
{
    rows_ = std::move(rows);
    table_->reloadData();
}

std::shared_ptr<TableViewCell> SLLinkageTimeView::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<SLLinkageTimeCell>("timeCell");
    cell->setAccessoryType(TableViewCell::Accessory::Disclosure);
    cell->titleLabel().setText(rows_[path.row].title);
    cell->detailTitleLabel().setText(rows_[path.row].value);
    return cell;
}

void SLLinkageTimeView::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (const auto tapped = rows_.value(path.row).tapped)
        tapped();
}

// The choosers

void chooseOne(const QString& title, const QStringList& options, const QString& present,
               std::function<void(const QString& option)> chosen)
{
    showChooser<ZuvoSingleSelectView>(title, options, present,
                                      [chosen](const QStringList& one) { chosen(one.value(0)); });
}

void chooseDays(const QString& title, const Week& present, WeekChosen chosen)
{
    showChooser<ZuvoMultiSelectView>(title, type2WeekData(everyDay), type2WeekData(present),
                                     [chosen](const QStringList& days) { chosen(weekData2Type(days)); });
}

void chooseRepeat(const RepeatChoice& present, WeekChosen chosen)
{
    QList<Week> fixed{{}, workdays};
    if (present.hasEveryDay)
        fixed += everyDay;
    QStringList options;
    for (const auto& week : fixed)
        options += repeatText(week, true);
    options += timeRepeatType2String(OnChosenDays);
    const auto shown =
        present.shown.isEmpty() ? repeatText(present.week, present.hasEveryDay) : present.shown;
    chooseOne(present.title, options, options.contains(shown) ? shown : options.last(),
              [=](const QString& option) {
                  if (option != options.last())
                      return chosen(fixed.value(options.indexOf(option)));
                  if (present.customizing)
                      present.customizing();
                  chooseDays(present.title, present.week, chosen);
              });
}

// SLTimeConditionCell

SLTimeConditionCell::SLTimeConditionCell(Style style, const QString& reuseIdentifier)
    : TableViewCell(style, reuseIdentifier)
{
    setBackgroundView(groundOf("智能列表条目背景.png"));
    setSelectedBackgroundView(groundOf("智能列表条目背景_h.png"));
    select_ = addButton({.frame = {8, 11, 40, 40}, .picture = "选中3.png", .selected = "选中3_h.png"});
    name_ = addLabel({.frame = {58, 15, 100, 30}, .text = "时间条件", .shrinks = true});
    config_ = addButton({.picture = "首页设置按钮.png"});
}

void SLTimeConditionCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    config_->setFrame(width() - 50, 13, 36, 36);
}

// SLLinkageDelayTimeView

SLLinkageDelayTimeView::SLLinkageDelayTimeView(const QRectF& frame) : ZuvoDialogBaseView(frame)
{
    closeButton().setHidden(true);
    horizontalLine().setHidden(true);  // the buttons bring their own
    auto& panel = popUpBgView();
    title_ = panel.addLabel({.text = "定时器", .size = 14, .align = Qt::AlignCenter, .shrinks = true});
    picker_ = panel.add<ZuvoPickerView>();
    buttons_ = panel.add<ChoiceBar>("确定", "删除");
    buttons_->setBackgroundColor(look::white);
    cancelButton().onTap(this, &SLLinkageDelayTimeView::cancelButtonClick);
    sureButton().onTap(this, &SLLinkageDelayTimeView::sureButtonClick);
}

void SLLinkageDelayTimeView::showInView(View& host, platform::Task cancelBlock, platform::Task sureBlock)
{
    cancelBlock_ = std::move(cancelBlock);
    sureBlock_ = std::move(sureBlock);
    show(host, true);
}

void SLLinkageDelayTimeView::updateMinute(int minute, int second)
{
    picker_->selectRow(minute, 0, true);
    picker_->selectRow(second, 2, true);
}

void SLLinkageDelayTimeView::layoutSubviews()
{
    ZuvoDialogBaseView::layoutSubviews();
    title_->setFrame(20, 20, width() - 40, 25);
    picker_->setFrame(0, 45, width(), 180);
    buttons_->place();
}

void SLLinkageDelayTimeView::close(platform::Task then)
{
    if (fadeOut() && then)
        then();
}

// SLDateView

SLDateView::SLDateView(const QRectF& frame) : View(frame)
{
    setBackgroundColor(look::aside);
    picker_ = add<DatePicker>();
    title_ =
        addLabel({.frame = {5, 5, 120, 40}, .text = "2014年10月13日", .color = look::white, .shrinks = true});
    close_ = addButton({.title = "关闭", .color = look::white});
}

void SLDateView::layoutSubviews()
{
    close_->setFrame(width() - 50, 5, 40, 40);
    picker_->setFrame(0, 40, width(), height() - 50);
}

}  // namespace screens
