#include "DesktopCard.h"

#include <Foundation/Playback/ArtFile.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Http/TavuHttpResponse.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QFile>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log cardLog{"DesktopCard"};
const QString artFolder = QStringLiteral("NowPlayingMusic");
constexpr MediaResolution ThumbnailResolution{256, 256};
constexpr qint64 LargestPicture = 10'000'000;

/// Empty when there is no cover.
Async::Task<QByteArray> GetArtAsync(QString address, TavuClient::Pointer client, std::stop_token token) {
    if (client->IsSelf()) {  // a downloaded copy is read from the disk, since our own server ends with the window
        const QByteArray copy = co_await Async::RunInBackground([address] {
            const auto path = SyncStorage::Current()->TryGetFile(address);
            QFile file(path.value_or(QString()));
            return path && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        });
        const auto original = copy.isEmpty() ? ExtractOriginalPath(address) : std::nullopt;  // the copy was deleted
        client = original ? TavuClient::FromServer(original->serverId) : nullptr;
        if (!client) co_return copy;
        address = original->path;
    }
    co_await client->IdentifyServerAsync(token);
    const QUrl source = GetPhotoTranscodeUri(*client, ThumbnailResolution, PhotoFit::Within, address);
    if (!source.isValid()) co_return {};
    const TavuHttpClient http{.sendTavuHeaders = false};
    const auto response = co_await http.SendAsync({.url = source}, token);
    if (!response->IsSuccessStatusCode()) co_return {};
    co_return co_await response->ReadShortContentAsync(LargestPicture);
}

Platform::MediaControls::Playing Describe(const TavuAudioPlayerAgentPlaylistDefinition& playlist,
                                          const AudioPlayer& player) {
    using Playing = Platform::MediaControls::Playing;
    const AudioPlayerStatus status = player.Status();
    return {.status = status.IsPlaying() ? Playing::Status::Playing
                      : status.IsOpen()  ? Playing::Status::Paused
                                         : Playing::Status::Stopped,
            .repeat = playlist.flags.testFlag(PlaylistFlag::Repeat)      ? Playing::Repeat::Playlist
                      : playlist.flags.testFlag(PlaylistFlag::RepeatOne) ? Playing::Repeat::Track
                                                                         : Playing::Repeat::None,
            .canSkipNext = true,
            .canSkipPrevious = true,
            .canSeek = true,
            .volume = status.isMuted ? 0 : player.Volume(),
            .duration = status.duration,
            .position = status.position,
            .isMoving = status.state == AudioPlayerStatus::State::Playing};
}

}  // namespace

DesktopCard::~DesktopCard() { WriteArtFile(artFolder, {}); }

void DesktopCard::Show(const TavuAudioPlayerAgentPlaylistDefinition& awaited, const AudioPlayer& player) {
    shown_ = Describe(awaited, player);
    desktop_->Show(shown_);
}

void DesktopCard::Show(const TavuAudioPlayerAgentPlaylist& playlist, const TavuAudioTrack& track,
                       const AudioPlayer& player) {
    const auto client = TavuClient::FromItem(*track.item);
    const QString address = track.item->GetFullPath(FindPicture(*track.item, {"thumb", "art", "banner"}));
    if (client && std::exchange(artAddress_, address) != address) {
        artFile_.clear();
        LogExceptionIfFaulted(BringArtAsync(address, client, art_.Begin()));
    }
    shown_ = Describe(playlist.Definition(), player);
    shown_.title = track.Title();
    shown_.subtitle = track.Artist();
    shown_.album = track.item->Get("parentTitle");
    // The server's duration may be wrong, but until the file is open there is no other.
    if (shown_.duration == shown_.duration.zero()) shown_.duration = track.item->Duration();
    shown_.artFile = artFile_;
    shown_.canSkipNext = playlist.GetNextTrack(track, false).Exists();
    shown_.canSkipPrevious = playlist.GetPreviousTrack(track).Exists();
    desktop_->Show(shown_);
}

Async::Task<> DesktopCard::BringArtAsync(QString address, TavuClient::Pointer client, std::stop_token token) {
    QByteArray picture;
    try {
        if (!address.isEmpty()) picture = co_await GetArtAsync(address, client, token);
    } catch (const TavuException& failure) {
        cardLog.Warning("No picture: {0}", failure.what());
    }
    const QString file = co_await Async::RunInBackground([picture] { return WriteArtFile(artFolder, picture); });
    Async::ThrowIfCanceled(token);
    artFile_ = file;
    shown_.artFile = file;
    if (!shown_.title.isEmpty()) desktop_->Show(shown_);
}

}  // namespace Tavu
