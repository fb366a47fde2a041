#include "StallReason.h"

#include <Foundation/Playback/PlayerError.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

enum class BufferUnderflowReason { SlowConnection, SlowTranscode, SlowMachine };

/// Whether the server converts the video more slowly than it plays, though the conversion is not throttled.
bool IsSlow(const TavuContainer& session) {
    if (session.Children().empty()) return false;
    const TavuItem& job = *session.Children().front();
    return job.Type() == TavuItemType::TranscodeSession && !job.GetBoolean("throttled") && job.Has("speed") &&
           job.Get<double>("speed") < 1;
}

Async::Task<BufferUnderflowReason> DetermineBufferUnderflowReasonAsync(std::shared_ptr<VideoPlayerPageDataSource> data,
                                                                       TavuClient::Pointer client,
                                                                       std::stop_token token) {
    const bool isLimited = data->IsQualityLimitationActive();
    const auto itemClient = TavuClient::FromItem(*data->GetItem());
    const QString session = data->videoTranscodeSessionId;
    try {
        if (!session.isEmpty() &&
            IsSlow(*co_await client->GetContainerAsync("/transcode/sessions/" + EscapeDataString(session), token)))
            co_return BufferUnderflowReason::SlowTranscode;
    } catch (const TavuException&) {
        videoLog.Failed("getting transcode session details");
    }
    if (isLimited) co_return BufferUnderflowReason::SlowConnection;
    // A player buffers only while data are missing. When they come from this device, the device itself is too slow.
    const bool isHere = IsSelfServer(itemClient->Address());
    co_return isHere ? BufferUnderflowReason::SlowMachine : BufferUnderflowReason::SlowConnection;
}

}  // namespace

Async::Task<QString> DescribeStallAsync(std::shared_ptr<VideoPlayerPageDataSource> data, PartPlaybackContext part,
                                        std::stop_token token) {
    const auto asked = part.client ? part.client->Server() : nullptr;
    const auto server = asked ? TavuServerManager::Current()->FindServer(asked->id) : nullptr;
    if (server && !server->IsSelf() && !co_await server->IsReachableAsync(token)) {
        Async::ThrowIfCanceled(token);
        co_return PlayerError{PlayerError::Cause::ConnectionLost}.Reason(server->name);
    }
    const auto reason = co_await DetermineBufferUnderflowReasonAsync(data, part.client, token);
    const PartDecision& decision = part.Decision();
    const auto qualities = VideoQuality::Qualities();
    const int quality = decision.videoQuality ? decision.videoQuality->quality : 99;
    switch (reason) {
        case BufferUnderflowReason::SlowConnection:
            co_return QObject::tr("Your connection to the server is not fast enough to stream this video.") + '\n' +
                (quality > qualities.back().quality ? QObject::tr("Check your network or try a lower quality.")
                                                    : QObject::tr("Check your network."));
        case BufferUnderflowReason::SlowTranscode: {
            QString text = QObject::tr("The server is not powerful enough to convert this video for smooth playback.");
            if (!decision.CanRemuxVideo() && quality < qualities.front().quality)
                text += '\n' + QObject::tr("Try playing the original quality.");
            co_return text;
        }
        case BufferUnderflowReason::SlowMachine: break;
    }
    co_return QObject::tr("We are having trouble playing this video.") + '\n' +
        QObject::tr("Please check your playback setup.");
}

}  // namespace Tavu
