#pragma once

#include <QString>

#include <memory>

namespace Platform {

/// A new ZIP archive, which replaces whatever is at `path`. Each step fails with a std::runtime_error when the disk is
/// full. It waits for the disk, so it is for the thread pool.
class ZipFile {
public:
    explicit ZipFile(const QString& path);

    void Add(const QString& name, const QByteArray& content);
    /// Without this, the file is not a valid archive.
    void Close();

private:
    struct Closer {
        void operator()(void* file) const;
    };
    std::unique_ptr<void, Closer> file_;
};

}  // namespace Platform
