#pragma once

#include <Platform/Storage/Folders.h>

#include <QDir>

/// A file of the log folder, a line an entry; empty when it is not there.
inline QByteArrayList ReadLog(const QString& name = QStringLiteral("Tavu.log")) {
    QFile file(Platform::StateFolder() + QStringLiteral("/Logs/") + name);
    if (!file.open(QFile::ReadOnly)) return {};
    QByteArrayList lines = file.readAll().split('\n');
    lines.removeLast();  // each line ends with a line break
    return lines;
}

inline void WriteLog(const QString& name, const QByteArray& content) {
    const QDir folder(Platform::StateFolder());
    folder.mkdir(QStringLiteral("Logs"));
    QFile file(folder.filePath(QStringLiteral("Logs/") + name));
    if (file.open(QFile::WriteOnly)) file.write(content);
}
