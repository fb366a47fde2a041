#include "CrashStorageClient.h"

#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <nlohmann/json.hpp>

#include <QDir>
#include <QRegularExpression>

#include <stdexcept>

namespace CrashClient::CrashStorageClient {

namespace {

/// Far more than a report takes. Several are in memory at once while they are sent.
constexpr qint64 maximumSize = 4 << 20;

QDir CrashFolder() {
    const QString cache = Platform::CacheFolder();
    if (!QDir(cache).mkpath("crash")) throw std::runtime_error("There is no folder for crash reports");
    return {cache + "/crash"};
}

}  // namespace

void StoreException(const QString& eventId, const QByteArray& report) {
    Platform::WriteWholeFile(CrashFolder().filePath(eventId), report);
}

QStringList ListStoredExceptions() {
    // While a report is being written, its file has a longer name with a dot.
    static const QRegularExpression eventId("^[0-9A-Za-z_-]+$");
    return CrashFolder().entryList(QDir::Files, QDir::Unsorted).filter(eventId);
}

std::optional<QByteArray> GetPayloadById(const QString& eventId) {
    QFile file(CrashFolder().filePath(eventId));
    if (!file.open(QIODevice::ReadOnly)) return std::nullopt;
    const QByteArray report = file.read(maximumSize + 1);
    if (report.size() <= maximumSize && report.startsWith('{') && nlohmann::json::accept(report)) return report;
    file.remove();
    return std::nullopt;
}

void DeleteStoredException(const QString& eventId) { QFile::remove(CrashFolder().filePath(eventId)); }

void DeleteStoredExceptions() { QDir(Platform::CacheFolder() + "/crash").removeRecursively(); }

}  // namespace CrashClient::CrashStorageClient
