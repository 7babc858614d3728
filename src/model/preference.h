#pragma once

#include "platform/preferences.h"

// Values that are remembered, each an object of its own: token() reads, token.set(text) stores.
namespace model {

class Preference {
public:
    explicit Preference(const char* key) : key_(QString::fromLatin1(key)) {}
    Preference(const Preference&) = delete;

    const QString& key() const { return key_; }
    // Hears every set, before it returns.
    template <class Observer>
    [[nodiscard]] platform::Registration observe(Observer observer) const
    {
        return platform::preferences().observe(key_, [observer](const QJsonValue&) { observer(); });
    }
    void clear() const { platform::preferences().remove(key_); }

private:
    QString key_;
};

class TextPreference : public Preference {
public:
    using Preference::Preference;

    QString operator()() const { return platform::preferences().text(key()); }         // nothing when unset
    void set(const QString& text) const { platform::preferences().set(key(), text); }  // null removes it
};

class FlagPreference : public Preference {
public:
    using Preference::Preference;

    bool operator()() const { return platform::preferences().flag(key()); }
    void set(bool on) const { platform::preferences().set(key(), on); }
};

// A map, kept as JSON text and written out with every change. Where an id or a text is missing,
// nothing is found and nothing is stored.
class MapPreference : public Preference {
public:
    using Preference::Preference;

    QJsonValue entry(const QStringList& ids) const;
    void setEntry(const QStringList& ids, const QJsonValue& value) const;
};

// By one id: isShown(name), isShown.set(true, name). What has no entry is false or nothing.
template <class Value>
class PreferenceById : public MapPreference {
public:
    using MapPreference::MapPreference;

    Value operator()(const QString& id) const { return entry({id}).toVariant().template value<Value>(); }
    void set(const Value& value, const QString& id) const
    {
        if constexpr (std::is_same_v<Value, QString>) {
            if (value.isNull())
                return;
        }
        setEntry({id}, value);
    }
};

// By user and device: tapIsOn(user, epId), tapIsOn.set(true, user, epId).
template <class Value>
class PreferenceByUser : public MapPreference {
public:
    using MapPreference::MapPreference;

    Value operator()(const QString& user, const QString& id) const
    {
        return entry({user, id}).toVariant().template value<Value>();
    }
    void set(Value value, const QString& user, const QString& id) const { setEntry({user, id}, value); }
};

}  // namespace model
