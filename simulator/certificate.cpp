#include "simulator/certificate.h"

#include "platform/files.h"
#include "simulator/network.h"

#include <QProcess>

namespace simulator {

Identity identityIn(const QString& folder)
{
    const auto certificate = folder + "/certificate.pem";
    const auto key = folder + "/key.pem";
    const auto read = [&] {
        return Identity{QSslCertificate(platform::readFile(certificate).value_or(QByteArray())),
                        QSslKey(platform::readFile(key).value_or(QByteArray()), QSsl::Ec)};
    };
    auto identity = read();
    if (!identity.certificate.isNull() && !identity.key.isNull())
        return identity;

    QProcess openssl;
    openssl.start("openssl", {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1",
                              "-nodes", "-days", "3650", "-subj", "/CN=Simulated home", "-addext",
                              QStringLiteral("subjectAltName=IP:%1").arg(cloudAddress), "-keyout", key,
                              "-out", certificate});
    openssl.waitForFinished();
    identity = read();
    if (identity.certificate.isNull() || identity.key.isNull())
        qFatal("No certificate could be made in %s: %s", qPrintable(folder),
               openssl.readAllStandardError().constData());
    return identity;
}

}  // namespace simulator
