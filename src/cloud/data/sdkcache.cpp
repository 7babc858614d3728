#include "cloud/data/sdkcache.h"

#include "model/userdefault.h"

#include <QCache>

namespace cloud {
namespace {

constexpr qsizetype largestStore = 16 << 20;  // bytes of replies
constexpr auto constants = "kovraSdkConstant";

struct Store {
    QCache<QString, QJsonValue> replies{largestStore};
    QString phoneNumber;
    int clearings = 0;
};

Store& store()
{
    static Store store;
    return store;
}

}  // namespace

QJsonValue ZuvoSdkCache::kovraSdkCacheKey(const QString& key)
{
    const auto* reply = store().replies.object(key);
    return reply ? *reply : QJsonValue(QJsonValue::Undefined);
}

void ZuvoSdkCache::setKovraSdkCacheKey(const QString& key, const QJsonValue& reply, qsizetype size)
{
    store().replies.insert(key, std::make_unique<QJsonValue>(reply).release(), size);
}

void ZuvoSdkCache::removeReply(const QString& key)
{
    store().replies.remove(key);
}

void ZuvoSdkCache::clearReplies()
{
    store().replies.clear();
    ++store().clearings;
}

int ZuvoSdkCache::clearings()
{
    return store().clearings;
}

void ZuvoSdkCache::setPhoneNumber(const QString& number)
{
    store().phoneNumber = number;
}

QString ZuvoSdkCache::phoneNumber()
{
    const auto& number = store().phoneNumber;
    return number.isEmpty() ? model::ZDUserDefault::sharedDefault().userName() : number;
}

void ZuvoSdkCache::setKovraSdkConstantKey(const QString& key, const QString& value)
{
    if (key.isNull() || value.isNull())
        return;
    auto all = kovraSdkConstant();
    all[key] = value;
    platform::preferences().set(constants, all);
    platform::preferences().synchronize();
}

QString ZuvoSdkCache::kovraSdkConstantKey(const QString& key)
{
    return kovraSdkConstant()[key].toString();
}

QJsonObject ZuvoSdkCache::kovraSdkConstant()
{
    return platform::preferences().value(constants).toObject();
}

}  // namespace cloud
