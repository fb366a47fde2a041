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

/// Tells whether there is one.
QString Masked(const QString& secret) { return secret.isEmpty() ? QString() : QString(20, 'x'); }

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

QList<TavuConnectionState> Describe(const QList<TavuConnectionState>& connections) {
    QList<TavuConnectionState> described;
    for (const auto& connection : connections)
        described.append({.accessToken = Masked(connection.accessToken),
                          .address = connection.address,
                          .capabilities = connection.capabilities,
                          .discoverySequenceNumber = connection.discoverySequenceNumber,
                          .origin = connection.origin,
                          .originMediaServerId = connection.originMediaServerId,
                          .ownership = connection.ownership,
                          .type = connection.type,
                          .typedInBy = connection.typedInBy});
    return described;
}

TavuDeviceState Describe(const TavuDeviceState& device) {
    return {.capabilities = device.capabilities,
            .connections = Describe(device.connections),
            .hasRelay = device.hasRelay,
            .id = device.id,
            .isOnOurNetwork = device.isOnOurNetwork,
            .name = device.name,
            .presence = device.presence,
            .product = device.product,
            .version = device.version};
}

TavuServerState Describe(const TavuServerState& server) {
    TavuServerState described{Describe(static_cast<const TavuDeviceState&>(server))};
    described.isHttpsRequired = server.isHttpsRequired;
    described.librarySectionInfo = server.librarySectionInfo;
    described.ownerId = server.ownerId;
    described.platform = server.platform;
    described.secureDomains = server.secureDomains;
    return described;
}

TavuPlayerState Describe(const TavuPlayerState& player) {
    TavuPlayerState described{Describe(static_cast<const TavuDeviceState&>(player))};
    described.contentType = player.contentType;
    described.playerCapabilities = player.playerCapabilities;
    described.protocol = player.protocol;
    described.protocolVersion = player.protocolVersion;
    return described;
}

/// Names what the archive has of the server manager's state: the device's servers, its players, and the user who sends
/// the archive. What the state knows of other people stays here, and so does whatever it will know one day.
TavuServerManagerState Describe(const TavuServerManagerState& state) {
    const MyTavuAccount& account = state.myTavuAccount;
    TavuServerManagerState described{.myTavuAccount = {.userName = account.userName,
                                                       .accessToken = Masked(account.accessToken),
                                                       .id = account.id,
                                                       .isRestricted = account.isRestricted,
                                                       .isAdmin = account.isAdmin,
                                                       .isInHome = account.isInHome,
                                                       .title = account.title,
                                                       .emailAddress = Masked(account.emailAddress),
                                                       .joinedAt = account.joinedAt,
                                                       .pinHash = Masked(account.pinHash),
                                                       .queueEmail = Masked(account.queueEmail)},
                                     .playerDiscoverySequenceNumber = state.playerDiscoverySequenceNumber,
                                     .serverDiscoverySequenceNumber = state.serverDiscoverySequenceNumber,
                                     .storedPrimaryServerId = state.storedPrimaryServerId};
    for (const auto& player : state.players) described.players.append(Describe(player));
    for (const auto& server : state.servers) described.servers.append(Describe(server));
    return described;
}

Entry ReadServerManagerState() {
    const TavuServerManagerState state = TavuServerManager::Current()->GetPersistenceState();
    return {QStringLiteral("ServerManagerState.xml"), Indent(XmlSerialization::ToXml(Describe(state)))};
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
