#include "MpvLibrary.h"

namespace Platform {

namespace {

void IgnoreAlsa(const char*, int, const char*, int, const char*, ...) {}
void IgnoreJack(const char*) {}

}  // namespace

MpvLibrary::MpvLibrary() : LoadedLibrary("libmpv.so.2") {
    // FFmpeg writes to the terminal, addresses with tokens included, unless one of libmpv's players receives its log.
    constexpr int quiet = -8;
    void (*const setLevel)(int) = Find("av_log_set_level");
    if (setLevel) setLevel(quiet);

    // So do the sound libraries when there is no device. Our log has what libmpv reports about that.
    constexpr int none = 0;
    void (*const setPipeWireLevel)(int) = Find("pw_log_set_level");
    int (*const setAlsaHandler)(decltype(&IgnoreAlsa)) = Find("snd_lib_error_set_handler");
    void (*const setJackErrorHandler)(decltype(&IgnoreJack)) = Find("jack_set_error_function");
    void (*const setJackInfoHandler)(decltype(&IgnoreJack)) = Find("jack_set_info_function");
    if (setPipeWireLevel) setPipeWireLevel(none);
    if (setAlsaHandler) setAlsaHandler(&IgnoreAlsa);
    if (setJackErrorHandler) setJackErrorHandler(&IgnoreJack);
    if (setJackInfoHandler) setJackInfoHandler(&IgnoreJack);
}

const MpvLibrary* MpvLibrary::Get() {
    static const MpvLibrary library;
    return library ? &library : nullptr;
}

}  // namespace Platform
