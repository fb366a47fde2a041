#pragma once

#include <Async/Changes.h>
#include <Async/Thread.h>

#include <map>
#include <variant>

namespace Platform {

/// A stored value with its type. The first alternative stands for "no value".
using Setting = std::variant<std::monostate, bool, qint32, qint64, quint64, double, QString>;

class SettingsFile;

/// The settings of all our processes: one file with containers of named values. Any thread may read and change them;
/// reads are answered from memory, and no caller waits for the disk. In each process one thread writes the changes, and
/// takes over those of other processes, except for values whose own change is not yet written.
class SettingsStore {
public:
    using ReportFailure = std::function<void(const std::exception_ptr&)>;
    using Place = std::pair<QString, QString>;  ///< container and name
    using Values = std::map<Place, Setting>;

    /// Reads the file on the calling thread. A damaged one is renamed to "….damaged", and a new one begins. When the
    /// file cannot be opened, the process goes on without settings and leaves it alone, unless only the disk was full:
    /// then it is read, and written as soon as there is room. What could not be saved is tried again with the next
    /// change, or after a minute, and the failure goes to `reportFailure`, on any thread. `first` has the values for
    /// missing settings; when several processes bring different ones, those of one process hold for all.
    explicit SettingsStore(
        const QString& file, ReportFailure reportFailure = [](const auto&) {}, const Values& first = {});
    SettingsStore(const SettingsStore&) = delete;
    /// Saves the changes that are not yet in the file.
    ~SettingsStore();

    /// What was wrong with the file at the start; null when it was right.
    const std::exception_ptr& Failure() const { return failure_; }
    /// False when the file has settings that this process could not read.
    bool HasRead() const { return hasRead_; }

    /// From now on calls `changedByOthers`, on any thread, after changes of other processes have been taken over.
    void Follow(std::function<void()> changedByOthers);

    /// While the result lives, no other thread can use the settings, and all changes made meanwhile reach the file
    /// together.
    [[nodiscard]] Async::Changes::Change Begin() { return Async::Changes::Change(changes_); }

    std::optional<Setting> Find(const QString& container, const QString& name);
    void Set(const QString& container, const QString& name, const Setting& value) { Change({container, name}, value); }
    void Remove(const QString& container, const QString& name) { Change({container, name}, std::nullopt); }

    /// Ends when all changes so far are in the file. From then on they outlive this process, however that ends.
    Async::Task<> SavedAsync();
    /// Ends when everything that other processes have written so far is known here, too. For processes that take turns.
    Async::Task<> TakenOverAsync();

private:
    friend SettingsFile;
    using Edits = std::map<Place, std::optional<Setting>>;  ///< none where the value is to be removed

    void Open(const QString& file, const Values& first);
    void ReadWithoutRoom();
    void OpenLate();
    void Watch();
    static void Apply(const Edits& edits, Values& values);
    void Change(const Place& place, const std::optional<Setting>& value);
    void Save();
    void RunOnWorker(void (SettingsStore::*work)());
    void TakeOver();

    Async::Changes changes_;  ///< guards the members up to `isSaveComing_`
    Values values_;
    Edits unsaved_;
    bool isSaveComing_ = false;

    const QString path_;
    const ReportFailure reportFailure_;
    std::exception_ptr failure_;  ///< of the constructor
    bool hasRead_ = false;
    bool isRoomMissing_ = false;  ///< the disk has been full since the start, so there is no file

    // After the constructor, these belong to the worker.
    std::unique_ptr<SettingsFile> file_;
    std::function<void()> changedByOthers_;
    bool isTryComing_ = false;

    Async::ServiceThread worker_{QStringLiteral("settings")};
};

}  // namespace Platform
