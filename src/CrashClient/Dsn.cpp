#include "Dsn.h"

#include <stdexcept>

namespace CrashClient {

Dsn::Dsn(const QString& dsn) {
    if (dsn.trimmed().isEmpty()) throw std::invalid_argument("Value cannot be empty: dsn");
    const QUrl uri(dsn.trimmed());
    const QString keys = uri.userInfo(QUrl::FullyEncoded);
    if (!uri.isValid() || uri.scheme().isEmpty() || uri.host().isEmpty() || !keys.contains(':'))
        throw std::invalid_argument("Invalid DSN");

    publicKey = keys.section(':', 0, 0);
    privateKey = keys.section(':', 1, 1);
    const QString path = uri.path(QUrl::FullyEncoded);
    projectID = path.section('/', -1);
    sentryUri.setScheme(uri.scheme());
    sentryUri.setHost(uri.host());
    sentryUri.setPort(uri.port(uri.scheme() == "http" ? 80 : 443));
    sentryUri.setPath(path.section('/', 0, -2) + "/api/" + projectID + "/store/");
}

}  // namespace CrashClient
