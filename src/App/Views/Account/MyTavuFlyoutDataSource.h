#pragma once

#include <App/Binding/BindableBase.h>

#include <functional>

namespace Tavu {

/// The account in the settings: who is signed in, and whether he is again at the next start. Follows the account. Main
/// thread only.
class MyTavuFlyoutDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY propertiesChanged)
    Q_PROPERTY(bool isInHome READ IsInHome NOTIFY propertiesChanged)
    Q_PROPERTY(QString username READ Username NOTIFY propertiesChanged)
    Q_PROPERTY(QString emailAddress READ EmailAddress NOTIFY propertiesChanged)
    Q_PROPERTY(
        bool myTavuAutomaticSignIn READ MyTavuAutomaticSignIn WRITE SetMyTavuAutomaticSignIn NOTIFY propertiesChanged)

public:
    /// Asks the account service who is signed in, so that the server manager knows.
    using RefreshAccount = std::function<Async::Task<>(std::stop_token)>;

    explicit MyTavuFlyoutDataSource(RefreshAccount refreshAccount);

    /// Shows the account as it was when the service does not answer.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;

    bool IsSignedIn() const;
    /// The user shares a home with others.
    bool IsInHome() const;
    QString Username() const;
    QString EmailAddress() const;

    bool MyTavuAutomaticSignIn() const;
    void SetMyTavuAutomaticSignIn(bool isAutomatic);

private:
    const RefreshAccount refreshAccount_;
};

}  // namespace Tavu
