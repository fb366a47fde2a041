#pragma once

#include <QImage>

namespace Tavu {

/// An opaque picture of this size to decode into, in a buffer that is used again: memory pages that are new to the
/// process cost as much as half of the decoding. Null for a size that is too large to keep. Any thread.
QImage MakeCanvas(QSize size);

}  // namespace Tavu
