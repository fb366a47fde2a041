#include "RegisterPages.h"

#include "Account/SplashScreenPage.h"
#include "Home/MainPage.h"
#include "Library/SectionPage.h"
#include "Shell/BlankPage.h"
#include "Shell/TavuShell.h"

#include <App/Pages/NavigationHelper.h>

namespace Tavu {

void RegisterPages() {
    using NavigationHelper::RegisterPage;
    const auto view = [](const char* file) { return QUrl(QStringLiteral("qrc:/qt/qml/Tavu/App/Views/") + file); };

    RegisterPage<BlankPage>(view("Shell/BlankPage.qml"));
    RegisterPage<SplashScreenPage>(view("Account/SplashScreenPage.qml"));
    RegisterPage<TavuShell>(view("Shell/TavuShell.qml"));
    RegisterPage<MainPage>(view("Home/MainPage.qml"), NavigationPage::Home);
    RegisterPage<SectionPage>(view("Library/SectionPage.qml"));
}

}  // namespace Tavu
