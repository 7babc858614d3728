#include "ui/kit/wheel.h"

#include "platform/notifications.h"
#include "ui/kit/font.h"
#include "ui/kit/gesture.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"
#include "ui/kit/touches.h"

#include <QLinearGradient>

namespace ui {

std::shared_ptr<View> WheelSource::viewForRow(WheelPicker& picker, int row, int column,
                                              const std::shared_ptr<View>& reused)
{
    auto label = std::dynamic_pointer_cast<Label>(reused);
    if (!label) {
        label = std::make_shared<Label>();
        label->setFont(font(18));
        label->setTextColor(look::text);
        label->setAlignment(Qt::AlignCenter);
    }
    label->setText(titleForRow(picker, row, column));
    return label;
}

// One column. Its rows lie below each other from 0 on, and its bounds move over them; only rows in sight have
// a view.
class WheelPicker::Wheel : public View {
public:
    Wheel(WheelPicker& picker, int column) : picker_(picker), column_(column)
    {
        pan_ = recognise<PanGesture>([this](Gesture&) { panned(); }, PanGesture::Axis::Vertical);
    }

    bool isWheel() const { return rows_ > 1; }  // or else a word between the others
    bool isTurned() const { return isTurned_; }
    int selected() const { return isTurned_ ? nearest() : selected_; }
    double givenWidth() const { return givenWidth_; }
    double rowHeight() const { return rowHeight_; }

    void reload()
    {
        const int before = selected();
        stop();
        for (auto& [row, cell] : cells_)
            cell->removeFromSuperview();
        cells_.clear();
        spare_.clear();
        auto* source = picker_.source_.get();
        rows_ = source ? std::max(0, source->numberOfRows(picker_, column_)) : 0;
        rowHeight_ = source ? std::max(1.0, source->heightOfRows(picker_, column_)) : 40;
        givenWidth_ = source ? source->widthOfColumn(picker_, column_) : 0;
        selected_ = std::clamp(before, rows_ ? 0 : -1, rows_ - 1);
        show(std::max(0, selected_) * rowHeight_);
    }

    void select(int row, bool animated)
    {
        if (rows_ == 0)
            return;
        stop();
        selected_ = std::clamp(row, 0, rows_ - 1);
        const double to = selected_ * rowHeight_;
        if (!animated || !window())
            return show(to);
        moving_ = tween(this, 300ms, [this, from = offset_, to](double t) { show(from + (to - from) * t); });
    }

    // Ends its way on the row that is in the band now.
    void comeToRest()
    {
        if (!isTurned_)
            return;
        const int row = nearest();
        show(row * rowHeight_);
        chosen(row);
    }

    void touchesBegan(Touch&) override
    {
        caught_ = picker_.isEnabled() && isTurned_;
        if (caught_)
            keep();
    }
    void touchesEnded(Touch& touch) override
    {
        if (std::exchange(caught_, false))
            return settle(0);
        if (!picker_.isEnabled() || rows_ == 0)
            return;
        if (QLineF(touch.start, touch.position).length() > 8)
            return;  // a drag that was of no use here
        const int row = int(std::floor(touch.location(*this).y() / rowHeight_));
        if (row >= 0 && row < rows_ && row != selected_)
            rollTo(row, 300ms);
    }
    void touchesCancelled(Touch&) override
    {
        if (std::exchange(caught_, false) && pan_->state() != Gesture::State::Possible)
            settle(0);
    }

    bool wheel(QPointF delta, QPointF) override
    {
        if (!picker_.isEnabled() || rows_ == 0 || delta.y() == 0)
            return false;
        keep();
        show(std::clamp(offset_ - delta.y(), 0.0, (rows_ - 1) * rowHeight_));
        moving_ = platform::after(this, 150ms, [this] { settle(0); });
        return true;
    }

protected:
    void boundsChanged(const QRectF& old) override
    {
        if (old.size() != bounds().size())
            show(offset_);
    }

private:
    int nearest() const { return std::clamp(int(std::lround(offset_ / rowHeight_)), 0, rows_ - 1); }

    void stop()
    {
        platform::cancel(std::exchange(moving_, 0));
        isTurned_ = false;
    }

    // It stands still in the user's hand.
    void keep()
    {
        stop();
        isTurned_ = true;
    }

    void panned()
    {
        if (rows_ == 0)
            return;
        if (!picker_.isEnabled()) {
            if (isTurned_ && moving_ == 0)
                settle(0);  // it was taken out of the user's hand
            return;
        }
        switch (pan_->state()) {
            case Gesture::State::Began:
            case Gesture::State::Changed: {
                caught_ = false;
                keep();
                // Past its ends it follows at half the way.
                const double way = pan_->translation(*this).y();
                const bool past = offset_ < 0 || offset_ > (rows_ - 1) * rowHeight_;
                pan_->setTranslation(QPointF(), *this);
                return show(offset_ - (past ? way / 2 : way));
            }
            case Gesture::State::Ended:
                return settle(-pan_->velocity(*this).y());
            default:
                return settle(0);
        }
    }

    // Rolls on with the speed it has, as far as that carries it, and comes to rest on a row.
    void settle(double speed)
    {
        constexpr double carries = 0.3;  // seconds of the first speed
        const int row = int(std::lround((offset_ + speed * carries) / rowHeight_));
        rollTo(row, std::abs(speed) < 100 ? 250ms : 1200ms);
    }

    void rollTo(int row, Ms time)
    {
        keep();
        row = std::clamp(row, 0, rows_ - 1);
        const double from = offset_, way = row * rowHeight_ - from;
        if (std::abs(way) < 2 * rowHeight_)
            time = std::min<Ms>(time, 300ms);
        const auto step = [this, from, way](double t) {
            constexpr double fading = 4;
            show(from + way * (1 - std::exp(-fading * t)) / (1 - std::exp(-fading)));
        };
        moving_ = tween(this, time, step, [this, row] { chosen(row); }, Curve::Linear);
    }

    void chosen(int row)
    {
        const auto self = shared_from_this();
        const auto picker = picker_.shared_from_this();  // the source may let go of it
        stop();
        selected_ = row;
        if (auto* source = picker_.source_.get())
            source->didSelectRow(picker_, row, column_);
        if (!picker_.isTurning())
            picker_.send(Event::ValueChanged);
    }

    void show(double offset)
    {
        offset_ = offset;
        const double top = offset - (height() - rowHeight_) / 2;
        withoutAnimation([&] {
            setBounds(QRectF(0, top, width(), height()));
            fill(std::max(0, int(std::floor(top / rowHeight_))),
                 std::min(rows_ - 1, int(std::ceil((top + height()) / rowHeight_)) - 1));
        });
    }

    void fill(int first, int last)
    {
        auto* source = picker_.source_.get();
        for (auto cell = cells_.begin(); cell != cells_.end();) {
            if (cell->first >= first && cell->first <= last) {
                ++cell;
                continue;
            }
            spare_.push_back(cell->second);
            cell->second->setHidden(true);
            cell = cells_.erase(cell);
        }
        for (int row = first; source && width() > 0 && row <= last; ++row) {
            auto& cell = cells_[row];
            if (!cell)
                cell = makeCell(*source, row);
            cell->setFrame(QRectF(0, row * rowHeight_, width(), rowHeight_));
            const auto& content = cell->subviews().front();
            if (cell->tag() == fillsCell)
                content->setFrame(cell->bounds());
        }
    }

    std::shared_ptr<View> makeCell(WheelSource& source, int row)
    {
        std::shared_ptr<View> cell, reused;
        if (!spare_.empty()) {
            cell = spare_.back();
            spare_.pop_back();
            reused = cell->subviews().front();
            cell->setHidden(false);
        } else {
            cell = add<View>();
        }
        auto content = source.viewForRow(picker_, row, column_, reused);
        if (!content)
            content = std::make_shared<View>();
        if (content != reused) {
            if (reused)
                reused->removeFromSuperview();
            cell->addSubview(content);
            cell->setTag(content->bounds().isEmpty() ? fillsCell : 0);
        }
        return cell;
    }

    static constexpr int fillsCell = 1;

    WheelPicker& picker_;
    const int column_;
    std::shared_ptr<PanGesture> pan_;
    std::map<int, std::shared_ptr<View>> cells_;
    std::vector<std::shared_ptr<View>> spare_;
    int rows_ = 0;
    int selected_ = 0;
    double rowHeight_ = 40;
    double givenWidth_ = 0;
    double offset_ = 0;  // of the row in the band
    platform::TimerId moving_ = 0;
    bool isTurned_ = false;  // by the user, and not yet at rest
    bool caught_ = false;    // a finger has stopped it
};

WheelPicker::WheelPicker(const QRectF& frame) : Control(frame), line_(look::line)
{
    setBackgroundColor(Qt::white);
    setClipsToBounds(true);
    hasPaintOver = true;
    // A touch elsewhere accepts the rows that are in the band, since the user sees them there.
    landing_ = platform::observe(touchLanded, [this](const platform::Notice& notice) {
        const auto touched = std::any_cast<std::shared_ptr<View>>(notice.object);
        if (touched && !touched->isInside(*this))
            comeToRest();
    });
}

WheelPicker::~WheelPicker()
{
    for (const auto& wheel : wheels_)
        wheel->removeFromSuperview();
}

void WheelPicker::setSource(Delegate<WheelSource> source)
{
    source_ = source;
    loaded_ = false;
    setNeedsLayout();
}

void WheelPicker::load()
{
    if (std::exchange(loaded_, true))
        return;
    const size_t columns = source_ ? size_t(std::max(0, source_->numberOfColumns(*this))) : 0;
    while (wheels_.size() > columns) {
        wheels_.back()->removeFromSuperview();
        wheels_.pop_back();
    }
    while (wheels_.size() < columns) {
        wheels_.push_back(std::make_shared<Wheel>(*this, int(wheels_.size())));
        addSubview(wheels_.back());
    }
    for (const auto& wheel : wheels_)
        wheel->reload();
}

void WheelPicker::reload()
{
    loaded_ = false;
    load();
    setNeedsLayout();
}

void WheelPicker::reloadColumn(int column)
{
    if (auto* turned = wheel(column))
        turned->reload();
    setNeedsLayout();
}

WheelPicker::Wheel* WheelPicker::wheel(int column)
{
    load();
    return column >= 0 && column < int(wheels_.size()) ? wheels_[size_t(column)].get() : nullptr;
}

int WheelPicker::numberOfColumns()
{
    load();
    return int(wheels_.size());
}

int WheelPicker::selectedRow(int column)
{
    const auto* asked = wheel(column);
    return asked ? asked->selected() : -1;
}

bool WheelPicker::isTurning() const
{
    return std::ranges::any_of(wheels_, &Wheel::isTurned);
}

void WheelPicker::comeToRest()
{
    const auto self = weak_from_this().lock();  // who hears of the choice may let go of it
    const auto wheels = wheels_;
    for (const auto& wheel : wheels)
        wheel->comeToRest();
}

void WheelPicker::selectRow(int row, int column, bool animated)
{
    if (auto* turned = wheel(column))
        turned->select(row, animated);
}

void WheelPicker::layoutSubviews()
{
    load();
    double given = 0;
    int sharing = 0;
    for (const auto& wheel : wheels_) {
        given += wheel->givenWidth();
        sharing += wheel->givenWidth() <= 0;
    }
    const double share = sharing ? std::max(0.0, width() - given) / sharing : 0;
    double x = (width() - given - share * sharing) / 2;
    for (const auto& wheel : wheels_) {
        const double wide = wheel->givenWidth() > 0 ? wheel->givenWidth() : share;
        wheel->setFrame(QRectF(x, 0, wide, height()));
        x += wide;
    }
}

// A wheel's numbers are narrow, and the words between them are part of what the user sees as the wheel.
std::shared_ptr<View> WheelPicker::hitTest(QPointF point)
{
    if (!View::hitTest(point))
        return nullptr;
    std::shared_ptr<View> hit;
    for (const auto& wheel : wheels_) {
        if (wheel->isWheel() && (!hit || wheel->frame().left() <= point.x()))
            hit = wheel;
    }
    return hit ? hit : shared_from_this();
}

void WheelPicker::setLineColor(const QColor& color)
{
    line_ = color;
    setNeedsDisplay();
}

QRectF WheelPicker::bandRect() const
{
    const double high = wheels_.empty() ? 40 : wheels_.front()->rowHeight();
    return QRectF(0, (height() - high) / 2, width(), high);
}

void WheelPicker::paintOver(QPainter& painter)
{
    const QRectF band = bandRect();
    if (QColor solid = backgroundColor(); solid.isValid() && solid.alpha() > 0) {
        QColor clear = solid;
        solid.setAlphaF(solid.alphaF() * 0.9F);
        clear.setAlphaF(clear.alphaF() * 0.25F);
        const auto fade = [&](double edge, double inner) {
            QLinearGradient cover(0, edge, 0, inner);
            cover.setColorAt(0, solid);
            cover.setColorAt(1, clear);
            painter.fillRect(QRectF(QPointF(0, edge), QPointF(width(), inner)).normalized(), cover);
        };
        fade(0, band.top());
        fade(height(), band.bottom());
    }
    painter.fillRect(QRectF(0, band.top() - 0.5, width(), 1), line_);
    painter.fillRect(QRectF(0, band.bottom() - 0.5, width(), 1), line_);
}

}  // namespace ui
