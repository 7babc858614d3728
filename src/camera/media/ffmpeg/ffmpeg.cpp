#include "camera/media/videolibrary.h"
#include "platform/modules.h"

#include <QDeadlineTimer>
#include <QFile>

#include <cmath>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace camera {
namespace {

struct Free {
    void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
    void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
template <class T>
using Held = std::unique_ptr<T, Free>;

class Decoder final : public VideoDecoder {
public:
    // One thread: with more, each picture would come a frame later.
    bool open(const AVCodec& codec, const AVCodecParameters* parameters)
    {
        context_.reset(avcodec_alloc_context3(&codec));
        if (!context_ || !packet_ || !picture_ || !next_ ||
            (parameters && avcodec_parameters_to_context(context_.get(), parameters) < 0))
            return false;
        context_->thread_count = 1;
        context_->get_buffer2 = giveRoom;
        context_->opaque = this;
        context_->max_pixels = mostPixels / 8 * 9;  // counts padding, of which a very narrow picture has most
        return avcodec_open2(context_.get(), &codec, nullptr) == 0;
    }

    bool send(const AVPacket* packet)
    {
        if (packet && context_->codec_id == AV_CODEC_ID_MJPEG && !isCameraJpeg({packet->data, packet->size}))
            return false;
        roomsGiven_ = 0;
        return avcodec_send_packet(context_.get(), packet) == 0;
    }
    int receive()
    {
        const int result = avcodec_receive_frame(context_.get(), next_.get());
        if (result == 0)
            std::swap(picture_, next_);
        av_frame_unref(next_.get());
        return result;
    }

    bool decode(QByteArrayView frame) override
    {
        // The decoder reads beyond a frame's end, so it gets a padded copy.
        if (frame.isEmpty() || av_new_packet(packet_.get(), int(frame.size())) < 0)
            return false;
        std::copy(frame.begin(), frame.end(), packet_->data);
        send(packet_.get());
        av_packet_unref(packet_.get());
        bool decoded = false;
        while (receive() == 0)
            decoded = true;
        return decoded;
    }

    bool finish() override
    {
        send(nullptr);
        return receive() == 0;
    }

    void flush() override { avcodec_flush_buffers(context_.get()); }

    QSize size() const override
    {
        return hasPicture() ? QSize(picture_->width & ~1, picture_->height & ~1)
                            : QSize(context_->width, context_->height);
    }

    QByteArray packedYuv() override
    {
        const bool isUsual =
            picture_->format == AV_PIX_FMT_YUV420P || picture_->format == AV_PIX_FMT_YUVJ420P;
        const auto converted = isUsual ? nullptr : scaled(size(), AV_PIX_FMT_YUV420P);
        const auto* picture = isUsual ? picture_.get() : converted.get();
        if (!picture)
            return {};
        const int width = size().width(), height = size().height();
        QByteArray bytes(width * height * 3 / 2, Qt::Uninitialized);
        const int copied =
            av_image_copy_to_buffer(reinterpret_cast<uint8_t*>(bytes.data()), int(bytes.size()),
                                    picture->data, picture->linesize, AV_PIX_FMT_YUV420P, width, height, 1);
        return copied < 0 ? QByteArray() : bytes;
    }

    QImage image(QSize size) override
    {
        const auto rgb = scaled(size, AV_PIX_FMT_RGB24);
        if (!rgb)
            return {};
        return QImage(rgb->data[0], rgb->width, rgb->height, rgb->linesize[0], QImage::Format_RGB888).copy();
    }

private:
    // Gives room for a picture, unless no camera makes such: a few bytes could ask for gigabytes, or for
    // thousands of pictures at once. A packet after lost frames asks for some twenty, to fill the gap.
    static int giveRoom(AVCodecContext* context, AVFrame* picture, int flags)
    {
        const bool isUsual = picture->format == AV_PIX_FMT_YUV420P ||
                             picture->format == AV_PIX_FMT_YUVJ420P || picture->format == AV_PIX_FMT_GRAY8;
        if ((!isUsual && context->codec_id != AV_CODEC_ID_MJPEG) ||
            !isCameraSize({picture->width, picture->height}) ||
            ++static_cast<Decoder*>(context->opaque)->roomsGiven_ > 32)
            return AVERROR_INVALIDDATA;
        return avcodec_default_get_buffer2(context, picture, flags);
    }

    bool hasPicture() const { return picture_->data[0] != nullptr; }

    // The last scaler stays while it fits.
    bool setupScaler(QSize size, AVPixelFormat format)
    {
        scaler_.reset(sws_getCachedContext(scaler_.release(), picture_->width, picture_->height,
                                           AVPixelFormat(picture_->format), size.width(), size.height(),
                                           format, SWS_FAST_BILINEAR, nullptr, nullptr, nullptr));
        return scaler_ != nullptr;
    }

    // The scaler writes beyond the ends of rows, for which only a frame of its own library has room.
    Held<AVFrame> scaled(QSize size, AVPixelFormat format)
    {
        Held<AVFrame> result(av_frame_alloc());
        if (!result || !hasPicture() || size.isEmpty())
            return nullptr;
        result->width = size.width();
        result->height = size.height();
        result->format = format;
        if (!setupScaler(size, format) || sws_scale_frame(scaler_.get(), result.get(), picture_.get()) < 0)
            return nullptr;
        return result;
    }

    Held<AVCodecContext> context_;
    Held<AVPacket> packet_{av_packet_alloc()};
    Held<AVFrame> picture_{av_frame_alloc()};
    Held<AVFrame> next_{av_frame_alloc()};
    Held<SwsContext> scaler_;
    int roomsGiven_ = 0;  // for this packet
};

class File final : public VideoFile {
public:
    // Answers what is wrong, or nothing.
    QString open(const QString& path)
    {
        AVFormatContext* opened = avformat_alloc_context();
        if (!opened || !packet_)
            return "Couldn't open file";
        // A long file without any picture would be read to its end.
        patience_.setRemainingTime(longestSearch);
        opened->interrupt_callback = {
            [](void* patience) { return int(static_cast<QDeadlineTimer*>(patience)->hasExpired()); },
            &patience_};
        // A clip comes from outside: as a play list it could name other files and servers.
        av_opt_set(opened, "protocol_whitelist", "file", 0);
        av_opt_set(opened, "format_whitelist", "mov,avi,matroska,flv,mpegts,h264", 0);
        // Else FFmpeg would look into the file with decoders of its own, which have none of our limits.
        av_opt_set(opened, "codec_whitelist", "none", 0);
        if (avformat_open_input(&opened, "file:" + QFile::encodeName(path), nullptr, nullptr) < 0)
            return "Couldn't open file";
        file_.reset(opened);
        if (avformat_find_stream_info(opened, nullptr) < 0)
            return "Couldn't find stream information";
        const int best = av_find_best_stream(opened, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
        if (best < 0)
            return "Cannot find a video stream in the input file";
        stream_ = opened->streams[best];
        const auto kind = stream_->codecpar->codec_id;
        const bool isOfCameras = kind == AV_CODEC_ID_H264 || kind == AV_CODEC_ID_MJPEG;
        const auto* codec = isOfCameras ? avcodec_find_decoder(kind) : nullptr;
        if (!codec)
            return "Unsupported codec!";
        if (!decoder_.open(*codec, stream_->codecpar))
            return "Cannot open video decoder";
        // Some files tell their size only by a picture, which is kept for the first step.
        ahead_ = size().isEmpty() && step();
        return size().isEmpty() ? "Cannot find a video stream in the input file" : QString();
    }

    bool step() override
    {
        if (std::exchange(ahead_, false))
            return true;
        patience_.setRemainingTime(longestSearch);
        while (decoder_.receive() != 0) {
            ended_ = ended_ || patience_.hasExpired();
            if (ended_)
                return false;
            ended_ = av_read_frame(file_.get(), packet_.get()) < 0;
            if (ended_) {
                decoder_.send(nullptr);  // it gives the pictures that it still holds
            } else if (packet_->stream_index == stream_->index) {
                if (packet_->pts != AV_NOPTS_VALUE)
                    time_ = double(packet_->pts) * av_q2d(stream_->time_base);
                decoder_.send(packet_.get());
            }
            av_packet_unref(packet_.get());
        }
        return true;
    }

    void seek(double time) override
    {
        patience_.setRemainingTime(longestSearch);
        const auto target = std::llround(time / av_q2d(stream_->time_base));
        avformat_seek_file(file_.get(), stream_->index, INT64_MIN, target, target, AVSEEK_FLAG_FRAME);
        decoder_.flush();
        ended_ = ahead_ = false;
    }

    QSize size() const override { return decoder_.size(); }
    QImage image(QSize size) override { return ahead_ ? QImage() : decoder_.image(size); }
    double duration() override { return std::max(double(file_->duration) / AV_TIME_BASE, 0.0); }
    double time() const override { return time_; }
    double ticksPerSecond() const override { return stream_->time_base.den; }
    double framesPerSecond() override
    {
        return stream_->r_frame_rate.den ? av_q2d(stream_->r_frame_rate) : 0;
    }

private:
    QDeadlineTimer patience_;
    Held<AVFormatContext> file_;
    Held<AVPacket> packet_{av_packet_alloc()};
    AVStream* stream_ = nullptr;
    Decoder decoder_;
    double time_ = 0;
    bool ended_ = false, ahead_ = false;
};

class Library final : public VideoLibrary {
public:
    Library()
    {
        av_log_set_level(AV_LOG_FATAL);  // else every damaged frame fills the log
        av_max_alloc(32 << 20);          // a few bytes of a clip could list millions of pictures
    }

    std::unique_ptr<VideoDecoder> h264Decoder(QString& fault) override
    {
        auto decoder = std::make_unique<Decoder>();
        const auto* codec = avcodec_find_decoder(AV_CODEC_ID_H264);
        if (codec && decoder->open(*codec, nullptr))
            return decoder;
        fault = codec ? "if(pCodecCtx == NULL)" : "pCodec == NULL";
        return nullptr;
    }

    std::unique_ptr<VideoFile> open(const QString& path, QString& fault) override
    {
        auto file = std::make_unique<File>();
        fault = file->open(path);
        return fault.isEmpty() ? std::move(file) : nullptr;
    }
};

}  // namespace
}  // namespace camera

OFFER_MODULE(camera::VideoLibrary, camera::Library)
