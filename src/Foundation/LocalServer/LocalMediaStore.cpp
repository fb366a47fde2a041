#include "LocalMediaStore.h"

#include <Net/Tracing/Log.h>
#include <Platform/Storage/Sqlite.h>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

namespace Tavu {

using Platform::SqliteDatabase;
using Platform::SqliteException;
using TavuNet::Log;

namespace {

/// Has to change when items are written differently, so that the stored ones are dropped.
constexpr qint64 itemFormat = 2;

SqliteDatabase Open(const QString& file) {
    SqliteDatabase database(file);
    auto format = database.Prepare("PRAGMA user_version");
    if (format.Next() && format.Integer(0) != itemFormat) {
        format.Run();
        database.Run("DROP TABLE IF EXISTS item");
        database.Run(("PRAGMA user_version = " + std::to_string(itemFormat)).c_str());
    }
    database.Run(
        "CREATE TABLE IF NOT EXISTS item (path TEXT PRIMARY KEY, size INTEGER, changed INTEGER, xml TEXT) "
        "WITHOUT ROWID");
    database.Run("CREATE TABLE IF NOT EXISTS rating (path TEXT PRIMARY KEY, rating INTEGER) WITHOUT ROWID");
    database.Run(
        "CREATE TABLE IF NOT EXISTS view (path TEXT PRIMARY KEY, count INTEGER, position INTEGER) WITHOUT ROWID");
    return database;
}

}  // namespace

struct LocalMediaStore::Database {
    explicit Database(const QString& file) : connection(Open(file)) {}

    SqliteDatabase connection;
    Platform::SqliteStatement findItem =
        connection.Prepare("SELECT xml FROM item WHERE path = ? AND size = ? AND changed = ?");
    Platform::SqliteStatement keepItem = connection.Prepare("REPLACE INTO item VALUES (?, ?, ?, ?)");
    Platform::SqliteStatement findRating = connection.Prepare("SELECT rating FROM rating WHERE path = ?");
    Platform::SqliteStatement keepRating = connection.Prepare("REPLACE INTO rating VALUES (?, ?)");
    Platform::SqliteStatement findView = connection.Prepare("SELECT count, position FROM view WHERE path = ?");
    Platform::SqliteStatement keepView = connection.Prepare("REPLACE INTO view VALUES (?, ?, ?)");
};

LocalMediaStore::Version::Version(const QString& path) : path(path) {
    const QFileInfo file(path);
    size = file.size();
    changed = file.lastModified().toMSecsSinceEpoch();
}

LocalMediaStore::LocalMediaStore(QString file) : file_(std::move(file)) {}
LocalMediaStore::~LocalMediaStore() = default;

template <class Work>
bool LocalMediaStore::Use(Work work) {
    const std::scoped_lock lock(mutex_);
    if (hasFailed_) return false;
    try {
        if (!database_) database_ = std::make_unique<Database>(file_);
        work(*database_);
        return true;
    } catch (const SqliteException& failure) {
        Log("LocalMediaStore").Error("using {0}: {1}", file_, failure.what());
        if (!failure.isDamaged) return false;
        // Most of the content can be read again from the photos and videos, but that would be too slow for every
        // request. So a new database takes the place of the damaged one.
        database_.reset();
        Platform::PutAside(file_);
        hasFailed_ = QFile::exists(file_);
        return false;
    }
}

QByteArray LocalMediaStore::FindItem(const Version& file) {
    QByteArray xml;
    Use([&](Database& database) {
        database.findItem.Bind(1, file.path);
        database.findItem.Bind(2, file.size);
        database.findItem.Bind(3, file.changed);
        while (database.findItem.Next()) xml = database.findItem.Text(0).toUtf8();
    });
    return xml;
}

void LocalMediaStore::KeepItems(const std::vector<Item>& items) {
    if (items.empty()) return;
    Use([&](Database& database) {
        Platform::SqliteTransaction transaction(database.connection);
        for (const auto& [file, xml] : items) {
            database.keepItem.Bind(1, file.path);
            database.keepItem.Bind(2, file.size);
            database.keepItem.Bind(3, file.changed);
            database.keepItem.Bind(4, QString::fromUtf8(xml));
            database.keepItem.Run();
        }
        transaction.Commit();
    });
}

int LocalMediaStore::FindRating(const QString& path) {
    int rating = 0;
    Use([&](Database& database) {
        database.findRating.Bind(1, path);
        while (database.findRating.Next()) rating = int(database.findRating.Integer(0));
    });
    return rating;
}

bool LocalMediaStore::KeepRating(const QString& path, int rating) {
    return Use([&](Database& database) {
        database.keepRating.Bind(1, path);
        database.keepRating.Bind(2, qint64(rating));
        database.keepRating.Run();
    });
}

LocalMediaStore::View LocalMediaStore::FindView(const QString& path) {
    View view;
    Use([&](Database& database) {
        database.findView.Bind(1, path);
        while (database.findView.Next())
            view = {int(database.findView.Integer(0)), std::chrono::milliseconds(database.findView.Integer(1))};
    });
    return view;
}

bool LocalMediaStore::KeepView(const QString& path, View view) {
    return Use([&](Database& database) {
        database.keepView.Bind(1, path);
        database.keepView.Bind(2, qint64(view.count));
        database.keepView.Bind(3, qint64(view.position.count()));
        database.keepView.Run();
    });
}

}  // namespace Tavu
