#include "MpvLibrary.h"

namespace Platform {

MpvLibrary::MpvLibrary() : LoadedLibrary("libmpv.so.2") {
    // What libmpv stands on writes to the terminal, addresses with tokens included, unless one of its players listens.
    constexpr int quiet = -8;
    void (*const setLevel)(int) = Find("av_log_set_level");
    if (setLevel) setLevel(quiet);
}

const MpvLibrary* MpvLibrary::Get() {
    static const MpvLibrary library;
    return library ? &library : nullptr;
}

}  // namespace Platform
