#include "HttpTimelineRequestHandler.h"

#include "PlayerSubscriptionManager.h"

#include <Async/Thread.h>
#include <Foundation/LocalServer/LocalServerAccess.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Model/Document.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log handlerLog{"HttpTimelineRequestHandler"};
constexpr qint64 largestTimelines = 16384;

bool IsBehindItsEnd(const TimelineData& timeline) {
    return timeline.position && timeline.duration && *timeline.position > *timeline.duration;
}

/// None when the body cannot be parsed, which is logged.
std::optional<TimelineDataContainer> ReadTimelines(const TavuHttpRequest& request) {
    try {
        return TimelineDataContainer::FromXml(request.postData->readAll());
    } catch (const XmlException&) {
        handlerLog.Failed("parsing timeline request {0}", request.url);
        return std::nullopt;
    }
}

/// Whether every media type has a valid timeline. A player that disconnects need not send them.
bool AreComplete(const TimelineDataContainer& timelines, const TavuHttpRequest& request) {
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes) {
        if (timelines.GetTimeline(type)) continue;
        handlerLog.Error("Invalid timeline request, missing {0} timeline: {1}",
                         QString::fromLatin1(EnumName(type)).toLower(), request.url);
        return false;
    }
    for (const MediaType type : {MediaType::Video, MediaType::Music}) {
        if (!IsBehindItsEnd(*timelines.GetTimeline(type))) continue;
        handlerLog.Error("Invalid timeline request, {0} time parameter > duration parameter",
                         QString::fromLatin1(EnumName(type)).toLower());
        return false;
    }
    return true;
}

/// The following functions run on the main thread.

bool HasPage() {
    if (PageNavigation::Current()) return true;
    handlerLog.Warning("Timeline request received while starting up");
    return false;
}

bool IsControlled(const QString& playerId) {
    const auto* players = PlayerSubscriptionManager::Current();
    const auto player = players ? players->Player() : nullptr;
    return player && player->id == playerId;
}

bool TryDisconnect(const QString& playerId, const TimelineDataContainer& farewell) {
    if (!IsControlled(playerId)) return false;
    handlerLog.Info("Player {0} disconnected", playerId);
    LogExceptionIfFaulted(PlayerSubscriptionManager::Current()->DisconnectAsync(farewell));
    return true;
}

bool TryReceive(const QString& playerId, const TimelineDataContainer& timelines) {
    auto* players = PlayerSubscriptionManager::Current();
    if (!players || !players->ListensTo(playerId)) return false;
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes)
        if (const auto& timeline = timelines.GetTimeline(type); timeline && timeline->playState)
            handlerLog.Debug("Player {0} reported {1} state for {2}", playerId, EnumName(*timeline->playState),
                             EnumName(type));
    players->Receive(playerId, timelines);
    return true;
}

}  // namespace

bool HttpTimelineRequestHandler::CanHandleRequest(const PathParser& path) const {
    return path.Segments().value(0) == ":" && path.Segments().value(1) == "timeline";
}

Async::Task<TavuHttpAnswer> HttpTimelineRequestHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token) {
    handlerLog.Debug("Received {0} timeline request from {1}", ToText(request.method),
                     request.info.remoteAddress.toString());
    switch (request.method) {
        case HttpVerb::Get: co_return TavuHttpAnswer(co_await ReceiveProgressAsync(request));
        case HttpVerb::Post: co_return TavuHttpAnswer(co_await ReceiveTimelinesAsync(request));
        default:
            handlerLog.Error("Invalid timeline method: {0}", ToText(request.method));
            co_return TavuHttpAnswer(400);
    }
}

Async::Task<int> HttpTimelineRequestHandler::ReceiveTimelinesAsync(TavuHttpRequest request) {
    const auto length = request.ContentLength();
    if (!length || *length < 1 || *length > largestTimelines) {
        handlerLog.Error("Timeline request has invalid content length");
        co_return 400;
    }
    const QString playerId = QString::fromUtf8(request.headers.Get(TavuHeaders::XTavuClientIdentifier));
    if (playerId.isEmpty()) {
        handlerLog.Error("Timeline request has no {0} header", TavuHeaders::XTavuClientIdentifier);
        co_return 400;
    }
    if (!co_await Async::RunAt(Async::Home::Main(), HasPage)) co_return 503;
    const auto timelines = ReadTimelines(request);
    if (!timelines) co_return 400;

    const bool isDisconnecting = timelines->disconnected.value_or(false);
    if (!isDisconnecting && !AreComplete(*timelines, request)) co_return 400;
    const bool isOurs = co_await Async::RunAt(Async::Home::Main(), [=] {
        return isDisconnecting ? TryDisconnect(playerId, *timelines) : TryReceive(playerId, *timelines);
    });
    if (isOurs) co_return 200;
    handlerLog.Error("Timeline request for unsubscribed server: {0}", playerId);
    co_return 404;
}

Async::Task<int> HttpTimelineRequestHandler::ReceiveProgressAsync(TavuHttpRequest request) {
    if (!MayUseLocalServer(request, *Preferences::Current())) {
        handlerLog.Warning("rejecting external request: {0}", request.url);
        co_return 403;
    }
    const auto timeline = TimelineData::FromTimelineParameters(request.Query());
    if (!timeline) {
        handlerLog.Error("Timeline request has invalid content");
        co_return 400;
    }
    if (timeline->key.isEmpty()) {
        handlerLog.Error("Invalid timeline request, missing key parameter");
        co_return 400;
    }
    if (IsBehindItsEnd(*timeline)) {
        handlerLog.Error("Invalid timeline request, time parameter > duration parameter");
        co_return 400;
    }
    const auto keep = [timeline = *timeline] {
        return LocalViewStateManager::Current()->SendSecondaryTimelineAsync(timeline);
    };
    if (co_await Async::RunAt(Async::Home::Main(), keep)) co_return 200;
    handlerLog.Error("Failed to process timeline request");
    co_return 400;
}

}  // namespace Tavu
