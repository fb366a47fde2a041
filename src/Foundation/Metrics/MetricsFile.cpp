#include "MetricsFile.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <QFile>
#include <QJsonDocument>

#include <stdexcept>

namespace Tavu {

using TavuNet::Log;

namespace {

QString Path() { return Platform::DataFolder() + "/metrics.json"; }

/// Locks the file. No process holds this lock for longer than it takes to write the file.
Platform::FileLock Open() { return {Path() + ".lock", std::chrono::seconds(5)}; }

QByteArray Read() {
    QFile file(Path());
    if (!file.exists()) return {};
    if (!file.open(QIODevice::ReadOnly)) throw std::runtime_error(file.errorString().toStdString());
    return file.readAll();
}

/// An editor may have changed the line endings.
QByteArrayList Lines() {
    QByteArrayList lines = Read().replace('\r', '\n').split('\n');
    lines.removeAll({});
    return lines;
}

}  // namespace

void MetricsFile::Append(const QByteArray& events) {
    const auto file = Open();
    QByteArray content = Read();
    if (content.size() > SizeLimit)
        return Log("TavuMetricsBackingStore")
            .Warning("Offline metrics file is too big already ({0}), bailing out...",
                     ToFriendlyFileSize(content.size()));
    if (!content.isEmpty() && !content.endsWith('\n')) content += "\r\n";  // the last line was cut off
    Platform::WriteWholeFile(Path(), content + events + "\r\n");
}

MetricsFile::Sending MetricsFile::BeginSending() {
    Sending sending{.turn = {Path() + ".sending", {}}, .lines = {}};
    if (sending.turn.IsTaken()) return sending;
    const auto file = Open();
    sending.lines = Lines();
    for (QByteArray& line : sending.lines)
        if (!QJsonDocument::fromJson(line).isArray()) line.clear();
    return sending;
}

void MetricsFile::RemoveLines(int count) {
    const auto file = Open();
    const QByteArrayList rest = Lines().mid(count);
    Log("TavuMetricsClient").Debug("Trimming first {0} lines of offline metrics file", count);
    // A full disk has no room for another file, but this one can still be emptied.
    if (rest.isEmpty()) QFile::resize(Path(), 0);
    else Platform::WriteWholeFile(Path(), rest.join("\r\n") + "\r\n");
}

}  // namespace Tavu
