#include "CameraRoll.h"

#include <Async/Cancellation.h>
#include <Foundation/LocalServer/MediaFolder.h>
#include <Platform/Folders.h>

#include <QFileInfo>
#include <QMimeDatabase>

#include <algorithm>
#include <limits>

namespace Tavu {

using TavuNet::MetadataType;

namespace {

MetadataType TypeOf(const QMimeType& type) {
    return type.name().startsWith("image/")   ? MetadataType::Photo
           : type.name().startsWith("video/") ? MetadataType::Clip
                                              : MetadataType::Unknown;
}

/// What its name does not say, its content does.
bool MayBeWanted(std::string_view name) {
    if (name.find('.') == std::string_view::npos) return true;
    const QString text = QString::fromUtf8(name.data(), qsizetype(name.size()));
    return TypeOf(QMimeDatabase().mimeTypeForFile(text, QMimeDatabase::MatchExtension)) != MetadataType::Unknown;
}

struct Look {
    std::vector<StorageFileWithPath> files;
    qint64 second = 0;  ///< in which it began
};

Look LookForFiles(qint64 minDate) {
    Look look{.second = QDateTime::currentSecsSinceEpoch()};
    const QString folder = Platform::CameraFolder();
    if (folder.isEmpty()) return look;
    const auto all = MediaFolder::Look(QFile::encodeName(folder), MayBeWanted, nullptr);
    for (const QString& path : all->Files(0, std::numeric_limits<int>::max())) {
        const QFileInfo file(path);
        StorageFileWithPath found{.path = path, .relativePath = file.path().mid(folder.size() + 1)};
        found.created = std::chrono::milliseconds(GetCreationDate(file).toMSecsSinceEpoch());
        if (found.CreatedSecond() <= minDate) continue;
        found.fileType = GetFileType(path);
        if (found.fileType != MetadataType::Unknown) look.files.push_back(std::move(found));
    }
    std::ranges::sort(look.files, {}, [](const auto& file) { return std::tie(file.created, file.path); });
    return look;
}

}  // namespace

MetadataType GetFileType(const QString& path) { return TypeOf(QMimeDatabase().mimeTypeForFile(path)); }

Async::Task<std::vector<StorageFileWithPath>> LoadImagesAsync(qint64 minDate, std::stop_token token) {
    const auto look = [minDate] { return LookForFiles(minDate); };
    Look found = co_await Async::RunInBackground(look);
    const auto isOver = [&](const StorageFileWithPath& file) { return file.CreatedSecond() < found.second; };
    if (!std::ranges::all_of(found.files, isOver)) {
        co_await Async::Delay(std::chrono::seconds(1), token);  // by the clock of the disk, whatever else tests turn
        found = co_await Async::RunInBackground(look);
        std::erase_if(found.files, std::not_fn(isOver));
    }
    Async::ThrowIfCanceled(token);
    co_return std::move(found.files);
}

}  // namespace Tavu
