#pragma once

#include <csignal>

#include <sys/resource.h>

/// While this lives, no file of this process grows beyond `room` bytes: a write that would need more fails as on a full
/// disk, for every user and in every folder.
class FullDisk {
public:
    explicit FullDisk(rlim_t room = 0) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{room, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    FullDisk(const FullDisk&) = delete;
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

private:
    rlimit before_{};
};
