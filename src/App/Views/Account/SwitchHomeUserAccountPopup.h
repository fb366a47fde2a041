#pragma once

#include "UsersDataSource.h"

#include <App/Popups/ModalDialog.h>
#include <Async/Scope.h>

namespace Tavu {

enum class SwitchHomeUserAccountPopupOutcome { Cancel = 0, Failed = 1, Switched = 2 };

/// "Who's watching?" Covers the whole window at once, also while the users are loading. The account service switches to
/// the chosen user. Without the service only the last user can go on, with the PIN that this device can check. There is
/// no outcome when the popup was closed before an answer, as after a sign-out.
class SwitchHomeUserAccountPopup : public ModalDialog<std::optional<SwitchHomeUserAccountPopupOutcome>> {
    Q_OBJECT
    QML_NAMED_ELEMENT(SwitchHomeUserAccountPopupDataSource)  // the file that shows it has the other name
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(UiState uiState READ State NOTIFY uiStateChanged)
    Q_PROPERTY(QString header READ Header NOTIFY headerChanged)
    Q_PROPERTY(Tavu::ListModel* users READ UserList CONSTANT)
    Q_PROPERTY(int selectedIndex READ SelectedIndex WRITE SetSelectedIndex NOTIFY selectedUserChanged)
    Q_PROPERTY(Tavu::UserDataSource* selectedUser READ SelectedUser NOTIFY selectedUserChanged)
    Q_PROPERTY(QString pin READ Pin WRITE SetPin NOTIFY pinChanged)

public:
    enum class UiState {
        Invalid = 0,  ///< the users are loading
        AccountSelection = 1,
        PinEntry = 2,
        WrongPinEntered = 3,  ///< for a moment
        SwitchingAccount = 4,
        SwitchingToProtectedAccount = 5,
        SwitchedAccount = 6,
        FailedToSwitchAccount = 7,
        Cancelled = 8,
    };
    Q_ENUM(UiState)

    /// Whether the user wants to switch, or the application has to ask.
    enum class Initiative { User, Application };

    explicit SwitchHomeUserAccountPopup(Initiative initiative);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Account/SwitchHomeUserAccountPopup.qml"); }
    SizingMode Sizing() const override { return SizingMode::ForceFullscreen; }
    bool CanBeDismissed() const override { return false; }
    /// Whether one can go back from the PIN to the users, which takes several. True also while a PIN is checked, so
    /// that the back button does not disappear for a moment.
    bool CanGoBack() const override;
    bool OnBackPress() override;

    UiState State() const { return uiState_; }
    const QString& Header() const { return header_; }
    ListModel* UserList() const { return users_->UserList(); }
    int SelectedIndex() const;
    /// Marks a user without choosing them.
    void SetSelectedIndex(int index);
    UserDataSource* SelectedUser() const { return selectedUser_.get(); }
    /// Switches to this user, or asks for their PIN first.
    Q_INVOKABLE void SelectUser(int index);

    /// The digits so far. The fourth sends them.
    const QString& Pin() const { return pin_; }
    void SetPin(const QString& pin);
    /// A digit typed in the list of users begins the PIN of the marked one, if there is a PIN.
    Q_INVOKABLE void GoToPinEntry(const QString& digit);

signals:
    void uiStateChanged();
    void headerChanged();
    void selectedUserChanged();
    void pinChanged();

protected:
    std::optional<SwitchHomeUserAccountPopupOutcome> GetOutcome() const override { return outcome_; }

private:
    using enum UiState;

    Async::Task<> OfferUsersAsync();
    void OfferLastKnownUsers();
    void OnUsersChanged();
    Async::Task<> OfferOthersAsync();
    bool IsServiceSilent() const { return (usersRequest_ && !usersRequest_->IsDone()) || users_->IsServiceSilent(); }
    int IndexOf(qint64 userId) const;
    void SetState(UiState state);
    void SetHeader(const QString& header) { SetProperty(header_, header, &SwitchHomeUserAccountPopup::headerChanged); }
    QString GetHeaderTextFromUiState() const;

    Async::Task<> SwitchAccountAsync(std::stop_token token);
    void ChooseAgain();
    void OfferUsersAnew();
    Async::Task<> FailAsync(bool isRefused);

    const Initiative initiative_;
    const std::shared_ptr<UsersDataSource> users_;
    std::optional<Async::Task<>> usersRequest_;  ///< the latest request for the users
    std::shared_ptr<UserDataSource> selectedUser_;
    QString pin_;
    UiState uiState_ = UiState::Invalid;
    QString header_;
    std::optional<SwitchHomeUserAccountPopupOutcome> outcome_;
    Async::Latest switch_{Token()};
};

}  // namespace Tavu
