#pragma once

#include <Net/Storage/Saved.h>

namespace TavuNet {

/// Who is signed in with the account service; all empty when nobody is.
struct MyTavuAccount {
    QString userName;
    QString accessToken;
    qint64 id = 0;
    bool isRestricted = false;  ///< a user of the home who may not change everything
    bool isLocked = false;      ///< a user of the home who has not entered his PIN yet

    void Members(Saved& saved) {
        saved("AccessToken", accessToken);
        saved("Id", id);
        saved("IsRestricted", isRestricted);
        saved("Username", userName);
    }
};

}  // namespace TavuNet
