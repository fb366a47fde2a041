#include "RegisterPages.h"

#include "Shell/BlankPage.h"

#include <App/Pages/NavigationHelper.h>

namespace Tavu {

void RegisterPages() {
    using NavigationHelper::RegisterPage;
    const auto view = [](const char* file) { return QUrl(QStringLiteral("qrc:/qt/qml/Tavu/App/Views/") + file); };

    RegisterPage<BlankPage>(view("Shell/BlankPage.qml"));
}

}  // namespace Tavu
