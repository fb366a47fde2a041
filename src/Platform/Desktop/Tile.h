#pragma once

#include <QDateTime>
#include <QString>

#include <vector>

/// A replacement for the live tile that Linux lacks: a folder with the notifications that a window of ours shows in
/// turn. All functions wait for the disk. Any thread.
namespace Platform {

/// Adds notifications to the tile.
class TileUpdater {
public:
    /// How many notifications the tile keeps. A new one removes the oldest.
    static constexpr int QueueLength = 5;
    /// The name by which a document refers to its picture, which is stored beside it.
    static constexpr char PictureName[] = "picture";

    /// Fails with a std::runtime_error when the tile's folder cannot be written.
    TileUpdater();

    /// Adds a document with its picture; one that is there already becomes the newest. Does nothing when the tile has
    /// been cleared since this updater was made: it may belong to another user by now. Fails with a std::runtime_error.
    void Update(const QByteArray& document, const QByteArray& picture) const;

    static void Clear();

private:
    QDateTime lastClear_;
};

struct TileNotification {
    QString title;
    QString picture;  ///< path of its file

    bool operator==(const TileNotification&) const = default;
};

QString TileFolder();
/// The notifications on the tile, the newest first.
std::vector<TileNotification> ReadTile();

}  // namespace Platform
