#pragma once

#include "Tile.h"

#include <App/Pictures/BetterImage.h>

#include <bitset>

namespace Tavu {

/// The part of `MediaTile` that would be slow as anchors, bindings and loaders. It lays out the tile's parts, and makes
/// the marks on the picture (`Marks/`) when the tile first needs them.
class MediaTileBase : public Tavu::Tile {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    /// The `source` of the `BetterImage`.
    Q_PROPERTY(QString picture MEMBER picture_ WRITE SetPicture NOTIFY pictureChanged)
    Q_PROPERTY(bool isPictureMissing READ IsPictureMissing NOTIFY isPictureMissingChanged)
    /// The symbol that stands where the picture is missing.
    Q_PROPERTY(QString glyph MEMBER glyph_ WRITE SetGlyph NOTIFY glyphChanged)

    /// 0 to 1; the bar shows only in between.
    Q_PROPERTY(qreal progress MEMBER progress_ WRITE SetProgress NOTIFY progressChanged)
    Q_PROPERTY(bool resumable MEMBER resumable_ WRITE SetResumable NOTIFY resumableChanged)
    /// The number of unwatched episodes of a show or season.
    Q_PROPERTY(int unwatched MEMBER unwatched_ WRITE SetUnwatched NOTIFY unwatchedChanged)
    /// A symbol in the corner that marks special items, such as playlists that fill themselves.
    Q_PROPERTY(QString badge MEMBER badge_ WRITE SetBadge NOTIFY badgeChanged)
    /// The music that plays now belongs to this item.
    Q_PROPERTY(bool playing MEMBER playing_ WRITE SetPlaying NOTIFY playingChanged)

    /// The aspect ratio of the picture, width to height.
    Q_PROPERTY(qreal ratio MEMBER ratio_ WRITE SetRatio NOTIFY ratioChanged)
    /// How many lines of text to leave room for, even when they are empty: 0 to 2.
    Q_PROPERTY(int lines MEMBER lines_ WRITE SetLines NOTIFY linesChanged)
    /// Shows a dot before the title, for a film that was not seen yet.
    Q_PROPERTY(bool fresh MEMBER fresh_ WRITE SetFresh NOTIFY freshChanged)
    /// The marks in words, which a screen reader says after the title.
    Q_PROPERTY(QString seen MEMBER seen_ NOTIFY seenChanged)
    /// Between the picture and the title.
    Q_PROPERTY(qreal spacing MEMBER spacing_ WRITE SetSpacing NOTIFY spacingChanged)
    /// Laid out from right to left.
    Q_PROPERTY(bool isMirrored MEMBER isMirrored_ WRITE SetMirrored NOTIFY isMirroredChanged)

    // The visible parts, set once by `MediaTile`. The image and the marks are put into the frame.
    Q_PROPERTY(QQuickItem* frameItem MEMBER frame_ NOTIFY partsChanged)
    Q_PROPERTY(Tavu::BetterImage* imageItem MEMBER image_ NOTIFY partsChanged)
    Q_PROPERTY(QQuickItem* dotItem MEMBER dot_ NOTIFY partsChanged)
    Q_PROPERTY(QQuickItem* titleItem MEMBER title_ NOTIFY partsChanged)
    Q_PROPERTY(QQuickItem* subtitleItem MEMBER subtitle_ NOTIFY partsChanged)

public:
    MediaTileBase();

    bool IsPictureMissing() const { return isPictureMissing_; }

    void SetPicture(const QString& picture) { Set(picture_, picture, &MediaTileBase::pictureChanged); }
    void SetGlyph(const QString& glyph) { Set(glyph_, glyph, &MediaTileBase::glyphChanged); }
    void SetProgress(qreal progress) { Set(progress_, progress, &MediaTileBase::progressChanged); }
    void SetResumable(bool resumable) { Set(resumable_, resumable, &MediaTileBase::resumableChanged); }
    void SetUnwatched(int unwatched) { Set(unwatched_, unwatched, &MediaTileBase::unwatchedChanged); }
    void SetBadge(const QString& badge) { Set(badge_, badge, &MediaTileBase::badgeChanged); }
    void SetPlaying(bool playing) { Set(playing_, playing, &MediaTileBase::playingChanged); }
    void SetRatio(qreal ratio) { Set(ratio_, ratio, &MediaTileBase::ratioChanged); }
    void SetLines(int lines) { Set(lines_, lines, &MediaTileBase::linesChanged); }
    void SetFresh(bool fresh) { Set(fresh_, fresh, &MediaTileBase::freshChanged); }
    void SetSpacing(qreal spacing) { Set(spacing_, spacing, &MediaTileBase::spacingChanged); }
    void SetMirrored(bool isMirrored) { Set(isMirrored_, isMirrored, &MediaTileBase::isMirroredChanged); }

signals:
    void pictureChanged();
    void glyphChanged();
    void progressChanged();
    void resumableChanged();
    void unwatchedChanged();
    void badgeChanged();
    void playingChanged();
    void ratioChanged();
    void linesChanged();
    void freshChanged();
    void seenChanged();
    void spacingChanged();
    void isMirroredChanged();
    void isPictureMissingChanged();
    void partsChanged();
    void playRequested();

protected:
    void OnChanged() override { Update(); }
    void componentComplete() override;
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    void Update();
    void AdoptParts();
    qreal Indent() const;
    void Layout();
    QString SayWhatIsSeen() const;
    void AddMarks();
    void AddMark(const char* name, int level);

    QString picture_;
    bool isPictureMissing_ = false;
    QString glyph_ = QStringLiteral("film");
    qreal progress_ = 0;
    bool resumable_ = false;
    int unwatched_ = 0;
    QString badge_;
    bool playing_ = false;

    qreal ratio_ = 1;
    int lines_ = 2;
    bool fresh_ = false;
    QString seen_;
    qreal spacing_ = 0;
    bool isMirrored_ = false;

    QQuickItem* frame_ = nullptr;
    BetterImage* image_ = nullptr;
    QQuickItem* dot_ = nullptr;
    QQuickItem* title_ = nullptr;
    QQuickItem* subtitle_ = nullptr;
    std::bitset<7> marks_;  ///< the marks that were made; they stay, and hide themselves
};

}  // namespace Tavu
