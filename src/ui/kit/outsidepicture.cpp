#include "ui/kit/outsidepicture.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <zlib.h>

#include <algorithm>
#include <array>

namespace ui {
namespace {

constexpr qint64 mostPixels = 4096 * 4096;  // half as many with 16 bits for each colour

// A JPEG picture

// Each scan is a pass over all pixels; real pictures have one, or some ten. The decoder lists the other
// parts, and walks through the whole list for each.
constexpr int mostScans = 64, mostSegments = 4096;

bool hasFewParts(QByteArrayView jpeg)
{
    int scans = 0, parts = 0;
    for (auto at = jpeg.indexOf('\xFF', 2); at >= 0 && at + 3 < jpeg.size(); at = jpeg.indexOf('\xFF', at)) {
        const int marker = uchar(jpeg[at + 1]);
        if (marker == 0xD9)  // the end, behind which anything may stand
            break;
        const bool isAlone = marker < 0xC0 || (marker >= 0xD0 && marker <= 0xD7) || marker == 0xFF;
        scans += marker == 0xDA;
        parts += !isAlone;
        at += isAlone ? 1 : 2 + std::max<int>(2, qFromBigEndian<quint16>(jpeg.data() + at + 2));
    }
    return scans <= mostScans && parts <= mostSegments;
}

// A PNG picture

constexpr qint64 mostUnpacked = 6 * mostPixels;  // bytes; the largest picture has two thirds of them
constexpr int mostPacked = 1032;                 // bytes that zlib can pack into one
constexpr int mostChunks = 16384;                // many writers begin a new one after 8 KB

template <class Take>
void eachChunk(QByteArrayView png, Take take)
{
    constexpr int around = 12;  // its length and name, and a sum behind it
    for (auto rest = png.sliced(std::min<qsizetype>(8, png.size())); rest.size() >= around;) {
        const auto chunk =
            rest.first(std::min<qint64>(rest.size(), qint64(qFromBigEndian<quint32>(rest.data())) + around));
        take(chunk.sliced(4, 4), chunk);
        rest = rest.sliced(chunk.size());
    }
}

// The decoder unpacks texts to any length, so they are left out. It also logs a warning for each part in a
// wrong place, so a picture of very many parts is refused.
QByteArray withoutTexts(const QByteArray& png)
{
    QByteArray drawn = png.first(8);
    int parts = 0;
    eachChunk(png, [&](QByteArrayView name, QByteArrayView chunk) {
        const bool isCritical = name[0] >= 'A' && name[0] <= 'Z';
        if ((isCritical || name == "tRNS") && ++parts <= mostChunks)
            drawn += chunk;
    });
    return parts <= mostChunks ? drawn : QByteArray();
}

// The decoder also unpacks data beyond the last row, to any length.
bool unpacksToAPicture(const QByteArray& png)
{
    if (png.size() * mostPacked <= mostUnpacked)
        return true;
    z_stream stream{};
    inflateInit(&stream);
    std::array<uchar, 1 << 15> nowhere;
    eachChunk(png, [&](QByteArrayView name, QByteArrayView chunk) {
        if (name != "IDAT")
            return;
        stream.next_in = reinterpret_cast<uchar*>(const_cast<char*>(chunk.data())) + 8;
        stream.avail_in = uInt(chunk.size() - 12);
        do {
            stream.next_out = nowhere.data();
            stream.avail_out = uInt(nowhere.size());
        } while (inflate(&stream, Z_NO_FLUSH) == Z_OK && stream.avail_out == 0 &&
                 qint64(stream.total_out) <= mostUnpacked);
    });
    inflateEnd(&stream);
    return qint64(stream.total_out) <= mostUnpacked;
}

// A GIF picture

// Each code of its data stands for a row of pixels, up to 4096 of them, and a decoder works through all, also
// beyond the picture's end.
qint64 pixelsOf(const QByteArray& codes, int colorBits)
{
    constexpr int most = 4096, widest = 12;
    const int clear = 1 << colorBits;
    std::array<int, most> lengths;
    lengths.fill(1);
    int next = clear + 2, width = colorBits + 1, last = 0, held = 0;
    quint32 bits = 0;
    qint64 pixels = 0;
    for (const char byte : codes) {
        bits |= quint32(uchar(byte)) << held;
        for (held += 8; held >= width;) {
            const int code = int(bits & ((1u << width) - 1));
            bits >>= width;
            held -= width;
            if (code == clear + 1)
                return pixels;
            if (code == clear) {
                next = clear + 2, width = colorBits + 1, last = 0;
                continue;
            }
            const int length = code < next ? lengths[size_t(code)] : last + 1;
            if (last && next < most)
                lengths[size_t(next++)] = last + 1;
            if (next == 1 << width && width < widest)
                ++width;
            pixels += length;
            last = length;
        }
    }
    return pixels;
}

// Nothing when it has none that a screen could show.
QByteArray firstFrame(const QByteArray& gif)
{
    qsizetype at = 0;
    const auto take = [&](qsizetype count) {
        const auto part = gif.mid(at, count);
        at += count;
        return part;
    };
    const auto takeColors = [&](char flags) { return flags & 0x80 ? take(6 << (flags & 7)) : QByteArray(); };
    const auto takeBlocks = [&] {
        std::pair<QByteArray, QByteArray> blocks;  // as they stand, and what they hold
        for (auto length = take(1); !length.isEmpty(); length = take(1)) {
            const auto block = take(uchar(length[0]));
            blocks.first += length + block;
            blocks.second += block;
            if (length[0] == 0)
                break;
        }
        return blocks;
    };
    auto frame = take(13);
    if (frame.size() == 13)
        frame += takeColors(frame[10]);
    auto kind = take(1);
    for (; kind == "!"; kind = take(1)) {
        const auto label = take(1);
        const auto [blocks, content] = takeBlocks();
        if (label == "\xF9" && content.size() == 4)  // says which colour is clear
            frame += kind + label + blocks;
    }
    const auto place = take(9);
    if (kind != "," || place.size() < 9)
        return {};
    frame += kind + place + takeColors(place[8]);
    const auto colorBits = take(1);
    const auto [blocks, codes] = takeBlocks();
    const bool isReal = !colorBits.isEmpty() && colorBits[0] > 0 && colorBits[0] <= 8 &&
                        pixelsOf(codes, colorBits[0]) <= mostPixels;
    return isReal ? frame + colorBits + blocks + ';' : QByteArray();
}

// A GIF's frame lies on a "screen", all of which the reader decodes. If that is much larger than the frame,
// reader.size() tells another size. It is right for a side that the file gives as 0.
QSize screenOf(const QByteArray& gif, QSize told)
{
    const auto side = [&](qsizetype at, int otherwise) {
        const int length = qFromLittleEndian<quint16>(gif.constData() + at);
        return length ? length : otherwise;
    };
    return {side(6, told.width()), side(8, told.height())};
}

}  // namespace

QImage readOutsidePicture(const QByteArray& bytes, const std::function<QSize(QSize)>& fit)
{
    const char* format = nullptr;
    QByteArray drawn;
    qint64 most = mostPixels;
    if (bytes.startsWith("\xFF\xD8")) {
        format = "jpeg";
        if (hasFewParts(bytes))
            drawn = bytes;
    } else if (bytes.startsWith("\x89PNG\r\n\x1A\n")) {
        format = "png";
        if (const auto plain = withoutTexts(bytes); unpacksToAPicture(plain))
            drawn = plain;
        if (constexpr int depthAt = 24; drawn.size() > depthAt && drawn[depthAt] == 16)
            most /= 2;
    } else if (bytes.startsWith("GIF8")) {
        format = "gif";
        drawn = firstFrame(bytes);
    }
    if (drawn.isEmpty())
        return {};
    QBuffer buffer(&drawn);
    QImageReader reader(&buffer, format);
    reader.setAutoDetectImageFormat(false);
    reader.setAutoTransform(true);
    const QSize size = reader.format() == "gif" ? screenOf(drawn, reader.size()) : reader.size();
    if (size.isEmpty() || qint64(size.width()) * size.height() > most)
        return {};
    const QSize fitting = fit(size);
    if (fitting.isEmpty())
        return {};
    if (fitting != size)
        reader.setScaledSize(fitting);
    return reader.read();
}

}  // namespace ui
