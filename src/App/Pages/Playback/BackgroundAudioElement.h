#pragma once

#include <Async/Scope.h>
#include <Platform/Media/Mpv.h>
#include <Platform/Process/ProcessWide.h>

#include <QVariantAnimation>

namespace Tavu {

/// Plays background music for the pages, such as the theme of a show, one piece at a time. Fades it in and out. The
/// shell owns the only instance. Main thread only.
class BackgroundAudioElement : public QObject,
                               public Async::Object,
                               public Platform::ProcessWide<BackgroundAudioElement> {
public:
    BackgroundAudioElement();

    /// False without music, and while it is fading out.
    bool IsPlaying() const { return isPlaying_; }
    /// `volume` is between 0 and 1.
    void Play(const QUrl& address, double volume);
    void SetVolume(double volume);
    void FadeOut();

private:
    Async::Task<> PlayAsync(QUrl address, double volume, std::stop_token run);
    void Fade(double volume, std::chrono::milliseconds time);
    void OnEnd(const mpv_event_end_file& end);

    std::unique_ptr<Platform::Mpv> mpv_;  ///< null before the first piece
    QVariantAnimation fading_;
    double volume_ = 0;
    bool isPlaying_ = false;
    Async::Latest run_{Token()};
};

}  // namespace Tavu
