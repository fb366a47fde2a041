#pragma once

#include <QString>

#include <chrono>

namespace Tavu {

/// What a link asks Tavu to play. One program writes the link and another one reads it, maybe long after the first has
/// ended. Any thread.
///
///     QProcess::startDetached("xdg-open", {LaunchArguments{.key = album.Key(), .shuffle = false}.ToLink()});
struct LaunchArguments {
    QString key = {};  ///< the path of what to play on its server
    bool shuffle = true;
    std::chrono::milliseconds offset{0};  ///< where in the first item to start
    QString primaryServerAddress = {};    ///< the absolute address of the server that has it

    /// "?key=%2Flibrary%2Fmetadata%2F7&shuffle=0&offset=90000&primaryServerAddress=https%3A%2F%2Fattic.example"
    QString ToString() const;
    /// Throws a `TavuException` when the offset is invalid.
    static LaunchArguments FromString(const QString& text);

    /// "tavu:play?LaunchContext=…": opening it starts Tavu, or reaches the one that runs.
    QString ToLink() const;
    /// Whether the program was started with a link, valid or not.
    static bool IsLink(const QString& argument);
    /// Throws a `TavuException` when the link has nothing to play.
    static LaunchArguments FromLink(const QString& link);
};

}  // namespace Tavu
