#include "Resources.h"

#include "TextCatalogue.h"

namespace TavuNet {

QString Resources::GetString(const QString& key) {
    static const TextCatalogue texts("Tavu.Net");
    return texts.GetString(key);
}

}  // namespace TavuNet
