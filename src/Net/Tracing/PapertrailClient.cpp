#include "PapertrailClient.h"

#include <Platform/Process/Format.h>

#include <QDateTime>
#include <QLocale>
#include <QUdpSocket>

#include <algorithm>

namespace TavuNet {

namespace {

/// The BSD syslog format, but in UTC. Line breaks and zeros become spaces, since the collector would end the line
/// there.
std::string SyslogLine(const QString& userName, int threadId, const std::string& text) {
    const QString time = QLocale::c().toString(QDateTime::currentDateTimeUtc(), QStringLiteral("MMM dd HH:mm:ss"));
    std::string line =
        fmt::format("<{0}>{1} x Win: [{2}] ({3}) {4}", PapertrailClient::Priority, time, userName, threadId, text);
    std::replace_if(line.begin(), line.end(), [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
    return line;
}

}  // namespace

PapertrailClient::PapertrailClient(QString host, const QString& port, std::function<QString()> userName)
    : host_(std::move(host)), port_(port.toUShort()), userName_(std::move(userName)) {}

PapertrailClient::~PapertrailClient() {
    thread_.Place().Post([this] { socket_.reset(); });
}

Async::Task<> PapertrailClient::TrySendAsync(int threadId, std::string text) {
    return Async::RunAt(thread_.Place(), [this, threadId, text = std::move(text)] { TrySend(threadId, text); });
}

void PapertrailClient::TrySend(int threadId, const std::string& text) {
    const QString userName = userName_();
    if (host_.isEmpty() || userName.isEmpty()) return;

    if (!socket_) {
        if (thread_.Token().stop_requested()) return;  // looking up a host can take long
        socket_ = std::make_unique<QUdpSocket>();
        socket_->connectToHost(host_, port_);
    }
    const std::string line = SyslogLine(userName, threadId, text);
    const bool isSent = socket_->waitForConnected() && socket_->write(line.data(), std::ssize(line)) >= 0;
    if (!isSent) socket_.reset();
}

}  // namespace TavuNet
