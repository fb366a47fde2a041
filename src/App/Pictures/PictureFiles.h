#pragma once

#include <QByteArray>
#include <QString>

#include <chrono>

namespace Tavu {

/// The disk cache for pictures from servers. They stay for two hours, so that what was on the screen comes back at
/// once. `what` identifies a picture and contains no token; its hash is the name of the file. Any thread.
class PictureFiles {
public:
    static constexpr std::chrono::hours MaximumAge{2};
    static constexpr int WritesBetweenRemovals = 500;

    /// Creates the folder. When that fails, nothing is cached.
    explicit PictureFiles(const QString& folder);

    /// Null when the picture is not cached, or too old.
    QByteArray Read(const QByteArray& what) const;
    /// Now and then also removes old files.
    void Write(const QByteArray& what, const QByteArray& picture) const;
    void RemoveOld() const;
    /// Subfolders included.
    void RemoveAll() const;

private:
    QString FileName(const QByteArray& what) const;

    QString folder_;
};

}  // namespace Tavu
