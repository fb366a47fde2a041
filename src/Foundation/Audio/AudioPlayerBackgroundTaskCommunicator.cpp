#include "AudioPlayerBackgroundTaskCommunicator.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log communicatorLog{"AudioPlayerBackgroundTaskCommunicator"};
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
    connect(player_.get(), &Player::newsReceived, this, &AudioPlayerBackgroundTaskCommunicator::OnMessageReceived);
    connect(player_.get(), &Player::disconnected, this, &AudioPlayerBackgroundTaskCommunicator::OnDisconnected);
}

Async::Task<bool> AudioPlayerBackgroundTaskCommunicator::TrySendMessageAsync(AudioRequest::Any request, Start start) {
    if (!player_->IsConnected()) {
        if (AppLifetimeStatus::Current()->IsSuspending()) {
            communicatorLog.Verbose("Discarding keys {0} to send to background media player since app is suspending",
                                    NameOf(request));
            co_return false;
        }
        if (!co_await player_->ConnectAsync(start)) co_return false;
    }
    const qint64 id = ++currentMessageId_;
    const Async::Completion<bool> answer;
    pending_.emplace(id, answer);
    communicatorLog.Debug("Sending keys {0} to background media player...", NameOf(request));
    bool isHeard = player_->Send(request, id);
    if (isHeard) {
        Async::Scope wait(Token());
        LogExceptionIfFaulted(GiveUpAsync(clock_.DelayAsync(LongestWait, wait.Token()), answer));
        isHeard = co_await answer.Awaited(Token());
    }
    pending_.erase(id);
    if (isHeard) communicatorLog.Debug("Sent keys {0} to background media player successfully", NameOf(request));
    else communicatorLog.Error("The background media player did not answer {0}", NameOf(request));
    co_return isHeard;
}

Async::Task<bool> AudioPlayerBackgroundTaskCommunicator::EnsureBackgroundMediaPlayerIsSetupAsync(Start start) {
    for (int attempt = 1; attempt <= MostPings; ++attempt) {
        if (!co_await player_->ConnectAsync(start)) co_return false;
        if (co_await TrySendMessageAsync(AudioRequest::TestConnectionToBackground{})) {
            communicatorLog.Debug("Ping received from background task.");
            co_return true;
        }
        communicatorLog.Debug("Ping was not received yet, {0}retrying.", attempt == MostPings ? "not " : "");
    }
    co_return false;
}

void AudioPlayerBackgroundTaskCommunicator::OnMessageReceived(const AudioNews::Any& news, qint64 id) {
    communicatorLog.Verbose("Received message from background: {0}", ToTraceString(news, id));
    const auto pending = pending_.find(id);
    if (id && pending == pending_.end()) return;  // the answer came too late: its sender has given up
    const auto answered = id ? std::optional(pending->second) : std::nullopt;
    const auto* response = std::get_if<AudioNews::PingResponse>(&news);
    if (response || std::holds_alternative<AudioNews::ReceivedPlaylist>(news)) {
        isPlaylistWritten_ = !response || response->hasPlaylist;
        communicatorLog.Info("Audio background task has playlist {0}", isPlaylistWritten_);
    }
    emit messageReceived(news);
    if (answered) answered->Set(true);
}

void AudioPlayerBackgroundTaskCommunicator::OnDisconnected() {
    communicatorLog.Debug("Lost connection to the background media player");
    isPlaylistWritten_ = false;
    for (const auto& [id, answer] : pending_) answer.Set(false);
}

void AudioPlayerBackgroundTaskCommunicator::OnSuspending() {
    player_->Send(AudioRequest::AppStateChanged{false});
    player_->Disconnect();
    OnDisconnected();
}

}  // namespace Tavu
