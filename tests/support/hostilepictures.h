#pragma once

#include "platform/files.h"

#include <QFile>
#include <QSize>
#include <QtEndian>

#include <gtest/gtest.h>

#include <zlib.h>
#include <ctime>

// Small files that ask for much.
namespace testing_support {

// How much more memory the process has held at most since this was made, in megabytes.
class Memory {
public:
    Memory()
    {
        QFile file("/proc/self/clear_refs");
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write("5") == 1);
        file.close();
        before_ = most();
    }
    int grown() const { return most() - before_; }

private:
    static int most()
    {
        const auto status = platform::readFile("/proc/self/status").value_or(QByteArray());
        return status.mid(status.indexOf("VmHWM:") + 6).trimmed().split(' ').first().toInt() / 1024;
    }
    int before_;
};

// The processor's time that the process has taken since this was made, in milliseconds. What else runs on the
// machine doesn't count.
class Work {
public:
    int done() const { return int((std::clock() - start_) / (CLOCKS_PER_SEC / 1000)); }

private:
    std::clock_t start_ = std::clock();
};

// All grey, and with so many passes over its pixels, or with so many headers.
inline QByteArray jpegOfScans(int scans, bool progressive, QSize size = {4096, 2160}, int headers = 1)
{
    const auto segment = [](int marker, const QByteArray& body) {
        const auto length = body.size() + 2;
        return QByteArray{"\xFF"} + char(marker) + char(length >> 8) + char(length) + body;
    };
    const auto hex = QByteArray::fromHex;
    const auto table = QByteArray(1, 1) + QByteArray(16, 0);  // a Huffman table with a single code, for zero
    QByteArray dimensions(4, 0);
    qToBigEndian(quint16(size.height()), dimensions.data());
    qToBigEndian(quint16(size.width()), dimensions.data() + 2);
    auto jpeg = hex("ffd8") + segment(0xDB, QByteArray(1, 0) + QByteArray(64, 1)) +
                segment(progressive ? 0xC2 : 0xC0, hex("08") + dimensions + hex("03 011100 021100 031100"))
                    .repeated(headers) +
                segment(0xC4, hex("00") + table) + segment(0xC4, hex("10") + table);
    for (int i = 0; i < scans; ++i) {
        const QByteArray component(1, char(1 + i % 3));
        jpeg += segment(0xDA, hex("01") + component + hex(progressive ? "00 000000" : "00 003f00"));
        jpeg += QByteArray(28, 0);
    }
    return jpeg + hex("ffd9");
}

// All black, with further chunks by name, and with so many million bytes behind its last row.
inline QByteArray pngWith(const QList<std::pair<QByteArray, QByteArray>>& chunks, int surplus = 0,
                          QSize size = {64, 48})
{
    const auto chunk = [](const QByteArray& name, const QByteArray& body) {
        QByteArray length(4, 0), sum(4, 0);
        const auto content = name + body;
        qToBigEndian(quint32(body.size()), length.data());
        qToBigEndian(quint32(crc32(0, reinterpret_cast<const uchar*>(content.data()), uInt(content.size()))),
                     sum.data());
        return length + content + sum;
    };
    QByteArray dimensions(8, 0);
    qToBigEndian(quint32(size.width()), dimensions.data());
    qToBigEndian(quint32(size.height()), dimensions.data() + 4);
    auto png = QByteArray::fromHex("89504e470d0a1a0a") +
               chunk("IHDR", dimensions + QByteArray::fromHex("0802000000"));
    for (const auto& [name, body] : chunks)
        png += chunk(name, body);
    const QByteArray rows((3 * size.width() + 1) * size.height() + surplus * 1000000, 0);
    return png + chunk("IDAT", qCompress(rows, 1).mid(4)) + chunk("IEND", {});
}

// One black point, in a picture of that size on a screen of its own.
inline QByteArray gifOnScreen(QSize screen, QSize picture)
{
    const auto bytesOf = [](QSize size) {
        QByteArray bytes(4, 0);
        qToLittleEndian(quint16(size.width()), bytes.data());
        qToLittleEndian(quint16(size.height()), bytes.data() + 2);
        return bytes;
    };
    return "GIF89a" + bytesOf(screen) + QByteArray::fromHex("800000 000000 ffffff 2c 00000000") +
           bytesOf(picture) + QByteArray::fromHex("00 02 02 4401 00 3b");
}

// Its codes after the first few thousand stand for thousands of pixels each.
inline QByteArray gifOfLongRows(int codes)
{
    QByteArray data;
    quint32 bits = 0;
    int held = 0, width = 3;
    const auto put = [&](quint32 code) {
        bits |= code << held;
        for (held += width; held >= 8; held -= 8, bits >>= 8)
            data += char(bits);
    };
    put(4);
    put(0);
    for (int code = 6; code < 4096; ++code) {
        put(code);
        if (code + 1 == 1 << width && width < 12)
            ++width;
    }
    for (int i = 0; i < codes; ++i)
        put(4095);
    auto gif = "GIF89a" + QByteArray::fromHex(
                              "40004000 810000 000000 ff0000 00ff00 0000ff"
                              "2c 00000000 40004000 00 02");
    for (qsizetype at = 0; at < data.size(); at += 255)
        gif += char(std::min<qsizetype>(255, data.size() - at)) + data.mid(at, 255);
    return gif + QByteArray::fromHex("00 3b");
}

}  // namespace testing_support
