#pragma once

#include <QHash>
#include <QStringList>

#include <functional>
#include <utility>

namespace platform {

template <class Signature>
class Registry;

// Finds by name what others have put there: pages to open, or work that a lower room asks a higher one for.
template <class Result, class... Arguments>
class Registry<Result(Arguments...)> {
public:
    using Factory = std::function<Result(Arguments...)>;

    // A later entry takes the place of an earlier one with its name.
    void add(const QString& name, Factory factory) { factories_[name] = std::move(factory); }
    bool contains(const QString& name) const { return factories_.contains(name); }
    QStringList names() const { return factories_.keys(); }

    // What the entry makes; nothing (an empty Result) when no one has entered that name.
    Result make(const QString& name, Arguments... arguments) const
    {
        const auto factory = factories_.value(name);  // a copy: it may change the registry
        return factory ? factory(std::forward<Arguments>(arguments)...) : Result();
    }

private:
    QHash<QString, Factory> factories_;
};

}  // namespace platform
