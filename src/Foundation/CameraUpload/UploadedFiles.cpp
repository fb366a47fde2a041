#include "UploadedFiles.h"

#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using Platform::SqliteDatabase;

namespace {

/// On a full disk the upload goes on; the next one asks the server again.
template <class Work>
Async::Task<std::invoke_result_t<Work&, SqliteDatabase&>> RunAsync(Work work) {
    try {
        co_return co_await LocalDatabase::Current()->RunAsync([work](SqliteDatabase& database) {
            database.Run(
                "CREATE TABLE IF NOT EXISTS CameraUploads (File BIGINT, Created BIGINT, PRIMARY KEY (File, Created)) "
                "WITHOUT ROWID");
            database.Run(
                "CREATE TABLE IF NOT EXISTS CameraUploadsBegun (File BIGINT, Created BIGINT, LastChange BIGINT, "
                "PRIMARY KEY (File, Created)) WITHOUT ROWID");
            database.Run(
                "CREATE TABLE IF NOT EXISTS CameraUploadNames (Section TEXT, Place TEXT, CreatedSecond BIGINT, "
                "Album TEXT, Path TEXT, File BIGINT, Created BIGINT, PRIMARY KEY (Section, Place, CreatedSecond)) "
                "WITHOUT ROWID");
            return work(database);
        });
    } catch (const Platform::SqliteException& failure) {
        TavuNet::TavuTrace::Error("[{0}] - {1} remembering uploads: {2}", "CameraUploadManager",
                                  TavuNet::GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
    co_return std::invoke_result_t<Work&, SqliteDatabase&>();
}

/// In the section: an album may lie in another one. Servers leave out folders without a name.
QString PlaceOf(const CameraAlbum& album, const QString& path) {
    QStringList names = (album.folder + '/' + path).split('/');
    names.removeIf([](const QString& name) { return name.trimmed().isEmpty(); });
    return names.join('/');
}

}  // namespace

Async::Task<UploadedFiles> GetUploadedFilesAsync() {
    return RunAsync([](SqliteDatabase& database) {
        UploadedFiles files;
        auto rows = database.Prepare("SELECT File, Created FROM CameraUploads ORDER BY File, Created");
        while (rows.Next())
            files.emplace_hint(files.end(), rows.Integer(0), std::chrono::milliseconds(rows.Integer(1)));
        return files;
    });
}

Async::Task<> AddUploadedFileAsync(FileOnDisk file) {
    return RunAsync([file](SqliteDatabase& database) {
        auto add = database.Prepare("INSERT OR IGNORE INTO CameraUploads VALUES (?, ?)");
        add.Bind(1, file.number);
        add.Bind(2, qint64(file.created.count()));
        add.Run();
    });
}

Async::Task<bool> HasChangedSinceFirstSentAsync(FileOnDisk file, std::chrono::nanoseconds lastChange) {
    return RunAsync([=](SqliteDatabase& database) {
        auto begin = database.Prepare("INSERT OR IGNORE INTO CameraUploadsBegun VALUES (?, ?, ?)");
        begin.Bind(1, file.number);
        begin.Bind(2, qint64(file.created.count()));
        begin.Bind(3, qint64(lastChange.count()));
        begin.Run();
        auto find = database.Prepare("SELECT LastChange FROM CameraUploadsBegun WHERE File = ? AND Created = ?");
        find.Bind(1, file.number);
        find.Bind(2, qint64(file.created.count()));
        return find.Next() && find.Integer(0) != lastChange.count();
    });
}

Async::Task<QString> FindPathAsync(StorageFileWithPath file, CameraAlbum album) {
    return RunAsync([=](SqliteDatabase& database) {
        auto own = database.Prepare(
            "SELECT Path FROM CameraUploadNames WHERE Section = ? AND Album = ? AND File = ? AND Created = ?");
        own.Bind(1, album.section);
        own.Bind(2, album.folder);
        own.Bind(3, file.onDisk.number);
        own.Bind(4, qint64(file.onDisk.created.count()));
        if (own.Next()) return own.Text(0);
        auto others =
            database.Prepare("SELECT 1 FROM CameraUploadNames WHERE Section = ? AND Place = ? AND CreatedSecond = ?");
        others.Bind(1, album.section);
        others.Bind(2, PlaceOf(album, file.relativePath));
        others.Bind(3, file.CreatedSecond());
        return others.Next() ? file.markedPath : file.relativePath;
    });
}

Async::Task<> TakePathAsync(StorageFileWithPath file, CameraAlbum album) {
    return RunAsync([=](SqliteDatabase& database) {
        auto take = database.Prepare("INSERT OR IGNORE INTO CameraUploadNames VALUES (?, ?, ?, ?, ?, ?, ?)");
        take.Bind(1, album.section);
        take.Bind(2, PlaceOf(album, file.relativePath));
        take.Bind(3, file.CreatedSecond());
        take.Bind(4, album.folder);
        take.Bind(5, file.relativePath);
        take.Bind(6, file.onDisk.number);
        take.Bind(7, qint64(file.onDisk.created.count()));
        take.Run();
    });
}

Async::Task<> ForgetUploadedFilesAsync() {
    return RunAsync([](SqliteDatabase& database) { database.Run("DELETE FROM CameraUploads"); });
}

}  // namespace Tavu
