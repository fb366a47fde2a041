#pragma once

#include <QByteArray>
#include <QString>

#include <chrono>

namespace Tavu {

/// Pictures that servers sent, on disk for two hours, so that what was on the screen comes back at once. A file is
/// named after a hash of what it is, and what it is names no token. Any thread.
class PictureFiles {
public:
    static constexpr std::chrono::hours MaximumAge{2};
    static constexpr int WritesBetweenRemovals = 500;

    /// Makes the folder. Where that fails, nothing is kept.
    explicit PictureFiles(const QString& folder);

    /// Null when it is not here, or no longer.
    QByteArray Read(const QByteArray& what) const;
    /// Now and then also removes what is old.
    void Write(const QByteArray& what, const QByteArray& picture) const;
    void RemoveOld() const;
    /// Also from folders in this one.
    void RemoveAll() const;

private:
    QString FileName(const QByteArray& what) const;

    QString folder_;
};

}  // namespace Tavu
