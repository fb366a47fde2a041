#include "Avatar.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Http/QueryString.h>

namespace Tavu {

QString ToAvatar(const QString& address, int size, double scaleFactor) {
    if (address.isEmpty()) return {};
    return TranscodedImageSource{.address = TavuNet::ToFullUrl(address, {{"s", QString::number(size * scaleFactor)}})}
        .Key();
}

}  // namespace Tavu
