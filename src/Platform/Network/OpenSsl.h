#pragma once

#include <dlfcn.h>

#include <cstdint>
#include <mutex>

namespace Platform {

/// Keeps OpenSSL from freeing its memory at the end of the process: a network thread of Qt that counts as finished may
/// still be using it, which crashes now and then. To be called before anything encrypted, and no sooner, since loading
/// OpenSSL takes a while.
inline void KeepOpenSslToTheEnd() {
    static std::once_flag isDone;
    std::call_once(isDone, [] {
        constexpr std::uint64_t noCleanUpAtExit = 0x80000;
        void* library = dlopen("libcrypto.so.3", RTLD_LAZY);  // the one that Qt will load
        using Initialize = int (*)(std::uint64_t options, const void* settings);
        const auto initialize = library ? reinterpret_cast<Initialize>(dlsym(library, "OPENSSL_init_crypto")) : nullptr;
        if (initialize) initialize(noCleanUpAtExit, nullptr);
    });
}

}  // namespace Platform
