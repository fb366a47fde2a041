#pragma once

#include <QString>

#include <optional>

namespace Tavu::CommandLine {

/// Shows what is new on a small tile, instead of Tavu.
inline constexpr char Tile[] = "--tile";

// What is answered in the terminal, without a window.

/// For `--help` and `--version`, also where there is no display. The status to end with; none for anything else.
std::optional<int> Answer(const QString& argument);

/// For an option that nobody knows, once Qt has taken its own. The status to end with; none for an argument.
std::optional<int> Refuse(const QString& argument);

}  // namespace Tavu::CommandLine
