#include "camera/media/extractor.h"

#include "camera/media/decoder.h"
#include "camera/media/recordfile.h"
#include "platform/files.h"
#include "platform/log.h"

#include <QDeadlineTimer>

namespace camera {
namespace {

// A recording of our own, whose format FFmpeg doesn't know.
class Recording final : public VideoFile {
public:
    Recording(const QString& path, std::unique_ptr<VideoDecoder> decoder)
        : file_(path), decoder_(std::move(decoder))
    {
        if (const auto first = file_.next())
            begin_ = now_ = first->timestamp;
        file_.seek(RecordFile::fileHeadSize);
    }

    // Only a picture tells how large the pictures are; it is kept for the first step.
    bool findFirstPicture() { return ahead_ = step(); }

    bool step() override
    {
        begun_ = ahead_ || begun_;
        if (std::exchange(ahead_, false))
            return true;
        const QDeadlineTimer patience(longestSearch);
        while (const auto frame = file_.next()) {
            now_ = frame->timestamp;
            if (decoder_->decode(frame->body))
                return true;
            if (patience.hasExpired())
                return false;
        }
        return decoder_->finish();
    }

    void seek(double time) override
    {
        qint64 offset = RecordFile::fileHeadSize;
        for (const auto& place : places()) {
            if (place.type == keyFrame && time > 0 && secondsAt(place.timestamp) <= time)
                offset = place.offset;
        }
        file_.seek(offset);
        decoder_->flush();
        begun_ = true;
        ahead_ = false;
    }

    QSize size() const override { return decoder_->size(); }
    QImage image(QSize size) override { return begun_ ? decoder_->image(size) : QImage(); }
    double duration() override { return places().empty() ? 0 : secondsAt(places().back().timestamp); }
    double time() const override { return secondsAt(now_); }
    double ticksPerSecond() const override { return 1000; }
    double framesPerSecond() override
    {
        return duration() > 0 ? double(places().size() - 1) / duration() : 0;
    }

private:
    // Time stamps are the low 32 bits of the phone's milliseconds.
    double secondsAt(quint32 timestamp) const { return std::max(qint32(timestamp - begin_), 0) / 1000.0; }
    const std::vector<RecordFile::Place>& places()
    {
        if (places_.empty())
            places_ = file_.places();
        return places_;
    }

    RecordFile file_;
    std::unique_ptr<VideoDecoder> decoder_;
    std::vector<RecordFile::Place> places_;
    quint32 begin_ = 0, now_ = 0;
    bool ahead_ = false, begun_ = false;
};

std::unique_ptr<VideoFile> openFile(const QString& path, QString& fault)
{
    auto* library = videoLibrary();
    const auto format = RecordFile(path).format();
    fault = "Unsupported codec!";
    if (library && !format)
        return library->open(path, fault);
    auto decoder = library && format == RecordFile::h264 ? library->h264Decoder(fault) : nullptr;
    if (!decoder)
        return nullptr;
    auto recording = std::make_unique<Recording>(path, std::move(decoder));
    fault = "Cannot find a video stream in the input file";
    return recording->findFirstPicture() ? std::move(recording) : nullptr;
}

}  // namespace

std::unique_ptr<VideoFrameExtractor> VideoFrameExtractor::open(const QString& path)
{
    QString fault;
    if (auto file = openFile(path, fault))
        return std::make_unique<VideoFrameExtractor>(std::move(file));
    LOG(fault);
    return nullptr;
}

VideoFrameExtractor::VideoFrameExtractor(std::unique_ptr<VideoFile> file)
    : file_(std::move(file)), output_(file_->size())
{
}

int VideoFrameExtractor::framesTotalNum() const
{
    return int(std::clamp(file_->ticksPerSecond() * file_->framesPerSecond() / 100000, 0.0, double(INT_MAX)));
}

void VideoFrameExtractor::seekToTime(double time)
{
    const int frames = time > 0 ? framesTotalNum() : 0;
    seekTime(frames == 0 ? 0 : std::trunc(time / (0.05 * frames)) / file_->ticksPerSecond());
}

bool VideoFrameExtractor::savePPMPicture(int index)
{
    const auto path = documentsPath(QString::asprintf("image%04d.ppm", index));
    LOG("write image file: " + path);
    return currentImage().save(path, "ppm");
}

QString VideoFrameExtractor::bundlePath(const QString& name)
{
    return platform::resource(name);
}

QString VideoFrameExtractor::documentsPath(const QString& name)
{
    return platform::insideFolder(platform::documentsFolder(), name);
}

}  // namespace camera
