#pragma once

#include "PictureFiles.h"
#include "PictureRequest.h"

#include <Async/Scope.h>
#include <Async/Thread.h>
#include <Platform/Process/ProcessWide.h>

#include <QCache>
#include <QHash>

#include <map>

namespace Tavu {

/// Receives the pictures that it has requested from the `PictureStore`.
class PictureViewer {
public:
    virtual bool IsInSight() const = 0;
    /// Null when the picture could not be loaded. It may arrive later (see `TryAgain`).
    virtual void OnPictureArrived(const QImage& picture) = 0;

protected:
    ~PictureViewer() = default;
};

/// Loads pictures for the screen: from memory at once, else from our own resources, the disk or a server, with six
/// downloads at a time. Pictures in sight come first, the newest request before the others, and a request that is given
/// up before its turn is never sent. Main thread only; files, requests and decoding have threads of their own.
class PictureStore : public Async::Object, public Platform::ProcessWide<PictureStore> {
public:
    /// Returns the file of a synced picture for its path on our own server; empty when there is none. Called on any
    /// thread.
    using FindSyncedFile = std::function<QString(const QString& path)>;

    PictureStore(const Async::ServiceThread& thread, const PictureFiles& files, FindSyncedFile findSyncedFile = {});
    ~PictureStore();

    /// Null when it is not in memory.
    QImage Find(const PictureRequest& request) const;
    void Request(const PictureRequest& request, PictureViewer& viewer);
    /// Withdraws a request. A viewer calls this before it is destroyed or requests another picture, unless its picture
    /// has arrived.
    void GiveUp(const PictureRequest& request, PictureViewer& viewer);
    /// Repeats all failed requests: call it when a server can be reached again, or when the user asks for it. The store
    /// does the same by itself now and then after a server gave no answer, and when that server sends pictures again.
    void TryAgain();

    /// Frees memory when it is short. Pictures on the screen stay.
    void ClearMemory() { memory_.clear(); }

private:
    struct Load;
    struct Server;

    void BeginLoads();
    Async::Task<> LoadAsync(std::shared_ptr<Load> load);
    Async::Task<QImage> FetchAsync(std::shared_ptr<Load> load);
    Async::Task<QByteArray> DownloadAsync(PictureRequest request);
    Async::Task<> TryAgainLaterAsync(Server* server, std::stop_token token);

    const Async::Home thread_;
    const PictureFiles files_;
    const FindSyncedFile findSyncedFile_;
    QCache<PictureRequest, QImage> memory_;
    QHash<PictureRequest, std::shared_ptr<Load>> loads_;
    std::vector<std::shared_ptr<Load>> newLoads_;  ///< requested since the last event, not begun yet
    std::vector<std::pair<PictureRequest, PictureViewer*>> failures_;
    int requestCount_ = 0;               ///< the number of requests so far
    std::map<QString, Server> servers_;  ///< by host and port
    const QObject context_;
    Async::Latest user_{Token()};
    std::stop_token userToken_ = user_.Begin();  ///< stops when another user signs in
};

}  // namespace Tavu
