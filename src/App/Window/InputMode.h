#pragma once

#include <QtQml/qqmlregistration.h>
#include <QObject>

namespace Tavu {

/// Whether people use the keyboard or the pointer at the moment: the focus ring shows only for the keyboard.
class InputMode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool keyboardInUse READ KeyboardInUse NOTIFY keyboardInUseChanged)

public:
    InputMode();

    bool KeyboardInUse() const { return keyboardInUse_; }
    /// For those who have nothing else: without a key press.
    void ShowKeyboard() { SetKeyboardInUse(true); }

signals:
    void keyboardInUseChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void SetKeyboardInUse(bool inUse);

    bool keyboardInUse_ = false;
};

}  // namespace Tavu
