#include "UploadedFiles.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Tracing/Log.h>

#include <QCryptographicHash>
#include <QFile>

#include <algorithm>

#include <fcntl.h>

namespace Tavu {

using Platform::SqliteDatabase;
using Platform::SqliteStatement;

namespace {

template <class... Values>
SqliteStatement Prepare(SqliteDatabase& database, const std::string& sql, const Values&... values) {
    SqliteStatement statement = database.Prepare(sql.c_str());
    int place = 0;
    (statement.Bind(++place, values), ...);
    return statement;
}

/// `CameraUploads` lists the files that count as uploaded, and `CameraUploadsSent` the paths to which files were sent,
/// each with the content that arrived there last. Released versions have written all of these tables.
void CreateTables(SqliteDatabase& database) {
    for (const char* statement :
         {"CREATE TABLE IF NOT EXISTS CameraUploads (File BIGINT, Created BIGINT, PRIMARY KEY (File, Created)) "
          "WITHOUT ROWID",
          "CREATE TABLE IF NOT EXISTS CameraUploadsSent (File BIGINT, Created BIGINT, LastChange BIGINT, Size BIGINT, "
          "IsWhole INTEGER, Section TEXT, Place TEXT, Album TEXT, Path TEXT, "
          "PRIMARY KEY (File, Created, Section, Album, Path)) WITHOUT ROWID",
          "CREATE TABLE IF NOT EXISTS CameraUploadFingerprints (File BIGINT, Created BIGINT, LastChange BIGINT, "
          "Size BIGINT, Fingerprint TEXT, PRIMARY KEY (File, Created, LastChange, Size)) WITHOUT ROWID",
          "CREATE INDEX IF NOT EXISTS CameraUploadsSentPlaces ON CameraUploadsSent (Section, Place)",
          "CREATE TABLE IF NOT EXISTS CameraUploadParts (Section TEXT, Place TEXT, Second BIGINT, Content TEXT, "
          "Before BIGINT, PRIMARY KEY (Section, Place, Second)) WITHOUT ROWID"})
        database.Run(statement);
}

/// `work` must expect that the tables do not exist.
template <class Work>
Async::Task<std::invoke_result_t<Work&, SqliteDatabase&>> ReadAsync(Work work) {
    try {
        co_return co_await LocalDatabase::Current()->RunAsync(std::move(work));
    } catch (const Platform::SqliteException&) {
        TavuNet::Log("CameraUploadManager").Failed("remembering uploads");
        throw;
    }
}

template <class Work>
Async::Task<std::invoke_result_t<Work&, SqliteDatabase&>> RunAsync(Work work) {
    return ReadAsync([work](SqliteDatabase& database) {
        CreateTables(database);
        return work(database);
    });
}

/// The path within the section, where one album may lie in another. Servers leave out folders with blank names.
QString PlaceOf(const CameraAlbum& album, const QString& path) {
    QStringList names = (album.folder + '/' + path).split('/');
    names.removeIf([](const QString& name) { return name.trimmed().isEmpty(); });
    return names.join('/');
}

QString IdentityOf(const StorageFileWithPath& file) {
    return QStringLiteral("%1 %2 %3 %4")
        .arg(file.onDisk.number)
        .arg(file.onDisk.created.count())
        .arg(file.content.lastChange.count())
        .arg(file.content.size);
}

/// A path that no other file has: "2017/May/0f3a92c1_sun.jpg".
QString MarkedPath(const StorageFileWithPath& file) {
    const QByteArray identity = IdentityOf(file).toLatin1();
    const QByteArray mark = QCryptographicHash::hash(identity, QCryptographicHash::Sha1).toHex().first(8);
    QString path = file.relativePath;
    return path.insert(path.lastIndexOf('/') + 1, QString::fromLatin1(mark) + '_');
}

/// The content that was sent last to a path, but has not arrived completely. A server tells files apart by their path
/// and second.
struct Part {
    QString content;
    /// How much of another content was there before; when the server reports the same size again, it may still be that
    /// content.
    qint64 before = 0;
};
std::optional<Part> FindPart(SqliteDatabase& database, const QString& section, const QString& place, qint64 second) {
    auto part = Prepare(database,
                        "SELECT Content, Before FROM CameraUploadParts WHERE Section = ? AND Place = ? AND Second = ?",
                        section, place, second);
    return part.Next() ? std::optional(Part{part.Text(0), part.Integer(1)}) : std::nullopt;
}

/// Matches where a content of size ?3 with the fingerprint ?4 has arrived.
const std::string hasContent =
    "(IsWhole AND Size = ?3 AND EXISTS (SELECT 1 FROM CameraUploadFingerprints AS Known WHERE Fingerprint = ?4 AND "
    "Known.File = Sent.File AND Known.Created = Sent.Created AND Known.LastChange = Sent.LastChange AND "
    "Known.Size = Sent.Size))";
/// Matches the file with its present content, or with any content that has not arrived completely.
const std::string isFile = "(File = ?1 AND Created = ?2 AND (NOT IsWhole OR " + hasContent + "))";

/// Empty when the file cannot be read.
QString ReadFingerprint(const QByteArray& diskPath) {
    QFile file;
    const int handle = ::open(diskPath.constData(), O_RDONLY | O_CLOEXEC);
    const bool isOpen = handle >= 0 && file.open(handle, QIODevice::ReadOnly, QFile::AutoCloseHandle);
    return isOpen ? FindFingerprint(file) : QString();
}

}  // namespace

Async::Task<UploadedFiles> GetUploadedFilesAsync() {
    return ReadAsync([](SqliteDatabase& database) {
        UploadedFiles files;
        if (!database.Prepare("SELECT 1 FROM sqlite_master WHERE name = 'CameraUploads'").Next()) return files;
        CreateTables(database);  // a process may have ended after it created the first table
        auto rows = database.Prepare(
            "SELECT File, Created, LastChange, Size, Fingerprint FROM CameraUploads "
            "JOIN CameraUploadsSent USING (File, Created) "
            "LEFT JOIN CameraUploadFingerprints USING (File, Created, LastChange, Size) WHERE IsWhole");
        while (rows.Next()) {
            auto& file = files.emplace(rows.Integer(0), UploadedFile())->second;
            file.created = std::chrono::milliseconds(rows.Integer(1));
            file.content.lastChange = std::chrono::nanoseconds(rows.Integer(2));
            file.content.size = rows.Integer(3);
            file.content.fingerprint = rows.Text(4);
        }
        return files;
    });
}

bool IsUploaded(const UploadedFiles& uploaded, const QByteArray& diskPath, const FileOnDisk& file,
                FileContent& content) {
    const auto [begin, end] = uploaded.equal_range(file.number);
    std::vector<FileContent> sent;
    for (auto known = begin; known != end; ++known)
        // FAT stores local times: in another time zone, and when the clocks change, all times of a disk move together.
        if (known->second.content.size == content.size && (file.isPath || known->second.created == file.created))
            sent.push_back(known->second.content);
    if (sent.empty()) return false;
    if (std::ranges::find(sent, content.lastChange, &FileContent::lastChange) != sent.end()) return true;
    content.fingerprint = ReadFingerprint(diskPath);
    return std::ranges::find(sent, content.fingerprint, &FileContent::fingerprint) != sent.end();
}

Async::Task<> RenewUploadedFilesAsync(std::vector<std::pair<FileOnDisk, FileContent>> files) {
    return RunAsync([files = std::move(files)](SqliteDatabase& database) {
        Platform::SqliteTransaction transaction(database);
        for (const auto& [file, content] : files)
            for (const std::string& renewed :
                 {"CameraUploadsSent AS Sent SET LastChange = ?2 WHERE File = ?1 AND " + hasContent,
                  std::string("OR REPLACE CameraUploadFingerprints SET LastChange = ?2 "
                              "WHERE File = ?1 AND Size = ?3 AND Fingerprint = ?4")})
                Prepare(database, "UPDATE " + renewed, file.number, qint64(content.lastChange.count()), content.size,
                        content.fingerprint)
                    .Run();
        transaction.Commit();
    });
}

Async::Task<QString> FindPathAsync(StorageFileWithPath file, CameraAlbum album) {
    return RunAsync([=](SqliteDatabase& database) {
        const auto find = [&](const std::string& condition, const QString& place) {
            return Prepare(database, "SELECT Path FROM CameraUploadsSent AS Sent WHERE " + condition,
                           file.onDisk.number, qint64(file.onDisk.created.count()), file.content.size,
                           file.content.fingerprint, album.section, place);
        };
        auto own = find(isFile + " AND Section = ?5 AND Album = ?6 ORDER BY IsWhole DESC", album.folder);
        if (own.Next()) return own.Text(0);
        auto others = find("NOT " + isFile + " AND Section = ?5 AND Place = ?6 AND Created / 1000 = ?2 / 1000",
                           PlaceOf(album, file.relativePath));
        return others.Next() ? MarkedPath(file) : file.relativePath;
    });
}

Async::Task<qint64> TakePathAsync(StorageFileWithPath file, CameraAlbum album, qint64 sizeThere) {
    return RunAsync([=](SqliteDatabase& database) -> qint64 {
        const qint64 number = file.onDisk.number, created = file.onDisk.created.count();
        const QString place = PlaceOf(album, file.relativePath);
        const QString content = IdentityOf(file) + ' ' + QString::number(file.content.touched.count());
        const auto part = FindPart(database, album.section, place, file.CreatedSecond());
        const bool isSame = part && part->content == content;
        const bool goesOn =
            sizeThere > 0 && (part ? isSame && sizeThere != part->before : sizeThere == file.content.size);

        Prepare(database, "INSERT OR IGNORE INTO CameraUploadsSent VALUES (?, ?, 0, -1, 0, ?, ?, ?, ?)", number,
                created, album.section, place, album.folder, file.relativePath)
            .Run();
        if (sizeThere >= 0)
            Prepare(database, "INSERT OR REPLACE INTO CameraUploadParts VALUES (?, ?, ?, ?, ?)", album.section, place,
                    file.CreatedSecond(), content, goesOn ? 0 : sizeThere)
                .Run();
        if (goesOn) return sizeThere;
        // The server has as much as before the last attempt: that one sent nothing, or broke off at the same byte, and
        // might do so for ever. Unless this attempt succeeds, the next one uses another path, since no content is
        // recorded for this one any more.
        const bool isGivenUp = isSame && sizeThere > 0;
        Prepare(database,
                "UPDATE CameraUploadsSent SET IsWhole = ?, Size = -1 WHERE File = ? AND Created = ? AND Section = ? "
                "AND Place = ?",
                qint64(isGivenUp), number, created, album.section, place)
            .Run();
        return 0;
    });
}

Async::Task<> AddUploadedFileAsync(StorageFileWithPath file, CameraAlbum album) {
    return RunAsync([=](SqliteDatabase& database) {
        const qint64 number = file.onDisk.number, created = file.onDisk.created.count();
        const qint64 lastChange = file.content.lastChange.count(), size = file.content.size;
        const QString place = PlaceOf(album, file.relativePath);
        Prepare(database,
                "UPDATE CameraUploadsSent SET LastChange = ?, Size = ?, IsWhole = 1 WHERE File = ? AND Created = ? AND "
                "Section = ? AND Place = ?",
                lastChange, size, number, created, album.section, place)
            .Run();
        Prepare(database, "INSERT OR REPLACE INTO CameraUploadFingerprints VALUES (?, ?, ?, ?, ?)", number, created,
                lastChange, size, file.content.fingerprint)
            .Run();
        Prepare(database, "DELETE FROM CameraUploadParts WHERE Section = ? AND Place = ? AND Second = ?", album.section,
                place, file.CreatedSecond())
            .Run();
        Prepare(database, "INSERT OR IGNORE INTO CameraUploads VALUES (?, ?)", number, created).Run();
    });
}

Async::Task<> ForgetUploadedFilesAsync() {
    co_await RunAsync([](SqliteDatabase& database) { database.Run("DELETE FROM CameraUploads"); });
    Preferences::Current()->CameraUploadLastDate.Set(-1);
}

}  // namespace Tavu
