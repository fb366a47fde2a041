#pragma once

#include <Async/Object.h>
#include <Async/Scope.h>
#include <Foundation/Storage/FileStorage.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Storage/DataProtection.h>

#include <QHash>

namespace Tavu {

/// Keeps what the server manager knows from run to run, in "ServerManagerState.xml". The file tells nobody an access
/// token but the processes of this user. Main thread only.
class ServerManagerStorage : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// The manager lives longer.
    explicit ServerManagerStorage(TavuNet::TavuServerManager& manager) : manager_(manager) {}

    /// Gives the manager what the file has. Without a readable one it begins anew.
    Async::Task<> RestoreAsync();
    /// From now on writes every change, as soon as the disk has room for it, the last ones when the owner lets go; only
    /// in the process with the window, and after `RestoreAsync`.
    void FollowChanges();
    /// Fails with a `FileStorageException`.
    Async::Task<> SaveAsync();

signals:
    /// Somebody has signed in, and the next start will not know him unless a later save does better.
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
    qint64 savedUser_ = TavuNet::MyTavuAccount::InvalidUserId;  ///< whose account the file has
    /// Tokens whose key is not there just now. They go back into the file as they came, while the same user is there:
    /// until the next start he has no token, but he is not signed out.
    QHash<QString, QString> unreadableTokens_;
    Async::Latest later_{Token()};
    std::optional<std::stop_callback<std::function<void()>>> lastSave_;
};

}  // namespace Tavu
