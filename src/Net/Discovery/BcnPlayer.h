#pragma once

#include "BcnDevice.h"

namespace TavuNet {

/// Discovery of players under remote control; this application is one.
class BcnPlayer : public BcnDevice {
public:
    static constexpr auto TavuProtocol = "tavu";
    static constexpr auto PlayerProtocolVersion = "1";
    static constexpr auto ProtocolCapabilities = "timeline,playback,mirror,playqueues";

    explicit BcnPlayer(Async::Clock& clock, BcnPlace place = {.searchPort = 32412, .announcementPort = 32413})
        : BcnDevice("BcnPlayer", std::move(place), clock) {}

private:
    Advertisement CreateAdvertisementMessage() const override;
    std::shared_ptr<TavuDevice> CreateDevice(const Headers& headers) const override;
};

}  // namespace TavuNet
