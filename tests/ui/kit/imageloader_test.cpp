#include "ui/kit/imageloader.h"
#include "support/folder.h"
#include "support/httpserver.h"
#include "support/loop.h"
#include "support/screen.h"
#include "ui/kit/imageview.h"

#include <QBuffer>

#include <gtest/gtest.h>

using namespace ui;

namespace {

QByteArray png(const QImage& picture)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    picture.save(&buffer, "PNG");
    return bytes;
}

QByteArray png(const QColor& color)
{
    return png(plainImage(color).pixels(1));
}

QColor colorOf(const ImageView& view)
{
    return view.image().pixels(1).pixelColor(0, 0);
}

}  // namespace

class ImageLoader : public testing::Test {
protected:
    ImageLoader()
    {
        forgetLoadedImages();
        server.answer = [this](QTcpSocket& line) {
            const QByteArray request = server.requests.back();
            if (request.startsWith("GET /red"))
                HttpServer::reply(line, "200 OK", png(Qt::red));
            else if (request.startsWith("GET /blue"))
                HttpServer::reply(line, "200 OK", png(Qt::blue));
            else if (request.startsWith("GET /text"))
                HttpServer::reply(line, "200 OK", "no picture");
            else if (!request.startsWith("GET /never"))
                HttpServer::reply(line, "404 Not Found", "");
        };
    }

    OwnDocuments documents;
    HttpServer server;
    ImageView view{QRectF(0, 0, 20, 20)};
    const Image placeholder = plainImage(Qt::gray);
};

TEST_F(ImageLoader, KeepsPicturesInMemoryAndOnDisk)
{
    bool done = false;
    const auto load = [&] {
        done = false;
        loadImage(view, server.url("/red"), placeholder, [&](const Image&) { done = true; });
    };
    load();
    EXPECT_EQ(view.image(), placeholder);
    ASSERT_TRUE(until([&] { return done; }));
    EXPECT_EQ(colorOf(view), QColor(Qt::red));
    load();
    EXPECT_EQ(colorOf(view), QColor(Qt::red)) << "what is in memory shows at once";
    ASSERT_TRUE(until([&] { return done; }));
    forgetLoadedImages();
    load();
    EXPECT_EQ(view.image(), placeholder);
    ASSERT_TRUE(until([&] { return done; }));
    EXPECT_EQ(server.requests.size(), 1);
}

TEST_F(ImageLoader, EndsTheEarlierLoadOfAReusedView)
{
    QStringList heard;
    const auto load = [&](const QString& path) {
        loadImage(
            view, server.url(path), placeholder, [&, path](const Image&) { heard += path; },
            [&, path](const QString&) { heard += "failed " + path; });
    };
    load("/never");
    load("/red");
    load("/blue");
    ASSERT_TRUE(until([&] { return !heard.isEmpty(); }));
    EXPECT_EQ(heard, QStringList("/blue"));
    EXPECT_EQ(colorOf(view), QColor(Qt::blue));

    // Two views share one request, and one of them may leave.
    auto other = std::make_shared<ImageView>();
    loadImage(*other, server.url("/red"));
    load("/red");
    other.reset();
    ASSERT_TRUE(until([&] { return heard.size() == 2; }));
    EXPECT_EQ(heard.back(), "/red");
}

TEST_F(ImageLoader, KeepsTheTextOfTallPicturesLegible)
{
    QImage tall(750, 9600, QImage::Format_Mono);
    tall.fill(0);
    server.answer = [&](QTcpSocket& line) { HttpServer::reply(line, "200 OK", png(tall)); };
    loadImage(view, server.url());
    ASSERT_TRUE(until([&] { return !view.image().isNull(); }));
    const auto size = view.image().size();
    EXPECT_GE(size.width(), 400);
    EXPECT_LE(size.width() * size.height() * 4, 11 << 20) << "but it takes no more memory than others";
}

TEST_F(ImageLoader, KeepsThePlaceholderWhenThereIsNoPicture)
{
    for (const QString& address : {QString(), QString("file:///etc/hostname"), server.url("/text"),
                                   server.url("/missing"), QString("http://127.0.0.1:1/")}) {
        QString reason;
        loadImage(
            view, address, placeholder, [](const Image&) { ADD_FAILURE(); },
            [&](const QString& why) { reason = why; });
        EXPECT_TRUE(reason.isEmpty()) << "never at once";
        EXPECT_TRUE(until([&] { return !reason.isEmpty(); })) << address.toStdString();
        EXPECT_EQ(view.image(), placeholder);
    }
}
