#pragma once

#include "PlayerCommand.h"
#include "TimelineSenderManager.h"

namespace Tavu {

class Preferences;

/// The door through which every command of a controller comes, whichever way it was sent: checks who may command, does
/// one command after the other, and none twice. Main thread only.
class PlayerRequestHandler : public QObject, public Async::Object {
public:
    /// All of them live longer.
    struct Dependencies {
        const Preferences& preferences;
        const TavuNet::TavuServerManager& serverManager;
        EventManager& events;
        const AppLifetimeStatus& lifetime;
        Async::Clock& clock;
    };

    /// How long a controller may wait for the next timeline before it gets the present one.
    static constexpr std::chrono::seconds LongestPoll{60};
    /// How long somebody who goes waits for controllers that do not answer.
    static constexpr std::chrono::seconds LongestFarewell{1};

    explicit PlayerRequestHandler(Dependencies dependencies);

    TimelineSenderManager& Timelines() const { return *timelines_; }

    /// A command that fails with what a server or the page says is answered, too; any other failure is the caller's.
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(PlayerCommand command);

    /// Controllers hear that they are told no more. Ends when they know, or do not answer soon. What plays ends, too,
    /// but for `goingOn`, which may be `All`.
    Async::Task<> DisconnectSubscriptionsAsync(std::optional<TavuNet::MediaType> goingOn);

private:
    using Answer = TavuNet::TavuHttpAnswer;
    using Poll = ControllerSubscription::Poll;

    std::optional<int> GetRefusal(const PlayerCommand& command) const;
    Async::Task<Answer> ExecuteAsync(PlayerCommand command);

    Async::Task<Answer> HandleTimelineRequestAsync(PlayerCommand command);
    Answer Subscribe(const PlayerCommand& command);
    /// The controller is heard of.
    ControllerSubscriptions::Subscription Renew(const PlayerCommand& command);
    Async::Task<> RecordAsync(ControllerSubscriptions::Subscription subscription, qint64 commandId);
    Answer Unsubscribe(const PlayerCommand& command);
    Async::Task<Answer> HandlePollRequestAsync(PlayerCommand command);
    Async::Task<std::optional<Answer>> WaitForTimelineAsync(Poll poll, std::stop_token token);
    Async::Task<> SendTimelineSoonAsync(std::stop_token token);

    const Dependencies dependencies_;
    const std::shared_ptr<ControllerSubscriptions> subscriptions_;
    const std::shared_ptr<TimelineSenderManager> timelines_;
    Async::Lock requestLock_;
};

}  // namespace Tavu
