#pragma once

#include <QObject>

namespace Tavu {

/// A screen reader learns of a password or PIN that it is one and how long it is. By itself Qt tells it, and every
/// program that asks, the text.
class SecretFields : public QObject {
    Q_OBJECT
public:
    /// From now on.
    static void HideFromScreenReaders();

    /// A field says only after it was made what it is for, and may become another: what screen readers know of it is
    /// then made anew.
    void Follow(QObject& field);

private:
    Q_SLOT void OnEchoModeChanged();
};

}  // namespace Tavu
