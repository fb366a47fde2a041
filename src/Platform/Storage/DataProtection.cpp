#include "DataProtection.h"

#include "FileLock.h"
#include "Folders.h"
#include "SecretService.h"
#include "WholeFile.h"

#include <Async/Cancellation.h>

#include <QFile>

#include <sodium.h>

namespace Platform {

namespace {

QByteArray Random(std::size_t size) {
    QByteArray bytes(static_cast<qsizetype>(size), Qt::Uninitialized);
    randombytes_buf(bytes.data(), size);
    return bytes;
}

QByteArray NewKey() { return Random(crypto_secretbox_KEYBYTES); }
bool IsKey(const QByteArray& bytes) { return bytes.size() == crypto_secretbox_KEYBYTES; }

const unsigned char* Bytes(const QByteArray& bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }
unsigned char* Bytes(QByteArray& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

const QString keyName = QStringLiteral("settings");

/// Empty when there is no unlocked service.
Async::Task<QByteArray> SecretServiceKeyAsync(std::stop_token token) {
    try {
        QByteArray key = co_await SecretService::ReadAsync(keyName, token);
        if (key.isNull()) {
            key = NewKey();
            co_await SecretService::WriteAsync(keyName, key, token);
        }
        co_return IsKey(key) ? key : QByteArray();
    } catch (const std::exception&) {
        co_return QByteArray();
    }
}

/// Empty when there is no key yet and `isNeeded` is false.
QByteArray FileKey(bool isNeeded) {
    const QString path = ConfigFolder() + QStringLiteral("/settings.key");
    QFile file(path);
    const QByteArray present = file.open(QIODevice::ReadOnly) ? file.read(crypto_secretbox_KEYBYTES) : QByteArray();
    if (IsKey(present) || !isNeeded) return present;

    const QByteArray key = NewKey();
    WriteWholeFile(path, key);
    return key;
}

}  // namespace

Async::Task<DataProtection> DataProtection::OpenAsync(std::stop_token token) {
    if (sodium_init() < 0) throw std::runtime_error("libsodium finds no source of random numbers");
    // When the user does not unlock the service, a new key is used. Only the user may decide that.
    static std::optional<Async::Task<>> offer;  // one question for all who want the key
    const bool isLocked = co_await SecretService::IsLockedAsync(keyName, token);
    if (isLocked && !offer && offerToUnlock) offer = offerToUnlock();
    if (isLocked && offer) co_await *offer;
    const bool mayMakeKey = !isLocked || offer;
    std::optional turn = co_await Async::RunInBackground([] {  // two processes must not make two first keys
        return FileLock(ConfigFolder() + QStringLiteral("/settings.key.lock"), std::chrono::seconds(20));
    });
    const QByteArray kept = co_await SecretServiceKeyAsync(token);
    const bool isNeeded = kept.isEmpty() && mayMakeKey;
    const QByteArray filed = co_await Async::RunInBackground([isNeeded] { return FileKey(isNeeded); });
    turn.reset();
    DataProtection protection;
    for (const QByteArray& key : {kept, filed})
        if (IsKey(key)) protection.keys_.push_back(key);
    if (protection.keys_.isEmpty()) throw std::runtime_error("The keyring that has the key is locked");
    co_return protection;
}

Async::Task<> DataProtection::UnlockAsync(std::stop_token token) {
    co_await SecretService::UnlockAsync(keyName, token);
}

QByteArray DataProtection::Protect(const QByteArray& bytes) const {
    const QByteArray nonce = Random(crypto_secretbox_NONCEBYTES);
    QByteArray box(bytes.size() + crypto_secretbox_MACBYTES, Qt::Uninitialized);
    crypto_secretbox_easy(Bytes(box), Bytes(bytes), static_cast<std::size_t>(bytes.size()), Bytes(nonce),
                          Bytes(keys_.first()));
    return nonce + box;
}

QByteArray DataProtection::Unprotect(const QByteArray& bytes) const {
    const QByteArray nonce = bytes.first(std::min<qsizetype>(bytes.size(), crypto_secretbox_NONCEBYTES));
    const QByteArray box = bytes.mid(crypto_secretbox_NONCEBYTES);
    QByteArray plain(std::max<qsizetype>(box.size() - crypto_secretbox_MACBYTES, 0), Qt::Uninitialized);
    for (const QByteArray& key : keys_) {
        if (box.size() >= crypto_secretbox_MACBYTES &&
            crypto_secretbox_open_easy(Bytes(plain), Bytes(box), static_cast<std::size_t>(box.size()), Bytes(nonce),
                                       Bytes(key)) == 0)
            return plain;
    }
    throw std::runtime_error("No key of this user fits");
}

}  // namespace Platform
