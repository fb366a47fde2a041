#pragma once

#include "CameraFileUpload.h"
#include "CameraUploadTarget.h"

#include <Async/Thread.h>

namespace Tavu {

class Preferences;

/// Uploads new photos and videos, one after the other. The window and the background program have an instance each.
/// Main thread only.
class CameraUploadManager : public QObject, public Async::Object {
    Q_OBJECT
public:
    explicit CameraUploadManager(Preferences& preferences) : preferences_(preferences) {}

    /// Waits while another process of ours uploads, and skips the files that it has sent. Each uploaded file is
    /// recorded, so that the next upload continues there. Fails with a `TavuException` when the server refuses a file,
    /// after the others were sent if it takes them, with a `Platform::SqliteException` at the first that cannot be
    /// recorded, and by cancellation, also when the user chooses another target.
    Async::Task<> UploadMediaListAsync(CameraUploadTarget target, std::vector<StorageFileWithPath> files,
                                       std::stop_token token);

    /// Ends when no upload runs in this process.
    static Async::Task<> CurrentUploadTask();
    static bool IsUploading() { return runs_ > 0; }
    static Async::Task<bool> IsAnyProcessUploadingAsync();

signals:
    /// `current` counts from 1.
    void mediaUploadStarting(const Tavu::StorageFileWithPath& file, int current, int total);
    /// Unless `result` is `Success`, the next upload tries the file again.
    void mediaUploadFinished(const Tavu::StorageFileWithPath& file, int current, int total,
                             Tavu::CameraUploadResult result);
    /// The progress of the current file, from 0 to 100.
    void currentUploadProgressChanged(double percent);

private:
    Async::Task<> UploadAsync(CameraUploadTarget target, std::vector<StorageFileWithPath> files, std::stop_token token);
    Async::Task<CameraUploadResult> UploadMediaAsync(CameraUploadTarget target, StorageFileWithPath file,
                                                     std::stop_token token);

    Preferences& preferences_;
    std::optional<Async::ServiceThread> thread_;

    static inline int runs_ = 0;
    static inline std::vector<Async::Completion<>> waiting_;  ///< callers that wait until no upload runs
};

}  // namespace Tavu
