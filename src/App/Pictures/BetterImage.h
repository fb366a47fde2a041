#pragma once

#include "PictureStore.h"

#include <QPropertyAnimation>
#include <QQuickItem>

namespace Tavu {

/// Shows a picture in exactly the pixels that it takes on the screen, and nothing before it has arrived. It asks for a
/// larger one when it has grown by more than half, never for a smaller one, and for none while it is hidden. `Picture`
/// adds what people see meanwhile.
class BetterImage : public QQuickItem, private PictureViewer {
    Q_OBJECT
    QML_ELEMENT
    /// A key, as view-models have it, or "qrc:/…" for a picture of our own. Another one clears the picture.
    Q_PROPERTY(QString source READ Source WRITE SetSource NOTIFY sourceChanged)

    // These count when the next picture is asked for.

    /// It keeps its shape and its edges; otherwise it fills the item and loses what is too much.
    Q_PROPERTY(bool isWhole MEMBER isWhole_ NOTIFY lookChanged)
    /// What to ask for instead of the size of the item.
    Q_PROPERTY(QSizeF fixedSize MEMBER fixedSize_ NOTIFY lookChanged)
    Q_PROPERTY(qreal radius MEMBER radius_ NOTIFY lookChanged)
    /// Dark enough for texts to stand on it.
    Q_PROPERTY(bool isToned MEMBER isToned_ NOTIFY lookChanged)

    /// Gives the item an implicit height that follows its width; 0 gives none.
    Q_PROPERTY(qreal heightToWidth MEMBER heightToWidth_ NOTIFY lookChanged)
    /// In milliseconds. With one, the item sees to its own opacity: 0 without a picture, rising to 1 when that comes.
    Q_PROPERTY(int fadeDuration READ FadeDuration WRITE SetFadeDuration NOTIFY lookChanged)
    Q_PROPERTY(bool isOpened READ IsOpened NOTIFY isOpenedChanged)
    /// Of the picture as it is: width to height. 0 without one.
    Q_PROPERTY(qreal shape READ Shape NOTIFY isOpenedChanged)
    /// The picture of this source did not come.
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
    void componentComplete() override;
    void updatePolish() override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData*) override;

private:
    void FollowWidth();
    /// In pixels of the screen.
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
    qreal heightToWidth_ = 0;
    std::optional<int> fadeDuration_;
    std::unique_ptr<QPropertyAnimation> fading_;

    bool isOther_ = true;  ///< what is to be shown is not what `picture_` shows
    QSizeF askedSize_;     ///< for which `picture_` was asked
    PictureRequest request_;
    bool isWaiting_ = false;    ///< also when it failed
    bool isPostponed_ = false;  ///< until the item is visible
    bool hasFailed_ = false;
    QImage picture_;
    bool isNewForScreen_ = false;
};

}  // namespace Tavu
