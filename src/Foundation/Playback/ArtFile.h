#pragma once

#include <QByteArray>
#include <QString>

namespace Tavu {

/// Writes the picture of what plays to a file for other programs, since its address would reveal the user's token. They
/// cache pictures by name, so each file gets a new name, and the last one in `folder`, which is below our cache folder,
/// is removed. Empty without a picture, and when writing fails. Any thread.
QString WriteArtFile(const QString& folder, const QByteArray& picture);

}  // namespace Tavu
