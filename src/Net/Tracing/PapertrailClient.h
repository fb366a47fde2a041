#pragma once

#include <Async/Thread.h>

#include <QString>

class QUdpSocket;

namespace TavuNet {

/// Sends log lines to a syslog collector, one datagram each. What cannot be sent is dropped, and not logged, since that
/// line would be the next to send. Any thread.
class PapertrailClient {
public:
    static constexpr int Priority = 128;

    /// `userName` names the signed-in user and is asked on the client's own thread; nothing is sent while it is empty.
    PapertrailClient(QString host, const QString& port, std::function<QString()> userName);
    ~PapertrailClient();

    /// Ends when the datagram has been sent or dropped; never fails.
    Async::Task<> TrySendAsync(int threadId, std::string text);

private:
    void TrySend(int threadId, const std::string& text);

    const QString host_;
    const quint16 port_;
    const std::function<QString()> userName_;
    std::unique_ptr<QUdpSocket> socket_;  // used on `thread_` only
    Async::ServiceThread thread_{QStringLiteral("Syslog")};
};

}  // namespace TavuNet
