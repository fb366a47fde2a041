#include "Avatar.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Http/QueryString.h>

namespace Tavu {

namespace {

QString InSize(const QString& address, double size) {
    return address.isEmpty() ? address : TavuNet::ToFullUrl(address, {{"s", QString::number(size)}});
}

}  // namespace

QString ToAvatar(const QString& address, int size, double scaleFactor) {
    return TranscodedImageSource{.address = InSize(address, size * scaleFactor)}.Key();
}

QString ToAvatar(const TavuNet::TavuClient& client, const QString& address, int size, double scaleFactor) {
    return ToOriginalImageSource(client, InSize(address, size * scaleFactor)).Key();
}

}  // namespace Tavu
