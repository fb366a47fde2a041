#pragma once

#include <QObject>

namespace Tavu {

/// Hides the text of password and PIN fields from screen readers, which learn only that it is a password and how long
/// it is. By itself, Qt gives the text to every program that asks.
class SecretFields : public QObject {
    Q_OBJECT
public:
    /// Call this once, before there is a window.
    static void HideFromScreenReaders();

    /// Makes a new accessibility interface for `field` whenever its `echoMode` changes. QML sets that only after the
    /// field was created, and may change it later.
    void Follow(QObject& field);

private:
    Q_SLOT void OnEchoModeChanged();
};

}  // namespace Tavu
