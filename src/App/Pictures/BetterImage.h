#pragma once

#include "PictureStore.h"

#include <QPropertyAnimation>
#include <QQuickItem>

namespace Tavu {

/// Shows a picture, loaded in exactly the pixels that it takes on the screen, and nothing before it has arrived. Loads
/// a larger version when the item has grown by more than half, never a smaller one, and nothing while the item is
/// hidden. `Picture` adds a placeholder.
class BetterImage : public QQuickItem, private PictureViewer {
    Q_OBJECT
    QML_ELEMENT
    /// The key of a `TranscodedImageSource`, or "qrc:/…" for a picture of our own. A new source clears the picture.
    Q_PROPERTY(QString source READ Source WRITE SetSource NOTIFY sourceChanged)

    // These take effect when the next picture is loaded.

    /// Fits the whole picture into the item. Otherwise the picture is cropped to fill the item.
    Q_PROPERTY(bool isWhole MEMBER isWhole_ NOTIFY lookChanged)
    /// The size in which to load the picture, instead of the item's.
    Q_PROPERTY(QSizeF fixedSize MEMBER fixedSize_ NOTIFY lookChanged)
    Q_PROPERTY(qreal radius MEMBER radius_ NOTIFY lookChanged)
    /// Makes the picture dark enough for texts on it.
    Q_PROPERTY(bool isToned MEMBER isToned_ NOTIFY lookChanged)

    /// In milliseconds. When set, the item controls its own opacity: 0 without a picture, rising to 1 once that has
    /// arrived.
    Q_PROPERTY(int fadeDuration READ FadeDuration WRITE SetFadeDuration NOTIFY lookChanged)
    Q_PROPERTY(bool isOpened READ IsOpened NOTIFY isOpenedChanged)
    /// The aspect ratio of the loaded picture, width to height; 0 without one.
    Q_PROPERTY(qreal shape READ Shape NOTIFY isOpenedChanged)
    /// The picture of this source could not be loaded.
    Q_PROPERTY(bool hasFailed READ HasFailed NOTIFY hasFailedChanged)

public:
    BetterImage() { setFlag(ItemHasContents); }
    ~BetterImage() override { GiveUp(); }

    const QString& Source() const { return source_; }
    void SetSource(const QString& source);
    int FadeDuration() const { return fadeDuration_.value_or(0); }
    void SetFadeDuration(int milliseconds);
    bool IsOpened() const { return !picture_.isNull(); }
    qreal Shape() const { return IsOpened() ? qreal(picture_.width()) / picture_.height() : 0; }
    bool HasFailed() const { return hasFailed_; }

signals:
    void sourceChanged();
    void lookChanged();
    void isOpenedChanged();
    void hasFailedChanged();
    void imageOpened();

protected:
    void updatePolish() override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData*) override;

private:
    /// The size to load, in pixels of the screen.
    QSizeF NeededSize() const;
    qreal Reduction() const;
    void Load(QSizeF size);
    void GiveUp();
    void Show(const QImage& picture);
    void Fade();
    void SetFailed(bool hasFailed);

    bool IsInSight() const override;
    void OnPictureArrived(const QImage& picture) override;

    QString source_;
    bool isWhole_ = false;
    bool isToned_ = false;
    qreal radius_ = 0;
    QSizeF fixedSize_;
    std::optional<int> fadeDuration_;
    std::unique_ptr<QPropertyAnimation> fading_;

    bool isNewSource_ = true;  ///< `source_` has changed since `picture_` was loaded
    QSizeF requestedSize_;     ///< the size of the last request
    PictureRequest request_;
    bool isWaiting_ = false;    ///< in the `PictureStore`, also after a failure
    bool isPostponed_ = false;  ///< loads once the item is visible
    bool hasFailed_ = false;
    QImage picture_;
    bool isNewForScreen_ = false;
};

}  // namespace Tavu
