#include "platform/qrcamera.h"

#include "platform/deskline.h"
#include "platform/log.h"
#include "platform/mediadevices.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"

#define ZX_USE_UTF8
#include <ZXing/ReadBarcode.h>

namespace platform {
namespace {

constexpr Ms betweenReadings = 250ms;

// The desk's state "camera": whether the phone has one ("there"), and the "picture" before it, a PNG in
// Base64.
QJsonObject deskCamera()
{
    return deskState(QStringLiteral("camera"));
}

bool hasMachineCamera()
{
    if (deskCamera()["there"] == QJsonValue(false) || setting("phone.ownCamera") == QJsonValue(false))
        return false;
    auto* devices = mediaDevices();
    return devices && devices->hasCamera();
}

}  // namespace

struct QrCamera::Device {
    Ms nextReading{};
    std::unique_ptr<MediaDevices::Camera> camera;
};

std::unique_ptr<QrCamera> QrCamera::open(Listener listener)
{
    if (!deskCamera()["there"].toBool() && !hasMachineCamera())
        return {};
    return std::make_unique<QrCamera>(std::move(listener));
}

QrCamera::QrCamera(Listener listener)
    : listener_(std::move(listener)),
      desk_(observe("desk.camera", [this](const Notice&) { lookAtDesk(); })),
      background_(observe(phonenotice::didEnterBackground, [this](const Notice&) { device_.reset(); })),
      foreground_(observe(phonenotice::willEnterForeground, [this](const Notice&) { startDevice(); }))
{
    startDevice();
    post(this, [this] { lookAtDesk(); });
    every(this, betweenReadings, [this] { lookAtDesk(); });
}

QrCamera::~QrCamera() = default;

// What the device tells is passed on in a later turn: it can't be ended from within its own calls.
void QrCamera::startDevice()
{
    if (phone().isInBackground() || !hasMachineCamera())
        return;
    device_ = std::make_unique<Device>();
    const auto seen = [this](const MediaDevices::Frame& frame) {
        if (deskCamera().contains("picture"))
            return;
        const bool read = now() >= device_->nextReading;
        if (read)
            device_->nextReading = now() + betweenReadings;
        post(this, [this, frame, read] { see(frame(), read); });
    };
    device_->camera = mediaDevices()->film(seen, [this](const QString& text) {
        LOG(text);
        if (listener_.failed)
            post(this, listener_.failed);
    });
}

void QrCamera::lookAtDesk()
{
    const auto desk = deskCamera();
    if (desk.contains("picture")) {
        see(QImage::fromData(QByteArray::fromBase64(desk["picture"].toString().toLatin1())), true);
    } else if (!device_) {
        QImage dark(1, 1, QImage::Format_RGB32);
        dark.fill(Qt::black);
        see(dark, false);
    }
}

void QrCamera::see(const QImage& picture, bool read)
{
    const auto listener = listener_;
    const auto alive = life();
    if (listener.picture)
        listener.picture(picture);
    if (!read || !listener.code || alive.expired())
        return;
    if (const auto code = readQrCode(picture); !code.isNull())
        listener.code(code);
}

QString readQrCode(const QImage& picture)
{
    auto grey = picture.convertToFormat(QImage::Format_Grayscale8);
    if (grey.isNull())
        return {};
    // A smaller copy of the picture has less noise. Older versions of the library try such copies only when
    // they are asked for a single code.
    const auto hints = ZXing::DecodeHints()
                           .setFormats(ZXing::BarcodeFormat::QRCode)
                           .setMaxNumberOfSymbols(1)
                           .setDownscaleThreshold(200)
                           .setDownscaleFactor(2);
    for (int look = 0; look < 2; ++look) {
        const auto found = ZXing::ReadBarcode({grey.constBits(), grey.width(), grey.height(),
                                               ZXing::ImageFormat::Lum, int(grey.bytesPerLine())},
                                              hints);
        if (found.isValid())
            return QString::fromStdString(found.text());
        grey.invertPixels();  // dark cases have light codes, which older libraries overlook
    }
    return {};
}

}  // namespace platform
