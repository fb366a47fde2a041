#include "LocalDatabase.h"

#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>

#include <QFile>

namespace Tavu {

using namespace TavuNet;
using Platform::SqliteDatabase;
using Platform::SqliteStatement;

namespace {

constexpr Log databaseLog{"LocalDatabase"};
constexpr auto viewStateColumns =
    "SELECT Id, SyncItemId, RatingKey, ServerId, IsDirty, UpdatedAt, ViewOffset, ViewCountDelta, Duration, Guid, Url, "
    "Key, ContainerKey, Identifier, AudioStreamId, SubtitleStreamId, AreStreamsDirty, UserId FROM LocalViewState "
    "LEFT JOIN LocalStreamChoices AS Choices ON Choices.ViewStateId = Id "
    "JOIN LocalViewStateUsers AS Users ON Users.ViewStateId = Id ";
constexpr auto deleteViewState = "DELETE FROM LocalViewState WHERE Id = ?";
/// The view states that their servers know.
const std::string cleanViewStates =
    "FROM LocalViewState WHERE IsDirty = 0 AND "
    "NOT EXISTS (SELECT * FROM LocalStreamChoices WHERE ViewStateId = LocalViewState.Id AND AreStreamsDirty)";

void CreateTables(SqliteDatabase& database) {
    for (const char* statement : {
             "CREATE TABLE IF NOT EXISTS LocalSyncErrors (Id INTEGER PRIMARY KEY AUTOINCREMENT, SyncItemId BIGINT, "
             "RatingKey TEXT NOT NULL, Error INTEGER)",
             "CREATE INDEX IF NOT EXISTS LocalSyncErrors_SyncItemId ON LocalSyncErrors (SyncItemId)",
             "CREATE INDEX IF NOT EXISTS LocalSyncErrors_RatingKey ON LocalSyncErrors (RatingKey)",
             "CREATE TABLE IF NOT EXISTS LocalViewState (Id INTEGER PRIMARY KEY AUTOINCREMENT, SyncItemId BIGINT, "
             "RatingKey TEXT NOT NULL, ServerId TEXT NOT NULL, IsDirty INTEGER, UpdatedAt BIGINT, ViewOffset BIGINT, "
             "ViewCountDelta INTEGER, Duration BIGINT, Guid TEXT, Url TEXT, Key TEXT, ContainerKey TEXT, "
             "Identifier TEXT)",
             "CREATE INDEX IF NOT EXISTS LocalViewState_SyncItemId ON LocalViewState (SyncItemId)",
             "CREATE INDEX IF NOT EXISTS LocalViewState_RatingKey ON LocalViewState (RatingKey)",
             "CREATE TABLE IF NOT EXISTS LocalStreamChoices (ViewStateId INTEGER PRIMARY KEY, AudioStreamId INTEGER, "
             "SubtitleStreamId INTEGER, AreStreamsDirty INTEGER)",
             "CREATE TRIGGER IF NOT EXISTS LocalStreamChoices_End AFTER DELETE ON LocalViewState BEGIN "
             "DELETE FROM LocalStreamChoices WHERE ViewStateId = OLD.Id; END",
             "CREATE TABLE IF NOT EXISTS LocalViewStateUsers (ViewStateId INTEGER PRIMARY KEY, UserId BIGINT)",
             "CREATE TRIGGER IF NOT EXISTS LocalViewStateUsers_End AFTER DELETE ON LocalViewState BEGIN "
             "DELETE FROM LocalViewStateUsers WHERE ViewStateId = OLD.Id; END",
         })
        database.Run(statement);
}

QString FilePath() { return Platform::DataFolder() + "/Tavu.Local.db"; }

SqliteDatabase OpenWithTables(const QString& file) {
    SqliteDatabase database(file);
    CreateTables(database);
    return database;
}

std::optional<std::chrono::milliseconds> ReadTime(const SqliteStatement& row, int column) {
    return row.IsNull(column) ? std::nullopt : std::optional(std::chrono::milliseconds(row.Integer(column)));
}

std::optional<int> ReadNumber(const SqliteStatement& row, int column) {
    return row.IsNull(column) ? std::nullopt : std::optional(static_cast<int>(row.Integer(column)));
}

LocalViewState ReadViewState(const SqliteStatement& row) {
    return {.id = row.Integer(0),
            .syncItemId = row.Integer(1),
            .ratingKey = row.Text(2),
            .serverId = row.Text(3),
            .userId = row.Integer(17),
            .isDirty = row.Integer(4) != 0,
            .updatedAt = row.Integer(5),
            .viewOffset = ReadTime(row, 6),
            .viewCountDelta = ReadNumber(row, 7),
            .duration = ReadTime(row, 8),
            .guid = row.Text(9),
            .url = row.Text(10),
            .key = row.Text(11),
            .containerKey = row.Text(12),
            .identifier = row.Text(13),
            .audioStreamId = ReadNumber(row, 14),
            .subtitleStreamId = ReadNumber(row, 15),
            .areStreamsDirty = row.Integer(16) != 0};
}

void BindNumber(SqliteStatement& statement, int place, const std::optional<qint64>& value) {
    if (value) statement.Bind(place, *value);
    else statement.Bind(place, nullptr);
}

void WriteViewState(SqliteDatabase& database, const LocalViewState& state) {
    auto write = database.Prepare("REPLACE INTO LocalViewState VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");
    const auto count = [](const auto& time) { return time ? std::optional<qint64>(time->count()) : std::nullopt; };
    BindNumber(write, 1, state.id ? std::optional(state.id) : std::nullopt);
    write.Bind(2, state.syncItemId);
    write.Bind(3, state.ratingKey);
    write.Bind(4, state.serverId);
    write.Bind(5, qint64(state.isDirty));
    write.Bind(6, state.updatedAt);
    BindNumber(write, 7, count(state.viewOffset));
    BindNumber(write, 8, state.viewCountDelta);
    BindNumber(write, 9, count(state.duration));
    write.Bind(10, state.guid);
    write.Bind(11, state.url);
    write.Bind(12, state.key);
    write.Bind(13, state.containerKey);
    write.Bind(14, state.identifier);
    write.Run();
    // The row's id stays the last one, since it is the id in this table, too.
    auto ascribe = database.Prepare("REPLACE INTO LocalViewStateUsers VALUES (last_insert_rowid(), ?)");
    ascribe.Bind(1, state.userId);
    ascribe.Run();
    if (!state.audioStreamId && !state.subtitleStreamId) return;
    auto choose = database.Prepare("REPLACE INTO LocalStreamChoices VALUES (last_insert_rowid(), ?, ?, ?)");
    BindNumber(choose, 1, state.audioStreamId);
    BindNumber(choose, 2, state.subtitleStreamId);
    choose.Bind(3, qint64(state.areStreamsDirty));
    choose.Run();
}

QList<LocalSyncError> ReadErrors(SqliteDatabase& database, qint64 syncItemId) {
    auto rows = database.Prepare(
        "SELECT SyncItemId, RatingKey, Error FROM LocalSyncErrors WHERE SyncItemId = ? ORDER BY Error DESC, Id");
    rows.Bind(1, syncItemId);
    QList<LocalSyncError> errors;
    while (rows.Next())
        errors.append({rows.Integer(0), rows.Text(1), static_cast<SyncTransferOutcome>(rows.Integer(2))});
    return errors;
}

}  // namespace

SqliteDatabase& LocalDatabase::Open(File& file) {
    if (!file.database) file.database.emplace(OpenWithTables(FilePath()));
    return *file.database;
}

void LocalDatabase::PutAside(const Platform::SqliteException& damage) {
    databaseLog.Error("Beginning a new database: {0}", damage.what());
    Platform::PutAside(FilePath());
}

Async::Task<> LocalDatabase::InitializeAsync() {
    return RunAsync([](SqliteDatabase&) { QFile::remove(Platform::DataFolder() + "/Local.db"); });
}

Async::Task<> LocalDatabase::AddLocalSyncErrorAsync(LocalSyncError error) {
    return RunAsync([error](SqliteDatabase& database) {
        auto add = database.Prepare("INSERT INTO LocalSyncErrors (SyncItemId, RatingKey, Error) VALUES (?, ?, ?)");
        add.Bind(1, error.syncItemId);
        add.Bind(2, error.ratingKey);
        add.Bind(3, qint64(error.error));
        add.Run();
    });
}

Async::Task<> LocalDatabase::DeleteLocalSyncErrorsAsync() {
    return RunAsync([](SqliteDatabase& database) { database.Run("DELETE FROM LocalSyncErrors"); });
}

Async::Task<> LocalDatabase::DeleteLocalSyncErrorsAsync(SyncTransferOutcome kind) {
    return RunAsync([kind](SqliteDatabase& database) {
        auto errors = database.Prepare("DELETE FROM LocalSyncErrors WHERE Error = ?");
        errors.Bind(1, qint64(kind));
        errors.Run();
    });
}

Async::Task<bool> LocalDatabase::HasLocalSyncErrorsAsync(SyncTransferOutcome mild) {
    return RunAsync([mild](SqliteDatabase& database) {
        auto errors = database.Prepare("SELECT Id FROM LocalSyncErrors WHERE Error > ? LIMIT 1");
        errors.Bind(1, qint64(mild));
        return errors.Next();
    });
}

Async::Task<QList<LocalSyncError>> LocalDatabase::GetLocalSyncErrorsAsync(qint64 syncItemId) {
    return RunAsync([syncItemId](SqliteDatabase& database) { return ReadErrors(database, syncItemId); });
}

Async::Task<SyncTransferOutcome> LocalDatabase::GetMostSevereLocalSyncErrorAsync(qint64 syncItemId) {
    return RunAsync([syncItemId](SqliteDatabase& database) {
        const auto errors = ReadErrors(database, syncItemId);
        return errors.isEmpty() ? SyncTransferOutcome::Success : errors.first().error;
    });
}

Async::Task<QList<LocalViewState>> LocalDatabase::GetLocalViewStatesAsync() {
    return RunAsync([](SqliteDatabase& database) {
        auto rows = database.Prepare((std::string(viewStateColumns) + "ORDER BY Id").c_str());
        QList<LocalViewState> states;
        while (rows.Next()) states.append(ReadViewState(rows));
        return states;
    });
}

Async::Task<> LocalDatabase::ChangeLocalViewStateAsync(LocalViewState fresh,
                                                       std::function<bool(LocalViewState&)> change) {
    return RunAsync([=](SqliteDatabase& database) {
        Platform::SqliteTransaction transaction(database);
        LocalViewState state = fresh;
        state.id = 0;
        {
            auto find = database.Prepare(
                (std::string(viewStateColumns) + "WHERE RatingKey = ? AND ServerId = ? AND UserId = ?").c_str());
            find.Bind(1, fresh.ratingKey);
            find.Bind(2, fresh.serverId);
            find.Bind(3, fresh.userId);
            if (find.Next()) state = ReadViewState(find);
        }
        if (!change(state)) return;
        if (state.syncItemId || state.IsAwaited()) {
            WriteViewState(database, state);
        } else {
            auto remove = database.Prepare(deleteViewState);
            remove.Bind(1, state.id);
            remove.Run();
        }
        transaction.Commit();
    });
}

Async::Task<> LocalDatabase::DeleteLocalViewStatesAsync(QList<qint64> ids) {
    return DeleteLocalViewStatesAsync(ids, deleteViewState);
}

Async::Task<> LocalDatabase::DeleteCleanLocalViewStatesAsync(QList<qint64> ids) {
    return DeleteLocalViewStatesAsync(ids, "DELETE " + cleanViewStates + " AND Id = ?");
}

Async::Task<> LocalDatabase::DeleteLocalViewStatesAsync(QList<qint64> ids, const std::string& statement) {
    return RunAsync([=](SqliteDatabase& database) {
        Platform::SqliteTransaction transaction(database);
        auto remove = database.Prepare(statement.c_str());
        for (const qint64 id : ids) {
            remove.Bind(1, id);
            remove.Run();
        }
        transaction.Commit();
    });
}

Async::Task<> LocalDatabase::DeleteSyncContentAsync() {
    return RunAsync([](SqliteDatabase& database) {
        databaseLog.Debug("Deleting all sync content");
        Platform::SqliteTransaction transaction(database);
        database.Run("DELETE FROM LocalSyncErrors");
        database.Run(("DELETE " + cleanViewStates).c_str());
        transaction.Commit();
        databaseLog.Debug("Deleted all sync content");
    });
}

}  // namespace Tavu
