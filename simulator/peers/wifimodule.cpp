/*
 * Plays a Wi-Fi module with an mDNS announcement and a few web pages. The control call "module"
 * switches it on once, sets its version and its faults, and hands back the requests logged since
 * the last such call. Web requests pass through serve, which checks the login, logs, applies the
 * faults and only then gives the page or carries out a command. The commands move the joining
 * result on, and this result shows both in the answers and in the announced text record.
 */
#include "platform/json.h"
#include "platform/mdns.h"
#include "platform/settings.h"
#include "simulator/network.h"
#include "simulator/peers/homenetwork.h"
#include "simulator/simulator.h"

#include <avahi-core/core.h>
#include <avahi-core/publish.h>

namespace simulator {

namespace {

const QString address = QStringLiteral("10.77.0.%1").arg(lastDevice);
constexpr auto serviceName = "ZEDAVAR@0A1b2C3d4E5f";
constexpr auto serviceType = "_zedavar._tcp";
constexpr auto hostName = "module.local";

// The numbers themselves go out, as digits in the announcement and in the answer to a question
// about the result.
enum Result { NotBegun = 0, Joining = 1, Joined = 2, NoSuchWifi = 7 };

// A bare Wi-Fi module: it announces itself by multicast DNS, and has pages behind a password. It is switched
// on by the first call that names it.
class WifiModule : public Peer {
public:
    explicit WifiModule(Simulator& home) : network_(home.shared<HomeNetwork>())
    {
        // The path "/" also catches whatever has no handler of its own, so unknown pages reach
        // serve too and need the password.
        for (const auto* path : {"/", "/zedavar.cgi", "/cli.cgi"})
            pages_.on(path, std::bind_front(&WifiModule::serve, this));
        home.control().onLater("module", [this](const QJsonObject& call, const Control::Answer& answer) {
            // The multicast server is set only after the pages listen, so it also marks a module
            // that is already on.
            if (!mdns_ && !switchOn())
                return answer.fault("The module can't be switched on");
            // A call without a version keeps the old one, but the faults are replaced as a whole:
            // a call that names none ends the earlier ones.
            version_ = call["version"].toString(version_);
            fault_ = call;
            announce();
            answer(QJsonObject{{"address", address}, {"requests", std::exchange(requests_, {})}});
        });
    }

private:
    bool switchOn()
    {
        return pages_.listen(QHostAddress(address), 80) != 0 && (mdns_ = platform::startMdns());
    }

    void announce()
    {
        const QByteArray version = "version=" + version_.toUtf8(), lan = "lan_ip=" + address.toUtf8(),
                         result = "omi_result=" + QByteArray::number(result_);
        // The list belongs to this function and is freed on each way out.
        const std::unique_ptr<AvahiStringList, decltype(&avahi_string_list_free)> text(
            avahi_string_list_new(version, "sw_vid=ffff", "sw_pid=ffff", lan.constData(), result.constData(),
                                  nullptr),
            avahi_string_list_free);
        auto* server = mdns_.get();
        // Once the service is registered, only its text record is replaced. Name, type, interface
        // and protocol must be the same as at the registration below, for the service is found by
        // them.
        if (records_) {
            avahi_server_update_service_txt_strlst(server, records_, AVAHI_IF_UNSPEC, AVAHI_PROTO_INET, {},
                                                   serviceName, serviceType, nullptr, text.get());
            return;
        }
        // Nothing of the group is announced before the commit, so the address and the service that
        // points to its host name appear together. The chain stops at the first failure.
        records_ = avahi_s_entry_group_new(server, nullptr, nullptr);
        AvahiAddress own;
        avahi_address_parse(qPrintable(address), AVAHI_PROTO_INET, &own);
        if (avahi_server_add_address(server, records_, AVAHI_IF_UNSPEC, AVAHI_PROTO_INET,
                                     AVAHI_PUBLISH_NO_REVERSE, hostName, &own) < 0 ||
            avahi_server_add_service_strlst(server, records_, AVAHI_IF_UNSPEC, AVAHI_PROTO_INET, {},
                                            serviceName, serviceType, nullptr, hostName, 80,
                                            text.get()) < 0 ||
            avahi_s_entry_group_commit(records_) < 0)
            qWarning("The module can't announce itself");
    }

    void serve(const WebRequest& request, const WebCaller& caller)
    {
        const QString login =
            platform::settingText("module.user") + ':' + platform::settingText("module.password");
        // A request with a wrong login is answered here and doesn't get into the log.
        if (request.header["authorization"] != "Basic " + login.toUtf8().toBase64())
            return caller.answer({"", "text/plain", 401, "WWW-Authenticate: Basic realm=\"module\"\r\n"});
        requests_.append(
            QString::fromUtf8(request.method + " " + request.path.toUtf8() + " " + request.body).trimmed());
        // The request is already logged, so the control line can tell that it came although the
        // caller hears nothing.
        if (fault_["silent"].toBool())
            return;
        // Either entry is enough to replace every page. A body alone goes out with status 200.
        if (fault_.contains("body") || fault_.contains("status"))
            return caller.answer(
                {platform::textOf(fault_["body"]).toUtf8(), "text/plain", fault_["status"].toInt(200)});
        if (request.path == "/zedavar.cgi")
            return caller.answer({R"({"op_work_mode":1,"SupportTimeout":"enable","RemainTime":120,)"
                                  R"("omi_work_mode":9,"omi_restore_apply":0})"});
        if (request.path != "/cli.cgi")
            return caller.answer({"<html>Wi-Fi module</html>", "text/html"});
        // The content type is compared as a whole, so one with a charset behind it gets "ERR" too.
        const bool isForm = request.header["content-type"] == "application/x-www-form-urlencoded";
        caller.answer(
            {isForm ? carryOut(QByteArray::fromPercentEncoding(request.body)) : "ERR", "text/plain"});
    }

    // Joining takes as long as one question about it.
    QByteArray carryOut(const QByteArray& command)
    {
        const QByteArray apply = "cmd=zedavar_apply base64 09 ";
        if (command == "cmd=$omi_result") {
            const auto told = QByteArray::number(result_);
            if (result_ == Joining) {
                // The answer was fixed before this step. After an accepted command the first
                // question thus hears 1, and the second hears 2 if name and password equal those
                // of the home's Wi-Fi, otherwise 7. Further questions repeat that.
                result_ = told_ == network_.wifi ? Joined : NoSuchWifi;
                announce();
            }
            return told;
        }
        if (command == "cmd=zedavar zero_counter")
            return "OK";
        // A dot doesn't match a line break, so each value ends with its line. The decoded text
        // "ssid=Home", "pass=abc", "phase=1" on three lines yields "Home" and "abc". The match is
        // used only after the prefix has been checked too.
        const auto settings =
            QRegularExpression("\\Assid=(.*)\npass=(.*)\nphase=.*\\z")
                .match(QString::fromUtf8(QByteArray::fromBase64(command.mid(apply.size()))));
        if (!command.startsWith(apply) || !settings.hasMatch())
            return "ERR";
        // The data is only remembered here and compared at the next question. A new command starts
        // the joining afresh, whatever the last result was.
        told_ = {settings.captured(1), settings.captured(2)};
        result_ = Joining;
        return "OK";
    }

    HomeNetwork& network_;
    WebServer pages_;
    std::shared_ptr<AvahiServer> mdns_;
    AvahiSEntryGroup* records_ = nullptr;  // the station's
    QString version_ = "1.0";
    QJsonObject fault_;
    QJsonArray requests_;
    Wifi told_;
    Result result_ = NotBegun;
};

const AddPeer<WifiModule> wifiModule;

}  // namespace

}  // namespace simulator
