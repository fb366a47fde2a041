#include "MediaTileBase.h"

#include <Net/Tracing/Log.h>

#include <QFontMetricsF>
#include <QQmlComponent>
#include <QQmlEngine>

#include <cmath>
#include <utility>

namespace Tavu {

namespace {

constexpr qreal afterDot = 7;
constexpr qreal betweenLines = 2;

/// The component of a mark, loaded once for all tiles of an engine.
QQmlComponent& MarkComponent(QQmlEngine& engine, const QString& name) {
    auto* component = engine.findChild<QQmlComponent*>(name, Qt::FindDirectChildrenOnly);
    if (!component) {
        component =
            new QQmlComponent(&engine, QUrl("qrc:/qt/qml/Tavu/App/Controls/Tiles/Marks/" + name + ".qml"), &engine);
        component->setObjectName(name);
    }
    return *component;
}

/// The height of one line of `text`. The text itself is taller when the font lacks some of its letters and another font
/// replaces them, but all tiles of a view have to have the same height.
qreal LineHeight(const QQuickItem& text) {
    return std::ceil(QFontMetricsF(text.property("font").value<QFont>()).height());
}

}  // namespace

MediaTileBase::MediaTileBase() { connect(this, &MediaTileBase::partsChanged, this, &MediaTileBase::Update); }

void MediaTileBase::componentComplete() {
    Tile::componentComplete();
    Update();
}

void MediaTileBase::geometryChange(const QRectF& now, const QRectF& before) {
    Tile::geometryChange(now, before);
    if (now.width() != before.width()) Update();
}

void MediaTileBase::Update() {
    if (!frame_ || !image_ || !dot_ || !title_ || !subtitle_) return;
    if (!frame_->parentItem()) AdoptParts();
    // Texts that know their width before they are complete are laid out only once.
    title_->setWidth(width() - Indent());
    subtitle_->setWidth(width());
    if (!isComponentComplete()) return;
    Layout();
    image_->SetSource(IsReady() ? picture_ : QString());
    const bool isMissing = IsReady() && (picture_.isEmpty() || image_->HasFailed());
    if (std::exchange(isPictureMissing_, isMissing) != isMissing) emit isPictureMissingChanged();
    if (QString seen = SayWhatIsSeen() + (IsSelected() ? tr(", selected") : QString()); seen != seen_) {
        seen_ = std::move(seen);
        emit seenChanged();
    }
    AddMarks();
}

void MediaTileBase::AdoptParts() {
    for (QQuickItem* part : {frame_, dot_, title_, subtitle_}) part->setParentItem(this);
    image_->setParentItem(frame_);
    connect(image_, &BetterImage::hasFailedChanged, this, &MediaTileBase::Update);
    connect(title_, &QQuickItem::heightChanged, this, &MediaTileBase::Update);
    connect(subtitle_, &QQuickItem::heightChanged, this, &MediaTileBase::Update);
}

qreal MediaTileBase::Indent() const { return fresh_ ? dot_->width() + afterDot : 0; }

void MediaTileBase::Layout() {
    frame_->setSize({width(), std::round(width() / ratio_)});
    image_->setSize(frame_->size());

    title_->setPosition({isMirrored_ ? 0 : Indent(), frame_->height() + spacing_});
    dot_->setVisible(fresh_);
    dot_->setPosition(
        {isMirrored_ ? width() - dot_->width() : 0, title_->y() + std::round((title_->height() - dot_->height()) / 2)});

    const qreal endOfTitle = title_->y() + LineHeight(*title_);
    subtitle_->setY(endOfTitle + betweenLines);

    setImplicitHeight(lines_ == 0   ? frame_->height()
                      : lines_ == 1 ? endOfTitle
                                    : subtitle_->y() + LineHeight(*subtitle_));
}

QString MediaTileBase::SayWhatIsSeen() const {
    if (playing_) return tr(", playing");
    if (unwatched_ != 0) return tr(", %1 unwatched").arg(unwatched_);
    if (progress_ > 0) return tr(", %1% watched").arg(int(100 * progress_));
    return fresh_ ? tr(", unwatched") : QString();
}

void MediaTileBase::AddMarks() {
    const std::pair<const char*, bool> needs[] = {
        {"TileSymbol", isPictureMissing_},  // below all others
        {"TileLight", WasVisited()},        // a veil over the picture, but under the other marks
        {"TileProgress", progress_ > 0},
        {"TilePlay", resumable_},
        {"TileBadge", unwatched_ != 0 || !badge_.isEmpty()},
        {"TilePlaying", playing_},
        {"TileTick", IsSelecting()},
    };
    for (int level = 0; const auto& [name, isNeeded] : needs) {
        if (isNeeded && !marks_.test(level)) AddMark(name, level);
        ++level;
    }
}

void MediaTileBase::AddMark(const char* name, int level) {
    marks_.set(level);
    QQmlComponent& component = MarkComponent(*qmlEngine(this), QString::fromLatin1(name));
    const QVariantMap properties{
        {"tile", QVariant::fromValue(this)}, {"parent", QVariant::fromValue(frame_)}, {"z", level}};
    QObject* mark = component.isReady() ? component.createWithInitialProperties(properties) : nullptr;
    if (mark) mark->setParent(this);
    else TavuNet::Log("MediaTile").Error("There is no mark: {0}", component.errorString());
}

}  // namespace Tavu
