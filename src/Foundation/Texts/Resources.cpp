#include "Resources.h"

#include <Net/Services/TextCatalogue.h>

namespace Tavu {

QString Resources::GetString(const QString& key) {
    static const TavuNet::TextCatalogue texts("Tavu.Foundation");
    return texts.GetString(key);
}

}  // namespace Tavu
