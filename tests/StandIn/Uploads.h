#pragma once

#include "Documents.h"

#include <QTemporaryDir>

#include <mutex>

namespace StandIn {

/// The photos and videos that devices upload. When the connection ends early, the received part of the file is kept,
/// and the next attempt continues there.
class Uploads {
public:
    struct File {
        QByteArray section, folder, name;  // "4", "Holidays/Camera", "harbour.jpg"
        QByteArray type, createdAt;
        qint64 size = 0;
        QByteArray content;

        bool IsWhole() const { return content.size() == size; }
    };

    /// In the order in which they began to arrive.
    std::vector<File> Files() const;

    /// Answers a device that sends a file, or asks how much of it has arrived. `received` is called for complete files.
    HttpAnswer Take(const HttpRequest& request, const std::function<void(const File&)>& received);

private:
    mutable std::mutex mutex_;
    std::vector<File> files_;
};

void ServeUploads(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<Uploads> uploads);

}  // namespace StandIn
