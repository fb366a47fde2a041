#include "LocalServerAccess.h"

#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Browsers say it of every request but those for what the user typed.
bool IsFromWebPage(const TavuHttpRequest& request) {
    const QByteArray site = request.headers.Get("Sec-Fetch-Site");
    return request.headers.Has("Origin") || !(site.isEmpty() || site == "none");
}

}  // namespace

bool MayUseLocalServer(const TavuHttpRequest& request, const Preferences& preferences) {
    const bool isFromHere = request.info.remoteAddress == request.info.localAddress && !IsFromWebPage(request);
    return isFromHere || preferences.ActAsSecondaryServer();
}

}  // namespace Tavu
