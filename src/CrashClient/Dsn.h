#pragma once

#include <QUrl>

namespace CrashClient {

/// The address of a crash-report service with the keys of our project: "https://public:secret@host/path/project".
struct Dsn {
    /// Throws std::invalid_argument for a text that is no such address. The message leaves out the text, which may hold
    /// the secret.
    explicit Dsn(const QString& dsn);

    QString publicKey;
    QString privateKey;
    QString projectID;
    QUrl sentryUri;  ///< where reports are posted
};

}  // namespace CrashClient
