#include "simulator/peers/cloudapi.h"

#include "platform/json.h"
#include "platform/settings.h"
#include "simulator/simulator.h"

#include <QCryptographicHash>
#include <QRegularExpression>

namespace simulator {

namespace {

constexpr int requestsRemembered = 5000;
constexpr qint64 secondsOff = 300;  // that a phone's clock may be wrong

enum : int { WrongKey = 10101, WrongTime = 10102, WrongSignature = 10103 };

QString parameterOf(const QByteArray& header, const QString& name)
{
    const QRegularExpression wanted("[;\\s]" + name + "=(?:\"([^\"]*)\"|([^;\\s]+))",
                                    QRegularExpression::CaseInsensitiveOption);
    const auto found = wanted.match(QString::fromUtf8(header));
    return found.captured(1) + found.captured(2);
}

void readParts(const QByteArray& boundary, const QByteArray& body, CloudRequest& request)
{
    const auto mark = "\r\n--" + boundary;
    const auto text = "\r\n" + body;
    for (auto start = text.indexOf(mark); start >= 0;) {
        const auto next = text.indexOf(mark, start + mark.size());
        if (next < 0)
            break;
        const auto part = text.mid(start + mark.size(), next - start - mark.size());
        const auto headers = part.left(part.indexOf("\r\n\r\n"));
        const auto content = part.mid(headers.size() + 4);
        const auto name = parameterOf(headers, "name");
        if (parameterOf(headers, "filename").isEmpty())
            request.fields[name] = QString::fromUtf8(content);
        else
            request.files[name] = content;
        start = next;
    }
}

CloudRequest requestOf(const WebRequest& asked, CloudApi::Place place)
{
    CloudRequest request;
    request.path = asked.path;
    if (place == CloudApi::Form)
        readForm(asked.header["content-type"], asked.body, request);
    else
        request.fields = fieldsOf(asked.query);
    return request;
}

CloudReply refused(const QString& path, const Refusal& refusal)
{
    const bool mall = path.startsWith("/v1.0.0");
    QJsonObject reply{{"error_code", refusal.code}, {"error", refusal.text}};
    if (mall)
        reply["description"] = refusal.text;
    CloudReply answer(reply);
    // The account, hub, mode and rule services refuse with a good status, the others with a bad one.
    static const QRegularExpression strict("^/v1\\.0\\.0/|/(device|endpoint|datapoint|protocol)/");
    if (strict.match(path).hasMatch())
        answer.status = 400;
    return answer;
}

}  // namespace

QJsonValue CloudRequest::json(const QString& field) const
{
    const auto value = platform::parseJson(fields[field]);
    if (value.isUndefined())
        throw Refusal{10001, QStringLiteral("参数错误: ") + field};
    return value;
}

QMap<QString, QString> fieldsOf(const QByteArray& encoded)
{
    QMap<QString, QString> fields;
    for (const auto& pair : encoded.split('&')) {
        const auto equals = pair.indexOf('=');
        const auto text = [](QByteArray part) {
            return QString::fromUtf8(QByteArray::fromPercentEncoding(part.replace('+', ' ')));
        };
        if (equals > 0)
            fields[text(pair.left(equals))] = text(pair.mid(equals + 1));
    }
    return fields;
}

CloudReply::CloudReply(const QJsonValue& json) : WebAnswer{platform::writeJson(json)} {}

void readForm(const QByteArray& contentType, const QByteArray& body, CloudRequest& request)
{
    if (contentType.startsWith("multipart/form-data"))
        readParts(parameterOf(contentType, "boundary").toUtf8(), body, request);
    else if (contentType.startsWith("application/x-www-form-urlencoded"))
        request.fields = fieldsOf(body);
}

CloudApi::CloudApi(Simulator& home) : home_(home)
{
    addControls();
}

void CloudApi::on(const QString& path, Place place, Operation operation)
{
    const QByteArray method = place == Query ? "GET" : "POST";
    home_.https().on(path, [=, this, operation = std::move(operation)](const WebRequest& asked,
                                                                       const WebCaller& caller) {
        if (asked.method != method)
            return caller.answer({"Not so", "text/plain", 405});
        const auto mishap = drawMishap();
        if (!mishap.isEmpty())
            faults_.push_front({path, mishap, 1});
        const auto request = requestOf(asked, place);
        note(request);
        const auto answered = [=, this] { return answer(request, asked.query, operation); };
        if (const auto late = latenessOf(request); late.isDouble()) {
            faultOf(request);
            return void(
                platform::after(this, platform::Ms(late.toInt()), [=] { caller.answer(answered()); }));
        } else if (late.toBool()) {
            faultOf(request);
            return held_.push_back({request.path, caller, answered});
        }
        const auto reply = answered();
        if (mishapsInHundred_ > 0)
            seen_.append(platform::joined(seen_.takeAt(seen_.size() - 1).toObject(),
                                          {{"fault", mishap}, {"reply", platform::parseJson(reply.body)}}));
        send(request, caller, reply);
    });
}

void CloudApi::note(const CloudRequest& request)
{
    QJsonObject fields;
    for (auto field = request.fields.begin(); field != request.fields.end(); ++field)
        fields[field.key()] = field.value();
    seen_.append(QJsonObject{{"path", request.path}, {"fields", fields}});
    if (seen_.size() > requestsRemembered)
        seen_.removeFirst();
}

QJsonValue CloudApi::latenessOf(const CloudRequest& request) const
{
    const auto fault = std::ranges::find_if(faults_, [&](const Fault& one) { return one.spoils(request); });
    return fault == faults_.end() ? QJsonValue() : fault->what["late"];
}

CloudReply CloudApi::answer(const CloudRequest& request, const QByteArray& query, const Operation& operation)
{
    for (const auto& fault : faults_)
        if (fault.spoils(request) && fault.what.contains("status"))
            return {fault.what["body"].toString().toUtf8(), "text/html; charset=utf-8",
                    fault.what["status"].toInt()};
    try {
        checkSignature(fieldsOf(query));
        return operation(request);
    } catch (const Refusal& refusal) {
        return refused(request.path, refusal);
    }
}

void CloudApi::checkSignature(const QMap<QString, QString>& query) const
{
    const auto key = query["key"];
    const auto timestamp = query["timestamp"];
    if (key.isEmpty() || key != platform::settingText("developer.key"))
        throw Refusal{WrongKey, QStringLiteral("开发者密钥无效")};
    const auto text = "key" + key + "timestamp" + timestamp + platform::settingText("developer.secret");
    const auto digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex().toUpper();
    if (query["signature"].toUtf8() != digest)
        throw Refusal{WrongSignature, QStringLiteral("签名错误")};
    const auto time = QDateTime::fromString(timestamp, "yyyy-MM-dd'T'HH:mm:ss");
    if (!time.isValid() || std::abs(time.secsTo(now())) > secondsOff)
        throw Refusal{WrongTime, QStringLiteral("时间戳无效")};
}

void CloudApi::send(const CloudRequest& request, const WebCaller& caller, CloudReply reply)
{
    const auto fault = faultOf(request);
    if (fault["garble"].toBool())
        for (auto& byte : reply.body)
            byte ^= 0x55;
    if (fault["hold"].toBool())
        held_.push_back({request.path, caller, [reply] { return reply; }});
    else if (fault["cut"].toBool())
        caller.answerHalf(reply);
    else if (fault.contains("delay"))
        platform::after(this, platform::Ms(fault["delay"].toInt()), [=] { caller.answer(reply); });
    else
        caller.answer(reply);
}

QJsonObject CloudApi::drawMishap()
{
    if (dice_.bounded(100) >= mishapsInHundred_)
        return {};
    const QJsonObject mishaps[] = {
        {{"status", 200}, {"body", R"({"error_code": 10000, "error": "服务器繁忙"})"}},
        {{"status", 502}, {"body", "<html>Bad Gateway</html>"}},
        {{"cut", true}},
        {{"garble", true}},
        {{"hold", true}},
        {{"delay", 1 + dice_.bounded(4)}}};
    return mishaps[dice_.bounded(int(std::size(mishaps)))];
}

bool CloudApi::Fault::spoils(const CloudRequest& request) const
{
    return request.path.endsWith(path) && std::ranges::all_of(about.keys(), [&](const QString& field) {
               return request[field].compare(about[field], Qt::CaseInsensitive) == 0;
           });
}

// Counts the fault down.
QJsonObject CloudApi::faultOf(const CloudRequest& request)
{
    for (auto fault = faults_.begin(); fault != faults_.end(); ++fault) {
        if (!fault->spoils(request))
            continue;
        const auto what = fault->what;
        if (--fault->times == 0)
            faults_.erase(fault);
        return what;
    }
    return {};
}

// One about a hub, a device or a data point stands beside those about others; one about none ends all others.
void CloudApi::setFault(QJsonObject call)
{
    const auto path = call["path"].toString();
    QMap<QString, QString> about;
    for (const auto& [key, field] :
         {std::pair("accessId", "access_id"), {"endPoint", "ep_id"}, {"point", "dp_id"}}) {
        if (call.contains(QLatin1String(key)))
            about[field] = platform::textOf(call[QLatin1String(key)]);
    }
    std::erase_if(faults_, [&](const Fault& fault) {
        return fault.path == path && (about.isEmpty() || about == fault.about);
    });
    const int times = call["times"].toInt(-1);
    for (const auto* other : {"call", "path", "times", "device", "accessId", "hub", "endPoint", "point"})
        call.remove(QLatin1String(other));
    if (!call.isEmpty())
        faults_.push_back({path, call, times, about});
    for (auto waiting = held_.begin(); waiting != held_.end();) {
        if (!waiting->path.endsWith(path)) {
            ++waiting;
            continue;
        }
        waiting->caller.answer(waiting->reply());
        waiting = held_.erase(waiting);
    }
}

void CloudApi::addControls()
{
    auto& control = home_.control();
    // Spoils the answers of a path, like "/mode/mode_call", so many "times" or until it is called without a
    // fault. With "status" and "body" the request isn't carried out; otherwise it is, and its answer comes
    // after a "delay", is held ("hold") until the fault ends, is garbled ("garble"), or ends half-way
    // ("cut"). A "late" request is carried out only after that time, or (true) when the fault ends, so that
    // others overtake it. With "accessId", "endPoint" or "point" only answers about these are spoilt.
    control.onLater("fault", [this](const QJsonObject& call, const Control::Answer& answer) {
        const auto body = call["body"];
        if (!body.isUndefined() && !body.isString()) {
            const auto text = QString::fromUtf8(platform::writeJson(platform::textOf(body)));
            return answer.fault("The body must be a text, like 'body=" + text + "', with the quotes.");
        }
        setFault(call);
        answer(true);
    });
    // A slow line for a test, whose clock runs ahead of ours: held answers that don't time out.
    control.on("keepWaiting", [this](const QJsonObject&) {
        for (const auto& waiting : held_)
            waiting.caller.keepWaiting();
        return int(held_.size());
    });
    // Each request may meet one of those faults by chance. Meanwhile "requests" also tells of each its
    // "fault" and the unspoiled "reply".
    control.on("mishaps", [this](const QJsonObject& call) {
        mishapsInHundred_ = call["percent"].toInt();
        dice_.seed(quint32(call["seed"].toInt()));
        return true;
    });
    // The requests since the last question.
    control.on("requests", [this](const QJsonObject&) { return std::exchange(seen_, {}); });
}

}  // namespace simulator
