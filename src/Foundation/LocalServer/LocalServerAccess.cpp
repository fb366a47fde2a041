#include "LocalServerAccess.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Platform/Network/KernelNetwork.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Browsers send this header with every request to a loopback address, except for an address that the user typed.
bool IsFromWebPage(const TavuHttpRequest& request) {
    const QByteArray site = request.headers.Get("Sec-Fetch-Site");
    return request.headers.Has("Origin") || !(site.isEmpty() || site == "none");
}

/// Our own programs use a loopback address. A web page could hide behind another address of this machine, or behind a
/// host name that leads here.
bool IsToLoopbackAddress(const TavuHttpRequest& request) {
    const QString host = QUrl("http://" + QString::fromLatin1(request.headers.Get("Host"))).host();
    return request.info.localAddress.isLoopback() &&
           (!request.headers.Has("Host") || host == "localhost" || QHostAddress(host).isLoopback());
}

/// Other users of this machine are strangers, too: they may not read this user's folders.
bool IsFromProgramOfUser(const SocketInfo& connection) {
    const auto port = SelfServerPort();
    return connection.remoteAddress == connection.localAddress &&
           !(port && Platform::IsClientOfAnotherUser(connection.remoteAddress, connection.remotePort, *port));
}

}  // namespace

bool MayUseLocalServer(const TavuHttpRequest& request, const Preferences& preferences) {
    return preferences.ActAsSecondaryServer() ||
           (IsToLoopbackAddress(request) && IsFromProgramOfUser(request.info) && !IsFromWebPage(request));
}

}  // namespace Tavu
