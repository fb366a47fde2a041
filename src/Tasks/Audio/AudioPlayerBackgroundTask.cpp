#include "AudioPlayerBackgroundTask.h"

#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Storage/FileLock.h>

#include <QFile>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log taskLog{"AudioPlayerBackgroundTask"};
constexpr auto LongestSilence = 5min;
/// How long to wait for another player that was told to end, and still has to close its sound device.
constexpr auto LongestEnd = 3s;

}  // namespace

void AudioPlayerBackgroundTask::Question::Answer(const AudioNews::Any& answer) {
    const qint64 id = std::exchange(id_, 0);
    if (id && from_) from_->Send(answer, id);
}

Async::Task<> AudioPlayerBackgroundTask::AnswerAsync(Asked question, Async::Task<bool> loading) {
    const bool isLoaded = co_await loading;
    question->Answer(isLoaded ? AudioNews::Any(AudioNews::ReceivedPlaylist{})
                              : AudioNews::ErrorProcessPlaylistFailed{});
}

Async::Task<> AudioPlayerBackgroundTask::RunAsync(Process* process, std::stop_token token) {
    // Only one process plays at a time.
    const Platform::FileLock alone(AudioLink::LockFile(), LongestEnd);
    if (alone.IsTaken()) co_return;

    desktop_ = std::make_shared<Platform::MediaControls>("tavu.music");
    desktop_->GiveWayTo("tavu");  // the window shows a film there, or what another player plays
    player_ = AudioPlayer::Make(options_);
    player_->SetVolume(process->preferences->MusicPlayerVolume() / 100.0);
    controller_ = Async::Make<AudioPlayerController>(*process, player_, desktop_);
    connect(desktop_.get(), &Platform::MediaControls::pressed, this, &AudioPlayerBackgroundTask::OnButtonPressed);
    connect(desktop_.get(), &Platform::MediaControls::seekRequested, this, [this](auto position) {
        if (!isLocked_) player_->SetPosition(position);
    });
    connect(desktop_.get(), &Platform::MediaControls::volumeRequested, this, [this, process](double volume) {
        if (isLocked_) return;
        const int percent = qRound(volume * 100);
        process->preferences->MusicPlayerVolume.Set(double(percent));  // the window's slider follows this
        player_->SetVolume(percent / 100.0);
        if (percent > 0) player_->SetMuted(false);  // the user wants to hear the chosen volume
    });
    connect(player_.get(), &AudioPlayer::statusChanged, this, &AudioPlayerBackgroundTask::OnStatusChanged);
    connect(controller_.get(), &AudioPlayerController::newsReady, this, &AudioPlayerBackgroundTask::Tell);
    if (!Listen()) co_return;
    LogExceptionIfFaulted(process->RestoreAsync());
    EndWhenIdle();

    co_await over_.Awaited(token).Ended();
    controller_->SavePosition();
    server_.close();
    links_.clear();
    player_->disconnect(this);  // the player's last work may outlive this object
    player_->GiveUp();          // the controller's last work, too, and it keeps the player
    controller_.reset();
    player_.reset();
    desktop_.reset();
}

bool AudioPlayerBackgroundTask::Listen() {
    QFile::remove(AudioLink::Address());  // left behind by a process that was killed
    server_.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server_, &QLocalServer::newConnection, this, &AudioPlayerBackgroundTask::OnConnected);
    if (server_.listen(AudioLink::Address())) return true;
    taskLog.Error("Nobody can connect: {0}", server_.errorString());
    return false;
}

void AudioPlayerBackgroundTask::OnConnected() {
    while (QLocalSocket* socket = server_.nextPendingConnection()) {
        AudioLink* link = links_.emplace_back(std::make_unique<AudioLink>(socket)).get();
        connect(link, &AudioLink::endRequested, this, [this] { over_.Set(); });
        connect(link, &AudioLink::requested, this, [this, link](const AudioRequest::Any& request, qint64 id) {
            if (!controller_) return;  // the process is ending
            taskLog.Info("Message received from foreground: {0}", ToTraceString(request, id));
            const auto question = std::make_shared<Question>(*link, id);
            std::visit([&](const auto& each) { Do(each, question); }, request);
        });
        connect(link, &AudioLink::closed, this, [this, link] {
            const auto found = std::ranges::find(links_, link, &std::unique_ptr<AudioLink>::get);
            if (found == links_.end()) return;
            found->release()->deleteLater();  // the link is emitting a signal just now
            links_.erase(found);
            EndWhenIdle();
        });
        link->Send(player_->Status());
    }
    EndWhenIdle();
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::TestConnectionToBackground&, const Asked& question) {
    question->Answer(AudioNews::PingResponse{controller_->HasPlaylist()});
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::PlaylistPlay& playlist, const Asked& question) {
    ReportClick({.action = "play", .page = "system", .type = "music"});
    LogExceptionIfFaulted(AnswerAsync(question, controller_->PlayPlaylistAsync(playlist)));
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::PlaylistChange& playlist, const Asked& question) {
    LogExceptionIfFaulted(AnswerAsync(question, controller_->ProcessNewPlaylistDefinitionAsync(playlist)));
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::InitialPlaylistSetup& playlist, const Asked& question) {
    LogExceptionIfFaulted(AnswerAsync(question, controller_->ProcessNewPlaylistDefinitionAsync(playlist)));
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::GetPlayQueue&, const Asked& question) {
    if (const auto queue = controller_->ServerQueue()) question->Answer(AudioNews::PlayQueue{ToState(*queue)});
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::SkipNext&, const Asked&) {
    ReportClick({.action = "skipnext", .page = "system", .type = "music"});
    LogExceptionIfFaulted(controller_->PlayNextTrackAsync(AudioPlayerController::Force::Yes));
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::SkipPrevious&, const Asked&) {
    ReportClick({.action = "skipprevious", .page = "system", .type = "music"});
    LogExceptionIfFaulted(controller_->PlayPreviousTrackAsync());
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::SessionTerminated&, const Asked& question) {
    LogExceptionIfFaulted(controller_->RestartTrackAsync());
    if (const auto track = controller_->Current()) question->Answer(*track);
}

void AudioPlayerBackgroundTask::Do(const AudioRequest::AppStateChanged& state, const Asked& question) {
    if (const auto track = controller_->Current(); track && state.isActive) question->Answer(*track);
}

void AudioPlayerBackgroundTask::OnButtonPressed(Platform::MediaControls::Button button) {
    using enum Platform::MediaControls::Button;
    if (button == PlayPause) button = player_->Status().IsPlaying() ? Pause : Play;
    taskLog.Info("System tray button pressed: {0}", EnumName(button));
    // While the account is locked, media keys cannot start the user's music.
    if (isLocked_ && (button == Play || button == Next || button == Previous)) return;
    if (button == Play) return controller_->Play();
    if (button == Pause) return controller_->Pause();
    if (!links_.empty()) return Tell(AudioNews::ButtonPressed{button});
    switch (button) {
        case Next: return LogExceptionIfFaulted(controller_->PlayNextTrackAsync(AudioPlayerController::Force::Yes));
        case Previous: return LogExceptionIfFaulted(controller_->PlayPreviousTrackAsync());
        default: return controller_->Pause();
    }
}

void AudioPlayerBackgroundTask::Tell(const AudioNews::Any& news) {
    for (const auto& link : links_) link->Send(news);
}

void AudioPlayerBackgroundTask::OnStatusChanged() {
    Tell(player_->Status());
    EndWhenIdle();
}

void AudioPlayerBackgroundTask::EndWhenIdle() {
    idle_.End();
    if (links_.empty() && !player_->Status().IsPlaying()) LogExceptionIfFaulted(EndLaterAsync(idle_.Begin()));
}

Async::Task<> AudioPlayerBackgroundTask::EndLaterAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(LongestSilence, token);
    taskLog.Info("Nobody needs music any more");
    over_.Set();
}

}  // namespace Tavu
