#pragma once

#include <Async/Scope.h>
#include <Net/Devices/TavuServer.h>

namespace TavuNet {
class TavuContainer;
}

namespace Tavu {

/// Polls the conversion queues of servers while a page shows them, and less often while they are empty. Does nothing
/// before `Start`, and pauses while the application is suspended. Main thread only.
class TranscodeQueueClient : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;
    using Jobs = std::shared_ptr<TavuNet::TavuContainer>;
    static constexpr std::chrono::seconds UsualFrequency{2};

    TranscodeQueueClient(QList<Server> servers, std::chrono::milliseconds frequency,
                         Async::Clock& clock = Async::Clock::Current())
        : servers_(std::move(servers)), frequency_(frequency), clock_(clock) {}

    void Start();

signals:
    /// See `IsActiveConversionJob`.
    void transcodeQueueUpdated(const Tavu::TranscodeQueueClient::Server& server,
                               const Tavu::TranscodeQueueClient::Jobs& jobs);

private:
    Async::Task<> PollAsync(Server server, std::stop_token token);
    /// Whether the server has nothing to convert.
    Async::Task<bool> IsIdleAsync(Server server, std::stop_token token);

    const QList<Server> servers_;
    const std::chrono::milliseconds frequency_;
    Async::Clock& clock_;
    Async::Latest polling_{Token()};
};

}  // namespace Tavu
