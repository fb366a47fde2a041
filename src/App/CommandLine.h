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

/// For the time in which Qt looks for a display. Without one it ends the program with advice that helps nobody.
/// `argument` may be a mistake, too.
class DisplaySearch {
public:
    explicit DisplaySearch(const char* argument);
    DisplaySearch(const DisplaySearch&) = delete;
    ~DisplaySearch();
};

}  // namespace Tavu::CommandLine
