#include "MyTavuAccount.h"

#include <Net/Tools/Text.h>

#include <tuple>

namespace TavuNet {

namespace {

constexpr int pinLength = 4;

auto Details(const MyTavuAccount& account) {
    return std::tie(account.userName, account.accessToken, account.id, account.isRestricted, account.isAdmin,
                    account.isInHome, account.title, account.emailAddress, account.joinedAt, account.pinHash,
                    account.thumb, account.queueEmail);
}

}  // namespace

void MyTavuAccount::Lock() {
    if (IsSignedIn()) isLocked = IsPinProtected();
}

bool MyTavuAccount::TryUnlockMyTavuAccountWithPinHash(const QString& hash) {
    if (hash.compare(pinHash, Qt::CaseInsensitive) == 0) isLocked = false;
    return !isLocked;
}

QString MyTavuAccount::HashPin(const QString& pin) const {
    if (pin.isEmpty()) return {};
    if (pin.size() != pinLength) throw std::invalid_argument("A PIN has four characters");
    return ToSha256(pin + accessToken);
}

bool MyTavuAccount::operator==(const MyTavuAccount& other) const { return Details(*this) == Details(other); }

void MyTavuAccount::Members(Saved& saved) {
    saved("AccessToken", accessToken);
    saved("EmailAddress", emailAddress);
    saved("Id", id);
    saved("IsAdmin", isAdmin);
    saved("IsInHome", isInHome);
    saved("IsRestricted", isRestricted);
    saved("JoinedAt", joinedAt);
    saved("PinHash", pinHash);
    saved("QueueEmail", queueEmail);
    saved("Thumb", thumb);
    saved("Title", title);
    saved("Username", userName);
}

}  // namespace TavuNet
