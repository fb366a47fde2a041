#pragma once

#include "Tile.h"

#include <App/Pictures/BetterImage.h>

#include <bitset>

namespace Tavu {

/// The part of `MediaTile` that would be slow as anchors, bindings and loaders. It puts the tile's parts in their
/// places, and makes what lies on the picture (`Marks/`) when the tile first has a need for it.
class MediaTileBase : public Tavu::Tile {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    /// A key, as `BetterImage` takes it.
    Q_PROPERTY(QString picture MEMBER picture_ NOTIFY lookChanged)
    Q_PROPERTY(bool isPictureMissing READ IsPictureMissing NOTIFY lookChanged)
    /// The symbol that stands where the picture is missing.
    Q_PROPERTY(QString glyph MEMBER glyph_ NOTIFY lookChanged)

    /// 0 to 1; the bar shows only in between.
    Q_PROPERTY(qreal progress MEMBER progress_ NOTIFY lookChanged)
    Q_PROPERTY(bool resumable MEMBER resumable_ NOTIFY lookChanged)
    /// Episodes left of a show or season.
    Q_PROPERTY(int unwatched MEMBER unwatched_ NOTIFY lookChanged)
    /// A symbol in the corner, for what is true of few.
    Q_PROPERTY(QString badge MEMBER badge_ NOTIFY lookChanged)

    /// Of the picture: width to height.
    Q_PROPERTY(qreal ratio MEMBER ratio_ NOTIFY lookChanged)
    /// To leave room for, with or without a text: 0 to 2.
    Q_PROPERTY(int lines MEMBER lines_ NOTIFY lookChanged)
    /// A film not seen yet has a dot before its title.
    Q_PROPERTY(bool fresh MEMBER fresh_ NOTIFY lookChanged)
    /// Between the picture and the title.
    Q_PROPERTY(qreal spacing MEMBER spacing_ NOTIFY lookChanged)

    // The parts are given once. The image and the marks come to lie in the frame.
    Q_PROPERTY(QQuickItem* frameItem MEMBER frame_ NOTIFY lookChanged)
    Q_PROPERTY(Tavu::BetterImage* imageItem MEMBER image_ NOTIFY lookChanged)
    Q_PROPERTY(QQuickItem* dotItem MEMBER dot_ NOTIFY lookChanged)
    Q_PROPERTY(QQuickItem* titleItem MEMBER title_ NOTIFY lookChanged)
    Q_PROPERTY(QQuickItem* subtitleItem MEMBER subtitle_ NOTIFY lookChanged)

public:
    MediaTileBase();

    bool IsPictureMissing() const { return IsReady() && (picture_.isEmpty() || (image_ && image_->HasFailed())); }

signals:
    void lookChanged();
    void playRequested();

protected:
    void OnStateChanged() override { emit lookChanged(); }
    void componentComplete() override;
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    void Update();
    void AdoptParts();
    qreal Indent() const;
    void Layout();
    void AddMarks();
    void AddMark(const char* name, int level);

    QString picture_;
    QString glyph_ = QStringLiteral("film");
    qreal progress_ = 0;
    bool resumable_ = false;
    int unwatched_ = 0;
    QString badge_;

    qreal ratio_ = 1;
    int lines_ = 2;
    bool fresh_ = false;
    qreal spacing_ = 0;

    QQuickItem* frame_ = nullptr;
    BetterImage* image_ = nullptr;
    QQuickItem* dot_ = nullptr;
    QQuickItem* title_ = nullptr;
    QQuickItem* subtitle_ = nullptr;
    std::bitset<6> marks_;  ///< those that it has; they stay, and hide by themselves
};

}  // namespace Tavu
