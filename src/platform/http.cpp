#include "platform/http.h"

#include "platform/connections.h"
#include "platform/keptconnections.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/requesthold.h"

#include <QCoreApplication>
#include <QHash>
#include <QLocale>
#include <QSaveFile>
#include <QThreadPool>
#include <QUrl>
#include <QUuid>

#include <memory>

namespace platform {
namespace {

constexpr Ms doubtAfter{2000};  // no sign of a server
constexpr qint64 largestInMemory = 16LL << 20;
constexpr qint64 largestFile = 1LL << 30;

using Done = std::function<void(const HttpReply&)>;

struct Freeing {
    void operator()(CURL* transfer) const { curl().easy_cleanup(transfer); }
    void operator()(curl_slist* list) const { curl().slist_free_all(list); }
};

// One request on its way.
struct Exchange {
    HttpId id;
    HttpRequest request;
    Done done;
    QString host;
    QByteArray sent;  // the body of a POST
    std::unique_ptr<curl_slist, Freeing> headers;
    std::shared_ptr<Connections> connections;
    std::unique_ptr<CURL, Freeing> transfer;  // none while the request is held

    TimerId timer = 0;
    Ms lastTraffic;
    bool started = false;

    bool hasHead = false;         // all headers of an answer have come
    std::optional<Ms> keptFor{};  // how long the server keeps the connection, if it has said so
    int packings = 0;
    qint64 received = 0;
    bool moved = false;  // since the last progress was told
    QByteArray body;
    std::unique_ptr<QSaveFile> file;
    QString failure;  // why we ended it ourselves

    template <class Value>
    void set(CURLoption option, Value value)
    {
        curl().easy_setopt(transfer.get(), option, value);
    }
    template <class Value>
    Value get(CURLINFO info) const
    {
        Value value{};
        curl().easy_getinfo(transfer.get(), info, &value);
        return value;
    }
    int status() const { return int(get<long>(CURLINFO_RESPONSE_CODE)); }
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
    int underWay() const { return int(exchanges_.size()) + untold_; }
    void forgetConnections();
    void trust(const QByteArray& certificates) { trusted_ = certificates; }
    void hold() { isHolding_ = true; }
    void release();

private:
    Client();

    std::shared_ptr<Connections> connections();
    void start(Exchange& exchange);
    void prepare(Exchange& exchange) const;
    void listen(Exchange& exchange);
    void traffic(Exchange& exchange);
    void watch(HttpId id, Ms wait);
    void checkTraffic(HttpId id);
    bool mayStart(Exchange& exchange);
    bool takeHead(Exchange& exchange, const QByteArray& line);
    bool take(Exchange& exchange, const char* bytes, size_t size);
    void tellProgress();
    void end(HttpId id, const QString& reason);
    void finish(HttpId id, CURLcode result);
    void tell(std::shared_ptr<Exchange> exchange, HttpReply answer);
    void quit();

    std::vector<Registration> lineChanges_;
    QByteArray trusted_;
    std::shared_ptr<Connections> connections_;
    QHash<HttpId, std::shared_ptr<Exchange>> exchanges_;
    QHash<QString, Ms> hostTraffic_;
    quint64 lastId_ = 0;
    int untold_ = 0;  // have ended, and their completion is still to be called
    bool isHolding_ = false;
    std::vector<HttpId> held_;
};

// Pages show it to the user.
QString reasonOf(CURLcode result)
{
    switch (result) {
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_CONNECT:
            return QStringLiteral("无法连接服务器");
        case CURLE_OK:  // but the answer's headers are incomplete
        case CURLE_GOT_NOTHING:
        case CURLE_PARTIAL_FILE:
        case CURLE_RECV_ERROR:
        case CURLE_SEND_ERROR:
        case CURLE_SSL_CONNECT_ERROR:
        case CURLE_ABORTED_BY_CALLBACK:  // a write would have been sent twice
            return QStringLiteral("与服务器的连接中断了");
        case CURLE_PEER_FAILED_VERIFICATION:
            return QStringLiteral("服务器的证书不可信");
        case CURLE_OPERATION_TIMEDOUT:
            return QStringLiteral("网络请求超时");
        default:
            return QString::fromUtf8(curl().easy_strerror(result));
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

QUrl urlOf(const HttpRequest& request)
{
    auto url = request.url.toUtf8();
    if (!request.query.isEmpty())
        url += (url.contains('?') ? '&' : '?') + formEncoded(request.query);
    return QUrl::fromEncoded(url);
}

Client::Client()
{
    qAddPostRoutine([] { instance().quit(); });
    // Connections kept from another network, or from before the phone slept, may lead nowhere.
    for (const auto* change :
         {phonenotice::reachabilityChanged, phonenotice::wayOutChanged, phonenotice::willEnterForeground})
        lineChanges_.push_back(observe(change, [this](const Notice&) { forgetConnections(); }));
}

std::shared_ptr<Connections> Client::connections()
{
    if (!connections_) {
        connections_ = std::make_shared<Connections>(Connections::Listener{
            .moved = [this] { tellProgress(); },
            .ended =
                [this](CURL* transfer, CURLcode result) {
                    Exchange* exchange = nullptr;
                    curl().easy_getinfo(transfer, CURLINFO_PRIVATE, &exchange);
                    finish(exchange->id, result);
                },
        });
    }
    return connections_;
}

void Client::forgetConnections()
{
    connections_.reset();
    // A request that is still connecting would go on trying the earlier way until its time is over.
    for (const auto& exchange : std::as_const(exchanges_)) {
        if (exchange->transfer && exchange->get<long>(CURLINFO_REQUEST_SIZE) == 0) {
            const auto earlier = std::exchange(exchange->connections, connections());
            earlier->remove(exchange->transfer.get());
            exchange->connections->add(exchange->transfer.get());
        }
    }
}

void Client::prepare(Exchange& exchange) const
{
    const auto& request = exchange.request;
    const auto add = [&](const QByteArray& line) {
        exchange.headers.reset(curl().slist_append(exchange.headers.release(), line.constData()));
    };
    exchange.set(CURLOPT_URL, urlOf(request).toEncoded().constData());
    exchange.set(CURLOPT_PROTOCOLS_STR, "http,https");
    exchange.set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    exchange.set(CURLOPT_PROXY, "");
    exchange.set(CURLOPT_ACCEPT_ENCODING, "");  // all that it can unpack
    exchange.set(CURLOPT_USERAGENT, "Mozilla/5.0");
    add("Accept-Language: " + QLocale::system().bcp47Name().toLatin1());
    for (const auto& [name, value] : request.headers)
        add(name.toLatin1() + (value.isEmpty() ? ";" : ": " + value.toUtf8()));
    // A request with "Connection: close" isn't enough: libcurl keeps the connection unless the answer has
    // that header, too.
    const HttpFields::value_type ending("Connection", "close");
    exchange.set(CURLOPT_FORBID_REUSE, long(request.headers.contains(ending)));
    if (!request.user.isEmpty()) {
        exchange.set(CURLOPT_HTTPAUTH, CURLAUTH_BASIC | CURLAUTH_DIGEST);
        exchange.set(CURLOPT_USERNAME, request.user.toUtf8().constData());
        exchange.set(CURLOPT_PASSWORD, request.password.toUtf8().constData());
    }

    if (request.method == HttpRequest::Post) {
        QByteArray type;
        std::tie(exchange.sent, type) = bodyOf(request);
        if (!type.isEmpty())
            add("Content-Type: " + type);
        add("Expect:");  // it would wait for leave to send a long body
        exchange.set(CURLOPT_POST, 1L);
        exchange.set(CURLOPT_POSTFIELDS, exchange.sent.constData());
        exchange.set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(exchange.sent.size()));
    } else {
        const bool isSafe = request.url.startsWith(QLatin1String("https:"), Qt::CaseInsensitive);
        exchange.set(CURLOPT_FOLLOWLOCATION, 1L);
        exchange.set(CURLOPT_MAXREDIRS, 50L);
        exchange.set(CURLOPT_REDIR_PROTOCOLS_STR, isSafe ? "https" : "http,https");
    }
    exchange.set(CURLOPT_HTTPHEADER, exchange.headers.get());

    // The system's certificates are looked up one by one in their folder: reading all of them takes longer
    // than starting the application.
    exchange.set(CURLOPT_CAINFO, nullptr);
    if (!trusted_.isEmpty()) {
        curl_blob blob{const_cast<char*>(trusted_.constData()), size_t(trusted_.size()), CURL_BLOB_COPY};
        exchange.set(CURLOPT_CAINFO_BLOB, &blob);
    }
    exchange.set(CURLOPT_SSLVERSION, long(CURL_SSLVERSION_TLSv1_2));
    exchange.set(CURLOPT_NOSIGNAL, 1L);
    exchange.set(CURLOPT_QUICK_EXIT, 1L);  // or giving up would wait for the name to be looked up
}

// libcurl's calls while it works. None of them may lead to code that sends or cancels a request.
void Client::listen(Exchange& exchange)
{
    exchange.set(CURLOPT_PRIVATE, &exchange);
    exchange.set(CURLOPT_SOCKOPTDATA, &exchange);
    exchange.set(
        CURLOPT_SOCKOPTFUNCTION, +[](void* to, curl_socket_t socket, curlsocktype) -> int {
            auto& exchange = *static_cast<Exchange*>(to);
            exchange.connections->setServer(socket, exchange.host);
            instance().traffic(exchange);
            return CURL_SOCKOPT_OK;
        });
    exchange.set(CURLOPT_PREREQDATA, &exchange);
    exchange.set(
        CURLOPT_PREREQFUNCTION, +[](void* to, char*, char*, int, int) -> int {
            return instance().mayStart(*static_cast<Exchange*>(to)) ? CURL_PREREQFUNC_OK
                                                                    : CURL_PREREQFUNC_ABORT;
        });
    exchange.set(CURLOPT_HEADERDATA, &exchange);
    exchange.set(
        CURLOPT_HEADERFUNCTION, +[](char* line, size_t, size_t size, void* to) -> size_t {
            const auto text = QByteArray::fromRawData(line, qsizetype(size));
            return instance().takeHead(*static_cast<Exchange*>(to), text) ? size : CURL_WRITEFUNC_ERROR;
        });
    exchange.set(CURLOPT_WRITEDATA, &exchange);
    exchange.set(
        CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t, size_t size, void* to) -> size_t {
            return instance().take(*static_cast<Exchange*>(to), bytes, size) ? size : CURL_WRITEFUNC_ERROR;
        });
}

HttpId Client::send(HttpRequest request, Done done)
{
    const auto id = HttpId(++lastId_);
    const auto exchange = std::make_shared<Exchange>();
    exchanges_[id] = exchange;
    exchange->id = id;
    exchange->request = std::move(request);
    exchange->done = std::move(done);
    exchange->host = urlOf(exchange->request).authority();
    if (isHolding_)
        held_.push_back(id);
    else
        start(*exchange);
    return id;
}

void Client::release()
{
    isHolding_ = false;
    for (const auto id : std::exchange(held_, {})) {
        if (const auto exchange = exchanges_.value(id))
            start(*exchange);
    }
}

void Client::start(Exchange& exchange)
{
    exchange.transfer.reset(curl().easy_init());
    exchange.lastTraffic = now();
    prepare(exchange);
    listen(exchange);
    exchange.connections = connections();
    exchange.connections->add(exchange.transfer.get());
    watch(exchange.id, std::min(doubtAfter, exchange.request.timeout));
}

void Client::traffic(Exchange& exchange)
{
    exchange.started = true;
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
    // A server gets only a few connections. A request that waits for one isn't late while the others have
    // traffic.
    const auto last = exchange->started ? exchange->lastTraffic
                                        : std::max(exchange->lastTraffic, hostTraffic_.value(exchange->host));
    const auto silent = now() - last;
    const auto timeout = exchange->request.timeout, doubt = std::min(doubtAfter, timeout);
    if (silent < doubt)
        return watch(id, doubt - silent);
    // Requests that are sent meanwhile needn't take another dead connection.
    if (exchange->connections->isUnheard(exchange->host))
        exchange->connections->endKept(exchange->host);
    if (silent < timeout)  // look again: on a slow line the system resends later
        return watch(id, std::min(silent, timeout - silent));
    finish(id, CURLE_OPERATION_TIMEDOUT);
}

// libcurl sends a request again when the server closes a kept connection without an answer. What a write asks
// for must not be done twice: it may go out again only as long as nothing of it has, or when an answer has
// said so.
bool Client::mayStart(Exchange& exchange)
{
    traffic(exchange);
    const bool isRead = exchange.request.method == HttpRequest::Get && !exchange.request.isWrite;
    return std::exchange(exchange.hasHead, false) || isRead || exchange.get<long>(CURLINFO_REQUEST_SIZE) == 0;
}

bool Client::takeHead(Exchange& exchange, const QByteArray& line)
{
    traffic(exchange);
    const auto text = line.toLower();
    if (line.startsWith("HTTP/")) {
        exchange.hasHead = false;
    } else if (line == "\r\n" || line == "\n") {
        exchange.hasHead = exchange.status() >= 200;  // others only say that an answer will come
        if (exchange.hasHead)                         // the next answer follows a redirect
            exchange.packings = 0;
    } else if (text.startsWith("content-encoding:") || text.startsWith("transfer-encoding:")) {
        const auto ways = text.sliced(text.indexOf(':') + 1).split(',');
        exchange.packings += int(std::ranges::count_if(ways, [](const QByteArray& way) {
            return way.trimmed() != "identity" && way.trimmed() != "chunked";
        }));
    }
    if (const auto wait = text.indexOf("timeout="); wait > 0 && text.startsWith("keep-alive:")) {
        bool isNumber = false;
        const auto seconds = text.sliced(wait + 8).split(',')[0].trimmed().toUInt(&isNumber);
        if (isNumber)
            exchange.keptFor = std::chrono::seconds(seconds);
    }
    // Packed again and again, a few bytes keep us busy for hours before any of the body comes out.
    if (exchange.packings > 1)
        exchange.failure = QStringLiteral("The answer is packed more than once");
    return exchange.packings <= 1;
}

bool Client::take(Exchange& exchange, const char* bytes, size_t size)
{
    traffic(exchange);
    exchange.moved = true;
    exchange.received += qint64(size);
    if (exchange.received > exchange.largestBody()) {
        exchange.failure = QStringLiteral("The answer is longer than %1 bytes").arg(exchange.largestBody());
        return false;
    }
    const int status = exchange.status();
    if (exchange.request.file.isEmpty() || status < 200 || status >= 300) {
        exchange.body.append(bytes, qsizetype(size));
        return true;
    }
    if (!exchange.file) {
        exchange.file = std::make_unique<QSaveFile>(exchange.request.file);
        exchange.file->open(QIODevice::WriteOnly);
    }
    if (exchange.file->isOpen() && exchange.file->write(bytes, qint64(size)) == qint64(size))
        return true;
    exchange.failure = exchange.file->errorString();
    return false;
}

void Client::tellProgress()
{
    const auto exchanges = exchanges_;
    for (const auto& exchange : exchanges) {
        if (std::exchange(exchange->moved, false) && exchange->request.progress &&
            exchanges_.contains(exchange->id))
            exchange->request.progress(exchange->get<curl_off_t>(CURLINFO_SIZE_DOWNLOAD_T),
                                       exchange->get<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T));
    }
}

void Client::end(HttpId id, const QString& reason)
{
    if (const auto exchange = exchanges_.value(id)) {
        exchange->failure = reason;
        finish(id, CURLE_ABORTED_BY_CALLBACK);
    }
}

void Client::finish(HttpId id, CURLcode result)
{
    const auto exchange = exchanges_.take(id);
    if (!exchange)
        return;
    if (!exchange->transfer) {
        HttpReply unsent;
        unsent.error = exchange->failure;
        return tell(exchange, unsent);
    }
    if (exchange->keptFor)
        exchange->connections->keepFor(exchange->transfer.get(), *exchange->keptFor);
    exchange->connections->remove(exchange->transfer.get());
    platform::cancel(exchange->timer);
    // A router that has begun anew knows none of the kept connections: each would cost another failure. Those
    // to other servers stay, since this one may just be away.
    if (result != CURLE_OK && exchange->failure.isEmpty())
        exchange->connections->endKept(exchange->host);
    HttpReply answer;
    answer.status = exchange->status();
    curl_header* header = nullptr;
    while ((header = curl().easy_nextheader(exchange->transfer.get(), CURLH_HEADER, -1, header)))
        answer.headers.emplaceBack(header->name, header->value);
    answer.wasSent = exchange->get<long>(CURLINFO_REQUEST_SIZE) > 0;
    answer.reached = result == CURLE_OK && exchange->hasHead;
    if (answer.reached) {
        take(*exchange, nullptr, 0);  // an empty body makes an empty file
        if (exchange->failure.isEmpty() && exchange->file &&
            !(exchange->file->flush() && exchange->file->commit()))
            exchange->failure = exchange->file->errorString();
        answer.reached = exchange->failure.isEmpty();
    }
    if (!answer.reached)
        answer.error = exchange->failure.isEmpty() ? reasonOf(result) : exchange->failure;
    answer.body = std::move(exchange->body);
    exchange->file.reset();
    tell(exchange, std::move(answer));
}

// Calls the completion in a later turn: the exchange may be the last to keep the connections that are calling
// us. The completion is dropped after its call, with all that it holds.
void Client::tell(std::shared_ptr<Exchange> exchange, HttpReply answer)
{
    ++untold_;
    post([this, exchange = std::move(exchange), answer = std::move(answer)] {
        --untold_;
        std::exchange(exchange->done, nullptr)(answer);
    });
}

// Timers and notifiers must end before the application object does.
void Client::quit()
{
    for (const auto id : std::exchange(held_, {}))
        exchanges_.remove(id);
    for (const auto& exchange : std::as_const(exchanges_)) {
        exchange->connections->remove(exchange->transfer.get());
        exchange->transfer.reset();
        exchange->connections.reset();
    }
    connections_.reset();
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

void holdRequests()
{
    Client::instance().hold();
}

void releaseRequests()
{
    QThreadPool::globalInstance()->start([] {
        curl();
        post([] { Client::instance().release(); });
    });
}

int requestsUnderWay()
{
    return Client::instance().underWay();
}

void forgetConnections()
{
    Client::instance().forgetConnections();
}

void trustCertificates(const QByteArray& certificates)
{
    Client::instance().trust(certificates);
}

}  // namespace platform
