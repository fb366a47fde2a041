#include "BetterImage.h"

#include <App/Window/StartMarks.h>

#include <QQuickWindow>
#include <QSGImageNode>

#include <algorithm>
#include <cmath>
#include <utility>

namespace Tavu {

namespace {

constexpr qreal worthwhileGrowth = 1.5;

/// A size with only a width or only a height counts as a square.
QSizeF ToNonZeroEdges(QSizeF size) {
    const qreal larger = std::max(size.width(), size.height());
    return std::min(size.width(), size.height()) > 0 ? size : QSizeF(larger, larger);
}

}  // namespace

/// The picture is requested in `updatePolish`, before the next frame, when all properties are set.
void BetterImage::SetSource(const QString& source) {
    if (std::exchange(source_, source) == source) return;
    isNewSource_ = true;
    polish();
    SetFailed(false);
    emit sourceChanged();
}

void BetterImage::SetFadeDuration(int milliseconds) {
    if (std::exchange(fadeDuration_, milliseconds) == milliseconds) return;
    if (!IsOpened()) setOpacity(0);
    emit lookChanged();
}

void BetterImage::geometryChange(const QRectF& now, const QRectF& before) {
    QQuickItem::geometryChange(now, before);
    if (now.size() == before.size()) return;
    polish();
    update();
}

void BetterImage::itemChange(ItemChange change, const ItemChangeData& data) {
    QQuickItem::itemChange(change, data);
    if (change == ItemDevicePixelRatioHasChanged || (change == ItemSceneChange && data.window)) polish();
    if (change != ItemVisibleHasChanged) return;
    if (data.boolValue && isPostponed_) polish();
    if (!data.boolValue && isWaiting_) {
        GiveUp();
        isPostponed_ = true;
    }
}

QSizeF BetterImage::NeededSize() const {
    return ToNonZeroEdges(fixedSize_.isEmpty() ? size() : fixedSize_) * window()->effectiveDevicePixelRatio();
}

/// How much larger than the item a picture of `fixedSize` is.
qreal BetterImage::Reduction() const {
    if (fixedSize_.isEmpty() || size().isEmpty()) return 1;
    return std::min(fixedSize_.width() / width(), fixedSize_.height() / height());
}

/// Qt polishes the items of a frame in reverse order, so the first tile of a page makes the newest request, which
/// `PictureStore` serves first.
void BetterImage::updatePolish() {
    if (!window()) return;
    const QSizeF size = NeededSize();
    const QSizeF enough = requestedSize_ * worthwhileGrowth;
    if (isNewSource_ || (isPostponed_ && isVisible()) || size.width() > enough.width() ||
        size.height() > enough.height())
        Load(size);
}

void BetterImage::Load(QSizeF size) {
    GiveUp();
    requestedSize_ = size;
    const auto pixels = TavuNet::Scale(size.width(), size.height(), 1, TavuNet::ScaledSizes::Any);
    request_ = {.source = source_,
                .size = {pixels.x.value(), pixels.y.value()},
                .fit = isWhole_ ? TavuNet::PhotoFit::Within : TavuNet::PhotoFit::Covering,
                .corner = int(std::lround(radius_ * Reduction() * window()->effectiveDevicePixelRatio())),
                .isToned = isToned_};
    auto* store = PictureStore::Current();
    const bool isPossible = !source_.isEmpty() && !request_.size.isEmpty();
    const QImage picture = isPossible ? store->Find(request_) : QImage();
    // A picture of the same source stays until its larger version has arrived.
    if (std::exchange(isNewSource_, false) || !picture.isNull()) Show(picture);
    isPostponed_ = isPossible && picture.isNull() && !isVisible();
    if (!isPossible || !picture.isNull() || isPostponed_) return;
    isWaiting_ = true;
    store->Request(request_, *this);
}

void BetterImage::GiveUp() {
    auto* store = PictureStore::Current();  // destroyed with the window, maybe before the last page
    if (std::exchange(isWaiting_, false) && store) store->GiveUp(request_, *this);
}

void BetterImage::Show(const QImage& picture) {
    const bool wasOpened = IsOpened();
    picture_ = picture;
    isNewForScreen_ = true;
    update();
    if (wasOpened != IsOpened()) {
        if (fadeDuration_) Fade();
        emit isOpenedChanged();
    }
    if (IsOpened()) emit imageOpened();
}

void BetterImage::Fade() {
    fading_.reset();
    if (!IsOpened()) return setOpacity(0);
    fading_ = std::make_unique<QPropertyAnimation>(this, "opacity");
    fading_->setEndValue(1.0);
    fading_->setDuration(*fadeDuration_);
    fading_->start();
}

void BetterImage::SetFailed(bool hasFailed) {
    if (std::exchange(hasFailed_, hasFailed) != hasFailed) emit hasFailedChanged();
}

bool BetterImage::IsInSight() const {
    return isVisible() && window() && mapRectToScene(boundingRect()).intersects({{}, QSizeF(window()->size())});
}

void BetterImage::OnPictureArrived(const QImage& picture) {
    SetFailed(picture.isNull() && !IsOpened());
    if (picture.isNull()) return;
    isWaiting_ = false;
    Show(picture);
    LogWhenShown("first picture");
}

QSGNode* BetterImage::updatePaintNode(QSGNode* old, UpdatePaintNodeData*) {
    if (std::exchange(isNewForScreen_, false) || picture_.isNull() || size().isEmpty()) {
        delete old;
        old = nullptr;
    }
    if (picture_.isNull() || size().isEmpty()) return nullptr;

    auto* node = static_cast<QSGImageNode*>(old);
    if (!node) {
        node = window()->createImageNode();
        node->setTexture(window()->createTextureFromImage(picture_, QQuickWindow::TextureCanUseAtlas));
        node->setOwnsTexture(true);
        node->setFiltering(QSGTexture::Linear);
    }
    QRectF area({}, isWhole_ ? QSizeF(picture_.size()).scaled(size(), Qt::KeepAspectRatio) : size());
    area.moveCenter(boundingRect().center());
    node->setRect(area);
    return node;
}

}  // namespace Tavu
