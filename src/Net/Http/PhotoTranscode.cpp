#include "PhotoTranscode.h"

#include "Paths.h"
#include "QueryString.h"
#include "RequestRules.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TranscodeServer.h>

namespace TavuNet {

namespace {

/// The address under which a server that scales a picture of its own fetches it from itself: through the loopback
/// interface, whichever address leads to the server from here.
QString SeenFromItself(const TavuClient& server, const QUrl& source) {
    int port = TavuClient::DefaultPort;
    if (server.IsSelf()) port = SelfServerPort().value_or(port);
    else if (server.IsSecondaryServer()) port = source.port(IsHttpsScheme(source) ? 443 : 80);
    return QStringLiteral("http://127.0.0.1:%1").arg(port) + ToRelativeUri(SafeToString(source));
}

}  // namespace

QUrl GetPhotoTranscodeUri(const TavuClient& client, const MediaResolution& size, PhotoFit fit, const QString& image,
                          const std::optional<TranscodeFilterOptions>& filters) {
    QUrl source = ParseAddress(image);
    // The server means an address on its own machine or network, not on ours.
    const bool isForHimself =
        !source.isEmpty() && Judge(client.AsReferrer(), {.address = source}) == Permission::Refused;
    if (source.isEmpty()) source = ParseAddress(client.MakeAbsoluteUrl(image));
    if (IsCommand(SafeToString(source))) return {};  // the address may come from another device than the server
    if (IsSelfServer(source) && !isForHimself) return source;  // no other server can fetch it there
    const auto transcoder = ChoosePhotoTranscodeClient(client);
    const bool scalesItsOwn = transcoder && transcoder->Address() == client.Address();
    if (isForHimself && !scalesItsOwn) return {};
    if (source.isEmpty() || !transcoder) return source;

    QString url = SafeToString(source);
    const bool isItsOwn = scalesItsOwn && !transcoder->IsMyTavu() && source.host() == transcoder->Address().host();
    if (!isItsOwn && !isForHimself && WouldTellToken(transcoder->Connection(), url)) return source;
    if (isItsOwn && source.host() != "127.0.0.1") url = SeenFromItself(*transcoder, source);

    QueryStringBuilder query{{"width", QString::number(size.x.value())},
                             {"height", QString::number(size.y.value())},
                             {"url", url},
                             {"minSize", QString::number(static_cast<int>(fit))}};
    const auto options = filters.value_or(TranscodeFilterOptions());
    if (!options.backgroundColor.isEmpty()) query.Set("background", options.backgroundColor);
    if (options.blur) query.Set("blur", QString::number(*options.blur));
    if (options.opacity) query.Set("opacity", QString::number(*options.opacity));
    if (options.saturation) query.Set("saturation", QString::number(*options.saturation));
    const QString path = transcoder->IsMyTavu() ? "/tms/photo/:/transcode" : "/photo/:/transcode";
    return ParseAddress(transcoder->MakeAbsoluteUrl(path + query.ToString()));
}

TavuClient::Pointer ChoosePhotoTranscodeClient(const TavuClient& client) {
    if (!client.IsSecondaryServer() && !client.IsMyTavu()) return std::make_shared<const TavuClient>(client);
    if (const auto server = ChooseServerForTranscode(MediaType::Photo, &client))
        return TavuClient::FromServer(server->id);
    if (!client.IsMyTavu()) return nullptr;
    if (!MyTavuHosts::IsMyTavuHost(client.Address().host())) return TavuClient::FromMyTavuAccessToken();
    return std::make_shared<const TavuClient>(client);
}

}  // namespace TavuNet
