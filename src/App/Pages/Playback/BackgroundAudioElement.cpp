#include "BackgroundAudioElement.h"

#include <Net/Http/Proxies.h>
#include <Net/Http/RequestRules.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <cmath>

namespace Tavu {

using namespace std::chrono_literals;

namespace {

constexpr TavuNet::Log themeLog{"BackgroundAudioFacet"};

}  // namespace

BackgroundAudioElement::BackgroundAudioElement() {
    connect(&fading_, &QVariantAnimation::valueChanged, this,
            [this](const QVariant& present) { SetVolume(present.toDouble()); });
    connect(&fading_, &QVariantAnimation::finished, this, [this] {
        themeLog.Verbose("Volume faded {0} to {1}", isPlaying_ ? "up" : "down", volume_);
        if (isPlaying_) return;
        themeLog.Verbose("Stopping foreground-only player");
        mpv_->Command({"stop"});
    });
}

void BackgroundAudioElement::Play(const QUrl& address, double volume) {
    if (Token().stop_requested()) return;  // a page may finish loading after the shell is closed
    isPlaying_ = true;
    TavuNet::LogExceptionIfFaulted(PlayAsync(address, volume, run_.Begin()));
}

Async::Task<> BackgroundAudioElement::PlayAsync(QUrl address, double volume, std::stop_token run) {
    try {
        co_await TavuNet::CheckNameAsync(TavuNet::ReferrerAt(address), address, run);
        if (!mpv_) {
            mpv_ = co_await Platform::Mpv::StartAsync({{"vid", "no"}});
            connect(mpv_.get(), &Platform::Mpv::eventReceived, this, [this](const mpv_event& event) {
                if (event.event_id == MPV_EVENT_END_FILE) OnEnd(*static_cast<mpv_event_end_file*>(event.data));
            });
        }
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (TavuNet::IsOperationCanceledException(exception)) throw;
        themeLog.Failed(exception, "playing foreground-only audio");
        isPlaying_ = false;
        co_return;
    }
    themeLog.Debug("Playing foreground-only audio at {0}", address.toString());
    fading_.stop();
    SetVolume(0);
    mpv_->Load(address, TavuNet::RouteTo(address), {});
    Fade(volume, 1500ms);
}

/// The player also reports the end of a piece that another one has replaced. That says nothing about the new one.
void BackgroundAudioElement::OnEnd(const mpv_event_end_file& end) {
    if (end.reason != MPV_END_FILE_REASON_STOP) isPlaying_ = false;
}

void BackgroundAudioElement::SetVolume(double volume) {
    volume_ = volume;
    // libmpv's volume is cubic: 50 % is an eighth of the amplitude.
    if (mpv_) mpv_->Set("volume", QByteArray::number(std::cbrt(volume) * 100));
}

void BackgroundAudioElement::FadeOut() {
    run_.End();
    if (std::exchange(isPlaying_, false) && mpv_) Fade(0, 1s);
}

void BackgroundAudioElement::Fade(double volume, std::chrono::milliseconds time) {
    fading_.stop();
    fading_.setStartValue(volume_);
    fading_.setEndValue(volume);
    fading_.setDuration(int(time.count()));
    fading_.start();
}

}  // namespace Tavu
