#pragma once

#include "MyTavuAccount.h"
#include "MyTavuClientBase.h"

#include <Async/Task.h>

namespace TavuNet {

/// Users of the account service: each operation answers with a new, unlocked record. Whether it becomes the one that
/// counts, and whether the user is an administrator, is for the server manager to say.
/// They fail with status 401 for a wrong password, and for a token that is not valid any more.
class MyTavuAccountClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    Async::Task<MyTavuAccount> LoginAsync(QString userName, QString password, std::stop_token token = {}) const;
    /// The user to whom the access token belongs.
    Async::Task<MyTavuAccount> GetAccountAsync(QString accessToken, std::stop_token token = {}) const;
    Async::Task<MyTavuAccount> CreateAccountAsync(QString userName, QString emailAddress, QString password,
                                                  std::stop_token token = {}) const;
    /// To another user of the home, with his PIN as he entered it; null when he has none. `accessToken` is that of the
    /// present user.
    Async::Task<MyTavuAccount> SwitchHomeUserAsync(qint64 userId, QString pin, QString accessToken,
                                                   std::stop_token token = {}) const;
};

}  // namespace TavuNet
