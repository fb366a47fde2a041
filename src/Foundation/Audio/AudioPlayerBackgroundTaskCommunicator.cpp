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

Async::Task<> GiveUpAsync(Async::Task<> limit, Async::Completion<bool> answer) {
    co_await limit;
    answer.Set(false);
}

}  // namespace

AudioPlayerBackgroundTaskCommunicator::AudioPlayerBackgroundTaskCommunicator(
    std::shared_ptr<BackgroundMediaPlayer> player, Async::Clock& clock)
    : player_(std::move(player)), clock_(clock) {
    using Player = BackgroundMediaPlayer;
    connect(player_.get(), &Player::told, this, &AudioPlayerBackgroundTaskCommunicator::OnMessageReceived);
    connect(player_.get(), &Player::disconnected, this, &AudioPlayerBackgroundTaskCommunicator::OnDisconnected);
}

Async::Task<bool> AudioPlayerBackgroundTaskCommunicator::TrySendMessageAsync(AudioRequest::Any request, Start start) {
    if (!player_->IsConnected()) {
        if (AppLifetimeStatus::Current()->IsSuspending()) {
            TavuTrace::Verbose("[{0}] - Discarding keys {1} to send to background media player since app is suspending",
                               communicatorTag, NameOf(request));
            co_return false;
        }
        if (!co_await player_->ConnectAsync(start)) co_return false;
    }
    const qint64 id = ++currentMessageId_;
    const Async::Completion<bool> answer;
    pending_.emplace(id, answer);
    TavuTrace::Debug("[{0}] - Sending keys {1} to background media player...", communicatorTag, NameOf(request));
    bool isHeard = player_->Send(request, id);
    if (isHeard) {
        Async::Scope wait(Token());
        LogExceptionIfFaulted(GiveUpAsync(clock_.DelayAsync(LongestWait, wait.Token()), answer));
        isHeard = co_await answer.Awaited(Token());
    }
    pending_.erase(id);
    if (isHeard)
        TavuTrace::Debug("[{0}] - Sent keys {1} to background media player successfully", communicatorTag,
                         NameOf(request));
    else TavuTrace::Error("[{0}] - The background media player did not answer {1}", communicatorTag, NameOf(request));
    co_return isHeard;
}

Async::Task<bool> AudioPlayerBackgroundTaskCommunicator::EnsureBackgroundMediaPlayerIsSetupAsync(Start start) {
    for (int attempt = 1; attempt <= MostPings; ++attempt) {
        if (!co_await player_->ConnectAsync(start)) co_return false;
        if (co_await TrySendMessageAsync(AudioRequest::TestConnectionToBackground{})) {
            TavuTrace::Debug("[{0}] - Ping received from background task.", communicatorTag);
            co_return true;
        }
        TavuTrace::Debug("[{0}] - Ping was not received yet, {1}retrying.", communicatorTag,
                         attempt == MostPings ? "not " : "");
    }
    co_return false;
}

void AudioPlayerBackgroundTaskCommunicator::OnMessageReceived(const AudioNews::Any& news, qint64 id) {
    TavuTrace::Verbose("[{0}] - Received message from background: {1}", communicatorTag, ToTraceString(news, id));
    const auto pending = pending_.find(id);
    if (id && pending == pending_.end()) return;  // who asked has given up, and knows better by now
    const auto answered = id ? std::optional(pending->second) : std::nullopt;
    const auto* response = std::get_if<AudioNews::PingResponse>(&news);
    if (response || std::holds_alternative<AudioNews::ReceivedPlaylist>(news)) {
        isPlaylistWritten_ = !response || response->hasPlaylist;
        TavuTrace::Info("[{0}] - Audio background task has playlist {1}", communicatorTag, isPlaylistWritten_);
    }
    emit messageReceived(news);
    if (answered) answered->Set(true);
}

void AudioPlayerBackgroundTaskCommunicator::OnDisconnected() {
    TavuTrace::Debug("[{0}] - Lost connection to the background media player", communicatorTag);
    isPlaylistWritten_ = false;
    for (const auto& [id, answer] : pending_) answer.Set(false);
}

void AudioPlayerBackgroundTaskCommunicator::OnSuspending() {
    player_->Send(AudioRequest::AppStateChanged{false});
    player_->Disconnect();
    OnDisconnected();
}

}  // namespace Tavu
