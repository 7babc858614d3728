#include "platform/mediadevices.h"
#include "platform/modules.h"

#include <QAudioSink>
#include <QAudioSource>
#include <QCamera>
#include <QDir>
#include <QFile>
#include <QFileSystemWatcher>
#include <QLibraryInfo>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QThread>
#include <QVideoFrame>
#include <QVideoSink>

#include <linux/videodev2.h>
#include <sys/ioctl.h>

namespace platform {
namespace {

QAudioFormat formatOf(int samplesPerSecond)
{
    QAudioFormat format;
    format.setSampleRate(samplesPerSecond);
    format.setChannelCount(1);
    format.setSampleFormat(QAudioFormat::Int16);
    return format;
}

// What a device reads its samples from, or writes them to.
class Samples : public QIODevice {
public:
    Samples(PhoneSound::Fill fill, PhoneSound::Take take) : fill_(std::move(fill)), take_(std::move(take))
    {
        open((fill_ ? ReadOnly : WriteOnly) | Unbuffered);
    }
    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override { return fill_ ? 1 << 20 : 0; }  // there is always more

protected:
    qint64 readData(char* data, qint64 size) override
    {
        size -= size % 2;
        fill_({data, size_t(size)});
        return size;
    }
    qint64 writeData(const char* data, qint64 size) override
    {
        take_({data, size});
        return size;
    }

private:
    PhoneSound::Fill fill_;
    PhoneSound::Take take_;
};

template <class Device>
class DeviceStream : public MediaDevices::Stream {
public:
    DeviceStream(const QAudioDevice& which, int samplesPerSecond, PhoneSound::Fill fill,
                 PhoneSound::Take take)
        : samples_(std::move(fill), std::move(take)), device_(which, formatOf(samplesPerSecond))
    {
    }
    ~DeviceStream() override { device_.reset(); }  // what is still buffered isn't waited for

    void setVolume(double volume) override { device_.setVolume(volume); }
    void setBufferSize(int bytes) { device_.setBufferSize(bytes); }
    bool start()
    {
        device_.start(&samples_);
        return device_.error() == QAudio::NoError;
    }
    // All of it at once. A sound that doesn't fill the buffer is never begun: silence does the rest.
    bool start(const QByteArray& samples)
    {
        auto* device = device_.start();
        return device && device->write(samples + QByteArray(device_.bufferSize(), 0)) > 0;
    }

private:
    Samples samples_;
    Device device_;
};

// Whether a camera tells its sizes or frame rates as a range.
bool tellsRanges(const QString& camera)
{
    QFile file("/dev/" + camera);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return false;
    v4l2_fmtdesc format{};
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    for (; ioctl(file.handle(), VIDIOC_ENUM_FMT, &format) == 0; ++format.index) {
        v4l2_frmsizeenum size{};
        size.pixel_format = format.pixelformat;
        for (; ioctl(file.handle(), VIDIOC_ENUM_FRAMESIZES, &size) == 0; ++size.index) {
            v4l2_frmivalenum rate{};
            rate.pixel_format = format.pixelformat;
            rate.width = size.discrete.width;
            rate.height = size.discrete.height;
            if (size.type != V4L2_FRMSIZE_TYPE_DISCRETE ||
                (ioctl(file.handle(), VIDIOC_ENUM_FRAMEINTERVALS, &rate) == 0 &&
                 rate.type != V4L2_FRMIVAL_TYPE_DISCRETE))
                return true;
        }
    }
    return false;
}

// Qt 6.4.2, which Debian 12 has, never ends asking a camera that tells ranges: when it first looks for
// cameras, and whenever one is plugged in later. So it looks only where there is no such camera, and only
// once, in a thread that then ends: after that, it doesn't hear of new cameras.
QList<QCameraDevice> cameras()
{
    if (QLibraryInfo::version() >= QVersionNumber(6, 8))
        return QMediaDevices::videoInputs();
    static QList<QCameraDevice> found;
    if (found.isEmpty()) {
        const auto nodes = QDir("/dev").entryList({"video*"}, QDir::System);
        if (nodes.isEmpty() || std::ranges::any_of(nodes, tellsRanges))
            return {};
        const std::unique_ptr<QThread> look(QThread::create([] { found = QMediaDevices::videoInputs(); }));
        look->start();
        look->wait();
    }
    auto usable = found;  // not one that was unplugged, nor a virtual one that nobody feeds
    usable.removeIf([](const QCameraDevice& camera) {
        return camera.videoFormats().isEmpty() || !QFile::exists(camera.id());
    });
    return usable;
}

struct Filming : MediaDevices::Camera {
    QVideoSink sink;
    QCamera camera;
    QMediaCaptureSession session;
    QFileSystemWatcher node;
};

class QtMediaDevices : public MediaDevices {
public:
    std::unique_ptr<Stream> play(int samplesPerSecond, double volume, PhoneSound::Fill fill) override
    {
        const auto device = QMediaDevices::defaultAudioOutput();
        if (device.isNull())
            return nullptr;
        auto stream =
            std::make_unique<DeviceStream<QAudioSink>>(device, samplesPerSecond, std::move(fill), nullptr);
        stream->setVolume(volume);
        stream->setBufferSize(samplesPerSecond / 2);  // a quarter of a second; Qt 6.8 would take less
        return stream->start() ? std::move(stream) : nullptr;
    }

    std::unique_ptr<Stream> play(int samplesPerSecond, const QByteArray& samples) override
    {
        const auto device = QMediaDevices::defaultAudioOutput();
        if (device.isNull())
            return nullptr;
        auto stream = std::make_unique<DeviceStream<QAudioSink>>(device, samplesPerSecond, nullptr, nullptr);
        return stream->start(samples) ? std::move(stream) : nullptr;
    }

    std::unique_ptr<Stream> record(int samplesPerSecond, PhoneSound::Take take) override
    {
        const auto device = QMediaDevices::defaultAudioInput();
        if (device.isNull())
            return nullptr;
        auto stream =
            std::make_unique<DeviceStream<QAudioSource>>(device, samplesPerSecond, nullptr, std::move(take));
        return stream->start() ? std::move(stream) : nullptr;
    }

    bool hasCamera() override { return !cameras().isEmpty(); }

    std::unique_ptr<Camera> film(std::function<void(const Frame&)> seen,
                                 std::function<void(const QString&)> failed) override
    {
        const auto all = cameras();
        if (all.isEmpty())
            return nullptr;
        const auto back = std::ranges::find(all, QCameraDevice::BackFace, &QCameraDevice::position);
        auto filming = std::make_unique<Filming>();
        auto& [sink, camera, session, node] = *filming;
        QObject::connect(&sink, &QVideoSink::videoFrameChanged, &sink, [seen](const QVideoFrame& frame) {
            if (frame.isValid())
                seen([frame] { return frame.toImage(); });
        });
        QObject::connect(&camera, &QCamera::errorOccurred, &camera,
                         [failed](QCamera::Error, const QString& text) { failed(text); });
        camera.setCameraDevice(back == all.end() ? all.first() : *back);
        // Qt says nothing when it is unplugged, and its last picture would stay.
        node.addPath(camera.cameraDevice().id());
        QObject::connect(&node, &QFileSystemWatcher::fileChanged, &node, [failed](const QString& path) {
            if (!QFile::exists(path))
                failed(path + " is gone");
        });
        session.setCamera(&camera);
        session.setVideoSink(&sink);
        camera.start();
        return filming;
    }
};

}  // namespace
}  // namespace platform

OFFER_MODULE(platform::MediaDevices, platform::QtMediaDevices)
