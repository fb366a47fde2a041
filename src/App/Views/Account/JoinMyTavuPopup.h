#pragma once

#include <App/Popups/FormPopup.h>

namespace Tavu {

enum class JoinMyTavuPopupOutcome { Cancel = 0, SignedIn = 1 };

/// Creates an account with the account service, and signs in with it. Compares the two passwords while they are typed.
class JoinMyTavuPopup : public ModalDialog<JoinMyTavuPopupOutcome, FormPopup> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString username MEMBER username_ WRITE SetUsername NOTIFY formChanged)
    Q_PROPERTY(QString emailAddress MEMBER emailAddress_ WRITE SetEmailAddress NOTIFY formChanged)
    Q_PROPERTY(QString password MEMBER password_ WRITE SetPassword NOTIFY formChanged)
    Q_PROPERTY(QString password2 MEMBER password2_ WRITE SetPassword2 NOTIFY formChanged)

public:
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Account/JoinMyTavuPopup.qml"); }

    void SetUsername(const QString& username) { SetField(username_, username); }
    void SetEmailAddress(const QString& emailAddress) { SetField(emailAddress_, emailAddress); }
    void SetPassword(const QString& password);
    void SetPassword2(const QString& password);
    /// Called when the second password has been typed: if it is incomplete, that is an error now.
    Q_INVOKABLE void CheckPasswordsMatch();

protected:
    bool IsComplete() const override;
    Async::Task<> SendAsync() override;
    JoinMyTavuPopupOutcome GetOutcome() const override {
        return WasSent() ? JoinMyTavuPopupOutcome::SignedIn : JoinMyTavuPopupOutcome::Cancel;
    }

private:
    void ShowWhetherPasswordsMatch(bool match) { SetErrorText(match ? QString() : tr("Your passwords do not match")); }

    QString username_;
    QString emailAddress_;
    QString password_;
    QString password2_;
};

}  // namespace Tavu
