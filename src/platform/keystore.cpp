#include "platform/keystore.h"

#include "platform/mainloop.h"

#include <QLibrary>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusMetaType>
#include <QtDBus/QDBusPendingReply>

#include <qt6keychain/keychain.h>

namespace platform {
namespace {

// Long enough for a user who is asked to unlock the store.
constexpr Ms patience = 30s;

const QString service = QStringLiteral("smarthome");
const QString entryName = QStringLiteral("secrets");

// An answer that is given once: after too long, that the store refuses.
template <typename Result>
std::function<void(Result)> inTime(std::function<void(Result)> answer)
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

// Goes on once KDE's wallet runs, in its desktop. A job gives it half a second to start, and then takes
// another store for the rest of the program.
void withWallet(std::function<void()> next)
{
    const auto version = qEnvironmentVariable("KDE_SESSION_VERSION");
    if (version.isEmpty() || !QDBusConnection::sessionBus().isConnected())
        return next();
    const auto wallet = "kwalletd" + version;
    const auto question = QDBusMessage::createMethodCall("org.kde." + wallet, "/modules/" + wallet,
                                                         "org.kde.KWallet", "networkWallet");
    auto* call = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question));
    QObject::connect(call, &QDBusPendingCallWatcher::finished, call, [call, next] {
        call->deleteLater();
        next();
    });
}

// Answers that there is no entry, unless there is a locked one: a job finds none, too, when the user
// dismisses the question for the password. Without this service the job has asked another, which tells the
// two apart.
void answerNone(const KeyStore::Found& found)
{
    using Attributes = QMap<QString, QString>;
    using Paths = QList<QDBusObjectPath>;
    qDBusRegisterMetaType<Attributes>();
    auto search = QDBusMessage::createMethodCall("org.freedesktop.secrets", "/org/freedesktop/secrets",
                                                 "org.freedesktop.Secret.Service", "SearchItems");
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
            withWallet([found = inTime(answer)] {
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
            start<WritePasswordJob>(job, [written = inTime(answer)](const WritePasswordJob& job) {
                written(job.error() == NoError);
            });
        },
    };
}

}  // namespace platform
