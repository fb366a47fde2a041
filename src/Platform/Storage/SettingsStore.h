#pragma once

#include <Async/Changes.h>
#include <Async/Thread.h>

#include <map>
#include <variant>

namespace Platform {

/// A value as it is kept, with its type. The first kind stands for "no value".
using Setting = std::variant<std::monostate, bool, qint32, qint64, quint64, double, QString>;

class SettingsFile;

/// The settings of all our processes: one file with containers of named values. Any thread may ask and change; the
/// answers come from memory, and nobody waits for the disk. In each process one thread writes what was changed, and
/// takes over what other processes have written, but for values whose own change is still under way.
class SettingsStore {
public:
    using ReportFailure = std::function<void(const std::exception_ptr&)>;
    using Place = std::pair<QString, QString>;  ///< container and name
    using Values = std::map<Place, Setting>;

    /// Reads the file on the calling thread. A damaged one is put aside as "….damaged", and a new one begins. Where the
    /// file cannot be opened, the process goes on without settings and leaves it alone, unless only the disk was full:
    /// then it is read, and written as soon as there is room. What could not be saved is tried again with the next
    /// change, or after a minute, and tells `reportFailure`, on any thread. Of the processes that bring different
    /// `first` values for what is missing, one decides for all.
    explicit SettingsStore(
        const QString& file, ReportFailure reportFailure = [](const auto&) {}, const Values& first = {});
    SettingsStore(const SettingsStore&) = delete;
    /// Saves what is not yet in the file.
    ~SettingsStore();

    /// What was wrong with the file at the start; null for nothing.
    const std::exception_ptr& Failure() const { return failure_; }
    /// False when the file has settings that this process could not read.
    bool HasRead() const { return hasRead_; }

    /// From now on calls `changedByOthers`, on any thread, after something was taken over.
    void Follow(std::function<void()> changedByOthers);

    /// While this lives no other thread gets at the settings, and what is changed meanwhile reaches the file in one go.
    [[nodiscard]] Async::Changes::Change Begin() { return Async::Changes::Change(changes_); }

    std::optional<Setting> Find(const QString& container, const QString& name);
    void Set(const QString& container, const QString& name, const Setting& value) { Change({container, name}, value); }
    void Remove(const QString& container, const QString& name) { Change({container, name}, std::nullopt); }

    /// Ends when all changes so far are in the file. From then on they outlive this process, however that ends.
    Async::Task<> SavedAsync();
    /// Ends when what other processes have in the file so far is here, too. For who takes turns with them.
    Async::Task<> TakenOverAsync();

private:
    friend SettingsFile;
    using Edits = std::map<Place, std::optional<Setting>>;  ///< none where the value is to go

    void Open(const QString& file, const Values& first);
    void ReadWithoutRoom();
    void OpenLate();
    void Watch();
    static void Apply(const Edits& edits, Values& values);
    void Change(const Place& place, const std::optional<Setting>& value);
    void Save();
    void RunOnWorker(void (SettingsStore::*work)());
    void TakeOver();

    Async::Changes changes_;  ///< guards all up to the next gap
    Values values_;
    Edits unsaved_;
    bool isSaveComing_ = false;

    const QString path_;
    const ReportFailure reportFailure_;
    std::exception_ptr failure_;  ///< of the constructor
    bool hasRead_ = false;
    bool isRoomMissing_ = false;  ///< for a file, since the start

    // After the constructor these belong to the worker.
    std::unique_ptr<SettingsFile> file_;
    std::function<void()> changedByOthers_;
    bool isTryComing_ = false;

    Async::ServiceThread worker_{QStringLiteral("settings")};
};

}  // namespace Platform
