#include "TavuPlayer.h"

#include <Net/Model/TavuContainer.h>
#include <Net/Tools/VersionParser.h>

#include <algorithm>

namespace TavuNet {

void TavuPlayer::OnConnectionTestedAvailable(const TavuContainer& answer) {
    const auto& items = answer.Children();
    const auto found =
        std::ranges::find_if(items, [&](const auto& item) { return item->Get("machineIdentifier") == id; });
    if (found == items.end()) return;
    const TavuItem& described = **found;
    if (const QString text = described.Get("protocol"); !text.isEmpty()) protocol = text;
    if (const auto number = described.Get<std::optional<int>>("protocolVersion"))
        protocolVersion = QVersionNumber(*number);
    if (const QString text = described.Get("protocolCapabilities"); !text.isEmpty())
        playerCapabilities = ToFlags<PlayerProtocolCapability>(text);
    if (const QString title = described.Get("title"); !title.isEmpty()) name = title;
    if (const auto answered = VersionParser::TryParse(described.Get("version"))) version = *answered;
}

}  // namespace TavuNet
