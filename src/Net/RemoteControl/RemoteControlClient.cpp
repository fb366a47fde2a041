#include "RemoteControlClient.h"

#include <Net/Http/TavuHeaders.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Services/Resources.h>
#include <Net/Timelines/TimelineData.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Invariant.h>

#include <cmath>

namespace TavuNet {

namespace {

/// Three timelines with their items need a few kilobytes.
constexpr qint64 largestPollAnswer = 256 << 10;

}  // namespace

// Requests.

Async::Task<TavuClient::Response> RemoteControlClient::PerformRequestAsync(
    QString command, QueryStringBuilder parameters, qint64 commandId, std::optional<MediaType> type,
    std::chrono::milliseconds timeout, std::stop_token token) {
    const auto client = TavuClient::FromDevice(player_, timeout);
    if (!client) throw TavuException(Resources::GetString("UnableToSendRemoteCommand"));
    parameters.Set("commandID", QString::number(commandId));
    if (type) parameters.Set("type", QString::fromLatin1(EnumName(*type)).toLower());
    const HeaderTable headers{{TavuHeaders::XTavuTargetClientIdentifier, player_->id.toUtf8()}};
    co_return co_await client->SendAsync(HttpVerb::Get, "/player/" + command + parameters.ToString(),
                                         {.headers = headers}, token);
}

Async::Task<> RemoteControlClient::SendCommandAsync(QString command, QueryStringBuilder parameters, qint64 commandId,
                                                    std::optional<MediaType> type) {
    const auto response = co_await PerformRequestAsync(command, parameters, commandId, type, timeout_);
    co_await response->ThrowIfUnsuccessfulAsync();
}

Async::Task<qint64> RemoteControlClient::SendCommandAsync(QString command, QueryStringBuilder parameters) {
    const qint64 commandId = GetNextCommandId();
    co_await SendCommandAsync(command, parameters, commandId, {});
    co_return commandId;
}

// Commands for what is playing.

Async::Task<> RemoteControlClient::SendPlaybackCommandAsync(const QString& command, qint64 commandId,
                                                            const QueryStringBuilder& parameters) {
    return SendCommandAsync("playback/" + command, parameters, commandId, mediaType_);
}

Async::Task<> RemoteControlClient::SeekToAsync(Time offset, qint64 commandId) {
    const auto milliseconds = std::chrono::round<std::chrono::milliseconds>(offset).count();
    return SendPlaybackCommandAsync("seekTo", commandId, {{"offset", QString::number(milliseconds)}});
}

Async::Task<> RemoteControlClient::SkipToAsync(const QString& key, qint64 commandId) {
    return SendPlaybackCommandAsync("skipTo", commandId, {{"key", key}});
}

Async::Task<> RemoteControlClient::SetShuffleAsync(bool isShuffled, qint64 commandId) {
    return SendPlaybackCommandAsync("setParameters", commandId, {{"shuffle", ToTavuBoolean(isShuffled)}});
}

Async::Task<> RemoteControlClient::SetRepeatAsync(RepeatType repeat, qint64 commandId) {
    Invariant::Assert(repeat != RepeatType::Next, "a player is told which mode it shall be in");
    return SendPlaybackCommandAsync("setParameters", commandId,
                                    {{"repeat", QString::number(static_cast<int>(repeat))}});
}

Async::Task<> RemoteControlClient::SetVolumeAsync(double volume, qint64 commandId) {
    return SendPlaybackCommandAsync("setParameters", commandId,
                                    {{"volume", QString::number(std::lrint(volume * 100))}});
}

Async::Task<> RemoteControlClient::RefreshPlayQueueAsync(int playQueueId, qint64 commandId) {
    return SendPlaybackCommandAsync("refreshPlayQueue", commandId, {{"playQueueID", QString::number(playQueueId)}});
}

// Timelines.

Async::Task<> RemoteControlClient::SubscribeAsync(quint16 port, qint64 commandId) {
    return SendCommandAsync("timeline/subscribe", {{"protocol", "http"}, {"port", QString::number(port)}}, commandId,
                            {});
}

Async::Task<qint64> RemoteControlClient::UnsubscribeAsync() { return SendCommandAsync("timeline/unsubscribe", {}); }

Async::Task<TimelineDataContainer> RemoteControlClient::PollAsync(Container container, QueryStringBuilder parameters,
                                                                  qint64 commandId) {
    const auto response = co_await PerformRequestAsync("timeline/poll", parameters, commandId, {}, timeout_);
    const QByteArray text = co_await response->ReadShortContentAsync(largestPollAnswer);
    try {
        co_return TimelineDataContainer::FromXml(text, container.get());
    } catch (const XmlException& failure) {  // the body of a refusal is no timeline, either
        throw TavuException(QString::fromUtf8(failure.what()));
    }
}

}  // namespace TavuNet
