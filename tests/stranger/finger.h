#pragma once

#include "support/screen.h"

#include <QHash>
#include <QRandomGenerator>

namespace stranger {

class Dice {
public:
    explicit Dice(quint32 seed) : random_(seed) {}

    int below(qsizetype limit) { return random_.bounded(int(limit)); }
    double between(double low, double high) { return low + (high - low) * random_.generateDouble(); }
    bool chance(int percent) { return below(100) < percent; }
    template <class List>
    auto oneOf(const List& list)
    {
        return std::data(list)[below(std::ssize(list))];
    }
    template <class T>
    T oneOf(std::initializer_list<T> list)
    {
        return std::data(list)[below(std::ssize(list))];
    }

private:
    QRandomGenerator random_;
};

// What a finger has learnt: how often it has touched a thing, and how much that was new lay behind it.
struct Habit {
    int touches = 0;
    double behind = 0;
    double promise() const { return 1.0 / (1 + touches) + behind; }
};
using Habits = QHash<QString, Habit>;

// Taps, drags and types without reading. It aims at views that take touches, and is curious: it prefers those
// that it has seldom touched, and those that have led it to such.
class Finger {
public:
    Finger(Screen& screen, Dice& dice, Habits& habits) : screen_(screen), dice_(dice), habits_(habits) {}

    struct Place {
        QString page;
        int depth = 0;       // how many pages lie below
        double novelty = 0;  // from 0, where it has been much more than elsewhere, to 1
    };

    // One touch. What it is going to do is told first.
    void touch(const Place& place);
    // One touch of somebody who wants to get out, and has tried so often.
    void tryToLeave(const QString& page, int tries);

    std::function<void(const QString& deed)> tell;
    std::function<void()> meanwhile;  // what may happen while the finger is down
    QStringList codes;                // on the labels of what has been unboxed

private:
    struct Target {
        std::shared_ptr<ui::View> view;
        QString name;
        QPointF place{};
    };

    std::vector<Target> targets(const QString& page);
    void learn(const std::vector<Target>& targets, const Place& place);
    std::optional<Target> choose(std::vector<Target> targets,
                                 const std::function<double(const Target&)>& weight);
    bool aimAt(Target& target);
    void use(const Target& target);
    void tap(const QString& name, QPointF place);
    void drag(const QString& name, QPointF from);
    void type(ui::View& field);
    QString textFor(const ui::View& field);

    Screen& screen_;
    Dice& dice_;
    Habits& habits_;
    QString last_;          // what was touched last,
    QSet<QString> beside_;  // what else there was,
    Place place_;           // and where
    std::weak_ptr<ui::View> typedInto_;
};

// The views that aren't hidden, from back to front.
void forEachShown(ui::View& view, const std::function<void(ui::View&)>& visit);

}  // namespace stranger
