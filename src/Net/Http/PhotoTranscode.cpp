#include "PhotoTranscode.h"

#include "AccessToken.h"
#include "Paths.h"
#include "QueryString.h"
#include "ThisMachine.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TranscodeServer.h>

#include <QRegularExpression>

#include <algorithm>

namespace TavuNet {

namespace {

/// Whether a server would do something when it is merely asked for this. Unlike `IsOrder` it has to let all pictures
/// pass: those of the server's own and of channels stand below ":", and photos on this device in folders of any name.
bool IsOrderToServer(const QString& address) {
    static const QRegularExpression order(
        "^/+([^/]+/+)?:/+(?!resources/|plugins/[^/]+/resources/)|"
        "^/+library/+sections/.*refresh|/(install|update|uninstall)/*$|/\\.\\.?(/|$)");
    return order.match(UnescapeDataString(StripQueryString(ToRelativeUri(address)))).hasMatch();
}

/// Others than the server can name its pictures, too, and it obeys the user and itself.
bool IsPictureAnOrder(const QUrl& picture) {
    if (!LeadsHere(picture) && !TavuServerManager::Published()->GetConnection(picture)) return false;
    const QString address = SafeToString(picture);
    if (StripQueryString(ToRelativeUri(address)) != "/photo/:/transcode") return IsOrderToServer(address);
    const QStringList parameters = address.section('?', 1).split('&');  // one has the address of the picture in it
    return std::ranges::any_of(parameters, [](const QString& parameter) {
        return IsOrderToServer(UnescapeDataString(parameter.section('=', 1)));
    });
}

/// `source` as the server sees it that has it and shall scale it: it then asks itself, whatever leads to it from here.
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
    const bool isForHimself = !MayLeadTo(client.Address(), source);  // he means his own machine, not this one
    const bool isOurs = IsSelfServer(source) && !isForHimself;
    if (source.isEmpty()) source = ParseAddress(client.MakeAbsoluteUrl(image));
    if (IsPictureAnOrder(source)) return {};
    if (isOurs) return source;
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
