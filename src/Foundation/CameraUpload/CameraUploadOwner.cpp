#include "CameraUploadOwner.h"

#include "UploadedFiles.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool IsOwnerSignedIn() {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    return account.IsSignedIn() && IsOwnedBy(account);
}

}  // namespace

void AssignOwner(const MyTavuAccount& account) {
    auto& preferences = *Preferences::Current();
    const bool isOwned = preferences.CameraUploadIsEnabled() && account.IsSignedIn();
    preferences.CameraUploadOwner.Set(isOwned ? QStringLiteral("%1\t%2").arg(account.id).arg(account.title)
                                              : QString(""));
}

bool IsOwnedBy(const MyTavuAccount& account) {
    const QString owner = Preferences::Current()->CameraUploadOwner();
    return owner.isEmpty() || owner.section('\t', 0, 0) == QString::number(account.id);
}

bool IsOwnerGone() {
    return !IsOwnedBy(TavuServerManager::Current()->MyTavuAccount()) &&
           Preferences::Current()->CameraUploadEncryptedAccessToken.ToString().isEmpty();
}

bool IsForAnotherUser() { return !IsOwnedBy(TavuServerManager::Current()->MyTavuAccount()) && !IsOwnerGone(); }

Async::Task<> ForgetUploadsOfLastOwnerAsync() {
    auto& preferences = *Preferences::Current();
    const QString owner = preferences.CameraUploadOwner().section('\t', 0, 0);
    const QString last = preferences.CameraUploadRecordedAccount();
    if (owner.isEmpty() || owner == last) co_return;
    if (!last.isEmpty()) {
        co_await ForgetUploadedFilesAsync();
        preferences.CameraUploadLastDate.Set(-1);
    }
    preferences.CameraUploadRecordedAccount.Set(owner);
}

QString GetOwnerTitle() { return Preferences::Current()->CameraUploadOwner().section('\t', -1); }

Async::Task<> KeepOwnersTokenAsync() {
    // This is not the token of the owner's account, with which a media server could sign in as the owner.
    auto& preferences = *Preferences::Current();
    const auto server = TavuServerManager::Current()->FindServer(preferences.CameraUploadServerUuid());
    const QString token = server && IsOwnerSignedIn() ? server->GetAnyAccessToken() : QString();
    co_await preferences.InitializeAsync();
    if (token.isEmpty()) co_return;
    const QString kept = server->id + '\t' + token;  // stored with the server, since no other server may receive it
    if (kept != preferences.CameraUploadEncryptedAccessToken())
        co_await preferences.CameraUploadEncryptedAccessToken.SetAsync(kept);
}

TavuClient::Pointer AsOwner(const TavuClient::Pointer& client) {
    const auto& preferences = *Preferences::Current();
    if (!client || preferences.CameraUploadOwner().isEmpty() || IsOwnerSignedIn()) return client;
    const QString kept = preferences.CameraUploadEncryptedAccessToken();
    const bool isForThisServer = !kept.isEmpty() && kept.section('\t', 0, 0) == client->DeviceId();
    return isForThisServer ? client->WithAccessToken(kept.section('\t', 1)) : nullptr;
}

}  // namespace Tavu
