#include "linkage/descriptions.h"

#include "model/text.h"

namespace linkage {
namespace {

const QString hidden = QStringLiteral("anonymity_linkage");

std::optional<int> numberIn(const QString& field)
{
    const int number = field.toInt();
    return QString::number(number) == field ? std::optional(number) : std::nullopt;
}

// With the end point's id in lower case.
QString comparable(const QString& desc)
{
    auto fields = desc.split(':');
    if (fields.size() > 1 && fields[0] == hidden)
        fields[1] = fields[1].toLower();
    return fields.join(':');
}

Match matching(Description::Kind kind, const QString& epId, std::function<bool(const Description&)> test)
{
    return [=](const QString& desc) {
        const auto read = Description::parse(desc);
        return read && read->kind == kind && model::isSameId(read->epId, epId) && test(*read);
    };
}

}  // namespace

std::optional<Description> Description::parse(const QString& text)
{
    const auto pieces = text.split('#');
    const auto fields = pieces[0].split(':');
    if (fields.size() < 3 || fields[0] != hidden)
        return std::nullopt;
    const auto dpId = numberIn(fields[2]);
    if (!dpId) {
        Description timer{.kind = Timer, .epId = fields[1], .tag = fields[2]};
        if (pieces.size() == 2 && fields.size() > 3)
            timer.name = pieces[0].section(':', 3);  // it may hold colons of its own
        if (pieces.size() == 2)
            timer.time = SLLinkagePublic::parseCronTimeDesc(platform::parseJson(pieces[1]));
        return timer;
    }
    if (pieces.size() == 1 && fields.size() == 3)
        return Description{.kind = Notice, .epId = fields[1], .dpId = *dpId};
    const auto taps = numberIn(fields.value(3)), state = numberIn(fields.value(4));
    if (pieces.size() == 1 && fields.size() == 5 && taps && state)
        return Description{.kind = Tap, .epId = fields[1], .dpId = *dpId, .taps = *taps, .state = *state};
    return std::nullopt;
}

QString Description::text() const
{
    const QString start = hidden + ':' + epId + ':';
    if (kind == Notice)
        return start + QString::number(dpId);
    if (kind == Tap)
        return start + QString::asprintf("%d:%d:%d", dpId, taps, state);
    if (name && name->contains('#'))
        return {};
    return start + tag + (name ? ':' + *name : QString()) + '#' +
           (time ? SLLinkagePublic::cronTimeDesc(*time) : QStringLiteral("{}"));
}

QString noticeDesc(const QString& epId, int dpId)
{
    return Description{.kind = Description::Notice, .epId = epId, .dpId = dpId}.text();
}

QString tapDesc(const QString& epId, int dpId, int taps, int state)
{
    return Description{.kind = Description::Tap, .epId = epId, .dpId = dpId, .taps = taps, .state = state}
        .text();
}

bool isHiddenRule(const QString& desc)
{
    return desc.startsWith(hidden);
}

bool isSpentTimer(const QString& desc)
{
    const auto read = Description::parse(desc);
    return read && read->time && read->time->runsOnce() && read->time->hasPassed();
}

Match anyRule()
{
    return [](const QString&) { return true; };
}

Match beginningWith(const QString& prefix)
{
    return [prefix = comparable(prefix)](const QString& desc) {
        const QString text = comparable(desc) + ':';
        return text.startsWith(prefix + ':') || text.startsWith(prefix + '#') ||
               (prefix.endsWith(':') && text.startsWith(prefix));
    };
}

Match describedAs(const QStringList& descs)
{
    return
        [descs](const QString& desc) { return std::ranges::count(descs, comparable(desc), comparable) > 0; };
}

Match noticesOf(const QString& epId, const QList<int>& dpIds)
{
    return matching(Description::Notice, epId, [dpIds](const Description& read) {
        return dpIds.isEmpty() || dpIds.contains(read.dpId);
    });
}

Match tapsOf(const QString& epId, int dpId, int taps)
{
    return matching(Description::Tap, epId, [=](const Description& read) {
        return read.dpId == dpId && (taps == 0 || read.taps == taps);
    });
}

Match timersOf(const QString& epId, const QStringList& tags)
{
    return matching(Description::Timer, epId,
                    [tags](const Description& read) { return tags.contains(read.tag); });
}

QJsonObject epInfosExtras(const home::EPDevice* device)
{
    return {{"epinfos", device ? device->appId + '/' + device->epId() + '/' + device->epType : QString()}};
}

QJsonObject timeInfoExtras(const home::EPDevice& device)
{
    const QJsonObject info{{"appId", device.appId}, {"epId", device.epId()}, {"epType", device.epType}};
    return {{"timeInfo", platform::textOf(info)}};
}

QList<EpInfo> parseEpInfos(const QString& text)
{
    QList<EpInfo> infos;
    for (const auto& entry : text.split(','))
        if (const auto parts = entry.split('/'); parts.size() == 3)
            infos.append({parts[0], parts[1], parts[2]});
    return infos;
}

EpInfo parseTimeInfo(const QString& text)
{
    const auto info = platform::parseJson(text);
    return {platform::textOf(info["appId"]), platform::textOf(info["epId"]),
            platform::textOf(info["epType"])};
}

}  // namespace linkage
