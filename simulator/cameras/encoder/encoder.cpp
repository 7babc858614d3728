/*
 * Encodes pictures as H.264 with FFmpeg and packs such frames into an MP4 clip in memory. An
 * H264Encoder sets up its codec, frame and scaler once and reuses them, so its pictures must come
 * in order and in the size it was opened with. H264Encoders opens encoders and makes clips from
 * frames they have already encoded, without encoding anew. Any failure of FFmpeg ends the program
 * through insist.
 */
#include "platform/modules.h"
#include "simulator/cameras/encoding.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace simulator {

namespace {

// For FFmpeg's release functions that take the address of a pointer. Those that take the pointer
// itself, as for the scaler and the clip's file, need a unique_ptr with its own deleter type.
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
        // The frame must match the context in size and format, and av_frame_get_buffer below
        // allocates by these values, so they are set first.
        frame_->width = context_->width = size.width();
        frame_->height = context_->height = size.height();
        frame_->format = context_->pix_fmt = AV_PIX_FMT_YUV420P;
        frame_->pts = 0;
        context_->time_base = {1, framesPerSecond};
        context_->gop_size = framesPerKey;
        context_->thread_count = 1;
        av_opt_set(context_->priv_data, "preset", "ultrafast", 0);
        // With this tune x264 holds no frames back. encode relies on that: it asks for the packet
        // right after sending one frame and would fail if the encoder wanted more first.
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
        // RGB32 is packed into a single plane, so the other planes and strides stay zero.
        const uchar* const planes[4] = {picture.constBits()};
        const int strides[4] = {int(picture.bytesPerLine())};
        // The encoder may still hold a reference to the last picture's buffer; this gives the
        // frame a buffer of its own before the scaler writes into it.
        insist(av_frame_make_writable(frame_.get()) == 0, "take a picture");
        sws_scale(scaler_.get(), planes, strides, 0, picture.height(), frame_->data, frame_->linesize);
        insist(avcodec_send_frame(context_.get(), frame_.get()) == 0 &&
                   avcodec_receive_packet(context_.get(), packet_.get()) == 0,
               "encode a picture");
        // Counts in units of time_base, that is in frames. The encoder needs times that rise.
        ++frame_->pts;
        // Copies the bytes, since the packet is reused for the next picture.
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

    QByteArray clipOf(const std::vector<VideoEncoder::Frame>& frames, QSize size,
                      int framesPerSecond) override
    {
        const std::unique_ptr<AVFormatContext, decltype(&avformat_free_context)> file(
            avformat_alloc_context(), avformat_free_context);
        file->oformat = av_guess_format("mp4", nullptr, nullptr);
        auto* stream = avformat_new_stream(file.get(), nullptr);
        // The file grows in a memory buffer, which avformat_free_context doesn't release;
        // avio_close_dyn_buf below does that.
        insist(file->oformat && stream && avio_open_dyn_buf(&file->pb) == 0, "make an MP4 file");
        stream->codecpar->codec_type = AVMEDIA_TYPE_VIDEO;
        stream->codecpar->codec_id = AV_CODEC_ID_H264;
        stream->codecpar->width = size.width();
        stream->codecpar->height = size.height();
        insist(avformat_write_header(file.get(), nullptr) >= 0, "begin a clip");
        const Held<AVPacket, av_packet_free> packet(av_packet_alloc());
        for (int i = 0; const auto& frame : frames) {
            insist(av_new_packet(packet.get(), int(frame.bytes.size())) == 0, "hold a frame");
            std::ranges::copy(frame.bytes, packet->data);
            packet->flags = frame.isKey ? AV_PKT_FLAG_KEY : 0;
            packet->pts = packet->dts = i++;
            packet->duration = 1;
            // Writing the header may change the stream's time base, so times are converted only
            // now. At 15 frames per second and a base of 1/90000, frame 3 gets the time 18000.
            av_packet_rescale_ts(packet.get(), {1, framesPerSecond}, stream->time_base);
            // Takes over the packet's data and leaves the packet blank for the next round.
            insist(av_interleaved_write_frame(file.get(), packet.get()) == 0, "write a frame");
        }
        insist(av_write_trailer(file.get()) == 0, "end a clip");
        uint8_t* bytes = nullptr;
        // Hands the buffer to the caller, who must free it; the clip is a copy. The trailer has to
        // be written before.
        const int length = avio_close_dyn_buf(file->pb, &bytes);
        const QByteArray clip(reinterpret_cast<const char*>(bytes), length);
        av_free(bytes);
        return clip;
    }
};

}  // namespace

}  // namespace simulator

OFFER_MODULE(simulator::VideoEncoders, simulator::H264Encoders)
