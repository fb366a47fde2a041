#pragma once

#include "PlayerCommand.h"
#include "TimelineSenderManager.h"

namespace Tavu {

class Preferences;

/// Handles all commands of controllers, whether received directly or relayed: checks if they are allowed, carries them
/// out one after the other, and none twice. Main thread only.
class PlayerRequestHandler : public QObject, public Async::Object {
public:
    /// All of these must outlive the handler.
    struct Dependencies {
        const Preferences& preferences;
        const TavuNet::TavuServerManager& serverManager;
        EventManager& events;
        const AppLifetimeStatus& lifetime;
        Async::Clock& clock;
    };

    /// How long a controller may wait for the next timeline before it gets the present one.
    static constexpr std::chrono::seconds LongestPoll{60};
    /// How long `DisconnectSubscriptionsAsync` waits for controllers that do not answer.
    static constexpr std::chrono::seconds LongestFarewell{1};

    explicit PlayerRequestHandler(Dependencies dependencies);

    TimelineSenderManager& Timelines() const { return *timelines_; }

    /// A `TavuErrorException`, from a server or the page, becomes the answer. Passes on all other exceptions.
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(PlayerCommand command);

    /// Removes all controllers, and sends them a last timeline with "disconnected". Completes when they have it, or do
    /// not answer in time. The timeline says that playback of the type `goingOn`, which may be `All`, continues here.
    Async::Task<> DisconnectSubscriptionsAsync(std::optional<TavuNet::MediaType> goingOn);

private:
    using Answer = TavuNet::TavuHttpAnswer;
    using Poll = ControllerSubscription::Poll;
    struct Life;

    std::optional<int> GetRefusal(const PlayerCommand& command) const;
    Async::Task<Answer> ExecuteAsync(PlayerCommand command);
    Async::Task<int> ExecuteUnattendedAsync(PlayerCommand command, std::shared_ptr<const Life> life);

    Async::Task<Answer> HandleTimelineRequestAsync(PlayerCommand command);
    Answer Subscribe(const PlayerCommand& command);
    /// Adds the controller, or renews its subscription.
    ControllerSubscriptions::Subscription Renew(const PlayerCommand& command);
    Async::Task<> RecordAsync(ControllerSubscriptions::Subscription subscription, qint64 commandId);
    Answer Unsubscribe(const PlayerCommand& command);
    Async::Task<Answer> HandlePollRequestAsync(PlayerCommand command);
    Async::Task<std::optional<Answer>> WaitForTimelineAsync(Poll poll, std::stop_token token);
    Async::Task<> SendTimelineSoonAsync(std::stop_token token);

    const Dependencies dependencies_;
    const std::shared_ptr<ControllerSubscriptions> subscriptions_;
    const std::shared_ptr<TimelineSenderManager> timelines_;
    /// Held by the command that is being carried out; all controllers wait for it. Nothing under it may wait for a
    /// person, since nobody may be at this device: see `ExecuteUnattendedAsync`.
    Async::Lock requestLock_;
};

}  // namespace Tavu
