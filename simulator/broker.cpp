#include "simulator/broker.h"

#include "platform/files.h"

#include <QStandardPaths>
#include <QTcpSocket>

#include <mosquitto.h>
#include <sys/prctl.h>
#include <csignal>

namespace simulator {

Broker::Broker(const QString& folder, quint16 port)
    : configuration_(folder + "/mosquitto.conf"),
      log_(folder + "/mosquitto.log"),
      port_(port),
      speaker_((mosquitto_lib_init(), mosquitto_new(nullptr, true, nullptr)), &mosquitto_destroy)
{
    const auto text =
        QStringLiteral("listener %1 127.0.0.1\nallow_anonymous true\nuser root\nlog_type error\n");
    platform::writeFile(configuration_, text.arg(port).toUtf8());
    process_.setStandardOutputFile(QProcess::nullDevice());
    process_.setStandardErrorFile(log_);
    process_.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
}

Broker::~Broker()
{
    kill();
}

void Broker::start(std::function<void()> listening)
{
    if (isRunning())
        return listening();
    auto program = QStandardPaths::findExecutable("mosquitto");
    if (program.isEmpty())
        program = "/usr/sbin/mosquitto";  // which ordinary users don't have in their path
    process_.start(program, {"-c", configuration_});
    if (!process_.waitForStarted())
        qFatal("The broker can't be started: %s", qPrintable(process_.errorString()));
    awaitPort(std::move(listening));
}

void Broker::awaitPort(std::function<void()> listening)
{
    QTcpSocket probe;
    probe.connectToHost(QHostAddress::LocalHost, port_);
    if (probe.waitForConnected(1000))
        return listening();
    if (!isRunning())
        qFatal("The broker has ended at once; see %s", qPrintable(log_));
    platform::after(this, platform::Ms(5), [=, this] { awaitPort(listening); });
}

void Broker::kill()
{
    process_.kill();
    process_.waitForFinished();
}

void Broker::publish(const QString& topic, const QByteArray& message)
{
    // The first look only takes what the library noted for itself at the last message; the second tells
    // whether the broker is still at the other end. A new line first brings the broker's greeting.
    auto* speaker = speaker_.get();
    const auto look = [speaker](int wait) { return mosquitto_loop(speaker, wait, 1) == MOSQ_ERR_SUCCESS; };
    const bool isThere = look(0) && look(0);
    if (!isThere && (mosquitto_connect(speaker, "127.0.0.1", port_, 0) != MOSQ_ERR_SUCCESS || !look(1000)))
        return;
    mosquitto_publish(speaker, nullptr, topic.toUtf8(), int(message.size()), message, 0, false);
}

}  // namespace simulator
