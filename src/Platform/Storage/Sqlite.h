#pragma once

#include <QString>

#include <memory>
#include <stdexcept>

struct sqlite3;
struct sqlite3_stmt;

namespace Platform {

struct SqliteException : std::runtime_error {
    SqliteException(const std::string& message, bool isDamaged, bool isDiskFull)
        : std::runtime_error(message), isDamaged(isDamaged), isDiskFull(isDiskFull) {}
    const bool isDamaged;  ///< the file is no database, or is damaged
    const bool isDiskFull;
};

/// A prepared statement. It can run again when it has no more rows, or has failed.
class SqliteStatement {
public:
    SqliteStatement(sqlite3* database, const char* sql);

    /// Sets the values for the question marks, counted from 1. They are kept until they are set again.
    void Bind(int place, std::nullptr_t);
    void Bind(int place, qint64 value);
    void Bind(int place, double value);
    void Bind(int place, const QString& value);

    /// Moves to the next row; false when there is none.
    bool Next();
    void Run() {
        while (Next()) {
        }
    }

    bool IsNull(int column) const;
    qint64 Integer(int column) const;
    double Real(int column) const;
    QString Text(int column) const;

private:
    struct Finalize {
        void operator()(sqlite3_stmt* statement) const;
    };
    std::unique_ptr<sqlite3_stmt, Finalize> handle_;
};

/// A database file that several processes use at a time, with a write-ahead log. For one thread at a time; a locked
/// database is waited for up to five seconds. Failures are SqliteExceptions.
class SqliteDatabase {
public:
    enum class Use {
        Shared,
        Alone,  ///< keeps other processes out, and needs no room on the disk for shared memory when it reads
    };

    /// A new file is private to the user. A file in a folder without write permission can only be read.
    explicit SqliteDatabase(const QString& file, Use use = Use::Shared);

    SqliteStatement Prepare(const char* sql) { return {handle_.get(), sql}; }
    void Run(const char* sql) { Prepare(sql).Run(); }

private:
    void Open(const QByteArray& file, int flags);

    struct Close {
        void operator()(sqlite3* database) const;
    };
    std::unique_ptr<sqlite3, Close> handle_;
};

/// Renames a damaged database to "….damaged", so that a new one can begin.
void PutAside(const QString& file);

/// Changes that are written together. Without `Commit`, none of them is.
class SqliteTransaction {
public:
    explicit SqliteTransaction(SqliteDatabase& database) : database_(database) { database_.Run("BEGIN IMMEDIATE"); }
    SqliteTransaction(const SqliteTransaction&) = delete;
    ~SqliteTransaction();

    void Commit();

private:
    SqliteDatabase& database_;
    bool isOpen_ = true;
};

}  // namespace Platform
