#pragma once

#include "linkage/crontime.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/datepicker.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/sheet.h"
#include "ui/widgets/timepickers.h"

// What the editors of times, bookings and timed pushes are made of.
namespace screens {

// A title at the left, its value at the right.
class SLLinkageTimeCell : public ui::TableViewCell {
public:
    explicit SLLinkageTimeCell(Style style = Style::Value, const QString& reuseIdentifier = {});

    ui::Label& titleLabel() { return *title_; }
    ui::Label& detailTitleLabel() { return *detail_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Label> title_, detail_;
};

// Wheels for a point or a period, and below them a table. That shows the rows that are set here, unless the
// page becomes its data source and delegate.
class SLLinkageTimeView : public ui::KRFakeNavigationView,
                          public ui::TableDataSource,
                          public ui::TableDelegate {
public:
    struct Row {
        QString title, value;
        platform::Task tapped;
    };

    explicit SLLinkageTimeView(const QRectF& frame = {});

    ui::TableView& tableView() { return *table_; }
    ui::ZuvoPickerView& pickerView() { return *point_; }
    ui::ZuvoMutltiPickerView& multiPickerView() { return *period_; }

    int sectionType() const { return section_; }
    void setSectionType(int section);  // until then no wheels are seen
    void updateHour(int hour, int minute);
    void updateBeginHour(int beginHour, int beginMinute, int endHour, int endMinute);
    void setRows(QList<Row> rows);

    void layoutSubviews() override;
    int numberOfRowsInSection(ui::TableView&, int) override { return int(rows_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    double heightForHeader(ui::TableView&, int) override { return 20; }
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    std::shared_ptr<ui::ZuvoPickerView> point_;
    std::shared_ptr<ui::ZuvoMutltiPickerView> period_;
    std::shared_ptr<ui::TableView> table_;
    QList<Row> rows_;
    int section_ = 0;
};

// The sheets that the rows of these editors open over the window. Closing one chooses nothing.
using WeekChosen = std::function<void(const linkage::Week& week)>;
void chooseOne(const QString& title, const QStringList& options, const QString& present,
               std::function<void(const QString& option)> chosen);
void chooseDays(const QString& title, const linkage::Week& present, WeekChosen chosen);
// Once (no days), workdays, perhaps every day, or "自定义", which leads on to the days.
struct RepeatChoice {
    QString title{};
    linkage::Week week{};
    bool hasEveryDay = false;
    QString shown{};               // what the row reads, when that doesn't follow from the days
    platform::Task customizing{};  // before the days are asked for
};
void chooseRepeat(const RepeatChoice& present, WeekChosen chosen);

// The time among the conditions that can be chosen.
class SLTimeConditionCell : public ui::TableViewCell {
public:
    explicit SLTimeConditionCell(Style style = Style::Default, const QString& reuseIdentifier = {});

    ui::Button& selectButton() { return *select_; }
    ui::Label& deviceLabel() { return *name_; }
    ui::Button& configButton() { return *config_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Button> select_, config_;
    std::shared_ptr<ui::Label> name_;
};

// Wheels for a delay, which the opener reads from the picker. Closing it is the same as "delete".
class SLLinkageDelayTimeView : public ui::ZuvoDialogBaseView {
public:
    explicit SLLinkageDelayTimeView(const QRectF& frame = screen());

    ui::Label& titleMessage() { return *title_; }
    ui::ZuvoPickerView& pickerView() { return *picker_; }
    ui::Button& cancelButton() { return buttons_->cancelButton(); }
    ui::Button& sureButton() { return buttons_->sureButton(); }

    void showInView(ui::View& host, platform::Task cancelBlock = {}, platform::Task sureBlock = {});
    void updateMinute(int minute, int second);  // rows of the left and the right wheel
    void layoutSubviews() override;

protected:
    double panelHeight() const override { return 255; }
    void closeButtonClick() override { cancelButtonClick(); }

private:
    void cancelButtonClick() { close(cancelBlock_); }
    void sureButtonClick() { close(sureBlock_); }
    void close(platform::Task then);

    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::ZuvoPickerView> picker_;
    std::shared_ptr<ui::ChoiceBar> buttons_;
    platform::Task cancelBlock_, sureBlock_;
};

// Wheels for a date, under a title. Its owner listens to them and to the button.
class SLDateView : public ui::View {
public:
    explicit SLDateView(const QRectF& frame = {});

    ui::Label& titleLabel() { return *title_; }
    ui::Button& closeButton() { return *close_; }
    ui::DatePicker& picker() { return *picker_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::Button> close_;
    std::shared_ptr<ui::DatePicker> picker_;
};

}  // namespace screens
