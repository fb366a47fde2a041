#pragma once

#include "UsersDataSource.h"

#include <App/Views/Settings/SettingsFlyoutDataSourceBase.h>

namespace Tavu {

/// The account in the settings: who is signed in, and whether the next start signs in automatically. Follows changes of
/// the account.
class MyTavuFlyoutDataSource : public Tavu::SettingsFlyoutDataSourceBase {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::UserDataSource* user READ User NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY propertiesChanged)
    Q_PROPERTY(bool isInHome READ IsInHome NOTIFY propertiesChanged)
    Q_PROPERTY(QString username READ Username NOTIFY propertiesChanged)
    Q_PROPERTY(QString emailAddress READ EmailAddress NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasEmailAddress READ HasEmailAddress NOTIFY propertiesChanged)
    Q_PROPERTY(
        bool myTavuAutomaticSignIn READ MyTavuAutomaticSignIn WRITE SetMyTavuAutomaticSignIn NOTIFY propertiesChanged)
    Q_PROPERTY(QString storePage READ StorePage CONSTANT)

public:
    MyTavuFlyoutDataSource();

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Account/MyTavuPreferencesContent.qml"); }
    /// Asks the account service for what is new. Until it answers, the account is shown as it was.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    void OnPropertiesChanged() override;

    /// The signed-in user with their picture; null while nobody is signed in.
    UserDataSource* User() const { return user_.get(); }
    bool IsSignedIn() const { return user_ != nullptr; }
    /// The user shares a home with others.
    bool IsInHome() const;
    QString Username() const;
    QString EmailAddress() const;
    bool HasEmailAddress() const;  ///< children of a home may have none

    bool MyTavuAutomaticSignIn() const;
    void SetMyTavuAutomaticSignIn(bool isAutomatic);

    /// Where this application comes from; empty when the installation does not say.
    static QString StorePage();

    Q_INVOKABLE void SignIn();
    Q_INVOKABLE void CreateAccount();
    Q_INVOKABLE void SwitchUser();
    Q_INVOKABLE void SignOut();

private:
    std::shared_ptr<UserDataSource> user_;
};

}  // namespace Tavu
