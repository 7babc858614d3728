#include "platform/preferences.h"

#include "platform/display.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/mainloop.h"
#include "platform/notifications.h"

#include <QGuiApplication>

namespace platform {
namespace {

const QString plainFile = QStringLiteral("preferences.json");
const QString secretFile = QStringLiteral("secrets.json");

QString pathOf(const QString& name)
{
    return documentsFolder() + '/' + preferencesFolder + '/' + name;
}

QString noticeOf(const QString& key)
{
    return QStringLiteral("preference ") + key;
}

QJsonObject mapOfBoth(QJsonObject map, const QJsonObject& changes)
{
    for (auto i = changes.begin(); i != changes.end(); ++i) {
        const QJsonValue before = map[i.key()], after = i.value();
        const bool areMaps = before.isObject() && after.isObject();
        map.insert(i.key(), areMaps ? mapOfBoth(before.toObject(), after.toObject()) : after);
    }
    return map;
}

// The newer value. A map, kept as JSON text, may have been begun anew while the key store was out of reach:
// it takes over the older map's entries that it lacks.
QJsonValue joined(const QJsonValue& older, const QJsonValue& newer)
{
    const auto map = parseJson(older.toString()).toObject(), changes = parseJson(newer.toString()).toObject();
    if (map.isEmpty() || changes.isEmpty())
        return newer;
    return QString::fromUtf8(writeJson(mapOfBoth(map, changes)));
}

// Removes what a killed program has left beside the secrets, and copies that earlier versions put aside.
void removeCopiesOfSecrets()
{
    const auto folder = QFileInfo(pathOf(secretFile)).path();
    for (const auto& name : filesIn(folder)) {
        if (name.startsWith(secretFile + '.'))
            removePath(folder + '/' + name);
    }
}

// Whether the user knows that what is set now will be gone after the next start.
bool knowsOfFailure = false;

void tellFailure(bool isWritten)
{
    if (!std::exchange(knowsOfFailure, !isWritten) && !isWritten)
        post([] { Display::shared().alert("提示", "设置保存失败，请检查手机存储空间", "好的,知道了"); });
}

}  // namespace

QJsonObject Preferences::readPart(const QString& name) const
{
    const QString path = pathOf(name);
    if (!QFile::exists(path))
        return {};
    const auto content = readFile(path);
    const auto values = content ? parseJson(*content) : QJsonValue(QJsonValue::Undefined);
    if (!values.isObject()) {
        LOG(path + QStringLiteral(" can't be read"));
        if (name == secretFile) {  // of which no copy may stay
            if (content)
                removePath(path);
            return {};
        }
        // Put aside, not overwritten: it may still be mended or readable again later.
        removePath(path + QStringLiteral(".broken"));
        QFile::rename(path, path + QStringLiteral(".broken"));
    }
    return values.toObject();
}

void Preferences::load() const
{
    if (loaded_)
        return;
    loaded_ = true;
    removeCopiesOfSecrets();
    values_ = readPart(plainFile);
    for (const auto& key : values_.keys()) {
        if (secrets_.contains(key)) {  // it wasn't declared as one when it was written
            ++plain_.made;
            ++secret_.made;
        }
    }
    const auto secrets = readPart(secretFile);
    for (auto i = secrets.begin(); i != secrets.end(); ++i) {
        secrets_.insert(i.key());
        values_.insert(i.key(), i.value());
    }
}

QJsonValue Preferences::value(const QString& key) const
{
    QMutexLocker locked(&lock_);
    load();
    const auto value = values_.value(key);
    return value.isNull() ? QJsonValue(QJsonValue::Undefined) : value;
}

void Preferences::setValue(const QString& key, const QJsonValue& value)
{
    {
        QMutexLocker locked(&lock_);
        load();
        const bool isSecret = secrets_.contains(key);
        const bool removed = value.isNull() || value.isUndefined();
        const auto before = values_.value(key);
        if (!removed)
            values_.insert(key, value);
        else if (isSecret)
            values_.insert(key, QJsonValue());
        else
            values_.remove(key);
        if (values_.value(key) != before)
            ++(isSecret ? secret_ : plain_).made;
    }
    notify(noticeOf(key), value);
    QVariantMap info{{preferencenotice::key, key}};
    if (!value.isNull() && !value.isUndefined())
        info.insert(preferencenotice::value, value.toVariant());
    notify(preferencenotice::didChange, {}, info);
}

Registration Preferences::observe(const QString& key, std::function<void(const QJsonValue&)> observer)
{
    // Tells the present value: an observer who was called earlier may have set the key again.
    return platform::observe(
        noticeOf(key), [this, key, observer = std::move(observer)](const Notice&) { observer(value(key)); });
}

QByteArray Preferences::part(bool secret) const
{
    QJsonObject part;
    for (auto i = values_.begin(); i != values_.end(); ++i) {
        if (secrets_.contains(i.key()) == secret)
            part.insert(i.key(), i.value());
    }
    return writeJson(part);
}

bool Preferences::synchronize()
{
    QMutexLocker locked(&lock_);
    if (!loaded_)
        return true;
    // Secrets first: a key that became one leaves the plain file only when it has its new place.
    bool isWritten = true;
    if (secret_.made != secret_.written) {
        if (store_)
            storeSecrets();
        else
            isWritten = writeSecrets();
    }
    isWritten = isWritten && (plain_.made == plain_.written || writePlain());
    tellFailure(isWritten);
    return isWritten;
}

bool Preferences::synchronizeRemoval()
{
    QMutexLocker locked(&lock_);
    removesSecrets_ = true;
    // The key store may be slow, and the program may be ended before it has answered.
    if (store_ && secret_.made != secret_.written)
        writeFile(pathOf(secretFile), part(true), Access::OwnerOnly);
    return synchronize();
}

bool Preferences::writePlain()
{
    if (!writeFile(pathOf(plainFile), part(false)))
        return false;
    plain_.written = plain_.made;
    return true;
}

bool Preferences::writeSecrets()
{
    const auto write = [this] { return writeFile(pathOf(secretFile), part(true), Access::OwnerOnly); };
    if (!write() && !(removesSecrets_ && removePath(pathOf(secretFile)) && write()))
        return false;
    removesSecrets_ = false;
    secret_.written = secret_.made;
    return true;
}

// One write after the other: a new key store asks the user for its password at each.
void Preferences::storeSecrets()
{
    if (std::exchange(isStoring_, true))
        return;
    const int change = secret_.made;
    post(&owner_, [this, change, write = store_->write, entry = part(true)] {
        write(entry, [this, change, life = owner_.life()](bool done) {
            if (life.expired())
                return;
            QMutexLocker locked(&lock_);
            isStoring_ = false;
            if (done && change == secret_.made) {
                secret_.written = change;
                removesSecrets_ = false;
                removePath(pathOf(secretFile));
                return;
            }
            if (!done)
                store_.reset();
            synchronize();  // into the file if the store has refused, else what has changed since
        });
    });
}

void Preferences::declareSecrets(const QStringList& keys)
{
    QMutexLocker locked(&lock_);
    load();
    for (const auto& key : keys) {
        if (!secrets_.contains(key) && values_.contains(key)) {
            ++plain_.made;
            ++secret_.made;
        }
        secrets_.insert(key);
    }
}

void Preferences::openKeyStore(KeyStore store, std::function<void()> done)
{
    const auto read = store.read;
    read([this, store = std::move(store), done = std::move(done)](const std::optional<QByteArray>& entry) {
        if (entry) {
            QMutexLocker locked(&lock_);
            load();
            // What is in memory or in the file is newer: the file is only there when the store has refused.
            const auto stored = parseJson(*entry).toObject();
            for (auto i = stored.begin(); i != stored.end(); ++i) {
                secrets_.insert(i.key());
                values_.insert(i.key(),
                               values_.contains(i.key()) ? joined(i.value(), values_[i.key()]) : i.value());
            }
            store_ = store;
            if (QFile::exists(pathOf(secretFile)))
                ++secret_.made;
        }
        synchronize();
        done();
    });
}

void Preferences::reload()
{
    QMutexLocker locked(&lock_);
    loaded_ = knowsOfFailure = false;
    store_.reset();
    isStoring_ = false;
    values_ = {};
    plain_.written = plain_.made;
    secret_.written = secret_.made;
    removesSecrets_ = false;
}

void Preferences::finish()
{
    QMutexLocker locked(&lock_);
    if (secret_.made != secret_.written)
        writeSecrets();
    synchronize();
}

Preferences& preferences()
{
    static auto* store = [] {
        auto* store = new Preferences;  // used until the very end of the process
        if (auto* application = qobject_cast<QGuiApplication*>(QCoreApplication::instance())) {
            QObject::connect(application, &QGuiApplication::applicationStateChanged, application,
                             [store](Qt::ApplicationState state) {
                                 if (state != Qt::ApplicationActive)
                                     store->synchronize();
                             });
            QObject::connect(application, &QCoreApplication::aboutToQuit, application,
                             [store] { store->finish(); });
        }
        return store;
    }();
    return *store;
}

}  // namespace platform
