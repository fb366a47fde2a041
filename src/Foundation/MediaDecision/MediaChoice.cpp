#include "MediaChoice.h"

#include <Foundation/Sync/SyncedItems.h>
#include <Net/TavuException.h>

namespace Tavu {

using namespace TavuNet;

namespace {

QString CodecsOf(const TavuPart& part) {
    QStringList codecs;
    for (const auto& stream : part.Streams())
        if (const QString codec = stream->Get("codec"); !codec.isEmpty()) codecs << codec;
    codecs.removeDuplicates();
    return '(' + codecs.join('/') + ')';
}

}  // namespace

void MediaChoice::ThrowIfInaccessible(const QString& title) const {
    if (!IsInaccessible()) return;
    const QString message =
        IsLocallySyncedItem(*item)
            ? QObject::tr(
                  "%1 is unavailable because it has not been transferred to this device. Please run a sync "
                  "operation to transfer the file.")
            : QObject::tr(
                  "%1 is unavailable on the server. Please check that the file exists on the server and the "
                  "necessary drive is mounted.");
    throw TavuException(message.arg(title.isEmpty() ? item->GetTitle() : title));
}

QString MediaChoice::ToString() const {
    QStringList facts{QStringLiteral("%1 part(s)").arg(parts.size())};
    const auto converted =
        std::ranges::count_if(parts, [](const auto& part) { return part->transcodeInfo.has_value(); });
    if (converted) facts << QStringLiteral("%1 part(s) needing transcode").arg(converted);
    if (IsLocallySyncedItem(*item)) facts << "synced";
    if (item->IsVideoItem()) facts << media->GetVideoResolution().ToBroadcastString();
    QStringList codecs;
    for (const auto& decision : parts) codecs << CodecsOf(*decision->part);
    return QStringLiteral("[M%1 (#%2) - %3 - %4]")
        .arg(QString::number(mediaIndex + 1), media->Get("id"), facts.join(", "), codecs.join(", "));
}

}  // namespace Tavu
