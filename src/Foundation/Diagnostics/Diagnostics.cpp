#include "Diagnostics.h"

#include <Async/Lock.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Storage/XmlSerialization.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/TavuException.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogIdentifier.h>
#include <Net/Tracing/StorageFileEventListener.h>
#include <Platform/Process/DeviceInformation.h>
#include <Platform/Process/MemoryPressure.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/ZipFile.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QXmlStreamWriter>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log senderLog{"DiagnosticsSender"};

using Entry = std::pair<QString, QByteArray>;  ///< file name and content

void LogFailure(const std::string& what) {
    const auto failure = std::current_exception();
    senderLog.Failed(failure, "zipping {0}", what);
}

void LogVersions() {
    TavuTrace::Info("Tavu for Linux {0} ({1})", ReleaseInformation::FullSemVer(),
                    ReleaseInformation::CommitDate().toString(Qt::ISODate));
    TavuTrace::Info("{0}", Platform::ThisDevice().systemName);
    senderLog.Info("Using {0} of {1} of RAM", ToFriendlyFileSize(qint64(Platform::MemoryUsage())),
                   ToFriendlyFileSize(qint64(Platform::MemorySize())));
}

/// The present content of a log, under a name like "Tavu - 5E88…0DB1.log".
Entry ReadLog(const LockedLogFile& log) {
    QFile file(log.path);
    if (!file.open(QFile::ReadOnly)) throw TavuException(file.errorString());
    const QByteArray content = file.readAll();
    const QByteArray digest = QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex().toUpper();
    const QFileInfo name(log.path);
    return {QStringLiteral("%1 - %2.%3").arg(name.completeBaseName(), QLatin1StringView(digest), name.suffix()),
            content};
}

Async::Task<std::vector<Entry>> ReadLogsAsync() {
    // Also when the user keeps no log: the first line of this run tells its file from those of earlier runs.
    const TavuEventLevel before = TavuTrace::TemporaryOverrideLevel();
    if (TavuTrace::Level() < TavuEventLevel::Info) TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Info);
    const auto restore = qScopeGuard([before] { TavuTrace::SetTemporaryOverrideLevel(before); });
    std::vector<Entry> entries;
    try {
        LogVersions();
        co_await TavuTrace::FlushAsync();
        for (const LogIdentifier identifier : GetLogIdentifiers()) {
            try {
                if (const auto log = co_await TavuTrace::GetLockedLogFileAsync(identifier))
                    entries.push_back(co_await Async::RunInBackground([&log] { return ReadLog(*log); }));
            } catch (const std::exception&) {
                LogFailure("log file " + std::string(EnumName(identifier)));
            }
        }
    } catch (const std::exception&) {
        LogFailure("log files");
    }
    co_return entries;
}

void Mask(QString& secret) {
    if (!secret.isEmpty()) secret = QString(20, 'x');
}

/// Indents XML for people to read.
QByteArray Indent(const QByteArray& xml) {
    QByteArray text;
    QXmlStreamReader reader(xml);
    reader.setNamespaceProcessing(false);  // prefixes stay as they are
    QXmlStreamWriter writer(&text);
    writer.setAutoFormatting(true);
    while (!reader.atEnd())
        if (reader.readNext() != QXmlStreamReader::StartDocument) writer.writeCurrentToken(reader);
    return text.trimmed();
}

Entry ReadServerManagerState() {
    TavuServerManagerState state = TavuServerManager::Current()->GetPersistenceState();
    MyTavuAccount& account = state.myTavuAccount;
    for (QString* secret : {&account.emailAddress, &account.accessToken, &account.pinHash, &account.queueEmail})
        Mask(*secret);
    const auto maskTokens = [](auto& devices) {
        for (auto& device : devices)
            for (auto& connection : device.connections) Mask(connection.accessToken);
    };
    maskTokens(state.servers);
    maskTokens(state.players);
    return {QStringLiteral("ServerManagerState.xml"), Indent(XmlSerialization::ToXml(std::move(state)))};
}

Entry ReadPreferences() {
    QByteArray text;
    QXmlStreamWriter writer(&text);
    writer.setAutoFormatting(true);
    Preferences::Current()->ToXml(writer, Sensitive::No);
    return {QStringLiteral("Preferences.xml"), text.trimmed()};
}

QString WriteArchive(const std::vector<Entry>& entries) {
    const QString folder = Platform::CacheFolder() + "/Diagnostics", path = folder + "/Diagnostics.zip";
    constexpr auto onlyTheUser = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    QDir().mkdir(folder, onlyTheUser);
    QFile::setPermissions(folder, onlyTheUser);
    auto removal = qScopeGuard([&] { QFile::remove(path); });  // an incomplete archive is useless
    Platform::ZipFile archive(path);
    for (const auto& [name, content] : entries) archive.Add(name, content);
    archive.Close();
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    removal.dismiss();
    return path;
}

}  // namespace

Async::Task<QString> WriteDiagnosticsAsync() {
    static Async::Lock turns;  // all calls write the same file
    const auto turn = co_await turns.Obtain();
    std::vector<Entry> entries = co_await ReadLogsAsync();
    for (const auto& [what, read] : {std::pair("server manager state", &ReadServerManagerState),
                                     std::pair("preference state", &ReadPreferences)}) {
        try {
            entries.push_back(read());
        } catch (const std::exception&) {
            LogFailure(what);
        }
    }
    try {
        co_return co_await Async::RunInBackground([&entries] { return WriteArchive(entries); });
    } catch (const std::exception&) {
        LogFailure("diagnostics");
        throw TavuException(QStringLiteral("Unable to create debug info zip file"));
    }
}

}  // namespace Tavu
