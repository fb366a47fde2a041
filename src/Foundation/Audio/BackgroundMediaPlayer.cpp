#include "BackgroundMediaPlayer.h"

#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Process/Process.h>

#include <QProcess>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log playerLog{"BackgroundMediaPlayer"};
constexpr auto programName = "tavu-audio";
constexpr auto LongestStart = 5s;
constexpr auto StartInterval = 10ms;

}  // namespace

QString BackgroundMediaPlayer::FindProgram() { return Platform::FindProgram(programName); }

Async::Task<bool> BackgroundMediaPlayer::ConnectAsync(Start start) {
    const auto held = co_await connecting_.Obtain(Token());
    if (IsConnected() || TryConnect()) co_return true;
    if (start == Start::Never || !StartProgram()) co_return false;
    for (const Time begin = clock_.Uptime(); clock_.Uptime() - begin < LongestStart;) {
        co_await clock_.DelayAsync(StartInterval, Token());
        if (!TryConnect()) continue;
        if (IsMuted()) SetMuted(true);
        co_return true;
    }
    playerLog.Error("{0} does not answer", program_);
    co_return false;
}

bool BackgroundMediaPlayer::TryConnect() {
    auto socket = std::make_unique<QLocalSocket>();
    socket->connectToServer(AudioLink::Address());
    if (socket->state() != QLocalSocket::ConnectedState) return false;
    link_ = std::make_unique<AudioLink>(socket.release());
    connect(link_.get(), &AudioLink::newsReceived, this, &BackgroundMediaPlayer::OnNewsReceived);
    connect(link_.get(), &AudioLink::closed, this, [this] {
        Disconnect();
        emit disconnected();
    });
    return link_->IsOpen();
}

bool BackgroundMediaPlayer::StartProgram() const {
    QProcess process;
    process.setProgram(program_);
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    if (!program_.isEmpty() && process.startDetached()) return true;
    playerLog.Error("{0} does not start: {1}", program_.isEmpty() ? programName : program_, process.errorString());
    return false;
}

void BackgroundMediaPlayer::Disconnect() {
    if (link_) {
        link_->disconnect(this);
        link_.release()->deleteLater();  // the link may be emitting a signal just now
    }
    SetStatus({.isMuted = IsMuted()});
}

void BackgroundMediaPlayer::OnNewsReceived(const AudioNews::Any& news, qint64 id) {
    if (const auto* status = std::get_if<AudioPlayerStatus>(&news)) SetStatus(*status);
    emit newsReceived(news, id);
}

void BackgroundMediaPlayer::SetStatus(const AudioPlayerStatus& status) {
    status_ = status;
    toldAt_ = clock_.Uptime();
    emit statusChanged();
}

BackgroundMediaPlayer::Time BackgroundMediaPlayer::Position() const {
    if (State() != AudioPlayerStatus::State::Playing) return status_.position;
    const Time position = status_.position + (clock_.Uptime() - toldAt_);
    return status_.duration > 0ms ? std::min(position, status_.duration) : position;
}

void BackgroundMediaPlayer::SetPosition(Time position) {
    position = std::max(position, 0ms);  // a negative position would count from the end
    if (status_.duration > 0ms) position = std::min(position, status_.duration);
    status_.position = position;
    toldAt_ = clock_.Uptime();
    Send(AudioRequest::SetPosition{position});
}

void BackgroundMediaPlayer::SetMuted(bool isMuted) {
    status_.isMuted = isMuted;
    Send(AudioRequest::SetMuted{isMuted});
}

void BackgroundMediaPlayer::Shutdown() {
    if (IsConnected() || TryConnect()) link_->SendEnd();
    LogExceptionIfFaulted(AudioLink::EndOtherVersionsAsync({}));
}

bool BackgroundMediaPlayer::Send(const AudioRequest::Any& request, qint64 id) {
    if (!IsConnected()) return false;
    link_->Send(request, id);
    return true;
}

}  // namespace Tavu
