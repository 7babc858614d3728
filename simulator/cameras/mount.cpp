/*
 * Turns decoder commands into a direction that stays between -1 and 1 on both axes. command starts
 * or stops movements and handles presets, while advance applies the running movements for the time
 * that has passed.
 */
#include "simulator/cameras/mount.h"

namespace simulator {

namespace {

constexpr double step = 0.125;
constexpr double speed = 0.25;  // in a second
constexpr int firstPreset = 30, lastPreset = 61;

}  // namespace

bool Mount::command(int command, bool oneStep)
{
    // Commands come in pairs: the even one starts or stores, the odd one stops or recalls.
    constexpr QPointF ways[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
    const bool even = command % 2 == 0;
    if (command >= 0 && command <= 7) {
        // Command 4 moves towards negative x until an odd command up to 7 stops it; with oneStep
        // it turns by 0.125 at once and ends any motion.
        motion_ = even && !oneStep ? ways[command / 2] : QPointF();
        if (even && oneStep)
            turn(ways[command / 2] * step);
    } else if (command == 26 || command == 27) {
        cruise_.setY(even);
    } else if (command == 28 || command == 29) {
        cruise_.setX(even);
    } else if (command < firstPreset || command > lastPreset) {
        return false;
    } else if (even) {
        presets_[command / 2] = direction_;
    } else if (presets_.contains(command / 2)) {
        // Commands 30 and 31 share preset 15. Recalling one that was never stored moves nothing,
        // yet counts as known.
        direction_ = presets_[command / 2];
    }
    return true;
}

void Mount::advance(double seconds)
{
    turn((motion_ + cruise_) * speed * seconds);
    // The product reaches 1 only at the end towards which the cruise runs. Once reversed it is
    // negative, so the cruise doesn't flip again there.
    if (direction_.x() * cruise_.x() >= 1)
        cruise_.rx() *= -1;
    if (direction_.y() * cruise_.y() >= 1)
        cruise_.ry() *= -1;
}

void Mount::turn(QPointF by)
{
    direction_ += by;
    direction_ = {std::clamp(direction_.x(), -1., 1.), std::clamp(direction_.y(), -1., 1.)};
}

}  // namespace simulator
