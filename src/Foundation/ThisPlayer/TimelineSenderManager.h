#pragma once

#include "ControllerSubscriptions.h"
#include "TimelineSendContext.h"

#include <Async/Lock.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>

namespace Tavu {

class AppLifetimeStatus;

/// Sends timelines of what plays on this device to media servers and controllers: regularly during playback, and
/// whenever a player or the endpoint asks for it. The current page provides the timelines. Main thread only.
///
///     context_ = TimelineSenderManager::Current()->AddContext(item);   // it begins to play
///     using Force = TimelineSenderManager::Force;
///     LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::No, token));
class TimelineSenderManager : public QObject,
                              public Async::Object,
                              public Platform::ProcessWide<TimelineSenderManager> {
    Q_OBJECT
public:
    using Timelines = TavuNet::TimelineDataContainer;
    using Subscription = ControllerSubscriptions::Subscription;

    /// Whether a timeline is sent again when nothing has changed.
    enum class Force { No, Yes };

    /// `events` and `lifetime` must outlive this object.
    TimelineSenderManager(std::shared_ptr<ControllerSubscriptions> subscriptions, EventManager& events,
                          const AppLifetimeStatus& lifetime, Async::Clock& clock);

    /// Null for an item of an unknown server. The positions that the server does not get are saved for later: for the
    /// copy on this device when that plays in place of the item.
    std::shared_ptr<TimelineSendContext> AddContext(std::shared_ptr<TavuNet::TavuItem> item,
                                                    std::shared_ptr<TavuNet::TavuItem> copy = nullptr);

    /// Sends timelines to all targets. Completes after `answered`. Throws only when it is cancelled.
    Async::Task<> TrySendTimelineAsync(Force force, std::stop_token token);
    /// Completes when the reports that are on their way to a server have arrived, or have failed. Await this before
    /// asking the server how far its items were watched.
    static Async::Task<> WaitForReportsAsync(QString server, std::stop_token token);
    /// Sends timelines to controllers only.
    void SendToControllers(Force force);
    /// Sends these timelines to controllers at once: to their addresses, and as answers to their polls.
    void SendTimelineToControllers(const std::vector<Subscription>& subscriptions, const Timelines& timelines,
                                   bool includeMetadata = false);

signals:
    /// The server of the playing item has answered a timeline, mostly with a decision about the playback. `type` is the
    /// type of the item.
    void answered(const std::shared_ptr<TavuNet::TavuContainer>& answer, TavuNet::MediaType type);

private:
    friend TimelineSendContext;
    using Contexts = std::vector<std::shared_ptr<TimelineSendContext>>;
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    /// A timeline of an item, to be sent to its server.
    struct Report {
        TavuNet::TavuClient::Pointer client;
        TavuNet::TimelineData timeline;
        std::shared_ptr<TavuNet::TavuItem> item;
        std::shared_ptr<TavuNet::TavuItem> copy;  ///< the copy that plays in its place; null for none

        bool IsEnd() const { return timeline.playState == TavuNet::TimelineState::Stopped; }
    };

    Contexts GetContexts() const;
    Contexts GetContextsInReportOrder(const Timelines& timelines) const;
    std::chrono::milliseconds GetSendTimelineInterval() const;
    TimelineDataTargets GetTimelineTargets() const;
    void OnTargetsChanged();
    Async::Task<> SendRegularlyAsync(std::chrono::milliseconds interval, std::stop_token token);

    void OnUserLeaving();
    static Async::Task<Container> SendToServerAsync(Report report);
    Async::Task<Container> SendToServerInTurnAsync(Report report, std::stop_token token);
    Async::Task<Container> SendToServersAsync(Timelines timelines, Force force, std::stop_token token);
    /// The report that the context's server does not have yet; none when nothing has changed. Counts as sent from then
    /// on.
    std::optional<Report> TakeReport(TimelineSendContext& context, const Timelines& timelines, Force force);
    bool ShouldSendTimelineToServer(const TimelineSendContext& context, const TavuNet::TimelineData& timeline,
                                    Force force) const;
    bool ShouldSendTimelineToController(const Timelines& timelines, Force force) const;

    const std::shared_ptr<ControllerSubscriptions> subscriptions_;
    const AppLifetimeStatus& lifetime_;
    Async::Clock& clock_;
    std::vector<std::weak_ptr<TimelineSendContext>> contexts_;
    std::optional<Timelines> lastControllerTimeline_;
    std::optional<std::chrono::milliseconds> lastControllerSendTime_;  ///< by the clock's `Uptime`
    std::map<QString, Async::Lock> turns_;  ///< by server: each gets one report after the other
    /// Reports that wait for their turn, by server and key of the item. The last report of each item that was stopped
    /// has the item's key; during playback the key is empty, so that only the latest report stays.
    std::map<std::pair<QString, QString>, std::shared_ptr<const Report>> waiting_;
    std::chrono::milliseconds interval_{};  ///< zero while nothing is sent regularly
    Async::Latest timer_{Token()};
};

}  // namespace Tavu
