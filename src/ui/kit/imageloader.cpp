#include "ui/kit/imageloader.h"

#include "platform/files.h"
#include "platform/http.h"
#include "ui/kit/imageview.h"
#include "ui/kit/outsidepicture.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QThreadPool>

#include <list>
#include <map>

namespace ui {
namespace {

constexpr qint64 mostInMemory = 32 << 20;
constexpr qint64 mostOnDisk = 50 << 20;
constexpr int mostDaysOnDisk = 7;  // after that a picture is asked for anew
// Pixels. Larger pictures are made smaller while they are read. A shop's tall ones are full of text, so they
// stay wide enough to read, but take no more memory than a square.
constexpr double longestSide = 1600, legibleWidth = 450;

// The following four run beside the main loop.

QImage decoded(const QByteArray& bytes)
{
    const QImage image = readOutsidePicture(bytes, [](QSize size) {
        const double width = size.width(), height = size.height();
        const double bySide = longestSide / std::max(width, height);
        const double byArea = longestSide / std::sqrt(width * height);
        return (size * std::min({1.0, byArea, std::max(bySide, legibleWidth / width)})).expandedTo({1, 1});
    });
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

QString fileOf(const QString& folder, const QString& address)
{
    const auto name = QCryptographicHash::hash(address.toUtf8(), QCryptographicHash::Sha256).toHex();
    return folder + '/' + QString::fromLatin1(name);
}

QImage readKept(const QString& folder, const QString& address)
{
    const QFileInfo file(fileOf(folder, address));
    if (!file.exists() || file.lastModified().daysTo(QDateTime::currentDateTime()) > mostDaysOnDisk)
        return {};
    const auto bytes = platform::readFile(file.filePath());
    return bytes ? decoded(*bytes) : QImage();
}

void keepOnDisk(const QString& folder, const QString& address, const QByteArray& bytes)
{
    if (!QDir().mkpath(folder) || !platform::writeFile(fileOf(folder, address), bytes))
        return;  // it is only a copy
    qint64 sum = 0;
    for (const auto& file : QDir(folder).entryInfoList(QDir::Files, QDir::Time)) {  // the newest first
        sum += file.size();
        if (sum > mostOnDisk)
            QFile::remove(file.filePath());
    }
}

// The pictures used last.
class Memory {
public:
    Image find(const QString& address)
    {
        const auto found = std::ranges::find(kept_, address, &Kept::address);
        if (found == kept_.end())
            return {};
        kept_.splice(kept_.begin(), kept_, found);
        return found->image;
    }
    void keep(const QString& address, const Image& image, qint64 bytes)
    {
        kept_.push_front({address, image, bytes});
        sum_ += bytes;
        while (sum_ > mostInMemory) {
            sum_ -= kept_.back().bytes;
            kept_.pop_back();
        }
    }
    void clear()
    {
        kept_.clear();
        sum_ = 0;
    }

private:
    struct Kept {
        QString address;
        Image image;
        qint64 bytes;
    };
    std::list<Kept> kept_;
    qint64 sum_ = 0;
};

class Loader {
public:
    static Loader& instance()
    {
        static Loader loader;
        return loader;
    }

    void load(ImageView& view, const QString& address, const Image& placeholder,
              std::function<void(const Image&)> done, std::function<void(const QString&)> failed)
    {
        cancel(view);
        const auto number = ++last_;
        loads_[&view] = {number, address, view.life(), std::move(done), std::move(failed)};
        const Image known = memory_.find(address);
        view.setImage(known.isNull() ? placeholder : known);
        if (!known.isNull())
            return platform::post([=, this, &view] { finish(&view, number, known, {}); });
        if (!address.startsWith("http://") && !address.startsWith("https://"))
            return platform::post([=, this, &view] { finish(&view, number, {}, "no web address"); });
        if (!fetches_.contains(address))
            fetch(address);
    }

    void cancel(const ImageView& view)
    {
        const auto load = loads_.find(const_cast<ImageView*>(&view));
        if (load == loads_.end())
            return;
        const QString address = load->second.address;
        loads_.erase(load);
        const auto isWanted = [&](const auto& other) { return other.second.address == address; };
        const auto fetch = fetches_.find(address);
        if (fetch == fetches_.end() || std::ranges::any_of(loads_, isWanted))
            return;
        const auto request = fetch->second.request;
        fetches_.erase(fetch);
        if (request)
            platform::cancel(*request);
    }

    void forget() { memory_.clear(); }

private:
    struct Load {
        quint64 number;
        QString address;
        std::weak_ptr<const void> life;
        std::function<void(const Image&)> done;
        std::function<void(const QString&)> failed;
    };
    struct Fetch {
        std::shared_ptr<const void> wish = std::make_shared<char>();  // ends with the fetch
        std::optional<platform::HttpId> request{};
    };
    using Wish = std::weak_ptr<const void>;

    // A thread keeps fonts and a heap of its own, so there is only one.
    Loader()
    {
        decoder_.setMaxThreadCount(1);
        qAddPostRoutine([] {  // before the fonts go
            instance().decoder_.clear();
            instance().decoder_.waitForDone();
        });
    }

    // From disk or else from the web, once for all views that want it.
    void fetch(const QString& address)
    {
        const Wish wish = (fetches_[address] = Fetch()).wish;
        decode(
            wish, [=, kept = folder()] { return readKept(kept, address); },
            [=, this](const QImage& image) {
                image.isNull() ? ask(address, wish) : arrived(address, image, {});
            });
    }

    void ask(const QString& address, const Wish& wish)
    {
        platform::HttpRequest request;
        request.url = address;
        fetches_[address].request = platform::send(request, [=, this](const platform::HttpReply& reply) {
            if (wish.expired())
                return;
            fetches_[address].request.reset();
            if (!reply.isSuccess())
                return arrived(address, {}, reply.reached ? QString::number(reply.status) : reply.error);
            const auto read = [=, this, kept = folder(), body = reply.body] {
                const QImage image = decoded(body);
                if (!image.isNull())  // the disk is slow, so the pictures that wait already go first
                    decoder_.start([=] { keepOnDisk(kept, address, body); });
                return image;
            };
            decode(wish, read, [=, this](const QImage& image) { arrived(address, image, "not a picture"); });
        });
    }

    void decode(const Wish& wish, std::function<QImage()> read, std::function<void(const QImage&)> done)
    {
        decoder_.start([=, read = std::move(read), done = std::move(done)] {
            if (wish.expired())
                return;
            platform::post([=, image = read()] {
                if (!wish.expired())
                    done(image);
            });
        });
    }

    void arrived(const QString& address, const QImage& pixels, const QString& reason)
    {
        fetches_.erase(address);
        const Image image(pixels);
        if (!image.isNull())
            memory_.keep(address, image, pixels.sizeInBytes());
        std::vector<std::pair<ImageView*, quint64>> waiting;
        for (const auto& [view, load] : loads_) {
            if (load.address == address)
                waiting.emplace_back(view, load.number);
        }
        for (const auto& [view, number] : waiting)
            finish(view, number, image, reason);
    }

    void finish(ImageView* view, quint64 number, const Image& image, const QString& reason)
    {
        const auto found = loads_.find(view);
        if (found == loads_.end() || found->second.number != number)
            return;
        const Load load = std::move(found->second);
        loads_.erase(found);
        if (load.life.expired())
            return;
        if (image.isNull()) {
            if (load.failed)
                load.failed(reason);
            return;
        }
        view->setImage(image);
        if (load.done)
            load.done(image);
    }

    static QString folder() { return platform::documentsFolder() + "/cache/pictures"; }

    Memory memory_;
    std::map<ImageView*, Load> loads_;  // one for each view
    std::map<QString, Fetch> fetches_;  // by address
    QThreadPool decoder_;
    quint64 last_ = 0;
};

}  // namespace

void loadImage(ImageView& view, const QString& address, const Image& placeholder,
               std::function<void(const Image&)> done, std::function<void(const QString&)> failed)
{
    Loader::instance().load(view, address, placeholder, std::move(done), std::move(failed));
}

void forgetLoadedImages()
{
    Loader::instance().forget();
}

}  // namespace ui
