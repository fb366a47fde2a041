#pragma once

#include <Async/Cancellation.h>
#include <Async/Lock.h>
#include <Net/Storage/Saved.h>
#include <Net/TavuException.h>

namespace Tavu {

/// A saved object could not be read or written.
struct FileStorageException : TavuNet::TavuException {
    using TavuException::TavuException;
};

/// What happens to the old file when a new one cannot be written.
enum class OldVersion {
    Stays,
    Goes,  ///< for an object that is worse than none, like the account of a user who has signed out
};

namespace Detail {

// These functions belong on the thread pool; `type` is for the log.
bool IsSavedFile(const QString& filename);
void ReadSavedFile(const QString& filename, std::string_view type, const std::function<void(QIODevice&)>& read);
void WriteSavedFile(const QString& filename, std::string_view type, const std::function<void(QIODevice&)>& write,
                    OldVersion old = OldVersion::Stays);
void RemoveSavedFile(const QString& filename, std::string_view type);

}  // namespace Detail

/// Stores one object as a file in our data folder. Readers in all our processes get the last version that was written
/// completely.
///
///     const FileStorage<TavuSyncList> storage("SyncStorage/SyncLists.xml");
///     const std::shared_ptr<TavuSyncList> list = co_await storage.ReadAsync();
///
/// The operations of one `FileStorage` run one after the other, in the order in which they were begun.
template <class Object>
class FileStorage {
public:
    explicit FileStorage(QString filename) : filename_(std::move(filename)) {}

    Async::Task<bool> IsAvailableAsync() const {
        return Async::RunInBackground([filename = filename_] { return Detail::IsSavedFile(filename); });
    }

    /// Fails with a `FileStorageException`, also when there is no file.
    Async::Task<std::shared_ptr<Object>> ReadAsync() const {
        const auto read = [](QString filename, Async::Lock lock) -> Async::Task<std::shared_ptr<Object>> {
            const auto turn = co_await lock.Obtain();
            co_return co_await Async::RunInBackground([filename] {
                const auto object = std::make_shared<Object>();
                Detail::ReadSavedFile(filename, type_, [&](auto& file) { TavuNet::Saved::Read(file, *object); });
                return object;
            });
        };
        return read(filename_, lock_);
    }

    /// Fails with a `FileStorageException`, but not when there is no file.
    Async::Task<> RemoveAsync() const {
        const auto remove = [](QString filename, Async::Lock lock) -> Async::Task<> {
            const auto turn = co_await lock.Obtain();
            co_await Async::RunInBackground([filename] { Detail::RemoveSavedFile(filename, type_); });
        };
        return remove(filename_, lock_);
    }

    /// Fails with a `FileStorageException`; then the file is as before, or removed if `old` says so. The thread pool
    /// writes `state`, so objects that it points to must not change meanwhile.
    Async::Task<> WriteAsync(Object state, OldVersion old = OldVersion::Stays) const {
        const auto write = [](QString filename, Async::Lock lock, Object state, OldVersion old) -> Async::Task<> {
            const auto turn = co_await lock.Obtain();
            co_await Async::RunInBackground([filename, state = std::move(state), old]() mutable {
                Detail::WriteSavedFile(filename, type_, [&](auto& file) { TavuNet::Saved::Write(file, state); }, old);
            });
        };
        return write(filename_, lock_, std::move(state), old);
    }

private:
    static inline const std::string_view type_ = TavuNet::GetSavedTag<Object>().name;

    QString filename_;
    Async::Lock lock_;
};

}  // namespace Tavu
