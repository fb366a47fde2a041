#pragma once

#include <Net/Storage/Saved.h>
#include <Net/Tools/ProtocolText.h>

namespace TavuNet {

/// Who is signed in with the account service. Without an access token nobody is. A plain value; the server manager has
/// the one that counts.
///
/// A user of a home may have a PIN. Then the record is locked at the start and whenever somebody else may have sat down
/// at the desk, and nothing acts in the user's name until the PIN is entered. That works without a network: the hash of
/// the PIN comes with the access token that it was salted with, in the same answer of the service.
struct MyTavuAccount {
    static constexpr qint64 InvalidUserId = -1;

    QString userName;
    QString accessToken;
    qint64 id = InvalidUserId;
    bool isRestricted = false;  ///< a user of the home who may not change everything
    bool isLocked = false;      ///< a user of the home who has not entered his PIN yet
    bool isAdmin = false;       ///< may manage the home, or has none
    bool isInHome = false;
    QString title;  ///< the name to show
    QString emailAddress;
    QDateTime joinedAt = Time_tToUtcDateTime(0);
    QString pinHash;  ///< empty without a PIN
    QString thumb;    ///< address of the user's picture
    QString queueEmail;

    bool IsSignedIn() const { return !accessToken.isEmpty(); }
    bool IsPinProtected() const { return !pinHash.isEmpty(); }

    /// Asks for the PIN from now on, when there is one.
    void Lock();
    /// True when the record is open afterwards.
    bool TryUnlockMyTavuAccountWithPinHash(const QString& hash);
    /// For programs without a window, where nobody could enter a PIN.
    void UnlockForBackgroundTask() { isLocked = false; }

    /// What `pinHash` is when this is the user's PIN: none for no PIN. Fails with a `std::invalid_argument` when it
    /// does not have four characters.
    QString HashPin(const QString& pin) const;

    /// The same user with the same details, locked or not.
    bool operator==(const MyTavuAccount& other) const;

    /// The lock is not saved: a user of a home is asked again after each start.
    void Members(Saved& saved);
    void OnDeserialized() { isLocked = isInHome && IsSignedIn(); }
};

}  // namespace TavuNet
