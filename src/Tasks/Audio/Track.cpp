#include "Track.h"

#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/MediaDecision/UniversalTranscode.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;
using std::chrono::milliseconds;

namespace {

constexpr Log trackLog{"Track"};

using Qualities = std::shared_ptr<PartPlaybackQualityDecisionEngine>;

/// The address is empty when the track cannot be played.
struct Source {
    QUrl address;
    SongConversion conversion;
};

Async::Task<Source> GetSourceAsync(std::shared_ptr<TavuItem> item, milliseconds position, Qualities qualities,
                                   std::optional<ServerMediaDecision> serverDecision, std::stop_token token) {
    const auto engine = Async::Make<MediaDecisionEngine>(item);
    if (IsLocallySyncedItem(*item)) engine->forceMediaDecision = ForceMediaDecision::DirectPlay;
    engine->isSyncedItemPreferred = Preferences::Current()->SyncPreferSyncedContentForPlayback();
    trackLog.Debug("MDE choosing media");
    const MediaChoice choice = co_await engine->ChooseMediaAsync(std::move(serverDecision), token);
    choice.ThrowIfInaccessible({});
    const auto quality = choice.parts.empty() ? nullptr : co_await qualities->ChooseQualityAsync(choice.parts.front());
    if (!quality) {
        trackLog.Warning("ChooseQualityAsync failed");
        co_return {};
    }
    const QString session = UniversalTranscode::CreateNewSessionId();
    co_await quality->CheckServerMediaDecisionAsync(session, {}, 0ms, token);
    trackLog.Debug("MDE choosing media source");
    const bool isSynced = IsLocallySyncedItem(*choice.item);
    SongConversion conversion;
    // Without a length, it is not known what can be sought: maybe it is a radio station.
    if (const auto length = item->Duration(); !isSynced && !quality->decision->directPlay && length > 0ms)
        conversion = {.begin = position, .length = length};
    const auto source = co_await quality->GetMediaSourceAndClientAsync(session, conversion.begin, token);
    const QUrl address = source ? QUrl(source->address) : QUrl();
    if (!isSynced && !UriSchemes::IsHttpOrHttps(address.scheme())) {
        trackLog.Warning("GetMediaSourceAsync failed");
        co_return {};
    }
    trackLog.Debug("Using address {0} for media from {1}", address, isSynced ? "local sync storage" : "a server");
    co_return Source{address, conversion};
}

Async::Task<std::shared_ptr<TavuItem>> GetOriginalAsync(std::shared_ptr<TavuItem> copy, std::stop_token token) {
    const auto original = ExtractOriginalPath(copy->Address());
    const auto client =
        original ? co_await TavuClient::FromServerAsync(original->serverId, Timeouts::ClientDefault, token) : nullptr;
    const auto container = client ? co_await client->GetContainerAsync(original->path, token) : nullptr;
    if (!container || container->Children().empty()) throw TavuException("Its server is not known, or has it no more");
    co_return container->Children().front();
}

}  // namespace

Async::Task<std::optional<Track>> Track::FromTavuAudioTrackAsync(TavuAudioTrack track, milliseconds position,
                                                                 Qualities qualities, std::stop_token token) {
    std::optional<ServerMediaDecision> serverDecision;
    auto item = track.item;
    std::exception_ptr lossOfCopy;
    while (true) {
        try {
            if (lossOfCopy && IsLocallySyncedItem(*item)) item = co_await GetOriginalAsync(item, token);
            const Source source = co_await GetSourceAsync(item, position, qualities, serverDecision, token);
            co_return source.address.isEmpty() ? std::nullopt
                                               : std::optional(Track{source.address, track, source.conversion});
        } catch (const TavuServerMediaDecisionErrorException& refusal) {
            if (refusal.mediaDecision.IsFatal() || serverDecision) {
                trackLog.Warning("MDE threw {0}", GetTypesAndMessage());
                co_return std::nullopt;
            }
            serverDecision = refusal.mediaDecision;  // decides again, with the server's answer in mind
        } catch (const CopyNotFoundException&) {     // deleted after the playlist was loaded, or its disk was removed
            if (std::exchange(lossOfCopy, std::current_exception())) throw;
        } catch (const std::exception& failure) {
            const auto* refusal = dynamic_cast<const TavuHttpException*>(&failure);
            const bool isDeleted = refusal && refusal->statusCode == 404;
            if (isDeleted || IsOperationCanceledException(std::current_exception())) throw;
            trackLog.Warning("MDE threw {0}", GetTypesAndMessage());
            if (lossOfCopy) std::rethrow_exception(lossOfCopy);  // its server, too, cannot send the song
            co_return std::nullopt;
        }
    }
}

}  // namespace Tavu
