#include "platform/http.h"
#include "platform/keptconnections.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/requesthold.h"
#include "support/fulldisk.h"
#include "support/httpserver.h"
#include "support/loop.h"

#include <QCryptographicHash>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/socket.h>
#include <unistd.h>

using namespace platform;

namespace {

using Server = HttpServer;

// What became of one request.
struct Asked {
    explicit Asked(const HttpRequest& request)
    {
        id = send(request, [this](const HttpReply& answer) {
            ++calls;
            reply = answer;
        });
        EXPECT_EQ(calls, 0) << "completed before send returned";
    }
    Asked& wait()
    {
        EXPECT_TRUE(until([this] { return calls > 0; }));
        return *this;
    }

    HttpId id;
    int calls = 0;
    HttpReply reply;
};

HttpRequest get(const QString& url)
{
    HttpRequest request;
    request.url = url;
    return request;
}

HttpRequest post(const QString& url)
{
    auto request = get(url);
    request.method = HttpRequest::Post;
    return request;
}

QByteArray contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("(no file)");
}

// A certificate for an address, with its key in the same file.
QString makeCertificate(const QString& path, const QString& address)
{
    EXPECT_EQ(QProcess::execute("openssl",
                                {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256",
                                 "-nodes", "-days", "2", "-subj", "/CN=test", "-addext",
                                 "subjectAltName=IP:" + address, "-keyout", path + ".key", "-out", path}),
              0);
    return path;
}

}  // namespace

TEST(Http, WritesQueryFormAndHeadersExactly)
{
    Server server;
    auto request = post(server.url("/a/b?x=1%2B1"));
    request.query = {{"timestamp", "2016-01-02T03:04:05"}, {"名", "a b+~*"}};
    request.headers = {{"X-Token", "t"}};
    request.form = {{"z", "1&2"}, {"a", "空"}, {"a", ""}};
    EXPECT_TRUE(Asked(request).wait().reply.isSuccess());
    const auto sent = server.requests.value(0);
    EXPECT_TRUE(sent.startsWith(
        "POST /a/b?x=1%2B1&timestamp=2016-01-02T03%3A04%3A05&%E5%90%8D=a%20b%2B~%2A HTTP/1.1\r\n"))
        << sent.constData();
    EXPECT_TRUE(sent.contains("\r\nX-Token: t\r\n"));
    EXPECT_TRUE(sent.contains("\r\nContent-Type: application/x-www-form-urlencoded; charset=utf-8\r\n"));
    EXPECT_TRUE(sent.endsWith("\r\n\r\nz=1%262&a=%E7%A9%BA&a=")) << sent.constData();
}

TEST(Http, WritesMultipartFieldsBeforeFiles)
{
    Server server;
    auto request = post(server.url());
    request.form = {{"user_token", "空 1"}, {"b\"\r\nX: y", "2"}};
    request.parts = {{"avatar", QByteArray("\x89PNG\0\r\n", 7), "tmp.png", "image/png"}};
    Asked(request).wait();
    const auto sent = server.requests.value(0);
    const auto match =
        QRegularExpression("\r\nContent-Type: multipart/form-data; charset=utf-8; boundary=(\\S+)\r\n")
            .match(sent);
    ASSERT_TRUE(match.hasMatch()) << sent.constData();
    const auto line = "--" + match.captured(1).toLatin1();
    EXPECT_EQ(sent.mid(sent.indexOf("\r\n\r\n") + 4),
              line + "\r\nContent-Disposition: form-data; name=\"user_token\"\r\n\r\n空 1\r\n" + line +
                  "\r\nContent-Disposition: form-data; name=\"b%22%0D%0AX: y\"\r\n\r\n2\r\n" + line +
                  "\r\nContent-Disposition: form-data; name=\"avatar\"; "
                  "filename=\"tmp.png\"\r\nContent-Type: image/png" +
                  "\r\n\r\n" + QByteArray("\x89PNG\0\r\n", 7) + "\r\n" + line + "--\r\n");
}

TEST(Http, EveryStatusIsAnAnswer)
{
    Server server;
    for (const int status : {200, 204, 302, 400, 401, 404, 500, 503}) {
        server.answer = [&](QTcpSocket& line) {
            Server::reply(line, QByteArray::number(status) + " X", status == 204 ? "" : "{}",
                          "Location: /other\r\n");
        };
        const auto reply = Asked(post(server.url())).wait().reply;
        EXPECT_TRUE(reply.reached) << status << reply.error.toStdString();
        EXPECT_EQ(reply.status, status);
        EXPECT_EQ(reply.body, status == 204 ? "" : "{}");
        EXPECT_EQ(reply.header("location"), "/other");
    }
    EXPECT_EQ(server.requests.size(), 8) << "a POST follows no redirect";
    EXPECT_EQ(server.connections, 1) << "the connection is used again";
}

TEST(Http, GetFollowsRedirects)
{
    Server server;
    server.answer = [&](QTcpSocket& line) {
        if (server.requests.size() == 1)
            Server::reply(line, "302 Found", "", "Location: /other\r\n");
        else
            Server::reply(line, "200 OK", "there");
    };
    EXPECT_EQ(Asked(get(server.url())).wait().reply.body, "there");
}

TEST(Http, FailsWithTheReason)
{
    QTcpServer closed;
    ASSERT_TRUE(closed.listen(QHostAddress::LocalHost));
    const auto port = closed.serverPort();
    closed.close();
    Server server;
    for (const auto& url :
         {QStringLiteral("http://127.0.0.1:%1/").arg(port), QString(), QString("nowhere:")}) {
        auto asked = Asked(get(url));
        EXPECT_FALSE(asked.wait().reply.reached);
        EXPECT_FALSE(asked.reply.error.isEmpty());
        EXPECT_EQ(asked.reply.status, 0);
    }
    server.answer = [](QTcpSocket& line) { Server::reply(line, "200 OK", QByteArray(1001, 'x')); };
    auto request = get(server.url());
    request.largestBody = 1000;
    EXPECT_TRUE(Asked(request).wait().reply.error.contains("1000"));
}

TEST(Http, APostIsNeverSentTwice)
{
    Server server;
    server.answer = [&](QTcpSocket& line) {
        if (server.requests.size() == 1)
            Server::reply(line, "200 OK", "fine");
        else
            line.disconnectFromHost();  // a connection that was kept
    };
    for (const auto& form : {HttpFields{{"order", "1"}}, HttpFields{}}) {
        server.requests.clear();
        auto request = post(server.url());
        request.form = form;
        EXPECT_TRUE(Asked(request).wait().reply.reached);
        EXPECT_FALSE(Asked(request).wait().reply.reached);
        EXPECT_EQ(server.requests.size(), 2);
    }
}

TEST(Http, AnswersADigestChallenge)
{
    const auto md5 = [](const QString& text) {
        return QString(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex());
    };
    Server server;
    server.answer = [&](QTcpSocket& line) {
        const QString sent = server.requests.last();
        const auto field = [&](const QString& name) {
            return QRegularExpression("[ ,]" + name + "=\"?([^\",\r]*)").match(sent).captured(1);
        };
        const QStringList proof{
            md5("user:module:secret"), "n1",   field("nc"),
            field("cnonce"),           "auth", md5(sent.section(' ', 0, 0) + ":/cli.cgi")};
        if (field("username") == "user" && field("response") == md5(proof.join(':')))
            Server::reply(line, "200 OK", "got " + server.requests.last().split('\n').last());
        else
            Server::reply(line, "401 Unauthorized", "who?",
                          "WWW-Authenticate: Digest realm=\"module\", nonce=\"n1\", qop=\"auth\"\r\n");
    };
    auto command = post(server.url("/cli.cgi"));
    command.form = {{"cmd", "1"}};
    const std::tuple<HttpRequest, const char*, int, const char*> cases[] = {
        {get(command.url), "secret", 200, "got "},
        {command, "secret", 200, "got cmd=1"},
        {command, "wrong", 401, "who?"}};
    for (auto [request, password, status, body] : cases) {
        server.requests.clear();
        request.user = "user";
        request.password = password;
        const auto reply = Asked(request).wait().reply;
        EXPECT_TRUE(reply.reached) << reply.error.toStdString();
        EXPECT_EQ(reply.status, status);
        EXPECT_EQ(reply.body, body);
        ASSERT_EQ(server.requests.size(), 2) << "the login is tried once";
        EXPECT_FALSE(server.requests[0].contains("Authorization"))
            << "nothing is told before the server asks";
    }
}

TEST(Http, AKeptConnectionThatTheServerClosesDoesNoHarm)
{
    const QTemporaryDir folder;
    const auto certificate = makeCertificate(folder.filePath("server.pem"), "127.0.0.1");
    trustCertificates(contentOf(certificate));
    Server plain, safe(certificate, certificate + ".key");
    for (auto* server : {&plain, &safe}) {
        QPointer<QTcpSocket> kept;
        server->answer = [&](QTcpSocket& line) {
            kept = &line;
            Server::reply(line, "200 OK", "fine");
        };
        for (int i = 0; i < 3; ++i) {
            EXPECT_TRUE(Asked(post(server->url())).wait().reply.isSuccess());
            ASSERT_TRUE(kept);
            kept->disconnectFromHost();
            ASSERT_TRUE(until([&] { return !kept || kept->state() == QTcpSocket::UnconnectedState; }));
        }
    }
    trustCertificates({});
}

// A POST would cross with the server's good-bye, and be lost.
TEST(Http, ALineThatTheServerIsAboutToCloseIsNotTaken)
{
    HandClock clock;
    Server server;
    const std::tuple<Ms, int, QByteArray> cases[] = {
        {0ms, 1, "timeout=5, max=100"},  {3900ms, 1, "timeout=5"}, {3900ms, 1, "timeout=5"},
        {4100ms, 2, "max=9, timeout=0"}, {0ms, 3, "max=9"},        {1h, 3, ""}};
    for (const auto& [idle, connections, kept] : cases) {
        server.answer = [kept = kept](QTcpSocket& line) {
            Server::reply(line, "200 OK", "fine", "Keep-Alive: " + kept + "\r\n");
        };
        clock.move(idle);
        EXPECT_TRUE(Asked(post(server.url())).wait().reply.isSuccess());
        EXPECT_EQ(server.connections, connections) << idle.count();
    }
}

TEST(Http, UnpacksCompressedAnswers)
{
    Server server;
    const QByteArray text(5000, 'x');
    server.answer = [&](QTcpSocket& line) {
        Server::reply(line, "200 OK", qCompress(text).mid(4), "Content-Encoding: identity, deflate\r\n");
    };
    auto request = get(server.url());
    EXPECT_EQ(Asked(request).wait().reply.body, text);
    request.largestBody = 1000;
    EXPECT_FALSE(Asked(request).wait().reply.reached);

    // Packed in layers, a short answer would unpack for hours.
    for (const QByteArray& head :
         {"Content-Encoding: deflate, deflate\r\n",
          "Content-Encoding: identityidentity, deflate, deflate\r\n",
          "Content-Encoding: deflate\r\ncontent-encoding: deflate\r\n",
          "Content-Encoding: deflate\r\nHTTP/1.1: no\r\nContent-Encoding: deflate\r\n",
          "Transfer-Encoding: deflate\r\nContent-Encoding: deflate\r\n",
          "Transfer-Encoding: deflate, deflate\r\n"}) {
        server.answer = [&](QTcpSocket& line) {
            Server::reply(line, "200 OK", qCompress(qCompress(text).mid(4)).mid(4), head);
        };
        EXPECT_FALSE(Asked(get(server.url())).wait().reply.reached) << head.data();
    }
}

TEST(Http, TimesOutOnTheRunningClockWithoutTraffic)
{
    HandClock clock;
    Server server;
    QPointer<QTcpSocket> line;
    server.answer = [&](QTcpSocket& socket) {
        line = &socket;
        socket.write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n");
    };
    auto request = get(server.url());
    qint64 received = 0;
    request.progress = [&](qint64 now, qint64 total) {
        received = now;
        EXPECT_EQ(total, 100);
    };
    Asked asked(request);
    ASSERT_TRUE(until([&] { return line; }));
    for (int i = 1; i <= 3; ++i) {  // each byte gives it 15 s more
        line->write("x");
        ASSERT_TRUE(until([&] { return received == i; }));
        clock.move(14s);
        EXPECT_EQ(asked.calls, 0);
    }
    clock.move(1s);
    EXPECT_EQ(asked.calls, 1);
    EXPECT_FALSE(asked.reply.reached);
    EXPECT_EQ(asked.reply.error, "网络请求超时");
    clock.move(1min);
    EXPECT_EQ(asked.calls, 1);
}

TEST(Http, AFailureCostsTheOtherConnectionsKeptToItsServer)
{
    HandClock clock;
    Server cloud, hub;
    for (const bool isSilent : {true, false}) {  // what a router does that has forgotten a connection
        EXPECT_TRUE(Asked(post(hub.url())).wait().reply.isSuccess());
        QList<QTcpSocket*> kept;
        cloud.answer = [&](QTcpSocket& line) { kept += &line; };
        std::vector<std::unique_ptr<Asked>> asked;
        for (int i = 0; i < 4; ++i)
            asked.push_back(std::make_unique<Asked>(get(cloud.url())));
        ASSERT_TRUE(until([&] { return kept.size() == 4; }));
        for (auto* line : kept)
            Server::reply(*line, "200 OK", "fine");
        for (const auto& one : asked)
            EXPECT_TRUE(one->wait().reply.isSuccess());

        cloud.requests.clear();
        cloud.answer = [&](QTcpSocket& line) {
            if (!kept.contains(&line))
                Server::reply(line, "200 OK", "fine");
            else if (!isSilent)
                line.abort();
        };
        Asked lost(post(cloud.url()));
        ASSERT_TRUE(until([&] { return cloud.requests.size() == 1; }));
        clock.move(isSilent ? 15s : 0s);
        EXPECT_FALSE(lost.wait().reply.reached);
        EXPECT_TRUE(Asked(post(cloud.url())).wait().reply.isSuccess());
    }
    EXPECT_TRUE(Asked(post(hub.url())).wait().reply.isSuccess());
    EXPECT_EQ(hub.connections, 1) << "another server's";
    forgetConnections();
    EXPECT_TRUE(Asked(post(hub.url())).wait().reply.isSuccess());
    EXPECT_EQ(hub.connections, 2);
    notify(phonenotice::willEnterForeground);
    EXPECT_TRUE(Asked(post(hub.url())).wait().reply.isSuccess());
    EXPECT_EQ(hub.connections, 3) << "one from before the phone slept";
}

TEST(Http, AServerThatConfirmsNothingCostsNoOtherRequestItsTime)
{
    HandClock clock;
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    constexpr int small = 4096;  // the rest waits in the system
    ::setsockopt(int(server.socketDescriptor()), SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
    const auto url = QStringLiteral("http://127.0.0.1:%1/").arg(server.serverPort());
    Asked first(get(url)), second(get(url));
    QList<QTcpSocket*> kept;
    while (kept.size() < 2) {
        ASSERT_TRUE(until([&] { return server.hasPendingConnections(); }));
        auto* line = kept.emplaceBack(server.nextPendingConnection());
        ASSERT_TRUE(until([&] { return line->bytesAvailable() > 0; }));
        line->readAll();
        line->setReadBufferSize(1);
        line->write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    }
    EXPECT_TRUE(first.wait().reply.isSuccess() && second.wait().reply.isSuccess());

    auto request = post(url);
    request.body = QByteArray(40000, 'x');
    Asked lost(request);
    int turns = 0;  // on which the rest is given to the system
    ASSERT_TRUE(
        until([&] { return std::ranges::any_of(kept, &QTcpSocket::bytesAvailable) && ++turns > 20; }));
    until([] { return false; }, 1s);  // the system asks whether the server is still there
    clock.move(2s);
    Asked next(get(url));
    EXPECT_TRUE(until([&] { return server.hasPendingConnections(); })) << "not by another kept one";
    clock.move(15s);
}

TEST(Http, WhoIsStillConnectingTakesTheNewWay)
{
    QTcpServer server;  // says nothing, so that the request isn't sent
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    Asked asked(post(QStringLiteral("https://127.0.0.1:%1/").arg(server.serverPort())));
    ASSERT_TRUE(until([&] { return server.hasPendingConnections(); }));
    server.nextPendingConnection();
    notify(phonenotice::wayOutChanged);
    ASSERT_TRUE(until([&] { return server.hasPendingConnections(); }));
    server.nextPendingConnection()->close();
    EXPECT_FALSE(asked.wait().reply.wasSent);
}

TEST(Http, RequestsInTheQueueOfABusyServerLive)
{
    HandClock clock;
    Server server;
    QList<QTcpSocket*> lines;
    server.answer = [&](QTcpSocket& line) { lines += &line; };
    std::vector<std::unique_ptr<Asked>> asked;
    const auto answered = [&] {
        return std::count_if(asked.begin(), asked.end(),
                             [](const auto& one) { return one->reply.isSuccess(); });
    };
    for (int i = 0; i < 20; ++i)
        asked.push_back(std::make_unique<Asked>(get(server.url())));
    while (answered() < 20) {
        const int waiting = std::min<int>(6, 20 - answered());
        ASSERT_TRUE(until([&] { return lines.size() == waiting; }));
        clock.move(10s);
        const auto before = answered();
        for (auto* line : std::exchange(lines, {}))
            Server::reply(*line, "200 OK", "fine");
        ASSERT_TRUE(until([&] { return answered() == before + waiting; }));
    }
}

TEST(Http, CancelledRequestsCompleteOnceInALaterTurn)
{
    Server server;
    server.answer = [](QTcpSocket&) {};
    Asked early(get(server.url())), late(get(server.url()));
    cancel(early.id);
    EXPECT_EQ(early.calls, 0);
    early.wait();
    ASSERT_TRUE(until([&] { return !server.requests.isEmpty(); }));
    cancel(late.id);
    cancel(late.id);
    EXPECT_EQ(late.calls, 0);
    EXPECT_FALSE(late.wait().reply.reached);
    cancel(late.id);
    Asked(get("http://127.0.0.1:1/")).wait();
    EXPECT_EQ(early.calls + late.calls, 2);
}

TEST(Http, HeldRequestsGoOutWhenReleasedUnlessCancelled)
{
    Server server;
    holdRequests();
    Asked kept(get(server.url())), cancelled(get(server.url()));
    cancel(cancelled.id);
    EXPECT_EQ(cancelled.calls, 0);
    EXPECT_FALSE(cancelled.wait().reply.reached);
    EXPECT_EQ(cancelled.reply.error, "The request was cancelled");
    EXPECT_EQ(requestsUnderWay(), 1);
    EXPECT_TRUE(server.requests.isEmpty());
    releaseRequests();
    releaseRequests();
    EXPECT_TRUE(kept.wait().reply.isSuccess());
    EXPECT_EQ(server.requests.size(), 1);
    EXPECT_EQ(kept.calls + cancelled.calls, 2);
}

TEST(Http, AFileIsReplacedOnlyByACompleteOne)
{
    const QTemporaryDir folder;
    const auto path = folder.filePath("clip.mp4");
    Server server;
    auto request = get(server.url());
    request.file = path;
    const auto download = [&](const QByteArray& answer) {
        server.answer = [answer](QTcpSocket& line) {
            line.write(answer);
            line.disconnectFromHost();
        };
        return Asked(request).wait().reply;
    };
    const QByteArray cut = "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
    EXPECT_FALSE(download(cut).reached);
    EXPECT_EQ(contentOf(path), "(no file)");

    const auto whole = download("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nwhole");
    EXPECT_TRUE(whole.isSuccess());
    EXPECT_EQ(whole.body, "");
    EXPECT_EQ(contentOf(path), "whole");

    {
        const testing_support::FullDisk full(2);
        EXPECT_FALSE(download("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nother").isSuccess());
    }
    EXPECT_FALSE(download(cut).reached);
    EXPECT_EQ(download("HTTP/1.1 404 No\r\nContent-Length: 4\r\n\r\ngone").body, "gone");
    EXPECT_EQ(contentOf(path), "whole");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("clip.mp4")) << "no half files stay";

    request.file = folder.filePath("missing/clip.mp4");
    const auto unwritable = download("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nwhole");
    EXPECT_FALSE(unwritable.reached);
    EXPECT_FALSE(unwritable.error.isEmpty());
}

TEST(Http, ACutAnswerIsNeverTakenForComplete)
{
    const QTemporaryDir folder;
    const auto path = folder.filePath("list.json");
    const QByteArray status = "HTTP/1.1 200 OK\r\n";
    const auto pieces = status + "Transfer-Encoding: chunked\r\n\r\n5\r\n[1,2]\r\n";
    Server server;
    QPointer<QTcpSocket> open;
    const auto ask = [&](const QByteArray& answer, const QString& file, bool isCutAtOnce) {
        server.answer = [&](QTcpSocket& line) {
            open = &line;
            line.write(answer);
            if (isCutAtOnce)
                line.disconnectFromHost();
        };
        auto request = get(server.url());
        request.file = file;
        request.progress = [&](qint64, qint64) {
            if (open)
                open->disconnectFromHost();
        };
        const auto reply = Asked(request).wait().reply;
        EXPECT_FALSE(reply.reached) << answer.constData();
        EXPECT_EQ(reply.error, "与服务器的连接中断了");
    };
    for (const auto& file : {QString(), path}) {
        for (const auto& answer :
             {pieces, pieces + "5\r\n,3", pieces + "0\r\n", status + "Content-Length: 9\r\n\r\n[1,2]", status,
              status + "Content-", QByteArray("HTTP/1.1 100 Continue\r\n\r\n")})
            ask(answer, file, true);
        ask(pieces, file, false);  // between two pieces, once the first has been read
    }
    EXPECT_FALSE(QFile::exists(path));
}

TEST(Http, RefusesCertificatesUntilTheyAreTrusted)
{
    const QTemporaryDir folder;
    const auto certificate = makeCertificate(folder.filePath("server.pem"), "127.0.0.1");
    const auto otherCertificate = makeCertificate(folder.filePath("other.pem"), "127.0.0.2");
    Server plain, server(certificate, certificate + ".key"),
        other(otherCertificate, otherCertificate + ".key");

    auto refused = Asked(post(server.url()));
    EXPECT_FALSE(refused.wait().reply.reached);
    EXPECT_EQ(refused.reply.error, "服务器的证书不可信");
    EXPECT_TRUE(server.requests.isEmpty());

    trustCertificates(contentOf(certificate) + contentOf(otherCertificate));
    EXPECT_TRUE(Asked(post(server.url())).wait().reply.isSuccess());
    EXPECT_FALSE(Asked(get(other.url())).wait().reply.reached) << "made for another address";
    server.answer = [&](QTcpSocket& line) {
        Server::reply(line, "302 Found", "", "Location: " + plain.url().toLatin1() + "\r\n");
    };
    EXPECT_FALSE(Asked(get(server.url())).wait().reply.reached) << "a redirect to an open line";
    EXPECT_TRUE(plain.requests.isEmpty());

    trustCertificates(contentOf(otherCertificate));
    EXPECT_FALSE(Asked(get(server.url())).wait().reply.reached);
    trustCertificates({});
}

TEST(Http, LeavesAloneWhoeverGetsTheNumberOfASocketThatWasGivenUp)
{
    // A server whose queue is full lets the next caller wait.
    Server server;
    QTcpServer full;
    full.setListenBacklogSize(0);
    ASSERT_TRUE(full.listen(QHostAddress::LocalHost));
    full.pauseAccepting();
    QTcpSocket first;
    first.connectToHost(QHostAddress::LocalHost, full.serverPort());
    ASSERT_TRUE(first.waitForConnected());
    const Asked waiting(get(QString("http://127.0.0.1:%1/").arg(full.serverPort())));
    Asked(get(server.url())).wait();
    cancel(waiting.id);

    std::array<int, 2> others[8];
    for (auto& ends : others) {
        ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends.data()), 0);
        for (const int end : ends)
            ASSERT_EQ(write(end, "x", 1), 1);
    }
    Asked(get(server.url())).wait();
    for (const auto& ends : others) {
        for (const int end : ends) {
            char byte = 0;
            EXPECT_EQ(read(end, &byte, 1), 1);
            close(end);
        }
    }
}
