#pragma once

#include <App/Model/Items/TavuItemDataSource.h>

namespace Tavu {

/// The song that is on, here or on the player that the user controls, and whether it plays. Lists mark the song and its
/// album by it. Each object follows the player by itself. Main thread only.
class PlayingMusic : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool isPlaying READ IsPlaying NOTIFY changed)
    Q_PROPERTY(bool isOpen READ IsOpen NOTIFY changed)

public:
    explicit PlayingMusic(QObject* parent = nullptr);

    bool IsPlaying() const { return isPlaying_; }
    /// Whether this device plays music, whichever player the user controls.
    bool IsPlayingHere() const { return isPlayingHere_; }
    /// A song plays or pauses; see `IMusicPlayer::IsOpen`.
    bool IsOpen() const { return song_ != nullptr; }
    /// Whether the song is `shown`, or a part of it.
    Q_INVOKABLE bool IsFrom(Tavu::TavuItemDataSource* shown) const;

signals:
    void changed();

private:
    void Follow();
    void Update();

    std::unique_ptr<QObject> following_;  ///< context of the connections to the present players
    std::shared_ptr<TavuNet::TavuItem> song_;
    bool isPlaying_ = false;
    bool isPlayingHere_ = false;
};

}  // namespace Tavu
