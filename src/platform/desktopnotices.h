#pragma once

#include <QObject>

#include <functional>
#include <map>

namespace platform {

// Has the desktop show what a phone's system shows for its applications. Where it has no service for that,
// nothing happens.
class DesktopNotices : public QObject {
    Q_OBJECT

public:
    explicit DesktopNotices(QObject* parent);
    void show(const QString& application, const QString& title, const QString& text,
              std::function<void()> clicked);

private Q_SLOTS:
    // Told for the notices of all applications.
    void tokenCame(uint id, const QString& token);
    void actionChosen(uint id);
    // Another service counts its notices from 1 again.
    void serviceChanged() { shown_.clear(); }

private:
    // Also closed ones: some desktops tell of a click after that, or keep a list of them.
    std::map<uint, std::function<void()>> shown_;
};

}  // namespace platform
