#include "TranscodeServer.h"

#include "ConnectionRules.h"

#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/ComparisonEngine.h>
#include <Net/Tracing/Invariant.h>

#include <algorithm>

namespace TavuNet {

namespace {

using Candidate = std::shared_ptr<const TavuServer>;

bool IsAtHost(const TavuServer& server, const QString& host) {
    return std::ranges::any_of(server.Connections(), [&](const auto& c) { return c->address.host() == host; });
}

bool CanConvert(const TavuServer& server, MediaType mediaType, AskedTranscoder transcoder) {
    const auto active = server.ActiveConnection();
    if (transcoder == AskedTranscoder::FullVideo) return active->HasFullVideoTranscoder();
    if (mediaType != MediaType::Video) return CanTranscode(*active, mediaType);
    return active->HasFullVideoTranscoder() || IsSupported(server, ConnectionCapability::RemuxOnlyVideoTranscoder);
}

Candidate Choose(MediaType mediaType, const TavuClient* client, AskedTranscoder transcoder) {
    Invariant::Assert(transcoder == AskedTranscoder::Any || mediaType == MediaType::Video, "a transcoder for videos");
    const auto known = TavuServerManager::Published();
    const auto itemServer = client ? client->Server() : nullptr;
    const QString itemHost = client ? client->Address().host() : QString();
    const auto isItemServer = [&](const Candidate& server) { return itemServer && server->id == itemServer->id; };
    // The item is from another device's Tavu. Only the secondary server there has it, and a full one on that machine is
    // no help.
    const bool isOfApplication =
        client && client->IsSecondaryServer() && itemServer && itemServer->product == "Tavu for Windows";

    const auto servers = known->AllServers();
    return ComparisonEngine<Candidate>{
        .items = {servers.begin(), servers.end()},
        .requiredCriteria = {
            [&](const Candidate& server) { return known->CanUseServer(*server); },
            [&](const Candidate& server) {
                const bool isBesideItem = isOfApplication && IsAtHost(*server, itemHost);
                return server->IsSecondary() ? isBesideItem : !isBesideItem;
            },
            [&](const Candidate& server) { return server->IsAvailable(); },
            [&](const Candidate& server) { return !server->IsShared() || isItemServer(server); },
            [&](const Candidate& server) { return CanConvert(*server, mediaType, transcoder); },
        },
        .orderedOptionalCriteria = {
            isItemServer,
            [](const Candidate& server) { return !server->IsSecondary(); },
            [](const Candidate& server) { return server->IsLocal(); },
            [&](const Candidate& server) { return server->id == known->PrimaryServerId(); },
        },
    }
        .Choose();
}

}  // namespace

Candidate ChooseServerForTranscode(const TavuItem& item, const TavuClient* client, AskedTranscoder transcoder) {
    const auto itemServer = client ? client->Server() : nullptr;
    const auto active = itemServer ? itemServer->ActiveConnection() : nullptr;
    const bool isOfLibrary = item.containerProperties.Find("identifier") == LibraryIdentifier;
    if (itemServer && ((active && CanTranscode(*active, item.MediaType())) || isOfLibrary)) return itemServer;
    return Choose(item.MediaType(), client, transcoder);
}

Candidate ChooseServerForTranscode(MediaType mediaType, const TavuClient* client, AskedTranscoder transcoder) {
    Invariant::Assert(mediaType == MediaType::Photo,
                      "Use the overload which takes an item if not choosing the server for a photo item");
    return Choose(mediaType, client, transcoder);
}

}  // namespace TavuNet
