#include "PlayerRequestHandler.h"

#include "PlayerCommands.h"

#include <Async/Together.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>
#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

using TavuHeaders::XTavuClientIdentifier;
using TavuHeaders::XTavuDeviceName;
using TavuHeaders::XTavuTargetClientIdentifier;

QString GetHeader(const PlayerCommand& command, const char* name) {
    return QString::fromUtf8(command.headers.Get(name));
}

/// Whether the command has all these headers. Logs the first missing one.
bool HasHeaders(const PlayerCommand& command, std::initializer_list<const char*> names) {
    for (const char* name : names) {
        if (command.headers.Has(name)) continue;
        playerLog.Error("Missing {0} header", name);
        return false;
    }
    return true;
}

bool HasCommandId(const PlayerCommand& command) {
    if (command.query.Has("commandID")) return true;
    playerLog.Error("Missing commandID parameter");
    return false;
}

/// The current page; null when it has no timelines.
ITimelineDataGenerator* Generator() { return dynamic_cast<ITimelineDataGenerator*>(PageNavigation::Current()); }

TimelineDataContainer GetFarewell(std::optional<MediaType> goingOn) {
    TimelineDataContainer farewell{.disconnected = true};
    auto* generator = goingOn ? Generator() : nullptr;
    if (!generator) return farewell;
    const auto timelines = generator->GetTimelineData(TimelineDataTarget::Controller);
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes) {
        const auto& timeline = timelines.GetTimeline(type);
        const auto state = timeline ? timeline->playState : std::nullopt;
        if ((goingOn != type && goingOn != MediaType::All) || !IsPlaying(state.value_or(TimelineState::Stopped)))
            continue;
        auto& last = farewell.GetTimeline(type).emplace();
        last.type = type;
        last.playState = state;
        last.continuing = true;
    }
    return farewell;
}

Async::Task<> WaitUntilSentAsync(std::vector<ControllerSubscriptions::Subscription> controllers, Async::Clock* clock,
                                 std::stop_token token) {
    std::vector<Async::Task<>> sent;
    for (const auto& controller : controllers)
        if (controller->sending) sent.push_back(*controller->sending);
    if (sent.empty()) co_return;
    Async::Scope wait(token);
    co_await Async::First(Async::All(sent), clock->DelayAsync(PlayerRequestHandler::LongestFarewell, wait.Token()));
}

}  // namespace

/// Cancels a command when the application is suspended, or the user changes: the next one did not ask for it, and may
/// not be allowed to see it.
struct PlayerRequestHandler::Life {
    struct End {
        std::stop_source source;
        void operator()() const { std::stop_source(source).request_stop(); }
    };

    explicit Life(const Dependencies& dependencies)
        : asleep(dependencies.lifetime.CancellationToken(), End{source}),
          gone(dependencies.serverManager.AccountToken(), End{source}) {}

    const std::stop_source source;
    const std::stop_callback<End> asleep, gone;
};

PlayerRequestHandler::PlayerRequestHandler(Dependencies dependencies)
    : dependencies_(dependencies),
      subscriptions_(Async::Make<ControllerSubscriptions>(dependencies.events, dependencies.clock)),
      timelines_(Async::Make<TimelineSenderManager>(subscriptions_, dependencies.events, dependencies.lifetime,
                                                    dependencies.clock)) {
    Platform::Listen(&dependencies.events, &EventManager::selectedPlayerChanged, this,
                     [this](const EventManager::Player&, const EventManager::Player& newPlayer) {
                         if (newPlayer)  // that player reports its own playback
                             LogExceptionIfFaulted(DisconnectSubscriptionsAsync(MediaType::All));
                     });
    const auto& isListening = dependencies.preferences.ListenForRemoteControlCommands;
    isListening.Follow(this, [this, &isListening] {
        if (!isListening()) LogExceptionIfFaulted(DisconnectSubscriptionsAsync(MediaType::All));
    });
}

Async::Task<TavuHttpAnswer> PlayerRequestHandler::HandleRequestAsync(PlayerCommand command) {
    if (const auto status = GetRefusal(command)) co_return Answer(*status);
    try {
        if (command.Section() == "timeline") co_return co_await HandleTimelineRequestAsync(command);
        co_return co_await ExecuteAsync(command);
    } catch (const TavuErrorException& failure) {
        co_return Answer(500, failure.error);
    }
}

/// Keep the order of these checks, which controllers know: each gets the status of the first one that fails.
std::optional<int> PlayerRequestHandler::GetRefusal(const PlayerCommand& command) const {
    if (!dependencies_.preferences.ListenForRemoteControlCommands()) return 503;
    if (command.Section().isEmpty()) {
        playerLog.Error("Invalid request: {0}", command.path);
        return 400;
    }
    if (dependencies_.serverManager.MyTavuAccount().isLocked) {
        playerLog.Error("Account is locked");
        return 403;
    }
    if (!dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current())) {
        playerLog.Error("Current page is not an IRemoteControlTarget");
        return 503;
    }
    if (!HasHeaders(command, {XTavuTargetClientIdentifier})) return 400;
    if (const QString target = GetHeader(command, XTavuTargetClientIdentifier);
        target != dependencies_.preferences.DeviceUuid()) {
        playerLog.Error("{0} header specifies a different player: {1}", XTavuTargetClientIdentifier, target);
        return 404;
    }
    if (!HasHeaders(command, {XTavuClientIdentifier})) return 400;
    return std::nullopt;
}

Async::Task<TavuHttpAnswer> PlayerRequestHandler::ExecuteAsync(PlayerCommand command) {
    const auto life = std::make_shared<const Life>(dependencies_);
    const auto turn = co_await requestLock_.Obtain();
    const QString controller = GetHeader(command, XTavuClientIdentifier);
    std::optional<qint64> commandId;
    if (!command.query.Get("commandID").isEmpty()) commandId = GetInteger(command.query, "commandID");

    if (const auto subscription = subscriptions_->Find(controller);
        subscription && commandId && subscription->commandId == *commandId) {
        playerLog.Warning("Controller {0} at {1} is sending duplicate messages", subscription->name,
                          subscription->address);
        co_return Answer(subscription->lastStatus);
    }
    const int status = co_await ExecuteUnattendedAsync(command, life);
    if (const auto subscription = subscriptions_->Find(controller); subscription && commandId) {
        subscription->commandId = *commandId;
        subscription->lastStatus = status;
    }
    co_return Answer(status);
}

/// Returns as soon as the command asks the user something, or shows a message. The command then goes on by itself.
Async::Task<int> PlayerRequestHandler::ExecuteUnattendedAsync(PlayerCommand command, std::shared_ptr<const Life> life) {
    const auto execute = [](PlayerCommand command, std::shared_ptr<const Life> life) -> Async::Task<int> {
        co_return co_await ExecutePlayerCommandAsync(command, life->source.get_token());
    };
    Async::Scope wait({});
    const auto question = Async::Emitted(&dependencies_.events, &EventManager::userAsked, wait.Token());
    const auto execution = execute(command, life);
    if (co_await Async::First(execution, question) == 0) co_return co_await execution;
    LogExceptionIfFaulted(execution);
    co_return 200;
}

// Timelines for controllers.

/// Timeline requests do not wait for `requestLock_`, so a long command does not delay them.
Async::Task<TavuHttpAnswer> PlayerRequestHandler::HandleTimelineRequestAsync(PlayerCommand command) {
    const QString name = command.Name();
    if (name == "subscribe") co_return Subscribe(command);
    if (name == "unsubscribe") co_return Unsubscribe(command);
    if (name == "poll") co_return co_await HandlePollRequestAsync(command);
    playerLog.Error("Unknown timeline command: {0}", name);
    co_return Answer(400);
}

TavuHttpAnswer PlayerRequestHandler::Subscribe(const PlayerCommand& command) {
    const QString protocol = command.query.Get("protocol").isEmpty() ? UriSchemes::Http : command.query.Get("protocol");
    if (!UriSchemes::IsHttpOrHttps(protocol)) {
        playerLog.Error("Invalid protocol parameter: {0}", protocol);
        return Answer(400);
    }
    const qint64 port = GetInteger(command.query, "port");
    if (port < 0 || port > 65535) {
        playerLog.Error("Invalid port parameter: {0}", port);
        return Answer(400);
    }
    if (!HasCommandId(command) || !HasHeaders(command, {XTavuDeviceName})) return Answer(400);
    if (command.peer.isNull()) throw TavuException("A relayed command cannot subscribe: nobody knows where to");

    QHostAddress host = command.peer;
    if (const quint32 ipv4 = host.toIPv4Address()) host = QHostAddress(ipv4);  // "::ffff:10.0.0.7"
    QUrl address = TryCreateUri(protocol, host.toString(), static_cast<int>(port));
    address.setPath("/:/timeline");
    Renew(command)->address = address;
    LogExceptionIfFaulted(SendTimelineSoonAsync(Token()));
    return Answer(200);
}

ControllerSubscriptions::Subscription PlayerRequestHandler::Renew(const PlayerCommand& command) {
    const qint64 commandId = GetInteger(command.query, "commandID");
    const QString name = GetHeader(command, XTavuDeviceName).simplified();
    auto subscription = subscriptions_->Subscribe(GetHeader(command, XTavuClientIdentifier),
                                                  name.isEmpty() ? command.peer.toString() : name);
    LogExceptionIfFaulted(RecordAsync(subscription, commandId));
    return subscription;
}

/// Waits for earlier commands, because a controller takes a timeline with this id for the result of all of them.
Async::Task<> PlayerRequestHandler::RecordAsync(ControllerSubscriptions::Subscription subscription, qint64 commandId) {
    const auto turn = co_await requestLock_.Obtain();
    if (std::exchange(subscription->commandId, commandId) != commandId) subscription->lastStatus = 200;
}

Async::Task<> PlayerRequestHandler::SendTimelineSoonAsync(std::stop_token token) {
    co_await dependencies_.clock.DelayAsync(std::chrono::milliseconds(50),
                                            token);  // so that the controller gets its answer first
    co_await timelines_->TrySendTimelineAsync(TimelineSenderManager::Force::Yes,
                                              dependencies_.lifetime.CancellationToken());
}

TavuHttpAnswer PlayerRequestHandler::Unsubscribe(const PlayerCommand& command) {
    return Answer(subscriptions_->Unsubscribe(GetHeader(command, XTavuClientIdentifier)) ? 200 : 404);
}

Async::Task<TavuHttpAnswer> PlayerRequestHandler::HandlePollRequestAsync(PlayerCommand command) {
    if (!HasCommandId(command) || !HasHeaders(command, {XTavuDeviceName})) co_return Answer(400);
    const auto isSet = [&](const char* name) { return FromTavuBoolean(command.query.Get(name).toStdString()); };
    if (command.peer.isNull()) {  // relayed: gets the present timeline, and no subscription
        if (!Generator()) co_return Answer(503);
        co_return ToAnswer(Generator()->GetTimelineData(TimelineDataTarget::Controller),
                           {.isSecure = command.isAnswerSecure, .includeMetadata = isSet("includeMetadata")});
    }
    const auto subscription = Renew(command);
    const bool isPatient = isSet("wait"), includeMetadata = isSet("includeMetadata");
    if (!isPatient && !Generator()) co_return Answer(503);

    const Poll poll;
    std::erase_if(subscription->polls, [](const Poll& other) { return other.Awaited().IsDone(); });
    subscription->polls.push_back(poll);
    if (!isPatient)
        timelines_->SendTimelineToControllers(
            {subscription}, Generator()->GetTimelineData(TimelineDataTarget::Controller), includeMetadata);
    if (const auto answer = co_await WaitForTimelineAsync(poll, command.wait)) co_return *answer;
    if (!Generator()) co_return Answer(503);
    auto timelines = Generator()->GetTimelineData(TimelineDataTarget::Controller);
    timelines.commandId = subscription->commandId;
    co_return ToAnswer(timelines, {.includeMetadata = includeMetadata});
}

/// None when there was no timeline in time.
Async::Task<std::optional<TavuHttpAnswer>> PlayerRequestHandler::WaitForTimelineAsync(Poll poll,
                                                                                      std::stop_token token) {
    const auto end = qScopeGuard([poll] { poll.Cancel(); });  // no effect on a poll that was answered
    Async::Scope wait(token);
    const auto answer = poll.Awaited();
    if (co_await Async::First(answer, dependencies_.clock.DelayAsync(LongestPoll, wait.Token())) == 0)
        co_return co_await answer;
    co_return std::nullopt;
}

Async::Task<> PlayerRequestHandler::DisconnectSubscriptionsAsync(std::optional<MediaType> goingOn) {
    const auto controllers = subscriptions_->Clear();
    if (!controllers.empty()) timelines_->SendTimelineToControllers(controllers, GetFarewell(goingOn));
    return WaitUntilSentAsync(controllers, &dependencies_.clock, Token());
}

}  // namespace Tavu
