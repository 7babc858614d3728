#pragma once

#include <QString>

#include <functional>
#include <source_location>

namespace model {

// Traces how a device is brought into the Wi-Fi: on the system's log and, when one is attached, in a view.
// May be written to from any thread. Never pass a secret.
class DebugMessage {
public:
    enum Tag { Bonjour, SmartConfig, Http, Response, UiAct, Other };

    static DebugMessage& sharedInstance();

    // "2016/3/1 12:00 <HTTP>:message @120sendRequest"
    void writeDebugMessage(const QString& message, Tag tag,
                           std::source_location where = std::source_location::current());
    using View = std::function<void(const QString& line)>;  // adds a line, on the main loop
    void setDbgView(View view) { msgView_ = std::move(view); }

    // The paths of today's log file, which begins empty each day, and of a fresh copy of it to attach to a
    // mail. Nothing when the file can't be made.
    static QString checkAndCreateFile();
    static QString createAttchFileForMail();

private:
    void writeOnDbgview(const QString& line) const;

    View msgView_;  // used on the main loop only
};

}  // namespace model
