#pragma once

#include <App/Binding/ObservableCollection.h>

namespace TavuNet {
class TavuItem;
class TavuServerManager;
struct MyTavuAccount;
}  // namespace TavuNet

namespace Tavu {

/// A user of the home, or the only user of an account without a home. Main thread only.
class UserDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString image READ Image CONSTANT)
    Q_PROPERTY(bool isAdmin MEMBER isAdmin CONSTANT)
    Q_PROPERTY(bool isProtected MEMBER isProtected CONSTANT)

public:
    /// `<User id="7" title="Jane" thumb="https://…" admin="1" protected="0" restricted="0"/>`
    explicit UserDataSource(const TavuNet::TavuItem& user);
    explicit UserDataSource(const TavuNet::MyTavuAccount& account);

    const qint64 id;
    const QString title;
    const bool isAdmin;
    const bool isProtected;  ///< has a PIN
    const bool isRestricted;

    /// The key of the user's picture; empty without one.
    const QString& Image() const { return image_; }

private:
    QString image_;
};

/// The users of the home to which the signed-in user belongs, and which of them that is. Follows changes of the
/// account. Main thread only.
class UsersDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::UserDataSource* activeUser READ ActiveUser NOTIFY activeUserChanged)
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY activeUserChanged)
    Q_PROPERTY(bool isInHome READ IsInHome NOTIFY activeUserChanged)

public:
    using List = ObservableCollection<UserDataSource>;

    /// Lists only the signed-in user at first. `manager` lives longer.
    explicit UsersDataSource(TavuNet::TavuServerManager& manager);

    /// Loads the users of the home. Without an answer the signed-in user stays the only one. Fails when the account
    /// service does not accept the account any more.
    Async::Task<> InitializeAsync();
    /// Shows the users that the service listed last, until it answers. False when it never did.
    bool ShowLastKnown();
    /// The service did not list the home, so it may have more users than `Users`.
    bool IsHomeMissing() const { return failure_ != nullptr; }
    /// No answer came from the service, so the user should not wait for it again.
    bool IsServiceSilent() const;

    /// In the order of the account service; none while nobody is signed in.
    const List& Users() const { return *users_; }
    ListModel* UserList() const { return users_.get(); }
    /// Null when the signed-in user is not in the list.
    UserDataSource* ActiveUser() const;
    bool IsSignedIn() const;
    bool IsInHome() const;

signals:
    void activeUserChanged();

private:
    void ShowAccountAlone();
    void Show(std::vector<std::shared_ptr<UserDataSource>> users);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<List> users_ = Async::Make<List>();
    std::exception_ptr failure_;
};

}  // namespace Tavu
