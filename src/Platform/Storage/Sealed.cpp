#include "Sealed.h"

#include <sodium.h>

#include <array>
#include <stdexcept>

namespace Platform {

namespace {

struct Keys {
    Keys() {
        if (sodium_init() < 0) throw std::runtime_error("libsodium finds no source of random numbers");
        randombytes_buf(box.data(), box.size());
        randombytes_buf(hash.data(), hash.size());
    }
    std::array<unsigned char, crypto_secretbox_KEYBYTES> box;
    std::array<unsigned char, crypto_generichash_KEYBYTES> hash;
};

const Keys& ProcessKeys() {
    static const Keys keys;
    return keys;
}

constexpr qsizetype nonceSize = crypto_secretbox_NONCEBYTES;
constexpr qsizetype overhead = nonceSize + qsizetype(crypto_secretbox_MACBYTES);

unsigned char* Raw(QByteArray& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }
const unsigned char* Raw(const QByteArray& bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }

}  // namespace

QByteArray Seal(const QByteArray& bytes) {
    const Keys& keys = ProcessKeys();
    const auto size = static_cast<unsigned long long>(bytes.size());
    QByteArray sealed(bytes.size() + overhead, Qt::Uninitialized);
    // A nonce derived from the content is as safe as a random one, and equal for equal content.
    crypto_generichash(Raw(sealed), nonceSize, Raw(bytes), size, keys.hash.data(), keys.hash.size());
    crypto_secretbox_easy(Raw(sealed) + nonceSize, Raw(bytes), size, Raw(sealed), keys.box.data());
    return sealed.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
}

QByteArray Unseal(const QByteArray& sealed) {
    const auto decoded = QByteArray::fromBase64Encoding(sealed, QByteArray::Base64UrlEncoding);
    const QByteArray& box = decoded.decoded;
    if (!decoded || box.size() < overhead) return {};
    QByteArray bytes(box.size() - overhead, Qt::Uninitialized);
    const auto size = static_cast<unsigned long long>(box.size() - nonceSize);
    const bool isOurs =
        crypto_secretbox_open_easy(Raw(bytes), Raw(box) + nonceSize, size, Raw(box), ProcessKeys().box.data()) == 0;
    return isOurs ? bytes : QByteArray();
}

}  // namespace Platform
