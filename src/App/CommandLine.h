#pragma once

#include <QString>

#include <optional>

/// What is answered in the terminal, without a window.
namespace Tavu::CommandLine {

/// For `--help` and `--version`, also where there is no display. The status to end with; none for anything else.
std::optional<int> Answer(const QString& argument);

/// For an option that nobody knows, once Qt has taken its own. The status to end with; none for an argument.
std::optional<int> Refuse(const QString& argument);

}  // namespace Tavu::CommandLine
