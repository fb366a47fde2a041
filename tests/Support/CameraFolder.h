#pragma once

#include <QDateTime>
#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

/// A camera folder for the test, empty at first. `Platform::CameraFolder()` returns it.
class CameraFolder {
public:
    CameraFolder() {
        const QString config = qEnvironmentVariable("XDG_CONFIG_HOME");
        QDir().mkpath(config);
        QDir(home_.path()).mkpath("Pictures/Camera");
        QFile folders(config + "/user-dirs.dirs");
        EXPECT_TRUE(folders.open(QIODevice::WriteOnly));
        folders.write("XDG_PICTURES_DIR=\"" + home_.filePath("Pictures").toUtf8() + "\"\n");
    }

    QString Path(const QString& name) const { return home_.filePath("Pictures/Camera/" + name); }

    /// Adds a file that was last changed a day ago, so that it counts as complete.
    void Add(const QString& name, const QByteArray& content) const {
        QDir().mkpath(QFileInfo(Path(name)).path());
        QFile file(Path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.flush();
        file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime);
    }

private:
    const QTemporaryDir home_;
};
