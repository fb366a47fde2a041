#pragma once

#include "MusicPlayerItemDataSource.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Model/Items/PlayQueueItemDataSource.h>
#include <App/Popups/ModalDialog.h>
#include <Foundation/PlayQueues/PlayQueue.h>

#include <variant>

namespace Tavu {

class PageBase;

/// Shows the current video and the current song, whether they play or not, and leads to their players. While the user
/// controls another player, music may go on here: no page shows it then, so it is paused and resumed in this popup.
class PlayQueueUpNextPopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ ProgressBar CONSTANT)
    Q_PROPERTY(Tavu::PlayQueueItemDataSource* video READ Video NOTIFY itemsChanged)
    Q_PROPERTY(Tavu::MusicPlayerItemDataSource* music READ Music NOTIFY itemsChanged)
    /// The song of this device while the user controls another player; null when none is open.
    Q_PROPERTY(Tavu::MusicPlayerItemDataSource* musicHere READ MusicHere NOTIFY musicHereChanged)
    Q_PROPERTY(bool isMusicHerePlaying READ IsMusicHerePlaying NOTIFY musicHereChanged)
    /// Whether the player that the user controls plays a video. On this device none plays while this popup is open.
    Q_PROPERTY(bool isVideoPlaying READ IsVideoPlaying NOTIFY propertiesChanged)

public:
    explicit PlayQueueUpNextPopup(PageBase& page) : page_(page) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Music/PlayQueueUpNextPopup.qml"); }
    bool IsLightDismissEnabled() const override { return true; }

    Q_INVOKABLE void OpenVideo();
    Q_INVOKABLE void OpenMusic();
    Q_INVOKABLE void PauseOrResumeMusicHere();

signals:
    void itemsChanged();
    void musicHereChanged();

protected:
    void OnPopupOpening() override;

private:
    ReferenceCountedProgressBar* ProgressBar() const { return progressBar_.get(); }
    PlayQueueItemDataSource* Video() const { return video_.get(); }
    MusicPlayerItemDataSource* Music() const { return music_.get(); }
    MusicPlayerItemDataSource* MusicHere() const { return musicHere_.get(); }
    static bool IsMusicHerePlaying();
    static bool IsVideoPlaying();
    void UpdateMusicHere();
    Async::Task<> LoadAsync();

    PageBase& page_;  ///< closes this popup when the user leaves it
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
    std::shared_ptr<PlayQueueItemDataSource> video_;
    std::shared_ptr<MusicPlayerItemDataSource> music_;
    std::shared_ptr<MusicPlayerItemDataSource> musicHere_;
};

}  // namespace Tavu
