#include "platform/http.h"

#include "platform/notifications.h"
#include "platform/phone.h"

#include <QCoreApplication>
#include <QHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSaveFile>
#include <QSslCertificate>
#include <QSslConfiguration>
#include <QUrl>
#include <QUuid>

#include <memory>

namespace platform {
namespace {

constexpr qint64 largestInMemory = 16LL << 20;
constexpr qint64 largestFile = 1LL << 30;

using Done = std::function<void(const HttpReply&)>;

// Whose certificates a server's is checked against. Reading all of the system's takes longer than starting
// the application, and Qt looks them up one by one only as long as no others are added. So each has its own
// manager, and a server refused by the one is asked again through the other, before anything was sent to it.
enum class Trust { Ours, Systems };

// One request on its way.
struct Exchange {
    HttpRequest request;
    Done done;
    QString host;
    Trust trust;
    bool refused = false;  // by the other trust
    std::shared_ptr<QNetworkAccessManager> manager;
    QNetworkReply* reply = nullptr;

    TimerId timer = 0;
    Ms lastTraffic;
    bool started = false;
    bool unsent = false;  // the server can't have read the whole of it yet
    bool resent = false;

    qint64 received = 0;
    QByteArray body;
    std::unique_ptr<QSaveFile> file;
    QString failure;  // why we ended it ourselves

    qint64 largestBody() const
    {
        if (request.largestBody > 0)
            return request.largestBody;
        return request.file.isEmpty() ? largestInMemory : largestFile;
    }
};

class Client {
public:
    static Client& instance()
    {
        static auto* client = new Client;
        return *client;
    }

    HttpId send(HttpRequest request, Done done);
    void cancel(HttpId id) { end(id, QStringLiteral("The request was cancelled")); }
    void trust(const QList<QSslCertificate>& certificates);

private:
    Client()
    {
        qAddPostRoutine([] { instance().quit(); });
        // Connections kept from another network lead nowhere, and what they were given might still be sent
        // when that network is back.
        lineChange_ = observe(phonenotice::reachabilityChanged, [this](const Notice&) { closeKept(); });
    }

    std::shared_ptr<QNetworkAccessManager> manager(Trust trust);
    QNetworkRequest prepared(const Exchange& exchange) const;
    void start(HttpId id, Exchange& exchange);
    void listen(HttpId id, Exchange& exchange);
    void traffic(Exchange& exchange, bool started);
    void watch(HttpId id, Ms wait);
    void checkTraffic(HttpId id);
    void read(HttpId id);
    void take(Exchange& exchange, const QByteArray& bytes);
    void end(HttpId id, const QString& reason);
    bool startsAgain(Exchange& exchange) const;
    void finish(HttpId id);
    void close();
    void closeKept();
    void quit();

    Registration lineChange_;
    QList<QSslCertificate> ours_;
    std::shared_ptr<QNetworkAccessManager> managers_[2];
    QHash<QString, Trust> trusts_;  // of the servers that have answered
    QHash<HttpId, std::shared_ptr<Exchange>> exchanges_;
    QHash<QString, Ms> hostTraffic_;
    quint64 lastId_ = 0;
};

int statusOf(const QNetworkReply& reply)
{
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

// Qt reports a status from 400 on as an error too: it is an answer all the same, unless the line failed
// meanwhile.
bool isComplete(const QNetworkReply& reply)
{
    const auto error = reply.error();
    if (error == QNetworkReply::NoError)
        return statusOf(reply) > 0;
    return statusOf(reply) >= 400 && error >= QNetworkReply::ContentAccessDenied &&
           error != QNetworkReply::ProtocolFailure;
}

// Pages show it to the user.
QString reasonOf(const QNetworkReply& reply)
{
    switch (reply.error()) {
        case QNetworkReply::ConnectionRefusedError:
        case QNetworkReply::HostNotFoundError:
        case QNetworkReply::TemporaryNetworkFailureError:
        case QNetworkReply::UnknownNetworkError:
            return QStringLiteral("无法连接服务器");
        case QNetworkReply::RemoteHostClosedError:
        case QNetworkReply::ContentReSendError:
            return QStringLiteral("与服务器的连接中断了");
        case QNetworkReply::SslHandshakeFailedError:
            return QStringLiteral("服务器的证书不可信");
        default:
            return reply.errorString();
    }
}

// A name in a part's header, which must not end its quotes or its line.
QByteArray quoted(const QString& name)
{
    return '"' + name.toUtf8().replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A") + '"';
}

QByteArray multipart(const HttpRequest& request, const QByteArray& boundary)
{
    QByteArray bytes;
    const auto add = [&](const QByteArray& name, const QByteArray& more, const QByteArray& value) {
        bytes += "--" + boundary + "\r\nContent-Disposition: form-data; name=" + name + more + "\r\n\r\n" +
                 value + "\r\n";
    };
    for (const auto& [name, value] : request.form)
        add(quoted(name), {}, value.toUtf8());
    for (const auto& part : request.parts) {
        const auto type =
            part.contentType.isEmpty() ? "application/octet-stream" : part.contentType.toLatin1();
        add(quoted(part.name), "; filename=" + quoted(part.fileName) + "\r\nContent-Type: " + type,
            part.data);
    }
    return bytes + "--" + boundary + "--\r\n";
}

// The body of a POST and its content type.
std::pair<QByteArray, QByteArray> bodyOf(const HttpRequest& request)
{
    if (!request.parts.isEmpty()) {
        const auto boundary = "part-" + QUuid::createUuid().toByteArray(QUuid::Id128);
        return {multipart(request, boundary), "multipart/form-data; charset=utf-8; boundary=" + boundary};
    }
    if (!request.contentType.isEmpty() || !request.body.isEmpty())
        return {request.body, request.contentType.toLatin1()};
    return {formEncoded(request.form), "application/x-www-form-urlencoded; charset=utf-8"};
}

// Bytes that can be read only once. Qt by itself sends a request again when the server closes the connection
// without an answer; it can't with these, so that what a POST asks for is not done twice.
class OnceDevice : public QIODevice {
public:
    explicit OnceDevice(QByteArray bytes) : bytes_(std::move(bytes)) { open(ReadOnly | Unbuffered); }
    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override { return bytes_.size() - at_ + QIODevice::bytesAvailable(); }
    bool atEnd() const override { return at_ == bytes_.size(); }
    bool seek(qint64) override { return false; }

protected:
    qint64 readData(char* to, qint64 most) override
    {
        const auto n = std::min<qint64>(most, bytes_.size() - at_);
        std::copy_n(bytes_.constData() + at_, n, to);
        at_ += n;
        return n == 0 && most > 0 ? -1 : n;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    QByteArray bytes_;
    qint64 at_ = 0;
};

QUrl urlOf(const HttpRequest& request)
{
    auto url = request.url.toUtf8();
    if (!request.query.isEmpty())
        url += (url.contains('?') ? '&' : '?') + formEncoded(request.query);
    return QUrl::fromEncoded(url);
}

std::shared_ptr<QNetworkAccessManager> Client::manager(Trust trust)
{
    auto& manager = managers_[int(trust)];
    if (!manager)
        manager = std::make_shared<QNetworkAccessManager>();
    return manager;
}

QNetworkRequest Client::prepared(const Exchange& exchange) const
{
    const auto& request = exchange.request;
    QNetworkRequest prepared(urlOf(request));
    for (const auto& [name, value] : request.headers)
        prepared.setRawHeader(name.toLatin1(), value.toUtf8());
    if (exchange.trust == Trust::Ours) {
        auto ssl = QSslConfiguration::defaultConfiguration();
        ssl.setCaCertificates(ours_);
        prepared.setSslConfiguration(ssl);
    }
    prepared.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    prepared.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    prepared.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    prepared.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                          request.method == HttpRequest::Get ? QNetworkRequest::NoLessSafeRedirectPolicy
                                                             : QNetworkRequest::ManualRedirectPolicy);
    return prepared;
}

HttpId Client::send(HttpRequest request, Done done)
{
    const auto id = HttpId(++lastId_);
    const auto exchange = std::make_shared<Exchange>();
    exchanges_[id] = exchange;
    exchange->request = std::move(request);
    exchange->done = std::move(done);
    exchange->host = urlOf(exchange->request).authority();
    exchange->trust = trusts_.value(exchange->host, ours_.isEmpty() ? Trust::Systems : Trust::Ours);
    exchange->lastTraffic = now();
    start(id, *exchange);
    watch(id, exchange->request.timeout);
    return id;
}

void Client::start(HttpId id, Exchange& exchange)
{
    exchange.manager = manager(exchange.trust);
    auto prepared = this->prepared(exchange);
    if (exchange.request.method == HttpRequest::Get) {
        exchange.reply = exchange.manager->get(prepared);
    } else {
        const auto [body, type] = bodyOf(exchange.request);
        if (!type.isEmpty())
            prepared.setRawHeader("Content-Type", type);
        prepared.setHeader(QNetworkRequest::ContentLengthHeader, body.size());
        prepared.setAttribute(QNetworkRequest::DoNotBufferUploadDataAttribute, true);
        exchange.unsent = !body.isEmpty();  // Qt doesn't tell when it has sent one without a body
        auto* device = new OnceDevice(body);
        exchange.reply = exchange.manager->post(prepared, device);
        device->setParent(exchange.reply);
    }
    listen(id, exchange);
}

void Client::listen(HttpId id, Exchange& exchange)
{
    auto* reply = exchange.reply;
    const auto on = [&](auto signal, auto action) { QObject::connect(reply, signal, reply, action); };
    // A reply may still speak after it has finished; then nobody listens.
    const auto heard = [this, id](bool started) {
        if (const auto exchange = exchanges_.value(id))
            traffic(*exchange, started);
    };
    on(&QNetworkReply::socketStartedConnecting, [heard] { heard(true); });
    on(&QNetworkReply::encrypted, [heard] { heard(true); });
    on(&QNetworkReply::requestSent, [this, id, heard] {
        if (const auto exchange = exchanges_.value(id))
            exchange->unsent = false;
        heard(true);
    });
    on(&QNetworkReply::uploadProgress, [heard](qint64 sent) { heard(sent > 0); });
    on(&QNetworkReply::metaDataChanged, [heard] { heard(true); });
    on(&QNetworkReply::readyRead, [this, id] { read(id); });
    on(&QNetworkReply::finished, [this, id] { finish(id); });
}

void Client::traffic(Exchange& exchange, bool started)
{
    exchange.started |= started;
    exchange.lastTraffic = now();
    hostTraffic_[exchange.host] = now();
}

void Client::watch(HttpId id, Ms wait)
{
    exchanges_[id]->timer = after(nullptr, wait, [this, id] { checkTraffic(id); });
}

void Client::checkTraffic(HttpId id)
{
    const auto exchange = exchanges_.value(id);
    if (!exchange)
        return;
    // A server has only a few connections: who still waits for one is alive as long as the others are.
    const auto last = exchange->started ? exchange->lastTraffic
                                        : std::max(exchange->lastTraffic, hostTraffic_.value(exchange->host));
    const auto silent = now() - last;
    if (silent >= exchange->request.timeout)
        end(id, QStringLiteral("网络请求超时"));
    else
        watch(id, exchange->request.timeout - silent);
}

void Client::read(HttpId id)
{
    const auto exchange = exchanges_.value(id);
    if (!exchange || !exchange->failure.isEmpty())
        return;
    traffic(*exchange, true);
    const auto bytes = exchange->reply->readAll();
    exchange->received += bytes.size();
    if (exchange->received > exchange->largestBody())
        return end(id, QStringLiteral("The answer is longer than %1 bytes").arg(exchange->largestBody()));
    take(*exchange, bytes);
    if (!exchange->failure.isEmpty())
        return end(id, exchange->failure);
    if (exchange->request.progress) {
        const auto total = exchange->reply->header(QNetworkRequest::ContentLengthHeader);
        exchange->request.progress(exchange->received, total.isValid() ? total.toLongLong() : -1);
    }
}

void Client::take(Exchange& exchange, const QByteArray& bytes)
{
    const int status = statusOf(*exchange.reply);
    if (exchange.request.file.isEmpty() || status < 200 || status >= 300) {
        exchange.body += bytes;
        return;
    }
    if (!exchange.file) {
        exchange.file = std::make_unique<QSaveFile>(exchange.request.file);
        exchange.file->open(QIODevice::WriteOnly);
    }
    if (!exchange.file->isOpen() || exchange.file->write(bytes) != bytes.size())
        exchange.failure = exchange.file->errorString();
}

void Client::end(HttpId id, const QString& reason)
{
    if (const auto exchange = exchanges_.value(id)) {
        exchange->failure = reason;
        exchange->reply->abort();  // finishes it at once
    }
}

// Whether a request that has failed is tried once more, since the server has surely done nothing for it.
bool Client::startsAgain(Exchange& exchange) const
{
    const auto error = exchange.reply->error();
    if (error == QNetworkReply::SslHandshakeFailedError && !ours_.isEmpty() && !exchange.refused) {
        exchange.trust = exchange.trust == Trust::Ours ? Trust::Systems : Trust::Ours;
        return exchange.refused = true;
    }
    // A connection kept from earlier was just being closed by the server.
    if (error == QNetworkReply::ContentReSendError && exchange.unsent && !exchange.resent)
        return exchange.resent = true;
    return false;
}

void Client::finish(HttpId id)
{
    const auto exchange = exchanges_.take(id);
    if (!exchange)
        return;
    auto& reply = *exchange->reply;
    reply.deleteLater();
    if (startsAgain(*exchange)) {
        exchanges_[id] = exchange;
        return start(id, *exchange);
    }
    platform::cancel(exchange->timer);
    HttpReply answer;
    answer.status = statusOf(reply);
    answer.headers = reply.rawHeaderPairs();
    answer.reached = exchange->failure.isEmpty() && isComplete(reply);
    if (answer.reached) {
        traffic(*exchange, true);
        take(*exchange, {});  // an empty body makes an empty file
        if (exchange->failure.isEmpty() && exchange->file &&
            !(exchange->file->flush() && exchange->file->commit()))
            exchange->failure = exchange->file->errorString();
        answer.reached = exchange->failure.isEmpty();
    }
    if (!answer.reached)
        answer.error = exchange->failure.isEmpty() ? reasonOf(reply) : exchange->failure;
    answer.body = std::move(exchange->body);
    exchange->file.reset();
    if (answer.status > 0)
        trusts_[exchange->host] = exchange->trust;
    // The manager goes after its replies, and the completion with all it holds after its call.
    post([exchange, answer = std::move(answer)] { std::exchange(exchange->done, nullptr)(answer); });
}

void Client::trust(const QList<QSslCertificate>& certificates)
{
    if (certificates == ours_)
        return;
    ours_ = certificates;
    close();  // open connections would keep what they were made with; what is on its way keeps its manager
}

void Client::close()
{
    trusts_.clear();
    closeKept();
}

void Client::closeKept()
{
    for (auto& manager : managers_)
        manager.reset();
}

// The managers' threads must end before the application object does.
void Client::quit()
{
    for (const auto& exchange : std::as_const(exchanges_)) {
        exchange->reply->disconnect();
        exchange->manager.reset();
    }
    close();
}

}  // namespace

QByteArray percentEncoded(const QString& text)
{
    return QUrl::toPercentEncoding(text);
}

QByteArray formEncoded(const HttpFields& fields)
{
    QByteArray encoded;
    for (const auto& [name, value] : fields) {
        if (!encoded.isEmpty())
            encoded += '&';
        encoded += percentEncoded(name) + '=' + percentEncoded(value);
    }
    return encoded;
}

QByteArray HttpReply::header(const QByteArray& name) const
{
    for (const auto& [key, value] : headers) {
        if (key.compare(name, Qt::CaseInsensitive) == 0)
            return value;
    }
    return {};
}

HttpId send(HttpRequest request, std::function<void(const HttpReply&)> done)
{
    return Client::instance().send(std::move(request), std::move(done));
}

void cancel(HttpId request)
{
    Client::instance().cancel(request);
}

void trustCertificates(const QList<QSslCertificate>& certificates)
{
    Client::instance().trust(certificates);
}

}  // namespace platform
