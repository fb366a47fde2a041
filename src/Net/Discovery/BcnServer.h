#pragma once

#include "BcnDevice.h"

namespace TavuNet {

/// Discovery of media servers; this application is a small one.
class BcnServer : public BcnDevice {
public:
    explicit BcnServer(Async::Clock& clock, BcnPlace place = {.searchPort = 32414, .announcementPort = 32415})
        : BcnDevice("BcnServer", std::move(place), clock) {}

private:
    Advertisement CreateAdvertisementMessage() const override;
    std::shared_ptr<TavuDevice> CreateDevice(const Headers& headers) const override;
    QUrl AddressOf(const QUrl& plain, const Headers& headers) const override;
};

}  // namespace TavuNet
