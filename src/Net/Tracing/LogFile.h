#pragma once

#include <QString>

#include <optional>
#include <string_view>

namespace TavuNet {

/// The log file of one process and the older ones that it replaced. Each run begins a new file, and so does a file that
/// has grown too large. Belongs to one thread.
class LogFile {
public:
    static constexpr int MaxLogFiles = 4;  ///< besides the present one
    static constexpr qint64 MaxLogFileSizeBytes = 262144;

    explicit LogFile(QString baseName) : baseName_(std::move(baseName)) {}

    /// The folder of all log files. Throws when it does not exist.
    static QString Folder();

    /// Adds all of `lines` or none; throws when that fails.
    void Append(std::string_view lines);

    /// The path of one of the log files, if it exists. None before the first line of this run: until then the files
    /// have the names that the last run gave them.
    std::optional<QString> Find(const QString& name) const;

private:
    /// What has to be done before the next lines can be written. A step that fails is tried again, but none is done
    /// twice: on a full disk, each further try would push an older file out.
    enum class Step { MoveOlderFiles, CreateFile, Append };

    QString Path(int index) const;
    void MoveOlderFiles();
    void CreateFile();

    QString baseName_;
    QString folder_;  ///< empty before the first line
    Step next_ = Step::MoveOlderFiles;
};

}  // namespace TavuNet
