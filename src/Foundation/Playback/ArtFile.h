#pragma once

#include <QByteArray>
#include <QString>

namespace Tavu {

/// The picture of what plays in a file for other programs, whom its address would tell the user's token. They keep
/// pictures by their names, so each has another; the one before in `folder`, below our cache, goes. Empty without a
/// picture, and when that fails. Any thread.
QString WriteArtFile(const QString& folder, const QByteArray& picture);

}  // namespace Tavu
