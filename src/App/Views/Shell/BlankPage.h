#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

/// An empty page, for a frame that has to show nothing.
class BlankPage : public Tavu::PageBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
};

}  // namespace Tavu
