#pragma once

#include <QDateTime>
#include <QString>

#include <vector>

/// The live tile that Linux lacks: a folder with what it shows by turns, for a window of ours. Everybody here waits for
/// the disk, and may be on any thread.
namespace Platform {

/// Tells the tile what is new.
class TileUpdater {
public:
    /// So many things are on the tile. A new one pushes out the oldest.
    static constexpr int QueueLength = 5;
    /// What a document calls its picture, which lies beside it.
    static constexpr char PictureName[] = "picture";

    /// Fails with a std::runtime_error where there can be no tile.
    TileUpdater();

    /// Adds a document with its picture; one that is there already becomes the newest. Does nothing after a `Clear`
    /// that this updater did not see: the tile may belong to another user by now. Fails with a std::runtime_error.
    void Update(const QByteArray& document, const QByteArray& picture) const;

    static void Clear();

private:
    QDateTime lastClear_;
};

struct TileNotification {
    QString title;
    QString picture;  ///< its file

    bool operator==(const TileNotification&) const = default;
};

QString TileFolder();
/// What the tile shows, the newest first.
std::vector<TileNotification> ReadTile();

}  // namespace Platform
