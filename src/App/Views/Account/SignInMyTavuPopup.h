#pragma once

#include <App/Popups/FormPopup.h>

namespace Tavu {

enum class SignInMyTavuPopupOutcome { Cancel = 0, SignedIn = 1 };

/// Asks for name and password until the account service accepts them. Sending them signs out the former user.
class SignInMyTavuPopup : public ModalDialog<SignInMyTavuPopupOutcome, FormPopup> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString username MEMBER username_ WRITE SetUsername NOTIFY formChanged)
    Q_PROPERTY(QString password MEMBER password_ WRITE SetPassword NOTIFY formChanged)

public:
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Account/SignInMyTavuPopup.qml"); }

    void SetUsername(const QString& username) { SetField(username_, username); }
    void SetPassword(const QString& password) { SetField(password_, password); }

protected:
    bool IsComplete() const override { return !username_.trimmed().isEmpty() && !password_.isEmpty(); }
    Async::Task<> SendAsync() override;
    SignInMyTavuPopupOutcome GetOutcome() const override {
        return WasSent() ? SignInMyTavuPopupOutcome::SignedIn : SignInMyTavuPopupOutcome::Cancel;
    }

private:
    QString username_;
    QString password_;
};

}  // namespace Tavu
