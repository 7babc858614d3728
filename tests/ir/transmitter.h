#pragma once

#include "ir/irsensorvc.h"
#include "ir/library/codepackages.h"
#include "support/application.h"

// The application with the simulated home's infrared transmitter.
class TransmitterTest : public ApplicationTest {
protected:
    static inline const QString name = "红外遥控";

    ir::ElecDeivce store(const QString& type, const QString& protocol, const QString& brand = "青岚")
    {
        ir::ElecDeivce remote{
            .type = type, .brand = brand, .protocol = protocol, .epid = device(name)->epId()};
        EXPECT_TRUE(remote.insert());
        return remote;
    }
    // Taps, and lets what that downloads arrive and open.
    void open(const QString& text)
    {
        tap(text);
        arrive();
    }
    void arrive()
    {
        settle();
        wait(500ms);
    }
    ir::IRSensorView& sensor() { return pageView<ir::IRSensorView>(); }

    // What the transmitter has got since the last question: "02010001 POWER, 02010001 MUTE"; "-" for no
    // bytes.
    QString received()
    {
        settle();
        QStringList all;
        for (const QJsonValue signal : home.call("irReceived").toArray()) {
            QStringList words;
            for (const auto* part : {"code", "key", "power", "mode", "temp", "fan", "hex"})
                words += signal[part].toString();
            words.removeAll({});
            all += words.isEmpty() ? "-" : words.join(' ');
        }
        return all.join(", ");
    }
    QString sentBy(const std::shared_ptr<ui::Button>& key)
    {
        tap(*key);
        return received();
    }

    void refuse(const QString& path, int times = 1)
    {
        home.call("fault",
                  {{"path", path}, {"status", 500}, {"body", R"({"error": "服务繁忙"})"}, {"times", times}});
    }
    void hold(const QString& path) { home.call("fault", {{"path", path}, {"hold", true}}); }
    void release(const QString& path)
    {
        home.call("fault", {{"path", path}});
        arrive();
    }
    void refuseToStore(const QByteArray& statement)
    {
        EXPECT_TRUE(ir::IRDeviceConfig::db().exec("create trigger broken before " + statement +
                                                  " on elec_table begin select raise(fail, 'broken'); end"));
    }
};
