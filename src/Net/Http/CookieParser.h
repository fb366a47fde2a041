#pragma once

#include <QNetworkCookie>

namespace TavuNet {

/// The cookies of a text like "a=1; b=\"2\"; path=/x; domain=attic.example; expires=…". Path, domain and expiry hold
/// for all of them.
QList<QNetworkCookie> ParseCookies(const QString& text);

}  // namespace TavuNet
