#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Timelines/TimelineData.h>

#include <QPointer>

namespace Tavu {

class TimelineSenderManager;

/// An item that plays on this device. As long as this object exists, the item's server or the account service gets its
/// timelines; see `TimelineSenderManager::AddContext`. Main thread only.
class TimelineSendContext {
public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    TimelineSendContext(TimelineSenderManager& sender, Item item, Item copy);
    TimelineSendContext(const TimelineSendContext&) = delete;
    ~TimelineSendContext();

    /// Servers get fewer timelines of a paused item.
    void SetIsPaused(bool isPaused);

    bool IsMusic() const;
    /// A client for the present connection to its server; null when there is none.
    TavuNet::TavuClient::Pointer Client() const;
    /// How often its server wants a timeline; zero for never.
    std::chrono::milliseconds GetServerTimelineInterval() const;
    /// Whether its server wants timelines at all.
    bool ShouldSendTimeline() const;

private:
    friend TimelineSenderManager;

    const QPointer<TimelineSenderManager> sender_;  ///< null when the process ends while something plays
    const Item item_;
    const Item copy_;  ///< the copy that plays in its place; null for none
    bool isPaused_ = false;
    std::optional<TavuNet::TimelineData> lastTimeline_;  ///< the last one that was sent to its server
    std::chrono::milliseconds lastSendTimeline_{};       ///< by the clock's `Uptime`
};

}  // namespace Tavu
