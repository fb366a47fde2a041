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
    const bool isDamaged;  ///< the file is no database, or no longer
    const bool isDiskFull;
};

/// A prepared statement. It is ready for its next run when it has no more rows, or failed.
class SqliteStatement {
public:
    SqliteStatement(sqlite3* database, const char* sql);

    /// The values for the question marks, counted from 1. What is not bound anew keeps its value.
    void Bind(int place, std::nullptr_t);
    void Bind(int place, qint64 value);
    void Bind(int place, double value);
    void Bind(int place, const QString& value);

    /// Whether there is another row.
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

/// A database file that several processes use at a time, with a write-ahead log. For one thread at a time; whoever
/// finds it locked waits up to five seconds. Failures are SqliteExceptions.
class SqliteDatabase {
public:
    enum class Use {
        Shared,
        Alone,  ///< keeps everybody else out, and can be read without room on the disk for the memory that they share
    };

    /// A new file is private to the user. One in a folder that nobody may write to can only be read.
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

/// Changes that reach the file together; none of them does without `Commit`.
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
