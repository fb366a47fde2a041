#include "TileDataSource.h"

#include <Async/Sampling.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Storage/Folders.h>

#include <QCoreApplication>
#include <QProcess>
#include <QUrl>

namespace Tavu {

TileDataSource::TileDataSource() {
    constexpr std::chrono::milliseconds untilAllHaveCome{500};
    connect(&folders_, &QFileSystemWatcher::directoryChanged, this,
            Async::Throttled(untilAllHaveCome, Async::Clock::Current(), [this] { Read(); }));
    folders_.addPath(Platform::CacheFolder());  // in which the tile's own folder is created and deleted
}

QVariantList TileDataSource::Notifications() const {
    QVariantList list;
    for (const auto& [title, picture] : notifications_)
        list << QVariantMap{{"title", title}, {"picture", QUrl::fromLocalFile(picture)}};
    return list;
}

void TileDataSource::OpenTavu() const { QProcess::startDetached(QCoreApplication::applicationFilePath(), {}); }

void TileDataSource::Read() {
    if (QFileInfo::exists(Platform::TileFolder())) folders_.addPath(Platform::TileFolder());
    TavuNet::LogExceptionIfFaulted(ReadAsync(reading_.Begin()));
}

Async::Task<> TileDataSource::ReadAsync(std::stop_token token) {
    auto notifications = co_await Async::RunInBackground(&Platform::ReadTile);
    Async::ThrowIfCanceled(token);
    SetProperty(notifications_, std::move(notifications), &TileDataSource::notificationsChanged);
}

}  // namespace Tavu
