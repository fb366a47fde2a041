#include "SettingsStore.h"

#include "FileLock.h"
#include "Sqlite.h"

#include <Async/Clock.h>

#include <QFileInfo>
#include <QFileSystemWatcher>

#include <fcntl.h>
#include <sys/stat.h>

namespace Platform {

class SettingsFile {
public:
    using Use = SqliteDatabase::Use;
    explicit SettingsFile(const QString& file, Use use = Use::Shared)
        : log(file + QStringLiteral("-wal")), database_(Open(file, use)) {}

    SettingsStore::Values Read() {
        SettingsStore::Values values;
        while (read_.Next()) values[{read_.Text(0), read_.Text(1)}] = ReadValue(read_.Integer(2));
        return values;
    }

    /// Adds those of `first` that are missing.
    SettingsStore::Values Complete(const SettingsStore::Values& first) {
        SqliteTransaction transaction(database_);  // no other process writes between the reading and the addition
        SettingsStore::Values values = Read();
        for (const auto& [place, value] : first)
            if (values.try_emplace(place, value).second) Write(place, value);
        transaction.Commit();
        return values;
    }

    void Write(const SettingsStore::Edits& edits) {
        SqliteTransaction transaction(database_);
        for (const auto& [place, value] : edits) value ? Write(place, *value) : Remove(place);
        transaction.Commit();
        // Other processes are notified before SQLite shows them the write, so they have to be notified once more.
        ::utimensat(AT_FDCWD, QFile::encodeName(log), nullptr, 0);
    }

    /// Whether other processes have written something since the last call.
    bool IsChanged() {
        version_.Next();
        const qint64 version = version_.Integer(0);
        version_.Next();
        return std::exchange(lastVersion_, version) != version;
    }

    const QString log;

private:
    static SqliteDatabase Open(const QString& file, Use use) {
        SqliteDatabase database(file, use);
        database.Run(
            "CREATE TABLE IF NOT EXISTS setting (container TEXT, name TEXT, type INTEGER, value, "
            "PRIMARY KEY (container, name)) WITHOUT ROWID");
        return database;
    }

    void Write(const SettingsStore::Place& place, const Setting& setting) {
        write_.Bind(1, place.first);
        write_.Bind(2, place.second);
        write_.Bind(3, static_cast<qint64>(setting.index()));
        std::visit([this](const auto& value) { BindValue(value); }, setting);
        write_.Run();
    }
    void BindValue(std::monostate) { write_.Bind(4, nullptr); }
    void BindValue(const std::integral auto& value) { write_.Bind(4, static_cast<qint64>(value)); }
    void BindValue(const auto& value) { write_.Bind(4, value); }

    void Remove(const SettingsStore::Place& place) {
        remove_.Bind(1, place.first);
        remove_.Bind(2, place.second);
        remove_.Run();
    }

    /// `type` is the index of the alternative in `Setting`.
    Setting ReadValue(qint64 type) const {
        switch (type) {
            case 1: return read_.Integer(3) != 0;
            case 2: return static_cast<qint32>(read_.Integer(3));
            case 3: return read_.Integer(3);
            case 4: return static_cast<quint64>(read_.Integer(3));
            case 5: return read_.Real(3);
            case 6: return read_.Text(3);
            default: return {};
        }
    }

    SqliteDatabase database_;
    SqliteStatement read_ = database_.Prepare("SELECT container, name, type, value FROM setting");
    SqliteStatement write_ = database_.Prepare("REPLACE INTO setting VALUES (?, ?, ?, ?)");
    SqliteStatement remove_ = database_.Prepare("DELETE FROM setting WHERE container = ? AND name = ?");
    SqliteStatement version_ = database_.Prepare("PRAGMA data_version");
    qint64 lastVersion_ = -1;
};

namespace {

/// Calls `look` at once, and whenever a process writes to `file`.
Async::Task<> WatchAsync(QString file, std::function<void()> look, std::stop_token token) {
    QFileSystemWatcher watcher({file});
    while (true) {
        look();
        co_await Async::Emitted(&watcher, &QFileSystemWatcher::fileChanged, token);
    }
}

/// Tries again after a minute, since no event tells when a full disk has room again.
Async::Task<> RunLaterAsync(std::function<void()> work, std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(60), token);
    work();
}

}  // namespace

SettingsStore::SettingsStore(const QString& file, ReportFailure reportFailure, const Values& first)
    : path_(file), reportFailure_(std::move(reportFailure)) {
    // A process that opens the old file while another one renames it would write into the logs of the new one.
    const FileLock turn(file + QStringLiteral(".lock"), std::chrono::seconds(5));
    try {
        try {
            Open(file, first);
        } catch (const SqliteException& failure) {
            failure_ = std::current_exception();
            if (!failure.isDamaged) throw;
            file_.reset();
            PutAside(file);
            Open(file, first);
        }
    } catch (const SqliteException& failure) {
        file_.reset();
        isRoomMissing_ = failure.isDiskFull;
        if (!hasRead_ && isRoomMissing_) ReadWithoutRoom();
        hasRead_ = hasRead_ || QFileInfo(file).size() == 0;
        values_.insert(first.begin(), first.end());
    }
}

/// Reads the file even when SQLite's other files are missing and the disk has no room for new ones.
void SettingsStore::ReadWithoutRoom() {
    try {
        values_ = SettingsFile(path_, SqliteDatabase::Use::Alone).Read();
        hasRead_ = true;
    } catch (const SqliteException&) {  // the first failure says why
    }
}

void SettingsStore::Open(const QString& file, const Values& first) {
    file_ = std::make_unique<SettingsFile>(file);
    file_->IsChanged();
    values_ = file_->Read();
    hasRead_ = true;
    const auto isThere = [this](const auto& entry) { return values_.contains(entry.first); };
    if (!std::ranges::all_of(first, isThere)) values_ = file_->Complete(first);
}

/// Opens the file after all, when the disk was full at the start.
void SettingsStore::OpenLate() {
    if (!isRoomMissing_) std::rethrow_exception(failure_);
    const FileLock turn(path_ + QStringLiteral(".lock"), std::chrono::seconds(5));
    auto file = std::make_unique<SettingsFile>(path_);
    Values values;
    {
        const auto change = Begin();
        values = values_;
    }
    file->Complete(values);  // other processes need the values that this one began with, too
    file_ = std::move(file);
    Watch();
}

SettingsStore::~SettingsStore() { RunOnWorker(&SettingsStore::Save); }

/// The worker runs it before it ends.
void SettingsStore::RunOnWorker(void (SettingsStore::*work)()) {
    worker_.Place().Post([this, work] {
        try {
            (this->*work)();
        } catch (...) {
            reportFailure_(std::current_exception());
        }
    });
}

void SettingsStore::Follow(std::function<void()> changedByOthers) {
    // Start watching on the worker: otherwise this thread would have to wait for the end of that before it leaves, and
    // might destroy the store only afterwards.
    worker_.Place().Post([this, changedByOthers = std::move(changedByOthers)] {
        changedByOthers_ = changedByOthers;
        Watch();
    });
}

void SettingsStore::Watch() {
    if (!file_ || !changedByOthers_) return;
    const auto takeOver = [this] { RunOnWorker(&SettingsStore::TakeOver); };
    static_cast<void>(WatchAsync(file_->log, takeOver, worker_.Token()));
}

std::optional<Setting> SettingsStore::Find(const QString& container, const QString& name) {
    const auto change = Begin();
    const auto found = values_.find({container, name});
    return found == values_.end() ? std::nullopt : std::optional(found->second);
}

Async::Task<> SettingsStore::SavedAsync() {
    return Async::RunAt(worker_.Place(), [this] { Save(); });
}

Async::Task<> SettingsStore::TakenOverAsync() {
    return Async::RunAt(worker_.Place(), [this] {
        if (file_ && changedByOthers_) TakeOver();
    });
}

void SettingsStore::Apply(const Edits& edits, Values& values) {
    for (const auto& [place, value] : edits) {
        if (value) values[place] = *value;
        else values.erase(place);
    }
}

void SettingsStore::Change(const Place& place, const std::optional<Setting>& value) {
    auto change = Begin();
    unsaved_[place] = value;
    Apply({{place, value}}, values_);
    if (!std::exchange(isSaveComing_, true)) change.Tell([this] { RunOnWorker(&SettingsStore::Save); });
}

void SettingsStore::Save() {
    Edits edits;
    {
        const auto change = Begin();
        edits.swap(unsaved_);
        isSaveComing_ = false;
    }
    if (edits.empty()) return;
    try {
        if (!file_) OpenLate();
        file_->Write(edits);
    } catch (...) {
        {
            const auto change = Begin();
            unsaved_.merge(edits);  // for the next try, except where there are newer changes
        }
        const auto tryAgain = [this] {
            isTryComing_ = false;
            RunOnWorker(&SettingsStore::Save);
        };
        if ((file_ || isRoomMissing_) && !std::exchange(isTryComing_, true))
            static_cast<void>(RunLaterAsync(tryAgain, worker_.Token()));
        throw;
    }
}

void SettingsStore::TakeOver() {
    if (!file_->IsChanged()) return;
    Values values = file_->Read();
    auto change = Begin();
    Apply(unsaved_, values);
    if (values == values_) return;
    values_ = std::move(values);
    change.Tell(changedByOthers_);
}

}  // namespace Platform
