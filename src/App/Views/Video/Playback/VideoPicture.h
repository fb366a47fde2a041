#pragma once

#include "VideoPlayer.h"

#include <Platform/Media/Mpv.h>

#include <QQuickFramebufferObject>

namespace Tavu {

/// The picture of a `MpvVideoPlayer`, as large as the item allows. It is drawn with OpenGL or, in windows without a
/// graphics card, by libmpv's software renderer.
class VideoPicture : public QQuickFramebufferObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Tavu::VideoPlayer* player READ Player WRITE SetPlayer NOTIFY playerChanged REQUIRED)
    /// Whether the picture is cropped to fill the item.
    Q_PROPERTY(bool isZoomed READ IsZoomed WRITE SetZoomed NOTIFY isZoomedChanged)
    /// How much of its height the controls cover, from 0 to 1. Subtitles in the picture stay above them.
    Q_PROPERTY(double coveredPart READ CoveredPart WRITE SetCoveredPart NOTIFY coveredPartChanged)

public:
    explicit VideoPicture(QQuickItem* parent = nullptr);

    VideoPlayer* Player() const { return player_; }
    void SetPlayer(VideoPlayer* player);
    bool IsZoomed() const { return isZoomed_; }
    void SetZoomed(bool isZoomed);
    double CoveredPart() const { return coveredPart_; }
    void SetCoveredPart(double part);

    Renderer* createRenderer() const override;

signals:
    void playerChanged();
    void isZoomedChanged();
    void coveredPartChanged();

protected:
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    class RenderContext;
    class OpenGlPicture;
    class SoftwarePicture;

    QPointer<VideoPlayer> player_;
    bool isZoomed_ = false;
    double coveredPart_ = 0;
    const std::shared_ptr<Platform::MpvWakeup> wakeup_ =
        std::make_shared<Platform::MpvWakeup>(this, [this] { update(); });
};

}  // namespace Tavu
