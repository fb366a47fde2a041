#include "ArtFile.h"

#include <Platform/Storage/Folders.h>

#include <QDir>
#include <QUuid>

namespace Tavu {

QString WriteArtFile(const QString& folder, const QByteArray& picture) {
    QDir place(Platform::CacheFolder() + '/' + folder);
    place.removeRecursively();
    if (picture.isEmpty() || !place.mkpath(".")) return {};
    QFile file(place.filePath(QUuid::createUuid().toString(QUuid::WithoutBraces)));
    return file.open(QIODevice::WriteOnly) && file.write(picture) == picture.size() ? file.fileName() : QString();
}

}  // namespace Tavu
