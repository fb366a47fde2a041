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

/// Shows a picture, and waits for it.
class PictureViewer {
public:
    virtual bool IsInSight() const = 0;
    /// Null when it did not come. It may come later (see `TryAgain`).
    virtual void OnPictureArrived(const QImage& picture) = 0;

protected:
    ~PictureViewer() = default;
};

/// Brings pictures to the screen: from memory at once, else from our own resources, the disk or a server, which is
/// asked for six at a time. Those in sight come first, the newest wish before the others, and what nobody wants any
/// more before its turn is not asked for. Main thread only; files, requests and decoding have threads of their own.
class PictureStore : public Async::Object, public Platform::ProcessWide<PictureStore> {
public:
    /// The file of a picture that was taken along, by its path on our own server; empty when it is not there. Any
    /// thread calls it.
    using FindSyncedFile = std::function<QString(const QString& path)>;

    PictureStore(const Async::ServiceThread& thread, const PictureFiles& files, FindSyncedFile findSyncedFile = {});
    ~PictureStore();

    /// Null when it is not in memory.
    QImage Find(const PictureRequest& request) const;
    void Bring(const PictureRequest& request, PictureViewer& viewer);
    /// A viewer says so before it goes or wants another, unless its picture has come.
    void GiveUp(const PictureRequest& request, PictureViewer& viewer);
    /// For all whose picture did not come: a server can be reached again, or the user asks for it. It comes by itself
    /// now and then after a server gave no answer, and when that server gives pictures again.
    void TryAgain();

    /// For when memory is short. What is on the screen stays there.
    void ClearMemory() { memory_.clear(); }

private:
    struct Load;
    struct Server;

    void BeginLoads();
    Async::Task<> LoadAsync(std::shared_ptr<Load> load);
    Async::Task<QImage> BringAsync(std::shared_ptr<Load> load);
    Async::Task<QByteArray> DownloadAsync(PictureRequest request);
    Async::Task<> TryAgainLaterAsync(Server* server, std::stop_token token);

    const Async::Home thread_;
    const PictureFiles files_;
    const FindSyncedFile findSyncedFile_;
    QCache<PictureRequest, QImage> memory_;
    QHash<PictureRequest, std::shared_ptr<Load>> loads_;
    std::vector<std::shared_ptr<Load>> fresh_;  ///< since the last event
    std::vector<std::pair<PictureRequest, PictureViewer*>> failures_;
    int wishes_ = 0;                     ///< so far
    std::map<QString, Server> servers_;  ///< by host and port
    const QObject context_;
    Async::Latest user_{Token()};
    std::stop_token userToken_ = user_.Begin();  ///< of requests in the name of who is here
};

}  // namespace Tavu
