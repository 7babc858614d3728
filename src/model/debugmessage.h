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
    void setDbgView(View view) { view_ = std::move(view); }

    // The day's log file, to be filled by whoever needs one, and a copy of it to be sent; nothing when there
    // is none.
    static QString checkAndCreateFile();
    static QString createAttchFileForMail();

private:
    View view_;  // the main loop's
};

}  // namespace model
