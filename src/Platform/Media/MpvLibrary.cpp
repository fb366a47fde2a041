#include "MpvLibrary.h"

#include <dlfcn.h>

namespace Platform {

MpvLibrary::MpvLibrary(void* library) : library_(library) {
    // What libmpv stands on writes to the terminal, addresses with tokens included, unless one of its players listens.
    constexpr int quiet = -8;
    void (*const setLevel)(int) = Find("av_log_set_level");
    if (setLevel) setLevel(quiet);
}

const MpvLibrary* MpvLibrary::Get() {
    static void* const library = dlopen("libmpv.so.2", RTLD_LAZY | RTLD_LOCAL);
    if (!library) return nullptr;
    static const MpvLibrary functions(library);
    return &functions;
}

MpvLibrary::Symbol MpvLibrary::Find(const char* name) const { return {dlsym(library_, name)}; }

}  // namespace Platform
