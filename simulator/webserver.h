#pragma once

#include <QHostAddress>
#include <QMap>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

#include <functional>
#include <memory>

namespace simulator {

struct Identity;

struct WebRequest {
    QByteArray method;
    QString path;
    QByteArray query;                     // as it came
    QMap<QByteArray, QByteArray> header;  // the names in small letters
    QByteArray body;
};

struct WebAnswer {
    QByteArray body;
    QByteArray contentType = "application/json; charset=utf-8";
    int status = 200;
    QByteArray headers = {};  // further ones, each with its line end
};

// Who waits for an answer. It may come at any time, and never when the caller has hung up meanwhile.
class WebCaller {
public:
    explicit WebCaller(QTcpSocket* line) : line_(line) {}
    void answer(const WebAnswer& answer) const;
    // Half of the answer, then the connection ends.
    void answerHalf(const WebAnswer& answer) const;
    // A sign of life ahead of the answer.
    void keepWaiting() const;

private:
    QPointer<QTcpSocket> line_;
};

// A small web server whose answers can be late, broken off or missing.
class WebServer {
public:
    WebServer();                                   // plain HTTP
    explicit WebServer(const Identity& identity);  // HTTPS
    // Answers the port; 0 when that is taken.
    quint16 listen(const QHostAddress& address, quint16 port = 0);

    using Handler = std::function<void(const WebRequest&, const WebCaller&)>;
    // A path that ends with "/" stands for all below it.
    void on(const QString& path, Handler handler) { handlers_[path] = std::move(handler); }

private:
    void accept();
    void read(QTcpSocket* line, QByteArray& received);
    void handle(const WebRequest& request, const WebCaller& caller) const;

    std::unique_ptr<QTcpServer> server_;
    QMap<QString, Handler> handlers_;
};

}  // namespace simulator
