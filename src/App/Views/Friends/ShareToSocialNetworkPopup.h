#pragma once

#include "SendTextPopup.h"

#include <App/Popups/Toast.h>
#include <Net/Account/MyTavuSocialNetworkClient.h>
#include <Net/Devices/UserToken.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// Asks for a message about a film that the user has watched, and posts it on a social network.
class ShareToSocialNetworkPopup : public SendTextPopup {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ShareToSocialNetworkPopup(const TavuNet::TavuItem& item, const TavuNet::TavuItem& network)
        : SendTextPopup(tr("Share ‘%1’ to %2").arg(item.Get("title"), network.Get("title")), tr("Message"), tr("Share"),
                        tr("I just watched '%1' on Tavu.").arg(item.Get("title"))),
          url_(item.Get("url")),
          network_(network.Get("key")),
          networkName_(network.Get("title")) {}

protected:
    Async::Task<> SendAsync() override {
        const TavuNet::UserSession user;
        co_await TavuNet::MyTavuSocialNetworkClient().ShareAsync(network_, url_, Text());
        if (!user.IsOver()) Toast::Show({.content = tr("Shared to %1").arg(networkName_)});
    }

private:
    const QString url_;
    const QString network_;
    const QString networkName_;
};

}  // namespace Tavu
