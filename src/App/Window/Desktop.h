#pragma once

#include <Platform/Desktop/Appearance.h>

#include <QtQml/qqmlregistration.h>
#include <QGuiApplication>
#include <QLocale>

namespace Tavu {

/// The desktop's settings for appearance and accessibility, for the window and its theme.
class Desktop : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(double textScale READ TextScale NOTIFY changed)
    Q_PROPERTY(bool reducedMotion READ ReducedMotion NOTIFY changed)
    Q_PROPERTY(bool highContrast READ HighContrast NOTIFY changed)
    Q_PROPERTY(bool isRightToLeft READ IsRightToLeft CONSTANT)

public:
    Desktop() { connect(appearance_.get(), &Platform::Appearance::changed, this, &Desktop::changed); }

    double TextScale() const { return appearance_->Present().textScale; }
    bool ReducedMotion() const { return appearance_->Present().reducedMotion; }
    bool HighContrast() const { return appearance_->Present().highContrast; }
    static bool IsRightToLeft() {
        return QGuiApplication::isRightToLeft() || QLocale().textDirection() == Qt::RightToLeft;
    }

signals:
    void changed();

private:
    const std::shared_ptr<Platform::Appearance> appearance_ = Async::Make<Platform::Appearance>();
};

}  // namespace Tavu
