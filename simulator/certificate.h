#pragma once

#include <QSslCertificate>
#include <QSslKey>

namespace simulator {

// The cloud's certificate and its key, kept in a folder and made when they aren't there yet.
struct Identity {
    QSslCertificate certificate;
    QSslKey key;
};

Identity identityIn(const QString& folder);

}  // namespace simulator
