#include "LogFile.h"

#include "CrashReportHelper.h"
#include "LogIdentifier.h"

#include <Net/TavuException.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <QDir>

namespace TavuNet {

namespace {

constexpr auto onlyTheUser = QFile::ReadOwner | QFile::WriteOwner;

void OpenLogFile(QFile& file, QFile::OpenMode mode) {
    if (!file.open(mode, onlyTheUser)) throw TavuException(file.errorString());
}

bool TakesMoreLines(const QString& path) {
    const QFileInfo file(path);
    return file.exists() && file.size() <= LogFile::MaxLogFileSizeBytes;
}

/// Replaces a file that has the name already.
void MoveLogFile(const QString& from, const QString& to) {
    if (const auto failure = Platform::MoveFile(from, to))
        CrashReportHelper::LogException(std::make_exception_ptr(std::system_error(failure, "Old log file")));
}

}  // namespace

QString LogFile::Folder() {
    const QString state = Platform::StateFolder();
    const QString folder = state + QStringLiteral("/Logs");
    if (state.isEmpty() || !QDir(folder).exists()) throw TavuException(QStringLiteral("There is no folder for logs"));
    return folder;
}

void LogFile::Append(std::string_view lines) {
    if (next_ == Step::Append && !TakesMoreLines(Path(0))) next_ = Step::MoveOlderFiles;
    if (next_ == Step::MoveOlderFiles) MoveOlderFiles();
    if (next_ == Step::CreateFile) CreateFile();

    QFile file(Path(0));
    OpenLogFile(file, QFile::Append | QFile::Unbuffered);
    const qint64 length = file.size();
    const auto added = static_cast<qint64>(lines.size());
    if (file.write(lines.data(), added) == added) return;
    const QString reason = file.errorString();
    file.resize(length);  // removes the part that still fitted on the disk
    throw TavuException(reason);
}

std::optional<QString> LogFile::Find(const QString& name) const {
    const QString path = folder_ + QLatin1Char('/') + name;
    return !folder_.isEmpty() && QFile::exists(path) ? std::optional(path) : std::nullopt;
}

QString LogFile::Path(int index) const { return folder_ + QLatin1Char('/') + GetFilename(baseName_, index); }

void LogFile::MoveOlderFiles() {
    if (const QString state = Platform::StateFolder(); !state.isEmpty())
        QDir(state).mkdir(QStringLiteral("Logs"), onlyTheUser | QFile::ExeOwner);
    folder_ = Folder();
    for (int index = MaxLogFiles - 1; index >= 0; --index)
        if (QFile::exists(Path(index))) MoveLogFile(Path(index), Path(index + 1));
    next_ = Step::CreateFile;
}

void LogFile::CreateFile() {
    QFile file(Path(0));
    OpenLogFile(file, QFile::WriteOnly | QFile::Truncate);
    next_ = Step::Append;
}

}  // namespace TavuNet
