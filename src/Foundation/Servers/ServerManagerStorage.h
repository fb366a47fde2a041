#pragma once

#include <Async/Object.h>
#include <Async/Scope.h>
#include <Foundation/Storage/FileStorage.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Storage/DataProtection.h>

#include <QHash>

namespace Tavu {

/// Stores the state of the server manager from one run to the next, in "ServerManagerState.xml". The access tokens in
/// it are encrypted: only processes of this user can read them. Main thread only.
class ServerManagerStorage : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// The manager must outlive this object.
    explicit ServerManagerStorage(TavuNet::TavuServerManager& manager) : manager_(manager) {}

    /// Gives the stored state to the manager. Without a readable file, the manager begins empty.
    Async::Task<> RestoreAsync();
    /// Saves every change from now on, as soon as the disk has room for it, and the last ones when the owner releases
    /// this object. Only in the process with the window, after `RestoreAsync`.
    void FollowChanges();
    /// Fails with a `FileStorageException`.
    Async::Task<> SaveAsync();

signals:
    /// A user has signed in, but could not be saved: unless a later save succeeds, the next start will not know this
    /// user.
    void userUnsaved();

private:
    Async::Task<> FindKeyAsync(std::stop_token token);
    Async::Task<bool> TrySaveAsync();
    Async::Task<> SaveLaterAsync(std::stop_token token);
    Async::Task<> SaveUserAsync();
    void Protect(TavuNet::TavuServerManagerState& state);
    void Unprotect(TavuNet::TavuServerManagerState& state);

    TavuNet::TavuServerManager& manager_;
    const FileStorage<TavuNet::TavuServerManagerState> file_{"ServerManagerState.xml"};
    std::optional<Platform::DataProtection> protection_;
    qint64 savedUser_ = TavuNet::MyTavuAccount::InvalidUserId;  ///< the user whose account is in the file
    /// Encrypted tokens that cannot be read at the moment, since their key is missing. They are written back unchanged
    /// as long as the same user is signed in, who has no token until the next start, but is not signed out.
    QHash<QString, QString> unreadableTokens_;
    Async::Latest later_{Token()};
    std::optional<std::stop_callback<std::function<void()>>> lastSave_;
};

}  // namespace Tavu
