#pragma once

#include <QDir>

#include <sys/stat.h>
#include <unistd.h>

/// While this lives, nobody can write to the folder and what is in it, as on a disk that is mounted read-only.
/// Permissions do not restrict the superuser, so a process of the superuser runs as another user meanwhile.
class ReadOnly {
public:
    explicit ReadOnly(const QString& folder) : folder_(QFile::encodeName(folder)) {
        Allow(0555, 0444);
        if (isSuperuser_) static_cast<void>(::setresuid(nobody, nobody, 0));
    }
    ReadOnly(const ReadOnly&) = delete;
    ~ReadOnly() {
        if (isSuperuser_) static_cast<void>(::setresuid(0, 0, 0));
        Allow(0700, 0600);
    }

private:
    static constexpr uid_t nobody = 65534;

    void Allow(mode_t folders, mode_t files) const {
        ::chmod(folder_, folders);
        for (const QString& name : QDir(folder_).entryList(QDir::Files))
            ::chmod(folder_ + '/' + QFile::encodeName(name), files);
    }

    const QByteArray folder_;
    const bool isSuperuser_ = ::geteuid() == 0;
};
