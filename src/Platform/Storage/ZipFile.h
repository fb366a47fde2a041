#pragma once

#include <QString>

#include <memory>

namespace Platform {

/// A new ZIP archive in place of whatever is at `path`. Each step fails with a std::runtime_error when the disk takes
/// no more. It waits for the disk, so it is for the thread pool.
class ZipFile {
public:
    explicit ZipFile(const QString& path);

    void Add(const QString& name, const QByteArray& content);
    /// Before that it is no archive yet.
    void Close();

private:
    struct Closer {
        void operator()(void* file) const;
    };
    std::unique_ptr<void, Closer> file_;
};

}  // namespace Platform
