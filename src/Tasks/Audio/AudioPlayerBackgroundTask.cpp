#include "AudioPlayerBackgroundTask.h"

#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Storage/FileLock.h>

#include <QFile>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto taskTag = "AudioPlayerBackgroundTask";
constexpr auto LongestSilence = 5min;

QString ToText(bool value) { return value ? QStringLiteral("True") : QStringLiteral("False"); }

}  // namespace

void AudioPlayerBackgroundTask::Question::Answer(const QString& key, const std::optional<QString>& value) {
    const auto id = std::exchange(id_, {});
    if (id && from_) from_->Send(ValueSet{{key, value}, {"MessageId", id}});
}

Async::Task<> AudioPlayerBackgroundTask::RunAsync(Process* process, std::stop_token token) {
    // Two that play at once would please nobody.
    const Platform::FileLock alone(AudioLink::Address() + ".lock", 0ms);
    if (alone.IsTaken()) co_return;

    desktop_.emplace("tavu.music");
    player_ = AudioPlayer::Make(options_);
    player_->SetVolume(process->preferences->MusicPlayerVolume() / 100.0);
    controller_ = Async::Make<AudioPlayerController>(*process, *player_, *desktop_);
    connect(&*desktop_, &Platform::MediaControls::pressed, this, &AudioPlayerBackgroundTask::OnButtonPressed);
    connect(player_.get(), &AudioPlayer::statusChanged, this, &AudioPlayerBackgroundTask::OnStatusChanged);
    connect(controller_.get(), &AudioPlayerController::told, this, &AudioPlayerBackgroundTask::Tell);
    if (!Listen()) co_return;
    LogExceptionIfFaulted(process->RestoreAsync());
    EndWhenIdle();

    co_await over_.Awaited(token).Ended();
    controller_->SavePosition();
    server_.close();
    links_.clear();
    controller_.reset();
    player_->disconnect(this);  // its last work may outlive this
    player_.reset();
    desktop_.reset();
}

bool AudioPlayerBackgroundTask::Listen() {
    QFile::remove(AudioLink::Address());  // of one that was killed
    server_.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server_, &QLocalServer::newConnection, this, &AudioPlayerBackgroundTask::OnConnected);
    if (server_.listen(AudioLink::Address())) return true;
    TavuTrace::Error("[{0}] - Nobody can connect: {1}", taskTag, server_.errorString());
    return false;
}

void AudioPlayerBackgroundTask::OnConnected() {
    while (QLocalSocket* socket = server_.nextPendingConnection()) {
        AudioLink* link = links_.emplace_back(std::make_unique<AudioLink>(socket)).get();
        connect(link, &AudioLink::commanded, this, &AudioPlayerBackgroundTask::OnCommand);
        connect(link, &AudioLink::received, this, [this, link](const ValueSet& message) {
            const auto id = std::ranges::find(message, "MessageId", &ValueSet::value_type::first);
            const auto question = std::make_shared<Question>(*link, id == message.end() ? std::nullopt : id->second);
            LogExceptionIfFaulted(OnMessageAsync(message, question));
        });
        connect(link, &AudioLink::closed, this, [this, link] {
            const auto found = std::ranges::find(links_, link, &std::unique_ptr<AudioLink>::get);
            if (found == links_.end()) return;
            found->release()->deleteLater();  // it is telling this just now
            links_.erase(found);
            EndWhenIdle();
        });
        link->Send(player_->Status());
    }
    EndWhenIdle();
}

void AudioPlayerBackgroundTask::OnCommand(const AudioPlayerCommand& command) {
    using enum AudioPlayerCommand::Kind;
    switch (command.kind) {
        case Play: return controller_->Play();
        case Pause: return controller_->Pause();
        case SetPosition: return player_->SetPosition(std::chrono::milliseconds(qint64(command.value)));
        case SetVolume: return player_->SetVolume(command.value);
        case SetMuted: return player_->SetMuted(command.value != 0);
        case Shutdown: over_.Set();
    }
}

Async::Task<> AudioPlayerBackgroundTask::OnMessageAsync(ValueSet message, std::shared_ptr<Question> question) {
    TavuTrace::Info("[{0}] - Message received from foreground: {1}", taskTag, ToTraceString(message));
    for (const auto& [key, text] : message) {
        const QString value = text.value_or(QString());
        const auto answerPlaylist = [&](bool isLoaded) {
            if (isLoaded) question->Answer("ReceivedPlaylist", ToText(true));
            else
                question->Answer("ErrorProcessPlaylistFailed",
                                 tr("Unable to read playlist from foreground application"));
        };
        if (key == "MessageId") continue;
        if (!controller_) co_return;  // the end has come meanwhile
        if (key == "TestConnectionToBackground") {
            question->Answer("PingResponse", ToText(controller_->HasPlaylist()));
        } else if (key == "GetPlayQueue") {
            question->Answer("PlayQueue", controller_->PlayQueueXml());
        } else if (key == "PlaylistPlay") {
            ReportClick({.action = "play", .page = "system", .type = "music"});
            answerPlaylist(co_await controller_->PlayPlaylistAsync(value));
        } else if (key == "PlaylistChange" || key == "InitialPlaylistSetup") {
            answerPlaylist(co_await controller_->ProcessNewPlaylistDefinitionAsync(value));
        } else if (key == "SkipNext") {
            ReportClick({.action = "skipnext", .page = "system", .type = "music"});
            LogExceptionIfFaulted(controller_->PlayNextTrackAsync(AudioPlayerController::Force::Yes));
        } else if (key == "SkipPrevious") {
            ReportClick({.action = "skipprevious", .page = "system", .type = "music"});
            LogExceptionIfFaulted(controller_->PlayPreviousTrackAsync());
        } else if (key == "SessionTerminated") {
            LogExceptionIfFaulted(controller_->RestartTrackAsync());
            if (const QString track = controller_->CurrentTrackXml(); !track.isEmpty())
                question->Answer("CurrentTrack", track);
        } else if (key == "AccountLocked") {
            isLocked_ = value == "True";
        } else if (key == "AppStateChanged") {
            const QString track = controller_->CurrentTrackXml();
            if (value.compare("True", Qt::CaseInsensitive) != 0 || track.isEmpty()) continue;
            question->Answer("CurrentTrack", track);
            Tell("CurrentStateChanged", QString::fromLatin1(EnumName(player_->Status().state)));
        } else {
            Invariant::Assert(false, "'" + key.toStdString() + "' is an unknown value");
        }
    }
}

void AudioPlayerBackgroundTask::OnButtonPressed(Platform::MediaControls::Button button) {
    using enum Platform::MediaControls::Button;
    if (button == PlayPause) button = player_->Status().IsPlaying() ? Pause : Play;
    TavuTrace::Info("[{0}] - System tray button pressed: {1}", taskTag, EnumName(button));
    // Nobody begins the music of a user who has not entered his PIN.
    if (isLocked_ && (button == Play || button == Next || button == Previous)) return;
    switch (button) {
        case Play: return controller_->Play();
        case Next: return LogExceptionIfFaulted(controller_->PlayNextTrackAsync(AudioPlayerController::Force::Yes));
        case Previous: return LogExceptionIfFaulted(controller_->PlayPreviousTrackAsync());
        default: return controller_->Pause();
    }
}

void AudioPlayerBackgroundTask::Tell(const QString& key, const QString& value) {
    for (const auto& link : links_) link->Send(ValueSet{{key, value}});
}

void AudioPlayerBackgroundTask::OnStatusChanged() {
    for (const auto& link : links_) link->Send(player_->Status());
    EndWhenIdle();
}

void AudioPlayerBackgroundTask::EndWhenIdle() {
    idle_.End();
    if (links_.empty() && !player_->Status().IsPlaying()) LogExceptionIfFaulted(EndLaterAsync(idle_.Begin()));
}

Async::Task<> AudioPlayerBackgroundTask::EndLaterAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(LongestSilence, token);
    TavuTrace::Info("[{0}] - Nobody needs music any more", taskTag);
    over_.Set();
}

}  // namespace Tavu
