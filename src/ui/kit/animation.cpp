#include "ui/kit/animation.h"

#include "ui/kit/paint.h"
#include "ui/kit/window.h"

namespace ui {

double eased(Curve curve, double t)
{
    switch (curve) {
        case Curve::Linear:
            return t;
        case Curve::EaseIn:
            return t * t;
        case Curve::EaseOut:
            return t * (2 - t);
        case Curve::EaseInOut:
            break;
    }
    return t * t * (3 - 2 * t);
}

namespace motion {

// What one call of animate() set going.
struct Group {
    std::function<void(bool)> completion;
    Ms start, duration;
    AnimationOptions options;
    int running = 0;
    bool finished = true;
    bool open = true;  // the changes still run
    platform::TimerId end = 0;

    void complete()
    {
        platform::cancel(std::exchange(end, 0));
        if (auto call = std::exchange(completion, nullptr))
            platform::post([call = std::move(call), finished = finished] { call(finished); });
    }
};

namespace {

// The calls of animate() whose changes run; a null one moves nothing.
std::vector<std::shared_ptr<Group>> open;
platform::TimerId painter = 0;

// An affine transform taken apart, so that a turn stays a turn on its way.
struct Parts {
    double angle, scaleX, scaleY, shear, x, y;

    explicit Parts(const QTransform& t)
    {
        x = t.dx();
        y = t.dy();
        scaleX = std::hypot(t.m11(), t.m12());
        angle = std::atan2(t.m12(), t.m11());
        const double c = std::cos(angle), s = std::sin(angle);
        shear = t.m21() * c + t.m22() * s;
        scaleY = -t.m21() * s + t.m22() * c;
    }

    QTransform join() const
    {
        const double c = std::cos(angle), s = std::sin(angle);
        return QTransform(scaleX * c, scaleX * s, shear * c - scaleY * s, shear * s + scaleY * c, x, y);
    }
};

double mix(double from, double to, double t)
{
    return from + (to - from) * t;
}

QTransform mix(const QTransform& from, const QTransform& to, double t)
{
    Parts a(from);
    const Parts b(to);
    double turn = std::remainder(b.angle - a.angle, 2 * M_PI);  // the shorter way round
    if (turn <= -M_PI + 1e-9)
        turn = M_PI;
    a.angle += turn * t;
    a.scaleX = mix(a.scaleX, b.scaleX, t);
    a.scaleY = mix(a.scaleY, b.scaleY, t);
    a.shear = mix(a.shear, b.shear, t);
    a.x = mix(a.x, b.x, t);
    a.y = mix(a.y, b.y, t);
    return a.join();
}

QColor mix(const QColor& from, const QColor& to, double t)
{
    // From or to nothing, a colour only fades.
    const QColor a = from.isValid() && from.alpha() ? from : QColor(to.red(), to.green(), to.blue(), 0);
    const QColor b = to.isValid() && to.alpha() ? to : QColor(a.red(), a.green(), a.blue(), 0);
    return QColor::fromRgbF(float(mix(a.redF(), b.redF(), t)), float(mix(a.greenF(), b.greenF(), t)),
                            float(mix(a.blueF(), b.blueF(), t)), float(mix(a.alphaF(), b.alphaF(), t)));
}

QPointF mix(QPointF from, QPointF to, double t)
{
    return from + (to - from) * t;
}

QRectF mix(const QRectF& from, const QRectF& to, double t)
{
    return QRectF(mix(from.topLeft(), to.topLeft(), t),
                  QSizeF(mix(from.width(), to.width(), t), mix(from.height(), to.height(), t)));
}

}  // namespace

Value between(const Value& from, const Value& to, double t)
{
    return std::visit(
        [&](const auto& a) {
            using T = std::decay_t<decltype(a)>;
            return Value(T(mix(a, std::get<T>(to), t)));
        },
        from);
}

Value Run::at(Ms time) const
{
    if (time <= start)
        return from;
    double t = double((time - start).count()) / double(std::max<Ms::rep>(1, duration.count()));
    if (repeats)
        t = autoreverses ? std::fmod(t, 2) : std::fmod(t, 1);
    else
        t = std::min(t, autoreverses ? 2.0 : 1.0);
    if (t > 1)
        t = 2 - t;
    return between(from, to, eased(curve, t));
}

std::optional<Run> begin(Property property, const Value& from, const Value& to)
{
    if (!isOpen())
        return std::nullopt;
    const auto& group = open.back();
    ++group->running;
    const auto& options = group->options;
    return Run{property,
               from,
               to,
               group->start + options.delay,
               group->duration,
               options.curve,
               options.repeats,
               options.autoreverses,
               group};
}

bool isOpen()
{
    return !open.empty() && open.back();
}

void end(Run& run, bool finished)
{
    const auto group = std::move(run.group);
    if (!group)
        return;
    group->finished = group->finished && finished;
    if (--group->running == 0 && !group->open)
        group->complete();
}

void followWithPictures()
{
    if (!platform::isWaiting(painter)) {
        painter = platform::every(nullptr, 16ms, [] {
            auto* window = Window::key();
            if (!window || !window->updateMotion())
                platform::cancel(std::exchange(painter, 0));
        });
    }
}

void keepPainting()
{
    followWithPictures();
    if (auto* window = Window::key()) {
        window->setAnimates();
        window->update();
    }
}

}  // namespace motion

void animate(Ms duration, const std::function<void()>& changes, std::function<void(bool)> completion,
             AnimationOptions options)
{
    if (auto* window = Window::key())
        withoutAnimation([&] { window->layoutIfNeeded(); });  // what was due before doesn't move
    auto group = std::make_shared<motion::Group>();
    group->completion = std::move(completion);
    group->start = platform::now();
    group->duration = duration;
    group->options = options;
    motion::open.push_back(duration + options.delay > 0ms ? group : nullptr);
    changes();
    motion::open.pop_back();
    group->open = false;
    if (group->running == 0) {
        group->complete();
        return;
    }
    motion::keepPainting();
    if (options.repeats)
        return;
    const auto whole = options.delay + duration * (options.autoreverses ? 2 : 1);
    group->end = platform::after(nullptr, whole, [group] { group->complete(); });
}

void withoutAnimation(const std::function<void()>& changes)
{
    motion::open.push_back(nullptr);
    changes();
    motion::open.pop_back();
}

platform::TimerId tween(const platform::Owner* owner, Ms duration, std::function<void(double)> step,
                        std::function<void()> done, Curve curve)
{
    auto timer = std::make_shared<platform::TimerId>(0);
    const Ms start = platform::now();
    *timer = platform::every(owner, 16ms, [=] {
        const double t =
            duration > 0ms ? double((platform::now() - start).count()) / double(duration.count()) : 1;
        step(eased(curve, std::min(t, 1.0)));
        if (t < 1 || !platform::isWaiting(*timer))  // the last step may have stopped it too
            return;
        platform::cancel(*timer);
        if (done)
            done();
    });
    return *timer;
}

}  // namespace ui
