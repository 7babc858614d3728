#include "platform/qrcamera.h"

#include <gtest/gtest.h>

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>

#include <random>

// A module is then larger than the squares in which the reader tells dark from light: it sees grain for a
// pattern.
TEST(QrCamera, ReadsACodeHeldCloseToAGrainyCamera)
{
    const auto code = ZXing::MultiFormatWriter(ZXing::BarcodeFormat::QRCode).encode(L"A0B1C2D30001", 0, 0);
    constexpr int module = 16;
    for (const QSize size : {QSize(640, 480), QSize(1280, 720)}) {
        QImage picture(size, QImage::Format_Grayscale8);
        std::mt19937 dice;
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 0; x < picture.width(); ++x) {
                const int column = x / module - 5, row = y / module - 4;
                const bool isOnLabel =
                    column >= 0 && row >= 0 && column < code.width() && row < code.height();
                const auto grain = (dice() % 45 + dice() % 45) / 2;
                picture.scanLine(y)[x] = uchar((isOnLabel && code.get(column, row) ? 40 : 130) + grain);
            }
        }
        EXPECT_EQ(platform::readQrCode(picture), "A0B1C2D30001") << size.width();
        picture.invertPixels();
        EXPECT_EQ(platform::readQrCode(picture), "A0B1C2D30001") << "a light code on a dark case";
    }
}
