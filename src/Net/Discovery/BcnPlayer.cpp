#include "BcnPlayer.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuPlayer.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tools/EnumNames.h>

#include <QLocale>

namespace TavuNet {

BcnDevice::Advertisement BcnPlayer::CreateAdvertisementMessage() const {
    const auto self = TavuDefaultHttpHeaders::Current();
    const auto port = SelfServerPort();
    return {
        {"Content-Type", "tavu/media-player"},
        {"Name", self.deviceName},
        {"Device-Class", QLatin1StringView(EnumName(self.deviceClass)).toString().toLower()},
        {"Port", port ? QString::number(*port) : QString()},
        {"Product", self.product},
        {"Protocol", TavuProtocol},
        {"Protocol-Version", PlayerProtocolVersion},
        {"Resource-Identifier", self.clientIdentifier},
        {"Version", self.version},
        {"Protocol-Capabilities", ProtocolCapabilities},
    };
}

std::shared_ptr<TavuDevice> BcnPlayer::CreateDevice(const Headers& headers) const {
    bool isNumber = false;
    const int protocolVersion = QLocale::c().toInt(headers.value("Protocol-Version", "0"), &isNumber);
    const QString capabilities = headers["Protocol-Capabilities"];
    if (headers["Content-Type"] != "tavu/media-player" || !isNumber || capabilities.isEmpty()) return nullptr;

    const auto player = std::make_shared<TavuPlayer>(headers["Resource-Identifier"]);
    player->contentType = headers["Content-Type"];
    player->product = headers["Product"];
    player->protocol = headers["Protocol"];
    player->protocolVersion = QVersionNumber(protocolVersion);
    player->playerCapabilities = ToFlags<PlayerProtocolCapability>(capabilities);
    return player;
}

}  // namespace TavuNet
