#pragma once

#include <QString>

#include <optional>

namespace TavuNet {

/// What a player says of the media it plays: the server that they come from.
struct TimelineData {
    QString machineIdentifier;
    QString protocol;  ///< "http" when empty
    QString address;
    std::optional<int> port;
    QString token;
};

}  // namespace TavuNet
