#pragma once

#include <QString>

#include <optional>

namespace TavuNet {

/// Translates the word for a type of media in a voice command, spoken in the user's language, to the servers' name for
/// it: "song" becomes "track". None for any other word.
std::optional<QString> GetHubByType(const QString& word);

}  // namespace TavuNet
