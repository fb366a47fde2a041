#include "HttpTimelineRequestHandler.h"

#include "PlayerSubscriptionManager.h"

#include <Async/Thread.h>
#include <Foundation/LocalServer/LocalServerAccess.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Model/Document.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto handlerTag = "HttpTimelineRequestHandler";
constexpr qint64 largestTimelines = 16384;

bool IsBehindItsEnd(const TimelineData& timeline) {
    return timeline.position && timeline.duration && *timeline.position > *timeline.duration;
}

/// None, and a line in the log, when it is no such document.
std::optional<TimelineDataContainer> ReadTimelines(const TavuHttpRequest& request) {
    try {
        return TimelineDataContainer::FromXml(request.postData->readAll());
    } catch (const XmlException& failure) {
        TavuTrace::Error("[{0}] - {1} parsing timeline request {2}: {3}", handlerTag,
                         GetInnerExceptionChainText(std::current_exception()), request.url, failure.what());
        return std::nullopt;
    }
}

/// A player that says no more of itself than that it goes needs none of this.
bool AreComplete(const TimelineDataContainer& timelines, const TavuHttpRequest& request) {
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes) {
        if (timelines.GetTimeline(type)) continue;
        TavuTrace::Error("[{0}] - Invalid timeline request, missing {1} timeline: {2}", handlerTag,
                         QString::fromLatin1(EnumName(type)).toLower(), request.url);
        return false;
    }
    for (const MediaType type : {MediaType::Video, MediaType::Music}) {
        if (!IsBehindItsEnd(*timelines.GetTimeline(type))) continue;
        TavuTrace::Error("[{0}] - Invalid timeline request, {1} time parameter > duration parameter", handlerTag,
                         QString::fromLatin1(EnumName(type)).toLower());
        return false;
    }
    return true;
}

/// What follows belongs to the main thread.

bool HasPage() {
    if (PageNavigation::Current()) return true;
    TavuTrace::Warning("[{0}] - Timeline request received while starting up", handlerTag);
    return false;
}

bool IsControlled(const QString& playerId) {
    const auto* players = PlayerSubscriptionManager::Current();
    const auto player = players ? players->Player() : nullptr;
    return player && player->id == playerId;
}

bool TryDisconnect(const QString& playerId, const TimelineDataContainer& farewell) {
    if (!IsControlled(playerId)) return false;
    TavuTrace::Info("[{0}] - Player {1} disconnected", handlerTag, playerId);
    LogExceptionIfFaulted(PlayerSubscriptionManager::Current()->DisconnectAsync(farewell));
    return true;
}

bool TryReceive(const QString& playerId, const TimelineDataContainer& timelines) {
    auto* players = PlayerSubscriptionManager::Current();
    if (!players || !players->ListensTo(playerId)) return false;
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes)
        if (const auto& timeline = timelines.GetTimeline(type); timeline && timeline->playState)
            TavuTrace::Debug("[{0}] - Player {1} reported {2} state for {3}", handlerTag, playerId,
                             EnumName(*timeline->playState), EnumName(type));
    players->Receive(playerId, timelines);
    return true;
}

}  // namespace

bool HttpTimelineRequestHandler::CanHandleRequest(const PathParser& path) const {
    return path.Segments().value(0) == ":" && path.Segments().value(1) == "timeline";
}

Async::Task<TavuHttpAnswer> HttpTimelineRequestHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token) {
    TavuTrace::Debug("[{0}] - Received {1} timeline request from {2}", handlerTag, ToText(request.method),
                     request.info.remoteAddress.toString());
    switch (request.method) {
        case HttpVerb::Get: co_return TavuHttpAnswer(co_await ReceiveProgressAsync(request));
        case HttpVerb::Post: co_return TavuHttpAnswer(co_await ReceiveTimelinesAsync(request));
        default:
            TavuTrace::Error("[{0}] - Invalid timeline method: {1}", handlerTag, ToText(request.method));
            co_return TavuHttpAnswer(400);
    }
}

Async::Task<int> HttpTimelineRequestHandler::ReceiveTimelinesAsync(TavuHttpRequest request) {
    const auto length = request.ContentLength();
    if (!length || *length < 1 || *length > largestTimelines) {
        TavuTrace::Error("[{0}] - Timeline request has invalid content length", handlerTag);
        co_return 400;
    }
    const QString playerId = QString::fromUtf8(request.headers.Get(TavuHeaders::XTavuClientIdentifier));
    if (playerId.isEmpty()) {
        TavuTrace::Error("[{0}] - Timeline request has no {1} header", handlerTag, TavuHeaders::XTavuClientIdentifier);
        co_return 400;
    }
    if (!co_await Async::RunAt(Async::Home::Main(), HasPage)) co_return 503;
    const auto timelines = ReadTimelines(request);
    if (!timelines) co_return 400;

    const bool isGoing = timelines->disconnected.value_or(false);
    if (!isGoing && !AreComplete(*timelines, request)) co_return 400;
    const bool isOurs = co_await Async::RunAt(Async::Home::Main(), [=] {
        return isGoing ? TryDisconnect(playerId, *timelines) : TryReceive(playerId, *timelines);
    });
    if (isOurs) co_return 200;
    TavuTrace::Error("[{0}] - Timeline request for unsubscribed server: {1}", handlerTag, playerId);
    co_return 404;
}

Async::Task<int> HttpTimelineRequestHandler::ReceiveProgressAsync(TavuHttpRequest request) {
    if (!MayUseLocalServer(request, *Preferences::Current())) {
        TavuTrace::Warning("[{0}] - rejecting external request: {1}", handlerTag, request.url);
        co_return 403;
    }
    const auto timeline = TimelineData::FromTimelineParameters(request.Query());
    if (!timeline) {
        TavuTrace::Error("[{0}] - Timeline request has invalid content", handlerTag);
        co_return 400;
    }
    if (timeline->key.isEmpty()) {
        TavuTrace::Error("[{0}] - Invalid timeline request, missing key parameter", handlerTag);
        co_return 400;
    }
    if (IsBehindItsEnd(*timeline)) {
        TavuTrace::Error("[{0}] - Invalid timeline request, time parameter > duration parameter", handlerTag);
        co_return 400;
    }
    const auto keep = [timeline = *timeline] {
        return LocalViewStateManager::Current()->SendSecondaryTimelineAsync(timeline);
    };
    if (co_await Async::RunAt(Async::Home::Main(), keep)) co_return 200;
    TavuTrace::Error("[{0}] - Failed to process timeline request", handlerTag);
    co_return 400;
}

}  // namespace Tavu
