#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// Shares on social networks what the signed-in user has watched.
class MyTavuSocialNetworkClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// Answers with one entry for each network: `<Directory key="gazette" title="Gazette" linked="1"/>`
    Async::Task<TavuClient::Container> GetSocialNetworksAsync(std::stop_token token = {}) const;
    /// Posts `url`, and `message` unless it is empty. Cannot be canceled.
    Async::Task<> ShareAsync(const QString& socialNetworkKey, const QString& url, const QString& message) const;
};

}  // namespace TavuNet
