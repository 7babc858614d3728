#pragma once

#include "platform/mainloop.h"

#include <QColor>
#include <QPointF>
#include <QRectF>
#include <QTransform>

#include <functional>
#include <memory>
#include <optional>
#include <variant>

// Animations change values at once; only the picture moves after them.
namespace ui {

using platform::Ms;
using namespace std::chrono_literals;

class View;

enum class Curve { EaseInOut, EaseIn, EaseOut, Linear };

double eased(Curve curve, double t);

struct AnimationOptions {
    Ms delay = 0ms;
    Curve curve = Curve::EaseInOut;
    bool repeats = false;       // until the values are set anew
    bool autoreverses = false;  // there and back
};

// Runs the changes; whatever they set on views that are shown moves there from the present picture.
// The completion runs once, in a later turn. It says "not finished" only when a newer animation took over
// one of the values or a moving view left the window.
void animate(Ms duration, const std::function<void()>& changes,
             std::function<void(bool finished)> completion = {}, AnimationOptions options = {});

// Runs changes that are not to move, inside or outside of an animation.
void withoutAnimation(const std::function<void()>& changes);

// For values that must really pass through everything between, like a scroll offset: calls step with 0…1 on
// every picture, the last time with 1, then done. Ends with its owner; platform::cancel() stops it.
platform::TimerId tween(const platform::Owner* owner, Ms duration, std::function<void(double)> step,
                        std::function<void()> done = {}, Curve curve = Curve::EaseInOut);

// The moving values of one view. Used by View alone.
namespace motion {

enum class Property { Bounds, Center, Transform, Alpha, Background };
using Value = std::variant<QRectF, QPointF, QTransform, double, QColor>;

struct Group;

struct Run {
    Property property;
    Value from, to;
    Ms start, duration;
    Curve curve;
    bool repeats, autoreverses;
    std::shared_ptr<Group> group;

    Value at(Ms time) const;
    bool isOver(Ms time) const { return !repeats && time >= start + duration * (autoreverses ? 2 : 1); }
};

Value between(const Value& from, const Value& to, double t);
// Within animate(): makes a run for the change; none when values change plainly.
std::optional<Run> begin(Property property, const Value& from, const Value& to);
void end(Run& run, bool finished);
// Whether changes are being made within animate().
bool isOpen();
// Keeps pictures coming while anything moves.
void keepPainting();

}  // namespace motion
}  // namespace ui
