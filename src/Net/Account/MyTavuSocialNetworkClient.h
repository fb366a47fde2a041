#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// Tells others on a social network what whoever is signed in has watched.
class MyTavuSocialNetworkClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// `<Directory key="gazette" title="Gazette" linked="1"/>`
    Async::Task<TavuClient::Container> GetSocialNetworksAsync(std::stop_token token = {}) const;
    /// Posts an address, and a text when there is one. Goes on to its end.
    Async::Task<> ShareAsync(const QString& socialNetworkKey, const QString& url, const QString& message) const;
};

}  // namespace TavuNet
