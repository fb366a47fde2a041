#include "ServerManagerStorage.h"

#include <Async/Sampling.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log storageLog{"ServerManagerStorage"};
const QString protectedMark = QStringLiteral("protected:");

/// Calls `visit(name, token)` for every token. The name is the same in each run, and different for each user.
template <class Visit>
void ForEachToken(TavuServerManagerState& state, Visit visit) {
    const QString user = QString::number(state.myTavuAccount.id) + ' ';
    visit(user, state.myTavuAccount.accessToken);
    const auto visitAll = [&](auto& devices) {
        for (auto& device : devices)
            for (auto& connection : device.connections)
                visit(user + device.id + ' ' + connection.address, connection.accessToken);
    };
    visitAll(state.servers);
    visitAll(state.players);
}

}  // namespace

/// Without a key, the next save searches again: the disk may have room for a new key by then.
Async::Task<> ServerManagerStorage::FindKeyAsync(std::stop_token token) {
    try {
        protection_ = co_await Platform::DataProtection::OpenAsync(token);
    } catch (const std::runtime_error& failure) {
        storageLog.Error("Access tokens are not kept: {0}", failure.what());
    }
}

Async::Task<> ServerManagerStorage::RestoreAsync() {
    co_await FindKeyAsync(Token());
    if (!co_await file_.IsAvailableAsync()) co_return;
    try {
        const auto state = co_await file_.ReadAsync();
        savedUser_ = state->myTavuAccount.id;
        Unprotect(*state);
        manager_.Restore(*state);
    } catch (const FileStorageException&) {
        // Already logged.
    }
}

void ServerManagerStorage::FollowChanges() {
    Platform::Listen(&manager_, &TavuServerManager::stateChanged, this,
                     Async::Sampled(std::chrono::milliseconds(250), Async::Clock::Current(),
                                    [this] { LogExceptionIfFaulted(TrySaveAsync()); }));
    Platform::Listen(&manager_, &TavuServerManager::myTavuAccountChanged, this, [this](AccountChange change) {
        if (!IsAnotherUser(change)) return;
        unreadableTokens_.clear();  // they belonged to the user before
        LogExceptionIfFaulted(SaveUserAsync());
    });
    LogExceptionIfFaulted(TrySaveAsync());  // a server may have been added while the file was read
    lastSave_.emplace(Token(), [this] { LogExceptionIfFaulted(SaveAsync()); });
}

/// Saves at once, so that a user who has signed out is not signed in again after a power cut.
Async::Task<> ServerManagerStorage::SaveUserAsync() {
    if (!co_await TrySaveAsync() && manager_.MyTavuAccount().IsSignedIn()) emit userUnsaved();
}

/// False when something is missing in the file until a later save.
Async::Task<bool> ServerManagerStorage::TrySaveAsync() {
    try {
        co_await SaveAsync();
        if (protection_) co_return true;
    } catch (const FileStorageException&) {
        // Already logged.
    }
    LogExceptionIfFaulted(SaveLaterAsync(later_.Begin()));
    co_return false;
}

/// Nothing announces that a full disk has room again, so saving is repeated: otherwise a power cut would sign out a
/// user who has signed in meanwhile.
Async::Task<> ServerManagerStorage::SaveLaterAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(60), token);
    LogExceptionIfFaulted(TrySaveAsync());
}

Async::Task<> ServerManagerStorage::SaveAsync() {
    storageLog.Verbose("Persisting server manager state");
    if (!protection_) co_await FindKeyAsync({});
    TavuServerManagerState state = manager_.GetPersistenceState();
    Protect(state);
    // When a user has signed out, the old file is removed even if the disk is too full for a new one: the next start
    // must not sign this user in again.
    const qint64 user = state.myTavuAccount.id, lastUser = std::exchange(savedUser_, user);
    const bool hasLeft = lastUser != user && lastUser != MyTavuAccount::InvalidUserId;
    const auto old = hasLeft ? OldVersion::Goes : OldVersion::Stays;
    co_await file_.WriteAsync(std::move(state), old);
}

void ServerManagerStorage::Protect(TavuServerManagerState& state) {
    ForEachToken(state, [this](const QString& name, QString& token) {
        if (token.isEmpty()) {
            token = unreadableTokens_.value(name);
            return;
        }
        unreadableTokens_.remove(name);
        token = protection_ ? protectedMark + QString::fromLatin1(protection_->Protect(token.toUtf8()).toBase64())
                            : QString();
    });
}

void ServerManagerStorage::Unprotect(TavuServerManagerState& state) {
    ForEachToken(state, [this](const QString& name, QString& token) {
        if (!token.startsWith(protectedMark)) return;  // early versions did not encrypt them
        const QString kept = std::exchange(token, QString());
        try {
            if (!protection_) throw std::runtime_error("There is no key");
            const QByteArray bytes = QByteArray::fromBase64(kept.mid(protectedMark.size()).toLatin1());
            token = QString::fromUtf8(protection_->Unprotect(bytes));
        } catch (const std::runtime_error& failure) {
            storageLog.Warning("An access token stays unreadable: {0}", failure.what());
            unreadableTokens_.insert(name, kept);
        }
    });
}

}  // namespace Tavu
