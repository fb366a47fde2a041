#include "MyTavuClientBase.h"

#include <Net/Services/Resources.h>

namespace TavuNet {

TavuClient::Pointer MyTavuClientBase::MakeClient(const QString& accessToken) const {
    if (accessToken.isEmpty()) throw TavuException(Resources::GetString("UserNotSignedIn"));
    const auto client = TavuClient::FromMyTavuAccessToken(accessToken, timeout_);
    if (!client) throw TavuException(Resources::GetString("CannotReachMyTavu_Exception_Message"));
    return client;
}

}  // namespace TavuNet
