#include "TimelineSenderManager.h"

#include <Async/Thread.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/Addresses.h>
#include <Net/RemoteControl/TimelineClient.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <fmt/chrono.h>

#include <set>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log senderLog{"TimelineSenderManager"};
/// A shorter position is not saved, since the user has only looked into the video.
constexpr auto shortestView = 1min;

using Item = std::shared_ptr<TavuItem>;
using ServerKnows = LocalViewStateManager::ServerKnows;

/// The answer of the server; null when it is empty, or the server cannot be reached. Then the position is saved for
/// later. `played` is the item or, if that plays in its place, the copy.
Async::Task<std::shared_ptr<TavuContainer>> SendAsync(TavuClient::Pointer client, TimelineData timeline, Item played) {
    const qint64 user = TavuServerManager::Current()->MyTavuAccount().id;  // another one may be here after the request
    std::shared_ptr<TavuContainer> answer;
    auto serverKnows = ServerKnows::No;
    try {
        answer = co_await TimelineClient(client).SendTimelineAsync(timeline);
        serverKnows = ServerKnows::Yes;
    } catch (const TavuException&) {
        senderLog.Failed("sending timeline to server {0}", client->Address());
    }
    auto* states = LocalViewStateManager::Current();  // null when the process ends
    if (states) co_await states->SendTimelineAsync(played, timeline, serverKnows, user);
    co_return answer;
}

/// The timeline for the server of this context, which gets only those of its own items: that of the item on the screen,
/// or of the music in the background. When music ends, the video that was left before it is not reported again.
std::optional<TimelineData> GetTimelineOf(const TimelineSendContext& context, const TimelineDataContainer& timelines) {
    const QString server = context.Client()->DeviceId();
    for (const auto& timeline : {timelines.ToServerTimelineData(), timelines.music})
        if (timeline && timeline->type && timeline->machineIdentifier == server &&
            (timeline->type == MediaType::Music) == context.IsMusic())
            return timeline;
    return std::nullopt;
}

/// Saves the position of an item from this device's own server, which needs it only when a video is paused or stopped.
Async::Task<std::shared_ptr<TavuContainer>> SaveLocallyAsync(Item item, TimelineData timeline) {
    const auto position = timeline.position.value_or(0ms);
    const bool isStill = timeline.playState == TimelineState::Paused || timeline.playState == TimelineState::Stopped;
    if (IsLocallySyncedItem(*item)) {
        co_await LocalViewStateManager::Current()->SendTimelineAsync(item, timeline, ServerKnows::No);
    } else if (item->IsVideoItem() && isStill && position >= shortestView) {
        const QueryStringBuilder query{{"identifier", QString::fromLatin1(LibraryIdentifier)},
                                       {"key", item->Get("ratingKey")},
                                       {"time", QString::number(position.count())}};
        const auto kept = TavuClient::FromItem(*item)->GetAsync("/:/progress" + query.ToString());
        LogExceptionIfFaulted(kept);
        co_await kept.Ended();
    }
    co_return nullptr;
}

/// Sends one timeline at a time, then only the latest of those that are waiting. Otherwise a controller that does not
/// answer would occupy a connection for each of them.
Async::Task<> SendToControllerAsync(TimelineSenderManager::Subscription controller, std::stop_token token) {
    while (const auto next = std::exchange(controller->pending, {})) {
        try {
            co_await TimelineClient(next->client).SendTimelineAsync(next->timelines, token);
        } catch (const TavuException&) {
            senderLog.Failed("sending timeline to controller {0}", next->client->Address());
        }
    }
}

}  // namespace

TimelineSenderManager::TimelineSenderManager(std::shared_ptr<ControllerSubscriptions> subscriptions,
                                             EventManager& events, const AppLifetimeStatus& lifetime,
                                             Async::Clock& clock)
    : subscriptions_(std::move(subscriptions)), lifetime_(lifetime), clock_(clock) {
    Platform::Listen(&events, &EventManager::hasRemoteControllerChanged, this,
                     &TimelineSenderManager::OnTargetsChanged);
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::userLeaving, this,
                     &TimelineSenderManager::OnUserLeaving);
}

// Targets.

std::shared_ptr<TimelineSendContext> TimelineSenderManager::AddContext(std::shared_ptr<TavuItem> item,
                                                                       std::shared_ptr<TavuItem> copy) {
    const auto client = item->Client();
    if (!client || (!client->Server() && !client->IsMyTavu())) return nullptr;
    const auto context = std::make_shared<TimelineSendContext>(*this, std::move(item), std::move(copy));
    contexts_.push_back(context);
    OnTargetsChanged();
    return context;
}

TimelineSenderManager::Contexts TimelineSenderManager::GetContexts() const {
    Contexts contexts;
    for (const auto& entry : contexts_)
        if (auto context = entry.lock()) contexts.push_back(std::move(context));
    return contexts;
}

TimelineDataTargets TimelineSenderManager::GetTimelineTargets() const {
    TimelineDataTargets targets;
    targets.setFlag(TimelineDataTarget::Controller, !subscriptions_->IsEmpty());
    targets.setFlag(TimelineDataTarget::Server, std::ranges::any_of(GetContexts(), [](const auto& context) {
                        return context->ShouldSendTimeline();
                    }));
    return targets;
}

// The timer.

std::chrono::milliseconds TimelineSenderManager::GetSendTimelineInterval() const {
    if (!subscriptions_->IsEmpty()) return 1s;
    auto shortest = 0ms;
    for (const auto& context : GetContexts())
        if (const auto interval = context->GetServerTimelineInterval(); interval > 0ms)
            shortest = shortest > 0ms ? std::min(shortest, interval) : interval;
    return shortest;
}

void TimelineSenderManager::OnTargetsChanged() {
    std::erase_if(contexts_, [](const auto& context) { return context.expired(); });
    const auto interval = GetSendTimelineInterval();
    if (interval == interval_) {
        if (interval > 0ms) senderLog.Debug("Targets changed, keeping existing timer");
        return;
    }
    if (interval_ > 0ms) senderLog.Debug("Targets changed, cancelling existing timer");
    timer_.End();
    interval_ = interval;
    if (interval == 0ms) return;
    senderLog.Debug("Targets changed, creating new timer ({0})", interval);
    LogExceptionIfFaulted(SendRegularlyAsync(interval, timer_.Begin()));
}

Async::Task<> TimelineSenderManager::SendRegularlyAsync(std::chrono::milliseconds interval, std::stop_token token) {
    co_await Async::Enter{Async::Home::Main()};  // the caller may not have updated the timelines yet
    Async::ThrowIfCanceled(token);
    if (!lastControllerSendTime_ || clock_.Uptime() - *lastControllerSendTime_ > interval)
        SendToControllers(Force::Yes);
    while (true) {
        LogExceptionIfFaulted(TrySendTimelineAsync(Force::No, lifetime_.CancellationToken()));
        co_await clock_.DelayAsync(interval, token);
    }
}

// Sending.

Async::Task<> TimelineSenderManager::TrySendTimelineAsync(Force force, std::stop_token token) {
    Async::ThrowIfCanceled(token);
    if (force == Force::No && GetContexts().empty()) co_return;  // nothing plays
    auto* generator = dynamic_cast<ITimelineDataGenerator*>(PageNavigation::Current());
    if (!generator) {
        senderLog.Debug("Timeline not sent: no data generator on current page");
        co_return;
    }
    const auto targets = GetTimelineTargets();
    if (!targets) {
        senderLog.Debug("Timeline not sent: no target selected");
        co_return;
    }

    // Controllers come first, so that none of them waits for a slow server. Each side has a timeline of its own: of a
    // film in several files, controllers follow the file that plays, and the server keeps the position in the film.
    SendToControllers(force);
    if (!targets.testFlag(TimelineDataTarget::Server)) co_return;
    const Timelines timelines = generator->GetTimelineData(TimelineDataTarget::Server);
    const auto shown = timelines.ToServerTimelineData();
    if (!shown || !shown->type) {
        senderLog.Debug("Timeline not sent to server: no data type");
        co_return;
    }
    if (const auto answer = co_await SendToServersAsync(timelines, force, token)) emit answered(answer, *shown->type);
}

void TimelineSenderManager::SendToControllers(Force force) {
    auto* generator = dynamic_cast<ITimelineDataGenerator*>(PageNavigation::Current());
    if (!generator || subscriptions_->IsEmpty()) return;
    const Timelines timelines = generator->GetTimelineData(TimelineDataTarget::Controller);
    if (ShouldSendTimelineToController(timelines, force)) SendTimelineToControllers(subscriptions_->All(), timelines);
}

/// Reports that playback ends with the user's session. Later there is no token of this user to report it with.
void TimelineSenderManager::OnUserLeaving() {
    for (const auto& [place, report] : std::exchange(waiting_, {}))
        if (report->IsEnd()) LogExceptionIfFaulted(SendToServerAsync(*report));
    const Contexts contexts = GetContexts();
    contexts_.clear();
    OnTargetsChanged();
    auto* generator = dynamic_cast<ITimelineDataGenerator*>(PageNavigation::Current());
    if (contexts.empty() || !generator) return;
    Timelines last = generator->GetTimelineData(TimelineDataTarget::Controller);
    for (const MediaType type : Timelines::SupportedMediaTypes)
        if (auto& timeline = last.GetTimeline(type)) timeline->playState = TimelineState::Stopped;
    SendTimelineToControllers(subscriptions_->All(), last);
    const Timelines timelines = generator->GetTimelineData(TimelineDataTarget::Server);
    for (const auto& context : contexts) {
        auto report = TakeReport(*context, timelines, Force::Yes);
        if (!report) continue;
        report->timeline.playState = TimelineState::Stopped;
        LogExceptionIfFaulted(SendToServerAsync(*report));
    }
}

Async::Task<TimelineSenderManager::Container> TimelineSenderManager::SendToServerAsync(Report report) {
    senderLog.Debug("Sending timeline to server");
    return report.client->IsSelf() ? SaveLocallyAsync(report.item, report.timeline)
                                   : SendAsync(report.client, report.timeline, report.copy ? report.copy : report.item);
}

Async::Task<> TimelineSenderManager::WaitForReportsAsync(QString server, std::stop_token token) {
    if (auto* sender = Current()) co_await sender->turns_[server].Obtain(token);
}

/// Waits until earlier reports are sent. Sends nothing when there is a newer report by then.
Async::Task<TimelineSenderManager::Container> TimelineSenderManager::SendToServerInTurnAsync(Report report,
                                                                                             std::stop_token token) {
    const QString server = report.client->DeviceId();
    const bool isEnd = report.IsEnd();
    const std::pair place(server, isEnd ? report.timeline.key : QString());
    if (isEnd) waiting_.erase({server, QString()});  // drops the last one from during playback
    const auto own = waiting_[place] = std::make_shared<const Report>(std::move(report));
    // When the application ends, the last position of a film no longer waits for its turn, since it could not be sent
    // later.
    const auto turn = turns_[server].Obtain(isEnd ? lifetime_.CancellationToken() : token);
    co_await turn.Ended();
    if (!isEnd) Async::ThrowIfCanceled(token);
    const auto latest = waiting_.find(place);
    if (latest == waiting_.end() || latest->second != own) co_return nullptr;
    waiting_.erase(latest);
    co_return co_await SendToServerAsync(*own);
}

/// Contexts whose own item is in `timelines` come first. A clip and the photos around it, or a film and the music
/// before it, may be from the same server, which gets one report only: from the context that has the item, and its copy
/// on this device.
TimelineSenderManager::Contexts TimelineSenderManager::GetContextsInReportOrder(const Timelines& timelines) const {
    Contexts contexts = GetContexts();
    std::ranges::partition(contexts, [&](const auto& context) {
        const auto timeline = context->ShouldSendTimeline() ? GetTimelineOf(*context, timelines) : std::nullopt;
        return timeline && IsSameItem(*timeline, *context->item_);
    });
    return contexts;
}

Async::Task<TimelineSenderManager::Container> TimelineSenderManager::SendToServersAsync(Timelines timelines,
                                                                                        Force force,
                                                                                        std::stop_token token) {
    const QString server = timelines.ToServerTimelineData()->machineIdentifier;
    std::optional<Async::Task<Container>> answer;
    std::set<std::pair<QString, QString>> reported;
    // Do not hold a context during a `co_await`: the current page would go on reporting for an item that was left.
    for (const auto& context : GetContextsInReportOrder(timelines)) {
        const auto report = TakeReport(*context, timelines, force);
        if (!report || !reported.emplace(report->client->DeviceId(), report->timeline.key).second) continue;
        const auto sent = SendToServerInTurnAsync(*report, token);
        if (report->timeline.machineIdentifier == server) answer = sent;
        LogExceptionIfFaulted(sent);
    }
    co_return answer ? co_await *answer : nullptr;
}

std::optional<TimelineSenderManager::Report> TimelineSenderManager::TakeReport(TimelineSendContext& context,
                                                                               const Timelines& timelines,
                                                                               Force force) {
    if (!context.ShouldSendTimeline()) return std::nullopt;
    const auto timeline = GetTimelineOf(context, timelines);
    if (!timeline || !ShouldSendTimelineToServer(context, *timeline, force)) return std::nullopt;
    context.lastTimeline_ = timeline;
    context.lastSendTimeline_ = clock_.Uptime();
    return Report{context.Client(), *timeline, context.item_, context.copy_};
}

bool TimelineSenderManager::ShouldSendTimelineToServer(const TimelineSendContext& context, const TimelineData& timeline,
                                                       Force force) const {
    const auto client = context.Client();
    if (timeline.type != MediaType::Video &&
        (client->IsMyTavu() || client->Connection().IsCloudSync() || client->IsSelf()))
        return false;
    const auto& last = context.lastTimeline_;
    if (force == Force::Yes || !last) return true;
    const bool hasMoved = timeline.position && last->position &&
                          std::chrono::abs(*timeline.position - *last->position) > context.GetServerTimelineInterval();
    return (timeline.playState && last->playState && timeline.playState != last->playState) || hasMoved ||
           timeline.containerKey != last->containerKey || timeline.key != last->key ||
           clock_.Uptime() - context.lastSendTimeline_ > 30s;
}

bool TimelineSenderManager::ShouldSendTimelineToController(const Timelines& timelines, Force force) const {
    if (lifetime_.IsSuspending()) return false;
    return force == Force::Yes || !lastControllerTimeline_ || timelines.HasStateChanged(*lastControllerTimeline_) ||
           clock_.Uptime() - *lastControllerSendTime_ > 500ms;
}

void TimelineSenderManager::SendTimelineToControllers(const std::vector<Subscription>& subscriptions,
                                                      const Timelines& timelines, bool includeMetadata) {
    const bool isSilent = lifetime_.IsSuspending() && !timelines.disconnected;  // except for the farewell
    for (const auto& subscription : subscriptions) {
        subscription->AnswerPolls(timelines, includeMetadata);
        const auto client = isSilent ? nullptr : subscription->GetClient(Timeouts::SendTimeline);
        if (!client) continue;
        Timelines own = timelines;
        own.commandId = subscription->commandId;
        const bool isSecure = IsHttpsScheme(client->Address());
        subscription->pending = {client, own.ToXml({.isSecure = isSecure, .includeMetadata = includeMetadata})};
        if (subscription->sending && !subscription->sending->IsDone()) continue;
        subscription->sending = SendToControllerAsync(subscription, Token());
        LogExceptionIfFaulted(*subscription->sending);
    }
    if (isSilent) return;
    lastControllerTimeline_ = timelines;
    lastControllerSendTime_ = clock_.Uptime();
}

}  // namespace Tavu
