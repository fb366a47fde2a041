#include "CookieParser.h"

#include <QDateTime>

namespace TavuNet {

namespace {

QString WithoutQuotes(QString value) {
    while (value.startsWith('"')) value.remove(0, 1);
    while (value.endsWith('"')) value.chop(1);
    return value;
}

}  // namespace

QList<QNetworkCookie> ParseCookies(const QString& text) {
    QList<QNetworkCookie> cookies;
    QNetworkCookie common;
    for (const QString& piece : text.split(';')) {
        const QStringList parts = piece.split('=');
        if (parts.size() != 2) continue;
        const QString name = parts[0].trimmed();
        const QString value = WithoutQuotes(parts[1].trimmed());
        if (name.compare("domain", Qt::CaseInsensitive) == 0) common.setDomain(value);
        else if (name.compare("path", Qt::CaseInsensitive) == 0) common.setPath(value);
        else if (name.compare("expires", Qt::CaseInsensitive) == 0)  // Qt only reads such dates in cookies
            common.setExpirationDate(
                QNetworkCookie::parseCookies("a=; expires=" + value.toLatin1()).value(0).expirationDate());
        else cookies.emplace_back(name.toUtf8(), value.toUtf8());
    }
    for (QNetworkCookie& cookie : cookies) {
        cookie.setDomain(common.domain());
        cookie.setPath(common.path());
        cookie.setExpirationDate(common.expirationDate());
    }
    return cookies;
}

}  // namespace TavuNet
