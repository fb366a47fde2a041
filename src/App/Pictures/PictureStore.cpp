#include "PictureStore.h"

#include "TranscodedImageSource.h"

#include <Async/Clock.h>
#include <Foundation/Requests/DownloadPicture.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/NetworkReply.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Media/MediaFiles.h>

#include <QFile>
#include <QScopeGuard>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr qsizetype mostPictures = 100;
constexpr qsizetype mostBytes = 128 << 20;
constexpr int requestsAtOnce = 12;  // Qt sends six; the others follow even while this thread draws a frame

QByteArray ReadFile(const QString& path) {
    QFile file(path);
    return !path.isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// Identifies in the disk cache what a server sends for the request, whichever connection leads to the server. The
/// token is left out: it changes, and must not be guessed from the names of files.
QByteArray NameOf(const PictureRequest& request, TranscodedImageSource source) {
    if (auto query = ParseQueryString(source.address); query.Has(TavuHeaders::XTavuToken)) {
        query.Delete(TavuHeaders::XTavuToken);
        source.address = StripQueryString(source.address) + query.ToString();
    }
    const TranscodeFilterOptions& filter = source.filterOptions;
    const auto number = [](std::optional<int> option) { return option ? QString::number(*option) : QString(); };
    return QStringList{source.deviceId,
                       source.address,
                       source.isOriginal ? "original" : request.EvenSize().ToString(),
                       QString::number(int(request.fit)),
                       filter.backgroundColor,
                       number(filter.blur),
                       number(filter.opacity),
                       number(filter.saturation)}
        .join('\n')
        .toUtf8();
}

/// A picture that was found on this machine, or else the address to download it from. Neither when there is no picture.
struct Found {
    QImage picture = {};
    QUrl address = {};
    PictureRequest request = {};  ///< what to ask for at `address`
};

QUrl AddressOf(const PictureRequest& request) {
    return TranscodedImageSource::FromKey(request.source).ToAddress(request.EvenSize(), request.fit);
}

Async::Task<QByteArray> DownloadFromServerAsync(PictureRequest request, std::stop_token token) {
    const auto server = TranscodedImageSource::FromKey(request.source).Server();
    if (server) co_await server->IdentifyServerAsync(token);
    co_return co_await DownloadPictureAsync(AddressOf(request), token);
}

Found FindPicture(PictureRequest request, const PictureFiles& files, const PictureStore::FindSyncedFile& findSynced) {
    auto source = TranscodedImageSource::FromKey(request.source);
    if (source.IsEmpty()) return {};
    if (source.isFile) {
        const int edge = std::max(request.size.width(), request.size.height());
        return {request.Draw(
            Platform::MakeThumbnail(source.address.toLatin1(), 2 * edge, Platform::ThumbnailFit::Covering).file)};
    }
    if (source.IsPackaged()) return {request.Draw(ReadFile(source.address.mid(3)))};
    if (const QImage picture = request.Draw(files.Read(NameOf(request, source))); !picture.isNull()) return {picture};

    const QUrl address = AddressOf(request);
    const QString path = SafeAbsolutePath(SafeToString(address));
    if (address.isEmpty() || !IsSelfServer(address) || !IsServerPath(path))
        return {.address = address, .request = request};
    const QString file = findSynced ? findSynced(path) : QString();
    const auto original = file.isEmpty() && IsServerPath(source.address) ? ExtractOriginalPath(path) : std::nullopt;
    if (!original) return {request.Draw(ReadFile(file), source.filterOptions)};
    // The synced copy was deleted, but the server that it came from may still have the picture.
    source.deviceId = original->serverId;
    source.address = original->path;
    request.source = source.Key();
    return FindPicture(request, files, findSynced);
}

}  // namespace

/// A picture that is being loaded.
struct PictureStore::Load {
    bool IsInSight() const { return std::ranges::any_of(viewers, &PictureViewer::IsInSight); }

    const PictureRequest request;
    const int number;  ///< newer ones have higher numbers
    std::vector<PictureViewer*> viewers = {};
    const Async::Completion<> turn = {};  ///< set when the server may be asked; canceled when no viewer waits any more
};

struct PictureStore::Server {
    void Admit() {
        while (underWay < requestsAtOnce && !waiting.empty()) {
            const auto isInSight = [](const auto& place) { return place.second->IsInSight(); };
            auto next = std::find_if(waiting.rbegin(), waiting.rend(), isInSight);
            if (next == waiting.rend()) next = waiting.rbegin();
            const auto load = next->second;
            waiting.erase(load->number);
            if (load->turn.Set()) ++underWay;
        }
    }

    int underWay = 0;
    static constexpr std::chrono::seconds shortestPause{10};
    bool isAway = false;                         ///< gave no answer the last time
    std::chrono::seconds pause = shortestPause;  ///< until it is asked again then
    std::map<int, std::shared_ptr<Load>> waiting;
};

PictureStore::PictureStore(const Async::ServiceThread& thread, const PictureFiles& files, FindSyncedFile findSyncedFile)
    : thread_(thread.Place()), files_(files), findSyncedFile_(std::move(findSyncedFile)), memory_(mostBytes) {
    QThreadPool::globalInstance()->start([files] { files.RemoveOld(); });
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, &context_,
                     [this](AccountChange change) {
                         if (IsAnotherUser(change)) userToken_ = user_.Begin();
                         if (change != AccountChange::SignedOut) return;
                         memory_.clear();  // the next user must not see these photos
                         QThreadPool::globalInstance()->start([files = files_] { files.RemoveAll(); });
                     });
}

PictureStore::~PictureStore() = default;

QImage PictureStore::Find(const PictureRequest& request) const {
    const QImage* picture = memory_.object(request);
    return picture ? *picture : QImage();
}

void PictureStore::Request(const PictureRequest& request, PictureViewer& viewer) {
    auto load = loads_.value(request);
    if (!load) {
        load = std::make_shared<Load>(request, ++requestCount_);
        loads_.insert(request, load);
        if (newLoads_.empty()) Async::Home::Current().Post([this, self = KeepAlive()] { BeginLoads(); });
        newLoads_.push_back(load);
    }
    load->viewers.push_back(&viewer);
}

/// Begins to load what was requested for this frame, the newest request first.
void PictureStore::BeginLoads() {
    const auto fresh = std::exchange(newLoads_, {});
    std::for_each(fresh.rbegin(), fresh.rend(), [this](const auto& load) { LogExceptionIfFaulted(LoadAsync(load)); });
}

void PictureStore::TryAgain() {
    for (const auto& [request, viewer] : std::exchange(failures_, {})) Request(request, *viewer);
}

void PictureStore::GiveUp(const PictureRequest& request, PictureViewer& viewer) {
    std::erase(failures_, std::pair(request, &viewer));
    const auto load = loads_.value(request);
    if (!load) return;
    std::erase(load->viewers, &viewer);
    // A download that has begun goes on, so that the picture is there when the user comes back.
    if (load->viewers.empty() && load->turn.Cancel()) loads_.remove(request);
}

Async::Task<> PictureStore::LoadAsync(std::shared_ptr<Load> load) {
    const PictureRequest request = load->request;
    const auto fetch = FetchAsync(load);
    co_await fetch.Ended();
    QImage picture;
    try {
        picture = fetch.Get();
    } catch (const std::exception& failure) {
        if (!load->viewers.empty())  // else it was given up
            Log("PictureStore")
                .Error("Error downloading image {0}: {1}", TranscodedImageSource::FromKey(request.source).address,
                       failure.what());
    }

    // Each picture costs at least its share of the memory, so there are never more than `mostPictures`.
    const qsizetype cost = std::max(picture.sizeInBytes(), mostBytes / mostPictures);
    if (!picture.isNull()) memory_.insert(request, new QImage(picture), cost);
    while (!load->viewers.empty()) {  // a viewer that is told may give up requests of others
        PictureViewer* viewer = load->viewers.back();
        load->viewers.pop_back();
        if (picture.isNull()) failures_.emplace_back(request, viewer);
        viewer->OnPictureArrived(picture);
    }
    if (loads_.value(request) == load) loads_.remove(request);
}

Async::Task<QImage> PictureStore::FetchAsync(std::shared_ptr<Load> load) {
    const Found found = co_await Async::RunInBackground(
        [wanted = load->request, turn = load->turn, files = files_, find = findSyncedFile_] {
            const bool isGivenUp = turn.Awaited().IsDone();
            return isGivenUp ? Found() : FindPicture(wanted, files, find);
        });
    if (found.address.isEmpty()) co_return found.picture;
    const PictureRequest request = found.request;

    QByteArray file;
    {
        Server& server = servers_[found.address.authority()];
        server.waiting.emplace(load->number, load);
        server.Admit();
        const auto wait = load->turn.Awaited();
        co_await wait.Ended();
        server.waiting.erase(load->number);
        co_await wait;

        const auto leave = qScopeGuard([&server] {
            --server.underWay;
            server.Admit();
        });
        try {
            file = co_await DownloadAsync(request);
        } catch (const TavuException&) {
            const bool isNews =
                IsOrComesOf<HttpRequestException>(std::current_exception()) && !std::exchange(server.isAway, true);
            if (isNews) LogExceptionIfFaulted(TryAgainLaterAsync(&server, Token()));
            throw;
        }
        server.pause = Server::shortestPause;
        if (std::exchange(server.isAway, false)) TryAgain();
    }
    const bool isOurs = IsSelfServer(found.address);
    co_return co_await Async::RunInBackground([request, isOurs, file, files = files_, user = userToken_] {
        const auto source = TranscodedImageSource::FromKey(request.source);
        // Our own server applies no filters. Its pictures are on this disk already: a cached copy would only become
        // outdated.
        const QImage picture = request.Draw(file, isOurs ? source.filterOptions : TranscodeFilterOptions());
        if (picture.isNull()) throw TavuException("This is no picture");
        if (!isOurs && !user.stop_requested()) files.Write(NameOf(request, source), file);
        return picture;
    });
}

/// A download that is under way when another user signs in is repeated in the name of that user.
Async::Task<QByteArray> PictureStore::DownloadAsync(PictureRequest request) {
    while (true) {
        const std::stop_token user = userToken_;
        const auto download = Async::RunAt(thread_, [request, user] {
            // Made only now, since the user's token may have changed during a long wait.
            return DownloadFromServerAsync(request, user);
        });
        const auto isWanted = [&] { return !user.stop_requested() || Token().stop_requested(); };
        try {
            const QByteArray file = co_await download;
            if (isWanted()) co_return file;
        } catch (...) {
            if (isWanted()) throw;
        }
    }
}

/// Repeats failed requests by itself, since a user who only looks at a page causes no new ones. The longer a server
/// gives no answer, the less often it is asked.
Async::Task<> PictureStore::TryAgainLaterAsync(Server* server, std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(std::exchange(server->pause, 2 * server->pause), token);
    server->isAway = false;
    TryAgain();
}

}  // namespace Tavu
