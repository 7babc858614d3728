#pragma once

#include "platform/json.h"
#include "platform/keystore.h"
#include "platform/owner.h"
#include "platform/registration.h"

#include <QMutex>
#include <QSet>

// What the application remembers from one start to the next, by key. Values are written out on request, when
// the application goes to the background and when it ends. May be used from any thread.
namespace platform {

// Told by the notification centre after every set, before it returns.
namespace preferencenotice {
inline constexpr auto didChange = "KRUserDefaultsDidChangeNotification";
// Its information: the key, and the new value unless the key was removed.
inline constexpr auto key = "KRUserDefaultsUserInfoKey";
inline constexpr auto value = "KRUserDefaultsUserInfoObjectValue";
}  // namespace preferencenotice

class Preferences {
public:
    QJsonValue value(const QString& key) const;
    QString text(const QString& key) const { return textOf(value(key)); }
    bool flag(const QString& key) const { return boolOf(value(key)); }
    qint64 integer(const QString& key) const { return integerOf(value(key)); }
    double number(const QString& key) const { return numberOf(value(key)); }

    // A null text or JSON value removes the key.
    template <typename Value>
    void set(const QString& key, const Value& value)
    {
        if constexpr (std::is_convertible_v<Value, QString>) {
            const QString text = value;
            setValue(key, text.isNull() ? QJsonValue() : QJsonValue(text));
        } else {
            setValue(key, value);
        }
    }
    void remove(const QString& key) { setValue(key, {}); }

    // Hears every set of a key, on the setting thread and before it returns.
    [[nodiscard]] Registration observe(const QString& key, std::function<void(const QJsonValue&)> observer);

    // Writes what has changed; false when that failed, and the next time tries again.
    bool synchronize();
    // The same after a secret was removed. Even a full disk must not keep it: there, the old file is deleted
    // before the new one is written.
    bool synchronizeRemoval();
    // The same as the last act of the program. The main loop won't run again, so what the key store hasn't
    // confirmed goes to the file until the next start.
    void finish();

    // Secrets are read and set like all others, but lie together in a file that only its owner can read, or
    // in a key store once that is open.
    void declareSecrets(const QStringList& keys);
    // Reads the key store; to be done once, before the first page. Secrets move there, and back to the file
    // when the store refuses.
    void openKeyStore(KeyStore store, std::function<void()> done);

    // Drops what isn't written and reads again, from the documents folder there is now.
    void reload();

private:
    void setValue(const QString& key, const QJsonValue& value);
    void load() const;
    QJsonObject readPart(const QString& name) const;
    QByteArray part(bool secret) const;
    bool writePlain();
    bool writeSecrets();
    void storeSecrets();

    // Counts changes, so that a late answer of the key store isn't taken for one about newer values.
    struct Changes {
        int made = 0;
        int written = 0;
    };

    mutable QRecursiveMutex lock_;
    mutable bool loaded_ = false;
    mutable QJsonObject values_;  // a removed secret stays as null, lest an older one in the store comes back
    mutable QSet<QString> secrets_;
    mutable Changes plain_;
    mutable Changes secret_;
    bool removesSecrets_ = false;  // a removed one may still lie on the disk
    std::optional<KeyStore> store_;
    bool isStoring_ = false;  // the key store has yet to answer
    Owner owner_;
};

// The application's one store.
Preferences& preferences();

}  // namespace platform
