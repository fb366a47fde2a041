#pragma once

#include <App/Popups/ModalDialog.h>

namespace Tavu {

enum class SignInMyTavuPopupOutcome { Cancel = 0, SignedIn = 1 };

/// Asks for name and password until the account service accepts them. Who was signed in is not any more then.
class SignInMyTavuPopup : public ModalDialog<SignInMyTavuPopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString username MEMBER username_ WRITE SetUsername NOTIFY formChanged)
    Q_PROPERTY(QString password MEMBER password_ WRITE SetPassword NOTIFY formChanged)
    Q_PROPERTY(bool isSigningIn READ IsSigningIn NOTIFY formChanged)
    Q_PROPERTY(bool isSignInButtonEnabled READ IsSignInButtonEnabled NOTIFY formChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY errorTextChanged)

public:
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Account/SignInMyTavuPopup.qml"); }
    bool CanBeDismissed() const override { return !isSigningIn_; }

    void SetUsername(const QString& username) { SetText(username_, username); }
    void SetPassword(const QString& password) { SetText(password_, password); }
    bool IsSigningIn() const { return isSigningIn_; }
    bool IsSignInButtonEnabled() const {
        return !isSigningIn_ && !username_.trimmed().isEmpty() && !password_.isEmpty();
    }
    const QString& ErrorText() const { return errorText_; }

    /// Does nothing before the form is complete, and while it runs.
    Q_INVOKABLE void SignIn();

signals:
    void formChanged();
    void errorTextChanged();

protected:
    SignInMyTavuPopupOutcome GetOutcome() const override { return outcome_; }

private:
    Async::Task<> SignInAsync();
    void SetText(QString& stored, const QString& text);
    void SetSigningIn(bool isSigningIn);

    QString username_;
    QString password_;
    QString errorText_;
    bool isSigningIn_ = false;
    SignInMyTavuPopupOutcome outcome_ = SignInMyTavuPopupOutcome::Cancel;
};

}  // namespace Tavu
