#pragma once

#include <QPointF>

#include <map>

namespace simulator {

// The motors that pan and tilt a camera.
class Mount {
public:
    // Answers whether the camera knows that decoder command.
    bool command(int command, bool oneStep);
    void advance(double seconds);
    QPointF direction() const { return direction_; }  // as in a Gaze

private:
    void turn(QPointF by);

    QPointF direction_;
    QPointF motion_;  // until it is stopped, or the end is reached
    QPointF cruise_;  // to and fro
    std::map<int, QPointF> presets_;
};

}  // namespace simulator
