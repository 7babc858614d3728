#pragma once

#include "platform/mainloop.h"

#include <QByteArray>
#include <QList>
#include <QString>

#include <functional>
#include <utility>

// Asks HTTP servers. Certificates are always checked, cookies are not kept, connections are used again.
namespace platform {

// Names and values in the order they are sent in.
using HttpFields = QList<std::pair<QString, QString>>;

// UTF-8 with every byte other than ASCII letters, digits, "-", ".", "_" and "~" as a percent sign and two
// upper-case hexadecimal digits. Queries and forms are written so, a blank as %20.
QByteArray percentEncoded(const QString& text);
// name=value&name=value
QByteArray formEncoded(const HttpFields& fields);

// A part of a multipart body beside the plain fields: bytes that are sent as a file.
struct HttpPart {
    QString name;
    QByteArray data;
    QString fileName;
    QString contentType;
};

struct HttpRequest {
    enum Method { Get, Post };

    Method method = Get;
    QString url;       // may hold a query already, in its own encoding
    HttpFields query;  // added to the URL
    HttpFields headers;
    bool isWrite = false;  // a GET that makes something happen, as every POST is taken to

    // The body of a POST: a form; with parts a multipart form, the fields first; or bytes of another type.
    HttpFields form;
    QList<HttpPart> parts;
    QByteArray body;
    QString contentType;

    // The answer to a password challenge (Basic or Digest); nothing is told before the server asks. When the
    // server refuses it, the reply is its 401.
    QString user = {};
    QString password = {};

    Ms timeout = 15s;        // without traffic
    qint64 largestBody = 0;  // bytes taken from the server; 0: 16 MiB, 1 GiB for a file
    QString file;            // takes the body of a 2xx answer, once it is complete; the folder must exist
    std::function<void(qint64 received, qint64 total)> progress;  // total is -1 while unknown
};

struct HttpReply {
    bool reached = false;  // a complete answer came, whatever its status, and its file is written
    int status = 0;        // 0 when there was none
    QList<std::pair<QByteArray, QByteArray>> headers;
    QByteArray body;
    QString error;         // why it was not reached
    bool wasSent = false;  // the server may have the request, whether it answers or not

    bool isSuccess() const { return reached && status >= 200 && status < 300; }
    QByteArray header(const QByteArray& name) const;  // in any letter case
};

enum class HttpId : quint64 {};

// An answer that was cut counts as not reached, unless it gives neither its length nor chunks: then it ends
// where the connection does.
//
// Sends a request from the main loop. The completion is called there exactly once, in a later turn, also when
// the request is cancelled. A GET follows redirects, a POST doesn't, and a write is never sent twice.
HttpId send(HttpRequest request, std::function<void(const HttpReply&)> done);
void cancel(HttpId request);
int requestsUnderWay();  // whose completion has not been called yet

// Trusts these certificates (PEM) beside those of the system, in the place of earlier ones.
void trustCertificates(const QByteArray& certificates);

}  // namespace platform
