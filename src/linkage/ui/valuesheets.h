#pragma once

#include "ui/kit/slider.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/sheet.h"

// The popups in which the value of one data point is picked. Closing one hands its choice to the close block.
namespace linkage {

// In the strip beside the close button.
std::shared_ptr<ui::Label> addSheetTitle(ui::ZuvoDialogBaseView& sheet);

// A whole number, {"value": 42}; for a condition with its comparison, {"method": ">", "value": 42}.
class ZuvoSliderView : public ui::ZuvoDialogBaseView {
public:
    explicit ZuvoSliderView(const QRectF& frame = screen(), bool compares = false);

    ui::Label& titleLabel() { return *title_; }
    ui::Slider& slider() { return *slider_; }
    ui::Label& valueLabel() { return *value_; }
    void setRange(double minimum, double maximum);  // else from 0 to 100
    void setValue(double value);
    void setUnitStr(const QString& unit);
    void setMethod(const QString& method);  // ">", "=" or "<"; any other text changes nothing

protected:
    double panelHeight() const override { return marks_.isEmpty() ? 140 : 190; }
    void closeButtonClick() override;

private:
    void sliderValueChanged();

    std::shared_ptr<ui::Label> title_, value_;
    std::shared_ptr<ui::Slider> slider_;
    QMap<QString, std::shared_ptr<ui::Button>> marks_;  // by their signs
    QString unitStr_, method_;
};

class ZuvoSliderConditionView : public ZuvoSliderView {
public:
    explicit ZuvoSliderConditionView(const QRectF& frame = screen()) : ZuvoSliderView(frame, true) {}
};

class ZuvoFactorCell : public ui::TableViewCell {
public:
    ZuvoFactorCell();

    ui::Label& titleLabel() { return *title_; }
    ui::Button& statusButton() { return *status_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::Button> status_;
};

// One of some texts, {"factor": text}; nothing while none is chosen.
class ZuvoFactorView : public ui::ZuvoDialogBaseView, public ui::TableDataSource, public ui::TableDelegate {
public:
    ZuvoFactorView(const QRectF& frame, const QStringList& options);

    ui::Label& titleLabel() { return *title_; }
    void setSelectedData(const QString& text);

    int numberOfRowsInSection(ui::TableView&, int) override { return int(dataArray_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    double panelHeight() const override;
    void closeButtonClick() override;

private:
    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::TableView> table_;
    QStringList dataArray_;
    QString selectedData_;
};

}  // namespace linkage
