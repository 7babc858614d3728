#include "benches/report.h"
#include "cloud/data/datasdk.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/files.h"
#include "platform/settings.h"

#include <QApplication>
#include <QEventLoop>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QUrlQuery>

#include <malloc.h>

#include <cstdlib>

namespace {

constexpr int hubCount = 10;
constexpr int endPointsEach = 100;

QByteArray endPointsOf(const QString& hub)
{
    QJsonArray list;
    for (int i = 0; i < endPointsEach; ++i) {
        const QJsonObject status{{"online", true},
                                 {"signal", 80},
                                 {"battery", 100},
                                 {"alias", QStringLiteral("客厅开关%1").arg(i)}};
        list +=
            QJsonObject{{"ep_id", hub + QString::number(i)}, {"ep_type", 10030000}, {"ep_status", status}};
    }
    return platform::writeJson(list);
}

QByteArray hubs()
{
    QJsonArray list;
    for (int i = 0; i < hubCount; ++i) {
        const auto id = QString::number(i);
        const QJsonObject about{{"gw_id", "A0B1C2D3000" + id}, {"gw_alias", "主机" + id}};
        list += QJsonObject{
            {"app_id", id}, {"status", true}, {"meta_datas", QString::fromUtf8(platform::writeJson(about))}};
    }
    return platform::writeJson(list);
}

// The cloud, for as long as the replies aren't in memory.
class Cloud {
public:
    Cloud()
    {
        server_.listen(QHostAddress::LocalHost);
        QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
            auto* line = server_.nextPendingConnection();
            QObject::connect(line, &QTcpSocket::readyRead, line, [line] { answer(*line); });
        });
    }
    QString url() const { return QStringLiteral("http://127.0.0.1:%1").arg(server_.serverPort()); }

private:
    static void answer(QTcpSocket& line)
    {
        const QUrl url(QString::fromUtf8(line.readAll().split(' ').value(1)));
        QByteArray body = R"({"online":true,"signal":80,"ability":5,"battery":100})";
        if (url.path() == "/gw/search_gw")
            body = hubs();
        else if (url.path() == "/device/list_ep")
            body = endPointsOf(QUrlQuery(url).queryItemValue("access_id"));
        line.write("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " +
                   QByteArray::number(body.size()) + "\r\n\r\n" + body);
        line.disconnectFromHost();
    }

    QTcpServer server_;
};

void load()
{
    QEventLoop loop;
    qsizetype count = 0;
    home::KRDataCache::sharedInstance().endpoint_all([&](const auto& devices, const auto&) {
        count = devices ? devices->size() : 0;
        loop.quit();
    });
    loop.exec();
    if (count != hubCount * endPointsEach) {
        std::fprintf(stderr, "the home isn't loaded\n");
        std::exit(EXIT_FAILURE);
    }
}

double usedMegabytes()
{
    return double(mallinfo2().uordblks) / (1 << 20);
}

}  // namespace

// Loading a home of 10 hubs and 1,000 end points while the network is gone and the last replies are in
// memory.
int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QTemporaryDir folder;
    platform::setDocumentsFolder(folder.path());
    auto cloud = std::make_unique<Cloud>();
    for (const auto* key : {"cloud.user", "cloud.data"})
        platform::changeSetting(key, cloud->url());
    cloud::ZuvoUserSDK::sharedUserSDK().openLocalCache(true);
    cloud::ZuvoDataSDK::sharedDataSDK().openLocalCache(true);
    auto& cache = home::KRDataCache::sharedInstance();
    load();
    cloud.reset();

    const auto loading = bench::medianTime(31, load);
    std::vector<QByteArray> texts;
    for (int i = 0; i < hubCount; ++i)
        texts.push_back(endPointsOf(QString::number(i)));
    qint64 sum = 0;
    const auto parsing = bench::medianTime(31, [&] {
        for (const auto& text : texts)
            sum += platform::parseJson(text).toArray().size();
    });
    if (sum != 31 * hubCount * endPointsEach)
        return EXIT_FAILURE;
    bench::report("loading 10 hubs, 1,000 end points", loading, "parsing their JSON", parsing);

    const double with = usedMegabytes();
    cache.clear();
    const double without = usedMegabytes();
    bench::report("memory of that home", {with - without, "MB"}, "its JSON text",
                  {double(texts[0].size() * hubCount) / (1 << 20), "MB"});
}
