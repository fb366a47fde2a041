#include "PartPlaybackQuality.h"

#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/Paths.h>
#include <Net/Http/RequestRules.h>
#include <Net/Http/StreamingDecisionHelper.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;
using std::chrono::milliseconds;

namespace {

constexpr Log planLog{"PartPlaybackQuality"};

/// In kbit/s, for servers that cannot convert music at its original quality.
constexpr int musicBitrateOfOldServers = 256;

/// "[M0 (#12) with 2 parts]"
QString Describe(const TavuItem& item) {
    QStringList texts;
    for (const auto& media : item.Media())
        texts << QStringLiteral("[M%1 (#%2) with %3 parts]")
                     .arg(QString::number(texts.size()), media->Get("id"), QString::number(media->Parts().size()));
    return texts.join(", ");
}

/// Players read the file of a copy directly: music goes on when the window has closed, and our own server with it.
Async::Task<QString> GetFileOfCopyAsync(QString serverPath) {
    const QString file = co_await Async::RunInBackground([serverPath, storage = SyncStorage::Current()] {
        if (const auto found = storage->TryGetFile(serverPath)) return *found;
        throw CopyNotFoundException(serverPath, *storage);
    });
    co_return QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded);
}

/// Players refuse such an address, too (see `RouteTo`), but do not log why.
Async::Task<bool> MayPlayFromAsync(TavuClient::Pointer server, QUrl address, std::stop_token token) {
    try {
        co_await CheckNameAsync(ReferrerOf(server->Connection()), address, token);
        co_return true;
    } catch (const HttpRequestException& refusal) {
        planLog.Error("{0}: {1}", refusal.what(), address);
        co_return false;
    }
}

}  // namespace

Async::Task<std::optional<PartPlaybackQuality::MediaSource>> PartPlaybackQuality::GetMediaSourceAndClientAsync(
    QString session, milliseconds offset, std::stop_token token) {
    if (!play) {
        planLog.Debug("Play is false");
        co_return std::nullopt;
    }
    if (IsLocallySyncedItem(*decision->item))
        co_return MediaSource{co_await GetFileOfCopyAsync(decision->part->Address()), TavuClient::FromSelf()};
    if (decision->directPlay) {
        const Client server = TavuClient::FromItem(*decision->item);
        co_await server->IdentifyServerAsync(token).Ended();
        const QString address = GetDirectPlayPartUri();
        if (address.isEmpty() || !co_await MayPlayFromAsync(server, ParseAddress(address), token))
            co_return std::nullopt;
        co_return MediaSource{address, server};
    }

    const Client transcoder = co_await GetClientForTranscodeAsync(token);
    if (!transcoder) {
        planLog.Error("Could not find a server to transcode the media");
        co_return std::nullopt;
    }
    if (const auto server = transcoder->Server(); decision->part->IsMusic() && !settings.musicBitrate && server) {
        Invariant::Assert(!transcoder->IsSelf(), "this application converts no music");
        if (!server->IsVersionOrGreater(ServerKnowledge::OriginalQualityVersion))
            settings.musicBitrate = decision->musicBitrate = musicBitrateOfOldServers;
    }
    const auto request = MakeRequest(transcoder, session, offset);
    const QString address = decision->part->IsVideo() ? UniversalTranscode::GetVideoTranscodeAddress(request)
                                                      : UniversalTranscode::GetMusicTranscodeAddress(request);
    co_return MediaSource{transcoder->MakeAbsoluteUrl(address), transcoder};
}

QString PartPlaybackQuality::GetDirectPlayPartUri() const {
    // Uses the present connection to the server: the item may have been loaded over an older one.
    const QString address = TavuClient::FromItem(*decision->item)->MakeAbsoluteUrl(decision->part->Address());
    QueryStringBuilder query{{TavuHeaders::XTavuClientIdentifier, TavuDefaultHttpHeaders::Current().clientIdentifier}};
    StreamingDecisionHelper::SetStreamingDecisionQueryParameters(query, *decision->part);
    if (!ParseAddress(address).isEmpty()) return ToFullUrl(address, query);
    planLog.Error("Could not generate a Uri for path {0}", address);
    return {};
}

Async::Task<TavuClient::Pointer> PartPlaybackQuality::GetClientForTranscodeAsync(std::stop_token token) {
    if (decision->directPlay || !co_await EnsureItemConnectionIsAvailableAsync(token)) co_return nullptr;
    const Client transcoder = GetClientForTranscodeFromServerManager();
    if (transcoder) co_await transcoder->IdentifyServerAsync(token).Ended();
    co_return transcoder;
}

TavuClient::Pointer PartPlaybackQuality::GetClientForTranscodeFromServerManager() const {
    const TavuItem& item = *decision->item;
    const Client itemClient = TavuClient::FromItem(item);
    const auto server = ChooseServerForTranscode(item, itemClient.get(), decision->NeededTranscoder());
    if (!server) {
        planLog.Warning("No server was found that could {0} this media: {1}",
                        decision->CanRemuxVideo() ? "transcode or remux" : "transcode", item.GetTitle());
        return nullptr;
    }
    planLog.Info("Chose server {0} for transcode", server->name);
    if (server->id == itemClient->DeviceId()) return itemClient;
    const Client client = TavuClient::FromServer(server->id);
    if (!client) {
        planLog.Warning("Unable to create a client for server {0}", server->name);
    } else if (WouldTellToken(client->Connection(), itemClient->MakeAbsoluteUrl(item.Address()))) {
        planLog.Warning("Server {0} must not learn the token that it would need to fetch {1}", server->name,
                        item.GetTitle());
        return nullptr;
    }
    return client;
}

Async::Task<bool> PartPlaybackQuality::EnsureItemConnectionIsAvailableAsync(std::stop_token token) {
    const Client client = TavuClient::FromItem(*decision->item);
    ConnectionState state = client->Connection().State();
    if (state != ConnectionState::Available && !client->IsMyTavu()) {
        // The known state may be outdated: a server that was away may just have created the play queue. The test uses
        // the connection that the server manager knows, so that its state is updated, too.
        const auto server = TavuServerManager::Current()->FindServer(client->DeviceId());
        const auto active = server ? server->ActiveConnection() : nullptr;
        const auto connection = active ? active : client->Connection().Clone();
        co_await connection->TryTestConnectionAsync(TestForce::Always, token);
        state = connection->State();
    }
    if (client->IsMyTavu() || state == ConnectionState::Available) co_return true;
    planLog.Warning("Server {0} is unavailable and therefore so is {1}",
                    client->Server() ? client->DeviceName() : "<null>", decision->item->GetTitle());
    co_return false;
}

Async::Task<> PartPlaybackQuality::CheckServerMediaDecisionAsync(QString session, MediaSelection selection,
                                                                 milliseconds position, std::stop_token token) {
    serverMediaDecision.reset();
    const Client client = decision->item->IsMyTavuItem() ? co_await GetClientForTranscodeAsync(token)
                                                         : TavuClient::FromItem(*decision->item);
    if (!client || !client->Server() || client->IsSelf() ||
        !IsSupported(client->Connection(), ConnectionCapability::StreamingDecision))
        co_return;

    std::optional<ServerMediaDecision> answer;
    try {
        answer = co_await GetServerDecisionAsync(client, decision, settings, session, position, selection, token);
    } catch (...) {
        const auto failure = std::current_exception();
        if (IsOperationCanceledException(failure)) throw;
        planLog.Failed(failure, "asking {0} for a server decision", client->ToString());
        co_return;
    }
    if (!answer->GeneralDecision().IsSuccess()) {
        planLog.Debug("Received server decision: {0}", answer->GetErrorMessage());
        throw TavuServerMediaDecisionErrorException(*answer);
    }
    if (const auto ours = answer->MdeDecision(); !ours.IsSuccess()) {
        planLog.Info("Server was unhappy with client's original decision: {0}", answer->GetErrorMessage());
        CrashReportHelper::LeaveBreadCrumb("Playback error: General ({0}), MDE (#{1} - {2})",
                                           answer->GeneralDecision().text, *ours.code, ours.text);
        throw TavuServerMediaDecisionErrorException(*answer);
    }
    if (answer->HasDecisionPart())
        planLog.Debug("Received server decision with media: {0}", Describe(*answer->GetDecisionItem()));
    planLog.Info("Server was happy with client's original decision");
    serverMediaDecision = answer;
}

Async::Task<QString> PartPlaybackQuality::GetStandaloneSubtitlesTranscodeUriAsync(
    UniversalTranscode::SubtitlesCommand command, QString session, milliseconds offset, std::stop_token token) {
    const Client transcoder = co_await GetClientForSubtitlesAsync(token);
    if (!transcoder) co_return QString();
    const auto request = MakeRequest(transcoder, session, offset);
    co_return transcoder->MakeAbsoluteUrl(UniversalTranscode::GetStandaloneSubtitlesTranscodeAddress(request, command));
}

Async::Task<QString> PartPlaybackQuality::GetSubtitlesTranscodeUriAsync(QString session, milliseconds offset,
                                                                        std::stop_token token) {
    const Client transcoder = co_await GetClientForSubtitlesAsync(token);
    if (!transcoder) co_return QString();
    const auto request = MakeRequest(transcoder, session, offset);
    co_return transcoder->MakeAbsoluteUrl(UniversalTranscode::GetSubtitlesTranscodeAddress(request));
}

Async::Task<TavuClient::Pointer> PartPlaybackQuality::GetClientForSubtitlesAsync(std::stop_token token) {
    Invariant::Assert(decision->part->IsVideo(), "subtitles belong to a video");
    if (decision->subtitles != SubtitleDecision::Sidecar)
        throw std::logic_error("the subtitles are not beside the video");
    if (decision->directPlay) co_return TavuClient::FromItem(*decision->item);
    co_return co_await GetClientForTranscodeAsync(token);
}

UniversalTranscode::Request PartPlaybackQuality::MakeRequest(const Client& transcoder, const QString& session,
                                                             milliseconds offset) const {
    const auto itemClient = TavuClient::FromItem(*decision->item);
    return {.decision = *decision,
            .session = session,
            .offset = offset,
            .settings = settings,
            .useAbsolutePath = !IsSameHostAs(itemClient->Connection(), transcoder->Connection())};
}

}  // namespace Tavu
