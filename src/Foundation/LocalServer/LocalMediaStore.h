#pragma once

#include <QString>

#include <chrono>
#include <memory>
#include <optional>

namespace Tavu {

/// Stores what this device knows of its own photos and videos from one run to the next: the library item of each file,
/// as of the last time the file was read, ratings that the file itself cannot hold, and how far videos were watched.
/// Failures are logged, and then nothing is found. Reads and writes the disk, so it belongs on the thread pool, where
/// several threads may use it at a time.
class LocalMediaStore {
public:
    explicit LocalMediaStore(QString file);
    ~LocalMediaStore();

    /// Identifies a file with its present content.
    struct Version {
        explicit Version(const QString& path);

        QString path;
        qint64 size;
        qint64 changed;  ///< when it was modified, in milliseconds
    };

    /// As XML; empty when no item is stored for this version of the file.
    QByteArray FindItem(const Version& file);
    struct Item {
        Version file;
        QByteArray xml;
    };
    void KeepItems(const std::vector<Item>& items);

    /// 0 when no rating is stored.
    int FindRating(const QString& path);
    /// False when it could not be written.
    bool KeepRating(const QString& path, int rating);

    struct View {
        int count = 0;                         ///< how often it was watched to its end
        std::chrono::milliseconds position{};  ///< where to resume
    };
    View FindView(const QString& path);
    /// False when it could not be written.
    bool KeepView(const QString& path, View view);

private:
    struct Database;

    template <class Work>
    bool Use(Work work);

    const QString file_;
    std::mutex mutex_;
    std::unique_ptr<Database> database_;  ///< opened at its first use
    bool hasFailed_ = false;
};

}  // namespace Tavu
