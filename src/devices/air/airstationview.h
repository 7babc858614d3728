#pragma once

#include "devices/base/krdeviceview.h"
#include "ui/kit/forms.h"
#include "ui/kit/scrollview.h"

#include <QJsonObject>

namespace devices::air {

// One of the things that the station measures.
struct Measure {
    int dpId;
    const char* key;  // in the names of its pictures
    const char* title;
    const char* unit = nullptr;  // a pollution has none, and shows its level instead
    int poorFrom = 0, pollutedFrom = 0;
};

// A measurement in words, and as a picture.
class ASTextView : public ui::View {
public:
    ASTextView(const QRectF& frame, const Measure& measure);

    void updateDpCmd(const QJsonObject& report);  // without a value it is off line
    void offline() { show(none, "离线", 0, 0); }
    void online();                                 // a value that is shown stays
    int airQulity() const { return airQuality_; }  // 1 is good, 3 polluted; 0 for what has no level
    ui::Label& lbl_value() { return *value_; }
    ui::Label& lbl_desc() { return *desc_; }
    ui::Button& btn_chart() { return *chart_; }

private:
    static constexpr auto none = "--";

    void setValue(qint64 value);
    void show(const QString& value, const QString& desc, int level, int picture);

    const Measure& measure_;
    int airQuality_ = 0;
    std::shared_ptr<ui::Label> value_, desc_;
    std::shared_ptr<ui::ImageView> imgV_tip_;
    std::shared_ptr<ui::Button> chart_;
};

// The place for a chart. It has only the way back.
class ASChartView : public ui::View {
public:
    explicit ASChartView(const QRectF& frame);

    ui::Button& btn_text() { return *text_; }
    void reloadData() {}

private:
    std::shared_ptr<ui::Button> text_;
};

// A tile: its text and its chart side by side, of which one is seen.
class ASChartTextView : public ui::ScrollView {
public:
    ASChartTextView(const QRectF& frame, const Measure& measure);

    ASTextView& textView() { return *text_; }
    ASChartView& chartView() { return *chart_; }
    void slideToRight() { setContentOffset({width(), 0}, true); }
    void slideToLeft() { setContentOffset({0, 0}, true); }

private:
    std::shared_ptr<ASTextView> text_;
    std::shared_ptr<ASChartView> chart_;
};

// The air station: a tile for each measurement, one below the other.
class AirStationView : public KRDeviceView {
public:
    explicit AirStationView(const QRectF& frame);

    ui::ScrollView& scrollView() { return *scroll_; }
    const QMap<int, std::shared_ptr<ASChartTextView>>& tiles() const { return tiles_; }  // by data point
    void updateDpCmd(const QJsonObject& report, int dpId);

private:
    std::shared_ptr<ui::ScrollView> scroll_;
    QMap<int, std::shared_ptr<ASChartTextView>> tiles_;
};

}  // namespace devices::air
