#pragma once

#include <QColor>
#include <QQuickPaintedItem>

namespace Tavu {

/// The line of `ProgressRing.qml`, clockwise from the top.
class ProgressArc : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int percent MEMBER percent_ NOTIFY changed)
    Q_PROPERTY(qreal thickness MEMBER thickness_ NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER color_ NOTIFY changed)

public:
    explicit ProgressArc(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

signals:
    void changed();

private:
    int percent_ = 0;
    qreal thickness_ = 6;
    QColor color_;
};

}  // namespace Tavu
