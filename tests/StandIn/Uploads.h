#pragma once

#include "Documents.h"

#include <QTemporaryDir>

#include <mutex>

namespace StandIn {

/// What devices send from their cameras. What came of a file whose connection ended stays, and the next attempt goes on
/// there.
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

    /// The answer to a device that asks what is here of a file, or sends it. `received` hears of those that are whole.
    HttpAnswer Take(const HttpRequest& request, const std::function<void(const File&)>& received);

private:
    mutable std::mutex mutex_;
    std::vector<File> files_;
};

void ServeUploads(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<Uploads> uploads);

}  // namespace StandIn
