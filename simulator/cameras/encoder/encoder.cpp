#include "platform/modules.h"
#include "simulator/cameras/encoding.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace simulator {

namespace {

template <class Thing, void (*release)(Thing**)>
using Held = std::unique_ptr<Thing, decltype([](Thing* thing) { release(&thing); })>;

void insist(bool done, const char* what)
{
    if (!done)
        qFatal("FFmpeg can't %s", what);
}

class H264Encoder : public VideoEncoder {
public:
    H264Encoder(QSize size, int framesPerSecond, int framesPerKey)
    {
        av_log_set_level(AV_LOG_ERROR);
        const auto* codec = avcodec_find_encoder_by_name("libx264");
        insist(codec, "encode H.264");
        context_.reset(avcodec_alloc_context3(codec));
        frame_->width = context_->width = size.width();
        frame_->height = context_->height = size.height();
        frame_->format = context_->pix_fmt = AV_PIX_FMT_YUV420P;
        frame_->pts = 0;
        context_->time_base = {1, framesPerSecond};
        context_->gop_size = framesPerKey;
        context_->thread_count = 1;
        av_opt_set(context_->priv_data, "preset", "ultrafast", 0);
        av_opt_set(context_->priv_data, "tune", "zerolatency", 0);
        scaler_.reset(sws_getContext(size.width(), size.height(), AV_PIX_FMT_RGB32, size.width(),
                                     size.height(), AV_PIX_FMT_YUV420P, SWS_FAST_BILINEAR, nullptr, nullptr,
                                     nullptr));
        insist(scaler_ && avcodec_open2(context_.get(), codec, nullptr) == 0 &&
                   av_frame_get_buffer(frame_.get(), 0) == 0,
               "open its encoder");
    }

    Frame encode(const QImage& picture) override
    {
        const uchar* const planes[4] = {picture.constBits()};
        const int strides[4] = {int(picture.bytesPerLine())};
        insist(av_frame_make_writable(frame_.get()) == 0, "take a picture");
        sws_scale(scaler_.get(), planes, strides, 0, picture.height(), frame_->data, frame_->linesize);
        insist(avcodec_send_frame(context_.get(), frame_.get()) == 0 &&
                   avcodec_receive_packet(context_.get(), packet_.get()) == 0,
               "encode a picture");
        ++frame_->pts;
        return {QByteArray(reinterpret_cast<const char*>(packet_->data), packet_->size),
                (packet_->flags & AV_PKT_FLAG_KEY) != 0};
    }

private:
    Held<AVCodecContext, avcodec_free_context> context_;
    Held<AVFrame, av_frame_free> frame_{av_frame_alloc()};
    Held<AVPacket, av_packet_free> packet_{av_packet_alloc()};
    std::unique_ptr<SwsContext, decltype(&sws_freeContext)> scaler_{nullptr, sws_freeContext};
};

class H264Encoders : public VideoEncoders {
public:
    std::unique_ptr<VideoEncoder> open(QSize size, int framesPerSecond, int framesPerKey) override
    {
        return std::make_unique<H264Encoder>(size, framesPerSecond, framesPerKey);
    }
};

}  // namespace

}  // namespace simulator

OFFER_MODULE(simulator::VideoEncoders, simulator::H264Encoders)
