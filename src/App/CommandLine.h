#pragma once

#include <QString>

#include <optional>

namespace Tavu::CommandLine {

/// Opens a small window (the live tile) that shows what is new, instead of the application.
inline constexpr char Tile[] = "--tile";

// Options that are answered in the terminal, without a window.

/// Answers `--help` and `--version`, which need no display. Returns the exit status, or nothing for any other argument.
std::optional<int> Answer(const QString& argument);

/// Reports an unknown option; call it once Qt has removed its own options. Returns the exit status, or nothing for an
/// argument that is no option.
std::optional<int> Refuse(const QString& argument);

/// Exists while Qt connects to the display. Without a display, Qt would end the program with advice for developers;
/// this prints what is wrong instead. `argument`, the first on the command line, is reported when it is an unknown
/// option.
class DisplaySearch {
public:
    explicit DisplaySearch(const char* argument);
    DisplaySearch(const DisplaySearch&) = delete;
    ~DisplaySearch();
};

}  // namespace Tavu::CommandLine
