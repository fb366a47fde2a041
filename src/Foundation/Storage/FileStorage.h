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

/// What becomes of the last version when a new one cannot be written.
enum class OldVersion {
    Stays,
    Goes,  ///< it would be worse than none, like the account of somebody who has signed out
};

namespace Detail {

// On the thread pool; `type` is for the log.
bool IsSavedFile(const QString& filename);
void ReadSavedFile(const QString& filename, std::string_view type, const std::function<void(QIODevice&)>& read);
void WriteSavedFile(const QString& filename, std::string_view type, const std::function<void(QIODevice&)>& write,
                    OldVersion old = OldVersion::Stays);
void RemoveSavedFile(const QString& filename, std::string_view type);

}  // namespace Detail

/// Keeps one object as a file in our data folder. Whoever reads it, in whichever of our processes, sees the last
/// version that was written whole.
///
///     const FileStorage<TavuSyncList> storage("SyncStorage/SyncLists.xml");
///     const std::shared_ptr<TavuSyncList> list = co_await storage.ReadAsync();
///
/// Whatever is done with one waits for what was begun before it.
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

    /// Fails with a `FileStorageException`; the file is as before then, or gone. The thread pool writes `state`, so
    /// nobody may change meanwhile what it points to.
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
