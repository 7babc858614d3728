#include "platform/keystore.h"

#include "platform/flow.h"
#include "platform/mainloop.h"

#include <QLibrary>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusMetaType>
#include <QtDBus/QDBusPendingReply>

#include <qt6keychain/keychain.h>

namespace platform {
namespace {

constexpr Ms patienceForStart = 10s;    // of a store that isn't running yet
constexpr Ms patienceForUser = 5min;    // to type the store's password, while our window waits
constexpr Ms patienceForWriting = 30s;  // after that, a file keeps the secrets

const QString service = QStringLiteral("smarthome");
// With another documents folder it is another: ./run leaves the installed application's login alone.
const QString entryName = QStringLiteral("secrets") + qEnvironmentVariable("SMARTHOME_DOCUMENTS");

// Passes on the first result. When none comes in time, the answer is an empty one, as if the store had
// refused.
template <typename Result>
std::function<void(Result)> inTime(Ms patience, std::function<void(Result)> answer)
{
    const auto waiting = std::make_shared<TimerId>(after(nullptr, patience, [answer] { answer({}); }));
    return [waiting, answer](const Result& result) {
        if (!isWaiting(*waiting))
            return;
        cancel(*waiting);
        answer(result);
    };
}

// Starts a job, which deletes itself when it ends.
template <typename Job>
void start(Job* job, std::function<void(const Job&)> ended)
{
    job->setKey(entryName);
    QObject::connect(job, &QKeychain::Job::finished, job, [job, ended] { ended(*job); });
    job->start();
}

QDBusMessage secretService(const QString& method)
{
    return QDBusMessage::createMethodCall("org.freedesktop.secrets", "/org/freedesktop/secrets",
                                          "org.freedesktop.Secret.Service", method);
}

// What a service answers, or an error if it is missing; nothing after too long.
auto replyTo(const QDBusMessage& question, Ms patience)
{
    return answered([=](std::function<void(std::optional<QDBusMessage>)> done) {
        constexpr int noLimit = std::numeric_limits<int>::max();
        auto* call = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question, noLimit));
        const auto end = [call, done](const std::optional<QDBusMessage>& reply) {
            call->deleteLater();  // also when no reply ever comes
            done(reply);
        };
        QObject::connect(
            call, &QDBusPendingCallWatcher::finished, call,
            [call, reply = inTime<std::optional<QDBusMessage>>(patience, end)] { reply(call->reply()); });
    });
}

// Whether a job of QKeychain may begin: not while the store is silent. KDE's wallet is opened here: a job
// would give it half a second to start, or else use another store for the rest of the run, and would give the
// user only 25 seconds for the password.
Flow<bool> wake()
{
    if (!QDBusConnection::sessionBus().isConnected())
        co_return true;
    const auto version = qEnvironmentVariable("KDE_SESSION_VERSION");
    if (version.isEmpty())
        co_return (co_await replyTo(secretService("ReadAlias") << "default", patienceForStart)).has_value();
    const auto wallet = [name = "kwalletd" + version](const QString& method) {
        return QDBusMessage::createMethodCall("org.kde." + name, "/modules/" + name, "org.kde.KWallet",
                                              method);
    };
    const auto name = co_await replyTo(wallet("networkWallet"), patienceForStart);
    if (!name || name->type() == QDBusMessage::ErrorMessage)
        co_return name.has_value();
    const auto opened = co_await replyTo(
        wallet("open") << name->arguments().value(0) << qlonglong(0) << service, patienceForUser);
    co_return opened && opened->arguments().value(0).toInt() >= 0;
}

// A job finds no entry, too, when the user dismisses the question for the password. So this answers that
// there is none only if the secret service has no locked entry either. Without that service the job has asked
// another one, which tells the two cases apart.
void answerNone(const KeyStore::Found& found)
{
    using Attributes = QMap<QString, QString>;
    using Paths = QList<QDBusObjectPath>;
    qDBusRegisterMetaType<Attributes>();
    auto search = secretService("SearchItems");
    search << QVariant::fromValue(Attributes{{"server", service}, {"user", entryName}});
    auto* call = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(search));
    QObject::connect(call, &QDBusPendingCallWatcher::finished, call, [call, found] {
        call->deleteLater();
        const QStringList missing{"org.freedesktop.DBus.Error.ServiceUnknown",
                                  "org.freedesktop.DBus.Error.NameHasNoOwner"};
        const QDBusPendingReply<Paths, Paths> reply = *call;  // open entries, locked entries
        const bool isNone =
            reply.isError() ? missing.contains(reply.error().name()) : reply.argumentAt<1>().isEmpty();
        found(isNone ? std::optional(QByteArray()) : std::nullopt);
    });
}

}  // namespace

void prepareSystemKeyStore()
{
    QLibrary(QStringLiteral("secret-1"), 0).load();  // it stays loaded
}

KeyStore systemKeyStore()
{
    using namespace QKeychain;
    return {
        [](const KeyStore::Found& answer) {
            wake().then([answer](bool isAwake) {
                if (!isAwake)
                    return answer({});
                const auto found = inTime(patienceForUser, answer);
                start<ReadPasswordJob>(new ReadPasswordJob(service), [found](const ReadPasswordJob& job) {
                    if (job.error() == EntryNotFound)
                        answerNone(found);
                    else
                        found(job.error() == NoError ? std::optional(job.binaryData()) : std::nullopt);
                });
            });
        },
        [](const QByteArray& entry, const KeyStore::Written& answer) {
            auto* job = new WritePasswordJob(service);
            job->setBinaryData(entry);
            start<WritePasswordJob>(
                job, [written = inTime(patienceForWriting, answer)](const WritePasswordJob& job) {
                    written(job.error() == NoError);
                });
        },
    };
}

}  // namespace platform
