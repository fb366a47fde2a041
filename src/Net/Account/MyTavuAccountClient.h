#pragma once

#include "MyTavuAccount.h"
#include "MyTavuClientBase.h"

#include <Async/Task.h>

namespace TavuNet {

/// Signs in to the account service and creates accounts. Each operation answers with a new, unlocked record.
/// `MyTavuSession` decides whether it becomes the current account, and finds out whether the user is an administrator.
/// All fail with status 401 for a wrong password or an access token that is no longer valid.
class MyTavuAccountClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    Async::Task<MyTavuAccount> LoginAsync(QString userName, QString password, std::stop_token token = {}) const;
    /// The user to whom the access token belongs.
    Async::Task<MyTavuAccount> GetAccountAsync(QString accessToken, std::stop_token token = {}) const;
    Async::Task<MyTavuAccount> CreateAccountAsync(QString userName, QString emailAddress, QString password,
                                                  std::stop_token token = {}) const;
    /// Switches to another user of the home. `pin` is as the user typed it; null for a user without one. `accessToken`
    /// is that of the present user.
    Async::Task<MyTavuAccount> SwitchHomeUserAsync(qint64 userId, QString pin, QString accessToken,
                                                   std::stop_token token = {}) const;
};

}  // namespace TavuNet
