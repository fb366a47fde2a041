#pragma once

#include "SendTextPopup.h"

#include <Net/Account/MyTavuFriendClient.h>

namespace Tavu {

/// Invites a person by user name or email address.
class SendFriendRequestPopup : public SendTextPopup {
    Q_OBJECT
    QML_ANONYMOUS

public:
    SendFriendRequestPopup() : SendTextPopup(tr("Add a friend"), tr("Username or email"), tr("Invite")) {}

protected:
    Async::Task<> SendAsync() override {
        return TavuNet::MyTavuFriendClient().SendFriendRequestAsync(Text().trimmed());
    }
};

}  // namespace Tavu
