#include "cloud/data/signedclient.h"

#include "cloud/data/error.h"
#include "cloud/data/sdkcache.h"
#include "model/dates.h"
#include "model/login.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/mistake.h"
#include "platform/notifications.h"
#include "platform/settings.h"
#include "platform/timeofday.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QUuid>

#include <filesystem>

namespace cloud {
namespace {

using platform::HttpFields;
using platform::HttpReply;

constexpr int tooManyRequests = 429, serverFailed = 500;  // and all above
constexpr qint64 largestRefusal = 64 << 10;               // bytes of a reply that came in the place of a file

// The body as UTF-8, read in the character set that the reply names if that fits: servers often name none, or
// a wrong one. Devices cut their names within a letter, which must not spoil the rest of the text.
QByteArray utf8In(const HttpReply& reply)
{
    static const QRegularExpression charset(R"(charset="?([\w-]+))",
                                            QRegularExpression::CaseInsensitiveOption);
    constexpr QChar cut = QChar::ReplacementCharacter;
    const auto name = charset.match(QString::fromLatin1(reply.header("Content-Type"))).captured(1).toLower();
    const QString utf8 = QString::fromUtf8(reply.body);
    const auto hasLetterFrom = [&](char16_t first) {
        return std::ranges::any_of(utf8, [=](QChar letter) { return letter >= first && letter != cut; });
    };
    const bool isWhole = QUtf8StringView(reply.body).isValidUtf8(), isUtf8 = isWhole || hasLetterFrom(0x80);
    const bool isCertain = isWhole && hasLetterFrom(0x800);  // other character sets hardly ever look so
    QStringDecoder decoder(name.toLatin1().constData());
    if (!isCertain && !name.isEmpty() && decoder.isValid()) {
        const QString text = decoder(reply.body);
        const bool fitsAll = text.size() == reply.body.size();  // a letter for each byte, as in "ISO-8859-1"
        if (fitsAll ? !isUtf8 && !decoder.hasError() : text.count(cut) <= utf8.count(cut))
            return text.toUtf8();
    }
    return (isUtf8 ? utf8 : QString::fromLatin1(reply.body)).toUtf8();
}

bool tellsError(const QJsonValue& json)
{
    const auto code = json["error_code"];
    return code.isUndefined() ? !json["error"].toString().isEmpty() : platform::integerOf(code) != 0;
}

// A request of either SDK on its way, with all that its answer depends on.
struct KRDataRequest {
    Operation operation;
    bool isCloud;  // else it goes to a hub on the home network
    Done done{};
    Extras extras{};
    QString failure{};
    QString mark{};  // under which its reply is kept; nothing when it isn't
    int clearings = ZuvoSdkCache::clearings();
    model::Login asker = model::Login::atWork();
    QString unchecked{};  // the download's temporary path, until it is known to be good

    bool isForStore() const  // what is read for the present user
    {
        return operation.use == Use::Read && extras.resType == ResType::Json && extras.file.isEmpty() &&
               asker.isPresent();
    }
    bool isFromEndedLogin() const { return clearings != ZuvoSdkCache::clearings(); }
    void tell(const Answer& answer) const
    {
        const model::Login::Work work(asker);
        if (done)
            done(answer);
    }
    platform::HttpRequest httpRequest(const QString& url, const HttpFields& fields,
                                      const HttpFields& signature);
    Answer answerTo(const HttpReply& reply) const;
    Answer requestFinished(const HttpReply& reply) const;
    Answer requestFailed(const QString& reason) const;
    Answer withFile(HttpReply reply) const;
    Answer withJson(const HttpReply& reply) const;
    bool endsLogin(const Answer& answer) const;
    void end(Answer answer) const;
};

platform::HttpRequest KRDataRequest::httpRequest(const QString& url, const HttpFields& fields,
                                                 const HttpFields& signature)
{
    platform::HttpRequest request;
    request.timeout = std::chrono::seconds(10);
    request.method = operation.form == Form::Get ? platform::HttpRequest::Get : platform::HttpRequest::Post;
    request.isWrite = operation.use == Use::Write;
    request.url = url;
    request.query = operation.form == Form::Post ? signature : fields + signature;
    if (operation.form == Form::Post)
        request.form = fields;
    request.parts = extras.parts;
    if (!isCloud) {
        request.largestBody = 64 << 10;  // a hub has little to say
        // Many hubs hang up after their answer without saying so, and would miss the next command.
        request.headers = {{"Connection", "close"}};
    }
    if (!extras.file.isEmpty()) {
        QDir().mkpath(QFileInfo(extras.file).path());
        request.file = unchecked = extras.file + '.' + QUuid::createUuid().toString(QUuid::Id128);
    }
    if (extras.progress) {
        request.progress = [progress = extras.progress](qint64 received, qint64 total) {
            if (total > 0)
                progress(float(received) / float(total));
        };
    }
    return request;
}

Answer KRDataRequest::answerTo(const HttpReply& reply) const
{
    auto answer = reply.reached ? requestFinished(reply) : requestFailed(reply.error);
    // A reply that can't be read, such as the page of a proxy that gave up waiting, tells no more than none.
    const bool isUnread = answer.ok ? !answer.json.toString().isEmpty()
                                    : reply.status >= serverFailed && answer.json.isUndefined();
    answer.mayYetBeDone = reply.reached ? isUnread : reply.wasSent;
    if (!isCloud && answer.json.isString())
        answer.json = QLatin1String("");  // a hub may answer with a web page: its status counts
    if (!unchecked.isEmpty())
        QFile::remove(unchecked);
    return answer;
}

Answer KRDataRequest::requestFinished(const HttpReply& reply) const
{
    if (reply.status != 200)
        return {.json = platform::parseJson(utf8In(reply)),
                .isBusy = reply.status == tooManyRequests || reply.status >= serverFailed};
    if (!extras.file.isEmpty())
        return withFile(reply);
    if (extras.resType == ResType::Bytes)
        return {.ok = true, .bytes = reply.body};
    if (extras.resType == ResType::Text || reply.body.isEmpty())
        return {.ok = true, .json = QString::fromUtf8(utf8In(reply))};
    return withJson(reply);
}

Answer KRDataRequest::requestFailed(const QString& reason) const
{
    if (!mark.isEmpty()) {
        const auto stored = ZuvoSdkCache::kovraSdkCacheKey(mark);
        if (!stored.isUndefined())
            return {.ok = true, .json = stored, .isStored = true};
    }
    return Answer::failure(failure.isEmpty() ? reason : failure);
}

// Refusals come with status 200, too, and must not take the place of a good file.
Answer KRDataRequest::withFile(HttpReply reply) const
{
    if (platform::sizeOf(unchecked) <= largestRefusal)
        reply.body = platform::readFile(unchecked).value_or("");
    const auto said = platform::parseJson(utf8In(reply));
    if (tellsError(said) || (extras.check && !extras.check(unchecked)))
        return said.isObject() ? Answer{.json = said} : Answer::failure(QStringLiteral("下载的文件无效"));
    std::error_code error;
    std::filesystem::rename(unchecked.toStdString(), extras.file.toStdString(), error);
    if (error)
        return Answer::failure(QString::fromStdString(error.message()));
    return {.ok = true, .json = QLatin1String(""), .file = extras.file};
}

Answer KRDataRequest::withJson(const HttpReply& reply) const
{
    const auto json = platform::parseJson(utf8In(reply));
    if (json.isUndefined()) {
        const auto text = QString::fromUtf8(utf8In(reply));
        LOG("转换JSON格式出错,原始JSON String为\n" + platform::masked(text));  // it may hold a token
        return {.ok = true, .json = text};
    }
    // A refusal must not take the place of the last good reply.
    if (!mark.isEmpty() && !tellsError(json) && !isFromEndedLogin())
        ZuvoSdkCache::setKovraSdkCacheKey(mark, json, reply.body.size());
    return {.ok = true, .json = json};
}

// Some error codes say that the login has ended. A busy server can't know, and anybody on the home network
// can answer as a hub.
bool KRDataRequest::endsLogin(const Answer& answer) const
{
    return isCloud && !answer.isBusy && ZuvoError::endsLogin(answer.json);
}

void KRDataRequest::end(Answer answer) const
{
    // An error code could end the login. It is dropped when the user has logged out or in since the request
    // was sent, and when it blames the login but comes from a hub or a busy server, which can't know. The
    // text beside it stays, unless it is about the earlier login.
    const bool isLate = isFromEndedLogin(), blamesLogin = ZuvoError::endsLogin(answer.json);
    if (isLate ? !answer.isAccepted() : blamesLogin && !endsLogin(answer)) {
        const auto reason = isLate && blamesLogin ? QString() : platform::textOf(answer.json["error"]);
        answer = {.json = QJsonObject{{"error", reason}}, .mayYetBeDone = answer.mayYetBeDone};
    }
    if (operation.use == Use::Write && isCloud && answer.isRefused())
        LOG(QStringLiteral("%1 is refused: %2")
                .arg(operation.path)
                .arg(platform::integerOf(answer.json["error_code"])));
    tell(answer);
    const bool mayBeQuiet = operation.use == Use::Read && !operation.base;
    if (mayBeQuiet && endsLogin(answer) && asker.isPresent())
        platform::notify(tokenInvalid);  // a page that shows no failure hasn't told it
}

// For the key of a stored reply. The records of the last hours are asked for with other times each time, so
// the length of the span stands for them. Whole days keep their dates: what happened on one isn't shown for
// another.
void replaceLastHours(HttpFields& fields)
{
    if (fields.size() < 2 || fields.last().first != QLatin1String("end"))
        return;
    const auto end = QDateTime::fromString(fields.last().second, Qt::ISODate);
    const auto seconds = QDateTime::fromString(fields[fields.size() - 2].second, Qt::ISODate).secsTo(end);
    constexpr int wholeDay = 24 * 3600 - 1;  // some end at 23:59:59
    if (seconds <= 0 || seconds >= wholeDay)
        return;
    fields.remove(fields.size() - 2, 2);
    fields.append({"seconds", QString::number(seconds)});
}

QString uniqueMark(const QString& url, HttpFields fields)
{
    replaceLastHours(fields);
    fields.removeIf([](const auto& field) { return field.first == QLatin1String("user_token"); });
    return ZuvoSdkCache::phoneNumber() + ' ' + url + '?' + QString::fromLatin1(platform::formEncoded(fields));
}

// False when a file can't be read.
bool addFiles(const Extras& extras, QList<platform::HttpPart>& parts)
{
    for (const auto& [name, path] : extras.files) {
        const auto content = platform::readFile(path);
        if (!content)
            return false;
        const auto type = QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension).name();
        parts.append({name, *content, QFileInfo(path).fileName(), type});
    }
    return true;
}

}  // namespace

bool Answer::isAccepted() const
{
    // A web page comes from something that stands between us and the cloud.
    return ok && !tellsError(json) && !json.toString().trimmed().startsWith('<');
}

bool Answer::isConfirmed() const
{
    return isAccepted() && json.toString().isEmpty();
}

bool Answer::isRefused() const
{
    return !isBusy && platform::integerOf(json["error_code"]) != 0;
}

bool Answer::isRefusedForGood() const
{
    if (isBusy || ZuvoError::endsLogin(json) || ZuvoError::isWrongTime(json))
        return false;
    return isRefused() || (!ok && json["description"].isString());
}

bool Answer::refusesPassword() const
{
    return isRefused() && !ZuvoError::isWrongTime(json);
}

bool Answer::hasCode() const
{
    return !isBusy && !json["error_code"].isUndefined();
}

bool Answer::isUnanswered() const
{
    return !ok && json.toObject().keys() == QStringList{"error"};
}

std::optional<QJsonArray> Answer::list(const QString& member) const
{
    const auto found = member.isEmpty() ? json : json[member];
    return ok && found.isArray() ? std::optional(found.toArray()) : std::nullopt;
}

std::optional<QJsonObject> Answer::object() const
{
    return isAccepted() && json.isObject() ? std::optional(json.toObject()) : std::nullopt;
}

HttpFields fieldsOf(const Operation& operation, const Values& values)
{
    HttpFields fields;
    int next = 0;
    for (QString name : QString::fromLatin1(operation.fields).split(' ', Qt::SkipEmptyParts)) {
        if (const auto fixed = name.indexOf('='); fixed >= 0) {
            fields.append({name.left(fixed), name.mid(fixed + 1)});
            continue;
        }
        const auto value = values.value(next++);
        const bool isOptional = name.endsWith('?');
        if (isOptional && value.isMissing())
            continue;
        if (isOptional)
            name.chop(1);
        fields.append({name, value.text()});
    }
    if (next < values.size())
        platform::mistake(QStringLiteral("A value for \"%1\" has no name").arg(operation.path));
    return fields;
}

void SignedClient::setDevKey(const QString& devKey, const QString& devSecret)
{
    developer_ = {devKey, devSecret};
}

HttpFields SignedClient::doZuvoSignature(const QString& timestamp) const
{
    const auto [key, secret] = developer_.value_or(
        std::pair(platform::settingText("developer.key"), platform::settingText("developer.secret")));
    if (key.isEmpty() || secret.isEmpty())
        return {};
    const auto text = "key" + key + "timestamp" + timestamp + secret;
    const auto digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex().toUpper();
    return {{"key", key}, {"timestamp", timestamp}, {"signature", QString::fromLatin1(digest)}};
}

QString SignedClient::urlOf(const Operation& operation) const
{
    return platform::settingText(operation.base ? operation.base : base_) + operation.path;
}

void SignedClient::forget(const Operation& read, const Values& values) const
{
    ZuvoSdkCache::removeReply(uniqueMark(urlOf(read), fieldsOf(read, values)));
}

void SignedClient::send(const Operation& operation, const Values& values, Done done, Extras extras) const
{
    auto fields = fieldsOf(operation, values) + extras.fields;
    const auto token = std::ranges::find(fields, QLatin1String("user_token"), &HttpFields::value_type::first);
    const bool mayRepeat = token != fields.end() && !extras.isRepeated && !extras.isCommand;
    if (extras.isRepeated)
        token->second = model::Login::atWork().token;
    const auto cloud = urlOf(operation), url = extras.url.isEmpty() ? cloud : extras.url;
    const auto sent = std::make_shared<KRDataRequest>(KRDataRequest{.operation = operation,
                                                                    .isCloud = url == cloud,
                                                                    .done = std::move(done),
                                                                    .extras = std::move(extras),
                                                                    .failure = failure_});
    // Signed with the phone's local time, which the cloud compares with its own.
    auto request = sent->httpRequest(url, fields, doZuvoSignature(model::cloudTime(platform::timeOfDay())));
    if (!addFiles(sent->extras, request.parts))
        return platform::post([sent] { sent->end(sent->requestFailed(QStringLiteral("无法读取文件"))); });
    if (isCache_ && sent->isForStore())
        sent->mark = uniqueMark(url, fields);
    platform::trustCertificates(platform::trustedCertificates());
    platform::send(std::move(request), [=, this](const HttpReply& reply) {
        const auto answer = sent->answerTo(reply);
        const auto repeat = [=, this] {
            const model::Login::Work work(sent->asker);
            if (model::Login::atWork().token == sent->asker.token)
                return sent->end(Answer::failure({}));
            sent->extras.isRepeated = true;
            send(operation, values, sent->done, sent->extras);
        };
        if (!mayRepeat || !sent->endsLogin(answer) || !renewLogin(sent->asker.token, repeat))
            sent->end(answer);
    });
}

void SignedClient::fail(Done done, const QString& error)
{
    platform::post([done = std::move(done), error] {
        if (done)
            done(Answer::failure(error));
    });
}

}  // namespace cloud
