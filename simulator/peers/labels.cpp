#include "platform/json.h"
#include "simulator/peers/phoneline.h"
#include "simulator/simulator.h"

#include <QBuffer>

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>

namespace simulator {

namespace {

constexpr int side = 360;
constexpr int longestText = 300;  // bytes; more would be too fine to be read

// A printed label, as a PNG.
QByteArray labelWith(const QString& text)
{
    const auto code = ZXing::MultiFormatWriter(ZXing::BarcodeFormat::QRCode)
                          .setEncoding(ZXing::CharacterSet::UTF8)
                          .setMargin(6)
                          .encode(text.toStdWString(), side, side);
    QImage picture(code.width(), code.height(), QImage::Format_Grayscale8);
    for (int y = 0; y < code.height(); ++y)
        for (int x = 0; x < code.width(); ++x)
            picture.scanLine(y)[x] = code.get(x, y) ? 40 : 225;
    QBuffer file;
    picture.save(&file, "PNG");
    return file.data();
}

// What is held up to the phone's camera.
class Labels : public Peer {
public:
    explicit Labels(Simulator& home)
    {
        auto& phone = home.shared<PhoneLine>();
        phone.set("camera", {{"there", true}});
        home.control().onLater("showCode", [&phone](const QJsonObject& call, const Control::Answer& answer) {
            const auto text = platform::textOf(call[call.contains("text") ? "text" : "device"]);
            if (text.toUtf8().size() > longestText)
                return answer.fault("No label holds so much");
            QJsonObject camera{{"there", call["camera"].toBool(true)}};
            if (!text.isEmpty())
                camera["picture"] = QString::fromLatin1(labelWith(text).toBase64());
            phone.set("camera", camera);
            answer(true);
        });
    }
};

const AddPeer<Labels> labels;

}  // namespace

}  // namespace simulator
