#pragma once

#include <App/Binding/BindableBase.h>

namespace Tavu {

/// The form with which people open an account. It compares the two passwords while they are typed. Main thread only.
class JoinMyTavuPopupDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString username READ Username WRITE SetUsername NOTIFY usernameChanged)
    Q_PROPERTY(QString emailAddress READ EmailAddress WRITE SetEmailAddress NOTIFY emailAddressChanged)
    Q_PROPERTY(QString password READ Password WRITE SetPassword NOTIFY passwordChanged)
    Q_PROPERTY(QString password2 READ Password2 WRITE SetPassword2 NOTIFY password2Changed)
    Q_PROPERTY(bool isJoining READ IsJoining NOTIFY isJoiningChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY errorTextChanged)
    Q_PROPERTY(bool isJoinButtonEnabled READ IsJoinButtonEnabled NOTIFY propertiesChanged)

public:
    const QString& Username() const { return username_; }
    void SetUsername(const QString& username);
    const QString& EmailAddress() const { return emailAddress_; }
    void SetEmailAddress(const QString& emailAddress);
    const QString& Password() const { return password_; }
    void SetPassword(const QString& password);
    const QString& Password2() const { return password2_; }
    void SetPassword2(const QString& password);
    /// For when nobody types any more: half a word is a mistake then.
    Q_INVOKABLE void CheckPasswordsMatch();

    /// While the account service is asked.
    bool IsJoining() const { return isJoining_; }
    void SetJoining(bool isJoining);
    const QString& ErrorText() const { return errorText_; }
    void SetErrorText(const QString& text);

    bool IsJoinButtonEnabled() const;

signals:
    void usernameChanged();
    void emailAddressChanged();
    void passwordChanged();
    void password2Changed();
    void isJoiningChanged();
    void errorTextChanged();

private:
    void ShowWhetherPasswordsMatch(bool match);

    QString username_;
    QString emailAddress_;
    QString password_;
    QString password2_;
    bool isJoining_ = false;
    QString errorText_;
};

}  // namespace Tavu
