#pragma once

#include <QMap>

#include <exception>
#include <functional>
#include <optional>

namespace CrashClient {

enum class CrashLogLevel { Debug, Info, Warning, Error, Fatal };

using CrashTexts = QMap<QString, QString>;

/// Null texts are left out of the report.
struct CrashUser {
    QString id;
    QString username;
    QString email;
};

/// What a report contains besides the failure or the message itself.
struct CrashContext {
    QString project;
    QString release;
    QString environment;
    std::optional<CrashUser> user;
    CrashTexts tags;
    CrashTexts extra;
};

/// Masks secrets in a text.
using Scrub = std::function<std::string(std::string)>;

/// A report in the form in which it is stored and sent. Every text in it was scrubbed.
struct CrashPayload {
    QString eventId;
    QByteArray json;
};

CrashPayload GeneratePayload(const std::exception_ptr& exception, CrashLogLevel level, const CrashContext& context,
                             const Scrub& scrub);
CrashPayload GeneratePayload(const QString& message, CrashLogLevel level, const CrashContext& context,
                             const Scrub& scrub);

}  // namespace CrashClient
