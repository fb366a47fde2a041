#pragma once

#include "SendTextPopup.h"

#include <Net/Account/MyTavuFriendClient.h>

namespace Tavu {

/// Invites somebody by name or address.
class SendFriendRequestPopup : public SendTextPopup {
    Q_OBJECT
    QML_ANONYMOUS

public:
    SendFriendRequestPopup() : SendTextPopup(tr("Add a friend"), tr("User name or email"), tr("Invite")) {}

protected:
    Async::Task<> SendAsync(QString username) override {
        return TavuNet::MyTavuFriendClient().SendFriendRequestAsync(username.trimmed());
    }
};

}  // namespace Tavu
