#pragma once

#include <QString>

#include <optional>
#include <string_view>

namespace TavuNet {

/// The log file of one process and the older ones behind it: each run begins a new one, and so does a file that has
/// grown too large. Belongs to one thread.
class LogFile {
public:
    static constexpr int MaxLogFiles = 4;  ///< older ones
    static constexpr qint64 MaxLogFileSizeBytes = 262144;

    explicit LogFile(QString baseName) : baseName_(std::move(baseName)) {}

    /// The folder of all log files. Throws when it is not there.
    static QString Folder();

    /// Adds all of `lines` or nothing; throws when it cannot.
    void Append(std::string_view lines);

    /// The path of one of the log files, if it is there. None before the first line of this run: until then the files
    /// have the names that the last run gave them.
    std::optional<QString> Find(const QString& name) const;

private:
    /// What the next lines have to do first. A step that fails is the first again, and none is done twice: each further
    /// try on a full disk would push an older file out.
    enum class Step { MoveOlderFiles, CreateFile, Append };

    QString Path(int index) const;
    void MoveOlderFiles();
    void CreateFile();

    QString baseName_;
    QString folder_;  ///< empty before the first line
    Step next_ = Step::MoveOlderFiles;
};

}  // namespace TavuNet
