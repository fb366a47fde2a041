#pragma once

#include "Document.h"

namespace TavuNet {

/// Validates all elements of a server's answer in one pass. Fails with a `TavuException` when the server reports an
/// error or sends an unknown element, and with an `XmlException` when the content of an element is invalid.
void CheckContainer(const Document& document);
/// The same for a single item within a document.
void CheckItem(const Document& document, Document::Element item);

}  // namespace TavuNet
