#pragma once

#include "ControllerSubscriptions.h"
#include "TimelineSendContext.h"

#include <Async/Lock.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>

namespace Tavu {

class AppLifetimeStatus;

/// Tells media servers and controllers what plays on this device: regularly while something does, and whenever a player
/// or the endpoint asks for it. What is told comes from the page that the user is on. Main thread only.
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

    /// Whether somebody who heard of the present state already hears of it again.
    enum class Force { No, Yes };

    /// `events` and `lifetime` live longer.
    TimelineSenderManager(std::shared_ptr<ControllerSubscriptions> subscriptions, EventManager& events,
                          const AppLifetimeStatus& lifetime, Async::Clock& clock);

    /// Null for an item whose server does not want to know. When a copy on this device plays in its place, that keeps
    /// what the server does not hear.
    std::shared_ptr<TimelineSendContext> AddContext(std::shared_ptr<TavuNet::TavuItem> item,
                                                    std::shared_ptr<TavuNet::TavuItem> copy = nullptr);

    /// Tells whoever is to know. Ends after `answered`. Fails only by cancellation.
    Async::Task<> TrySendTimelineAsync(Force force, std::stop_token token);
    /// For whoever asks a server how far its items were watched: ends when it has heard what it is being told now, or
    /// when that has failed.
    static Async::Task<> WaitForReportsAsync(QString server, std::stop_token token);
    /// The same for what is no business of servers.
    void TellControllers(Force force);
    /// Tells controllers now, at their addresses and where they wait for an answer.
    void SendTimelineToControllers(const std::vector<Subscription>& subscriptions, const Timelines& timelines,
                                   bool includeMetadata = false);

signals:
    /// The server of the item that plays, which is of this type, has something to say, mostly a decision about the
    /// playback.
    void answered(const std::shared_ptr<TavuNet::TavuContainer>& answer, TavuNet::MediaType type);

private:
    friend TimelineSendContext;
    using Contexts = std::vector<std::shared_ptr<TimelineSendContext>>;
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    /// What a server is told about an item.
    struct Report {
        TavuNet::TavuClient::Pointer client;
        TavuNet::TimelineData timeline;
        std::shared_ptr<TavuNet::TavuItem> item;
        std::shared_ptr<TavuNet::TavuItem> copy;  ///< that plays in its place; null for none

        bool IsEnd() const { return timeline.playState == TavuNet::TimelineState::Stopped; }
    };

    Contexts GetContexts() const;
    Contexts GetSpeakers(const Timelines& timelines) const;
    std::chrono::milliseconds GetSendTimelineInterval() const;
    TimelineDataTargets GetTimelineTargets() const;
    void OnTargetsChanged();
    Async::Task<> SendRegularlyAsync(std::chrono::milliseconds interval, std::stop_token token);

    void OnUserLeaving();
    static Async::Task<Container> SendToServerAsync(Report report);
    Async::Task<Container> SendToServerInTurnAsync(Report report, std::stop_token token);
    Async::Task<Container> SendToServersAsync(Timelines timelines, Force force, std::stop_token token);
    /// What its server does not know yet. It is taken for known from then on.
    std::optional<Report> TakeNews(TimelineSendContext& context, const Timelines& timelines, Force force);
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
    /// By server, and by the address of an item that has ended, else without one: where each film was left, and the
    /// latest of what plays.
    std::map<std::pair<QString, QString>, std::shared_ptr<const Report>> waiting_;
    std::chrono::milliseconds interval_{};  ///< zero while nothing is sent regularly
    Async::Latest timer_{Token()};
};

}  // namespace Tavu
