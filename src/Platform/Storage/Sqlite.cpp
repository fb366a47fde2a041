#include "Sqlite.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>

namespace Platform {

namespace {

constexpr int patience = 5000;  // milliseconds

bool IsForLackOfRoom(int error) { return error == ENOSPC || error == EDQUOT || error == EFBIG; }

void Check(int result, sqlite3* database) {
    if (result == SQLITE_OK || result == SQLITE_ROW || result == SQLITE_DONE) return;
    const char* file = sqlite3_db_filename(database, nullptr);
    const int kind = result & 0xff;  // without the details
    // SQLite reports a full disk only when the database itself finds no room, not when the files beside it don't.
    const int cause = kind == SQLITE_IOERR || kind == SQLITE_CANTOPEN ? sqlite3_system_errno(database) : 0;
    throw SqliteException(std::string(file ? file : "") + ": " + sqlite3_errmsg(database),
                          kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB,
                          kind == SQLITE_FULL || IsForLackOfRoom(cause));
}

/// The memory that processes share is a file, which SQLite creates with holes on disks with blocks of less than 4 KB.
/// When a process writes into a hole and the disk is full, the system kills it, so allocate every block.
void* MapWithoutHoles(void* place, std::size_t size, int protection, int flags, int file, off_t offset) {
    if (protection & PROT_WRITE) {
        int result = 0;
        do result = ::fallocate(file, 0, offset, off_t(size));
        while (result != 0 && errno == EINTR);
        if (result != 0 && IsForLackOfRoom(errno)) return MAP_FAILED;
    }
    return ::mmap(place, size, protection, flags, file, offset);
}

void ReserveSharedMemory() {
    static const int isDone = [] {
        sqlite3_vfs* system = sqlite3_vfs_find("unix");
        return system->xSetSystemCall(system, "mmap", reinterpret_cast<sqlite3_syscall_ptr>(&MapWithoutHoles));
    }();
    static_cast<void>(isDone);
}

/// Only the first process to open a new file changes its mode. SQLite does not wait for a lock here but fails, so try
/// again.
void UseWriteAheadLog(sqlite3* database) {
    const auto change = [&] { return sqlite3_exec(database, "PRAGMA journal_mode=WAL", nullptr, nullptr, nullptr); };
    int result = change();
    for (const QDeadlineTimer deadline(patience); result == SQLITE_BUSY && !deadline.hasExpired(); result = change())
        QThread::msleep(1);
    Check(result, database);
}

}  // namespace

void SqliteDatabase::Close::operator()(sqlite3* database) const { sqlite3_close(database); }

SqliteDatabase::SqliteDatabase(const QString& file, Use use) {
    const QByteArray path = QFile::encodeName(file);
    // SQLite gives its other files the same permissions. An existing file is not opened here, since closing it would
    // release the locks that another thread has on it.
    if (const int created = ::open(path, O_CREAT | O_EXCL | O_CLOEXEC, 0600); created >= 0) ::close(created);
    try {
        Open(path, SQLITE_OPEN_READWRITE);
        if (use == Use::Alone) Run("PRAGMA locking_mode=EXCLUSIVE");  // before the first access to the file
        UseWriteAheadLog(handle_.get());
        // Keep SQLite's other files: on a full disk they could not be created, and then the database could not be read.
        // Only with a size limit, whatever its value, is the log emptied in the end.
        int stays = 1;
        sqlite3_file_control(handle_.get(), nullptr, SQLITE_FCNTL_PERSIST_WAL, &stays);
        Run("PRAGMA journal_size_limit=4194304");
        // A power failure may lose the latest changes, the end of a process does not.
        Run("PRAGMA synchronous=NORMAL");
    } catch (const SqliteException&) {
        // Even a reader needs files beside the database, unless SQLite is told that nothing can change it.
        const QFileInfo info(file);
        if (!info.exists() || QFileInfo(info.path()).isWritable()) throw;
        Open("file:" + path.toPercentEncoding("/") + "?immutable=1", SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
    }
}

void SqliteDatabase::Open(const QByteArray& file, int flags) {
    ReserveSharedMemory();
    sqlite3* database = nullptr;
    const int result = sqlite3_open_v2(file, &database, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    handle_.reset(database);
    Check(result, database);
    sqlite3_busy_timeout(database, patience);
}

void PutAside(const QString& file) {
    // Rename the logs first: a new database would take them for its own.
    for (const char* part : {"-shm", "-wal", ""}) {
        const QString damaged = file + QStringLiteral(".damaged") + part;
        QFile::remove(damaged);
        QFile::rename(file + part, damaged);
    }
}

SqliteTransaction::~SqliteTransaction() {
    if (!isOpen_) return;
    try {
        database_.Run("ROLLBACK");
    } catch (const SqliteException&) {  // after some failures there is nothing left to roll back
    }
}

void SqliteTransaction::Commit() {
    database_.Run("COMMIT");
    isOpen_ = false;
}

void SqliteStatement::Finalize::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

SqliteStatement::SqliteStatement(sqlite3* database, const char* sql) {
    sqlite3_stmt* statement = nullptr;
    Check(sqlite3_prepare_v3(database, sql, -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr), database);
    handle_.reset(statement);
}

void SqliteStatement::Bind(int place, std::nullptr_t) { sqlite3_bind_null(handle_.get(), place); }
void SqliteStatement::Bind(int place, qint64 value) { sqlite3_bind_int64(handle_.get(), place, value); }
void SqliteStatement::Bind(int place, double value) { sqlite3_bind_double(handle_.get(), place, value); }
void SqliteStatement::Bind(int place, const QString& value) {
    const QByteArray utf8 = value.toUtf8();
    sqlite3_bind_text(handle_.get(), place, utf8, static_cast<int>(utf8.size()), SQLITE_TRANSIENT);
}

bool SqliteStatement::Next() {
    const int result = sqlite3_step(handle_.get());
    if (result == SQLITE_ROW) return true;
    sqlite3_reset(handle_.get());
    Check(result, sqlite3_db_handle(handle_.get()));
    return false;
}

bool SqliteStatement::IsNull(int column) const { return sqlite3_column_type(handle_.get(), column) == SQLITE_NULL; }
qint64 SqliteStatement::Integer(int column) const { return sqlite3_column_int64(handle_.get(), column); }
double SqliteStatement::Real(int column) const { return sqlite3_column_double(handle_.get(), column); }
QString SqliteStatement::Text(int column) const {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(handle_.get(), column));
    return QString::fromUtf8(text, sqlite3_column_bytes(handle_.get(), column));
}

}  // namespace Platform
