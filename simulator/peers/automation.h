#pragma once

#include "platform/mainloop.h"
#include "simulator/peers/cron.h"

#include <QJsonArray>
#include <QJsonObject>

#include <map>

namespace simulator {

struct Change;
class Household;
class PhoneLine;
class Simulator;

struct Mode {
    QString owner;  // the user's phone number
    QString name;
    QJsonObject content;
};

struct Rule {
    QString owner;
    QString source;  // "1" made on the user's behalf, "2" by the user
    bool enabled = true;
    QJsonObject content;
    bool held = false;          // whether its condition was true when last looked at
    std::vector<Cron> times{};  // of its time conditions
};

// The users' modes and rules. A rule whose condition comes true runs its modes; a mode sends its commands,
// switches rules and alerts the user.
class Automation : public platform::Owner {
public:
    explicit Automation(Simulator& home);

    std::map<int, Mode> modes;
    std::map<int, Rule> rules;

    // Adds the modes and rules of the data file, which has a short form for them.
    void furnish(const QJsonObject& home);
    int add(Mode mode);
    int add(Rule rule);
    void replace(Rule& rule, const QJsonObject& content);
    void run(const Mode& mode);
    bool holds(const QJsonObject& condition) const;  // of a data point

    // The content, with the present names of the modes and rules that it lists, and without deleted ones.
    QJsonObject joined(const Mode& mode) const;
    QJsonObject joined(const Rule& rule) const;

private:
    void follow(const Change& change);
    void follow(const QDateTime& minute);
    bool holds(const Rule& rule, const QDateTime& now) const;
    void run(const Rule& rule);
    void push(const QString& owner, const QJsonObject& alert);

    Household& household_;
    PhoneLine& phone_;
    int lastId_ = 100;
    QJsonArray alerts_;
    QJsonObject lastPush_;
};

}  // namespace simulator
