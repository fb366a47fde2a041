#pragma once

#include <QString>

#include <chrono>
#include <memory>
#include <optional>

namespace Tavu {

/// What this device remembers of its own photos and videos, from one run to the next: the library item of each file, as
/// it was written when somebody last looked into the file, ratings that the file itself cannot keep, and how far videos
/// were watched. What goes wrong is logged, and then nothing is known. Reads and writes the disk: for the thread pool,
/// several threads at a time.
class LocalMediaStore {
public:
    explicit LocalMediaStore(QString file);
    ~LocalMediaStore();

    /// A file, as long as its contents are the same.
    struct Version {
        explicit Version(const QString& path);

        QString path;
        qint64 size;
        qint64 changed;  ///< in milliseconds
    };

    /// As XML; empty when nobody has looked yet.
    QByteArray FindItem(const Version& file);
    struct Item {
        Version file;
        QByteArray xml;
    };
    void KeepItems(const std::vector<Item>& items);

    /// 0 for none.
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
    std::unique_ptr<Database> database_;  ///< from its first use on
    bool hasFailed_ = false;
};

}  // namespace Tavu
