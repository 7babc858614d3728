/*
 * Reads HTTP requests from plain or encrypted connections and hands them to handlers chosen by
 * path. Each connection collects its bytes in its own buffer, from which read cuts complete
 * requests one after the other. The handler gets a WebCaller, which may answer at once, later or
 * not at all, and does nothing once the connection is gone.
 */
#include "simulator/webserver.h"

#include "simulator/certificate.h"

#include <QSslConfiguration>
#include <QSslSocket>
#include <QUrl>

namespace simulator {

namespace {

// Hands each line over at once. Qt's own server keeps those that shake hands, and takes no more once too many
// have hung up over it.
class SecureServer : public QTcpServer {
public:
    explicit SecureServer(const Identity& identity)
    {
        tls_.setLocalCertificate(identity.certificate);
        tls_.setPrivateKey(identity.key);
    }

protected:
    void incomingConnection(qintptr descriptor) override
    {
        auto* line = new QSslSocket(this);
        line->setSslConfiguration(tls_);
        line->setSocketDescriptor(descriptor);
        line->startServerEncryption();
        addPendingConnection(line);
    }

private:
    QSslConfiguration tls_ = QSslConfiguration::defaultConfiguration();
};

constexpr qsizetype longestHead = 64 * 1024;
constexpr qsizetype longestBody = 16 * 1024 * 1024;

QByteArray headOf(const WebAnswer& answer)
{
    return "HTTP/1.1 " + QByteArray::number(answer.status) +
           " Answer\r\nContent-Type: " + answer.contentType +
           "\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n" + answer.headers + "\r\n";
}

WebRequest requestOf(const QByteArray& head)
{
    WebRequest request;
    const auto lines = head.split('\n');
    const auto first = lines[0].trimmed().split(' ');
    request.method = first[0];
    const auto target = first.value(1);
    const auto mark = target.indexOf('?');
    // The query is cut off before decoding, so an encoded question mark stays part of the path. A
    // first line without a target gives an empty path.
    request.path = QUrl::fromPercentEncoding(mark < 0 ? target : target.left(mark));
    request.query = mark < 0 ? QByteArray() : target.mid(mark + 1);
    // Trimming also takes away the carriage return that splitting leaves. Of a repeated name the
    // last value counts.
    for (const auto& line : lines.mid(1))
        if (const auto colon = line.indexOf(':'); colon > 0)
            request.header[line.left(colon).trimmed().toLower()] = line.mid(colon + 1).trimmed();
    return request;
}

}  // namespace

void WebCaller::answer(const WebAnswer& answer) const
{
    if (line_)
        line_->write(headOf(answer) + answer.body);
}

void WebCaller::answerHalf(const WebAnswer& answer) const
{
    if (!line_)
        return;
    // The head still states the full length, by which the caller can see that the body was broken
    // off. Disconnecting waits until the written bytes are out.
    line_->write(headOf(answer) + answer.body.left(answer.body.size() / 2));
    line_->disconnectFromHost();
}

void WebCaller::keepWaiting() const
{
    if (!line_)
        return;
    line_->write("HTTP/1.1 102 Processing\r\n\r\n");
    // Sends the interim answer now, without waiting for the event loop.
    line_->flush();
}

WebServer::WebServer() : server_(std::make_unique<QTcpServer>()) {}

WebServer::WebServer(const Identity& identity) : server_(std::make_unique<SecureServer>(identity)) {}

quint16 WebServer::listen(const QHostAddress& address, quint16 port)
{
    QObject::connect(server_.get(), &QTcpServer::pendingConnectionAvailable, server_.get(),
                     [this] { accept(); });
    return server_->listen(address, port) ? server_->serverPort() : 0;
}

void WebServer::accept()
{
    while (auto* line = server_->nextPendingConnection()) {
        line->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        // The buffer is owned by the readyRead connection and so lives as long as the line.
        const auto received = std::make_shared<QByteArray>();
        QObject::connect(line, &QTcpSocket::readyRead, line, [=, this] { read(line, *received); });
        QObject::connect(line, &QTcpSocket::disconnected, line, &QObject::deleteLater);
        // Bytes may have come before the signal was connected, and no further signal would tell of
        // them.
        read(line, *received);
    }
}

void WebServer::read(QTcpSocket* line, QByteArray& received)
{
    received += line->readAll();
    // One delivery can hold several requests or a part of one. With the head ending at 100 and a
    // length of 20, the request is complete at 124 bytes, 4 being the blank line; until then the
    // bytes stay for the next call.
    while (true) {
        const auto head = received.indexOf("\r\n\r\n");
        if (head < 0 && received.size() > longestHead)
            return line->abort();
        if (head < 0)
            return;
        auto request = requestOf(received.left(head));
        // A missing or unreadable length counts as 0, a request without a body.
        const auto length = request.header["content-length"].toLongLong();
        if (length < 0 || length > longestBody)
            return line->abort();
        if (received.size() < head + 4 + length)
            return;
        request.body = received.mid(head + 4, length);
        // The request leaves the buffer before its handler runs, so what remains starts with the
        // next one.
        received.remove(0, head + 4 + length);
        handle(request, WebCaller(line));
    }
}

void WebServer::handle(const WebRequest& request, const WebCaller& caller) const
{
    auto handler = handlers_.find(request.path);
    // Without an exact match the longest registered folder wins: "/a/b/c" tries "/a/b/", then
    // "/a/", then "/".
    for (auto end = request.path.size(); handler == handlers_.end() && end > 0; --end)
        if (request.path[end - 1] == '/')
            handler = handlers_.find(request.path.left(end));
    if (handler == handlers_.end())
        caller.answer({"Not here", "text/plain", 404});
    else
        (*handler)(request, caller);
}

}  // namespace simulator
