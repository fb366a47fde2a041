#pragma once

#include <Net/Storage/Saved.h>
#include <Net/Tools/ProtocolText.h>

namespace TavuNet {

/// The user who is signed in to the account service; nobody is, while the access token is empty. A plain value: the
/// server manager holds the current one.
///
/// A user of a home may have a PIN. The record is then locked at the start and whenever another person may be using the
/// device, and nothing acts in the user's name until the PIN is entered. Unlocking works offline: the service sends the
/// hash of the PIN, salted with the access token, in the same answer as that token.
struct MyTavuAccount {
    static constexpr qint64 InvalidUserId = -1;

    QString userName;
    QString accessToken;
    qint64 id = InvalidUserId;
    bool isRestricted = false;  ///< a user of the home with limited rights
    bool isLocked = false;      ///< a user of the home who has not entered the PIN yet
    bool isAdmin = false;       ///< may manage the home, or belongs to none
    bool isInHome = false;
    QString title;  ///< the name to show
    QString emailAddress;
    QDateTime joinedAt = Never();
    QString pinHash;  ///< empty when the user has no PIN
    QString thumb;    ///< address of the user's picture
    QString queueEmail;

    bool IsSignedIn() const { return !accessToken.isEmpty(); }
    bool IsPinProtected() const { return !pinHash.isEmpty(); }
    /// Whether Tavu shows the user channels, Watch Later and recommendations. These come from outside the home, where
    /// nobody has chosen what a restricted user may see.
    bool MaySeeOnlineContent() const { return !isRestricted; }

    /// Requires the PIN from now on, when the user has one.
    void Lock();
    /// True when the record is unlocked afterwards.
    bool TryUnlockMyTavuAccountWithPinHash(const QString& hash);
    /// For programs without a window, where nobody could enter a PIN.
    void UnlockForBackgroundTask() { isLocked = false; }

    /// The hash to compare with `pinHash`; empty for an empty `pin`. Fails with a `std::invalid_argument` when the PIN
    /// does not have four characters.
    QString HashPin(const QString& pin) const;

    /// Compares all details except `isLocked`.
    bool operator==(const MyTavuAccount& other) const;

    /// The lock is not saved: a user of a home has to enter the PIN after each start.
    void Members(Saved& saved);
    void OnDeserialized() { isLocked = isInHome && IsSignedIn(); }
};

}  // namespace TavuNet
