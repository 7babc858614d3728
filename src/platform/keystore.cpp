#include "platform/keystore.h"

#include "platform/mainloop.h"

#include <QLibrary>
#include <QtDBus/QDBusInterface>
#include <QtDBus/QDBusMetaType>
#include <QtDBus/QDBusObjectPath>

#include <qt6keychain/keychain.h>

namespace platform {
namespace {

// Long enough for a user who is asked to unlock the store.
constexpr Ms patience = 30s;

const QString service = QStringLiteral("smarthome");
const QString entryName = QStringLiteral("secrets");

// Starts a job, which deletes itself when it ends, and answers once: with the ended job, or with none after
// too long.
template <typename Job>
void start(Job* job, std::function<void(const Job*)> answer)
{
    const auto waiting = std::make_shared<TimerId>(after(nullptr, patience, [answer] { answer(nullptr); }));
    job->setKey(entryName);
    QObject::connect(job, &QKeychain::Job::finished, job, [job, waiting, answer] {
        if (!isWaiting(*waiting))
            return;
        cancel(*waiting);
        answer(job);
    });
    job->start();
}

// Whether the entry is there, but locked: a job that finds none has then asked for the password in vain.
bool isLocked()
{
    using Attributes = QMap<QString, QString>;
    qDBusRegisterMetaType<Attributes>();
    QDBusInterface store("org.freedesktop.secrets", "/org/freedesktop/secrets",
                         "org.freedesktop.Secret.Service");
    const Attributes attributes{{"server", service}, {"user", entryName}};
    const auto found = store.call("SearchItems", QVariant::fromValue(attributes)).arguments();
    return found.size() == 2 && !qdbus_cast<QList<QDBusObjectPath>>(found[1]).isEmpty();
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
        [](KeyStore::Found found) {
            start<ReadPasswordJob>(new ReadPasswordJob(service), [found](const ReadPasswordJob* job) {
                if (job && job->error() == NoError)
                    found(job->binaryData());
                else if (job && job->error() == EntryNotFound && !isLocked())
                    found(QByteArray());
                else
                    found({});
            });
        },
        [](const QByteArray& entry, KeyStore::Written written) {
            auto* job = new WritePasswordJob(service);
            job->setBinaryData(entry);
            start<WritePasswordJob>(
                job, [written](const WritePasswordJob* job) { written(job && job->error() == NoError); });
        },
    };
}

}  // namespace platform
