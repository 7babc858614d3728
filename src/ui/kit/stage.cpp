#include "ui/kit/stage.h"

#include "ui/kit/controller.h"
#include "ui/kit/window.h"

namespace ui {

// Carries a page, so that the page's own place, look and touches stay as the page has set them.
class Stage::Sheet : public View {
public:
    Sheet(const QRectF& frame, const std::shared_ptr<View>& page) : View(frame)
    {
        page->setFrame(bounds());
        addSubview(page);
    }

    void setShadow(bool shadow) { shadow_ = shadow; }

    void paint(QPainter& painter) override
    {
        if (!shadow_)
            return;
        // A stretched picture, drawn plainly, takes far less time than a gradient.
        static const QImage shadow = [] {
            QImage image(18, 1, QImage::Format_ARGB32_Premultiplied);
            for (int x = 0; x < image.width(); ++x)
                image.setPixelColor(x, 0, QColor(0, 0, 0, 50 * (x + 1) / image.width()));
            return image;
        }();
        painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
        painter.drawImage(QRectF(-9, 0, 9, height()), shadow);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
    }

protected:
    void boundsChanged(const QRectF&) override
    {
        for (const auto& page : subviews())
            page->setFrame(bounds());
    }

private:
    bool shadow_ = false;
};

Stage::Stage(const QRectF& frame) : View(frame)
{
    setClipsToBounds(true);
}

// The page that this stage belongs to; none when it is the window's.
Controller* Stage::owner() const
{
    auto* above = nextResponder();
    while (above && !dynamic_cast<Controller*>(above))
        above = above->nextResponder();
    return static_cast<Controller*>(above);
}

void Stage::show(const std::shared_ptr<Controller>& page, Slide slide, platform::Task done)
{
    next_ = Turn{page, slide};
    if (done)
        done_.push_back(std::move(done));
    settle();
}

void Stage::settle()
{
    if (changing_)
        return;
    const auto self = shared_from_this();
    changing_ = true;
    finish();
    while (next_) {
        begin(*std::exchange(next_, std::nullopt));
        if (!sliding_ || next_)
            finish();
    }
    changing_ = false;
}

void Stage::begin(const Turn& turn)
{
    if (turn.page == page_)
        return;
    const auto* above = owner();
    const auto isSeen = [above] { return !above || above->isShown(); };
    const bool slides = turn.slide != Slide::None && page_ && turn.page && isSeen() && window();
    leaving_ = std::exchange(page_, turn.page);
    leavingSheet_ = std::exchange(sheet_, nullptr);
    if (leaving_) {
        if (auto* shownIn = window())
            shownIn->cancelTouches(*leavingSheet_);
        leavingSheet_->endEditing();
        leaving_->beginAppearance(false, slides);
    }
    if (page_) {
        sheet_ = std::make_shared<Sheet>(QRectF(QPointF(), bounds().size()), page_->view());
        if (isSeen())
            page_->beginAppearance(true, slides);
        const bool below = turn.slide == Slide::Back || turn.slide == Slide::Down;
        insertSubview(sheet_, below ? 0 : int(subviews().size()));
    }
    if (slides && isSeen() && !next_)
        move(turn.slide);
}

void Stage::move(Slide slide)
{
    sliding_ = true;
    const auto aside = [this](double x, double y) {
        return QTransform::fromTranslate(x * width(), y * height());
    };
    QTransform from, to;  // where the new page comes from, and where the old one goes
    switch (slide) {
        case Slide::Forward:
            from = aside(1, 0);
            to = aside(-1.0 / 3, 0);
            sheet_->setShadow(true);
            break;
        case Slide::Back:
            from = aside(-1.0 / 3, 0);
            to = aside(1, 0);
            leavingSheet_->setShadow(true);
            break;
        case Slide::Up:
            from = aside(0, 1);
            break;
        case Slide::Down:
            to = aside(0, 1);
            break;
        case Slide::None:
            break;
    }
    sheet_->setUserInteractionEnabled(false);
    leavingSheet_->setUserInteractionEnabled(false);
    withoutAnimation([&] { sheet_->setTransform(from); });
    const auto changes = [&] {
        sheet_->setTransform({});
        leavingSheet_->setTransform(to);
    };
    const auto ended = [this, life = life(), slide = ++slides_](bool) {
        if (!life.expired() && sliding_ && slide == slides_)
            settle();
    };
    animate(300ms, changes, ended, {.curve = Curve::EaseOut});
}

// Both pages are where they belong: the old one leaves the tree, and both hear it.
void Stage::finish()
{
    sliding_ = false;
    if (sheet_) {
        sheet_->setTransform({});
        sheet_->setShadow(false);
        sheet_->setUserInteractionEnabled(true);
    }
    if (const auto sheet = std::exchange(leavingSheet_, nullptr))
        sheet->removeFromSuperview();
    if (const auto page = std::exchange(leaving_, nullptr))
        page->endAppearance();
    const auto* above = owner();
    if (page_ && (!above || above->hasAppeared()))  // else it appears together with the page above
        page_->endAppearance();
    for (auto& done : std::exchange(done_, {}))
        platform::post(std::move(done));
}

void Stage::layoutSubviews()
{
    for (const auto& sheet : subviews()) {  // a slide is a transform, which goes on
        sheet->setBounds(QRectF(QPointF(), bounds().size()));
        sheet->setCenter(QRectF(QPointF(), bounds().size()).center());
    }
}

}  // namespace ui
