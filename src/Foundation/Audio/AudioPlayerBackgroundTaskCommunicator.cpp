#include "AudioPlayerBackgroundTaskCommunicator.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto communicatorTag = "AudioPlayerBackgroundTaskCommunicator";
constexpr auto LongestWait = 9900ms;
constexpr int MostPings = 3;

bool IsTrue(const std::optional<QString>& value) {
    return value && value->compare(QLatin1StringView("True"), Qt::CaseInsensitive) == 0;
}

Async::Task<> GiveUpAsync(Async::Task<> limit, Async::Completion<bool> answer) {
    co_await limit;
    answer.Set(false);
}

}  // namespace

AudioPlayerBackgroundTaskCommunicator::AudioPlayerBackgroundTaskCommunicator(
    std::shared_ptr<BackgroundMediaPlayer> player, Async::Clock& clock)
    : player_(std::move(player)), clock_(clock) {
    using Player = BackgroundMediaPlayer;
    connect(player_.get(), &Player::messageReceivedFromBackground, this,
            &AudioPlayerBackgroundTaskCommunicator::OnMessageReceived);
    connect(player_.get(), &Player::disconnected, this, &AudioPlayerBackgroundTaskCommunicator::OnDisconnected);
}

Async::Task<bool> AudioPlayerBackgroundTaskCommunicator::TrySendMessageAsync(QString key, Text value, Start start) {
    ValueSet message{{key, std::move(value)}};
    if (!player_->IsConnected()) {
        if (AppLifetimeStatus::Current()->IsSuspending()) {
            TavuTrace::Verbose("[{0}] - Discarding keys {1} to send to background media player since app is suspending",
                               communicatorTag, key);
            co_return false;
        }
        if (!co_await player_->ConnectAsync(start)) co_return false;
    }
    const qint64 id = ++currentMessageId_;
    message.emplace_back("MessageId", QString::number(id, 16).toUpper());
    const Async::Completion<bool> answer;
    pending_.emplace(id, answer);
    TavuTrace::Debug("[{0}] - Sending keys {1} to background media player...", communicatorTag, key);
    bool isHeard = player_->SendMessageToBackground(message);
    if (isHeard) {
        Async::Scope wait(Token());
        LogExceptionIfFaulted(GiveUpAsync(clock_.DelayAsync(LongestWait, wait.Token()), answer));
        isHeard = co_await answer.Awaited(Token());
    }
    pending_.erase(id);
    if (isHeard)
        TavuTrace::Debug("[{0}] - Sent keys {1} to background media player successfully", communicatorTag, key);
    else TavuTrace::Error("[{0}] - The background media player did not answer {1}", communicatorTag, key);
    co_return isHeard;
}

Async::Task<bool> AudioPlayerBackgroundTaskCommunicator::EnsureBackgroundMediaPlayerIsSetupAsync(Start start) {
    for (int attempt = 1; attempt <= MostPings; ++attempt) {
        if (!co_await player_->ConnectAsync(start)) co_return false;
        if (co_await TrySendMessageAsync("TestConnectionToBackground", "")) {
            TavuTrace::Debug("[{0}] - Ping received from background task.", communicatorTag);
            co_return true;
        }
        TavuTrace::Debug("[{0}] - Ping was not received yet, {1}retrying.", communicatorTag,
                         attempt == MostPings ? "not " : "");
    }
    co_return false;
}

void AudioPlayerBackgroundTaskCommunicator::OnMessageReceived(const ValueSet& message) {
    TavuTrace::Verbose("[{0}] - Received message from background: {1}", communicatorTag, ToTraceString(message));
    std::optional<Async::Completion<bool>> answered;
    for (const auto& [key, value] : message) {
        if (key != "MessageId") continue;
        const auto pending = pending_.find(value.value_or(QString()).toLongLong(nullptr, 16));
        if (pending == pending_.end()) return;  // who asked has given up, and knows better by now
        answered = pending->second;
    }
    for (const auto& [key, value] : message) {
        if (key == "MessageId" || key == "MessageAcknowledged") continue;
        if (key == "PingResponse" || key == "ReceivedPlaylist") {
            isPlaylistWritten_ = IsTrue(value);
            TavuTrace::Info("[{0}] - Audio background task has playlist {1}", communicatorTag, isPlaylistWritten_);
        }
        if (key != "ReceivedPlaylist") emit messageReceived(key, value);
    }
    if (answered) answered->Set(true);
}

void AudioPlayerBackgroundTaskCommunicator::OnDisconnected() {
    TavuTrace::Debug("[{0}] - Lost connection to the background media player", communicatorTag);
    isPlaylistWritten_ = false;
    for (const auto& [id, answer] : pending_) answer.Set(false);
}

void AudioPlayerBackgroundTaskCommunicator::OnSuspending() {
    player_->SendMessageToBackground({{"AppStateChanged", "False"}});
    player_->Disconnect();
    OnDisconnected();
}

}  // namespace Tavu
