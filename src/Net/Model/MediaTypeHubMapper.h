#pragma once

#include <QString>

#include <optional>

namespace TavuNet {

/// What servers call the kind of media that somebody asked for by voice, in the user's language: "song" is "track".
/// None for any other word.
std::optional<QString> GetHubByType(const QString& word);

}  // namespace TavuNet
