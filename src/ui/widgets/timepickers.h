#pragma once

#include "ui/kit/label.h"
#include "ui/kit/wheel.h"

#include <span>

namespace ui {

// A row of the pickers below.
class ZuvoPickerCellView : public View {
public:
    explicit ZuvoPickerCellView(const QRectF& frame = {});

    Label& titleLabel() { return *title_; }
    void layoutSubviews() override { title_->setFrame(0, 0, width(), 40); }

private:
    std::shared_ptr<Label> title_;
};

// Wheels of hours and minutes with words between them. A wheel holds its values five times over and returns
// to the middle after each choice, so that it seems to have no end. Any row of a value stands for it.
class TimeWheels : public WheelPicker, public WheelSource {
public:
    struct Column {
        int values;  // 0 for a word
        double width;
        const char* word;
    };

    // Moves a wheel to the same value in its middle.
    void pickerViewLoadedWithComponent(int component, int row);

    int numberOfColumns(WheelPicker&) override { return int(columns_.size()); }
    int numberOfRows(WheelPicker&, int column) override;
    double widthOfColumn(WheelPicker&, int column) override { return columns_[size_t(column)].width; }
    std::shared_ptr<View> viewForRow(WheelPicker&, int row, int column,
                                     const std::shared_ptr<View>& reused) override;
    void didSelectRow(WheelPicker&, int row, int column) override;
    void layoutSubviews() override;
    void paintOver(QPainter& painter) override;

protected:
    TimeWheels(const QRectF& frame, std::span<const Column> columns);

    int value(int column) { return selectedRow(column) % columns_[size_t(column)].values; }
    virtual void chosen() = 0;  // by the user

private:
    std::span<const Column> columns_;
};

// One time of the day.
class ZuvoPickerView : public TimeWheels {
public:
    using RetBlock = std::function<void(int hour, int minute)>;

    explicit ZuvoPickerView(const QRectF& frame = {});
    void pickerSelect(RetBlock block) { retBlock_ = std::move(block); }

protected:
    void chosen() override;

private:
    RetBlock retBlock_;
};

// From one time of the day to another.
class ZuvoMutltiPickerView : public TimeWheels {
public:
    using RetBlock = std::function<void(int beginHour, int endHour, int beginMinute, int endMinute)>;

    explicit ZuvoMutltiPickerView(const QRectF& frame = {});
    void pickerMultiSelect(RetBlock block) { retBlock_ = std::move(block); }

protected:
    void chosen() override;

private:
    RetBlock retBlock_;
};

}  // namespace ui
