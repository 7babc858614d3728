#pragma once

#include <QFile>
#include <QRegularExpression>
#include <QSslCertificate>
#include <QSslKey>
#include <QSslServer>
#include <QTcpSocket>

#include <functional>
#include <memory>

#include <gtest/gtest.h>

namespace testing_support {

// Takes requests on a port of this machine, keeps them as they came, and answers with what the test gives.
class HttpServer {
public:
    explicit HttpServer(const QString& certificate = {}, const QString& key = {})
    {
        if (certificate.isEmpty()) {
            server_ = std::make_unique<QTcpServer>();
        } else {
            QFile keyFile(key);
            EXPECT_TRUE(keyFile.open(QIODevice::ReadOnly));
            auto ssl = QSslConfiguration::defaultConfiguration();
            ssl.setLocalCertificate(QSslCertificate::fromPath(certificate).value(0));
            ssl.setPrivateKey(QSslKey(&keyFile, QSsl::Ec));
            auto server = std::make_unique<QSslServer>();
            server->setSslConfiguration(ssl);
            server_ = std::move(server);
        }
        QObject::connect(server_.get(), &QTcpServer::pendingConnectionAvailable, server_.get(),
                         [this] { accept(); });
        EXPECT_TRUE(server_->listen(QHostAddress::LocalHost));
    }

    QString url(const QString& path = "/") const
    {
        const auto scheme = dynamic_cast<QSslServer*>(server_.get()) ? "https" : "http";
        return QStringLiteral("%1://127.0.0.1:%2%3").arg(scheme).arg(server_->serverPort()).arg(path);
    }

    std::function<void(QTcpSocket& line)> answer = [](QTcpSocket& line) { reply(line, "200 OK", "fine"); };
    QByteArrayList requests;
    int connections = 0;

    static void reply(QTcpSocket& line, const QByteArray& status, const QByteArray& body,
                      const QByteArray& more = {})
    {
        line.write("HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n" +
                   more + "\r\n" + body);
    }

private:
    void accept()
    {
        auto* line = server_->nextPendingConnection();
        ++connections;
        const auto received = std::make_shared<QByteArray>();
        const auto take = [this, line, received] {
            *received += line->readAll();
            const auto head = received->indexOf("\r\n\r\n");
            const QRegularExpression length("\r\ncontent-length: (\\d+)",
                                            QRegularExpression::CaseInsensitiveOption);
            const auto body = length.match(QString::fromLatin1(*received)).captured(1).toInt();
            if (head < 0 || received->size() < head + 4 + body)
                return;
            requests += std::exchange(*received, {});
            answer(*line);
        };
        QObject::connect(line, &QTcpSocket::readyRead, line, take);
        take();
    }

    std::unique_ptr<QTcpServer> server_;
};

}  // namespace testing_support

using testing_support::HttpServer;
