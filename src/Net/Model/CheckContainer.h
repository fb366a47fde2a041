#pragma once

#include "Document.h"

namespace TavuNet {

/// Looks through the elements of a server's answer, once and in order, for whatever makes it unreadable. Fails with a
/// `TavuException` when the server reports an error or there is an element that we do not know, with an `XmlException`
/// when an element does not hold what it should.
void CheckContainer(const Document& document);
/// The same for one item, which stands in another document.
void CheckItem(const Document& document, Document::Element item);

}  // namespace TavuNet
