#include "ProgressArc.h"

#include <QPainter>

#include <algorithm>

namespace Tavu {

ProgressArc::ProgressArc(QQuickItem* parent) : QQuickPaintedItem(parent) {
    setAntialiasing(true);
    connect(this, &ProgressArc::changed, this, [this] { update(); });
}

void ProgressArc::paint(QPainter* painter) {
    const qreal side = std::min(width(), height());
    const qreal thickness = std::min(thickness_, side / 2);
    const qreal margin = thickness / 2;
    const QRectF middle(margin, margin, side - thickness, side - thickness);
    const bool isPie = thickness == side / 2;
    const auto drawLine = [&](const QColor& color, int percent) {
        constexpr int wholeCircle = 360 * 16, top = 90 * 16;
        painter->setPen(QPen(color, thickness, Qt::SolidLine, isPie ? Qt::FlatCap : Qt::RoundCap));
        painter->drawArc(middle, top, -wholeCircle * percent / 100);
    };
    drawLine(QColor(255, 255, 255, 36), 100);
    if (percent_ > 0) drawLine(color_, percent_);
}

}  // namespace Tavu
