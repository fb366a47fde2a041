#pragma once

#include "CameraFileUpload.h"
#include "CameraUploadTarget.h"

#include <Async/Thread.h>

namespace Tavu {

class Preferences;

/// Uploads new photos and videos, one after the other. Whoever uploads has one of his own: the window, and the program
/// that does it by itself. Main thread only.
class CameraUploadManager : public QObject, public Async::Object {
    Q_OBJECT
public:
    explicit CameraUploadManager(Preferences& preferences) : preferences_(preferences) {}

    /// Waits while another process of ours uploads, and does not send again what that one has sent. It remembers how
    /// far it came, file by file, and goes on there next time. Fails with a `TavuException` at the first file that the
    /// server does not take, with a `Platform::SqliteException` at the first that cannot be remembered, and by
    /// cancellation, also when the user changes what goes where.
    Async::Task<> UploadMediaListAsync(CameraUploadTarget target, std::vector<StorageFileWithPath> files,
                                       std::stop_token token);

    /// Ends when nobody in this process uploads any more.
    static Async::Task<> CurrentUploadTask();
    static bool IsUploading() { return runs_ > 0; }
    static Async::Task<bool> IsAnyProcessUploadingAsync();

signals:
    /// `current` counts from 1.
    void mediaUploadStarting(const Tavu::StorageFileWithPath& file, int current, int total);
    /// `Success`, or `FileMissingOrCorrupt` for one that stays for the next time.
    void mediaUploadFinished(const Tavu::StorageFileWithPath& file, int current, int total,
                             Tavu::CameraUploadResult result);
    /// Of the present file, from 0 to 100.
    void currentUploadProgressChanged(double percent);

private:
    Async::Task<> UploadAsync(CameraUploadTarget target, std::vector<StorageFileWithPath> files, std::stop_token token);
    Async::Task<CameraUploadResult> UploadMediaAsync(CameraUploadTarget target, StorageFileWithPath file,
                                                     std::stop_token token);

    Preferences& preferences_;
    std::optional<Async::ServiceThread> thread_;

    static inline int runs_ = 0;
    static inline std::vector<Async::Completion<>> waiting_;  ///< for the end of all
};

}  // namespace Tavu
