#include "platform/notifications.h"

#include "platform/census.h"

#include <QHash>
#include <QMutex>

#include <memory>
#include <vector>

namespace platform {
namespace {

struct Entry {
    Observer observer;
    const void* sender;
    std::atomic<bool> ended = false;
};

struct Centre {
    QMutex lock;
    QHash<QString, std::vector<std::shared_ptr<Entry>>> entries;
};

Centre& centre()
{
    static auto* centre = new Centre;  // registrations may end after every other static has gone
    return *centre;
}

}  // namespace

Registration observe(const QString& name, Observer observer, const void* sender)
{
    auto entry = std::make_shared<Entry>();
    entry->observer = std::move(observer);
    entry->sender = sender;
    QMutexLocker locked(&centre().lock);
    centre().entries[name].push_back(entry);
    return Registration([name, entry] {
        entry->ended = true;
        QMutexLocker locked(&centre().lock);
        auto& entries = centre().entries[name];
        std::erase(entries, entry);
        if (entries.empty())
            centre().entries.remove(name);
    });
}

void notify(const Notice& notice)
{
    std::vector<std::shared_ptr<Entry>> listening;
    {
        QMutexLocker locked(&centre().lock);
        listening = centre().entries.value(notice.name);
    }
    for (const auto& entry : listening) {
        if (!entry->ended && (!entry->sender || entry->sender == notice.sender))
            entry->observer(notice);
    }
}

QStringList observedNames()
{
    QMutexLocker locked(&centre().lock);
    QStringList names;
    for (const auto& [name, entries] : centre().entries.asKeyValueRange())
        names += QStringList(qsizetype(entries.size()), name);
    return names;
}

}  // namespace platform
