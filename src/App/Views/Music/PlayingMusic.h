#pragma once

#include <App/Model/Items/TavuItemDataSource.h>

namespace Tavu {

/// What the music does while people look around, here or on the player that they control. Lists mark the song and its
/// album by it. Each object follows the music by itself. Main thread only.
class PlayingMusic : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool isPlaying READ IsPlaying NOTIFY changed)
    Q_PROPERTY(bool isOpen READ IsOpen NOTIFY changed)

public:
    explicit PlayingMusic(QObject* parent = nullptr);

    bool IsPlaying() const { return isPlaying_; }
    /// A song plays or pauses; see `IMusicPlayer::IsOpen`.
    bool IsOpen() const { return song_ != nullptr; }
    /// Whether the song is `shown`, or a part of it.
    Q_INVOKABLE bool IsFrom(Tavu::TavuItemDataSource* shown) const;

signals:
    void changed();

private:
    void Follow();
    void Update();

    std::unique_ptr<QObject> following_;  ///< the context of what the present player tells
    std::shared_ptr<TavuNet::TavuItem> song_;
    bool isPlaying_ = false;
};

}  // namespace Tavu
