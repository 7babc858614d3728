#pragma once

#include "platform/mainloop.h"
#include "platform/timeofday.h"
#include "simulator/webserver.h"

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>
#include <QMap>
#include <QRandomGenerator>

#include <functional>
#include <list>

namespace simulator {

class Simulator;

struct CloudRequest {
    QString path;
    QMap<QString, QString> fields;
    QMap<QString, QByteArray> files;  // the parts of a multipart form that are files

    QString operator[](const QString& field) const { return fields[field]; }
    bool has(const QString& field) const { return fields.contains(field); }
    QJsonValue json(const QString& field) const;  // of a field that holds JSON text
};

struct CloudReply : WebAnswer {
    CloudReply(const QJsonObject& json) : CloudReply(QJsonValue(json)) {}
    CloudReply(const QJsonArray& json) : CloudReply(QJsonValue(json)) {}
    CloudReply(const QJsonValue& json);
    CloudReply(QByteArray bytes, QByteArray type, int code = 200)
        : WebAnswer{std::move(bytes), std::move(type), code}
    {
    }
};

// The answer of an operation that has nothing more to tell.
inline const CloudReply noError(QJsonObject{{"error_code", 0}});

// Thrown by an operation that the cloud refuses.
struct Refusal {
    int code;
    QString text;
};

QMap<QString, QString> fieldsOf(const QByteArray& encoded);  // name=value&name=value
// The fields of a form body, plain or multipart.
void readForm(const QByteArray& contentType, const QByteArray& body, CloudRequest& request);

// The door to the cloud: it checks the signature of every request, hands it to its operation, and spoils the
// answer where a test asks for it.
class CloudApi : public platform::Owner {
public:
    explicit CloudApi(Simulator& home);

    using Operation = std::function<CloudReply(const CloudRequest&)>;
    // Where the fields stand: in the query of a GET, in the form of a POST, or in the query of a POST.
    enum Place { Query, Form, PostedQuery };
    // The path starts with the version of the service: "/v2.1.4/user/login".
    void on(const QString& path, Place place, Operation operation);

    QDateTime now() const { return platform::timeOfDay(); }

private:
    // What a test has asked for on a path.
    struct Fault {
        QString path;
        QJsonObject what;
        int times;
        QMap<QString, QString> about{};  // fields of the requests that are meant; without any, all are

        bool spoils(const CloudRequest& request) const;
    };
    struct Waiting {
        QString path;
        WebCaller caller;
        std::function<CloudReply()> reply;
    };

    void note(const CloudRequest& request);
    QJsonValue latenessOf(const CloudRequest& request) const;
    CloudReply answer(const CloudRequest& request, const QByteArray& query, const Operation& operation);
    void checkSignature(const QMap<QString, QString>& query) const;
    void send(const CloudRequest& request, const WebCaller& caller, CloudReply reply);
    QJsonObject faultOf(const CloudRequest& request);
    void setFault(QJsonObject call);
    QJsonObject drawMishap();
    void addControls();

    Simulator& home_;
    std::list<Fault> faults_;
    std::list<Waiting> held_;
    QJsonArray seen_;
    QRandomGenerator dice_;
    int mishapsInHundred_ = 0;
};

}  // namespace simulator
