#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

/// For a frame that has to show nothing.
class BlankPage : public PageBase {
    Q_OBJECT
    QML_ANONYMOUS
};

}  // namespace Tavu
