#pragma once

#include "cloud/data/operation.h"
#include "platform/http.h"

#include <functional>
#include <optional>

// The client that the cloud's two SDKs share: signs requests, sends them, and makes one answer of every
// reply.
namespace cloud {

struct Answer {
    bool ok = false;            // a reply with status 200, or an earlier one in its place
    QJsonValue json{};          // the reply; a text when it isn't JSON; {"error": text} when there was none
    QByteArray bytes{};         // the reply where ResType::Bytes was asked for
    QString file{};             // where the reply lies, when a file was named
    bool isStored = false;      // an earlier reply, since the network failed
    bool isBusy = false;        // the server failed or had no time: whatever it says is no judgement
    bool mayYetBeDone = false;  // no reply can be read, but the server may have the request

    static Answer failure(const QString& error) { return {.json = QJsonObject{{"error", error}}}; }

    // Whether the cloud did what was asked: refusals, too, come with status 200. Judges reads, and writes to
    // accounts, hubs and devices, which may be answered by any text.
    bool isAccepted() const;
    // Judges writes to scenes, rules and the mall, which are answered in JSON or by nothing: whether the
    // cloud has done it, or has refused it by a code. After any other answer it may or may not have been
    // done.
    bool isConfirmed() const;
    bool isRefused() const;
    // Refused, and neither for the phone's clock nor for the login: sent again, it would be refused again.
    // The mall refuses by a description, too.
    bool isRefusedForGood() const;
    // For the answer to a log-in: the cloud refuses this phone number with this password. With a wrong clock
    // it hasn't looked at them.
    bool refusesPassword() const;
    bool hasCode() const;       // the cloud has come to a result, whichever
    bool isUnanswered() const;  // there was no reply

    // The list that was asked for, or that member of the reply. Nothing means that the request failed; an
    // empty list is a good answer.
    std::optional<QJsonArray> list(const QString& member = {}) const;
    // The object that was asked for. Nothing means failed or refused: a refusal is an object, too.
    std::optional<QJsonObject> object() const;
};

using Done = std::function<void(const Answer&)>;

// Callers may leave a completion out. This gives one that does nothing in its place.
template <class... Arguments>
std::function<void(Arguments...)> orNobody(std::function<void(Arguments...)> done)
{
    return done ? std::move(done) : [](Arguments...) {};
}

enum class ResType { Json, Text, Bytes };

// What few requests need beside the values of their operation.
struct Extras {
    QString url{};                  // another address than the operation's own
    platform::HttpFields fields{};  // further form fields
    QList<platform::HttpPart> parts{};
    QList<std::pair<QString, QString>> files{};  // parts read from files: name and path

    ResType resType = ResType::Json;
    QString file{};  // takes the reply; replaced only by a complete one with status 200; its folder is made
    std::function<bool(const QString& path)> check{};  // may refuse the file before it is put in place
    std::function<void(float done)> progress{};        // 0 … 1
    bool isRepeated = false;                           // with the login that was renewed meanwhile
    bool isCommand = false;  // to a device: not repeated, since it could come after a newer one
};

class SignedClient {
public:
    // The setting with the server's address, and what an answer says when the network failed; without a text
    // it gives the reason.
    explicit SignedClient(const char* base, const QString& failure = {}) : base_(base), failure_(failure) {}

    // The settings give key and secret until others are set. Without both, requests go out unsigned.
    void setDevKey(const QString& devKey, const QString& devSecret);
    void openLocalCache(bool open) { isCache_ = open; }
    bool isCache() const { return isCache_; }

    // The completion is called exactly once, in a later turn of the main loop.
    void send(const Operation& operation, const Values& values, Done done, Extras extras = {}) const;

    // "key", "timestamp" and "signature", for the time of the phone's clock.
    platform::HttpFields doZuvoSignature(const QString& timestamp) const;

protected:
    // For a request that can't be sent: answers {"error": text} in a later turn.
    static void fail(Done done, const QString& error);
    // Drops the reply stored for a read, before a write makes it out of date.
    void forget(const Operation& read, const Values& values) const;

private:
    QString urlOf(const Operation& operation) const;

    const char* base_;
    QString failure_;
    std::optional<std::pair<QString, QString>> developer_;
    bool isCache_ = false;
};

// The fields of an operation with their values, as they are sent.
platform::HttpFields fieldsOf(const Operation& operation, const Values& values);

}  // namespace cloud
