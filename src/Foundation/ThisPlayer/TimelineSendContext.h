#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Timelines/TimelineData.h>

#include <QPointer>

namespace Tavu {

class TimelineSenderManager;

/// An item that plays here. Its server, or the account service, is told of it for as long as somebody keeps this; see
/// `TimelineSenderManager::AddContext`. Main thread only.
class TimelineSendContext {
public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    TimelineSendContext(TimelineSenderManager& sender, Item item, Item copy);
    TimelineSendContext(const TimelineSendContext&) = delete;
    ~TimelineSendContext();

    /// A server hears less of what stands still.
    void SetIsPaused(bool isPaused);

    /// The way to its server as it is now; null when there is none.
    TavuNet::TavuClient::Pointer Client() const;
    /// How often its server wants to hear of it; zero for never.
    std::chrono::milliseconds GetServerTimelineInterval() const;
    /// Whether its server wants to hear of it at all.
    bool ShouldSendTimeline() const;

private:
    friend TimelineSenderManager;

    const QPointer<TimelineSenderManager> sender_;  ///< null when the process ends while something plays
    const Item item_;
    const Item copy_;  ///< that plays in its place; null for none
    bool isPaused_ = false;
    std::optional<TavuNet::TimelineData> lastTimeline_;  ///< that its server got
    std::chrono::milliseconds lastSendTimeline_{};       ///< by the clock's `Uptime`
};

}  // namespace Tavu
