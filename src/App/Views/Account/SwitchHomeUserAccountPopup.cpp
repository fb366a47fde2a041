#include "SwitchHomeUserAccountPopup.h"

#include <App/Popups/Dialogs.h>
#include <Async/Together.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log switchLog{"SwitchHomeUserAccountPopupDataSource"};
constexpr int pinLength = 4;

/// How long to wait for the account service before showing the users that it listed last.
constexpr auto patience = 1s;

/// The service, or a proxy before it, is out of order, or a hotel's network wants a sign-in first. That is no refusal
/// of the user.
bool IsTransientHttpErrorCode(int status) { return status < 400 || status == 407 || status == 429 || status >= 500; }

bool IsWrongPin(const TavuHttpException& failure) {
    return (failure.statusCode == 401 || failure.statusCode == 422) &&
           !QByteArrayView(failure.what()).contains("Invalid authentication token");
}

/// The outcome of trying to go on as another user, or as the same one.
enum class Answer {
    Yes,
    WrongPin,
    PinChanged,  ///< somebody has set or removed the user's PIN since the service listed the users
    UnknownUser,
    No,
    None
};

/// Asks the account service for the users again, and whether this one has a PIN by now. Nothing when it does not say.
Async::Task<std::optional<bool>> HasPinNowAsync(qint64 userId) {
    try {
        const auto home = co_await TavuServerManager::Current()->Session().GetHomeAccountsContainerAsync(
            MyTavuSession::Refresh::Always);
        for (const auto& user : home->Children())
            if (user->Get<qint64>("id") == userId) co_return user->GetBoolean("protected");
    } catch (const std::exception&) {
        switchLog.Failed("listing the home users again");
    }
    co_return std::nullopt;
}

/// `pin` is null for a user without one.
Async::Task<Answer> AskAccountServiceAsync(std::shared_ptr<UserDataSource> user, QString pin, std::stop_token token) {
    auto& manager = *TavuServerManager::Current();
    if (!manager.MyTavuAccount().IsSignedIn()) co_return Answer::None;
    switchLog.Crumb(TavuEventLevel::Info, "Switching home user account to #{0} ({1})", user->id,
                    user->isProtected ? "pin-protected" : "not pin-protected");
    for (const bool isFirst : {true, false}) {
        std::optional<TavuHttpException> refusal;
        try {
            co_await manager.Session().SwitchHomeUserAsync(user->id, pin, Timeouts::SignInMyTavuAccount, token);
            co_return Answer::Yes;
        } catch (const std::exception& failure) {
            const auto exception = std::current_exception();
            if (IsOperationCanceledException(exception)) throw;
            const auto* answer = dynamic_cast<const TavuHttpException*>(&failure);
            if (!answer || IsTransientHttpErrorCode(answer->statusCode)) {
                const auto chain = GetInnerExceptionChainText(exception);
                switchLog.Warning("{0} switching home user account (will try offline): {1}", chain, failure.what());
                switchLog.Crumb("{0} switching home user account (will try offline)", chain);
                co_return Answer::None;
            }
            refusal.emplace(*answer);
        }
        if (IsWrongPin(*refusal)) {
            const std::optional<bool> hasPin = co_await HasPinNowAsync(user->id);
            Async::ThrowIfCanceled(token);
            if (hasPin && *hasPin == pin.isNull()) co_return Answer::PinChanged;
            if (hasPin.value_or(user->isProtected)) {
                switchLog.Info("Incorrect PIN entered for home user account to #{0}", user->id);
                co_return Answer::WrongPin;
            }
            if (!hasPin) co_return Answer::None;  // the service is out of order
        }
        switchLog.Error("HTTP error {0} ({1}) while switching home user account: {2}", refusal->statusCode,
                        StatusName(refusal->statusCode), refusal->what());
        if (refusal->statusCode == 404 && !isFirst) co_return Answer::UnknownUser;
        // A refusal signs out, but the service may be mistaken for a moment.
        if (isFirst) co_await Async::Clock::Current().DelayAsync(1s, token);
    }
    co_return Answer::No;
}

/// Checks the PIN with the account on this device, which knows nothing about other users.
Answer AskAccount(const UserDataSource& user, const QString& pin) {
    auto& manager = *TavuServerManager::Current();
    if (user.id != manager.MyTavuAccount().id) return Answer::None;
    if (manager.TryUnlockMyTavuAccount(pin)) return Answer::Yes;
    return manager.MyTavuAccount().IsPinProtected() ? Answer::WrongPin : Answer::None;
}

QString Text(const char* name) {
    return Resources::GetString(QStringLiteral("SwitchHomeUserAccountPopupDataSource_") + name);
}

/// For when the account service has given no usable answer.
QString NoAnswerText() {
    return Text("OutcomeMessage_FailedToSwitchAccount") + ' ' + QObject::tr("Check that this device is online.");
}

}  // namespace

SwitchHomeUserAccountPopup::SwitchHomeUserAccountPopup(Initiative initiative)
    : initiative_(initiative), users_(Async::Make<UsersDataSource>(*TavuServerManager::Current())) {
    connect(this, &ModalDialogBase::opened, this, [this] {
        ReportPageNavigation({{"page", "userPicker"}, {"mode", "modal"}});
        LogExceptionIfFaulted(OfferUsersAsync());
    });
    // An answer that arrives after the popup has closed, as after a sleep, would open the account to whoever sits there
    // then.
    connect(this, &ModalDialogBase::closed, this, [this] { switch_.End(); });
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this,
                     [this](AccountChange change) {
                         if (change != AccountChange::SignedOut || !IsOpen()) return;
                         Log("SwitchHomeUserAccountPopup").Warning("User got signed out, closing popup");
                         Close();
                     });
}

Async::Task<> SwitchHomeUserAccountPopup::OfferUsersAsync() {
    const auto request = usersRequest_.emplace(users_->InitializeAsync());
    co_await Async::First(request, Async::Clock::Current().DelayAsync(patience, Token()));
    if (IsOpen() && !request.IsDone()) OfferLastKnownUsers();
    co_await request.Ended();
    if (!IsOpen()) co_return;
    bool isRefused = false;
    try {
        request.Get();
    } catch (const std::exception&) {
        Log("AppCore").Failed("initializing UsersDataSource");
        isRefused = true;
    }
    if (isRefused) {
        // Signs out, which closes this, unless the service was mistaken.
        co_await TavuServerManager::Current()->Session().TryRefreshMyTavuAccountAsync();
        co_await Async::Clock::Current().DelayAsync(1s, Token());
        if (IsOpen()) LogExceptionIfFaulted(OfferUsersAsync());
        co_return;
    }
    if (users_->IsHomeMissing()) {
        if (uiState_ != Invalid) users_->ShowLastKnown();  // no user moves under the pointer
        LogExceptionIfFaulted(OfferOthersAsync());
    }
    const bool isChoosing = uiState_ == Invalid || uiState_ == AccountSelection;
    if (isChoosing && initiative_ == Initiative::Application && users_->Users().Count() == 1) co_return SelectUser(0);
    if (uiState_ != Invalid) co_return OnUsersChanged();
    SetSelectedIndex(IndexOf(TavuServerManager::Current()->MyTavuAccount().id));
    SetState(AccountSelection);
}

/// Shows the users that the account service listed last, while it does not answer.
void SwitchHomeUserAccountPopup::OfferLastKnownUsers() {
    if (!users_->ShowLastKnown()) return;
    SetSelectedIndex(IndexOf(TavuServerManager::Current()->MyTavuAccount().id));
    SetState(AccountSelection);
}

void SwitchHomeUserAccountPopup::OnUsersChanged() {
    if (uiState_ == AccountSelection) SetSelectedIndex(std::max(0, IndexOf(selectedUser_->id)));
    else emit selectedUserChanged();  // the same user is shown, but has another index
    emit canBeDismissedChanged();
}

/// Asks the account service again until it lists the users of the home. Until then only the last user could be offered.
Async::Task<> SwitchHomeUserAccountPopup::OfferOthersAsync() {
    bool isKnown = false;
    for (auto pause = 3s; !isKnown; pause = std::min(2 * pause, 30s)) {
        co_await Async::Clock::Current().DelayAsync(pause, Token());
        if (!IsOpen()) co_return;
        try {
            co_await TavuServerManager::Current()->Session().GetHomeAccountsContainerAsync(
                MyTavuSession::Refresh::IfNecessary);
            isKnown = true;
        } catch (const std::exception&) {
            // The service is still away.
        }
    }
    if (!IsOpen()) co_return;
    co_await users_->InitializeAsync();
    OnUsersChanged();
}

// Choosing a user.

int SwitchHomeUserAccountPopup::SelectedIndex() const { return selectedUser_ ? IndexOf(selectedUser_->id) : -1; }

int SwitchHomeUserAccountPopup::IndexOf(qint64 userId) const {
    const auto& users = users_->Users();
    const auto found = std::ranges::find(users, userId, &UserDataSource::id);
    return found == users.end() ? -1 : int(found - users.begin());
}

void SwitchHomeUserAccountPopup::SetSelectedIndex(int index) {
    if (index < 0 || index >= users_->Users().Count()) return;
    const auto user = users_->Users()[index];
    if (SetProperty(selectedUser_, user, &SwitchHomeUserAccountPopup::selectedUserChanged))
        switchLog.Verbose("Selected user with ID #{0}", user->id);
}

void SwitchHomeUserAccountPopup::SelectUser(int index) {
    if ((uiState_ != Invalid && uiState_ != AccountSelection) || index < 0 || index >= users_->Users().Count()) return;
    switchLog.Verbose("Selecting user #{0}", users_->Users()[index]->id);
    SetSelectedIndex(index);
    // The admin of the home needs no PIN to switch to another user, unless the account is locked: then somebody else
    // may be here.
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    const bool isPinNeeded = selectedUser_->isProtected && (!account.isAdmin || account.isLocked);
    SetState(isPinNeeded ? PinEntry : SwitchingAccount);
}

void SwitchHomeUserAccountPopup::GoToPinEntry(const QString& digit) {
    if (uiState_ != AccountSelection || !selectedUser_ || !selectedUser_->isProtected) return;
    SetState(PinEntry);
    SetPin(digit);
}

void SwitchHomeUserAccountPopup::SetPin(const QString& pin) {
    if (uiState_ != PinEntry || !SetProperty(pin_, pin, &SwitchHomeUserAccountPopup::pinChanged)) return;
    SetHeader(GetHeaderTextFromUiState());
    if (pin.size() == pinLength) SetState(SwitchingToProtectedAccount);
}

bool SwitchHomeUserAccountPopup::CanGoBack() const {
    const bool isPinVisible =
        uiState_ == PinEntry || uiState_ == WrongPinEntered || uiState_ == SwitchingToProtectedAccount;
    return isPinVisible && users_->Users().Count() > 1;
}

bool SwitchHomeUserAccountPopup::OnBackPress() {
    if (uiState_ != PinEntry || !CanGoBack()) return false;
    SetState(AccountSelection);
    return true;
}

void SwitchHomeUserAccountPopup::SetState(UiState state) {
    if (state == AccountSelection || state == PinEntry) SetProperty(pin_, {}, &SwitchHomeUserAccountPopup::pinChanged);
    if (!SetProperty(uiState_, state, &SwitchHomeUserAccountPopup::uiStateChanged)) return;
    emit canBeDismissedChanged();
    Trace().Verbose("GoToStateAsync({0})", EnumName(state));
    SetHeader(GetHeaderTextFromUiState());
    if (state == SwitchingAccount || state == SwitchingToProtectedAccount)
        LogExceptionIfFaulted(SwitchAccountAsync(switch_.Begin()));
}

QString SwitchHomeUserAccountPopup::GetHeaderTextFromUiState() const {
    switch (uiState_) {
        case AccountSelection: return Text("GetHeaderTextFromUiState_Select_User");
        case PinEntry: return Text("GetHeaderTextFromUiState_Enter_PIN");
        case WrongPinEntered: return Text("GetHeaderTextFromUiState_Wrong_PIN");
        case SwitchingAccount:
        case SwitchingToProtectedAccount:
        case SwitchedAccount:
            return Text(initiative_ == Initiative::User ? "GetHeaderTextFromUiState_Switching"
                                                        : "GetHeaderTextFromUiState_Signing_In");
        case Invalid:
        case FailedToSwitchAccount:
        case Cancelled: break;
    }
    return {};
}

// Switching.

Async::Task<> SwitchHomeUserAccountPopup::SwitchAccountAsync(std::stop_token token) {
    const auto user = selectedUser_;
    // For a user with a PIN, the admin sends an empty one: a null string would not be sent.
    const bool isPinKnown = user->isProtected || !pin_.isEmpty();
    const QString pin = !isPinKnown ? QString() : pin_.isNull() ? QString("") : pin_;
    // If the service has been silent so far, check the PIN on this device first. Only the service knows other users, so
    // those wait for it.
    Answer answer = IsServiceSilent() ? AskAccount(*user, pin) : Answer::None;
    if (answer == Answer::None) answer = co_await AskAccountServiceAsync(user, pin, token);
    if (answer == Answer::PinChanged) {
        co_await users_->InitializeAsync();
        Async::ThrowIfCanceled(token);
        SetState(AccountSelection);
        co_return SelectUser(IndexOf(user->id));
    }
    if (answer == Answer::None) answer = AskAccount(*user, pin);
    const UiState result = answer == Answer::Yes        ? SwitchedAccount
                           : answer == Answer::WrongPin ? WrongPinEntered
                                                        : FailedToSwitchAccount;
    switchLog.Crumb("Switch home user account resulted in state {0}", EnumName(result));

    switch (answer) {
        case Answer::Yes:
            SetState(SwitchedAccount);
            outcome_ = SwitchHomeUserAccountPopupOutcome::Switched;
            CloseByItself();
            break;
        case Answer::WrongPin:
            SetState(WrongPinEntered);
            co_await Async::Clock::Current().DelayAsync(500ms, token);
            SetState(PinEntry);
            SetHeader(Text("GetHeaderTextFromUiState_Wrong_PIN"));  // until the next digit
            break;
        case Answer::UnknownUser:
            SetHeader(tr("User not found"));
            co_await Async::Clock::Current().DelayAsync(1s, token);
            if (user->id != TavuServerManager::Current()->MyTavuAccount().id) co_return OfferUsersAnew();
            [[fallthrough]];
        default:
            if (answer == Answer::None && users_->Users().Count() > 1) co_return ChooseAgain();
            co_await FailAsync(answer != Answer::None);
    }
}

/// The account service is still silent, and without it only the last user can go on.
void SwitchHomeUserAccountPopup::ChooseAgain() {
    LogExceptionIfFaulted(ShowNoticeAsync(tr("Error"), NoAnswerText()));
    SetState(AccountSelection);
}

/// Another user than the signed-in one has left the home since the service listed it.
void SwitchHomeUserAccountPopup::OfferUsersAnew() {
    SetState(Invalid);
    auto& session = TavuServerManager::Current()->Session();
    LogExceptionIfFaulted(session.GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always));
    LogExceptionIfFaulted(OfferUsersAsync());
}

Async::Task<> SwitchHomeUserAccountPopup::FailAsync(bool isRefused) {
    SetState(FailedToSwitchAccount);
    outcome_ = SwitchHomeUserAccountPopupOutcome::Failed;
    const QString message = isRefused
                                ? Text("OutcomeMessage_FailedToSwitchAccount")
                                : NoAnswerText() + ' ' + tr("Tavu will close now to protect the other user’s data.");
    const auto isRead = ShowNoticeAsync(tr("Error"), message);
    TavuServerManager& manager = *TavuServerManager::Current();
    if (isRefused) emit manager.myTavuUnauthorizedError();  // signs out, which closes this
    co_await isRead;
    Close();
}

}  // namespace Tavu
